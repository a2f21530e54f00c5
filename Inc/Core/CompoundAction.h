/*
 * Gathers actions in a list that can be handed on as a single action. A caller either starts with
 * an empty one and fills it through AddAction, or passes all its actions to Create at once.
 */
#pragma once
#include <Core/Action.h>
#include <initializer_list>
#include <vector>

namespace CV {
class CompoundAction : public ActionImpl, public ICompoundAction {
    ULVO_DERIVED_OBJECT(CompoundAction, ActionImpl, ICompoundAction)
public:
    /* Answers the class itself, so that AddAction can follow without a cast; the other Create
       answers a plain IActionRef. */
    static InterfaceRef<CompoundAction> Create() { return Ulvo::MakeObject<CompoundAction>(); }
    static IActionRef Create(std::initializer_list<IActionRef> inActions);
    void AddAction(const IActionRef& inAction) override;
    bool IsEmpty() override;
    void SetProgress(const IProgressRef& inProgress) override;
    void Commit(const ITransactionRef& inTransaction) override;
    bool Contains(const IActionRef& inAction) override;
    bool NeedsNoDataLock() override;

private:
    std::vector<IActionRef> mActions;
    IProgressRef mProgress;
};
}
