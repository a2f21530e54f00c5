#include "SequenceSteps.h"

namespace CV {

void SequenceInsertAction::Commit(const ITransactionRef& inTransaction) const
{
    // The razor may go back to a frame, and the pieces that it makes there must move too.
    const TickTime position = std::min(mRange.mStart, AlignRazorPosition(*mSequence.Get(), mRange.mStart));
    SequenceRazorAction{mSequence, mRange.mStart, mTracks}.Commit(inTransaction);
    CommitSyncLocked(mSequence, inTransaction, FindTracksToSyncLock(*mSequence.Get(), mTracks), [&] {
        SequenceRippleAction{mSequence, position, mRange.mEnd - mRange.mStart}.Commit(inTransaction);
    });
}

}
