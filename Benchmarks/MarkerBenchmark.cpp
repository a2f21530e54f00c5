/*
 * Measures what lists of markers cost in memory, in edits with undo and redo, and in the time
 * until a renamed marker has reached the clips that share its media file. The first two benchmarks
 * work on a bare Markers object and run its actions through the executor of a ForgetfulRoot. The
 * last two build a master clip on a TestMarkerFile, with a TestExecutor as the worker of the
 * marker manager. They call the worker's Run themselves, in turn with pumping the main thread,
 * until neither has anything left to do.
 */
#include "ForgetfulRoot.h"
#include "Sizes.h"
#include "UsedMemory.h"
#include <CV/Clip/IChildClip.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Marker/MarkerExecutorManager.h>
#include <Marker/Markers.h>
#include <Marker/TestMarkers.h>
#include <Media/TestExecutor.h>
#include <Project/TestHost.h>
#include <benchmark/benchmark.h>
#include <chrono>

using namespace CV;

// Packs the adding of all markers into one compound, so that a single Undo takes them all back.
// Marker n lies at n times the distance: three markers with a distance of 1 lie at 0, 1 and 2, and
// with a distance of 0 they all share one time.
static IActionRef CreateAddingAction(const IMarkersRef& inMarkers, SInt64 inCount, double inDistance)
{
    const auto action = CompoundAction::Create();
    for (SInt64 number = 0; number < inCount; ++number)
        action->AddAction(inMarkers->CreateAddMarkerAction(MakeMarker("Marker", double(number) * inDistance)));
    return IActionRef(action);
}

// What 100,000 copies of a clip pay for their lists. The argument is the number of markers in each.
static void CopyMarkerLists(benchmark::State& ioState)
{
    const auto root = MakeObject<ForgetfulRoot>();
    const IMarkersRef markers = MakeObject<Markers>();
    root->GetExecutor()->Execute(CreateAddingAction(markers, ioState.range(0), 1));
    // Allocated before memory is first read, so that the counter shows what the clones take and
    // not the storage of the references to them.
    std::vector<IMarkersRef> copies(GetSize(100000));
    std::size_t bytes = 0;
    for (auto _ : ioState) {
        const std::size_t before = GetUsedMemory();
        for (IMarkersRef& copy : copies) copy = markers->Clone();
        bytes = GetUsedMemory() - before;
        ioState.PauseTiming();
        // The copies must be gone before the next reading. Otherwise each assignment would release
        // an old list while it stores a new one, and the difference would come out near zero.
        for (IMarkersRef& copy : copies) copy.Clear();
        ioState.ResumeTiming();
    }
    // Each iteration overwrites the bytes, so this is the average for one copy in the last
    // iteration.
    ioState.counters["bytes"] = static_cast<double>(bytes) / static_cast<double>(copies.size());
}
BENCHMARK(CopyMarkerLists)->Arg(0)->Arg(10)->Unit(benchmark::kMillisecond);

// Added, undone, redone, removed and undone. The argument is their number.
static void EditMarkers(benchmark::State& ioState, double inSecondsApart)
{
    const auto root = MakeObject<ForgetfulRoot>();
    const IMarkersRef markers = MakeObject<Markers>();
    root->AddChild(markers);
    const IExecutorRef executor = root->GetExecutor();
    const IActionRef adding = CreateAddingAction(markers, ioState.range(0), inSecondsApart);
    for (auto _ : ioState) {
        executor->Execute(adding);
        executor->Undo();
        executor->Redo();
        // This action is made anew inside the timed loop, so its creation counts, while the adding
        // action is made once beforehand.
        executor->Execute(markers->CreateRemoveMarkersAction({}));
        // Takes back the removal and the adding, so the list is as it was and the next iteration
        // can execute the same adding action again.
        executor->Undo(2);
    }
}
BENCHMARK_CAPTURE(EditMarkers, AtOneTime, 0)->Apply(Sizes<1000, 10000, 100000>)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(EditMarkers, ASecondApart, 1)->Apply(Sizes<1000, 10000, 100000>)->Unit(benchmark::kMillisecond);

