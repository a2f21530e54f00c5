/*
 * Runs undoable steps within a transaction and records each one that succeeds, so that it can be
 * undone later. Messages to listeners are steps of the same kind.
 */
#include <Core/Action.h>
#include <Core/Node.h>
#include <Core/Transaction.h>
#include <Utils/WholeStep.h>

namespace CV {

bool ActionImpl::Contains(const IActionRef& inAction) { return inAction == this; }

void Transaction::CommitAction(const IActionRef& inAction) { inAction->Commit(this); }

void Transaction::AddUndoable(const IUndoableRef& inUndoable)
{
    // Room comes first: a step that is done can then always be kept.
    ReserveMore(mSteps);
    inUndoable->Do();
    mSteps.push_back(inUndoable);
}

void Transaction::Close()
{
    // The list is emptied before its steps run, so one that adds a last step meanwhile doesn't
    // change the list being walked.
    for (const IUndoableRef& step : std::exchange(mLastSteps, {})) AddUndoable(step);
}

namespace {
struct SendMessage {
    NotificationImplRef mSender;
    ObjectPtr<Message> mMessage;
    void Do() { mSender->Notify(*mMessage); }
    void Undo() { Do(); }
};
}

void AddMessageStep(const ITransactionRef& inTransaction, const NotificationImplRef& inSender, const Message& inMessage)
{
    // The clone lets the step outlive the caller's message.
    AddStep(inTransaction, SendMessage{inSender, inMessage.Clone()});
}

}
