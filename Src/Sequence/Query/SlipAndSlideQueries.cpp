/*
 * Works out how far selected clips can slip or slide, shows the result and creates the actions for
 * it. Both edits split the unlocked part of the selection into runs, then narrow the wished offset
 * run by run until it is legal for all of them. A query goes on to build feedback if the caller
 * wants it. A create call expects an offset that is already legal, so the query comes first and
 * its answer is passed on.
 */
#include "CutQueries.h"
#include "EditingItems.h"
#include <Sequence/Action/SequenceActions.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/FeedbackGroup.h>

// Slips and slides. Both move the cuts inside each run of selected clips; a slide also the two at its ends.
namespace CV {

namespace {
// A clip in the feedback; for a gap both are null.
struct ShownClip {
    const ClipTrackItem* mClip = nullptr;
    FeedbackTrackItem* mShown = nullptr;
};

// Shows clips in their new places, and at the end the transitions at the cuts that moved, fitted into those places.
class CutFeedback {
public:
    // The offset has to be the legal one, as the transitions are later moved by it too.
    explicit CutFeedback(const TickTime& inOffset) : mOffset(inOffset) {}

    // A gap has no clip to show and gives an empty ShownClip, which AddMovedCut accepts on either
    // side.
    ShownClip Show(const ClipTrackItemRef& inClip, const TickTime& inStart, const TickTime& inEnd)
    {
        if (!inClip) return {};
        return {inClip.Get(), mGroup->Show(inClip, inStart, inEnd).Get()};
    }

    void AddMovedCut(const ShownClip& inOutgoing, const ShownClip& inIncoming)
    {
        // The pair is a copy, but its pointers lead to the shown items. A later change to an item,
        // such as the SetEnd in QuerySlideItems, is therefore seen by Answer.
        mCuts.emplace_back(inOutgoing, inIncoming);
    }

    // To be called last, once all clips have their final times, because those bound the
    // transitions. Beside a gap the bound is zero or kTime_Max.
    TickTime Answer(ITrackItemGroupRef& outFeedbackGroup)
    {
        for (const auto& [outgoing, incoming] : mCuts) {
            const TickTime earliest = outgoing.mShown ? outgoing.mShown->GetStart() : kTime_Zero;
            const TickTime latest = incoming.mShown ? incoming.mShown->GetEnd() : kTime_Max;
            const auto tail = outgoing.mClip ? outgoing.mClip->GetTailTransition() : ITransitionTrackItemRef();
            const auto head = incoming.mClip ? incoming.mClip->GetHeadTransition() : ITransitionTrackItemRef();
            if (tail) mGroup->ShowTransition(tail, mOffset, earliest, latest);
            // One transition can be the tail of the outgoing clip and the head of the incoming
            // one; it is shown once.
            if (head && head.Get() != tail.Get()) mGroup->ShowTransition(head, mOffset, earliest, latest);
        }
        return mGroup->Answer(mOffset, outFeedbackGroup);
    }

private:
    const TickTime mOffset;
    const FeedbackGroupRef mGroup = FeedbackGroup::Create();
    std::vector<std::pair<ShownClip, ShownClip>> mCuts;
};

// What a slip or a slide works on.
struct SelectedRuns {
    // Has to be declared before mRuns, which is built from it.
    TrackItemSelectionRef mItems;
    std::vector<ItemRun> mRuns;

    SelectedRuns(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection)
        : mItems(CopyUnlockedItems(inSequence, inSelection)), mRuns(SplitIntoRuns(inSequence, *mItems.Get()))
    {
    }
    bool HasVideo() const { return mItems->ContainsMediaType(kMediaType_Video); }
};

// A slide also needs what lies on both sides of each run. Finding that takes a search, so it is done once.
struct SlidingRuns : SelectedRuns {
    struct Sides {
        CutSide mBefore, mAfter;
    };
    // Runs parallel to mRuns: the same index means the same run.
    std::vector<Sides> mSides; // of each run

