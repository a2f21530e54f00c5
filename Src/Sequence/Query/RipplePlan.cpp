/*
 * Works out where clips will lie after a series of ripples, without moving any of them. mSteps
 * holds the offsets of each track by the original start of a clip; Plan turns an original time
 * into a planned one, and TakeBack turns it back. The searches walk a track in planned time
 * through GetSideAt, so a ripple sees the ones planned before it. For each ripple the heads are
 * found first, then the offset, and Add records both; GetRuns sums up at the end.
 */
#include <Sequence/Action/SequenceSteps.h>
#include <Sequence/Query/RipplePlan.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <algorithm>
#include <qelcore/Debug.h>

namespace CV {

// A null group holds nothing. The clip itself is dereferenced, so the callers test it first.
static bool Holds(const TrackItemGroup* inGroup, const ClipTrackItemRef& inClip)
{
    return inGroup && inGroup->Find(*inClip.Get());
}

// Adds up the steps that start at or before the time. With steps of -10 at 100 and -5 at 200, 150
// becomes 140 and 200 becomes 185. kTrackTime_Max has to stay as it is, or FindHead would miss the
// end of the track.
TickTime RipplePlan::Plan(const ClipTrack& inTrack, const TickTime& inTime) const
{
    const auto steps = mSteps.find(&inTrack);
    if (steps == mSteps.end() || inTime == kTrackTime_Max) return inTime;
    TickTime planned = inTime;
    for (auto step = steps->second.begin(); step != steps->second.end() && step->first <= inTime; ++step)
        planned += step->second;
    return planned;
}

TickTime RipplePlan::TakeBack(const ClipTrack& inTrack, const TickTime& inPlannedTime) const
{
    const auto steps = mSteps.find(&inTrack);
    if (steps == mSteps.end()) return inPlannedTime;
    TickTime time = inPlannedTime;
    for (const auto& [start, offset] : steps->second) {
        // Where two original times lead to the same planned one, the moved clip wins: with a step
        // of -10 at 100, a planned 90 gives 100, while 89 stays 89.
        if (time - offset < start) break;
        time -= offset;
    }
    return time;
}

CutSide RipplePlan::GetSideAt(const ClipTrack& inTrack, const TickTime& inPlannedTime) const
{
    const CutSide side = CutSide::At(inTrack, TakeBack(inTrack, inPlannedTime));
    const TickTime start = Plan(inTrack, side.mStart);
    // A clip keeps its length. Planning its end instead would also count a step of the next clip,
    // if that starts right there.
    return {side.mClip, start, side.mClip ? start + side.GetDuration() : Plan(inTrack, side.mEnd)};
}

CutSide RipplePlan::FindHead(const ClipTrack& inTrack, const TickTime& inPosition, bool inSkipClipAtPosition,
                             const TrackItemGroup* inDragged) const
{
    for (CutSide side = GetSideAt(inTrack, inPosition);; side = GetSideAt(inTrack, side.mEnd)) {
        // A clip that spans the position stays in both cases; one that starts exactly at it stays
        // only if it is to be skipped.
        const bool stays = inSkipClipAtPosition ? side.mStart <= inPosition : side.mStart < inPosition;
        if (side.mClip && !stays && !Holds(inDragged, side.mClip)) return side;
        if (side.mEnd >= kTrackTime_Max) return {};
    }
}

void RipplePlan::AddHeads(const TickTime& inPosition, bool inSkipClipAtPosition, const TrackItemGroup* inDragged,
                          TrackItemInfoSet& ioHeads) const
{
    const auto add = [&](const TrackItem& inClip, const TickTime& inStart) {
        ioHeads.AddInfo({inStart, inClip.GetTrackIndex(), kTrackItemType_Clip, inClip.GetMediaType()},
                        /*inKeepEarliest=*/true);
    };
    for (const auto& [mediaType, trackGroup] : mSequence.GetTrackGroups()) {
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) {
            if (track->IsLocked()) continue;
            const CutSide head = FindHead(*track.Get(), inPosition, inSkipClipAtPosition, inDragged);
            if (!head.mClip) continue;
            add(*head.mClip.Get(), head.mStart);

            const LinkRef link = mSequence.FindLink(head.mClip, /*inSearchGroups=*/true);
            if (!link) continue;
            for (const TrackItemRef& partner : link->GetTrackItems()) {
                // In the middle of an edit a link still holds the clips that have left their tracks.
                if (!partner->IsAttached()) continue;
                // The partner's track may be locked; FindRoomBefore then sets no limit for it and
                // Add passes over it.
                const ClipTrackRef partnerTrack = mSequence.GetClipTrack(*partner.Get());
                const TickTime start = Plan(*partnerTrack.Get(), partner->GetStart());
                const bool overlaps = start < head.mEnd && head.mStart < start + partner->GetDuration();
                if (overlaps) add(*partner.Get(), start);
            }
        }
    }
}

