/*
 * Slips and slides the selected clips, run by run. A slip keeps the outer edges of a run and
 * shifts the media and the cuts inside it; a slide moves the clips whole, and the neighbours give
 * or take the length. Both do nothing for a zero offset, fix the transitions after the clips have
 * moved, and finally send notices for the linked clips.
 */
#include "SequenceSteps.h"
#include <CV/Clip/IClip.h>
#include <Sequence/Query/ItemRun.h>
#include <span>

namespace CV {

static void SlipRun(const ItemRun& inRun, const TickTime& inOffset, const ITransactionRef& inTransaction)
{
    const IClipRef first = inRun.GetFirst()->GetClip(), last = inRun.GetLast()->GetClip();
    // With offset 5, clips at 0 to 50 and 50 to 100 become 0 to 55 and 55 to 100. The first starts
    // 5 earlier in its media and the last ends 5 earlier in its own. A run of one clip is first
    // and last at once: its edges stay and both points shift.
    first->CreateSetInPointAction(first->GetInPoint() - inOffset)->Commit(inTransaction);
    last->CreateSetOutPointAction(last->GetOutPoint() - inOffset)->Commit(inTransaction);
    for (const ClipTrackItemRef& item : inRun.mItems) {
        const bool isFirst = item.Get() == inRun.GetFirst().Get();
        const bool isLast = item.Get() == inRun.GetLast().Get();
        const TickTime start = isFirst ? item->GetStart() : item->GetStart() + inOffset;
        const TickTime end = isLast ? item->GetEnd() : item->GetEnd() + inOffset;
        PlaceItem(item, start, end, inTransaction);
        TrackItemKeepPointsApartAction{item}.Commit(inTransaction);
    }
}

void SequenceSlipItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mOffset == kTime_Zero) return;
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ItemRun& run : SplitIntoRuns(*mSequence.Get(), *mSelection.Get())) {
            SlipRun(run, mOffset, inTransaction);
            FixTransitionsOfRun(mSequence, run.mItems, mOffset, inTransaction);
        }
    });
    TrackInfoChangedFromLinksAction{mSequence, mSelection}.Commit(inTransaction);
}

namespace {

/// A clip that a slide changes: a selected one moves, one beside a run is trimmed at the edges that touch a run.
struct SlideItem {
    ClipTrackItemRef mClip;
    bool mTrimsStart = false;
    bool mTrimsEnd = false;
};

/// In the order of time. A clip between two runs stands once.
std::vector<SlideItem> ListItems(std::span<const ItemRun> inRuns)
{
    std::vector<SlideItem> items;
    for (const ItemRun& run : inRuns) {
        if (const ClipTrackItemRef before = run.GetSideBefore().mClip) {
            // A clip between two runs was pushed last, as the side after the earlier run, so a
            // look at the back is enough. If A and C are selected around B, the list has A, B, C,
            // and B is trimmed at both edges.
            if (items.empty() || items.back().mClip != before) items.push_back({before});
            items.back().mTrimsEnd = true;
        }
        for (const ClipTrackItemRef& clip : run.mItems) items.push_back({clip});
        if (const ClipTrackItemRef after = run.GetSideAfter().mClip)
            items.push_back({.mClip = after, .mTrimsStart = true});
    }
    return items;
}

void Slide(const SlideItem& inItem, const TickTime& inOffset, const ITransactionRef& inTransaction)
{
    const ClipTrackItemRef& clip = inItem.mClip;
    if (!inItem.mTrimsStart && !inItem.mTrimsEnd) return ShiftItem(clip, inOffset, inTransaction);
    // A clip between two runs grows before it shrinks.
    const bool isForward = inOffset > kTime_Zero;
    const auto trimEnd = [&] { TrackItemTrimEndAction{clip, clip->GetEnd() + inOffset}.Commit(inTransaction); };
    // For a clip from 50 to 60 and offset 15, the start would pass the end at 60 if the end didn't
    // go to 75 first. Backward, the start goes to 35 before the end goes to 45.
    if (inItem.mTrimsEnd && isForward) trimEnd();
    if (inItem.mTrimsStart) TrackItemTrimStartAction{clip, clip->GetStart() + inOffset}.Commit(inTransaction);
    if (inItem.mTrimsEnd && !isForward) trimEnd();
}

void SlideTrack(const SequenceRef& inSequence, std::span<const ItemRun> inRuns, const TickTime& inOffset,
                const ITransactionRef& inTransaction)
{
    ClipTrackItemList clips;
    for (const SlideItem& item : ListItems(inRuns)) {
        // The neighbours are listed too, because their trimmed edges may carry transitions.
        clips.push_back(item.mClip);
        Slide(item, inOffset, inTransaction);
    }
    FixTransitionsOfRun(inSequence, clips, inOffset, inTransaction);
}

}

void SequenceSlideItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mSlideOffset == kTime_Zero) return;
    // The runs are taken before the edit, while the clips still stand at their old places.
    const std::vector<ItemRun> runs = SplitIntoRuns(*mSequence.Get(), *mSelection.Get());
    CommitEdit(mSequence, inTransaction, [&] {
        // Successive runs on one track are slid together, so that a clip between two of them is
        // seen once with both its edges.
        for (auto first = runs.begin(); first != runs.end();) {
            const auto next =
                std::find_if(first, runs.end(), [&](const ItemRun& inRun) { return inRun.mTrack != first->mTrack; });
            SlideTrack(mSequence, {first, next}, mSlideOffset, inTransaction);
            first = next;
        }
    });
    TrackInfoChangedFromLinksAction{mSequence, mSelection}.Commit(inTransaction);
}

}
