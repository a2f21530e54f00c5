/*
 * Frames an edit with steps that remove unattached items, groups and links. Undo runs a
 * transaction's steps backwards, so what CommitBefore puts ahead of the changes comes last when
 * they are undone.
 */
#include <Sequence/Sequence.h>
#include <Sequence/SequenceUpkeep.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>

namespace CV {

void SequenceUpkeep::CommitBefore(const ITransactionRef& inTransaction, const SequenceRef& inSequence)
{
    inSequence->CreateRemoveUnattachedItemsAction(/*inExecuteForward=*/false, /*inExecuteBackward=*/true)
        ->Commit(inTransaction);
}

void SequenceUpkeep::CommitAfter(const ITransactionRef& inTransaction, const SequenceRef& inSequence)
{
    inSequence->CreateRemoveUnattachedGroupsAndLinksAction()->Commit(inTransaction);
    inSequence->CreateRemoveUnattachedItemsAction(/*inExecuteForward=*/true, /*inExecuteBackward=*/false)
        ->Commit(inTransaction);
}

}
