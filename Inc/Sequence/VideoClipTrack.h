#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Video/IVideoSegments.h>
#include <Sequence/ClipTrack.h>
#include <Sequence/VideoClipTrackItem.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <Utils/MakeCopy.h>
#include <Video/UpdatedCutlist.h>
#include <Zephyrbase/Cutlist.h>
#include <qelmediatypes/MediaTypes.h>

namespace ZB {
class IRenderableCutlistProvider;
using IRenderableCutlistProviderRef = Ulvo::InterfaceRef<IRenderableCutlistProvider>;
}
namespace Ulvo {
class IWeakReferenceCapable;
using IWeakReferenceCapableRef = InterfaceRef<IWeakReferenceCapable>;
}
namespace CV {
class ClipTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;
class VideoClipTrackItem;
using VideoClipTrackItemRef = InterfaceRef<VideoClipTrackItem>;
}
namespace CV {
struct VideoFormat { // what a video track group tells its tracks
    ParamRect mFrameRect;
    PixelAspectRatio mPixelAspectRatio;
    FieldType mFieldType = qelmediatypes::kFieldType_Invalid;
    FrameRate mFrameRate;
};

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
    VideoClipTrack() : ClipTrack(kMediaType_Video, "VideoClipTrack") {}
    void CopyInit(const VideoClipTrack& inSource, bool inKeepIDs);
    ITrackRef CreateCopy(bool inKeepIDs) const override { return MakeCopy(*this, inKeepIDs); }
    static constexpr StoredClass kStored{"VideoClipTrack", kVideoClipTrackClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

    // Each one stores the value and hands it to every clip item; no message
    void SetFrameRect(const ParamRect& inFrameRect)
    {
        mFormat.mFrameRect = inFrameRect;
        TellItems(&VideoClipTrackItem::SetFrameRect, inFrameRect);
    }
    void SetPixelAspectRatio(const PixelAspectRatio& inRatio)
    {
        mFormat.mPixelAspectRatio = inRatio;
        TellItems(&VideoClipTrackItem::SetPixelAspectRatio, inRatio);
    }
    void SetFieldType(const FieldType& inFieldType)
    {
        mFormat.mFieldType = inFieldType;
        TellItems(&VideoClipTrackItem::SetFieldType, inFieldType);
    }
    void SetFrameRate(const FrameRate& inFrameRate)
    {
        mFormat.mFrameRate = inFrameRate;
        TellItems(&VideoClipTrackItem::SetFrameRate, inFrameRate);
    }
    void SetFormat(const VideoFormat& inFormat); // the four, in this order
    void InvalidateRange(const TickTime& inStart,
                         const TickTime& inEnd); // its cut list, widened to whole items and their transitions
private:
    template <class T> void TellItems(void (VideoClipTrackItem::*inSet)(const T&), const T& inValue)
    {
        for (const ClipTrackItemRef& item : GetClipItems()) (VideoClipTrackItemRef(item).operator->()->*inSet)(inValue);
    }
    VideoFormat mFormat;
    UpdatedCutlist mCutlist;

public:
    Result GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                            bool inCreate) override;
};
using VideoClipTrackRef = InterfaceRef<VideoClipTrack>;
}
