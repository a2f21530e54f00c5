/*
 * Maps time along a straight line, origin plus time times speed, and limits the result to a range.
 * The reverse direction undoes the line but not the limits, so a time that was cut off doesn't
 * come back. All values are fixed at construction, and the same speed and limits hold for all
 * times.
 */
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/TimeTransform.h>
#include <algorithm>

namespace ZB {
using qelmediatypes::kTime_Max;
namespace {
// Speeds of 1 and -1 stay with ticks: a double loses some beyond 9.8 hours.
class LinearTimeTransform : public ITimeTransform, public ITimeTransformData {
    ULVO_OBJECT(LinearTimeTransform, ITimeTransform, ITimeTransformData)
public:
    LinearTimeTransform(const TickTime& inOrigin, double inSpeed, const TickTime& inLowerLimit,
                        const TickTime& inUpperLimit)
        : mOrigin(inOrigin), mSpeed(inSpeed), mLowerLimit(inLowerLimit), mUpperLimit(inUpperLimit)
    {
    }

    TickTime TransformTime(const TickTime& inTime, bool inFirstOnly) const override
    {
        // The extreme times stand for an open end and go straight to a limit; a negative speed
        // exchanges the two.
        if (mSpeed != 0 && (inTime == kTime_Max || inTime == -kTime_Max))
            return (inTime == kTime_Max) == (mSpeed > 0) ? mUpperLimit : mLowerLimit;
        const TickTime time = mSpeed == 1    ? mOrigin + inTime
                              : mSpeed == -1 ? mOrigin - inTime
                                             : mOrigin + inTime * mSpeed;
        // An invalid time is passed on, as limiting would turn it into an ordinary one. Should the
        // limits be crossed, the lower one wins.
        return time == qelmediatypes::kTime_Invalid ? time : std::max(mLowerLimit, std::min(time, mUpperLimit));
    }
    TickTime InverseTransformTime(const TickTime& inTime, bool inFirstOnly) const override
    {
        QELCORE_ASSERT(mSpeed != 0);
        // At speed 0 there is no single time to go back to.
        if (mSpeed == 0) return qelmediatypes::kTime_Zero;
        if (inTime == kTime_Max || inTime == -kTime_Max) return mSpeed > 0 ? inTime : -inTime;
        // With origin 100 and speed 2, time 10 becomes 120, and (120 - 100) / 2 is 10 again. At
        // speed -1 it becomes 90, and 100 - 90 is 10.
        return mSpeed == 1 ? inTime - mOrigin : mSpeed == -1 ? mOrigin - inTime : (inTime - mOrigin) / mSpeed;
    }
    TickTime GetLowerTimeBound(const TickTime& inTime) const override { return mLowerLimit; }
    TickTime GetUpperTimeBound(const TickTime& inTime) const override { return mUpperLimit; }
    double GetSpeed(const TickTime& inTime) const override { return mSpeed; }

    TickTime GetOrigin() const override { return mOrigin; }
    double GetSpeed() const override { return mSpeed; }
    TickTime GetLowerLimit() const override { return mLowerLimit; }
    TickTime GetUpperLimit() const override { return mUpperLimit; }

private:
    const TickTime mOrigin;
    const double mSpeed;
    const TickTime mLowerLimit, mUpperLimit;
};
}

ITimeTransformRef CreateTimeTransform(const TickTime& inOrigin, double inSpeed, const TickTime& inLowerLimit,
                                      const TickTime& inUpperLimit)
{
    return Ulvo::MakeObject<LinearTimeTransform>(inOrigin, inSpeed, inLowerLimit, inUpperLimit);
}
}
