/*
 * Checks the numeric side of keyframe interpolation: fixed easing weights, cubic Bezier
 * evaluation, and the search for the curve parameter that belongs to a time. Slopes, handles of
 * scalar segments and easing along point paths build on these. The samples favour ends, crossing
 * handles and zero durations, where rounding or division could spoil a result. Many checks feed
 * one function's result into another, so an error in the parameter search also shows in the slope
 * tests.
 */
#include <Zephyrbase/Interpolation.h>
#include <cmath>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace ZB::BezierCore;
using namespace ZB::BezierUtils;
using qelmediatypes::TickTime;

TEST(Interpolation, Weights)
{
    EXPECT_DOUBLE_EQ(ZB::GetInterpolationWeight(0, 0.3), 0.3);
    // Modes 1 and 2 mirror each other: 14/17 at 0.7 against 1 - 14/17 = 3/17 at 0.3.
    EXPECT_DOUBLE_EQ(ZB::GetInterpolationWeight(1, 0.7), 0.8235294117647058);
    EXPECT_DOUBLE_EQ(ZB::GetInterpolationWeight(2, 0.3), 0.17647058823529413);
    EXPECT_DOUBLE_EQ(ZB::GetInterpolationWeight(3, 0.3), 0.21428571428571427);
    EXPECT_DOUBLE_EQ(ZB::GetInterpolationWeight(3, 0.5), 0.5);
    // Mode 6 is valid although 4 is refused below, so valid modes are not one unbroken range.
    for (const Ulvo::UInt32 mode : {0, 1, 2, 3, 6}) {
        EXPECT_EQ(ZB::GetInterpolationWeight(mode, 0), 0) << mode;
        EXPECT_EQ(ZB::GetInterpolationWeight(mode, 1), 1) << mode;
        for (const double joint : {0.3, 0.7}) // no jump between the pieces
            EXPECT_NEAR(ZB::GetInterpolationWeight(mode, joint - 1e-12), ZB::GetInterpolationWeight(mode, joint), 1e-11)
                << mode;
    }
    TestReports reports;
    EXPECT_THROW(ZB::GetInterpolationWeight(4, 0.5), qelcore::config::Error);
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"assertion false: Invalid interpolation mode."});
}

TEST(Interpolation, BezierValueMeetsItsEndsAndConstants)
{
    // The step is a power of two, so t reaches 1 without rounding error. Four equal points must
    // give exactly 10, hence no tolerance.
    for (double t = 0; t <= 1; t += 1.0 / 1024) ASSERT_EQ(GetBezierValue(t, 10, 10, 10, 10), 10) << t;
    EXPECT_EQ(GetBezierValue(0, 0.1, 5, 7, 0.3), 0.1);
    EXPECT_EQ(GetBezierValue(1, 0.1, 5, 7, 0.3), 0.3);
    // At 0.5 the points weigh 1, 3, 3 and 1 eighths: (0 + 3 + 6 + 5) / 8 = 1.75.
    EXPECT_DOUBLE_EQ(GetBezierValue(0.5, 0, 1, 2, 5), 1.75);
}

TEST(Interpolation, BezierTimeIsFoundForAllShapes)
{
    const TickTime start(7.0), duration(100.0), end = start + duration;
    // The handles are fractions of the duration. While both stay within 0 and 1, time never runs
    // backwards along the curve, so each x can be reached even when they cross.
    for (double first = 0; first <= 1; first += 0.125)
        for (double second = 0; second <= 1; second += 0.125) // they may cross
            for (double x = 0; x <= 1; x += 1.0 / 64) {
                // The parameter found is put back into the same curve scaled to 0..1, which must
                // return x.
                const double t = GetBezierTValue(start + duration * x, start, start + duration * first,
                                                 start + duration * second, end);
                ASSERT_NEAR(GetBezierValue(t, 0, first, second, 1), x, 1e-15) << first << ' ' << second;
            }
    // Times outside the segment are held at its ends, and a segment without duration gives 0.
    EXPECT_EQ(GetBezierTValue(TickTime(6.0), start, start, end, end), 0);
    EXPECT_EQ(GetBezierTValue(TickTime(108.0), start, start, end, end), 1);
    EXPECT_EQ(GetBezierTValue(start, start, start, start, start), 0);
}

TEST(Interpolation, SlopesAreFinite)
{
    const TickTime start(10.0), end(12.0);
    // From 1 to 5 in two seconds is a slope of 2. With the handles lying on the ends, the
    // parameter does not move evenly with time, yet the slope must stay constant.
    for (const double seconds : {10.0, 10.5, 12.0}) // no influence: a straight line
        EXPECT_NEAR(GetBezier1dDerivFromX(TickTime(seconds), start, 1, start, 1, end, 5, end, 5), 2, 1e-5) << seconds;
    // Eased: compared with the difference quotient
    const TickTime first(10.5), second(11.0);
    // Goes from time to parameter to value, giving an independent curve for the difference
    // quotient.
    const auto getValue = [&](double s) {
        return GetBezierValue(GetBezierTValue(TickTime(s), start, first, second, end), 1, 2, 2, 5);
    };
    EXPECT_NEAR(GetBezier1dDerivFromX(TickTime(11.3), start, 1, first, 2, second, 2, end, 5),
                (getValue(11.30001) - getValue(11.29999)) / 2e-5, 1e-6);
    // Vertical in the middle, and no duration at all
    EXPECT_GT(GetBezier1dDerivFromX(TickTime(11.0), start, 0, end, 0, start, 5, end, 5), 1000);
    EXPECT_TRUE(std::isfinite(GetBezier1dDerivFromX(TickTime(11.0), start, 0, end, 0, start, 5, end, 5)));
    EXPECT_EQ(GetBezier1dDerivFromX(start, start, 0, start, 0, start, 5, start, 5), 0);
}

