/*
 * Checks executors, which run calls on other threads, and the main thread's queue, whose calls run
 * only when that thread pumps. A sub-executor runs its calls one by one on the threads of its
 * parent, which is why many tests let calls change plain variables and read them after
 * WaitUntilIdle. Semaphores and pauses fix the order where timing would otherwise decide.
 * Shortages of memory are simulated per thread with FailingAllocation, so it has to be created and
 * destroyed on the thread it is meant for.
 */
#include <qelcore/Threads.h>

#include "FailingAllocation.h"
#include "TestReports.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <semaphore>
#include <stdexcept>
#include <thread>

using namespace qelcore::threads;
using testing::ElementsAre;

namespace {

// Something a call holds that takes its time to go.
struct SlowRelease {
    std::atomic<int>& count;
    ~SlowRelease()
    {
        // The delay makes it likely that a wait which ends before the release is caught with too
        // low a count.
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        ++count;
    }
};

}

TEST(Executor, RunsCallsConcurrently)
{
    // Each call waits for all others, so they end only when four run at once.
    std::atomic<int> arrived{0};
    const auto executor = CreateIOBoundExecutor();
    // Both requests give the same shared executor.
    EXPECT_EQ(executor, CreateIOBoundExecutor());
    for (int i = 0; i < 4; ++i) {
        executor->AsyncCall([&arrived] {
            ++arrived;
            while (arrived < 4) std::this_thread::yield();
        });
    }
    executor->WaitUntilIdle();
    EXPECT_EQ(arrived, 4);
}

TEST(SubExecutor, RunsCallsOneByOneInOrder)
{
    constexpr int kCalls = 2000;
    std::vector<AsyncThreadedExecutorRef> executors;
    std::vector<std::vector<int>> results(8); // not guarded: only one call at a time may touch each
    for (auto& result : results) {
        // The reference points into the vector and is used only until the next element is added,
        // which may move them all.
        const auto& executor = executors.emplace_back(CreateSubExecutor(CreateIOBoundExecutor()));
        for (int i = 0; i < kCalls; ++i) executor->AsyncCall([&result, i] { result.push_back(i); });
    }
    for (const auto& executor : executors) executor->WaitUntilIdle();
    for (const auto& result : results) {
        ASSERT_EQ(result.size(), kCalls);
        // The right count together with rising order means that no call was lost, doubled or
        // overtaken.
        EXPECT_TRUE(std::is_sorted(result.begin(), result.end()));
    }
}

TEST(SubExecutor, PausesResumesAndStops)
{
    const auto executor = CreateSubExecutor(CreateIOBoundExecutor());
    std::vector<int> ran;
    // The first semaphore makes sure that the first call is running before the pause, which would
    // otherwise hold it back too. The second keeps it running until the pause is in force, so the
    // second call cannot slip through.
    std::binary_semaphore started(0), goOn(0);
    executor->AsyncCall([&] {
        started.release();
        goOn.acquire();
        ran.push_back(1);
    });
    executor->AsyncCall([&ran] { ran.push_back(2); });
    started.acquire();
    executor->Pause();
    goOn.release();
    executor->WaitUntilIdle(); // for the running call only
    EXPECT_THAT(ran, ElementsAre(1));

    auto held = std::make_shared<int>();
    // Stopping refuses new calls only. The second call, queued before, stays and runs after
    // Resume.
    executor->Stop();
    executor->AsyncCall([&ran, held] { ran.push_back(3); });
    EXPECT_EQ(held.use_count(), 1) << "what a refused call holds is released at once";

    executor->Resume();
    executor->WaitUntilIdle();
    EXPECT_THAT(ran, ElementsAre(1, 2));
}

