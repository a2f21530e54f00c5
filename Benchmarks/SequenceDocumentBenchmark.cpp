// The life of a project with one long sequence. The argument is the number of linked pairs; "each" is the CPU time for
// one stored object.
#include "CPUTime.h"
#include "LongSequence.h"
#include "NewProcess.h"
#include "Sizes.h"
#include "UsedMemory.h"
#include <UlvoFoundation/TestFolder.h>

using namespace CV;

namespace {

constexpr const char* kFileName = "Long.vqproj";
constexpr double kBytesInMB = 1e6;

// Counts the lines with a ClassID attribute, so a line counts once however many it holds. The
// space before the name keeps out longer names that merely end in it. A file that can't be read
// gives 0.
double CountStoredObjects(const TestFolder& inFolder)
{
    std::ifstream file(inFolder.GetNative() / kFileName);
    double count = 0;
    for (std::string line; std::getline(file, line);) count += line.find(" ClassID=\"") != line.npos;
    return count;
}

void BuildSequence(benchmark::State& ioState)
{
    const StartedLibrary library;
    for (auto _ : ioState) {
        const std::size_t before = GetUsedMemory();
        // An optional, so that the film can be destroyed at a chosen moment while the clock stands
        // still.
        std::optional<LongSequence> film(ioState.range());
        ioState.PauseTiming();
        // Must come before the reset below, while the film still holds its memory.
        ioState.counters["MB"] = static_cast<double>(GetUsedMemory() - before) / kBytesInMB;
        ioState.counters["close"] = MeasureCPUTime([&] { film.reset(); });
        ioState.ResumeTiming();
    }
}

void SaveSequence(benchmark::State& ioState)
{
    const StartedLibrary library;
    const TestFolder folder;
    const LongSequence film(ioState.range());
    double seconds = 0;
    for (auto _ : ioState) {
        seconds = MeasureCPUTime([&] {
            if (!ResultSucceeded(film.mProject->Save(folder.GetPath(kFileName), /*inUpdate=*/true, {})))
                ioState.SkipWithError("The save has failed.");
        });
    }
    // Only now is there a file to count in, and reading it here is not timed.
    const double objectCount = CountStoredObjects(folder);
    ioState.counters["fileMB"] = static_cast<double>(file_size(folder.GetNative() / kFileName)) / kBytesInMB;
    ioState.counters["objects"] = objectCount;
    // 2 s for 1,000,000 objects would give 0.000002 s for each.
    ioState.counters["each"] = seconds / objectCount;
}

/// The time is what a user waits; "CPU" adds up all threads of the new process, and "pass" is a part of it.
void OpenSequence(benchmark::State& ioState)
{
    const StartedLibrary library;
    const TestFolder folder;
    // The sequence is a temporary that is gone at the end of this statement, so this process no
    // longer holds it while the other one opens the file.
    LongSequence(ioState.range()).mProject->Save(folder.GetPath(kFileName), /*inUpdate=*/true, {});
    const double objectCount = CountStoredObjects(folder);
    for (auto _ : ioState) {
        const std::optional<OpeningFigures> figures = OpenInNewProcess(folder.GetNative() / kFileName);
        if (!figures) return ioState.SkipWithError("The project was not opened.");
        // Reports the time measured in the other process in place of this loop's own, which would
        // include starting that process.
        ioState.SetIterationTime(figures->mSeconds);
        ioState.counters["CPU"] = figures->mCPUSeconds;
        ioState.counters["pass"] = figures->mPassCPUSeconds;
        ioState.counters["each"] = figures->mCPUSeconds / objectCount;
        ioState.counters["close"] = figures->mClosingCPUSeconds;
        ioState.counters["MB"] = figures->mBytes / kBytesInMB;
        ioState.counters["peakMB"] = figures->mPeakBytes / kBytesInMB;
    }
}

void OnEachSize(benchmark::internal::Benchmark* ioBenchmark)
{
    // The counters are overwritten in each turn; with one iteration they belong to the very run
    // whose time is reported.
    ioBenchmark->Apply(Sizes<10000, 100000>)->Iterations(1)->Unit(benchmark::kMillisecond);
}

}

BENCHMARK(BuildSequence)->Apply(OnEachSize);
BENCHMARK(SaveSequence)->Apply(OnEachSize);
// Without UseManualTime the times given to SetIterationTime would not be the ones reported.
BENCHMARK(OpenSequence)->Apply(OnEachSize)->UseManualTime();
