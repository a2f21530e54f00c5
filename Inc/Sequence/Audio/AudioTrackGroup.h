#pragma once
#include <Audio/AudioHashCache.h>
#include <Audio/AudioSourceFiles.h>
#include <Audio/PreviewID.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <Core/Node.h>
#include <Sequence/Track/TrackGroup.h>
#include <UlvoFoundation/Object.h>
#include <atomic>
#include <set>
#include <vector>

namespace CV {
class AudioTrackImpl;
using AudioTrackImplRef = InterfaceRef<AudioTrackImpl>;
class AudioMixTrack;
using AudioMixTrackRef = InterfaceRef<AudioMixTrack>;
using AudioTracks = std::vector<AudioTrackImplRef>;
using AudioTrackSet = std::set<AudioTrackImplRef>;

/// The audio tracks of a sequence and the routes between them. A route is kept twice: a track or send has the ID of
/// the mix track that it feeds, and the inlet of that mix track lists it. Between edits, four things hold:
///
///  1. An inlet holds exactly the tracks and sends that name its mix track, each once.
///  2. A track outside the group is in no inlet, nor are its sends.
///  3. No track feeds itself, neither through others nor by a send. The master feeds nothing.
///  4. A panner leads from the channels of its track or send to those of the mix track that it feeds.
///
/// The edits in AudioTrackGroupActions.h keep them; ConnectTracks brings them about for copies and documents.
/// The main thread changes the group. Renderers and hashes may be asked for by any thread that holds the data lock.
class AudioTrackGroup : public IAudioTrackGroup, public IAudioRenderable, public TrackGroup, public ISerializeable {
    ULVO_OBJECT(AudioTrackGroup, IAudioTrackGroup, IAudioRenderable, TrackGroup, ISerializeable, AudioTrackGroup)
public:
    static constexpr Guid kInterfaceID{"A8E104C3-8285-40AD-BBEE-F86250ED034E"};

    /// The index with which SetSource means the sound of all tracks together.
    static constexpr UInt32 kGroupSourceIndex = 0xFFFFFFFF;

    AudioTrackGroup();
    ~AudioTrackGroup() override;

    /// A new group has a master and no other track.
    static InterfaceRef<AudioTrackGroup> Create(const FrameRate& inFrameRate, ZB::AudioChannelType inChannelType,
                                                SInt32 inNumAdaptiveChannels, const ISourceFactoryRef& inSourceFactory);
    static InterfaceRef<AudioTrackGroup> Create(const FrameRate& inFrameRate, const ZB::AudioChannelLayout& inChannels,
                                                const ISourceFactoryRef& inSourceFactory);
    void CopyInit(const AudioTrackGroup& inSource, bool inKeepIDs);

    /// Remembers, weakly and without a message, the rendered sound of one clip track or of the group. It may be empty.
    void SetSource(const UlvoUnknownRef& inSource, UInt32 inIndex);

    /// Gives the group, its tracks and their components another sample rate, without a message.
    void SetAudioFrameRate(const FrameRate& inFrameRate);

    /// The clip tracks, then the submix tracks, then the master.
    AudioTracks GetAudioTracks() const;

    /// The submix tracks, then the master.
    std::vector<AudioMixTrackRef> GetMixTracks() const;

    /// Empty when no mix track has this ID.
    AudioMixTrackRef FindMixTrack(UInt32 inMixTrackID) const;

    /// The mix track of this group that has the place which inMixTrackID has in inSource. Empty when there is none.
    AudioMixTrackRef FindCopiedMixTrack(const AudioTrackGroup& inSource, UInt32 inMixTrackID) const;

    /// A new panner for the route from a track to a mix track.
    IAudioPanProcessorRef CreatePanner(const AudioTrackImplRef& inTrack, const AudioMixTrackRef& inMixTrack) const;

    /// The tracks whose sound reaches inTrack by routes or sends, and inTrack itself.
    AudioTrackSet GetFeeders(const AudioTrackImplRef& inTrack) const;

    /// Whether inTrack is among the feeders of inOther.
    bool Feeds(const AudioTrackImplRef& inTrack, const AudioTrackImplRef& inOther) const;

    /// Makes the four rules hold, without messages. It changes nothing where they do already.
    /// A track that would feed itself feeds the master afterwards, and such a send nothing.
    void ConnectTracks();

