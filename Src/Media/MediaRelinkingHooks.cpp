/*
 * Keeps the process-wide state that relinking shares: the provider, the status handler, the
 * relinker and the counts behind the progress reports. CountMediaToRelink adds to the total and
 * returns the number of the current count. A report carries such a number, and ReportRelinkedMedia
 * drops it if a reset has moved the number on meanwhile. ReportReleasedMedia gathers reports in a
 * batch and leaves it to a posted call to pass them on as one. The relinker is there between
 * InitializeMediaRelinking and ShutdownMediaRelinking; without it pause, resume and flush do
 * nothing.
 */
#include <CV/Media/IMediaInfo.h>
#include <CV/Media/MediaRelinking.h>
#include <Media/MediaRelinker.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/UserSwitch.h>
#include <atomic>
#include <chrono>
#include <qelcore/Threads.h>
#include <utility>

namespace CV {

namespace {
// A value that one thread sets while others read it. The old value is released when the lock is free again.
template <class T> class SharedValue {
public:
    T Get() const
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        return mValue;
    }
    T Exchange(T inValue)
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        std::swap(mValue, inValue);
        return inValue;
    }

private:
    mutable Ulvo::CriticalSection mLock;
    T mValue;
};

struct RelinkingCounts {
    UInt32 mNumber = 1; // a reset starts the next one
    UInt32 mRelinked = 0, mTotal = 0;
};

struct ReleasedMedia {
    UInt32 mCount = 0, mNumber = 0;
    UTF16String mLatestPath;
};
}

static SharedValue<IMediaInfoProviderRef> sProvider;
static SharedValue<IMediaInfoStatusHandlerRef> sStatusHandler;
static SharedValue<std::shared_ptr<MediaRelinker>> sRelinker;
static std::atomic<bool> sIsAsyncDisabled{false};
static Ulvo::CriticalSection sCountsLock;
static RelinkingCounts sCounts;
static ReleasedMedia& sReleased = *new ReleasedMedia; // guarded by sCountsLock

IMediaInfoProviderRef GetMediaInfoProvider() { return sProvider.Get(); }
void SetMediaInfoProvider(const IMediaInfoProviderRef& inProvider) { sProvider.Exchange(inProvider); }
void SetMediaInfoStatusHandler(const IMediaInfoStatusHandlerRef& inHandler) { sStatusHandler.Exchange(inHandler); }

void ResetMediaInfoRelinkingCount()
{
    const Ulvo::CriticalSectionLock lock(sCountsLock);
    // Both counts go back to zero with the new number: number 1 with 3 of 5 relinked becomes
    // number 2 with 0 of 0.
    sCounts = {sCounts.mNumber + 1};
}

UInt32 CountMediaToRelink()
{
    const Ulvo::CriticalSectionLock lock(sCountsLock);
    ++sCounts.mTotal;
    return sCounts.mNumber;
}

void ReportRelinkedMedia(UInt32 inCount, const UTF16String& inFilePath, UInt32 inNumber)
{
    RelinkingCounts counts;
    {
        const Ulvo::CriticalSectionLock lock(sCountsLock);
        if (inCount != sCounts.mNumber) return;
        sCounts.mRelinked += inNumber;
        counts = sCounts;
    }
    // The handler gets a copy of the counts and runs without the lock, so a slow one does not hold
    // up threads that count media.
    if (const IMediaInfoStatusHandlerRef handler = sStatusHandler.Get(); handler)
        handler->ReportMediaInfoStatus(inFilePath, counts.mRelinked, counts.mTotal);
}

static const auto& sReportReleased = *new qelcore::threads::StandingCall([] {
    Ulvo::CriticalSectionLock lock(sCountsLock);
    const ReleasedMedia released = std::exchange(sReleased, {});
    // ReportRelinkedMedia takes this lock itself. An empty batch has count 0, while the numbers
    // start at 1, so it reports nothing.
    lock.Unlock();
    ReportRelinkedMedia(released.mCount, released.mLatestPath, released.mNumber);
});

void ReportReleasedMedia(UInt32 inCount, UTF16String inFilePath) noexcept
{
    const Ulvo::CriticalSectionLock lock(sCountsLock);
    // A batch belongs to one count. Three reports for number 2 become one with mNumber 3 and the
    // last path; a report with another number starts again at 1.
    if (inCount != sReleased.mCount) sReleased = {inCount, 0, {}};
    ++sReleased.mNumber;
    sReleased.mLatestPath = std::move(inFilePath);
    sReportReleased.Post();
}

void DisableAsyncMediaRelinking() { sIsAsyncDisabled = true; }

// For the main thread only.
bool IsAsyncMediaRelinkingAllowed()
{
    using Clock = std::chrono::steady_clock;
    static Clock::time_point sNextLook;
    static bool sIsDisabled = false;
    // The setting is in a file, which a load of many media should read a few times only.
    constexpr std::chrono::milliseconds kTimeBetweenLooks(50);
    // Between looks the former answer holds: one read at 100 ms serves until 150 ms.
    // DisableAsyncMediaRelinking works at once, as its flag is read on each call.
    if (const auto now = Clock::now(); now >= sNextLook) {
        sIsDisabled = IsUserSwitchOn(u"DisableNewMediaRelinking");
        sNextLook = now + kTimeBetweenLooks;
    }
    return !sIsAsyncDisabled && !sIsDisabled;
}

void PauseMediaInfoRelinking()
{
    if (const auto relinker = MediaRelinker::GetInstance()) relinker->Pause();
}

void ResumeMediaInfoRelinking()
{
    if (const auto relinker = MediaRelinker::GetInstance()) relinker->Resume();
}

void FlushMediaInfoRelinking()
{
    if (const auto relinker = MediaRelinker::GetInstance()) relinker->Flush();
}

std::shared_ptr<MediaRelinker> MediaRelinker::GetInstance() { return sRelinker.Get(); }

void InitializeMediaRelinking()
{
    sRelinker.Exchange(std::make_shared<MediaRelinker>(
        qelcore::threads::CreateSubExecutor(qelcore::threads::CreateIOBoundExecutor())));
}

void ShutdownMediaRelinking()
{
    // Taken out before it is stopped, so that nobody can fetch a relinker that is stopping.
    if (const auto relinker = sRelinker.Exchange(nullptr)) relinker->Stop(); // other threads may still hold it
}

}
