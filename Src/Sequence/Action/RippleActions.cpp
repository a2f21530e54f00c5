/*
 * Shifts the later part of a sequence, either from one position by an offset or to close the gaps
 * that removed items leave. Closing gaps is planned first, from the last gap to the first, and
 * then carried out track by track in one go. Offsets are aligned before use, and where nothing is
 * left of them nothing moves or is announced.
 */
#include "SequenceSteps.h"
#include <Sequence/Query/RipplePlan.h>
#include <ranges>

namespace CV {

void SequenceRippleAction::Commit(const ITransactionRef& inTransaction) const
{
    const TickTime offset = AlignRippleOffset(*mSequence.Get(), mOffset);
    if (offset == kTime_Zero) return;
    const bool isBackward = offset < kTime_Zero;
    TrackItemInfoSet heads;
    mSequence->GenerateRippleHeadItemInfoList(mPosition, /*inSkipClipAtPosition=*/isBackward, heads);
    RippleSequence(mSequence, heads, mPosition, offset, inTransaction);

    // Going back by 30 from 100, the change begins at 70, where the first clips may land, but
    // never before zero.
    const TickTime start = isBackward ? std::max(mPosition + offset, kTime_Zero) : TickTime(mPosition);
    SequenceChangedAction{mSequence, {start, kTime_Max}, /*mVideoChanged=*/true, /*mAudioChanged=*/true}.Commit(
        inTransaction);
}

static void MoveAsPlanned(const SequenceRef& inSequence, const RipplePlan& inPlan, const ITransactionRef& inTransaction)
{
    for (const auto& [mediaType, group] : inSequence->GetTrackGroups()) {
        for (const ClipTrackRef& track : group->GetClipTrackList()) {
            for (const auto& [start, end, offset] : inPlan.GetRuns(*track.Get())) {
                // A run with an end is shifted within its limits; one that is open to the end of
                // time ripples.
                if (end < kTime_Max) ClipTrackShiftAction{track, {start, end}, offset}.Commit(inTransaction);
                else ClipTrackRippleAction{track, start, offset, /*mStrict=*/false}.Commit(inTransaction);
            }
            TrackInfoChangedAction{track, {kTime_Zero, kTime_Max}}.Commit(inTransaction);
        }
    }
}

void SequenceRippleDeleteAction::Commit(const ITransactionRef& inTransaction) const
{
    // Set before anything can return early, so the caller finds a valid target even if no gap
    // closes.
    if (mRippleDeleteInfo) mRippleDeleteInfo->outAdjustedTarget = mRippleDeleteInfo->inTarget;
    std::vector<TrackItemGroup::Segment> segments;
    mGroup->GetSegments(segments);
    CommitSyncLocked(mSequence, inTransaction, FindTracksToSyncLock(*mSequence.Get(), mGroup), [&] {
        RipplePlan plan(*mSequence.Get());
        TickTime changedFrom = kTime_Max;
        // From the back, so that closing one gap leaves the times of those still to come
        // untouched. With gaps at 10 to 20 and 50 to 60, a target of 100 goes to 90 and then to
        // 80.
        for (const TrackItemGroup::Segment& segment : std::views::reverse(segments)) {
            TrackItemInfoSet heads;
            const TickTime room = plan.FindOffsetToClose(segment.mStart, segment.mEnd, heads);
            const TickTime offset = AlignRippleOffset(*mSequence.Get(), room);
            if (offset == kTime_Zero) continue;
            plan.Add(heads, offset);
            changedFrom = std::min(changedFrom, std::max(segment.mStart + offset, kTime_Zero));
            if (!mRippleDeleteInfo) continue;
            // A target inside the stretch that has closed lands at its start.
            TickTime& target = mRippleDeleteInfo->outAdjustedTarget;
            if (target > segment.mStart) target = std::max(target + offset, segment.mStart);
        }
        // Still at its initial value, so no gap could be closed.
        if (changedFrom == kTime_Max) return;
        CommitEdit(mSequence, inTransaction, [&] { MoveAsPlanned(mSequence, plan, inTransaction); });
        SequenceChangedAction{mSequence, {changedFrom, kTime_Max}, /*mVideoChanged=*/true, /*mAudioChanged=*/true}
            .Commit(inTransaction);
    });
}

}
