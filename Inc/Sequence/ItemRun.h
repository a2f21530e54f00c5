#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Sequence.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <vector>

namespace CV {
class ClipTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;
class ClipTrack;
using ClipTrackRef = InterfaceRef<ClipTrack>;
}
namespace CV {
struct CutSide {            // what lies on one side of a cut: a clip, or a gap
    ClipTrackItemRef mClip; // empty: a gap. Before a clip at the start of its track: one without length
    TickTime mStart, mEnd;
    TickTime GetRoom(const TickTime& inOneFrame) const
    {
        return mClip ? mEnd - mStart - inOneFrame : mEnd - mStart;
    } // by so much it can get shorter
};
struct TransitionRoom {
    TickTime mBefore = kTime_Max, mAfter = kTime_Max;
}; // the media that the clips of a transition still have before it and after it

struct ItemRun { // clips of one track, each of which starts where the one before it ends
    ClipTrackRef mTrack;
    std::vector<ClipTrackItemRef> mItems; // at least one
    const ClipTrackItemRef& GetFirst() const { return mItems.front(); }
    const ClipTrackItemRef& GetLast() const { return mItems.back(); }
    CutSide GetSideBefore() const;
    CutSide GetSideAfter() const;
    // kTime_Max: it limits nothing. It is empty, on one clip alone, or beyond its media already
    TransitionRoom GetTransitionRoom(const ITransitionTrackItemRef& inTransition) const;
};
std::vector<ItemRun>
SplitIntoRuns(const Sequence& inSequence,
              const TrackItemGroup& inItems); // its clips, track by track, each in the order of time
}
