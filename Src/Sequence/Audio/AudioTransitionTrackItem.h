#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {

/// A transition on an audio track. It has the channels and the sample rate of that track, which also makes its
/// renderer, out of the two clips that it lies on. CreateRenderer of the item itself fails.
class AudioTransitionTrackItem : public TransitionTrackItem, public IAudioRenderable, public ISerializeable {
    ULVO_OBJECT(AudioTransitionTrackItem, TransitionTrackItem, IAudioRenderable, ISerializeable,
                AudioTransitionTrackItem)
public:
    static constexpr Guid kInterfaceID{"6BBE3442-4542-4D9B-A5F2-DB4E73F3D3FB"};
    AudioTransitionTrackItem() : TransitionTrackItem(kMediaType_Audio) {}
    void CopyInit(const AudioTransitionTrackItem& inSource);
    ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const override { return MakeCopy(*this); }

    // Plain setters for the track that takes the item.
    void SetAudioChannelLayout(const ZB::AudioChannelLayout& inLayout);
    void SetFrameRate(const FrameRate& inFrameRate) { mFrameRate = inFrameRate; }

    // IAudioRenderable
    ZB::AudioChannelType GetAudioChannelType() const override { return mChannelType; }
    UInt32 GetNumAudioChannels() const override { return static_cast<UInt32>(mAudioChannelLayout.size()); }
    ZB::AudioChannelLayout GetAudioChannelLayout() const override { return mAudioChannelLayout; }
    FrameRate GetAudioFrameRate() const override { return mFrameRate; }
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;

    static constexpr StoredClass kStored{"AudioTransitionTrackItem", kAudioTransitionTrackItemClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_None;
    ZB::AudioChannelLayout mAudioChannelLayout;
    FrameRate mFrameRate;
};
using AudioTransitionTrackItemRef = InterfaceRef<AudioTransitionTrackItem>;

}
