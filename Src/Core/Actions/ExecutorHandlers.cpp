/*
 * Executes, undoes and redoes the steps of an action, and can take back a run that failed partway.
 * For undo and redo a cursor marks how far Commit came, and Rollback starts from there.
 */
#include "ExecutorHandlers.h"
#include <Core/Action.h>
#include <ranges>

namespace CV {

namespace {
struct UpdateIndex {
    ExecutorChangeIndexRef mChangeIndex;
    UInt32 mNewIndex, mOldIndex;
    void Do() { mChangeIndex->SetIndex(mNewIndex); }
    void Undo() { mChangeIndex->SetIndex(mOldIndex); }
};

// A roll-back never stops half-way: its caller is to get the exception that began it.
void RollBackStep(IUndoable& ioStep, void (IUndoable::*inOperation)())
{
    std::string failure;
    try {
        (ioStep.*inOperation)();
        return;
    } catch (const std::exception& exception) {
        failure = exception.what();
    } catch (...) {
        failure = "unknown exception";
    }
    QELCORE_ASSERT(!"a step can't be rolled back", failure);
}
}

void ExecuteHandler::Commit()
{
    mAction->Commit(mTransaction);
    if (!mChangeIndex) return;
    const UInt32 nextIndex = mChangeIndex->TakeNextIndex();
    // Added after the action's own steps, so a roll-back restores the index before it undoes them.
    AddStep(mTransaction, UpdateIndex{mChangeIndex, nextIndex, mChangeIndex->GetIndex()});
}

void ExecuteHandler::Rollback()
{
    for (const auto& step : std::views::reverse(mTransaction->GetSteps())) RollBackStep(*step.Get(), &IUndoable::Undo);
}

void UndoHandler::Commit()
{
    const StepList& steps = mSteps;
    QELCORE_ASSERT(!steps.empty());
    while (mCursor != mSteps.begin()) (*--mCursor)->Undo();
}

// After a failed Commit the cursor is on the step whose Undo threw, and that one is skipped. With
// steps A, B, C and a throw in B, only C is done again.
void UndoHandler::Rollback()
{
    while (++mCursor != mSteps.end()) RollBackStep(**mCursor, &IUndoable::Do);
}

void RedoHandler::Commit()
{
    for (; mCursor != mSteps.end(); ++mCursor) (*mCursor)->Do();
}

// The step whose Do threw is left out, since the cursor moves back before the first call.
void RedoHandler::Rollback()
{
    while (mCursor != mSteps.begin()) RollBackStep(**--mCursor, &IUndoable::Undo);
}

}
