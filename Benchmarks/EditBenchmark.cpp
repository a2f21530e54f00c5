// One edit near the middle of a sequence in a project: its action is built, runs with its undo record, and a listener
// hears of it. The argument is the number of linked pairs; "undo" is the CPU time of taking the edit back.
#include "CPUTime.h"
#include "LongSequence.h"
#include "Sizes.h"

using namespace CV;

namespace {

using Placing = LongSequence::Placing;
// A quarter of LongSequence::kPairDuration (0.2 of 0.8), so a time this far into a pair falls
// inside its clips and never on a cut. The edits that shift or trim something use it as their
// distance too.
constexpr TickTime kOffset(0.2);

// Pair 500 starts at 0.8 * 500 = 400, which gives 400.2 here.
TickTime GetTimeInside(SInt64 inPair) { return LongSequence::kPairDuration * inPair + kOffset; }

// The new pair lasts as long as the old ones but starts 0.2 late, so it covers the last 0.6 of
// this pair and the first 0.2 of the next.
IActionRef Overwrite(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.CreateAddAction(inFilm.MakePair(inPair), GetTimeInside(inPair), Placing::kOverwrite);
}

IActionRef Razor(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.mEditor->CreateRazorAction(GetTimeInside(inPair));
}

// Select adds to the sequence's current selection, so this and the other edits that call it rely
// on Edit to clear that selection after each round.
IActionRef Move(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.mEditor->CreateMoveItemsAction(inFilm.Select(inPair), kOffset);
}

IActionRef Trim(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.mEditor->CreateTrimItemsAction(inFilm.Select(inPair), kSequenceTrimType_Head, kOffset);
}

IActionRef Roll(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.mEditor->CreateRollItemsAction(inFilm.Select(inPair), kSequenceTrimType_Head, kOffset);
}

IActionRef Slip(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.mEditor->CreateSlipItemsAction(inFilm.Select(inPair), kOffset);
}

IActionRef Slide(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.mEditor->CreateSlideItemsAction(inFilm.Select(inPair), kOffset);
}

IActionRef Insert(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.CreateAddAction(inFilm.MakePair(inPair), GetTimeInside(inPair), Placing::kInsert);
}

IActionRef RippleDelete(const LongSequence& inFilm, SInt64 inPair)
{
    return inFilm.mEditor->CreateRemoveItemsAction(inFilm.Select(inPair), /*inRipple=*/true);
}

/// Hears the sequence, as a host's timeline does.
class ChangeCounter : private Ulvo::Listener {
public:
    explicit ChangeCounter(const ISequenceRef& inSequence)
    {
        Ulvo::StationUtils::AddListener(INotificationRef(inSequence)->GetStationID(), *this);
    }
    SInt64 GetCount() const { return mCount; }

private:
    void OnMessage(const Message& inMessage) override
    {
        if (MessageCast<SequenceChangedMessage>(inMessage)) ++mCount;
    }
    SInt64 mCount = 0;
};

// Builds the film once, then times the making and running of one action per round. The undo brings
// the sequence back, so that the next round meets the same number of pairs.
void Edit(benchmark::State& ioState, IActionRef (*inCreateAction)(const LongSequence&, SInt64))
{
    // Declared before the film, so that it is destroyed after it.
    const StartedLibrary library;
    const LongSequence film(ioState.range());
    // Listens only once the film is built, so the messages of its building stay out of the count.
    ChangeCounter changes(film.mSequence);
    // With 1000 pairs and 200 rounds this starts at (1000 - 200) / 2 = 400 and ends with pair 599,
    // around the middle. Fewer pairs than rounds would make it negative.
    SInt64 pair = (ioState.range() - ioState.max_iterations) / 2; // each round has its own, which no cache holds yet
    double undoSeconds = 0;
    for (auto _ : ioState) {
        film.Execute(inCreateAction(film, pair++));
        // Pumped while the clock runs, so that the delivery of the messages belongs to the cost of
        // the edit.
        qelcore::threads::PumpMainThread();

        ioState.PauseTiming();
        undoSeconds += MeasureCPUTime([&] {
            film.mExecutor->Undo();
            qelcore::threads::PumpMainThread();
        });
        // Without this the next call of Select would add its pair to this one, and the edits would
        // grow from round to round.
        film.mSequence->GetCurrentSelection()->Clear();
        ioState.ResumeTiming();
    }
    ioState.counters["undo"] = benchmark::Counter(undoSeconds, benchmark::Counter::kAvgIterations);
    // An edit and its undo should give one SequenceChangedMessage each, so 200 rounds make 400.
    // Any other count marks the run as an error, and Main.cpp then returns a failure.
    if (changes.GetCount() != 2 * ioState.iterations())
        ioState.SkipWithError("Not one message for each edit and undo.");
}

// A fixed count, so that each sequence is built once.
void OnEachSize(benchmark::internal::Benchmark* ioBenchmark)
{
    ioBenchmark->Apply(Sizes<1000, 10000, 100000>)->Iterations(200)->Unit(benchmark::kMicrosecond);
}

}

BENCHMARK_CAPTURE(Edit, Overwrite, Overwrite)->Apply(OnEachSize);
BENCHMARK_CAPTURE(Edit, Razor, Razor)->Apply(OnEachSize);
BENCHMARK_CAPTURE(Edit, Move, Move)->Apply(OnEachSize);
BENCHMARK_CAPTURE(Edit, Trim, Trim)->Apply(OnEachSize);
BENCHMARK_CAPTURE(Edit, Roll, Roll)->Apply(OnEachSize);
BENCHMARK_CAPTURE(Edit, Slip, Slip)->Apply(OnEachSize);
BENCHMARK_CAPTURE(Edit, Slide, Slide)->Apply(OnEachSize);
BENCHMARK_CAPTURE(Edit, Insert, Insert)->Apply(OnEachSize);
BENCHMARK_CAPTURE(Edit, RippleDelete, RippleDelete)->Apply(OnEachSize);
