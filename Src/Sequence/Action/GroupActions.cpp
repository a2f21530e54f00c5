/*
 * Carries out edits of links, groups and selections as steps added to a transaction. The Create
 * methods wrap a record in an action, and the record's Commit then adds a step or walks the
 * members and commits further records. Clean-up goes from the inside out: the links within a group
 * come before the group itself, and both go through CleanUp. Steps that remove members can restore
 * them, while upkeep steps only tidy.
 */
#include "LinkSteps.h"
#include <Core/CompoundAction.h>
#include <Sequence/Action/GroupActions.h>
#include <Sequence/Action/TrackActions.h>
#include <Sequence/Action/TrackItemActions.h>

namespace CV {

namespace {

/// A step that tidies an object up on its way forward, backward or both, and restores nothing.
template <class Object, void (Object::*TidyUp)()> struct UpkeepStep {
    InterfaceRef<Object> mObject;
    bool mExecuteForward, mExecuteBackward;

    void Do()
    {
        if (mExecuteForward) (mObject.Get()->*TidyUp)();
    }
    // Undo calls the same member function as Do, not an inverse. With forward false and backward
    // true the step does nothing until it is undone.
    void Undo()
    {
        if (mExecuteBackward) (mObject.Get()->*TidyUp)();
    }
};

// Do and Undo use the one stored list, so a redo takes out the same items as the first time,
// whatever their state is by then.
struct RemoveItems {
    TrackItemGroupRef mGroup;
    TrackItemGroup::Items mItems;

    void Do() { mGroup->RemoveItems(mItems); }
    void Undo() { mGroup->RestoreItems(mItems); }
};

using Announcement = void (*)(const TrackItemRef&, const ITransactionRef&);

/// Takes the link or group apart if it ties nothing together any more. One of the document has the clip that stays say
/// so. In any other it drops the items that are on no track.
template <class RemoveAction, class Container, class Tie>
void CleanUp(const InterfaceRef<Container>& inContainer, const InterfaceRef<Tie>& inTie, Announcement inAnnounce,
             const ITransactionRef& inTransaction)
{
    // A tie with two or more items on a track survives and loses just the others: of three clips
    // with one off its track, two stay tied.
    if (!inTie->IsUnattached()) return GroupRemoveUnattachedItemsAction{inTie}.Commit(inTransaction);
    // Read before the removal, which takes the tie out of its container and could change the
    // answer. The items are copied because they are still needed once the tie is emptied.
    const bool wasInDocument = inTie->IsInDocument();
    const TrackItemGroup::Items items = inTie->GetTrackItems();
    RemoveAction(inContainer, inTie).Commit(inTransaction);
    GroupRemoveItemsAction{inTie, items}.Commit(inTransaction);
    if (!wasInDocument) return;
    // AnnounceChange skips an item on no track, so just a clip that is still on one sends
    // messages.
    for (const TrackItemRef& item : items) inAnnounce(item, inTransaction);
}

}

void GroupSortItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    using SortItems = UpkeepStep<TrackItemGroup, &TrackItemGroup::SortItems>;
    AddStep(inTransaction, SortItems{mGroup, mExecuteForward, mExecuteBackward});
}

void GroupSortGroupsAction::Commit(const ITransactionRef& inTransaction) const
{
    using SortGroups = UpkeepStep<PersistentGroupContainer, &PersistentGroupContainer::Sort>;
    AddStep(inTransaction, SortGroups{mGroupContainer, mExecuteForward, mExecuteBackward});
}

void SelectionRemoveUnattachedItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    using RemoveUnattachedSelectionItems = UpkeepStep<TrackItemSelection, &TrackItemSelection::RemoveUnattachedItems>;
    AddStep(inTransaction,
            RemoveUnattachedSelectionItems{mSelection, mDirections.mExecuteForward, mDirections.mExecuteBackward});
}

void GroupRemoveItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (!mItems.empty()) AddStep(inTransaction, RemoveItems{mGroup, mItems});
}

void GroupRemoveUnattachedItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    // The choice is made at commit time and stored in the step, so undo restores exactly these
    // items. If there are none, no step is added.
    TrackItemGroup::Items unattached;
    for (const TrackItemRef& item : mGroup->GetTrackItems())
        if (!item->IsAttached()) unattached.push_back(item);
    GroupRemoveItemsAction{mGroup, std::move(unattached)}.Commit(inTransaction);
}

void GroupRemoveUnattachedGroupsAction::Commit(const ITransactionRef& inTransaction) const
{
    while (const PersistentGroupRef group = mGroupContainer->TakeTouchedGroup()) {
        // The group is itself the container of its links. They are cleaned while it is still
        // whole, before CleanUp may take out its items or the group.
        GroupRemoveUnattachedLinksAction{group}.Commit(inTransaction);
        CleanUp<GroupRemoveGroupAction>(mGroupContainer, group, AnnounceGroupChange, inTransaction);
    }
}

void GroupRemoveUnattachedLinksAction::Commit(const ITransactionRef& inTransaction) const
{
    while (const LinkRef link = mContainer->TakeTouchedLink())
        CleanUp<GroupRemoveLinkAction>(mContainer, link, AnnounceLinkChange, inTransaction);
}

