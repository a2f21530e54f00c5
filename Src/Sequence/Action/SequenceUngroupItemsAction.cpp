/*
 * Takes clips out of their groups, each together with the items linked to it.
 */
#include "LinkSteps.h"

namespace CV {

static void LeaveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup, const TrackItemRef& inClip,
                       const ITransactionRef& inTransaction)
{
    const LinkRef link = inGroup->FindLink(inClip);
    const TrackItems leaving = link ? link->GetTrackItems() : TrackItems{inClip};
    // At least two items must stay behind. If a link of two leaves a group of three, 3 < 4
    // dissolves the group; a group of four goes on with two.
    if (inGroup->GetItemCount() < leaving.size() + 2) return DissolveGroup(inSequence, inGroup, inTransaction);
    if (link) MoveLink(*inSequence.Get(), link, inGroup, inSequence, inTransaction);
    for (const TrackItemRef& item : leaving) {
        GroupRemoveItemAction(inGroup, item).Commit(inTransaction);
        TrackItemGroupStatusChangedAction{item}.Commit(inTransaction);
    }
}

void SequenceUngroupItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitEdit(mSequence, inTransaction, [&] {
        // The group is looked up anew for each clip, since an earlier one may have taken it along
        // or dissolved the group.
        for (const ClipTrackItemRef& clip : GetClipsOf(*mGroup.Get()))
            if (const PersistentGroupRef group = mSequence->FindGroup(clip))
                LeaveGroup(mSequence, group, clip, inTransaction);
    });
}

}
