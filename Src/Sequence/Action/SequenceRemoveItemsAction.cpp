/*
 * Removes the selected items and, if asked, closes the gaps they leave. Change notices are
 * committed ahead of the edit, transitions are detached before clips, and the ripple comes last,
 * when the room is free.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceRemoveItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mSelection->GetItemCount() == 0) return;
    // A ripple shifts video and audio alike, so both count as changed whatever is selected.
    const bool videoChanges = mRipple || mSelection->ContainsMediaType(kMediaType_Video);
    const bool audioChanges = mRipple || mSelection->ContainsMediaType(kMediaType_Audio);
    SequenceChangedAction{mSequence, {mSelection->GetStart(), mSelection->GetEnd()}, videoChanges, audioChanges}.Commit(
        inTransaction);
    TrackInfoChangedFromLinksAction{mSequence, mSelection}.Commit(inTransaction);
    CommitEdit(mSequence, inTransaction, [&] {
        SequenceDetachItemsAction{mSequence, mSelection, kTrackItemType_Transition}.Commit(inTransaction);
        SequenceDetachItemsAction{mSequence, mSelection, kTrackItemType_Clip}.Commit(inTransaction);
        if (mRipple) SequenceRippleDeleteAction{mSequence, mSelection, mRippleDeleteInfo}.Commit(inTransaction);
    });
}

}
