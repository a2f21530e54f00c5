/*
 * Exercises the bin tree: finding items by path, adding, moving, renaming, sorting, merging,
 * selecting and removing them, and saving and loading the whole. The fixture starts each test with
 * A(x B(y)) below the root, built through the same executor that runs later edits, so one Undo
 * takes back just the last of them. Many tests compare the text that Describe makes of the tree,
 * which shows order and nesting at once. Several tests of failing edits also check that the tree,
 * or the caller's variable, is as it was.
 */
#include <CV/Core/ISerializeable.h>
#include <CV/Core/ITree.h>
#include <Core/TestMemory.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/TestFolder.h>
#include <algorithm>
#include <cstring>
#include <qelcore/String.h>
#include <qelcore/TestReports.h>
#include <random>

using namespace CV;

namespace {

// Gives only the direct contents, in the order the bin keeps them; Describe goes deeper by calling
// itself for each bin it meets.
TreeItemList ItemsOf(const ITreeItemRef& inBin)
{
    TreeItemList items;
    IBinTreeItemRef(inBin)->GetItems(items);
    return items;
}

/// "a B(c d)": the names of all that is in a bin.
std::string Describe(const ITreeItemRef& inBin)
{
    std::string text;
    for (const ITreeItemRef& item : ItemsOf(inBin)) {
        // Checked at every level, so each use of Describe also proves that the links up to the
        // parents agree with the lists going down.
        EXPECT_EQ(item->GetParent(), inBin);
        text += (text.empty() ? "" : " ") + Ulvo::MakeStdString(item->GetName());
        if (item->GetType() == kTreeItemType_Bin) text += '(' + Describe(item) + ')';
    }
    return text;
}

struct TreeTest : testing::Test {
    static ITreeItemRef Item(const UTF16String& inName, bool inPersistent = true, bool inLocked = false)
    {
        return TreeItemFactory::CreateDataTreeItem(inName, {}, inPersistent, inLocked);
    }
    static ITreeItemRef Bin(const UTF16String& inName, bool inLocked = false)
    {
        return TreeItemFactory::CreateBinTreeItem(inName, {}, /*inPersistent=*/true, inLocked);
    }
    // Runs the edit at once and hands the item back, so calls can be nested: Add(Item, Add(Bin,
    // mA)) fills a bin that has just been added.
    ITreeItemRef Add(const ITreeItemRef& inItem, const ITreeItemRef& inBin)
    {
        mExecutor->Execute(mEditor->CreateAddItemAction(inItem, IBinTreeItemRef(inBin)));
        return inItem;
    }
    // Only creates the action. The caller executes it, because some tests expect the execution to
    // throw.
    IActionRef Move(const TreeItemList& inItems, const ITreeItemRef& inBin)
    {
        return mEditor->CreateMoveItemsAction(inItems, IBinTreeItemRef(inBin));
    }

