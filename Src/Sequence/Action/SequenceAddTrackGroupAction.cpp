/*
 * Adds a track group to the sequence as an undoable step, then gives it the sequence's in-use
 * state.
 */
#include "SequenceSteps.h"
#include <Sequence/Nesting.h>

namespace CV {
namespace {

struct AddTrackGroup {
    SequenceRef mSequence;
    TrackGroupRef mTrackGroup;
    void Do() { mSequence->AddTrackGroup(mTrackGroup); }
    void Undo() { mSequence->RemoveTrackGroup(mTrackGroup->GetMediaType()); }
};

}

void SequenceAddTrackGroupAction::Commit(const ITransactionRef& inTransaction) const
{
    // The sequence would refuse it, and undo would then remove the group that it has.
    if (mSequence->GetTrackGroup(mTrackGroup->GetMediaType())) {
        QELCORE_ASSERT(false, "The sequence has a track group of this media type already.");
        return;
    }
    // This runs before the step is recorded, as the step itself does no check of nesting.
    RequireNoCircle(*mSequence.Get(), mTrackGroup);
    // Undo finds the group by its media type alone.
    AddStep(inTransaction, AddTrackGroup{mSequence, mTrackGroup});
    mTrackGroup->CreateSetInUseAction(mSequence->IsInUse())->Commit(inTransaction);
}

}
