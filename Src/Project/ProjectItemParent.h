#pragma once
#include <Project/ProjectItem.h>
#include <Project/ProjectItemContainer.h>

namespace CV {
/// The base of bins, the root bin and orphan items: its items are child nodes and know where they are. It keeps the
/// tree sound by itself: an item is in one container at most, and in none that lies below it.
class ProjectItemParent : public ProjectItemContainer {
public:
    /// Throws exCantAddItemToItemItContains, exCantAddItemAlreadyInContainer.
    void InsertItems(const ProjectItemList& inItems) override;

    /// Throws exProjectItemNotInThisContainer.
    void RemoveItems(const ProjectItemList& inItems) override;
    void PutBackItems(const ProjectItemList& inItems) override;
    /// Writes or reads the section "ProjectItemContainer".
    void Serialize(StoredPart& ioPart);

    /// This container as an item; empty for an orphan item, which is no item itself.
    IProjectItemRef GetItem() const { return mItem; }

protected:
    explicit ProjectItemParent(ProjectItem* inItem) : mNode(inItem), mItem(inItem) {}
    /// For an orphan item, which is a node but no item.
    explicit ProjectItemParent(Node* inNode) : mNode(inNode) {}
    /// Items that live on elsewhere no longer refer to it afterwards.
    ~ProjectItemParent() override;
    /// Call it from the node's OnChildMessage.
    void ForwardChildMessage(const Message& inMessage);

private:
    enum class Obstacle { kNone, kIsHeld, kContainsThis };
    Obstacle FindObstacle(const IProjectItemRef& inItem) const;
    template <class Items> void Insert(const Items& inItems);
    void Link(const ProjectItemRef& inItem);
    void Unlink(ProjectItem& ioItem);
    Node* const mNode;
    IProjectItem* const mItem = nullptr;
};
}
