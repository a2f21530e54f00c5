#pragma once
#include "ExecutorChangeIndex.h"
#include <Core/MessagePool.h>
#include <Core/Transaction.h>
#include <vector>

namespace CV {

// What an executor does with the steps of a transaction, under the model lock. When Commit throws, Rollback brings back
// what it found.

/// Commits an action.
class ExecuteHandler {
public:
    ExecuteHandler(const IActionRef& inAction, const TransactionRef& inTransaction,
                   const ExecutorChangeIndexRef& inChangeIndex = {})
        : mAction(inAction), mTransaction(inTransaction), mChangeIndex(inChangeIndex)
    {
    }
    void Commit();
    void Rollback();

private:
    IActionRef mAction;
    TransactionRef mTransaction;
    ExecutorChangeIndexRef mChangeIndex; // empty: the model's state gets no number
};

/// Steps in the order in which they were first done. Their transactions hold them.
using StepList = std::vector<IUndoable*>;

/// Undoes steps, the last one first.
class UndoHandler {
public:
    explicit UndoHandler(const StepList& inSteps) : mSteps(inSteps), mCursor(inSteps.end()) {}
    void Commit();
    void Rollback();

private:
    const StepList& mSteps;
    StepList::const_iterator mCursor; // what stands from here on was undone
};

/// Does steps again, the first one first.
class RedoHandler {
public:
    explicit RedoHandler(const StepList& inSteps) : mSteps(inSteps), mCursor(inSteps.begin()) {}
    void Commit();
    void Rollback();

private:
    const StepList& mSteps;
    StepList::const_iterator mCursor; // what stands before was done
};

template <class Handler> void RunHandler(Handler inHandler)
{
    try {
        inHandler.Commit();
        MessagePool::RequireAllMessages();
    } catch (...) {
        inHandler.Rollback();
        throw;
    }
}

}
