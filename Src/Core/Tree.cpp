/*
 * Implements a tree of items under one root bin, with a selection, saved to and loaded from a file
 * of its own. A tree becomes usable through Init, which the factory calls for a new one and
 * Serialize for a loaded one. Adding, merging, moving and removing the selection only create
 * actions, so nothing changes until those are executed; RemoveUnselectedItems works on the tree
 * directly.
 */
#include "TreeActions.h"
#include <Core/CreatableClass.h>
#include <Core/Serializer.h>
#include <UlvoFoundation/ClassFactory.h>

namespace CV {

// Saving and loading must use the same key, since the loader looks for the object by it.
static const ImmutableString kTreeKey = ImmutableString::CreateStatic("Tree");

/// A tree that a host keeps for purposes of its own: a root bin, one selection, and a file. The class factory makes it
/// bare, for a document to fill.
class Tree : public ITree, public ITreeEditor, public ISerializeable, public NodeWithNoChildren {
    ULVO_OBJECT(Tree, NodeWithNoChildren, ITree, ITreeEditor, ISerializeable, Tree)
public:
    static constexpr Guid kInterfaceID{"4E8D19A7-C263-4B90-A5F1-07B3E6D2C58A"};

    // Leaves the root bin and the selection null until Init.
    Tree() : NodeWithNoChildren("Tree") {}
    void Init(const ITreeItemRef& inRootBin);

    Result Save(const UTF16String& inFilePath) override;
    ITreeItemRef GetRootBin() const override { return mRootBin; }
    ITreeItemSelectionRef GetSelection() const override { return mSelection; }
    ITreeItemRef FindItem(const UTF16String& inTreePath) const override;

    IActionRef CreateAddItemAction(const ITreeItemRef& inItem, const IBinTreeItemRef& inTarget) override;
    IActionRef CreateMergeTreeAction(const ITreeRef& inSource, bool inPersistent, bool inLocked) override;
    UInt32 CanMoveItems(const TreeItemList& inItems, const IBinTreeItemRef& inTarget, bool inLockedToo) override;
    IActionRef CreateMoveItemsAction(const TreeItemList& inItems, const IBinTreeItemRef& inTarget) override;
    IActionRef CreateRemoveSelectionItemsAction() override;
    void RemoveUnselectedItems() override { RemoveUnselectedItem(mRootBin); }

    static constexpr StoredClass kStored{"Tree", kTreeClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    static void RemoveUnselectedItem(const ITreeItemRef& inItem);

    ITreeItemRef mRootBin;
    ITreeItemSelectionRef mSelection;
};
CV_CREATABLE_CLASS(Tree)

ITreeRef TreeFactory::CreateTree(const UTF16String& inRootName)
{
    const auto tree = MakeObject<Tree>();
    tree->Init(TreeItemFactory::CreateBinTreeItem(inRootName, {}, /*inPersistent=*/true, /*inLocked=*/false));
    return tree;
}

Result TreeFactory::LoadTree(const UTF16String& inFilePath, ITreeRef& ioTree)
{
    InterfaceRef<Tree> tree;
    const Result result = Serializer::LoadObject(inFilePath, kTreeKey, {}, tree);
    // On failure the caller's tree stays as it was.
    if (ResultSucceeded(result)) ioTree = tree;
    return result;
}

void Tree::Init(const ITreeItemRef& inRootBin)
{
    mRootBin = inRootBin;
    // The selection is not stored with the tree, so each Init makes a new one.
    mSelection = ITreeItemSelectionRef(Ulvo::CreateClassInstanceRef(kTreeItemSelectionClassID));
}

Result Tree::Save(const UTF16String& inFilePath)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    return Serializer::SaveObject(UlvoUnknownRef(this), kTreeKey, inFilePath, {}, /*inStepCount=*/0);
}

void Tree::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "Tree");
    Node::Serialize(ioPart);
    // Reading starts from an empty reference, so the members are set only by Init below.
    ITreeItemRef rootBin = ioPart.IsWriting() ? mRootBin : ITreeItemRef();
    ioPart.Object("RootBin", rootBin);
    // Writing ends here. The rest sets up a tree that has just been read.
    if (ioPart.IsWriting()) return;
    SetRootNode(this);
    Init(rootBin);
}

