#include <Core/LeftObject.h>
#include <UlvoFoundation/CriticalSection.h>
#include <qelcore/Threads.h>
#include <utility>

namespace CV {

static constinit Ulvo::CriticalSection sLock; // there before the first static object and after the last
static constinit LeftObject* sFirst = nullptr;
static const auto& sReleaseAll = *new qelcore::threads::StandingCall(&LeftObject::ReleaseAll);

void LeftObject::Leave(Ulvo::UlvoUnknown* inObject) noexcept
{
    {
        const Ulvo::CriticalSectionLock lock(sLock);
        mObject = inObject;
        mNext = std::exchange(sFirst, this);
    }
    sReleaseAll.Post();
}

void LeftObject::ReleaseAll() // those that are there now: a renderer may go on leaving others
{
    Ulvo::CriticalSectionLock lock(sLock);
    LeftObject* next = std::exchange(sFirst, nullptr);
    lock.Unlock();
    while (next) {
        Ulvo::UlvoUnknown* const object = next->mObject; // its place may go with it
        next = std::exchange(next->mNext, nullptr);
        object->Release();
    }
}

}
