#pragma once
#include <CV/Core/IProperties.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace CV {
class DataReader;
class DataWriter;
class Object;
class StoredPart;

/// One value of a property store. It never changes once it is in there.
struct Property;

/// A store of properties. Any thread may use it.
class PropertiesImpl : public IProperties {
public:
    static constexpr Guid kInterfaceID{"1C0F562A-12BB-429C-AD41-19FC3CAFB231"};
    using Interfaces = Ulvo::InterfaceList<PropertiesImpl, IProperties, PropertiesImpl>;

    /// Takes the persistent values into an empty store, for the copy of an object.
    void CopyInit(const PropertiesImpl& inSource);

    /// Takes all values, and replaces those under the same keys.
    void CopyFrom(const PropertiesImpl& inSource);

    ObjectPtr<const Property> GetProperty(const ImmutableString& inKey) const; // null: none

    /// A null property clears the key.
    void SetProperty(const ImmutableString& inKey, ObjectPtr<const Property> inProperty);

    /// Writes or reads the section "Properties".
    void SerializeProperties(StoredPart& ioPart);

    /// SerializeProperties for the writer, the general reader and the fast reader.
    void SerializePropertiesOut(DataWriter& inWriter);
    void SerializePropertiesIn(DataReader& inReader);
    void SerializeSelfInFromObject(const Object& inObject);

    /// Turns a key into the name of an element, and back. Decoding throws exInvalidKey.
    static std::string EncodeKey(std::string_view inKey);
    static ImmutableString DecodeKey(std::string_view inName);
    bool GetSerializeableValue(const ImmutableString& inKey, SerializeableValueBase& ioValue) override;
    bool GetBinaryData(const ImmutableString& inKey, ZB::BinaryData& outData) override;
    bool GetOpaqueUnknown(const ImmutableString& inKey, UlvoUnknownRef& ioValue) override;
    void SetSerializeableValue(const ImmutableString& inKey, const SerializeableValueBase& inValue,
                               bool inPersistent) override;
    void SetBinaryData(const ImmutableString& inKey, const ZB::BinaryData& inData, bool inPersistent) override;
    void SetOpaqueUnknown(const ImmutableString& inKey, const UlvoUnknownRef& inValue, bool inPersistent) override;
    void ClearValue(const ImmutableString& inKey) override;
    bool PropertyExists(const ImmutableString& inKey) override;
    void CloneProperties(InterfaceRef<IProperties>& outProperties) override;
    bool CopyProperty(const UlvoUnknownRef& inSource, const ImmutableString& inKey) override;
    PropertiesImpl(const PropertiesImpl&) = delete;

protected:
    PropertiesImpl() = default;
    ~PropertiesImpl() override;

private:
    struct PrivateImpl;
    std::vector<std::pair<ImmutableString, ObjectPtr<const Property>>> GetProperties(bool inPersistentOnly) const;

    /// Made for the first value: most objects never have one.
    PrivateImpl* mImpl = nullptr;
};
}
