/*
 * Keeps properties by key as shared constant objects, so a reader takes a pointer under the lock
 * and uses the value after releasing it. The setters wrap text, binary data, an object's stored
 * form or a live object in a Property and pass it to SetProperty. Copying between stores shares
 * these objects instead of duplicating their values. SerializeProperties both writes and reads,
 * depending on the part it is given. The map is made when first needed, so the methods must cope
 * with a null mImpl.
 */
#include "Property.h"
#include <CV/Core/ISerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/Node.h>
#include <Core/PropertyMap.h>
#include <Core/SerializeableValues.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/ExpectVersion.h>
#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>
#include <map>
#include <memory>
#include <type_traits>

namespace CV {

PropertyPtr CreateProperty(const SerializeableValueBase& inValue, bool inPersistent)
{
    // Relies on the type numbers running from char to Guid; a number outside that range throws
    // before a property is made.
    if (inValue.GetType() < SerializeableTypeInfo<char>::kType ||
        inValue.GetType() > SerializeableTypeInfo<Guid>::kType) {
        QELCORE_ASSERT(false, "SwitchOnType(): unrecognized type.\r\n");
        throw exUnrecognizedSerializeableType();
    }
    return std::make_shared<const Property>(inValue.ToUTF8Text(), inPersistent);
}

PropertyPtr CreateProperty(ISerializeable& inObject)
{
    return std::make_shared<const Property>(std::make_shared<const OutputValueTree>(inObject), true);
}

struct PropertiesImpl::PrivateImpl {
    std::map<ImmutableString, PropertyPtr> mProperties; // empty ones were cleared: an undo finds their place again

