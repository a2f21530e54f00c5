/*
 * Checks the linear mapping between two time lines: origin plus speed times time, held within a
 * lower and an upper bound, together with its inverse. The special times, exact ticks at plain
 * speeds, and a speed of 0 each have their own expectations.
 */
#include <Zephyrbase/TimeTransform.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace qelmediatypes;

TEST(TimeTransform, MapsBothWays)
{
    // Forwards 10 - 2 * 1 = 8, and backwards (8 - 10) / -2 = 1.
    const ZB::ITimeTransformRef backwards = ZB::CreateTimeTransform(TickTime(10.0), -2, -kTime_Max, kTime_Max);
    EXPECT_EQ(backwards->TransformTime(TickTime(1.0), false), TickTime(8.0));
    EXPECT_EQ(backwards->InverseTransformTime(TickTime(8.0), false), TickTime(1.0));
    // The greatest time stands for no limit: it keeps its size and just takes the sign of the
    // speed.
    EXPECT_EQ(backwards->TransformTime(kTime_Max, false), -kTime_Max);
    EXPECT_EQ(backwards->InverseTransformTime(kTime_Max, false), -kTime_Max);

    const ZB::ITimeTransformRef limited = ZB::CreateTimeTransform(TickTime(10.0), 0.5, TickTime(9.0), TickTime(12.0));
    // 10 - 30 = -20 is raised to the lower bound 9, and 10 + 30 = 40 is cut to 12.
    EXPECT_EQ(limited->TransformTime(TickTime(-60.0), false), TickTime(9.0));
    EXPECT_EQ(limited->TransformTime(TickTime(60.0), false), TickTime(12.0));
    EXPECT_EQ(limited->TransformTime(-kTime_Max, false), TickTime(9.0));
    // An invalid time passes through and is not pulled into the bounds.
    EXPECT_EQ(limited->TransformTime(kTime_Invalid, false), kTime_Invalid);
    EXPECT_EQ(limited->GetLowerTimeBound(TickTime()), TickTime(9.0));
    EXPECT_EQ(limited->GetUpperTimeBound(TickTime()), TickTime(12.0));
    const ZB::ITimeTransformDataRef data(limited);
    ASSERT_TRUE(data);
    EXPECT_EQ(data->GetSpeed(), 0.5);
    EXPECT_EQ(data->GetOrigin(), TickTime(10.0));
}

TEST(TimeTransform, PlainSpeedsKeepEveryTick)
{
    // This many ticks exceed what a double holds exactly, so a calculation in floating point would
    // lose the single added tick.
    const TickTime odd = TickTime(100000.0) + TickTime::TicksToTime(1);
    for (const double speed : {1.0, -1.0}) {
        const ZB::ITimeTransformRef transform =
            ZB::CreateTimeTransform(TickTime::TicksToTime(3), speed, -kTime_Max, kTime_Max);
        const TickTime mapped = transform->TransformTime(odd, false);
        EXPECT_EQ(mapped, TickTime::TicksToTime(3) + (speed > 0 ? odd : -odd));
        EXPECT_EQ(transform->InverseTransformTime(mapped, false), odd);
    }
}

TEST(TimeTransform, StandsStill)
{
    TestReports reports;
    const ZB::ITimeTransformRef still = ZB::CreateTimeTransform(TickTime(10.0), 0, -kTime_Max, kTime_Max);
    // At speed 0 even the greatest time maps to the origin, without a report.
    EXPECT_EQ(still->TransformTime(kTime_Max, false), TickTime(10.0));
    EXPECT_EQ(reports.Take(), std::vector<std::string>());
    // Standing still has no inverse, so the result is zero and a report.
    EXPECT_EQ(still->InverseTransformTime(TickTime(10.0), false), kTime_Zero);
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"assertion mSpeed != 0: "});
}
