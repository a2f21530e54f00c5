/*
 * Pins down the arithmetic of times held as 64-bit tick counts, with 254016000000 ticks to the
 * second. Times are made from seconds, from frames at a rate or from raw ticks, pass through the
 * operators and frame conversions, and are compared as exact tick counts. Three rules run through
 * the tests: frame conversion cuts toward zero, results beyond the range stop at its ends, and an
 * invalid time stays invalid through arithmetic. Two local helpers build other roundings from the
 * cutting one, which shows that it is enough to derive them. Random inputs use a fixed seed, so a
 * failure can be repeated.
 */
#include <qelmediatypes/TickTime.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <type_traits>

using namespace qelmediatypes;

namespace {

// The range is symmetric, from -kHighest to kHighest; the one 64-bit value below it is left for
// kTime_Invalid.
constexpr std::int64_t kHighest = std::numeric_limits<std::int64_t>::max();

// The two roundings that the model builds on AlignToFrame.
TickTime Nearest(TickTime inTime, FrameRate inRate)
{
    const TickTime half = TickTime(1, inRate) / 2;
    // Half a frame is added away from zero before the cut, so ties move outward: 10.5 frames
    // become 11 and -0.5 becomes -1.
    return (inTime < kTime_Zero ? inTime - half : inTime + half).AlignToFrame(inRate);
}

TickTime Outward(TickTime inTime, FrameRate inRate)
{
    const TickTime aligned = inTime.AlignToFrame(inRate);
    // The sign comes from inTime because the aligned time may already be zero: -0.4 frames align
    // to 0 and must still go to -1. A time on a frame boundary is returned as it is.
    return aligned == inTime ? inTime : aligned.AddFrames(inTime < kTime_Zero ? -1 : 1, inRate);
}

}

TEST(TickTime, WorkedValues)
{
    static_assert(sizeof(TickTime) == 8 && std::is_trivially_copyable_v<TickTime>);
    const struct {
        TickTime time;
        std::int64_t ticks;
    } cases[] = {
        {TickTime(1), 254016000000},
        {TickTime(0.3), 76204800000},
        {TickTime(0.01), 2540160000},
        {TickTime(0.0001), 25401600},
        {TickTime(1.0416666666666666e-05), 2646000},
        {TickTime(-1000.0), -254016000000000},
        {TickTime(300, kFrameRate_VideoNTSC), 2542700160000},
        {TickTime(10.01), 2542700160000},
        {TickTime(960000, kFrameRate_Audio48000), 5080320000000},
        {TickTime(1, FrameRate(30.0)), 8467200000},
        {TickTime(1600, kFrameRate_Audio48000), 8467200000},
        {TickTime(10.0) * 30.0 / 25.0, TickTime(12.0).GetTicks()},
        {TickTime(12.0) * 4 / 5, TickTime(9.6).GetTicks()},
        {TickTime(4294967295, kFrameRate_VideoNTSC), kHighest},
        {kTime_Max / TickTime(1.0) == 18018000.0 ? TickTime(18018000.0) : kTime_Zero, 4576860288000000000},
    };
    // The row built with 4294967295 NTSC frames would need about 3.6e19 ticks, so it expects
    // kHighest. In the last row, dividing one time by another gives a plain number; a wrong
    // quotient turns the row into kTime_Zero and fails it.
    for (const auto& [time, ticks] : cases) EXPECT_EQ(time.GetTicks(), ticks);

    EXPECT_EQ(TickTime(0.01).ToFrame32(kFrameRate_Audio44100), 441);
    EXPECT_EQ(TickTime(0.01).ToFrame32(kFrameRate_Audio48000), 480);
    // Half a second is 12.5 PAL frames, cut to 12.
    EXPECT_EQ((TickTime(1.0) / 2).ToFrame64(kFrameRate_VideoPAL), 12);
    // A million seconds is 48000000000 samples, so the 32-bit result is held at its limit instead
    // of wrapping.
    EXPECT_EQ(TickTime(1e6).ToFrame32(kFrameRate_Audio48000), 2147483647);
    EXPECT_EQ(TickTime(-1e6).ToFrame32(kFrameRate_Audio48000), -2147483647 - 1);
    EXPECT_EQ(Nearest(TickTime(0.51), kFrameRate_Video30).ToFrame64(kFrameRate_Video30), 15);
}

TEST(TickTime, FramesAreCutTowardZero)
{
    const FrameRate rate = kFrameRate_VideoPAL;
    const struct {
        double frames;
        std::int64_t cut, nearest, outward;
    } cases[] = {{0.4, 0, 0, 1},    {0.5, 0, 1, 1},    {1, 1, 1, 1},     {10.5, 10, 11, 11},    {-0.4, 0, 0, -1},
                 {-0.5, 0, -1, -1}, {-0.6, 0, -1, -1}, {-1, -1, -1, -1}, {-10.5, -10, -11, -11}};
    for (const auto& expected : cases) {
        const TickTime time = TickTime(1, rate) * expected.frames;
        EXPECT_EQ(time.ToFrame64(rate), expected.cut) << expected.frames;
        EXPECT_EQ(time.AlignToFrame(rate), TickTime(expected.cut, rate)) << expected.frames;
        EXPECT_EQ(Nearest(time, rate), TickTime(expected.nearest, rate)) << expected.frames;
        EXPECT_EQ(Outward(time, rate), TickTime(expected.outward, rate)) << expected.frames;
    }
    // One tick short of frame 7 still belongs to frame 6; rounding here would show a frame before
    // it starts.
    EXPECT_EQ((TickTime(7, rate) - TickTime::TicksToTime(1)).ToFrame64(rate), 6);
    EXPECT_EQ(TickTime(0.5).ToFrame64(FrameRate(-60.0)), -30);

    const TickTime time(1.234);
    // With the zero rate there is no frame length to divide by: frame counts become zero, while
    // aligning and adding frames leave the time unchanged.
    EXPECT_EQ(TickTime(5, kFrameRate_Zero), kTime_Zero);
    EXPECT_EQ(time.ToFrame64(kFrameRate_Zero), 0);
    EXPECT_EQ(time.AlignToFrame(kFrameRate_Zero), time);
    EXPECT_EQ(time.AddFrames(5, kFrameRate_Zero), time);
}

