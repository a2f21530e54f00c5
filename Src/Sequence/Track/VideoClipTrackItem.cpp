/*
 * Gives a clip item its own picture format on top of that of its clip. A frame rectangle or pixel
 * aspect ratio that isn't set falls back to the clip, while a frame rate is passed on to the clip
 * and read back from it in GetFormat. A change of the item or of one of its transitions first
 * marks its cut lists as out of date and then goes on to the base class. Ratios from older
 * documents are noted in Serialize and corrected in CompleteLoad.
 */
#include "CorrectPixelAspectRatio.h"
#include <Clip/IClipPrivate.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Sequence/Track/VideoClipTrackItem.h>
#include <Utils/MakeCopy.h>

namespace CV {

CV_CREATABLE_CLASS(VideoClipTrackItem)

VideoClipTrackItemRef VideoClipTrackItem::Create(const IChildClipRef& inChildClip, const TickTime& inStart,
                                                 const TickTime& inEnd, UInt32 inTrackIndex)
{
    QELCORE_REQUIRE(inChildClip != NULL);
    const auto item = MakeObject<VideoClipTrackItem>();
    item->Initialize(inChildClip, inStart, inEnd, inTrackIndex, IComponentChainRef(CreateVideoComponentChain()));
    return item;
}

void VideoClipTrackItem::CopyInit(const VideoClipTrackItem& inSource, TrackItemCopyMode inMode)
{
    IComponentChainRef components;
    // A copy without the components of its source still needs a chain, so it gets a new one. In
    // the other modes the base class is handed a null reference.
    if (inMode == kTrackItemCopy_WithoutComponents) components = IComponentChainRef(CreateVideoComponentChain());
    ClipTrackItem::CopyInit(inSource, inMode, components);
    mFormat = inSource.mFormat;
}

ITrackItemRef VideoClipTrackItem::CreateCopy(TrackItemCopyMode inMode) const { return MakeCopy(*this, inMode); }

IVideoSegmentsRef VideoClipTrackItem::GetVideoPart() const { return IVideoSegmentsRef(GetClip()); }

ParamRect VideoClipTrackItem::GetFrameRect() const
{
    // A default rectangle stands for none of its own, so it can't be used as a real size.
    return mFormat.mFrameRect == ParamRect() ? IVideoSegments::GetFrameRect() : mFormat.mFrameRect;
}

PixelAspectRatio VideoClipTrackItem::GetPixelAspectRatio() const
{
    const bool hasOwn = mFormat.mPixelAspectRatio != qelmediatypes::kPixelAspectRatio_Unknown;
    return hasOwn ? mFormat.mPixelAspectRatio : IVideoSegments::GetPixelAspectRatio();
}

void VideoClipTrackItem::SetFrameRate(const FrameRate& inFrameRate)
{
    mFormat.mFrameRate = inFrameRate;
    IClipPrivateRef(GetClip())->SetFrameRate(inFrameRate);
}

VideoFormat VideoClipTrackItem::GetFormat() const
{
    VideoFormat format = mFormat;
    // The clip's rate may differ from the one last set here, so the clip is asked.
    format.mFrameRate = GetClip()->GetFrameRate();
    return format;
}

void VideoClipTrackItem::SetFormat(const VideoFormat& inFormat)
{
    mFormat = inFormat;
    // The assignment above reaches this item alone. This call takes the rate to the clip.
    SetFrameRate(inFormat.mFrameRate);
}

IActionRef VideoClipTrackItem::CreateSetFrameRectAction(const ParamRect& inFrameRect)
{
    using SetFrameRectAction = SetValueAction<&VideoClipTrackItem::GetOwnFrameRect, &VideoClipTrackItem::SetFrameRect>;
    // Built on the item's own rectangle, not on GetFrameRect, which would pass off the clip's
    // rectangle as the item's own where it has none.
    return CreateAction(SetFrameRectAction(this, inFrameRect), kNeedsNoDataLock);
}

IActionRef VideoClipTrackItem::CreateSetPixelAspectRatioAction(const PixelAspectRatio& inPixelAspectRatio)
{
    using SetPixelAspectRatioAction =
        SetValueAction<&VideoClipTrackItem::GetOwnPixelAspectRatio, &VideoClipTrackItem::SetPixelAspectRatio>;
    return CreateAction(SetPixelAspectRatioAction(this, inPixelAspectRatio), kNeedsNoDataLock);
}

void VideoClipTrackItem::NotifyChanged()
{
    // Comes before the message, so that a listener who asks for the cut list at once doesn't get
    // the old one.
    InvalidateAll();
    ClipTrackItem::NotifyChanged();
}

void VideoClipTrackItem::OnChildMessage(const Message& inMessage)
{
    // Its transitions are the only items among its children.
    if (MessageCast<TrackItemChangedMessage>(inMessage)) NotifyChanged();
    else ClipTrackItem::OnChildMessage(inMessage);
}

void VideoClipTrackItem::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kOldestVersion = 4;
    constexpr UInt32 kVersionWithCorrectedRatios = 5;
    ioPart.RequireVersion(kOldestVersion, "VideoClipTrackItem");
    ClipTrackItem::Serialize(ioPart);
    // Has to follow the base class, which may have read a chain. An item that was stored without
    // one gets a new chain here.
    if (ioPart.IsReading() && !GetComponentChain())
        ComponentOwner::Init(IComponentChainRef(CreateVideoComponentChain()));
    ioPart.Value("FrameRect", mFormat.mFrameRect);
    ioPart.Value("PixelAspectRatio", mFormat.mPixelAspectRatio);
    // The correction needs the load support, which isn't at hand here, so the need for it is noted
    // for CompleteLoad. Version 4 sets the flag and version 5 clears it.
    if (ioPart.IsReading()) mHasOldRatio = ioPart.GetVersion() < kVersionWithCorrectedRatios;
}

void VideoClipTrackItem::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ClipTrackItem::CompleteLoad(inLoadSupport, ioContext);
    // The exchange clears the flag, so a second call can't correct the same ratio twice.
    if (std::exchange(mHasOldRatio, false)) CorrectPixelAspectRatio(mFormat.mPixelAspectRatio, inLoadSupport);
}

}
