#include <CV/Core/StoredPart.h>
#include <CVObject.h>
#include <Core/InputValue.h>
#include <Core/OutputValue.h>
#include <Core/ValueText.h>
#include <Core/ValueTree.h>
#include <algorithm>
#include <compare>
#include <cstring>
#include <new>
#include <qelcore/Debug.h>
#include <span>

namespace CV {
namespace {

void AppendUTF8(std::string& ioText, UInt32 inCharacter)
{
    const auto append = [&](UInt32 inFirst, int inMore) {
        ioText += static_cast<char>(inFirst | inCharacter >> 6 * inMore);
        while (inMore-- > 0) ioText += static_cast<char>(0x80 | (inCharacter >> 6 * inMore & 0x3F));
    };
    if (inCharacter < 0x80) append(0, 0);
    else if (inCharacter < 0x800) append(0xC0, 1);
    else if (inCharacter < 0x10000) append(0xE0, 2);
    else append(0xF0, 3);
}

// inName stands between "&" and ";". False: it is no entity.
bool AppendEntity(std::string& ioText, std::string_view inName)
{
    static constexpr std::pair<std::string_view, char> kNamed[] = {{"lt", '<'}, {"gt", '>'}, {"amp", '&'}, {"quot", '"'}, {"apos", '\''}};
    for (const auto& [name, character] : kNamed) {
        if (name != inName) continue;
        ioText += character;
        return true;
    }
    if (!inName.starts_with('#')) return false;
    const bool isHexadecimal = inName.starts_with("#x");
    const char *const digits = inName.data() + (isHexadecimal ? 2 : 1), *const end = inName.data() + inName.size();
    UInt32 character = 0;
    const auto [next, error] = std::from_chars(digits, end, character, isHexadecimal ? 16 : 10);
    if (error != std::errc() || next != end || character == 0 || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) return false;
    AppendUTF8(ioText, character);
    return true;
}

}

std::string UnescapeXMLText(std::string_view inText)
{
    std::string text;
    for (;;) {
        const std::size_t start = inText.find('&');
        text += inText.substr(0, start);
        if (start == inText.npos) return text;
        inText.remove_prefix(start + 1);
        const std::size_t end = inText.substr(0, 12).find(';');
        if (end != inText.npos && AppendEntity(text, inText.substr(0, end))) inText.remove_prefix(end + 1);
        else text += '&'; // what is no entity stays as it stands
    }
}

// Objects are small, so one walks through their lists. In a long one that would take time without end: it gets its entries sorted by name.
struct Object::LookUp {
    std::span<const Value*> mValues, mReferences;
    std::span<const Object*> mObjects;
};

struct ObjectLists {
    using Value = Object::Value;
    static constexpr int kLongestWalk = 32;
    static constexpr UInt8 kReference = StoredPart::kKind_Object, kUniqueReference = kReference + 1;

    static std::string_view GetText(const Value& inValue) { return {reinterpret_cast<const char*>(&inValue + 1), inValue.mSize}; }
    static std::string_view GetName(const Value& inValue) { return inValue.mName.mText; }
    static std::string_view GetName(const Object& inObject) { return inObject.mClassName.mText; }
    static SInt32 GetPlace(const Value& inValue) { return std::max(inValue.mIndex, 0); } // the first one may have no index
    static SInt32 GetPlace(const Object&) { return 0; }

