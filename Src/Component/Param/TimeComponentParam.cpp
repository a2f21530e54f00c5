/*
 * Maps time to seconds of content, through straight stretches, curves, freezes and ramps.
 * InterpolateValue gives the content at a time and InterpolateVelocity the speed; both shape a
 * ramp with SpeedRamp, using end speeds that Surroundings takes from the neighbouring stretches,
 * so moving a keyframe can change the ramp beside it. The Calculate methods work from content back
 * to durations: FindStretch walks the keyframes for TimeToDistance and FindTimeOfDistance, which
 * treat a stretch, even a ramp, as a straight line and continue at normal speed after the last
 * keyframe.
 */
#include "TimeComponentParam.h"
#include "SpeedRamp.h"
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/KeyframeInterpolator.h>
#include <Core/CreatableClass.h>
#include <Zephyrbase/Interpolation.h>

namespace CV {
namespace {

using TimeKeyframe = ZB::Keyframe<double>;

// After its last keyframe the curve heads for the point at which a day has played in a day.
constexpr TickTime kDay(86400.0);

// Seconds that are added to a value, so that rounding never shows the frame before the one that is meant.
constexpr double kForwardNudge = 0.0001;
constexpr double kBackwardNudge = 0.00001;

// The outgoing speed of a ramp's first keyframe holds its steepness, as an angle.
constexpr double kSteepestAngle = 90;

// A ramp that turns round stays a little short of the way out that its speeds would make.
constexpr double kTurningScale = 0.95;

bool IsNormalSpeed(double inSpeed)
{
    // Speeds come out of a division, so an exact comparison with 1 could miss a stretch at normal
    // speed.
    constexpr double kTolerance = 1e-7;
    return std::abs(inSpeed - 1) < kTolerance;
}

double GetSteepness(const TimeKeyframe& inRampStart)
{
    // An angle of 45 gives 0.5. Angles outside 0 to 90 end at the limits, since TimeFunction
    // asserts a steepness from 0 to 1.
    return std::clamp(inRampStart.mOutgoingEase.mSpeed / kSteepestAngle, 0.0, 1.0);
}

/// The stretches before and after the one that a time lies in. Where there is none, play runs at normal speed.
struct Surroundings {
    Surroundings(const KeyframeList<TimeKeyframe>& inKeyframes, const TickTime& inTime, const TimeKeyframe& inLeft,
                 const TimeKeyframe& inRight)
    {
        const auto right = inKeyframes.upper_bound(inTime);
        // With no keyframe at or before the time, right is begin and has no predecessor. The
        // incoming speed then stays 1.
        if (right != inKeyframes.begin()) mBeforeLeft = inKeyframes.GetBefore(std::prev(right));
        if (mBeforeLeft) mIncomingSpeed = SegmentSpeed(*mBeforeLeft, inLeft);
        if (const TimeKeyframe* const afterRight = inKeyframes.GetAfter(right))
            mOutgoingSpeed = SegmentSpeed(inRight, *afterRight);
    }
    const TimeKeyframe* mBeforeLeft = nullptr;
    double mIncomingSpeed = 1;
    double mOutgoingSpeed = 1;
};

// The nudge depends on how play arrives: after normal speed a value of 4 becomes 4.0001, after a
// backward stretch into a keyframe of mode Time 4.00001, and otherwise it stays 4.
double GetValueAtKeyframe(const TimeKeyframe& inKeyframe, const Surroundings& inAround)
{
    const bool comesBackwards = inAround.mBeforeLeft && inKeyframe.mValue < inAround.mBeforeLeft->mValue;
    if (comesBackwards && inKeyframe.mTemporalMode == ZB::kfInterpolation_Time)
        return inKeyframe.mValue + kBackwardNudge;
    return inKeyframe.mValue + (IsNormalSpeed(inAround.mIncomingSpeed) ? kForwardNudge : 0);
}

/// A ramp whose keyframes don't fit the speeds around it ends early, or with a jump.
double KeepBetween(double newValue, const TimeKeyframe& leftKF, const TimeKeyframe& rightKF)
{
    if (leftKF.GetValue() <= rightKF.GetValue()) {
        // The tolerance is as large as kForwardNudge, which GetValueInRamp adds at normal speed.
        // The clamp then takes off what lies past the keyframe.
        QELCORE_ASSERT(Ulvo::IsWithinRange(newValue, leftKF.GetValue() - 0.0001, rightKF.GetValue() + 0.0001),
                       "A ramp runs past its last keyframe.");
        return std::clamp(newValue, leftKF.GetValue(), rightKF.GetValue());
    }
    QELCORE_ASSERT(Ulvo::IsWithinRange(newValue, rightKF.GetValue() - 0.0001, leftKF.GetValue() + 0.0001),
                   "A backward ramp runs past its last keyframe.");
    return std::clamp(newValue, rightKF.GetValue(), leftKF.GetValue());
}

double GetValueInRamp(const TickTime& inTime, const TimeKeyframe& inLeft, const TimeKeyframe& inRight,
                      const Surroundings& inAround)
{
    const double from = inAround.mIncomingSpeed, to = inAround.mOutgoingSpeed;
    const double fraction = GetTimeFraction(inTime, inLeft, inRight);
    const double steepness = GetSteepness(inLeft);
    const double distance = RampDistance(fraction, steepness, from, to);
    const double seconds = (inRight.mPosition - inLeft.mPosition).ToSeconds();
    // The value may leave the range of its two keyframes here, so KeepBetween is not applied. From
    // speed 1 to -1 in 2 seconds with steepness 0, the ramp turns at half time with a distance of
    // 0.25, which puts it 0.25 * 2 * 0.95 = 0.475 seconds past the left value.
    if (IsTurningRound(from, to)) return inLeft.mValue + distance * seconds * kTurningScale;

    double played = distance * seconds;
    if (IsNormalSpeed(from) && IsNormalSpeed(to) && IsNormalSpeed(SegmentSpeed(inLeft, inRight))) {
        played = (inTime - inLeft.mPosition).ToSeconds() + kForwardNudge;
    } else if (from == 0 || to == 0) {
        // Into or out of a freeze the ramp is stretched to meet its keyframes. Between two it has no shape.
        const double whole = RampDistance(1, steepness, from, to);
        // From speed 1 to 0 with steepness 0, the distance is 0.375 at half time and 0.5 in all,
        // so 0.75 of the difference in values has played. Between two freezes the whole is 0, and
        // the fraction of time takes the place of the division.
        played = (whole != 0 ? distance / whole : fraction) * (inRight.mValue - inLeft.mValue);
    }
    return KeepBetween(inLeft.mValue + played, inLeft, inRight);
}

/// Where a curve begins: at time zero, or with its first keyframe if its clip has gone to a content that begins later.
TickTime GetBeginning(const std::vector<TimeKeyframe>& inKeyframes)
{
    return inKeyframes.empty() ? kTime_Zero : std::min(inKeyframes.front().mPosition, kTime_Zero);
}

/// Calls inVisit(start, duration, distance) for each stretch of a curve, until it answers true. The distance is negative
/// where the curve runs backwards. False: it never did.
template <class F> bool FindStretch(const std::vector<TimeKeyframe>& inKeyframes, F inVisit)
{
    // Time and value are equal at the beginning, so the way to a first keyframe later than 0
    // counts as a stretch too.
    TickTime previousTime = GetBeginning(inKeyframes), previousValue = previousTime;
    for (const TimeKeyframe& keyframe : inKeyframes) {
        const TickTime value(keyframe.mValue);
        const TickTime duration = keyframe.mPosition - previousTime;
        // Leaving out stretches without duration also lets visitors divide by it.
        if (duration > kTime_Zero && inVisit(previousTime, duration, value - previousValue)) return true;
        previousTime = keyframe.mPosition;
        previousValue = value;
    }
    return false;
}

TickTime GetEndOfKeyframes(const std::vector<TimeKeyframe>& inKeyframes)
{
    return inKeyframes.empty() ? kTime_Zero : inKeyframes.back().mPosition;
}

/// The content that is played between two times, in whichever direction.
TickTime TimeToDistance(const std::vector<TimeKeyframe>& inKeyframes, const TickTime& inStartTime,
                        const TickTime& inEndTime)
{
    TickTime played;
    FindStretch(inKeyframes, [&](const TickTime& inStart, const TickTime& inDuration, const TickTime& inDistance) {
        const TickTime overlap = std::min(inStart + inDuration, inEndTime) - std::max(inStart, inStartTime);
        // With value 0 at time 0 and 20 at 10, the times 4 to 12 overlap this stretch by 6
        // seconds, which gives 20 * 0.6 = 12. The 2 seconds after the last keyframe bring the
        // result to 14.
        if (overlap > kTime_Zero) played += std::max(inDistance, -inDistance) * (overlap / inDuration);
        return inStart + inDuration >= inEndTime;
    });
    const TickTime afterKeyframes = inEndTime - std::max(GetEndOfKeyframes(inKeyframes), inStartTime);
    return played + std::max(afterKeyframes, kTime_Zero);
}

/// The first time at which a curve has come a distance from its beginning.
TickTime FindTimeOfDistance(const std::vector<TimeKeyframe>& inKeyframes, const TickTime& inTarget)
{
    if (inTarget <= kTime_Zero) return GetBeginning(inKeyframes) + inTarget;
    TickTime covered, time;
    const bool isReached =
        FindStretch(inKeyframes, [&](const TickTime& inStart, const TickTime& inDuration, const TickTime& inDistance) {
            if (covered + inDistance < inTarget) {
                covered += inDistance;
                return false;
            }
            // covered is still below inTarget here, so inDistance is above 0 and can be divided
            // by; freezes and backward stretches never get this far. With value 0 at time 0 and 20
            // at 10, a target of 5 gives 10 * 5 / 20 = 2.5.
            time = inStart + inDuration * ((inTarget - covered) / inDistance);
            return true;
        });
    return isReached ? time : GetEndOfKeyframes(inKeyframes) + (inTarget - covered);
}

/// The time that a curve takes for a distance, once it has come inStartDistance.
TickTime DistanceToTime(const std::vector<TimeKeyframe>& inKeyframes, const TickTime& inStartDistance,
                        const TickTime& inDistance)
{
    return FindTimeOfDistance(inKeyframes, inStartDistance + inDistance) -
           FindTimeOfDistance(inKeyframes, inStartDistance);
}

}

bool TimeComponentParam::SupportsInterpolationMode(UInt32 inMode) const
{
    if (GetParameterControlType() == kParamControlType_SpeedCurve) return inMode == ZB::kfInterpolation_Time;
    return KeyframedParam::SupportsInterpolationMode(inMode);
}

// Without keyframes the value is the time itself, which is play at normal speed. The value passed
// in is ignored.
void TimeComponentParam::MakeConstantKeyframe(K& outKeyframe, const TickTime& inTime, const double&) const
{
    KeyframedParam::MakeConstantKeyframe(outKeyframe, inTime, inTime.ToSeconds());
    outKeyframe.mTemporalMode = ZB::kfInterpolation_Time;
}

void TimeComponentParam::MakeLeadingKeyframe(K& ioKeyframe, const double&) const
{
    ioKeyframe.mPosition = kTime_Zero;
    ioKeyframe.mValue = 0;
}

void TimeComponentParam::MakeTrailingKeyframe(K& ioKeyframe) const
{
    // A last keyframe of value 20 at 10 seconds leads to 86400 at 86400, a slope of 86380 / 86390,
    // just under normal speed. From a day on there is no such point ahead, so the base class
    // decides.
    if (ioKeyframe.mPosition >= kDay) return KeyframedParam::MakeTrailingKeyframe(ioKeyframe);
    ioKeyframe.mPosition = kDay;
    ioKeyframe.mValue = kDay.ToSeconds();
}

void TimeComponentParam::InterpolateValue(const Storage& inStorage, K* ioKeyframes) const
{
    const K &left = ioKeyframes[0], &right = ioKeyframes[2];
    K& target = ioKeyframes[1];
    const TickTime time = target.mPosition;
    target.mTemporalMode = left.mTemporalMode;
    target.mTemporalFlags = left.mTemporalFlags;

    // On the left keyframe, or with a neighbour at the limits of time, there is no slope to
    // follow, and the left value is used with its nudge.
    if (time <= left.mPosition || left.mPosition == kTime_Min || right.mPosition == kTime_Max) {
        target.mValue = GetValueAtKeyframe(left, Surroundings(inStorage.mKeyframes, time, left, right));
    } else if (time >= right.mPosition) {
        target.mValue = right.mValue;
    } else if (left.mTemporalMode == ZB::kfInterpolation_Hold) {
        target.mValue = left.mValue;
    } else if (left.mTemporalMode == ZB::kfInterpolation_RampStart) {
        target.mValue = GetValueInRamp(time, left, right, Surroundings(inStorage.mKeyframes, time, left, right));
    } else if (IsBezierSegment(left, right)) {
        target.mValue = KeyframeVariableInterpolator<double>::GetBezierValue(time, left, right);
        target.mTemporalMode = ZB::kfInterpolation_Bezier;
    } else {
        // The stretch after a ramp is an ordinary one, so RampEnd is weighted like Time.
        const UInt32 mode =
            left.mTemporalMode == ZB::kfInterpolation_RampEnd ? ZB::kfInterpolation_Time : left.mTemporalMode;
        const double weight = ZB::GetInterpolationWeight(mode, GetTimeFraction(time, left, right));
        target.mValue = left.mValue + weight * (right.mValue - left.mValue) + kForwardNudge;
    }
}

double TimeComponentParam::InterpolateVelocity(const Storage& inStorage, const TickTime& inTime) const
{
    if (inTime <= kTime_Min || inTime >= kTime_Max) return 0;
    // Matches MakeConstantKeyframe, whose value grows by a second per second.
    if (!inStorage.IsKeyframed()) return 1;

    const auto right = inStorage.mKeyframes.upper_bound(inTime);
    const K* const left = inStorage.mKeyframes.GetBefore(right);
    // The test for end has to come before right is dereferenced below.
    if (!left || right == inStorage.mKeyframes.end() || left->mTemporalMode == ZB::kfInterpolation_Hold) return 0;
    if (left->mTemporalMode != ZB::kfInterpolation_RampStart) return SegmentSpeed(*left, *right);

    const Surroundings around(inStorage.mKeyframes, inTime, *left, *right);
    return VelocityFunction(GetTimeFraction(inTime, *left, *right), GetSteepness(*left), around.mIncomingSpeed,
                            around.mOutgoingSpeed);
}

const std::vector<TimeKeyframe>& TimeComponentParam::GetKeyframesOf(const ZB::KeyframeVectorBase& inKeyframes) const
{
    // The cast below checks nothing itself, so the type must be checked first. The result refers
    // into inKeyframes and must not outlive it.
    CheckType(inKeyframes.GetParamType(), "inKeyframes.GetParamType()");
    return static_cast<const ZB::KeyframeVector<K>&>(inKeyframes).mKeyframes;
}

TickTime TimeComponentParam::CalculateDuration(const ZB::KeyframeVectorBase& inKeyframes,
                                               const TickTime& inDistance) const
{
    const std::vector<K>& keyframes = GetKeyframesOf(inKeyframes);
    // Counting starts at time zero, so content that keyframes before zero have played is put in as
    // the start distance.
    return DistanceToTime(keyframes, TimeToDistance(keyframes, GetBeginning(keyframes), kTime_Zero), inDistance);
}

TickTime TimeComponentParam::CalculateCurrentDuration(const TickTime& inDistance) const
{
    // The temporary vector lives until the call has returned its result by value.
    return CalculateDuration(*GetKeyframeVector(kTime_Min, kTime_Max), inDistance);
}

// Keeps the content that the clip shows while its speed curve changes. Take a clip of 10 seconds
// with in point 2 and no old keyframes, and a new curve from 0 at time 0 to 20 at 10: 2 seconds
// are skipped and 10 shown. The new curve reaches these distances at 1 and 6, so the in point
// becomes 1, the duration 5 and the difference -5.
void TimeComponentParam::CalculateNewClipRange(const ZB::KeyframeVectorBase& inKeyframes, const TickTime& inStart,
                                               TickTime& ioEnd, TickTime& ioInPoint, TickTime& outDifference) const
{
    const std::vector<K>& newKeyframes = GetKeyframesOf(inKeyframes);
    const std::vector<K> oldKeyframes = Read()->mKeyframes.Copy(kTime_Min, kTime_Max);
    const TickTime skipped = TimeToDistance(oldKeyframes, GetBeginning(oldKeyframes), ioInPoint);
    const TickTime shown = TimeToDistance(oldKeyframes, ioInPoint, ioInPoint + (ioEnd - inStart));

    const TickTime newTrimmedDuration = DistanceToTime(newKeyframes, skipped, shown);
    QELCORE_ASSERT(newTrimmedDuration > qelmediatypes::kTime_Zero, "The clip would have no duration.");
    // ioInPoint and ioEnd are overwritten only now, as skipped and shown are calculated from their
    // old values.
    ioInPoint = FindTimeOfDistance(newKeyframes, skipped);
    ioEnd = inStart + newTrimmedDuration;
    outDifference = newTrimmedDuration - shown;
}

void TimeComponentParam::Serialize(StoredPart& ioPart)
{
    // Ramps are keyframe modes of this parameter, so the highest mode named is RampEnd.
    const KeyframeTextFormat format{
        .mFullFormSince = 7, .mIsTrimmed = false, .mHighestMode = ZB::kfInterpolation_RampEnd};
    SerializeFields(ioPart, /*inOldestVersion=*/3, format);
}

CV_CREATABLE_CLASS(TimeComponentParam)

IComponentParamRef CreateTimeComponentParam() { return Ulvo::MakeObject<TimeComponentParam>(); }

}
