/*
 * Edits the clips and transitions of one track by committing small reversible steps to a
 * transaction. An action checks its preconditions first, then works through the helpers of the
 * unnamed namespace or through SplitClipItem and MoveClips. Later code reads what earlier steps
 * have changed, such as the new end of a trimmed clip, so the order of the steps matters. A
 * transition is shared: two clips can point to it while the track holds it as an item, and an edit
 * has to keep them in agreement. The factory methods at the end only wrap an action, whose Commit
 * does the work.
 */
#include <CV/Clip/IClip.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/Action/ClipTrackActions.h>
#include <Sequence/Action/TrackActions.h>
#include <Sequence/Action/TrackItemActions.h>
#include <Sequence/Track/ItemFormat.h>
#include <algorithm>

namespace CV {

namespace {

// Taken off the start of a span, it gives a position in the span before. Added to a range, it
// takes in what merely touches the edge.
constexpr TickTime kOneTick = TickTime::TicksToTime(1);

using AddClipTrackItem = CallAction<&ClipTrack::AddItem, &ClipTrack::RemoveItem>;
using RemoveClipTrackItem = CallAction<&ClipTrack::RemoveItem, &ClipTrack::AddItem>;

/// One step for all the items that a ripple moves: two steps for each would take ten times the memory.
struct MoveItems {
    ClipTrackRef mClipTrack;
    std::vector<TrackItemRef> mItems;
    TickTime mOffset;

