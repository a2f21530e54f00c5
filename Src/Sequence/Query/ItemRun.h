#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <vector>

namespace CV {

/// What lies on one side of a cut: a clip or a gap. Before the start of a track there is a gap without length.
struct CutSide {
    ClipTrackItemRef mClip; // empty: a gap
    TickTime mStart, mEnd;

    /// What covers the time, which must not be negative.
    static CutSide At(const ClipTrack& inTrack, const TickTime& inTime);
    /// What covers the last tick before the time.
    static CutSide Before(const ClipTrack& inTrack, const TickTime& inTime);
    static CutSide Of(const ClipTrackItemRef& inClip) { return {inClip, inClip->GetStart(), inClip->GetEnd()}; }

    TickTime GetDuration() const { return mEnd - mStart; }
    /// By how much it can get shorter: a gap can close, a clip keeps one frame.
    TickTime GetRoom(const TickTime& inOneFrame) const { return mClip ? GetDuration() - inOneFrame : GetDuration(); }
};

/// How far a transition can move before one of its two clips has no media left to show under it.
struct TransitionRoom {
    TickTime mBefore = kTime_Max, mAfter = kTime_Max;
};

/// Clips of one track, each of which starts where the one before it ends. Slips and slides treat them as one.
struct ItemRun {
    ClipTrackRef mTrack;
    std::vector<ClipTrackItemRef> mItems; // at least one

    const ClipTrackItemRef& GetFirst() const { return mItems.front(); }
    const ClipTrackItemRef& GetLast() const { return mItems.back(); }
    CutSide GetSideBefore() const;
    CutSide GetSideAfter() const;
    /// Unlimited if inTransition is empty, lies on one clip alone, or reaches beyond its media already.
    TransitionRoom GetTransitionRoom(const ITransitionTrackItemRef& inTransition) const;
};

/// The clips among the items: video before audio, track by track, each track in the order of time.
std::vector<ItemRun> SplitIntoRuns(const Sequence& inSequence, const TrackItemGroup& inItems);

}
