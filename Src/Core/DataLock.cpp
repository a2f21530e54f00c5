#include "DataLock.h"
#include <Core/ChangeModel.h>
#include <algorithm>
#include <chrono>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace CV {

static thread_local int sOwnCalls = 0; // of LockLost, on this thread

bool DataLock::Lock(const IDataLockClientRef& inClient, UInt32& outLockID)
{
    QELCORE_REQUIRE(inClient != NULL);
    Ulvo::CriticalSectionLock lock(mCriticalSection, "DataLock::Lock");
    const IDataLockClientRef previousClient(mHolder.Get());
    if (!previousClient && mCurrentLockID != 0) return false;
    const Ulvo::WeakReference holder(inClient);
    if (!holder) throw Ulvo::NullInterfaceException(); // it could not be told when it loses the lock
    mHolder = holder;
    const std::thread::id previousThread = std::exchange(mHolderThread, std::this_thread::get_id());
    outLockID = mCurrentLockID = mNextLockID++;
    lock.Unlock();
    if (previousClient && previousClient != inClient) TellLoss(previousClient, previousThread);
    return true;
}

void DataLock::Unlock(UInt32 inLockID)
{
    const Ulvo::CriticalSectionLock lock(mCriticalSection, "DataLock::Unlock");
    if (inLockID != mCurrentLockID) return;
    mCurrentLockID = 0;
    mHolder = {};
}

void DataLock::ForceLock(UInt32& outLockID)
{
    Ulvo::CriticalSectionLock lock(mCriticalSection, "DataLock::ForceLock");
    const IDataLockClientRef previousClient(mHolder.Get());
    mHolder = {};
    const std::thread::id previousThread = mHolderThread;
    outLockID = mCurrentLockID = mNextLockID++;
    lock.Unlock();
    if (previousClient) TellLoss(previousClient, previousThread);
    // Another client may have taken the lock, and still wait for the one before it.
    while (mCallCount > sOwnCalls) std::this_thread::sleep_for(std::chrono::microseconds(50));
}

bool DataLock::IsWanted()
{
    if (mCallCount == 0) return false;
    const Ulvo::CriticalSectionLock lock(mCriticalSection, "DataLock::IsWanted");
    return std::ranges::count(mToldThreads, std::this_thread::get_id()) != 0;
}

void DataLock::TellLoss(const IDataLockClientRef& inClient, std::thread::id inThread)
{
    struct Call {
        Call(DataLock& ioLock, std::thread::id inThread) : mLock(ioLock), mThread(inThread)
        {
            const Ulvo::CriticalSectionLock lock(mLock.mCriticalSection);
            mLock.mToldThreads.push_back(mThread);
            ++mLock.mCallCount;
            ++sOwnCalls;
        }
        ~Call()
        {
            const Ulvo::CriticalSectionLock lock(mLock.mCriticalSection);
            mLock.mToldThreads.erase(std::ranges::find(mLock.mToldThreads, mThread));
            --mLock.mCallCount;
            --sOwnCalls;
        }
        DataLock& mLock;
        const std::thread::id mThread;
    };
    const Call call(*this, inThread);
    inClient->LockLost();
}

struct DataLockHolder::Hold {
    explicit Hold(const DataLockRef& inDataLock)
    {
        if (inDataLock->mIsHeld.exchange(true)) return;
        mDataLock = inDataLock;
        try {
            mDataLock->ForceLock(mLockID);
        } catch (...) { // a client has thrown
            Release();
            throw;
        }
    }
    ~Hold()
    {
        if (mDataLock) Release();
    }
    Hold(const Hold&) = delete;
    void Release()
    {
        mDataLock->Unlock(mLockID);
        mDataLock->mIsHeld = false;
    }
    DataLockRef mDataLock;
    UInt32 mLockID = 0;
};

struct OpenDataLocks {
    std::mutex mLock;
    std::vector<DataLockRef> mAll;
};
static OpenDataLocks& GetOpen()
{
    static OpenDataLocks& sOpen = *new OpenDataLocks;
    return sOpen;
}
std::atomic<bool> DataLock::sHasSharedParts{false};
void DataLock::Open(const DataLockRef& inLock)
{
    const std::lock_guard lock(GetOpen().mLock);
    GetOpen().mAll.push_back(inLock);
}
void DataLock::Close(const DataLockRef& inLock)
{
    const std::lock_guard lock(GetOpen().mLock);
    std::erase_if(GetOpen().mAll, [&](const DataLockRef& inOther) { return inOther.Get() == inLock.Get(); });
}

DataLockHolder::DataLockHolder(const IDataLockRef& inDataLock)
{
    const DataLockRef own(inDataLock);
    if (!own) return;
    mHolds.emplace_back(own);
    if (!DataLock::sHasSharedParts) return;
    std::vector<DataLockRef> all;
    {
        const std::lock_guard lock(GetOpen().mLock);
        all = GetOpen().mAll;
    }
    for (const DataLockRef& other : all) mHolds.emplace_back(other);
}

DataLockHolder::~DataLockHolder() = default;

}