    void Do() { mClipTrack->MoveItems(mItems, mOffset); }
    // The same items go back by the opposite offset, so no old positions need to be stored.
    void Undo() { mClipTrack->MoveItems(mItems, -mOffset); }
};

ITransitionTrackItemRef GetTransition(const ClipTrackItem& inClip, SequenceTrimType inSide)
{
    return inSide == kSequenceTrimType_Head ? inClip.GetHeadTransition() : inClip.GetTailTransition();
}

/// The clip before or after inClip, also across a gap, if it has the same transition on the side that they share.
ClipTrackItemRef FindOtherClipOfTransition(const ClipTrack& inTrack, const ClipTrackItem& inClip,
                                           SequenceTrimType inSide)
{
    const bool isBefore = inSide == kSequenceTrimType_Head;
    // Walks outwards span by span. A gap comes back as a span without an item, and the loop goes
    // on from its far edge. For a clip at 100 to 200 behind a gap at 80 to 100, it looks at 99 and
    // finds the gap, then looks at 79 and finds the clip that ends at 80.
    TrackSpan span{inClip.GetStart(), inClip.GetEnd()};
    do {
        if (isBefore ? span.mStart <= kTime_Zero : span.mEnd >= kTrackTime_Max) return {};
        span = inTrack.FindSpan(kTrackItemType_Clip, isBefore ? span.mStart - kOneTick : span.mEnd);
    } while (!span.mItem);

    const ClipTrackItemRef other(span.mItem);
    const SequenceTrimType otherSide = isBefore ? kSequenceTrimType_Tail : kSequenceTrimType_Head;
    // Clips are matched by the identity of the transition. Two missing transitions would match as
    // well, so the callers make sure first that inClip has one on this side.
    return GetTransition(*other.Get(), otherSide).Get() == GetTransition(inClip, inSide).Get() ? other
                                                                                               : ClipTrackItemRef();
}

// Clears whichever side of the clip refers to this transition; a different one on the other side
// stays. Both sides are tested because ClipTrackRemoveItemAction does not know on which side of
// the transition a clip lies.
void TakeOffClip(const ClipTrackItemRef& inClip, const ITransitionTrackItem* inTransition,
                 const ITransactionRef& inTransaction)
{
    if (inClip->GetTailTransition().Get() == inTransition)
        TrackItemSetTailTransitionAction(inClip, {}).Commit(inTransaction);
    if (inClip->GetHeadTransition().Get() == inTransition)
        TrackItemSetHeadTransitionAction(inClip, {}).Commit(inTransaction);
}

/// Removes the transition on one side of a clip, if it has one. Its flags stay, for an edit that puts it back.
void RemoveTransition(const ClipTrackRef& inTrack, const ClipTrackItemRef& inClip, SequenceTrimType inSide,
                      const ITransactionRef& inTransaction)
{
    const TransitionTrackItemRef transition(GetTransition(*inClip.Get(), inSide));
    if (!transition) return;
    // The other clip has to be found while inClip still has the transition, as the two are
    // compared by it.
    if (const ClipTrackItemRef other = FindOtherClipOfTransition(*inTrack.Get(), *inClip.Get(), inSide)) {
        TakeOffClip(other, transition.Get(), inTransaction);
    }
    TakeOffClip(inClip, transition.Get(), inTransaction);
    // If the transition is not on this track there must be no removal step, because its undo would
    // add the transition to inTrack.
    if (transition->GetClipTrack().Get() == inTrack.Get())
        RemoveClipTrackItem(inTrack, transition).Commit(inTransaction);
}

/// Has the head transition of the clip end no later than the clip.
void KeepHeadTransitionOn(const ClipTrackItemRef& inClip, const ITransactionRef& inTransaction)
{
    const TransitionTrackItemRef transition(inClip->GetHeadTransition());
    if (!transition || transition->GetEnd() <= inClip->GetEnd()) return;
    // A clip at 100 to 110 with a head transition at 100 to 130 is left with one at 100 to 110.
    TrackItemSetEndAction{transition, inClip->GetEnd()}.Commit(inTransaction);
}

/// Has the tail transition of the clip start no earlier than the clip. Its cut stays.
void KeepTailTransitionOn(const ClipTrackItemRef& inClip, const ITransactionRef& inTransaction)
{
    const TransitionTrackItemRef transition(inClip->GetTailTransition());
    if (!transition || transition->GetStart() >= inClip->GetStart()) return;
    // The alignment counts from the start of the transition to the cut, so it is set anew when the
    // start moves. For a clip at 90 to 100 with a transition at 80 to 120, the start becomes 90
    // and the alignment 10, which leaves the cut at 100.
    TrackItemSetStartAction{transition, inClip->GetStart()}.Commit(inTransaction);
    TransitionSetAlignmentAction(transition, inClip->GetDuration()).Commit(inTransaction);
}

// Shared by ClipTrackAddItemAction and SplitClipItem. The caller has made room for the item, and
// its clip must not be in use yet.
void AddClip(const ClipTrackRef& inTrack, const ClipTrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    CommitSequenceOf(inTrack, inItem, inTransaction);
    AddClipTrackItem(inTrack, inItem).Commit(inTransaction);
    const IClipRef clip = inItem->GetClip();
    QELCORE_ASSERT(!clip->IsInUse(), "A clip that is in use elsewhere is added to a track.");
    clip->CreateSetInUseAction(inTrack->GetInUse())->Commit(inTransaction);
}

/// Takes from a clip what lies after inEnd.
void LiftTail(const ClipTrackRef& inTrack, const ClipTrackItemRef& inClip, const TickTime& inEnd,
              const ITransactionRef& inTransaction)
{
    // A transition that joins this clip to the next cannot outlive the lost tail, and one that
    // starts at inEnd or later would have nothing left: both are removed. Otherwise it is cut
    // short. A tail transition at 80 to 100 with inEnd at 90 becomes 80 to 90 with alignment 10,
    // so that its cut lies at its new end.
    if (const TransitionTrackItemRef transition{inClip->GetTailTransition()}) {
        if (transition->GetStart() >= inEnd || transition->HasIncomingClip()) {
            RemoveTransition(inTrack, inClip, kSequenceTrimType_Tail, inTransaction);
        } else {
            TrackItemSetEndAction{transition, inEnd}.Commit(inTransaction);
            TransitionSetAlignmentAction(transition, transition->GetDuration()).Commit(inTransaction);
        }
    }
    TrackItemTrimEndAction{inClip, inEnd}.Commit(inTransaction);
    // Has to follow the trim, as it compares the head transition with the new end of the clip.
    KeepHeadTransitionOn(inClip, inTransaction);
}

/// Takes from a clip what lies before inStart.
void LiftHead(const ClipTrackRef& inTrack, const ClipTrackItemRef& inClip, const TickTime& inStart,
              const ITransactionRef& inTransaction)
{
    // The mirror of LiftTail. With a head transition at 100 to 120 that has no outgoing clip, an
    // inStart of 110 leaves 110 to 120, while one of 120 or later removes it.
    if (const TransitionTrackItemRef transition{inClip->GetHeadTransition()}) {
        if (transition->GetEnd() <= inStart || transition->HasOutgoingClip()) {
            RemoveTransition(inTrack, inClip, kSequenceTrimType_Head, inTransaction);
        } else {
            TrackItemSetStartAction{transition, inStart}.Commit(inTransaction);
        }
    }
    TrackItemTrimStartAction{inClip, inStart}.Commit(inTransaction);
    KeepTailTransitionOn(inClip, inTransaction);
}

}

void ClipTrackAddItemAction::Commit(const ITransactionRef& inTransaction) const
{
    // The checks come before the first step, so that a refusal leaves nothing half done.
    QELCORE_REQUIRE(mClipTrack->IsLocked() == false);
    QELCORE_REQUIRE(!mItem->IsOnTrack(), "The item is on a track already.");
    // Only items of the same type are looked at, so a transition may start where a clip does. An
    // equal start is refused; that the rest of the place is free is up to the caller.
    const TrackSpan place = mClipTrack->FindSpan(mItem->GetType(), mItem->GetStart());
    QELCORE_REQUIRE(!place.mItem || place.mStart != mItem->GetStart(), "Another item starts at the same time.");
    const auto trackIndex = static_cast<UInt32>(mClipTrack->GetIndex());
    if (mItem->GetTrackIndex() != trackIndex) {
        // The track would give the item its index all the same, but undo would not take that back.
        QELCORE_ASSERT(mClipTrack->GetIndex() < 0, "An item is added to another track than the one of its index.");
        TrackItemSetTrackIndexAction(mItem, trackIndex).Commit(inTransaction);
    }
    const ClipTrackItemRef clipItem(mItem);
    // The conversion gives an empty reference for a transition, which needs neither the format nor
    // the in-use step below.
    if (!clipItem) {
        CommitSequenceOf(mClipTrack, mItem, inTransaction);
        AddClipTrackItem(mClipTrack, mItem).Commit(inTransaction);
        return;
    }
    // Cleared by steps and not directly, so that undo gives the clip its transitions back.
    if (clipItem->GetTailTransition()) TrackItemSetTailTransitionAction(clipItem, {}).Commit(inTransaction);
    if (clipItem->GetHeadTransition()) TrackItemSetHeadTransitionAction(clipItem, {}).Commit(inTransaction);
    CommitFormatOf(mClipTrack, clipItem, inTransaction);
    AddClip(mClipTrack, clipItem, inTransaction);
}

void ClipTrackRemoveItemAction::Commit(const ITransactionRef& inTransaction) const
{
    // Undo would add it to the track.
    if (mItem->GetClipTrack().Get() != mClipTrack.Get()) return;

    if (const ClipTrackItemRef clipItem{mItem}) {
        // The transitions go first, while the clip still has its place on the track, because the
        // search for the other clip walks outwards from there.
        RemoveTransition(mClipTrack, clipItem, kSequenceTrimType_Head, inTransaction);
        RemoveTransition(mClipTrack, clipItem, kSequenceTrimType_Tail, inTransaction);
        const IClipRef clip = clipItem->GetClip();
        QELCORE_ASSERT(clip->IsInUse() == mClipTrack->GetInUse(), "A clip is in use exactly when its track is.");
        // AddClip expects a clip that is not in use, so this lets the clip be added again later.
        clip->CreateSetInUseAction(false)->Commit(inTransaction);
    } else {
        // One of its clips may only touch it.
        const TickTime start = std::max(mItem->GetStart() - kOneTick, kTime_Zero);
        const ITransitionTrackItemRef transition(mItem);
        // For a transition at 100 to 120 this asks for the clips from 99 to 121, which takes in
        // one that ends at 100 or starts at 120. TakeOffClip leaves alone those that do not have
        // this transition.
        for (const ClipTrackItemRef& clip : mClipTrack->GetClipItems(start, mItem->GetEnd() + kOneTick)) {
            TakeOffClip(clip, transition.Get(), inTransaction);
        }
    }
    RemoveClipTrackItem(mClipTrack, mItem).Commit(inTransaction);
}

void ClipTrackRemoveAllItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    // A step for each item, so that none can fail half-way.
    for (const ClipTrackItemRef& clip : mClipTrack->GetClipItems()) {
        RemoveClipTrackItem(mClipTrack, clip).Commit(inTransaction);
    }
    for (const TransitionTrackItemRef& transition : mClipTrack->GetTransitionItems()) {
        RemoveClipTrackItem(mClipTrack, transition).Commit(inTransaction);
    }
}

