/*
 * Implements the mixing half of an audio track: a component chain that ends in a fader and a
 * meter, a panner kept beside that chain, and the route, solo and automation state. Setters write
 * the state, pass it on to the chain and panner where these need it, and call InvalidateMix, so
 * that cached hashes of the strip, track and group are worked out again. Messages are a separate
 * step, which the quiet setters leave out. Edits that can be undone are returned as actions, and
 * an empty action means there is nothing to do. Loading runs Serialize, which ends in
 * CompleteReading, and then CompleteLoad.
 */
#include "SignalPath.h"
#include <CV/Audio/IAudioMeter.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Component/ComponentChain.h>
#include <Component/Mixer/AudioFader.h>
#include <Component/Mixer/AudioPanProcessor.h>
#include <Component/Mixer/AudioSend.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/OneOwner.h>
#include <Core/UnannouncedSound.h>
#include <Sequence/Audio/AudioTrackGroupActions.h>
#include <Sequence/Audio/AudioTrackImpl.h>
#include <UlvoFoundation/ClassFactory.h>

namespace CV {
namespace {

/// Moves an effect or a send of a track before or behind the fader.
struct MoveToFaderSideAction {
    IComponentChainRef mChain;
    IComponentRef mComponent;
    // The filter index or the send index, depending on the component. It is not a position in the
    // chain.
    SInt32 mSlot;
    bool mPreFader;

    // Counts positions as they are once the component has been taken out, because Commit removes
    // it before inserting it again. In a chain A, X, B, moving X to between A and B gives 1 in the
    // shortened list A, B. That is also the present index of X, so MovesSomething can compare the
    // two directly.
    UInt32 GetDestination() const
    {
        Components others = mChain->GetComponents();
        std::erase(others, mComponent);
        return FindSlotPosition(others, /*inIsSend=*/bool(IAudioSendComponentRef(mComponent)), mSlot, mPreFader);
    }

    // The test for a component comes first, so a failed search ends here without asking for a
    // destination.
    bool MovesSomething() const { return mComponent && GetDestination() != mChain->FindComponentIndex(mComponent); }

