#pragma once
#include <CV/Core/Types.h>
#include <CV/Project/IProjectItem.h>
#include <UlvoFoundation/Object.h>

namespace CV {
/// A list of items.
class ProjectItemContainer : public IProjectItemContainer {
public:
    static constexpr Guid kInterfaceID{"BE3AA75C-4270-451F-870D-2788766136DF"};
    using Interfaces = Ulvo::InterfaceList<ProjectItemContainer, IProjectItemContainer, ProjectItemContainer>;
    /// Appends all the items or, if that fails, none.
    virtual void InsertItems(const ProjectItemList& inItems);

    /// Removes the first entry of each item. What is not there is skipped.
    virtual void RemoveItems(const ProjectItemList& inItems);

    /// Undoes RemoveItems: the items come back at the end, the last one first.
    virtual void PutBackItems(const ProjectItemList& inItems);

    void InsertItem(const IProjectItemRef& inItem) { InsertItems({inItem}); }
    void RemoveItem(const IProjectItemRef& inItem) { RemoveItems({inItem}); }
    void CloneItemsInto(ProjectItemContainer& ioContainer) const;
    /// For loops: GetItems makes a copy.
    const ProjectItemList& GetItemList() const { return mItems; }
    void GetItems(ProjectItemList& outItems) const override { outItems = mItems; }
    void GetTopLevelItems(ProjectItemList& outItems) const override;
    UInt32 GetItemCount() const override { return static_cast<UInt32>(mItems.size()); }
    bool IsEmpty() const override { return mItems.empty(); }

protected:
    ProjectItemList mItems;
};
using ProjectItemContainerRef = InterfaceRef<ProjectItemContainer>;
}
