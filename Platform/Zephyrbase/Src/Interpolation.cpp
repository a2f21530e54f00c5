/*
 * Computes eased progress between keyframes and evaluates Bezier curves over time. Times are first
 * scaled to fractions of the duration; RisingCurve then solves its first coordinate for the curve
 * parameter and evaluates the second one there. GetEaseCurve builds such a curve from the eases of
 * two keyframes, for both the eased factor and its derivative. GetInterpolationWeight covers the
 * modes with a fixed shape, and GetTemporalHandles gives the control points as times and offsets.
 */
#include <Zephyrbase/Interpolation.h>
#include <algorithm>
#include <cmath>

namespace ZB {
using BezierCore::GetBezierValue;
namespace {
// A cubic whose first coordinate rises from 0 to 1: the two inner values lie between, in any order.
struct RisingCurve {
    double mX1, mX2;
    double mY0 = 0, mY1 = 0, mY2 = 0, mY3 = 0;

    // The derivative of a cubic by its parameter, from the three steps between neighbouring
    // control values. It serves for either coordinate.
    static double GetSlope(double inT, double inStep0, double inStep1, double inStep2)
    {
        return 3 * ((1 - inT) * (1 - inT) * inStep0 + 2 * (1 - inT) * inT * inStep1 + inT * inT * inStep2);
    }
    double GetT(double inX) const // Newton steps, kept inside an interval that closes around the solution
    {
        // Written as a negation so that NaN ends here as well.
        if (!(inX > 0)) return 0;
        if (inX >= 1) return 1;
        double low = 0, high = 1, t = inX;
        while (true) {
            // The first coordinate at t minus the target, with the end values 0 and 1 already
            // worked in. For mX1 = 0, mX2 = 1 and inX = 0.25, the first error is 0.15625 - 0.25 =
            // -0.09375; the slope of 1.125 then takes t from 0.25 to about 0.333.
            const double error = t * (3 * (1 - t) * ((1 - t) * mX1 + t * mX2) + t * t) - inX;
            if (error == 0) return t;
            (error < 0 ? low : high) = t;
            double next = t - error / GetSlope(t, mX1, mX2 - mX1, 1 - mX2);
            // A step that leaves the interval, or is infinite or NaN because the slope is zero, is
            // replaced by the middle. The interval shrinks on each pass, so the loop ends at the
            // latest when no double is left between its ends.
            if (!(next > low && next < high)) next = low + (high - low) / 2;
            if (next == t || next == low || next == high) return t;
            t = next;
        }
    }
    double GetY(double inX) const { return GetBezierValue(GetT(inX), mY0, mY1, mY2, mY3); }
    double GetSlope(double inX) const
    {
        inX = std::clamp(inX, 0.0, 1.0);
        const double t = GetT(inX), slope = GetSlope(t, mX1, mX2 - mX1, 1 - mX2);
        // The slope of y over x is the quotient of both derivatives by t.
        if (slope >= 1e-9) return GetSlope(t, mY1 - mY0, mY2 - mY1, mY3 - mY2) / slope;
        // The curve is vertical here, so the slope around the point is taken.
        const double low = std::max(inX - 1e-6, 0.0), high = std::min(inX + 1e-6, 1.0);
        // At least one side keeps its full distance after the limiting to 0 and 1, so the divisor
        // can't be zero.
        return (GetY(high) - GetY(low)) / (high - low);
    }
};

bool IsShapedByEase(const KeyframeBase& inKeyframe)
{
    return inKeyframe.mTemporalMode == kfInterpolation_Linear || inKeyframe.mTemporalMode == kfInterpolation_Bezier;
}

// The handle that a keyframe shows lies at half the reach, on the nearest tick. Halving in whole numbers gives the same
// tick as a division by 2.0, and much sooner: see ReadValue in Benchmarks/ParameterBenchmark.cpp.
double GetHandleOffset(const TickTime& inReach, const TemporalEase& inEase)
{
    // Rounds a half upwards: a reach of 5 ticks gives 5 - 2 = 3. The doubling below brings the
    // offset back to the full reach.
    const TickTime half = inReach - inReach / 2;
    return half.ToSeconds() * inEase.mSpeed * 2;
}

// Part of the path over part of the duration
RisingCurve GetEaseCurve(const PointKeyframe& inLeft, const PointKeyframe& inRight, double inAverageVelocity)
{
    // In other modes the ease stored in the keyframe has no effect, and a default one takes its
    // place.
    const TemporalEase left = IsShapedByEase(inLeft) ? inLeft.mOutgoingEase : TemporalEase();
    const TemporalEase right = IsShapedByEase(inRight) ? inRight.mIncomingEase : TemporalEase();
    // Dividing by the average velocity makes the slope at an end the ratio of speeds. Influence
    // 0.25 and speed 50 at an average of 100 put the first inner point at (0.25, 0.125), so the
    // curve starts with half the average speed. The average must not be zero.
    return {left.GetInfluence(),
            1 - right.GetInfluence(),
            0,
            left.GetInfluence() * left.mSpeed / inAverageVelocity,
            1 - right.GetInfluence() * right.mSpeed / inAverageVelocity,
            1};
}
}

double BezierCore::GetBezierValue(double inT, double inP0, double inP1, double inP2, double inP3)
{
    // Repeated interpolation meets the end points and constants exactly, which truncating callers need; the expanded
    // polynomial doesn't.
    const double middle = std::lerp(inP1, inP2, inT);
    return std::lerp(std::lerp(std::lerp(inP0, inP1, inT), middle, inT),
                     std::lerp(middle, std::lerp(inP2, inP3, inT), inT), inT);
}

double BezierCore::GetSingleBezierQuadraticRoot(double inA, double inB, double inC)
{
    // The quadratic is inC at 0 and inA + inB + inC at 1. Past these two checks it changes from
    // negative to positive, so a root lies between; max only catches rounding. Coefficients 1, 1
    // and -1 give 2 / (1 + 2.236), about 0.618.
    if (inC >= 0) return 0;
    if (inA + inB + inC <= 0) return 1;
    const double root = std::sqrt(std::max(inB * inB - 4 * inA * inC, 0.0));
    // Of the two forms of the root, the one whose terms do not cancel.
    return std::clamp(inB < 0 ? (root - inB) / (2 * inA) : -2 * inC / (inB + root), 0.0, 1.0);
}

double BezierUtils::GetBezierTValue(const TickTime& inTarget, const TickTime& inP0, const TickTime& inP1,
                                    const TickTime& inP2, const TickTime& inP3)
{
    // Equal ends would divide by zero below. A target past inP3 needs no check, as GetT answers 1
    // from there on.
    if (inTarget <= inP0 || inP0 == inP3) return 0;
    const TickTime duration = inP3 - inP0;
    return RisingCurve{(inP1 - inP0) / duration, (inP2 - inP0) / duration}.GetT((inTarget - inP0) / duration);
}

double BezierUtils::GetBezier1dDerivFromX(const TickTime& inTime, const TickTime& inT0, double inV0,
                                          const TickTime& inT1, double inV1, const TickTime& inT2, double inV2,
                                          const TickTime& inT3, double inV3)
{
    if (inT0 == inT3) return 0;
    const TickTime duration = inT3 - inT0;
    const RisingCurve curve{(inT1 - inT0) / duration, (inT2 - inT0) / duration, inV0, inV1, inV2, inV3};
    // The curve runs over a fraction of the duration, so dividing by the seconds gives the change
    // per second: a straight rise by 10 over 2 seconds yields 5.
    const double slope = curve.GetSlope((inTime - inT0) / duration) / duration.ToSeconds();
    return std::isfinite(slope) ? slope : 0;
}

double BezierUtils::Get2dTemporalEaseFactor(const PointKeyframe& inLeft, const PointKeyframe& inRight,
                                            double inTimeFraction, double inAverageVelocity)
{
    // Without movement there is no velocity to divide by, and progress simply follows time.
    // Get2dTemporalEaseDeriv answers the matching slope of 1.
    if (inAverageVelocity == 0) return inTimeFraction;
    return std::clamp(GetEaseCurve(inLeft, inRight, inAverageVelocity).GetY(inTimeFraction), 0.0, 1.0);
}

double BezierUtils::Get2dTemporalEaseDeriv(const PointKeyframe& inLeft, const PointKeyframe& inRight,
                                           double inTimeFraction, double inAverageVelocity)
{
    if (inAverageVelocity == 0) return 1;
    const RisingCurve curve = GetEaseCurve(inLeft, inRight, inAverageVelocity);
    const double factor = curve.GetY(inTimeFraction);
    // Get2dTemporalEaseFactor holds the factor at 0 or 1 where the curve overshoots, and a
    // constant has no slope.
    return factor < 0 || factor > 1 ? 0 : curve.GetSlope(inTimeFraction);
}

double GetInterpolationWeight(Ulvo::UInt32 inMode, double inFraction)
{
    // The eased ends take 0.3 of the time each. The factors make parabola and line meet in value
    // and slope: at 0.3, kfInterpolation_EaseIn gives 0.09 * 1.9608 = 0.1765 from one and 0.15 *
    // 1.1765 = 0.1765 from the other. Changing one constant alone breaks the join.
    constexpr double kSlope = 1.1764705882352942, kOneEnd = kSlope / 0.3 * 0.5, kBothEnds = 4.761904761904762 * 0.5;
    const double x = inFraction, rest = 1 - inFraction;
    switch (inMode) {
    case kfInterpolation_Linear:
    case kfInterpolation_Time: return x;
    case kfInterpolation_EaseOut: return x < 0.7 ? x * kSlope : 1 - rest * rest * kOneEnd;
    case kfInterpolation_EaseIn: return x < 0.3 ? x * x * kOneEnd : x < 1 ? (x - 0.15) * kSlope : 1;
    case kfInterpolation_EaseInOut:
        return x < 0.3 ? x * x * kBothEnds : x < 0.7 ? (x - 0.15) * 1.4285714285714286 : 1 - rest * rest * kBothEnds;
    }
    QELCORE_ASSERT(false, "Invalid interpolation mode.");
    qelcore::config::ThrowError(qelcore::config::kInputContractViolation);
}

TemporalHandles GetTemporalHandles(const KeyframeBase& inLeft, const KeyframeBase& inRight)
{
    const TickTime left = inLeft.mPosition, right = inRight.mPosition, duration = right - left;
    // Both handles start on their keyframes with no offset and stay there on a side whose mode
    // ignores the ease.
    TemporalHandles handles{left, 0, right, 0};
    QELCORE_REQUIRE(left < right || !(IsShapedByEase(inLeft) || IsShapedByEase(inRight)));
    if (IsShapedByEase(inLeft)) {
        const TickTime reach = duration * inLeft.mOutgoingEase.GetInfluence();
        handles.mFirstTime = left + reach;
        handles.mFirstOffset = GetHandleOffset(reach, inLeft.mOutgoingEase);
    }
    if (IsShapedByEase(inRight)) {
        const TickTime reach = duration * inRight.mIncomingEase.GetInfluence();
        handles.mSecondTime = right - reach;
        handles.mSecondOffset = GetHandleOffset(reach, inRight.mIncomingEase);
    }
    return handles;
}
}
