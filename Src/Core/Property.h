#pragma once
#include <CV/Core/SerializeableValue.h>
#include <CV/Core/Types.h>
#include <Core/OutputValue.h>
#include <string>
#include <variant>

namespace CV {

enum PropertyType { kPropertyType_Atomic = 1, kPropertyType_Binary, kPropertyType_Composite, kPropertyType_Unknown };

struct Property {
    std::variant<std::string, // the text of a typed value, which any type can read
                 ZB::BinaryData,
                 ObjectPtr<const OutputValueTree>, // an object in stored form
                 UlvoUnknownRef>                   // a live object: never persistent
        mValue;
    bool mIsPersistent;
    PropertyType GetType() const { return PropertyType(mValue.index() + 1); }
};
using PropertyPtr = ObjectPtr<const Property>;

// Throws exUnrecognizedSerializeableType.
PropertyPtr CreateProperty(const SerializeableValueBase& inValue, bool inPersistent);
PropertyPtr CreateProperty(ISerializeable& inObject); // the object as it is now

}
