/*
 * Measures the opening and closing of a project in a fresh process and hands the figures back to
 * the one that asked. OpenInNewProcess starts the same executable and waits for it. The child
 * measures in OpenAndWriteFigures and writes the struct as raw bytes to a file beside the project,
 * which the parent reads once the child has succeeded. Both are the same program, so the layout of
 * the bytes agrees.
 */
#include "NewProcess.h"
#include "CPUTime.h"
#include "UsedMemory.h"
#include <Project/TestLoadSupport.h>
#include <Project/TestProject.h>
#include <chrono>
#include <fstream>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace CV;

static std::string GetFiguresPath(const std::string& inProjectPath) { return inProjectPath + ".figures"; }

// Not by getrusage, which would tell the peak of the process that started this one.
static double GetPeakMemory()
{
    // The kernel gives the value in kB, so 2048 becomes 2,097,152 bytes. If the label isn't found,
    // the units stay 0.
    constexpr double kBytesInUnit = 1024;
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word && word != "VmHWM:";) {
    }
    double units = 0;
    status >> units;
    return units * kBytesInUnit;
}

std::optional<OpeningFigures> OpenInNewProcess(const std::string& inPath)
{
    // Local copies, because the argument list takes pointers to writable characters.
    std::string program = "/proc/self/exe", option = kOpenOption, path = inPath;
    char* const arguments[] = {program.data(), option.data(), path.data(), nullptr};
    pid_t process = 0;
    if (posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments, environ) != 0) return {};
    int status = 0;
    // The raw status is 0 only for a normal exit with code 0. An exit code of 1 or a signal makes
    // it nonzero.
    if (waitpid(process, &status, 0) != process || status != EXIT_SUCCESS) return {};

    OpeningFigures figures;
    std::ifstream file(GetFiguresPath(inPath), std::ios::binary);
    if (!file.read(reinterpret_cast<char*>(&figures), sizeof figures)) return {};
    return figures;
}

bool OpenAndWriteFigures(const std::string& inPath)
{
    const StartedLibrary library;
    OpeningFigures figures;
    IProjectRef project;
    const std::size_t bytesBefore = GetUsedMemory();
    const auto start = std::chrono::steady_clock::now();

    const double loading = MeasureCPUTime([&] { GetCorvel()->LoadProject(Ulvo::MakeString(inPath), {}, project); });
    if (!project) return false;
    figures.mPassCPUSeconds = MeasureCPUTime(
        [&] { project->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_Open, project), {}); });
    figures.mSeconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    // The pass is part of this sum: 3 s of loading and 1 s of pass give 4.
    figures.mCPUSeconds = loading + figures.mPassCPUSeconds;
    figures.mBytes = static_cast<double>(GetUsedMemory() - bytesBefore);
    figures.mPeakBytes = GetPeakMemory();
    figures.mClosingCPUSeconds = MeasureCPUTime([&] { project.Clear(); });

    std::ofstream file(GetFiguresPath(inPath), std::ios::binary);
    // Flushed before the check, so that a failed write shows in the result.
    return file.write(reinterpret_cast<const char*>(&figures), sizeof figures).flush().good();
}
