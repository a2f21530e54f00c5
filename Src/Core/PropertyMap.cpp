/*
 * Reads or writes a property map once the part's version passes the check.
 */
#include <Core/CreatableClass.h>
#include <Core/PropertyMap.h>
#include <Utils/ExpectVersion.h>

namespace CV {

CV_CREATABLE_CLASS(PropertyMap)

void PropertyMap::Serialize(StoredPart& ioPart)
{
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    SerializeProperties(ioPart);
}

}
