#pragma once
#include <CV/Core/Types.h>
#include <Component/Param/ParamTypes.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/PointKeyframe.h>
#include <type_traits>

// An interpolator's InterpolateValue takes an odd number of keyframes, and computes the value, mode and flags of the
// middle one at its position. A neighbour at kTime_Min or kTime_Max stands for a keyframe that is missing.
// InterpolateVelocity gives value units per second; inPrevious is the last keyframe before inTime, or else inLeft.
namespace CV {

/// Follows the modes and eases of the keyframes. A mode that it does not know is an input contract violation.
template <class T> struct KeyframeVariableInterpolator {
    using K = ZB::Keyframe<T>;
    static void InterpolateValue(K* ioKeyframes, UInt32 inVectorSize);
    static double InterpolateVelocity(const TickTime& inTime, const K& inLeft, const K& inRight, const K& inPrevious);

    /// The value on the Bezier curve that the eases of two keyframes shape.
    static T GetBezierValue(const TickTime& inTime, const K& inLeft, const K& inRight);
};

/// Holds the value on the left.
template <class T> struct KeyframeFixedTruncatingInterpolator {
    using K = ZB::Keyframe<T>;
    static void InterpolateValue(K* ioKeyframes, UInt32 inVectorSize)
    {
        QELCORE_ASSERT(inVectorSize >= 1, "There is no keyframe to hold.");
        ioKeyframes[1].mValue = ioKeyframes[0].mValue;
        ioKeyframes[1].mTemporalMode = ZB::kfInterpolation_Hold;
        ioKeyframes[1].mTemporalFlags = 0;
    }
    static double InterpolateVelocity(const TickTime&, const K&, const K&, const K&) { return 0; }
};

/// Blends each channel of a colour by itself: linearly, unless the left keyframe holds.
struct KeyframeColorInterpolator {
    using K = ZB::Keyframe<UInt64>;
    static void InterpolateValue(K* ioKeyframes, UInt32 inVectorSize);
    static double InterpolateVelocity(const TickTime&, const K&, const K&, const K&) { return 0; }
};

/// Moves a point along the path between two keyframes, at an even speed unless their eases say otherwise.
struct KeyframePointInterpolator {
    using K = ZB::PointKeyframe;
    static void InterpolateValue(K* ioKeyframes, UInt32 inVectorSize);
    static double InterpolateVelocity(const TickTime& inTime, const K& inLeft, const K& inRight, const K& inPrevious);
};

/// The parameter of the Bezier curve at which a path has covered a fraction of its length.
double Get2dLinearTimeRemappingFactor(const ZB::PointKeyframe& inLeft, const ZB::PointKeyframe& inRight,
                                      double inFraction, const ZB::PointKeyframeVelocityCache& inVelocityCache);

/// Whether the stretch between two keyframes is shaped by their eases.
inline bool IsBezierSegment(const ZB::KeyframeBase& inLeft, const ZB::KeyframeBase& inRight)
{
    return inLeft.mTemporalMode == ZB::kfInterpolation_Bezier || inRight.mTemporalMode == ZB::kfInterpolation_Bezier;
}

/// How much of the time between two keyframes has passed.
inline double GetTimeFraction(const TickTime& inTime, const ZB::KeyframeBase& inLeft, const ZB::KeyframeBase& inRight)
{
    return (inTime - inLeft.mPosition) / (inRight.mPosition - inLeft.mPosition);
}

template <class T> struct KeyframeInterpolatorType {
    using Type =
        std::conditional_t<kIsCurveNumber<T>, KeyframeVariableInterpolator<T>, KeyframeFixedTruncatingInterpolator<T>>;
};
template <> struct KeyframeInterpolatorType<UInt64> {
    using Type = KeyframeColorInterpolator;
};
template <> struct KeyframeInterpolatorType<PointValue> {
    using Type = KeyframePointInterpolator;
};

/// The interpolator of a parameter whose values are T.
template <class T> using KeyframeInterpolator = typename KeyframeInterpolatorType<T>::Type;
using ArbKeyframeInterpolator = KeyframeInterpolator<BinaryData>;

}
