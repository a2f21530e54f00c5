#pragma once
#include <CV/Core/Results.h>
#include <Sequence/Audio/AudioTrackImpl.h>
#include <Sonarium/SonariumFactory.h>
#include <vector>

namespace CV {

/// How many frames the slowest way through a mix of these tracks takes: its pre-roll.
UInt32 GetLongestDelay(const AudioTracks& inTracks);

/// Puts the nodes of several audio tracks together into the node of a mix, and works out how long each way through it
/// has to wait so that all arrive together, although the effects on them take different times.
class MixGraph {
public:
    MixGraph(const SN::IAudioRenderContextRef& inContext, const FrameRate& inFrameRate);

    /// Add the tracks in the order in which sound flows. After a failure no further track is asked.
    void Add(const AudioTrackImplRef& inTrack, bool inIsSilent);

    /// Answers the first failure, if there was one. The renderer knows the mix again by inOwner.
    Result CreateRenderer(const ZB::AudioChannelLayout& inChannels, const UlvoUnknownRef& inOwner,
                          SN::IAudioGeneratorRef& outRenderer) const;

private:
    SN::DelayLists CompensateDelays(std::vector<TickTime>& outDelays) const;

    const SN::IAudioRenderContextRef mContext;
    const FrameRate mFrameRate;
    AudioTracks mTracks;
    SN::AudioGenerators mGenerators; // one for each track
    Result mResult = kResult_Success;
};

}
