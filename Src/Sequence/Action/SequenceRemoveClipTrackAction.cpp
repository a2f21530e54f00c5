/*
 * Removes one track by its index, using an action that the track group creates and that is
 * committed inside the sequence edit.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceRemoveClipTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(mMediaType);
    QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group to remove a track from.");
    CommitEdit(mSequence, inTransaction,
               [&] { trackGroup->CreateRemoveClipTrackAction(mIndex)->Commit(inTransaction); });
}

}
