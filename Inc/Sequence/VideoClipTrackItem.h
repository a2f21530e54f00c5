#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/ClipTrackItem.h>
#include <Sequence/TrackItem.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>
#include <Video/SourceCutlistProvider.h>
#include <Video/VideoSegmentsImpl.h>
#include <qelmediatypes/MediaTypes.h>

namespace CV {
class VideoClipTrackItem : public IVideoClipTrackItem,
                           public ClipTrackItem,
                           public VideoSegmentsImpl,
                           public SourceCutlistProvider,
                           public ISerializeable {
    ULVO_WEAK_OBJECT(VideoClipTrackItem, IVideoClipTrackItem, ClipTrackItem, VideoSegmentsImpl, SourceCutlistProvider,
                     ISerializeable, VideoClipTrackItem)
public:
    static constexpr Guid kInterfaceID{"6E14F9B7-5DF9-418A-BD18-A4A44A78163C"};
    VideoClipTrackItem() : ClipTrackItem(kMediaType_Video) {}
    static InterfaceRef<VideoClipTrackItem> Create(const IChildClipRef& inChildClip, const TickTime& inStart,
                                                   const TickTime& inEnd, UInt32 inTrackIndex);
    void CopyInit(const VideoClipTrackItem& inSource, TrackItemCopyMode inMode);
    ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const override { return MakeCopy(*this, inMode); }
    static constexpr StoredClass kStored{"VideoClipTrackItem", kVideoClipTrackItemClassID, 5};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    void NotifyChanged() override
    {
        ClipTrackItem::NotifyChanged();
        InvalidateAll();
    }

    // Plain setters. The track hands these down; the first two only when they change there, so that a new item keeps the format of its clip
    const ParamRect& GetOwnFrameRect() const { return mFrameRect; } // {} and an unknown ratio: the clip's
    void SetFrameRect(const ParamRect& inFrameRect) { mFrameRect = inFrameRect; }
    const PixelAspectRatio& GetOwnPixelAspectRatio() const { return mPixelAspectRatio; }
    void SetPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio) { mPixelAspectRatio = inPixelAspectRatio; }
    void SetFieldType(const FieldType& inFieldType) { mFieldType = inFieldType; }
    void SetFrameRate(const FrameRate& inFrameRate); // of its clip too
private:
    IVideoSegmentsRef GetVideoPart() const override { return IVideoSegmentsRef(GetClip()); }
    ParamRect mFrameRect;
    PixelAspectRatio mPixelAspectRatio;
    FieldType mFieldType = qelmediatypes::kFieldType_Progressive;
    FrameRate mFrameRate;
    UInt32 mLoadedVersion = 0xFFFFFFFFu; // of an item that no document brought
public:
    IActionRef CreateSetFrameRectAction(const ParamRect& inFrameRect) override;
    IActionRef CreateSetPixelAspectRatioAction(const PixelAspectRatio& inPixelAspectRatio) override;
};
using VideoClipTrackItemRef = InterfaceRef<VideoClipTrackItem>;
}
