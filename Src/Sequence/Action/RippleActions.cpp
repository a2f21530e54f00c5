#include "SequenceSteps.h"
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

    const TickTime start = isBackward ? std::max(mPosition + offset, kTime_Zero) : TickTime(mPosition);
    SequenceChangedAction{mSequence, {start, kTime_Max}, /*mVideoChanged=*/true, /*mAudioChanged=*/true}.Commit(
        inTransaction);
}

void SequenceRippleDeleteAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mRippleDeleteInfo) mRippleDeleteInfo->outAdjustedTarget = mRippleDeleteInfo->inTarget;
    std::vector<TrackItemGroup::Segment> segments;
    mGroup->GetSegments(segments);
    CommitSyncLocked(mSequence, inTransaction, FindTracksToSyncLock(*mSequence.Get(), mGroup), [&] {
        for (const TrackItemGroup::Segment& segment : std::views::reverse(segments)) {
            const TickTime room = mSequence->GetLegalRippleDeleteOffset(segment.mStart, segment.mEnd);
            const TickTime offset = AlignRippleOffset(*mSequence.Get(), room);
            SequenceRippleAction{mSequence, segment.mStart, offset}.Commit(inTransaction);
            if (!mRippleDeleteInfo) continue;
            // A target inside the stretch that has closed lands at its start.
            TickTime& target = mRippleDeleteInfo->outAdjustedTarget;
            if (target > segment.mStart) target = std::max(target + offset, segment.mStart);
        }
    });
}

}
