/*
 * Checks handles that share one value until one of them writes. Initialize ties a handle to a lock
 * and has to come once, before Read and Write; copies of the handle take over value and lock.
 * Write holds the lock and works on a version of its own, which the handle shows once the returned
 * object is gone, or drops if an exception ends the scope. Read gives a version that later writes
 * leave alone.
 */
#include <UlvoFoundation/SharedObject.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

using namespace Ulvo;

namespace {

struct Settings {
    int mFirst = 1, mSecond = 1; // always equal for readers
    std::string mName;
};

TEST(SharedObjectTest, HandlesShareUntilOneWrites)
{
    CriticalSection section;
    SharedObject<Settings> first;
    first.Initialize(section);
    first.Write()->mName = "a";
    SharedObject<Settings> second(first), third;
    third = second;
    // The same address: copying handles does not copy the value.
    EXPECT_EQ(&*first.Read(), &*third.Read());
    EXPECT_EQ(third.GetCriticalSection(), &section);
    {
        const auto before = second.Read();
        const auto settings = second.Write();
        settings->mName = "b";
        // Even the writing thread reads the old version from the handle as long as settings
        // exists.
        EXPECT_EQ(second.Read()->mName, "a");
        // Needs another thread, as the holder of the lock could take it again.
        std::thread([&] { EXPECT_FALSE(section.try_lock()); }).join();
        EXPECT_EQ(before->mName, "a");
    }
    EXPECT_TRUE(section.try_lock());
    section.unlock();
    // Only second has the new version; first and third still share the old one.
    EXPECT_EQ(first.Read()->mName + second.Read()->mName + third.Read()->mName, "aba");
}

TEST(SharedObjectTest, AnExceptionLeavesEverythingAsItWas)
{
    CriticalSection section;
    SharedObject<Settings> shared;
    shared.Initialize(section);
    try {
        const auto settings = shared.Write();
        settings->mName = "half";
        // Leaving the scope this way destroys settings, which must drop the half-done version and
        // still give the lock back.
        throw std::runtime_error("");
    } catch (const std::runtime_error&) {
    }
    EXPECT_EQ(shared.Read()->mName, "");
    std::thread([&] {
        EXPECT_TRUE(section.try_lock());
        section.unlock();
    }).join();
}

TEST(SharedObjectTest, NeedsOneInitialization)
{
    TestReports reports;
    CriticalSection section;
    SharedObject<Settings> shared;
    EXPECT_THROW(shared.Read(), qelcore::config::Error);
    EXPECT_THROW(shared.Write(), qelcore::config::Error);
    shared.Initialize(section);
    EXPECT_THROW(shared.Initialize(section), qelcore::config::Error);
    // Each broken contract is reported once, in order: Read and Write before Initialize, then the
    // second Initialize.
    EXPECT_EQ(reports.Take(), (std::vector<std::string>{
                                  "contract mTag != NULL: ", "contract mTag != NULL: ", "contract mTag == NULL: "}));
}

TEST(SharedObjectTest, ReadersNeverSeeHalfAWrite)
{
    CriticalSection section;
    SharedObject<Settings> shared;
    shared.Initialize(section);
    std::vector<std::thread> threads;
    for (int i = 0; i < 2; ++i) {
        threads.emplace_back([&] {
            for (int round = 0; round < 5000; ++round) {
                // Lives until the end of the round and holds the lock for that time, so the other
                // writer can't start from the same old values.
                const auto settings = shared.Write();
                ++settings->mFirst;
                ++settings->mSecond;
            }
        });
        threads.emplace_back([&] {
            for (int round = 0; round < 5000; ++round) {
                const auto settings = shared.Read();
                // A failure ends only this thread's function, and the others run on.
                ASSERT_EQ(settings->mFirst, settings->mSecond);
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    // Starting at 1, two writers add 5000 each. A lost write would give less than 10001.
    EXPECT_EQ(shared.Read()->mFirst, 10001);
}

// Writes at the end of the process, where the sanitizers see what goes wrong.
struct WritesAtTheEnd {
    WritesAtTheEnd() { mShared.Initialize(mSection); }
    ~WritesAtTheEnd() { Write(); }
    void Write()
    {
        for (int i = 0; i < 3; ++i) mShared.Write()->mName = "a";
    }
    // Declared before mShared, so it is built first and destroyed last, and the lock outlives the
    // handle that uses it. The writes in the destructor run before either is gone.
    CriticalSection mSection;
    SharedObject<Settings> mShared;
};

TEST(SharedObjectTest, StaticObjectsMayWriteWhileTheProcessEnds)
{
    static WritesAtTheEnd sLast;
    sLast.Write();
    EXPECT_EQ(sLast.mShared.Read()->mName, "a");
}

}
