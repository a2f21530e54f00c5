#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <Sequence/PreviewMediaSerializer.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/Track/VideoClipTrack.h>
#include <Video/SegmentStatusMap.h>
#include <Video/UpdatedCutlist.h>
#include <Video/VideoSegmentsImpl.h>
#include <Zephyrbase/Cutlist.h>
#include <set>
#include <vector>

namespace CV {

/// The video of a sequence: its tracks, their format, and the picture that they make together.
///
/// The picture is a cut list, which a host's factory makes. Edits only widen the range that is out of date; whoever
/// asks next has that range made anew. Two more lists have the rendered preview files in them. The lists and the
/// render status are read and changed under the model lock, so renderers may ask on any thread.
class VideoTrackGroup : public TrackGroup,
                        public IVideoTrackGroup,
                        public VideoSegmentsImpl,
                        public ISerializeable,
                        public ZB::IRenderableCutlistProvider {
    ULVO_WEAK_OBJECT(VideoTrackGroup, TrackGroup, IVideoTrackGroup, VideoSegmentsImpl, ISerializeable,
                     ZB::IRenderableCutlistProvider, VideoTrackGroup)
public:
    static constexpr Guid kInterfaceID{"BE104F90-1B34-459B-8503-926513409859"};
    static constexpr StoredClass kStored{"VideoTrackGroup", kVideoTrackGroupClassID, 8};

    VideoTrackGroup();
    ~VideoTrackGroup() override;
    /// A group without tracks, for a new sequence.
    static InterfaceRef<VideoTrackGroup> Create(const FrameRate& inFrameRate, const ParamRect& inFrameRect,
                                                const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType);
    /// Takes over tracks and format, but neither previews nor status.
    void CopyInit(const VideoTrackGroup& inSource, bool inKeepIDs);

    /// Each setter hands its value to every track and item and has the picture made anew. None sends a message.
    void SetFrameRect(const ParamRect& inFrameRect);
    void SetPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio);
    void SetFieldType(const FieldType& inFieldType);
    /// Also moves the edges of the clips onto the new frames.
    void SetFrameRate(const FrameRate& inFrameRate);

    /// Posts PreviewStatusChangedMessage to its listeners, with the status that the range has now.
    void PostPreviewStatusChanged(const TickTime& inStart, const TickTime& inEnd, bool inIsPushed);
    void PostPreviewStatusChangedForAll() { PostPreviewStatusChanged(-kTime_Max, kTime_Max, /*inIsPushed=*/false); }
    /// The same for all groups with the same format.
    Guid GetSequencePropertiesIdentifier() const;
    /// What the previews of a cut list or of a segment are filed under. The sequence's GUID counts only while the
    /// preview format identifier is nil.
    static Guid MakeVideoPreviewID(const Guid& inID, const Guid& inSequenceGUID, const Guid& inPropertiesIdentifier,
                                   const Guid& inPreviewFormatIdentifier);

    Guid GetMediaType() const override { return kMediaType_Video; }
    FrameRate GetFrameRate() const override { return TrackGroup::GetFrameRate(); }
    ParamRect GetFrameRect() const override { return mFrameRect; }
    PixelAspectRatio GetPixelAspectRatio() const override { return mPixelAspectRatio; }
    FieldType GetFieldType() const override;
    bool GetEnablePT() const override { return mEnablePT; }
    IVideoSegmentsRef GetTrackVideoSegments(SInt32 inTrackIndex) override;
    void InvalidateSegments() override { InvalidateAll(); }
    void UpdateSegments() override {}

