#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <Sequence/PreviewMediaSerializer.h>
#include <Sequence/TrackGroup.h>
#include <Sequence/VideoClipTrack.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>
#include <Video/UpdatedCutlist.h>
#include <Video/VideoSegmentsImpl.h>
#include <Zephyrbase/Cutlist.h>
#include <map>
#include <set>
#include <vector>

namespace ZB {
class IRenderableCutlistProvider;
using IRenderableCutlistProviderRef = Ulvo::InterfaceRef<IRenderableCutlistProvider>;
class IRenderableCutlist;
using IRenderableCutlistRef = Ulvo::InterfaceRef<IRenderableCutlist>;
}
namespace CV {
class VideoTrackGroup : public TrackGroup,
                        public IVideoTrackGroup,
                        public VideoSegmentsImpl,
                        public ISerializeable,
                        public ZB::IRenderableCutlistProvider {
    ULVO_WEAK_OBJECT(VideoTrackGroup, TrackGroup, IVideoTrackGroup, VideoSegmentsImpl, ISerializeable,
                     ZB::IRenderableCutlistProvider, VideoTrackGroup)
public:
    static constexpr Guid kInterfaceID{"BE104F90-1B34-459B-8503-926513409859"};
    static InterfaceRef<VideoTrackGroup> Create(const FrameRate& inFrameRate, const ParamRect& inFrameRect,
                                                const PixelAspectRatio& inPixelAspectRatio,
                                                FieldType inFieldType); // for new sequences
    void CopyInit(const VideoTrackGroup& inSource, bool inKeepIDs);
    ITrackGroupRef CreateCopy(bool inKeepIDs) const override { return MakeCopy(*this, inKeepIDs); }
    static constexpr StoredClass kStored{"VideoTrackGroup", kVideoTrackGroupClassID, 8};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

    // Each one stores the value, hands it to every track and makes the picture anew; no message
    void SetFrameRect(const ParamRect& inFrameRect);
    void SetPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio);
    void SetFieldType(const FieldType& inFieldType);
    void SetFrameRate(const FrameRate& inFrameRate); // and moves the clip items onto its frames

    void PostPreviewStatusChanged(const TickTime& inStart, const TickTime& inEnd,
                                  bool inIsPushed); // to listeners, on the main thread
    void PostPreviewStatusChangedForAll() { PostPreviewStatusChanged(-kTime_Max, kTime_Max, false); }
    Guid GetSequencePropertiesIdentifier() const; // of the format
    static Guid MakeVideoPreviewID(const Guid& inID, const Guid& inSequenceGUID, const Guid& inPropertiesIdentifier,
                                   const Guid& inPreviewFormatIdentifier);

private:
    struct PreviewCutlist { // the cut list with rendered files in it
        bool mIncludesAll;  // false: only files that keep transparency
        ZB::IRenderableCutlistRef mCutlist;
    };
    Result GetPreviewCutlist(PreviewCutlist& ioPreview, ZB::IRenderableCutlistRef& outCutlist);
    template <class Visit>
    void VisitPreviewSegments(const TickTime& inStart, const TickTime& inEnd, const Visit& inVisit);
    VideoFormat mFormat;
    UpdatedCutlist mCutlist;
    PreviewCutlist mPreviewCutlist{true, {}}, mAlphaCorrectPreviewCutlist{false, {}};
    std::vector<InterfaceRef<PreviewMediaSerializer>> mPreviewMediaSerializers;
    std::set<IMediaRef> mOfflinePreviewMedia;
    std::map<TickTime, SInt32> mSegmentStatus{{kTime_Min, 1}};
    bool mEnablePT = true;

public:
    ParamRect GetFrameRect() const override;
    PixelAspectRatio GetPixelAspectRatio() const override;
    FieldType GetFieldType() const override;
    IVideoSegmentsRef GetTrackVideoSegments(SInt32 inTrackIndex) override;
    void GetSegmentStatus(const TickTime& inStart, const TickTime& inEnd, WrappedPreviewInfoVector& ioStatus) override;
    void SetPreviewFile(const TickTime& inStart, const TickTime& inEnd, const IMediaRef& inPreviewMedia) override;
    void GetInUsePreviewMedia(std::vector<IMediaRef>& ioPreviewMedia) override;
    void GetPreviewMedia(const TickTime& inStart, const TickTime& inEnd,
                         std::vector<IMediaRef>& ioPreviewMedia) override;
    void GetPreviewSegmentIDs(const TickTime& inStart, const TickTime& inEnd, std::vector<Guid>& ioSegmentIDs) override;
    void InvalidateSegments() override;
    void UpdateSegments() override;
    bool GetEnablePT() const override;
    Result GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                            bool inCreate) override;
    FrameRate GetFrameRate() const override { return TrackGroup::GetFrameRate(); } // for IVideoSegments too
    IActionRef CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection) override;
    void BuildTrackIndexMap(const ITrackItemSelectionRef& inSelection,
                            const PersistentGroupContainerRef& inGroupContainer, SInt32 inVerticalOffset,
                            TrackIndexMap& outIndexMap) const override;
};
using VideoTrackGroupRef = InterfaceRef<VideoTrackGroup>;
using SegmentsChangedMessagePooler = SegmentsChangedMessage::Pooler;
}
