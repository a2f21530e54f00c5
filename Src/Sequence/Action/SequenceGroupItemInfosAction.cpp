/*
 * Finds the clips of each list in the sequence and groups them, list by list.
 */
#include "LinkSteps.h"

namespace CV {

void SequenceGroupItemInfosAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const TrackItemInfoList& list : mItemInfoLists)
        SequenceGroupItemsAction{mSequence, FindListedClips(*mSequence.Get(), list)}.Commit(inTransaction);
}

}
