/*
 * Keeps the list, each item's container pointer and the node's children in step. Insert and
 * RemoveItems check the items one by one, take back what they did if one is refused, and send a
 * message once list and links agree again. Loading runs the same check but skips what fails it
 * instead of throwing.
 */
#include <CV/Core/ChangeMessage.h>
#include <Project/ProjectItem.h>
#include <Project/ProjectItemContainer.h>
#include <Project/ProjectItemParent.h>
#include <Utils/ExpectVersion.h>
#include <Utils/WholeStep.h>
#include <ranges>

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
    // An orphan item has no mItem and skips this test. If an item is held and also contains this
    // one, the circle is what gets reported.
    if (mItem && inItem->Contains(mItem)) return Obstacle::kContainsThis;
    return privateRef->GetContainer() ? Obstacle::kIsHeld : Obstacle::kNone;
}

void ProjectItemParent::Link(const ProjectItemRef& inItem)
{
    // Registering comes first: if it throws, the item has no container yet.
    mNode->RegisterChild(INodePrivateRef(inItem));
    inItem->SetContainer(this);
}

void ProjectItemParent::Unlink(ProjectItem& ioItem)
{
    ioItem.SetContainer(nullptr);
    // The qualified name shuts out overrides in derived classes, whose part is already gone while
    // the destructor runs.
    mNode->Node::UnregisterChild(&ioItem); // the destructor calls this too
}

template <class Items> void ProjectItemParent::Insert(const Items& inItems)
{
    if (inItems.empty()) return;
    // With the room made here, push_back cannot fail right after Link and leave an item linked but
    // not listed, where takeOut would miss it.
    ReserveMore(mItems, inItems.size());
    const std::size_t oldCount = mItems.size();
    // It also covers the message below. Inserting A, B, A into a list of 3: the second A is
    // already held, and the list shrinks from 5 back to 3.
    const OnFailure takeOut([&] {
        for (; mItems.size() > oldCount; mItems.pop_back()) Unlink(*ProjectItemRef(mItems.back()).Get());
    });
    for (const IProjectItemRef& item : inItems) { // one by one: an item listed twice is held when it comes again
        const Obstacle obstacle = FindObstacle(item);
        if (obstacle == Obstacle::kContainsThis) throw exCantAddItemToItemItContains();
        if (obstacle == Obstacle::kIsHeld) throw exCantAddItemAlreadyInContainer();
        Link(ProjectItemRef(item));
        mItems.push_back(item);
    }
    mNode->NotifyWith([&] {
        ProjectStructureChangedMessage message;
        for (const IProjectItemRef& item : inItems) message.mAdded.push_back({item, mItem});
        return message;
    });
}

void ProjectItemParent::InsertItems(const ProjectItemList& inItems) { Insert(inItems); }
void ProjectItemParent::PutBackItems(const ProjectItemList& inItems) { Insert(std::views::reverse(inItems)); }

void ProjectItemParent::RemoveItems(const ProjectItemList& inItems)
{
    if (inItems.empty()) return;
    {
        // This pass only clears pointers; list and nodes stay untouched until the last item has
        // passed. If the item at index 2 is refused, those at 1 and 0 get their container back.
        std::size_t released = 0;
        const OnFailure holdAgain([&] {
            while (released > 0) ProjectItemRef(inItems[--released])->SetContainer(this);
        });
        for (; released < inItems.size(); ++released) { // one by one: an item listed twice is gone when it comes again
            const ProjectItemRef privateRef(inItems[released]);
            QELCORE_ASSERT(privateRef != NULL);
            if (privateRef->GetContainer() != this) throw exProjectItemNotInThisContainer();
            privateRef->SetContainer(nullptr);
        }
    }
    // The cleared pointer marks what has to go, so one pass is enough however many items leave.
    std::erase_if(mItems, [](const IProjectItemRef& inItem) {
        return !static_cast<const ProjectItem*>(inItem.Get())->GetContainer(); // Link takes no other kind of item
    });
    for (const IProjectItemRef& item : inItems) Unlink(*ProjectItemRef(item).Get());
    mNode->NotifyWith([&] {
        ProjectStructureChangedMessage message;
        for (const IProjectItemRef& item : inItems) message.mRemoved.push_back({item, mItem});
        return message;
    });
}

void ProjectItemParent::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("ProjectItemContainer", GetVersion());
    if (part.IsWriting()) {
        part.Objects("Items", "Item", mItems);
        return;
    }
    ExpectVersion(part.GetVersion(), GetVersion());
    ProjectItemList items;
    part.Objects("Items", "Item", items);
    for (const IProjectItemRef& item : items) {
        if (item->GetType() == kProjectItemType_Root) continue; // damaged
        // A damaged document lists it twice: it stays in the first bin.
        if (FindObstacle(item) != Obstacle::kNone) continue;
        // Listed before it is linked, so the destructor finds it in mItems once it refers to this
        // container.
        mItems.push_back(item);
        Link(ProjectItemRef(item));
    }
}

void ProjectItemParent::ForwardChildMessage(const Message& inMessage)
{
    // Other kinds of message end here. A rename deep in the tree climbs one node at a time, as
    // long as each on the way calls this.
    if (MessageCast<ProjectItemRenamedMessage>(inMessage) || MessageCast<ProjectItemsClipChangedMessage>(inMessage) ||
        MessageCast<ProjectStructureChangedMessage>(inMessage) || MessageCast<PropertiesChangedMessage>(inMessage))
        mNode->Notify(inMessage);
}

}