    // Members are initialised from top to bottom, and the order matters: the library starts first,
    // the editor needs the tree, and each Add needs the executor, the editor and the bin above it.
    const StartedLibrary mLibrary;
    const IExecutorRef mExecutor{OrphanItemFactory::CreateOrphanItem()};
    const ITreeRef mTree = TreeFactory::CreateTree(u"Root");
    const ITreeEditorRef mEditor{mTree};
    const ITreeItemRef mRoot = mTree->GetRootBin();
    const ITreeItemRef mA = Add(Bin(u"A"), mRoot);
    const ITreeItemRef mX = Add(Item(u"x"), mA);
    const ITreeItemRef mB = Add(Bin(u"B"), mA);
    const ITreeItemRef mY = Add(Item(u"y"), mB);
};

TEST_F(TreeTest, FindsTheFirstItemWithExactlyThatPath)
{
    Add(Item(u"x"), mA);
    // A second B after the first, holding only z. To find Root\A\B\z the search must go on after
    // the first B has failed to match.
    const ITreeItemRef inSecondB = Add(Item(u"z"), Add(Bin(u"B"), mA));
    // This name contains the separator, so the item has the same path as y in B. As B comes
    // earlier in A, y must be the one found.
    Add(Item(u"B\\y"), mA);
    const ITreeItemRef withSeparator = Add(Item(u"w"), Add(Bin(u"C\\D"), mA));

    const std::pair<UTF16String, ITreeItemRef> cases[] = {{u"Root\\", mRoot},
                                                          {u"Root\\A\\", mA},
                                                          {u"Root\\A\\x", mX},
                                                          {u"Root\\A\\B\\y", mY},
                                                          {u"Root\\A\\B\\z", inSecondB},
                                                          {u"Root\\A\\C\\D\\w", withSeparator},
                                                          {u"Root\\A", {}},
                                                          {u"root\\A\\x", {}},
                                                          {u"Root\\A\\X", {}},
                                                          {u"Root\\A\\x\\", {}},
                                                          {u"", {}}};
    for (const auto& [path, item] : cases) {
        EXPECT_EQ(mTree->FindItem(path), item) << Ulvo::MakeStdString(path);
        // A path that finds an item must also be the path that the item gives for itself.
        EXPECT_TRUE(!item || item->GetTreePath() == path) << Ulvo::MakeStdString(path);
    }

    // Renaming a bin changes the paths of its contents, and undoing it must bring the old ones
    // back.
    mExecutor->Execute(mB->CreateSetNameAction(u"E"));
    EXPECT_EQ(mTree->FindItem(u"Root\\A\\E\\y"), mY);
    mExecutor->Undo();
    EXPECT_EQ(mTree->FindItem(u"Root\\A\\B\\y"), mY);
}

TEST_F(TreeTest, NoEditPutsAnItemInTwoBinsOrABinInsideItself)
{
    const ITreeItemRef other = Add(Bin(u"C"), mRoot);
    const ITreeItemRef free = Bin(u"Free");
    EXPECT_THROW(Add(free, free), exCantAddItemToItemItContains);
    EXPECT_THROW(Add(mRoot, mB), exCantAddItemToItemItContains);
    // A already holds y by way of B, which is refused as containment; the unrelated bin C gets the
    // other exception, because y has a place already.
    EXPECT_THROW(Add(mY, mA), exCantAddItemToItemItContains);
    EXPECT_THROW(Add(mY, other), exCantAddItemAlreadyInContainer);
    EXPECT_THROW(mExecutor->Execute(Move({mA}, mB)), exCantAddItemToItemItContains);
    EXPECT_THROW(mExecutor->Execute(Move({other}, other)), exCantAddItemToItemItContains);
    TestReports reports;
    // x is already in A, so the whole move fails. The description below shows that y, though first
    // in the list, has stayed in B.
    EXPECT_THROW(mExecutor->Execute(Move({mY, mX}, mA)), qelcore::config::Error);
    EXPECT_EQ(Describe(mRoot), "A(x B(y)) C()");
}

TEST_F(TreeTest, TellsWhyItemsCannotMove)
{
    const ITreeItemRef locked = Add(Item(u"l", /*inPersistent=*/true, /*inLocked=*/true), mB);
    const auto canMove = [&](const TreeItemList& inItems, const ITreeItemRef& inBin, bool inLockedToo = false) {
        return mEditor->CanMoveItems(inItems, IBinTreeItemRef(inBin), inLockedToo);
    };
    EXPECT_EQ(canMove({}, mA), kCanMove_Yes);
    // The target is looked at even when there is nothing to move.
    EXPECT_EQ(canMove({}, Bin(u"L", /*inLocked=*/true)), kCanMove_Locked);
    // One item that is already in the target decides for all: y could move, but x is there.
    EXPECT_EQ(canMove({mY, mX}, mA), kCanMove_IsThere);
    // Moving A into itself counts as being there; only a target further down, as in the next case,
    // counts as inside.
    EXPECT_EQ(canMove({mA}, mA), kCanMove_IsThere);
    EXPECT_EQ(canMove({mA}, mB), kCanMove_TargetIsInside);
    EXPECT_EQ(canMove({locked}, mA), kCanMove_Locked);
    EXPECT_EQ(canMove({locked}, mA, /*inLockedToo=*/true), kCanMove_Yes);
    // A data item may not move to the root, but a bin may.
    EXPECT_EQ(canMove({mY}, mRoot), kCanMove_OnlyBinsInRoot);
    EXPECT_EQ(canMove({mB}, mRoot), kCanMove_Yes);
}

TEST_F(TreeTest, AMoveIsWholeAndItsUndoPutsItemsAtTheEnd)
{
    IBinTreeItemRef(mA)->SetSorted(true);
    // The move is tried with memory running short, and Describe tells whether the tree is either
    // unchanged or fully changed.
    ExpectWholeOrNotAtAll(
        mExecutor, [&] { return Move({mX}, mB); }, [&] { return Describe(mRoot); });
    EXPECT_EQ(Describe(mRoot), "A(B(y x))");
    // Sorting is off before the undo, so the place that x gets is the undo's own doing: after B,
    // though the fixture had put x first.
    IBinTreeItemRef(mA)->SetSorted(false);
    mExecutor->Undo();
    EXPECT_EQ(Describe(mRoot), "A(B(y) x)");
}

TEST_F(TreeTest, AnItemIsRenamedWhollyOrNotAtAllWhileMemoryStaysShort)
{
    // Gives x a long name first, so that a failed rename has a long old name to preserve.
    mExecutor->Execute(mX->CreateSetNameAction(u"a name that needs memory"));
    ExpectWholeOrNotAtAll(
        mExecutor, [&] { return mX->CreateSetNameAction(u"another name, which needs more of it"); },
        [&] { return Describe(mRoot); }, Shortage::kLasting);
}

TEST_F(TreeTest, ASortedBinPutsAnItemBeforeTheFirstThatItPrecedesWhateverWasRenamed)
{
    // The order a sorted bin is expected to use: by type, then by name without regard to case, so
    // a and A are equal.
    const auto precedes = [](const ITreeItemRef& inItem, const ITreeItemRef& inOther) {
        return std::pair(inItem->GetType(), qelcore::utility::FoldCase(inItem->GetName())) <
               std::pair(inOther->GetType(), qelcore::utility::FoldCase(inOther->GetName()));
    };
    const ITreeItemRef bin = Add(Bin(u"Sorted"), mRoot);
    IBinTreeItemRef(bin)->SetSorted(true);
    // A fixed seed repeats the same edits on each run, so a failing round number can be
    // reproduced.
    std::mt19937 random(1);
    TreeItemList expected;
    for (int round = 0; round < 3000; ++round) {
        const UTF16String name(1, u"aAbBcd"[random() % 6]);
        // Of twelve values, 0 adds a bin, 1 to 4 add a data item, 5 to 9 move one out, 10 renames
        // and 11 sorts again.
        const unsigned edit = random() % 12;
        if (edit < 5 || expected.empty()) {
            const ITreeItemRef item = Add(edit == 0 ? Bin(name) : Item(name), bin);
            // Renames leave items where they are, so the list need not be in order and a binary
            // search could find another place. With d, a in the bin, b goes before d. An item
            // equal to others goes after them.
            const auto isLater = [&](const ITreeItemRef& inOther) { return precedes(item, inOther); };
            // An empty list has taken the branch above, so the remainder is never by zero. The
            // iterator stays in scope for the branches that follow.
            expected.insert(std::ranges::find_if(expected, isLater), item);
        } else if (const auto item = expected.begin() + random() % expected.size(); edit < 10) {
            mExecutor->Execute(Move({*item}, mB));
            expected.erase(item);
        } else if (edit == 10) {
            mExecutor->Execute((*item)->CreateSetNameAction(name));
        } else {
            // Setting the flag again sorts the bin anew, and equal items must keep their order,
            // hence the stable sort.
            IBinTreeItemRef(bin)->SetSorted(true);
            std::ranges::stable_sort(expected, precedes);
        }
        ASSERT_EQ(ItemsOf(bin), expected) << "round " << round;
    }
}

TEST_F(TreeTest, AMergeJoinsBinsAndAddsCopiesUnderFreeNames)
{
    const ITreeRef source = TreeFactory::CreateTree(u"Root");
    const ITreeItemRef sourceA = Add(Bin(u"A"), source->GetRootBin());
    Add(Item(u"x"), sourceA);
    Add(Item(u"x"), sourceA);
    Add(Item(u"z"), Add(Bin(u"C"), source->GetRootBin()));

    // A exists in both trees and is joined, while C is new. The first x finds its name taken and
    // becomes x_1; the second then becomes x_2.
    mExecutor->Execute(mEditor->CreateMergeTreeAction(source, /*inPersistent=*/false, /*inLocked=*/true));
    EXPECT_EQ(Describe(mRoot), "A(x B(y) x_1 x_2) C(z)");
    EXPECT_EQ(Describe(source->GetRootBin()), "A(x x) C(z)");
    for (const char16_t* const path : {u"Root\\A\\x_1", u"Root\\C\\", u"Root\\C\\z"}) {
        EXPECT_TRUE(mTree->FindItem(path)->IsLocked());
        EXPECT_FALSE(mTree->FindItem(path)->IsPersistent());
    }
    // The flags given to the merge apply to what it adds, not to a bin that was there before.
    EXPECT_FALSE(mA->IsLocked());
    mExecutor->Undo();
    EXPECT_EQ(Describe(mRoot), "A(x B(y))");

    TestReports reports;
    // Trees whose roots differ in name are refused when the action is created, before anything is
    // executed.
    EXPECT_THROW(mEditor->CreateMergeTreeAction(TreeFactory::CreateTree(u"Other"), true, false),
                 qelcore::config::Error);
}

TEST_F(TreeTest, RemovedItemsLeaveTheSelectionForGoodUnlessTheEditFails)
{
    const ITreeItemSelectionRef selection = mTree->GetSelection();
    for (const ITreeItemRef& item : {mB, mY, mRoot}) selection->AddItem(item);
    EXPECT_THROW(selection->AddItem(mY), exCantAddItemAlreadyInContainer);
    EXPECT_THROW(selection->RemoveItem(mX), exCantDeleteItemNotInContainer);

    TestReports reports;
    // The root cannot be removed, so the edit fails as a whole and the selection keeps all three
    // items in their order.
    EXPECT_THROW(mExecutor->Execute(mEditor->CreateRemoveSelectionItemsAction()), Ulvo::NullInterfaceException);
    TreeItemList selected;
    selection->GetItems(selected);
    EXPECT_EQ(selected, (TreeItemList{mB, mY, mRoot}));

    selection->RemoveItem(mRoot);
    // y is selected itself and also lies in the selected B; the edit must cope with both.
    mExecutor->Execute(mEditor->CreateRemoveSelectionItemsAction());
    EXPECT_EQ(Describe(mRoot), "A(x)");
    mExecutor->Undo();
    EXPECT_EQ(Describe(mRoot), "A(x B(y))");
    // The undo restores the items but not their selection.
    EXPECT_EQ(selection->GetItemCount(), 0);
    EXPECT_FALSE(mY->IsSelected());
}

TEST_F(TreeTest, RemovingUnselectedItemsKeepsWhatIsSelectedWithItsBinsAndContents)
{
    Add(Item(u"z"), Add(Bin(u"C"), mRoot));
    mTree->GetSelection()->AddItem(mB);
    // A stays because it holds the selected B, and y because it lies in B; x and C go.
    mEditor->RemoveUnselectedItems();
    EXPECT_EQ(Describe(mRoot), "A(B(y))");
    mTree->GetSelection()->Clear();
    mEditor->RemoveUnselectedItems();
    EXPECT_EQ(Describe(mRoot), "");
}

TEST_F(TreeTest, AnItemThatOutlivesItsBinHasNoParent)
{
    // The clone is a temporary that is gone after this line, leaving the item without a bin; its
    // path is then just its name.
    const ITreeItemRef item = ItemsOf(mB->Clone()).at(0);
    EXPECT_FALSE(item->GetParent());
    EXPECT_EQ(item->GetTreePath(), u"y");
}

TEST_F(TreeTest, AFileKeepsThePersistentItemsInTheirOrder)
{
    const ISerializeableRef data(Ulvo::CreateClassInstanceRef(kVideoSettingsClassID));
    Add(Item(u"passing", /*inPersistent=*/false), mB);
    Add(TreeItemFactory::CreateDataTreeItem(u"z", data, /*inPersistent=*/true, /*inLocked=*/true), mB);
    IBinTreeItemRef(mB)->SetSorted(true);
    IBinTreeItemRef(mB)->SetExpanded(true);
    // Renamed after sorting, so the bin holds zz before z. The file must keep this order and not
    // sort it on loading.
    mExecutor->Execute(mY->CreateSetNameAction(u"zz"));
    mTree->GetSelection()->AddItem(mX);
    const TestFolder folder;
    ASSERT_TRUE(ResultSucceeded(mTree->Save(folder.GetPath("tree"))));

    ITreeRef tree;
    ASSERT_TRUE(ResultSucceeded(TreeFactory::LoadTree(folder.GetPath("tree"), tree)));
    const ITreeItemRef bin = tree->FindItem(u"Root\\A\\B\\");
    EXPECT_TRUE(IBinTreeItemRef(bin)->IsExpanded());
    EXPECT_TRUE(tree->FindItem(u"Root\\A\\B\\z")->IsLocked());
    EXPECT_TRUE(IVideoSettingsRef(tree->FindItem(u"Root\\A\\B\\z")->GetData()));
    EXPECT_FALSE(tree->FindItem(u"Root\\A\\x")->IsSelected());
    // The sorted flag was loaded too: a goes to the front, while zz and z stay as they were.
    Add(Item(u"a"), bin);
    EXPECT_EQ(Describe(tree->GetRootBin()), "A(x B(a zz z))");
}

TEST_F(TreeTest, ADamagedFileLeavesTheCallersTreeAlone)
{
    const TestFolder folder;
    ASSERT_TRUE(ResultSucceeded(mTree->Save(folder.GetPath("tree"))));
    // The objects are numbered as they are met: the tree, the root bin, A, x, B, y.
    const struct {
        // Reference 6 is y's place in B. Pointing it at 5 puts B into itself, 2 makes a loop
        // through the root, 4 puts x into two bins and 1 names the tree, which is no item.
        // Changing 1 to 2 offers a bin where a tree is expected.
        const char *mFind, *mReplace;
        Result mResult;
    } cases[] = {
        {"ObjectRef=\"6\"", "ObjectRef=\"5\"", kResult_DocumentUnreadable},
        {"ObjectRef=\"6\"", "ObjectRef=\"2\"", kResult_DocumentUnreadable},
        {"ObjectRef=\"6\"", "ObjectRef=\"4\"", kResult_DocumentUnreadable},
        {"ObjectRef=\"6\"", "ObjectRef=\"1\"", kResult_DocumentUnreadable},
        {"ObjectRef=\"1\"", "ObjectRef=\"2\"", kResult_InterfaceNotSupported},
        {"<TreeItemBase Version=\"4\"", "<TreeItemBase Version=\"0\"", kResult_ObjectVersionTooOld},
    };
    TestReports reports;
    for (const auto& [find, replace, result] : cases) {
        std::string text = folder.Read("tree");
        // Changes the first match only. If the file no longer held the text, replace would throw,
        // so a case cannot pass on an undamaged file.
        text.replace(text.find(find), std::strlen(find), replace);
        ITreeRef tree = mTree;
        EXPECT_EQ(TreeFactory::LoadTree(folder.Write("damaged", text), tree), result) << replace;
        EXPECT_EQ(tree, mTree);
    }
}

}
