#pragma once
#include <CV/Core/IExecutor.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>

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

private:
    Ulvo::CriticalSection mCriticalSection; // guards the rest; never held while a client is called
    UInt32 mNextLockID = 1;
    UInt32 mCurrentLockID = 0;   // 0: nobody has the lock
    Ulvo::WeakReference mHolder; // empty while the executor has it
};
using DataLockRef = InterfaceRef<DataLock>;

}
