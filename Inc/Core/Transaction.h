#pragma once
#include <CV/Core/IAction.h>
#include <UlvoFoundation/Object.h>
#include <Utils/WholeStep.h>
#include <utility>
#include <vector>

namespace CV {

/// The steps of one execution in the order in which they were done: what undo walks back and redo walks forth. It only
/// grows while its action commits.
class Transaction : public ITransaction {
    ULVO_OBJECT(Transaction, ITransaction, Transaction)
public:
    static constexpr Guid kInterfaceID{"6F417C1B-79E0-4017-A989-D3A903184DF7"};
    static InterfaceRef<Transaction> Create() { return MakeObject<Transaction>(); }
    void CommitAction(const IActionRef& inAction) override;
    void AddUndoable(const IUndoableRef& inUndoable) override;
    const std::vector<IUndoableRef>& GetSteps() const { return mSteps; }

    /// Keeps a step back until Close, so that it is redone after all others and undone before them.
    void AddAtEnd(const IUndoableRef& inUndoable) { mLastSteps.push_back(inUndoable); }

    /// Call it when the action has committed.
    void Close();

    /// Undoes all steps after a failure, the last one first. What a step throws is reported, and the others go on.
    void TakeBack();

    /// Whether a step is undone or redone after a failure, right after it was done.
    static bool IsTakingBack();

private:
    std::vector<IUndoableRef> mSteps, mLastSteps;
};
using TransactionRef = InterfaceRef<Transaction>;

/// What a step does anew each time, since the model changes outside the history too. A roll-back takes back just what was
/// done last, and needs no memory.
class NewSteps {
public:
    template <class Work> void Do(const Work& inWork)
    {
        if (Transaction::IsTakingBack() && mSteps) return std::exchange(mSteps, {})->TakeBack();
        const TransactionRef steps = Transaction::Create();
        const OnFailure takeBack([&] { steps->TakeBack(); });
        inWork(steps);
        mSteps = steps;
    }

private:
    TransactionRef mSteps;
};

}
