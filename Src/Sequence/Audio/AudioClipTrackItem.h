#pragma once
#include <Audio/AudioHashCache.h>
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>
#include <atomic>
#include <optional>
#include <vector>

namespace CV {

/// What an audio clip item has from its track, and between the clip and the track.
struct SoundFormat {
    FrameRate mClipRate, mEffectRate;
    ZB::AudioChannelType mEffectChannels;
    IAudioPanProcessorRef mPanner;
    bool operator==(const SoundFormat&) const = default;
};

/// A clip on an audio track. Its sound goes through its chain of effects, then through a panner that leads from the
/// clip's channels to the track's. The panner is a child node of the chain, but none of its components.
class AudioClipTrackItem : public ClipTrackItem,
                           public IAudioClipTrackItem,
                           public IAudioRenderable,
                           public ISerializeable {
    ULVO_OBJECT(AudioClipTrackItem, ClipTrackItem, IAudioClipTrackItem, IAudioRenderable, ISerializeable,
                AudioClipTrackItem)
public:
    static constexpr Guid kInterfaceID{"E19D7FAF-29F9-4B68-A7A3-599316C8F62A"};
    AudioClipTrackItem() : ClipTrackItem(kMediaType_Audio) {}

    /// The item has no panner until it comes onto a track.
    static InterfaceRef<AudioClipTrackItem> Create(const IChildClipRef& inChildClip, const TickTime& inStart,
                                                   const TickTime& inEnd, UInt32 inTrackIndex,
                                                   const ISourceFactoryRef& inSourceFactory,
                                                   ZB::AudioChannelType inChannelType);
    void CopyInit(const AudioClipTrackItem& inSource, TrackItemCopyMode inMode);

    const ISourceFactoryRef& GetSourceFactory() const { return mSourceFactory; }

    /// Like GetPanner, but having none is no error.
    IAudioPanProcessorRef FindPanner() const;

    /// Takes the panner, or none, without a message.
    void SetPanner(const IAudioPanProcessorRef& inPanner);

    SoundFormat GetFormat() const;
    /// Sends no message.
    void SetFormat(const SoundFormat& inFormat);

    /// Those of its clip, and of its effects and its panner. Sends no message.
    void SetFrameRates(const FrameRate& inClipRate, const FrameRate& inEffectRate);
    /// What it would take over from that track.
    SoundFormat MakeFormatFor(const IAudioTrackRef& inTrack);

    /// Whether the clip has to be rendered beforehand, or by the slower of the two renderers, for a SourceFileMode.
    bool IsTimeAltered(UInt32 inMode) const;

    UInt32 GetNumOutputChannels() const { return static_cast<UInt32>(GetOutputAudioChannelLayout().size()); }

    // ComponentOwner
    void OffsetKeyframes(const TickTime& inOffset, const ITransactionRef& inSteps) override;

    // TrackItem
    ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const override { return MakeCopy(*this, inMode); }
    void NotifyChanged() override;

    // IAudioClipTrackItem
    SInt32 GetAutomationMode() const override;
    void SetAutomationMode(SInt32 inAutomationMode) override;
    IAudioPanProcessorRef GetPanner() const override;
    void ResetPanner() override;

    // IAudioRenderable. The clip answers what is not listed here.
    ZB::AudioChannelLayout GetOutputAudioChannelLayout() const override;
    UInt32 GetPreroll() const override;
    UTF16String GetPreviewID() override;
    Result CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder) override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;

    static constexpr StoredClass kStored{"AudioClipTrackItem", kAudioClipTrackItemClassID, 6};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    IAudioRenderableRef GetAudioPart() const override { return IAudioRenderableRef(GetClip()); }
    IAudioComponentChainRef GetAudioChain() const;
    /// Leads from the channels of the clip to these. An item that had one before gets that back, as it was set then.
    IAudioPanProcessorRef FindOrCreatePanner(const ZB::AudioChannelLayout& inOutput);
    void RememberPanner(const IAudioPanProcessorRef& inPanner);
    bool Fits(const IAudioPanProcessorRef& inPanner, const ZB::AudioChannelLayout& inOutput) const;
    IAudioPanProcessorRef SetUpPanner(const IAudioPanProcessorRef& inNewPanner) const;
    void InvalidateComponents();

    void OnComponentChainChanged() override;
    void OnChildMessage(const Message& inMessage) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    std::optional<ChildRef<IAudioPanProcessor>> mPanner; // made with the first panner: its owner is the chain
    /// One for each of the channels that it has had. The history may bring any of them back.
    std::vector<IAudioPanProcessorRef> mKnownPanners;
    ISourceFactoryRef mSourceFactory;
    Guid mID = Guid::CreateUnique();     // the first half of the preview ID
    std::atomic<bool> mForceHash{false}; // the next preview ID is made without the kept hashes
    AudioHashCache mClipHash;
    AudioHashCache mComponentsHash;
};
using AudioClipTrackItemRef = InterfaceRef<AudioClipTrackItem>;

}
