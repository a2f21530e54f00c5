#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <Sequence/ClipTrackItem.h>
#include <Sequence/Edit.h>
#include <Sequence/TrackItem.h>
#include <Sequence/TransitionTrackItem.h>
#include <qelcore/Debug.h>
#include <qelmediatypes/TickTime.h>
#include <vector>

namespace CV {
class Sequence;
using SequenceRef = InterfaceRef<Sequence>;
class ClipTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;
}
namespace CV {
// One value of an item. Nothing here looks at neighbours, transitions or links
CV_SET_ACTION(TrackItemSetStartAction, inTrackItem, inStart, inStart >= qelmediatypes::kTime_Zero, &TrackItem::GetStart,
              &TrackItem::SetStart, &TrackItem::NotifyChanged)
CV_SET_ACTION(TrackItemSetEndAction, inTrackItem, inEnd, inEnd > qelmediatypes::kTime_Zero, &TrackItem::GetEnd,
              &TrackItem::SetEnd, &TrackItem::NotifyChanged)
CV_SET_ACTION(TrackItemSetTrackIndexAction, inTrackItem, inTrackIndex, true, &TrackItem::GetTrackIndex,
              &TrackItem::SetTrackIndex)
CV_SET_ACTION(TrackItemSetHeadTransitionAction, inTrackItem, inTransition, true, &ClipTrackItem::GetHeadTransition,
              &ClipTrackItem::SetHeadTransition)
CV_SET_ACTION(TrackItemSetTailTransitionAction, inTrackItem, inTransition, true, &ClipTrackItem::GetTailTransition,
              &ClipTrackItem::SetTailTransition)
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
    SequenceTrimType mSide;
    RequiredFavoredSide(SequenceTrimType inFavoredSide) : mSide(inFavoredSide)
    {
        QELCORE_REQUIRE(inFavoredSide == kSequenceTrimType_Head || inFavoredSide == kSequenceTrimType_Tail);
    }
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
struct
    TrackItemTrimStartAction { // the clip's in point goes along, in the trim of the end its out point: what stays visible stays in its place
    RequiredTrimmedItem mTrackItem;
    RequiredStart mStart;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackItemTrimEndAction {
    RequiredTrimmedItem mTrackItem;
    RequiredEnd mEnd;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct
    TrackItemFixTransitionsAction { // both transitions of a clip whose edges moved; where they meet, the favoured one keeps its length
    RequiredSequence mSequence;
    RequiredOwnerItem mOwnerTrackItem;
    RequiredFavoredSide mFavoredSide;
    void Commit(const ITransactionRef& inTransaction) const;
};
// The same for all clips that an offset has moved or trimmed, once they all have their places. Those that got shorter come first and keep theirs
void FixTransitionsOfRun(const SequenceRef& inSequence, const std::vector<ClipTrackItemRef>& inItems,
                         const TickTime& inOffset, const ITransactionRef& inTransaction);

struct TrackItemSetMutedAction {
    RequiredClipTrackItem mClipTrackItem;
    bool mMuted;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackItemSetChildClipAction { // the new clip takes over markers and the in-use state
    RequiredClipTrackItem mClipTrackItem;
    IChildClipRef mChildClip;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct
    TrackItemSetPlaybackSpeedAction { // the out point then fits the item again; faster only as far as the media lasts
    RequiredClipTrackItem mClipTrackItem;
    double mSpeed;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackItemLinkStatusChangedAction { // these two send a message and change nothing
    RequiredTrackItem mTrackItem;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackItemGroupStatusChangedAction {
    RequiredTrackItem mTrackItem;
    void Commit(const ITransactionRef& inTransaction) const;
};
}