TickTime RipplePlan::FindRoomBefore(const TrackItemInfo& inHead, const TrackItemGroup* inRemoved) const
{
    // kTime_Max means that this head does not limit the ripple.
    if (inHead.mStart == kTrackTime_Max) return kTime_Max;
    const ClipTrackRef track = mSequence.GetClipTrack(inHead.mMediaType, inHead.mTrackIndex);
    if (track->IsLocked()) return kTime_Max;
    if (inHead.mStart <= kTime_Zero) return kTime_Zero;
    const CutSide head = GetSideAt(*track.Get(), inHead.mStart);
    QELCORE_ASSERT(head.mClip != NULL, "The first item of a ripple is no longer a clip.");
    if (head.mStart <= kTime_Zero) return kTime_Zero;
    const CutSide before = GetSideAt(*track.Get(), head.mStart - TickTime::TicksToTime(1));
    // Only the nearest side counts: a gap from 60 to 90 before a head at 90 gives 30, whatever
    // lies before the gap.
    return !before.mClip || Holds(inRemoved, before.mClip) ? before.GetDuration() : kTime_Zero;
}

TickTime RipplePlan::FindLimit(const TrackItemInfoSet& inHeads) const
{
    TickTime room = kTime_Max;
    for (const TrackItemInfo& head : inHeads) {
        room = std::min(room, FindRoomBefore(head, /*inRemoved=*/nullptr));
        if (room == kTime_Zero) break;
    }
    const TickTime actualOffset = AlignRippleOffset(mSequence, -room);
    QELCORE_ENSURE(actualOffset <= qelmediatypes::kTime_Zero);
    return actualOffset;
}

TickTime RipplePlan::FindOffsetToClose(const TickTime& inStart, const TickTime& inEnd, TrackItemInfoSet& outHeads) const
{
    AddHeads(inStart, /*inSkipClipAtPosition=*/true, /*inDragged=*/nullptr, outHeads);
    // Both values are zero or less, so the greater is the shorter move: a range from 100 to 150
    // with a limit of -30 closes by 30.
    return std::max(inStart - inEnd, FindLimit(outHeads));
}

void RipplePlan::Add(const TrackItemInfoSet& inHeads, const TickTime& inOffset)
{
    for (const TrackItemInfo& head : inHeads) {
        const ClipTrackRef track = mSequence.GetClipTrack(head.mMediaType, head.mTrackIndex);
        if (track->IsLocked() || !track->IsSyncLocked()) continue;
        // Heads carry planned starts, while the steps are kept by original ones.
        const TickTime start = TakeBack(*track.Get(), head.mStart);
        mSteps[track.Get()][start] += inOffset;
    }
}

std::vector<RipplePlan::Run> RipplePlan::GetRuns(const ClipTrack& inTrack) const
{
    std::vector<Run> runs;
    const auto steps = mSteps.find(&inTrack);
    if (steps == mSteps.end()) return runs;
    // Has to start at zero. Steps of -10 at 100 and -5 at 200 give a run of -10 from 100 to 200
    // and one of -15 from 200 on.
    TickTime offset;
    for (const auto& [start, step] : steps->second) {
        offset += step;
        if (!runs.empty()) runs.back().mEnd = start;
        runs.push_back({start, kTime_Max, offset});
    }
    return runs;
}

}
