/*
 * Tests how an executor and its undo stack run, reverse, repeat and forget actions. The actions
 * add to a counter that is local to the test, so its value shows which steps have run or been
 * undone. CreateSuite registers the tests, and most of them end in CheckHistory, which compares
 * the executor's view of the history with that of its stack. Tests that run actions create their
 * own executor, so they share no state and can run in any order.
 */
#include "SelfTests.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <Core/Action.h>
#include <Core/Executor.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/Exception.h>
#include <algorithm>

namespace CV {

// Adds 1 to a test's counter.
struct MyAction {
    // The step that does the work: Do and Undo are exact opposites, so undoing brings back the
    // earlier value. It holds a plain pointer and does not own the counter, which must outlive any
    // history that holds the step. A null counter makes both do nothing.
    struct Incrementer {
        SInt32* mCounter;
        void Do()
        {
            if (mCounter) ++*mCounter;
        }
        void Undo()
        {
            if (mCounter) --*mCounter;
        }
    };
    SInt32* mCounter;
    // Does not touch the counter itself. The change is handed to the transaction as a step, which
    // is what makes it possible to undo.
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, Incrementer{mCounter}); }
};

// A type of its own, so that the test for it catches this exception and lets others through,
// including one from a failed check.
struct exThisActionAlwaysThrows : Ulvo::Exception {
    exThisActionAlwaysThrows() : Exception("CV: Unit Test: This action always throws.") {}
};

// Its Do never completes and changes nothing before it throws, so Undo has nothing to reverse.
struct MyThrowingAction {
    struct MyThrower {
        void Do() { throw exThisActionAlwaysThrows(); }
        void Undo() {}
    };
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, MyThrower()); }
};

