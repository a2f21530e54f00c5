#include <UlvoFoundation/SharedObject.h>
#include <array>

namespace Ulvo {

namespace {

thread_local bool sThreadEnds = false;

struct KeptObjects {
    ~KeptObjects() { sThreadEnds = true; }
    std::array<std::shared_ptr<const void>, 2> mObjects;
    std::size_t mNext = 0;
};

}

void KeepReplacedObject(std::shared_ptr<const void> inObject)
{
    if (sThreadEnds) return; // static objects still write when those of the thread are gone
    thread_local KeptObjects sKept;
    sKept.mObjects[sKept.mNext].swap(inObject);
    sKept.mNext ^= 1;
}

}
