#pragma once
#include <CV/Core/IExecutor.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <atomic>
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
    // For the executor: always succeeds. The ID is set before the client hears that it lost the lock. It returns when
    // all clients have stopped that were told before, also by other clients.
    void ForceLock(UInt32& outLockID);
    /// Whether a change of the model waits for a client to stop reading. One that is busy for long should ask now and
    /// then. Another client can wait: if each stopped for the next one, none would get to its end.
    bool IsWanted() const { return mHolderCount != 0; }

    /// Whether a client reads the data of this executor, or of one that has parts in common with it.
    bool IsBeingRead();

    /// Two projects have parts in common from now on, so whoever changes one takes the locks of both. It needs no
    /// memory.
    void ShareWith(DataLock& ioOther);
    /// For its reference count: a lock that others find in the ring can be held. It stays there while a player has it,
    /// which may go on reading such parts for a moment after its project was closed.
    SInt32 TakeLastCount(Ulvo::AtomicValue& ioCount) noexcept;

private:
    friend class DataLockHolder;
    class Loss;
    void TellLoss(const IDataLockClientRef& inClient);
    std::vector<InterfaceRef<DataLock>> GetShared(bool inIsHeldToo); // with this one

    std::atomic<SInt32> mHolderCount{0};    // DataLockHolders that have it, or are about to
    std::atomic<bool> mIsHeld{false};       // by one of them
    std::atomic<SInt32> mLossCount{0};      // clients that have not answered LockLost yet
    Ulvo::CriticalSection mCriticalSection; // guards what follows; never held while a client is called
    UInt32 mNextLockID = 1;
    UInt32 mCurrentLockID = 0;    // 0: nobody has the lock
    Ulvo::WeakReference mHolder;  // empty while the executor has it
    DataLock* mNextShared = this; // a ring, under a lock of its own
};
using DataLockRef = InterfaceRef<DataLock>;

}
