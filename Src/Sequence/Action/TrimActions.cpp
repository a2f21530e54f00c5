/*
 * Moves clip edges in three ways: a plain trim, a ripple trim that also shifts what lies behind,
 * and a roll that moves the cut between two neighbours. CreateTrimItemsAction chooses between the
 * first two, and each Commit runs its steps inside CommitEdit with the caller's transaction. A
 * positive offset moves an edge later, so it shortens a clip at its head and lengthens it at its
 * tail. The ripple trim turns this into one signed growth, whose sign decides the order of its
 * steps.
 */
#include "SequenceSteps.h"
#include <CV/Clip/IClip.h>
#include <Sequence/Query/ItemRun.h>

namespace CV {

void SequenceTrimItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mTrimOffset == kTime_Zero) return;
    const bool isHead = mSideToTrim == kSequenceTrimType_Head;
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ClipTrackItemRef& item : GetClipsOf(*mSelection.Get())) {
            const ClipTrackRef track = mSequence->GetClipTrack(*item.Get());
            const TickTime start = isHead ? item->GetStart() + mTrimOffset : item->GetStart();
            const TickTime end = isHead ? item->GetEnd() : item->GetEnd() + mTrimOffset;
            const TransitionTrackItemRef transition(isHead ? item->GetHeadTransition() : item->GetTailTransition());
            // A transition between two clips is taken off before the edge leaves their cut. One
            // with a clip on a single side stays and is left to the last step of this loop.
            if (transition && transition->HasOutgoingClip() && transition->HasIncomingClip())
                ClipTrackRemoveItemAction{track, transition}.Commit(inTransaction);
            if (mRateStretch) StretchClip(item, start, end, inTransaction);
            else if (isHead) TrackItemTrimStartAction{item, start}.Commit(inTransaction);
            else TrackItemTrimEndAction{item, end}.Commit(inTransaction);
            TrackItemFixTransitionsAction{mSequence, item, mSideToTrim.mSide}.Commit(inTransaction);
        }
    });
}

namespace {

/// One ripple trim while it is committed. Clips that grow get their room first, and the room that shorter ones
/// leave is closed afterwards. The transitions at the cuts that open meanwhile are off their tracks for that time.
class RippleTrim {
public:
    // Takes its measurements from the positions before the edit; the ripple point and the smallest
    // gap are not updated when clips move. The edit, the sequence and the transaction are held by
    // reference and must outlive the object.
    RippleTrim(const SequenceRippleTrimItemsAction& inEdit, const ITransactionRef& inTransaction)
        : mEdit(inEdit),
          mSequence(inEdit.mSequence),
          mTransaction(inTransaction),
          mIsHead(inEdit.mSideToTrim == kSequenceTrimType_Head),
          mRipples(mIsHead || !inEdit.mNoTailRipple)
    {
        for (const ClipTrackItemRef& item : GetClipsOf(*inEdit.mSelection.Get())) {
            const ItemRun run{mSequence->GetClipTrack(*item.Get()), {item}};
            const CutSide beside = mIsHead ? run.GetSideBefore() : run.GetSideAfter();
            const bool carries = !mIsHead && mRipples && inEdit.mCarryNextItem;
            mClips.push_back({run.mTrack, item, carries ? beside.mClip : ClipTrackItemRef()});
            mRipplePoint = std::min(mRipplePoint, mIsHead ? item->GetStart() : item->GetEnd());
            // A neighbour that touches the edge makes this zero for the whole selection, as all
            // clips grow by the same amount. Free gaps of 30 and 12 give 12.
            mSmallestGap = std::min(mSmallestGap, beside.mClip ? kTime_Zero : beside.mEnd - beside.mStart);
        }
    }

    void Commit()
    {
        TickTime growth = mIsHead ? -mEdit.mOffset : mEdit.mOffset;
        // Without a ripple nothing makes room, so the smallest gap is the limit: with a gap of 12,
        // a growth of 20 becomes 12, while -20 passes unchanged.
        if (!mRipples) growth = std::min(growth, GetUsablePart(mSmallestGap));
        if (mClips.empty() || growth == kTime_Zero) return;

        for (const TrimmedClip& clip : mClips) RemoveTailTransition(clip.mTrack, clip.GetLast());
        // Growth that goes into free time needs no ripple. Of a growth of 20 with 15 filled, the
        // later clips move by only 5, before the alignment.
        const TickTime filled = growth > kTime_Zero ? GetFilledGap(growth) : kTime_Zero;
        if (growth > kTime_Zero) RippleTracks(growth - filled);
        for (const TrimmedClip& clip : mClips) {
            if (mIsHead) TrimHead(clip.mItem, growth, filled);
            else TrimTail(clip, growth);
        }
        // By now the clips have their new ends, from which FindHeads looks for what follows them.
        if (growth < kTime_Zero) RippleTracks(growth);

        for (const SequenceAddTransitionAction& putBack : mRemovedTransitions)
            if (putBack.mClips.mOutgoingItem->GetEnd() == putBack.mClips.mIncomingItem->GetStart())
                putBack.Commit(mTransaction);
    }

