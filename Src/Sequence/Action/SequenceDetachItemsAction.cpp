#include "SequenceSteps.h"

namespace CV {

void SequenceDetachItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    TrackItemList items;
    mGroup->GetItems(mItemType.mType, items);
    for (const ITrackItemRef& listed : items) {
        // A host's selection may still hold what an earlier edit has removed; undo must not bring that back.
        const TrackItemRef item(listed);
        if (item->IsAttached())
            ClipTrackRemoveItemAction{mSequence->GetClipTrack(*item.Get()), item}.Commit(inTransaction);
    }
}

}
