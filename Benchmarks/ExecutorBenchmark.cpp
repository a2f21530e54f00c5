/*
 * Times an executor as it runs, undoes and redoes actions on a flat tree: a root with many dials
 * as its children. Model builds the tree and turns a SetDials into one action, so a single undo
 * record covers every dial. A dial that is set notifies with a message, which ForgetfulRoot hears
 * without keeping it. The benchmarks vary either the number of dials in one edit or the number of
 * edits in the history.
 */
#include "ForgetfulRoot.h"
#include "Sizes.h"
#include <CV/Core/ChangeMessage.h>
#include <Core/Action.h>
#include <Core/Executor.h>
#include <Core/MessagePoolers.h>
#include <benchmark/benchmark.h>

using namespace CV;

struct DialTurnedMessage : SimpleMessage<DialTurnedMessage, INodeRef> {
    using SimpleMessage::SimpleMessage;
};

class Dial : public NodeWithNoChildren {
    ULVO_OBJECT(Dial, NodeWithNoChildren, Dial)
public:
    static constexpr Guid kInterfaceID{"E2C6B7E5-6E43-4B70-9C9E-6D6D62A39A5B"};
    Dial() : NodeWithNoChildren("Dial") {}
    int GetValue() const { return mValue; }
    void SetValue(int inValue)
    {
        mValue = inValue;
        // Sent after the value is stored, so that a receiver which asks the dial gets the new one.
        // Setting an equal value notifies as well.
        Notify(DialTurnedMessage(this));
    }

private:
    int mValue = 0;
};
using SetDial = SetValueAction<&Dial::GetValue, &Dial::SetValue>;

namespace {
// An edit of many objects, which one record commits.
struct SetDials {
    // Borrowed from the Model, so the vector has to exist whenever Commit runs.
    const std::vector<InterfaceRef<Dial>>* mDials;
    int mValue;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // All changes go into the transaction that was passed in, which is what makes them one
        // edit.
        for (const auto& dial : *mDials) SetDial(dial, mValue).Commit(inTransaction);
    }
};

class Model {
public:
    explicit Model(std::size_t inCount)
    {
        // A static local is initialised once in the process, so the pooler is registered once
        // however many models are built. The comma expression only supplies a value to store.
        static bool sIsRegistered = (RegisterMessagePooler<DialTurnedMessage::Pooler>(), true);
        benchmark::DoNotOptimize(sIsRegistered);
        for (std::size_t i = 0; i < inCount; ++i) {
            mDials.push_back(MakeObject<Dial>());
            mRoot->AddChild(mDials.back());
        }
    }
    void Execute(int inValue) { mRoot->Execute(CreateAction(SetDials{&mDials, inValue})); }
    InterfaceRef<ForgetfulRoot> mRoot = MakeObject<ForgetfulRoot>();

private:
    std::vector<InterfaceRef<Dial>> mDials;
};
}

static void ExecuteAction(benchmark::State& ioState)
{
    Model model(ioState.range(0));
    int value = 0;
    // A dial starts at 0 and the first round sets 1, so no round sets the value that is already
    // there.
    for (auto _ : ioState) model.Execute(++value);
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range(0));
}
BENCHMARK(ExecuteAction)->Apply(Sizes<1, 10000>);

static void UndoAndRedoAction(benchmark::State& ioState)
{
    Model model(ioState.range(0));
    // The one record that the loop takes back and makes again. Each round ends in the state in
    // which it began.
    model.Execute(1);
    for (auto _ : ioState) {
        model.mRoot->Undo();
        model.mRoot->Redo();
    }
    // An undo and a redo both touch each dial, so 10000 dials count as 20000 items a round.
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range(0) * 2);
}
BENCHMARK(UndoAndRedoAction)->Apply(Sizes<1, 10000>);

// Many edits are taken back as one, and made again.
static void UndoAndRedoManyActions(benchmark::State& ioState)
{
    const auto count = static_cast<UInt32>(ioState.range(0));
    Model model(1);
    // Set before the edits, so that the history has room for all of them when Undo asks for count
    // at once.
    model.mRoot->GetUndoStack()->SetMaxUndoDepth(count);
    for (UInt32 value = 1; value <= count; ++value) model.Execute(static_cast<int>(value));
    for (auto _ : ioState) {
        model.mRoot->Undo(count);
        model.mRoot->Redo(count);
    }
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range(0) * 2);
}
BENCHMARK(UndoAndRedoManyActions)->Apply(Sizes<1000, 10000>);

static void CreateExecutor(benchmark::State& ioState)
{
    for (auto _ : ioState) benchmark::DoNotOptimize(Executor::Create());
}
BENCHMARK(CreateExecutor);