    SlidingRuns(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection)
        : SelectedRuns(inSequence, inSelection)
    {
        mSides.reserve(mRuns.size());
        for (const ItemRun& run : mRuns) mSides.push_back({run.GetSideBefore(), run.GetSideAfter()});
    }
};
}

// The cuts inside a run move by the offset while its outer ends stay. Going back, the last clip
// needs more media at its tail and the first one gets shorter; going forward, the first needs more
// at its head and the last gets shorter. Clips in between keep their length.
static TickTime GetLegalSlipOffset(const Sequence& inSequence, const SelectedRuns& inSelected, const TickTime& inOffset,
                                   const Guid& inAlignToMediaType)
{
    if (inSelected.mItems->GetItemCount() == 0) return inSequence.AlignTimeToMediaType(inOffset, inAlignToMediaType);
    LegalOffset offset(inSequence, inSelected.HasVideo(), inOffset, inAlignToMediaType);
    for (const ItemRun& run : inSelected.mRuns) {
        if (offset.IsZero()) break;
        const bool hasCuts = run.mItems.size() > 1;
        if (offset.IsBackward()) {
            offset.AtLeast(-GetTailHandle(run.GetLast()));
            offset.AtLeast(-run.GetTransitionRoom(run.GetLast()->GetTailTransition()).mAfter);
            // At least one frame of the first clip has to remain: if it is ten frames long, the
            // offset stops at minus nine. A single clip keeps its length, so this does not apply
            // to it.
            if (hasCuts) offset.AtLeast(offset.GetOneFrame() - run.GetFirst()->GetDuration());
        } else {
            offset.AtMost(GetHeadHandle(run.GetFirst()->GetClip()));
            offset.AtMost(run.GetTransitionRoom(run.GetFirst()->GetHeadTransition()).mBefore);
            if (hasCuts) offset.AtMost(run.GetLast()->GetDuration() - offset.GetOneFrame());
        }
    }
    // Comes after the limits, since these can change the offset once more.
    offset.Align(inSequence.AlignTimeToMediaType(offset.Get(), offset.GetMediaType()));
    return offset.Get();
}

TickTime SequenceEditor::QuerySlipItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                        const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup)
{
    const SelectedRuns selected(mSequence, inSelection);
    const TickTime offset = GetLegalSlipOffset(mSequence, selected, inOffset, inAlignToMediaType);
    if (!outFeedbackGroup) return offset;

    CutFeedback feedback(offset);
    for (const ItemRun& run : selected.mRuns) {
        ShownClip previous;
        for (const ClipTrackItemRef& item : run.mItems) {
            // Compares addresses, so item has to stay a reference to the element in the run; a
            // copy would never match. In a run of one clip both are true.
            const bool isFirst = &item == &run.GetFirst(), isLast = &item == &run.GetLast();
            const TickTime start = isFirst ? item->GetStart() : item->GetStart() + offset;
            const TickTime end = isLast ? item->GetEnd() : item->GetEnd() + offset;
            const ShownClip clip = feedback.Show(item, start, end);
            // The start stays while the media moves under it. With clips from 0 to 100 and 100 to
            // 200 and an offset of 10, the cut goes to 110, the first in point 10 back and the
            // last out point 10 back.
            if (isFirst) clip.mShown->SetClipInPoint(clip.mShown->GetClipInPoint() - offset);
            else feedback.AddMovedCut(previous, clip);
            if (isLast) clip.mShown->SetClipOutPoint(clip.mShown->GetClipOutPoint() - offset);
            previous = clip;
        }
    }
    return feedback.Answer(*outFeedbackGroup);
}

IActionRef SequenceEditor::CreateSlipItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                                 const Guid& inAlignToMediaType)
{
    const SelectedRuns selected(mSequence, inSelection);
    const TickTime legalOffset = GetLegalSlipOffset(mSequence, selected, inOffset, inAlignToMediaType);
    // The caller has to pass what QuerySlipItems allows; the offset is checked here, not
    // corrected.
    CV_ASSERT_LEGAL_OFFSET(inOffset == legalOffset,
                           "inOffset == GetLegalSlipOffset(editingSelection, inOffset, inAlignToMediaType)");
    // Takes the reduced selection, so clips on locked tracks stay out of the action.
    return CreateAction(SequenceSlipItemsAction{&mSequence, selected.mItems, inOffset});
}

