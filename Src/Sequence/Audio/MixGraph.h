#pragma once
#include <CV/Core/Results.h>
#include <Sequence/Audio/AudioTrackImpl.h>
#include <Sonarium/SonariumFactory.h>
#include <map>
#include <vector>

namespace CV {

/// The delays of a mix of these tracks. They follow each track's route and sends, wherever in the list these lead.
class MixDelays {
public:
    MixDelays(AudioTracks inTracks, const FrameRate& inFrameRate);

    /// The pre-roll of the mix, in frames.
    UInt32 GetLongest() const;

    /// From the input of each track to the end of the mix, on the slowest of its ways.
    std::vector<TickTime> mOfTracks;
    /// The ways of each track. Faster ones are held back, so that all are equally long.
    SN::DelayLists mWays;

private:
    TickTime Follow(std::size_t inIndex);

    const AudioTracks mTracks;
    const FrameRate mFrameRate;
    std::map<UInt32, std::size_t> mIndexByID;
};

/// Puts the nodes of several audio tracks together into the node of a mix.
class MixGraph {
public:
    /// Where a track with a file feeds another one, the file is played.
    MixGraph(const SN::IAudioRenderContextRef& inContext, const FrameRate& inFrameRate,
             const AudioTrackSet& inTracksWithFile);

    /// Add the tracks in the order in which sound flows. After a failure no further track is asked.
    void Add(const AudioTrackImplRef& inTrack, bool inIsSilent);

    /// Answers the first failure, if there was one. The renderer knows the mix again by inOwner.
    Result CreateRenderer(const ZB::AudioChannelLayout& inChannels, const UlvoUnknownRef& inOwner,
                          SN::IAudioGeneratorRef& outRenderer) const;

private:
    const SN::IAudioRenderContextRef mContext;
    const FrameRate mFrameRate;
    const AudioTrackSet mTracksWithFile;
    AudioTracks mTracks;
    SN::AudioGenerators mGenerators; // one for each track
    Result mResult = kResult_Success;
};

}
