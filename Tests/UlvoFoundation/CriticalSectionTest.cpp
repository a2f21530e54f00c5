/*
 * Checks that a lock can be taken again by its holder but not by others, and that a pool hands out
 * its locks in a circle.
 */
#include <UlvoFoundation/CriticalSection.h>
#include <gtest/gtest.h>
#include <mutex>
#include <thread>

using namespace Ulvo;

namespace {

// Asks from a thread of its own, because the holder could take the lock again and would see it as
// free.
bool IsFree(CriticalSection& inSection)
{
    bool free = false;
    std::thread([&] {
        free = inSection.try_lock();
        if (free) inSection.unlock();
    }).join();
    return free;
}

TEST(CriticalSectionTest, HolderMayTakeItAgain)
{
    CriticalSection section;
    CriticalSectionLock outer(section, "outer");
    {
        const CriticalSectionLock inner(section);
        const std::unique_lock third(section, std::try_to_lock);
        EXPECT_TRUE(third);
    }
    EXPECT_FALSE(IsFree(section));
    outer.Unlock();
    EXPECT_TRUE(IsFree(section));
    outer.Unlock(); // gives back nothing twice
    EXPECT_TRUE(IsFree(section));
}

TEST(CriticalSectionPoolTest, HandsOutItsLocksInTurn)
{
    CriticalSectionPool pool;
    CriticalSection* const first = &pool.GetNext();
    // Calls 2 to 64 must differ from the first, and call 65 returns it again.
    for (int i = 0; i < 63; ++i) EXPECT_NE(&pool.GetNext(), first);
    EXPECT_EQ(&pool.GetNext(), first);
}

}
