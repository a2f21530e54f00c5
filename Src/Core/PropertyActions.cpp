/*
 * Makes a property store with undoable changes into a creatable class whose stored form is just
 * its properties.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Core/Node.h>
#include <Utils/ExpectVersion.h>

namespace CV {

// A free-standing store with undoable changes; sends no messages.
class PropertyActions : public PropertyActionsImpl, public ISerializeable {
    ULVO_OBJECT(PropertyActions, PropertyActionsImpl, ISerializeable, PropertyActions)
public:
    static constexpr Guid kInterfaceID{"09216EBC-02D4-4160-9F05-92699E9C4696"};
    static constexpr StoredClass kStored{"PropertyActions", kPropertyActionsClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    // Serves writing and reading alike, since SerializeProperties asks the part for its direction.
    // The version check comes before the properties are touched.
    void Serialize(StoredPart& ioPart) override
    {
        ExpectVersion(ioPart.GetVersion(), GetVersion());
        SerializeProperties(ioPart);
    }
};
CV_CREATABLE_CLASS(PropertyActions)

}
