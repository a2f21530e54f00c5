/*
 * Declares the audio kind of media content, which can be rendered and hashed. It keeps the hash of
 * the media's sound apart from that of its proxy, so that a change of one need not cost the other.
 */
#pragma once
#include <Audio/AudioHashCache.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/ClassIDs.h>
#include <Content/MediaContent.h>

namespace CV {
class AudioMediaContent : public MediaContent, public IAudioRenderable, public IAudioContent {
    ULVO_OBJECT(AudioMediaContent, MediaContent, IAudioRenderable, IAudioContent)
public:
    AudioMediaContent() : MediaContent(kMediaType_Audio) {}
    static constexpr StoredClass kStored{"AudioMediaSource", kAudioMediaContentClassID, 2};
    const StoredClass& GetStoredClass() const override { return kStored; }
    double GetRateRatio(const FrameRate& inFrameRate) const override;
    void SetTarget(const UlvoUnknownRef& inNewTarget) override;
    void OnChildMessage(const Message& inMessage) override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    Result CreateClipRenderer(const SN::IAudioRenderContextRef& inContext, const FrameRate& inClipFrameRate,
                              SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;

private:
    // Empty if there is no part or it can't be rendered as audio; CreateRenderer then answers with
    // silence.
    IAudioRenderableRef GetAudioPart() const override { return IAudioRenderableRef(GetPart()); }
    IMediaStreamRef CreateMissingStream() const override;
    // The media's own sound is not touched by this, so mSourceHash stays valid.
    void OnProxyChanged() override { mProxyHash.MarkStale(); }

    AudioHashCache mSourceHash, mProxyHash; // of the sound alone
};
}