TEST(Interpolation, QuadraticRoot)
{
    // The arguments are a, b and c of a*t*t + b*t + c. With a = 0 the equation is linear, and
    // dividing by a would fail.
    EXPECT_DOUBLE_EQ(GetSingleBezierQuadraticRoot(0, 2, -1), 0.5);
    EXPECT_DOUBLE_EQ(GetSingleBezierQuadraticRoot(1, 0, -0.25), 0.5);
    // Of the roots 0.5 and 1.5, the one within 0..1 is wanted; the next case has 0.5 and -0.25.
    EXPECT_DOUBLE_EQ(GetSingleBezierQuadraticRoot(-1, 2, -0.75), 0.5);
    EXPECT_DOUBLE_EQ(GetSingleBezierQuadraticRoot(4, -1, -0.5), 0.5);
    EXPECT_EQ(GetSingleBezierQuadraticRoot(1, 1, 0), 0);
    // The positive root is about 1.30 and is limited to 1.
    EXPECT_EQ(GetSingleBezierQuadraticRoot(1, 1, -3), 1);
}

TEST(Interpolation, HandlesOfScalarSegments)
{
    ZB::Keyframe<double> left(TickTime(1.0)), right(TickTime(3.0));
    left.mOutgoingEase.SetInfluence(0.25);
    left.mOutgoingEase.mSpeed = 4;
    right.mIncomingEase.SetInfluence(0.5);
    right.mIncomingEase.mSpeed = 3;
    right.mTemporalMode = ZB::kfInterpolation_Bezier;
    const ZB::TemporalHandles eased = GetTemporalHandles(left, right);
    // Influence takes a share of the two seconds: 0.25 puts the handle 0.5 s after the start,
    // where speed 4 gives an offset of 2. On the other side 0.5 means 1 s before the end, and
    // speed 3 gives 3.
    EXPECT_EQ(eased.mFirstTime, TickTime(1.5));
    EXPECT_DOUBLE_EQ(eased.mFirstOffset, 2);
    EXPECT_EQ(eased.mSecondTime, TickTime(2.0));
    EXPECT_DOUBLE_EQ(eased.mSecondOffset, 3);

    // These modes ignore the eases set above, so both handles fall back onto their keyframes.
    left.mTemporalMode = ZB::kfInterpolation_EaseIn;
    right.mTemporalMode = ZB::kfInterpolation_Hold;
    const ZB::TemporalHandles plain = GetTemporalHandles(left, right);
    EXPECT_EQ(plain.mFirstTime, left.mPosition);
    EXPECT_EQ(plain.mFirstOffset, 0);
    EXPECT_EQ(plain.mSecondTime, right.mPosition);
    EXPECT_EQ(plain.mSecondOffset, 0);
}

TEST(Interpolation, EaseAlongPaths)
{
    ZB::PointKeyframe left(TickTime(0.0)), right(TickTime(2.0), {6, 0});
    // The path of 6 units in two seconds has this average velocity.
    const double velocity = 3;
    for (double x = 0; x <= 1; x += 0.125) {
        EXPECT_NEAR(Get2dTemporalEaseFactor(left, right, x, velocity), x, 1e-15);
        EXPECT_NEAR(Get2dTemporalEaseDeriv(left, right, x, velocity), 1, 1e-6) << x;
        // A velocity of 0 would be a divisor of no use, so progress then simply follows time.
        EXPECT_EQ(Get2dTemporalEaseFactor(left, right, x, 0), x);
        EXPECT_EQ(Get2dTemporalEaseDeriv(left, right, x, 0), 1);
    }

    // The first handle lies at half the time with no progress. The second lies at three quarters
    // of the time and half the way, as 6 units per second over the last 0.5 s cover 3 of the 6
    // units. Progress at half time therefore lags.
    left.mOutgoingEase.SetInfluence(0.5); // starts at rest and ends at twice the average
    right.mIncomingEase.SetInfluence(0.25);
    right.mIncomingEase.mSpeed = 6;
    EXPECT_NEAR(Get2dTemporalEaseDeriv(left, right, 0, velocity), 0, 1e-12);
    EXPECT_NEAR(Get2dTemporalEaseDeriv(left, right, 1, velocity), 2, 1e-12);
    EXPECT_LT(Get2dTemporalEaseFactor(left, right, 0.5, velocity), 0.4);

    left.mOutgoingEase.mSpeed = -3; // backwards first: held at the start
    EXPECT_EQ(Get2dTemporalEaseFactor(left, right, 0.1, velocity), 0);
    // While the factor is held at 0 nothing moves, so the slope must be 0 too.
    EXPECT_EQ(Get2dTemporalEaseDeriv(left, right, 0.1, velocity), 0);
    left.mTemporalMode = ZB::kfInterpolation_EaseOut; // its ease has no say
    EXPECT_GT(Get2dTemporalEaseFactor(left, right, 0.1, velocity), 0);
}
