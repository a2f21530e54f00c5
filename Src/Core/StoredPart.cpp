/*
 * Lets a class describe its fields once, in Serialize, for both writing and reading. A StoredPart
 * stands on a writer, a reader or a parsed object, and its methods try them in that order; a part
 * with none of them is empty and finds nothing. Parsed objects are read in two steps, because
 * references can be resolved only with a registry, which comes with the second step. Sections are
 * parts of their own that inherit the source and, for parsed objects, the registry.
 */
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <Core/InputValue.h>
#include <Core/OutputValue.h>
#include <Core/ValueText.h>
#include <array>
#include <atomic>
#include <functional>

namespace CV {

void ISerializeable::SerializeOut(DataWriter& inWriter)
{
    inWriter.SetVersion(GetVersion()); // also where a class or a host keeps the fields in a section of its own
    StoredPart part(inWriter, GetVersion());
    Serialize(part);
}

void ISerializeable::SerializeIn(UInt32 inVersion, DataReader& inReader)
{
    StoredPart part(inReader);
    Serialize(part);
}

void ISerializeable::SerializeSelfInFromObject(const Object& inObject)
{
    if (inObject.HasReferences()) return; // it reads itself in the second step, when the others are there
    StoredPart part(inObject);
    Serialize(part);
}

void ISerializeable::PostSerializeInFromObject(ObjectRegistry& inRegistry)
{
    const ObjectHandle object = inRegistry.GetObject();
    // Without an object there is nothing to read in this step.
    if (!object) return;
    StoredPart part(*object, &inRegistry);
    Serialize(part);
}

StoredPart::StoredPart(const CV::Object& inObject, ObjectRegistry* inRegistry)
    : mObject(&inObject), mRegistry(inRegistry), mVersion(inObject.GetVersion())
{
}

void StoredPart::RequireVersion(UInt32 inOldest, const char* inClassName, UInt32 inNewest) const
{
    // Both limits are inclusive: with 2 as the oldest and 4 as the newest, 1 and 5 throw while 2
    // and 4 pass. Writing is not checked.
    if (IsWriting()) return;
    if (mVersion < inOldest) throw exIncomingObjectVersionTooOld(inClassName, static_cast<SInt32>(mVersion));
    if (mVersion > inNewest) throw exIncomingObjectVersionTooNew(inClassName, static_cast<SInt32>(mVersion));
}

template <class T> bool StoredPart::Exchange(std::string_view inKey, T& ioValue)
{
    // True means written or read; false tells the caller that the value is missing or could not be
    // read.
    if (mWriter) {
        mWriter.WriteValue(inKey, ioValue);
        return true;
    }
    if (mReader) return ResultSucceeded(mReader.ReadValue(inKey, ioValue));
    if (!mObject) return false;
    const std::string_view text = mObject->GetValue(inKey);
    // Null data means that the key is absent, which differs from a value that is present but
    // empty.
    return text.data() && ReadFileText(inKey, text, ioValue); // an empty one too, which the field readers leave alone
}

#define CV_DEFINE(Type)                                                                                                \
    bool StoredPart::Value(std::string_view inKey, Type& ioValue) { return Exchange(inKey, ioValue); }
CV_STORED_TYPES(CV_DEFINE)
#undef CV_DEFINE

bool StoredPart::Value(std::string_view inKey, ObjectPtr<const OutputValueTree>& ioValue)
{
    if (mWriter) {
        // An empty pointer writes no section at all, and the false tells the caller so.
        if (ioValue) mWriter.WriteOutputValue(inKey, ioValue->mRoot);
        return bool(ioValue);
    }
    // Filled apart from ioValue, which is replaced only when the section was found.
    const auto tree = std::make_shared<OutputValueTree>();
    if (mReader) {
        const DataReader section = mReader.GetNestedData(inKey);
        if (!section) return false;
        ToOutputValue(*section.mValueMap, tree->mRoot);
    } else {
        const ObjectHandle section = mObject ? mObject->GetObject(inKey) : nullptr;
        if (!section) return false;
        ToCompositeOutputValue(*section, tree->mRoot);
    }
    ioValue = tree;
    return true;
}

StoredPart StoredPart::Section(std::string_view inKey, UInt32 inVersion)
{
    // Stricter than OptionalSection: a reader without the section throws, and a parsed object
    // without it reports an assertion and goes on with an empty part.
    StoredPart section = OptionalSection(inKey, inVersion);
    if (mReader && !section) throw exNestedDataNotFound(inKey);
    if (section || !mObject) return section;
    static std::array<std::atomic<bool>, 64> sReported; // each section is a place of its own
    std::string name(inKey);
    // Setting this bit makes an ASCII capital small, so RootBin is reported as rootBinObject !=
    // NULL.
    name.front() = static_cast<char>(name.front() | 0x20);
    qelcore::debug::BreakAfterAssertDialog(sReported[std::hash<std::string_view>()(inKey) % sReported.size()],
                                           name + "Object != NULL");
    return section;
}

StoredPart StoredPart::OptionalSection(std::string_view inKey, UInt32 inVersion)
{
    if (mWriter) return Write(mWriter.CreateNestedData(inKey), inVersion);
    if (mReader) {
        if (const DataReader section = mReader.GetNestedData(inKey)) return StoredPart(section);
    } else if (const ObjectHandle section = mObject ? mObject->GetObject(inKey) : nullptr)
        return StoredPart(*section, mRegistry);
    // The empty part carries the version asked for, so a RequireVersion on it judges that number.
    StoredPart none;
    none.mVersion = inVersion;
    return none;
}

// Each call moves on by one item, and an empty part marks the end. The position belongs to this
// part, so a second walk does not start over.
StoredPart StoredPart::NextSection(std::string_view inItemKey, UInt32 inVersion)
{
    if (mWriter) return Write(mWriter.CreateNestedData(inItemKey, mItemCount++), inVersion);
    if (mReader) {
        if (const DataReader item = mReader.GetNestedData(mItemCount++)) return StoredPart(item);
    } else if (mObject) {
        // The count tells the first call from one after the end, where mNextItem is null as well.
        // With siblings Item, Other, Item, the first call gives the first, the second skips Other
        // and gives the last, and the third gives an empty part.
        ObjectHandle item = mItemCount++ == 0 ? mObject->mFirstObject : mNextItem;
        while (item && item->GetClassName() != inItemKey) item = item->mNext;
        mNextItem = item ? item->mNext : nullptr;
        if (item) return StoredPart(*item, mRegistry);
    }
    return {};
}

StoredPart StoredPart::Write(DataWriter inSection, UInt32 inVersion)
{
    // The version is stored with the section itself, apart from that of the enclosing object.
    inSection.SetVersion(inVersion);
    return StoredPart(inSection, inVersion);
}

bool StoredPart::WriteObject(std::string_view inKey, const ISerializeableRef& inObject)
{
    mWriter.WriteObject(inKey, inObject);
    return true;
}

ISerializeableRef StoredPart::ReadObject(std::string_view inKey)
{
    if (mReader) return mReader.ReconstructObject(inKey);
    ISerializeableRef object;
    // Without a registry, as in the first step of reading, the answer is null.
    if (mObject && mRegistry) mRegistry->FindIDObject(mObject->GetReference(inKey), object);
    return object;
}

bool StoredPart::WriteObjects(std::string_view inListKey, std::string_view inItemKey,
                              const std::vector<ISerializeableRef>& inObjects)
{
    DataWriter list;
    UInt32 count = 0;
    for (const ISerializeableRef& object : inObjects) {
        if (!object) continue;
        // The list is created with its first object, so an empty list, or one of nulls only,
        // leaves no section behind.
        if (count == 0) list = mWriter.CreateNestedData(inListKey);
        list.WriteNthObject(inItemKey, count++, object);
    }
    // Nulls are skipped and leave no gap in the numbers: A, null, B are stored as 0 and 1, and the
    // answer is false because 2 is not 3.
    return count == inObjects.size();
}

bool StoredPart::ReadObjects(std::string_view inListKey, std::string_view inItemKey,
                             std::vector<ISerializeableRef>& outObjects)
{
    // A parsed object without the list leaves outObjects as it was, and that still counts as
    // success.
    if (mReader) mReader.ReadNestedItems(inListKey, DataReader::Inserter(outObjects));
    else if (const ObjectHandle list = mObject && mRegistry ? mObject->GetObject(inListKey) : nullptr)
        mRegistry->FindAll(list->GetReferences(inItemKey), outObjects);
    return true;
}

std::vector<std::pair<std::string_view, StoredPart::Kind>> StoredPart::GetKeys() const
{
    // The keys are views into the source's data, so they must not outlive it. A part that is
    // writing gives an empty list.
    std::vector<std::pair<std::string_view, Kind>> keys;
    if (mReader) {
        std::string_view key;
        // The kinds of references come last.
        for (UInt32 index = 0; const InputValueBase* const value = mReader.ReadNthValue(index, key); ++index)
            keys.emplace_back(key, static_cast<Kind>(std::min<int>(value->GetType(), kKind_Object)));
    } else if (mObject) {
        for (const auto* value = mObject->mFirstValue; value; value = value->mNext)
            keys.emplace_back(value->mName.mText, value->mIsOtherKind ? kKind_Binary : kKind_Text);
        // Only entries with a negative index are named keys; the numbered ones here and below are
        // left out.
        for (const auto* value = mObject->mFirstReference; value; value = value->mNext)
            if (value->mIndex < 0) keys.emplace_back(value->mName.mText, kKind_Object);
        for (ObjectHandle section = mObject->mFirstObject; section; section = section->mNext)
            if (section->mIndex < 0) keys.emplace_back(section->GetClassName(), kKind_Section);
    }
    return keys;
}

// The key Item with index 3 gives Item3.
std::string NumberedKey(std::string_view inKey, UInt32 inIndex) { return std::string(inKey) + std::to_string(inIndex); }
}
