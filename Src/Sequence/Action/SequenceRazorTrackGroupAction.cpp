/*
 * Cuts the unlocked tracks of one media type at the position as given, and throws before any step
 * if the sequence lacks that track group.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceRazorTrackGroupAction::Commit(const ITransactionRef& inTransaction) const
{
    const TrackGroupRef group(mSequence->GetTrackGroup(mMediaType));
    if (!group) throw exUnrecognizedMediaType();
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get()))
            ClipTrackRazorAction{track, mPosition}.Commit(inTransaction);
    });
}

}
