/*
 * Plays a stretch of a content at a speed, in a direction and through an optional remapping curve,
 * and converts between native time, as the content or curve counts it, and scaled time, which is
 * native time divided by the speed. The stretch is stored as a start and an end counted from the
 * start of the source, while callers mostly deal in trim points, which count from whichever end
 * plays first. The RangeWith methods only compute a new range, and SetRange stores one and tells
 * the listeners. A change of content passes through StoreContent and then FollowContent, which
 * adapts curve, range and markers in that order, since marker times depend on the length that
 * results.
 */
#include "TimeRemapping.h"
#include <CV/Component/IComponentParam.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Media/IMedia.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/MultiTimeTransform.h>
#include <Clip/Clip.h>
#include <Component/ComponentOwner.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Content/IContentPrivate.h>
#include <Core/Action.h>
#include <Core/ExchangeChildren.h>
#include <Core/OneOwner.h>
#include <Core/Transaction.h>
#include <Marker/ShiftInFile.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <cmath>
#include <qelcore/Threads.h>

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

// Sequences are cloned even when sharing is asked for. Only a copy that keeps the ID can also stay
// in use. Markers are updated last because their times depend on the speed, range and curve copied
// before.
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
    mRange = inSource.mRange;
    mAwaitsLength = inSource.mAwaitsLength;
    // A curve that changes nothing is left behind; GetTimeRemapping makes a new one when it is
    // asked for.
    if (inSource.IsRemapped()) mTimeRemapping = inSource.mTimeRemapping->Clone();
    UpdateMarkers();
}

// At speed 2, scaled 3 s is native 6 s. kTime_Max and its negative stand for no limit, so they
// pass through unscaled in both directions.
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

// The cast holds only as long as each curve a clip stores is a TimeRemapping, as those from Create
// are.
static TimeRemapping& GetCurve(const ITimeRemappingRef& inTimeRemapping)
{
    return static_cast<TimeRemapping&>(*inTimeRemapping.Get());
}

// A curve may exist and still be an identity. Such a clip is treated as having none, so its
// lengths come from the content.
bool Clip::IsRemapped() const { return mTimeRemapping && !mTimeRemapping->IsIdentity(); }

// Creates the curve on first use, long enough for all the clip plays: a range of 5 to 12 s in a
// content of 10 s gets a curve from 0 to 12 s. Off the main thread the new curve is returned
// without being stored, so changes made to it there don't reach the clip.
ITimeRemappingRef Clip::GetTimeRemapping()
{
    if (mTimeRemapping) return mTimeRemapping;
    // A clip may play what lies before the start of a subclip, and behind its end.
    const ITimeRemappingRef curve =
        TimeRemapping::Create(std::min(RangeWithEnds().mStart, kTime_Zero), std::max(GetSourceDuration(), mRange.mEnd));
    // A renderer of pictures reads clips on its own thread, where nothing may change them.
    if (qelcore::threads::IsMainThread()) mTimeRemapping = curve;
    return curve;
}

TickTime Clip::GetContentDuration() const { return mContent->GetDuration(); }

// The length against which backward ranges are mirrored. With a remapping, the range counts in the
// time of the curve, so the curve gives the length.
TickTime Clip::GetSourceDuration() const
{
    return IsRemapped() ? mTimeRemapping->GetDuration() : IContentPrivateRef(mContent.Get())->GetKnownDuration();
}

// The argument counts only without a remapping. The result is capped because a speed below 1
// lengthens it and could carry it past kTime_Max.
TickTime Clip::ScaleDuration(const TickTime& inContentDuration) const
{
    return std::min(NativeTimeToScaled(IsRemapped() ? mTimeRemapping->GetDuration() : inContentDuration), kTime_Max);
}

TickTime Clip::GetScaledDuration() const { return ScaleDuration(GetContentDuration()); }

TickTime Clip::GetScaledCurrentDuration() const { return ScaleDuration(mContent->GetCurrentDuration()); }

// Sums with kTime_Invalid are invalid again, so an end that is not set stays so in all that follows.
Clip::TrimPoints Clip::GetTrimPoints() const
{
    if (!mRange.mPlayBackwards) return {mRange.mStart, mRange.mEnd};
    const TickTime duration = GetSourceDuration();
    return {duration - mRange.mEnd, duration - mRange.mStart};
}

