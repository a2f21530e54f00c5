#pragma once
#include <CV/Core/Types.h>
#include <Marker/MarkerFile.h>
#include <Marker/MarkerIDs.h>
#include <Marker/MarkerVersion.h>
#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace CV {

/// The markers of a film, for all lists that follow it: which ones its file has had, and which edits it has got. It knows
/// them by their first IDs. It belongs to the main thread.
class FilmMarkers {
public:
    using Versions = std::map<Guid, MarkerVersion>;
    explicit FilmMarkers(const std::shared_ptr<MarkerIDs>& inIDs) : mIDs(inIDs) {}
    MarkerIDs& GetIDs() const { return *mIDs; } // of all films

    /// By any ID. Null: it has never had that marker.
    const MarkerVersion* Find(const Guid& inMarkerID) const;

    /// Those that have changed, in this order. A list goes on where it was last.
    const std::vector<Guid>& GetChanges() const { return mChanges; }

    /// Null before the file has been read.
    const FileMarkersRef& GetFile() const { return mFile; }

    /// Whether that is all that there is in this state of the file. Some hosts tell another one each time, so a task is
    /// also good for those who have asked for it.
    Guid GetState() const { return mState.value_or(Guid()); }
    bool IsKnown(const Guid& inState, UInt64 inAskedAt) const { return mState == inState || mLastTask > inAskedAt; }

    /// Has it be read again if the state after an own write may be that of this change.
    void OnChangeFromOutside();

    /// Whatever has changed since the last report was changed by another program.
    void FinishReading(const MarkerFileReport& inReport);

    /// What its file is about to get; empty unless a write is under way.
    const Versions& GetWriting() const { return mWriting; }
    void SetWriting(Versions inVersions) { mWriting = std::move(inVersions); }
    void FinishWriting(const MarkerFileReport& inReport);

    /// The last write has failed after all.
    void OnWriteFailed(UInt32 inWriteID);

    /// A clip tells which edits the file had got when the clip last knew it.
    void Hear(const Guid& inMarkerID, const MarkerVersion& inGot);

private:
    static MarkerVersion GetVersion(const MarkerVersion* inKnown, const qeltemporalxmp::MarkerRef& inRecord);
    void Replace(const std::vector<Guid>& inFirstIDs, Versions inVersions);

    const std::shared_ptr<MarkerIDs> mIDs;
    Versions mMarkers;
    std::vector<Guid> mChanges;
    FileMarkersRef mFile;
    std::optional<Guid> mState{Guid()}; // of the file then; none: it must be read

    UInt64 mLastTask = 0;
    UInt32 mLastWriteID = 0; // 0 after a reading
    Versions mWriting, mBeforeWrite;
};
using FilmMarkersRef = std::shared_ptr<FilmMarkers>;
}
