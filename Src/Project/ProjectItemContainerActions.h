/*
 * Puts a host's queries and action makers for a bin on top of the list that keeps the tree sound.
 * The queries only look. The Create methods return an action and do not touch the list themselves.
 */
#pragma once
#include <Project/ProjectItemParent.h>

namespace CV {
/// Base of bins and the root bin.
class ProjectItemContainerActions : public IProjectItemContainerActions, public ProjectItemParent {
public:
    using Interfaces =
        Ulvo::InterfaceList<ProjectItemContainerActions, IProjectItemContainerActions, ProjectItemContainer>;
    // In all four queries outWhyNot is written only if the answer is false.
    bool QueryAddItem(const IProjectItemRef& inItem, SInt32& outWhyNot) override;
    IActionRef CreateAddItemAction(const IProjectItemRef& inItem) override;
    bool QueryAddItems(const IProjectItemSelectionRef& inItems, SInt32& outWhyNot) override;
    IActionRef CreateAddItemsAction(const IProjectItemSelectionRef& inItems) override;
    bool QueryMoveItem(const IProjectItemRef& inItem, SInt32& outWhyNot) override;
    IActionRef CreateMoveItemAction(const IProjectItemRef& inItem) override;
    bool QueryMoveItems(const IProjectItemSelectionRef& inItems, SInt32& outWhyNot) override;
    IActionRef CreateMoveItemsAction(const IProjectItemSelectionRef& inItems) override;

protected:
    using ProjectItemParent::ProjectItemParent;

private:
    // Refuses this bin and those above it, which would close a circle.
    bool CanTakeIn(const IProjectItemRef& inItem, SInt32& outWhyNot) const;
};
}
