/*
 * Works out anew where the head and tail transitions of a clip lie, starting from the clip's
 * present edges. Both places are first cut down to the room there is, as plain values, and nothing
 * is committed until they are final. Removals come next, then the moves, and last the report of
 * the changed range. A run of clips goes through the same action one by one, in an order that
 * depends on the direction of the move.
 */
#include <Sequence/Action/ClipTrackActions.h>
#include <Sequence/Action/TrackItemActions.h>
#include <algorithm>
#include <ranges>

namespace CV {

namespace {

/// Where a transition is to lie. Its cut is an edge of its clip.
struct TransitionPlace {
    TransitionPlace(const ITransitionTrackItemRef& inTransition, const TickTime& inCut)
        : mTransition(inTransition), mCut(inCut)
    {
        if (!mTransition) return;
        // The alignment is the time from the start to the cut, so a cut at 100 with an alignment
        // of 10 and a duration of 25 gives 90 to 115.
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
    // Noted before the transition moves. Its new place is added separately on the next line.
    ioChanged.Add(*transition.Get());
    ioChanged.Add(inPlace.mStart, inPlace.mEnd);
    // The alignment follows the start, not the end: a start cut back from 90 to 95 leaves 5 before
    // a cut at 100.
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
        // In a clip from 100 to 130, a head place of 90 to 120 and a tail place of 115 to 135
        // overlap. Favouring the tail ends the head at 115; favouring the head starts the tail at
        // 120.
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
    // When the cuts have moved later, the last clip has lost time at its start. So the run is
    // taken from its end, and heads are favoured.
    if (inOffset > kTime_Zero) fix(std::views::reverse(inItems), kSequenceTrimType_Head);
    else fix(inItems, kSequenceTrimType_Tail);
}

}
