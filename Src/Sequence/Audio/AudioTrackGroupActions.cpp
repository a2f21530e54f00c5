/*
 * Turns edits of the mix into steps that can be undone: routing a track, choosing a send, and
 * adding or removing submixes and clip tracks. An action's Commit adds small steps to a
 * transaction, and each step takes effect as it is added, so later lines see the result of earlier
 * ones. Undo runs the steps backwards, which is why their order matters throughout. Joining and
 * leaving the mix are actions of their own that the larger ones reuse. The group's Create methods
 * at the end check their arguments and wrap the actions.
 */
#include "SignalPath.h"
#include <Component/ComponentChain.h>
#include <Component/Mixer/AudioSend.h>
#include <Core/CompoundAction.h>
#include <Core/Transaction.h>
#include <Sequence/Action/TrackActions.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioTrackGroupActions.h>
#include <Utils/WholeStep.h>
#include <algorithm>

namespace CV {
namespace {

using SetAssignAction = SetValueAction<&AudioTrackImpl::GetAssign, &AudioTrackImpl::SetAssign>;

/// A step that is another one backwards.
template <class Step> struct Opposite : Step {
    // The calls are qualified because a plain Do or Undo would find the methods of this struct and
    // call itself without end.
    void Do() { Step::Undo(); }
    void Undo() { Step::Do(); }
};

bool IsMember(const AudioTrackGroupRef& inGroup, const AudioTrackImplRef& inTrack)
{
    return inTrack->GetGroup() == inGroup.Get();
}

// A change without a record may have brought or taken tracks and sends. What has no place in the mix any more, or has
// found it already, is left alone by the undo and redo of these steps.

/// What a track feeds. The place in the inlet is kept, so that undo gives back the same document.
struct Route {
    AudioMixTrackRef mTarget; // may be empty
    IAudioPanProcessorRef mPanner;
    UInt32 mPosition = kInletEnd;
};

// Moves a track from one inlet to another, together with its panner and its assign. Do and Undo
// are the same move with the two routes exchanged. Each move notes the place that the track gives
// up: if it was at 2 in the old inlet, undo puts it back at 2.
struct SetRoute {
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    Route mNew;
    // Filled in when the step is built, while the track still has its former route. It reads
    // mGroup and mTrack, so these must be declared before it.
    Route mOld{mGroup->FindMixTrack(mTrack->GetAssign()), mTrack->GetPanProcessor()};

    void Do() { Follow(mNew, mOld); }
    void Undo() { Follow(mOld, mNew); }
    void Follow(const Route& inRoute, Route& ioFormerRoute)
    {
        const AudioMixTrackRef& target = inRoute.mTarget;
        const AudioMixTrackRef formerTarget = mGroup->FindMixTrack(mTrack->GetAssign());
        const bool isPossible = IsMember(mGroup, mTrack) && (!target || IsMember(mGroup, target));
        // With the same target nothing is done, not even a change of panner. This also keeps a
        // track from entering an inlet twice.
        if (!isPossible || target == formerTarget) return;

        const IAudioPanProcessorRef formerPanner = mTrack->GetPanProcessor();
        if (inRoute.mPanner != formerPanner) mTrack->SetPanner(inRoute.mPanner);
        // Adding to the new inlet can fail. The track is then still in the old one with its old
        // assign, so putting the panner back restores the former state.
        const OnFailure takeBack([&] { mTrack->SetPanner(formerPanner); });
        // The track enters the new inlet before it leaves the old one, so a failure here does not
        // leave it in neither.
        if (target) target->AddGenerator(mTrack, inRoute.mPosition);
        if (formerTarget) ioFormerRoute.mPosition = formerTarget->RemoveGenerator(mTrack);
        // Comes last, because formerTarget was looked up through the assign, and the assign should
        // name a mix track whose inlet holds the track.
        mTrack->SetAssign(target ? target->GetTrackID() : kAudioMixTrack_None);
    }
};

/// Puts a send that is in the track's chain into the inlet of its target.
struct ConnectSend {
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    AudioSendRef mSend;
    UInt32 mPosition = kInletEnd;

