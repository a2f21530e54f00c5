/*
 * Tests how actions are executed, undone and redone through a tree of nodes, and what is left
 * behind when one of them fails. The fixture hangs three dials below a test root, and each setter
 * call that goes through is added to one shared trace, so a test can read off which setters ran
 * and in what order, rollbacks included. Actions are built first and then handed to the root or to
 * a dial. Trace and collected messages pile up from one operation to the next until they are
 * taken, which is why tests empty them before the step they want to look at.
 */
#include "TestMemory.h"
#include "TestRoot.h"
#include <CV/Core/ChangeMessage.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/Executor.h>
#include <Core/MessagePoolers.h>
#include <Core/TestAction.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/RegistryKey.h>
#include <UlvoFoundation/TestFolder.h>
#include <UlvoMessaging/Station.h>
#include <functional>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <new>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <stdexcept>

using namespace CV;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// Names the dial that changed. With its pooler registered, several of them for the same dial
// within one operation arrive as one.
struct DialChangedMessage : SimpleMessage<DialChangedMessage, INodeRef> {
    using SimpleMessage::SimpleMessage;
};

namespace {
// Counts what reaches a station. Listeners aren't called at once, so the main thread has to be
// pumped before a count of 0 means anything.
struct Listener : Ulvo::Listener {
    void OnMessage(const Message&) override { ++mCount; }
    int mCount = 0;
};
}

// A node with one value. It keeps what it was set to, and refuses one value when told so.
class Dial : public NodeWithNoChildren {
    ULVO_OBJECT(Dial, NodeWithNoChildren, Dial)
public:
    static constexpr Guid kInterfaceID{"5AE1BE9B-40B6-4C17-9C9C-7B1E1A0D5F5C"};
    Dial() : NodeWithNoChildren("Dial") {}
    int GetValue() const { return mValue; }
    void SetValue(int inValue)
    {
        // Throws before anything is touched, so a refused value changes neither the dial nor the
        // trace.
        if (inValue == mRefused) throw std::runtime_error("refused " + std::to_string(inValue));
        mValue = inValue;
        // The trace may have to grow, and that would throw after the dial has changed already. The
        // test that makes allocations fail reserves room for this reason.
        if (mTrace) mTrace->push_back(inValue);
    }
    void NotifyChanged() { Notify(DialChangedMessage(this)); }
    // No test sets a dial to -1, so nothing is refused until a test says so.
    int mRefused = -1;
    // Not owned. It stays null in dials made outside the fixture's constructor, and those leave no
    // trace.
    std::vector<int>* mTrace = nullptr;

private:
    int mValue = 0;
};
using DialRef = InterfaceRef<Dial>;
using SetDial = SetValueAction<&Dial::GetValue, &Dial::SetValue, &Dial::NotifyChanged>;

namespace {
// Holds the data lock for a test and counts how often it is taken away. As it can be referred to
// weakly, it also serves to show when a history lets go of an object.
class LockClient : public IDataLockClient, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(LockClient, IDataLockClient, Ulvo::IWeakReferenceCapable)
public:
    void LockLost() override { ++mLost; }
    int mLost = 0;
};

class ExecutorTest : public testing::Test {
protected:
    // Registered poolers outlive a single test, and registering the same ID again is reported. So
    // this is done once for the suite and not in the constructor.
    static void SetUpTestSuite() { RegisterMessagePooler<DialChangedMessage::Pooler>(); }
    ExecutorTest()
    {
        for (DialRef& dial : mDials) {
            dial = MakeObject<Dial>();
            dial->mTrace = &mTrace;
            mRoot->AddChild(dial);
        }
    }
    // Only builds the action; the dial changes when it is executed or committed. inDial has to be
    // 0, 1 or 2, as nothing checks it.
    IActionRef Set(int inDial, int inValue) { return CreateAction(SetDial(mDials[inDial], inValue)); }
    // Leaves an empty trace behind, so that the next check sees only what was set since this one.
    std::vector<int> TakeTrace() { return std::exchange(mTrace, {}); }

    InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
    DialRef mDials[3];
    std::vector<int> mTrace; // every value that a dial was set to
};

