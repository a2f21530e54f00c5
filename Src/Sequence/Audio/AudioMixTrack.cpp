/*
 * Builds, renders, hashes and stores a mix track, whose sound comes through an inlet that holds
 * the tracks and sends feeding it. The inlet keeps channels and a frame rate of its own, so
 * creating, copying and loading a track, or giving it a new rate, must also bring the inlet up to
 * date. Changing what the inlet holds invalidates the mix. For playback the components, the inlet
 * and the panner give a renderer each, and these are joined into one.
 */
#include "MixGraph.h"
#include <Audio/StackAudioRenderContextDescender.h>
#include <CV/Core/IAction.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/CreatableClass.h>
#include <Sequence/Audio/AudioMixTrack.h>
#include <Sequence/Audio/AudioTrackGroup.h>

namespace CV {

CV_CREATABLE_CLASS(AudioMixTrack)

AudioMixTrackRef AudioMixTrack::Create(SInt32 inSubType, const ZB::AudioChannelLayout& inChannels,
                                       const FrameRate& inFrameRate, const ISourceFactoryRef& inSourceFactory)
{
    QELCORE_REQUIRE((inSubType == kAudioTrackType_Submix) || (inSubType == kAudioTrackType_Master));
    const auto track = MakeObject<AudioMixTrack>();
    track->InitByChannelList(inSubType, inChannels, inFrameRate);
    if (inSubType == kAudioTrackType_Master) track->SetIndex(0);
    // Reads the channels back from the track, so it must come after InitByChannelList.
    track->UpdateInletChannels();
    track->SetPanner(CreateDefaultPanProcessor(inChannels));
    return track;
}

void AudioMixTrack::CopyInit(const AudioMixTrack& inSource, bool inKeepIDs)
{
    Track::CopyInit(inSource);
    AudioTrackImpl::CopyInit(inSource, inKeepIDs);
    // Comes last because the channels it hands to the inlet are those that AudioTrackImpl has just
    // copied.
    UpdateInletChannels();
}

void AudioMixTrack::UpdateInletChannels() { mInlet->SetChannels(GetChannelType(), GetChannels(), GetFrameRate()); }

void AudioMixTrack::SetAudioFrameRate(const FrameRate& inFrameRate)
{
    AudioTrackImpl::SetAudioFrameRate(inFrameRate);
    mInlet->SetFrameRate(inFrameRate);
}

void AudioMixTrack::AddGenerator(const UlvoUnknownRef& inGenerator, UInt32 inPosition)
{
    mInlet->AddGenerator(inGenerator, inPosition);
    InvalidateMix();
}

UInt32 AudioMixTrack::RemoveGenerator(const UlvoUnknownRef& inGenerator)
{
    const UInt32 position = mInlet->RemoveGenerator(inGenerator);
    InvalidateMix();
    return position;
}

void AudioMixTrack::AppendInputTrackIDs(std::vector<SN::DelayDependency>& ioDependencies) const
{
    mInlet->GetGeneratorTrackIDs(ioDependencies);
}

// A mix track has no items to cut, lift or move, so these edits answer with an empty action.
IActionRef AudioMixTrack::CreateRazorAction(const TickTime& inPosition) { return {}; }
IActionRef AudioMixTrack::CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) { return {}; }

IActionRef AudioMixTrack::CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict)
{
    return {};
}

UInt32 AudioMixTrack::GetPreroll() const
{
    // Without a group there are no feeders to ask, and the delay of the track's own components is
    // the whole answer. Inside a group it is the longest delay that MixDelays finds for the
    // feeders.
    if (!GetGroup()) return static_cast<UInt32>(GetComponentDelay());
    const AudioTrackSet feeders = GetGroup()->GetFeeders(GetGroup()->FindMixTrack(GetTrackID()));
    return MixDelays({feeders.begin(), feeders.end()}, GetFrameRate()).GetLongest();
}

Result AudioMixTrack::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer)
{
    return CreateRenderer(inContext, GetGroup() ? GetGroup()->FindTracksWithFile() : AudioTrackSet(), outRenderer);
}

