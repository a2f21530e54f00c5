/*
 * Keeps project items outside any project in an orphan item, which lends them an undo history and
 * a project key while they are in it. The tests follow a bin through adding, renaming, undoing and
 * removing, then let the orphan item die before its bin joins a real project. Messages are
 * collected by a listener and looked at after the main thread has been pumped.
 */
#include "TestProject.h"
#include <Core/Node.h>

using namespace CV;

namespace {

struct OrphanListener : Ulvo::Listener {
    // The message is passed by reference, so a clone is kept for looking at after the call.
    void OnMessage(const Message& inMessage) override { mMessages.push_back(inMessage.Clone()); }
    std::vector<MessagePtr> mMessages;
};

TEST(OrphanItem, GivesItemsOfNoProjectAHistoryAndAnnouncesOnlyTheirComingAndGoing)
{
    const StartedLibrary library;
    const IOrphanItemRef orphans = OrphanItemFactory::CreateOrphanItem();
    const IProjectItemRef bin = MakeBin("Bin");
    OrphanListener listener;
    Ulvo::StationUtils::AddListener(INotificationRef(orphans)->GetStationID(), listener);

    orphans->AddItem(bin);
    EXPECT_THROW(orphans->AddItem(bin), exCantAddItemAlreadyInContainer);
    EXPECT_FALSE(bin->GetParent());
    EXPECT_FALSE(IProjectItemContainerRef(orphans));
    EXPECT_EQ(INodePrivateRef(bin)->GetProjectKey(), u"orphans");

    // The rename is executed through the bin and undone through the orphan item, which shows that
    // both reach the same history.
    IExecutorRef(bin)->Execute(IProjectItemActionsRef(bin)->CreateRenameItemAction(u"Renamed"));
    IExecutorRef(orphans)->Undo();
    EXPECT_EQ(bin->GetName(), u"Bin");
    ProjectItemList items;
    orphans->GetItems(items);
    EXPECT_EQ(items, ProjectItemList{bin});

    orphans->RemoveItem(bin);
    EXPECT_EQ(INodePrivateRef(bin)->GetProjectKey(), u"");
    qelcore::threads::PumpMainThread();
    // One message for adding and one for removing: the refused second add, the rename and its undo
    // bring none.
    ASSERT_EQ(listener.mMessages.size(), 2u);
    const std::vector<ProjectItemPlace> place{{bin, {}}};
    EXPECT_EQ(MessageCast<ProjectStructureChangedMessage>(*listener.mMessages[0])->mAdded, place);
    EXPECT_EQ(MessageCast<ProjectStructureChangedMessage>(*listener.mMessages[1])->mRemoved, place);
}

TEST(OrphanItem, ItemsThatOutliveItCanJoinAProject)
{
    const StartedLibrary library;
    const IProjectItemRef bin = MakeBin("Bin");
    // The orphan item is a temporary and is released at the end of this statement, while the bin
    // lives on.
    OrphanItemFactory::CreateOrphanItem()->AddItem(bin);

    const IProjectRef project = MakeProject();
    const IProjectItemContainerRef root(project->GetRootProjectItem());
    IExecutorRef(project)->Execute(project->CreateAddItemsAction(Select({bin}), root));
    EXPECT_EQ(bin->GetParent(), root);
}

}
