/*
 * Turns adding, deleting and moving items into steps of a transaction. Each of these steps pairs a
 * container method with the one that undoes it. A move is built from the other two actions and so
 * obeys their checks: an item needs a parent to be taken out and must be free to be put in.
 */
#include <Project/ProjectItemActions.h>
#include <Project/ProjectItemContainer.h>
#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace CV {

void AddItemsToContainerAction::Commit(const ITransactionRef& inTransaction) const
{
    using AddItems = CallAction<&ProjectItemContainer::InsertItems, &ProjectItemContainer::RemoveItems>;
    if (!mItems.empty()) AddItems(mContainer, mItems).Commit(inTransaction);
}

void DeleteItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    using RemoveItems = CallAction<&ProjectItemContainer::RemoveItems, &ProjectItemContainer::PutBackItems>;
    std::vector<std::pair<IProjectItemRef, ProjectItemList>> itemsByBin;
    std::unordered_map<const IProjectItem*, std::size_t> places; // of the bins in that list
    std::unordered_set<const IProjectItem*> items;
    for (const IProjectItemRef& item : mItems) {
        const IProjectItemRef bin = item->GetParent();
        // An item that is listed twice has left its bin the second time.
        if (!bin || !items.insert(item.Get()).second) throw exProjectItemNotInAContainer();
        // The list keeps the bins in the order they are first met; the map finds their index.
        // Items from bins X, Y, X make two steps: the first and third item leave X, then the
        // second leaves Y.
        const auto [place, isNew] = places.emplace(bin.Get(), itemsByBin.size());
        if (isNew) itemsByBin.emplace_back(bin, ProjectItemList());
        itemsByBin[place->second].second.push_back(item);
    }
    // The whole list has been checked by now, so a throw above leaves nothing half removed.
    for (const auto& [bin, binItems] : itemsByBin)
        RemoveItems(ProjectItemContainerRef(bin), binItems).Commit(inTransaction);
}

void MoveItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    ProjectItemList items;
    std::unordered_set<const IProjectItem*> met;
    // Going backwards keeps the last entry of an item listed twice: A, B, A becomes B, A.
    std::copy_if(mItems.rbegin(), mItems.rend(), std::back_inserter(items),
                 [&](const IProjectItemRef& inItem) { return met.insert(inItem.Get()).second; });
    std::reverse(items.begin(), items.end());

    // The move fails at the first item that can't go there. Those after it keep their places.
    const IProjectItemRef bin(mContainer);
    const auto obstacle = std::ranges::find_if(
        items, [&](const IProjectItemRef& inItem) { return !inItem->GetParent() || inItem->Contains(bin); });
    const auto move = [&](const ProjectItemList& inItems) {
        // Taking out comes first because a bin refuses an item that is still held. Items already
        // in the target bin thus move to its end.
        DeleteItemsAction{inItems}.Commit(inTransaction);
        AddItemsToContainerAction{mContainer, inItems}.Commit(inTransaction);
    };
    move({items.begin(), obstacle});
    // With A, X, B and X the obstacle, A has moved by now and this call throws for X, which has no
    // parent to leave or contains the bin.
    if (obstacle != items.end()) move({*obstacle});
}

bool ProjectItemActions::QueryRenameItem(const UTF16String& inName, SInt32& outWhyNot)
{
    if (!inName.empty()) return true;
    QELCORE_ASSERT(false, "An item cannot be given an empty name.");
    return false;
}

IActionRef ProjectItemActions::CreateRenameItemAction(const UTF16String& inName)
{
    return CreateAction(RenameItemAction(this, inName));
}

bool ProjectItemActions::QueryDeleteItem(SInt32& outWhyNot)
{
    if (GetParent()) return true;
    outWhyNot = kCannotRemoveAProjectItemNotInAContainer;
    return false;
}

IActionRef ProjectItemActions::CreateDeleteItemAction() { return CreateAction(DeleteItemAction(this)); }

}
