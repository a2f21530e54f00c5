#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <algorithm>
#include <cmath>
#include <type_traits>

// What the templates of the parameters need to know about the types of values.
namespace CV {

using PointValue = Ulvo::ParamPoint<double>;

/// The templates keep their bodies in sources, each of which instantiates them for these types.
// clang-format off
#define CV_FOR_EACH_PARAM_TYPE(Do) \
    Do(SInt32) Do(UInt32) Do(SInt64) Do(UInt64) Do(float) Do(double) Do(bool) \
    Do(UTF16String) Do(BinaryData) Do(PointValue)
// clang-format on

template <class T> inline constexpr bool kIsPoint = std::is_same_v<T, PointValue>;

/// Numbers that follow the modes and eases of their keyframes. Of the others UInt64 is a colour, and SInt64 jumps.
template <class T>
inline constexpr bool kIsCurveNumber =
    std::is_same_v<T, SInt32> || std::is_same_v<T, UInt32> || std::is_floating_point_v<T>;

template <class T> inline constexpr bool kFollowsModes = kIsCurveNumber<T> || kIsPoint<T>;
template <class T> inline constexpr bool kHasBounds = !kIsPoint<T> && !std::is_same_v<T, BinaryData>;

template <class T> bool IsNotANumber(const T& inValue)
{
    if constexpr (std::is_floating_point_v<T>) return std::isnan(inValue);
    else if constexpr (kIsPoint<T>) return std::isnan(inValue.x) || std::isnan(inValue.y);
    else return false;
}

/// A calculated number as a value of T: an integer is cut off, and ends at its type's limits in place of wrapping.
template <class T> T ToCurveNumber(double inNumber)
{
    if constexpr (std::is_floating_point_v<T>) return static_cast<T>(inNumber);
    else if (std::isnan(inNumber)) return 0;
    else return static_cast<T>(std::clamp<double>(inNumber, Ulvo::Limits<T>::Min(), Ulvo::Limits<T>::Max()));
}

/// The change of value per second on the straight line between two keyframes; 0 when they lie at one time.
template <class T> double SegmentSpeed(const ZB::Keyframe<T>& inFirst, const ZB::Keyframe<T>& inSecond)
{
    const double seconds = (inSecond.mPosition - inFirst.mPosition).ToSeconds(); // the same wherever the two lie
    return seconds == 0 ? 0 : (static_cast<double>(inSecond.mValue) - static_cast<double>(inFirst.mValue)) / seconds;
}

/// Whether the path between two points is a Bezier curve, and not a straight line.
inline bool IsPathCurved(const ZB::PointKeyframe& inLeft, const ZB::PointKeyframe& inRight)
{
    return inLeft.mSpatialMode == ZB::kfInterpolation_Bezier || inRight.mSpatialMode == ZB::kfInterpolation_Bezier;
}

/// Whether all that a document would store of two keyframes is equal.
template <class K> bool IsSameKeyframe(const K& inOne, const K& inOther)
{
    const auto isSameEase = [](const ZB::TemporalEase& inEase, const ZB::TemporalEase& inOtherEase) {
        return inEase.mSpeed == inOtherEase.mSpeed && inEase.GetInfluence() == inOtherEase.GetInfluence();
    };
    if constexpr (std::is_same_v<K, ZB::PointKeyframe>) {
        if (inOne.mSpatialMode != inOther.mSpatialMode || inOne.mSpatialFlags != inOther.mSpatialFlags) return false;
        if (inOne.mIncomingTangent != inOther.mIncomingTangent) return false;
        if (inOne.mOutgoingTangent != inOther.mOutgoingTangent) return false;
    }
    return inOne.mPosition == inOther.mPosition && inOne.mValue == inOther.mValue &&
           inOne.mTemporalMode == inOther.mTemporalMode && inOne.mTemporalFlags == inOther.mTemporalFlags &&
           isSameEase(inOne.mIncomingEase, inOther.mIncomingEase) &&
           isSameEase(inOne.mOutgoingEase, inOther.mOutgoingEase);
}

}
