#pragma once
#include "BinTreeItem.h"
#include <Core/Action.h>

namespace CV {

/// The two steps of which every edit of a host's tree is made. An item that undo brings back goes to the end of its
/// bin, or to its sorted place.
using TreeAddItemAction = CallAction<&BinTreeItem::AddItem, &BinTreeItem::RemoveItem>;
using TreeRemoveItemAction = CallAction<&BinTreeItem::RemoveItem, &BinTreeItem::InsertItem>;

/// Adds copies of the items of one tree to another. Bins with the same path become one; a plain item is always added,
/// under a name that is still free.
struct TreeMergeTreeAction {
    ITreeRef mSource;
    ITreeRef mTarget;
    bool mLocked;
    bool mPersistent;

    void Commit(const ITransactionRef& inTransaction) const { MergeItem(inTransaction, mSource->GetRootBin()); }
    void MergeItem(const ITransactionRef& inTransaction, const ITreeItemRef& inItem) const;
    UTF16String MakeUniqueName(const ITreeItemRef& inItem) const;
};

/// Moves items from the bins that they are in to another one. If one cannot go there, none moves.
struct TreeMoveItemsAction {
    TreeItemList mItems;
    IBinTreeItemRef mToBin;

    void Commit(const ITransactionRef& inTransaction) const;
};

/// Takes the selected items out of their bins and out of the selection. Undo does not select them again.
struct TreeRemoveSelectionItemsAction {
    ITreeItemSelectionRef mSelection;

    void Commit(const ITransactionRef& inTransaction) const;
};

}
