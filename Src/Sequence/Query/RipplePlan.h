#pragma once
#include <Sequence/Query/ItemRun.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/TrackItemInfo.h>
#include <map>
#include <vector>

namespace CV {

/// What ripples move, and how far back they can go. Several can be planned one after the other: each finds the clips
/// where the ones before it will have put them, though none has moved yet. In the end each clip moves once.
class RipplePlan {
public:
    explicit RipplePlan(const Sequence& inSequence) : mSequence(inSequence) {}

    /// Sequence::GenerateRippleHeadItemInfoList explains it. Clips of inDragged, which may be null, are passed over.
    void AddHeads(const TickTime& inPosition, bool inSkipClipAtPosition, const TrackItemGroup* inDragged,
                  TrackItemInfoSet& ioHeads) const;
    /// A clip of inRemoved before the head counts as the gap that it will leave. inRemoved may be null.
    TickTime FindRoomBefore(const TrackItemInfo& inHead, const TrackItemGroup* inRemoved) const;
    /// How far all the heads can move back together: zero or less; in whole frames once the sequence has video.
    TickTime FindLimit(const TrackItemInfoSet& inHeads) const;
    /// How far an emptied range can close, and the heads of the ripple that closes it.
    TickTime FindOffsetToClose(const TickTime& inStart, const TickTime& inEnd, TrackItemInfoSet& outHeads) const;

    /// Plans the ripple of these heads on the tracks that it moves. The offset has to be within FindLimit.
    void Add(const TrackItemInfoSet& inHeads, const TickTime& inOffset);

    /// The clips that start from mStart up to mEnd are to move by the offset.
    struct Run {
        TickTime mStart, mEnd, mOffset;
    };
    /// The last one ends at kTime_Max.
    std::vector<Run> GetRuns(const ClipTrack& inTrack) const;

private:
    /// Where the time lies once the clips have moved, and the other way round.
    TickTime Plan(const ClipTrack& inTrack, const TickTime& inTime) const;
    TickTime TakeBack(const ClipTrack& inTrack, const TickTime& inPlannedTime) const;
    CutSide GetSideAt(const ClipTrack& inTrack, const TickTime& inPlannedTime) const;
    CutSide FindHead(const ClipTrack& inTrack, const TickTime& inPosition, bool inSkipClipAtPosition,
                     const TrackItemGroup* inDragged) const;

    const Sequence& mSequence;
    /// By the start of a clip, how much further it moves than the clips before it. Ripples are planned from the last to
    /// the first, so what they ask for lies near the start of these lists.
    std::map<const ClipTrack*, std::map<TickTime, TickTime>> mSteps;
};

}
