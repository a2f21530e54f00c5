/*
 * Reads and writes the text of a menu item with its font, size, color and underline. Each look is
 * a map from a character position to a value, stored as a count followed by numbered keys. One
 * lambda in Serialize sends every attribute to WriteLooks or ReadLooks, so both directions keep
 * the same order.
 */
#include <DVD/StoredNumber.h>
#include <DVD/TextAttributes.h>
#include <iterator>

namespace CV {
namespace {

// The keys of an entry end in its number: 0, 1, 2 without gaps. Its index key holds the character's position.
template <class T> bool SerializeLook(StoredPart& ioPart, const char* inKey, UInt32 inNumber, T& ioValue)
{
    return ioPart.Value(NumberedKey(inKey, inNumber), ioValue);
}

bool SerializeLook(StoredPart& ioPart, const char* inKey, UInt32 inNumber, DVDTextRecord::FontEntry& ioFont)
{
    // The three calls stand apart because joining them with || would stop at the first key found
    // and leave the others unread.
    const bool hasFamily = ioPart.Value(NumberedKey(inKey, inNumber), ioFont.mFamilyName);
    const bool hasStyleName = ioPart.Value(NumberedKey("FontStyleName", inNumber), ioFont.mStyleName);
    const bool hasStyle = ioPart.Value(NumberedKey("FontStyle", inNumber), ioFont.mStyle);
    return hasFamily || hasStyleName || hasStyle;
}

template <class T> void WriteLooks(StoredPart& ioPart, DVDTextRecord& inRecord, const TextAttribute<T>& inAttribute)
{
    std::map<UInt32, T>& entries = inRecord.*inAttribute.mEntries;
    // Entries at or past the end of the text are not written. For "Play", with 4 characters,
    // entries at 0, 2 and 4 give a count of 2.
    const auto end = entries.lower_bound(static_cast<UInt32>(inRecord.mCurrentText.size()));
    UInt64 count = std::distance(entries.begin(), end);
    ioPart.Value(inAttribute.mCountKey, count);
    UInt32 number = 0;
    for (auto entry = entries.begin(); entry != end; ++entry, ++number) {
        // Map keys are const and Value takes a variable, hence the copy.
        UInt64 position = entry->first;
        ioPart.Value(NumberedKey(inAttribute.mIndexKey, number), position);
        SerializeLook(ioPart, inAttribute.mValueKey, number, entry->second);
    }
}

// An entry without its index key is for the position of the one before it, which ioPosition carries on.
template <class T>
void ReadLooks(StoredPart& ioPart, DVDTextRecord& ioRecord, const TextAttribute<T>& inAttribute, UInt32& ioPosition)
{
    std::map<UInt32, T>& entries = ioRecord.*inAttribute.mEntries;
    UInt32 count = 0;
    SerializeAsUInt64(ioPart, inAttribute.mCountKey, count);
    for (UInt32 number = 0; number < count; ++number) {
        const bool hasIndex = SerializeAsUInt64(ioPart, NumberedKey(inAttribute.mIndexKey, number), ioPosition);
        // An entry already at this position is kept and read over, so keys that are absent leave
        // its parts as they were.
        const auto [entry, isNew] = entries.try_emplace(ioPosition);
        const bool hasLook = SerializeLook(ioPart, inAttribute.mValueKey, number, entry->second);
        // One of the two keys is enough to go on. With a count of 1000 but keys only for 0 and 1,
        // reading ends at number 2, and an entry made just for it is removed.
        if (hasIndex || hasLook) continue;
        // The count is damaged.
        if (isNew) entries.erase(entry);
        return;
    }
}

}

void DVDTextRecord::Serialize(StoredPart& ioPart)
{
    ioPart.Value("DefaultText", mDefaultText);
    ioPart.Value("CurrentText", mCurrentText, mDefaultText);
    // A label stored without a current text shows its default one.
    if (ioPart.IsReading() && mCurrentText.empty()) mCurrentText = mDefaultText;

    // Shared by all four attributes, so a first size entry without an index key falls on the
    // position of the last font entry. Reordering the calls below would move such entries.
    UInt32 position = 0;
    const auto serialize = [&](const auto& inAttribute) {
        if (ioPart.IsWriting()) WriteLooks(ioPart, *this, inAttribute);
        else ReadLooks(ioPart, *this, inAttribute, position);
    };
    serialize(kTextFont);
    serialize(kTextSize);
    serialize(kTextColor);
    // A default justification isn't written. Reading asks for it regardless, and without the key
    // the default stays.
    if (ioPart.IsReading() || mJustification != TextJustification())
        SerializeAsUInt64(ioPart, "Justification", mJustification);
    serialize(kTextUnderline);
}

}