    void Do()
    {
        const AudioMixTrackRef target = mGroup->FindMixTrack(mSend->GetTargetID());
        const bool isInChain = mTrack->GetComponentChain()->FindComponentIndex(mSend) != kComponentIndex_Invalid;
        // A send must be in the chain before it can feed an inlet. Actions that add or remove
        // sends order their steps accordingly, in both directions.
        if (target && isInChain && IsMember(mGroup, mTrack) && !Feeds(target)) target->AddGenerator(mSend, mPosition);
    }
    void Undo()
    {
        const AudioMixTrackRef target = mGroup->FindMixTrack(mSend->GetTargetID());
        // Remembers the place, so that a later Do puts the send back where it was among the other
        // generators.
        if (target && Feeds(target)) mPosition = target->RemoveGenerator(mSend);
    }
    bool Feeds(const AudioMixTrackRef& inTarget) const
    {
        const AudioGenerators& generators = inTarget->GetInlet()->GetGenerators();
        return std::ranges::find(generators, UlvoUnknownRef(mSend)) != generators.end();
    }
};
using DisconnectSend = Opposite<ConnectSend>;

/// Outside the group the track has no ID.
struct InsertSubMixTrack {
    AudioTrackGroupRef mGroup;
    AudioMixTrackRef mTrack;
    UInt32 mIndex;
    UInt32 mID;
    // Tells the first insertion from a redo. The first time, a bad index is an error that
    // InsertSubMixTrack reports; afterwards the list may have become shorter, and the index is
    // limited to its end.
    bool mWasDone = false;

