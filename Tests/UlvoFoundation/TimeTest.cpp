/*
 * Checks the conversion between times and timecode text in both directions, and the arithmetic of
 * calendar dates. Tables give known labels and typed input, while a loop over many frames shows
 * that writing and reading undo each other. Extreme input must end at a limit, at zero or at the
 * default date instead of overflowing.
 */
#include <UlvoFoundation/Time.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <limits>
#include <qelcore/TestReports.h>
#include <tuple>

namespace {

using namespace qelmediatypes;
using Ulvo::Date;
using Ulvo::Timecode;

std::string Show(std::int64_t inFrame, FrameRate inRate, TimeDisplay inDisplay)
{
    return Ulvo::MakeStdString(Timecode(TickTime(inFrame, inRate), inRate, inDisplay).GetString());
}

TEST(Timecode, LabelsFrames)
{
    // Drop-frame counting at 29.97 leaves out labels 00 and 01 at the start of each minute except
    // every tenth. So frame 1800 is labelled ;02, and ten minutes take 10 * 1800 - 9 * 2 = 17982
    // frames. At 59.94 four labels are left out. A negative time is labelled like the positive one
    // with a sign in front, hours run on past 99, and a rate of zero gives a zero label.
    const struct {
        std::int64_t frame;
        FrameRate rate;
        TimeDisplay display;
        const char* text;
    } cases[] = {
        {1799, kFrameRate_VideoNTSC, kTimeDisplay_2997DropTimecode, "00:00:59;29"},
        {1800, kFrameRate_VideoNTSC, kTimeDisplay_2997DropTimecode, "00:01:00;02"},
        {17982, kFrameRate_VideoNTSC, kTimeDisplay_2997DropTimecode, "00:10:00;00"},
        {-1800, kFrameRate_VideoNTSC, kTimeDisplay_2997DropTimecode, "-00:01:00;02"},
        {3600, kFrameRate_VideoNTSC_HD, kTimeDisplay_5994DropTimecode, "00:01:00;04"},
        {1800, kFrameRate_VideoNTSC, kTimeDisplay_2997NonDropTimecode, "00:01:00:00"},
        {100 * 3600 * 25 + 24, kFrameRate_VideoPAL, kTimeDisplay_25Timecode, "100:00:00:24"},
        {86399, kFrameRate_23976, kTimeDisplay_23976Timecode, "00:59:59:23"},
        {-48000, kFrameRate_Audio48000, kTimeDisplay_AudioSamplesTimecode, "-48000"},
        {7, kFrameRate_Zero, kTimeDisplay_25Timecode, "00:00:00:00"},
    };
    for (const auto& [frame, rate, display, text] : cases) EXPECT_EQ(Show(frame, rate, display), text);
}

TEST(Timecode, EveryTextGivesItsFrameBack)
{
    const std::tuple<FrameRate, TimeDisplay> counts[] = {
        {kFrameRate_VideoNTSC, kTimeDisplay_2997DropTimecode}, {kFrameRate_VideoNTSC_HD, kTimeDisplay_5994DropTimecode},
        {kFrameRate_23976, kTimeDisplay_23976Timecode},        {kFrameRate_VideoPAL, kTimeDisplay_25Timecode},
        {kFrameRate_Audio48000, kTimeDisplay_Frames},
    };
    for (const auto& [rate, display] : counts) {
        // At 29.97 this range runs to about 22 minutes on both sides of zero, so it crosses
        // minutes that leave out labels as well as the tenth and twentieth, which don't.
        for (std::int64_t frame = -40000; frame <= 40000; ++frame) {
            const TickTime time(frame, rate);
            ASSERT_EQ(Timecode::StringToTime(Timecode(time, rate, display).GetString(), rate, display), time)
                << frame << " at display " << display;
        }
        // The largest time must come back exactly as well, although it is far outside the range of
        // the loop.
        EXPECT_EQ(Timecode::StringToTime(Timecode(kTime_Max, rate, display).GetString(), rate, display), kTime_Max);
    }
}

TEST(Timecode, ReadsWhatPeopleType)
{
    // Fields count from the right, with frames last: -2:15 is -(2 * 30 + 15) = -75. Several
    // separators are accepted, one at the end adds no field, and reading stops at a character that
    // fits nowhere, so "5 6" gives 5. Text without a number gives zero.
    const struct {
        const char16_t* text;
        TimeDisplay display;
        std::int64_t frame;
    } cases[] = {
        {u"1:2:3:4", kTimeDisplay_30Timecode, ((60 + 2) * 60 + 3) * 30 + 4},
        {u"1.2,3;4:5", kTimeDisplay_30Timecode, ((60 + 2) * 60 + 3) * 30 + 4},
        {u"-2:15", kTimeDisplay_30Timecode, -75},
        {u"95", kTimeDisplay_30Timecode, 95},
        {u"10:", kTimeDisplay_30Timecode, 10},
        {u"5 6", kTimeDisplay_30Timecode, 5},
        {u"0:1:0:0", kTimeDisplay_2997DropTimecode, 1800}, // a label that is left out
        {u"0:1:0:1", kTimeDisplay_2997DropTimecode, 1800},
        {u"0:1:0:2", kTimeDisplay_2997DropTimecode, 1800},
        {u"", kTimeDisplay_30Timecode, 0},
        {u"-", kTimeDisplay_30Timecode, 0},
        {u"abc", kTimeDisplay_30Timecode, 0},
    };
    for (const auto& [text, display, frame] : cases)
        EXPECT_EQ(Timecode::StringToTime(text, kFrameRate_VideoNTSC, display), TickTime(frame, kFrameRate_VideoNTSC))
            << Ulvo::MakeStdString(text);

    // Both the single numbers and their sum are too large for 64 bits, so reading has to saturate
    // instead of wrapping around.
    const std::u16string huge = u"99999999999999999999999:99999999999999999999999:9:9";
    for (const TimeDisplay display : {kTimeDisplay_30Timecode, kTimeDisplay_5994DropTimecode, kTimeDisplay_None}) {
        EXPECT_EQ(Timecode::StringToTime(huge, kFrameRate_VideoNTSC, display).GetTicks(),
                  std::numeric_limits<std::int64_t>::max());
        EXPECT_EQ(Timecode::StringToTime(huge, FrameRate::Create(1), display).GetTicks(),
                  std::numeric_limits<std::int64_t>::max());
        // A rate of zero wins over the size of the number.
        EXPECT_EQ(Timecode::StringToTime(huge, kFrameRate_Zero, display), kTime_Zero);
    }
}

TEST(Date, RunsOverAndRefusesFarYears)
{
    // Days and months out of range carry over: month 14 of 1999 is February 2000. Day 0 of month 0
    // in 2000 steps back to December 1999 and then to the day before its first, November 30.
    const struct {
        Date date;
        int year, month, day;
    } cases[] = {
        {{}, 1970, 1, 1},
        {{29, 2, 2024}, 2024, 2, 29},
        {{31, 4, 2023}, 2023, 5, 1},
        {{1, 14, 1999}, 2000, 2, 1},
        {{0, 0, 2000}, 1999, 11, 30},
        {{1, 1, -4}, -4, 1, 1},
        {{31, 12, 32767}, 32767, 12, 31},
    };
    for (const auto& [date, year, month, day] : cases) {
        EXPECT_EQ(date.GetYear(), year);
        EXPECT_EQ(date.GetMonth(), month);
        EXPECT_EQ(date.GetDay(), day);
    }
    TestReports reports;
    for (const int year : {32768, -32768, std::numeric_limits<int>::max(), std::numeric_limits<int>::min()})
        EXPECT_EQ(Date(1, 1, year), Date());
    // The year itself is in range, but the extra day carries into 32768, so the limit has to apply
    // after the carry.
    EXPECT_EQ(Date(32, 12, 32767), Date());
    // One report for each of the four years above and one for the day that runs over.
    EXPECT_THAT(reports.Take(),
                testing::AllOf(testing::SizeIs(5), testing::Each(testing::StartsWith("assertion mTime != -1"))));
}

}
