#include <qelcore/Threads.h>

#include "RunCall.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <utility>

#include <unistd.h>

namespace qelcore::threads {

namespace {

using Clock = std::chrono::steady_clock;

struct MainThreadQueue {
    std::mutex mutex;
    std::condition_variable posted;
    // By when they are due, then in the order of posting.
    std::map<std::pair<Clock::time_point, std::uint64_t>, Call> calls;
    std::uint64_t nextNumber = 0;
};

MainThreadQueue& GetQueue()
{
    static MainThreadQueue& sQueue = *new MainThreadQueue; // what is left when the process ends is not destroyed
    return sQueue;
}

std::atomic<std::uint32_t> sMainThreadID{GetCurrentThreadID()}; // the thread that loads this library

}

std::uint32_t GetCurrentThreadID()
{
    thread_local const auto sThreadID = static_cast<std::uint32_t>(::gettid());
    return sThreadID;
}

void MainThread::AsyncCall(Call inCall, std::uint32_t inDelay)
{
    MainThreadQueue& queue = GetQueue();
    const std::lock_guard lock(queue.mutex);
    queue.calls.emplace(std::pair(Clock::now() + std::chrono::milliseconds(inDelay), queue.nextNumber++),
                        std::move(inCall));
    queue.posted.notify_one();
}

MainThread& GetRegisteredMainThread()
{
    static MainThread sMainThread;
    return sMainThread;
}

void AsyncCallFromMainThread(Call inCall) { GetRegisteredMainThread().AsyncCall(std::move(inCall)); }

void RegisterMainThread() { sMainThreadID = GetCurrentThreadID(); }

bool IsMainThread() { return sMainThreadID == GetCurrentThreadID(); }

std::size_t PumpMainThread(std::uint32_t inMaxWait)
{
    QELCORE_ASSERT(IsMainThread());
    if (!IsMainThread()) return 0;

    MainThreadQueue& queue = GetQueue();
    std::unique_lock lock(queue.mutex);
    const auto latest = Clock::now() + std::chrono::milliseconds(inMaxWait);
    auto now = Clock::now();
    while (now < latest && (queue.calls.empty() || queue.calls.begin()->first.first > now)) {
        queue.posted.wait_until(lock,
                                queue.calls.empty() ? latest : std::min(latest, queue.calls.begin()->first.first));
        now = Clock::now();
    }

    // A call may pump too, so each is taken out only when its turn has come.
    const std::pair end(now, queue.nextNumber);
    std::size_t count = 0;
    while (!queue.calls.empty() && queue.calls.begin()->first < end) {
        Call call = std::move(queue.calls.begin()->second);
        queue.calls.erase(queue.calls.begin());
        lock.unlock();
        RunCall(std::move(call));
        ++count;
        lock.lock();
    }
    return count;
}

bool PumpMainThreadUntil(const std::function<bool()>& inDone, std::uint32_t inTimeout)
{
    QELCORE_ASSERT(IsMainThread());
    const auto latest = Clock::now() + std::chrono::milliseconds(inTimeout);
    while (!inDone()) {
        if (!IsMainThread() || Clock::now() >= latest) return false;
        PumpMainThread(5); // what is waited for need not post a call
    }
    return true;
}

}
