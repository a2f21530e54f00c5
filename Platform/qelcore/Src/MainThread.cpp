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

using Clock = std::chrono::steady_clock;
using Turn = std::pair<Clock::time_point, std::uint64_t>; // when it is due, then the order of posting
using PostedCalls = std::map<Turn, std::shared_ptr<PostedCall>>;

struct PostedCall {
    const Call call;
    PostedCalls::node_type place; // in the queue; empty while the call is there
    Turn turn;                    // then
};

namespace {

struct MainThreadQueue {
    std::mutex mutex;
    std::condition_variable posted;
    PostedCalls calls;
    std::uint64_t nextNumber = 0;

    std::shared_ptr<PostedCall> TakeFirst()
    {
        PostedCalls::node_type place = calls.extract(calls.begin());
        std::shared_ptr<PostedCall> call = std::move(place.mapped()); // or it would keep itself alive
        call->place = std::move(place);
        return call;
    }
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

static PostedCalls::node_type MakePlace()
{
    PostedCalls calls;
    return calls.extract(calls.try_emplace({}).first);
}

StandingCall::StandingCall(Call inCall) : mCall(new PostedCall{std::move(inCall), MakePlace(), {}})
{
    GetQueue(); // its first use takes memory too
}

void StandingCall::Post(std::uint32_t inDelay) const noexcept
{
    MainThreadQueue& queue = GetQueue();
    const std::lock_guard lock(queue.mutex);
    const Turn turn(Clock::now() + std::chrono::milliseconds(inDelay), queue.nextNumber++);
    if (!mCall->place) {
        if (mCall->turn < turn) return;
        mCall->place = queue.calls.extract(mCall->turn);
    }
    mCall->place.key() = mCall->turn = turn;
    mCall->place.mapped() = mCall;
    queue.calls.insert(std::move(mCall->place));
    queue.posted.notify_one();
}

void MainThread::AsyncCall(Call inCall, std::uint32_t inDelay) { StandingCall(std::move(inCall)).Post(inDelay); }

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
        std::shared_ptr<PostedCall> posted = queue.TakeFirst();
        lock.unlock();
        RunCall([&posted] { posted->call(); });
        posted.reset(); // with what the call holds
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