void GroupApplyOffsetAction::Commit(const ITransactionRef& inTransaction) const
{
    // A copy is walked, so the loop does not depend on the group's list staying unchanged while
    // items shift.
    for (const TrackItemRef& item : TrackItemGroup::Items(mGroup->GetTrackItems()))
        ShiftItem(item, mOffset, inTransaction);
}

void GroupApplyTrackIndexMapAction::Commit(const ITransactionRef& inTransaction) const
{
    TrackItemList items;
    mGroup->GetItems(mMediaType, items);
    for (const ITrackItemRef& item : items) {
        // The key is built from the item's place before its own index is set, so the map must be
        // keyed by the places from before the edit.
        const auto mapEntry = mIndexMap.find(TrackItemInfo(item));
        QELCORE_ASSERT(mapEntry != mIndexMap.end(), "The map has no track for an item; it stays where it is.");
        if (mapEntry == mIndexMap.end()) continue;
        TrackItemSetTrackIndexAction(TrackItemRef(item), mapEntry->second).Commit(inTransaction);
    }
}

IActionRef TrackItemGroup::CreateAddItemAction(const ITrackItemRef& inTrackItem)
{
    QELCORE_REQUIRE(inTrackItem != NULL);
    return CreateAction(GroupAddItemAction(this, inTrackItem));
}

IActionRef TrackItemGroup::CreateRemoveItemAction(const ITrackItemRef& inTrackItem)
{
    QELCORE_REQUIRE(inTrackItem != NULL);
    return CreateAction(GroupRemoveItemAction(this, inTrackItem));
}

IActionRef TrackItemGroup::CreateRemoveUnattachedItemsAction()
{
    return CreateAction(GroupRemoveUnattachedItemsAction{this});
}

IActionRef TrackItemGroup::CreateSortItemsAction(bool inExecuteForward, bool inExecuteBackward)
{
    return CreateAction(GroupSortItemsAction{this, inExecuteForward, inExecuteBackward});
}

IActionRef LinkContainer::CreateAddLinkAction(const LinkRef& inLink)
{
    QELCORE_REQUIRE(inLink != NULL);
    QELCORE_REQUIRE(inLink->GetItemCount() >= 2);
    return CreateAction(GroupAddLinkAction(this, inLink));
}

IActionRef LinkContainer::CreateRemoveLinkAction(const LinkRef& inLink)
{
    QELCORE_REQUIRE(inLink != NULL);
    // CleanUp builds its record directly and so does not pass this check.
    QELCORE_REQUIRE(inLink->GetItemCount() >= 2);
    return CreateAction(GroupRemoveLinkAction(this, inLink));
}

IActionRef LinkContainer::CreateRemoveUnattachedLinksAction()
{
    return CreateAction(GroupRemoveUnattachedLinksAction{this});
}

IActionRef PersistentGroup::CreateRemoveUnattachedItemsAction()
{
    // The links of the group are listed before its items. Without the TrackItemGroup qualifier the
    // second call would lead back here.
    return CompoundAction::Create(
        {CreateRemoveUnattachedLinksAction(), TrackItemGroup::CreateRemoveUnattachedItemsAction()});
}

IActionRef PersistentGroupContainer::CreateAddGroupAction(const PersistentGroupRef& inGroup)
{
    QELCORE_REQUIRE(inGroup != NULL);
    QELCORE_REQUIRE(inGroup->GetItemCount() >= 2);
    return CreateAction(GroupAddGroupAction(this, inGroup));
}

IActionRef PersistentGroupContainer::CreateRemoveGroupAction(const PersistentGroupRef& inGroup)
{
    QELCORE_REQUIRE(inGroup != NULL);
    QELCORE_REQUIRE(inGroup->GetItemCount() >= 1);
    return CreateAction(GroupRemoveGroupAction(this, inGroup));
}

IActionRef PersistentGroupContainer::CreateRemoveUnattachedGroupsAction()
{
    return CreateAction(GroupRemoveUnattachedGroupsAction{this});
}

IActionRef PersistentGroupContainer::CreateRemoveUnattachedGroupsAndLinksAction()
{
    // The first action reaches the links kept inside touched groups, the second those that this
    // container holds itself.
    return CompoundAction::Create({CreateRemoveUnattachedGroupsAction(), CreateRemoveUnattachedLinksAction()});
}

IActionRef PersistentGroupContainer::CreateSortGroupsAction(bool inExecuteForward, bool inExecuteBackward)
{
    return CreateAction(GroupSortGroupsAction{this, inExecuteForward, inExecuteBackward});
}

IActionRef TrackItemSelection::CreateRemoveUnattachedItemsAction(bool inExecuteForward, bool inExecuteBackward)
{
    // The braces build Directions, whose constructor refuses a call with both flags false.
    return CreateAction(SelectionRemoveUnattachedItemsAction{this, {inExecuteForward, inExecuteBackward}});
}

IActionRef TrackItemSelection::CreateRemoveUnattachedItemsAction()
{
    // Unlike the overload with flags, this one goes through records whose undo restores what they
    // removed.
    return CompoundAction::Create({PersistentGroupContainer::CreateRemoveUnattachedGroupsAndLinksAction(),
                                   TrackItemGroup::CreateRemoveUnattachedItemsAction()});
}

}