    // CopyInit and SerializeProperties call this before they expect an empty map, since cleared
    // entries would still count as content.
    void ForgetCleared(Ulvo::CriticalSection& ioLock)
    {
        const Ulvo::CriticalSectionLock lock(ioLock); // other threads may be reading
        std::erase_if(mProperties, [](const auto& inEntry) { return !inEntry.second; });
    }
};

// Guards the values of a store. Many stores share one lock, so it is not held while an object is asked, filled or
// released.
static Ulvo::CriticalSection& GetLock(const PropertiesImpl* inStore)
{
    constexpr int kIndexBits = 6;
    constexpr UInt64 kGoldenRatio = 0x9E3779B97F4A7C15u; // multiplying by it spreads an address over the top bits
    static constinit std::array<Ulvo::CriticalSection, 1 << kIndexBits> sLocks;
    // The top 6 bits of the 64-bit product, shifted down by 58, give an index from 0 to 63. Two
    // stores may share a lock, so code holding one must not go on to take another store's.
    return sLocks[reinterpret_cast<std::uintptr_t>(inStore) * kGoldenRatio >> (64 - kIndexBits)];
}

PropertiesImpl::~PropertiesImpl() { delete mImpl; }

// An empty result means that the key is unknown or was cleared; callers can't tell which.
PropertyPtr PropertiesImpl::GetProperty(const ImmutableString& inKey) const
{
    const Ulvo::CriticalSectionLock lock(GetLock(this));
    if (!mImpl) return nullptr;
    const auto found = mImpl->mProperties.find(inKey);
    return found == mImpl->mProperties.end() ? nullptr : found->second;
}

std::vector<std::pair<ImmutableString, PropertyPtr>> PropertiesImpl::GetProperties(bool inPersistentOnly) const
{
    std::vector<std::pair<ImmutableString, PropertyPtr>> properties;
    const Ulvo::CriticalSectionLock lock(GetLock(this));
    if (!mImpl) return properties;
    // Skips cleared entries and leaves the rest in key order, which CopyInit relies on.
    std::copy_if(
        mImpl->mProperties.begin(), mImpl->mProperties.end(), std::back_inserter(properties),
        [=](const auto& inEntry) { return inEntry.second && (inEntry.second->mIsPersistent || !inPersistentOnly); });
    return properties;
}

void PropertiesImpl::SetProperty(const ImmutableString& inKey, PropertyPtr inProperty)
{
    // The old one goes with the argument, after the lock.
    const Ulvo::CriticalSectionLock lock(GetLock(this));
    // An empty pointer clears. Swapping leaves the old property in the parameter, which outlives
    // the lock, so a destructor it may trigger runs unlocked.
    if (inProperty) {
        if (!mImpl) mImpl = new PrivateImpl;
        mImpl->mProperties[inKey].swap(inProperty);
    } else if (mImpl) {
        // Clearing a key that is present leaves its entry with an empty pointer. For an unknown
        // key nothing is added, and no map is made.
        if (const auto found = mImpl->mProperties.find(inKey); found != mImpl->mProperties.end())
            found->second.swap(inProperty);
    }
}

void PropertiesImpl::ClearValue(const ImmutableString& inKey) { SetProperty(inKey, nullptr); }
bool PropertiesImpl::PropertyExists(const ImmutableString& inKey) { return GetProperty(inKey) != nullptr; }

void PropertiesImpl::CopyInit(const PropertiesImpl& inSource)
{
    // Cleared entries must go first or the assertion below would count them.
    if (mImpl) mImpl->ForgetCleared(GetLock(this));
    if (mImpl) QELCORE_ASSERT(mImpl->mProperties.empty());
    auto properties = inSource.GetProperties(/*inPersistentOnly=*/true);
    if (properties.empty()) return;
    const Ulvo::CriticalSectionLock lock(GetLock(this));
    if (!mImpl) mImpl = new PrivateImpl;
    // The list comes in key order and the map is empty, so the end is the right place for the next
    // entry and no search is needed.
    for (auto& [key, property] : properties)
        mImpl->mProperties.try_emplace(mImpl->mProperties.end(), key, std::move(property));
}

void PropertiesImpl::CopyFrom(const PropertiesImpl& inSource)
{
    // The source is read before this store's lock is taken. Otherwise two stores copying from one
    // another at the same time could wait for each other's lock. The list is declared before the
    // lock, so replaced properties are released after it.
    auto properties = inSource.GetProperties(/*inPersistentOnly=*/false); // and afterwards what they replace
    const Ulvo::CriticalSectionLock lock(GetLock(this));
    if (!mImpl) mImpl = new PrivateImpl;
    // Merges: a key found in both takes the source's property, and keys found only here stay.
    for (auto& [key, property] : properties) mImpl->mProperties[key].swap(property);
}

void PropertiesImpl::CloneProperties(IPropertiesRef& outProperties)
{
    const auto clone = MakeObject<PropertyMap>();
    // Brings values that are not persistent along too, unlike CopyInit.
    clone->CopyFrom(*this);
    outProperties = clone;
}

bool PropertiesImpl::CopyProperty(const UlvoUnknownRef& inSource, const ImmutableString& inKey)
{
    const InterfaceRef<PropertiesImpl> source(inSource);
    // A source that is no PropertiesImpl, or lacks the key, gives false and leaves this store's
    // own value alone.
    const PropertyPtr property = source ? source->GetProperty(inKey) : nullptr;
    if (property) SetProperty(inKey, property);
    return property != nullptr;
}

bool PropertiesImpl::GetSerializeableValue(const ImmutableString& inKey, SerializeableValueBase& ioValue)
{
    const PropertyPtr property = GetProperty(inKey);
    if (!property) return false;
    // Reading a property of another kind is a caller's mistake: it is asserted, then answered with
    // false and ioValue unchanged.
    QELCORE_ASSERT(property->GetType() == kPropertyType_Atomic);
    const auto* const text = std::get_if<std::string>(&property->mValue);
    if (text) ioValue.FromText(text->c_str());
    return text != nullptr;
}

void PropertiesImpl::SetSerializeableValue(const ImmutableString& inKey, const SerializeableValueBase& inValue,
                                           bool inPersistent)
{
    SetProperty(inKey, CreateProperty(inValue, inPersistent));
}

bool PropertiesImpl::GetBinaryData(const ImmutableString& inKey, ZB::BinaryData& outData)
{
    const PropertyPtr property = GetProperty(inKey);
    if (!property) return false;
    QELCORE_ASSERT(property->GetType() == kPropertyType_Binary);
    const auto* const data = std::get_if<ZB::BinaryData>(&property->mValue);
    if (data) outData = *data;
    return data != nullptr;
}

void PropertiesImpl::SetBinaryData(const ImmutableString& inKey, const ZB::BinaryData& inData, bool inPersistent)
{
    SetProperty(inKey, std::make_shared<const Property>(inData, inPersistent));
}

bool PropertiesImpl::GetOpaqueUnknown(const ImmutableString& inKey, UlvoUnknownRef& ioValue)
{
    const PropertyPtr property = GetProperty(inKey);
    if (!property) return false;
    // A live object is handed back itself, replacing what ioValue held. A persistent one exists
    // only in stored form, so ioValue must already hold an object to fill.
    if (!property->mIsPersistent) {
        const auto* const value = std::get_if<UlvoUnknownRef>(&property->mValue);
        if (value) ioValue = *value;
        return value != nullptr;
    }
    const ISerializeableRef inSerializeable(ioValue);
    QELCORE_REQUIRE(inSerializeable != NULL);
    QELCORE_ASSERT(property->GetType() == kPropertyType_Composite);
    const auto* const object = std::get_if<ObjectPtr<const OutputValueTree>>(&property->mValue);
    if (!object) return false;
    // Data that doesn't fit the object becomes false, though the object may have been partly
    // filled by then. Other exceptions pass through.
    try {
        (*object)->Restore(*inSerializeable.Get());
    } catch (const exDataReaderException&) {
        return false;
    } catch (const exInputValueTypeMismatch&) {
        return false;
    }
    return true;
}

void PropertiesImpl::SetOpaqueUnknown(const ImmutableString& inKey, const UlvoUnknownRef& inValue, bool inPersistent)
{
    QELCORE_REQUIRE(inValue != NULL);
    QELCORE_REQUIRE(!inPersistent || ISerializeableRef(inValue) != NULL);
    // A persistent object is written out now, so its later changes don't reach the property.
    // Otherwise the property refers to the object itself and keeps it alive.
    SetProperty(inKey, inPersistent ? CreateProperty(*ISerializeableRef(inValue).Get())
                                    : std::make_shared<const Property>(inValue, false));
}

// The stored form: a section "Properties" with a value for each persistent property, when there is one

static UInt32 GetVersion() { return 1; }

// Moves a value in the direction of the section. When reading, the alternative that the variant
// holds on entry chooses the type to read; when writing, the returned copy is dropped. A live
// object has no stored form and is left out at compile time.
static Property Exchange(StoredPart& ioSection, std::string_view inName, Property ioProperty)
{
    const auto exchange = [&](auto& ioValue) {
        if constexpr (!std::is_same_v<std::remove_cvref_t<decltype(ioValue)>, UlvoUnknownRef>)
            ioSection.Value(inName, ioValue);
    };
    std::visit(exchange, ioProperty.mValue);
    return ioProperty;
}

void PropertiesImpl::SerializeProperties(StoredPart& ioPart)
{
    if (ioPart.IsWriting()) {
        const auto properties = GetProperties(/*inPersistentOnly=*/true);
        // Writes no section when there is nothing to store, which is why reading treats it as
        // optional.
        if (properties.empty()) return;
        StoredPart section = ioPart.Section("Properties", GetVersion());
        for (const auto& [key, property] : properties) Exchange(section, EncodeKey(key), *property);
        return;
    }
    StoredPart section = ioPart.OptionalSection("Properties");
    // A missing section leaves the store as it was, cleared entries included.
    if (!section) return;
    ExpectVersion(section.GetVersion(), GetVersion());
    if (mImpl) mImpl->ForgetCleared(GetLock(this));
    if (mImpl) QELCORE_ASSERT(mImpl->mProperties.empty());
    for (const auto& [name, kind] : section.GetKeys()) {
        // Starts as an empty text, the first alternative, which serves for atomic values. For
        // binary data the second takes its place, index 1, so GetType() gives 1 + 1 =
        // kPropertyType_Binary.
        Property property{{}, true};
        if (kind == StoredPart::kKind_Binary) property.mValue = ZB::BinaryData();
        else if (kind == StoredPart::kKind_Section) property.mValue = ObjectPtr<const OutputValueTree>();
        else if (kind == StoredPart::kKind_Object) {
            QELCORE_ASSERT(false,
                           "PropertiesImpl::SerializeOnePropertyIn(): Don't know what to do with an ObjectRef value.");
            // Passes over this one value so that the remaining properties still load.
            continue;
        }
        // The value is read before SetProperty takes the lock. A name that can't be decoded throws
        // exInvalidKey and ends loading, with the properties set before it staying in the store.
        SetProperty(DecodeKey(name), std::make_shared<const Property>(Exchange(section, name, std::move(property))));
    }
}

void PropertiesImpl::SerializePropertiesOut(DataWriter& inWriter)
{
    StoredPart part(inWriter);
    SerializeProperties(part);
}

void PropertiesImpl::SerializePropertiesIn(DataReader& inReader)
{
    StoredPart part(inReader);
    SerializeProperties(part);
}

void PropertiesImpl::SerializeSelfInFromObject(const Object& inObject)
{
    StoredPart part(inObject);
    SerializeProperties(part);
}

}
