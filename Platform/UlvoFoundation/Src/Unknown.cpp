/*
 * Publishes an object to weak references: the pointer is stored first, then the count, whose
 * release order makes the pointer visible.
 */
#include <UlvoFoundation/Unknown.h>

namespace Ulvo {

ReferenceBroker::~ReferenceBroker() { QELCORE_ASSERT(mObject == NULL); }

void ReferenceBroker::SetObject(UlvoUnknown* inObject)
{
    QELCORE_REQUIRE(inObject != NULL);
    QELCORE_REQUIRE(mObject == NULL);
    mObject.store(inObject, std::memory_order_relaxed);
    mCount.store(1, std::memory_order_release); // from here on weak references find it
}

}
