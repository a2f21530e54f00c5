#pragma once
#include <CV/Core/Types.h>
#include <CV/Media/IMediaInfo.h>
#include <compare>
#include <map>
#include <memory>
#include <optional>
#include <qeltemporalxmp/Marker.h>
#include <string_view>
#include <vector>

// The markers in the XMP packet of a media's file. All of this works on records alone, and runs on any thread.
namespace CV {

/// The records of one file or list, in their order, and found by their marker ID.
class MarkerRecords {
public:
    /// A clone has the ID of its source, and may stand in the same list: the number counts the earlier ones of that ID.
    struct Key {
        std::string_view mMarkerID;
        UInt32 mNumber;
        auto operator<=>(const Key&) const = default;
    };
    struct Entry {
        Key mKey;
        qeltemporalxmp::MarkerRef mRecord;
    };

    MarkerRecords() = default;
    explicit MarkerRecords(const std::vector<qeltemporalxmp::MarkerRef>& inRecords);
    const std::vector<Entry>& GetEntries() const { return mEntries; }

    /// The entry's position; none when there is no such record.
    std::optional<std::size_t> Find(const Key& inKey) const;

    /// Whether it has a record with that key that says the same.
    bool Contains(const Entry& inEntry) const;

    bool HasSameRecords(const MarkerRecords& inOther) const;

private:
    std::vector<Entry> mEntries;
    std::map<Key, std::size_t> mPositions;
};

/// The markers that a file had at one time, in the file's time.
struct FileMarkers {
    /// None for markers that a document has told of, until their list knows its content. They are in the list's time.
    std::optional<UTF16String> mFilePath;
    MarkerRecords mRecords;
};

/// How a task ended.
struct MarkerFileReport {
    enum Outcome {
        kOutcome_NotRun,   // nothing was tried
        kOutcome_Failed,   // the host or the memory has failed
        kOutcome_NoPacket, // the file has no packet, or one that can't be read whole
        kOutcome_Read,
        kOutcome_Writing, // the host has the new packet, and will tell when the file does
        kOutcome_Written
    };
    Outcome mOutcome = kOutcome_NotRun;
    Guid mState{};
    std::shared_ptr<const FileMarkers> mMarkers{}; // what was read or written
    UInt32 mWriteID = 0;
};

/// What a list wants in its file, and what it takes the file to be.
struct MarkerFileChange {
    Guid mState;
    std::shared_ptr<const FileMarkers> mBefore; // null: no markers
    MarkerRecords mAfter;
};

/// Nil for metadata that is not a file's.
Guid GetContentState(const IMediaMetaDataRef& inMetaData);

MarkerFileReport ReadMarkersTask(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath);

/// Writes only if the file is still what the list takes it to be. Otherwise it reports as ReadMarkersTask does.
MarkerFileReport WriteMarkersTask(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath,
                                  const MarkerFileChange& inChange);
}