// The change index belongs to a state and doesn't count operations: undoing two of three changes
// leads back to 1, and redoing them leads to 3 again.
TEST_F(ExecutorTest, HistoryAndChangeIndex)
{
    EXPECT_EQ(mRoot->GetChangeIndex(), 0u);
    const auto info = MakeObject<Dial>();
    for (int value : {1, 2, 3})
        EXPECT_EQ(mDials[0]->Execute(Set(0, value), value == 2 ? UlvoUnknownRef(info) : UlvoUnknownRef()), 0);
    EXPECT_EQ(mRoot->GetChangeIndex(), 3u);
    // An action executed without an info still has an entry, a null one, so there are as many
    // entries as undoable actions.
    EXPECT_EQ(mRoot->GetUndoStack()->GetUndoInfos(), (std::vector<UlvoUnknownRef>{{}, info, {}}));

    TakeTrace();
    mRoot->Undo(2);
    // Taking back 3 sets the dial to 2, and taking back 2 sets it to 1. Each step runs its own
    // setter; there is no jump to the final value.
    EXPECT_THAT(TakeTrace(), ElementsAre(2, 1));
    EXPECT_EQ(mRoot->GetChangeIndex(), 1u);
    EXPECT_EQ(mRoot->GetUndoStack()->GetCurrentIndex(), 1);
    EXPECT_EQ(mRoot->GetUndoableActionCount(), 1u);
    EXPECT_EQ(mRoot->GetRedoableActionCount(), 2u);

    // One action can be undone here and two redone. Asking for more throws before the first step,
    // instead of going as far as it can, so the trace stays empty.
    EXPECT_THROW(mRoot->Undo(2), exExecutorCantGoBack);
    EXPECT_THROW(mRoot->Redo(3), exExecutorCantGoForward);
    EXPECT_THAT(TakeTrace(), IsEmpty());
    mRoot->Redo(2);
    EXPECT_THAT(TakeTrace(), ElementsAre(2, 3));
    EXPECT_EQ(mRoot->GetChangeIndex(), 3u);
    // With nothing left to redo, the current index is -1 and not 3.
    EXPECT_EQ(mRoot->GetUndoStack()->GetCurrentIndex(), -1);

    mRoot->Undo();
    mRoot->Execute(Set(0, 4));
    EXPECT_EQ(mRoot->GetChangeIndex(), 4u); // 3 was that of a state which is gone
    EXPECT_FALSE(mRoot->CanRedo());
    mRoot->Undo();
    // Drops only what was undone; the older changes can still be undone.
    mRoot->ClearRedoableActions();
    EXPECT_FALSE(mRoot->CanRedo());
    EXPECT_TRUE(mRoot->CanUndo());
    mRoot->Clear();
    EXPECT_FALSE(mRoot->CanUndo());
    // Undoing the 4 brought back 2, and clearing the history afterwards doesn't touch the data.
    EXPECT_EQ(mDials[0]->GetValue(), 2);
}

TEST_F(ExecutorTest, FailedCommitLeavesNoTrace)
{
    mRoot->Execute(Set(0, 1));
    // The third of four steps throws, so dials 0 and 1 have to be put back and dial 2 must not be
    // reached. The exception is captured by value and with its own type, which lets one helper
    // serve for both kinds of failure.
    const auto fail = [&](auto inException) {
        return CompoundAction::Create(
            {Set(0, 2), Set(1, 3), MakeAction([=](const ITransactionRef&) { throw inException; }), Set(2, 4)});
    };
    TakeTrace();
    // Takes away the message of the first change, so that those found at the end can only come
    // from the failed ones.
    mRoot->TakeMessages<DialChangedMessage>();
    Listener listener;
    Ulvo::StationUtils::AddListener(mDials[0]->GetStationID(), listener);
    EXPECT_THROW(mRoot->Execute(fail(std::logic_error("no"))), std::logic_error);
    // Dial 0 goes from 1 to 2 and dial 1 from 0 to 3. The rollback runs backwards: dial 1 returns
    // to 0, then dial 0 to 1. The 4 doesn't show up.
    EXPECT_THAT(TakeTrace(), ElementsAre(2, 3, 0, 1));
    // Running out of memory comes back as a result, while other exceptions pass through to the
    // caller. Both hold with and without undo.
    EXPECT_EQ(mRoot->Execute(fail(std::bad_alloc())), Ulvo::kResult_OutOfMemory);
    EXPECT_EQ(mRoot->ExecuteWithoutUndo(fail(std::bad_alloc()), true, false), Ulvo::kResult_OutOfMemory);
    EXPECT_THROW(mRoot->ExecuteWithoutUndo(fail(std::logic_error("no")), true, false), std::logic_error);
    EXPECT_EQ(mDials[0]->GetValue(), 1);
    EXPECT_EQ(mRoot->GetUndoableActionCount(), 1u);
    EXPECT_EQ(mRoot->GetChangeIndex(), 1u);
    // Gives any message that was posted the chance to arrive; without this the count would be 0 in
    // any case.
    qelcore::threads::PumpMainThread();
    EXPECT_EQ(listener.mCount, 0);
    EXPECT_THAT(mRoot->TakeMessages<DialChangedMessage>(), Not(IsEmpty())); // it may have kept what it saw meanwhile
}

