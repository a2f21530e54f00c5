/*
 * Closes the segments of a group through one SequenceRippleAction each and can carry a target time
 * along. SequenceRemoveItemsAction runs it once the items are detached.
 */
#include "SequenceSteps.h"
#include <ranges>

namespace CV {

void SequenceRippleDeleteAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mRippleDeleteInfo) mRippleDeleteInfo->outAdjustedTarget = mRippleDeleteInfo->inTarget;
    std::vector<TrackItemGroup::Segment> segments;
    mGroup->GetSegments(segments);
    CommitSyncLocked(mSequence, inTransaction, FindTracksToSyncLock(*mSequence.Get(), *mGroup.Get()), [&] {
        // Working from the back keeps the starts of the segments still to come valid, since a
        // ripple moves only what follows its own position.
        for (const TrackItemGroup::Segment& segment : std::views::reverse(segments)) {
            const TickTime room = mSequence->GetLegalRippleDeleteOffset(segment.mStart, segment.mEnd);
            const TickTime offset = AlignRippleOffset(*mSequence.Get(), room);
            SequenceRippleAction{mSequence, segment.mStart, offset}.Commit(inTransaction);
            if (!mRippleDeleteInfo) continue;
            // A target inside the stretch that has closed lands at its start.
            TickTime& target = mRippleDeleteInfo->outAdjustedTarget;
            // Closing 100 to 150 by -50 takes a target of 200 to 150, and one of 120 to 100
            // instead of 70.
            if (target > segment.mStart) target = std::max(target + offset, segment.mStart);
        }
    });
}

}
