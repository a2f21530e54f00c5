/*
 * Lifts the range from the given tracks, then closes the gap that this leaves.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceExtractAction::Commit(const ITransactionRef& inTransaction) const
{
    SequenceLiftAction{mSequence, mRange, mTracks}.Commit(inTransaction);
    CloseGap(mSequence, inTransaction, mRange, FindTracksToSyncLock(*mSequence.Get(), mTracks));
}

}
