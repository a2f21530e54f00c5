#include <UlvoFoundation/Threads.h>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <pthread.h>
#include <string>
#include <system_error>
#include <thread>

namespace Ulvo {

// What the thread works on. It outlives the queue when the last request releases that.
struct ThreadedWorkQueue::Work {
    std::mutex mLock;
    std::condition_variable mChanged;
    std::deque<IThreadedQueueRequestRef> mRequests;
    bool mStopped = false;
    std::mutex mJoinLock;
    std::thread mThread;

    static inline thread_local const Work* sCurrent = nullptr; // on the thread of a queue

    static void Run(std::shared_ptr<Work> inWork, std::string inName)
    {
        sCurrent = inWork.get();
        pthread_setname_np(pthread_self(), inName.substr(0, 15).c_str());
        while (IThreadedQueueRequestRef request = inWork->WaitForRequest()) {
            std::atomic<bool> reported{false}; // for each request: it is the one at fault, not this place
            try {
                request->Run();
            } catch (const std::exception& error) {
                QELCORE_REPORT(reported, "no exception leaves a queued request", error.what());
            } catch (...) {
                QELCORE_REPORT(reported, "no exception leaves a queued request");
            }
        }
    }
    IThreadedQueueRequestRef WaitForRequest() // empty: stopped
    {
        std::unique_lock lock(mLock);
        mChanged.wait(lock, [this] { return mStopped || !mRequests.empty(); });
        return mStopped ? IThreadedQueueRequestRef() : TakeFirst();
    }
    IThreadedQueueRequestRef TakeWaitingRequest() // empty: there is none
    {
        const std::lock_guard lock(mLock);
        return mRequests.empty() ? IThreadedQueueRequestRef() : TakeFirst();
    }
    IThreadedQueueRequestRef TakeFirst() // under the lock
    {
        IThreadedQueueRequestRef request;
        request.Swap(mRequests.front());
        mRequests.pop_front();
        return request;
    }
    void Stop() // destructors call it, so it allocates nothing
    {
        {
            const std::lock_guard lock(mLock);
            mStopped = true;
        }
        mChanged.notify_all();
        if (sCurrent != this) Join();

        // Released without the lock: they may come back here.
        while (TakeWaitingRequest()) {
        }
    }
    void Join()
    {
        const std::lock_guard lock(mJoinLock);
        if (mThread.joinable()) mThread.join();
    }
};

bool ThreadedWorkQueue::Initialize(const char* inThreadName)
{
    if (mWork) return false;
    auto work = std::make_shared<Work>();
    try {
        work->mThread = std::thread(Work::Run, work, std::string(inThreadName));
    } catch (const std::system_error&) {
        return false;
    }
    mWork = std::move(work);
    return true;
}

bool ThreadedWorkQueue::QueueRequest(IThreadedQueueRequestRef inRequest)
{
    QELCORE_REQUIRE(inRequest != NULL);
    if (!mWork) return false;
    {
        const std::lock_guard lock(mWork->mLock);
        if (mWork->mStopped) return false;
        mWork->mRequests.push_back(std::move(inRequest));
    }
    mWork->mChanged.notify_one();
    return true;
}

void ThreadedWorkQueue::Stop()
{
    if (const auto work = mWork) work->Stop(); // a dropped request may hold the last reference to this queue
}

ThreadedWorkQueue::~ThreadedWorkQueue()
{
    Stop();
    // This is the queue's own thread, which ends by itself.
    if (mWork && mWork->mThread.joinable()) mWork->mThread.detach();
}

}
