#include <qelcore/Threads.h>

#include "RunCall.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace qelcore::threads {

namespace {

std::atomic<bool> sProcessEnds{false}; // from then on no queued call starts

// The executors whose calls the current thread is in, innermost first.
struct Running {
    const void* executor;
    const Running* outer;
};
thread_local const Running* sRunning = nullptr;

// The queue that both kinds of executors have. They differ in who calls RunNext.
class Executor : public AsyncThreadedExecutor {
public:
    ~Executor() override
    {
        if (!sProcessEnds || mCalls.empty()) return;
        // What the calls hold may need static objects that are gone by now.
        static std::mutex& sMutex = *new std::mutex;
        static auto& sLeft = *new std::deque<std::deque<Call>>;
        const std::lock_guard lock(sMutex);
        sLeft.push_back(std::move(mCalls));
    }

    void AsyncCall(Call inCall) override
    {
        std::unique_lock lock(mMutex);
        if (!mStopped) {
            mCalls.push_back(std::move(inCall));
            try {
                CallsWait(lock);
            } catch (...) {
                inCall = std::move(mCalls.back());
                mCalls.pop_back();
                throw;
            }
        }
        lock.unlock();
        inCall = nullptr; // dropped: the caller may count on its release
    }

    void Pause() override
    {
        const std::lock_guard lock(mMutex);
        mPaused = true;
        mIdle.notify_all();
    }

    void Resume() override
    {
        std::unique_lock lock(mMutex);
        mPaused = false;
        CallsWait(lock);
    }

    void Stop() override
    {
        const std::lock_guard lock(mMutex);
        mStopped = true;
    }

    void WaitUntilIdle() override
    {
        for (const Running* running = sRunning; running; running = running->outer) {
            if (running->executor == this) return;
        }
        std::unique_lock lock(mMutex);
        const auto isIdle = [this] { return mRunning == 0 && (mPaused || mCalls.empty() || sProcessEnds); };
        // Nobody tells when the process ends.
        while (!mIdle.wait_for(lock, std::chrono::milliseconds(100), isIdle)) continue;
    }

protected:
    // Calls may wait and be free to run. It is called under the lock. If it throws, it has not let go of that.
    virtual void CallsWait(std::unique_lock<std::mutex>& ioLock) = 0;

    bool MayRun() const { return !mPaused && !mCalls.empty() && !sProcessEnds; } // under the lock

    void RunNext(std::unique_lock<std::mutex>& ioLock)
    {
        if (!MayRun()) return;
        Call call = std::move(mCalls.front());
        mCalls.pop_front();
        ++mRunning;
        ioLock.unlock();
        {
            const Running running{this, sRunning};
            sRunning = &running;
            RunCall(std::move(call));
            sRunning = running.outer;
        }
        ioLock.lock();
        --mRunning;
        mIdle.notify_all();
    }

    std::mutex mMutex;
    std::deque<Call> mCalls;

private:
    std::condition_variable mIdle;
    std::size_t mRunning = 0;
    bool mPaused = false;
    bool mStopped = false;
};

class IOBoundExecutor : public Executor {
public:
    IOBoundExecutor()
    {
        for (unsigned count = std::max(4u, std::thread::hardware_concurrency()); count > 0; --count) {
            mThreads.emplace_back([this] { Work(); });
        }
    }

    void EndWithProcess()
    {
        {
            const std::lock_guard lock(mMutex);
            sProcessEnds = true;
        }
        mWork.notify_all();
        for (std::thread& thread : mThreads) {
            if (thread.get_id() == std::this_thread::get_id()) thread.detach(); // a call ends the process
            else thread.join();
        }
    }

private:
    void CallsWait(std::unique_lock<std::mutex>&) override { mWork.notify_one(); }

    void Work()
    {
        std::unique_lock lock(mMutex);
        while (!sProcessEnds) {
            mWork.wait(lock, [this] { return MayRun() || sProcessEnds; });
            if (mCalls.size() > 1) mWork.notify_one(); // after a pause one thread wakes the next
            RunNext(lock);
        }
    }

    std::condition_variable mWork;
    std::vector<std::thread> mThreads;
};

// Keeps at most one turn in its parent, and runs one call in each.
class SubExecutor : public Executor, public std::enable_shared_from_this<SubExecutor> {
public:
    explicit SubExecutor(const AsyncThreadedExecutorRef& inParent) : mParent(inParent) {}

private:
    void CallsWait(std::unique_lock<std::mutex>& ioLock) override
    {
        if (mHasTurn || !MayRun()) return;
        mHasTurn = QueueTurn();
        if (!mHasTurn) DropCalls(ioLock);
    }

    // False: the parent was stopped and has dropped the turn. One that it keeps waits for the lock.
    bool QueueTurn()
    {
        const auto turn = std::make_shared<std::shared_ptr<SubExecutor>>(shared_from_this());
        mParent->AsyncCall([turn] { (*turn)->RunTurn(); });
        return turn.use_count() > 1;
    }

    void RunTurn()
    {
        std::unique_lock lock(mMutex);
        for (;;) {
            RunNext(lock);
            mHasTurn = false;
            try {
                return CallsWait(lock);
            } catch (const std::bad_alloc&) { // this turn runs the next call too
                mHasTurn = true;
            }
        }
    }

    void DropCalls(std::unique_lock<std::mutex>& ioLock)
    {
        while (!mCalls.empty()) {
            Call dropped = std::move(mCalls.front());
            mCalls.pop_front();
            ioLock.unlock();
            dropped = nullptr;
            ioLock.lock();
        }
    }

    const AsyncThreadedExecutorRef mParent;
    bool mHasTurn = false;
};

}

AsyncThreadedExecutorRef CreateIOBoundExecutor()
{
    static const auto& sExecutor = *new std::shared_ptr<IOBoundExecutor>(std::make_shared<IOBoundExecutor>());
    static const struct Ending {
        ~Ending() { sExecutor->EndWithProcess(); }
    } sEnding;
    return sExecutor;
}

AsyncThreadedExecutorRef CreateSubExecutor(const AsyncThreadedExecutorRef& inExecutor)
{
    return std::make_shared<SubExecutor>(inExecutor);
}

}
