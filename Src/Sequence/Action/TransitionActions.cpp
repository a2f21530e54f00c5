#include "SequenceSteps.h"
#include <CV/Sequence/IVideoTransitionTrackItem.h>
#include <Sequence/Action/ClipTrackActions.h>
#include <Sequence/Action/TrackItemActions.h>
#include <algorithm>
#include <ranges>

namespace CV {

void SequenceAddTransitionAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackItemRef& outgoing = mClips.mOutgoingItem;
    const ClipTrackItemRef& incoming = mClips.mIncomingItem;
    const ClipTrackItemRef& owner = outgoing ? outgoing : incoming;
    const ClipTrackRef track = mSequence->GetClipTrack(*owner.Get());
    TickTime start, end, alignment;
    ClipTrack::GetTransitionDestination(mTransition, outgoing, incoming, /*inLimitToMedia=*/false, FrameRate(), start,
                                        end, alignment);
    if (start >= end) return;

    if (const IVideoTransitionTrackItemRef video{mTransition.Get()})
        video->CreateSetTransitionSequenceAction(mSequence)->Commit(inTransaction);
    PlaceTransition(mTransition, start, start + alignment, end, inTransaction);
    if (mTransition->GetTrackIndex() != owner->GetTrackIndex())
        TrackItemSetTrackIndexAction(mTransition, owner->GetTrackIndex()).Commit(inTransaction);
    TransitionSetHasIncomingClipAction(mTransition, incoming != NULL).Commit(inTransaction);
    TransitionSetHasOutgoingClipAction(mTransition, outgoing != NULL).Commit(inTransaction);

    CommitEdit(mSequence, inTransaction, [&] {
        if (outgoing && outgoing->GetTailTransition())
            ClipTrackRemoveItemAction{track, outgoing->GetTailTransition()}.Commit(inTransaction);
        if (incoming && incoming->GetHeadTransition())
            ClipTrackRemoveItemAction{track, incoming->GetHeadTransition()}.Commit(inTransaction);
        ClipTrackAddItemAction{track, mTransition}.Commit(inTransaction);
        ChangedRange changed;
        if (outgoing) {
            TrackItemSetTailTransitionAction(outgoing, mTransition).Commit(inTransaction);
            changed.Add(*outgoing.Get());
        }
        if (incoming) {
            TrackItemSetHeadTransitionAction(incoming, mTransition).Commit(inTransaction);
            changed.Add(*incoming.Get());
        }
        changed.Commit(inTransaction, track);
    });
}

void SequenceTrimTransitionAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mTrimOffset == kTime_Zero) return;
    const ClipTrackRef track = mSequence->GetClipTrack(*mTransition.Get());
    const ClipTrackItemRef outgoingItem(track->GetTransitionOutgoingClipItem(mTransition));
    const ClipTrackItemRef incomingItem(track->GetTransitionIncomingClipItem(mTransition));
    const TickTime start = mTransition->GetStart(), end = mTransition->GetEnd();
    CommitEdit(mSequence, inTransaction, [&] {
        if (mSideToTrim == kSequenceTrimType_Head) {
            QELCORE_ASSERT(outgoingItem != NULL, "A transition at the start of a clip has no head to trim.");
            PlaceTransition(mTransition, start + mTrimOffset, outgoingItem->GetEnd(), end, inTransaction);
        } else {
            QELCORE_ASSERT(incomingItem != NULL, "A transition at the end of a clip has no tail to trim.");
            PlaceItem(mTransition, start, end + mTrimOffset, inTransaction);
        }
    });
    ChangedRange changed;
    if (outgoingItem) changed.Add(*outgoingItem.Get());
    if (incomingItem) changed.Add(*incomingItem.Get());
    changed.Commit(inTransaction, track);
}

void SequenceSlideTransitionAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mOffset == kTime_Zero) return;
    const ClipTrackRef track = mSequence->GetClipTrack(*mTransition.Get());
    const ClipTrackItemRef outgoing(track->GetTransitionOutgoingClipItem(mTransition));
    const ClipTrackItemRef incoming(track->GetTransitionIncomingClipItem(mTransition));
    CommitEdit(mSequence, inTransaction, [&] {
        PlaceTransition(mTransition, mTransition->GetStart() + mOffset, outgoing->GetEnd(),
                        mTransition->GetEnd() + mOffset, inTransaction);
    });
    TrackChangedAction{track, {outgoing->GetStart(), incoming->GetEnd()}}.Commit(inTransaction);
}