    void AppendClipTrack(const IClipTrackRef& inTrack) override;
    void InsertClipTrack(const IClipTrackRef& inTrack, UInt32 inIndex) override;
    void RemoveClipTrack(UInt32 inIndex) override;
    void RemoveLastClipTrack() override;
    IActionRef CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection) override;
    void BuildTrackIndexMap(const ITrackItemSelectionRef& inSelection,
                            const PersistentGroupContainerRef& inGroupContainer, SInt32 inVerticalOffset,
                            TrackIndexMap& outIndexMap) const override;
    void SetInUse(bool inInUse) override;
    void SetSequenceGUID(const Guid& inGUID) override;
    void SetPreviewFormatIdentifier(const Guid& inIdentifier) override;
    ITrackGroupRef CreateCopy(bool inKeepIDs) const override;
    void GetChildren(bool inDocumentOnly, NodeList& outChildren) override;
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

    Result GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                            bool inCreate) override;
    void SetPreviewFile(const TickTime& inStart, const TickTime& inEnd, const IMediaRef& inPreviewMedia) override;
    void GetInUsePreviewMedia(std::vector<IMediaRef>& ioPreviewMedia) override;
    void GetPreviewMedia(const TickTime& inStart, const TickTime& inEnd,
                         std::vector<IMediaRef>& ioPreviewMedia) override;
    void GetPreviewSegmentIDs(const TickTime& inStart, const TickTime& inEnd, std::vector<Guid>& ioSegmentIDs) override;

    void GetSegmentStatus(const TickTime& inStart, const TickTime& inEnd, WrappedPreviewInfoVector& ioStatus) override;
    void PushSegmentStatus(const std::vector<VideoSegmentStatus>& inStatus) override;
    void RefreshRTStatus(const TickTime& inStart, const TickTime& inEnd) override;

private:
    /// The cut list with rendered files in it.
    struct PreviewCutlist {
        bool mIncludesAll;                  // false: only files that keep transparency
        ZB::IRenderableCutlistRef mCutlist; // empty: not made yet
        std::vector<IMediaRef> mMedia;      // of the files in it
    };

    VideoFormat GetFormat() const;
    void RestoreFormatOfTracks();
    void OnPictureChanged();
    void OnMediaChanged(const IMediaRef& inMedia);

    void DropPreviewCutlists();
    Guid GetPreviewID(const Guid& inID) const;
    ZB::PreviewMap CollectPreviews(const ZB::IRenderableCutlistRef& inCutlist, bool inIncludeAll);
    ZB::PreviewMap FilePreview(const ZB::IRenderableCutlistRef& inCutlist, const TickTime& inStart,
                               const TickTime& inEnd, const IMediaRef& inPreviewMedia);
    Result GetPreviewCutlist(PreviewCutlist& ioPreview, ZB::IRenderableCutlistRef& outCutlist);
    /// The rendered file that the segment plays, if any.
    static IMediaRef FindPreviewMedia(const ZB::IRenderableCutlistRef& inCutlist, const Guid& inSegmentID);
    template <class Visit>
    void VisitPreviewSegments(const TickTime& inStart, const TickTime& inEnd, const Visit& inVisit);
    void NotePlayed(const std::vector<IMediaRef>& inPreviewMedia);
    std::vector<IMediaRef> GetPreviewMediaToKeep(const std::set<IMediaRef>& inPlayed);
    void KeepPreviews(const PreProcessContext& inContext);
    void WatchOfflinePreviews();
    PreviewStatus GetPreviewStatus(const TickTime& inStart, const TickTime& inEnd, bool inIsPushed);

    void OnTrackChanged(const ClipTrackRef& inTrack, const TickTime& inStart, const TickTime& inEnd) override;
    void OnChildMessage(const Message& inMessage) override;
    void SegmentsValidated(const TickTime& inStart, const TickTime& inEnd) override;
    void VisitParts(const PartVisitor& inVisit) override;
    void PrepareSave(PreProcessContext& ioContext) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    ParamRect mFrameRect;
    PixelAspectRatio mPixelAspectRatio;
    FieldType mFieldType = qelmediatypes::kFieldType_Invalid;
    bool mEnablePT = true;
    /// The version of the document that it came from, until the pass after the load has made up for it.
    UInt32 mLoadedVersion = kStored.mVersion;

    UpdatedCutlist mCutlist;
    PreviewCutlist mPreviewCutlist{true, {}, {}};
    PreviewCutlist mAlphaCorrectPreviewCutlist{false, {}, {}};
    SegmentStatusMap mSegmentStatus;
    /// From the pass before a save to the writing, and from the reading to the pass after it.
    std::vector<InterfaceRef<PreviewMediaSerializer>> mPreviewMediaSerializers;
    /// The preview files that the document has had since it was read, and those that were played before a save.
    std::vector<IMediaRef> mKnownPreviewMedia;
    /// Preview files that were played, and the footage that was offline all that time.
    std::set<IMediaRef> mPlayedPreviewMedia, mMissingFootage;
    /// Preview files that a load has not found yet. They are child nodes until they come online.
    std::set<IMediaRef> mOfflinePreviewMedia;
};
using VideoTrackGroupRef = InterfaceRef<VideoTrackGroup>;
using SegmentsChangedMessagePooler = SegmentsChangedMessage::Pooler;

}