TEST_F(ExecutorTest, FailedUndoAndRedoComeBack)
{
    mRoot->Execute(CompoundAction::Create({Set(0, 1), Set(1, 2), Set(2, 3)}));
    TakeTrace();
    // Undo starts with the last step: dial 2 goes to 0, then dial 1 refuses its 0. Dial 2 is set
    // to 3 again, and dial 0 isn't touched. The action remains undoable.
    mDials[1]->mRefused = 0;
    EXPECT_THROW(mRoot->Undo(), std::runtime_error);
    EXPECT_THAT(TakeTrace(), ElementsAre(0, 3));
    EXPECT_EQ(mRoot->GetChangeIndex(), 1u);
    EXPECT_TRUE(mRoot->CanUndo());

    // Now 0 is accepted, so the undo works. The redo sets dial 0 to 1, fails on the 2 for dial 1
    // and puts dial 0 back to 0, and the action stays on the redo side.
    mDials[1]->mRefused = 2;
    mRoot->Undo();
    TakeTrace();
    EXPECT_THROW(mRoot->Redo(), std::runtime_error);
    EXPECT_THAT(TakeTrace(), ElementsAre(1, 0));
    EXPECT_TRUE(mRoot->CanRedo());
}

TEST_F(ExecutorTest, RollBackGoesOnPastAStepThatThrows)
{
    // Dial 1 accepts its new value 2 but refuses the 0 that the rollback wants to restore. Dial 2
    // refuses 3, and that is what starts the rollback.
    mDials[1]->mRefused = 0;
    mDials[2]->mRefused = 3;
    TestReports reports;
    try {
        mRoot->Execute(CompoundAction::Create({Set(0, 1), Set(1, 2), Set(2, 3)}));
        ADD_FAILURE();
    } catch (const std::runtime_error& exception) {
        // The caller gets the exception that made the action fail. The one thrown during the
        // rollback is only reported.
        EXPECT_STREQ(exception.what(), "refused 3");
    }
    EXPECT_THAT(reports.Take(), ElementsAre(testing::EndsWith(": refused 0")));
    // Dials 0 and 1 are set, then dial 0 goes back to 0 although dial 1 before it has refused.
    // Refused values leave no entry.
    EXPECT_THAT(TakeTrace(), ElementsAre(1, 2, 0));
}

// Wherever memory runs out: a change is there when it can be undone, and only then.
TEST_F(ExecutorTest, OutOfMemoryNeverLeavesAChangeWithoutUndo)
{
    // Keeps the trace from allocating, so that a shortage hits the operation under test and not
    // the dials' bookkeeping.
    mTrace.reserve(1000);
    const IActionRef action = CompoundAction::Create({Set(0, 1), Set(1, 1)});
    const std::function<Result()> operations[] = {
        [&] { return mRoot->Execute(action); },
        [&] { return mRoot->Undo(), 0; },
        [&] { return mRoot->Redo(), 0; },
    };
    for (const auto& operation : operations) {
        const bool wasDone = mRoot->CanUndo();
        // Gets the loop started, and is still the result when an operation throws instead of
        // returning one.
        Result result = Ulvo::kResult_OutOfMemory;
        // Tries again with the shortage setting in one allocation later, until the operation
        // succeeds or the history shows that it took effect.
        for (int allocations = 0; result != 0 && mRoot->CanUndo() == wasDone; ++allocations) {
            try {
                // Ends with the try block, so the checks below can allocate again.
                const FailingAllocation failure(allocations, Shortage::kLasting);
                result = operation();
            } catch (const std::bad_alloc&) {
            }

            ASSERT_TRUE(result == 0 || result == Ulvo::kResult_OutOfMemory);
            // Data and history have to agree after each attempt: both dials are at 1 if the change
            // can be undone, and at 0 if not.
            for (int dial : {0, 1}) ASSERT_EQ(mDials[dial]->GetValue() == 1, mRoot->CanUndo()) << allocations;
        }
        // Each operation has to switch this over, as the next one needs it: execute makes the
        // change, undo takes it back, redo brings it again.
        EXPECT_NE(mRoot->CanUndo(), wasDone);
    }
}

