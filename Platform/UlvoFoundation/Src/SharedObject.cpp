#include <UlvoFoundation/SharedObject.h>
#include <array>

namespace Ulvo {

void KeepReplacedObject(std::shared_ptr<const void> inObject)
{
    thread_local std::array<std::shared_ptr<const void>, 2> sKept;
    thread_local std::size_t sNext = 0;
    sKept[sNext].swap(inObject);
    sNext ^= 1;
}

}
