/*
 * Numbers the edits and compares, copies and merges the records of markers value by value. Learn
 * decides by those numbers which side gives each value, and uses CopyValue to take it over.
 * IsEdited tells from the former state whether the film needs a write.
 */
#include <Marker/MarkerInFile.h>
#include <algorithm>
#include <atomic>

namespace CV {

using Record = qeltemporalxmp::Marker;
using enum FormerMarker::Kind;

static std::atomic<UInt32> sLastEdit = kEditOfFormerSession;

// Edits get odd numbers from 3 on, and the even ones between are for saved edits. After edit 3 a
// document gets 4, however often it asks, and the next edit is 5.
UInt32 NumberEdit() { return sLastEdit += 2; }
UInt32 GetNumberOfSavedEdits() { return sLastEdit + 1; }

bool HaveSame(std::size_t inValue, const Record& inFirst, const Record& inSecond)
{
    switch (inValue) {
    case kMarkerValue_ID: return true; // other programs may give it a new one
    case kMarkerValue_StartTime: return inFirst.GetStartTime() == inSecond.GetStartTime();
    case kMarkerValue_Duration: return inFirst.GetDuration() == inSecond.GetDuration();
    case kMarkerValue_CuePointList: return inFirst.GetCuePointList() == inSecond.GetCuePointList();
    default: return inFirst.GetText(inValue - kMarkerValue_Type) == inSecond.GetText(inValue - kMarkerValue_Type);
    }
}

void CopyValue(std::size_t inValue, const Record& inFrom, Record& outTo)
{
    switch (inValue) {
    case kMarkerValue_ID: return;
    case kMarkerValue_StartTime: return outTo.SetStartTime(inFrom.GetStartTime());
    case kMarkerValue_Duration: return outTo.SetDuration(inFrom.GetDuration());
    case kMarkerValue_CuePointList: return outTo.SetCuePointList(inFrom.GetCuePointList());
    default: return outTo.SetText(inValue - kMarkerValue_Type, inFrom.GetText(inValue - kMarkerValue_Type));
    }
}

void MarkerInFilm::Learn(const MarkerInFilm& inOther)
{
    // Works on a copy, so that others who hold the old record don't see it change.
    const auto record = std::make_shared<Record>(mRecord ? *mRecord : *inOther.mRecord);
    for (std::size_t value = 0; value < kMarkerValueCount; ++value) {
        // With equal numbers inOther wins. A value of edit 5 stays against one of edit 3, and
        // gives way to one of edit 7.
        if (inOther.mEdits[value] < mEdits[value]) continue;
        CopyValue(value, *inOther.mRecord, *record);
        mEdits[value] = inOther.mEdits[value];
    }
    mRecord = record;
    if (inOther.mPlacing < mPlacing) return;
    mPlacing = inOther.mPlacing;
    mIsThere = inOther.mIsThere;
}

bool MarkerInFile::IsEdited(const qeltemporalxmp::MarkerRef& inOwn) const
{
    const auto& [kind, record] = mFormer;
    if (!inOwn) return kind == kKind_Known || kind == kKind_Unknown || (kind == kKind_Foreign && record);
    // Without a former record there is nothing to compare, so the marker has to be written, unless
    // it is foreign.
    if (!record) return kind != kKind_Foreign;
    return (kind != kKind_Known && kind != kKind_Foreign) || *record != *inOwn;
}

}
