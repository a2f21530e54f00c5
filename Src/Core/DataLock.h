#pragma once
#include <CV/Core/IExecutor.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <atomic>
#include <thread>
#include <vector>

namespace CV {

// Tells who works on the data of one executor: nobody, a client, or the executor itself, which takes the lock from
// whoever has it. Every hold has an ID of its own, so that an old one never ends a later one.
class DataLock : public IDataLock {
    ULVO_OBJECT(DataLock, IDataLock, DataLock)
public:
    static constexpr Guid kInterfaceID{"AE26A3D4-8202-4B43-8761-C5C9515F682A"};
    bool Lock(const IDataLockClientRef& inClient, UInt32& outLockID) override;
    void Unlock(UInt32 inLockID) override;
    // For the executor: always succeeds. The ID is set before the client hears that it lost the lock.
    void ForceLock(UInt32& outLockID);
    /// Whether somebody waits for the client that has taken the lock on this thread to stop reading.
    bool IsWanted();
    static void Open(const InterfaceRef<DataLock>& inLock);
    static void Close(const InterfaceRef<DataLock>& inLock);
    static std::atomic<bool> sHasSharedParts;

private:
    friend class DataLockHolder;
    void TellLoss(const IDataLockClientRef& inClient, std::thread::id inThread);

    std::atomic<bool> mIsHeld{false};       // by a DataLockHolder
    std::atomic<int> mCallCount{0};         // clients that have not answered LockLost yet
    Ulvo::CriticalSection mCriticalSection; // guards the rest; never held while a client is called
    UInt32 mNextLockID = 1;
    std::thread::id mHolderThread;
    std::vector<std::thread::id> mToldThreads;
    UInt32 mCurrentLockID = 0;   // 0: nobody has the lock
    Ulvo::WeakReference mHolder; // empty while the executor has it
};
using DataLockRef = InterfaceRef<DataLock>;

}