class UndoTests {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("undo");
        AddTest(*suite, "AddAnAction", [](Ulvo::TestContext&) {
            // Declared before the executor and therefore destroyed after it, so the pointers in
            // the history stay valid as long as the executor lives. The other tests keep this
            // order too.
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            executor->Execute(CreateAction(MyAction{&value}));
            ULVO_CHECK(value == 18);

            CheckHistory(executor, /*inCanUndo=*/true, /*inCanRedo=*/false, 1);
        });
        AddTest(*suite, "UndoAnAction", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            executor->Execute(CreateAction(MyAction{&value}));
            ULVO_CHECK(value == 18);

            executor->Undo();
            ULVO_CHECK(value == 17);
            // The count is still 1, because an undone action stays in the history until it is
            // redone or replaced.
            CheckHistory(executor, /*inCanUndo=*/false, /*inCanRedo=*/true, 1);
        });
        AddTest(*suite, "RedoAnAction", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            executor->Execute(CreateAction(MyAction{&value}));
            ULVO_CHECK(value == 18);

            executor->Undo();
            executor->Redo();
            ULVO_CHECK(value == 18);
            CheckHistory(executor, /*inCanUndo=*/true, /*inCanRedo=*/false, 1);
        });
        AddTest(*suite, "AddMultipleActions", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            for (int i = 0; i < 5; ++i) executor->Execute(CreateAction(MyAction{&value}));
            ULVO_CHECK(value == 22);

            CheckHistory(executor, /*inCanUndo=*/true, /*inCanRedo=*/false, 5);
        });
        AddTest(*suite, "AddACompoundAction", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            // Three increments run as one action: the counter goes from 17 to 20, but the history
            // gets a single entry. The next tests undo and redo all three at once.
            executor->Execute(IActionRef(CreateCompoundAction(value)));
            ULVO_CHECK(value == 20);

            CheckHistory(executor, /*inCanUndo=*/true, /*inCanRedo=*/false, 1);
        });
        AddTest(*suite, "UndoACompoundAction", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            executor->Execute(IActionRef(CreateCompoundAction(value)));

            executor->Undo();
            ULVO_CHECK(value == 17);
            CheckHistory(executor, /*inCanUndo=*/false, /*inCanRedo=*/true, 1);
        });
        AddTest(*suite, "RedoACompoundAction", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            executor->Execute(IActionRef(CreateCompoundAction(value)));

            executor->Undo();
            executor->Redo();
            ULVO_CHECK(value == 20);
            CheckHistory(executor, /*inCanUndo=*/true, /*inCanRedo=*/false, 1);
        });
        AddTest(*suite, "AddAThrowingCompoundAction", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            const ICompoundActionRef compoundAction = CreateThrowingCompoundAction(value);
            try {
                executor->Execute(IActionRef(compoundAction));
                // Reached only if Execute returns normally, which must fail the test: the
                // exception has to get through to the caller.
                ULVO_CHECK(false);
            } catch (exThisActionAlwaysThrows&) {
            }
            // The first increment had made it 18 before the second action threw. The value 17
            // shows that this was taken back and that the third action left no trace; the failed
            // action gets no entry either.
            ULVO_CHECK(value == 17);

            CheckHistory(executor, /*inCanUndo=*/false, /*inCanRedo=*/false, 0);
        });
        AddTest(*suite, "MultipleUndosAndRedos", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            // Created at 17 but executed at 20. Its steps hold the counter's address and not its
            // value, so it adds 3 to whatever is there.
            const ICompoundActionRef compoundAction = CreateCompoundAction(value);
            const auto add = [&] { executor->Execute(CreateAction(MyAction{&value})); };

            add();
            ULVO_CHECK(value == 18);
            executor->Undo();
            ULVO_CHECK(value == 17);
            executor->Redo();
            ULVO_CHECK(value == 18);
            add();
            add();
            ULVO_CHECK(value == 20);
            executor->Execute(IActionRef(compoundAction));
            add();
            add();
            ULVO_CHECK(value == 25);
            // Takes back the last two single actions and then the compound one: 25, 24, 23, 20.
            // The redo that follows repeats just the compound action, which gives 23.
            for (int i = 0; i < 3; ++i) executor->Undo();
            ULVO_CHECK(value == 20);
            executor->Redo();
            ULVO_CHECK(value == 23);
            add(); // takes the place of the two that are still undone
            ULVO_CHECK(value == 24);

            // Six entries had been made. The last add dropped the two undone ones and put itself
            // in their place: three single actions, the compound one and the new one make 5.
            CheckHistory(executor, /*inCanUndo=*/true, /*inCanRedo=*/false, 5);
        });
        AddTest(*suite, "ExceedTheMaxUndoDepth", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            const IUndoStackRef undoStack = executor->GetUndoStack();
            undoStack->SetMaxUndoDepth(10);
            ULVO_CHECK(undoStack->GetMaxUndoDepth() == 10);

            std::vector<UlvoUnknownRef> undoInfos;
            for (int i = 0; i < 12; ++i) {
                const IActionRef action = CreateAction(MyAction{&value});
                // The action serves as its own undo info, which gives each entry an identity to
                // compare below.
                undoInfos.push_back(UlvoUnknownRef(action));
                executor->Execute(action, undoInfos.back());
            }
            // All 12 actions have run, 17 + 12 = 29. Going over the depth removes entries from the
            // history but does not undo what they did.
            ULVO_CHECK(value == 29);
            ULVO_CHECK(undoStack->CanGoBack());
            ULVO_CHECK(!undoStack->CanGoForward());
            const auto infoVector = undoStack->GetUndoInfos();
            ULVO_CHECK(infoVector.size() == 10);
            // The two oldest entries are gone and the other ten remain, oldest first. The size
            // check above must come first, because std::equal takes its length from infoVector
            // alone.
            ULVO_CHECK(std::equal(infoVector.begin(), infoVector.end(), undoInfos.begin() + 2));

            // Clearing forgets the entries without undoing them, so the value stays 29. The action
            // after it shows that the stack still records.
            undoStack->Clear();
            ULVO_CHECK(value == 29);
            ULVO_CHECK(!undoStack->CanGoBack());
            ULVO_CHECK(!undoStack->CanGoForward());

            executor->Execute(CreateAction(MyAction{&value}));
            ULVO_CHECK(value == 30);
            CheckHistory(executor, /*inCanUndo=*/true, /*inCanRedo=*/false, 1);
        });
        AddTest(*suite, "CantCreateACircularCompoundAction", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const ICompoundActionRef compoundAction = CreateCompoundAction(value),
                                     throwingAction = CreateThrowingCompoundAction(value);
            // The first nesting is allowed. Adding the outer action to the inner one would then
            // close a loop, and that must be refused when it is added. Nothing is executed here,
            // so it does not matter that one of the actions throws.
            compoundAction->AddAction(IActionRef(throwingAction));
            try {
                throwingAction->AddAction(IActionRef(compoundAction));
                ULVO_CHECK(false);
            } catch (exCantCreateCircularAction&) {
            }
        });
        AddTest(*suite, "SetMaxUndoDepthToZero", [](Ulvo::TestContext&) {
            SInt32 value = 17;
            const IExecutorRef executor(Executor::Create());
            const IUndoStackRef undoStack = executor->GetUndoStack();
            undoStack->SetMaxUndoDepth(0);
            ULVO_CHECK(undoStack->GetMaxUndoDepth() == 0);

            // With a depth of zero, actions still take effect but leave nothing to undo. The
            // second one shows that this holds beyond the first.
            executor->Execute(CreateAction(MyAction{&value}));
            ULVO_CHECK(value == 18);
            CheckHistory(executor, /*inCanUndo=*/false, /*inCanRedo=*/false, 0);

            executor->Execute(CreateAction(MyAction{&value}));
            ULVO_CHECK(value == 19);
            CheckHistory(executor, /*inCanUndo=*/false, /*inCanRedo=*/false, 0);
        });
        return suite;
    }

