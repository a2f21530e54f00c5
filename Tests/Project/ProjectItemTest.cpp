/*
 * Checks the rules of the item tree on small, fixed layouts: what edits do, what undo and redo
 * make of them, which edits are refused, and how names, paths, messages and selections follow. The
 * items start outside the project and each test adds those it needs. Edits go through the
 * project's executor, and most results are compared as GetTree text, where a bin is followed by
 * its items in parentheses. That text shows order as well, which matters because an item put back
 * into a bin goes to its end.
 */
#include "TestProject.h"
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/IProperties.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Project/ProjectItemActions.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class ProjectItemTest : public testing::Test {
protected:
    IActionRef CreateAdd(const IProjectItemRef& inBin, const IProjectItemRef& inItem)
    {
        return IProjectItemContainerActionsRef(inBin)->CreateAddItemAction(inItem);
    }
    IActionRef CreateMove(const IProjectItemRef& inBin, const IProjectItemRef& inItem)
    {
        return IProjectItemContainerActionsRef(inBin)->CreateMoveItemAction(inItem);
    }

    StartedLibrary mLibrary;
    IProjectRef mProject = MakeProject();
    IProjectItemRef mRoot = mProject->GetRootProjectItem();
    // These references keep the items alive while they are outside the tree, so a test can still
    // name an item it has deleted.
    IProjectItemRef mBinA = MakeBin("A"), mBinB = MakeBin("B"), mFile1 = MakeFile("1"), mFile2 = MakeFile("2"),
                    mFile3 = MakeFile("3");
};

TEST_F(ProjectItemTest, EveryEditOfTheTreeIsUndoneAndRedone)
{
    // clang-format off
    const struct {
        std::function<void()> mEdit;
        // mDone must hold after the edit and again after redo, mUndone in between. mUndone can
        // differ in order from the mDone of the row above.
        const char *mDone, *mUndone;
    } edits[] = {
        {[&] { Add(mProject, mRoot, {mBinA, mFile1, mFile2, mFile3}); }, "A() 1 2 3", ""},
        {[&] { Add(mProject, mBinA, {mBinB}); }, "A(B()) 1 2 3", "A() 1 2 3"},
        // What comes back comes to the end, the last one first.
        {[&] { Move(mProject, mBinB, {mFile2, mFile1}); }, "A(B(2 1)) 3", "A(B()) 3 1 2"},
        // Into the bin where it is.
        {[&] { Move(mProject, mBinB, {mFile2}); }, "A(B(1 2)) 3", "A(B(1 2)) 3"},
        // Listed twice: where it is listed last.
        {[&] { Move(mProject, mBinB, {mFile1, mFile2, mFile1}); }, "A(B(2 1)) 3", "A(B(1 2)) 3"},
        // The bin takes along what lies in it.
        {[&] { Delete(mProject, {mBinB, mFile3, mFile2}); }, "A()", "A(B(2 1)) 3"},
        {[&] { Move(mProject, mRoot, {}); }, "A()", "A()"},
        {[&] { IExecutorRef(mProject)->Execute(IProjectItemActionsRef(mBinA)->CreateRenameItemAction(u"Rushes")); },
         "Rushes()", "A()"},
    };
    // clang-format on
    for (const auto& edit : edits) {
        // The rows build on each other, because each ends redone. Moving 2 and then 1 out of "1 2
        // 3" leaves 3; undo brings back 1 first and then 2, which gives "3 1 2".
        edit.mEdit();
        EXPECT_EQ(GetTree(mRoot), edit.mDone);
        IExecutorRef(mProject)->Undo();
        EXPECT_EQ(GetTree(mRoot), edit.mUndone) << edit.mDone;
        IExecutorRef(mProject)->Redo();
        EXPECT_EQ(GetTree(mRoot), edit.mDone);
    }
}