    /// The tracks that are heard from their rendered files in a graph that is built now. A file that has the sound of one
    /// of inSilentTracks doesn't count.
    AudioTrackSet FindTracksWithFile(const AudioTrackSet& inSilentTracks = {});

    /// As GetPreroll, for what CreateSoloTrackRenderer answers.
    UInt32 GetSoloTrackPreroll(UInt32 inTrackIndex);

    /// Appends the hash of every track whose sound reaches inTrack, itself included, with its route.
    void AppendFeederHashes(const AudioTrackImplRef& inTrack, AudioHashAccumulator& ioHash) const;

    /// Appends which of the tracks in the hash of the mix is the camera with that index.
    void AppendCameraHash(UInt32 inTrackIndex, AudioHashAccumulator& ioHash) const;

    /// The part of the preview ID that stays when the sound changes.
    const Guid& GetGUID() const { return mPreviewID.mID; }

    /// The next GetPreviewID looks at the tracks again.
    void InvalidateHash();

    // For the steps of edits. Each changes the group at once and sends its message; none touches a route.
    void InsertSubMixTrack(const AudioMixTrackRef& inSubMixTrack, UInt32 inIndex);
    void AppendSubMixTrack(const AudioMixTrackRef& inSubMixTrack);
    void RemoveSubMixTrack(UInt32 inIndex);
    void RemoveLastSubMixTrack();
    void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels);
    void AppendClipTrack(const IClipTrackRef& inTrack) override;
    void InsertClipTrack(const IClipTrackRef& inTrack, UInt32 inIndex) override;
    void RemoveClipTrack(UInt32 inIndex) override;
    void RemoveLastClipTrack() override;

