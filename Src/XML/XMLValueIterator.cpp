/*
 * Turns a tree of output values into packed lines of XML, which are handed over in the caller's
 * arena. Composites lead from AddParts through Add back to AddParts, one level deeper, with the
 * keyed parts sorted by name on the way. The lines, the sorting list and the text buffer are
 * members used again by later calls, so one iterator can pack one value at a time.
 */
#include <Core/ValueText.h>
#include <UlvoFoundation/Hash.h>
#include <Utils/DepthLimits.h>
#include <XML/XMLValueIterator.h>
#include <XML/XMLWriter.h>
#include <algorithm>
#include <qelcore/Debug.h>
#include <span>

namespace CV {

static constexpr SInt32 kKeyed = CompositeOutputValue::kKeyed;

PackedLines XMLValueIterator::PackRoot(const CompositeOutputValue& inRoot, ValueArena& ioArena)
{
    mLines.Clear();
    // The root stands at depth 1 and gets no start or end line here, just its parts.
    AddParts(inRoot, 1);
    return mLines.MoveTo(ioArena);
}

PackedLines XMLValueIterator::PackObject(const CompositeOutputValue& inObject, const ElementName& inName,
                                         ValueArena& ioArena)
{
    mLines.Clear();
    // Depth 2, as objects stand directly below the root.
    AddComposite(inObject, inName, 2);
    return mLines.MoveTo(ioArena);
}

void XMLValueIterator::AddComposite(const CompositeOutputValue& inValue, const ElementName& inName, UInt32 inDepth)
{
    const StoredIDs& ids = inValue.GetIDs();
    const bool isObject = ids.mObjectID != 0 || ids.mObjectUID != Guid();
    // An object with a number is written as keyed whatever its index; the parser treats objects as
    // indexed anyway.
    mLines.AddStart(inName, ids.mObjectID == 0 ? inValue.GetIndex() : kKeyed, inValue.GetVersion(),
                    isObject ? &ids : nullptr);
    if (inValue.GetFirst()) AddParts(inValue, inDepth);
    mLines.Add(kLine_End, inName);
}

static void SortByName(std::span<const OutputValueBase*> ioValues) // those of one name keep their order
{
    constexpr std::size_t kFew = 64;
    const auto isBefore = [](const OutputValueBase* a, const OutputValueBase* b) {
        return a->GetName() < b->GetName();
    };
    // Only long lists take the stable sort, which allocates at every call.
    if (ioValues.size() > kFew) return std::stable_sort(ioValues.begin(), ioValues.end(), isBefore);
    // An insertion sort without allocation. A value moves only past names that are greater, not
    // equal, so b1, a, b2 becomes a, b1, b2.
    for (auto next = ioValues.begin(); next != ioValues.end(); ++next) {
        const OutputValueBase* const value = *next;
        auto place = next;
        for (; place != ioValues.begin() && isBefore(value, place[-1]); --place) *place = place[-1];
        *place = value;
    }
}

// The keyed ones by name, then the others by place.
void XMLValueIterator::AddParts(const CompositeOutputValue& inValue, UInt32 inDepth)
{
    // Parts would stand one level below the limit, where the parser refuses them; an empty
    // composite at this depth is still fine.
    if (inDepth == kDeepestElement) throw exObjectsTooDeep();
    // mSorted serves as a stack for the nested calls: this call owns what lies from here to the
    // end and cuts it off again afterwards.
    const std::size_t first = mSorted.size();
    bool hasIndexed = false;
    for (const OutputValueBase* value = inValue.GetFirst(); value; value = value->GetNext()) {
        if (value->GetIndex() == kKeyed) mSorted.push_back(value);
        else hasIndexed = true;
    }
    SortByName(std::span(mSorted).subspan(first));
    const ElementName* lastName = nullptr;
    // Goes by index because Add can come back to this method and make mSorted grow, which would
    // invalidate iterators.
    for (std::size_t next = first, end = mSorted.size(); next < end; ++next) {
        const OutputValueBase& value = *mSorted[next];
        // Equal names are neighbours after the sort, so one look back finds a repeated key. The
        // comparison is by address and relies on a key having a single ElementName.
        const bool success = std::exchange(lastName, &value.GetName()) != &value.GetName();
        QELCORE_ASSERT(success); // the first one under a key counts
        if (success) Add(value, inDepth + 1);
    }
    mSorted.resize(first);
    if (!hasIndexed) return;
    for (const OutputValueBase* value = inValue.GetFirst(); value; value = value->GetNext())
        if (value->GetIndex() != kKeyed) Add(*value, inDepth + 1);
}

void XMLValueIterator::Add(const OutputValueBase& inValue, UInt32 inDepth)
{
    switch (inValue.GetType()) {
    case kOutputValueType_Atomic: {
        const auto& value = static_cast<const AtomicOutputValue&>(inValue);
        // Text marked as plain skips the search for characters to escape.
        return mLines.Add(kLine_Text, value.GetName(), kKeyed,
                          value.mIsPlain ? value.GetText() : Escape(value.GetText()));
    }
    case kOutputValueType_Binary: return AddBinary(static_cast<const BinaryOutputValue&>(inValue));
    case kOutputValueType_Composite:
        return AddComposite(static_cast<const CompositeOutputValue&>(inValue), inValue.GetName(), inDepth);
    case kOutputValueType_ObjectRef:
        return AddReference(kLine_Reference, inValue, static_cast<const ObjectRefOutputValue&>(inValue).mObjectID);
    case kOutputValueType_UniqueObjectRef:
        return AddReference(kLine_UniqueReference, inValue,
                            static_cast<const UniqueObjectRefOutputValue&>(inValue).mObjectUID);
    }
}

void XMLValueIterator::AddBinary(const BinaryOutputValue& inValue)
{
    std::string text;
    if (const Result result = ZB::Base64::Encode(inValue.mData, text); !ResultSucceeded(result))
        throw WriteException{result};
    Ulvo::CRCHashValue hash;
    hash.AddData(inValue.mData.GetData(), inValue.mData.GetSize());
    // The checksum takes the place where other lines carry their index.
    mLines.Add(kLine_Binary, inValue.GetName(), static_cast<SInt32>(hash.GetChecksum()), text);
}

template <class ID> void XMLValueIterator::AddReference(LineKind inKind, const OutputValueBase& inValue, const ID& inID)
{
    char text[kLongestValueText];
    mLines.Add(inKind, inValue.GetName(), inValue.GetIndex(), {text, PutText(text, inID)});
}

static std::string MakeValidUTF8(std::string_view inText)
{
    UTF16String text = qelcore::utility::UTF8to16(inText);
    // Removes U+FFFE and U+FFFF, which XML does not allow.
    std::erase_if(text, [](char16_t inUnit) { return inUnit >= 0xFFFE; });
    return qelcore::utility::UTF16to8(text);
}

// What no document can hold is left out: control characters, and bytes that are no UTF-8. All else comes back as it
// was.
std::string_view XMLValueIterator::Escape(std::string_view inText)
{
    const auto isPlain = [](unsigned char inByte) {
        return inByte >= ' ' && inByte < 0x80 && inByte != '&' && inByte != '<' && inByte != '>';
    };
    // Usual text comes back as the caller's own view without a copy. Otherwise the result lies in
    // mText and lasts until the next call.
    if (std::ranges::all_of(inText, isPlain)) return inText;
    mText.clear();
    for (const char character : MakeValidUTF8(inText)) {
        switch (character) {
        case '&': mText += "&amp;"; break;
        case '<': mText += "&lt;"; break;
        case '>': mText += "&gt;"; break;
        // Line ends are written as references because an XML reader turns a plain "\r\n" into
        // "\n".
        case '\n': mText += "&#10;"; break;
        case '\r': mText += "&#13;"; break;
        default:
            // The cast matters for bytes from 0x80 up: where char is signed they are negative, and
            // "é", the bytes C3 A9, would be dropped as control characters.
            if (static_cast<unsigned char>(character) >= ' ' || character == '\t') mText += character;
        }
    }
    return mText;
}

}