void ClipTrackOverwriteItemAction::Commit(const ITransactionRef& inTransaction) const
{
    // The lift comes first, since the add refuses a place where another item starts. It also
    // refuses a locked track before anything changes.
    ClipTrackLiftAction{mClipTrack, {mItem->GetStart(), mItem->GetEnd()}}.Commit(inTransaction);
    ClipTrackAddItemAction{mClipTrack, mItem}.Commit(inTransaction);
}

void ClipTrackRazorAction::Commit(const ITransactionRef& inTransaction) const
{
    QELCORE_REQUIRE(mClipTrack->IsLocked() == false);
    const TrackSpan span = mClipTrack->FindSpan(kTrackItemType_Clip, mPosition);
    // A clip at 100 to 200 is split by a cut at 150. A cut at 100 would make an empty head, and
    // one at 200 falls in the next span.
    if (!span.mItem || span.mStart == mPosition) return;
    // The item itself keeps its link and group, so this decides which side stays in them.
    // SequenceRazorTrackAction makes the same choice to tell which pieces are new, and the two
    // must agree.
    const bool newPieceIsHead = Plinth::GetApplicationType() == Plinth::kApplicationType_CutsOffHeads;
    SplitClipItem(mClipTrack, ClipTrackItemRef(span.mItem), mPosition, mPosition, newPieceIsHead, inTransaction);
}

