#pragma once
#include <CV/Core/IExecutor.h>
#include <CV/Corvel/Corvel.h>
#include <Core/MessagePool.h>
#include <UlvoFoundation/CriticalSection.h>
#include <optional>
#include <vector>

namespace CV {
class DataLock;
using DataLockRef = InterfaceRef<DataLock>;

/// Holds the data lock of a project for a change, and those of projects that have parts in common with it. A change
/// inside another one shares its hold.
class DataLockHolder {
public:
    /// Empty for objects in no project, and for what no player reads.
    explicit DataLockHolder(const IDataLockRef& inDataLock);
    ~DataLockHolder();
    DataLockHolder(const DataLockHolder&) = delete;

private:
    class Hold {
    public:
        explicit Hold(const DataLockRef& inDataLock);
        Hold(Hold&&) = default;
        ~Hold();
        void Force();

    private:
        DataLockRef mDataLock;
        UInt32 mLockID = 0;
    };
    std::vector<Hold> mHolds;
};

/// When the messages of a change go out if this thread is in the middle of an edit.
enum class Delivery {
    kWithRunningEdit, // merged with those of that edit, and dropped if it fails
    kAtOnce           // by themselves, as soon as the change is made
};

/// The one way to change the model: under its lock, and after the player of the project has stopped reading. Pass the
/// object's GetDataLock(), or an empty one where no player reads what changes. The messages are merged, and reach parent
/// nodes before the locks are free again; listeners hear of it later. If inChange throws, it must have changed nothing,
/// and no listener hears of it.
template <class Change>
void ChangeModel(const IDataLockRef& inDataLock, const Change& inChange,
                 Delivery inDelivery = Delivery::kWithRunningEdit)
{
    const DataLockHolder dataLock(inDataLock);
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    std::optional<MessagePool> pool;
    if (inDelivery == Delivery::kAtOnce || !MessagePipe::GetForCurrentThread()) pool.emplace();
    inChange();
    if (pool) pool->BroadcastMessages();
}

}
