/*
 * Adds, trims and slides the transitions of a sequence, and refits those of clips whose edges have
 * moved. Trimming and sliding keep the cut and move the edges around it, while a refit starts from
 * a cut that has moved with its clip and reckons the edges from there. Both ways, and adding too,
 * end in PlaceTransition, which is given start, cut and end together.
 */
#include "SequenceSteps.h"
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
    QELCORE_REQUIRE(!mTransition->IsOnTrack(), "The transition is on a track already.");
    QELCORE_REQUIRE(mSequence->IsOwnItem(*owner.Get()), "The clip is not in the sequence.");
    const ClipTrackRef track = owner->GetClipTrack();
    if (outgoing && incoming) {
        const bool meet = incoming->GetClipTrack() == track && outgoing->GetEnd() == incoming->GetStart();
        QELCORE_REQUIRE(meet, "A transition joins two clips that meet.");
    }
    TickTime start, end, alignment;
    ClipTrack::GetTransitionDestination(mTransition, outgoing, incoming, /*inLimitToMedia=*/false, FrameRate(), start,
                                        end, alignment);
    if (start >= end) return;

    // The alignment counts from the start, so start + alignment is the cut. Place, track index and
    // flags are settled before the transition goes onto the track.
    PlaceTransition(mTransition, start, start + alignment, end, inTransaction);
    if (mTransition->GetTrackIndex() != owner->GetTrackIndex())
        TrackItemSetTrackIndexAction(mTransition, owner->GetTrackIndex()).Commit(inTransaction);
    TransitionSetHasIncomingClipAction(mTransition, incoming != NULL).Commit(inTransaction);
    TransitionSetHasOutgoingClipAction(mTransition, outgoing != NULL).Commit(inTransaction);

    CommitEdit(mSequence, inTransaction, [&] {
        if (outgoing && outgoing->GetTailTransition())
            ClipTrackRemoveItemAction{track, outgoing->GetTailTransition()}.Commit(inTransaction);
        // Asked only after the outgoing clip's tail transition has been removed, since one
        // transition may have served both clips.
        if (incoming && incoming->GetHeadTransition())
            ClipTrackRemoveItemAction{track, incoming->GetHeadTransition()}.Commit(inTransaction);
        ClipTrackAddItemAction{track, mTransition}.Commit(inTransaction);
        if (outgoing) TrackItemSetTailTransitionAction(outgoing, mTransition).Commit(inTransaction);
        if (incoming) TrackItemSetHeadTransitionAction(incoming, mTransition).Commit(inTransaction);
    });
}

namespace {

/// Moves the edges of a transition, which stays on its clips and around their cut.
void MoveEdges(const SequenceRef& inSequence, const TransitionTrackItemRef& inTransition, const TickTime& inStartOffset,
               const TickTime& inEndOffset, const ITransactionRef& inTransaction)
{
    QELCORE_REQUIRE(inSequence->IsOwnItem(*inTransition.Get()), "The transition is not in the sequence.");
    const ClipTrackRef track = inTransition->GetClipTrack();
    // A locked track is not treated as an error: the edit is dropped without a record.
    if (track->IsLocked()) return;
    const ClipTrackItemRef outgoing(track->GetTransitionOutgoingClipItem(inTransition));
    const ClipTrackItemRef incoming(track->GetTransitionIncomingClipItem(inTransition));
    const TickTime cut = GetCut(*inTransition.Get());
    const TickTime start = inTransition->GetStart() + inStartOffset, end = inTransition->GetEnd() + inEndOffset;
    // On a side without a clip the limit is the cut itself, so the transition cannot reach over it
    // there.
    const TickTime earliest = outgoing ? outgoing->GetStart() : cut, latest = incoming ? incoming->GetEnd() : cut;
    // With clips from 40 to 100 and from 100 to 160, a transition from 90 to 110 may slide by 8. A
    // slide by 12 would start it at 102, behind the cut, and is refused.
    QELCORE_REQUIRE(earliest <= start && start <= cut && cut <= end && end <= latest,
                    "The transition would leave its clips or their cut.");
    CommitEdit(inSequence, inTransaction, [&] { PlaceTransition(inTransition, start, cut, end, inTransaction); });

    TrackChangedAction{track, {earliest, latest}}.Commit(inTransaction);
}

}

void SequenceTrimTransitionAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mTrimOffset == kTime_Zero) return;
    const bool isHead = mSideToTrim == kSequenceTrimType_Head;
    MoveEdges(mSequence, mTransition, isHead ? mTrimOffset : kTime_Zero, isHead ? kTime_Zero : mTrimOffset,
              inTransaction);
}

void SequenceSlideTransitionAction::Commit(const ITransactionRef& inTransaction) const
{
    // Length and cut stay, so the alignment takes up the move: 90 to 110 around a cut at 100, slid
    // by 4, becomes 94 to 114, and the alignment goes from 10 to 6.
    if (mOffset != kTime_Zero) MoveEdges(mSequence, mTransition, mOffset, mOffset, inTransaction);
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

void PlaceTransition(const TransitionPlace& inPlace, const ITransactionRef& inTransaction)
{
    // The names are bound in the order in which TransitionPlace declares its members. Another
    // order there would mix up the times here without a compile error, as all three have the same
    // type.
    const auto& [transition, cut, start, end] = inPlace;
    if (transition && !inPlace.IsEmpty()) PlaceTransition(transition, start, cut, end, inTransaction);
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
        // The limits above keep head.mEnd at or before the clip's end and tail.mStart at or after
        // its start. So neither line pushes an edge past the cut of its own transition, and the
        // alignment does not fall below zero.
        if (mFavoredSide.mSide == kSequenceTrimType_Tail) head.mEnd = std::min(head.mEnd, tail.mStart);
        else tail.mStart = std::max(tail.mStart, head.mEnd);
    }

    if (head.IsEmpty()) RemoveTransitionOf(clip, kSequenceTrimType_Head, inTransaction);
    // In a clip from 200 to 220, a favoured head that fills it moves the start of the tail to 220.
    // A tail that was to end at 220 then has no length and is removed.
    if (tail.IsEmpty()) RemoveTransitionOf(clip, kSequenceTrimType_Tail, inTransaction);
    // A place that came out empty is passed over, so a transition that has just been removed is
    // not moved again.
    PlaceTransition(head, inTransaction);
    PlaceTransition(tail, inTransaction);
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
    // When the cuts have moved earlier, by -10 say, the first clip has lost time at its end. So
    // the run goes forward and tails are favoured. An offset of zero takes the same way.
    if (inOffset > kTime_Zero) fix(std::views::reverse(inItems), kSequenceTrimType_Head);
    else fix(inItems, kSequenceTrimType_Tail);
}

}