// The inverse of GetTrimPoints: points 3 and 8 s of a backward clip of 10 s give 10 - 8 = 2 and 10
// - 3 = 7 s again. Direction and mMoved are taken over from the present range.
ClipRange Clip::RangeWithPoints(const TrimPoints& inPoints) const
{
    if (!mRange.mPlayBackwards) return {inPoints.mInPoint, inPoints.mOutPoint, false, mRange.mMoved};
    const TickTime duration = GetSourceDuration();
    return {duration - inPoints.mOutPoint, duration - inPoints.mInPoint, true, mRange.mMoved};
}

TickTime Clip::GetNativeInPoint() const { return IsInPointSet() ? GetTrimPoints().mInPoint : kTime_Zero; }

TickTime Clip::GetInPoint() const { return NativeTimeToScaled(GetNativeInPoint()); }

TickTime Clip::GetNativeOutPoint() const { return IsOutPointSet() ? GetTrimPoints().mOutPoint : GetContentDuration(); }

TickTime Clip::GetOutPoint() const
{
    return IsOutPointSet() ? NativeTimeToScaled(GetTrimPoints().mOutPoint) : GetScaledCurrentDuration();
}

ZB::ITimeTransformRef Clip::GetTimeTransform() const
{
    const bool backwards = mRange.mPlayBackwards;
    // Backwards, this is the end of the range, where playing starts: with the range 2 to 7 s of 10
    // s, the in point is 3 s and the origin 10 - 3 = 7 s.
    const TickTime origin = backwards ? GetSourceDuration() - GetNativeInPoint() : GetNativeInPoint();
    const ZB::ITimeTransformRef timeTransform =
        ZB::CreateTimeTransform(origin, backwards ? -mPlaybackSpeed : mPlaybackSpeed, -kTime_Max, kTime_Max);
    if (!IsRemapped()) return timeTransform;

    const auto remapped = MakeObject<MultiTimeTransform>();
    // Speed and origin are expressed in the time of the curve, so their transform goes in before
    // the curve, which leads on to the time of the content.
    remapped->AddTimeTransform(timeTransform);
    remapped->AddTimeTransform(ZB::ITimeTransformRef(mTimeRemapping.Get()));
    return remapped;
}

// Gives the span in content time with the earlier end first, whatever the direction. Unset ends
// are filled in before the curve is asked.
std::pair<TickTime, TickTime> Clip::GetPlayedContent() const
{
    const TickTime start = mRange.mStart == kTime_Invalid ? kTime_Zero : mRange.mStart;
    const TickTime end = mRange.mEnd == kTime_Invalid ? GetSourceDuration() : mRange.mEnd;
    if (!IsRemapped()) return {start, end};
    return GetCurve(mTimeRemapping).GetPlayedContent(start, end);
}

ClipRange Clip::RangeWithInPoint(const TickTime& inInPoint) const
{
    if (inInPoint == kTime_Invalid) return RangeWithPoints({inInPoint, GetTrimPoints().mOutPoint});
    // A reversed clip may lie beyond the end of a content that was put in place of its own. Its points stay together.
    const TickTime least = GetNativeInPoint() < kTime_Zero ? -kTime_Max : kTime_Zero;
    return RangeWithPoints({std::max(ScaledTimeToNative(inInPoint), least), GetTrimPoints().mOutPoint});
}

ClipRange Clip::RangeWithOutPoint(const TickTime& inOutPoint) const
{
    // An unset point must skip the scaling, so that it still equals kTime_Invalid afterwards.
    return RangeWithNativeOutPoint(inOutPoint == kTime_Invalid ? inOutPoint : ScaledTimeToNative(inOutPoint));
}

ClipRange Clip::RangeWithNativeOutPoint(const TickTime& inOutPoint) const
{
    return RangeWithPoints({GetTrimPoints().mInPoint, inOutPoint});
}

// The same stretch of the source is played the other way round, so it is the trim points that
// change: 2 and 7 s of 10 s become 3 and 8 s.
ClipRange Clip::RangeWithDirection(bool inPlayBackwards) const
{
    return {mRange.mStart, mRange.mEnd, inPlayBackwards, mRange.mMoved};
}