TEST_F(ProjectItemTest, TreeRefusesWhatWouldBreakIt)
{
    Add(mProject, mRoot, {mBinA, mFile1});
    Add(mProject, mBinA, {mBinB});
    const IProjectItemRef bin = MakeBin("free"), inner = MakeBin("inner");
    // This puts inner into a bin that is not in the project, so the refusals below cover free
    // trees too.
    IExecutorRef(mProject)->Execute(CreateAdd(bin, inner));
    // The first argument serves only to deduce the exception type. The query and the action are
    // checked together: where one refuses with a reason, the other has to throw, and neither tree
    // may change.
    const auto expectRefusal = [&]<class Exception>(Exception, bool inMove, const IProjectItemRef& inBin,
                                                    const IProjectItemRef& inItem, SInt32 inWhyNot) {
        const std::string tree = GetTree(mRoot) + GetTree(bin);
        const IProjectItemContainerActionsRef actions(inBin);
        SInt32 whyNot = 0;
        EXPECT_FALSE(inMove ? actions->QueryMoveItem(inItem, whyNot) : actions->QueryAddItem(inItem, whyNot));
        EXPECT_EQ(whyNot, inWhyNot);
        EXPECT_THROW(IExecutorRef(mProject)->Execute(inMove ? CreateMove(inBin, inItem) : CreateAdd(inBin, inItem)),
                     Exception);
        EXPECT_EQ(GetTree(mRoot) + GetTree(bin), tree);
    };
    expectRefusal(exCantAddItemToItemItContains(), false, bin, bin, kCannotAddAProjectItemToItself);
    expectRefusal(exCantAddItemToItemItContains(), false, inner, bin, kCannotAddAProjectItemToAnItemItContains);
    // Adding needs an item that lies in no bin at all. File 1 is in the root, so it is refused by
    // bin A as well as by the root itself.
    expectRefusal(exCantAddItemAlreadyInContainer(), false, mBinA, mFile1, kCannotAddAProjectItemAlreadyInAContainer);
    expectRefusal(exCantAddItemAlreadyInContainer(), false, mRoot, mFile1, kCannotAddAProjectItemAlreadyInAContainer);
    expectRefusal(exProjectItemNotInAContainer(), true, mRoot, mFile2, kCannotRemoveAProjectItemNotInAContainer);
    // The third entry fails because the first has already placed file 2. Both files added until
    // then are taken out again, so file 2 has no parent afterwards.
    EXPECT_THROW(Add(mProject, mBinB, {mFile2, mFile3, mFile2}), exCantAddItemAlreadyInContainer);
    EXPECT_THROW(Delete(mProject, {mFile1, mFile1}), exProjectItemNotInAContainer);
    EXPECT_EQ(GetTree(mRoot), "A(B()) 1");
    EXPECT_FALSE(mFile2->GetParent());
    // With file 1 still in the root, the refused move of A would leave "1 A(B())" instead of
    // "A(B()) 1", and the comparison of the trees would fail.
    Delete(mProject, {mFile1}); // a refused move brings the item back to the end of its bin
    // The removal is taken back too.
    expectRefusal(exCantAddItemToItemItContains(), true, mBinB, mBinA, kCannotAddAProjectItemToAnItemItContains);
}

TEST_F(ProjectItemTest, RedoLeavesAnItemAloneThatWentElsewhereMeanwhile)
{
    Add(mProject, mRoot, {mBinA, mFile1});
    Delete(mProject, {mFile1});
    IExecutorRef(mProject)->Undo();
    // The move is made behind the history's back, so the redo still expects file 1 in the root and
    // must not pull it out of A.
    IExecutorRef(mProject)->ExecuteWithoutUndo(CreateMove(mBinA, mFile1), true, false);
    EXPECT_THROW(IExecutorRef(mProject)->Redo(), exProjectItemNotInThisContainer);
    EXPECT_EQ(GetTree(mRoot), "A(1)");
}

TEST_F(ProjectItemTest, AnEditThatCantBeUndoneStaysUntilTheHistoryIsCleared)
{
    Add(mProject, mRoot, {mBinA, mFile1});
    IExecutorRef(mProject)->ExecuteWithoutUndo(CreateMove(mBinA, mFile1), true, false);
    EXPECT_THROW(IExecutorRef(mProject)->Undo(), exProjectItemNotInThisContainer);
    EXPECT_EQ(GetTree(mRoot), "A(1)");
    // The failed step is not dropped from the history, so there is still something to undo.
    EXPECT_TRUE(IExecutorRef(mProject)->CanUndo());
}

TEST_F(ProjectItemTest, PathsNameTheBinsFromTheProjectDown)
{
    Add(mProject, mRoot, {mBinA});
    Add(mProject, mBinA, {mFile1});
    EXPECT_EQ(mFile1->GetItemPath(), u"\\" + mProject->GetName() + u"\\A\\1");
    // An item without a parent has its bare name as path, with no leading backslash.
    EXPECT_EQ(mFile2->GetItemPath(), u"2");
    // An item counts as containing itself, a file too, but never its parent or a null item.
    EXPECT_TRUE(mRoot->Contains(mFile1) && mFile1->Contains(mFile1));
    EXPECT_FALSE(mFile1->Contains(mBinA) || mBinA->Contains({}) || mBinA->Contains(mRoot));

    mProject.Clear();                   // the items are still held, their project is gone
    qelcore::threads::PumpMainThread(); // with the messages about it
    // Without a project the root bin's own name takes the place of the project's.
    EXPECT_EQ(mFile1->GetItemPath(), u"\\Root Bin\\A\\1");
    // An item doesn't keep its parent alive. Each release here removes the topmost bin, and the
    // path gets shorter from the front.
    mRoot.Clear();
    EXPECT_EQ(mFile1->GetItemPath(), u"A\\1");
    mBinA.Clear();
    EXPECT_FALSE(mFile1->GetParent());
    EXPECT_EQ(mFile1->GetItemPath(), u"1");
}

