#include <Clip/AudioClip.h>
#include <Clip/TestContent.h>
#include <Clip/VideoClip.h>
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <vector>

// Placing clips: copies that play the content of their source.
static void CopyClips(benchmark::State& ioState, const CV::ClipRef& inClip)
{
    std::vector<CV::IClipRef> copies(100000);
    std::size_t bytes = 0;
    for (auto _ : ioState) {
        const std::size_t before = mallinfo2().uordblks;
        for (CV::IClipRef& copy : copies) copy = inClip->CreateCopySharingContent(false);
        bytes = mallinfo2().uordblks - before;
        ioState.PauseTiming();
        for (CV::IClipRef& copy : copies) copy.Clear();
        ioState.ResumeTiming();
    }
    ioState.counters["bytes"] = static_cast<double>(bytes) / static_cast<double>(copies.size());
}

static void CopyVideoClips(benchmark::State& ioState)
{
    CopyClips(ioState, CV::VideoClip::Create(TestContent::Create(CV::TickTime(10.0)), qelmediatypes::kFrameRate_VideoPAL));
}
BENCHMARK(CopyVideoClips)->Unit(benchmark::kMillisecond);

static void CopyAudioClips(benchmark::State& ioState)
{
    CopyClips(ioState, CV::AudioClip::Create(CV::IAudioRenderableRef(TestContent::Create(CV::TickTime(10.0))), qelmediatypes::kFrameRate_Audio48000));
}
BENCHMARK(CopyAudioClips)->Unit(benchmark::kMillisecond);