ClipRange Clip::RangeWithEnds() const
{
    ClipRange range = mRange;
    if (range.mStart == kTime_Invalid) range.mStart = kTime_Zero;
    // While the length is unknown, and thus zero, the end stays unset instead of closing the range
    // at zero.
    if (const TickTime end = GetSourceDuration(); range.mEnd == kTime_Invalid && end > kTime_Zero) range.mEnd = end;
    return range;
}

// The given range may have been made before the pictures moved within the content. mMoved adds up
// those moves, so the difference brings it up to date: a range 2 to 7 s with mMoved 0, set on a
// clip whose mMoved is 3 s, becomes 5 to 10 s. A range with an invalid mMoved is taken as it is.
// The clip keeps its own mMoved.
void Clip::SetRange(const ClipRange& inRange)
{
    const TickTime moved = inRange.mMoved == kTime_Invalid ? kTime_Zero : mRange.mMoved - inRange.mMoved;
    mRange = {inRange.mStart + moved, inRange.mEnd + moved, inRange.mPlayBackwards, mRange.mMoved};
    UpdateMarkerTimes();
    NotifyClipChanged();
}

void Clip::SetPlaybackSpeedInternal(double inSpeed)
{
    // Direction is kept in mRange.mPlayBackwards, never in the sign of the speed, and zero would
    // break the division in NativeTimeToScaled.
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

void Clip::StoreContent(const IContentRef& inContent)
{
    const IContentRef formerContent = mContent;
    mContent = inContent;
    // If OnContentReplaced throws, the clip has its former content back before the caller sees the
    // exception.
    const OnFailure putBack([&] { mContent = formerContent; });
    OnContentReplaced();
}

void Clip::SetContentInternal(const IContentRef& inContent)
{
    StoreContent(inContent);
    FollowContent();
}

// Each guard is set up right after the step it reverses. On a failure they run last to first, so
// the markers go back before the contents do.
void Clip::ExchangeContent(Clip& ioOther)
{
    ExchangeChildren(mContent, ioOther.mContent);
    const OnFailure putBack([&] { ExchangeChildren(mContent, ioOther.mContent); });
    OnContentReplaced();
    ExchangeMarkers(ioOther);
    const OnFailure putMarkersBack([&] { ExchangeMarkers(ioOther); });
    FollowContent();
}

void Clip::SetInUse(bool inInUse)
{
    if (inInUse == mInUse) return;
    mInUse = inInUse;
    Notify(ClipInfoChangedMessage(this));
}

// Unlike SetRange, this and the next two methods neither notify nor adjust for mMoved, and they
// don't hold the in point at zero.
void Clip::SetNativeInPoint(const TickTime& inNativeInPoint)
{
    mRange = RangeWithPoints({inNativeInPoint, GetTrimPoints().mOutPoint});
}

void Clip::SetNativeOutPoint(const TickTime& inNativeOutPoint) { mRange = RangeWithNativeOutPoint(inNativeOutPoint); }

// The offset is in played direction. A backward range of 2 to 7 s in 10 s has points 3 and 8 s; an
// offset of 1 s makes them 4 and 9 s, and the range 1 to 6 s.
void Clip::OffsetTrimPoints(const TickTime& inOffset)
{
    const TrimPoints points = GetTrimPoints();
    mRange = RangeWithPoints({points.mInPoint + inOffset, points.mOutPoint + inOffset});
}

void Clip::RenewIDIfNotInUse()
{
    if (!mInUse) mClipID = Guid::CreateUnique();
}

// Must run after each change of speed, direction, curve or source length, because markers are
// placed from these. A negative speed tells the marker owner that the clip runs backwards from its
// scaled end.
void Clip::UpdateMarkerTimes()
{
    SetSpeedAndTimeOffset(mRange.mPlayBackwards ? -mPlaybackSpeed : mPlaybackSpeed, ScaleDuration(GetSourceDuration()));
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

// Requires that both contents exist and that the new one has a sequence or media behind it.
// Listeners are not told here.
void Clip::ReplaceContent(const IContentRef& inContent)
{
    QELCORE_REQUIRE(inContent != NULL);
    QELCORE_REQUIRE(mContent.Get() != NULL);
    const UlvoUnknownRef newTarget = GetTarget(inContent);
    QELCORE_ENSURE(newTarget != NULL);
    // The shift compares the two contents, so it has to be found while mContent is still the
    // former one. Without a known shift the markers stay where they are.
    OffsetAllMarkers(GetShiftInFile(mContent, inContent).value_or(kTime_Zero));
    // The qualified name bypasses overrides, so only the content of this clip itself is replaced.
    Clip::ReplaceContents({{mContent, inContent}});
}

void Clip::ReplaceContents(const ContentMap& inContents)
{
    const auto found = inContents.find(mContent);
    if (found == inContents.end()) return;
    StoreContent(found->second);
    UpdateMarkers();
}

// Adds steps that keep the clip on the same pictures when these lie inShift later in the new
// content. Range, curve and the keyframes of components two levels up all move by the same amount.
// Adding the shift to mMoved lets SetRange correct ranges that were kept from before.
void Clip::MovePictures(const TickTime& inShift, const ITransactionRef& inSteps)
{
    struct StoreRange {
        ClipRef mClip;
        // Read when the step is built, so the step must be created before anything else changes
        // the range. mClip has to stay declared first, as this initializer uses it.
        ClipRange mNewRange, mOldRange = mClip->mRange;
        void Do() { mClip->mRange = mNewRange; }
        void Undo() { mClip->mRange = mOldRange; }
    };
    ClipRange range = RangeWithEnds(); // or the clip would play more than it did
    range = {range.mStart + inShift, range.mEnd + inShift, range.mPlayBackwards, range.mMoved + inShift};
    if (mTimeRemapping) GetCurve(mTimeRemapping).FollowPictures(inShift, inSteps);
    for (const NodeRef& childClip : GetParents())
        for (const NodeRef& parent : childClip->GetParents())
            if (const ComponentOwnerRef item(parent); item) item->OffsetKeyframes(inShift, inSteps);
    AddStep(inSteps, StoreRange{this, range});
}

// Runs the steps in a transaction of its own: either all succeed or those already done are taken
// back.
void Clip::PlayInstead(const ContentMap& inContents, const TickTime& inShift)
{
    const TransactionRef steps = Transaction::Create();
    const OnFailure takeBack([&] { steps->TakeBack(); });
    PlayInstead(inContents, inShift, steps);
}

// Markers and range are moved before the contents are replaced, and FollowContent comes last, so
// that curve and marker times are worked out from the new content.
void Clip::PlayInstead(const ContentMap& inContents, const TickTime& inShift, const ITransactionRef& inSteps)
{
    // It does nothing at first, since a failure may leave some of the contents in their places.
    struct PutContentsBack {
        ClipRef mClip;
        ContentMap mContents;
        ClipRange mRange = mClip->GetRange();
        void Do() {}
        void Undo()
        {
            mClip->mRange = mRange;
            if (!mContents.empty()) mClip->ReplaceContents(mContents);
        }
    };
    const auto found = inContents.find(mContent);
    ContentMap formerContents;
    // emplace doesn't overwrite, so this clip's own content must go in first. If A and B are both
    // replaced by C and the clip plays B, C leads back to B, and the later pair of C and A is
    // ignored.
    if (found != inContents.end()) formerContents.emplace(found->second, mContent); // channels may go there too
    for (const auto& [former, content] : inContents) formerContents.emplace(content, former);
    // Added ahead of the steps that change something, so a failure in any of them can be reversed.
    AddStep(inSteps, PutContentsBack{this, formerContents});

    if (inShift != kTime_Zero) MovePictures(inShift, inSteps);
    // The contents themselves tell best how far the markers move; inShift serves when they can't
    // or when this clip's content stays.
    const TickTime markerShift =
        found == inContents.end() ? inShift : GetShiftInFile(mContent, found->second).value_or(inShift);
    if (markerShift != kTime_Zero) GetMarkers()->CreateOffsetMarkersWithNativeTimeAction(markerShift)->Commit(inSteps);
    ReplaceContents(inContents);
    FollowContent();
}

void Clip::FollowContent()
{
    if (!mContent) return SetMarkerContent({});
    FollowEndOfContent();
    UpdateMarkers();
    NotifyClipChanged();
}

void Clip::FollowEndOfContent()
{
    // A clip may play what lies behind the end of a subclip.
    const TickTime contentEnd = IContentPrivateRef(mContent.Get())->GetKnownDuration();
    // An identity curve must reach the end of the range, or it would cut off what the clip plays
    // behind the end of a subclip.
    if (mTimeRemapping)
        GetCurve(mTimeRemapping).FollowEndOfContent(IsRemapped() ? contentEnd : std::max(contentEnd, mRange.mEnd));
    // Backward points read while the length was 0 gave a range below zero: points 3 and 8 s became
    // -8 to -3 s. Once the length is known to be 10 s, adding it gives 2 to 7 s. The flag is
    // cleared so that this happens once, and mMoved grows along with it so that SetRange can
    // correct ranges from before.
    if (!mAwaitsLength || contentEnd <= kTime_Zero) return;
    mAwaitsLength = false;
    mRange = {mRange.mStart + contentEnd, mRange.mEnd + contentEnd, mRange.mPlayBackwards, mRange.mMoved + contentEnd};
}

void Clip::OnChildMessage(const Message& inMessage)
{
    if (MessageCast<ContentChangedMessage>(inMessage) || MessageCast<ContentMediaOnlineMessage>(inMessage)) {
        FollowContent();
    } else if (MessageCast<ParamChangedMessage>(inMessage)) {
        FollowEndOfContent(); // an undo may have brought back a curve from before it grew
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
    FollowEndOfContent();
    UpdateMarkers();
    // Only opening a project keeps the stored IDs. Other loads renew them, so the clip doesn't
    // share its ID with the one it was stored from.
    if (inLoadSupport->GetLoadType() != kProjectLoadType_Open) mClipID = Guid::CreateUnique();
}

// The file holds trim points, not the range. Turning them back needs the direction, the curve and
// the length of the content, so the points are only converted after all these have been read.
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
    // Identity curves are not written, so when reading, the version alone tells whether to look
    // for one.
    if (part.IsReading() ? part.GetVersion() >= 14 : IsRemapped())
        SerializeOwned(part, "TimeRemapping", mTimeRemapping);
    TrimPoints points = part.IsWriting() ? GetTrimPoints() : TrimPoints{kTime_Invalid, kTime_Invalid};
    part.Value("InPoint", points.mInPoint, kTime_Invalid);
    part.Value("OutPoint", points.mOutPoint, kTime_Invalid);
    part.Object("Source", mContent);
    part.Value("InUse", mInUse, true);
    if (part.IsWriting()) return;

    // Version 6 marks a clip that replaced a dropped one. Such a clip can no longer be read.
    bool isReplacement = false;
    if (part.GetVersion() == 6 && part.Value("Replacement", isReplacement) && isReplacement)
        throw exIncomingObjectVersionTooOld("Clip", 6);
    QELCORE_CONTRACT(mContent, "mContent != NULL", qelcore::config::kOutputContractViolation);
    if (mClipID == Guid()) mClipID = Guid::CreateUnique();
    if (part.GetVersion() < 4 && mPlaybackSpeed < 0) { // the direction was in the speed
        mRange.mPlayBackwards = true;
        mPlaybackSpeed = -mPlaybackSpeed;
    }
    // Written as a negation so that NaN, which fails every comparison, is replaced as well as zero
    // and infinity.
    if (!(mPlaybackSpeed > 0 && std::isfinite(mPlaybackSpeed))) mPlaybackSpeed = 1.0;
    StoreReadPoints(points, /*inCountFromStart=*/part.GetVersion() < 8);
    SetMarkerContent(mContent);
}

// Older files count the points from the start of the source even for backward clips, so they are
// stored without mirroring. Points in the wrong order or equal, such as 5 and 5 s, make the clip
// play its whole source.
void Clip::StoreReadPoints(const TrimPoints& inPoints, bool inCountFromStart)
{
    const bool trimPointsValid = inPoints.mInPoint == kTime_Invalid || inPoints.mOutPoint == kTime_Invalid ||
                                 inPoints.mOutPoint > inPoints.mInPoint;
    QELCORE_ASSERT(trimPointsValid);
    if (!trimPointsValid) {
        mRange.mStart = kTime_Zero;
        mRange.mEnd = GetSourceDuration();
    } else if (inCountFromStart) {
        mRange.mStart = inPoints.mInPoint;
        mRange.mEnd = inPoints.mOutPoint;
    } else {
        mRange = RangeWithPoints(inPoints);
        // With no length yet, the mirrored points are short by exactly that length;
        // FollowEndOfContent adds it later.
        mAwaitsLength = mRange.mPlayBackwards && !IsRemapped() && GetSourceDuration() <= kTime_Zero;
    }
}

}
