// Takes the options of Google Benchmark, and fails when a benchmark does. Sizes.h tells of the small run.
#include "NewProcess.h"
#include "Sizes.h"
#include <algorithm>
#include <string>
#include <vector>

namespace {

// Google Benchmark has renamed it.
bool IsError(const auto& inRun)
{
    if constexpr (requires { inRun.error_occurred; }) return inRun.error_occurred;
    else return inRun.skipped != 0;
}

/// Shows the results as the options ask, and notes whether one was an error.
class FailureWatcher : public benchmark::BenchmarkReporter {
public:
    bool HasFailed() const { return mHasFailed; }

    bool ReportContext(const Context& inContext) override { return mDisplay->ReportContext(inContext); }
    void ReportRuns(const std::vector<Run>& inRuns) override
    {
        mHasFailed |= std::ranges::any_of(inRuns, [](const Run& inRun) { return IsError(inRun); });
        mDisplay->ReportRuns(inRuns);
    }
    void Finalize() override { mDisplay->Finalize(); }

private:
    BenchmarkReporter* const mDisplay = benchmark::CreateDefaultDisplayReporter(); // the library keeps it
    bool mHasFailed = false;
};

}

int main(int inArgumentCount, char** inArguments)
{
    std::vector<char*> arguments(inArguments, inArguments + inArgumentCount);
    if (arguments.size() == 3 && std::string_view(arguments[1]) == kOpenOption)
        return OpenAndWriteFigures(arguments[2]) ? EXIT_SUCCESS : EXIT_FAILURE;

    std::string oneRound = "--benchmark_min_time=0";
    if (IsSmallRun()) arguments.push_back(oneRound.data());
    int count = static_cast<int>(arguments.size());
    benchmark::Initialize(&count, arguments.data());
    if (benchmark::ReportUnrecognizedArguments(count, arguments.data())) return EXIT_FAILURE;

    FailureWatcher watcher;
    benchmark::RunSpecifiedBenchmarks(&watcher);
    benchmark::Shutdown();
    return watcher.HasFailed() ? EXIT_FAILURE : EXIT_SUCCESS;
}