ITreeItemRef Tree::FindItem(const UTF16String& inTreePath) const
{
    const UTF16String rootPath = mRootBin->GetTreePath();
    if (inTreePath == rootPath) return mRootBin;
    // Null if the root item is not a bin, in which case only the root's own path can be found.
    const BinTreeItemRef rootBin(mRootBin);
    if (!rootBin || !inTreePath.starts_with(rootPath)) return {};
    // Passes on what follows the root path: with a root path of 5 characters, the text from index
    // 5.
    return rootBin->FindItem(std::u16string_view(inTreePath).substr(rootPath.size()));
}

IActionRef Tree::CreateAddItemAction(const ITreeItemRef& inItem, const IBinTreeItemRef& inTarget)
{
    QELCORE_REQUIRE(inItem != NULL);
    QELCORE_REQUIRE(inTarget != NULL);
    return CreateAction(TreeAddItemAction(BinTreeItemRef(inTarget), inItem));
}

IActionRef Tree::CreateMergeTreeAction(const ITreeRef& inSource, bool inPersistent, bool inLocked)
{
    QELCORE_REQUIRE(inSource != NULL);
    // Both trees must have the same root path, or the merge is refused.
    QELCORE_REQUIRE(inSource->GetRootBin()->GetTreePath() == GetRootBin()->GetTreePath());
    return CreateAction(TreeMergeTreeAction{inSource, this, inLocked, inPersistent});
}

UInt32 Tree::CanMoveItems(const TreeItemList& inItems, const IBinTreeItemRef& inTarget, bool inLockedToo)
{
    QELCORE_REQUIRE(inTarget != NULL);
    const ITreeItemRef target(inTarget);
    // inLockedToo lets locked items move but does not open a locked target, which is refused
    // first.
    if (target->IsLocked()) return kCanMove_Locked;
    // The first item that cannot move decides the answer for the whole list. An empty list gives
    // kCanMove_Yes.
    for (const ITreeItemRef& item : inItems) {
        if (item->GetParent() == target || item == target) return kCanMove_IsThere;
        // A bin cannot go into itself or anything below it, as that would cut it off from the
        // root.
        if (item->ContainsItem(target)) return kCanMove_TargetIsInside;
        if (item->IsLocked() && !inLockedToo) return kCanMove_Locked;
        if (!BinTreeItemRef(item) && target == mRootBin) return kCanMove_OnlyBinsInRoot;
    }
    return kCanMove_Yes;
}

IActionRef Tree::CreateMoveItemsAction(const TreeItemList& inItems, const IBinTreeItemRef& inTarget)
{
    QELCORE_REQUIRE(inTarget != NULL);
    // CanMoveItems is not asked here; a caller that needs its answer has to ask beforehand.
    return CreateAction(TreeMoveItemsAction{inItems, inTarget});
}

IActionRef Tree::CreateRemoveSelectionItemsAction()
{
    QELCORE_CONTRACT(mSelection, "inSelection != NULL", qelcore::config::kInputContractViolation);
    return CreateAction(TreeRemoveSelectionItemsAction{mSelection});
}

void Tree::RemoveUnselectedItem(const ITreeItemRef& inItem)
{
    // A selected item stays with all that it contains, selected or not.
    if (inItem->IsSelected()) return;
    if (const IBinTreeItemRef bin(inItem); bin) {
        // The items are listed first, because the calls below remove them from the bin.
        TreeItemList items;
        bin->GetItems(items);
        for (const ITreeItemRef& item : items) RemoveUnselectedItem(item);
        // Counted after the children were handled. A bin with a selected and an unselected item
        // loses one and stays; a bin with only unselected ones ends up empty and is removed too.
        if (bin->GetItemCount() > 0) return;
    }
    // The root bin has no parent, and stays.
    if (const BinTreeItemRef parent(inItem->GetParent()); parent) parent->RemoveItem(inItem);
}

}
