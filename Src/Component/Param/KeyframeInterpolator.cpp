/*
 * Computes the value of a parameter between two keyframes, and the speed at which it changes
 * there. The InterpolateValue functions first copy the left keyframe into the middle one, so that
 * an early return leaves the left value standing, and then deal with holds, missing neighbours and
 * times at the ends before they divide by the time between the keyframes. Colours and straight
 * paths are split into components that run through the interpolator for numbers. Curved paths turn
 * time into a distance, and that distance into a Bezier parameter, with the help of a measured
 * velocity cache.
 */
#include <CV/Component/KeyframeUtils.h>
#include <Component/Param/KeyframeInterpolator.h>
#include <Zephyrbase/Interpolation.h>
#include <array>
#include <cmath>

namespace CV {
namespace {

using ZB::PointKeyframe;

// The position is left alone, since it is the time being asked for. Eases and tangents aren't
// carried over either.
template <class K> void TakeFrom(const K& inSource, K& ioTarget)
{
    ioTarget.mValue = inSource.mValue;
    ioTarget.mTemporalMode = inSource.mTemporalMode;
    ioTarget.mTemporalFlags = inSource.mTemporalFlags;
    if constexpr (std::is_same_v<K, PointKeyframe>) {
        ioTarget.mSpatialMode = inSource.mSpatialMode;
        ioTarget.mSpatialFlags = inSource.mSpatialFlags;
    }
}

// A stretch with a missing end has no real duration, so it must be sorted out before a time
// fraction or a slope is computed.
bool IsOpenEnded(const ZB::KeyframeBase& inLeft, const ZB::KeyframeBase& inRight)
{
    return inLeft.mPosition == kTime_Min || inRight.mPosition == kTime_Max;
}

/// The two inner control points of a Bezier segment. Those of integers lie on whole numbers.
template <class T> struct BezierHandles {
    BezierHandles(const ZB::Keyframe<T>& inLeft, const ZB::Keyframe<T>& inRight)
    {
        const ZB::TemporalHandles handles = ZB::GetTemporalHandles(inLeft, inRight);
        // For integers the offset is cut before it is added, so a handle moves towards its own
        // keyframe whichever way it points: 10 with an offset of -2.7 gives 8, whereas cutting the
        // sum of 7.3 would give 7.
        const auto getValue = [](double inValue, double inOffset) -> double {
            if constexpr (std::is_integral_v<T>) return inValue + std::trunc(inOffset);
            else return static_cast<T>(inValue + inOffset);
        };
        mFirstTime = handles.mFirstTime;
        mSecondTime = handles.mSecondTime;
        mFirstValue = getValue(inLeft.mValue, handles.mFirstOffset);
        // The second offset is subtracted because the handle lies back in time from the right
        // keyframe: a positive offset puts it below the right value.
        mSecondValue = getValue(inRight.mValue, -handles.mSecondOffset);
    }
    TickTime mFirstTime, mSecondTime;
    // Kept as doubles, so that an integer's handle may lie outside the range of T, such as below
    // zero for a UInt32.
    double mFirstValue, mSecondValue;
};

/// Interpolates one component of a compound value as a number of its own, without eases.
template <class T>
ZB::Keyframe<T> InterpolateComponent(const TickTime& inTime, const ZB::Keyframe<T>& inLeft,
                                     const ZB::Keyframe<T>& inRight)
{
    // The middle keyframe brings only its time. The result is returned whole, because
    // FollowStraightPath needs its mode as well as its value.
    std::array window{inLeft, ZB::Keyframe<T>(inTime), inRight};
    KeyframeVariableInterpolator<T>::InterpolateValue(window.data(), window.size());
    return window[1];
}

/// The measured path between two keyframes. One that nobody has measured is measured into ioSpare.
const ZB::PointKeyframeVelocityCache& GetPath(const PointKeyframe& inLeft, const PointKeyframe& inRight,
                                              ZB::PointKeyframeVelocityCache& ioSpare)
{
    // The cache of a stretch is kept in its left keyframe. The result may refer to ioSpare
    // instead, so the caller must keep that alive for as long as it uses the path.
    if (inLeft.mVelocityCache.IsInitialized()) return inLeft.mVelocityCache;
    QELCORE_ASSERT(false, "Uninitialized Velocity Cache, Performance-only assert, can be ignored");
    ZB::InitializeVelocityCache(inLeft, inRight, ioSpare);
    return ioSpare;
}

// The distance over the seconds: from (0, 0) to (3, 4) in 2 seconds is 2.5. The positions must
// differ.
double GetStraightSpeed(const PointKeyframe& inLeft, const PointKeyframe& inRight)
{
    const double length = std::hypot(inRight.mValue.x - inLeft.mValue.x, inRight.mValue.y - inLeft.mValue.y);
    return length / (inRight.mPosition - inLeft.mPosition).ToSeconds();
}

void FollowCurvedPath(const PointKeyframe& inLeft, const PointKeyframe& inRight, PointKeyframe& ioTarget)
{
    ZB::PointKeyframeVelocityCache spare;
    const ZB::PointKeyframeVelocityCache& path = GetPath(inLeft, inRight, spare);
    double fraction = GetTimeFraction(ioTarget.mPosition, inLeft, inRight);
    // Eases of points are speeds along the path. A path with an average speed of 0 has no length
    // for them to act on, so it is treated as linear.
    const bool isEased = IsBezierSegment(inLeft, inRight) && path.GetAverageVelocity() != 0;
    if (isEased)
        fraction = ZB::BezierUtils::Get2dTemporalEaseFactor(inLeft, inRight, fraction, path.GetAverageVelocity());
    // Until here the fraction is a share of the path's length. Equal steps of a Bezier parameter
    // don't cover equal lengths, so used directly it would make the point speed up and slow down.
    const double t = Get2dLinearTimeRemappingFactor(inLeft, inRight, fraction, path);

    const PointValue from = inLeft.mValue, to = inRight.mValue;
    // A tangent counts only if its own keyframe is spatially Bezier. Otherwise a zero offset puts
    // the control point on the keyframe, and a tangent left over from another mode has no effect.
    const PointValue out = inLeft.mSpatialMode == ZB::kfInterpolation_Bezier ? inLeft.mOutgoingTangent : PointValue();
    const PointValue in = inRight.mSpatialMode == ZB::kfInterpolation_Bezier ? inRight.mIncomingTangent : PointValue();
    ioTarget.mValue.x = ZB::BezierCore::GetBezierValue(t, from.x, from.x + out.x, to.x + in.x, to.x);
    ioTarget.mValue.y = ZB::BezierCore::GetBezierValue(t, from.y, from.y + out.y, to.y + in.y, to.y);
    ioTarget.mTemporalMode = isEased ? ZB::kfInterpolation_Bezier : ZB::kfInterpolation_Linear;
    ioTarget.mTemporalFlags = inLeft.mTemporalFlags;
    ioTarget.mSpatialMode = ZB::kfInterpolation_Bezier;
}

void FollowStraightPath(const PointKeyframe& inLeft, const PointKeyframe& inRight, PointKeyframe& ioTarget)
{
    TickTime time = ioTarget.mPosition;
    if (IsBezierSegment(inLeft, inRight)) {
        const double fraction = ZB::BezierUtils::Get2dTemporalEaseFactor(
            inLeft, inRight, GetTimeFraction(time, inLeft, inRight), GetStraightSpeed(inLeft, inRight));
        // The eases act by moving the time at which the line is read: 1 second into a stretch of 4
        // seconds, a factor of 0.1 reads it at 0.4 seconds. Both axes use this same time, which
        // keeps the point on the line.
        time = inLeft.mPosition + (inRight.mPosition - inLeft.mPosition) * fraction;
    }
    for (double PointValue::*const axis : {&PointValue::x, &PointValue::y}) {
        ZB::Keyframe<double> left(inLeft.mPosition, inLeft.mValue.*axis);
        ZB::Keyframe<double> right(inRight.mPosition, inRight.mValue.*axis);
        // The modes are passed on but the eases aren't, since they have already been applied to
        // the time.
        left.mTemporalMode = inLeft.mTemporalMode;
        right.mTemporalMode = inRight.mTemporalMode;
        const ZB::Keyframe<double> result = InterpolateComponent(time, left, right);
        ioTarget.mValue.*axis = result.mValue;
        // Both axes have the same times and modes, so it doesn't matter that the second one
        // overwrites this.
        ioTarget.mTemporalMode = result.mTemporalMode;
    }
    ioTarget.mTemporalFlags = 0;
    ioTarget.mSpatialMode = ZB::kfInterpolation_Linear;
}

}

template <class T>
T KeyframeVariableInterpolator<T>::GetBezierValue(const TickTime& inTime, const K& inLeft, const K& inRight)
{
    const BezierHandles<T> handles(inLeft, inRight);
    // Time is itself a Bezier curve of t, so t is solved from the time first and then put into the
    // curve of the values.
    const double t = ZB::BezierUtils::GetBezierTValue(inTime, inLeft.mPosition, handles.mFirstTime, handles.mSecondTime,
                                                      inRight.mPosition);
    return ToCurveNumber<T>(
        ZB::BezierCore::GetBezierValue(t, inLeft.mValue, handles.mFirstValue, handles.mSecondValue, inRight.mValue));
}

template <class T> void KeyframeVariableInterpolator<T>::InterpolateValue(K* ioKeyframes, UInt32 inVectorSize)
{
    QELCORE_ASSERT((inVectorSize % 2) == 1, "A window of keyframes has no middle.");
    K& target = ioKeyframes[inVectorSize / 2];
    const K& left = ioKeyframes[inVectorSize / 2 - 1];
    const K& right = ioKeyframes[inVectorSize / 2 + 1];

    // This must come first: the returns below rely on the left value and modes being in place.
    TakeFrom(left, target);
    // With a missing neighbour on either side the left entry's value stands, even if the right one
    // is the real keyframe. Points differ in this.
    if (target.mPosition <= left.mPosition || IsOpenEnded(left, right)) return;
    // Past this line the target lies strictly between the two positions, so the time fraction
    // never divides by zero.
    if (target.mPosition >= right.mPosition) return TakeFrom(right, target);
    if (left.mTemporalMode == ZB::kfInterpolation_Hold) return;
    if (left.mTemporalMode == ZB::kfInterpolation_Time)
        QELCORE_ASSERT(false, "Only a speed curve has keyframes of this mode.");

    // One Bezier end is enough, so a linear keyframe before a Bezier one is eased too. A hold on
    // the left was handled above and wins over a Bezier keyframe on the right.
    if (IsBezierSegment(left, right)) {
        target.mValue = GetBezierValue(target.mPosition, left, right);
        target.mTemporalMode = ZB::kfInterpolation_Bezier;
        return;
    }
    const double weight =
        ZB::GetInterpolationWeight(left.mTemporalMode, GetTimeFraction(target.mPosition, left, right));
    // Subtracting as doubles keeps a falling UInt32 from wrapping round. The change is cut, not
    // the sum: from 10 to 4 at a weight of 0.25 it is -1.5, cut to -1, which gives 9.
    const double change = weight * (static_cast<double>(right.mValue) - static_cast<double>(left.mValue));
    target.mValue = ToCurveNumber<T>(left.mValue + (std::is_integral_v<T> ? std::trunc(change) : change));
}

template <class T>
double KeyframeVariableInterpolator<T>::InterpolateVelocity(const TickTime& inTime, const K& inLeft, const K& inRight,
                                                            const K& inPrevious)
{
    const bool isBetween = Ulvo::IsWithinRange(inTime, inLeft.mPosition, inRight.mPosition);
    if (!isBetween || inLeft.mPosition == inRight.mPosition || IsOpenEnded(inLeft, inRight)) return 0;
    if (inLeft.mTemporalMode == ZB::kfInterpolation_Hold) return 0;

    const bool isLinear = inLeft.mTemporalMode == ZB::kfInterpolation_Linear;
    // Tested before the Bezier case, so exactly on a linear keyframe the mean of both slopes
    // counts even if the right one is Bezier. Slopes of 2 and 6 give 4.
    if (isLinear && inTime == inLeft.mPosition)
        return (SegmentSpeed(inPrevious, inLeft) + SegmentSpeed(inLeft, inRight)) / 2; // a corner has two slopes
    if (IsBezierSegment(inLeft, inRight)) {
        // The same handles as in GetBezierValue, including the cut for integers, so that the slope
        // belongs to the curve that the values follow.
        const BezierHandles<T> handles(inLeft, inRight);
        return ZB::BezierUtils::GetBezier1dDerivFromX(inTime, inLeft.mPosition, inLeft.mValue, handles.mFirstTime,
                                                      handles.mFirstValue, handles.mSecondTime, handles.mSecondValue,
                                                      inRight.mPosition, inRight.mValue);
    }
    if (inLeft.mTemporalMode == ZB::kfInterpolation_Time)
        QELCORE_ASSERT(false, "Only a speed curve has keyframes of this mode.");
    return isLinear ? SegmentSpeed(inLeft, inRight) : 0;
}

// The member functions are defined in this source file, so a further number type for which
// kIsCurveNumber holds needs a line here to link.
template struct KeyframeVariableInterpolator<SInt32>;
template struct KeyframeVariableInterpolator<UInt32>;
template struct KeyframeVariableInterpolator<float>;
template struct KeyframeVariableInterpolator<double>;

void KeyframeColorInterpolator::InterpolateValue(K* ioKeyframes, UInt32 inVectorSize)
{
    QELCORE_ASSERT(inVectorSize == 3, "A colour is blended from two keyframes.");
    K& target = ioKeyframes[inVectorSize / 2];
    const K& left = ioKeyframes[inVectorSize / 2 - 1];
    const K& right = ioKeyframes[inVectorSize / 2 + 1];

    TakeFrom(left, target);
    // Missing neighbours and times outside the stretch aren't tested here, because the
    // interpolation of the channels settles them.
    if (left.mPosition == right.mPosition || left.mTemporalMode == ZB::kfInterpolation_Hold) return;

    std::array<float, 4> from, to, blend;
    // A packed colour can't be blended as one number, so it is taken apart into four channels and
    // packed again afterwards.
    ConvertColorParameterToValue(left.mValue, from[0], from[1], from[2], from[3]);
    ConvertColorParameterToValue(right.mValue, to[0], to[1], to[2], to[3]);
    for (std::size_t channel = 0; channel < blend.size(); ++channel) {
        // Only time and value are passed on, so a Bezier mode of the colour keyframes has no
        // influence on the blend.
        const ZB::Keyframe<float> leftChannel(left.mPosition, from[channel]),
            rightChannel(right.mPosition, to[channel]);
        blend[channel] = InterpolateComponent(target.mPosition, leftChannel, rightChannel).mValue;
    }
    ConvertValueToColorParameter(blend[0], blend[1], blend[2], blend[3], target.mValue);
    target.mTemporalMode = ZB::kfInterpolation_Linear;
}

void KeyframePointInterpolator::InterpolateValue(K* ioKeyframes, UInt32 inVectorSize)
{
    QELCORE_ASSERT((inVectorSize % 2) == 1, "A window of keyframes has no middle.");
    K& target = ioKeyframes[inVectorSize / 2];
    const K& left = ioKeyframes[inVectorSize / 2 - 1];
    const K& right = ioKeyframes[inVectorSize / 2 + 1];

    TakeFrom(left, target);
    if (target.mPosition <= left.mPosition || left.mTemporalMode == ZB::kfInterpolation_Hold) return;
    // A missing right neighbour keeps the left point. This is tested before a missing left one, so
    // if both are missing the left entry still stands.
    if (left.mPosition == right.mPosition || right.mPosition == kTime_Max) return;
    // Unlike numbers, a point without a left neighbour takes the value and modes of the right one.
    if (target.mPosition >= right.mPosition || left.mPosition == kTime_Min) return TakeFrom(right, target);

    if (IsPathCurved(left, right)) FollowCurvedPath(left, right, target);
    else FollowStraightPath(left, right, target);
}

// The result is a speed along the path and has no direction, so it isn't negative merely because x
// or y falls.
double KeyframePointInterpolator::InterpolateVelocity(const TickTime& inTime, const K& inLeft, const K& inRight,
                                                      const K&)
{
    if (inLeft.mTemporalMode == ZB::kfInterpolation_Hold) return 0;
    if (inLeft.mPosition >= inRight.mPosition || IsOpenEnded(inLeft, inRight)) return 0;

    ZB::PointKeyframeVelocityCache spare;
    const double average = IsPathCurved(inLeft, inRight) ? GetPath(inLeft, inRight, spare).GetAverageVelocity()
                                                         : GetStraightSpeed(inLeft, inRight);
    if (!IsBezierSegment(inLeft, inRight)) return average;
    const double fraction = GetTimeFraction(inTime, inLeft, inRight);
    // The derivative tells how much faster than average the eased point moves at this moment: 1.5
    // at an average of 10 gives 15.
    return ZB::BezierUtils::Get2dTemporalEaseDeriv(inLeft, inRight, fraction, average) * average;
}

double Get2dLinearTimeRemappingFactor(const ZB::PointKeyframe&, const ZB::PointKeyframe&, double inFraction,
                                      const ZB::PointKeyframeVelocityCache& inVelocityCache)
{
    QELCORE_REQUIRE(inVelocityCache.IsInitialized());
    const auto& distances = inVelocityCache.mDistances;
    // The table holds the length covered so far at even steps of the Bezier parameter, so its last
    // entry is the whole length.
    const double distance = distances.back() * inFraction;
    // Three entries are read from this index on, so it must be at least two short of the last one.
    const UInt32 index = inVelocityCache.FindDistanceIndex(distance);

    // A parabola through three entries of the table tells where between the outer two that distance is reached.
    const double first = distances[index] - distance;
    const double middle = distances[index + 1] - distance;
    const double last = distances[index + 2] - distance;
    // The arguments are the coefficients of the parabola that takes the three values at 0, 0.5 and
    // 1. For the table 0, 1, 4, 9, 16, a distance of 2.25 and index 0, the values are -2.25, -1.25
    // and 1.75, which gives 4, 0 and -2.25 and a root of 0.75.
    const double root = ZB::BezierCore::GetSingleBezierQuadraticRoot(2 * (first - 2 * middle + last),
                                                                     4 * middle - 3 * first - last, first);
    // The root spans two steps of the table, hence the factor 2: a root of 0.75 from index 0 with
    // five entries gives 1.5 / 4 = 0.375. The clamp keeps rounding at the ends from leaving the
    // curve.
    return std::clamp((index + 2 * root) / static_cast<double>(distances.size() - 1), 0.0, 1.0);
}

}
