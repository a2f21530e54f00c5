/*
 * Carries a track's sound to a target track, with a volume, a mute and, where the channels call
 * for it, a panner. The panner depends on the send's own channels and on those of the target, so
 * the setters of either side go through ReplacePanner when the present one no longer fits. The
 * panner's parameters appear behind the send's own in one list. For rendering, the send first gets
 * a pan renderer, from its panner or a stand-alone one, and builds the send renderer around it.
 */
#include <Component/Mixer/AudioPanProcessor.h>
#include <Component/Mixer/AudioSend.h>
#include <Component/Mixer/PanControls.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/CreatableClass.h>
#include <Core/OneOwner.h>
#include <Utils/MakeCopy.h>
#include <qelcore/Error.h>
#include <qelcore/String.h>

namespace CV {

CV_CREATABLE_CLASS(AudioSend)

static constexpr UInt32 kSendVolumeParam = 0;
// The order matters: kSendVolumeParam is the index of the volume, and CompleteParams matches
// existing parameters to this table by index.
static constexpr AudioParamKind kSendParams[] = {
    {.mName = "Volume", .mUnits = "dB=dB", .mCreateControl = MakeControl<AudioDBControl>, .mUpperBound = 2},
    {.mName = "Mute", .mCreateControl = MakeControl<ZB::ParamValue<bool>>},
};

AudioSend::AudioSend() : AudioMixComponent(kSendParams, kAudioComponentType_Send) {}

AudioSendRef AudioSend::Create(SInt32 inSendIndex)
{
    const auto send = MakeObject<AudioSend>();
    send->mSendIndex = inSendIndex;
    // The constructor makes no parameters, so a new send has none until this call.
    send->CompleteParams();
    return send;
}

void AudioSend::CopyInit(const AudioSend& inSource)
{
    AudioComponentImpl::CopyInit(inSource);
    mSendIndex = inSource.mSendIndex;
    mTargetID = inSource.mTargetID;
    mPreroll = inSource.mPreroll;
    mTargetChannelType = inSource.mTargetChannelType;
    mTargetChannelLayout = inSource.mTargetChannelLayout;
    // The copy gets a panner of its own, so the two sends can be panned independently.
    if (inSource.mPanner) mPanner = ClonePanner(inSource.mPanner);
    CompleteParams();
}

IComponentRef AudioSend::Clone() const { return MakeCopy(*this); }

UTF16String AudioSend::GetDisplayName() const
{
    const UTF16String send = qelcore::config::Localizer::GetString("$$$/Velquor/Corvel/AudioSend/Send=Send ");
    // Indices count from 0 and names from 1, so index 0 gives "Send 1" with the default text.
    // Widening comes before the addition, so the largest 32-bit index does not overflow.
    return send + qelcore::utility::NumberToString(SInt64(mSendIndex) + 1);
}

UInt32 AudioSend::GetParamCount() const
{
    return Component::GetParamCount() + (mPanner ? IComponentRef(mPanner.Get())->GetParamCount() : 0);
}

ComponentParams AudioSend::GetParams() const
{
    ComponentParams params;
    for (UInt32 index = 0; index < GetParamCount(); ++index) params.push_back(GetParam(index));
    return params;
}

IComponentParamRef AudioSend::GetParam(UInt32 inIndex) const
{
    const UInt32 ownCount = Component::GetParamCount();
    // The send's own parameters come first. With its two, index 2 is the panner's parameter 0;
    // without a panner the base answers for every index.
    if (inIndex < ownCount || !mPanner) return Component::GetParam(inIndex);
    return IComponentRef(mPanner.Get())->GetParam(inIndex - ownCount);
}

void AudioSend::SetTarget(const IAudioTrackRef& inMixTrack)
{
    // Without a track only the ID changes. The channels and the panner stay, so a send that later
    // gets a target with the same channels keeps its panning.
    if (inMixTrack) SetTargetChannels(inMixTrack->GetChannelType(), inMixTrack->GetChannels());
    mTargetID = inMixTrack ? inMixTrack->GetTrackID() : kAudioMixTrack_None;
}

void AudioSend::SetTargetChannelType(ZB::AudioChannelType inChannelType)
{
    if (inChannelType == mTargetChannelType) return;
    // A custom type has no list that could be derived from it, so the present one is kept.
    const bool keepsLayout = inChannelType == ZB::kAudioChannelType_Custom;
    SetTargetChannels(inChannelType, keepsLayout ? mTargetChannelLayout : ZB::CreateAudioChannelLayout(inChannelType));
}

void AudioSend::SetTargetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout)
{
    SetTargetChannels(mTargetChannelType, inChannelLayout);
}

void AudioSend::SetTargetChannels(ZB::AudioChannelType inChannelType, const ZB::AudioChannelLayout& inChannelLayout)
{
    // A loaded send knows its target's channels only from its panner, which has the standard list of a standard type.
    const bool isSameLayout = inChannelLayout == mTargetChannelLayout;
    // Between two standard types the panner is chosen by type alone, so a list that differs does
    // not cost the user the panner's settings. If either type is custom, the panner was built from
    // the lists and has to follow them.
    const bool pannerFits = inChannelType == mTargetChannelType && (isSameLayout || PansByTypes());
    mTargetChannelLayout = inChannelLayout;
    mTargetChannelType = inChannelType;
    // ReplacePanner reads the target's type and list from the members, so both are stored before
    // this call.
    if (!pannerFits) ReplacePanner();
}

