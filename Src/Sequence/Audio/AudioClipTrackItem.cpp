/*
 * Gives a clip on an audio track its sound: a chain of effects that comes with the item, and a
 * panner chosen to lead from the clip's channels to the track's. Changes of panner, rates or
 * channels end in InvalidateComponents, which marks the kept hash of the signal path as stale and
 * tells the track. CreateRenderer joins clip, effects and panner into one node, while
 * AccumulateHash sums up the same parts for the preview ID. Former panners are remembered, so that
 * going back to earlier channels brings back their settings.
 */
#include "SignalPath.h"
#include <Audio/PreviewID.h>
#include <Audio/StackAudioRenderContextDescender.h>
#include <CV/Clip/IAudioClip.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Clip/IClipPrivate.h>
#include <Component/Component.h>
#include <Component/ComponentChain.h>
#include <Component/Mixer/AudioPanProcessor.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/CreatableClass.h>
#include <Core/OneOwner.h>
#include <Core/UnannouncedSound.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioClipTrackItem.h>
#include <Utils/WholeStep.h>
#include <Zephyrbase/TimeTransform.h>
#include <algorithm>

namespace CV {

CV_CREATABLE_CLASS(AudioClipTrackItem)

static constexpr SInt32 kClipPannerID = -256;
static constexpr FrameRate kDefaultRate = qelmediatypes::kFrameRate_Audio48000;

// Content has to be media or a sequence: what is not media is asked for its sequence straight
// away. Where the media, its audio stream or the audio track group is missing, the rate stays as
// constructed.
static FrameRate GetSampleRate(const IContentRef& inContent)
{
    FrameRate rate;
    if (const IMediaContentRef mediaContent(inContent); mediaContent) {
        const IMediaRef media = mediaContent->GetMedia();
        const IAudioRenderableRef stream(media ? media->GetStream(kMediaType_Audio) : IMediaStreamRef());
        if (stream) rate = stream->GetAudioFrameRate();
    } else if (const ISequenceRef sequence = ISequenceContentRef(inContent)->GetSequence()) {
        if (const ITrackGroupRef group = sequence->GetTrackGroup(kMediaType_Audio)) rate = group->GetFrameRate();
    }
    return rate == qelmediatypes::kFrameRate_Zero ? kDefaultRate : rate;
}

static void NumberPanner(const IAudioPanProcessorRef& inPanner)
{
    const IComponentPrivateRef component(inPanner);
    if (component->GetID() == 0) component->SetID(kClipPannerID);
}

AudioClipTrackItemRef AudioClipTrackItem::Create(const IChildClipRef& inChildClip, const TickTime& inStart,
                                                 const TickTime& inEnd, UInt32 inTrackIndex,
                                                 const ISourceFactoryRef& inSourceFactory,
                                                 ZB::AudioChannelType inChannelType)
{
    // No track is known yet, so the effects start at the rate of the clip's content; SetFormat
    // puts the track's rate in later.
    const FrameRate rate = GetSampleRate(inChildClip->GetClip()->GetContent());
    const IComponentChainRef chain(CreateAudioComponentChain(inChannelType, rate));
    const auto item = MakeObject<AudioClipTrackItem>();
    item->Initialize(inChildClip, inStart, inEnd, inTrackIndex, chain);
    item->mSourceFactory = inSourceFactory;
    return item;
}

void AudioClipTrackItem::CopyInit(const AudioClipTrackItem& inSource, TrackItemCopyMode inMode)
{
    IComponentChainRef emptyChain;
    if (inMode == kTrackItemCopy_WithoutComponents) {
        const IAudioComponentChainRef chain = inSource.GetAudioChain();
        emptyChain = IComponentChainRef(CreateAudioComponentChain(chain->GetChannelType(), chain->GetFrameRate()));
    }
    ClipTrackItem::CopyInit(inSource, inMode, emptyChain);

    // The panner is copied in each mode, even when the effects are not. This has to follow the
    // base class's CopyInit, since SetPanner makes the panner a child of this item's own chain.
    if (const IComponentRef panner(inSource.FindPanner()); panner) {
        const IComponentRef copy = panner->Clone();
        IComponentPrivateRef(copy)->SetID(panner->GetID());
        SetPanner(IAudioPanProcessorRef(copy));
    }
    // In the other modes the copy keeps the unique ID it was constructed with, so its preview IDs
    // differ from the source's even where the sound is the same.
    if (inMode == kTrackItemCopy_KeepingIDs) mID = inSource.mID;
    mSourceFactory = inSource.mSourceFactory;
}

IAudioComponentChainRef AudioClipTrackItem::GetAudioChain() const
{
    return IAudioComponentChainRef(GetComponentChain());
}

SInt32 AudioClipTrackItem::GetAutomationMode() const { return GetAudioChain()->GetAutomationMode(); }

void AudioClipTrackItem::SetAutomationMode(SInt32 inAutomationMode)
{
    GetAudioChain()->SetAutomationMode(inAutomationMode);
    InvalidateComponents();
}

IAudioPanProcessorRef AudioClipTrackItem::FindPanner() const
{
    return mPanner ? mPanner->Get() : IAudioPanProcessorRef();
}

IAudioPanProcessorRef AudioClipTrackItem::GetPanner() const
{
    const IAudioPanProcessorRef panner = FindPanner();
    QELCORE_ASSERT(panner != NULL, "An audio clip item has no panner before it has been on a track.");
    return panner;
}

void AudioClipTrackItem::SetPanner(const IAudioPanProcessorRef& inPanner)
{
    // Setting the same panner again must not make hashes stale or rouse the track. Null for an
    // item that has none also ends here, so mPanner is first filled for a real panner.
    if (inPanner.Get() == FindPanner().Get()) return;
    if (!mPanner) mPanner.emplace(NodeRef(GetComponentChain()).operator->());
    *mPanner = inPanner;
    InvalidateComponents();
}

IAudioPanProcessorRef AudioClipTrackItem::SetUpPanner(const IAudioPanProcessorRef& inNewPanner) const
{
    const IAudioComponentConfigRef config(inNewPanner);
    const FrameRate rate = GetAudioFrameRate();
    config->SetChannelType(GetAudioChannelType());
    config->SetFrameRate(rate == qelmediatypes::kFrameRate_Zero ? kDefaultRate : rate);
    config->SetAutomationMode(GetAutomationMode());
    NumberPanner(inNewPanner);
    return inNewPanner;
}

// The output has to match the given layout, and the input the clip's channels. A custom input type
// says nothing about its size, so there the number of channels decides: a custom panner with 6
// inputs fits a clip of 6 channels whatever the clip's type, but not one of 8. A null panner fits
// nothing, which makes callers go on to find or create one.
bool AudioClipTrackItem::Fits(const IAudioPanProcessorRef& inPanner, const ZB::AudioChannelLayout& inOutput) const
{
    if (!inPanner || !TakeSamePanner(inPanner->GetOutputChannels(), inOutput)) return false;
    const ZB::AudioChannelType inputType = inPanner->GetInputChannelType();
    return inputType == ZB::kAudioChannelType_Custom ? inPanner->GetInputChannels().size() == GetNumAudioChannels()
                                                     : inputType == GetAudioChannelType();
}

// No panner is listed twice; otherwise OffsetKeyframes would move its keyframes twice.
void AudioClipTrackItem::RememberPanner(const IAudioPanProcessorRef& inPanner)
{
    const bool isNew = inPanner && std::ranges::find(mKnownPanners, inPanner) == mKnownPanners.end();
    if (isNew) mKnownPanners.push_back(inPanner);
}

// Tries the panner in use, then the former ones, and creates one last. It sets nothing; that is
// left to the caller. Take a stereo clip that becomes mono and then stereo again: the stereo
// panner no longer fits and is remembered, a mono one is created, and on the way back the first is
// found in the list with its settings.
IAudioPanProcessorRef AudioClipTrackItem::FindOrCreatePanner(const ZB::AudioChannelLayout& inOutput)
{
    const IAudioPanProcessorRef panner = FindPanner();
    if (Fits(panner, inOutput)) return panner;
    RememberPanner(panner);
    for (const IAudioPanProcessorRef& former : mKnownPanners)
        if (Fits(former, inOutput)) return former;
    const IAudioPanProcessorRef created = SetUpPanner(CreatePannerBetween(
        GetAudioChannelType(), GetAudioChannelLayout(), PanProcessorFactory::GetChannelType(inOutput), inOutput));
    RememberPanner(created);
    return created;
}

// Former panners are moved along with the one in use, which is added to the list first. If one of
// them came back through FindOrCreatePanner or undo, its keyframes would otherwise lie at the old
// times.
void AudioClipTrackItem::OffsetKeyframes(const TickTime& inOffset, const ITransactionRef& inSteps)
{
    RememberPanner(FindPanner());
    for (const IAudioPanProcessorRef& panner : mKnownPanners)
        IComponentPrivateRef(panner)->CreateOffsetKeyframesAction(inOffset)->Commit(inSteps);
    ClipTrackItem::OffsetKeyframes(inOffset, inSteps);
}

SoundFormat AudioClipTrackItem::GetFormat() const
{
    const IAudioComponentChainRef chain = GetAudioChain();
    return {GetAudioFrameRate(), chain->GetFrameRate(), chain->GetChannelType(), FindPanner()};
}

void AudioClipTrackItem::SetFormat(const SoundFormat& inFormat)
{
    const IAudioPanProcessorRef formerPanner = FindPanner();
    // The panner comes first, because SetFrameRates gives the effect rate to whichever panner is
    // set at that time.
    SetPanner(inFormat.mPanner);
    const OnFailure takeBack([&] { SetPanner(formerPanner); });
    IComponentChainPrivateRef(GetComponentChain())->SetChannelType(inFormat.mEffectChannels);
    SetFrameRates(inFormat.mClipRate, inFormat.mEffectRate);
}

void AudioClipTrackItem::SetFrameRates(const FrameRate& inClipRate, const FrameRate& inEffectRate)
{
    IClipPrivateRef(GetClip())->SetFrameRate(inClipRate);
    GetAudioChain()->SetFrameRate(inEffectRate);
    if (const IAudioComponentConfigRef panner(FindPanner()); panner) panner->SetFrameRate(inEffectRate);
    // InvalidateComponents covers the components' hash alone, so the clip's, which a new clip rate
    // affects, is marked here.
    mClipHash.MarkStale();
    InvalidateComponents();
}

// Both rates are the track's and the channel type is the clip's. Asking leaves a trace: a panner
// created for the answer goes into mKnownPanners, so a second call for the same track finds it and
// gives an equal format.
SoundFormat AudioClipTrackItem::MakeFormatFor(const IAudioTrackRef& inTrack)
{
    const FrameRate rate = IAudioRenderableRef(inTrack)->GetAudioFrameRate();
    return {rate, rate, GetAudioChannelType(), FindOrCreatePanner(inTrack->GetChannels())};
}

// No step holds what follows from the channels of a clip. Undo gives the clip its channels back, and they bring the
// panner along.
void AudioClipTrackItem::OnChildMessage(const Message& inMessage)
{
    const IAudioTrackRef track(MessageCast<ChildClipChangedMessage>(inMessage) ? GetClipTrack() : ClipTrackRef());
    if (track && !Fits(FindPanner(), track->GetChannels())) SetFormat(MakeFormatFor(track));
    ClipTrackItem::OnChildMessage(inMessage);
}

void AudioClipTrackItem::ResetPanner()
{
    // The new panner has the channels of the old one at both ends but none of its settings.
    // SetPanner sends no message, so the change of sound is noted separately.
    ChangeModel(GetDataLock(), [&] {
        const IAudioPanProcessorRef old = GetPanner();
        SetPanner(SetUpPanner(CreatePannerBetween(old->GetInputChannelType(), old->GetInputChannels(),
                                                  old->GetOutputChannelType(), old->GetOutputChannels())));
        NoteUnannouncedSound();
    });
}

void AudioClipTrackItem::InvalidateComponents()
{
    mComponentsHash.MarkStale();
    if (const AudioClipTrackRef track(GetClipTrack()); track) track->InvalidateItems();
}

void AudioClipTrackItem::NotifyChanged()
{
    mClipHash.MarkStale(); // it may play another clip now
    ClipTrackItem::NotifyChanged();
}

void AudioClipTrackItem::OnComponentChainChanged()
{
    mComponentsHash.MarkStale();
    ClipTrackItem::OnComponentChainChanged();
}

ZB::AudioChannelLayout AudioClipTrackItem::GetOutputAudioChannelLayout() const
{
    return GetPanner()->GetOutputChannels();
}

UInt32 AudioClipTrackItem::GetPreroll() const { return static_cast<UInt32>(GetAudioChain()->GetComponentDelay()); }

// Playing backwards counts at any speed, and forwards at exactly 1.0 nothing is altered. At other
// speeds the mode matters if the pitch may change: a clip at 2.0 that does not keep its pitch
// gives false for kSourceFiles_Playback and true for kSourceFiles_Render.
bool AudioClipTrackItem::IsTimeAltered(UInt32 inMode) const
{
    const IClipRef clip = GetClip();
    if (clip->GetPlayBackwards()) return true;
    if (IAudioClipRef(clip)->GetEffectiveSpeed() == 1.0) return false;
    return clip->GetMaintainPitch() || inMode != kSourceFiles_Playback;
}

Result AudioClipTrackItem::CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                          SN::IAudioGeneratorRef& outRenderer)
{
    const StackAudioRenderContextDescender descender(inContext);
    SN::AudioProcessors processors;
    Result result = CreateChainRenderers(GetAudioChain(), inContext, processors);
    if (!ResultSucceeded(result)) return result;
    if (IsMuted()) return SN::SonariumFactory::CreateSilentRenderer(GetAudioChannelLayout(), outRenderer);

    SN::IAudioGeneratorRef generator;
    SN::IAudioPanProcessorRef panner;
    result = GetAudioPart()->CreateRenderer(inContext, generator);
    if (ResultSucceeded(result)) result = GetPanner()->CreateRenderer(inContext, panner);
    if (!ResultSucceeded(result)) return result;

    const IClipRef clip = GetClip();
    const IAudioClipRef audioClip(clip);
    const FrameRate rate = GetAudioFrameRate();
    const TickTime preroll(GetPreroll(), rate);
    // The track's CreateClipRenderer picks the mode in the same way. It calls this for a
    // time-altered clip just when it got no file, and the two choices have to stay alike.
    if (!IsTimeAltered(inContext->IsRealtime() ? kSourceFiles_Playback : kSourceFiles_Render)) {
        return SN::SonariumFactory::CreateRealtimeAudioClipTrackItemRenderer(
            inContext, rate, generator, processors, panner, audioClip->GetEffectiveSpeed(), audioClip->GetFrameRate(),
            clip->GetTimeTransform(), preroll, outRenderer);
    }
    return SN::SonariumFactory::CreateTimeAlteredAudioClipTrackItemRenderer(
        inContext, rate, generator, processors, panner, audioClip->GetEffectiveSpeed(), clip->GetPlayBackwards(),
        clip->GetMaintainPitch(), clip->GetTimeTransform(), preroll, GetDuration(), clip->GetPlaybackSpeed(),
        clip->GetInPoint(), clip->GetOutPoint(), outRenderer);
}

