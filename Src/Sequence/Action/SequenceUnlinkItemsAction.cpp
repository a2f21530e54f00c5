/*
 * Dissolves a link that the sequence holds outside its groups, found by the head item of mLink.
 */
#include "LinkSteps.h"

namespace CV {

void SequenceUnlinkItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    const LinkRef link = mSequence->FindLink(mLink->GetHeadItem(), /*inSearchGroups=*/false);
    QELCORE_ASSERT(link != NULL, "The sequence has no such link, or a group keeps it.");
    DissolveLink(*mSequence.Get(), mSequence, link, inTransaction);
}

}