    // Both steps go into the same transaction, removal first: the destination is only right for a
    // chain that no longer holds the component.
    void Commit(const ITransactionRef& inTransaction) const
    {
        const IComponentChainEditorRef editor(mChain);
        const UInt32 destination = GetDestination();
        editor->CreateRemoveComponentAction(mComponent)->Commit(inTransaction);
        editor->CreateInsertComponentAction(mComponent, destination)->Commit(inTransaction);
    }
};

// Answers an empty action when the component is missing or would land where it already is, so no
// edit without effect is created.
IActionRef CreateMoveAction(const MoveToFaderSideAction& inMove)
{
    return inMove.MovesSomething() ? CreateAction(inMove) : IActionRef();
}

void ReportClipTracksOnly() { QELCORE_ASSERT(false, "Only a clip track records, or has a channel matrix."); }

}

AudioTrackImpl::AudioTrackImpl(Track* inTrack)
    : ComponentOwner(inTrack), mTrack(inTrack), mAutomationMode(kAutomationMode_Read), mPanner(inTrack)
{
}

void AudioTrackImpl::InitByChannelType(SInt32 inSubType, ZB::AudioChannelType inChannelType,
                                       const FrameRate& inFrameRate)
{
    Init(CreateAudioComponentChain(inChannelType, inFrameRate), inSubType, inChannelType,
         ZB::CreateAudioChannelLayout(inChannelType), inFrameRate);
}

void AudioTrackImpl::InitByChannelList(SInt32 inSubType, const ZB::AudioChannelLayout& inChannels,
                                       const FrameRate& inFrameRate)
{
    Init(CreateAudioComponentChain(inChannels, inFrameRate), inSubType, PanProcessorFactory::GetChannelType(inChannels),
         inChannels, inFrameRate);
}

// The fields are set before SetUpChain runs, since that reads mSubType to choose the gain limit of
// the fader.
void AudioTrackImpl::Init(const IAudioComponentChainRef& inChain, SInt32 inSubType, ZB::AudioChannelType inChannelType,
                          const ZB::AudioChannelLayout& inChannels, const FrameRate& inFrameRate)
{
    mSubType = inSubType;
    mChannelType = inChannelType;
    mChannels = inChannels;
    mFrameRate = inFrameRate;
    SetUpChain(inChain);
}

// Appends the fader before the meter, so the meter comes behind it in the chain. A master track
// gets a limit of 1.0, any other subtype 2.0. CompleteReading calls this too, for a track that was
// read without a chain, and by then the subtype has been read.
void AudioTrackImpl::SetUpChain(const IAudioComponentChainRef& inChain)
{
    constexpr float kMaxMasterGain = 1.0f;
    constexpr float kMaxTrackGain = 2.0f;
    const ComponentChainRef chain(inChain);
    chain->AppendComponent(AudioFader::Create(mSubType == kAudioTrackType_Master ? kMaxMasterGain : kMaxTrackGain));
    chain->AppendComponent(IComponentRef(Ulvo::CreateClassInstanceRef(kAudioMeterClassID)));
    ComponentOwner::Init(chain);
}

// The order matters: the chain must be there before SetAutomationMode uses it, and channel type,
// frame rate and panner counter must be set before SetPanner applies them to the cloned panner.
// Route and solo flags are left at their defaults.
void AudioTrackImpl::CopyInit(const AudioTrackImpl& inSource, bool inKeepIDs)
{
    ComponentOwner::CopyInit(inSource);
    if (inKeepIDs) mPreviewID.mID = inSource.mPreviewID.mID;
    // A source in a group gives that group's GUID. A source that is itself outside a group hands
    // on the one it remembers, so a copy of a copy still knows which group its sends refer to.
    mFormerGroup = inSource.mGroup ? inSource.mGroup->GetGUID() : inSource.mFormerGroup;
    mSubType = inSource.mSubType;
    mChannelType = inSource.mChannelType;
    mChannels = inSource.mChannels;
    mFrameRate = inSource.mFrameRate;
    mNextPannerID = inSource.mNextPannerID;
    SetAutomationMode(inSource.mAutomationMode);

    if (const IComponentRef panner(inSource.GetPanProcessor()); panner) {
        const IComponentRef copy = panner->Clone();
        // The ID is set before SetPanner, because NumberPanner leaves any ID other than 0 alone.
        if (inKeepIDs) IComponentPrivateRef(copy)->SetID(panner->GetID());
        SetPanner(IAudioPanProcessorRef(copy));
    }
}

// The former group is noted only on leaving. A call that goes straight from one group to another
// does not change it.
void AudioTrackImpl::SetGroup(AudioTrackGroup* inGroup)
{
    if (mGroup && !inGroup) mFormerGroup = mGroup->GetGUID();
    mGroup = inGroup;
}

IAudioComponentChainRef AudioTrackImpl::GetAudioChain() const { return IAudioComponentChainRef(GetComponentChain()); }
IAudioComponentConfigRef AudioTrackImpl::GetFader() const { return GetAudioChain()->GetFader(); }
IAudioMeterRef AudioTrackImpl::GetMeter() const { return GetAudioChain()->GetMeter(); }
IAudioComponentConfigRef AudioTrackImpl::GetPanner() const { return IAudioComponentConfigRef(mPanner.Get()); }

// An ID of 0 means not numbered yet. The counter moves only when a number is given out, and it
// counts down as an unsigned value because that wraps without signed overflow: after -2147483648
// comes 2147483647.
void AudioTrackImpl::NumberPanner(const IAudioPanProcessorRef& inPanner)
{
    const IComponentPrivateRef component(inPanner);
    if (component->GetID() != 0) return;
    component->SetID(mNextPannerID);
    --AsUnsigned(mNextPannerID); // a document may have left it at the lowest number
}

// Brings the new panner into line with the track's channel type, frame rate and automation mode
// before it is stored. Null is allowed and leaves the track without a panner; the mix is marked
// stale either way.
void AudioTrackImpl::SetPanner(const IAudioPanProcessorRef& inPanner)
{
    if (const IAudioComponentConfigRef config(inPanner); config) {
        if (config->GetChannelType() != mChannelType) config->SetChannelType(mChannelType); // undo allocates nothing
        config->SetFrameRate(mFrameRate);
        config->SetAutomationMode(mAutomationMode);
        NumberPanner(inPanner);
    }
    mPanner = inPanner;
    InvalidateMix();
}

SInt32 AudioTrackImpl::GetNumAdaptiveChannels() const { return mPanner ? mPanner->GetNumAdaptiveChannels() : 0; }

void AudioTrackImpl::SetPannerNumAdaptiveChannels(SInt32 inNumAdaptiveChannels)
{
    if (mPanner) mPanner->SetNumAdaptiveChannels(inNumAdaptiveChannels);
    InvalidateMix();
}

void AudioTrackImpl::SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels)
{
    SetPannerNumAdaptiveChannels(inNumAdaptiveChannels);
    NotifyTrackChanged();
}

