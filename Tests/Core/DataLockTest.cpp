#include <Core/DataLock.h>
#include <gtest/gtest.h>

namespace {

struct Client : CV::IDataLockClient, Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Client, CV::IDataLockClient, Ulvo::IWeakReferenceCapable)
public:
    void LockLost() override { ++mLosses; }
    int mLosses = 0;
};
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
    EXPECT_EQ(id, 3u);
    EXPECT_EQ(first->mLosses, 1);
    lock->Unlock(1); // long lost
    lock->ForceLock(executorID);
    EXPECT_EQ(second->mLosses, 1);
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
