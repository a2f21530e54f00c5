// One edit of many clips. The argument is the number of linked pairs in the sequence; "undo" is the CPU time of taking
// the edit back.
#include "CPUTime.h"
#include "LongSequence.h"
#include "Sizes.h"
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Core/CompoundAction.h>

using namespace CV;

namespace {

// Fills a new selection and leaves the sequence's current one alone, unlike LongSequence::Select.
// Of 1000 pairs, a step of 2 takes 0, 2, 4 up to 998, which is 500 pairs, and a step of 1 takes
// them all. A step of zero would never end.
ITrackItemSelectionRef SelectPairs(const LongSequence& inFilm, SInt64 inPairCount, SInt64 inStep)
{
    const ITrackItemSelectionRef pairs = TrackItemSelectionFactory::CreateSelection();
    for (SInt64 pair = 0; pair < inPairCount; pair += inStep)
        pairs->AddLink(inFilm.mSequence->GetLink(inFilm.GetVideoClip(pair), /*inSearchGroups=*/true));
    return pairs;
}

// Takes out every second pair, so the ripple has many separate gaps to close instead of one long
// one.
IActionRef RemoveSilences(const LongSequence& inFilm, SInt64 inPairCount)
{
    return inFilm.mEditor->CreateRemoveItemsAction(SelectPairs(inFilm, inPairCount, 2), /*inRipple=*/true);
}

IActionRef RemoveAllButLocked(const LongSequence& inFilm, SInt64 inPairCount)
{
    const IClipTrackRef sound = inFilm.mSequence->GetTrackGroup(kMediaType_Audio)->GetClipTrack(0);
    // Runs at once, before the action is made, and stays in the history: EditMany undoes only the
    // action that is returned. The selection still holds the sound, which now lies on a locked
    // track.
    inFilm.Execute(ITrackRef(sound)->CreateSetLockedAction(true));
    return inFilm.mEditor->CreateRemoveItemsAction(SelectPairs(inFilm, inPairCount, 1));
}

IActionRef Ungroup(const LongSequence& inFilm, SInt64 inPairCount)
{
    const ITrackItemSelectionRef all = SelectPairs(inFilm, inPairCount, 1);
    // The group has to exist before it can be dissolved, so this edit runs now and only the
    // ungrouping is measured.
    inFilm.Execute(inFilm.mEditor->CreateGroupItemsAction(all));
    return inFilm.mEditor->CreateUngroupItemsAction(ITrackItemGroupRef(all));
}

/// Every second pair leaves a group that stays.
IActionRef UngroupHalf(const LongSequence& inFilm, SInt64 inPairCount)
{
    // All pairs become one group first. The action then names only the even ones, so the odd ones
    // are what remains of it.
    inFilm.Execute(inFilm.mEditor->CreateGroupItemsAction(SelectPairs(inFilm, inPairCount, 1)));
    return inFilm.mEditor->CreateUngroupItemsAction(ITrackItemGroupRef(SelectPairs(inFilm, inPairCount, 2)));
}

// Deletes the takes together with the clips made from them. The number of pairs isn't needed, as
// the items come from the project.
IActionRef DeleteTakes(const LongSequence& inFilm, SInt64)
{
    ProjectItemList items = GetItems(inFilm.mProject->GetRootProjectItem());
    items.erase(items.begin()); // the sequence
    return inFilm.mProject->CreateDeleteItemsAction(Select(items), /*inDeleteChildClips=*/true);
}

/// A transition at every cut, while all clips are selected: each of these edits looks after the selection.
IActionRef AddTransitions(const LongSequence& inFilm, SInt64 inPairCount)
{
    // Gathers the transitions into one action, so that a single Undo takes them all back.
    const InterfaceRef<CompoundAction> transitions = CompoundAction::Create();
    // Pair 0 is selected apart from the loop, which begins at 1 because no cut lies before the
    // first pair. 1000 pairs thus give 999 transitions.
    inFilm.Select(0);
    for (SInt64 pair = 1; pair < inPairCount; ++pair) {
        inFilm.Select(pair);
        transitions->AddAction(inFilm.mEditor->CreateAddTransitionAction(
            TrackItemFactory::CreateDummyTransitionTrackItem(kMediaType_Video, TickTime(0.2), /*inAlignment=*/0.5f),
            /*inTrackIndex=*/0, LongSequence::kPairDuration * pair));
    }
    return transitions;
}

// Unlike Edit, this makes the action once and outside the timed loop, then runs it in each round.
// That works because the undo restores the state for which the action was made.
void EditMany(benchmark::State& ioState, IActionRef (*inCreateAction)(const LongSequence&, SInt64))
{
    const StartedLibrary library;
    // As many takes as pairs, so each pair has a take of its own and DeleteTakes has as many items
    // to delete as there are pairs.
    const LongSequence film(ioState.range(), /*inTakeCount=*/ioState.range());
    // Some of these functions run edits of their own to prepare the film, so the call has to come
    // before the loop.
    const IActionRef action = inCreateAction(film, ioState.range());
    double undoSeconds = 0;
    for (auto _ : ioState) {
        film.Execute(action);
        qelcore::threads::PumpMainThread();

        // The undo is kept out of the time of the round and measured by itself.
        ioState.PauseTiming();
        undoSeconds += MeasureCPUTime([&] {
            film.mExecutor->Undo();
            qelcore::threads::PumpMainThread();
        });
        ioState.ResumeTiming();
    }
    // The sum over the rounds is divided by their number, so the counter shows the seconds of one
    // undo.
    ioState.counters["undo"] = benchmark::Counter(undoSeconds, benchmark::Counter::kAvgIterations);
}

void OnBothSizes(benchmark::internal::Benchmark* ioBenchmark)
{
    ioBenchmark->Apply(Sizes<1000, 10000>)->Iterations(5)->Unit(benchmark::kMillisecond);
}

}

BENCHMARK_CAPTURE(EditMany, RemoveSilences, RemoveSilences)->Apply(OnBothSizes);
BENCHMARK_CAPTURE(EditMany, RemoveAllButLocked, RemoveAllButLocked)->Apply(OnBothSizes);
BENCHMARK_CAPTURE(EditMany, Ungroup, Ungroup)->Apply(OnBothSizes);
BENCHMARK_CAPTURE(EditMany, UngroupHalf, UngroupHalf)->Apply(OnBothSizes);
BENCHMARK_CAPTURE(EditMany, AddTransitions, AddTransitions)->Apply(OnBothSizes);
BENCHMARK_CAPTURE(EditMany, DeleteTakes, DeleteTakes)->Apply(OnBothSizes);