void AudioTrackImpl::SetAudioFrameRate(const FrameRate& inFrameRate)
{
    GetAudioChain()->SetFrameRate(inFrameRate);
    if (mPanner) GetPanner()->SetFrameRate(inFrameRate);
    mFrameRate = inFrameRate;
    InvalidateMix();
}

// The mode is passed to the chain and panner even when it equals the stored one. CompleteLoad
// relies on this: it calls with the mode just read, which the components have not been given by
// the track yet.
void AudioTrackImpl::SetAutomationMode(SInt32 inAutomationMode)
{
    GetAudioChain()->SetAutomationMode(inAutomationMode);
    if (mPanner) GetPanner()->SetAutomationMode(inAutomationMode);
    const bool isOtherMode = std::exchange(mAutomationMode, inAutomationMode) != inAutomationMode;
    InvalidateMix();
    if (isOtherMode && mGroup) NoteUnannouncedSound(); // a new copy is in no group yet
}

IActionRef AudioTrackImpl::CreateSetAutomationModeAction(SInt32 inAutomationMode)
{
    return CreateAction(SetAutomationModeAction{this, inAutomationMode});
}

// The level becomes the start value of the fader's parameter 0. The track itself sends no message
// here.
void AudioTrackImpl::SetFaderLevel(float inLevel)
{
    constexpr UInt32 kVolumeParam = 0;
    const IComponentParamPrivateRef volume(IComponentRef(GetFader())->GetParam(kVolumeParam));
    volume->SetStartValue(ZB::Keyframe<float>(kTime_Zero, inLevel));
    InvalidateMix();
}

IActionRef AudioTrackImpl::CreateAddFilterAction(SInt32 inIndex, const SN::IAudioFilterRef& inFilter, bool inPreFader)
{
    return GetAudioChain()->CreateSetFilterAction(inIndex, inFilter, inPreFader);
}

IActionRef AudioTrackImpl::CreateRemoveFilterAction(SInt32 inIndex)
{
    return GetAudioChain()->CreateRemoveFilterAction(inIndex);
}

// Searches by the filter's own index, since the position in the chain also counts sends, fader and
// meter. The action is empty if no filter has that index.
IActionRef AudioTrackImpl::CreateMoveFilterAction(SInt32 inIndex, bool inPreFader)
{
    for (const IComponentRef& component : GetComponentChain()->GetComponents()) {
        const IAudioFilterComponentRef filter(component);
        if (filter && filter->GetFilterIndex() == inIndex)
            return CreateMoveAction({GetComponentChain(), component, inIndex, inPreFader});
    }
    return {};
}

// FindSend may come back empty; CreateMoveAction then answers an empty action.
IActionRef AudioTrackImpl::CreateMoveSendAction(SInt32 inSendIndex, bool inPreFader)
{
    return CreateMoveAction({GetComponentChain(), FindSend(inSendIndex), inSendIndex, inPreFader});
}

std::vector<AudioSendRef> AudioTrackImpl::GetSends() const
{
    std::vector<AudioSendRef> sends;
    for (const IComponentRef& component : GetComponentChain()->GetComponents())
        if (const AudioSendRef send(component); send) sends.push_back(send);
    return sends;
}

