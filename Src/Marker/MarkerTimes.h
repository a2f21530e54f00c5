#pragma once
#include <CV/Core/Types.h>
#include <cmath>

namespace CV {

/// Converts between the time of a media, the native one, and the time of the clip that shows it.
struct MarkerTimes {
    double mSpeed = 1.0; // below 0: the clip plays backwards

    /// Where the native time zero lies when the clip plays backwards.
    TickTime mTimeOffset;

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
