/*
 * Takes requests to read audio ahead and has a worker pass them to their sources. Posters claim
 * slots of a fixed ring by compare-and-swap, and the turn in each slot tells whether it may be
 * written or read. A flag keeps posts from queuing the worker again before its next run begins.
 * The shared queue is made on first demand after InitializeAudioPrefetching, and
 * ShutdownAudioPrefetching takes it away and stops it.
 */
#include <CV/Media/IPrefetch.h>
#include <Media/Prefetch.h>
#include <Utils/WholeStep.h>
#include <mutex>
#include <utility>

namespace CV {

/// What the work queue runs. The queue outlives it there, since it stops the thread before it goes.
class AudioPrefetchQueue::AudioPrefetchWorker : public Ulvo::IThreadedQueueRequest {
    ULVO_OBJECT(AudioPrefetchWorker, Ulvo::IThreadedQueueRequest)
public:
    explicit AudioPrefetchWorker(AudioPrefetchQueue& inQueue) : mQueue(inQueue) {}
    void Run() override { mQueue.ProcessRequests(); }

private:
    AudioPrefetchQueue& mQueue;
};

AudioPrefetchQueue::AudioPrefetchQueue()
    : mWorker(MakeObject<AudioPrefetchWorker>(*this)), mWorkQueue(MakeObject<Ulvo::ThreadedWorkQueue>())
{
    // Turn n lets write number n fill the slot, n + 1 lets read number n empty it, and n +
    // kCapacity opens it for the next round. With a capacity of 8, slot 3 would go through 3, 4
    // and 11.
    for (std::size_t slot = 0; slot < kCapacity; ++slot) mRing[slot].mTurn = slot;
    if (!mWorkQueue->Initialize("CV::Prefetch"))
        throw AudioPrefetchQueueFailure("Ulvo::ThreadedWorkQueue::Initialize failed in Ulvo::AudioPrefetchQueue.");
}

/// Null when the ring is full.
AudioPrefetchQueue::Slot* AudioPrefetchQueue::ClaimSlot()
{
    for (;;) {
        UInt64 number = mWriteCount;
        Slot& slot = mRing[number % kCapacity];
        const UInt64 turn = slot.mTurn;
        // A lower turn means that the slot still holds a request of the round before. With a
        // higher one another poster was faster, so the loop reads the count again.
        if (turn < number) return nullptr;
        if (turn == number && mWriteCount.compare_exchange_weak(number, number + 1)) return &slot;
    }
}

bool AudioPrefetchQueue::Post(const PrefetchRequest& inRequest)
{
    if (mIsShutDown) return false;
    // With a full ring the request is dropped, but the worker is still woken and the result is
    // true: false means only that the queue is shut down.
    if (Slot* const slot = ClaimSlot()) {
        slot->mRequest = inRequest;
        // Must follow the request, as the worker may take the slot from here on.
        ++slot->mTurn;
    }
    if (!mIsWorkerQueued.exchange(true)) {
        // If queuing throws, the flag must not stay set, or no later post would queue the worker.
        const OnFailure notQueued([this] { mIsWorkerQueued = false; });
        mWorkQueue->QueueRequest(mWorker);
    }
    return true;
}

bool AudioPrefetchQueue::Take(PrefetchRequest& outRequest)
{
    Slot& slot = mRing[mReadCount % kCapacity];
    if (slot.mTurn != mReadCount + 1) return false;
    outRequest = std::move(slot.mRequest);
    // The slot opens only after the request has been moved out. Only one thread may read at a
    // time, which is why Shutdown stops the worker before it empties the ring.
    slot.mTurn = mReadCount++ + kCapacity;
    return true;
}

/// A source that fails must not hold up the requests behind it: no later post may come to wake the worker again.
static void HandOver(const PrefetchRequest& inRequest)
{
    try {
        inRequest.mSource->PrefetchAudio(inRequest.mTime, inRequest.mNumSamples);
    } catch (const std::exception& error) {
        QELCORE_ASSERT(false, std::string("A source failed to read ahead: ") + error.what());
    }
}

void AudioPrefetchQueue::ProcessRequests()
{
    // First, so that a request which this run misses queues another one.
    mIsWorkerQueued = false;
    for (PrefetchRequest request; !mIsShutDown && Take(request); request = {}) {
        // Requests that have waited for kLongestWait or longer are taken out but not passed on.
        const bool isFresh = std::chrono::steady_clock::now() - request.mTimestamp < kLongestWait;
        if (isFresh && request.mSource) HandOver(request);
    }
}

void AudioPrefetchQueue::Shutdown()
{
    if (mIsShutDown.exchange(true)) return;
    try {
        mWorkQueue->Stop();
    } catch (const std::exception& error) {
        const std::string message = "Failure while trying to quit Audio Prefetch Thread thread. what() returned ";
        QELCORE_ASSERT(0, message + error.what());
        return; // the ring is still the worker's
    }
    for (PrefetchRequest request; Take(request);) request = {};
}

namespace {

std::mutex sQueueLock;
std::shared_ptr<AudioPrefetchQueue> sQueue;
bool sIsInitialized = false;

class PrefetchPoster : public IPrefetch {
    ULVO_OBJECT(PrefetchPoster, IPrefetch)
public:
    void PrefetchAudio(const SN::IAsyncAudioSourceRef& inSource, const TickTime& inTime, UInt32 inNumSamples) override
    {
        QELCORE_REQUIRE(inNumSamples <= 0x80000000);
        QELCORE_REQUIRE(inTime >= qelmediatypes::kTime_Zero);
        QELCORE_ASSERT(inNumSamples > 0, "There is nothing to read ahead.");
        const PrefetchRequest request{inSource, inTime, inNumSamples, std::chrono::steady_clock::now()};
        if (mQueue && mQueue->Post(request)) return;
        // The library may have been started again since this poster was made.
        if (const auto queue = GetAudioPrefetchQueue()) queue->Post(request);
    }

private:
    const std::shared_ptr<AudioPrefetchQueue> mQueue = GetAudioPrefetchQueue();
};

}

IPrefetchRef Deprecated::CreatePrefetchPoster() { return MakeObject<PrefetchPoster>(); }

std::shared_ptr<AudioPrefetchQueue> GetAudioPrefetchQueue()
{
    const std::lock_guard lock(sQueueLock);
    if (sIsInitialized && !sQueue) sQueue = std::make_shared<AudioPrefetchQueue>();
    return sQueue;
}

void InitializeAudioPrefetching()
{
    const std::lock_guard lock(sQueueLock);
    sIsInitialized = true;
}

void ShutdownAudioPrefetching()
{
    std::unique_lock lock(sQueueLock);
    sIsInitialized = false;
    // Taken out under the lock but stopped without it, so those who ask meanwhile get null at once
    // and need not wait for the worker.
    const auto queue = std::exchange(sQueue, nullptr);
    lock.unlock();
    if (queue) queue->Shutdown();
}

}
