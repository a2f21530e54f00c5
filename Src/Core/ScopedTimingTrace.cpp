/*
 * Logs a Begin line when it is built and an End line with the elapsed time when its scope ends,
 * also when an exception ends it.
 */
#include <Core/ScopedTimingTrace.h>
#include <cstdio>
#include <qelcore/Debug.h>
#include <utility>

namespace CV {

ScopedTimingTrace::ScopedTimingTrace(std::string inCategory, SInt32 inLevel, std::string inName)
    : mCategory(std::move(inCategory)),
      mName(std::move(inName)),
      mLevel(inLevel),
      mIsEnabled(qelcore::debug::TraceEnabled(mCategory, mLevel))
{
    if (mIsEnabled) qelcore::debug::TraceLine(mCategory, mLevel, "Begin - " + mName);
    // Taken after the Begin line, so writing that line is not measured.
    mStart = std::chrono::steady_clock::now();
}

ScopedTimingTrace::~ScopedTimingTrace()
{
    if (!mIsEnabled) return;
    const long long elapsed =
        std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now() - mStart).count();
    // 3725000042 microseconds are 3725 seconds, printed as 01:02:05.000042.
    const long long seconds = elapsed / 1000000;
    char time[64];
    std::snprintf(time, sizeof time, " [%02lld:%02lld:%02lld.%06lld elapsed]", seconds / 3600, seconds / 60 % 60,
                  seconds % 60, elapsed % 1000000);
    qelcore::debug::TraceLine(mCategory, mLevel, "End - " + mName + time);
}

}