TEST(SubExecutor, ReleasesCallsBeforeItIsIdle)
{
    std::atomic<int> released{0};
    auto executor = CreateSubExecutor(CreateIOBoundExecutor());
    for (int i = 0; i < 3; ++i)
        executor->AsyncCall([held = std::shared_ptr<SlowRelease>(new SlowRelease{released})] {});
    executor->WaitUntilIdle();
    EXPECT_EQ(released, 3);

    std::binary_semaphore ran(0);
    // Keeps the thread busy for a while, so the next call is most likely still queued when the
    // last reference here goes.
    executor->AsyncCall([] { std::this_thread::sleep_for(std::chrono::milliseconds(5)); });
    executor->AsyncCall([&ran] { ran.release(); });
    executor.reset(); // what is queued still runs
    ran.acquire();
}

TEST(SubExecutor, MayWaitForItselfInItsCalls)
{
    const auto parent = CreateIOBoundExecutor();
    const auto executor = CreateSubExecutor(parent);
    bool returned = false;
    executor->AsyncCall([&] {
        executor->AsyncCall([] {});
        // The call that waits is itself unfinished, so waiting for it would never end. The same
        // goes for the parent, on whose thread it runs.
        executor->WaitUntilIdle();
        parent->WaitUntilIdle();
        returned = true;
    });
    executor->WaitUntilIdle();
    EXPECT_TRUE(returned);
}

TEST(SubExecutor, LosesItsCallsWhenItsParentIsStopped)
{
    const auto parent = CreateSubExecutor(CreateIOBoundExecutor());
    const auto executor = CreateSubExecutor(parent);
    parent->Stop();
    const auto held = std::make_shared<int>();
    // The sub-executor itself is not stopped, but its parent gives it no thread. The call is
    // dropped with all it holds, and the wait must still return.
    executor->AsyncCall([held] {});
    executor->WaitUntilIdle();
    EXPECT_EQ(held.use_count(), 1);
}

// From the first call on, its thread has no memory.
TEST(SubExecutor, RunsTheCallsThatWaitThoughMemoryRunsOut)
{
    const auto executor = CreateSubExecutor(CreateIOBoundExecutor());
    std::optional<FailingAllocation> shortage;
    int ran = 0;
    bool hasFailed = false;
    // With the executor paused, all four calls are queued before the first one takes the memory
    // away. From then on, getting from one call to the next must work without an allocation.
    executor->Pause();
    executor->AsyncCall([&] { shortage.emplace(0, Shortage::kLasting); });
    executor->AsyncCall([&ran] { ++ran; });
    executor->AsyncCall([&] {
        // True only if something asked for memory in the meantime, which shows that the shortage
        // was really met.
        hasFailed = shortage->HasFailed();
        // Must happen on the thread that created the shortage, since the pointer to it is local to
        // the thread.
        shortage.reset();
    });
    executor->AsyncCall([&ran] { ++ran; });
    executor->Resume();
    executor->WaitUntilIdle();
    EXPECT_TRUE(hasFailed);
    EXPECT_EQ(ran, 2);
}

TEST(SubExecutor, ACallThatCannotBeQueuedIsGoneAndTheNextOneRuns)
{
    const auto executor = CreateSubExecutor(CreateIOBoundExecutor());
    int ran = 0;
    bool hasFailed = true;
    // Each round lets a later allocation of AsyncCall fail, until one round has no failure. If the
    // call needs two allocations, rounds 0 and 1 fail and round 2 ends the loop.
    for (std::size_t number = 0; hasFailed; ++number) {
        Call call = [&ran] { ++ran; };
        bool isQueued = false;
        {
            const FailingAllocation failure(number);
            try {
                executor->AsyncCall(std::move(call));
                isQueued = true;
            } catch (const std::bad_alloc&) {
            }
            // Read while the object exists; the shortage ends with this block, before the next
            // call is posted.
            hasFailed = failure.HasFailed();
        }
        // A failed attempt must not leave the executor believing that it is busy, or this call
        // would never run.
        executor->AsyncCall([] {});
        executor->WaitUntilIdle();
        // The call runs once if it was queued and not at all if AsyncCall threw. The exchange
        // resets the counter for the next round.
        EXPECT_EQ(std::exchange(ran, 0), isQueued ? 1 : 0);
    }
}

