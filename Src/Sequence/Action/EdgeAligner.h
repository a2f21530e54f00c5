#pragma once
#include <Sequence/Track/ClipTrack.h>
#include <set>
#include <tuple>

namespace CV {

/// Puts the edges of clips onto frames. A clip that would keep no length stays as it is, and sound that would lose its
/// sync stays where it starts. So do the edges of the track that go to the same frame: they would run into it.
class EdgeAligner {
public:
    /// inRound chooses a frame for a time, and keeps times in their order.
    using Round = TickTime (*)(const TickTime& inTime, const FrameRate& inGrid);
    EdgeAligner(const FrameRate& inGrid, Round inRound, const ClipTrackItemList& inClips = {});

    bool HasLengthOnFrames(const TrackItem& inItem) const;
    TickTime Align(const TrackItem& inItem, const TickTime& inEdge) const;

private:
    using FrameOnTrack = std::tuple<Guid, UInt32, TickTime>;
    FrameOnTrack GetFrameOnTrack(const TrackItem& inItem, const TickTime& inEdge) const;
    bool IsHeldByItsMedia(const ClipTrackItem& inItem) const;

    const FrameRate mGrid;
    const Round mRound;
    std::set<FrameOnTrack> mAvoided;
};

}
