/*
 * Checks how a data lock passes between clients and the executor, which takes it with ForceLock. A
 * client's Lock takes it from another client, which hears of this through LockLost, but is refused
 * while the executor has it. Unlock goes by the id that locking gave out, so an outdated id
 * changes nothing. The last test checks that locking one project also stops clients of projects
 * that share nodes with it.
 */
#include <Core/ChangeModel.h>
#include <Core/DataLock.h>
#include <Core/TestRoot.h>
#include <atomic>
#include <functional>
#include <future>
#include <gtest/gtest.h>
#include <thread>

namespace {

struct Client : CV::IDataLockClient, Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Client, CV::IDataLockClient, Ulvo::IWeakReferenceCapable)
public:
    void LockLost() override
    {
        ++mLosses;
        // The count goes up first, so other threads can see the loss while the callback still
        // blocks.
        if (mOnLoss) mOnLoss();
    }
    std::atomic<int> mLosses{0};
    std::function<void()> mOnLoss;
};
// Offers no weak references, for which Lock throws.
struct StrongClient : CV::IDataLockClient {
    ULVO_OBJECT(StrongClient, CV::IDataLockClient)
public:
    void LockLost() override {}
};

}

TEST(DataLock, GoesToWhoAsksLastUnlessTheExecutorHasIt)
{
    const auto lock = Ulvo::MakeObject<CV::DataLock>();
    auto first = Ulvo::MakeObject<Client>();
    const auto second = Ulvo::MakeObject<Client>();
    CV::UInt32 id = 0, executorID = 0;
    EXPECT_TRUE(lock->Lock(first, id));
    EXPECT_EQ(id, 1u);
    EXPECT_TRUE(lock->Lock(first, id)); // again: nobody loses it
    EXPECT_TRUE(lock->Lock(second, id));
    // The repeated lock by the first client used up id 2.
    EXPECT_EQ(id, 3u);
    EXPECT_EQ(first->mLosses, 1);
    lock->Unlock(1); // long lost
    lock->ForceLock(executorID);
    EXPECT_EQ(second->mLosses, 1);
    // This id was lost to ForceLock, so the executor keeps the lock and the next Lock fails.
    lock->Unlock(id);
    EXPECT_FALSE(lock->Lock(first, id));
    lock->Unlock(executorID);
    EXPECT_TRUE(lock->Lock(first, id));

    first.Clear(); // gone, and the lock with it until the executor had it
    EXPECT_FALSE(lock->Lock(second, executorID));
    lock->Unlock(id);
    EXPECT_THROW(lock->Lock(Ulvo::MakeObject<StrongClient>(), id), Ulvo::NullInterfaceException);
    EXPECT_TRUE(lock->Lock(second, id));
}

TEST(DataLock, IsTheExecutorsOnceAllClientsHaveStopped)
{
    const auto lock = Ulvo::MakeObject<CV::DataLock>();
    const auto first = Ulvo::MakeObject<Client>(), second = Ulvo::MakeObject<Client>();
    std::promise<void> isTold, mayStop;
    std::atomic<bool> isReading = true;
    first->mOnLoss = [&] {
        // A promise can be set only once, so this callback must be replaced before the first
        // client loses the lock again.
        isTold.set_value();
        mayStop.get_future().wait();
        isReading = false;
    };
    CV::UInt32 id = 0, executorID = 0;
    lock->Lock(first, id);
    EXPECT_FALSE(lock->IsWanted());
    std::thread player([&, secondID = CV::UInt32()]() mutable { lock->Lock(second, secondID); });
    isTold.get_future().wait();
    EXPECT_FALSE(lock->IsWanted()); // the second one can wait
    // This needs a third thread: the main one is blocked in ForceLock and the player thread in the
    // first client's LockLost.
    std::thread release([&] {
        while (second->mLosses == 0) std::this_thread::yield(); // the executor has taken it from the second one
        mayStop.set_value();
    });
    lock->ForceLock(executorID);
    // The second client is the holder by now, but ForceLock must also have waited for the first,
    // which was still stopping.
    EXPECT_FALSE(isReading);
    lock->Unlock(executorID);
    player.join();
    release.join();

    // A client may change the model from inside LockLost: it doesn't wait for itself.
    first->mOnLoss = [&] {
        // Runs inside the outer ForceLock on the same thread, so waiting for LockLost to return
        // would deadlock.
        lock->ForceLock(executorID);
        lock->Unlock(executorID);
    };
    lock->Lock(first, id);
    lock->ForceLock(id);
    lock->Unlock(id);
}

TEST(DataLock, IsTakenWithThoseOfProjectsThatSharePartsWithThisOne)
{
    auto first = Ulvo::MakeObject<TestRoot>();
    const auto second = Ulvo::MakeObject<TestRoot>(), third = Ulvo::MakeObject<TestRoot>();
    const auto scene = Ulvo::MakeObject<TestNode>(), film = Ulvo::MakeObject<TestNode>();
    film->AddChild(scene);
    first->AddChild(scene);
    const auto player = Ulvo::MakeObject<Client>();
    const auto isStoppedByAnEditOf = [&](const auto& inRoot, const auto& inPlayed) {
        CV::UInt32 id = 0;
        EXPECT_TRUE(inPlayed->GetDataLock()->Lock(player, id));
        const int losses = player->mLosses;
        {
            // The nested holder must not tell the player again: exactly one loss is expected.
            const CV::DataLockHolder outer(inRoot->GetDataLock()), inner(inRoot->GetDataLock());
        }
        inPlayed->GetDataLock()->Unlock(id);
        return player->mLosses == losses + 1;
    };
    EXPECT_TRUE(isStoppedByAnEditOf(first, first));
    EXPECT_FALSE(isStoppedByAnEditOf(first, second));
    second->AddChild(film);
    // The second root reaches the scene only through the film, while the first holds it directly.
    EXPECT_TRUE(isStoppedByAnEditOf(first, second));
    EXPECT_TRUE(isStoppedByAnEditOf(second, first));
    EXPECT_FALSE(isStoppedByAnEditOf(first, third));
    third->AddChild(film); // with the scene in it
    EXPECT_TRUE(isStoppedByAnEditOf(first, third));

    // A player goes on for a moment when its project is closed.
    const CV::IDataLockRef dataLock = first->GetDataLock();
    CV::UInt32 id = 0;
    EXPECT_TRUE(dataLock->Lock(player, id));
    // The separate reference keeps the lock usable once the root is released, with the player
    // still holding it.
    first.Clear();
    const int losses = player->mLosses;
    {
        const CV::DataLockHolder edit(second->GetDataLock());
    }
    EXPECT_EQ(player->mLosses, losses + 1);
}
