#include "TimeRemapping.h"
#include <CV/Component/IComponentParam.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Media/IMedia.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/MultiTimeTransform.h>
#include <Clip/Clip.h>
#include <Content/IContentPrivate.h>
#include <Core/OneOwner.h>
#include <Marker/ShiftInFile.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <cmath>

namespace CV {

void Clip::Init(const IContentRef& inContent, const FrameRate& inFrameRate)
{
    QELCORE_REQUIRE(inContent != NULL);
    MarkerOwner::Init(inContent);
    mClipID = Guid::CreateUnique();
    mContent = inContent;
    mFrameRate = inFrameRate;
    UpdateMarkerTimes();
}

void Clip::CopyInit(const Clip& inSource, ClipCopyMode inMode, bool inNoPendingPropagation)
{
    PropertiesImpl::CopyInit(inSource);
    MarkerOwner::CopyInit(inSource);
    const IContentRef content = inSource.mContent;
    const bool isShared = inMode == kClipCopy_SharingContent && content->GetContentType() != kContentType_Sequence;
    mContent.Set(isShared ? content : content->Clone(inNoPendingPropagation), inNoPendingPropagation);
    mClipID = inMode == kClipCopy_KeepingID ? inSource.mClipID : Guid::CreateUnique();
    mInUse = inMode == kClipCopy_KeepingID && inSource.mInUse;
    mFrameRate = inSource.mFrameRate;
    mPlaybackSpeed = inSource.mPlaybackSpeed;
    mMaintainPitch = inSource.mMaintainPitch;
    mRange = inSource.GetRange();
    mRange.mCurveExtension = kTime_Zero; // the copy's curve counts its own
    if (inSource.IsRemapped()) mTimeRemapping = inSource.mTimeRemapping->Clone();
    UpdateMarkers();
}

TickTime Clip::ScaledTimeToNative(const TickTime& inTime) const
{
    const bool isKept = mPlaybackSpeed == 1.0 || inTime == kTime_Max || inTime == -kTime_Max;
    return isKept ? inTime : inTime * mPlaybackSpeed;
}

TickTime Clip::NativeTimeToScaled(const TickTime& inTime) const
{
    const bool isKept = mPlaybackSpeed == 1.0 || inTime == kTime_Max || inTime == -kTime_Max;
    return isKept ? inTime : inTime / mPlaybackSpeed;
}

bool Clip::IsRemapped() const { return mTimeRemapping && !mTimeRemapping->IsIdentity(); }

ITimeRemappingRef Clip::GetTimeRemapping()
{
    if (!mTimeRemapping) mTimeRemapping = TimeRemapping::Create(GetContentDuration());
    return mTimeRemapping;
}

TickTime Clip::GetContentDuration() const { return mContent->GetDuration(); }

TickTime Clip::GetSourceDuration() const { return IsRemapped() ? mTimeRemapping->GetDuration() : GetContentDuration(); }

TickTime Clip::ScaleDuration(const TickTime& inContentDuration) const
{
    return std::min(NativeTimeToScaled(IsRemapped() ? mTimeRemapping->GetDuration() : inContentDuration), kTime_Max);
}

TickTime Clip::GetScaledDuration() const { return ScaleDuration(GetContentDuration()); }

TickTime Clip::GetScaledCurrentDuration() const { return ScaleDuration(mContent->GetCurrentDuration()); }

// Sums with kTime_Invalid are invalid again, so a point that is not set stays so in all that follows.
ClipRange Clip::FromPresentEnd(ClipRange inRange) const
{
    if (!inRange.mPlayBackwards || !mContent) return inRange;
    const TickTime duration = GetContentDuration();
    if (duration <= kTime_Zero) return inRange; // the media lacks its stream for now
    const auto* const curve = static_cast<const TimeRemapping*>(mTimeRemapping.Get().Get());
    const TickTime extension = curve ? curve->GetExtension() : kTime_Zero;
    const TickTime formerDuration = std::exchange(inRange.mContentDuration, duration);
    const TickTime formerExtension = std::exchange(inRange.mCurveExtension, extension);
    if (formerDuration <= kTime_Zero) return inRange;
    const TickTime growth = IsRemapped() ? extension - formerExtension : duration - formerDuration;
    inRange.mInPoint += growth;
    inRange.mOutPoint += growth;
    return inRange;
}

TickTime Clip::GetNativeInPoint() const { return IsInPointSet() ? GetRange().mInPoint : kTime_Zero; }

TickTime Clip::GetInPoint() const { return NativeTimeToScaled(GetNativeInPoint()); }

TickTime Clip::GetNativeOutPoint() const { return IsOutPointSet() ? GetRange().mOutPoint : GetContentDuration(); }

TickTime Clip::GetOutPoint() const
{
    return IsOutPointSet() ? NativeTimeToScaled(GetRange().mOutPoint) : GetScaledCurrentDuration();
}

ZB::ITimeTransformRef Clip::GetTimeTransform() const
{
    const bool backwards = mRange.mPlayBackwards;
    const TickTime origin = backwards ? GetSourceDuration() - GetNativeInPoint() : GetNativeInPoint();
    const ZB::ITimeTransformRef timeTransform =
        ZB::CreateTimeTransform(origin, backwards ? -mPlaybackSpeed : mPlaybackSpeed, -kTime_Max, kTime_Max);
    if (!IsRemapped()) return timeTransform;

    const auto remapped = MakeObject<MultiTimeTransform>();
    remapped->AddTimeTransform(timeTransform);
    remapped->AddTimeTransform(ZB::ITimeTransformRef(mTimeRemapping.Get()));
    return remapped;
}

ClipRange Clip::RangeWithInPoint(const TickTime& inInPoint) const
{
    ClipRange range = GetRange();
    range.mInPoint = inInPoint == kTime_Invalid ? inInPoint : std::max(ScaledTimeToNative(inInPoint), kTime_Zero);
    return range;
}

ClipRange Clip::RangeWithOutPoint(const TickTime& inOutPoint) const
{
    ClipRange range = GetRange();
    range.mOutPoint = inOutPoint == kTime_Invalid ? inOutPoint : ScaledTimeToNative(inOutPoint);
    return range;
}

static ClipRange Mirror(const ClipRange& inRange, const TickTime& inDuration)
{
    return {inDuration - inRange.mOutPoint, inDuration - inRange.mInPoint, !inRange.mPlayBackwards};
}

ClipRange Clip::RangeWithDirection(bool inPlayBackwards) const
{
    if (inPlayBackwards == mRange.mPlayBackwards) return GetRange();
    ClipRange range = Mirror(GetRange(), GetSourceDuration());
    if (range.mInPoint != kTime_Invalid && range.mInPoint < kTime_Zero) {
        // What lay beyond the content's end does so again, and the clip keeps its length.
        range.mOutPoint -= range.mInPoint;
        range.mInPoint = kTime_Zero;
    }
    return FromPresentEnd(range);
}

void Clip::GetPlayedRange(TickTime& outStart, TickTime& outEnd) const
{
    const ClipRange range = mRange.mPlayBackwards ? Mirror(GetRange(), GetSourceDuration()) : mRange;
    outStart = range.mInPoint;
    outEnd = range.mOutPoint;
}

void Clip::SetPlayedRange(const TickTime& inStart, const TickTime& inEnd)
{
    const ClipRange range{inStart, inEnd, false};
    SetRange(mRange.mPlayBackwards ? Mirror(range, GetSourceDuration()) : range);
}

void Clip::SetRange(const ClipRange& inRange)
{
    mRange = FromPresentEnd(inRange);
    UpdateMarkerTimes();
    NotifyClipChanged();
}

void Clip::SetPlaybackSpeedInternal(double inSpeed)
{
    QELCORE_REQUIRE(inSpeed > 0);
    mPlaybackSpeed = inSpeed;
    UpdateMarkerTimes();
    NotifyClipChanged();
}

void Clip::SetMaintainPitchInternal(bool inMaintainPitch)
{
    mMaintainPitch = inMaintainPitch;
    NotifyClipChanged();
}

// The points stay as they are: they count from the ends of the new content.
void Clip::StoreContent(const IContentRef& inContent)
{
    ClipRange range = GetRange();
    range.mContentDuration = kTime_Invalid;
    const IContentRef formerContent = mContent;
    mContent = inContent;
    const OnFailure putBack([&] { mContent = formerContent; });
    OnContentReplaced();
    mRange = FromPresentEnd(range);
}

void Clip::SetContentInternal(const IContentRef& inContent)
{
    StoreContent(inContent);
    if (!inContent) return SetMarkerContent({});
    UpdateMarkers();
    NotifyClipChanged();
}

void Clip::SetInUse(bool inInUse)
{
    if (inInUse == mInUse) return;
    mInUse = inInUse;
    Notify(ClipInfoChangedMessage(this));
}

void Clip::SetNativeInPoint(const TickTime& inNativeInPoint)
{
    mRange = GetRange();
    mRange.mInPoint = inNativeInPoint;
}

void Clip::SetNativeOutPoint(const TickTime& inNativeOutPoint)
{
    mRange = GetRange();
    mRange.mOutPoint = inNativeOutPoint;
}

void Clip::OffsetTrimPoints(const TickTime& inOffset)
{
    mRange.mInPoint += inOffset;
    mRange.mOutPoint += inOffset;
}

void Clip::RenewIDIfNotInUse()
{
    if (!mInUse) mClipID = Guid::CreateUnique();
}

void Clip::UpdateMarkerTimes()
{
    SetSpeedAndTimeOffset(mRange.mPlayBackwards ? -mPlaybackSpeed : mPlaybackSpeed, GetScaledDuration());
}

void Clip::UpdateMarkers()
{
    UpdateMarkerTimes();
    SetMarkerContent(mContent);
}

void Clip::NotifyClipChanged() { Notify(ClipChangedMessage(this, kTime_Min, kTime_Max)); }

static UlvoUnknownRef GetTarget(const IContentRef& inContent)
{
    if (inContent->GetContentType() == kContentType_Sequence)
        return UlvoUnknownRef(ISequenceContentRef(inContent)->GetSequence());
    return UlvoUnknownRef(IMediaContentRef(inContent)->GetMedia());
}

void Clip::ReplaceContent(const IContentRef& inContent)
{
    QELCORE_REQUIRE(inContent != NULL);
    QELCORE_REQUIRE(mContent.Get() != NULL);
    const UlvoUnknownRef newTarget = GetTarget(inContent);
    QELCORE_ENSURE(newTarget != NULL);
    Clip::ReplaceContents({{mContent, inContent}});
}

void Clip::ReplaceContents(const ContentMap& inContents)
{
    const auto found = inContents.find(mContent);
    if (found == inContents.end()) return;
    const TickTime markerShift = GetShiftInFile(mContent, found->second).value_or(kTime_Zero);
    StoreContent(found->second);
    OffsetAllMarkers(markerShift);
    UpdateMarkers();
}

void Clip::FollowEndOfContent()
{
    if (mTimeRemapping) mTimeRemapping->ExtendToMediaDuration(mContent->GetCurrentDuration());
    mRange = GetRange();
}

void Clip::OnChildMessage(const Message& inMessage)
{
    if (MessageCast<ContentChangedMessage>(inMessage) || MessageCast<ContentMediaOnlineMessage>(inMessage)) {
        FollowEndOfContent();
        UpdateMarkerTimes();
        NotifyClipChanged();
    } else if (MessageCast<ParamChangedMessage>(inMessage)) {
        UpdateMarkerTimes();
        NotifyClipChanged();
    } else if (MessageCast<MarkersChangedMessage>(inMessage)) {
        NotifyClipChanged();
    } else if (MessageCast<ContentInfoChangedMessage>(inMessage) ||
               MessageCast<ContentMetadataChangedMessage>(inMessage)) {
        Notify(ClipInfoChangedMessage(this));
    }
    MarkerOwner::HandleContentMessage(inMessage);
}

void Clip::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
    mRange = GetRange();
    UpdateMarkers();
    if (inLoadSupport->GetLoadType() != kProjectLoadType_Open) mClipID = Guid::CreateUnique();
}

