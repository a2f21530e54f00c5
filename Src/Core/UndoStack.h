#pragma once
#include <CV/Core/IExecutor.h>
#include <Core/Transaction.h>
#include <UlvoFoundation/Object.h>
#include <list>

namespace CV {

// The history of one document: what was executed, oldest first, divided into what can be undone and what can be redone.
// It belongs to the main thread. Once an item is made, recording it and moving it between the two halves can't fail.
class UndoStack : public IUndoStack {
    ULVO_OBJECT(UndoStack, IUndoStack, UndoStack)
public:
    static constexpr Guid kInterfaceID{"9C0E8C35-7D0B-4E0F-93CB-53E4C4E9A8F1"};
    struct Item {
        TransactionRef transaction;
        /// Whether the edit needed the data lock. Its undo and its redo then need it too.
        bool needsDataLock = false;
        UlvoUnknownRef undoInfo; // the caller's; may be empty
    };
    using ItemList = std::list<Item>;

    UndoStack();
    /// Adds an edit. Drops what could be redone, and the oldest items beyond the depth.
    void Push(ItemList&& inItem);
    /// Notes that the last inCount items were undone.
    void Back(UInt32 inCount);
    void Forward(UInt32 inCount);
    /// The offset 0 names the next item to undo. From there the list leads on to what was executed later.
    ItemList::const_iterator GetNextUndaobleItem(UInt32 inOffset) const;
    ItemList::const_iterator GetNextRedoableItem(UInt32 inOffset) const;

    bool CanGoBack() override { return !mUndoable.empty(); }
    SInt32 GetUndoableItemCount() override { return static_cast<SInt32>(mUndoable.size()); }
    bool CanGoForward() override { return !mRedoable.empty(); }
    SInt32 GetRedoableItemCount() override { return static_cast<SInt32>(mRedoable.size()); }
    void Clear() override;
    void ClearRedoableItems() override { mRedoable.clear(); }
    void SetMaxUndoDepth(UInt32 inDepth) override { mMaxUndoDepth = inDepth; }
    UInt32 GetMaxUndoDepth() override { return mMaxUndoDepth; }
    std::vector<UlvoUnknownRef> GetUndoInfos() override;
    SInt32 GetCurrentIndex() override { return CanGoForward() ? GetUndoableItemCount() : -1; }

private:
    ItemList mUndoable; // the last is the next to undo
    ItemList mRedoable; // the first is the next to redo
    UInt32 mMaxUndoDepth = 32;
};
using UndoStackRef = InterfaceRef<UndoStack>;

}
