#pragma once
#include <qeltemporalxmp/Marker.h>

namespace CV {

/// What a list knows of a marker in its file.
struct FormerMarker {
    enum Kind {
        kKind_None,    // the file had none
        kKind_Known,   // the file had it
        kKind_Removed, // the file had it until an edit took it out
        kKind_Lost,    // the file had it once, and then no more
        kKind_Foreign, // it belongs to another file, and stays out of this one
        kKind_Unknown  // the list had it, and the file may have had it or not
    };
    Kind mKind = kKind_None;
    qeltemporalxmp::MarkerRef mRecord{}; // as it was then, or as a foreign one came to this file; may be null
};

/// What a marker of a list remembers of its films, in their time. What was made here goes along to the next film, and what
/// was read from another film stays there. So it keeps how a film has brought it: whatever differs from that was made
/// here.
struct MarkerInFile {
    FormerMarker mFormer{};               // in the present film, when that was last read or written
    qeltemporalxmp::MarkerRef mBrought{}; // null until a film has it
    bool mIsAddedHere = false;            // by an edit: no film has brought it

    /// Whether the list wants it otherwise in the film. Null stands for a marker that is out of the list.
    bool IsEdited(const qeltemporalxmp::MarkerRef& inOwn) const;

    /// A film has these values. What was changed here stays marked as that. The first ID stays too, by which the first film
    /// has it.
    void TakeFromFilm(const qeltemporalxmp::MarkerRef& inOwn, const qeltemporalxmp::MarkerRef& inNow);

    /// An edit has given it these values, and a film gets them.
    void NoteChange(const qeltemporalxmp::MarkerRef& inOwn);

    /// What it knows of the next film, which may be a copy, or have been linked by mistake.
    MarkerInFile GoToNextFilm(const qeltemporalxmp::MarkerRef& inOwn, bool inIsInList, bool inIsRemovedHere) const;
};

}
