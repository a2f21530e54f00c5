/*
 * Keeps a list of chosen project items and builds copies of it, plain or sorted. AddItem throws
 * when the item is already in the list, which it learns from a set of pointers that may lag behind
 * the list and is caught up on each such call. AddItems makes no such check itself, and so bulk
 * adding costs nothing for the set. A sorted selection is a new object: the items are flattened
 * into one list, opened bins followed by their contents, and the source stays as it was.
 */
#include <Core/CreatableClass.h>
#include <Project/ProjectItem.h>
#include <Project/ProjectItemContainer.h>
#include <algorithm>
#include <unordered_set>

namespace CV {

class ProjectItemSelection : public IProjectItemSelection, public ProjectItemContainer {
    ULVO_OBJECT(ProjectItemSelection, IProjectItemSelection, ProjectItemContainer)
public:
    void AddItem(const IProjectItemRef& inItem) override;
    void AddItems(const ProjectItemList& inItems) override { InsertItems(inItems); }
    void RemoveItem(const IProjectItemRef& inItem) override { ProjectItemContainer::RemoveItem(inItem); }
    void CreateSortedSelection(const Order& inOrder, bool inReverse, const Test& inExpandBin,
                               IProjectItemSelectionRef& outSelection) const override;
    IProjectItemSelectionRef Clone() const override;
    void RemoveItems(const ProjectItemList& inItems) override;

private:
    // The first mIndexedCount items. Only AddItem needs it, and brings it up to date.
    std::unordered_set<const IProjectItem*> mIndex;
    std::size_t mIndexedCount = 0;
};
CV_CREATABLE_CLASS(ProjectItemSelection)

IProjectItemSelectionRef ProjectItemFactory::CreateSelection(const ProjectItemList& inItems)
{
    const auto selection = MakeObject<ProjectItemSelection>();
    selection->AddItems(inItems);
    return selection;
}

void ProjectItemSelection::AddItem(const IProjectItemRef& inItem)
{
    // After AddItems has put in three items, the first AddItem enters those three here. The item
    // it then adds itself is entered by the next call.
    for (; mIndexedCount < mItems.size(); ++mIndexedCount) mIndex.insert(mItems[mIndexedCount].Get());
    if (mIndex.contains(inItem.Get())) throw exItemAlreadyInSelection();
    InsertItem(inItem);
}

void ProjectItemSelection::RemoveItems(const ProjectItemList& inItems)
{
    ProjectItemContainer::RemoveItems(inItems);
    // A removal shifts the items behind it, so the count no longer marks a known stretch of the
    // list. From zero, the next AddItem enters all items again.
    mIndex.clear();
    mIndexedCount = 0;
}

// Takes the list by value because it sorts in place, and the caller's mItems must keep its order.
// Each level is sorted by itself: with d and an opened bin B holding c and a, an order by name
// that puts B first gives B, a, c, d.
static void AddSorted(ProjectItemList inItems, const IProjectItemSelection::Order& inOrder,
                      const IProjectItemSelection::Test& inExpandBin, ProjectItemList& ioItems)
{
    // Unlike std::sort, this is safe with a host's order that contradicts itself.
    std::stable_sort(inItems.begin(), inItems.end(), inOrder);
    for (const IProjectItemRef& item : inItems) {
        ioItems.push_back(item);
        const IProjectItemContainerRef bin(item);
        // An item that is no container gives a null reference here, so the test is asked about
        // containers only.
        if (!bin || !inExpandBin(item)) continue;
        ProjectItemList binItems;
        bin->GetItems(binItems);
        AddSorted(std::move(binItems), inOrder, inExpandBin, ioItems);
    }
}

void ProjectItemSelection::CreateSortedSelection(const Order& inOrder, bool inReverse, const Test& inExpandBin,
                                                 IProjectItemSelectionRef& outSelection) const
{
    // Swapping the arguments keeps equal items equal. Negating the result would make each of two
    // equal items come before the other, which no sort order may do.
    const Order reverseOrder = [&inOrder](const IProjectItemRef& inFirst, const IProjectItemRef& inSecond) {
        return inOrder(inSecond, inFirst);
    };
    ProjectItemList items;
    AddSorted(mItems, inReverse ? reverseOrder : inOrder, inExpandBin, items);
    const auto selection = MakeObject<ProjectItemSelection>();
    selection->AddItems(items);
    outSelection = selection;
}

IProjectItemSelectionRef ProjectItemSelection::Clone() const
{
    const auto selection = MakeObject<ProjectItemSelection>();
    CloneItemsInto(*selection.Get());
    return selection;
}

}
