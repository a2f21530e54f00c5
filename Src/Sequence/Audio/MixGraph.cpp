/*
 * Computes how long sound takes from each track to the end of a mix, and builds the mix node from
 * the tracks' nodes. Tracks and nodes are collected in step, so one index means the same track in
 * the nodes, the ways and the delays. The delays are worked out only when the mix renderer is
 * created, once all tracks are known.
 */
#include "MixGraph.h"
#include <Sequence/Audio/AudioMixTrack.h>
#include <algorithm>

namespace CV {

// Members are initialised in the order of their declaration, so both sizes are read before the
// list is moved away.
MixDelays::MixDelays(AudioTracks inTracks, const FrameRate& inFrameRate)
    : mOfTracks(inTracks.size()), mWays(inTracks.size()), mTracks(std::move(inTracks)), mFrameRate(inFrameRate)
{
    for (std::size_t index = 0; index < mTracks.size(); ++index) mIndexByID[mTracks[index]->GetTrackID()] = index;
    // A way that leads to no track must not find a target.
    mIndexByID.erase(kAudioMixTrack_None);
    for (std::size_t index = 0; index < mTracks.size(); ++index) Follow(index);
}

TickTime MixDelays::Follow(std::size_t inIndex)
{
    std::vector<SN::DelayDependency>& ways = mWays[inIndex];
    // Ways that are filled in mean that the track has been visited. They are filled before the
    // recursion, so a loop of routes ends here instead of running on for ever.
    if (!ways.empty()) return mOfTracks[inIndex];
    const SInt32 ownDelay = mTracks[inIndex]->GetDelayDependencies(ways);
    TickTime slowest = kTime_Zero;
    // In this pass mCompensation holds the delay of the way itself; the next one turns it into the
    // wait. Ways of 100 and 40 frames get 0 and 60, and an own delay of 5 makes the track 105.
    for (SN::DelayDependency& way : ways) {
        const auto target = mIndexByID.find(way.mTargetTrackID);
        if (target == mIndexByID.end()) continue;
        const TickTime delay = Follow(target->second).AddFrames(-SInt64(way.mFrames), mFrameRate);
        slowest = std::max(slowest, delay);
        way.mCompensation = delay.ToFrame32(mFrameRate);
    }
    for (SN::DelayDependency& way : ways) way.mCompensation = slowest.ToFrame32(mFrameRate) - way.mCompensation;
    return mOfTracks[inIndex] = slowest.AddFrames(ownDelay, mFrameRate);
}

UInt32 MixDelays::GetLongest() const
{
    // The maximum of an empty range is undefined, so a mix without tracks is answered separately.
    const TickTime longest = mOfTracks.empty() ? kTime_Zero : std::ranges::max(mOfTracks);
    return static_cast<UInt32>(longest.ToFrame32(mFrameRate));
}

MixGraph::MixGraph(const SN::IAudioRenderContextRef& inContext, const FrameRate& inFrameRate,
                   const AudioTrackSet& inTracksWithFile)
    : mContext(inContext), mFrameRate(inFrameRate), mTracksWithFile(inTracksWithFile)
{
}

void MixGraph::Add(const AudioTrackImplRef& inTrack, bool inIsSilent)
{
    if (!ResultSucceeded(mResult)) return;
    // A silent track gets a node too, which keeps the lists in step and its delay in the
    // reckoning.
    SN::IAudioGeneratorRef& generator = mGenerators.emplace_back();
    mTracks.push_back(inTrack);
    const AudioMixTrackRef mixTrack(inTrack);
    if (inIsSilent) mResult = SN::SonariumFactory::CreateSilentRenderer(inTrack->GetChannels(), generator);
    else if (mixTrack) mResult = mixTrack->CreateRenderer(mContext, mTracksWithFile, generator);
    else mResult = inTrack->CreateRenderer(mContext, generator);
}

Result MixGraph::CreateRenderer(const ZB::AudioChannelLayout& inChannels, const UlvoUnknownRef& inOwner,
                                SN::IAudioGeneratorRef& outRenderer) const
{
    if (!ResultSucceeded(mResult)) return mResult;
    const MixDelays delays(mTracks, mFrameRate);
    return SN::SonariumFactory::CreateAudioTrackGroupRenderer(mContext, mFrameRate, mGenerators, delays.mWays,
                                                              delays.mOfTracks, inChannels, inOwner, outRenderer);
}

}
