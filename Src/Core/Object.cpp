/*
 * Holds a stored object as a tree in an arena: each Object links its values, references and
 * sub-objects in three lists, in the order they were added. ObjectLists does the work on these
 * lists for the Add and Get methods: it appends, searches by name and index, and builds a hash
 * table when a walk gets too long. The free functions read typed values, texts, lists and maps
 * through the getters, and ToCompositeOutputValue copies the whole tree, unescaping plain texts on
 * the way.
 */
#include <CVObject.h>
#include <Core/InputValue.h>
#include <Core/OutputValue.h>
#include <Core/ValueText.h>
#include <Core/ValueTree.h>
#include <algorithm>
#include <bit>
#include <map>
#include <new>
#include <qelcore/Debug.h>
#include <ranges>
#include <span>
#include <utility>

namespace CV {
namespace {

void AppendUTF8(std::string& ioText, UInt32 inCharacter)
{
    const auto append = [&](UInt32 inFirst, int inMore) {
        // The first byte takes the bits above the 6 * inMore that follow: 0x20AC with two more
        // bytes gives 0xE2, then 0x82 and 0xAC.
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
    static constexpr std::pair<std::string_view, char> kNamed[] = {
        {"lt", '<'}, {"gt", '>'}, {"amp", '&'}, {"quot", '"'}, {"apos", '\''}};
    for (const auto& [name, character] : kNamed) {
        if (name != inName) continue;
        ioText += character;
        return true;
    }
    if (!inName.starts_with('#')) return false;
    // Only a small x counts: "#X41" leaves "X41" to the decimal parser, which fails on it.
    const bool isHexadecimal = inName.starts_with("#x");
    const char *const digits = inName.data() + (isHexadecimal ? 2 : 1), *const end = inName.data() + inName.size();
    UInt32 character = 0;
    const auto [next, error] = std::from_chars(digits, end, character, isHexadecimal ? 16 : 10);
    // Also refuses digits with something behind them, no digits at all, and numbers too large for
    // UInt32. Nothing has been appended yet, so the caller can keep the text as it was.
    if (error != std::errc() || next != end || character == 0 || character > 0x10FFFF ||
        (character >= 0xD800 && character < 0xE000))
        return false;
    AppendUTF8(ioText, character);
    return true;
}

}

std::string UnescapeXMLText(std::string_view inText)
{
    // Decoded characters are not looked at again, so "&amp;lt;" becomes "&lt;" and not "<".
    std::string text;
    for (;;) {
        const std::size_t start = inText.find('&');
        text += inText.substr(0, start);
        if (start == inText.npos) return text;
        inText.remove_prefix(start + 1);
        // A name may have at most 11 characters before its semicolon. The limit also keeps a text
        // with many "&" and no ";" from being searched to its end each time.
        const std::size_t end = inText.substr(0, 12).find(';');
        if (end != inText.npos && AppendEntity(text, inText.substr(0, end))) inText.remove_prefix(end + 1);
        else text += '&'; // what is no entity stays as it stands
    }
}

// One walks through short lists. A longer one gets a hash table when it is first searched: open addressing, at most
// half full.
struct Object::LookUp {
    std::span<const Value*> mValues, mReferences;
    std::span<const Object*> mObjects;
};

struct ObjectLists {
    using Value = Object::Value;
    static constexpr int kLongestWalk = 8;

    static const ElementName& GetElementName(const Value& inValue) { return inValue.mName; }
    static const ElementName& GetElementName(const Object& inObject) { return inObject.mClassName; }
    static std::string_view GetName(const auto& inEntry) { return GetElementName(inEntry).mText; }
    static SInt32 GetPlace(const Value& inValue)
    {
        return std::max(inValue.mIndex, 0);
    } // the first one may have no index
    static SInt32 GetPlace(const Object&) { return 0; }
    [[gnu::always_inline]] static bool Is(const auto& inEntry, std::string_view inName, SInt32 inIndex)
    {
        return IsSameText(GetName(inEntry), inName) && GetPlace(inEntry) == inIndex;
    }