    TickTime FindLongestGrowth() const
    {
        const TickTime filled = GetFilledGap(kTime_Max);
        TickTime growth = kTime_Max;
        // A tail moves by all that its clip grows. A clip that grows at its head ends later by what the gap there leaves.
        for (const TrimmedClip& clip : mClips)
            growth = std::min(growth, kTrackTime_Max - clip.GetLast()->GetEnd() + (mIsHead ? filled : kTime_Zero));

        TickTime end; // of all that the ripple moves; a trimmed clip's track does so in any case
        for (const TrackItemInfo& head : FindHeads()) {
            const ClipTrackRef track = mSequence->GetClipTrack(head.mMediaType, head.mTrackIndex);
            const bool isTrimmed = std::ranges::find(mClips, track, &TrimmedClip::mTrack) != mClips.end();
            const bool moves = !track->IsLocked() && (track->IsSyncLocked() || isTrimmed);
            if (moves && head.mStart < kTrackTime_Max) end = std::max(end, track->GetEnd());
        }
        // The difference is the room that is left, with its sign turned. If the moved tracks end
        // 100 before the limit and 15 is filled, the growth may be 115, provided that the
        // alignment keeps the -100.
        return std::min(growth, filled - AlignRippleOffset(*mSequence.Get(), end - kTrackTime_Max));
    }

private:
    struct TrimmedClip {
        ClipTrackRef mTrack;
        ClipTrackItemRef mItem;
        /// The clip that goes along with its tail; may be empty.
        ClipTrackItemRef mCarried;
        /// The last clip of the track that the ripple does not move.
        const ClipTrackItemRef& GetLast() const { return mCarried ? mCarried : mItem; }
    };

    // Notes both clips of the cut before the removal, so that Commit can compare their edges
    // later. A transition without an incoming clip stays, since no cut opens there.
    void RemoveTailTransition(const ClipTrackRef& inTrack, const ClipTrackItemRef& inItem)
    {
        const TransitionTrackItemRef transition(inItem->GetTailTransition());
        if (!transition || !transition->HasIncomingClip()) return;
        mRemovedTransitions.push_back({mSequence, transition, {inItem, FindClip(*inTrack.Get(), inItem->GetEnd())}});
        ClipTrackRemoveItemAction{inTrack, transition}.Commit(mTransaction);
    }

    /// How much of the growth goes into free time, which every trimmed clip must have beside its own edge.
    TickTime GetFilledGap(const TickTime& inGrowth) const
    {
        if (!mEdit.mFillGaps) return kTime_Zero;
        const ITrackItemGroupRef clips(mEdit.mSelection.Get());
        const TickTime free =
            mIsHead ? mRipplePoint - mSequence->FindPreviousClipEnd(mRipplePoint - inGrowth, mRipplePoint, clips)
                    : mSequence->FindNextClipStart(mRipplePoint, mRipplePoint + inGrowth, clips) - mRipplePoint;
        return GetUsablePart(std::min(free, mSmallestGap));
    }

    /// A gap beside sound may end between two frames, where the edges of video cannot go.
    TickTime GetUsablePart(const TickTime& inGap) const
    {
        const bool hasVideo = mEdit.mSelection->ContainsMediaType(kMediaType_Video);
        return hasVideo ? inGap.AlignToFrame(mSequence->GetVideoFrameRate()) : inGap;
    }

    // A head grows by showing earlier media, so the in point goes back. For a clip at 100 to 200
    // with in point 50, a growth of 20 with 15 filled gives in point 30 and the place 85 to 205.
    // With nothing filled, the start stays and the end moves.
    void TrimHead(const ClipTrackItemRef& inItem, const TickTime& inGrowth, const TickTime& inFilled) const
    {
        const IClipRef clip = inItem->GetClip();
        clip->CreateSetInPointAction(clip->GetInPoint() - inGrowth)->Commit(mTransaction);
        PlaceItem(inItem, inItem->GetStart() - inFilled, inItem->GetEnd() + inGrowth - inFilled, mTransaction);
        TrackItemKeepPointsApartAction{inItem}.Commit(mTransaction);
        TrackItemFixTransitionsAction{mSequence, inItem, kSequenceTrimType_Head}.Commit(mTransaction);
    }

    void TrimTail(const TrimmedClip& inClip, const TickTime& inGrowth) const
    {
        const ClipTrackItemRef& item = inClip.mItem;
        if (mEdit.mRateStretch) StretchClip(item, item->GetStart(), item->GetEnd() + inGrowth, mTransaction);
        else TrackItemTrimEndAction{item, item->GetEnd() + inGrowth}.Commit(mTransaction);
        // The carried clip keeps its length and moves by the full growth, so its cut with the
        // trimmed clip stays closed.
        if (inClip.mCarried) ShiftItem(inClip.mCarried, inGrowth, mTransaction);
        TrackItemFixTransitionsAction{mSequence, item, kSequenceTrimType_Tail}.Commit(mTransaction);
        if (inClip.mCarried)
            TrackItemFixTransitionsAction{mSequence, inClip.mCarried, kSequenceTrimType_Head}.Commit(mTransaction);
    }

