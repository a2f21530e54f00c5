// What a host asks for each move of the mouse while 1,000 selected items are dragged, with feedback. The argument is
// the number of linked pairs in the sequence.
#include "LongSequence.h"
#include "Sizes.h"
#include <benchmark/benchmark.h>

using namespace CV;

namespace {

constexpr int kSelectedPairs = 500;
constexpr TickTime kOffset(0.2);

struct Drag {
    explicit Drag(int inPairCount) : mFilm(inPairCount)
    {
        // Every other clip, so that each has two neighbours to be asked about.
        for (int pair = 0; pair < kSelectedPairs; ++pair) mFilm.Select(inPairCount / 2 - kSelectedPairs + 2 * pair);
        mSelection = mFilm.mEditor->BuildMoveEditingSelection(mFilm.mSequence->GetCurrentSelection());
    }

    StartedLibrary mLibrary;
    LongSequence mFilm;
    ITrackItemSelectionRef mSelection;
    ITrackItemGroupRef mFeedback;
};

template <class Query> void WhileDragging(benchmark::State& ioState, Query inQuery)
{
    Drag drag(static_cast<int>(ioState.range(0)));
    for (auto _ : ioState) inQuery(drag);
}

void MoveItems(Drag& ioDrag)
{
    QueryMoveItems(ioDrag.mFilm.mEditor, ioDrag.mSelection, kOffset, {}, &ioDrag.mFeedback);
}

void Trim(Drag& ioDrag)
{
    QueryTrimItems(ioDrag.mFilm.mEditor, ioDrag.mSelection, kSequenceTrimType_Head, kOffset,
                   {.mLimitByTransitions = false}, &ioDrag.mFeedback);
}

void Roll(Drag& ioDrag)
{
    ioDrag.mFilm.mEditor->QueryRollItems(ioDrag.mSelection, kSequenceTrimType_Head, kOffset, true, kMediaType_Video,
                                         &ioDrag.mFeedback);
}

void Slip(Drag& ioDrag)
{
    ioDrag.mFilm.mEditor->QuerySlipItems(ioDrag.mSelection, kOffset, kMediaType_Video, &ioDrag.mFeedback);
}

void Slide(Drag& ioDrag)
{
    ioDrag.mFilm.mEditor->QuerySlideItems(ioDrag.mSelection, kOffset, kMediaType_Video, &ioDrag.mFeedback);
}

// A fixed count, so that each sequence is built once.
void OnEachSize(benchmark::internal::Benchmark* ioBenchmark)
{
    ioBenchmark->Apply(Sizes<1000, 10000, 100000>)->Iterations(200)->Unit(benchmark::kMillisecond);
}

}

BENCHMARK_CAPTURE(WhileDragging, Move, MoveItems)->Apply(OnEachSize);
BENCHMARK_CAPTURE(WhileDragging, Trim, Trim)->Apply(OnEachSize);
BENCHMARK_CAPTURE(WhileDragging, Roll, Roll)->Apply(OnEachSize);
BENCHMARK_CAPTURE(WhileDragging, Slip, Slip)->Apply(OnEachSize);
BENCHMARK_CAPTURE(WhileDragging, Slide, Slide)->Apply(OnEachSize);