void ClipTrackLiftAction::Commit(const ITransactionRef& inTransaction) const
{
    QELCORE_REQUIRE(mClipTrack->IsLocked() == false);
    if (mClipTrack->GetEnd() <= kTime_Zero) return;
    // With a range of 100 to 200, a clip at 50 to 250 becomes 50 to 100 and 200 to 250, one at 50
    // to 150 becomes 50 to 100, one at 150 to 250 becomes 200 to 250, and one at 120 to 180 is
    // removed whole.
    for (const ClipTrackItemRef& clip : mClipTrack->GetClipItems(mRange.mStart, mRange.mEnd)) {
        const bool keepsHead = clip->GetStart() < mRange.mStart;
        const bool keepsTail = clip->GetEnd() > mRange.mEnd;
        if (keepsHead && keepsTail) {
            // The new piece is the tail here, whatever the application. The sequence lifts rely on
            // this when they describe the new piece by the end of the range.
            SplitClipItem(mClipTrack, clip, mRange.mStart, mRange.mEnd, /*inNewPieceIsHead=*/false, inTransaction);
        } else if (keepsHead) {
            LiftTail(mClipTrack, clip, mRange.mStart, inTransaction);
        } else if (keepsTail) {
            LiftHead(mClipTrack, clip, mRange.mEnd, inTransaction);
        } else {
            ClipTrackRemoveItemAction{mClipTrack, clip}.Commit(inTransaction);
        }
    }
    TrackChangedAction{mClipTrack, mRange}.Commit(inTransaction);
    TrackInfoChangedAction{mClipTrack, {kTime_Zero, kTime_Max}}.Commit(inTransaction);
}

