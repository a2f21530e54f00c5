/*
 * Lets a transition between audio clips be rendered, hashed, copied and stored like other audio
 * items. It does not find out its own format: the track sets the channel layout and frame rate,
 * and has to do so before it asks for a renderer or a hash.
 */
#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItem.h>
#include <Sequence/TransitionTrackItem.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
class AudioTransitionTrackItem : public TransitionTrackItem,
                                 public IAudioRenderable,
                                 public ISerializeable { // its track renders it
    ULVO_OBJECT(AudioTransitionTrackItem, TransitionTrackItem, IAudioRenderable, ISerializeable,
                AudioTransitionTrackItem)
public:
    static constexpr Guid kInterfaceID{"6BBE3442-4542-4D9B-A5F2-DB4E73F3D3FB"};
    AudioTransitionTrackItem() : TransitionTrackItem(kMediaType_Audio) {}
    void CopyInit(const AudioTransitionTrackItem& inSource);
    // The mode is ignored, so every mode gives the same kind of copy, and CopyInit accordingly
    // takes only the source.
    ITrackItemRef CreateCopy(TrackItemCopyMode) const override { return MakeCopy(*this); }
    static constexpr StoredClass kStored{"AudioTransitionTrackItem", kAudioTransitionTrackItemClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    void SetAudioChannelLayout(const ZB::AudioChannelLayout& inLayout); // plain setters, both; the track calls them
    // Tells nobody of the change, so the track has to call it again whenever its own rate changes.
    void SetFrameRate(const FrameRate& inFrameRate) { mFrameRate = inFrameRate; }

private:
    // Stays at None until a layout is set, and has to change together with the layout below.
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_None;
    ZB::AudioChannelLayout mAudioChannelLayout;
    FrameRate mFrameRate;

public:
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;
};
}
