/*
 * Takes the group's items of one type off their tracks, each found by media type and track index.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceDetachItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    TrackItemList items;
    mGroup->GetItems(mItemType.mType, items);
    for (const ITrackItemRef& item : items)
        ClipTrackRemoveItemAction{mSequence->GetClipTrack(item->GetMediaType(), item->GetTrackIndex()), item}.Commit(
            inTransaction);
}

}
