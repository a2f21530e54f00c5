/*
 * Keeps the ordered list of tracks and sends that feed a mix track and turns it into a renderer.
 * Edits change only the list; pre-roll and renderer are worked out from it at each call. For
 * rendering, tracks that are heard from their file are swapped for a player in a copy of the list,
 * and the rest are passed on as they are.
 */
#include "SignalPath.h"
#include <Audio/AudioSourceFiles.h>
#include <Audio/SourceAudioGenerator.h>
#include <Audio/StackAudioRenderContextDescender.h>
#include <Component/Mixer/AudioSend.h>
#include <Core/CreatableClass.h>
#include <Sequence/Audio/AudioTrackImpl.h>
#include <Sequence/Audio/AudioTrackInlet.h>
#include <algorithm>
#include <set>

namespace CV {

CV_CREATABLE_CLASS(AudioTrackInlet)

void AudioTrackInlet::AddGenerator(const UlvoUnknownRef& inGenerator, UInt32 inPosition)
{
    // Clamping to the size makes kInletEnd, or any position too large, append.
    const auto position = static_cast<std::ptrdiff_t>(std::min<std::size_t>(inPosition, mGenerators.size()));
    mGenerators.insert(mGenerators.begin() + position, inGenerator);
}

// The position can be handed back to AddGenerator to put the generator where it was, as long as
// the list has not changed in between.
UInt32 AudioTrackInlet::RemoveGenerator(const UlvoUnknownRef& inGenerator)
{
    const auto it = std::find(mGenerators.begin(), mGenerators.end(), inGenerator);
    QELCORE_ASSERT(it != mGenerators.end(), "This track or send does not feed the mix track.");
    if (it == mGenerators.end()) return kInletEnd;
    const auto position = static_cast<UInt32>(it - mGenerators.begin());
    mGenerators.erase(it);
    return position;
}

void AudioTrackInlet::SetGenerators(const AudioGenerators& inGenerators)
{
    // The set is a checklist: erase answers 1 only the first time, which drops both duplicates and
    // generators that are no longer wanted. With A, B, C held and D, C, A given, the result is A,
    // C, D.
    std::set<UlvoUnknownRef> unplaced(inGenerators.begin(), inGenerators.end());
    AudioGenerators generators;
    for (const AudioGenerators* const candidates : {&std::as_const(mGenerators), &inGenerators})
        for (const UlvoUnknownRef& generator : *candidates)
            if (unplaced.erase(generator)) generators.push_back(generator);
    mGenerators.swap(generators);
}

void AudioTrackInlet::GetGeneratorTrackIDs(std::vector<SN::DelayDependency>& ioDependencies) const
{
    // Sends are passed over, as they do not convert to a track.
    for (const UlvoUnknownRef& generator : mGenerators)
        if (const AudioTrackImplRef track(generator); track)
            ioDependencies.push_back({.mTargetTrackID = track->GetTrackID()});
}

void AudioTrackInlet::SetChannels(ZB::AudioChannelType inChannelType, const ZB::AudioChannelLayout& inChannels,
                                  const FrameRate& inFrameRate)
{
    mChannels = inChannels;
    mChannelType = inChannelType;
    mFrameRate = inFrameRate;
}

UInt32 AudioTrackInlet::GetPreroll() const
{
    // The inputs run side by side, so the slowest one counts and they are not added up. An empty
    // inlet gives 0.
    UInt32 preroll = 0;
    for (const UlvoUnknownRef& generator : mGenerators) {
        if (const IAudioRenderableRef track(generator); track) preroll = std::max(preroll, track->GetPreroll());
        else if (const AudioSendRef send(generator); send) preroll = std::max(preroll, send->GetPreroll());
        else QELCORE_ASSERT(false, "An inlet holds something that is neither a track nor a send.");
    }
    return preroll;
}

Result AudioTrackInlet::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer)
{
    // With an empty set no track is replaced by its file.
    return CreateRenderer(inContext, AudioTrackSet(), outRenderer);
}

Result AudioTrackInlet::CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                       const AudioTrackSet& inTracksWithFile, SN::IAudioGeneratorRef& outRenderer)
{
    const StackAudioRenderContextDescender descender(inContext);
    // Players go into a copy, so the stored list keeps naming the tracks. Each player takes the
    // position of its track.
    AudioGenerators sources = mGenerators;
    for (UlvoUnknownRef& source : sources) {
        const AudioTrackImplRef track(source);
        if (!track || !inTracksWithFile.contains(track)) continue;
        const AudioSourceUtilities::AudioSourceCacheItem place(track->GetPreviewID(),
                                                               track->GetTrack().GetProjectKey());
        SN::IAudioGeneratorRef player;
        const Result result = CreateSourceFileRenderer(inContext, mFrameRate, place.FindInCache(), player);
        // One file that cannot be opened for playing fails the whole inlet, before a renderer is
        // made.
        if (!ResultSucceeded(result)) return result;
        source = player;
    }
    return SN::SonariumFactory::CreateAudioTrackInletRenderer(inContext, mFrameRate, sources, mChannels, outRenderer);
}

void AudioTrackInlet::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "AudioTrackInlet");
    ioPart.Objects("Sources", "Source", mGenerators);
    ioPart.Value("ChannelType", mChannelType);
    ioPart.Value("FrameRate", mFrameRate);
    ioPart.Value("AudioChannelLayout", mChannels, Since{3});
    // Data from before version 3 has no layout, so it is derived from the channel type, which must
    // have been read by then.
    if (ioPart.IsReading() && mChannels.empty()) mChannels = GetStandardChannels(mChannelType);
}

}
