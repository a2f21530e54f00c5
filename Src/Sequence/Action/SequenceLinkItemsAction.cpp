/*
 * Moves the group's clips from their former links into a new one, which joins the sequence once
 * filled.
 */
#include "LinkSteps.h"

namespace CV {

void SequenceLinkItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    QELCORE_ASSERT(mSequence->FindLink(mGroup->GetHeadItem(), /*inSearchGroups=*/true) == NULL,
                   "A linked item is linked again.");
    const LinkRef link = Link::Create();
    // Walks a copy of the list, so steps that change the group cannot disturb the loop.
    for (const TrackItemRef& item : TrackItems(mGroup->GetTrackItems())) {
        if (!mSequence->IsOwnItem(*item.Get())) continue;
        LeaveLink(mSequence, item, inTransaction);
        GroupAddItemAction(link, item).Commit(inTransaction);
        AnnounceLinkChange(*mSequence.Get(), item, inTransaction);
    }
    GroupAddLinkAction(mSequence, link).Commit(inTransaction);
}

}
