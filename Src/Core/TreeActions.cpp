#include "TreeActions.h"
#include <qelcore/String.h>

namespace CV {

void TreeMergeTreeAction::MergeItem(const ITransactionRef& inTransaction, const ITreeItemRef& inItem) const
{
    const IBinTreeItemRef bin(inItem);
    if (bin && mTarget->FindItem(inItem->GetTreePath())) {
        TreeItemList items;
        bin->GetItems(items);
        for (const ITreeItemRef& item : items) MergeItem(inTransaction, item);
        return;
    }

    const IBinTreeItemRef targetBin(mTarget->FindItem(inItem->GetParent()->GetTreePath()));
    const TreeItemBaseRef copy = GetTreeItemBase(inItem->Clone());
    if (const BinTreeItemRef binCopy(copy); binCopy) {
        binCopy->SetPersistentRecursively(mPersistent);
        binCopy->SetLockedRecursively(mLocked);
    } else {
        copy->SetName(MakeUniqueName(inItem));
        copy->SetPersistent(mPersistent);
        copy->SetLocked(mLocked);
    }
    ITreeEditorRef(mTarget)->CreateAddItemAction(copy, targetBin)->Commit(inTransaction);
}

UTF16String TreeMergeTreeAction::MakeUniqueName(const ITreeItemRef& inItem) const
{
    const UTF16String binPath = inItem->GetParent()->GetTreePath();
    UTF16String name = inItem->GetName();
    for (UInt32 counter = 1; mTarget->FindItem(binPath + name); ++counter)
        name = inItem->GetName() + u'_' + qelcore::utility::NumberToString(counter);
    return name;
}

static BinTreeItemRef GetParentBin(const ITreeItemRef& inItem)
{
    const ITreeItemRef parentBin = inItem->GetParent();
    QELCORE_ASSERT(parentBin->GetType() == kTreeItemType_Bin, "An item lies in something that is no bin.");
    return BinTreeItemRef(parentBin);
}

static void MoveItem(const ITransactionRef& inTransaction, const ITreeItemRef& inItem, const BinTreeItemRef& inFromBin,
                     const BinTreeItemRef& inToBin)
{
    QELCORE_REQUIRE(inToBin != inFromBin);
    TreeRemoveItemAction(inFromBin, inItem).Commit(inTransaction);
    TreeAddItemAction(inToBin, inItem).Commit(inTransaction);
}

void TreeMoveItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const ITreeItemRef& item : mItems) MoveItem(inTransaction, item, GetParentBin(item), BinTreeItemRef(mToBin));
}

void TreeRemoveSelectionItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    TreeItemList items;
    mSelection->GetItems(items);
    for (const ITreeItemRef& item : items) TreeRemoveItemAction(GetParentBin(item), item).Commit(inTransaction);
    // Last, since this is no step: an edit that fails leaves the selection as it was.
    mSelection->Clear();
}

}