TEST(TickTime, ResultsAreHeldToTheRange)
{
    const TickTime highest = TickTime::TicksToTime(kHighest);
    const double infinity = std::numeric_limits<double>::infinity();
    EXPECT_EQ(TickTime(1.7e308), highest);
    EXPECT_EQ(TickTime(-infinity), -highest);
    EXPECT_EQ(TickTime(1.0) / 0.0, highest);
    EXPECT_EQ(TickTime(-1.0) / 0.0, -highest);
    // The factor is unsigned and must not be read as -1, which would give a negative time.
    EXPECT_EQ(kTime_Max * std::numeric_limits<std::uint64_t>::max(), highest);
    EXPECT_EQ(kTime_Min * 3, -highest);
    EXPECT_EQ(highest + highest, highest);
    EXPECT_EQ(-highest - highest, -highest);

    // Between the open ends sums are exact, so that an offset can be taken off again.
    EXPECT_EQ(kTime_Max + kTime_Max - kTime_Max, kTime_Max);
    // Twice kTime_Min is -9153720576000000000 ticks, still above -kHighest, so nothing is cut off
    // before the subtraction.
    EXPECT_EQ(kTime_Min + kTime_Min - kTime_Min, kTime_Min);
    EXPECT_EQ(kTime_Min, -kTime_Max);
}

TEST(TickTime, NothingIsMadeOfAnInvalidTime)
{
    const TickTime one(1.0);
    TickTime sum = kTime_Invalid;
    sum += one;
    // Negation needs its own care, as the lowest 64-bit value has no positive counterpart. Zero
    // divided by 0.0 is not a number and so gives an invalid time, unlike one second divided by
    // 0.0, which gives the highest.
    for (const TickTime time :
         {sum, one + kTime_Invalid, kTime_Invalid - one, one - kTime_Invalid, -kTime_Invalid, kTime_Invalid * 2,
          kTime_Invalid / 2, kTime_Invalid * 0.5, kTime_Invalid / 0.5, kTime_Invalid.AlignToFrame(kFrameRate_Film24),
          kTime_Invalid.AddFrames(1, kFrameRate_Film24), TickTime(std::nan("")), kTime_Zero / 0.0,
          one * std::nan("")}) {
        EXPECT_EQ(time, kTime_Invalid);
    }
    EXPECT_EQ(kTime_Invalid.ToFrame64(kFrameRate_Film24), 0);
    EXPECT_LT(kTime_Invalid, TickTime::TicksToTime(-kHighest));
}

TEST(TickTime, WholeFactorsCutAndFloatingOnesRound)
{
    const TickTime three = TickTime::TicksToTime(3);
    EXPECT_EQ((three / 2).GetTicks(), 1);
    EXPECT_EQ((-three / 2).GetTicks(), -1);
    // 1.5 ticks round to 2 with a floating divisor, where the whole divisor above cuts to 1.
    EXPECT_EQ((three / 2.0).GetTicks(), 2);
    EXPECT_EQ((-three / 2.0f).GetTicks(), -2);
    EXPECT_EQ((three * 2u).GetTicks(), 6);

    std::mt19937_64 random(1);
    for (int i = 0; i < 10000; ++i) {
        // Halving keeps the value clear of kTime_Invalid. Many of these counts need more than the
        // 53 bits of a double, so multiplying by 1.0 must not pass the ticks through one.
        const TickTime time = TickTime::TicksToTime(static_cast<std::int64_t>(random()) / 2);
        ASSERT_EQ(time * 1.0, time);
    }
    EXPECT_EQ(TickTime::TicksToTime(kHighest) * 1.0, TickTime::TicksToTime(kHighest));
}

TEST(TickTime, SecondsGiveTheTimeBack)
{
    const struct {
        double hours;
        std::int64_t error;
    } cases[] = {{4.9, 0}, {12, 2}, {24, 4}};
    std::mt19937_64 random(1);
    // Neighbouring doubles just below 4.9 hours lie 2^-38 seconds apart, about 0.92 ticks, so
    // rounding finds the original tick. From 32768 seconds the gap is about 1.85 ticks and from
    // 65536 about 3.7, hence the growing tolerance.
    for (const auto& [hours, error] : cases) {
        std::uniform_int_distribution<std::int64_t> ticks(0, TickTime(hours * 3600).GetTicks());
        for (int i = 0; i < 10000; ++i) {
            const TickTime time = TickTime::TicksToTime(ticks(random));
            ASSERT_LE(std::abs((TickTime(time.ToSeconds()) - time).GetTicks()), error);
        }
    }
}
