/*
 * Runs actions on the model and keeps what is needed to undo them. Execute has a handler fill a
 * transaction and then pushes it on an undo stack; Undo and Redo collect the steps of several
 * transactions and run them as one change. These go through ChangeModel, with the data lock held
 * if an action needs it, and mBusy keeps one from starting inside another. The overloads without a
 * stack use the executor's own.
 */
#include "DataLock.h"
#include "ExecutorHandlers.h"
#include "ReentrantGuard.h"
#include "UndoStack.h"
#include <CV/Core/ChangeMessage.h>
#include <CV/Corvel/Corvel.h>
#include <Core/ChangeModel.h>
#include <Core/Executor.h>
#include <Core/MessagePool.h>
#include <new>
#include <optional>
#include <qelcore/Threads.h>

namespace CV {

namespace {
using qelcore::threads::IsMainThread;

// Several items of a history, oldest first, that are undone or redone as one. Their steps live on when the stack drops
// the items meanwhile.
struct ItemRun {
    // Has to live as long as steps, which is filled with pointers taken from these transactions.
    std::vector<TransactionRef> transactions;
    StepList steps;
    bool needsDataLock = false;

    // inItem is the oldest item, and inCount of them must follow from there. Items with steps 1, 2
    // and 3 give the list 1, 2, 3. One item that needs the data lock is enough for the whole run
    // to need it.
    void Add(UndoStack::ItemList::const_iterator inItem, UInt32 inCount)
    {
        for (; inCount > 0; --inCount, ++inItem) {
            transactions.push_back(inItem->transaction);
            for (const auto& step : inItem->transaction->GetSteps()) steps.push_back(step.Get());
            needsDataLock |= inItem->needsDataLock;
        }
    }
};

// Accepts only stacks of the class UndoStack, as the code here uses more than IUndoStackRef
// offers.
UndoStackRef GetUndoStackClass(const IUndoStackRef& inUndoStack)
{
    const UndoStackRef undoStack(inUndoStack);
    QELCORE_REQUIRE(undoStack != NULL);
    return undoStack;
}
}

InterfaceRef<Executor> Executor::Create() { return MakeObject<Executor>(); }

Executor::Executor()
    : Node("Executor"), mUndoStack(MakeObject<UndoStack>()), mChangeIndex(this), mDataLock(MakeObject<DataLock>())
{
    mChangeIndex = MakeObject<ExecutorChangeIndex>();
}

// An executor must not go away while one of its changes runs.
Executor::~Executor() { QELCORE_ASSERT(!mBusy); }

Result Executor::Execute(const IActionRef& inAction, const UlvoUnknownRef& inUndoInfo, const IUndoStackRef& inUndoStack)
{
    QELCORE_REQUIRE(inAction != NULL);
    QELCORE_REQUIRE(inUndoStack != NULL);
    QELCORE_ASSERT(IsMainThread());
    const UndoStackRef undoStack = GetUndoStackClass(inUndoStack);
    try {
        const bool needsDataLock = !inAction->NeedsNoDataLock();
        // Held until the function ends, so ChangeModel below gets no lock to take. With a null
        // reference there is none to hold.
        const DataLockHolder dataLock(needsDataLock ? mDataLock : DataLockRef());
        const ReentrantGuard guard(mBusy);
        const auto change = [&] {
            const TransactionRef transaction = Transaction::Create();
            UndoStack::ItemList item{// The record is made first, so that a change that was made is always recorded.
                                     {transaction, needsDataLock, inUndoInfo}};
            // If the handler throws, Push is not reached and the history stays as it was.
            RunHandler(ExecuteHandler(inAction, transaction, mChangeIndex));
            undoStack->Push(std::move(item));
        };
        ChangeModel({}, change, Delivery::kAtOnce);
    } catch (const std::bad_alloc&) {
        // Only lack of memory becomes a result. Other exceptions, such as one for a call from
        // inside another change, go on to the caller.
        return Ulvo::kResult_OutOfMemory;
    }
    return kResult_Success;
}

Result Executor::ExecuteWithoutUndo(const IActionRef& inAction, bool inNotify, bool inQuiet)
{
    QELCORE_REQUIRE(inAction != NULL);
    try {
        const DataLockHolder dataLock(inAction->NeedsNoDataLock() ? DataLockRef() : mDataLock);
        std::optional<ReentrantGuard> guard;
        // Without inNotify there is no guard, so this can also be called while another change
        // runs.
        if (inNotify) guard.emplace(mBusy);
        // Comes after the data lock. Taking them the other way round in one place could leave two
        // threads waiting for each other.
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        MessagePool pool(inQuiet);
        // Nothing else keeps this transaction, so the change cannot be undone from a history.
        RunHandler(ExecuteHandler(inAction, Transaction::Create()));
        // Sent while the Corvel lock is still held. Without inNotify nothing is broadcast from
        // here.
        if (inNotify) pool.BroadcastMessages();
    } catch (const exIllegalReentrancy&) {
        return Ulvo::kResult_Failure;
    } catch (const std::bad_alloc&) {
        return Ulvo::kResult_OutOfMemory;
    }
    return kResult_Success;
}

void Executor::Undo(UInt32 inCount, const IUndoStackRef& inUndoStack)
{
    QELCORE_REQUIRE(inUndoStack != NULL);
    QELCORE_ASSERT(IsMainThread());
    const UndoStackRef undoStack = GetUndoStackClass(inUndoStack);
    const ReentrantGuard guard(mBusy);
    ItemRun run;
    {
        // Given up at the end of this block, before ChangeModel gets the data lock, which keeps
        // the order of ExecuteWithoutUndo.
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        if (inCount > GetUndoableActionCount(inUndoStack)) throw exExecutorCantGoBack();
        // Index 0 is the newest item, so inCount - 1 is the oldest of the run. With A, B, C, D and
        // a count of 3, index 2 is B, and the run is B, C, D.
        if (inCount > 0) run.Add(undoStack->GetNextUndaobleItem(inCount - 1), inCount);
    }
    const auto change = [&] {
        RunHandler(UndoHandler(run.steps));
        // The stack moves only after the steps have run, so its position stays the same if the
        // handler throws.
        undoStack->Back(inCount);
    };
    // The record made by Execute tells whether the lock is needed; the action is not asked again.
    ChangeModel(run.needsDataLock ? mDataLock : DataLockRef(), change, Delivery::kAtOnce);
}

void Executor::Redo(UInt32 inCount, const IUndoStackRef& inUndoStack)
{
    QELCORE_REQUIRE(inUndoStack != NULL);
    QELCORE_ASSERT(IsMainThread());
    const UndoStackRef undoStack = GetUndoStackClass(inUndoStack);
    const ReentrantGuard guard(mBusy);
    ItemRun run;
    {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        if (inCount > GetRedoableActionCount(inUndoStack)) throw exExecutorCantGoForward();
        // Redo starts with the oldest undone item: if B, C, D were undone, a count of 2 gives B,
        // C.
        if (inCount > 0) run.Add(undoStack->GetNextRedoableItem(0), inCount);
    }
    const auto change = [&] {
        RunHandler(RedoHandler(run.steps));
        undoStack->Forward(inCount);
    };
    ChangeModel(run.needsDataLock ? mDataLock : DataLockRef(), change, Delivery::kAtOnce);
}

bool Executor::CanUndo(const IUndoStackRef& inUndoStack)
{
    QELCORE_REQUIRE(inUndoStack != NULL);
    QELCORE_ASSERT(IsMainThread());
    return inUndoStack->CanGoBack();
}

UInt32 Executor::GetUndoableActionCount(const IUndoStackRef& inUndoStack)
{
    QELCORE_ASSERT(IsMainThread());
    return static_cast<UInt32>(inUndoStack->GetUndoableItemCount());
}

bool Executor::CanRedo(const IUndoStackRef& inUndoStack)
{
    QELCORE_REQUIRE(inUndoStack != NULL);
    QELCORE_ASSERT(IsMainThread());
    return inUndoStack->CanGoForward();
}

UInt32 Executor::GetRedoableActionCount(const IUndoStackRef& inUndoStack)
{
    QELCORE_REQUIRE(inUndoStack != NULL);
    QELCORE_ASSERT(IsMainThread());
    return static_cast<UInt32>(inUndoStack->GetRedoableItemCount());
}

void Executor::Clear(const IUndoStackRef& inUndoStack)
{
    QELCORE_REQUIRE(inUndoStack != NULL);
    QELCORE_ASSERT(IsMainThread());
    inUndoStack->Clear();
}

void Executor::ClearRedoableActions(const IUndoStackRef& inUndoStack)
{
    QELCORE_REQUIRE(inUndoStack != NULL);
    QELCORE_ASSERT(IsMainThread());
    inUndoStack->ClearRedoableItems();
}

Result Executor::Execute(const IActionRef& inAction, const UlvoUnknownRef& inUndoInfo)
{
    return Execute(inAction, inUndoInfo, GetUndoStack());
}
bool Executor::CanUndo() { return CanUndo(GetUndoStack()); }
UInt32 Executor::GetUndoableActionCount() { return GetUndoableActionCount(GetUndoStack()); }
void Executor::Undo(UInt32 inCount) { Undo(inCount, GetUndoStack()); }
bool Executor::CanRedo() { return CanRedo(GetUndoStack()); }
UInt32 Executor::GetRedoableActionCount() { return GetRedoableActionCount(GetUndoStack()); }
void Executor::Redo(UInt32 inCount) { Redo(inCount, GetUndoStack()); }
void Executor::Clear() { Clear(GetUndoStack()); }
void Executor::ClearRedoableActions() { ClearRedoableActions(GetUndoStack()); }
IUndoStackRef Executor::GetUndoStack() { return mUndoStack; }
IDataLockRef Executor::GetDataLock() { return mDataLock; }
UInt32 Executor::GetChangeIndex() { return mChangeIndex->GetIndex(); }

void Executor::NotifyDirectUsingNode(const INodePrivateRef& inNode, const Message& inMessage)
{
    // No data lock is taken for a mere message. ChangeModel delivers what comes of it before this
    // returns.
    ChangeModel(
        {}, [&] { NotificationImplRef(inNode)->Notify(inMessage); }, Delivery::kAtOnce);
}

// Does without ChangeModel, so any lock the node needs is up to the caller. The pool gathers the
// messages, and they go out only with BroadcastMessages.
void Executor::NotifyDirectUsingNodeUnlocked(const INodePrivateRef& inNode, const Message& inMessage)
{
    MessagePool pool;
    NotificationImplRef(inNode)->Notify(inMessage);
    pool.BroadcastMessages();
}

void Executor::OnChildMessage(const Message& inMessage)
{
    // Listeners of the executor get a message that names the executor, not its child. Other
    // messages of children end here.
    if (MessageCast<ChangeIndexChangedMessage>(inMessage)) Notify(ExecutorChangeIndexChangedMessage(this));
}

}
