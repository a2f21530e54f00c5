#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Video/SourceCutlistProvider.h>
#include <Video/VideoSegmentsImpl.h>

namespace CV {

/// What a video track group tells its tracks, and these tell their items.
struct VideoFormat {
    ParamRect mFrameRect;
    PixelAspectRatio mPixelAspectRatio;
    FieldType mFieldType = qelmediatypes::kFieldType_Invalid;
    FrameRate mFrameRate;
    bool operator==(const VideoFormat&) const = default;
};

/// A clip item with the format in which it is shown. Its frame rectangle and pixel aspect ratio are stored with it,
/// and are those of its clip while it has none. Its field type and frame rate come from its track.
class VideoClipTrackItem : public IVideoClipTrackItem,
                           public ClipTrackItem,
                           public VideoSegmentsImpl,
                           public SourceCutlistProvider,
                           public ISerializeable {
    ULVO_WEAK_OBJECT(VideoClipTrackItem, IVideoClipTrackItem, ClipTrackItem, VideoSegmentsImpl, SourceCutlistProvider,
                     ISerializeable, VideoClipTrackItem)
public:
    static constexpr Guid kInterfaceID{"6E14F9B7-5DF9-418A-BD18-A4A44A78163C"};
    static constexpr StoredClass kStored{"VideoClipTrackItem", kVideoClipTrackItemClassID, 5};

    VideoClipTrackItem() : ClipTrackItem(kMediaType_Video) {}
    static InterfaceRef<VideoClipTrackItem> Create(const IChildClipRef& inChildClip, const TickTime& inStart,
                                                   const TickTime& inEnd, UInt32 inTrackIndex);
    void CopyInit(const VideoClipTrackItem& inSource, TrackItemCopyMode inMode);

    /// Four zeros while it has that of its clip.
    const ParamRect& GetOwnFrameRect() const { return mFormat.mFrameRect; }
    /// kPixelAspectRatio_Unknown while it has that of its clip.
    const PixelAspectRatio& GetOwnPixelAspectRatio() const { return mFormat.mPixelAspectRatio; }
    /// The setters of the format send no message.
    void SetFrameRect(const ParamRect& inFrameRect) { mFormat.mFrameRect = inFrameRect; }
    void SetPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio)
    {
        mFormat.mPixelAspectRatio = inPixelAspectRatio;
    }
    void SetFieldType(const FieldType& inFieldType) { mFormat.mFieldType = inFieldType; }
    /// Its clip gets the rate too.
    void SetFrameRate(const FrameRate& inFrameRate);
    /// The format that it has of its own, with the frame rate of its clip.
    VideoFormat GetFormat() const;
    void SetFormat(const VideoFormat& inFormat);
    ParamRect GetFrameRect() const override;
    PixelAspectRatio GetPixelAspectRatio() const override;
    FieldType GetFieldType() const override { return mFormat.mFieldType; }
    FrameRate GetFrameRate() const override { return mFormat.mFrameRate; }
    IActionRef CreateSetFrameRectAction(const ParamRect& inFrameRect) override;
    IActionRef CreateSetPixelAspectRatioAction(const PixelAspectRatio& inPixelAspectRatio) override;
    void NotifyChanged() override;
    ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const override;
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    IVideoSegmentsRef GetVideoPart() const override;
    void OnChildMessage(const Message& inMessage) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    VideoFormat mFormat{{}, {}, qelmediatypes::kFieldType_Progressive, {}};
    /// It was read from a document that is older than the corrected pixel aspect ratios.
    bool mHasOldRatio = false;
};
using VideoClipTrackItemRef = InterfaceRef<VideoClipTrackItem>;

}