static TickTime GetLegalSlideOffset(const Sequence& inSequence, const SlidingRuns& inSelected, const TickTime& inOffset,
                                    const Guid& inAlignToMediaType)
{
    if (inSelected.mItems->GetItemCount() == 0) return inSequence.AlignTimeToNearestFrame(inOffset, inAlignToMediaType);
    LegalOffset offset(inSequence, inSelected.HasVideo(), inOffset, inAlignToMediaType);
    // Stops at zero, as no further run can narrow the offset below that.
    for (std::size_t index = 0; index < inSelected.mRuns.size() && !offset.IsZero(); ++index) {
        const ItemRun& run = inSelected.mRuns[index];
        const auto& [before, after] = inSelected.mSides[index];
        // The neighbours make up for the move: one gets longer at its cut and the other shorter.
        LimitCut(before, after, offset);
        // The end that trails behind the move: the tail of the run when it goes back, the head
        // when it goes forward.
        const ITransitionTrackItemRef trailing =
            offset.IsBackward() ? run.GetLast()->GetTailTransition() : run.GetFirst()->GetHeadTransition();
        LimitByTransition(run.GetTransitionRoom(trailing), offset);
    }
    offset.Align(inSequence.AlignOffsetForMove(inSelected.mItems, offset.Get(), offset.GetMediaType()));
    return offset.Get();
}

TickTime SequenceEditor::QuerySlideItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                         const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup)
{
    const SlidingRuns selected(mSequence, inSelection);
    const TickTime offset = GetLegalSlideOffset(mSequence, selected, inOffset, inAlignToMediaType);
    if (!outFeedbackGroup) return offset;

    CutFeedback feedback(offset);
    ShownClip previous;
    for (std::size_t index = 0; index < selected.mRuns.size(); ++index) {
        const ItemRun& run = selected.mRuns[index];
        const auto& [before, after] = selected.mSides[index];
        // The clip after one run can be the clip before the next. The test for a clip comes first
        // because two gaps would also compare equal, and a gap has no shown item to change.
        const bool liesBetweenRuns = before.mClip && before.mClip.Get() == previous.mClip;
        // The clip is already shown with its old end. If it lies from 200 to 300 between two runs
        // that slide by 10, the first run shows it from 210 to 300 and this makes it 210 to 310.
        if (liesBetweenRuns) previous.mShown->SetEnd(before.mEnd + offset);
        else previous = feedback.Show(before.mClip, before.mStart, before.mEnd + offset);

        const auto showNext = [&](const ClipTrackItemRef& inClip, const TickTime& inStart, const TickTime& inEnd) {
            const ShownClip next = feedback.Show(inClip, inStart, inEnd);
            // The exchange hands over the clip before the cut and keeps the new one for the next
            // cut. A run of n clips thus records n + 1 cuts.
            feedback.AddMovedCut(std::exchange(previous, next), next);
        };
        for (const ClipTrackItemRef& item : run.mItems)
            showNext(item, item->GetStart() + offset, item->GetEnd() + offset);
        // Only the head of the following clip moves. If a gap follows, the cut is recorded all the
        // same, for the tail transition of the last clip.
        showNext(after.mClip, after.mStart + offset, after.mEnd);
    }
    return feedback.Answer(*outFeedbackGroup);
}

IActionRef SequenceEditor::CreateSlideItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                                  const Guid& inAlignToMediaType)
{
    const SlidingRuns selected(mSequence, inSelection);
    const TickTime legalOffset = GetLegalSlideOffset(mSequence, selected, inOffset, inAlignToMediaType);
    // As with a slip, the offset has to come from the query.
    CV_ASSERT_LEGAL_OFFSET(inOffset == legalOffset,
                           "inOffset == GetLegalSlideOffset(editingSelection, inOffset, inAlignToMediaType)");
    return CreateAction(SequenceSlideItemsAction{&mSequence, selected.mItems, inOffset});
}

}