    template <class T> // its own, or the free one for it
    [[gnu::always_inline]] static const T*& FindSlot(std::span<const T*> inTable, std::string_view inName,
                                                     UInt32 inHash, SInt32 inIndex)
    {
        // Mixing in the index spreads many references of one name over the table instead of in one
        // long run. The mask needs a size that is a power of two, and the loop ends because at
        // least half the slots are null.
        std::size_t slot =
            inIndex == 0 ? inHash : inHash + HashText({reinterpret_cast<const char*>(&inIndex), sizeof inIndex});
        while (inTable[slot &= inTable.size() - 1] && !Is(*inTable[slot], inName, inIndex)) ++slot;
        return inTable[slot];
    }
    template <class T> [[gnu::noinline]] static std::span<const T*> MakeTable(ValueArena& ioArena, const T* inFirst)
    {
        std::size_t count = 0;
        for (const T* each = inFirst; each; each = each->mNext) ++count;
        // Nine entries give 18, rounded up to 32 slots.
        const std::size_t size = std::bit_ceil(2 * count);
        const std::span<const T*> table(static_cast<const T**>(ioArena.Allocate(size * sizeof(T*))), size);
        std::ranges::fill(table, nullptr);
        for (const T* each = inFirst; each; each = each->mNext) {
            const T*& slot = FindSlot(table, GetName(*each), GetElementName(*each).mHash, GetPlace(*each));
            // Of entries with the same name and index the first keeps the slot, so the table
            // answers as the walk does.
            if (!slot) slot = each;
        }
        return table;
    }
    template <auto kTable, class T> // the first one
    [[gnu::always_inline]] static const T* Find(const Object& inObject, const T* inFirst, std::string_view inName,
                                                SInt32 inIndex = 0)
    {
        // Without a table, the first eight entries are compared directly even in a longer list.
        // Only if none fits and a ninth exists is the table built; a list of eight ends with each
        // null and never gets one.
        if (!inObject.mLookUp || (inObject.mLookUp->*kTable).empty()) {
            const T* each = inFirst;
            for (int count = 0; each && count < kLongestWalk; each = each->mNext, ++count)
                if (Is(*each, inName, inIndex)) return each;
            if (!each) return nullptr;
            // A search through a const Object can thus write mLookUp and take arena memory.
            if (!inObject.mLookUp) inObject.mLookUp = &inObject.mArena.Make<Object::LookUp>();
            inObject.mLookUp->*kTable = MakeTable(inObject.mArena, inFirst);
        }
        // Works only while every mHash in the list equals HashText of its name, since MakeTable
        // placed the entries by mHash. A free slot comes back as null, for not found.
        return FindSlot(inObject.mLookUp->*kTable, inName, HashText(inName), inIndex);
    }
    static const Value* FindReference(const Object& inObject, std::string_view inName, SInt32 inIndex)
    {
        return Find<&Object::LookUp::mReferences>(inObject, inObject.mFirstReference, inName, inIndex);
    }