TEST_F(ProjectItemTest, ListenerOfTheRootBinHearsTheWholeTree)
{
    Add(mProject, mRoot, {mBinA});
    Add(mProject, mBinA, {mBinB, mFile1});
    Hears<ProjectItemRenamedMessage> renamed(mRoot);
    Hears<ProjectStructureChangedMessage> structure(mRoot);
    Hears<PropertiesChangedMessage> properties(mRoot);

    const auto rename = [](const IProjectItemRef& inItem) {
        return IProjectItemActionsRef(inItem)->CreateRenameItemAction(u"new");
    };
    // Three renames at different depths, run as one action, arrive as a single message that lists
    // all three items.
    IExecutorRef(mProject)->Execute(CompoundAction::Create({rename(mBinB), rename(mFile1), rename(mBinA)}));
    const auto renames = renamed.Take();
    ASSERT_EQ(renames.size(), 1u);
    EXPECT_EQ(renames[0].mItems.size(), 3u);

    Move(mProject, mBinB, {mFile1});
    const auto moves = structure.Take();
    ASSERT_EQ(moves.size(), 1u);
    // A move is one message with a removal and an addition, each paired with the bin concerned.
    EXPECT_EQ(moves[0].mRemoved, (std::vector<ProjectItemPlace>{{mFile1, mBinA}}));
    EXPECT_EQ(moves[0].mAdded, (std::vector<ProjectItemPlace>{{mFile1, mBinB}}));

    IExecutorRef(mProject)->Execute(
        IPropertyActionsRef(mFile1)->CreateSetValueAction(ImmutableString::CreateStatic("Label"), SInt32(3)));
    EXPECT_EQ(properties.Take().size(), 1u);
}

TEST_F(ProjectItemTest, FileItemsAreNamedAfterTheirFile)
{
    // The name is what follows the last separator, be it a slash or a backslash. Without a
    // separator it is the whole path, and after a trailing one it is empty.
    for (const auto& [path, name] : {std::pair(u"/films/notes.txt", u"notes.txt"),
                                     {u"notes.txt", u"notes.txt"},
                                     {u"D:\\films\\notes.txt", u"notes.txt"},
                                     {u"/films/", u""}})
        EXPECT_EQ(ProjectItemFactory::CreateFileProjectItem(path)->GetName(), name);

    // A name given by hand outlasts a change of path. A clone takes over the path but not that
    // name, so it is called "2" after "/other/2".
    IExecutorRef(mProject)->Execute(IProjectItemActionsRef(mFile1)->CreateRenameItemAction(u"Notes"));
    IFileProjectItemRef(mFile1)->SetFullPath(u"/other/2");
    EXPECT_EQ(mFile1->GetName(), u"Notes");
    EXPECT_EQ(IFileProjectItemRef(mFile1->Clone())->GetFullPath(), u"/other/2");
    EXPECT_EQ(mFile1->Clone()->GetName(), u"2");
}