void AudioSend::SetChannelType(ZB::AudioChannelType inChannelType)
{
    // Setting the same type again must not go further, as ReplacePanner would discard the panner's
    // settings.
    if (inChannelType == GetChannelType()) return;
    AudioComponentImpl::SetChannelType(inChannelType);
    ReplacePanner();
}

void AudioSend::SetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout)
{
    if (HasChannelLayout(inChannelLayout)) return;
    AudioComponentImpl::SetChannelLayout(inChannelLayout);
    ReplacePanner();
}

void AudioSend::SetFrameRate(const FrameRate& inRate)
{
    AudioComponentImpl::SetFrameRate(inRate);
    // A panner that is made later gets the rate in ReplacePanner.
    if (mPanner) IAudioComponentConfigRef(mPanner.Get())->SetFrameRate(inRate);
}

bool AudioSend::PansByTypes() const
{
    return PanProcessorFactory::IsStandardType(GetChannelType()) &&
           PanProcessorFactory::IsStandardType(mTargetChannelType);
}

void AudioSend::ReplacePanner()
{
    const ZB::AudioChannelType type = GetChannelType();
    // Stereo and sixteen channels get a panner even when the target has the same channels. Mono to
    // mono and 5.1 to 5.1 go without one if the lists agree too.
    const bool hasBalance = type == ZB::kAudioChannelType_Stereo || type == ZB::kAudioChannelType_16Channel;
    const bool goesStraight = type == mTargetChannelType && HasChannelLayout(mTargetChannelLayout) && !hasBalance;
    if (goesStraight || type == ZB::kAudioChannelType_None) {
        mPanner = IAudioPanProcessorRef();
        return;
    }
    const IAudioPanProcessorRef panner =
        PansByTypes() ? PanProcessorFactory::CreatePanProcessor(type, mTargetChannelType)
                      : PanProcessorFactory::CreateMultiChannelPanProcessor(GetChannelLayout(), mTargetChannelLayout);
    const IAudioComponentConfigRef config(panner);
    if (GetFrameRate() != qelmediatypes::kFrameRate_Zero) config->SetFrameRate(GetFrameRate());
    // A send whose parameters are not complete yet has no volume to take the automation mode from.
    // Otherwise index 0 is the send's own volume, whether or not a former panner is still in
    // place.
    if (Component::GetParamCount() != 0)
        config->SetAutomationMode(IAudioComponentParamPrivateRef(GetParam(kSendVolumeParam))->GetAutomationMode());
    mPanner = panner;
}

void AudioSend::OnChildMessage(const Message& inMessage)
{
    const bool isFromPanner =
        MessageCast<ComponentChangedMessage>(inMessage) || MessageCast<ComponentParamsChangedMessage>(inMessage);
    // A change in a child component or its parameters is announced as a change of the send itself;
    // other messages take the base's way.
    if (isFromPanner) NotifyChanged();
    else Component::OnChildMessage(inMessage);
}

Result AudioSend::CreatePanRenderer(const SN::IAudioRenderContextRef& inContext,
                                    SN::IAudioPanProcessorRef& outRenderer) const
{
    if (mPanner) return mPanner->CreateRenderer(inContext, outRenderer);
    // Without a panner the sound goes straight through. Standard types use the processor for their
    // own type, with no parameters; other layouts need a renderer that is told the target's
    // channels.
    if (!PanProcessorFactory::IsStandardType(GetChannelType()))
        return SN::SonariumFactory::CreateNoneAudioPanProcessorRenderer(inContext, mTargetChannelLayout, outRenderer);
    const auto straight = static_cast<SN::PanProcessorType>(GetChannelType()); // these are numbered as the types are
    return SN::SonariumFactory::CreateAudioPanProcessorRenderer(inContext, GetFrameRate(), straight, {}, outRenderer);
}

Result AudioSend::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor)
{
    SN::IAudioPanProcessorRef panner;
    // The send renderer is given the pan renderer, so this one comes first, and its failure ends
    // the call with outProcessor untouched.
    if (const Result result = CreatePanRenderer(inContext, panner); !ResultSucceeded(result)) return result;
    return SN::SonariumFactory::CreateAudioSendRenderer(inContext, GetFrameRate(), UlvoUnknownRef(this),
                                                        GetRenderableParams(), panner, outProcessor);
}

void AudioSend::AppendHash(AudioHashAccumulator& ioHash, bool inForce)
{
    AudioHashAccumulator own;
    own.AddValue(mSendIndex);
    own.AddValue(mTargetID);
    AppendParamHashes(own, inForce);
    // The panner's hash goes in with the send's own values, so a change of panning changes the
    // hash of the send.
    if (mPanner) mPanner->AppendHash(own, inForce);
    AppendMixedHash(ioHash, own);
}

void AudioSend::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(4, "AudioSend");
    AudioComponentImpl::Serialize(ioPart);
    ioPart.Value("SendIndex", mSendIndex);
    ioPart.Value("TargetID", mTargetID);
    ioPart.Value("TargetChannelType", mTargetChannelType);
    ioPart.Value("Preroll", mPreroll);
    SerializeOwned(ioPart, "Panner", mPanner, ClonePanner);
    if (ioPart.IsWriting()) return;
    // The check follows the reading of the channel types and the panner. A panner that does not
    // match is dropped before its output channels can be taken over below.
    if (mPanner && !HasChannelTypes(mPanner)) mPanner = IAudioPanProcessorRef();
    // The target's list is not stored with the send. It comes from the panner, or equals the
    // send's own list when there is none.
    mTargetChannelLayout = mPanner ? mPanner->GetOutputChannels() : GetChannelLayout();
    CompleteParams();
}

}
