/*
 * Passes a single lock between clients and an executor under one critical section. A client can
 * take it from another client but not from the executor, and a client that loses it this way is
 * told after the critical section is left.
 */
#include "DataLock.h"

namespace CV {

bool DataLock::Lock(const IDataLockClientRef& inClient, UInt32& outLockID)
{
    QELCORE_REQUIRE(inClient != NULL);
    Ulvo::CriticalSectionLock lock(mCriticalSection, "DataLock::Lock");
    const IDataLockClientRef previousClient(mHolder.Get());
    if (!previousClient && mCurrentLockID != 0) return false;
    const Ulvo::WeakReference holder(inClient);
    if (!holder) throw Ulvo::NullInterfaceException(); // it could not be told when it loses the lock
    mHolder = holder;
    // IDs count up from 1: if one client holds 1 and another takes over with 2, the first one's
    // late Unlock(1) matches nothing and the new hold stays.
    outLockID = mCurrentLockID = mNextLockID++;
    lock.Unlock();
    if (previousClient && previousClient != inClient) previousClient->LockLost();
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
    outLockID = mCurrentLockID = mNextLockID++;
    lock.Unlock();
    if (previousClient) previousClient->LockLost();
}

}
