/*
 * Hands the new track to the track group of its media type, which inserts it at the index within
 * one CommitEdit.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceInsertClipTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(mClipTrack->GetMediaType());
    QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group for the new track.");
    CommitEdit(mSequence, inTransaction,
               [&] { trackGroup->CreateInsertClipTrackAction(mClipTrack, mIndex)->Commit(inTransaction); });
}

}
