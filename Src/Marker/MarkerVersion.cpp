/*
 * Numbers edits and merges two versions of one marker, value by value, so that the later edit
 * holds for each value. Merge compares the numbers from NumberEdit, asks HaveSame whether a value
 * differs at all and lets CopyValue carry it over. Whether the marker is there is settled last,
 * since that may depend on the merged edits.
 */
#include <Marker/MarkerVersion.h>
#include <algorithm>
#include <atomic>
#include <chrono>

namespace CV {

using Record = qeltemporalxmp::Marker;

EditNumber NumberEdit()
{
    static std::atomic<EditNumber> sLast = 0;
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    const auto now = 2 * static_cast<EditNumber>(std::chrono::duration_cast<std::chrono::microseconds>(time).count());
    EditNumber last = sLast, next = 0;
    // Doubling keeps numbers even, and last + 2 keeps them rising if the clock stands or goes
    // back: after 200, a clock at 150 yields 202. A failed exchange reloads last, so next is
    // reckoned anew.
    do next = std::max(last + 2, now);
    while (!sLast.compare_exchange_weak(last, next));
    return next;
}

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

MarkerVersion Merge(const MarkerVersion& inInList, const MarkerVersion& inInFilm)
{
    MarkerVersion merged = inInFilm;
    merged.mIsForeign &= inInList.mIsForeign;
    for (std::size_t value = 0; value < kMarkerValueCount; ++value) {
        if (inInList.mEdits[value] <= inInFilm.mEdits[value]) continue;
        merged.mEdits[value] = inInList.mEdits[value];
        if (HaveSame(value, *inInList.mRecord, *merged.mRecord)) continue;
        // The film's record is shared until a value really differs, then copied once, so inInFilm
        // stays as it was.
        if (merged.mRecord == inInFilm.mRecord) merged.mRecord = std::make_shared<Record>(*merged.mRecord);
        CopyValue(value, *inInList.mRecord, *merged.mRecord);
    }
    // What another program has deleted is kept by an edit that the film has not got yet.
    const bool isDeletedOutside = !inInFilm.mIsThere && inInFilm.mPlacing % 2 != 0;
    const bool isLater = isDeletedOutside && inInList.mIsThere
                             ? merged.mEdits != inInFilm.mEdits
                             : inInList.mPlacing > inInFilm.mPlacing || inInFilm.mPlacing == 0;
    if (isLater) {
        merged.mIsThere = inInList.mIsThere;
        // Example: another program deleted the marker at 7, the list placed it at 4 and edited it
        // at 10. It comes back with max(4, 7 + 1) = 8, which holds over the 7.
        merged.mPlacing = std::max(inInList.mPlacing, inInFilm.mPlacing + 1);
    }
    return merged;
}

}
