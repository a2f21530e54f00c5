#pragma once
#include <CV/Core/Types.h>
#include <array>
#include <cstddef>
#include <map>
#include <qeltemporalxmp/Marker.h>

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

/// The number of the edit that has given each value here; 0: a film has brought it. An undo is an edit too.
using MarkerEdits = std::array<UInt32, kMarkerValueCount>;

/// The edits of all clips are numbered in their order. Of a document, what its films had got is older than all of them. What
/// waits for a film is as new as its opening, and has one number in all that are opened between two edits, so that a
/// removal holds in all clips.
constexpr UInt32 kEditOfFormerSession = 1;
UInt32 NumberEdit();
UInt32 GetNumberOfSavedEdits();

bool HaveSame(std::size_t inValue, const qeltemporalxmp::Marker& inFirst, const qeltemporalxmp::Marker& inSecond);
void CopyValue(std::size_t inValue, const qeltemporalxmp::Marker& inFrom, qeltemporalxmp::Marker& outTo);

/// A marker as the edits that a film has got have left it there. What another program has made of it since differs.
struct MarkerInFilm {
    qeltemporalxmp::MarkerRef mRecord{}; // null: the film has got no edit of it
    MarkerEdits mEdits{};
    UInt32 mPlacing = 0; // the last edit that has added or removed it
    bool mIsThere = false;

    /// Takes over what is later.
    void Learn(const MarkerInFilm& inOther);
};

/// What a list knows of a marker in its file.
struct FormerMarker {
    enum Kind {
        kKind_None,    // the file had none
        kKind_Known,   // the file had it
        kKind_Lost,    // the file had it once, and then no more
        kKind_Foreign, // it belongs to another file, and stays out of this one
        kKind_Unknown  // the list had it, and the file may have had it or not
    };
    Kind mKind = kKind_Unknown;
    qeltemporalxmp::MarkerRef mRecord{}; // as it was then, or as a foreign one came to this file; may be null
};

/// A film that a list has left.
struct FormerFilm {
    UInt32 mPlacing = 0;                 // the last edit that had added or removed the marker
    qeltemporalxmp::MarkerRef mRecord{}; // null: an edit had removed it
};

/// What a marker of a list remembers of its films.
struct MarkerInFile {
    FormerMarker mFormer{}; // in the present film, when that was last read or written, and in its time
    UInt32 mPlacing = 0;    // the edit that has added it to the list or removed it; 0: a film has
    MarkerEdits mHeard{};   // the last edits that list and film had in common, whichever film that was

    /// Those that had it when the list left them, or lacked it, as the list did, by path. The time is the list's, less all
    /// that it has been moved as a whole.
    std::map<Ulvo::UTF16String, FormerFilm> mFormerFilms{};

    /// As it was before it was edited here, in the same time. A copy may have it so under another ID. Null if unknown.
    qeltemporalxmp::MarkerRef mUnedited{};

    /// Whether the list wants it otherwise in the film. Null stands for a marker that is out of the list.
    bool IsEdited(const qeltemporalxmp::MarkerRef& inOwn) const;
};

}
