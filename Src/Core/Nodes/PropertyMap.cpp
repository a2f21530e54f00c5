/*
 * Serializes a property map as its properties alone, expecting the part's version to equal the
 * current one.
 */
#include <Core/CreatableClass.h>
#include <Core/PropertyMap.h>

namespace CV {

CV_CREATABLE_CLASS(PropertyMap)

void PropertyMap::Serialize(StoredPart& ioPart)
{
    const UInt32 inVersion = ioPart.GetVersion();
    QELCORE_ASSERT(inVersion == GetVersion());
    SerializeProperties(ioPart);
}

}
