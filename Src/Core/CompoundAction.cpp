/*
 * Joins several actions into one that commits them in the order in which they were added, within
 * the same transaction. Compounds can be nested, and the check in AddAction keeps that nesting
 * free of circles.
 */
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/CreatableClass.h>
#include <algorithm>

namespace CV {

CV_CREATABLE_CLASS(CompoundAction)

IActionRef CompoundAction::Create(std::initializer_list<IActionRef> inActions)
{
    const auto compound = Create();
    for (const auto& action : inActions) compound->AddAction(action);
    return compound;
}

void CompoundAction::AddAction(const IActionRef& inAction)
{
    // An action made on ActionImpl contains itself, so a compound can't be added to itself. If A
    // holds B, adding A to B is refused.
    if (inAction->Contains(this)) throw exCantCreateCircularAction();
    mActions.push_back(inAction);
}

bool CompoundAction::IsEmpty() { return mActions.empty(); }

void CompoundAction::SetProgress(const IProgressRef& inProgress) { mProgress = inProgress; }

void CompoundAction::Commit(const ITransactionRef& inTransaction)
{
    const std::size_t count = mActions.size(); // an action may add others meanwhile: they wait for the next execution
    ProgressRange progress(mProgress, static_cast<SInt64>(count));
    for (std::size_t i = 0; i < count; ++i) {
        // A copy of the reference, since an action that adds others can make mActions move its
        // elements.
        IActionRef(mActions[i])->Commit(inTransaction);
        progress.Advance();
    }
}

bool CompoundAction::Contains(const IActionRef& inAction)
{
    return ActionImpl::Contains(inAction) ||
           std::ranges::any_of(mActions, [&](const IActionRef& action) { return action->Contains(inAction); });
}

bool CompoundAction::NeedsNoDataLock()
{
    // An empty compound gives true.
    return std::ranges::all_of(mActions, [](const IActionRef& action) { return action->NeedsNoDataLock(); });
}

}
