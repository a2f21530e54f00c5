#pragma once
#include <CV/Corvel/Corvel.h>
#include <Core/MessagePool.h>
#include <UlvoFoundation/CriticalSection.h>
#include <optional>

namespace CV {

/// When the messages of a change go out if this thread is in the middle of an edit.
enum class Delivery {
    kWithRunningEdit, // merged with those of that edit, and dropped if it fails
    kAtOnce           // by themselves, as soon as the change is made
};

/// Changes the model under its lock. The messages of the change are merged, and go out when the lock is free again.
/// If inChange throws, nobody hears of it: it must have changed nothing.
template <class Change>
void ChangeModel(const char* inLockName, const Change& inChange, Delivery inDelivery = Delivery::kWithRunningEdit)
{
    std::optional<MessagePool> pool;
    if (inDelivery == Delivery::kAtOnce || !MessagePipe::GetForCurrentThread()) pool.emplace();
    {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock(), inLockName);
        inChange();
    }
    if (pool) pool->BroadcastMessages();
}

}
