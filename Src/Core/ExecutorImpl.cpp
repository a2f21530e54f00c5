/*
 * Passes calls on to the executor that GetExecutor() returns and hands its answer back unchanged.
 * The executor is asked for anew in each call and none is kept here, so two calls in a row reach
 * the same one only if GetExecutor() returns it twice. The overloads that take an undo stack need
 * a further interface and get it through GetArbitraryStackExecutor. The two notification methods
 * need yet another one, but there its absence counts as a normal case and the message is dropped.
 */
#include <Core/Node.h>

namespace CV {

Result ExecutorImpl::Execute(const IActionRef& inAction, const UlvoUnknownRef& inUndoInfo)
{
    return GetExecutor()->Execute(inAction, inUndoInfo);
}

Result ExecutorImpl::ExecuteWithoutUndo(const IActionRef& inAction, bool inNotify, bool inQuiet)
{
    return GetExecutor()->ExecuteWithoutUndo(inAction, inNotify, inQuiet);
}

bool ExecutorImpl::CanUndo() { return GetExecutor()->CanUndo(); }
UInt32 ExecutorImpl::GetUndoableActionCount() { return GetExecutor()->GetUndoableActionCount(); }
void ExecutorImpl::Undo(UInt32 inCount) { GetExecutor()->Undo(inCount); }
bool ExecutorImpl::CanRedo() { return GetExecutor()->CanRedo(); }
UInt32 ExecutorImpl::GetRedoableActionCount() { return GetExecutor()->GetRedoableActionCount(); }
void ExecutorImpl::Redo(UInt32 inCount) { GetExecutor()->Redo(inCount); }
void ExecutorImpl::Clear() { GetExecutor()->Clear(); }
void ExecutorImpl::ClearRedoableActions() { GetExecutor()->ClearRedoableActions(); }
IUndoStackRef ExecutorImpl::GetUndoStack() { return GetExecutor()->GetUndoStack(); }
IDataLockRef ExecutorImpl::GetDataLock() { return GetExecutor()->GetDataLock(); }
UInt32 ExecutorImpl::GetChangeIndex() { return GetExecutor()->GetChangeIndex(); }
ImmutableString ExecutorImpl::GetStationID() { return GetExecutor()->GetStationID(); }

// The executor of nodes without a root has no such interface.
static IArbitraryStackExecutorRef GetArbitraryStackExecutor(const IExecutorRef& inExecutor)
{
    // Constructing the reference asks the executor for the interface; the result is empty when it
    // has none.
    const IArbitraryStackExecutorRef arbStackExecutor(inExecutor);
    // Callers use the result with -> straight away, so an empty reference must not get past this
    // point.
    QELCORE_ENSURE(arbStackExecutor != NULL);
    return arbStackExecutor;
}

// The stack is passed on unchecked, here and in the overloads below; what a null one means is up
// to the executor.
Result ExecutorImpl::Execute(const IActionRef& inAction, const UlvoUnknownRef& inUndoInfo,
                             const IUndoStackRef& inUndoStack)
{
    return GetArbitraryStackExecutor(GetExecutor())->Execute(inAction, inUndoInfo, inUndoStack);
}

bool ExecutorImpl::CanUndo(const IUndoStackRef& inUndoStack)
{
    return GetArbitraryStackExecutor(GetExecutor())->CanUndo(inUndoStack);
}

UInt32 ExecutorImpl::GetUndoableActionCount(const IUndoStackRef& inUndoStack)
{
    return GetArbitraryStackExecutor(GetExecutor())->GetUndoableActionCount(inUndoStack);
}

void ExecutorImpl::Undo(UInt32 inCount, const IUndoStackRef& inUndoStack)
{
    GetArbitraryStackExecutor(GetExecutor())->Undo(inCount, inUndoStack);
}
bool ExecutorImpl::CanRedo(const IUndoStackRef& inUndoStack)
{
    return GetArbitraryStackExecutor(GetExecutor())->CanRedo(inUndoStack);
}

UInt32 ExecutorImpl::GetRedoableActionCount(const IUndoStackRef& inUndoStack)
{
    return GetArbitraryStackExecutor(GetExecutor())->GetRedoableActionCount(inUndoStack);
}

void ExecutorImpl::Redo(UInt32 inCount, const IUndoStackRef& inUndoStack)
{
    GetArbitraryStackExecutor(GetExecutor())->Redo(inCount, inUndoStack);
}
void ExecutorImpl::Clear(const IUndoStackRef& inUndoStack)
{
    GetArbitraryStackExecutor(GetExecutor())->Clear(inUndoStack);
}

void ExecutorImpl::ClearRedoableActions(const IUndoStackRef& inUndoStack)
{
    GetArbitraryStackExecutor(GetExecutor())->ClearRedoableActions(inUndoStack);
}

// Both do nothing for a node without a root: it has no listeners.
void ExecutorImpl::NotifyDirectUsingNode(const INodePrivateRef& inNode, const Message& inMessage)
{
    // The reference made in the condition lives until the call is over, so the executor is held
    // while it notifies.
    if (const IExecutorPrivateRef executor{GetExecutor()}) executor->NotifyDirectUsingNode(inNode, inMessage);
}

void ExecutorImpl::NotifyDirectUsingNodeUnlocked(const INodePrivateRef& inNode, const Message& inMessage)
{
    // No lock is taken or tested in this layer for either method; the difference lies wholly in
    // which one of the executor is called.
    if (const IExecutorPrivateRef executor{GetExecutor()}) executor->NotifyDirectUsingNodeUnlocked(inNode, inMessage);
}

}