TEST_F(ExecutorTest, RefusesToRunInsideItself)
{
    const auto client = MakeObject<LockClient>();
    UInt32 lockID = 0;
    TestReports reports;
    mRoot->Execute(MakeAction([&](const ITransactionRef& inTransaction) {
        EXPECT_THROW(mRoot->Execute(Set(0, 1)), exIllegalReentrancy);
        // Even undoing no steps at all is refused while an action runs.
        EXPECT_THROW(mRoot->Undo(0), exIllegalReentrancy);
        // Says so with a result, where the calls above throw.
        EXPECT_EQ(mRoot->ExecuteWithoutUndo(Set(0, 1), true, false), Ulvo::kResult_Failure);
        EXPECT_FALSE(mRoot->GetDataLock()->Lock(client, lockID)); // what was refused has not let go of the lock
        // The refusals don't spoil the action that is running: its own change goes through, and it
        // is the only one in the trace.
        inTransaction->CommitAction(Set(1, 2));
    }));
    EXPECT_THAT(reports.Take(), testing::Each("assertion false: Illegal reentrancy detected."));
    EXPECT_THAT(TakeTrace(), ElementsAre(2));
    EXPECT_TRUE(mRoot->GetDataLock()->Lock(client, lockID));
}

TEST_F(ExecutorTest, TakesTheDataLockOnlyForWhatNeedsIt)
{
    const auto client = MakeObject<LockClient>();
    UInt32 lockID = 0;
    // Lets the client take the lock and tells whether the operation took it away. The count goes
    // on from one use to the next, so it is compared with what it was just before.
    const auto isTakenBy = [&](auto inOperation) {
        mRoot->GetDataLock()->Lock(client, lockID);
        const int lost = client->mLost;
        inOperation();
        return client->mLost != lost;
    };
    EXPECT_FALSE(isTakenBy([&] { mRoot->Execute(CreateAction(SetDial(mDials[0], 1), kNeedsNoDataLock)); }));
    EXPECT_TRUE(isTakenBy([&] { mRoot->Execute(Set(0, 2)); }));
    EXPECT_FALSE(isTakenBy([&] { mRoot->Execute(CreateAction(SetDial(mDials[0], 3), kNeedsNoDataLock)); }));
    // The history is now 1, 2, 3, of which only the 2 needs the lock. Undoing the 3 doesn't take
    // it, but undoing two more does, as the 2 is among them. The same goes for redoing: the 1
    // alone doesn't, the 2 and 3 together do.
    EXPECT_FALSE(isTakenBy([&] { mRoot->Undo(); }));
    EXPECT_TRUE(isTakenBy([&] { mRoot->Undo(2); }));
    EXPECT_FALSE(isTakenBy([&] { mRoot->Redo(); }));
    EXPECT_TRUE(isTakenBy([&] { mRoot->Redo(2); }));
}

TEST_F(ExecutorTest, DeliversTheMessagesOfAnOperationOnceAndAfterIt)
{
    mRoot->Execute(CompoundAction::Create({Set(0, 1), Set(0, 2), Set(1, 3)}));
    // Dial 0 was set twice but sends one message, and dial 1 adds the second.
    EXPECT_EQ(mRoot->TakeMessages<DialChangedMessage>().size(), 2u);
    mRoot->Execute(Set(0, 4));
    mRoot->TakeMessages<DialChangedMessage>();
    // Nobody has taken these so far: one is from the compound action, one from the change after
    // it.
    EXPECT_EQ(mRoot->TakeMessages<ExecutorChangeIndexChangedMessage>().size(), 2u);
    // Two steps in one call are one operation. Dial 0 changes in both and still sends once, and
    // the index is announced once.
    mRoot->Undo(2);
    EXPECT_EQ(mRoot->TakeMessages<DialChangedMessage>().size(), 2u);
    EXPECT_EQ(mRoot->TakeMessages<ExecutorChangeIndexChangedMessage>().size(), 1u);
}