    /// The first clip that moves behind a trimmed one. A start of kTime_Max says that there is none.
    static TrackItemInfo GetRippleHead(const TrimmedClip& inClip)
    {
        // The span at this point is the next clip or the gap before it. After an end at 200, a
        // clip from 200 gives 200, and a gap from 200 to 260 gives 260.
        const TrackSpan next = inClip.mTrack->FindSpan(kTrackItemType_Clip, inClip.GetLast()->GetEnd());
        return GetPieceInfo(*inClip.mItem.Get(), next.mItem ? next.mStart : next.mEnd);
    }

    TrackItemInfoSet FindHeads() const
    {
        TrackItemInfoSet heads;
        mSequence->GenerateRippleHeadItemInfoList(mRipplePoint, /*inSkipClipAtPosition=*/false, heads);
        // The trimmed tracks need heads of their own, because behind a longer or a carried clip
        // the ripple starts later than at the common ripple point.
        for (const TrimmedClip& clip : mClips) heads.AddInfo(GetRippleHead(clip), /*inKeepEarliest=*/false);
        return heads;
    }

    void RippleTracks(const TickTime& inAmount) const
    {
        TickTime amount = AlignRippleOffset(*mSequence.Get(), inAmount);
        if (!mRipples || amount == kTime_Zero) return;
        const TrackItemInfoSet heads = FindHeads();
        // All tracks move by one amount, so a blocked track holds back the others: -40 with a
        // blocking offset of -25 becomes -25, and a part of the gap stays open.
        if (amount < kTime_Zero) amount = std::max(amount, mSequence->FindBlockingRippleDeleteOffsetForHeads(heads));
        if (amount != kTime_Zero) RippleSequence(mSequence, heads, mRipplePoint, amount, mTransaction);
    }

    const SequenceRippleTrimItemsAction& mEdit;
    const SequenceRef& mSequence;
    const ITransactionRef& mTransaction;
    const bool mIsHead;
    const bool mRipples;
    std::vector<TrimmedClip> mClips;
    /// The earliest of the trimmed edges.
    TickTime mRipplePoint = kTime_Max;
    TickTime mSmallestGap = kTime_Max;
    std::vector<SequenceAddTransitionAction> mRemovedTransitions;
};

}

void SequenceRippleTrimItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mOffset == kTime_Zero) return;
    CommitSyncLocked(mSequence, inTransaction, FindTracksToSyncLock(*mSequence.Get(), mSelection),
                     [&] { CommitEdit(mSequence, inTransaction, [&] { RippleTrim(*this, inTransaction).Commit(); }); });
    TrackInfoChangedFromLinksAction{mSequence, mSelection}.Commit(inTransaction);
}

TickTime SequenceRippleTrimItemsAction::FindLongestGrowth() const
{
    // The empty transaction is a temporary to which the object keeps a reference. It lasts until
    // the end of this expression, so the object must not be stored for later use.
    return RippleTrim(*this, /*inTransaction=*/{}).FindLongestGrowth();
}

IActionRef SequenceEditor::CreateTrimItemsAction(const ITrackItemSelectionRef& inSelection,
                                                 SequenceTrimType inSideToTrim, const TickTime& inOffset, bool inRipple,
                                                 bool inFillGaps, bool inCarryNextItem, bool inNoTailRipple,
                                                 bool inRateStretch, const Guid&)
{
    const ITrackItemSelectionRef clips = BuildTrimEditingSelection(inSelection, inSideToTrim);
    if (!inRipple)
        return CreateAction(SequenceTrimItemsAction{&mSequence, clips, inSideToTrim, inOffset, inRateStretch});
    // The settings in the middle are plain bools, so swapped ones would still compile. The offset
    // comes last here, but before the rate stretch in the plain trim above.
    return CreateAction(SequenceRippleTrimItemsAction{&mSequence, clips, inSideToTrim, inFillGaps, inCarryNextItem,
                                                      inNoTailRipple, inRateStretch, inOffset});
}

void SequenceRollItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mOffset == kTime_Zero) return;
    const bool isHead = mSideToTrim == kSequenceTrimType_Head;
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ItemRun& run : SplitIntoRuns(*mSequence.Get(), *mSelection.Get())) {
            const ClipTrackItemRef outgoing = isHead ? run.GetSideBefore().mClip : run.GetLast();
            const ClipTrackItemRef incoming = isHead ? run.GetFirst() : run.GetSideAfter().mClip;
            // A head has the run's first clip as incoming and a tail its last as outgoing, so one
            // side is there in either case. With an offset of 10, an end and a start at 200 both
            // go to 210: one clip gains what the other loses.
            const TickTime cut = (outgoing ? outgoing->GetEnd() : incoming->GetStart()) + mOffset;
            if (outgoing) TrackItemTrimEndAction{outgoing, cut}.Commit(inTransaction);
            if (incoming) TrackItemTrimStartAction{incoming, cut}.Commit(inTransaction);
            FixTransitionsOfRun(mSequence, {outgoing, incoming}, mOffset, inTransaction);
        }
    });
}

}
