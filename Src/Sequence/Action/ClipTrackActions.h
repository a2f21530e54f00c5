#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Edit.h>

// The edits of one clip track. They know nothing of links and groups. A locked track refuses all but the removals,
// before anything changes.
namespace CV {

// clang-format off
CV_REQUIRED(RequiredItem, TrackItem, inItem)
CV_REQUIRED(RequiredNewItem, TrackItem, inItem,
    QELCORE_REQUIRE(inItem->GetMediaType() == kMediaType_Video || inItem->GetMediaType() == kMediaType_Audio);
    QELCORE_REQUIRE(inItem->GetType() != kTrackItemType_Empty);)
CV_REQUIRED(RequiredOldItem, TrackItem, inItem,
    QELCORE_REQUIRE(inItem->GetType() == kTrackItemType_Clip || inItem->GetType() == kTrackItemType_Transition);)
CV_REQUIRED(RequiredAudioClipTrack, AudioClipTrack, inAudioClipTrack)
// clang-format on

struct RequiredShiftRange {
    RequiredShiftRange(const TickTime& inStart, const TickTime& inEnd) : mStart(inStart), mEnd(inEnd)
    {
        QELCORE_REQUIRE(inStart >= qelmediatypes::kTime_Zero);
        QELCORE_REQUIRE(inEnd >= qelmediatypes::kTime_Zero && inEnd >= inStart);
    }
    TickTime mStart, mEnd;
};

/// Puts an item where there is room for it. A clip comes without transitions, and is in use if the track is.
struct ClipTrackAddItemAction {
    RequiredClipTrack mClipTrack;
    RequiredNewItem mItem;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Takes an item off the track. The transitions of a clip go with it; the clips of a transition let go of it.
struct ClipTrackRemoveItemAction {
    RequiredClipTrack mClipTrack;
    RequiredOldItem mItem;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Empties the track. Its clips keep their transitions and their in-use states.
struct ClipTrackRemoveAllItemsAction {
    RequiredClipTrack mClipTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Lifts what lies where the item goes, and adds it.
struct ClipTrackOverwriteItemAction {
    RequiredClipTrack mClipTrack;
    RequiredItem mItem;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Cuts the clip under the position in two. In a gap or at a cut it does nothing.
struct ClipTrackRazorAction {
    RequiredClipTrack mClipTrack;
    RequiredPosition mPosition;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Empties the range, and moves nothing. A transition at its edge ends there, unless it joined two clips: then it goes.
struct ClipTrackLiftAction {
    RequiredClipTrack mClipTrack;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves the clips that start in the range, as MoveClips does.
struct ClipTrackShiftAction {
    RequiredClipTrack mClipTrack;
    RequiredShiftRange mRange;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves the clips that start at the position or later, as MoveClips does. With mStrict, one that starts at the
/// position stays.
struct ClipTrackRippleAction {
    RequiredClipTrack mClipTrack;
    RequiredPosition mPosition;
    TickTime mOffset;
    bool mStrict;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The ripple that audio clip tracks hand out. It does what ClipTrackRippleAction does.
struct AudioClipTrackRippleAction {
    RequiredAudioClipTrack mClipTrack;
    RequiredPosition mPosition;
    TickTime mOffset;
    bool mStrict;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Makes two clips of one: a head that ends at inHeadEnd and a tail that starts at inTailStart. One of them is the item
/// itself, which keeps its link and its group. Each transition stays at its end, no longer than the piece there.
void SplitClipItem(const ClipTrackRef& inClipTrack, const ClipTrackItemRef& inItem, const TickTime& inHeadEnd,
                   const TickTime& inTailStart, bool inNewPieceIsHead, const ITransactionRef& inTransaction);

/// Moves the clips that start from inStart up to inEnd, with their transitions. A transition between a clip that moves
/// and one that stays is removed. Nothing is overwritten: the caller has made room. Answers whether any moves.
bool MoveClips(const ClipTrackRef& inClipTrack, const TickTime& inStart, const TickTime& inEnd,
               const TickTime& inOffset, const ITransactionRef& inTransaction);

/// Takes a transition of inClip off the track and off both its clips. Unlike ClipTrackRemoveItemAction it finds them
/// also when their edges have moved away from under it.
void RemoveTransitionOf(const ClipTrackItemRef& inClip, SequenceTrimType inSide, const ITransactionRef& inTransaction);

}