void ClipTrackShiftAction::Commit(const ITransactionRef& inTransaction) const
{
    QELCORE_REQUIRE(mClipTrack->IsLocked() == false);
    // A range without length means the clip that starts there.
    const TickTime end = std::max(mRange.mEnd, mRange.mStart + kOneTick);
    MoveClips(mClipTrack, mRange.mStart, end, mOffset, inTransaction);
}

void ClipTrackRippleAction::Commit(const ITransactionRef& inTransaction) const
{
    QELCORE_REQUIRE(mClipTrack->IsLocked() == false);
    // Strict begins one tick later, so that a clip that starts exactly at mPosition is not among
    // those that MoveClips takes.
    const TickTime start = mPosition + (mStrict ? kOneTick : kTime_Zero);
    // Read before the move, so that it is the old end.
    const TickTime end = mClipTrack->GetEnd();
    if (MoveClips(mClipTrack, start, kTime_Max, mOffset, inTransaction) && end < kTime_Max)
        TrackChangedAction{mClipTrack, {end, kTime_Max}}.Commit(inTransaction);
}

void AudioClipTrackRippleAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mOffset != kTime_Zero) ClipTrackRippleAction{mClipTrack, mPosition, mOffset, mStrict}.Commit(inTransaction);
}

void SplitClipItem(const ClipTrackRef& inClipTrack, const ClipTrackItemRef& inItem, const TickTime& inHeadEnd,
                   const TickTime& inTailStart, bool inNewPieceIsHead, const ITransactionRef& inTransaction)
{
    // Until it is on the track the new piece is ours alone, and needs no steps to let go of the transitions.
    const ClipTrackItemRef newPiece(inItem->Clone());
    newPiece->SetHeadTransition({});
    newPiece->SetTailTransition({});
    const ClipTrackItemRef& head = inNewPieceIsHead ? newPiece : inItem;
    const ClipTrackItemRef& tail = inNewPieceIsHead ? inItem : newPiece;
    // Both trims come before the new piece goes on the track, because a fresh clone covers the
    // same time as inItem.
    TrackItemTrimEndAction{head, inHeadEnd}.Commit(inTransaction);
    TrackItemTrimStartAction{tail, inTailStart}.Commit(inTransaction);
    AddClip(inClipTrack, newPiece, inTransaction); // it looks and sounds like the other one, whatever the track has

    // The head transition changes hands only if the new piece is the head, and the tail transition
    // only if it is the tail; otherwise it is with the right clip already. The old clip lets go
    // before the new one takes hold.
    if (const ITransitionTrackItemRef transition = inItem->GetHeadTransition(); transition && inNewPieceIsHead) {
        TrackItemSetHeadTransitionAction(inItem, {}).Commit(inTransaction);
        TrackItemSetHeadTransitionAction(newPiece, transition).Commit(inTransaction);
    }
    if (const ITransitionTrackItemRef transition = inItem->GetTailTransition(); transition && !inNewPieceIsHead) {
        TrackItemSetTailTransitionAction(inItem, {}).Commit(inTransaction);
        TrackItemSetTailTransitionAction(newPiece, transition).Commit(inTransaction);
    }
    // Comes last, when both pieces have their final edges and transitions. If a clip with a head
    // transition at 0 to 30 is cut at 20, the transition now ends at 20.
    KeepHeadTransitionOn(head, inTransaction);
    KeepTailTransitionOn(tail, inTransaction);
}

