/*
 * Checks how a frame rate survives the trip between a floating-point value and its whole count of
 * ticks per frame, and what is built on that. Rates are made from constants, doubles or tick
 * counts and compared with each other, with expected values kept in tables walked by one loop. The
 * time display lookup relies on the same equality, so a rate that is merely close to a constant is
 * a different rate there too. Pixel aspect ratios are checked separately. The tests share no state
 * and can run in any order.
 */
#include <qelmediatypes/MediaTypes.h>
#include <qelmediatypes/PixelAspectRatio.h>
#include <qelmediatypes/TickTime.h>
#include <qelmediatypes/TimeDisplay.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <type_traits>

using namespace qelmediatypes;

TEST(FrameRate, ConstantsStandForTheirRates)
{
    static_assert(sizeof(FrameRate) == 8 && std::is_trivially_copyable_v<FrameRate>);
    const struct {
        FrameRate rate;
        double value;
    } cases[] = {
        {kFrameRate_Video10, 10},
        {kFrameRate_Video12, 12},
        {kFrameRate_Video12_5, 12.5},
        {kFrameRate_Video15, 15},
        {kFrameRate_23976, 24000.0 / 1001},
        {kFrameRate_Film24, 24},
        {kFrameRate_VideoPAL, 25},
        {kFrameRate_VideoNTSC, 30000.0 / 1001},
        {kFrameRate_Video30, 30},
        {kFrameRate_VideoPAL_HD, 50},
        {kFrameRate_VideoNTSC_HD, 60000.0 / 1001},
        {kFrameRate_Video60, 60},
        {kFrameRate_Video100, 100},
        {kFrameRate_Video1000, 1000},
        {kFrameRate_Audio8000, 8000},
        {kFrameRate_Audio11025, 11025},
        {kFrameRate_Audio22050, 22050},
        {kFrameRate_Audio32000, 32000},
        {kFrameRate_Audio44100, 44100},
        {kFrameRate_Audio48000, 48000},
        {kFrameRate_Audio88200, 88200},
        {kFrameRate_Audio96000, 96000},
        {kFrameRate_Audio192000, 192000},
    };
    for (const auto& [rate, value] : cases) {
        EXPECT_DOUBLE_EQ(rate.GetValue(), value);
        EXPECT_EQ(FrameRate(value), rate) << value;
        EXPECT_EQ(FrameRate(rate.GetValue()), rate) << value;
        EXPECT_EQ(FrameRate::Create(rate.GetTicksPerFrame()), rate);
        // kTime_Max is 18018000 seconds, a whole number of frames at each rate in the table:
        // 18018000 * 30000 / 1001 is exactly 540000000. Aligning must therefore leave it alone,
        // and a new rate that does not divide it would fail here.
        EXPECT_EQ(kTime_Max.AlignToFrame(rate), kTime_Max) << value;
        EXPECT_EQ((-kTime_Max).AlignToFrame(rate), kTime_Min) << value;
    }
    // At 254016000000 ticks a second, 30000/1001 gives 8475667200 ticks per frame, while 29.97
    // gives about 8475675676.
    EXPECT_NE(FrameRate(29.97), kFrameRate_VideoNTSC);
    // Rounding to whole ticks absorbs the floating-point error of the arithmetic, so the result
    // equals the constant exactly.
    EXPECT_EQ(FrameRate(kFrameRate_VideoNTSC.GetValue() * 4.0 / 5.0), kFrameRate_23976);
    EXPECT_EQ(FrameRate(kFrameRate_23976.GetValue() * 5 / 4), kFrameRate_VideoNTSC);
}

TEST(FrameRate, WholeNumbersComeBack)
{
    // Many of these rates do not divide a second evenly: 11 gives 23092363636.36 ticks, which has
    // to be cut to a whole count, yet GetValue must return exactly 11.
    for (int samples = 1; samples <= 200000; ++samples) ASSERT_EQ(FrameRate(samples).GetValue(), samples);
    EXPECT_EQ(FrameRate(-60.0).GetValue(), -60.0);
}

TEST(FrameRate, UnusableValues)
{
    const double infinity = std::numeric_limits<double>::infinity();
    for (const double value : {0.0, -0.0, std::nan(""), infinity, -infinity})
        EXPECT_EQ(FrameRate(value), kFrameRate_Zero);
    // The tick count would overflow, so it stops at the highest 64-bit value.
    EXPECT_EQ(FrameRate(1e-300).GetTicksPerFrame(), std::numeric_limits<std::int64_t>::max());
    EXPECT_EQ(kFrameRate_Zero.GetValue(), 0.0);
}

TEST(FrameRate, OrderIsThatOfTheValues)
{
    // Comparing tick counts would reverse this, since the faster rate has the shorter frame:
    // 5292000 ticks against 5760000.
    EXPECT_GT(kFrameRate_Audio48000, kFrameRate_Audio44100);
    EXPECT_GT(kFrameRate_Audio44100, kFrameRate_Video30);
    EXPECT_GT(kFrameRate_Video30, kFrameRate_Zero);
    EXPECT_LT(FrameRate(-1.0), kFrameRate_Zero);
}

TEST(TimeDisplay, FollowsTheFrameRate)
{
    const struct {
        FrameRate rate;
        int display, dropFrameDisplay;
    } cases[] = {
        {kFrameRate_23976, 110, 110},        {kFrameRate_Film24, 100, 100},     {kFrameRate_VideoPAL, 101, 101},
        {kFrameRate_VideoNTSC, 103, 102},    {kFrameRate_Video30, 104, 104},    {kFrameRate_VideoPAL_HD, 105, 105},
        {kFrameRate_VideoNTSC_HD, 107, 106}, {kFrameRate_Video60, 108, 108},    {kFrameRate_Audio22050, 200, 200},
        {kFrameRate_Audio32000, 200, 200},   {kFrameRate_Audio44100, 200, 200}, {kFrameRate_Audio48000, 200, 200},
        {kFrameRate_Audio88200, 200, 200},   {kFrameRate_Audio96000, 200, 200}, {kFrameRate_Audio192000, 200, 200},
        {kFrameRate_Audio8000, 999, 999},    {kFrameRate_Audio11025, 999, 999}, {kFrameRate_Zero, 999, 999},
        {FrameRate(29.97), 999, 999},
    };
    // The drop-frame flag changes the answer for just the two NTSC rates in the table.
    for (const auto& [rate, display, dropFrameDisplay] : cases) {
        EXPECT_EQ(TimeDisplayFromFrameRate(rate, false), display) << rate.GetValue();
        EXPECT_EQ(TimeDisplayFromFrameRate(rate, true), dropFrameDisplay) << rate.GetValue();
    }
}

TEST(PixelAspectRatio, IsKeptAsGiven)
{
    static_assert(sizeof(PixelAspectRatio) == 8 && sizeof(AudioChannelDescription) == 4);
    // Terms are not reduced, so equal quotients still compare unequal.
    EXPECT_NE(PixelAspectRatio(10, 11), PixelAspectRatio(20, 22));
    EXPECT_DOUBLE_EQ(PixelAspectRatio(948, 1000).GetValue(), 0.948);
    // A zero denominator yields 1.0 instead of a division by zero.
    for (const PixelAspectRatio ratio : {kPixelAspectRatio_Unknown, kPixelAspectRatio_Any, PixelAspectRatio(1, 0)})
        EXPECT_EQ(ratio.GetValue(), 1.0);
}
