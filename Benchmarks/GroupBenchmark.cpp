/*
 * Times the upkeep of links and groups in a long sequence. LinkedPairs starts the library, builds
 * the film and picks the clip in its middle, on which most of the benchmarks work. The editing
 * benchmarks undo within each round, so that every round meets the same sequence, and their times
 * cover the edit and the undo together.
 */
#include "LongSequence.h"
#include "Sizes.h"
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Sequence/Action/ClipTrackActions.h>
#include <benchmark/benchmark.h>

namespace CV {
namespace {

struct LinkedPairs {
    // The order of the members matters: the library starts before the film is built and outlives
    // it, and the middle clip is looked up in the finished film. With 1000 pairs it belongs to
    // pair 500.
    explicit LinkedPairs(SInt64 inCount) : mFilm(inCount), mMiddle(mFilm.GetVideoClip(inCount / 2)) {}

    StartedLibrary mLibrary;
    LongSequence mFilm;
    SequenceRef mSequence{mFilm.mSequence};
    ITrackItemRef mMiddle;
};

void FindTheLinkOfAnItem(benchmark::State& ioState)
{
    const LinkedPairs pairs(ioState.range());
    for (auto _ : ioState) benchmark::DoNotOptimize(pairs.mSequence->FindLink(pairs.mMiddle));
}
BENCHMARK(FindTheLinkOfAnItem)->Apply(Sizes<1000, 10000>);

/// With the upkeep of every edit, which dissolves the link.
void RemoveHalfAPairAndUndo(benchmark::State& ioState)
{
    // Removes only the picture and leaves its sound. The bare removal runs inside CommitEdit,
    // which is what brings the upkeep into the measurement.
    struct Removal {
        SequenceRef mSequence;
        TrackItemRef mItem;
        void Commit(const ITransactionRef& inTransaction) const
        {
            CommitEdit(mSequence, inTransaction, [&] {
                ClipTrackRemoveItemAction{mItem->GetClipTrack(), mItem}.Commit(inTransaction);
            });
        }
    };
    const LinkedPairs pairs(ioState.range());
    // Built once and run in every round, which works because the undo puts the same item back
    // before the next round.
    const IActionRef removal = CreateAction(Removal{pairs.mSequence, TrackItemRef(pairs.mMiddle)});
    for (auto _ : ioState) {
        pairs.mFilm.mExecutor->Execute(removal);
        pairs.mFilm.mExecutor->Undo();
    }
}
BENCHMARK(RemoveHalfAPairAndUndo)->Apply(Sizes<1000, 10000, 100000>)->Iterations(5000)->Unit(benchmark::kMicrosecond);

using MakeEdit = IActionRef (*)(const LinkedPairs&);

/// All pairs are one group, and the edit touches one clip of it.
void EditAGroupAndUndo(benchmark::State& ioState, MakeEdit inMakeEdit)
{
    const LinkedPairs pairs(ioState.range());
    const TrackItemGroupRef all = TrackItemGroup::Create();
    // Gathers the items of every media type into one group, so picture and sound end up together.
    for (const auto& [mediaType, tracks] : pairs.mSequence->GetTrackGroups()) tracks->GetTrackItems(all);
    // Stays in the history beneath the edits of the loop, whose Undo takes back only the latest
    // one.
    pairs.mFilm.Execute(pairs.mSequence->CreateGroupItemsAction(ITrackItemGroupRef(all)));
    for (auto _ : ioState) {
        // The action is built anew each round, so its making is part of the time, unlike in
        // RemoveHalfAPairAndUndo.
        pairs.mFilm.mExecutor->Execute(inMakeEdit(pairs));
        pairs.mFilm.mExecutor->Undo();
    }
}

IActionRef Cut(const LinkedPairs& inPairs)
{
    // Half a pair after the start of the clip: with 100 pairs, pair 50 starts at 40 and is cut at
    // 40.4. Only video track 0 is cut.
    const TickTime middle = inPairs.mMiddle->GetStart() + LongSequence::kPairDuration / 2;
    return inPairs.mFilm.mEditor->CreateRazorTrackAction(kMediaType_Video, 0, middle);
}
BENCHMARK_CAPTURE(EditAGroupAndUndo, Cut, Cut)->Apply(Sizes<100, 10000>)->Unit(benchmark::kMicrosecond);

IActionRef Move(const LinkedPairs& inPairs)
{
    // A selection of its own with just the picture, so neither the linked sound nor the rest of
    // the group is named in the edit.
    const ITrackItemSelectionRef clip = TrackItemSelectionFactory::CreateSelection();
    clip->AddItem(inPairs.mMiddle);
    return inPairs.mFilm.mEditor->CreateMoveItemsAction(clip, LongSequence::kPairDuration / 4);
}
BENCHMARK_CAPTURE(EditAGroupAndUndo, Move, Move)->Apply(Sizes<100, 10000>)->Unit(benchmark::kMicrosecond);

/// What every query does with the selection while the user drags.
void CopyASelection(benchmark::State& ioState)
{
    // The argument counts items, and a pair has two, so 1000 items need 500 pairs.
    const LinkedPairs pairs(ioState.range() / 2);
    const ITrackItemSelectionRef selection = pairs.mSequence->GetCurrentSelection();
    std::vector<LinkRef> links;
    pairs.mSequence->GetLinks(links);
    for (const LinkRef& link : links) selection->AddLink(link);
    for (auto _ : ioState) benchmark::DoNotOptimize(selection->Clone());
}
BENCHMARK(CopyASelection)->Arg(1000)->Unit(benchmark::kMicrosecond);

}
}