void Clip::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("Clip", 14);
    part.RequireVersion(2, "Clip");
    Node::Serialize(part);
    MarkerOwner::Serialize(part);
    part.Value("ClipID", mClipID);
    part.Value("FrameRate", mFrameRate);
    part.Value("PlaybackSpeed", mPlaybackSpeed, 1.0);
    if (part.GetVersion() >= 4) part.Value("PlayBackwards", mRange.mPlayBackwards, false);
    part.Value("MaintainAudioPitch", mMaintainPitch, false);
    if (part.IsReading() ? part.GetVersion() >= 14 : IsRemapped())
        SerializeOwned(part, "TimeRemapping", mTimeRemapping);
    ClipRange range = GetRange();
    part.Value("InPoint", range.mInPoint, kTime_Invalid);
    part.Value("OutPoint", range.mOutPoint, kTime_Invalid);
    part.Object("Source", mContent);
    part.Value("InUse", mInUse, true);
    if (part.IsWriting()) return;
    mRange = range;

    // Version 6 marks a clip that replaced a dropped one. Such a clip can no longer be read.
    bool isReplacement = false;
    if (part.GetVersion() == 6 && part.Value("Replacement", isReplacement) && isReplacement)
        throw exIncomingObjectVersionTooOld("Clip", 6);
    CompleteAfterReading(part.GetVersion());
    mRange = GetRange();
    SetMarkerContent(mContent);
}

void Clip::CompleteAfterReading(UInt32 inVersion)
{
    QELCORE_CONTRACT(mContent, "mContent != NULL", qelcore::config::kOutputContractViolation);
    if (mClipID == Guid()) mClipID = Guid::CreateUnique();
    if (inVersion < 4 && mPlaybackSpeed < 0) { // the direction was in the speed
        mRange.mPlayBackwards = true;
        mPlaybackSpeed = -mPlaybackSpeed;
    }
    if (!(mPlaybackSpeed > 0 && std::isfinite(mPlaybackSpeed))) mPlaybackSpeed = 1.0;

    const bool trimPointsValid = !IsInPointSet() || !IsOutPointSet() || mRange.mOutPoint > mRange.mInPoint;
    QELCORE_ASSERT(trimPointsValid);
    if (!trimPointsValid) {
        mRange.mInPoint = kTime_Zero;
        mRange.mOutPoint = GetContentDuration();
    }
    if (inVersion < 8 && mRange.mPlayBackwards) { // the points were counted from the content's start
        mRange = Mirror(mRange, GetContentDuration());
        mRange.mPlayBackwards = true;
    }
}

}
