#pragma once
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrack.h>
#include <Zephyrbase/AudioChannels.h>

/// Makes empty tracks that are in no track group yet. The frame rate of a clip track must not be zero.
/// A source factory may be empty.
namespace CV::TrackFactory {

/// The track takes its whole format, also the frame rate, from the group that it joins.
IClipTrackRef CreateVideoClipTrack(const FrameRate& inFrameRate);

/// For mono, stereo, 5.1 and sixteen channels. Any other type is reported and gives an empty reference.
IClipTrackRef CreateAudioClipTrack(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory);
/// A layout without channels is reported and gives an empty reference.
IClipTrackRef CreateAudioClipTrack(const ZB::AudioChannelLayout& inAudioChannelLayout, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory);

/// Makes a submix track.
IAudioTrackRef CreateAudioMixTrack(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory);
IAudioTrackRef CreateAudioMixTrack(const ZB::AudioChannelLayout& inAudioChannelLayout, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory);

}
