/*
 * Converts calendar dates to days and frame numbers to timecode text and back. Date accepts days
 * and months beyond their usual range and carries them over. Timecode stores a plain frame number;
 * GetCounting tells GetString and StringToTime how many labels a second has and how many a
 * drop-frame minute leaves out, so both must use the same rule to undo each other. Texts that are
 * too large are clamped, not wrapped.
 */
#include <UlvoFoundation/Time.h>
#include <algorithm>
#include <qelcore/Debug.h>
#include <qelcore/String.h>
#include <vector>

namespace Ulvo {

namespace {

__extension__ using Wide = __int128; // no text overflows it

// How a time display counts frames. Drop frame leaves out labels, never frames: the first ones of each minute that is
// no multiple of ten.
struct Counting {
    SInt64 framesPerSecond = 0; // 0: the display is a plain frame number
    SInt64 dropped = 0;         // labels that such a minute leaves out
};

Counting GetCounting(qelmediatypes::TimeDisplay inDisplay)
{
    switch (inDisplay) {
    case qelmediatypes::kTimeDisplay_24Timecode:
    case qelmediatypes::kTimeDisplay_23976Timecode: return {24, 0};
    case qelmediatypes::kTimeDisplay_25Timecode: return {25, 0};
    case qelmediatypes::kTimeDisplay_2997DropTimecode: return {30, 2};
    case qelmediatypes::kTimeDisplay_2997NonDropTimecode:
    case qelmediatypes::kTimeDisplay_30Timecode: return {30, 0};
    case qelmediatypes::kTimeDisplay_50Timecode: return {50, 0};
    case qelmediatypes::kTimeDisplay_5994DropTimecode: return {60, 4};
    case qelmediatypes::kTimeDisplay_5994NonDropTimecode:
    case qelmediatypes::kTimeDisplay_60Timecode: return {60, 0};
    default: return {};
    }
}

// Pads but never cuts: 5 gives "05" and 120 hours stay "120".
UTF16String TwoDigits(UInt64 inNumber)
{
    return (inNumber < 10 ? u"0" : u"") + qelcore::utility::NumberToString(inNumber);
}

// Up to four numbers with a separator between each two; the first other character ends the text.
std::vector<SInt64> ReadNumbers(std::u16string_view inText)
{
    const auto isDigit = [](char16_t inUnit) { return u'0' <= inUnit && inUnit <= u'9'; };
    std::vector<SInt64> numbers;
    for (auto unit = inText.begin(); numbers.size() < 4 && unit != inText.end() && isDigit(*unit); ++unit) {
        Wide number = 0;
        // Clamping after each digit keeps the next multiplication by ten far inside the range of
        // Wide, however long the text is.
        for (; unit != inText.end() && isDigit(*unit); ++unit)
            number = std::min<Wide>(number * 10 + (*unit - u'0'), Limits<SInt64>::Max());
        numbers.push_back(static_cast<SInt64>(number));
        // Otherwise unit stands on a separator, which the ++ of the outer loop skips. A second
        // separator then ends the text: "1::2" gives only 1.
        if (unit == inText.end() || std::u16string_view(u":;.,").find(*unit) == std::u16string_view::npos) break;
    }
    return numbers;
}

}

Date::Date(UInt16 inDay, UInt16 inMonth, SInt32 inYear)
{
    using namespace std::chrono;
    constexpr SInt64 kMonthsOfCycle = 400 * 12, kDaysOfCycle = 146097; // then the calendar repeats
    const SInt64 months = SInt64(inYear) * 12 + inMonth - 1;
    // Brings the month into 0 to 4799, for negative years too. Month 0 of 2024 is 24287 in months
    // and 287 here, December of year 23; the five whole cycles added below make it December 2023.
    const SInt64 month = (months % kMonthsOfCycle + kMonthsOfCycle) % kMonthsOfCycle;
    const sys_days start = year(static_cast<int>(month / 12)) / static_cast<int>(month % 12 + 1) / 1;
    // The day is simply added, so day 32 of January is 1 February and day 0 the last day of the
    // month before.
    const SInt64 day = start.time_since_epoch().count() + (months - month) / kMonthsOfCycle * kDaysOfCycle + inDay - 1;

    constexpr sys_days kFirst = year::min() / January / 1, kLast = year::max() / December / 31;
    if (IsWithinRange<SInt64>(day, kFirst.time_since_epoch().count(), kLast.time_since_epoch().count())) {
        mDate = sys_days(days(day));
    } else {
        static std::atomic<bool> sReported{false};
        qelcore::debug::BreakAfterAssertDialog(sReported, "mTime != -1");
    }
}

SInt32 Date::GetYear() const { return static_cast<int>(std::chrono::year_month_day(mDate).year()); }
UInt16 Date::GetMonth() const
{
    return static_cast<UInt16>(static_cast<unsigned>(std::chrono::year_month_day(mDate).month()));
}
UInt16 Date::GetDay() const
{
    return static_cast<UInt16>(static_cast<unsigned>(std::chrono::year_month_day(mDate).day()));
}

Timecode::Timecode(const qelmediatypes::TickTime& inTime, qelmediatypes::FrameRate inRate,
                   qelmediatypes::TimeDisplay inDisplay)
    : mFrame(inTime.ToFrame64(inRate)), mDisplay(inDisplay)
{
}

UTF16String Timecode::GetString() const
{
    const auto [framesPerSecond, dropped] = GetCounting(mDisplay);
    if (framesPerSecond == 0) return qelcore::utility::NumberToString(mFrame);

    // Negated as an unsigned number, because the smallest SInt64 has no positive counterpart.
    UInt64 label = mFrame < 0 ? -static_cast<UInt64>(mFrame) : static_cast<UInt64>(mFrame);
    if (dropped != 0) {
        // With 30 frames and 2 dropped labels, a minute has 1798 frames and ten minutes have
        // 17982, as the first of the ten drops nothing.
        const UInt64 minute = 60 * framesPerSecond - dropped, tenMinutes = 10 * minute + dropped;
        const UInt64 tens = label / tenMinutes, rest = label % tenMinutes;
        // Adds the labels left out so far. Frame 1799 stays 1799 and shows 00:00:59;29; frame 1800
        // becomes 1802 and shows 00:01:00;02. The test of rest keeps the unsigned subtraction from
        // wrapping.
        label += 9 * dropped * tens + (rest < UInt64(dropped) ? 0 : dropped * ((rest - dropped) / minute));
    }
    const UInt64 seconds = label / framesPerSecond;
    return (mFrame < 0 ? u"-" : u"") + TwoDigits(seconds / 3600) + u':' + TwoDigits(seconds / 60 % 60) + u':' +
           TwoDigits(seconds % 60) + (dropped != 0 ? u';' : u':') + TwoDigits(label % framesPerSecond);
}

qelmediatypes::TickTime Timecode::StringToTime(std::u16string_view inText, qelmediatypes::FrameRate inRate,
                                               qelmediatypes::TimeDisplay inDisplay)
{
    const bool isNegative = inText.starts_with(u'-');
    const std::vector<SInt64> numbers = ReadNumbers(inText.substr(isNegative));
    if (numbers.empty()) return qelmediatypes::kTime_Zero;

    auto [framesPerSecond, dropped] = GetCounting(inDisplay);
    // A plain frame number needs no rate, but a text with separators does even in that display.
    if (framesPerSecond == 0) framesPerSecond = qelmediatypes::NearestWhole(inRate.GetValue());
    Wide seconds = 0;
    // All numbers but the last count in sixties, and the last one is frames. At 25 frames
    // "1:02:03:04" gives 3723 seconds and frame 93079; "2:05" is two seconds and five frames.
    for (auto number = numbers.begin(); number != numbers.end() - 1; ++number) seconds = seconds * 60 + *number;
    Wide frame = seconds * framesPerSecond + numbers.back();
    if (dropped != 0) {
        const Wide minutes = frame / (60 * framesPerSecond), countedMinutes = minutes - minutes / 10;
        // Moves a label that does not exist to the first one of its minute: 00:01:00;00 gives
        // 1800, is raised to 1802 and, less the two dropped labels, ends as frame 1800.
        if (minutes % 10 != 0) frame = std::max(frame, minutes * 60 * framesPerSecond + dropped);
        frame -= dropped * countedMinutes;
    }
    // Clamped before the sign is applied, so the negated value fits as well.
    frame = std::min<Wide>(frame, Limits<SInt64>::Max());
    return qelmediatypes::TickTime(static_cast<SInt64>(isNegative ? -frame : frame), inRate);
}

}
