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

namespace {

/// Follows the routes and sends from each track to the end of the mix, wherever in the list they lead.
class DelayWalk {
public:
    explicit DelayWalk(const AudioTracks& inTracks)
        : mTracks(inTracks), mDelays(inTracks.size(), -1), mWays(inTracks.size())
    {
        for (std::size_t index = 0; index < mTracks.size(); ++index) mIndexByID[mTracks[index]->GetTrackID()] = index;
        mIndexByID.erase(kAudioMixTrack_None);
        for (std::size_t index = 0; index < mTracks.size(); ++index) Follow(index);
    }
    const std::vector<SInt64>& GetDelays() const { return mDelays; }
    SN::DelayLists GetWays() const { return {mWays.begin(), mWays.end()}; }

private:
    SInt64 Follow(std::size_t inIndex)
    {
        if (mDelays[inIndex] >= 0) return mDelays[inIndex];
        std::vector<SN::DelayDependency>& ways = mWays[inIndex];
        const SInt32 ownDelay = mTracks[inIndex]->GetDelayDependencies(ways);
        SInt64 slowest = 0;
        for (SN::DelayDependency& way : ways) {
            const auto target = mIndexByID.find(way.mTargetTrackID);
            if (target == mIndexByID.end()) continue;
            const SInt64 delay = Follow(target->second) - way.mFrames;
            slowest = std::max(slowest, delay);
            way.mCompensation = static_cast<SInt32>(delay);
        }
        for (SN::DelayDependency& way : ways) way.mCompensation = static_cast<SInt32>(slowest - way.mCompensation);
        return mDelays[inIndex] = slowest + ownDelay;
    }

    const AudioTracks& mTracks;
    std::map<UInt32, std::size_t> mIndexByID;
    std::vector<SInt64> mDelays;
    std::vector<std::vector<SN::DelayDependency>> mWays;
};

}

UInt32 GetLongestDelay(const AudioTracks& inTracks)
{
    const DelayWalk walk(inTracks);
    return inTracks.empty() ? 0 : static_cast<UInt32>(std::ranges::max(walk.GetDelays()));
}

SN::DelayLists MixGraph::CompensateDelays(std::vector<TickTime>& outDelays) const
{
    const DelayWalk walk(mTracks);
    for (const SInt64 delay : walk.GetDelays()) outDelays.emplace_back(delay, mFrameRate);
    return walk.GetWays();
}

}
