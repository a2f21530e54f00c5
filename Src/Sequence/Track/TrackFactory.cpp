/*
 * Checks the arguments for new tracks and passes them to the track classes. The functions for clip
 * tracks require a frame rate other than zero, and those for audio clip tracks return an empty
 * reference for channels they can't use, so callers have to test the result.
 */
#include <CV/Sequence/TrackFactory.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioMixTrack.h>
#include <Sequence/Track/VideoClipTrack.h>

namespace CV::TrackFactory {

IClipTrackRef CreateVideoClipTrack(const FrameRate& inFrameRate)
{
    QELCORE_REQUIRE(inFrameRate != qelmediatypes::kFrameRate_Zero);
    return MakeObject<VideoClipTrack>();
}

IClipTrackRef CreateAudioClipTrack(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory)
{
    QELCORE_REQUIRE(inFrameRate != qelmediatypes::kFrameRate_Zero);
    // This is a range test and relies on the order of the enumerators: whatever lies from mono to
    // 16 channels counts as supported.
    const bool supportedClipTrackChannelType =
        inChannelType >= ZB::kAudioChannelType_Mono && inChannelType <= ZB::kAudioChannelType_16Channel;
    QELCORE_ASSERT(supportedClipTrackChannelType, "An unsupported audio clip track channel type was supplied!");
    // Execution may go on after the assertion, so the condition is tested again before anything is
    // created.
    if (!supportedClipTrackChannelType) return {};
    return AudioClipTrack::Create(inChannelType, inFrameRate, inSourceFactory);
}

IClipTrackRef CreateAudioClipTrack(const ZB::AudioChannelLayout& inAudioChannelLayout, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory)
{
    QELCORE_REQUIRE(inFrameRate != qelmediatypes::kFrameRate_Zero);
    QELCORE_ASSERT(!inAudioChannelLayout.empty(), "Can't have an audio track with no channels, sorry.");
    if (inAudioChannelLayout.empty()) return {};
    return AudioClipTrack::Create(inAudioChannelLayout, inFrameRate, inSourceFactory);
}

IAudioTrackRef CreateAudioMixTrack(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory)
{
    // The type is turned into a layout first, so both overloads end in the same call and make the
    // same kind of track.
    return CreateAudioMixTrack(ZB::CreateAudioChannelLayout(inChannelType), inFrameRate, inSourceFactory);
}

IAudioTrackRef CreateAudioMixTrack(const ZB::AudioChannelLayout& inAudioChannelLayout, const FrameRate& inFrameRate,
                                   const ISourceFactoryRef& inSourceFactory)
{
    // The kind is fixed here, so these functions make submix tracks and no other mix track.
    return AudioMixTrack::Create(kAudioTrackType_Submix, inAudioChannelLayout, inFrameRate, inSourceFactory);
}

}
