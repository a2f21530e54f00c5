/*
 * Moves one edge of a transition and leaves its cut where it is. A head trim needs
 * PlaceTransition, because the alignment counts from the start: with the cut at 100, a start that
 * goes from 90 to 95 changes it from 10 to 5. A tail trim keeps start and alignment, so PlaceItem
 * is enough.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceTrimTransitionAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mTrimOffset == kTime_Zero) return;
    const ClipTrackRef track = mSequence->GetClipTrack(*mTransition.Get());
    const ClipTrackItemRef outgoingItem(track->GetTransitionOutgoingClipItem(mTransition));
    const ClipTrackItemRef incomingItem(track->GetTransitionIncomingClipItem(mTransition));
    const TickTime start = mTransition->GetStart(), end = mTransition->GetEnd();
    CommitEdit(mSequence, inTransaction, [&] {
        if (mSideToTrim == kSequenceTrimType_Head) {
            QELCORE_ASSERT(outgoingItem != NULL, "A transition at the start of a clip has no head to trim.");
            PlaceTransition(mTransition, start + mTrimOffset, outgoingItem->GetEnd(), end, inTransaction);
        } else {
            QELCORE_ASSERT(incomingItem != NULL, "A transition at the end of a clip has no tail to trim.");
            PlaceItem(mTransition, start, end + mTrimOffset, inTransaction);
        }
    });
    ChangedRange changed;
    if (outgoingItem) changed.Add(*outgoingItem.Get());
    if (incomingItem) changed.Add(*incomingItem.Get());
    changed.Commit(inTransaction, track);
}

}