    template <class T> static void Append(Object& ioObject, T*& ioFirst, T*& ioLast, T& inEntry)
    {
        (ioLast ? ioLast->mNext : ioFirst) = &inEntry;
        ioLast = &inEntry;
        // Drops the tables of all three lists, as one of them may lack the new entry; the next
        // long search builds its table anew.
        ioObject.mLookUp = nullptr;
    }
    // inIsOtherKind means binary for a value and a GUID for a reference.
    [[gnu::always_inline]] static Value& Make(Object& ioObject, const ElementName& inName, SInt32 inIndex,
                                              std::string_view inText, bool inIsOtherKind)
    {
        constexpr std::size_t kLongest = (1 << 29) - 1;
        if (inText.size() > kLongest) throw exIllegalData(u"A text is too long.");
        // Header and text share one allocation, the text directly behind the Value, so copying a
        // Value alone would leave its text behind.
        void* const memory = ioObject.mArena.Allocate(sizeof(Value) + inText.size());
        Value* const value =
            new (memory) Value{inName, nullptr, inIndex, static_cast<UInt32>(inText.size() & kLongest), inIsOtherKind};
        PutText(reinterpret_cast<char*>(value + 1), inText);
        return *value;
    }
    static void ReadMap(const Object& inMap, std::string_view inKey, ObjectTexts& ioItems)
    {
        for (const Object* item = inMap.mFirstObject; item; item = item->mNext) {
            if (GetName(*item) != inKey) continue;
            // The pair is added even if First or Second is missing; that half stays empty.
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
            const std::string_view name = GetName(*each), text = each->GetText();
            if (each->mIsOtherKind) {
                BinaryData data;
                ReadFileText(name, text, data);
                outValue.CreateValue(name, CompositeOutputValue::kKeyed, data);
            } else outValue.CreateValue(name, CompositeOutputValue::kKeyed, UnescapeXMLText(text));
        }
        for (const Value* each = inObject.mFirstReference; each; each = each->mNext) {
            const std::string_view name = GetName(*each), id = each->GetText();
            if (each->mIsOtherKind) outValue.CreateValue(name, each->mIndex, Guid(id));
            else outValue.CreateValue(name, each->mIndex, ParseNumber<UInt32>(id));
        }
        for (const Object* each = inObject.mFirstObject; each; each = each->mNext) {
            // A sub-object without an index of its own goes under its object ID: index -1 with ID
            // 7 gives 7, while index 2 stays 2 whatever the ID.
            const bool isNumbered = each->mIndex < 0 && each->mIDs && each->mIDs->mObjectID != 0;
            Convert(*each, outValue.CreateSubGroup(
                               GetName(*each), isNumbered ? static_cast<SInt32>(each->mIDs->mObjectID) : each->mIndex));
        }
    }
};

std::string_view Object::GetClassName() const { return mClassName.mText; }

ObjectHandle Object::GetObject(std::string_view inName) const
{
    return ObjectLists::Find<&LookUp::mObjects>(*this, mFirstObject, inName);
}

std::string_view Object::GetValue(std::string_view inName) const
{
    // A missing value and an empty one look the same to the caller, so the readers below take
    // empty as absent.
    const Value* const value = ObjectLists::Find<&LookUp::mValues>(*this, mFirstValue, inName);
    return value ? value->GetText() : std::string_view();
}

std::string_view Object::GetReference(std::string_view inName, SInt32 inIndex) const
{
    const Value* const reference = ObjectLists::FindReference(*this, inName, inIndex);
    return reference ? reference->GetText() : std::string_view();
}

std::vector<std::string_view> Object::GetReferences(std::string_view inName) const
{
    const auto visit = [&](const auto& inVisit) {
        for (const Value* each = mFirstReference; each; each = each->mNext)
            if (IsSameText(each->mName.mText, inName)) inVisit(ObjectLists::GetPlace(*each), each->GetText());
    };
    std::vector<std::string_view> ids;
    ids.reserve(4);
    SInt32 lastPlace = 0;
    bool isInOrder = true;
    visit([&](SInt32 inPlace, std::string_view inID) {
        // Places 0, 2, 1 fail here at the 1, while gaps and repeats are fine.
        isInOrder = isInOrder && inPlace >= lastPlace;
        lastPlace = inPlace;
        ids.push_back(inID);
    });
    if (isInOrder) return ids;

    // A multimap keeps references with equal places in the order they were added. It has as many
    // entries as ids, so the copy overwrites them all.
    std::multimap<SInt32, std::string_view> sorted;
    visit([&](SInt32 inPlace, std::string_view inID) { sorted.emplace(inPlace, inID); });
    std::ranges::copy(sorted | std::views::values, ids.begin());
    return ids;
}

void Object::AddValue(const ElementName& inName, std::string_view inText, bool inIsBinary)
{
    // Index -1 counts as place 0, so GetValue finds it. Of two values with one name it returns the
    // first, though the conversion writes both.
    ObjectLists::Append(*this, mFirstValue, mLastValue, ObjectLists::Make(*this, inName, -1, inText, inIsBinary));
}

void Object::AddReference(const ElementName& inName, SInt32 inIndex, std::string_view inID, bool inIsUnique)
{
    ObjectLists::Append(*this, mFirstReference, mLastReference,
                        ObjectLists::Make(*this, inName, inIndex, inID, inIsUnique));
    mHasReferences = true;
}

void Object::AddObject(Object& inObject)
{
    ObjectLists::Append(*this, mFirstObject, mLastObject, inObject);
    // The references of inObject must be complete before it is added, since later ones do not
    // reach this flag.
    mHasReferences |= inObject.mHasReferences;
}

void Object::SetHeader(UInt32 inVersion, SInt32 inIndex, const StoredIDs* inIDs)
{
    mVersion = inVersion;
    mIndex = inIndex;
    // Only the pointer is kept, so the IDs must outlive their use here; null means none.
    mIDs = inIDs;
}

template <class T> static bool Read(const Object& inObject, std::string_view inKey, T& ioValue)
{
    // Empty text leaves ioValue alone, so a default set by the caller survives.
    const std::string_view text = inObject.GetValue(inKey);
    return !text.empty() && ReadFileText(inKey, text, ioValue);
}
#define CV_DEFINE(Type)                                                                                                \
    bool ReadObjectValue(const Object& inObject, std::string_view inKey, Type& ioValue)                                \
    {                                                                                                                  \
        return Read(inObject, inKey, ioValue);                                                                         \
    }
CV_STORED_TYPES(CV_DEFINE)
#undef CV_DEFINE

bool ReadObjectText(const Object& inObject, std::string_view inKey, std::string& ioText)
{
    std::string_view text = inObject.GetValue(inKey);
    // The text may also be stored as a reference; the one at place 0 is taken then. Nothing is
    // unescaped here.
    if (text.empty()) text = inObject.GetReference(inKey);
    if (text.empty()) return false;
    ioText = text;
    return true;
}

void ReadObjectList(const Object& inObject, std::string_view inListKey, std::string_view inItemKey,
                    std::vector<std::string>& ioIDs)
{
    if (const ObjectHandle list = inObject.GetObject(inListKey))
        for (const std::string_view id : list->GetReferences(inItemKey)) ioIDs.emplace_back(id);
}

void ReadObjectMap(const Object& inObject, std::string_view inMapKey, std::string_view inItemKey, ObjectTexts& ioItems)
{
    if (const ObjectHandle map = inObject.GetObject(inMapKey)) ObjectLists::ReadMap(*map, inItemKey, ioItems);
}

void ToCompositeOutputValue(const Object& inObject, CompositeOutputValue& outValue)
{
    ObjectLists::Convert(inObject, outValue);
}

}
