/*
 * Drives a work queue that runs requests one after the other on its own thread. Semaphores bring
 * the test and that thread to known points, so that order, exceptions, stopping and release can be
 * checked without sleeping. The fixture starts a queue for each test and afterwards checks that no
 * request is left alive.
 */
#include "TestObjects.h"
#include <UlvoFoundation/Threads.h>
#include <functional>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <semaphore>
#include <stdexcept>
#include <thread>
#include <vector>

using namespace Ulvo;

namespace {

class Request : public IThreadedQueueRequest {
    ULVO_OBJECT(Request, IThreadedQueueRequest)
public:
    explicit Request(std::function<void()> inCall) : mCall(std::move(inCall)) {}
    void Run() override { mCall(); }

private:
    std::function<void()> mCall;
    Alive mAlive;
};

struct ThreadedWorkQueueTest : testing::Test {
    ThreadedWorkQueueTest() { EXPECT_TRUE(mQueue->Initialize("a name that is longer than the system takes")); }
    ~ThreadedWorkQueueTest()
    {
        // Must come before the check: the queue and the requests it holds have to be gone when the
        // count is read.
        mQueue.Clear();
        EXPECT_EQ(Alive::sCount, 0);
    }
    bool Queue(std::function<void()> inCall) { return mQueue->QueueRequest(MakeObject<Request>(std::move(inCall))); }
    void WaitUntilIdle()
    {
        std::binary_semaphore done(0);
        // If the queue refuses, the assertion returns here; the acquire below would otherwise wait
        // forever.
        ASSERT_TRUE(Queue([&] { done.release(); }));
        done.acquire();
    }
    InterfaceRef<ThreadedWorkQueue> mQueue = MakeObject<ThreadedWorkQueue>();
};

TEST_F(ThreadedWorkQueueTest, RunsRequestsInOrderAndOneManyTimes)
{
    std::vector<int> order;
    // The vector needs no lock: the queue's thread alone writes it, and the test reads it after
    // WaitUntilIdle has synchronized with that thread.
    for (int i = 0; i < 100; ++i) Queue([&, i] { order.push_back(i); });
    const IThreadedQueueRequestRef again = MakeObject<Request>([&] { order.push_back(-1); });
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(mQueue->QueueRequest(again));
    WaitUntilIdle();
    ASSERT_EQ(order.size(), 103u);
    for (int i = 0; i < 103; ++i) EXPECT_EQ(order[i], i < 100 ? i : -1);
}

TEST_F(ThreadedWorkQueueTest, AnExceptionEndsOnlyItsRequest)
{
    TestReports reports;
    Queue([] { throw std::runtime_error("the disk is full"); });
    WaitUntilIdle();
    EXPECT_EQ(reports.Take(),
              std::vector<std::string>{"assertion no exception leaves a queued request: the disk is full"});
}

TEST_F(ThreadedWorkQueueTest, StopWaitsForTheRunningRequestAndDropsTheOthers)
{
    std::binary_semaphore started(0);
    int ran = 0;
    Queue([&] {
        started.release();
        while (Queue([&] { ran += 100; })) std::this_thread::yield(); // until it is being stopped
        // Reached once the stop makes the queue refuse. Each request queued in the loop would add
        // 100, so a final 1 shows that they were dropped and that Stop waited for this line.
        ++ran;
    });
    started.acquire();
    mQueue->Stop();
    EXPECT_EQ(ran, 1);
    mQueue->Stop();
    EXPECT_FALSE(mQueue->Initialize("again"));
}

TEST_F(ThreadedWorkQueueTest, MayBeStoppedAndReleasedByItsOwnRequest)
{
    std::binary_semaphore given(0), released(0);
    Queue([&] {
        // Holds the queue's thread until the second request is waiting, so that there is something
        // for the stop to drop.
        given.acquire();
        mQueue->Stop();
        // Gives up the fixture's reference on the queue's own thread, so neither this nor the stop
        // may wait for that thread to end.
        mQueue.Clear();
        released.release();
    });
    Queue([] { ADD_FAILURE() << "runs after the stop"; });
    given.release();
    // From here on the request no longer touches mQueue, which the fixture's destructor clears
    // again.
    released.acquire();
    while (Alive::sCount > 0) std::this_thread::yield(); // the request that ran goes last
}

TEST(ThreadedWorkQueueWithoutThreadTest, TakesNothing)
{
    const InterfaceRef<ThreadedWorkQueue> queue = MakeObject<ThreadedWorkQueue>();
    EXPECT_FALSE(queue->QueueRequest(MakeObject<Request>([] {})));
    queue->Stop();
}

}