private:
    // Asks both the executor and its stack, which must agree. inCount covers the whole history,
    // with undone entries included, so it can be 1 while inCanUndo is false.
    static void CheckHistory(const IExecutorRef& inExecutor, bool inCanUndo, bool inCanRedo, std::size_t inCount)
    {
        const IUndoStackRef undoStack = inExecutor->GetUndoStack();
        ULVO_CHECK(undoStack != NULL);
        ULVO_CHECK(undoStack->CanGoBack() == inCanUndo);
        ULVO_CHECK(undoStack->CanGoForward() == inCanRedo);
        ULVO_CHECK(inExecutor->CanUndo() == inCanUndo);
        ULVO_CHECK(inExecutor->CanRedo() == inCanRedo);
        ULVO_CHECK(undoStack->GetUndoInfos().size() == inCount);
    }

    // The actions keep the address of ioCounter, so it must outlive the result and any executor
    // that has run it.
    static ICompoundActionRef CreateCompoundAction(SInt32& ioCounter) // adds 3
    {
        const ICompoundActionRef myCompoundAction(Ulvo::CreateClassInstanceRef(kCompoundActionClassID));
        ULVO_CHECK(myCompoundAction != NULL);
        for (int i = 0; i < 3; ++i) myCompoundAction->AddAction(CreateAction(MyAction{&ioCounter}));
        return myCompoundAction;
    }

    static ICompoundActionRef CreateThrowingCompoundAction(SInt32& ioCounter) // in the middle
    {
        const ICompoundActionRef myThrowingCompoundAction(Ulvo::CreateClassInstanceRef(kCompoundActionClassID));
        ULVO_CHECK(myThrowingCompoundAction != NULL);
        // The order is what the test depends on: the increment before the throwing action gives
        // the executor something to take back, and the one after it must not show in the counter.
        myThrowingCompoundAction->AddAction(CreateAction(MyAction{&ioCounter}));
        myThrowingCompoundAction->AddAction(CreateAction(MyThrowingAction()));
        myThrowingCompoundAction->AddAction(CreateAction(MyAction{&ioCounter}));
        return myThrowingCompoundAction;
    }
};

Ulvo::TestPtr CreateUndoTests() { return UndoTests::CreateSuite(); }

}
