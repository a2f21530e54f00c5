#include <Sequence/Sequence.h>
#include <Sequence/SequenceUpkeep.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>

namespace CV {

namespace {
enum class When { kDone, kUndone };
}

static void KeepUp(const ITransactionRef& inTransaction, const SequenceRef& inSequence, bool inWithCurrentSelection,
                   When inWhen)
{
    const bool whenDone = inWhen == When::kDone, whenUndone = inWhen == When::kUndone;
    inSequence->PersistentGroupContainer::CreateSortGroupsAction(whenDone, whenUndone)->Commit(inTransaction);
    if (!inWithCurrentSelection) return;
    const TrackItemSelectionRef selection(inSequence->GetCurrentSelection());
    selection->CreateRemoveUnattachedItemsAction(whenDone, whenUndone)->Commit(inTransaction);
    selection->CreateSortItemsAction(whenDone, whenUndone)->Commit(inTransaction);
}

void SequenceUpkeep::CommitBefore(const ITransactionRef& inTransaction, const SequenceRef& inSequence,
                                  bool inWithCurrentSelection)
{
    KeepUp(inTransaction, inSequence, inWithCurrentSelection, When::kUndone);
}

void SequenceUpkeep::CommitAfter(const ITransactionRef& inTransaction, const SequenceRef& inSequence,
                                 bool inWithCurrentSelection)
{
    inSequence->CreateRemoveUnattachedGroupsAndLinksAction()->Commit(inTransaction);
    KeepUp(inTransaction, inSequence, inWithCurrentSelection, When::kDone);
}

}