TEST(Executor, AnExceptionWithoutMemoryForItsReportEndsOnlyItsCall)
{
    // Held by the call, so its destructor runs when the call is released. That ends the shortage
    // after the exception has been dealt with.
    struct Ending {
        std::optional<FailingAllocation>& shortage;
        ~Ending() { shortage.reset(); } // on the thread of the call
    };
    const auto executor = CreateIOBoundExecutor();
    std::optional<FailingAllocation> shortage;
    executor->AsyncCall([&shortage, ending = std::make_shared<Ending>(shortage)] {
        shortage.emplace(0, Shortage::kLasting);
        throw 1;
    });
    executor->WaitUntilIdle();
    // An empty optional proves that the call was released before the executor became idle.
    EXPECT_FALSE(shortage);
}

TEST(Executor, ExceptionsEndOnlyTheirCall)
{
    TestReports reports;
    const auto executor = CreateSubExecutor(CreateIOBoundExecutor());
    bool ran = false;
    executor->AsyncCall([] { throw std::runtime_error("no such disk"); });
    executor->AsyncCall([] { throw 1; });
    // An empty call counts as one that throws. That makes three reports: one with the text of the
    // exception, one without text for the thrown int, and one whose wording is left open.
    executor->AsyncCall(nullptr);
    executor->AsyncCall([&ran] { ran = true; });
    executor->WaitUntilIdle();
    EXPECT_TRUE(ran);
    EXPECT_THAT(reports.Take(), ElementsAre(testing::EndsWith(": no such disk"), testing::EndsWith(": "), testing::_));
}

TEST(Executor, LeavesQueuedCallsWhenTheProcessEnds)
{
    // A plain fork would copy only the calling thread, so executor threads started by earlier
    // tests would be missing in the child.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto endProcess = [] {
        // Tells on standard error if a waiting call is destroyed, which must not happen at the end
        // of the process any more than running it.
        struct Loud {
            const char* text;
            ~Loud() { std::fputs(text, stderr); }
        };
        static std::binary_semaphore sStarted(0);
        // The reference leads to an object that is never deleted, since the running call may still
        // use it during exit. The executor in the next line is an ordinary static and is destroyed
        // then.
        static const auto& sPaused = *new AsyncThreadedExecutorRef(CreateSubExecutor(CreateIOBoundExecutor()));
        static const auto sExecutor = CreateSubExecutor(CreateIOBoundExecutor());
        sPaused->Pause();
        sExecutor->AsyncCall([] {
            sStarted.release();
            const auto waiting = CreateSubExecutor(sPaused);
            waiting->AsyncCall([] {});
            waiting->WaitUntilIdle(); // its call never gets a turn: this returns when the process ends
            std::fputs("finished", stderr);
        });
        sExecutor->AsyncCall([held = std::shared_ptr<Loud>(new Loud{"destroyed"})] { std::fputs("ran", stderr); });
        AsyncCallFromMainThread([held = std::shared_ptr<Loud>(new Loud{"destroyed"})] { std::fputs("ran", stderr); });
        // Exit starts only once the first call is running. That one may finish, and its word must
        // be the whole output.
        sStarted.acquire();
        std::exit(0);
    };
    EXPECT_EXIT(endProcess(), testing::ExitedWithCode(0), "^finished$");
}

