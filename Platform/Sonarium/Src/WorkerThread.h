#pragma once
#include <UlvoFoundation/Threads.h>

namespace SN {
// One of the two threads that Initialize allows and Shutdown stops. It starts with its first request.
class WorkerThread {
public:
    explicit WorkerThread(const char* inName) : mName(inName) {}
    bool QueueRequest(const Ulvo::IThreadedQueueRequestRef& inRequest); // false: nobody will run it
    bool IsStopping() const { return !mIsAllowed; }
    void Allow();
    void Stop(); // waits for the request that is running and drops the others
private:
    const char* const mName;
    std::mutex mLock;
    std::atomic<bool> mIsAllowed{false};
    Ulvo::InterfaceRef<Ulvo::ThreadedWorkQueue> mQueue;
};
WorkerThread& GetWaveformThread();
WorkerThread& GetPrefetchThread();
}