TEST_F(ExecutorTest, WithoutUndo)
{
    EXPECT_EQ(mRoot->ExecuteWithoutUndo(Set(0, 1), true, false), 0);
    EXPECT_EQ(mRoot->TakeMessages<DialChangedMessage>().size(), 1u);
    Listener listener;
    Ulvo::StationUtils::AddListener(mDials[0]->GetStationID(), listener);
    // With false as its second argument the listener hears nothing, though the root still gets the
    // message.
    EXPECT_EQ(mRoot->ExecuteWithoutUndo(Set(0, 2), false, false), 0);
    qelcore::threads::PumpMainThread();
    EXPECT_EQ(listener.mCount, 0);
    EXPECT_EQ(mRoot->TakeMessages<DialChangedMessage>().size(), 1u);
    EXPECT_EQ(mDials[0]->GetValue(), 2);
    EXPECT_FALSE(mRoot->CanUndo());
    EXPECT_EQ(mRoot->GetChangeIndex(), 0u);

    // Inside another execution it belongs to nobody's history, and that execution's messages still arrive.
    mRoot->Execute(MakeAction([&](const ITransactionRef& inTransaction) {
        inTransaction->CommitAction(Set(0, 3));
        // Unlike ExecuteWithoutUndo, this may be called while another action runs.
        EXPECT_EQ(ExecuteActionWithoutUndoOrNotification(Set(1, 4)), 0);
        inTransaction->CommitAction(Set(2, 5));
    }));
    EXPECT_EQ(mRoot->TakeMessages<DialChangedMessage>().size(), 3u);
    // Takes back dials 0 and 2, which were set through the transaction. Dial 1 keeps its 4, as no
    // history knows of it.
    mRoot->Undo();
    EXPECT_EQ(mDials[0]->GetValue(), 2);
    EXPECT_EQ(mDials[1]->GetValue(), 4);
}

TEST_F(ExecutorTest, StacksOfTheCaller)
{
    // Claims that there is something to undo and to redo, so when it is refused, that is for its
    // kind and not because it is empty.
    struct ForeignStack : IUndoStack {
        ULVO_OBJECT(ForeignStack, IUndoStack)
    public:
        bool CanGoBack() override { return true; }
        SInt32 GetUndoableItemCount() override { return 1; }
        bool CanGoForward() override { return true; }
        SInt32 GetRedoableItemCount() override { return 1; }
        void Clear() override {}
        void ClearRedoableItems() override {}
        void SetMaxUndoDepth(UInt32) override {}
        UInt32 GetMaxUndoDepth() override { return 0; }
        std::vector<UlvoUnknownRef> GetUndoInfos() override { return {}; }
        SInt32 GetCurrentIndex() override { return -1; }
    };
    const IUndoStackRef stack = CreateFreeUndoStack();
    mDials[0]->Execute(Set(0, 1), stack);
    mDials[0]->Execute(Set(0, 2), stack);
    // What goes onto a stack of the caller's own doesn't show in the root's history.
    EXPECT_FALSE(mRoot->CanUndo());
    EXPECT_EQ(mRoot->GetUndoableActionCount(stack), 2u);
    mDials[0]->Undo(stack);
    EXPECT_EQ(mDials[0]->GetValue(), 1);
    EXPECT_TRUE(mDials[0]->CanRedo(stack));

    TestReports reports;
    // Neither no stack nor a foreign one is accepted, and the refusal comes before the dial is
    // touched, so it is still at 1.
    for (const IUndoStackRef& refused : {IUndoStackRef(), IUndoStackRef(MakeObject<ForeignStack>())}) {
        EXPECT_THROW(mDials[0]->Execute(Set(0, 5), refused), qelcore::config::Error);
        EXPECT_THROW(mDials[0]->Undo(refused), qelcore::config::Error);
        EXPECT_THROW(mDials[0]->Redo(refused), qelcore::config::Error);
    }
    EXPECT_EQ(mDials[0]->GetValue(), 1);
}

