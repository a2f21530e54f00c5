/*
 * Moves character attributes between a stored text record, which has one entry per character, and
 * the host's text info, which is set by ranges. A TextAttribute ties together the map, the host
 * calls and the keys of one attribute, so the templates serve fonts, sizes, colors and underlining
 * alike. GetTextRuns joins the entries into runs, and SetTextRuns passes each run to the host.
 */
#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <map>
#include <vector>

namespace CV {
template <class T>
struct TextAttribute { // how one attribute of characters is kept, asked of the host, set there and stored
    std::map<UInt32, T> DVDTextRecord::*mEntries;
    T (*mGet)(const IDVDTextInfo& inInfo);
    void (*mSet)(IDVDTextInfo& inInfo, SInt32 inStart, SInt32 inLength, const T& inValue);
    const char *mCountKey, *mIndexKey, *mValueKey;
};
extern const TextAttribute<DVDTextRecord::FontEntry> kTextFont;
extern const TextAttribute<double> kTextSize;
extern const TextAttribute<ParamColor> kTextColor;
extern const TextAttribute<bool> kTextUnderline;

template <class T> struct TextRun { // neighbouring characters that look alike
    SInt32 mStart, mLength;
    T mValue;
};
template <class T>
std::vector<TextRun<T>> GetTextRuns(const std::map<UInt32, T>& inEntries, SInt32 inStart,
                                    SInt32 inLength) // a character without an entry is in none
{
    std::vector<TextRun<T>> runs;
    // The start must not be negative, since the keys are unsigned. The subtraction is done in 64
    // bits, so that a large key can't overflow.
    for (auto entry = inEntries.lower_bound(inStart);
         entry != inEntries.end() && SInt64(entry->first) - inStart < inLength; ++entry) {
        const auto place = static_cast<SInt32>(entry->first);
        // A run grows only without a gap and with an equal value: entries 3, 4 and 6 of one value
        // give the runs (3, length 2) and (6, length 1).
        if (!runs.empty() && runs.back().mStart + runs.back().mLength == place && runs.back().mValue == entry->second)
            ++runs.back().mLength;
        else runs.push_back({place, 1, entry->second});
    }
    return runs;
}
template <class T>
void SetTextRuns(const IDVDTextInfoRef& inInfo, const TextAttribute<T>& inAttribute,
                 const std::vector<TextRun<T>>& inRuns)
{
    for (const TextRun<T>& run : inRuns) inAttribute.mSet(*inInfo.Get(), run.mStart, run.mLength, run.mValue);
}
template <class T>
void SetTextRuns(const IDVDTextInfoRef& inInfo, const TextAttribute<T>& inAttribute, const DVDTextRecord& inRecord)
{
    // Entries at or beyond the end of the current text are left out.
    SetTextRuns(inInfo, inAttribute,
                GetTextRuns(inRecord.*inAttribute.mEntries, 0, static_cast<SInt32>(inRecord.mCurrentText.size())));
}
}
