/*
 * Moves the head or the tail of each selected clip by one offset, as a trim or, with mRateStretch,
 * as a change of speed. A transition that joins two clips at that side is removed first; then the
 * edge moves, the transitions there are fixed and the changed range is committed for the track.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceTrimItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mTrimOffset == kTime_Zero) return;
    const bool isHead = mSideToTrim == kSequenceTrimType_Head;
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ClipTrackItemRef& item : GetClipsOf(*mSelection.Get())) {
            const ClipTrackRef track = mSequence->GetClipTrack(*item.Get());
            const TickTime start = isHead ? item->GetStart() + mTrimOffset : item->GetStart();
            const TickTime end = isHead ? item->GetEnd() : item->GetEnd() + mTrimOffset;
            // Filled before the edit with the old and the new extent: a tail that goes from 100 to
            // 80 still counts up to 100.
            ChangedRange changed;
            changed.Add(*item.Get());
            changed.Add(start, end);

            const TransitionTrackItemRef transition(isHead ? item->GetHeadTransition() : item->GetTailTransition());
            if (transition && transition->HasOutgoingClip() && transition->HasIncomingClip())
                ClipTrackRemoveItemAction{track, transition}.Commit(inTransaction);
            if (mRateStretch) StretchClip(item, start, end, inTransaction);
            else if (isHead) TrackItemTrimStartAction{item, start}.Commit(inTransaction);
            else TrackItemTrimEndAction{item, end}.Commit(inTransaction);
            TrackItemFixTransitionsAction{mSequence, item, mSideToTrim.mSide}.Commit(inTransaction);
            changed.Commit(inTransaction, track);
        }
    });
}

}