    void Do()
    {
        // On redo the track may have found a group in the meantime, and then it is left there.
        if (mWasDone && mTrack->GetGroup()) return;
        mGroup->InsertSubMixTrack(mTrack, mWasDone ? std::min(mIndex, mGroup->GetSubMixTrackCount()) : mIndex);
        // The ID is fixed when the step is built, so undo followed by redo gives the track the
        // same one, and assigns that name it still fit.
        mTrack->SetID(mID);
        mWasDone = true;
    }
    void Undo()
    {
        if (!IsMember(mGroup, mTrack)) return;
        // Feeders that the history knows were moved by steps of their own. Any that are left would
        // go on naming a track that is no longer in the group.
        if (mTrack->HasInputs()) RerouteLateFeeders();
        // Uses the track's present index, since other submixes may have come or gone since mIndex
        // was noted.
        mGroup->RemoveSubMixTrack(static_cast<UInt32>(mTrack->GetIndex()));
        mTrack->SetID(kAudioMixTrack_None);
    }
    void RerouteLateFeeders() const // of which the history knows nothing
    {
        const TransactionRef steps = Transaction::Create();
        // If rerouting fails halfway, the steps already done are taken back and the submix stays
        // where it is.
        const OnFailure takeBack([&] { steps->TakeBack(); });
        RerouteFeedersAction{mGroup, mTrack}.Commit(steps);
    }
};
using RemoveSubMixTrack = Opposite<InsertSubMixTrack>;

/// Changes nothing when it is done. Undo gives the track's panner the count of adaptive channels that it had.
struct RestoreAdaptiveChannels {
    AudioTrackImplRef mTrack;
    // Read when the step is built, so the step has to be added before the change that it protects
    // against.
    SInt32 mCount = mTrack->GetNumAdaptiveChannels();
    void Do() {}
    void Undo() { mTrack->SetPannerNumAdaptiveChannels(mCount); }
};

/// Looks for the track when it commits: an edit before it in the same action may have changed the list.
struct RemoveClipTrackFromMixAction {
    AudioTrackGroupRef mGroup;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The track leaves the mix while it is still in the group, because SetRoute does nothing
        // for a track that is not a member.
        LeaveMixAction{mGroup, AudioTrackImplRef(mGroup->GetClipTrack(mIndex))}.Commit(inTransaction);
        // Names the base explicitly: the group's own version creates this very action again and
        // would never come to an end.
        mGroup->TrackGroup::CreateRemoveClipTrackAction(mIndex)->Commit(inTransaction);
    }
};

/// Tells players, and sequences that have this one nested in them, that the track sounds different.
void AnnounceNewSound(const ITransactionRef& inTransaction, const AudioTrackImplRef& inTrack)
{
    Track* const track = &inTrack->GetTrack();
    // The range runs from zero to the maximum because a change in the mix concerns the track over
    // its whole length.
    AddMessageStep(inTransaction, track, TrackChangedMessage(track, kTime_Zero, kTime_Max));
}

void RequireMember(const AudioTrackGroupRef& inGroup, const AudioTrackImplRef& inTrack)
{
    QELCORE_REQUIRE(IsMember(inGroup, inTrack), "Only a track of the group can feed its mix tracks.");
}

// Keeps the mix free of loops. If submix A already feeds submix B, routing B into A is refused,
// since B would then reach itself through A.
void RequireRoute(const AudioTrackGroupRef& inGroup, const AudioTrackImplRef& inTrack, const AudioMixTrackRef& inTarget)
{
    QELCORE_REQUIRE(inTrack != inGroup->GetMasterTrack(), "The master feeds no other track.");
    QELCORE_REQUIRE(!inGroup->Feeds(inTarget, inTrack), "The track would feed itself.");
}

/// inTarget may be empty.
void ChangeRoute(const ITransactionRef& inTransaction, const AudioTrackGroupRef& inGroup,
                 const AudioTrackImplRef& inTrack, const AudioMixTrackRef& inTarget)
{
    if (inTarget) RequireRoute(inGroup, inTrack, inTarget);
    SetRoute step{inGroup, inTrack, {inTarget, inTrack->GetPanProcessor()}};
    const AudioMixTrackRef& oldTarget = step.mOld.mTarget;
    // A new panner is made only if the track had no target or the channels of the two targets call
    // for different ones. Otherwise the present panner stays, with the settings it has. Without a
    // new target it stays as well.
    if (inTarget && (!oldTarget || !TakeSamePanner(oldTarget->GetChannels(), inTarget->GetChannels())))
        step.mNew.mPanner = inGroup->CreatePanner(inTrack, inTarget);
    // oldTarget refers into step, so it must not be used once step has been moved away.
    AddStep(inTransaction, std::move(step));
}

void RemoveFromChain(const ITransactionRef& inTransaction, const AudioTrackImplRef& inTrack, const AudioSendRef& inSend)
{
    const IComponentChainEditorRef editor(inTrack->GetComponentChain());
    editor->CreateRemoveComponentAction(IComponentRef(inSend))->Commit(inTransaction);
}

AudioSendRef CreateSend(const AudioTrackImplRef& inTrack, SInt32 inSendIndex, const AudioMixTrackRef& inTarget)
{
    const AudioSendRef send = AudioSend::Create(inSendIndex);
    // The send takes over the format and automation mode of the track whose chain it enters, and
    // so starts out consistent with it.
    send->SetFrameRate(inTrack->GetFrameRate());
    send->SetChannelType(inTrack->GetChannelType());
    send->SetChannelLayout(inTrack->GetChannels());
    send->SetTarget(inTarget);
    send->SetAutomationMode(inTrack->GetAutomationMode());
    return send;
}

AudioMixTrackRef RequireMixTrack(const IAudioTrackRef& inMixTrack)
{
    QELCORE_REQUIRE(inMixTrack != NULL);
    // Clip tracks are audio tracks too, so they are turned away before the cast to a mix track.
    QELCORE_REQUIRE(IClipTrackRef(inMixTrack) == NULL);
    const AudioMixTrackRef trackImpl(inMixTrack);
    QELCORE_REQUIRE(trackImpl != NULL);
    return trackImpl;
}

AudioTrackImplRef RequireAudioTrack(const IAudioTrackRef& inTrack)
{
    QELCORE_REQUIRE(inTrack != NULL);
    QELCORE_REQUIRE(AudioTrackImplRef(inTrack) != NULL);
    return AudioTrackImplRef(inTrack);
}

}

void DisarmTrack::Do()
{
    mWasArmed = mTrack->IsRecordEnabled();
    // Noted before recording is switched off, because undo has to arm the track with the same
    // channel type. A track that was not armed is left alone both ways.
    mRecordChannelType = mTrack->GetRecordChannelType();
    if (mWasArmed) mTrack->SetRecordEnabled(false);
}

