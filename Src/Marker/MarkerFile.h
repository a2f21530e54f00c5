#pragma once
#include <CV/Core/Types.h>
#include <CV/Media/IMediaInfo.h>
#include <Marker/MarkerVersion.h>
#include <memory>
#include <qeltemporalxmp/Marker.h>
#include <vector>

// The markers in the XMP packet of a media's file. All of this works on records alone, and runs on any thread.
namespace CV {

/// The values of the one with the ID of the other.
qeltemporalxmp::MarkerRef WithID(const qeltemporalxmp::MarkerRef& inRecord, const qeltemporalxmp::Marker& inOther);

/// Other programs and earlier versions copied markers with their IDs. Gives each copy another one, the same each time.
void SeparateCopies(std::vector<qeltemporalxmp::MarkerRef>& ioRecords);

/// The records of a packet, in their order, and found by the GUID of their marker ID.
class MarkerRecords {
public:
    using List = std::vector<qeltemporalxmp::MarkerRef>;

    MarkerRecords() = default;
    explicit MarkerRecords(List inRecords); // with different IDs
    const List& GetAll() const { return mRecords; }
    qeltemporalxmp::MarkerRef Find(const Guid& inMarkerID) const; // null when there is none

private:
    List mRecords, mByID;
};

/// The markers that a file's packet had at one time, in the file's time.
struct FileMarkers {
    MarkerRecords mRecords;
    bool mHasProperty = true; // without it, the packet says nothing of markers
};
using FileMarkersRef = std::shared_ptr<const FileMarkers>;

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
    FileMarkersRef mMarkers{}; // what was read or written
    /// Of those that differ from what was known, in their order, and then of those that are gone.
    std::vector<Guid> mMarkerIDs{};
    UInt32 mWriteID = 0;
    UTF16String mRealPath{}; // of the file, which may be open by several paths
    UInt64 mTask = 0;        // its number
};

/// Nil for metadata that is not a file's.
Guid GetContentState(const IMediaMetaDataRef& inMetaData);

/// What is known is null at first.
MarkerFileReport ReadMarkersTask(const IMediaMetaDataRef& inMetaData, const FileMarkersRef& inKnown);

/// Writes these versions only if the rest of the file is as it is known. Otherwise it reports as ReadMarkersTask does.
MarkerFileReport WriteMarkersTask(const IMediaMetaDataRef& inMetaData, const FileMarkersRef& inKnown,
                                  const std::vector<MarkerVersion>& inVersions);
}
