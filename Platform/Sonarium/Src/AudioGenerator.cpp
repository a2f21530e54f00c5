/*
 * Aligns an item's start, end and origin to whole frames and counts the frames between, leaving
 * kTime_Min and kTime_Max as they are.
 */
#include <Sonarium/AudioGenerator.h>
#include <algorithm>

namespace SN {
AudioItemTimes::AudioItemTimes(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOrigin,
                               FrameRate inFrameRate)
{
    const auto align = [&](const TickTime& inTime) {
        return inTime == qelmediatypes::kTime_Min || inTime == qelmediatypes::kTime_Max
                   ? inTime
                   : inTime.AlignToFrame(inFrameRate);
    };
    mStart = align(inStart);
    mEnd = align(inEnd);
    mOrigin = align(inOrigin);
    const Ulvo::SInt64 numFrames = std::max<Ulvo::SInt64>((mEnd - mStart).ToFrame64(inFrameRate), 0);
    constexpr Ulvo::SInt64 kMost = Ulvo::Limits<Ulvo::UInt32>::Max();
    // An end before the start gives 0 frames and moves the end to the start. A span over
    // 4294967295 frames keeps its end, and just the count is capped.
    if (numFrames <= kMost) mEnd = mStart.AddFrames(numFrames, inFrameRate);
    mFrameCount = static_cast<Ulvo::UInt32>(std::min(numFrames, kMost));
}
}