namespace {

/// Where a transition is to lie. Its cut is an edge of its clip.
struct TransitionPlace {
    TransitionPlace(const ITransitionTrackItemRef& inTransition, const TickTime& inCut)
        : mTransition(inTransition), mCut(inCut)
    {
        if (!mTransition) return;
        mStart = inCut - mTransition->GetAlignmentInternal();
        mEnd = mStart + mTransition->GetDuration();
    }
    bool IsEmpty() const { return mEnd <= mStart; }

    TransitionTrackItemRef mTransition; // empty: the clip has none on this side
    TickTime mCut, mStart, mEnd;
};

void PlaceTransition(const ClipTrackItemRef& inClip, const TransitionPlace& inPlace, ChangedRange& ioChanged,
                     const ITransactionRef& inTransaction)
{
    const TransitionTrackItemRef& transition = inPlace.mTransition;
    if (!transition || inPlace.IsEmpty()) return;

    ioChanged.Add(*inClip.Get());
    ioChanged.Add(*transition.Get());
    ioChanged.Add(inPlace.mStart, inPlace.mEnd);
    if (const TickTime alignment = inPlace.mCut - inPlace.mStart; alignment != transition->GetAlignmentInternal()) {
        TransitionSetAlignmentAction(transition, alignment).Commit(inTransaction);
    }
    if (inPlace.mStart != transition->GetStart()) {
        TrackItemSetStartAction(transition, inPlace.mStart).Commit(inTransaction);
    }
    if (inPlace.mEnd != transition->GetEnd()) TrackItemSetEndAction(transition, inPlace.mEnd).Commit(inTransaction);
}

}

void TrackItemFixTransitionsAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackItemRef& clip = mOwnerTrackItem;
    TransitionPlace head(clip->GetHeadTransition(), clip->GetStart());
    TransitionPlace tail(clip->GetTailTransition(), clip->GetEnd());
    const TransitionTrackItemRef& headTransition = head.mTransition;
    const TransitionTrackItemRef& tailTransition = tail.mTransition;
    if (!headTransition && !tailTransition) return;
    if (headTransition) QELCORE_ASSERT(headTransition->HasIncomingClip(), "A clip's head transition disowns it.");
    if (tailTransition) QELCORE_ASSERT(tailTransition->HasOutgoingClip(), "A clip's tail transition disowns it.");

    head.mStart = std::max(head.mStart, kTime_Zero);
    head.mEnd = std::min(head.mEnd, clip->GetEnd());
    tail.mStart = std::max(tail.mStart, clip->GetStart());
    if (headTransition && tailTransition) {
        if (mFavoredSide.mSide == kSequenceTrimType_Tail) head.mEnd = std::min(head.mEnd, tail.mStart);
        else tail.mStart = std::max(tail.mStart, head.mEnd);
    }

    // What has no room goes first: undo could not put it back where the other one had come to start.
    if (head.IsEmpty()) RemoveTransitionOf(clip, kSequenceTrimType_Head, inTransaction);
    if (tail.IsEmpty()) RemoveTransitionOf(clip, kSequenceTrimType_Tail, inTransaction);
    ChangedRange changed;
    PlaceTransition(clip, head, changed, inTransaction);
    PlaceTransition(clip, tail, changed, inTransaction);
    changed.Commit(inTransaction, mSequence->GetClipTrack(*clip.Get()));
}

void FixTransitionsOfRun(const SequenceRef& inSequence, const std::vector<ClipTrackItemRef>& inItems,
                         const TickTime& inOffset, const ITransactionRef& inTransaction)
{
    // The clip that got shorter comes first, and the transition that moved into it keeps its length.
    const auto fix = [&](const auto& inClips, SequenceTrimType inFavoredSide) {
        for (const ClipTrackItemRef& clip : inClips) {
            if (clip) TrackItemFixTransitionsAction{inSequence, clip, inFavoredSide}.Commit(inTransaction);
        }
    };
    if (inOffset > kTime_Zero) fix(std::views::reverse(inItems), kSequenceTrimType_Head);
    else fix(inItems, kSequenceTrimType_Tail);
}

}
