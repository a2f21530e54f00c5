/*
 * Hands the format of a video track down to its clip items and keeps the track's cut list in step
 * with its content. The setters store a value, pass it to the items and mark the whole list as out
 * of date, while a change in time marks a range that ExpandChangedRange has widened first. The
 * list is brought up to date when somebody asks for it, under the Corvel lock. All three requests
 * for a list end in GetRenderableCutlist.
 */
#include <CV/Corvel/Corvel.h>
#include <Component/ComponentChain.h>
#include <Core/CreatableClass.h>
#include <Sequence/Track/VideoClipTrack.h>
#include <Sequence/Track/VideoTransitionTrackItem.h>
#include <Utils/MakeCopy.h>
#include <algorithm>

namespace CV {

CV_CREATABLE_CLASS(VideoClipTrack)

void VideoClipTrack::CopyInit(const VideoClipTrack& inSource, bool inKeepIDs)
{
    ClipTrack::CopyInit(inSource, inKeepIDs);
    // Comes after the base class has copied the items, because it walks through them to hand out
    // the field type and the frame rate.
    RestoreFormat(inSource.mFormat);
}

ITrackRef VideoClipTrack::CreateCopy(bool inKeepIDs) const { return MakeCopy(*this, inKeepIDs); }

void VideoClipTrack::SetSequenceOfEffects(const ISequenceRef& inSequence)
{
    for (const ClipTrackItemRef& item : GetClipItems())
        if (const IComponentChainPrivateRef chain(item->GetComponentChain()); chain) chain->SetSequence(inSequence);
    for (const TransitionTrackItemRef& item : GetTransitionItems())
        VideoTransitionTrackItemRef(item)->SetTransitionSequenceInternal(inSequence);
}

// Makes no list of the items, so that a step that changes the format can't fail half-way.
template <class T> void VideoClipTrack::TellItems(void (VideoClipTrackItem::*inSet)(const T&), const T& inValue)
{
    // The cast is unchecked. It relies on every clip entry of this track being a
    // VideoClipTrackItem.
    for (const TrackItemEntry& entry : GetClipEntries())
        (static_cast<VideoClipTrackItem*>(entry.mItem.Get())->*inSet)(inValue);
    mCutlist.Invalidate(kTime_Min, kTime_Max);
}

void VideoClipTrack::SetFrameRect(const ParamRect& inFrameRect)
{
    mFormat.mFrameRect = inFrameRect;
    TellItems(&VideoClipTrackItem::SetFrameRect, inFrameRect);
}

void VideoClipTrack::SetPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio)
{
    mFormat.mPixelAspectRatio = inPixelAspectRatio;
    TellItems(&VideoClipTrackItem::SetPixelAspectRatio, inPixelAspectRatio);
}

void VideoClipTrack::SetFieldType(const FieldType& inFieldType)
{
    mFormat.mFieldType = inFieldType;
    TellItems(&VideoClipTrackItem::SetFieldType, inFieldType);
}

void VideoClipTrack::SetFrameRate(const FrameRate& inFrameRate)
{
    mFormat.mFrameRate = inFrameRate;
    // A zero rate stays with the track. Items would pass it on to their clips, which would then
    // lose their own rate.
    if (inFrameRate != qelmediatypes::kFrameRate_Zero) TellItems(&VideoClipTrackItem::SetFrameRate, inFrameRate);
}

void VideoClipTrack::SetFormat(const VideoFormat& inFormat)
{
    // Both comparisons need the old format, so they come before RestoreFormat, which overwrites
    // it. A value that differs replaces the one that each item has.
    if (inFormat.mFrameRect != mFormat.mFrameRect) SetFrameRect(inFormat.mFrameRect);
    if (inFormat.mPixelAspectRatio != mFormat.mPixelAspectRatio) SetPixelAspectRatio(inFormat.mPixelAspectRatio);
    RestoreFormat(inFormat);
}

void VideoClipTrack::RestoreFormat(const VideoFormat& inFormat)
{
    mFormat = inFormat;
    SetFieldType(inFormat.mFieldType);
    SetFrameRate(inFormat.mFrameRate);
}

void VideoClipTrack::SetInUse(bool inInUse)
{
    ClipTrack::SetInUse(inInUse);
    InvalidateRange(kTime_Zero, kTime_Max);
}

void VideoClipTrack::ExpandChangedRange(TickTime& ioStart, TickTime& ioEnd) const
{
    // Widens a range to the clips or gaps at its two ends and to the transitions there. With clips
    // at 20 to 40 and 40 to 60, a head transition that starts at 15 and a tail transition that
    // ends at 65, the range 30 to 50 becomes 15 to 65. A start below zero is left as it is.
    if (ioStart >= kTime_Zero) {
        const TrackSpan first = FindSpan(kTrackItemType_Clip, ioStart);
        const auto* const clip = static_cast<const ClipTrackItem*>(first.mItem);
        // A gap at the very start of the track has nothing before it, so the range is opened
        // towards negative times as well.
        ioStart = !clip && first.mStart == kTime_Zero ? -kTime_Max : first.mStart;
        if (const ITrackItemRef head(clip ? clip->GetHeadTransition() : ITransitionTrackItemRef()); head)
            ioStart = std::min(ioStart, head->GetStart());
    }
    if (ioEnd > kTime_Zero) {
        // The end is exclusive, so the last tick inside the range is looked up. A range that ends
        // at 40 finds the clip that ends there, not the one that starts there.
        const TrackSpan last = FindSpan(kTrackItemType_Clip, ioEnd - TickTime::TicksToTime(1));
        const auto* const clip = static_cast<const ClipTrackItem*>(last.mItem);
        ioEnd = std::max(ioEnd, last.mEnd);
        if (const ITrackItemRef tail(clip ? clip->GetTailTransition() : ITransitionTrackItemRef()); tail)
            ioEnd = std::max(ioEnd, tail->GetEnd());
    }
}

void VideoClipTrack::InvalidateRange(const TickTime& inStart, const TickTime& inEnd)
{
    TickTime start = inStart, end = inEnd;
    ExpandChangedRange(start, end);
    mCutlist.Invalidate(start, end);
}

Result VideoClipTrack::GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    // Held for the whole update, so threads that ask at the same time take turns.
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    return mCutlist.Update(UlvoUnknownRef(this), outCutlist);
}

Result VideoClipTrack::GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return GetRenderableCutlist(outCutlist, inCreate);
}

Result VideoClipTrack::GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                                        bool inCreate)
{
    return GetRenderableCutlist(outCutlist, inCreate);
}

void VideoClipTrack::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(kStored.mVersion, "VideoClipTrack");
    ClipTrack::Serialize(ioPart);
}

}
