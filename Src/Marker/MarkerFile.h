#pragma once
#include <CV/Core/Types.h>
#include <CV/Media/IMediaInfo.h>
#include <Marker/MarkerInFile.h>
#include <initializer_list>
#include <map>
#include <memory>
#include <qeltemporalxmp/Marker.h>
#include <span>
#include <tuple>
#include <vector>

// The markers in the XMP packet of a media's file. All of this works on records alone, and runs on any thread.
namespace CV {

/// What a marker says in a packet, by which it is known under another ID.
using MarkerWords = std::tuple<TickTime, TickTime, UTF16String, UTF16String, UTF16String>;
MarkerWords GetSaid(const qeltemporalxmp::MarkerRef& inRecord);

/// The records of one file or list, in their order, and found by the GUID of their marker ID. A clone has the ID of its
/// source, and may stand in the same list: they are told apart by their order.
class MarkerRecords {
public:
    using List = std::vector<qeltemporalxmp::MarkerRef>;
    using Group = std::span<const qeltemporalxmp::MarkerRef>;

    MarkerRecords() = default;
    explicit MarkerRecords(List inRecords);
    const List& GetAll() const { return mRecords; }

    /// A marker and its clones; empty when there is none.
    Group Find(const Guid& inMarkerID) const;

private:
    List mRecords, mByID;
};

bool AreSame(MarkerRecords::Group inFirst, MarkerRecords::Group inSecond);

/// The IDs of the markers that are not the same in both, those of inNow in their order there.
std::vector<Guid> FindDifferences(const MarkerRecords& inBefore, const MarkerRecords& inNow);

/// The record with each value of inNow that inOwn has not changed since inBefore. Nobody else shares it.
qeltemporalxmp::MarkerRef MergeRecords(const qeltemporalxmp::Marker& inBefore, const qeltemporalxmp::Marker& inOwn,
                                       const qeltemporalxmp::Marker& inNow);

/// The marker that a packet means. What the packet can't hold, as a time before the file begins, it has from the first of
/// the remembered ones that would start at the same time there; they may be null.
qeltemporalxmp::MarkerRef ReadAs(std::initializer_list<qeltemporalxmp::MarkerRef> inRemembered,
                                 const qeltemporalxmp::MarkerRef& inInPacket);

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
    UInt32 mWriteID = 0;
    UTF16String mRealPath{}; // of the file, which may be open by several paths

    /// The differences to what the lists that asked know of the file. The worker looks for them, since both may be long.
    struct Changes {
        FileMarkersRef mSince;
        std::vector<Guid> mMarkerIDs;
    };
    std::vector<Changes> mChanges{};
};

/// What a list wants in its file, and what it takes the file to be.
struct MarkerFileChange {
    FileMarkersRef mBefore;
    std::map<Guid, MarkerInFilm> mEdits; // by marker ID. The packet may hold less of the records.
    MarkerRecords mAfter;                // of these markers, also with what no packet can hold
};

/// Nil for metadata that is not a file's.
Guid GetContentState(const IMediaMetaDataRef& inMetaData);

MarkerFileReport ReadMarkersTask(const IMediaMetaDataRef& inMetaData, const std::vector<FileMarkersRef>& inKnown);

/// Writes only if the file has the markers that the list takes it to have. Otherwise it reports as ReadMarkersTask does.
MarkerFileReport WriteMarkersTask(const IMediaMetaDataRef& inMetaData, const MarkerFileChange& inChange);
}
