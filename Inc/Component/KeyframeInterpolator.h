#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <Zephyrbase/BinaryData.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/PointKeyframe.h>

namespace CV {
// They compute the middle one of an odd number of keyframes: its value, modes and flags. Its position is the time asked for.
template <class T> struct KeyframeVariableInterpolator { // SInt32, UInt32, float, double: follows the modes and eases
    static void InterpolateValue(ZB::Keyframe<T>* ioKeyframes, UInt32 inVectorSize);
    static double InterpolateVelocity(const TickTime& inTime, const ZB::Keyframe<T>& inLeft,
                                      const ZB::Keyframe<T>& inRight, const ZB::Keyframe<T>& inPrevious);
};
template <class T> struct KeyframeFixedTruncatingInterpolator { // SInt64, bool, strings: the value on the left
    static void InterpolateValue(ZB::Keyframe<T>* ioKeyframes, UInt32 inVectorSize);
    static double InterpolateVelocity(const TickTime&, const ZB::Keyframe<T>&, const ZB::Keyframe<T>&,
                                      const ZB::Keyframe<T>&)
    {
        return 0;
    }
};
struct KeyframeColorInterpolator { // UInt64: each channel by itself, always linear
    static void InterpolateValue(ZB::Keyframe<UInt64>* ioKeyframes, UInt32 inVectorSize);
    static double InterpolateVelocity(const TickTime&, const ZB::Keyframe<UInt64>&, const ZB::Keyframe<UInt64>&,
                                      const ZB::Keyframe<UInt64>&)
    {
        return 0;
    }
};
struct KeyframePointInterpolator { // along the path between two points
    static void InterpolateValue(ZB::PointKeyframe* ioKeyframes, UInt32 inVectorSize);
    static double InterpolateVelocity(const TickTime& inTime, const ZB::PointKeyframe& inLeft,
                                      const ZB::PointKeyframe& inRight, const ZB::PointKeyframe&);
};
double Get2dLinearTimeRemappingFactor(const ZB::PointKeyframe& inLeft, const ZB::PointKeyframe& inRight,
                                      double inFraction, const ZB::PointKeyframeVelocityCache& inVelocityCache);

template <class T> struct KeyframeInterpolatorType {
    using Type = KeyframeVariableInterpolator<T>;
};
template <> struct KeyframeInterpolatorType<SInt64> {
    using Type = KeyframeFixedTruncatingInterpolator<SInt64>;
};
template <> struct KeyframeInterpolatorType<bool> {
    using Type = KeyframeFixedTruncatingInterpolator<bool>;
};
template <> struct KeyframeInterpolatorType<UTF16String> {
    using Type = KeyframeFixedTruncatingInterpolator<UTF16String>;
};
template <> struct KeyframeInterpolatorType<ZB::BinaryData> {
    using Type = KeyframeFixedTruncatingInterpolator<ZB::BinaryData>;
};
template <> struct KeyframeInterpolatorType<UInt64> {
    using Type = KeyframeColorInterpolator;
};
template <> struct KeyframeInterpolatorType<Ulvo::ParamPoint<double>> {
    using Type = KeyframePointInterpolator;
};
template <class T> using KeyframeInterpolator = typename KeyframeInterpolatorType<T>::Type; // that of a parameter of T
using ArbKeyframeInterpolator = KeyframeInterpolator<ZB::BinaryData>;
}
