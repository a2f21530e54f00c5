#pragma once
#include <ctime>

/// The seconds that all threads of the process have spent on inWork.
template <class Work> double MeasureCPUTime(const Work& inWork)
{
    const std::clock_t start = std::clock();
    inWork();
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}
