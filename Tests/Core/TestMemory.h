#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <functional>
#include <gtest/gtest.h>
#include <memory>
#include <qelcore/FailingAllocation.h>
#include <string>

/// Needs memory to be done and undone. Around an edit it has that rolled back wholly, after it was done and after it was
/// undone.
struct TakeMemory {
    void Commit(const CV::ITransactionRef& inTransaction) const { CV::AddStep(inTransaction, *this); }
    void Do() { mMemory = std::make_unique<int>(); }
    void Undo() { Do(); }
    TakeMemory() = default;
    TakeMemory(const TakeMemory&) {}
    std::unique_ptr<int> mMemory;
};

/// Executes, undoes and redoes an edit with each of its allocations failing in turn. After every try the model must be
/// as the history says: wholly before the edit, or wholly after it. inDescribe tells the model's state as a text.
/// The history is cleared first, and the edit stays done.
inline void ExpectWholeOrNotAtAll(const CV::IExecutorRef& inExecutor,
                                  const std::function<CV::IActionRef()>& inMakeAction,
                                  const std::function<std::string()>& inDescribe, Shortage inShortage = Shortage::kOnce)
{
    inExecutor->Clear();
    const auto makeAction = [&] {
        return CV::CompoundAction::Create(
            {CV::CreateAction(TakeMemory()), inMakeAction(), CV::CreateAction(TakeMemory())});
    };
    const std::string before = inDescribe();
    ASSERT_TRUE(Ulvo::ResultSucceeded(inExecutor->Execute(makeAction())));
    const std::string after = inDescribe();
    ASSERT_NE(before, after) << "The description doesn't show the edit.";

    CV::IActionRef action;
    const struct {
        const char* mName;
        bool mStartsDone;
        std::function<void()> mRun;
    } operations[] = {{"Execute", false, [&] { inExecutor->Execute(action); }},
                      {"Undo", true, [&] { inExecutor->Undo(); }},
                      {"Redo", false, [&] { inExecutor->Redo(); }}};
    for (const auto& operation : operations) {
        bool hasFailed = true;
        for (std::size_t number = 0; hasFailed; ++number) {
            if (operation.mStartsDone && !inExecutor->CanUndo()) inExecutor->Redo();
            if (!operation.mStartsDone && inExecutor->CanUndo()) inExecutor->Undo();
            if (&operation == operations) action = makeAction();
            {
                const FailingAllocation failure(number, inShortage);
                try {
                    operation.mRun();
                } catch (const std::bad_alloc&) {
                }
                hasFailed = failure.HasFailed();
            }
            ASSERT_EQ(inDescribe(), inExecutor->CanUndo() ? after : before)
                << operation.mName << ", allocation " << number;
        }
    }
}
