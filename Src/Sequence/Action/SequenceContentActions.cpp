/*
 * Walks the track groups of a sequence to update or remove what its items hold. A new sequence ID
 * is followed by handing the sequence to the video effects and transitions again; clips of a
 * master clip are collected and removed per media type; the in-use state is passed down to each
 * track group.
 */
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Sequence/IVideoTransitionTrackItem.h>
#include <Component/ComponentChain.h>
#include <Sequence/Action/SequenceActions.h>

// The edits that reach what the items of a sequence play: their clips, effects and transitions.
namespace CV {

// Clips without a component chain and transitions that are not video transitions are skipped.
static void HandSequenceToEffects(const ClipTrack& inTrack, const ISequenceRef& inSequence,
                                  const ITransactionRef& inTransaction)
{
    for (const ClipTrackItemRef& item : inTrack.GetClipItems()) {
        const IComponentChainPrivateRef chain(item->GetComponentChain());
        if (chain) inTransaction->CommitAction(chain->CreateSetSequenceAction(inSequence));
    }
    for (const TransitionTrackItemRef& item : inTrack.GetTransitionItems()) {
        const IVideoTransitionTrackItemRef transition(item);
        if (transition) inTransaction->CommitAction(transition->CreateSetTransitionSequenceAction(inSequence));
    }
}

void SetSequenceIDAction::Commit(const ITransactionRef& inTransaction) const
{
    // The ID changes first, so the effects are handed a sequence that has its new one already.
    SetValueAction<&Sequence::GetSequenceID, &Sequence::SetSequenceID>(mSequence, mSequenceID).Commit(inTransaction);
    const TrackGroupRef videoTracks(mSequence->GetTrackGroup(kMediaType_Video));
    if (!videoTracks) return;
    for (const ClipTrackRef& track : videoTracks->GetClipTrackList()) {
        HandSequenceToEffects(*track.Get(), mSequence, inTransaction);
    }
}

void DeleteChildClipsAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const auto& [mediaType, trackGroup] : mSequence->GetTrackGroups()) {
        if (mMediaType != kMediaType_Any && mMediaType != mediaType) continue;
        // The items are gathered before any is removed, so no track's list changes while it is
        // walked. Each media type gets its own selection and removal.
        TrackItemList items;
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) {
            for (const ClipTrackItemRef& item : track->GetClipItems()) {
                // Compares the objects themselves, so another master clip with equal content does
                // not match.
                if (item->GetChildClip()->GetMasterClip().Get() == mMasterClip.Get()) items.push_back(item);
            }
        }
        if (items.empty()) continue;
        const TrackItemSelectionRef selection = TrackItemSelection::Create();
        selection->AddItems(items);
        inTransaction->CommitAction(
            mSequence->CreateRemoveItemsAction(selection, mRipple, mediaType, /*inKeepLockedItems=*/true));
    }
}

void SetChildClipsInUseAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const auto& [mediaType, trackGroup] : mSequence->GetTrackGroups()) {
        inTransaction->CommitAction(trackGroup->CreateSetInUseAction(mInUse));
    }
}

}