// What the user waits for when one of many markers is renamed, until the clips of its file show that. The worker's time
// doesn't count. The argument is the number of markers.
static void ChangeOneOfManyMarkers(benchmark::State& ioState)
{
    const auto root = MakeObject<ForgetfulRoot>();
    const auto worker = std::make_shared<TestExecutor>();
    const MarkerExecutorManager manager(worker);
    // Returns only the seconds spent pumping the main thread, since the clock is read before Run
    // is called. Work done by the worker may post to the main thread, so another round follows
    // until Run finds nothing to do.
    const auto settle = [&] {
        double seconds = 0;
        do {
            const auto start = std::chrono::steady_clock::now();
            while (qelcore::threads::PumpMainThread() != 0) continue;
            seconds += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        } while (worker->Run() != 0);
        return seconds;
    };
    // Named m0, m1 and so on, one second apart. The lookup of m7 below needs at least eight of
    // them.
    TestMarkerFile::Records records;
    for (SInt64 number = 0; number < ioState.range(0); ++number)
        records.push_back(MakeRecord("m" + std::to_string(number), double(number)));
    const auto file = MakeObject<TestMarkerFile>(u"/films/beach.mov", records);
    const IMasterClipRef film =
        MasterClipFactory::CreateMasterClip({MakeMedia(file->mFilePath, file)}, qelmediatypes::kTimeDisplay_25Timecode);
    root->AddChild(film);
    // Finishes what attaching the clip has set going, so that the first iteration doesn't pay for
    // it. The returned time is dropped on purpose.
    settle();
    const IMarkerRef marker = GetMarkers(film->GetClip(kMediaType_Video, 0))->GetMarker(u"m7");
    for (auto _ : ioState) {
        const auto start = std::chrono::steady_clock::now();
        // The name goes from m7 to a, then to b, then to a again, so every iteration makes a real
        // change.
        root->GetExecutor()->Execute(marker->CreateSetMarkerNameAction(marker->GetName() == u"a" ? u"b" : u"a"));
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        ioState.SetIterationTime(seconds + settle());
    }
}
// With manual time, the library would choose the number of iterations by the small reported times
// alone, and the run would take far too long. Hence the fixed number.
BENCHMARK(ChangeOneOfManyMarkers)
    ->Apply(Sizes<1000, 10000>)
    ->Iterations(20) // the worker takes a thousand times as long
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

// A marker is renamed in one clip, and reaches that many others of the same file.
static void ShareMarkerThroughFile(benchmark::State& ioState)
{
    const auto root = MakeObject<ForgetfulRoot>();
    const auto worker = std::make_shared<TestExecutor>();
    const MarkerExecutorManager manager(worker);
    // The order of the two calls within the sum is unspecified, but that doesn't matter: the loop
    // ends only after a round in which both have found nothing.
    const auto settle = [&] {
        while (qelcore::threads::PumpMainThread() + worker->Run() != 0) continue;
    };
    const auto file = MakeObject<TestMarkerFile>(u"/films/beach.mov", TestMarkerFile::Records{MakeRecord("a", 1)});
    const IMasterClipRef film =
        MasterClipFactory::CreateMasterClip({MakeMedia(file->mFilePath, file)}, qelmediatypes::kTimeDisplay_25Timecode);
    root->AddChild(film);
    for (SInt64 number = 0; number < ioState.range(0); ++number) root->AddChild(film->CreateVideoChildClip(0));
    settle();

    const IMarkerRef marker = GetMarkers(film->GetClip(kMediaType_Video, 0))->GetMarker(u"a");
    for (auto _ : ioState) {
        root->GetExecutor()->Execute(marker->CreateSetMarkerNameAction(marker->GetName() == u"a" ? u"b" : u"a"));
        // Inside the timed part, so the worker's time counts here, unlike in the benchmark above.
        settle();
    }
}
BENCHMARK(ShareMarkerThroughFile)->Apply(Sizes<1000, 10000>)->Unit(benchmark::kMillisecond);
