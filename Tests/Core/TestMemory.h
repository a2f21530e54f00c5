#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <functional>
#include <gtest/gtest.h>
#include <qelcore/FailingAllocation.h>
#include <string>

/// Executes, undoes and redoes an edit with each of its allocations failing in turn. After every try the model must be
/// as the history says: wholly before the edit, or wholly after it. inDescribe tells the model's state as a text.
/// The history is cleared first, and the edit stays done.
inline void ExpectWholeOrNotAtAll(const CV::IExecutorRef& inExecutor,
                                  const std::function<CV::IActionRef()>& inMakeAction,
                                  const std::function<std::string()>& inDescribe, Shortage inShortage = Shortage::kOnce)
{
    inExecutor->Clear();
    const std::string before = inDescribe();
    ASSERT_TRUE(Ulvo::ResultSucceeded(inExecutor->Execute(inMakeAction())));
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
            if (&operation == operations) action = inMakeAction();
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
