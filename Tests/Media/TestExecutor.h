#pragma once
#include <deque>
#include <memory>
#include <mutex>
#include <qelcore/Threads.h>
#include <utility>

// A worker that runs its calls when the test says so, on the test's thread.
class TestExecutor : public qelcore::threads::AsyncThreadedExecutor {
public:
    std::size_t Run() // all that wait, with those that come meanwhile; answers how many
    {
        for (std::size_t count = 0;; ++count)
            if (!RunOne()) return count;
    }
    bool RunOne() // false: none waits, or they are paused
    {
        qelcore::threads::Call call;
        {
            const std::lock_guard lock(mLock);
            if (mIsPaused || mCalls.empty()) return false;
            call = std::move(mCalls.front());
            mCalls.pop_front();
        }
        call();
        return true;
    }
    void AsyncCall(qelcore::threads::Call inCall) override
    {
        const std::lock_guard lock(mLock);
        if (!mIsStopped) mCalls.push_back(std::move(inCall));
    }
    void Pause() override
    {
        const std::lock_guard lock(mLock);
        mIsPaused = true;
    }
    void Resume() override
    {
        const std::lock_guard lock(mLock);
        mIsPaused = false;
    }
    void Stop() override
    {
        const std::lock_guard lock(mLock);
        mIsStopped = true;
    }
    void WaitUntilIdle() override { Run(); }

private:
    std::mutex mLock;
    std::deque<qelcore::threads::Call> mCalls;
    bool mIsPaused = false, mIsStopped = false;
};