    template <class T> static std::span<const T*> Sort(ValueArena& ioArena, const T* inFirst)
    {
        std::size_t count = 0;
        for (const T* each = inFirst; each; each = each->mNext) ++count;
        const std::span<const T*> sorted(static_cast<const T**>(ioArena.Allocate(count * sizeof(T*))), count);
        for (const T*& place : sorted) inFirst = (place = inFirst)->mNext;
        std::stable_sort(sorted.begin(), sorted.end(), [](const T* a, const T* b) { return Compare(*a, GetName(*b), GetPlace(*b)) < 0; });
        return sorted;
    }
    template <class T> static std::strong_ordering Compare(const T& inEntry, std::string_view inName, SInt32 inIndex)
    {
        const std::strong_ordering order = GetName(inEntry) <=> inName;
        return order != 0 ? order : GetPlace(inEntry) <=> inIndex;
    }
    template <class T> // the first one
    static const T* Find(const Object& inObject, const T* inFirst, std::span<const T*> Object::LookUp::*inSorted, std::string_view inName, SInt32 inIndex = 0)
    {
        if (!inObject.mLookUp) {
            int count = 0;
            for (const T* each = inFirst; each && count <= kLongestWalk; each = each->mNext, ++count) {
                if (GetPlace(*each) == inIndex && GetName(*each) == inName) return each;
            }
            if (count <= kLongestWalk) return nullptr;
            ValueArena& arena = inObject.mArena;
            inObject.mLookUp = new (arena.Allocate(sizeof(Object::LookUp))) Object::LookUp{
                Sort<Value>(arena, inObject.mFirstValue), Sort<Value>(arena, inObject.mFirstReference), Sort<Object>(arena, inObject.mFirstObject)};
        }
        const std::span<const T*> sorted = inObject.mLookUp->*inSorted;
        const auto found = std::partition_point(sorted.begin(), sorted.end(), [&](const T* inEntry) { return Compare(*inEntry, inName, inIndex) < 0; });
        return found != sorted.end() && Compare(**found, inName, inIndex) == 0 ? *found : nullptr;
    }
    static const Value* FindValue(const Object& inObject, std::string_view inName)
    {
        return Find<Value>(inObject, inObject.mFirstValue, &Object::LookUp::mValues, inName);
    }
    static const Value* FindReference(const Object& inObject, std::string_view inName, SInt32 inIndex)
    {
        return Find<Value>(inObject, inObject.mFirstReference, &Object::LookUp::mReferences, inName, inIndex);
    }

