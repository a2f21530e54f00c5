/*
 * Carries out the edits that the DVD menu actions describe. DVDMenuEdit holds a description; its
 * Commit copies it into a ChangeDVDMenu step, which the transaction then does and undoes. Each run
 * looks up the target again by sequence, menu and item index, and does nothing if it is not found.
 */
#include "DVDMenuChange.h"
#include <CV/DVD/IDVDLayoutTree.h>
#include <Core/Action.h>

namespace CV {
namespace {

// The weak reference keeps an undo history from holding a sequence that is otherwise gone.
struct ChangeDVDMenu {
    Ulvo::WeakReference mSequenceWeakReference;
    DVDMenuChange mChange;

    void Do() { Run(mChange.mDo); }
    void Undo()
    {
        if (!mChange.mSelectsOnUndo) return Run(mChange.mUndo);
        Run([this](const DVDMenuTarget& inTarget) { UndoWhileSelected(inTarget); });
    }

    void Run(const DVDMenuChange::Call& inCall) const
    {
        const ISequenceRef sequence(mSequenceWeakReference.Get());
        if (mChange.mPlace.mNeeds == DVDMenuPlace::kText)
            QELCORE_ASSERT(sequence != NULL, "The sequence of an edited DVD menu is gone.");
        const std::optional<DVDMenuTarget> target = mChange.mPlace.Find(sequence);
        if (!target) return;
        // An empty call is skipped, but an edit of an item still sends its message.
        if (inCall) inCall(*target);
        if (target->mItem) SendDVDLayoutTreeChangedMessage(sequence, target->mMenu);
    }

    void UndoWhileSelected(const DVDMenuTarget& inTarget) const
    {
        const IDVDMenuInfoRef menuInfo = inTarget.mMenu->GetMenuInfo();
        const IDVDMenuItemRef selected = menuInfo->GetSelectedItem();
        // The undo call may work on the selection, so the item is selected first; the former
        // selection, or none, is put back after it.
        menuInfo->SelectItem(inTarget.mItem);
        mChange.mUndo(inTarget);
        if (selected) menuInfo->SelectItem(selected);
        else menuInfo->DeselectItem(inTarget.mItem);
    }
};

}

std::optional<DVDMenuTarget> DVDMenuPlace::Find(const ISequenceRef& inSequence) const
{
    if (!inSequence) return {};
    const IDVDLayoutTreeRef dvdLayoutTree = inSequence->GetDVDLayoutTree();
    QELCORE_ASSERT(dvdLayoutTree != NULL, "The sequence has no DVD layout.");
    if (!dvdLayoutTree) return {};

    const IDVDMenuRef dvdMenu = dvdLayoutTree->GetMenu(mMenuIndex, mMenuType);
    QELCORE_ASSERT(dvdMenu != NULL, "The DVD layout has no such menu.");
    if (!dvdMenu) return {};
    if (mNeeds == kMenu) return DVDMenuTarget{dvdMenu, {}, {}};

    const IDVDMenuItemRef dvdMenuItem = dvdMenu->GetMenuItem(mItemIndex);
    QELCORE_ASSERT(dvdMenuItem != NULL, "The DVD menu has no such item.");
    if (!dvdMenuItem) return {};
    if (mNeeds == kItem) return DVDMenuTarget{dvdMenu, dvdMenuItem, {}};

    const IDVDTextItemRef dvdTextItem(dvdMenuItem);
    const IDVDButtonRef dvdButton(dvdMenuItem);
    QELCORE_ASSERT((dvdTextItem != NULL) || (dvdButton != NULL), "The item of the DVD menu has no text.");
    const IDVDMenuItemInfoRef info = dvdMenuItem->GetMenuItemInfo();
    // The info is queried for the interface that suits the item. It may be empty, and the target
    // is returned all the same.
    if (dvdTextItem) return DVDMenuTarget{dvdMenu, dvdMenuItem, IDVDTextItemInfoRef(info)};
    if (dvdButton) return DVDMenuTarget{dvdMenu, dvdMenuItem, IDVDButtonInfoRef(info)};
    return {};
}

DVDMenuEdit::DVDMenuEdit(const ISequenceRef& inSequence, DVDMenuChange inChange)
    : mSequence(inSequence), mChange(std::make_shared<const DVDMenuChange>(std::move(inChange)))
{
    if (mChange->mPlace.mNeeds == DVDMenuPlace::kText)
        QELCORE_ASSERT(mSequence != NULL, "An edit of a DVD menu's text needs a sequence.");
}

void DVDMenuEdit::Commit(const ITransactionRef& inTransaction) const
{
    if (!mChange) return;
    // The step gets its own copy, since the shared description is const: what mAtCommit adds
    // belongs to this commit alone.
    ChangeDVDMenu step{Ulvo::WeakReference(mSequence), *mChange};
    if (mChange->mAtCommit)
        if (const auto target = mChange->mPlace.Find(mSequence)) mChange->mAtCommit(*target, step.mChange);
    AddStep(inTransaction, std::move(step));
}

}