// The start is left out: a clip that is moved along its track keeps its rendered file.
void AudioClipTrackItem::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    constexpr std::size_t kUsualSize = 80;
    AudioHashAccumulator own;
    own.reserve(kUsualSize);
    mClipHash.Add(own, inForce, [&](AudioHashAccumulator& ioPart) { GetAudioPart()->AccumulateHash(ioPart, inForce); });
    mComponentsHash.Add(own, inForce, [&](AudioHashAccumulator& ioPart) {
        AppendSignalPathHash(GetAudioChain(), FindPanner(), ioPart, inForce);
        AppendChannelsInUse(FindPanner(), ioPart);
    });
    own.AddValue(GetDuration().GetTicks());
    const ITrackItemRef head(GetHeadTransition()), tail(GetTailTransition());
    // Positions count from the item's start, so moving both together changes nothing. An item at
    // 100 with a head transition from 90 to 110 adds 20 and 10; a tail transition from 180 to 200
    // adds 20 and -80.
    for (const ITrackItemRef& transition : {head, tail}) {
        if (!transition) continue;
        own.AddValue(transition->GetDuration().GetTicks());
        own.AddValue((GetStart() - transition->GetStart()).GetTicks());
    }
    // Take an item from 0 to 50: a head transition over all of it adds 50 and 0, and so does a
    // tail transition over all of it. The extra value tells the two apart.
    constexpr UInt32 kWholeFadeOut = 1; // which has the numbers of a fade-in
    if (tail && tail->GetStart() == GetStart()) own.AddValue(kWholeFadeOut);
    if (IsMuted()) own.AddValue(true);
    ioHash.AddValue(own.GetHash());
}

