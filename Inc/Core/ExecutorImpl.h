/*
 * Lets an object be used as an executor while another one does the work. The class has no fields:
 * undo stacks, the data lock and the change index belong to the executor that GetExecutor answers.
 * A derived class supplies just that method, and callers may use whichever of the interfaces they
 * hold.
 */
#pragma once
#include <CV/Core/IExecutor.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class INodePrivate;
using INodePrivateRef = InterfaceRef<INodePrivate>;

/// How a node has its root's executor deliver a message at once.
class IExecutorPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"810B360A-B2B2-4ED4-A076-FCBEA13DD8F4"};
    // The node comes along because the executor is the root's, and could not tell by itself for
    // which node it is called.
    virtual void NotifyDirectUsingNode(const INodePrivateRef& inNode, const Message& inMessage) = 0;
    virtual void NotifyDirectUsingNodeUnlocked(const INodePrivateRef& inNode, const Message& inMessage) = 0;
};

/// Passes every operation of the three executor interfaces on to GetExecutor.
class ExecutorImpl : public IExecutor, public IExecutorPrivate, public IArbitraryStackExecutor {
public:
    static constexpr Guid kInterfaceID{"A2428734-5138-4B2A-A460-9806E0241809"};
    using Interfaces =
        Ulvo::InterfaceList<ExecutorImpl, IExecutor, IExecutorPrivate, ExecutorImpl, IArbitraryStackExecutor>;
    // Must not answer this same object unless the derived class overrides the operations too: each
    // would pass the call to itself without end.
    virtual IExecutorRef GetExecutor() = 0;

    /// Without these, a call on a node itself would take a stack for undo information.
    using IArbitraryStackExecutor::Execute;
    using IArbitraryStackExecutor::Redo;
    using IArbitraryStackExecutor::Undo;
    // The number of arguments picks the overload: with one or two it is this one, with three the
    // one that takes a stack.
    Result Execute(const IActionRef& inAction, const UlvoUnknownRef& inUndoInfo = {}) override;
    void Undo(UInt32 inCount = 1) override;
    void Redo(UInt32 inCount = 1) override;
    void NotifyDirectUsingNode(const INodePrivateRef& inNode, const Message& inMessage) override;
    void NotifyDirectUsingNodeUnlocked(const INodePrivateRef& inNode, const Message& inMessage) override;
    Result Execute(const IActionRef& inAction, const UlvoUnknownRef& inUndoInfo,
                   const IUndoStackRef& inUndoStack) override;
    bool CanUndo(const IUndoStackRef& inUndoStack) override;
    UInt32 GetUndoableActionCount(const IUndoStackRef& inUndoStack) override;
    void Undo(UInt32 inCount, const IUndoStackRef& inUndoStack) override;
    bool CanRedo(const IUndoStackRef& inUndoStack) override;
    UInt32 GetRedoableActionCount(const IUndoStackRef& inUndoStack) override;
    void Redo(UInt32 inCount, const IUndoStackRef& inUndoStack) override;
    void Clear(const IUndoStackRef& inUndoStack) override;
    void ClearRedoableActions(const IUndoStackRef& inUndoStack) override;
    // Both flags are bool, so the compiler does not notice when they are exchanged.
    Result ExecuteWithoutUndo(const IActionRef& inAction, bool inNotify, bool inQuiet) override;
    bool CanUndo() override;
    UInt32 GetUndoableActionCount() override;
    bool CanRedo() override;
    UInt32 GetRedoableActionCount() override;
    void Clear() override;
    void ClearRedoableActions() override;
    IUndoStackRef GetUndoStack() override;
    IDataLockRef GetDataLock() override;
    UInt32 GetChangeIndex() override;
    // NotificationImpl has a method of the same signature. A class derived from both needs its
    // own, which overrides the two; otherwise a call by name is ambiguous.
    ImmutableString GetStationID() override;
};
}
