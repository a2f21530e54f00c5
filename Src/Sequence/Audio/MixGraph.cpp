#include "MixGraph.h"
#include <algorithm>
#include <map>

namespace CV {

MixGraph::MixGraph(const SN::IAudioRenderContextRef& inContext, const FrameRate& inFrameRate)
    : mContext(inContext), mFrameRate(inFrameRate)
{
}

void MixGraph::Add(const AudioTrackImplRef& inTrack, bool inIsSilent)
{
    if (!ResultSucceeded(mResult)) return;
    SN::IAudioGeneratorRef& generator = mGenerators.emplace_back();
    mTracks.push_back(inTrack);
    mResult = inIsSilent ? SN::SonariumFactory::CreateSilentRenderer(inTrack->GetChannels(), generator)
                         : inTrack->CreateRenderer(mContext, generator);
}

Result MixGraph::CreateRenderer(const ZB::AudioChannelLayout& inChannels, const UlvoUnknownRef& inOwner,
                                SN::IAudioGeneratorRef& outRenderer) const
{
    if (!ResultSucceeded(mResult)) return mResult;
    std::vector<TickTime> delays;
    const SN::DelayLists dependencies = CompensateDelays(delays);
    return SN::SonariumFactory::CreateAudioTrackGroupRenderer(mContext, mFrameRate, mGenerators, dependencies, delays,
                                                              inChannels, inOwner, outRenderer);
}

// The delay of a track is the time from its input to the end of the mix, on the slowest of its ways: its route and
// its sends. Each faster way is held back by the difference.
SN::DelayLists MixGraph::CompensateDelays(std::vector<TickTime>& outDelays) const
{
    std::map<UInt32, std::size_t> indexByID;
    for (std::size_t index = 0; index < mTracks.size(); ++index) indexByID[mTracks[index]->GetTrackID()] = index;
    indexByID.erase(kAudioMixTrack_None);

    outDelays.assign(mTracks.size(), kTime_Zero);
    SN::DelayLists lists;
    for (std::size_t index = mTracks.size(); index-- > 0;) { // from the end, so that the targets are known
        std::vector<SN::DelayDependency>& ways = lists.emplace_front();
        const SInt32 ownDelay = mTracks[index]->GetDelayDependencies(ways);
        TickTime slowest = kTime_Zero;
        for (SN::DelayDependency& way : ways) {
            const auto target = indexByID.find(way.mTargetTrackID);
            if (target == indexByID.end()) continue;
            const TickTime delay = outDelays[target->second].AddFrames(-SInt64(way.mFrames), mFrameRate);
            slowest = std::max(slowest, delay);
            way.mCompensation = delay.ToFrame32(mFrameRate);
        }
        for (SN::DelayDependency& way : ways) way.mCompensation = slowest.ToFrame32(mFrameRate) - way.mCompensation;
        outDelays[index] = slowest.AddFrames(ownDelay, mFrameRate);
    }
    return lists;
}

}
