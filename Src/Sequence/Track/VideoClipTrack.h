#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Video/IVideoSegments.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/VideoClipTrackItem.h>
#include <Video/UpdatedCutlist.h>
#include <Zephyrbase/Cutlist.h>

namespace CV {

/// A clip track with the format of its group and a cut list of its own. Neither is stored in documents.
class VideoClipTrack : public ClipTrack,
                       public IVideoTrack,
                       public IVideoSegments,
                       public ISerializeable,
                       public ZB::IRenderableCutlistProvider,
                       public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(VideoClipTrack, ClipTrack, IVideoTrack, IVideoSegments, ISerializeable,
                     ZB::IRenderableCutlistProvider, VideoClipTrack, Ulvo::IWeakReferenceCapable)
public:
    static constexpr Guid kInterfaceID{"783BEDFA-81F1-4CCF-A953-14D00231EF1E"};
    static constexpr StoredClass kStored{"VideoClipTrack", kVideoClipTrackClassID, 1};

    VideoClipTrack() : ClipTrack(kMediaType_Video, "VideoClipTrack") {}
    void CopyInit(const VideoClipTrack& inSource, bool inKeepIDs);

    /// Each setter hands its value to every clip item and has the cut list made anew. None sends a message.
    void SetFrameRect(const ParamRect& inFrameRect);
    void SetPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio);
    void SetFieldType(const FieldType& inFieldType);
    void SetFrameRate(const FrameRate& inFrameRate);
    /// For a track that joins a group. Items keep their own rectangle and ratio where those of the track stay.
    void SetFormat(const VideoFormat& inFormat);
    /// For a track that was read or copied. Items keep the rectangle and ratio that came with them.
    void RestoreFormat(const VideoFormat& inFormat);

    /// Says that its cut list is out of date in the range, widened to whole clips and their transitions.
    void InvalidateRange(const TickTime& inStart, const TickTime& inEnd);

    void SetInUse(bool inInUse) override;
    void SetSequenceOfEffects(const ISequenceRef& inSequence) override;
    ITrackRef CreateCopy(bool inKeepIDs) const override;
    const VideoFormat& GetFormat() const { return mFormat; }
    ParamRect GetFrameRect() const override { return mFormat.mFrameRect; }
    PixelAspectRatio GetPixelAspectRatio() const override { return mFormat.mPixelAspectRatio; }
    FieldType GetFieldType() const override { return mFormat.mFieldType; }
    FrameRate GetFrameRate() const override { return mFormat.mFrameRate; }
    /// Any thread may ask. A track has no preview files, so all three give the same list.
    Result GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                            bool inCreate) override;
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    template <class T> void TellItems(void (VideoClipTrackItem::*inSet)(const T&), const T& inValue);
    void ExpandChangedRange(TickTime& ioStart, TickTime& ioEnd) const override;
    void OnRangeChanged(const TickTime& inStart, const TickTime& inEnd) override { InvalidateRange(inStart, inEnd); }

    VideoFormat mFormat;
    UpdatedCutlist mCutlist;
};
using VideoClipTrackRef = InterfaceRef<VideoClipTrack>;

}