void DisarmTrack::Undo()
{
    if (mWasArmed) mTrack->SetRecordEnabled(/*inEnabled=*/true, mRecordChannelType);
}

void SetAutomationModeAction::Commit(const ITransactionRef& inTransaction) const
{
    using SetModeAction = SetValueAction<&AudioTrackImpl::GetAutomationMode, &AudioTrackImpl::SetAutomationMode>;
    // Must be read before the commit, which changes it at once. Choosing the mode that is already
    // set announces nothing.
    const SInt32 oldMode = mTrack->GetAutomationMode();
    SetModeAction(mTrack, mAutomationMode).Commit(inTransaction);
    if (mAutomationMode != oldMode) AnnounceNewSound(inTransaction, mTrack);
}

void SetNumAdaptiveChannelsAction::Commit(const ITransactionRef& inTransaction) const
{
    using SetGroupCountAction =
        SetValueAction<&AudioTrackGroup::GetNumAdaptiveChannels, &AudioTrackGroup::SetNumAdaptiveChannels>;
    // These steps go in before the group's count changes, so on undo they run after it. Undoing
    // the group's count sets the panners again from that count, and only then does each one get
    // back the number it really had.
    for (const AudioTrackImplRef& track : mGroup->GetAudioTracks())
        AddStep(inTransaction, RestoreAdaptiveChannels{track});
    SetGroupCountAction(mGroup, mNumAdaptiveChannels).Commit(inTransaction);
}

void AudioTrackGroupAssignAudioTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    RequireMember(mGroup, mTrack);
    const UInt32 oldID = mTrack->GetAssign();
    // An ID that belongs to no mix track gives an empty target, and the track then feeds nothing.
    ChangeRoute(inTransaction, mGroup, mTrack, mGroup->FindMixTrack(mMixTrackID));
    // Compares the result, not the request: asking for the present target changes nothing and
    // sends no message.
    if (mTrack->GetAssign() != oldID) AnnounceNewSound(inTransaction, mTrack);
}

void AudioSendSelectAction::Commit(const ITransactionRef& inTransaction) const
{
    RequireMember(mGroup, mTrack);
    const AudioMixTrackRef target = mGroup->FindMixTrack(mTargetID);
    // Checked before the old send is removed, so a route that is refused leaves it in place.
    if (target) RequireRoute(mGroup, mTrack, target);
    if (const AudioSendRef oldSend = mTrack->FindSend(mSendIndex)) {
        // Out of the inlet first, then out of the chain. Undo runs the other way, so the send is
        // back in its chain when ConnectSend looks for it there.
        AddStep(inTransaction, DisconnectSend{{mGroup, mTrack, oldSend}});
        RemoveFromChain(inTransaction, mTrack, oldSend);
    }
    if (!target) return;

    const AudioSendRef send = CreateSend(mTrack, mSendIndex, target);
    const IComponentChainRef chain = mTrack->GetComponentChain();
    // Looked up after the old send has gone, so the position fits the chain as it now is.
    const UInt32 position = FindSlotPosition(chain->GetComponents(), /*inIsSend=*/true, mSendIndex, mPreFader);
    IComponentChainEditorRef(chain)->CreateInsertComponentAction(send, position)->Commit(inTransaction);
    // Must follow the insertion, since ConnectSend ignores a send that is not in the chain.
    AddStep(inTransaction, ConnectSend{mGroup, mTrack, send});
}

