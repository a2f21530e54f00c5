#pragma once
#include <algorithm>
#include <benchmark/benchmark.h>
#include <cstdint>
#include <cstdlib>

/// With CORVEL_BENCHMARK_SMALL set, every benchmark runs once at a small size. That shows that all still work; the
/// figures mean nothing.
inline bool IsSmallRun() { return std::getenv("CORVEL_BENCHMARK_SMALL") != nullptr; }

/// How many objects a benchmark makes that is meant for inFullSize.
inline int GetSize(int inFullSize)
{
    constexpr int kSmallSize = 1000;
    return IsSmallRun() ? std::min(inFullSize, kSmallSize) : inFullSize;
}

/// For Apply: runs the benchmark with each size as its argument, or in a small run with one.
template <int kSmallest, int... kLarger> void Sizes(benchmark::internal::Benchmark* ioBenchmark)
{
    ioBenchmark->Arg(GetSize(kSmallest));
    if (!IsSmallRun()) (ioBenchmark->Arg(kLarger), ...);
}
