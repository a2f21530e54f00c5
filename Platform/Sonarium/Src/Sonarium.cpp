/*
 * Keeps two background threads, one for waveforms and one for prefetching, and a mixdown setting
 * shared by the whole process. Requests are refused until Initialize and again after Shutdown; in
 * between, the first one creates the queue.
 */
#include "WorkerThread.h"
#include <Sonarium/Sonarium.h>
#include <atomic>

namespace SN {
namespace {
std::atomic<Ulvo::UInt32> s51MixdownType{2};
}

bool WorkerThread::QueueRequest(const Ulvo::IThreadedQueueRequestRef& inRequest)
{
    const std::lock_guard lock(mLock);
    if (!mIsAllowed) return false;
    if (!mQueue) {
        const auto queue = Ulvo::MakeObject<Ulvo::ThreadedWorkQueue>();
        // mQueue is set only after this succeeds, so after a failure the next request tries again.
        if (!queue->Initialize(mName)) return false;
        mQueue = queue;
    }
    return mQueue->QueueRequest(inRequest);
}

void WorkerThread::Allow()
{
    const std::lock_guard lock(mLock);
    mIsAllowed = true;
}

void WorkerThread::Stop()
{
    // Stopped without the lock: the running request may want to queue another.
    Ulvo::InterfaceRef<Ulvo::ThreadedWorkQueue> queue;
    {
        const std::lock_guard lock(mLock);
        // Cleared under the same lock that takes the queue away, so no request can make a new
        // queue in between.
        mIsAllowed = false;
        queue.Swap(mQueue);
    }
    if (queue) queue->Stop();
}

WorkerThread& GetWaveformThread()
{
    static WorkerThread sThread("Waveforms");
    return sThread;
}

WorkerThread& GetPrefetchThread()
{
    static WorkerThread sThread("Audio prefetch");
    return sThread;
}

void Initialize()
{
    GetWaveformThread().Allow();
    GetPrefetchThread().Allow();
}

void Shutdown()
{
    GetWaveformThread().Stop();
    GetPrefetchThread().Stop();
}

Ulvo::UInt32 GetMaxNestableSequenceInstances() { return 64; }
void AudioChannelMix::Set51MixdownType(Ulvo::UInt32 inType) { s51MixdownType = inType; }
Ulvo::UInt32 AudioChannelMix::Get51MixdownType() { return s51MixdownType; }
}
