/*
 * Passes one call at a time to a worker thread. Run sets the busy flag and waits; the worker
 * clears it after the call, under the same lock and condition. If the patience runs out first,
 * EndThread gives the thread up and the next Run starts another.
 */
#include "PatientCaller.h"
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

namespace CV {

struct PatientCaller::Thread {
    std::mutex mLock;
    std::condition_variable mChanged;
    Call mCall;
    bool mIsBusy = false, mIsLeft = false;           // left: it ends after the call that runs
    std::thread mThread;

    // The thread's own reference keeps this state alive after PatientCaller has dropped it.
    static void Work(const std::shared_ptr<Thread>& inThread)
    {
        std::unique_lock lock(inThread->mLock);
        for (;;) {
            inThread->mChanged.wait(lock, [&] { return inThread->mIsBusy || inThread->mIsLeft; });
            if (!inThread->mIsBusy) return;
            Call call = std::exchange(inThread->mCall, {});
            lock.unlock();
            call();
            // What the call captured is gone before Run hears that it is done.
            call = {};
            lock.lock();
            inThread->mIsBusy = false;
            inThread->mChanged.notify_all();
        }
    }
};

bool PatientCaller::Run(Call inCall)
{
    if (!mThread) {
        const auto thread = std::make_shared<Thread>();
        thread->mThread = std::thread([thread] { Thread::Work(thread); });
        mThread = thread;
    }
    std::unique_lock lock(mThread->mLock);
    mThread->mCall = std::move(inCall);
    mThread->mIsBusy = true;
    mThread->mChanged.notify_all();
    const bool isDone = mThread->mChanged.wait_for(lock, mPatience, [this] { return !mThread->mIsBusy; });
    lock.unlock();
    if (!isDone) EndThread();
    return isDone;
}

void PatientCaller::EndThread()
{
    const std::shared_ptr<Thread> thread = std::exchange(mThread, nullptr);
    if (!thread) return;
    bool isBusy;
    {
        const std::lock_guard lock(thread->mLock);
        thread->mIsLeft = true;
        isBusy = thread->mIsBusy;
    }
    thread->mChanged.notify_all();
    // Joining a busy thread could wait forever; an idle one ends at once.
    if (isBusy) thread->mThread.detach();
    else thread->mThread.join();
}

}
