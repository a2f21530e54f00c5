/*
 * Finds the clips of each list in the sequence and links them, list by list.
 */
#include "LinkSteps.h"

namespace CV {

void SequenceLinkItemInfosAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const TrackItemInfoList& list : mItemInfoLists)
        SequenceLinkItemsAction{mSequence, FindListedClips(*mSequence.Get(), list)}.Commit(inTransaction);
}

}
