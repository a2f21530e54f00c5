#include <CV/Core/ChangeMessage.h>
#include <Project/ProjectItem.h>

namespace CV {

static constexpr UInt32 GetVersion() { return 1; } // of the section

ProjectItemParent::~ProjectItemParent()
{
    for (const IProjectItemRef& item : mItems) Unlink(*ProjectItemRef(item).Get());
}

ProjectItemParent::Obstacle ProjectItemParent::FindObstacle(const IProjectItemRef& inItem) const
{
    const ProjectItemRef privateRef(inItem);
    QELCORE_ASSERT(privateRef != NULL);
    if (mItem && inItem->Contains(mItem)) return Obstacle::kContainsThis;
    return privateRef->GetContainer() ? Obstacle::kIsHeld : Obstacle::kNone;
}

void ProjectItemParent::Link(const ProjectItemRef& inItem)
{
    mNode->RegisterChild(INodePrivateRef(inItem));
    inItem->SetContainer(this);
}

void ProjectItemParent::Unlink(ProjectItem& ioItem)
{
    ioItem.SetContainer(nullptr);
    mNode->Node::UnregisterChild(&ioItem); // the destructor calls this too
}

void ProjectItemParent::InsertItems(const ProjectItemList& inItems)
{
    if (inItems.empty()) return;
    ProjectStructureChangedMessage message;
    for (const IProjectItemRef& item : inItems) message.mAdded.push_back({item, mItem});

    const std::size_t oldCount = mItems.size();
    ProjectItemContainer::InsertItems(inItems);
    std::size_t linked = oldCount;
    try {
        for (; linked < mItems.size(); ++linked) { // one by one: an item listed twice is held when it comes again
            const Obstacle obstacle = FindObstacle(mItems[linked]);
            if (obstacle == Obstacle::kContainsThis) throw exCantAddItemToItemItContains();
            if (obstacle == Obstacle::kIsHeld) throw exCantAddItemAlreadyInContainer();
            Link(ProjectItemRef(mItems[linked]));
        }
    } catch (...) {
        while (linked > oldCount) Unlink(*ProjectItemRef(mItems[--linked]).Get());
        mItems.resize(oldCount);
        throw;
    }
    mNode->Notify(message);
}

void ProjectItemParent::RemoveItems(const ProjectItemList& inItems)
{
    if (inItems.empty()) return;
    ProjectStructureChangedMessage message;
    std::vector<ProjectItemRef> items;
    for (const IProjectItemRef& item : inItems) {
        message.mRemoved.push_back({item, mItem});
        items.emplace_back(item);
        const auto& privateRef = items.back();
        QELCORE_ASSERT(privateRef != NULL);
    }

    std::size_t released = 0;
    try {
        for (; released < items.size(); ++released) {
            if (items[released]->GetContainer() != this) throw exProjectItemNotInThisContainer();
            items[released]->SetContainer(nullptr);
        }
        ProjectItemContainer::RemoveItems(inItems);
    } catch (...) {
        while (released > 0) items[--released]->SetContainer(this);
        throw;
    }
    for (const ProjectItemRef& item : items) Unlink(*item.Get());
    mNode->Notify(message);
}

void ProjectItemParent::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("ProjectItemContainer", GetVersion());
    if (part.IsWriting()) {
        part.Objects("Items", "Item", mItems);
        return;
    }
    const UInt32 inVersion = part.GetVersion();
    QELCORE_ASSERT(inVersion == GetVersion());
    ProjectItemList items;
    part.Objects("Items", "Item", items);
    for (const IProjectItemRef& item : items) {
        if (FindObstacle(item) != Obstacle::kNone)
            continue; // a damaged document lists it twice: it stays in the first bin
        mItems.push_back(item);
        Link(ProjectItemRef(item));
    }
}

void ProjectItemParent::ForwardChildMessage(const Message& inMessage)
{
    if (MessageCast<ProjectItemRenamedMessage>(inMessage) || MessageCast<ProjectItemsClipChangedMessage>(inMessage) ||
        MessageCast<ProjectStructureChangedMessage>(inMessage) || MessageCast<PropertiesChangedMessage>(inMessage))
        mNode->Notify(inMessage);
}

}
