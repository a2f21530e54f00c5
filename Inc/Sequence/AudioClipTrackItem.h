/*
 * Places a child clip on an audio track and makes it renderable with its own panner and
 * components. The clip supplies the audio part, while the item keeps the panner, the source
 * factory, a preview ID and separate hashes for clip and components. Changes to the panner or the
 * output channels go through the setters, since the panner has to suit the channels it puts out.
 */
#pragma once
#include <Audio/AudioHashCache.h>
#include <Audio/PreviewID.h>
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/ClipTrackItem.h>
#include <Sequence/TrackItem.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
class AudioClipTrackItem : public ClipTrackItem,
                           public IAudioClipTrackItem,
                           public IAudioRenderable,
                           public ISerializeable {
    ULVO_OBJECT(AudioClipTrackItem, ClipTrackItem, IAudioClipTrackItem, IAudioRenderable, ISerializeable,
                AudioClipTrackItem)
public:
    static constexpr Guid kInterfaceID{"E19D7FAF-29F9-4B68-A7A3-599316C8F62A"};
    AudioClipTrackItem() : ClipTrackItem(kMediaType_Audio) {}
    static InterfaceRef<AudioClipTrackItem> Create(const IChildClipRef& inChildClip, const TickTime& inStart,
                                                   const TickTime& inEnd, UInt32 inTrackIndex,
                                                   const ISourceFactoryRef& inSourceFactory,
                                                   ZB::AudioChannelType inChannelType);
    void CopyInit(const AudioClipTrackItem& inSource, TrackItemCopyMode inMode);
    // Hands on the mode that CopyInit takes, where a track's copy takes a flag for keeping IDs.
    ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const override { return MakeCopy(*this, inMode); }
    static constexpr StoredClass kStored{"AudioClipTrackItem", kAudioClipTrackItemClassID, 6};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

    void SetPanner(const IAudioPanProcessorRef& inPanner); // a child of the component chain, but none of its components
    void
    SetOutputAudioChannelLayout(const ZB::AudioChannelLayout& inLayout); // a new panner when the channels are others
    // The ID is kept between calls, so a change in how the item sounds has to be followed by this.
    void InvalidatePreviewID();

private:
    // Asks the current clip at each call and keeps nothing, so the answer follows when the item is
    // given another clip.
    IAudioRenderableRef GetAudioPart() const override { return IAudioRenderableRef(GetClip()); }
    // A plain reference, unlike the ChildRef in which AudioTrackImpl holds its panner. Assigning
    // it does not set a parent, so a new panner should come in through SetPanner.
    IAudioPanProcessorRef mPanner;
    ISourceFactoryRef mSourceFactory;
    PreviewID mPreviewID;
    // Two caches, so that a change to the components need not cost the hash of the clip, or the
    // other way round.
    AudioHashCache mClipHash, mComponentsHash;

public:
    SInt32 GetAutomationMode() const override;
    void SetAutomationMode(SInt32 inAutomationMode) override;
    IAudioPanProcessorRef GetPanner() const override;
    void ResetPanner() override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;
};
using AudioClipTrackItemRef = InterfaceRef<AudioClipTrackItem>;
}
