/*
 * Times one edit of a tree together with its undo, for a small and a large tree, to show whether
 * the cost depends on the size. LargeTree fills its sorted bin with one executed action for each
 * item. Each benchmark then runs an action on the tree's executor and undoes it at once, so that
 * every turn starts from the same tree.
 */
#include "Sizes.h"
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/ITree.h>
#include <CV/Corvel/Corvel.h>
#include <Corvel/TestLibrary.h>
#include <benchmark/benchmark.h>

using namespace CV;

namespace {

/// A tree with that many items in one sorted bin, and an empty bin beside it.
struct LargeTree {
    explicit LargeTree(SInt64 inItemCount)
    {
        // Set before the items are added, so that each of them goes into a bin that is already
        // sorted.
        mFull->SetSorted(true);
        for (SInt64 number = 0; number < inItemCount; ++number) Add(MakeItem(number), mFull);
        // The item is looked up by its path; with 100 items that is Root\Full\Take 50. The item
        // made here only lends its name.
        mMiddle = mTree->FindItem(u"Root\\Full\\" + MakeItem(inItemCount / 2)->GetName());
    }
    static ITreeItemRef MakeItem(SInt64 inNumber)
    {
        const UTF16String name = Ulvo::MakeString("Take " + std::to_string(inNumber));
        return TreeItemFactory::CreateDataTreeItem(name, {}, /*inPersistent=*/true, /*inLocked=*/false);
    }
    void Add(const ITreeItemRef& inItem, const IBinTreeItemRef& inBin) const
    {
        mExecutor->Execute(mEditor->CreateAddItemAction(inItem, inBin));
    }
    IBinTreeItemRef AddBin(const UTF16String& inName) const
    {
        const ITreeItemRef bin =
            TreeItemFactory::CreateBinTreeItem(inName, {}, /*inPersistent=*/true, /*inLocked=*/false);
        Add(bin, IBinTreeItemRef(mTree->GetRootBin()));
        return IBinTreeItemRef(bin);
    }

    StartedLibrary mLibrary;
    // The executor comes from an orphan item and not from the tree, yet all edits of the tree run
    // through it.
    const IExecutorRef mExecutor{OrphanItemFactory::CreateOrphanItem()};
    const ITreeRef mTree = TreeFactory::CreateTree(u"Root");
    const ITreeEditorRef mEditor{mTree};
    // AddBin uses the executor, the tree and the editor, so the bins must be declared after all
    // three.
    const IBinTreeItemRef mFull = AddBin(u"Full");
    const IBinTreeItemRef mEmpty = AddBin(u"Empty");
    ITreeItemRef mMiddle;
};

void MoveTreeItemAndUndo(benchmark::State& ioState)
{
    const LargeTree tree(ioState.range(0));
    for (auto _ : ioState) {
        tree.mExecutor->Execute(tree.mEditor->CreateMoveItemsAction({tree.mMiddle}, tree.mEmpty));
        tree.mExecutor->Undo();
    }
}
BENCHMARK(MoveTreeItemAndUndo)->Apply(Sizes<100, 100000>)->Unit(benchmark::kMicrosecond);

void MergeTenTreeItemsAndUndo(benchmark::State& ioState)
{
    const LargeTree tree(ioState.range(0));
    // Its items, Take 0 to Take 9 in a bin Full, have names that the target tree has too.
    const LargeTree source(10);
    for (auto _ : ioState) {
        tree.mExecutor->Execute(
            tree.mEditor->CreateMergeTreeAction(source.mTree, /*inPersistent=*/true, /*inLocked=*/false));
        tree.mExecutor->Undo();
    }
}
BENCHMARK(MergeTenTreeItemsAndUndo)->Apply(Sizes<100, 100000>)->Unit(benchmark::kMicrosecond);

}
