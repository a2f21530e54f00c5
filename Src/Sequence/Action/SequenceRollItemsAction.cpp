/*
 * Moves the cut at one side of each selected run, trimming the clips that meet there to the same
 * new time so that no gap opens between them.
 */
#include "SequenceSteps.h"
#include <Sequence/Query/ItemRun.h>

namespace CV {

void SequenceRollItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mOffset == kTime_Zero) return;
    const bool isHead = mSideToTrim == kSequenceTrimType_Head;
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ItemRun& run : SplitIntoRuns(*mSequence.Get(), *mSelection.Get())) {
            const ClipTrackItemRef outgoing = isHead ? run.GetSideBefore().mClip : run.GetLast();
            const ClipTrackItemRef incoming = isHead ? run.GetFirst() : run.GetSideAfter().mClip;
            // The run itself supplies one of the two clips, so at most one is null, where the run
            // has no neighbour.
            const TickTime oldCut = outgoing ? outgoing->GetEnd() : incoming->GetStart();
            const TickTime cut = oldCut + mOffset;
            ChangedRange changed;
            // With no outgoing clip, rolling a start from 100 to 120 empties that stretch, and the
            // trimmed clip's new span no longer covers it.
            changed.Add(std::min(oldCut, cut), std::max(oldCut, cut));
            if (outgoing) {
                TrackItemTrimEndAction{outgoing, cut}.Commit(inTransaction);
                changed.Add(*outgoing.Get());
            }
            if (incoming) {
                TrackItemTrimStartAction{incoming, cut}.Commit(inTransaction);
                changed.Add(*incoming.Get());
            }
            FixTransitionsOfRun(mSequence, {outgoing, incoming}, mOffset, inTransaction);
            changed.Commit(inTransaction, run.mTrack);
        }
    });
}

}