AudioSendRef AudioTrackImpl::FindSend(SInt32 inSendIndex) const
{
    for (const AudioSendRef& send : GetSends())
        if (send->GetSendIndex() == inSendIndex) return send;
    return {};
}

void AudioTrackImpl::RemapSends(const AudioTrackGroup& inSource, const AudioTrackGroup& inTarget)
{
    for (const AudioSendRef& send : GetSends())
        send->SetTarget(inTarget.FindCopiedMixTrack(inSource, send->GetTargetID()));
}

void AudioTrackImpl::SetAssignQuietly(UInt32 inMixTrackID)
{
    mAssign = inMixTrackID;
    InvalidateMix();
}

// The route is stored before the messages go out, so a listener that asks for it gets the new one.
void AudioTrackImpl::SetAssign(UInt32 inMixTrackID)
{
    SetAssignQuietly(inMixTrackID);
    mTrack->Notify(AudioTrackAssignedMessage(this));
    mTrack->Notify(TrackInfoChangedMessage(mTrack, kTime_Zero, kTime_Max));
}

void AudioTrackImpl::SetSolo(bool inSolo, bool inNotify)
{
    mIsSolo = inSolo;
    InvalidateMix();
    if (inNotify) NotifyTrackChanged();
}

// Writes into the shared value instead of replacing it, because renderers that hold the same
// pointer follow it during playback.
void AudioTrackImpl::SetMutedBySolo(bool inMuted, bool inNotify)
{
    *mMutedBySolo = inMuted;
    InvalidateMix();
    if (inNotify) NotifyTrackChanged();
}

void AudioTrackImpl::SetRecordChannelIndex(UInt32 inIndex) { ReportClipTracksOnly(); }
void AudioTrackImpl::SwapMatrix(ChannelMatrix& ioMatrix) { ReportClipTracksOnly(); }

IActionRef AudioTrackImpl::CreateSetRecordChannelIndexAction(UInt32 inIndex)
{
    ReportClipTracksOnly();
    return {};
}

UInt32 AudioTrackImpl::GetRecordChannelIndex() const
{
    ReportClipTracksOnly();
    return 0;
}

ChannelMatrix AudioTrackImpl::GetMatrix() const
{
    ReportClipTracksOnly();
    return {};
}

IActionRef AudioTrackImpl::CreateSetMatrixAction(const ChannelMatrix& inMatrix)
{
    ReportClipTracksOnly();
    return {};
}

// Compares the types by enum value, so the result depends on the order in which they are declared.
// Stereo to stereo gives a left-right balance, 5.1 to 5.1 gives none, and an output below the
// input gives none. An output above the input that is not stereo, 5.1 or 16-channel throws.
static AudioPanType ChoosePanType(ZB::AudioChannelType inInput, ZB::AudioChannelType inOutput)
{
    if (inOutput < inInput) return kAudioPan_None;
    if (inOutput == inInput) {
        const bool hasBalance = inInput == ZB::kAudioChannelType_Stereo || inInput == ZB::kAudioChannelType_16Channel;
        return hasBalance ? kAudioPan_LeftRight : kAudioPan_None;
    }
    switch (inOutput) {
    case ZB::kAudioChannelType_Stereo: return kAudioPan_LeftRight;
    case ZB::kAudioChannelType_51: return PanProcessorFactory::IsStandardType(inInput) ? kAudioPan_51 : kAudioPan_None;
    case ZB::kAudioChannelType_16Channel: return kAudioPan_16Channel;
    default: throw eUnknownChannelType();
    }
}

// Needs a panner to be set. The dimensions are 0 for no panning, 1 for left-right, and 2 for the
// 5.1 and 16-channel types.
SInt32 AudioTrackImpl::GetPanType(SInt32& outDimensions) const
{
    const AudioPanType type = ChoosePanType(mPanner->GetInputChannelType(), mPanner->GetOutputChannelType());
    if (type == kAudioPan_None) outDimensions = 0;
    else outDimensions = type == kAudioPan_LeftRight ? 1 : 2;
    return type;
}

