#pragma once
#include <CV/Core/Types.h>
#include <map>
#include <qeltemporalxmp/Marker.h>

namespace CV {

enum class MarkerEdit { kAdds, kRemoves, kChanges };

/// The last edits of a marker, by their numbers. Where those of two clips meet in a film, the later one holds. But once
/// a marker is removed, only an edit that adds it brings it back.
struct MarkerEdits {
    UInt64 mAny = 0;
    UInt64 mPlacing = 0;                            // that added or removed it
    MarkerEdit mLastPlacing = MarkerEdit::kChanges; // neither, if it was there when a document was opened
    bool mIsAddedHere = false;                      // at first: no film has brought it

    bool HasAdded() const { return mLastPlacing == MarkerEdit::kAdds; }
    bool HasRemoved() const { return mLastPlacing == MarkerEdit::kRemoves; }

    /// Whether a list that knows of those other edits must follow.
    bool HasAddedSince(const MarkerEdits& inKnown) const { return HasAdded() && mPlacing > inKnown.mPlacing; }
    bool HasRemovedSince(const MarkerEdits& inKnown) const { return HasRemoved() && mPlacing >= inKnown.mPlacing; }

    /// Takes over what is later.
    void Learn(const MarkerEdits& inOther);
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
    UInt64 mLastPlacing = 0;             // the number of the last edit that had added or removed the marker
    qeltemporalxmp::MarkerRef mRecord{}; // as the film had it; null if a document doesn't tell that
};

/// What a marker of a list remembers of its films, in their time. What was made here goes along to the next film, and what
/// was read from another film stays there. So it keeps how a film has brought it: whatever differs from that was made
/// here.
struct MarkerInFile {
    FormerMarker mFormer{};               // in the present film, when that was last read or written
    qeltemporalxmp::MarkerRef mBrought{}; // null until a film has it
    MarkerEdits mEdits{};                 // those that the list knows of

    /// Those that had it when the list left them, or lacked it, as the list did, by path. Where their records differ from
    /// mBrought, it was changed here.
    std::map<Ulvo::UTF16String, FormerFilm> mFormerFilms{};

    /// Replaces each record that it remembers with what the call makes of it.
    template <class Change> void ChangeRecords(const Change& inChange)
    {
        const auto change = [&](qeltemporalxmp::MarkerRef& ioRecord) {
            if (ioRecord) ioRecord = inChange(ioRecord);
        };
        change(mFormer.mRecord);
        change(mBrought);
        for (auto& [path, film] : mFormerFilms) change(film.mRecord);
    }

    /// Whether the list wants it otherwise in the film. Null stands for a marker that is out of the list.
    bool IsEdited(const qeltemporalxmp::MarkerRef& inOwn) const;

    /// A film has these values. What was changed here stays marked as that. The first ID stays too, by which the first film
    /// has it.
    void TakeFromFilm(const qeltemporalxmp::MarkerRef& inOwn, const qeltemporalxmp::MarkerRef& inNow);

    /// An edit has given it these values, and a film gets them.
    void NoteChange(const qeltemporalxmp::MarkerRef& inOwn);

    /// What it knows of the next film, which may be a copy, or have been linked by mistake.
    MarkerInFile GoToNextFilm(const qeltemporalxmp::MarkerRef& inOwn, bool inIsInList) const;
};

}