    template <class T> static void Append(Object& ioObject, T*& ioFirst, T*& ioLast, T& inEntry)
    {
        (ioLast ? ioLast->mNext : ioFirst) = &inEntry;
        ioLast = &inEntry;
        ioObject.mLookUp = nullptr;
    }
    static Value& Make(Object& ioObject, const ElementName& inName, SInt32 inIndex, std::string_view inText, UInt8 inKind)
    {
        constexpr std::size_t kLongest = (1 << 29) - 1;
        if (inText.size() > kLongest) throw exIllegalData(u"A text is too long.");
        void* const memory = ioObject.mArena.Allocate(sizeof(Value) + inText.size());
        Value* const value = new (memory) Value{inName, nullptr, inIndex, static_cast<UInt32>(inText.size() & kLongest), inKind & 7u};
        std::memcpy(static_cast<void*>(value + 1), inText.data(), inText.size());
        return *value;
    }
    static void ReadList(const Object& inList, std::string_view inKey, std::vector<std::string>& ioIDs)
    {
        SInt32 index = 0;
        bool isInOrder = true;
        for (const Value* each = inList.mFirstReference; each; each = each->mNext) {
            if (GetName(*each) != inKey) continue;
            if (GetPlace(*each) == index) ioIDs.emplace_back(GetText(*each)), ++index;
            else isInOrder = false;
        }
        if (isInOrder) return;
        while (const Value* next = FindReference(inList, inKey, index++)) ioIDs.emplace_back(GetText(*next));
    }
    static void ReadMap(const Object& inMap, std::string_view inKey, ObjectTexts& ioItems)
    {
        for (const Object* item = inMap.mFirstObject; item; item = item->mNext) {
            if (GetName(*item) != inKey) continue;
            auto& [first, second] = ioItems.emplace_back();
            ReadObjectText(*item, "First", first);
            ReadObjectText(*item, "Second", second);
        }
    }
    static void Convert(const Object& inObject, CompositeOutputValue& outValue)
    {
        outValue.SetVersion(inObject.mVersion);
        if (inObject.mIDs) outValue.SetIDs(*inObject.mIDs);
        for (const Value* each = inObject.mFirstValue; each; each = each->mNext) {
            const std::string_view name = GetName(*each), text = GetText(*each);
            if (each->mKind == StoredPart::kKind_Binary) {
                BinaryData data;
                ReadFileText(name, text, data);
                outValue.CreateValue(name, CompositeOutputValue::kKeyed, data);
            } else outValue.CreateValue(name, CompositeOutputValue::kKeyed, UnescapeXMLText(text));
        }
        for (const Value* each = inObject.mFirstReference; each; each = each->mNext) {
            const std::string_view name = GetName(*each), id = GetText(*each);
            if (each->mKind == kUniqueReference) outValue.CreateValue(name, each->mIndex, Guid(id));
            else outValue.CreateValue(name, each->mIndex, ParseNumber<UInt32>(id));
        }
        for (const Object* each = inObject.mFirstObject; each; each = each->mNext) {
            const bool isNumbered = each->mIndex < 0 && each->mIDs && each->mIDs->mObjectID != 0;
            Convert(*each, outValue.CreateSubGroup(GetName(*each), isNumbered ? static_cast<SInt32>(each->mIDs->mObjectID) : each->mIndex));
        }
    }
};

std::string_view Object::GetClassName() const { return mClassName.mText; }

ObjectHandle Object::GetObject(std::string_view inName) const { return ObjectLists::Find<Object>(*this, mFirstObject, &LookUp::mObjects, inName); }

std::string_view Object::GetValue(std::string_view inName) const
{
    const Value* const value = ObjectLists::FindValue(*this, inName);
    return value ? ObjectLists::GetText(*value) : std::string_view();
}

std::string_view Object::GetReference(std::string_view inName, SInt32 inIndex) const
{
    const Value* const reference = ObjectLists::FindReference(*this, inName, inIndex);
    return reference ? ObjectLists::GetText(*reference) : std::string_view();
}

void Object::AddValue(const ElementName& inName, std::string_view inText, bool inIsBinary)
{
    ObjectLists::Append(*this, mFirstValue, mLastValue,
                        ObjectLists::Make(*this, inName, -1, inText, inIsBinary ? StoredPart::kKind_Binary : StoredPart::kKind_Text));
}

void Object::AddReference(const ElementName& inName, SInt32 inIndex, std::string_view inID, bool inIsUnique)
{
    const UInt8 kind = inIsUnique ? ObjectLists::kUniqueReference : ObjectLists::kReference;
    ObjectLists::Append(*this, mFirstReference, mLastReference, ObjectLists::Make(*this, inName, inIndex, inID, kind));
    mHasReferences = true;
}

void Object::AddObject(Object& inObject)
{
    ObjectLists::Append(*this, mFirstObject, mLastObject, inObject);
    mHasReferences |= inObject.mHasReferences;
}

void Object::SetHeader(UInt32 inVersion, SInt32 inIndex, const StoredIDs* inIDs)
{
    mVersion = inVersion;
    mIndex = inIndex;
    mIDs = inIDs;
}

template <class T> static bool Read(const Object& inObject, std::string_view inKey, T& ioValue)
{
    const std::string_view text = inObject.GetValue(inKey);
    return !text.empty() && ReadFileText(inKey, text, ioValue);
}
#define CV_DEFINE(Type)                                                                                                                                        \
    bool ReadObjectValue(const Object& inObject, std::string_view inKey, Type& ioValue) { return Read(inObject, inKey, ioValue); }
CV_STORED_TYPES(CV_DEFINE)
#undef CV_DEFINE

bool ReadObjectText(const Object& inObject, std::string_view inKey, std::string& ioText)
{
    std::string_view text = inObject.GetValue(inKey);
    if (text.empty()) text = inObject.GetReference(inKey);
    if (text.empty()) return false;
    ioText = text;
    return true;
}

void ReadObjectList(const Object& inObject, std::string_view inListKey, std::string_view inItemKey, std::vector<std::string>& ioIDs)
{
    if (const ObjectHandle list = inObject.GetObject(inListKey)) ObjectLists::ReadList(*list, inItemKey, ioIDs);
}

void ReadObjectMap(const Object& inObject, std::string_view inMapKey, std::string_view inItemKey, ObjectTexts& ioItems)
{
    if (const ObjectHandle map = inObject.GetObject(inMapKey)) ObjectLists::ReadMap(*map, inItemKey, ioItems);
}

void ToCompositeOutputValue(const Object& inObject, CompositeOutputValue& outValue) { ObjectLists::Convert(inObject, outValue); }

}
