#pragma once
#include <optional>
#include <string>

/// What it has cost to open a project, with the pass after the load, and to close it.
struct OpeningFigures {
    double mSeconds = 0;
    double mCPUSeconds = 0; // of all threads
    double mPassCPUSeconds = 0;
    double mClosingCPUSeconds = 0;
    double mBytes = 0;     // in use while it is open
    double mPeakBytes = 0; // of the whole process
};

/// Starts this program anew to open the project, so that no memory is warm and no text interned. Empty on a failure.
std::optional<OpeningFigures> OpenInNewProcess(const std::string& inPath);

/// The new process is started with this option and the path, and calls OpenAndWriteFigures.
inline constexpr const char* kOpenOption = "--open";
bool OpenAndWriteFigures(const std::string& inPath);
