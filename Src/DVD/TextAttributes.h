#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <map>
#include <vector>

namespace CV {

/// One look of characters: where a record keeps it, how the host is asked and told, and its keys in documents. Reading,
/// writing, filling a new info, the edits and their undo all go by it.
template <class T> struct TextAttribute {
    std::map<UInt32, T> DVDTextRecord::*mEntries;
    T (*mGet)(const IDVDTextInfo& inInfo);
    void (*mSet)(IDVDTextInfo& inInfo, SInt32 inStart, SInt32 inLength, const T& inValue);
    const char *mCountKey, *mIndexKey, *mValueKey;
};
extern const TextAttribute<DVDTextRecord::FontEntry> kTextFont;
extern const TextAttribute<double> kTextSize;
extern const TextAttribute<ParamColor> kTextColor;
extern const TextAttribute<bool> kTextUnderline;

/// Neighbouring characters that look alike.
template <class T> struct TextRun {
    SInt32 mStart, mLength;
    T mValue;
};

/// The runs within a range of characters. A character without an entry is in none.
template <class T>
std::vector<TextRun<T>> GetTextRuns(const std::map<UInt32, T>& inEntries, SInt32 inStart, SInt32 inLength)
{
    std::vector<TextRun<T>> runs;
    const SInt64 end = SInt64(inStart) + inLength;
    for (auto entry = inEntries.lower_bound(inStart); entry != inEntries.end() && entry->first < end; ++entry) {
        const auto position = static_cast<SInt32>(entry->first);
        const bool follows = !runs.empty() && runs.back().mStart + runs.back().mLength == position;
        if (follows && runs.back().mValue == entry->second) ++runs.back().mLength;
        else runs.push_back({position, 1, entry->second});
    }
    return runs;
}

template <class T>
void SetTextRuns(IDVDTextInfo& ioInfo, const TextAttribute<T>& inAttribute, const std::vector<TextRun<T>>& inRuns)
{
    for (const TextRun<T>& run : inRuns) inAttribute.mSet(ioInfo, run.mStart, run.mLength, run.mValue);
}

/// Gives the info one look of all the record's characters.
template <class T>
void SetTextRuns(IDVDTextInfo& ioInfo, const TextAttribute<T>& inAttribute, const DVDTextRecord& inRecord)
{
    const auto length = static_cast<SInt32>(inRecord.mCurrentText.size());
    SetTextRuns(ioInfo, inAttribute, GetTextRuns(inRecord.*inAttribute.mEntries, 0, length));
}
}
