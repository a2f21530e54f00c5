/*
 * Tells a host whether items may enter this bin, and creates the actions that bring them in.
 * Adding is for items without a parent, moving for items with one; after that test both share
 * CanTakeIn. The plural queries ask the single one about the entries of a selection, while the
 * plural actions get its top-level items only.
 */
#include <Project/ProjectItemActions.h>
#include <Project/ProjectItemContainerActions.h>
#include <algorithm>

namespace CV {

static ProjectItemList GetTopLevelItems(const IProjectItemSelectionRef& inItems)
{
    ProjectItemList items;
    // What lies below a selected bin comes along with it. Listed as well, it would be taken out of
    // that bin by a move, or refused as held by an add.
    IProjectItemContainerRef(inItems)->GetTopLevelItems(items);
    return items;
}

template <class Query> static bool QueryAll(const IProjectItemSelectionRef& inItems, const Query& inQuery)
{
    ProjectItemList items;
    IProjectItemContainerRef(inItems)->GetItems(items);
    // It stops at the first refusal, so outWhyNot tells that item's reason. An empty selection
    // passes.
    return std::all_of(items.begin(), items.end(), inQuery);
}

bool ProjectItemContainerActions::CanTakeIn(const IProjectItemRef& inItem, SInt32& outWhyNot) const
{
    const IProjectItemRef bin = GetItem();
    // Contains starts at the item itself, so this also catches a bin that is put into itself.
    if (!inItem->Contains(bin)) return true;
    outWhyNot = inItem.Get() == bin.Get() ? kCannotAddAProjectItemToItself : kCannotAddAProjectItemToAnItemItContains;
    return false;
}

bool ProjectItemContainerActions::QueryAddItem(const IProjectItemRef& inItem, SInt32& outWhyNot)
{
    if (!inItem->GetParent()) return CanTakeIn(inItem, outWhyNot);
    outWhyNot = kCannotAddAProjectItemAlreadyInAContainer;
    return false;
}

bool ProjectItemContainerActions::QueryMoveItem(const IProjectItemRef& inItem, SInt32& outWhyNot)
{
    if (inItem->GetParent()) return CanTakeIn(inItem, outWhyNot);
    outWhyNot = kCannotRemoveAProjectItemNotInAContainer;
    return false;
}

bool ProjectItemContainerActions::QueryAddItems(const IProjectItemSelectionRef& inItems, SInt32& outWhyNot)
{
    return QueryAll(inItems, [&](const IProjectItemRef& inItem) { return QueryAddItem(inItem, outWhyNot); });
}

bool ProjectItemContainerActions::QueryMoveItems(const IProjectItemSelectionRef& inItems, SInt32& outWhyNot)
{
    return QueryAll(inItems, [&](const IProjectItemRef& inItem) { return QueryMoveItem(inItem, outWhyNot); });
}

IActionRef ProjectItemContainerActions::CreateAddItemAction(const IProjectItemRef& inItem)
{
    return CreateAction(AddItemToContainerAction(this, inItem));
}

IActionRef ProjectItemContainerActions::CreateAddItemsAction(const IProjectItemSelectionRef& inItems)
{
    // Without the qualifier, the inherited member of the same name would hide the free function.
    return CreateAction(AddItemsToContainerAction{this, CV::GetTopLevelItems(inItems)});
}

IActionRef ProjectItemContainerActions::CreateMoveItemAction(const IProjectItemRef& inItem)
{
    return CreateAction(MoveItemsAction{{inItem}, this});
}

IActionRef ProjectItemContainerActions::CreateMoveItemsAction(const IProjectItemSelectionRef& inItems)
{
    return CreateAction(MoveItemsAction{CV::GetTopLevelItems(inItems), this});
}

}