TEST_F(ExecutorTest, HistoryIsAsDeepAsItMayBe)
{
    const IUndoStackRef stack = mRoot->GetUndoStack();
    EXPECT_EQ(stack->GetMaxUndoDepth(), 32u);
    // One more than the depth allows: the count stays at 32 and the oldest change can't be undone
    // any more.
    for (int value = 1; value <= 33; ++value) mRoot->Execute(Set(0, value));
    EXPECT_EQ(mRoot->GetUndoableActionCount(), 32u);
    // A smaller depth doesn't shorten the history by itself. The next change does, from 32 down to
    // 1.
    stack->SetMaxUndoDepth(1);
    EXPECT_EQ(mRoot->GetUndoableActionCount(), 32u);
    mRoot->Execute(Set(0, 34));
    EXPECT_EQ(mRoot->GetUndoableActionCount(), 1u);
    // With a depth of 0 changes are still made, but none is kept.
    stack->SetMaxUndoDepth(0);
    mRoot->Execute(Set(0, 35));
    EXPECT_FALSE(mRoot->CanUndo());

    // What can't be redone any more is released.
    stack->SetMaxUndoDepth(2);
    Ulvo::WeakReference dropped;
    {
        const auto client = MakeObject<LockClient>();
        dropped = Ulvo::WeakReference(client);
        // Once this block ends, the history alone holds the object.
        mRoot->Execute(Set(0, 36), UlvoUnknownRef(client));
    }
    // The action can still be redone, so its info has to live on until a new change takes its
    // place.
    mRoot->Undo();
    EXPECT_TRUE(dropped.Get());
    mRoot->Execute(Set(0, 37));
    EXPECT_FALSE(dropped.Get());
}

TEST_F(ExecutorTest, UsersSetHowDeepNewHistoriesAre)
{
    const TestFolder folder;
    // Has the settings looked up in an empty folder, so the default shows and the user's own
    // settings are neither read nor changed.
    setenv("XDG_CONFIG_HOME", folder.GetNative().c_str(), 1);
    EXPECT_EQ(CreateFreeUndoStack()->GetMaxUndoDepth(), 32u);
    Ulvo::RegistryKey settings;
    settings.Create(Ulvo::GetRegistrySettingsKey());
    // Applies to stacks created from now on.
    settings.SetUInt32Value(u"UndoStackDepth", 5);
    EXPECT_EQ(CreateFreeUndoStack()->GetMaxUndoDepth(), 5u);
    unsetenv("XDG_CONFIG_HOME");
}

TEST_F(ExecutorTest, NodesWithoutARootHaveNoHistory)
{
    const auto dial = MakeObject<Dial>();
    const IActionRef action = CreateAction(SetDial(dial, 1));
    EXPECT_EQ(dial->Execute(action), 0);
    EXPECT_EQ(dial->GetValue(), 1);
    EXPECT_FALSE(dial->CanUndo());
    // Below a root this would throw, as there aren't three actions to undo. Here it does nothing.
    dial->Undo(3);
    EXPECT_EQ(dial->GetChangeIndex(), 1u);
    EXPECT_FALSE(dial->GetUndoStack());
    TestReports reports;
    // A stack needs an executor that can deal with stacks, and a node without a root has none.
    EXPECT_THROW(dial->Execute(action, CreateFreeUndoStack()), qelcore::config::Error);
    EXPECT_THAT(reports.Take(), ElementsAre("contract arbStackExecutor != NULL: "));
    EXPECT_THROW(dial->Execute(MakeAction([&](const ITransactionRef& inTransaction) {
        inTransaction->CommitAction(CreateAction(SetDial(dial, 2)));
        // The refusal leaves the outer action as an exception, which rolls back the 2 committed
        // just before.
        dial->Execute(action);
    })),
                 exIllegalReentrancy);
    EXPECT_EQ(dial->GetValue(), 1);
}

TEST(ExecutorLifeTest, LivesByItsInterface)
{
    // Held by its interface alone, without a root around it. Executing and undoing have to work
    // like this too.
    IExecutorRef executor(Executor::Create());
    const auto dial = MakeObject<Dial>();
    EXPECT_EQ(executor->Execute(CreateAction(SetDial(dial, 1))), 0);
    executor->Undo();
    EXPECT_EQ(dial->GetValue(), 0);
    EXPECT_TRUE(executor->GetStationID().empty());
    EXPECT_TRUE(InterfaceRef<Executor>(executor));
}
}