TEST_F(ProjectItemTest, SelectionsListItemsAndLeaveThemWhereTheyAre)
{
    Add(mProject, mRoot, {mBinA, mFile1});
    Add(mProject, mBinA, {mBinB, mFile3, mFile2});
    const IProjectItemSelectionRef selection = Select({mFile1, mFile2});
    EXPECT_THROW(selection->AddItem(mFile1), exItemAlreadyInSelection);
    // AddItems accepts an item that is already listed, where AddItem throws, so file 1 now stands
    // in the selection twice.
    selection->AddItems({mBinB, mBinA, mFile1});
    EXPECT_EQ(GetTree(selection), "1 2 B() A(B() 3 2) 1");
    ProjectItemList items;
    // File 2 and bin B lie inside the selected A and drop out, while both entries of file 1 stay.
    IProjectItemContainerRef(selection)->GetTopLevelItems(items);
    EXPECT_EQ(GetTree(Select(items)), "A(B() 3 2) 1 1");
    // Only the first entry of file 1 goes. File 3 is not listed itself, it only lies in A, so
    // removing it changes nothing.
    selection->RemoveItem(mFile1);
    selection->RemoveItem(mFile3);
    EXPECT_EQ(GetTree(selection), "2 B() A(B() 3 2) 1");

    const auto byName = [](const IProjectItemRef& a, const IProjectItemRef& b) { return a->GetName() < b->GetName(); };
    IProjectItemSelectionRef sorted;
    const IProjectItemSelectionRef top = Select({mBinA, mFile1});
    // The last function decides whether the contents of bins are listed too. If so, they follow
    // their level: first 1 and A, then A's items as 2, 3 and B. The flag turns the order around.
    top->CreateSortedSelection(
        byName, false, [](const IProjectItemRef&) { return true; }, sorted);
    EXPECT_EQ(GetTree(sorted), "1 A(B() 3 2) 2 3 B()");
    top->CreateSortedSelection(
        byName, true, [](const IProjectItemRef&) { return false; }, sorted);
    EXPECT_EQ(GetTree(sorted), "A(B() 3 2) 1");

    const ProjectItemList clones = GetItems(top->Clone());
    EXPECT_EQ(GetTree(Select(clones)), "A(B() 3 2) 1");
    // The cloned bin has no parent, and the items in it are clones whose parent is the new bin.
    EXPECT_FALSE(clones[0]->GetParent() || clones[0] == mBinA);
    EXPECT_EQ(GetItems(clones[0])[0]->GetParent(), clones[0]);
}

TEST_F(ProjectItemTest, QueriesOfTheProjectRefuseWhatCannotBeDone)
{
    Add(mProject, mRoot, {mBinA});
    const IProjectItemContainerRef root(mRoot);
    // The value is a marker: an empty selection is refused without a reason and a granted query
    // writes none, so it must still be there afterwards.
    SInt32 whyNot = 77;
    EXPECT_FALSE(mProject->QueryAddItems(Select({}), root, whyNot) ||
                 mProject->QueryMoveItems(Select({}), root, whyNot) || mProject->QueryDeleteItems(Select({}), whyNot));
    EXPECT_TRUE(mProject->QueryAddItems(Select({mFile1}), root, whyNot) &&
                mProject->QueryMoveItems(Select({mBinA}), root, whyNot));
    EXPECT_TRUE(mProject->QueryDeleteItems(Select({mBinA}), whyNot) &&
                IProjectItemActionsRef(mBinA)->QueryRenameItem(u"A", whyNot));
    EXPECT_EQ(whyNot, 77);
    // One item that lies in no bin is enough to refuse the whole selection.
    EXPECT_FALSE(mProject->QueryDeleteItems(Select({mBinA, mFile1}), whyNot));
    EXPECT_EQ(whyNot, kCannotRemoveAProjectItemNotInAContainer);
    TestReports reports;
    EXPECT_FALSE(IProjectItemActionsRef(mBinA)->QueryRenameItem({}, whyNot));
}

}

TEST(ProjectItemMove, AFailureLeavesTheItemsAfterItInTheirPlaces)
{
    const StartedLibrary library;
    const CV::IProjectRef project = MakeProject();
    const CV::IProjectItemRef root = project->GetRootProjectItem(), inner = MakeBin("Inner");
    const CV::ProjectItemList bins{MakeBin("A"), MakeBin("B"), MakeBin("C"), MakeBin("D")};
    Add(project, root, bins);
    Add(project, bins[1], {inner});
    // A goes into Inner, then B is refused because Inner lies in it. B returns to the end of the
    // root first and A after it, which gives C, D, B, A. C was never reached and keeps its place
    // before D.
    EXPECT_THROW(Move(project, inner, {bins[0], bins[1], bins[2]}), CV::exCantAddItemToItemItContains);
    EXPECT_EQ(GetTree(root), "C() D() B(Inner()) A()");
}

TEST(ProjectItemSelectionIndex, FollowsWhatComesAndGoes)
{
    const StartedLibrary library;
    const CV::IProjectItemRef first = MakeBin("A"), second = MakeBin("B");
    const CV::IProjectItemSelectionRef selection = Select({first, first});
    // The selection now lists A, A, B. One removal leaves a single A, so adding A still throws;
    // only after the second can it be added again, this time behind B.
    selection->AddItem(second);
    selection->RemoveItem(first);
    EXPECT_THROW(selection->AddItem(first), CV::exItemAlreadyInSelection);
    selection->RemoveItem(first);
    selection->AddItem(first);
    EXPECT_THROW(selection->AddItem(second), CV::exItemAlreadyInSelection);
    EXPECT_EQ(GetTree(selection), "B() A()");
}
