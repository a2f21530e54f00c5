#pragma once
#include <Audio/AudioHashCache.h>
#include <Audio/AudioSourceFiles.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <Sequence/Audio/AudioTrackImpl.h>
#include <Sequence/Track/ClipTrack.h>
#include <UlvoFoundation/Object.h>
#include <UlvoMessaging/Message.h>
#include <UlvoMessaging/Station.h>
#include <Utils/MakeCopy.h>

namespace CV {

/// A track of audio clips and transitions that is also a strip of the mixer. It adds a channel matrix, recording,
/// and the rendered files of those clips that can't be played from their media as they are.
class AudioClipTrack : public ClipTrack, public AudioTrackImpl, public ISerializeable, public Ulvo::Listener {
    ULVO_OBJECT(AudioClipTrack, Ulvo::AsUnknown<IAudioTrack>, ClipTrack, AudioTrackImpl, ISerializeable, AudioClipTrack)
public:
    static constexpr Guid kInterfaceID{"29FF994D-2732-4ECC-BC31-5D18B2A3DA27"};
    AudioClipTrack();
    ~AudioClipTrack() override;

    /// Without a source factory every clip is played live.
    static InterfaceRef<AudioClipTrack> Create(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                               const ISourceFactoryRef& inSourceFactory);
    static InterfaceRef<AudioClipTrack> Create(const ZB::AudioChannelLayout& inLayout, const FrameRate& inFrameRate,
                                               const ISourceFactoryRef& inSourceFactory);

    /// The copy has no settings for recording and no records of rendered files.
    void CopyInit(const AudioClipTrack& inSource, bool inKeepIDs);

    /// Without it, the track adds nothing to the hash of the mix.
    bool HasSound() const;

    /// For an item whose sound has changed without a message.
    void InvalidateItems();

    /// What the track is armed for; its own type while it records nothing.
    ZB::AudioChannelType GetRecordChannelType() const;

    /// Whether its node records in the graph of a recording.
    bool IsArmed() const { return mHoldsInputs && !IsLocked(); }
    bool IsRecordedIn(const SN::IAudioRenderContextRef& inContext) const
    {
        return IsArmed() && inContext->IsRecording();
    }

    // ClipTrack. A clip that is added gets a panner to the track's channels, unless it has one.
    ITrackRef CreateCopy(bool inKeepIDs) const override { return MakeCopy(*this, inKeepIDs); }
    void AddItem(const ITrackItemRef& inItem) override;
    void SetIndex(SInt32 inIndex) override;
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict) override;
    ConstString GetProjectKey() override;
    void Notify(const Message& inMessage) override;

    // AudioTrackImpl
    void SetAudioFrameRate(const FrameRate& inFrameRate) override;
    bool CanRecord() const override;
    void SetRecordEnabled(bool inEnabled, ZB::AudioChannelType inChannelType) override;
    void SetRecordEnabled(bool inEnabled) override { SetRecordEnabled(inEnabled, GetChannelType()); }
    bool IsRecordEnabled() const override { return mRecordEnabled; }
    void SetRecordChannelIndex(UInt32 inIndex) override;
    IActionRef CreateSetRecordChannelIndexAction(UInt32 inIndex) override;
    UInt32 GetRecordChannelIndex() const override { return mRecordChannelIndex; }
    bool NeedToBuildSourceFiles(const ITrackItemRef& inItem) override;
    ChannelMatrix GetMatrix() const override { return mMatrix; }
    void SwapMatrix(ChannelMatrix& ioMatrix) override;
    IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) override;

    // IAudioRenderable
    UInt32 GetPreroll() const override;
    void CollectSequenceSources(SequenceSourceMap& ioSources) override;
    UInt32 GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                         CountedSourceFileMap& ioCounted) override;
    void BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources, const ZB::IAbortRef& inAbort) override;
    UInt64 GetSourceFileSize(SequenceSourceMap& ioSources) override;
    Result CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder) override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;

    static constexpr StoredClass kStored{"AudioClipTrack", kAudioClipTrackClassID, 6};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    /// All audio clip tracks listen here for AudioClipTrackSourceCompleteMessage.
    static const ImmutableString& GetSharedStationID();

    /// Takes the place of the registration that there is, which stays if this fails.
    void RegisterRecordGenerator(ZB::AudioChannelType inChannelType, UInt32 inFirstInput);
    void UnregisterRecordGenerator();

    /// The matrix that the renderer applies: without one of its own, an adaptive track leaves out unused channels.
    ChannelMatrix GetEffectiveMatrix() const;
    Result CreateClipRenderer(const SN::IAudioRenderContextRef& inContext, const ClipTrackItemRef& inItem,
                              SN::IAudioTrackRenderableItemRef& outItem);
    Result CreateItemRenderers(const SN::IAudioRenderContextRef& inContext, SN::AudioItems& outItems);
    Result AddRecording(const SN::IAudioRenderContextRef& inContext, SN::AudioItems& ioItems);

    RenderedSound GetClipSound(const ClipTrackItemRef& inItem) const;
    RenderedSounds GetClipSounds(UInt32 inMode) const;
    RenderedSounds GetSoundsToSave();
    AudioSourceFiles GetSourceFiles();
    void SetAudioSourceItems(const AudioSourceItems& inItems);
    void ValidateAudioSourceItems(AudioSourceItems& ioItems);

    void OnMessage(const Message& inMessage) override;
    void OnChildMessage(const Message& inMessage) override;
    void OnRangeChanged(const TickTime& inStart, const TickTime& inEnd) override { mItemsHash.MarkStale(); }
    void OnItemsChanged() override { InvalidateItems(); }
    void VisitParts(const PartVisitor& inVisit) override;
    void PrepareSave(PreProcessContext& ioContext) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    ChannelMatrix mMatrix;
    AudioHashCache mItemsHash;
    ISourceFactoryRef mSourceFactory;
    AudioSourceItems mAudioSourceItems; // as a document has them; after the load only validated ones
    AudioSourceItems mWaitingItems;     // see AudioSourceFiles::NameForSave

    bool mRecordEnabled = false;
    bool mHoldsInputs = false; // they are registered for mRecordGenerator
    UInt32 mRecordChannelIndex = 0;
    /// It stays when the track is disarmed, with the takes that are still to be offered.
    IAudioRenderableRef mRecordGenerator;
};
using AudioClipTrackRef = InterfaceRef<AudioClipTrack>;

/// Posted to the main thread when a clip track (mParam1) has built its rendered files on another one.
/// That track then sends TrackInfoChangedMessage.
struct AudioClipTrackSourceCompleteMessage : Ulvo::ParamMessage<AudioClipTrackSourceCompleteMessage, UlvoUnknownRef> {
    using ParamMessage::ParamMessage;
};

}
