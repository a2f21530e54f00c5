#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
namespace TrackFactory { // new tracks in no group. A source factory may be empty
IClipTrackRef CreateVideoClipTrack(
    const FrameRate& inFrameRate); // contract: not zero, in the first three. The track takes its format from its group
IClipTrackRef CreateAudioClipTrack(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory);
// types 0 to 3; for any other, and for no channels, it reports and gives an empty reference
IClipTrackRef CreateAudioClipTrack(const ZB::AudioChannelLayout& inAudioChannelLayout, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory);
IAudioTrackRef CreateAudioMixTrack(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory);
IAudioTrackRef CreateAudioMixTrack(const ZB::AudioChannelLayout& inAudioChannelLayout, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory);
}
}