void JoinMixAction::Commit(const ITransactionRef& inTransaction) const
{
    // A track that comes from a group which is gone may still name a mix track, but it is in no inlet here.
    if (mTrack->GetAssign() != kAudioMixTrack_None) SetAssignAction(mTrack, kAudioMixTrack_None).Commit(inTransaction);
    // With no old target, ChangeRoute creates a panner that suits the master.
    ChangeRoute(inTransaction, mGroup, mTrack, AudioMixTrackRef(mGroup->GetMasterTrack()));
    const bool knowsTargets = mTrack->GetFormerGroup() == mGroup->GetGUID(); // elsewhere, IDs are those of other tracks
    for (const AudioSendRef& send : mTrack->GetSends()) {
        const AudioMixTrackRef target = mGroup->FindMixTrack(send->GetTargetID());
        const bool fits = knowsTargets && target && target != mTrack &&
                          TakeSamePanner(GetOutputChannels(send), target->GetChannels());
        // Sends that cannot be connected here are removed, so none stays in the chain with a
        // target ID that means nothing in this group.
        if (fits) AddStep(inTransaction, ConnectSend{mGroup, mTrack, send});
        else RemoveFromChain(inTransaction, mTrack, send);
    }
    // On undo the step notes whether the track is armed and disarms it before it leaves. Redo arms
    // it again if it was.
    if (const AudioClipTrackRef clipTrack(mTrack); clipTrack)
        AddStep(inTransaction, Opposite<DisarmTrack>{{clipTrack}});
}

void LeaveMixAction::Commit(const ITransactionRef& inTransaction) const
{
    // The sends leave the inlets but stay in the chain with their target IDs, so JoinMixAction can
    // connect them again if the track returns to the same group.
    for (const AudioSendRef& send : mTrack->GetSends()) AddStep(inTransaction, DisconnectSend{{mGroup, mTrack, send}});
    ChangeRoute(inTransaction, mGroup, mTrack, {});
    if (const AudioClipTrackRef clipTrack(mTrack); clipTrack) AddStep(inTransaction, DisarmTrack{clipTrack});
}

void RerouteFeedersAction::Commit(const ITransactionRef& inTransaction) const
{
    const AudioMixTrackRef master(mGroup->GetMasterTrack());
    for (const AudioTrackImplRef& track : mGroup->GetAudioTracks()) {
        // A main route moves on to the master so that the track stays audible, while sends to the
        // mix track are removed below and not redirected.
        if (track->GetAssign() == mMixTrack->GetTrackID()) ChangeRoute(inTransaction, mGroup, track, master);
        for (const AudioSendRef& send : track->GetSends()) {
            if (send->GetTargetID() != mMixTrack->GetTrackID()) continue;
            AddStep(inTransaction, DisconnectSend{{mGroup, track, send}});
            RemoveFromChain(inTransaction, track, send);
        }
    }
}

void AudioTrackGroupInsertSubMixTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    // Inserts the track before it joins the mix, because SetRoute and ConnectSend do nothing for a
    // track outside the group.
    AddStep(inTransaction, InsertSubMixTrack{mGroup, mTrack, mIndex, mGroup->GetNextTrackID()});
    JoinMixAction{mGroup, mTrack}.Commit(inTransaction);
    AnnounceNewSound(inTransaction, AudioTrackImplRef(mGroup->GetMasterTrack()));
}

void AudioTrackGroupAppendSubMixTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    AudioTrackGroupInsertSubMixTrackAction{mGroup, mTrack, mGroup->GetSubMixTrackCount()}.Commit(inTransaction);
}

void AudioTrackGroupRemoveSubMixTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const AudioMixTrackRef track(mGroup->GetSubMixTrack(mIndex));
    // First the feeders are moved away, then the track's own routes are cut, and only then does it
    // leave the group. Undo therefore inserts the track before anything is linked to it again.
    RerouteFeedersAction{mGroup, track}.Commit(inTransaction);
    LeaveMixAction{mGroup, track}.Commit(inTransaction);
    // Added before the removal, so undo gives the panner its count after the track has been
    // inserted again, which may have altered it.
    AddStep(inTransaction, RestoreAdaptiveChannels{track});
    // The step starts as done, since the track is in the group. On undo its index is thus limited
    // to the list as it then is.
    AddStep(inTransaction, RemoveSubMixTrack{{mGroup, track, mIndex, track->GetTrackID(), /*mWasDone=*/true}});
    AnnounceNewSound(inTransaction, AudioTrackImplRef(mGroup->GetMasterTrack()));
}