bool MoveClips(const ClipTrackRef& inClipTrack, const TickTime& inStart, const TickTime& inEnd,
               const TickTime& inOffset, const ITransactionRef& inTransaction)
{
    if (inOffset == kTime_Zero || inStart >= inEnd) return false;
    ClipTrackItemList clips = inClipTrack->GetClipItems(inStart, inEnd);
    // Clips that only reach into the range stay. With inStart at 100, a clip at 80 to 120 stays
    // and one at 120 to 150 moves.
    std::erase_if(clips, [&](const ClipTrackItemRef& clip) { return clip->GetStart() < inStart; });
    if (clips.empty()) return false;
    // The clips are in order of time, so the first and the last stand for all of them. With an
    // offset of -50, a first clip at 30 would land at -20. Both bounds are checked before any
    // step.
    QELCORE_CONTRACT(clips.front()->GetStart() + inOffset >= kTime_Zero, "inStart >= qelmediatypes::kTime_Zero",
                     qelcore::config::kInputContractViolation, "A clip would move to before the start of its track.");
    QELCORE_REQUIRE(clips.back()->GetEnd() + inOffset <= kTrackTime_Max,
                    "A clip would move beyond the end of its track.");

    // Clips within the run move together, so only its two outer sides can be torn. A transition
    // without a clip on its far side is not torn, and moves along.
    const auto removeIfTorn = [&](const ClipTrackItemRef& inClip, SequenceTrimType inSide) {
        if (GetTransition(*inClip.Get(), inSide) &&
            FindOtherClipOfTransition(*inClipTrack.Get(), *inClip.Get(), inSide))
            RemoveTransition(inClipTrack, inClip, inSide, inTransaction);
    };
    removeIfTorn(clips.front(), kSequenceTrimType_Head);
    removeIfTorn(clips.back(), kSequenceTrimType_Tail);

    // Collected after the torn transitions are gone, so that they are not moved.
    const TransitionTrackItemList transitions =
        inClipTrack->GetTransitionItems(clips.front()->GetStart(), clips.back()->GetEnd());
    std::vector<TrackItemRef> items(clips.begin(), clips.end());
    items.insert(items.end(), transitions.begin(), transitions.end());
    AddStep(inTransaction, MoveItems{inClipTrack, std::move(items), inOffset});
    return true;
}

void RemoveTransitionOf(const ClipTrackItemRef& inClip, SequenceTrimType inSide, const ITransactionRef& inTransaction)
{
    // Held here because its flags are changed after the clips and the track have let go of it.
    const TransitionTrackItemRef transition(GetTransition(*inClip.Get(), inSide));
    if (!transition) return;
    RemoveTransition(RequiredClipTrack(inClip->GetClipTrack()), inClip, inSide, inTransaction);
    // RemoveTransition leaves the flags as they were, so they are cleared here: the transition no
    // longer joins any clips.
    TransitionSetHasOutgoingClipAction(transition, false).Commit(inTransaction);
    TransitionSetHasIncomingClipAction(transition, false).Commit(inTransaction);
}

IActionRef ClipTrack::CreateAddItemAction(const ITrackItemRef& inItem)
{
    RequireClipOrTransition(inItem);
    return CreateAction(ClipTrackAddItemAction{this, inItem});
}

IActionRef ClipTrack::CreateRemoveItemAction(const ITrackItemRef& inItem)
{
    // A wrong type of item is refused when the action is made, not on commit.
    RequireClipOrTransition(inItem);
    return CreateAction(ClipTrackRemoveItemAction{this, inItem});
}

IActionRef ClipTrack::CreateOverwriteItemAction(const ITrackItemRef& inItem)
{
    return CreateAction(ClipTrackOverwriteItemAction{this, inItem});
}

IActionRef ClipTrack::CreateShiftAction(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOffset)
{
    return CreateAction(ClipTrackShiftAction{this, {inStart, inEnd}, inOffset});
}

IActionRef ClipTrack::CreateRazorAction(const TickTime& inPosition)
{
    return CreateAction(ClipTrackRazorAction{this, inPosition});
}

IActionRef ClipTrack::CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict)
{
    return CreateAction(ClipTrackRippleAction{this, inPosition, inOffset, inStrict});
}

IActionRef ClipTrack::CreateLiftAction(const TickTime& inStart, const TickTime& inEnd)
{
    return CreateAction(ClipTrackLiftAction{this, {inStart, inEnd}});
}

}