Result AudioMixTrack::CreateRenderer(const SN::IAudioRenderContextRef& inContext, const AudioTrackSet& inTracksWithFile,
                                     SN::IAudioGeneratorRef& outRenderer)
{
    // As a named object it lasts until the function returns, so it spans the creation of all the
    // renderers below.
    const StackAudioRenderContextDescender descender(inContext);
    SN::AudioProcessors processors;
    SN::IAudioGeneratorRef inlet;
    SN::IAudioPanProcessorRef panner;
    // Each stage runs only if the one before it succeeded. The first failure is the result that is
    // returned, and the final renderer is then not created.
    Result result = CreateComponentRenderers(inContext, processors);
    if (ResultSucceeded(result)) result = mInlet->CreateRenderer(inContext, inTracksWithFile, inlet);
    if (ResultSucceeded(result)) result = GetPanProcessor()->CreateRenderer(inContext, panner);
    if (!ResultSucceeded(result)) return result;
    return SN::SonariumFactory::CreateAudioMixTrackRenderer(inContext, GetFrameRate(), inlet, UlvoUnknownRef(this),
                                                            GetSharedMutedBySolo(), processors, panner, GetChannels(),
                                                            outRenderer);
}

void AudioMixTrack::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    // A muted track, or one that nothing feeds, adds nothing, so changes to its settings leave the
    // hash of the mix as it was.
    if (IsMuted() || !HasInputs()) return;
    const SInt32 mode = GetAutomationMode();
    // Off and Write give the same flag, so a switch between these two does not alter this value.
    const bool ignoresKeyframes = mode == kAutomationMode_Off || mode == kAutomationMode_Write;
    // The strip is hashed on its own and enters ioHash as a single value, however many values its
    // components append.
    AudioHashAccumulator own;
    own.AddValue(GetAssign());
    own.AddValue(ignoresKeyframes);
    own.AddValue(IsSolo());
    AppendComponentHash(own, inForce);
    ioHash.AddValue(own.GetHash());
}

// It is put together for each call, from the few bytes that each track keeps: no feeder has to announce its changes.
UTF16String AudioMixTrack::GetPreviewID()
{
    AudioHashAccumulator hash;
    // A muted track takes the other branch even in a group. AccumulateHash returns at once there,
    // so changes to its feeders do not change the ID.
    if (GetGroup() && !IsMuted()) GetGroup()->AppendFeederHashes(this, hash);
    else AccumulateHash(hash, /*inForce=*/false);
    // A file that was rendered with the channels in front of the panner has the other ID.
    if (GetOutputAudioChannelLayout() != GetChannels()) hash.AddValue(true);
    return MakePreviewID(GetGUID(), hash);
}

static void CheckVersion(UInt32 inVersion)
{
    constexpr UInt32 kMinimumAudioMixTrackVersion = 2;
    QELCORE_ASSERT(inVersion >= kMinimumAudioMixTrackVersion, "A mix track this old is read like a current one.");
}

void AudioMixTrack::Serialize(StoredPart& ioPart)
{
    CheckVersion(ioPart.GetVersion());
    SerializeLegacyPanner(ioPart);
    // mInlet is const and cannot be replaced, so reading goes through this local reference. Only
    // the generators are then taken over from it.
    AudioTrackInletRef inlet = mInlet;
    ioPart.Object("Inlet", inlet);
    AudioTrackImpl::Serialize(ioPart);
    Track::Serialize(ioPart);
    if (ioPart.IsWriting()) return;

    // The track keeps an inlet of its own: in a damaged document two tracks may have the same one.
    mInlet->SetGenerators(inlet->GetGenerators());
    // Must follow AudioTrackImpl::Serialize, which restores the track's side of what the inlet is
    // given here.
    UpdateInletChannels();
    if (GetSubType() == kAudioTrackType_Master && GetIndex() == -1) SetIndex(0);
}

void AudioMixTrack::VisitParts(const PartVisitor& inVisit) { inVisit(GetComponentChain()); }

void AudioMixTrack::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    AudioTrackImpl::CompleteLoad(inLoadSupport);
    Track::CompleteLoad(inLoadSupport, ioContext);
    InvalidateMix(); // the chain has found its effects
}

}
