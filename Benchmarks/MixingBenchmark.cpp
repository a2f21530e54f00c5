/*
 * Measures how the cost of building an audio renderer and of hashing a mix grows with the number
 * of clips. LongMix builds the mix once, before the clock starts, and the benchmarks then work on
 * its group. One hash benchmark forces the whole mix to be hashed, the other changes a single clip
 * and asks for the preview ID. All report clips per second, so a steady rate over the sizes means
 * linear cost.
 */
#include "Sizes.h"
#include <CV/Clip/IAudioClip.h>
#include <Mixing/TestMix.h>
#include <benchmark/benchmark.h>

namespace {

/// So many clips on one track, with a transition over every second cut. The track feeds a submix track.
struct LongMix : TestMix {
    explicit LongMix(CV::SInt64 inClipCount)
    {
        Route(mTrack, AddSubMix());
        CV::AudioClipTrackItemRef previous;
        for (CV::SInt64 index = 0; index < inClipCount; ++index) {
            const auto start = static_cast<double>(index);
            const CV::AudioClipTrackItemRef item = AddClip(mTrack, start, start + 1);
            // Clip 1 starts at 1 and gets a transition from 0.75 to 1.25 with clip 0, clip 2 gets
            // none, and clip 3 gets one from 2.75 to 3.25.
            if (index % 2 == 1) AddTransition(mTrack, start - 0.25, start + 0.25, previous, item);
            previous = item;
        }
        // Needs at least one clip, or previous would still be null.
        mLastClip = CV::IAudioClipRef(previous->GetClip());
    }

    // Initialized before the constructor's body, which routes it and fills it.
    const CV::AudioClipTrackRef mTrack = AddTrack();
    CV::IAudioClipRef mLastClip;
};

void BuildAudioGraph(benchmark::State& ioState)
{
    const LongMix mix(ioState.range());
    for (auto _ : ioState) {
        SN::IAudioGeneratorRef renderer;
        mix.mGroup->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer);
    }
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range());
}
BENCHMARK(BuildAudioGraph)->Apply(Sizes<1000, 10000>)->Unit(benchmark::kMillisecond);

// With nothing kept: what the next benchmark would cost if it asked every clip again.
void HashWholeMix(benchmark::State& ioState)
{
    const LongMix mix(ioState.range());
    for (auto _ : ioState) {
        CV::AudioHashAccumulator hash;
        mix.mGroup->AccumulateHash(hash, /*inForce=*/true);
    }
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range());
}
BENCHMARK(HashWholeMix)->Apply(Sizes<1000, 10000>)->Unit(benchmark::kMillisecond);

void HashMixAfterOneChange(benchmark::State& ioState)
{
    LongMix mix(ioState.range());
    // Asked once before the loop, so that the first iteration, too, starts from a mix that has
    // been hashed.
    mix.mGroup->GetPreviewID();
    for (auto _ : ioState) {
        // Swaps the gain between two values, such as 1 and 0.5, so each iteration really changes
        // the clip.
        mix.Do(mix.mLastClip->CreateSetGainAction(1.5f - mix.mLastClip->GetGain()));
        benchmark::DoNotOptimize(mix.mGroup->GetPreviewID());
    }
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range());
}
BENCHMARK(HashMixAfterOneChange)->Apply(Sizes<1000, 10000>)->Unit(benchmark::kMillisecond);

}
