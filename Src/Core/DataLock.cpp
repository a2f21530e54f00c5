#include "DataLock.h"
#include <Core/ChangeModel.h>
#include <algorithm>
#include <utility>

namespace CV {

static constinit Ulvo::CriticalSection sSharingLock; // guards the rings of all locks

// A call of LockLost that has not returned.
class DataLock::Loss {
public:
    explicit Loss(DataLock& ioLock) : mLock(ioLock), mOuter(std::exchange(sInnermost, this)) { ++mLock.mLossCount; }
    ~Loss()
    {
        sInnermost = mOuter;
        --mLock.mLossCount;
        mLock.mLossCount.notify_all();
    }
    Loss(const Loss&) = delete;

    /// How many calls this thread would wait for in vain, since it is inside them.
    static SInt32 CountOwn(const DataLock& inLock)
    {
        SInt32 count = 0;
        for (const Loss* loss = sInnermost; loss; loss = loss->mOuter) count += &loss->mLock == &inLock;
        return count;
    }

private:
    static inline thread_local const Loss* sInnermost = nullptr;
    DataLock& mLock;
    const Loss* const mOuter;
};

void DataLock::TellLoss(const IDataLockClientRef& inClient)
{
    const Loss loss(*this);
    inClient->LockLost();
}

bool DataLock::Lock(const IDataLockClientRef& inClient, UInt32& outLockID)
{
    QELCORE_REQUIRE(inClient != NULL);
    Ulvo::CriticalSectionLock lock(mCriticalSection);
    const IDataLockClientRef previousClient(mHolder.Get());
    if (!previousClient && mCurrentLockID != 0) return false;
    const Ulvo::WeakReference holder(inClient);
    if (!holder) throw Ulvo::NullInterfaceException(); // it could not be told when it loses the lock
    mHolder = holder;
    outLockID = mCurrentLockID = mNextLockID++;
    if (!previousClient || previousClient == inClient) return true;
    const Loss loss(*this); // an edit that takes the lock from here on waits for the former client, too
    lock.Unlock();
    previousClient->LockLost();
    return true;
}

void DataLock::Unlock(UInt32 inLockID)
{
    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    if (inLockID != mCurrentLockID) return;
    mCurrentLockID = 0;
    mHolder = {};
}

void DataLock::ForceLock(UInt32& outLockID)
{
    Ulvo::CriticalSectionLock lock(mCriticalSection);
    const IDataLockClientRef previousClient(mHolder.Get());
    mHolder = {};
    outLockID = mCurrentLockID = mNextLockID++;
    lock.Unlock();
    if (previousClient) TellLoss(previousClient);
    const SInt32 own = Loss::CountOwn(*this);
    for (SInt32 count = mLossCount; count > own; count = mLossCount) mLossCount.wait(count);
}

bool DataLock::IsBeingRead()
{
    return std::ranges::any_of(GetShared(/*inIsHeldToo=*/true), [](const DataLockRef& inLock) {
        const Ulvo::CriticalSectionLock lock(inLock->mCriticalSection);
        return inLock->mCurrentLockID != 0 || inLock->mLossCount != 0;
    });
}

void DataLock::ShareWith(DataLock& ioOther)
{
    const Ulvo::CriticalSectionLock lock(sSharingLock);
    const DataLock* shared = this;
    do {
        if (shared == &ioOther) return;
        shared = shared->mNextShared;
    } while (shared != this);
    std::swap(mNextShared, ioOther.mNextShared); // two rings become one
}

SInt32 DataLock::TakeLastCount(Ulvo::AtomicValue& ioCount) noexcept
{
    const Ulvo::CriticalSectionLock lock(sSharingLock);
    const SInt32 left = --ioCount;
    if (left != 0) return left;
    DataLock* previous = this;
    while (previous->mNextShared != this) previous = previous->mNextShared;
    previous->mNextShared = std::exchange(mNextShared, this);
    return left;
}

std::vector<DataLockRef> DataLock::GetShared(bool inIsHeldToo)
{
    const Ulvo::CriticalSectionLock lock(sSharingLock);
    std::vector<DataLockRef> shared;
    DataLock* next = this;
    do {
        if (inIsHeldToo || !next->mIsHeld) shared.emplace_back(next);
        next = next->mNextShared;
    } while (next != this);
    return shared;
}

DataLockHolder::DataLockHolder(const IDataLockRef& inDataLock)
{
    const DataLockRef dataLock(inDataLock);
    if (!dataLock) return;
    // An edit has them all already. A step that takes them again needs no memory, of which a roll-back may find none.
    const std::vector<DataLockRef> shared = dataLock->GetShared(/*inIsHeldToo=*/false);
    mHolds.reserve(shared.size());
    for (const DataLockRef& other : shared) mHolds.emplace_back(other);
    for (Hold& hold : mHolds) hold.Force(); // now that all are wanted: a player of one may read parts that ask another
}

DataLockHolder::~DataLockHolder() = default;

DataLockHolder::Hold::Hold(const DataLockRef& inDataLock) : mDataLock(inDataLock) { ++mDataLock->mHolderCount; }

DataLockHolder::Hold::~Hold()
{
    if (!mDataLock) return;
    if (mLockID != 0) {
        mDataLock->Unlock(mLockID);
        mDataLock->mIsHeld = false;
    }
    --mDataLock->mHolderCount;
}

void DataLockHolder::Hold::Force()
{
    if (mDataLock->mIsHeld.exchange(true)) return; // by an outer change
    QELCORE_ASSERT(!GetCorvelLock().IsHeldByThisThread(), "A player may need the model before it can stop.");
    mDataLock->ForceLock(mLockID);
}

}
