#pragma once
#include <Audio/AudioHashCache.h>
#include <Audio/AudioSourceFiles.h>
#include <Audio/AudioSourceItem.h>
#include <Audio/PreviewID.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Core/Node.h>
#include <Core/PostProcessContext.h>
#include <Core/PreProcessContext.h>
#include <Sequence/TrackGroup.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
class AudioTrackImpl;
using AudioTrackImplRef = InterfaceRef<AudioTrackImpl>;
class AudioMixTrack;
using AudioMixTrackRef = InterfaceRef<AudioMixTrack>;
}
namespace CV {
class AudioTrackGroup : public IAudioTrackGroup, public IAudioRenderable, public TrackGroup, public ISerializeable {
    ULVO_OBJECT(AudioTrackGroup, IAudioTrackGroup, IAudioRenderable, TrackGroup, ISerializeable, AudioTrackGroup)
public:
    static constexpr Guid kInterfaceID{"A8E104C3-8285-40AD-BBEE-F86250ED034E"};
    static InterfaceRef<AudioTrackGroup>
    Create(const FrameRate& inFrameRate, ZB::AudioChannelType inChannelType, SInt32 inNumAdaptiveChannels,
           const ISourceFactoryRef& inSourceFactory); // for the sequence factory; with a master
    static InterfaceRef<AudioTrackGroup> Create(const FrameRate& inFrameRate, const ZB::AudioChannelLayout& inChannels,
                                                const ISourceFactoryRef& inSourceFactory);
    void
    SetSource(const UlvoUnknownRef& inSource,
              UInt32 inIndex); // the sequence calls these two; 0xFFFFFFFF: of all tracks. Held weakly; may be empty
    void SetAudioFrameRate(const FrameRate& inFrameRate); // of the tracks and their components too. No message
    IActionRef CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection, ZB::AudioChannelType inChannelType);

    std::vector<AudioTrackImplRef> GetAudioTracks() const;    // clip tracks, submix tracks, the master
    std::vector<AudioMixTrackRef> GetMixTracks() const;       // submix tracks, the master
    AudioMixTrackRef FindMixTrack(UInt32 inMixTrackID) const; // empty: none, or kAudioMixTrack_None
    IAudioPanProcessorRef CreatePanner(const AudioTrackImplRef& inTrack,
                                       const AudioMixTrackRef& inMixTrack) const; // for this route
    bool Feeds(const AudioTrackImplRef& inTrack,
               const AudioTrackImplRef& inOther) const; // by its route or a send, or through other tracks
    void ConnectTracks(); // has every inlet hold what routes and sends say. After a copy and after a load

    IActionRef CreateAppendClipTrackAction(
        const IClipTrackRef& inClipTrack) override; // a clip track joins the mix, too, and leaves it
    IActionRef CreateInsertClipTrackAction(const IClipTrackRef& inClipTrack, UInt32 inIndex) override;
    IActionRef CreateRemoveClipTrackAction(UInt32 inIndex) override;

    // For steps; each sends its message
    void InsertSubMixTrack(const AudioMixTrackRef& inSubMixTrack, UInt32 inIndex);
    void AppendSubMixTrack(const AudioMixTrackRef& inSubMixTrack)
    {
        InsertSubMixTrack(inSubMixTrack, GetSubMixTrackCount());
    }
    void RemoveSubMixTrack(UInt32 inIndex);
    void RemoveLastSubMixTrack() { RemoveSubMixTrack(GetSubMixTrackCount() - 1); }
    void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels);
    static constexpr StoredClass kStored{"AudioTrackGroup", kAudioTrackGroupClassID, 6};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    std::vector<AudioTrackImplRef>
    BuildSourcePattern(); // the audio tracks, each told whether it may be heard from a file
    void SettleSources(); // the same, but only where there is a complete file
    RenderedSound GetTrackSound(const AudioTrackImplRef& inTrack);
    RenderedSounds GetTrackSounds();    // of the tracks that may be heard from a file
    RenderedSounds GetMulticamSounds(); // one for each clip track
    AudioSourceFiles GetSourceFiles();
    void PrepareSave(PreProcessContext& ioContext) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    ChildRef<IAudioTrack> mMasterTrack{this};
    std::vector<IAudioTrackRef> mSubMixTracks;
    SInt32 mNumAdaptiveChannels = 16, mAutomationSafeFlags = 0;
    PreviewID mPreviewID;
    AudioHashCache mTracksHash;
    AudioSourceItems mTrackPreviews, mMulticamPreviews;
    Ulvo::WeakReference mGroupSource; // that of a clip track is kept by the track
public:
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;
    IActionRef CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection) override;
    void BuildTrackIndexMap(const ITrackItemSelectionRef& inSelection,
                            const PersistentGroupContainerRef& inGroupContainer, SInt32 inVerticalOffset,
                            TrackIndexMap& outIndexMap) const override;
    ITrackGroupRef CreateCopy(bool inKeepIDs) const override;
    ZB::AudioChannelType GetChannelType() const override;
    UInt32 GetNumChannels() const override;
    ZB::AudioChannelLayout GetChannels() const override;
    SInt32 GetNumAdaptiveChannels() const override;
    IActionRef CreateSetNumAdaptiveChannelsAction(SInt32 inNumAdaptiveChannels) override;
    SInt32 GetSubType() const override;
    IAudioTrackRef GetMasterTrack() const override;
    UInt32 GetSubMixTrackCount() const override;
    IAudioTrackRef GetSubMixTrack(UInt32 inIndex) const override;
    const std::vector<IAudioTrackRef>& GetSubMixTrackList() const override;
    std::vector<IAudioTrackRef> GetSubMixTracks() const override;
    UlvoUnknownRef GetGroupSource() const override;
    UlvoUnknownRef GetTrackSource(UInt32 inTrackIndex) const override;
    IActionRef CreateAppendSubMixTrackAction(const IAudioTrackRef& inMixTrack) override;
    IActionRef CreateInsertSubMixTrackAction(const IAudioTrackRef& inMixTrack, UInt32 inIndex) override;
    IActionRef CreateRemoveSubMixTrackAction(UInt32 inIndex) override;
    UInt32 GetNextMixTrackID(const IAudioTrackRef& inMixTrack) const override;
    IActionRef CreateAssignAudioTrackAction(const IAudioTrackRef& inTrack, UInt32 inMixTrackID) override;
    IActionRef CreateAudioSendSelectAction(const IAudioTrackRef& inTrack, SInt32 inSendIndex, UInt32 inTargetID,
                                           bool inPreFader) override;
    void SetAutomationSafeFlags(SInt32 inFlags) override;
    SInt32 GetAutomationSafeFlags() const override;
    void SetTrackSolo(const IAudioTrackRef& inTrack, bool inSolo) override;
    SN::IAudioSourceFileRef GetMulticamSource(UInt32 inTrackIndex) override;
    void BuildMulticamSource(UInt32 inTrackIndex, const ZB::IAbortRef& inAbort) override;
    Result CreateSoloTrackRenderer(const SN::IAudioRenderContextRef& inContext, UInt32 inTrackIndex,
                                   SN::IAudioGeneratorRef& outRenderer) override;
    UInt32 EstimateRenderLoad() const override;
};
using AudioTrackGroupRef = InterfaceRef<AudioTrackGroup>;
}
