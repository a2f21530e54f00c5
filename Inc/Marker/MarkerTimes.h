#pragma once
#include <CV/Core/Types.h>

namespace CV {
struct MarkerTimes {      // between the time of a media, the native one, and the time of the clip that shows it
    double mSpeed = 1.0;  // below 0: it plays backwards,
    TickTime mTimeOffset; // and this is where native time 0 lies then
    TickTime ToDisplayTime(const TickTime& inNativeTime) const
    {
        return mSpeed < 0 ? mTimeOffset - inNativeTime / -mSpeed : inNativeTime / mSpeed;
    }
    TickTime ToNativeTime(const TickTime& inTime) const
    {
        return mSpeed < 0 ? (mTimeOffset - inTime) * -mSpeed : inTime * mSpeed;
    }
    TickTime ToDisplayDuration(const TickTime& inNativeDuration) const { return inNativeDuration / std::abs(mSpeed); }
    TickTime ToNativeDuration(const TickTime& inDuration) const { return inDuration * std::abs(mSpeed); }
};
}
