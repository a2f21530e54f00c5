#pragma once
#include <CV/Core/Types.h>
#include <array>
#include <cstddef>
#include <qeltemporalxmp/Marker.h>

// A marker stands in the lists of several clips and in their film. Each of them knows for each value what has given it, so
// any two can be brought in step: the later one holds. All of this works on values alone.
namespace CV {

#define CV_MARKER_VALUE_NUMBER(Name, Field) kMarkerValue_##Name,
/// What edits and films can give a marker. Documents have these in this order. Its ID stands for the marker itself.
enum MarkerValue : std::size_t {
    kMarkerValue_ID,
    kMarkerValue_StartTime,
    kMarkerValue_Duration,
    kMarkerValue_CuePointList,
    QEL_MARKER_TEXTS(CV_MARKER_VALUE_NUMBER) kMarkerValueCount
};
#undef CV_MARKER_VALUE_NUMBER

bool HaveSame(std::size_t inValue, const qeltemporalxmp::Marker& inFirst, const qeltemporalxmp::Marker& inSecond);
void CopyValue(std::size_t inValue, const qeltemporalxmp::Marker& inFrom, qeltemporalxmp::Marker& outTo);

/// An edit is numbered by the time when it is made, so those of all clips, projects and documents have one order. An undo
/// is an edit too. These numbers are even.
///
/// What another program does gets the odd number behind the last edit that the film had got by then. So it holds over that
/// one, but over none that the film has not got yet. 0 stands for what a clip has brought along from another film.
using EditNumber = UInt64;
EditNumber NumberEdit();
constexpr EditNumber kOfFilm = 1;
constexpr EditNumber kOfOldDocument = 2; // made here at a time that the document doesn't tell
constexpr bool IsMadeHere(EditNumber inNumber) { return inNumber != 0 && inNumber % 2 == 0; }
constexpr EditNumber NumberOutsideAfter(EditNumber inNumber) { return inNumber | 1; }

using MarkerEdits = std::array<EditNumber, kMarkerValueCount>;

struct MarkerVersion {
    qeltemporalxmp::MarkerRef mRecord{}; // in the film's time
    MarkerEdits mEdits{};                // what has given it each value
    bool mIsThere = false;
    EditNumber mPlacing = 0; // what has added or removed it
    bool mIsForeign = false; // clips have it from another film, and this one's file has not got it

    bool IsInFile() const { return mIsThere && !mIsForeign; }
    bool HasSameEdits(const MarkerVersion& inOther) const
    {
        return mEdits == inOther.mEdits && mPlacing == inOther.mPlacing;
    }
};

/// What both get. It has the ID that the marker has in the film.
MarkerVersion Merge(const MarkerVersion& inInList, const MarkerVersion& inInFilm);
}