TEST(MainThread, RunsCallsInTheOrderInWhichTheyAreDue)
{
    std::vector<int> ran;
    MainThread& mainThread = GetRegisteredMainThread();
    // Posted first but due last because of its delay in milliseconds; the two calls without one
    // run in the order of posting.
    mainThread.AsyncCall([&ran] { ran.push_back(3); }, 20);
    mainThread.AsyncCall([&ran] { ran.push_back(1); });
    AsyncCallFromMainThread([&ran] { ran.push_back(2); });
    EXPECT_TRUE(ran.empty());
    EXPECT_EQ(PumpMainThread(), 2u);
    EXPECT_EQ(PumpMainThread(10000), 1u) << "waits until the delay is over";
    EXPECT_THAT(ran, ElementsAre(1, 2, 3));

    const auto before = std::chrono::steady_clock::now();
    // With nothing to run, the pump uses up its whole waiting time.
    EXPECT_EQ(PumpMainThread(20), 0u);
    EXPECT_GE(std::chrono::steady_clock::now() - before, std::chrono::milliseconds(20));
}

TEST(MainThread, CallsMayPostAndPump)
{
    std::vector<int> ran;
    // Refers to the variable itself, so each run posts whatever it holds at that moment.
    std::function<void()> again = [&] {
        ran.push_back(0);
        AsyncCallFromMainThread(again);
    };
    again();
    EXPECT_EQ(PumpMainThread(), 1u) << "a call that posts itself waits for the next pump";
    // The queue still has a copy of the old function. The first pump runs it and so posts the
    // empty one, the second runs that, and the third finds nothing and ends the loop.
    again = [] {};
    while (PumpMainThread() > 0) {
    }

    ran.clear();
    AsyncCallFromMainThread([&ran] {
        PumpMainThread();
        ran.push_back(2);
    });
    AsyncCallFromMainThread([&ran] { ran.push_back(1); });
    // The first call pumps and thereby runs the second within itself. The outer pump counts only
    // the call it ran, hence 1 and the order 1, 2.
    EXPECT_EQ(PumpMainThread(), 1u);
    EXPECT_THAT(ran, ElementsAre(1, 2));
}

TEST(StandingCall, RunsOnceForAllPostsThoughThereIsNoMemory)
{
    int count = 0;
    // Created before the shortage begins: posting and pumping may not allocate, but the
    // constructor may.
    std::optional<StandingCall> call([&count] { ++count; });
    for (int round = 1; round <= 2; ++round) {
        const FailingAllocation none(0, Shortage::kLasting);
        call->Post(100000);
        EXPECT_EQ(PumpMainThread(), 0u);
        call->Post(); // sooner
        // A later time does not put off a call that is already due sooner. The three posts of a
        // round lead to a single run.
        call->Post(100000);
        EXPECT_EQ(PumpMainThread(), 1u);
        EXPECT_EQ(count, round);
    }
    call->Post();
    // A run that was posted still takes place after its owner is gone.
    call.reset();
    EXPECT_EQ(PumpMainThread(), 1u);
    EXPECT_EQ(count, 3);
}

TEST(MainThread, IsPumpedByItselfAlone)
{
    TestReports reports;
    const std::uint32_t mainThreadID = GetCurrentThreadID();
    ASSERT_TRUE(IsMainThread());
    bool ran = false;
    std::thread([&] {
        EXPECT_FALSE(IsMainThread());
        EXPECT_NE(GetCurrentThreadID(), mainThreadID);
        EXPECT_NE(GetCurrentThreadID(), 0u);
        AsyncCallFromMainThread([&ran] { ran = true; });
        // A pump from another thread runs nothing and reports a failed assertion, while posting
        // from there is allowed.
        EXPECT_EQ(PumpMainThread(), 0u);
        EXPECT_THAT(reports.Take(), ElementsAre("assertion IsMainThread(): "));
        // The role moves to the thread that registers last, so the test has to take it back after
        // the join for its own pumping to work.
        RegisterMainThread();
        EXPECT_TRUE(IsMainThread());
    }).join();
    EXPECT_FALSE(IsMainThread());
    RegisterMainThread();
    EXPECT_FALSE(ran);
    EXPECT_TRUE(PumpMainThreadUntil([&ran] { return ran; }));
    // The condition never holds, so this gives up after 10 milliseconds and returns false.
    EXPECT_FALSE(PumpMainThreadUntil([] { return false; }, 10));
}
