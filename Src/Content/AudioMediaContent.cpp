/*
 * Gives the sound of a media stream: a renderer for it, a hash of it and the ratio between its
 * rate and another. The renderer wraps that of the stream's audio part and turns the content's
 * boundaries into source times. The hash comes from one of two caches, for the media or for its
 * proxy, which a new target or a child's message marks stale.
 */
#include "AudioMediaContent.h"
#include <Audio/StackAudioRenderContextDescender.h>
#include <Core/CreatableClass.h>
#include <Media/AudioStream.h>
#include <Sonarium/SonariumFactory.h>

namespace CV {

CV_CREATABLE_CLASS(AudioMediaContent)

IMediaStreamRef AudioMediaContent::CreateMissingStream() const
{
    AudioStreamInfo info;
    info.mFrameRate = qelmediatypes::kFrameRate_Audio48000;
    const InterfaceRef<AudioStream> stream = AudioStream::Create();
    stream->SetStreamInfo(info, -1);
    return stream;
}

double AudioMediaContent::GetRateRatio(const FrameRate& inFrameRate) const
{
    // Without a stream there is no speed to ask for, so the ratio is 1. Equal rates skip the
    // division and give the speed itself. Otherwise, with values of 48000 here and 24000 in
    // inFrameRate at speed 1.5, it is 1.5 * 2 = 3.
    const IAudioStreamRef stream(GetPart());
    if (!stream) return 1.0;
    const FrameRate frameRate = GetAudioFrameRate();
    return frameRate == inFrameRate ? stream->GetSpeed()
                                    : stream->GetSpeed() * (frameRate.GetValue() / inFrameRate.GetValue());
}

void AudioMediaContent::SetTarget(const UlvoUnknownRef& inNewTarget)
{
    MediaContent::SetTarget(inNewTarget);
    // This follows the base call, so that a hash taken from the old target while it ran does not
    // stay.
    mSourceHash.MarkStale();
    mProxyHash.MarkStale();
}

void AudioMediaContent::OnChildMessage(const Message& inMessage)
{
    // This comes first, since those who hear the message ask for the hash.
    mSourceHash.MarkStale();
    mProxyHash.MarkStale();
    MediaContent::OnChildMessage(inMessage);
}

Result AudioMediaContent::CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                         SN::IAudioGeneratorRef& outRenderer)
{
    const IAudioRenderableRef part = GetAudioPart();
    if (!part) return SN::SonariumFactory::CreateSilentRenderer(GetAudioChannelLayout(), outRenderer);
    const StackAudioRenderContextDescender descender(inContext);
    SN::IAudioGeneratorRef source;
    const Result result = part->CreateRenderer(inContext, source);
    if (!ResultSucceeded(result)) return result;
    const FrameRate frameRate = GetAudioFrameRate();
    // Asked with its own rate, the ratio is the speed alone: at speed 2, boundaries of 3 s and 5 s
    // become 6 s and 10 s in the source.
    const double speed = GetRateRatio(frameRate); // boundaries are times of what is heard
    TickTime start = kTime_Invalid, end = kTime_Invalid;
    GetBoundaries(start, end);
    return SN::SonariumFactory::CreateAudioContentRenderer(inContext, frameRate, IAudioStreamRef(part)->GetFrameRate(),
                                                           source, HasBoundaries(), start * speed, end * speed,
                                                           UlvoUnknownRef(this), outRenderer);
}

Result AudioMediaContent::CreateClipRenderer(const SN::IAudioRenderContextRef& inContext,
                                             const FrameRate& inClipFrameRate, SN::IAudioGeneratorRef& outRenderer)
{
    return CreateRenderer(inContext, outRenderer); // in its media's own rate, whatever the clip's is
}

void AudioMediaContent::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    const bool isProxy = IsProxyEnabled();
    AudioHashAccumulator own;
    (isProxy ? mProxyHash : mSourceHash).Add(own, inForce, [&](AudioHashAccumulator& ioSource) {
        const IAudioRenderableRef source(isProxy ? UlvoUnknownRef(GetProxyMedia()->GetStream(kMediaType_Audio))
                                                 : GetPart());
        if (source) source->AccumulateHash(ioSource, inForce);
    });
    // The boundaries stay out of the cached part, so moving them changes the hash without any
    // MarkStale.
    TickTime start = kTime_Zero, end = GetCurrentDuration();
    GetBoundaries(start, end);
    own.AddValue(start.GetTicks());
    own.AddValue(end.GetTicks());
    ioHash.AddValue(own.GetHash());
}

}