IActionRef AudioTrackGroup::CreateSetNumAdaptiveChannelsAction(SInt32 inNumAdaptiveChannels)
{
    return CreateAction(SetNumAdaptiveChannelsAction{this, inNumAdaptiveChannels});
}

IActionRef AudioTrackGroup::CreateAppendSubMixTrackAction(const IAudioTrackRef& inMixTrack)
{
    return CreateAction(AudioTrackGroupAppendSubMixTrackAction{this, RequireMixTrack(inMixTrack)});
}

IActionRef AudioTrackGroup::CreateInsertSubMixTrackAction(const IAudioTrackRef& inMixTrack, UInt32 inIndex)
{
    return CreateAction(AudioTrackGroupInsertSubMixTrackAction{this, RequireMixTrack(inMixTrack), inIndex});
}

IActionRef AudioTrackGroup::CreateRemoveSubMixTrackAction(UInt32 inIndex)
{
    // Tells the caller of a bad index at once; Commit looks the track up again, as the list may
    // have changed by then.
    if (inIndex >= GetSubMixTrackCount()) throw exInvalidTrackIndex();
    return CreateAction(AudioTrackGroupRemoveSubMixTrackAction{this, inIndex});
}

IActionRef AudioTrackGroup::CreateAssignAudioTrackAction(const IAudioTrackRef& inTrack, UInt32 inMixTrackID)
{
    return CreateAction(AudioTrackGroupAssignAudioTrackAction{this, RequireAudioTrack(inTrack), inMixTrackID});
}

IActionRef AudioTrackGroup::CreateAudioSendSelectAction(const IAudioTrackRef& inTrack, SInt32 inSendIndex,
                                                        UInt32 inTargetID, bool inPreFader)
{
    const AudioTrackImplRef track = RequireAudioTrack(inTrack);
    const AudioMixTrackRef target = FindMixTrack(inTargetID);
    if (inTargetID != kAudioMixTrack_None) QELCORE_ASSERT(target != NULL, "No mix track has the ID of this target.");
    const AudioSendRef send = track->FindSend(inSendIndex);
    // With a target, the slot must already hold a send to it; without one, the slot must be empty.
    // In both cases there is nothing to do, and an empty action is returned.
    const bool isAsAsked = target ? send && send->GetTargetID() == inTargetID : !send;
    if (isAsAsked) return {};
    return CreateAction(AudioSendSelectAction{this, track, inSendIndex, inTargetID, inPreFader});
}

IActionRef AudioTrackGroup::CreateAppendClipTrackAction(const IClipTrackRef& inClipTrack)
{
    // The base has to add the track first: joining the mix has no effect on a track that is not
    // yet a member of the group.
    return CompoundAction::Create({TrackGroup::CreateAppendClipTrackAction(inClipTrack),
                                   CreateAction(JoinMixAction{this, AudioTrackImplRef(inClipTrack)})});
}

IActionRef AudioTrackGroup::CreateInsertClipTrackAction(const IClipTrackRef& inClipTrack, UInt32 inIndex)
{
    return CompoundAction::Create({TrackGroup::CreateInsertClipTrackAction(inClipTrack, inIndex),
                                   CreateAction(JoinMixAction{this, AudioTrackImplRef(inClipTrack)})});
}

IActionRef AudioTrackGroup::CreateRemoveClipTrackAction(UInt32 inIndex)
{
    if (inIndex >= GetClipTrackCount()) throw exInvalidTrackIndex();
    return CreateAction(RemoveClipTrackFromMixAction{this, inIndex});
}

IActionRef AudioTrackGroup::CreateRippleAction(const TrackItemInfoSet& inRippleHeads, const TickTime& inPosition,
                                               const TickTime& inOffset)
{
    return CreateAction(AudioTrackGroupRippleAction{this, inRippleHeads, inPosition, inOffset});
}

IActionRef AudioTrackGroup::CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection)
{
    return CreateAutoAddTracksAction(inSelection, ZB::kAudioChannelType_None);
}

IActionRef AudioTrackGroup::CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection,
                                                      ZB::AudioChannelType inChannelType)
{
    return CreateAction(AudioTrackGroupAutoAddTracksAction{this, inSelection, inChannelType});
}

}
