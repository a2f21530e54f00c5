/*
 * Holds a plain list in which order counts and an item may occur twice, without setting a parent
 * or sending a message, and works out which of its items lie below no other listed bin.
 */
#include <Project/ProjectItem.h>
#include <Project/ProjectItemContainer.h>
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace CV {

void ProjectItemContainer::InsertItems(const ProjectItemList& inItems)
{
    mItems.insert(mItems.end(), inItems.begin(), inItems.end());
}

void ProjectItemContainer::RemoveItems(const ProjectItemList& inItems)
{
    std::unordered_map<const IProjectItem*, UInt32> leaving;
    for (const IProjectItemRef& item : inItems) ++leaving[item.Get()];
    // Each entry uses up one count: taking A, A out of A, B, A, A leaves B, A. The test for zero
    // comes before the decrement, so the unsigned count cannot wrap.
    std::erase_if(mItems, [&](const IProjectItemRef& inItem) {
        const auto found = leaving.find(inItem.Get());
        return found != leaving.end() && found->second != 0 && found->second-- != 0;
    });
}

void ProjectItemContainer::PutBackItems(const ProjectItemList& inItems)
{
    InsertItems({inItems.rbegin(), inItems.rend()});
}

void ProjectItemContainer::CloneItemsInto(ProjectItemContainer& ioContainer) const
{
    ProjectItemList clones;
    clones.reserve(mItems.size());
    // All clones exist before the first is inserted: a failing Clone leaves ioContainer unchanged.
    for (const IProjectItemRef& item : mItems) clones.push_back(item->Clone());
    ioContainer.InsertItems(clones);
}

void ProjectItemContainer::GetTopLevelItems(ProjectItemList& outItems) const
{
    std::unordered_set<const IProjectItem*> bins;
    for (const IProjectItemRef& item : mItems)
        if (IProjectItemContainerRef(item)) bins.insert(item.Get());
    const auto isBelowABin = [&](const IProjectItemRef& inItem) {
        // Starting at the parent keeps a listed bin from counting as below itself.
        IProjectItemRef parent = inItem->GetParent();
        while (parent && !bins.contains(parent.Get())) parent = parent->GetParent();
        return bool(parent);
    };
    outItems = mItems;
    if (bins.empty()) return;
    std::erase_if(outItems, isBelowABin);
    // Bins come first, each group in its old order: clip, bin 1, bin 2 becomes bin 1, bin 2, clip.
    std::stable_partition(outItems.begin(), outItems.end(),
                          [&](const IProjectItemRef& inItem) { return bins.contains(inItem.Get()); });
}

}
