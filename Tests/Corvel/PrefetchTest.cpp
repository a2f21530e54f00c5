/*
 * Tests the queue that passes audio prefetch requests to sources on a worker thread, and the
 * poster through which renderers reach it. Source records the sample count of each request, which
 * the tests use as a serial number to see what arrived and in which order. Holding its gate stops
 * the worker inside a call, so a test can fill the queue behind it. The last tests check the
 * limits of a request and posting while the library starts and stops.
 */
#include <CV/Media/IPrefetch.h>
#include <Core/TestMemory.h>
#include <Media/Prefetch.h>
#include <Project/TestProject.h>
#include <condition_variable>
#include <mutex>
#include <numeric>
#include <qelcore/TestReports.h>
#include <stdexcept>
#include <thread>

using namespace CV;

namespace {

/// Notes the number of samples of each request, and can keep the worker waiting.
class Source : public SN::IAsyncAudioSource {
    ULVO_OBJECT(Source, SN::IAsyncAudioSource)
public:
    void PrefetchAudio(const TickTime& inTime, UInt32 inNumFrames) override
    {
        {
            const std::lock_guard lock(mLock);
            mRequests.push_back(inNumFrames);
        }
        mChanged.notify_all();
        // Taken after the request is noted and mLock is free again. A test that holds mGate can
        // thus learn from WaitFor that the worker has arrived here and is stuck.
        const std::lock_guard pass(mGate);
    }
    // Returns once the newest request has the given number. After 20 seconds it returns whatever
    // is there, so a lost request fails a comparison and doesn't hang the test.
    std::vector<UInt32> WaitFor(UInt32 inLastRequest)
    {
        std::unique_lock lock(mLock);
        const auto isThere = [&] { return !mRequests.empty() && mRequests.back() == inLastRequest; };
        mChanged.wait_for(lock, std::chrono::seconds(20), isThere);
        return mRequests;
    }

    std::mutex mGate;

private:
    std::mutex mLock;
    std::condition_variable mChanged;
    std::vector<UInt32> mRequests;
};

TEST(Prefetch, KeepsTheOrderAndDropsWhatFindsNoRoomOrHasWaitedTooLong)
{
    const auto source = MakeObject<Source>();
    const auto queue = std::make_unique<AudioPrefetchQueue>();
    const auto now = std::chrono::steady_clock::now();
    const auto post = [&](UInt32 inNumber) {
        // A time an hour ahead keeps requests from growing stale, however long the gate is held.
        queue->Post({source, kTime_Zero, inNumber, now + std::chrono::hours(1)});
    };
    constexpr UInt32 kLastThatFits = AudioPrefetchQueue::kCapacity;
    {
        const std::lock_guard hold(source->mGate);
        post(0);
        source->WaitFor(0);
        // Request 0 has left the queue and waits at the gate, so 1 to kCapacity fill it, and the
        // 99 after them find no room.
        for (UInt32 number = 1; number < kLastThatFits + 100; ++number) post(number);
    }
    source->WaitFor(kLastThatFits);
    // Has already waited as long as is allowed, so it must be dropped, while the request after it
    // still arrives.
    queue->Post({source, kTime_Zero, 0, now - AudioPrefetchQueue::kLongestWait});
    post(kLastThatFits + 1);

    // The numbers 0 to kCapacity + 1, without the 99 dropped ones and without a second 0.
    std::vector<UInt32> expected(kLastThatFits + 2);
    std::iota(expected.begin(), expected.end(), 0);
    EXPECT_EQ(source->WaitFor(kLastThatFits + 1), expected);
}

TEST(Prefetch, ASourceThatFailsHoldsUpNoOther)
{
    class FailingSource : public SN::IAsyncAudioSource {
        ULVO_OBJECT(FailingSource, SN::IAsyncAudioSource)
    public:
        // An exception that left the worker's thread function would end the whole process.
        void PrefetchAudio(const TickTime&, UInt32) override { throw std::runtime_error("The disk is gone."); }
    };
    TestReports reports;
    const auto source = MakeObject<Source>();
    const auto queue = std::make_unique<AudioPrefetchQueue>();
    const auto neverStale = std::chrono::steady_clock::now() + std::chrono::hours(1);
    {
        // With the worker stuck in request 1, both failing sources and request 2 are queued before
        // any of them runs.
        const std::lock_guard hold(source->mGate);
        queue->Post({source, kTime_Zero, 1, neverStale});
        source->WaitFor(1);
        for (int count = 0; count < 2; ++count) queue->Post({MakeObject<FailingSource>(), kTime_Zero, 1, neverStale});
        queue->Post({source, kTime_Zero, 2, neverStale});
    }
    EXPECT_EQ(source->WaitFor(2), (std::vector<UInt32>{1, 2}));
}

TEST(Prefetch, StoppingNeedsNoMemory)
{
    auto queue = std::make_unique<AudioPrefetchQueue>();
    // Starts after the queue is made, so only its destruction falls into the shortage.
    const FailingAllocation shortage(0, Shortage::kLasting);
    queue.reset();
    EXPECT_FALSE(shortage.HasFailed());
}

TEST(Prefetch, RefusesATimeBeforeZeroAndTooManySamples)
{
    const StartedLibrary library;
    const auto source = MakeObject<Source>();
    const IPrefetchRef poster = CreatePrefetchPoster();
    TestReports reports;
    EXPECT_THROW(poster->PrefetchAudio(source, TickTime(-1.0), 1), qelcore::config::Error);
    // 0x80000000 samples are the most that is accepted; this is one more.
    EXPECT_THROW(poster->PrefetchAudio(source, kTime_Zero, 0x80000001), qelcore::config::Error);
    poster->PrefetchAudio(source, kTime_Zero, 0x80000000);
    EXPECT_EQ(source->WaitFor(0x80000000), std::vector<UInt32>{0x80000000});
}

TEST(Prefetch, StopsWithTheLibraryAndStartsAgainWhileRenderersPost)
{
    const auto busySource = MakeObject<Source>();
    IPrefetchRef poster;
    {
        const StartedLibrary library;
        // The poster is kept beyond the library that it was made in, and must remain usable
        // through the stops and starts below.
        poster = CreatePrefetchPoster();
    }
    {
        const auto post = [&](const std::stop_token& inStop) {
            for (; !inStop.stop_requested(); std::this_thread::yield())
                poster->PrefetchAudio(busySource, kTime_Zero, 1);
        };
        // The destructors ask both threads to stop and join them, so nobody posts any more when
        // the block ends.
        const std::jthread first(post), second(post);
        for (int round = 0; round < 20; ++round) {
            const StartedLibrary library;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
    }
    const auto source = MakeObject<Source>();
    // Posted while the library is stopped, so it is dropped and not kept for the next start: only
    // 2 arrives.
    poster->PrefetchAudio(source, kTime_Zero, 1);
    const StartedLibrary library;
    poster->PrefetchAudio(source, kTime_Zero, 2);
    EXPECT_EQ(source->WaitFor(2), std::vector<UInt32>{2});
}

}
