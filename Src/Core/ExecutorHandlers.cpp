#include "ExecutorHandlers.h"
#include <Core/Action.h>
#include <ranges>
#include <utility>

namespace CV {

namespace {
// Leads from one state to another. After an edit of another history the state is neither, and what this step makes of it
// gets a number of its own.
struct UpdateIndex {
    ExecutorChangeIndexRef mChangeIndex;
    UInt32 mNewIndex, mOldIndex;
    void Do() { Change(mOldIndex, mNewIndex); }
    void Undo() { Change(mNewIndex, mOldIndex); }

private:
    void Change(UInt32& ioFrom, UInt32& ioTo)
    {
        if (const UInt32 index = mChangeIndex->GetIndex(); index != ioFrom) {
            ioFrom = index;
            ioTo = mChangeIndex->TakeNextIndex();
        }
        mChangeIndex->SetIndex(ioTo);
    }
};

void ReportFailedRollBack(const char* inFailure)
{
    try {
        QELCORE_ASSERT(!"a step can't be rolled back", inFailure);
    } catch (const std::bad_alloc&) { // the other steps matter more than the report
    }
}

thread_local bool sIsTakingBack = false;

// A roll-back never stops half-way: its caller is to get the exception that began it.
void RollBackStep(IUndoable& ioStep, void (IUndoable::*inOperation)())
{
    const bool wasTakingBack = std::exchange(sIsTakingBack, true);
    try {
        (ioStep.*inOperation)();
    } catch (const std::exception& exception) {
        ReportFailedRollBack(exception.what());
    } catch (...) {
        ReportFailedRollBack("unknown exception");
    }
    sIsTakingBack = wasTakingBack;
}
}

bool Transaction::IsTakingBack() { return sIsTakingBack; }

void ExecuteHandler::Commit()
{
    mAction->Commit(mTransaction);
    mTransaction->Close();
    if (!mChangeIndex) return;
    const UInt32 nextIndex = mChangeIndex->TakeNextIndex();
    AddStep(mTransaction, UpdateIndex{mChangeIndex, nextIndex, mChangeIndex->GetIndex()});
}

void ExecuteHandler::Rollback() { mTransaction->TakeBack(); }

void Transaction::TakeBack()
{
    for (const auto& step : std::views::reverse(mSteps)) RollBackStep(*step.Get(), &IUndoable::Undo);
}

void UndoHandler::Commit()
{
    const StepList& steps = mSteps;
    QELCORE_ASSERT(!steps.empty());
    for (; mCursor != mSteps.begin(); --mCursor) (*std::prev(mCursor))->Undo();
}

void UndoHandler::Rollback()
{
    for (; mCursor != mSteps.end(); ++mCursor) RollBackStep(**mCursor, &IUndoable::Do);
}

void RedoHandler::Commit()
{
    for (; mCursor != mSteps.end(); ++mCursor) (*mCursor)->Do();
}

void RedoHandler::Rollback()
{
    while (mCursor != mSteps.begin()) RollBackStep(**--mCursor, &IUndoable::Undo);
}

}
