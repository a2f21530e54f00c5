#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Edit.h>
#include <vector>

// The edits of one track item. But for fixing transitions, they do not look at neighbours, transitions or links: to
// leave the timeline sound is the caller's business.
namespace CV {

// clang-format off
CV_SET_ACTION(TrackItemSetTrackIndexAction, inTrackItem, inTrackIndex, true,
              &TrackItem::GetTrackIndex, &TrackItem::SetTrackIndex)
CV_SET_ACTION(TrackItemSetHeadTransitionAction, inTrackItem, inTransition, true,
              &ClipTrackItem::GetHeadTransition, &ClipTrackItem::SetHeadTransition)
CV_SET_ACTION(TrackItemSetTailTransitionAction, inTrackItem, inTransition, true,
              &ClipTrackItem::GetTailTransition, &ClipTrackItem::SetTailTransition)
CV_SET_ACTION(TransitionSetAlignmentAction, inTrackItem, inAlignment, inAlignment >= qelmediatypes::kTime_Zero,
              &TransitionTrackItem::GetAlignmentInternal, &TransitionTrackItem::SetAlignmentInternal)
CV_SET_ACTION(TransitionSetHasIncomingClipAction, inTrackItem, inHasIncomingClip, true,
              &TransitionTrackItem::HasIncomingClip, &TransitionTrackItem::SetHasIncomingClip)
CV_SET_ACTION(TransitionSetHasOutgoingClipAction, inTrackItem, inHasOutgoingClip, true,
              &TransitionTrackItem::HasOutgoingClip, &TransitionTrackItem::SetHasOutgoingClip)

CV_REQUIRED(RequiredTrackItem, TrackItem, inTrackItem)
CV_REQUIRED(RequiredTrimmedItem, ClipTrackItem, inTrackItem)
CV_REQUIRED(RequiredClipTrackItem, ClipTrackItem, inClipTrackItem)
CV_REQUIRED(RequiredOwnerItem, ClipTrackItem, inOwnerTrackItem)
// clang-format on

struct RequiredStart : TickTime {
    RequiredStart(const TickTime& inStart) : TickTime(inStart)
    {
        QELCORE_REQUIRE(inStart >= qelmediatypes::kTime_Zero);
    }
};

struct RequiredEnd : TickTime {
    RequiredEnd(const TickTime& inEnd) : TickTime(inEnd) { QELCORE_REQUIRE(inEnd > qelmediatypes::kTime_Zero); }
};

struct RequiredFavoredSide {
    RequiredFavoredSide(SequenceTrimType inFavoredSide) : mSide(inFavoredSide)
    {
        QELCORE_REQUIRE(inFavoredSide == kSequenceTrimType_Head || inFavoredSide == kSequenceTrimType_Tail);
    }
    SequenceTrimType mSide;
};

/// Moves the edges of an item, and nothing else: not the points of a clip, nor its transitions. A place beyond
/// kTrackTime_Max is refused, since no look-up would find the item there.
void PlaceItem(const TrackItemRef& inItem, const TickTime& inStart, const TickTime& inEnd,
               const ITransactionRef& inTransaction);

struct TrackItemSetStartAction {
    RequiredTrackItem mTrackItem;
    RequiredStart mStart;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct TrackItemSetEndAction {
    RequiredTrackItem mTrackItem;
    RequiredEnd mEnd;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct TrackItemSetStartRelativeAction {
    RequiredTrackItem mTrackItem;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct TrackItemSetEndRelativeAction {
    RequiredTrackItem mTrackItem;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves the start and the clip's in point together, so that what stays visible keeps its place.
struct TrackItemTrimStartAction {
    RequiredTrimmedItem mTrackItem;
    RequiredStart mStart;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves the end and the clip's out point together.
struct TrackItemTrimEndAction {
    RequiredTrimmedItem mTrackItem;
    RequiredEnd mEnd;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Follows a change of the points of the item's clip. Rounding may have left nothing between them, which a load takes
/// for damage and replaces by the whole media. The out point then moves behind the in point again.
struct TrackItemKeepPointsApartAction {
    RequiredTrimmedItem mTrackItem;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Puts the transitions of a clip back on its edges after these have moved. Where the two meet, the favoured one keeps
/// its length. One that has no length left is removed.
struct TrackItemFixTransitionsAction {
    RequiredSequence mSequence;
    RequiredOwnerItem mOwnerTrackItem;
    RequiredFavoredSide mFavoredSide;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Fixes the transitions of clips that follow each other on a track, once inOffset has moved the cuts between them.
/// inItems are in the order of time; empty references are passed over.
void FixTransitionsOfRun(const SequenceRef& inSequence, const std::vector<ClipTrackItemRef>& inItems,
                         const TickTime& inOffset, const ITransactionRef& inTransaction);

struct TrackItemSetMutedAction {
    RequiredClipTrackItem mClipTrackItem;
    bool mMuted;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The item plays another child clip, which takes over the markers and the in-use state of the old one.
struct TrackItemSetChildClipAction {
    RequiredClipTrackItem mClipTrackItem;
    IChildClipRef mChildClip;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The item keeps its length and its first frame, so its clip gets another out point. It gets faster only as far as
/// the media lasts.
struct TrackItemSetPlaybackSpeedAction {
    RequiredClipTrackItem mClipTrackItem;
    double mSpeed;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Changes nothing, and sends TrackItemLinkStatusChangedMessage when it is done, undone and redone.
struct TrackItemLinkStatusChangedAction {
    RequiredTrackItem mTrackItem;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Changes nothing, and sends TrackItemGroupStatusChangedMessage when it is done, undone and redone.
struct TrackItemGroupStatusChangedAction {
    RequiredTrackItem mTrackItem;
    void Commit(const ITransactionRef& inTransaction) const;
};

}
