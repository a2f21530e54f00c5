/*
 * Keeps the stored form of default components, one list for each DefaultKind, and compares a
 * component with such a form. GetStoredDefaults looks in sDefaults first; on a miss it has the
 * components made, writes each into a tree and keeps the list until ForgetStoredDefaults.
 * IsStoredAs writes the component into a fresh tree and walks both trees side by side, passing
 * over values that only tell objects apart. sLock guards the shared list while it is searched,
 * extended or cleared.
 */
#include "StoredDefaults.h"
#include <CV/Core/ISerializeable.h>
#include <Core/OutputValue.h>
#include <algorithm>
#include <mutex>
#include <string_view>
#include <utility>

namespace CV {

namespace {
std::mutex sLock;
std::vector<std::pair<DefaultKind, ObjectPtr<const StoredComponents>>> sDefaults;

ObjectPtr<const StoredComponents> FindStoredDefaults(const DefaultKind& inKind)
{
    const std::lock_guard lock(sLock);
    const auto found = std::ranges::find(sDefaults, inKind, &decltype(sDefaults)::value_type::first);
    // The shared pointer is copied under the lock, so a caller's list outlives a call of
    // ForgetStoredDefaults.
    return found == sDefaults.end() ? nullptr : found->second;
}

ObjectPtr<const OutputValueTree> Store(const IComponentRef& inComponent)
{
    return std::make_shared<const OutputValueTree>(*ISerializeableRef(inComponent).Get());
}

constexpr std::string_view kProperties = "Properties"; // a host may store anything in it, under any key

// The numbers of effects and nodes, the sequence, and the time at which a parameter was made.
bool OnlyTellsApart(std::string_view inSection, std::string_view inKey)
{
    // Must come first: under the properties even a key such as "ID" or "Timestamp" is content and
    // has to be compared.
    if (inSection == kProperties) return false;
    if (inKey == "ID") return inSection == "Node" || inSection == "Component";
    return inKey == "SequenceID" || inKey == "Timestamp";
}

bool IsSame(const CompositeOutputValue& inOne, const CompositeOutputValue& inOther, std::string_view inSection);

bool IsSame(const OutputValueBase& inOne, const OutputValueBase& inOther, std::string_view inSection)
{
    const std::string_view key = inOne.GetKey();
    if (inOne.GetType() != inOther.GetType() || inOne.GetIndex() != inOther.GetIndex() || key != inOther.GetKey())
        return false;
    switch (inOne.GetType()) {
    case kOutputValueType_Atomic:
        return static_cast<const AtomicOutputValue&>(inOne).GetText() ==
               static_cast<const AtomicOutputValue&>(inOther).GetText();
    case kOutputValueType_Binary:
        return static_cast<const BinaryOutputValue&>(inOne).mData ==
               static_cast<const BinaryOutputValue&>(inOther).mData;
    case kOutputValueType_ObjectRef:
        return static_cast<const ObjectRefOutputValue&>(inOne).mObjectID ==
               static_cast<const ObjectRefOutputValue&>(inOther).mObjectID;
    case kOutputValueType_Composite:
        // The properties stay the section at any depth below them. An "ID" in a "Node" is passed
        // over, but not if that "Node" lies within "Properties".
        return IsSame(static_cast<const CompositeOutputValue&>(inOne),
                      static_cast<const CompositeOutputValue&>(inOther), inSection == kProperties ? inSection : key);
    case kOutputValueType_UniqueObjectRef: break; // a kept tree numbers all its objects
    }
    return false;
}

bool IsSame(const CompositeOutputValue& inOne, const CompositeOutputValue& inOther, std::string_view inSection)
{
    if (inOne.GetVersion() != inOther.GetVersion() || inOne.GetIDs().mClassID != inOther.GetIDs().mClassID)
        return false;
    // Each side skips by itself, so a "SequenceID" that only one tree holds doesn't shift the
    // pairs that follow.
    const auto skip = [&](const OutputValueBase* inValue) {
        while (inValue && OnlyTellsApart(inSection, inValue->GetKey())) inValue = inValue->GetNext();
        return inValue;
    };
    const OutputValueBase* one = skip(inOne.GetFirst());
    const OutputValueBase* other = skip(inOther.GetFirst());
    for (; one && other; one = skip(one->GetNext()), other = skip(other->GetNext()))
        if (!IsSame(*one, *other, inSection)) return false;
    // Values left over on one side make the trees differ.
    return !one && !other;
}
}

ObjectPtr<const StoredComponents> GetStoredDefaults(const DefaultKind& inKind,
                                                    const std::function<std::vector<PlacedComponent>()>& inMake)
{
    if (const auto known = FindStoredDefaults(inKind)) return known;
    const auto defaults = std::make_shared<StoredComponents>();
    // This empty list is not kept, so a factory that is registered later still gets asked.
    if (!HasDefaultFactory(inKind.mIsVideo)) return defaults;
    // Runs without the lock, so inMake may itself end up in GetStoredDefaults without a deadlock.
    for (const PlacedComponent& place : inMake()) defaults->push_back(Store(place.mComponent));
    const std::lock_guard lock(sLock);
    sDefaults.emplace_back(inKind, defaults);
    return defaults;
}

void ForgetStoredDefaults()
{
    const std::lock_guard lock(sLock);
    sDefaults.clear();
}

bool IsStoredAs(const IComponentRef& inComponent, const OutputValueTree& inStored)
{
    return IsSame(Store(inComponent)->mRoot, inStored.mRoot, {});
}

}
