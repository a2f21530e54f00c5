#pragma once
#include <CV/Core/Types.h>
#include <algorithm>

namespace CV {

/// The smallest range that holds all the ranges that were added to it. A new one is empty.
struct ChangedTimes {
    TickTime mStart = kTime_Max;
    TickTime mEnd = kTime_Min;

    bool IsEmpty() const { return mStart >= mEnd; }
    void Add(const TickTime& inStart, const TickTime& inEnd)
    {
        mStart = std::min(mStart, inStart);
        mEnd = std::max(mEnd, inEnd);
    }
};

inline constexpr ChangedTimes kAllTimes{kTime_Min, kTime_Max};

}
