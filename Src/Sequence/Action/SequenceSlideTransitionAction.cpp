/*
 * Slides a transition over its cut while the clips on both sides stay put. One from 90 to 110 with
 * the cut at 100 and an offset of 5 becomes 95 to 115, the cut still at 100.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceSlideTransitionAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mOffset == kTime_Zero) return;
    const ClipTrackRef track = mSequence->GetClipTrack(*mTransition.Get());
    const ClipTrackItemRef outgoing(track->GetTransitionOutgoingClipItem(mTransition));
    const ClipTrackItemRef incoming(track->GetTransitionIncomingClipItem(mTransition));
    CommitEdit(mSequence, inTransaction, [&] {
        PlaceTransition(mTransition, mTransition->GetStart() + mOffset, outgoing->GetEnd(),
                        mTransition->GetEnd() + mOffset, inTransaction);
    });
    TrackChangedAction{track, {outgoing->GetStart(), incoming->GetEnd()}}.Commit(inTransaction);
}

}
