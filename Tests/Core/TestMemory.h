#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <cstddef>
#include <dlfcn.h>
#include <functional>
#include <gtest/gtest.h>
#include <new>
#include <string>

enum class Shortage {
    kOnce,   // one allocation fails
    kLasting // so do all after it, those of the roll-back too
};

/// While it exists, this thread's allocation with the given number fails. The first one has the number 0.
class FailingAllocation {
public:
    explicit FailingAllocation(std::size_t inNumber, Shortage inShortage = Shortage::kOnce)
        : mNumber(inNumber), mShortage(inShortage)
    {
        sCurrent = this;
    }
    FailingAllocation(const FailingAllocation&) = delete;
    ~FailingAllocation() { sCurrent = nullptr; }
    bool HasFailed() const { return mCount > mNumber; }

    static bool FailsNow()
    {
        if (!sCurrent) return false;
        const std::size_t number = sCurrent->mCount++;
        return number == sCurrent->mNumber || (number > sCurrent->mNumber && sCurrent->mShortage == Shortage::kLasting);
    }

private:
    static inline thread_local FailingAllocation* sCurrent = nullptr;
    const std::size_t mNumber;
    const Shortage mShortage;
    std::size_t mCount = 0;
};

// Weak, so that any number of a program's sources can include it. Memory comes from the operator that it hides, which
// the sanitizers watch.
[[gnu::weak]] void* operator new(std::size_t inSize)
{
    static const auto sAllocate = reinterpret_cast<void* (*)(std::size_t)>(dlsym(RTLD_NEXT, "_Znwm"));
    if (FailingAllocation::FailsNow()) throw std::bad_alloc();
    return sAllocate(inSize);
}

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
