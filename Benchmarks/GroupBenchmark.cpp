#include <Project/TestProject.h>
#include <Sequence/Action/ClipTrackActions.h>
#include <TestCode/TestTimeline.h>
#include <benchmark/benchmark.h>

namespace CV {
namespace {

/// So many linked pairs of one second, end to end.
struct LinkedPairs {
    explicit LinkedPairs(SInt64 inCount)
        : mTimeline(SequenceTestUtils::CreateFilledSequence(1, static_cast<SInt32>(inCount), TickTime(1.0))),
          mMiddle(mTimeline.GetClip("V0", static_cast<double>(inCount / 2)))
    {
    }

    StartedLibrary mLibrary;
    TestTimeline mTimeline;
    SequenceRef mSequence{mTimeline.GetSequence()};
    ITrackItemRef mMiddle;
};

void FindTheLinkOfAnItem(benchmark::State& ioState)
{
    const LinkedPairs pairs(ioState.range());
    for (auto _ : ioState) benchmark::DoNotOptimize(pairs.mSequence->FindLink(pairs.mMiddle));
}
BENCHMARK(FindTheLinkOfAnItem)->Arg(1000)->Arg(10000);

/// With the upkeep of every edit, which dissolves the link.
void RemoveHalfAPairAndUndo(benchmark::State& ioState)
{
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
    const IActionRef removal = CreateAction(Removal{pairs.mSequence, TrackItemRef(pairs.mMiddle)});
    for (auto _ : ioState) {
        pairs.mTimeline.GetExecutor()->Execute(removal);
        pairs.mTimeline.GetExecutor()->Undo();
    }
}
BENCHMARK(RemoveHalfAPairAndUndo)->Arg(1000)->Arg(10000)->Arg(100000)->Iterations(5000)->Unit(benchmark::kMicrosecond);

/// What every query does with the selection while the user drags.
void CopyASelection(benchmark::State& ioState)
{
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
