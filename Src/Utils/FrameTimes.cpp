/*
 * Moves times onto frame boundaries, either to the nearest frame or away from zero.
 */
#include <Utils/FrameTimes.h>
#include <algorithm>

namespace CV {

TickTime AlignToNearestFrame(const TickTime& inTime, const FrameRate& inFrameRate)
{
    QELCORE_ASSERT(inTime != kTime_Invalid, "A time that is not set cannot be rounded.");
    if (inTime == kTime_Invalid) return inTime;
    const TickTime halfFrame = TickTime(1, inFrameRate) / 2;
    // The half frame is added away from zero, so negative times mirror positive ones.
    const TickTime pushed = inTime < kTime_Zero ? inTime - halfFrame : inTime + halfFrame;
    return std::clamp(pushed.AlignToFrame(inFrameRate), kTime_Min, kTime_Max);
}

TickTime SnapTimeOutwardToFrame(const TickTime& inTime, const FrameRate& inFrameRate)
{
    const TickTime aligned = inTime.AlignToFrame(inFrameRate);
    // Without this return, a time already on a frame would move a whole frame further.
    if (aligned == inTime) return inTime;
    return aligned.AddFrames(inTime < kTime_Zero ? -1 : 1, inFrameRate);
}

}