    // TrackGroup. A clip track that is added feeds the master; one that is removed feeds nothing.
    Guid GetMediaType() const override { return kMediaType_Audio; }
    ITrackGroupRef CreateCopy(bool inKeepIDs) const override;
    IActionRef CreateAppendClipTrackAction(const IClipTrackRef& inClipTrack) override;
    IActionRef CreateInsertClipTrackAction(const IClipTrackRef& inClipTrack, UInt32 inIndex) override;
    IActionRef CreateRemoveClipTrackAction(UInt32 inIndex) override;
    IActionRef CreateRippleAction(const TrackItemInfoSet& inRippleHeads, const TickTime& inPosition,
                                  const TickTime& inOffset) override;
    IActionRef CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection) override;
    IActionRef CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection, ZB::AudioChannelType inChannelType);
    void BuildTrackIndexMap(const ITrackItemSelectionRef& inSelection,
                            const PersistentGroupContainerRef& inGroupContainer, SInt32 inVerticalOffset,
                            TrackIndexMap& outIndexMap) const override;

    // IAudioTrackGroup
    ZB::AudioChannelType GetChannelType() const override { return mMasterTrack->GetChannelType(); }
    UInt32 GetNumChannels() const override { return mMasterTrack->GetNumChannels(); }
    ZB::AudioChannelLayout GetChannels() const override { return mMasterTrack->GetChannels(); }
    SInt32 GetNumAdaptiveChannels() const override { return mNumAdaptiveChannels; }
    IActionRef CreateSetNumAdaptiveChannelsAction(SInt32 inNumAdaptiveChannels) override;
    SInt32 GetSubType() const override { return kAudioTrackType_Master; }
    IAudioTrackRef GetMasterTrack() const override { return mMasterTrack; }
    UInt32 GetSubMixTrackCount() const override { return static_cast<UInt32>(mSubMixTracks.size()); }
    IAudioTrackRef GetSubMixTrack(UInt32 inIndex) const override;
    const std::vector<IAudioTrackRef>& GetSubMixTrackList() const override { return mSubMixTracks; }
    std::vector<IAudioTrackRef> GetSubMixTracks() const override { return mSubMixTracks; }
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
    SInt32 GetAutomationSafeFlags() const override { return mAutomationSafeFlags; }
    void SetTrackSolo(const IAudioTrackRef& inTrack, bool inSolo) override;
    SN::IAudioSourceFileRef GetMulticamSource(UInt32 inTrackIndex) override;
    void BuildMulticamSource(UInt32 inTrackIndex, const ZB::IAbortRef& inAbort) override;
    Result CreateSoloTrackRenderer(const SN::IAudioRenderContextRef& inContext, UInt32 inTrackIndex,
                                   SN::IAudioGeneratorRef& outRenderer) override;
    UInt32 EstimateRenderLoad() const override;

    // IAudioRenderable
    ZB::AudioChannelType GetAudioChannelType() const override { return GetChannelType(); }
    UInt32 GetNumAudioChannels() const override { return GetNumChannels(); }
    ZB::AudioChannelLayout GetAudioChannelLayout() const override { return GetChannels(); }
    FrameRate GetAudioFrameRate() const override { return GetFrameRate(); }
    UInt32 GetPreroll() const override;
    UTF16String GetPreviewID() override;
    void CollectSequenceSources(SequenceSourceMap& ioSources) override;
    UInt32 GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                         CountedSourceFileMap& ioCounted) override;
    void BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources, const ZB::IAbortRef& inAbort) override;
    UInt64 GetSourceFileSize(SequenceSourceMap& ioSources) override;
    Result CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder) override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;

    static constexpr StoredClass kStored{"AudioTrackGroup", kAudioTrackGroupClassID, 6};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void CreateMasterTrack(const ZB::AudioChannelLayout& inChannels);
    void AdoptSubMixTrack(const AudioMixTrackRef& inTrack, UInt32 inIndex);
    void AdoptStoredTracks(const AudioMixTrackRef& inMaster, const std::vector<AudioMixTrackRef>& inSubMixTracks);
    void NumberSubMixTracks();

    /// How many channels a track with this panner uses. The group says so, unless the track or its target has a channel
    /// list of its own: then it is as many as come out.
    SInt32 GetNumChannelsInUse(const IAudioPanProcessorRef& inPanner) const;
    void UpdateChannelsInUse(const AudioTrackImplRef& inTrack) const;
    AudioTracks GetAudioClipTracks() const;
    AudioTrackSet GetOtherClipTracks(UInt32 inTrackIndex) const;

    /// A track has joined the group, or has left it.
    void OnTrackAdded(const AudioTrackImplRef& inTrack);
    void OnTrackRemoved(const AudioTrackImplRef& inTrack);
    void UpdateMutedBySolo(bool inNotify);

    /// The tracks that may be heard from a file, each after those that feed it.
    AudioTracks BuildSourcePattern() const;

    /// Those of them that have ever been rendered. The others need no hash, which asks every clip on the track.
    AudioTracks GetRenderedTracks() const;

    /// The tracks that have a node in the graph. None: the master is heard from its file.
    AudioTracks GetLiveTracks(const AudioTrackSet& inTracksWithFile) const;

    /// inSilentTracks keep their nodes.
    Result CreateMixRenderer(const SN::IAudioRenderContextRef& inContext, const AudioTrackSet& inSilentTracks,
                             SN::IAudioGeneratorRef& outRenderer);
    RenderedSound GetTrackSound(const AudioTrackImplRef& inTrack);
    RenderedSounds GetTrackSounds(const AudioTracks& inTracks);
    RenderedSound GetMulticamSound(UInt32 inTrackIndex);
    RenderedSounds GetMulticamSounds();
    AudioSourceFiles GetSourceFiles();
    RenderedSounds GetTrackSoundsToSave();
    RenderedSounds GetMulticamSoundsToSave();
    void SerializePreviews(StoredPart& ioPart);

    /// Opens the files of the stored records: see AudioSourceFiles::Reopen.
    void ReopenPreviews(bool inValidate);

    void OnChildMessage(const Message& inMessage) override;
    void VisitParts(const PartVisitor& inVisit) override;
    void PrepareSave(PreProcessContext& ioContext) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    ChildRef<IAudioTrack> mMasterTrack{this};
    std::vector<IAudioTrackRef> mSubMixTracks;
    SInt32 mNumAdaptiveChannels = kMaxAdaptiveChannels;
    std::atomic<SInt32> mAutomationSafeFlags{0};
    PreviewID mPreviewID;
    AudioHashCache mTracksHash;
    Ulvo::WeakReference mGroupSource;

    // What a document has said about rendered files. After the load only validated records are left.
    AudioSourceItems mTrackPreviews;
    AudioSourceItems mMulticamPreviews;

    // See AudioSourceFiles::NameForSave.
    AudioSourceItems mWaitingTrackPreviews;
    AudioSourceItems mWaitingMulticamPreviews;

    // Finding a camera's file takes the hash of every clip. This spares that to each save of an ordinary sequence.
    std::atomic<bool> mHasMulticamFiles{false};
};
using AudioTrackGroupRef = InterfaceRef<AudioTrackGroup>;

}
