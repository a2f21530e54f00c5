/*
 * Moves the inner cuts of each selected run by the offset while the run keeps its outer edges, so
 * the clips around it need not move.
 */
#include "SequenceSteps.h"
#include <CV/Clip/IClip.h>
#include <Sequence/Query/ItemRun.h>

namespace CV {

static void SlipRun(const ItemRun& inRun, const TickTime& inOffset, const ITransactionRef& inTransaction)
{
    const IClipRef first = inRun.GetFirst()->GetClip(), last = inRun.GetLast()->GetClip();
    // These two points make up for the changed lengths. With clips at 0 to 50 and 50 to 80 and an
    // offset of 10, the first becomes 0 to 60 with its in point 10 earlier, the last 60 to 80 with
    // its out point 10 earlier.
    first->CreateSetInPointAction(first->GetInPoint() - inOffset)->Commit(inTransaction);
    last->CreateSetOutPointAction(last->GetOutPoint() - inOffset)->Commit(inTransaction);
    for (const ClipTrackItemRef& item : inRun.mItems) {
        const bool isFirst = item.Get() == inRun.GetFirst().Get();
        const bool isLast = item.Get() == inRun.GetLast().Get();
        // A single clip is both first and last, so it keeps its place and only its media points
        // move. Clips in between move whole.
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
            TrackChangedAction{run.mTrack, {run.GetFirst()->GetStart(), run.GetLast()->GetEnd()}}.Commit(inTransaction);
        }
    });
    TrackInfoChangedFromLinksAction{mSequence, mSelection}.Commit(inTransaction);
}

}