ZB::AudioChannelLayout AudioTrackImpl::GetOutputAudioChannelLayout() const
{
    return mPanner ? mPanner->GetOutputChannels() : mChannels;
}

SInt32 AudioTrackImpl::GetComponentDelay() const { return GetAudioChain()->GetComponentDelay(); }

SInt32 AudioTrackImpl::GetDelayDependencies(std::vector<SN::DelayDependency>& ioDependencies) const
{
    GetAudioChain()->GetDelayDependencies(ioDependencies);
    ioDependencies.push_back({.mTargetTrackID = mAssign});
    return GetComponentDelay();
}

Result AudioTrackImpl::CreateComponentRenderers(const SN::IAudioRenderContextRef& inContext,
                                                SN::AudioProcessors& ioProcessors) const
{
    return CreateChainRenderers(GetAudioChain(), inContext, ioProcessors);
}

// The strip's hash is kept in mComponentHash, so a value added to this lambda needs a setter that
// calls InvalidateMix; otherwise the old bytes could be used again after a change.
void AudioTrackImpl::AppendComponentHash(AudioHashAccumulator& ioHash, bool inForce)
{
    mComponentHash.Add(ioHash, inForce, [&](AudioHashAccumulator& ioStrip) {
        AppendSignalPathHash(GetAudioChain(), mPanner, ioStrip, inForce);
        ioStrip.AddValue(mFrameRate.GetTicksPerFrame());
        ioStrip.AddValue(IsMutedBySolo());

        // Where the count is not heard, it must not outdate a file.
        const bool leadsToAdaptive = mPanner && mPanner->GetOutputChannelType() == ZB::kAudioChannelType_16Channel;
        // With a stereo track and a 5.1 panner output, this step adds nothing, whether the count
        // is 10 or 12. With a 16-channel output the two counts give different input to the hash.
        if (leadsToAdaptive || mChannelType == ZB::kAudioChannelType_16Channel)
            ioStrip.AddValue(GetNumAdaptiveChannels());
    });
}

UTF16String AudioTrackImpl::GetPreviewID()
{
    return mPreviewID.Get([this](AudioHashAccumulator& ioHash, bool inForce) { AccumulateHash(ioHash, inForce); });
}

// Works from the inside out: the strip's hash, the track's preview ID, then the group's hash. The
// strip has to be marked here because InvalidateHash without force leaves it alone.
void AudioTrackImpl::InvalidateMix()
{
    mComponentHash.MarkStale();
    InvalidateHash();
    if (mGroup) mGroup->InvalidateHash();
}

void AudioTrackImpl::NotifyTrackChanged() { mTrack->Notify(TrackChangedMessage(mTrack, kTime_Min, kTime_Max)); }

void AudioTrackImpl::NotifyTrackAndInfoChanged()
{
    mTrack->Notify(TrackChangedMessage(mTrack, kTime_Zero, kTime_Max));
    mTrack->Notify(TrackInfoChangedMessage(mTrack, kTime_Zero, kTime_Max));
}

// The hashes are marked stale before the track's messages go out, so a listener that asks for the
// preview ID at once does not get the old one. Other messages change nothing here.
bool AudioTrackImpl::HandleComponentMessage(const Message& inMessage)
{
    const bool isOfChain = MessageCast<ComponentChainChangedMessage>(inMessage) ||
                           MessageCast<ComponentChainStructureChangedMessage>(inMessage);
    const bool isOfPanner =
        MessageCast<ComponentChangedMessage>(inMessage) || MessageCast<ComponentParamsChangedMessage>(inMessage);
    if (!isOfChain && !isOfPanner) return false;
    mComponentHash.MarkStale();
    InvalidateHash();
    NotifyTrackAndInfoChanged();
    return true;
}

// Has to run before Serialize because CompleteReading, at the end of that, makes a default panner
// when none has been read.
void AudioTrackImpl::SerializeLegacyPanner(StoredPart& ioPart)
{
    constexpr UInt32 kVersionWithOwnPanner = 2;
    if (ioPart.GetVersion() != kVersionWithOwnPanner || !SerializeOwned(ioPart, "Panner", mPanner, ClonePanner)) return;
    IComponentPrivateRef(mPanner.Get())->SetID(0); // CompleteLoad numbers it, by the stored counter
}

