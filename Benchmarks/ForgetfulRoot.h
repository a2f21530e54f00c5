#pragma once
#include <Core/TestRoot.h>
#include <benchmark/benchmark.h>

/// A root that hears every message and keeps none, so that the last round of a benchmark costs what the first did.
struct ForgetfulRoot : TestRoot {
    void OnChildMessage(const CV::Message& inMessage) override { benchmark::DoNotOptimize(inMessage.GetMessageID()); }
};
