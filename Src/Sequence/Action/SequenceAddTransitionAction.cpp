/*
 * Works out where the transition lies from the clips around the cut, sets its place, track index
 * and clip flags, and only then swaps it in on the track. The swap happens inside one CommitEdit:
 * old transitions go, the new one is added, and the clips are pointed at it.
 */
#include "SequenceSteps.h"
#include <CV/Sequence/IVideoTransitionTrackItem.h>

namespace CV {

void SequenceAddTransitionAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackItemRef& outgoing = mClips.mOutgoingItem;
    const ClipTrackItemRef& incoming = mClips.mIncomingItem;
    // The constructor of Clips demands at least one clip, so this is never null.
    const ClipTrackItemRef& owner = outgoing ? outgoing : incoming;
    const ClipTrackRef track = mSequence->GetClipTrack(*owner.Get());
    TickTime start, end, alignment;
    ClipTrack::GetTransitionDestination(mTransition, outgoing, incoming, /*inLimitToMedia=*/false, FrameRate(), start,
                                        end, alignment);
    // No step has been added up to here, so a transition without room leaves the transaction as it
    // was.
    if (start >= end) return;

    if (const IVideoTransitionTrackItemRef video{mTransition.Get()})
        video->CreateSetTransitionSequenceAction(mSequence)->Commit(inTransaction);
    // The alignment counts from the start: a start of 90 and an alignment of 10 give 100 here.
    PlaceTransition(mTransition, start, start + alignment, end, inTransaction);
    if (mTransition->GetTrackIndex() != owner->GetTrackIndex())
        TrackItemSetTrackIndexAction(mTransition, owner->GetTrackIndex()).Commit(inTransaction);
    TransitionSetHasIncomingClipAction(mTransition, incoming != NULL).Commit(inTransaction);
    TransitionSetHasOutgoingClipAction(mTransition, outgoing != NULL).Commit(inTransaction);

    CommitEdit(mSequence, inTransaction, [&] {
        if (outgoing && outgoing->GetTailTransition())
            ClipTrackRemoveItemAction{track, outgoing->GetTailTransition()}.Commit(inTransaction);
        if (incoming && incoming->GetHeadTransition())
            ClipTrackRemoveItemAction{track, incoming->GetHeadTransition()}.Commit(inTransaction);
        ClipTrackAddItemAction{track, mTransition}.Commit(inTransaction);
        // Collects the extent of each clip present, and is committed last, once both refer to the
        // new transition.
        ChangedRange changed;
        if (outgoing) {
            TrackItemSetTailTransitionAction(outgoing, mTransition).Commit(inTransaction);
            changed.Add(*outgoing.Get());
        }
        if (incoming) {
            TrackItemSetHeadTransitionAction(incoming, mTransition).Commit(inTransaction);
            changed.Add(*incoming.Get());
        }
        changed.Commit(inTransaction, track);
    });
}

}