// The same calls read and write. The solo flags pass through local integers, as the members are
// atomic, and are stored back only after reading. The automation mode is read straight into its
// field and reaches the components in CompleteLoad.
void AudioTrackImpl::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 11;
    constexpr UInt32 kOldestVersion = 5;
    SInt32 solo = mIsSolo;
    SInt32 mutedBySolo = *mMutedBySolo;

    StoredPart part = ioPart.Section("AudioTrack", kVersion);
    part.RequireVersion(kOldestVersion, "AudioTrackImpl");
    if (part) ComponentOwner::Serialize(part);
    part.Value("SubType", AsUnsigned(mSubType));
    part.Value("AutomationMode", AsUnsigned(mAutomationMode));
    part.Value("Assign", mAssign);
    part.Value("ChannelType", mChannelType);
    part.Value("FrameRate", mFrameRate);
    SerializeOwned(part, "Panner", mPanner, ClonePanner);
    part.Value("NextPannerID", AsUnsigned(mNextPannerID));
    part.Value("Solo", solo);
    part.Value("MutedBySolo", mutedBySolo);
    part.Value("ID", mPreviewID.mID);
    if (ioPart.IsWriting()) return;

    mIsSolo = solo != 0;
    *mMutedBySolo = mutedBySolo != 0;
    CompleteReading();
}

// The channel list is not stored with the track: it is the one that the panner takes in.
void AudioTrackImpl::CompleteReading()
{
    // A rate of zero or less is replaced first, since the chain and panner made further down are
    // given this rate.
    if (mFrameRate.GetTicksPerFrame() <= 0) mFrameRate = qelmediatypes::kFrameRate_Audio48000;
    const ZB::AudioChannelType pannerType = mPanner ? mPanner->GetInputChannelType() : ZB::kAudioChannelType_None;
    mChannels = mPanner ? mPanner->GetInputChannels() : ZB::AudioChannelLayout();

    // A panner between two lists has no types, although one of the lists may be a standard one.
    const bool fitsByList =
        pannerType == ZB::kAudioChannelType_Custom && PanProcessorFactory::GetChannelType(mChannels) == mChannelType;
    // A 5.1 panner on a stereo track is refused. A custom panner passes if its input list maps to
    // the track's type, and a panner with no type is not checked.
    if (pannerType != ZB::kAudioChannelType_None && pannerType != mChannelType && !fitsByList)
        throw exIllegalData(u"The audio channel type of the panner does not match the track.");

    // Channels come from the panner's input first, then from the track's type, and last from the
    // fader, each tried only while the list is still empty.
    if (mChannels.empty()) mChannels = GetStandardChannels(mChannelType);
    if (mChannels.empty() && GetAudioChain() && GetFader()) mChannels = GetFader()->GetChannelLayout();
    // A panner is made for the channels, and the next load refuses a track that says otherwise.
    if (!mPanner) mChannelType = PanProcessorFactory::GetChannelType(mChannels);
    if (!GetAudioChain()) SetUpChain(CreateAudioComponentChain(mChannels, mFrameRate));
    // Comes after the channel type has been derived from the list, because SetPanner applies that
    // type to the new panner.
    if (!mPanner) SetPanner(CreateDefaultPanProcessor(mChannels));

    const InterfaceRef<AudioPanProcessor> panner(mPanner.Get());
    // A panner still without channel types gets the track's type on both sides, so input and
    // output are the same.
    if (!HasChannelTypes(mPanner)) panner->SetChannelTypes(mChannelType, mChannelType);
}

// Runs after Serialize, when the stored panner counter is known, so a panner with ID 0 can be
// numbered from it. A load that asks for new track IDs also gets a new GUID, which keeps its
// preview ID apart from that of the stored track.
void AudioTrackImpl::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport)
{
    if (inLoadSupport->GetLoadType() == kProjectLoadType_NewTrackIDs) mPreviewID.mID = Guid::CreateUnique();
    if (mPanner) NumberPanner(mPanner);
    SetAutomationMode(mAutomationMode);
}

}