// Only the costly parts are kept: edits move an item's ends and its transitions without telling the item.
UTF16String AudioClipTrackItem::GetPreviewID()
{
    AudioHashAccumulator hash;
    AccumulateHash(hash, mForceHash.exchange(false));
    return MakePreviewID(mID, hash);
}

Result AudioClipTrackItem::CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder)
{
    const Result result = IAudioRenderable::CopySourceFiles(ioSources, inFolder);
    mForceHash = true;
    return result;
}

void AudioClipTrackItem::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kOldestVersion = 3;
    constexpr UInt32 kVersionWithPanner = 6;
    ioPart.RequireVersion(kOldestVersion, "AudioClipTrackItem");
    ClipTrackItem::Serialize(ioPart);
    if (ioPart.IsReading() && !GetAudioChain())
        ComponentOwner::Init(IComponentChainRef(CreateAudioComponentChain(ZB::kAudioChannelType_Stereo, kDefaultRate)));
    ioPart.Value("ID", mID);
    // Data of versions 3 to 5 ends here without a panner, and CompleteLoad has to supply one.
    if (ioPart.GetVersion() < kVersionWithPanner) return;
    IAudioPanProcessorRef panner = FindPanner();
    ioPart.Object("Panner", panner);
    // CompleteLoad makes a panner where there is none.
    if (ioPart.IsReading() && panner && HasChannelTypes(panner)) SetPanner(Unshare(panner, ClonePanner));
}

void AudioClipTrackItem::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ClipTrackItem::CompleteLoad(inLoadSupport, ioContext);
    mSourceFactory = inLoadSupport->GetSourceFactory();
    if (inLoadSupport->GetLoadType() == kProjectLoadType_NewTrackIDs) mID = Guid::CreateUnique();
    if (const IAudioPanProcessorRef panner = FindPanner()) NumberPanner(panner);
    else {
        const IAudioTrackRef track(GetClipTrack());
        SetPanner(FindOrCreatePanner(track ? track->GetChannels() : GetAudioChannelLayout()));
    }
    mClipHash.MarkStale();
    InvalidateComponents();
}

}
