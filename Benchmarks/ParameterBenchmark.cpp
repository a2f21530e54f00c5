/*
 * Measures keyframed parameters: reading values, editing with undo, rendering audio blocks, and
 * saving and loading. Fill prepares them, with a keyframe at each full second from 0.
 * GetScatteredTime supplies times that fall between those keyframes, for the reads and for the
 * added keyframe. The edits run under a ForgetfulRoot and are undone at once, so the parameter
 * keeps its size however many iterations run.
 */
#include "ForgetfulRoot.h"
#include "Sizes.h"
#include <Parameter/TestParams.h>
#include <Settings/TestDocuments.h>
#include <Sonarium/AudioParam.h>
#include <benchmark/benchmark.h>

using namespace CV;

namespace {

/// Gives a parameter one keyframe for each second.
template <class T>
IComponentParamRef Fill(const IComponentParamRef& ioParam, SInt64 inCount, UInt32 inMode = ZB::kfInterpolation_Linear)
{
    ZB::KeyframeVector<ParamKeyframe<T>> vector;
    for (SInt64 second = 0; second < inCount; ++second) {
        // Runs through 0, 1/7 and so on to 6/7 and starts again at second 7, so neighbouring
        // keyframes always differ.
        const double value = second % 7 / 7.0;
        // Numbers take the value as it is, binary data takes the raw bytes of the double and
        // ignores the mode, and points take the value and its square.
        if constexpr (std::is_arithmetic_v<T>) vector.mKeyframes.push_back(MakeKeyframe<T>(second, value, inMode));
        else if constexpr (std::is_same_v<T, BinaryData>)
            vector.mKeyframes.push_back(MakeKeyframe(second, T(&value, sizeof value)));
        else vector.mKeyframes.push_back(MakeKeyframe<T>(second, {value, value * value}, inMode));
        vector.mKeyframes.back().mTemporalFlags = ZB::kKeyframeFlags_Automatic;
    }
    // The keyframes go in through the private interface, without an action, and the parameter is
    // then refreshed over its whole range.
    const IComponentParamPrivateRef direct(ioParam);
    direct->AddKeyframeVector(vector);
    direct->RefreshKeyframes(kTime_Min, kTime_Max);
    return ioParam;
}

/// Times between keyframes, all over the parameter and in no order that a cache would like.
TickTime GetScatteredTime(SInt64 inRound, SInt64 inCount)
{
    // With 10,000 keyframes, round 1 gives 7919.375 s and round 2 gives 15838 % 9999 = 5839, so
    // 5839.375 s. The remainder is at most inCount - 2, which keeps the time before the last
    // keyframe. At least two keyframes are needed, or the divisor would be 0.
    return TickTime(inRound * 7919 % (inCount - 1), FrameRate::Create(qelmediatypes::kTicksPerSecond)) +
           TickTime(0.375);
}

template <class T, UInt32 kMode> void ReadValue(benchmark::State& ioState)
{
    const IComponentParamRef param = Fill<T>(CreateTestParam<T>(), ioState.range(0), kMode);
    // Worked out beforehand, so the timed loop only picks a time, starting over after 4,096, and
    // reads.
    std::vector<TickTime> times;
    for (SInt64 round = 0; round < 4096; ++round) times.push_back(GetScatteredTime(round, ioState.range(0)));
    GetParamValue<T>(param, kTime_Zero); // points measure their paths once
    std::size_t round = 0;
    for (auto _ : ioState) benchmark::DoNotOptimize(GetParamValue<T>(param, times[round++ % 4096]));
}
BENCHMARK_TEMPLATE(ReadValue, float, ZB::kfInterpolation_Linear)->Apply(Sizes<100, 10000>);
BENCHMARK_TEMPLATE(ReadValue, float, ZB::kfInterpolation_Bezier)->Apply(Sizes<100, 10000>);
BENCHMARK_TEMPLATE(ReadValue, Ulvo::ParamPoint<double>, ZB::kfInterpolation_Linear)->Apply(Sizes<100, 10000>);

/// Each round executes an action and undoes it.
template <class F> void EditAndUndo(benchmark::State& ioState, F inMakeAction)
{
    const auto root = MakeObject<ForgetfulRoot>();
    const IComponentParamRef param = Fill<float>(CreateTestParam<float>(), ioState.range(0));
    root->AddChild(param);
    // Another interface of the same parameter, from which the actions are made.
    const IComponentParamEditorRef editor(param);
    SInt64 round = 0;
    for (auto _ : ioState) {
        // Making the action is timed along with executing it.
        root->Execute(inMakeAction(editor, GetScatteredTime(round++, ioState.range(0))));
        root->Undo();
    }
}

void AddKeyframeAndUndo(benchmark::State& ioState)
{
    // The time lies 0.375 s after a full second, so it meets none of the existing keyframes.
    EditAndUndo(ioState, [](const IComponentParamEditorRef& inEditor, const TickTime& inTime) {
        return inEditor->CreateAddKeyframeAction(ZB::Keyframe<float>(inTime, 0.5f));
    });
}
BENCHMARK(AddKeyframeAndUndo)->Apply(Sizes<100, 10000>)->Unit(benchmark::kMicrosecond);

void RippleAllKeyframesAndUndo(benchmark::State& ioState)
{
    // Ignores the scattered time: Fill sets the first keyframe at 0, so a ripple from zero takes
    // in all of them.
    EditAndUndo(ioState, [](const IComponentParamEditorRef& inEditor, const TickTime&) {
        return inEditor->CreateRippleAction(kTime_Zero, TickTime(0.5));
    });
}
BENCHMARK(RippleAllKeyframesAndUndo)->Apply(Sizes<100, 10000>)->Unit(benchmark::kMicrosecond);

// That a block allocates nothing is checked by Tests/Parameter/AutomationTest.cpp.
template <AutomationMode kMode> void RenderAudioBlock(benchmark::State& ioState)
{
    const auto root = MakeObject<ForgetfulRoot>();
    const IComponentParamRef param = Fill<float>(CreateAudioComponentParam(ZB::kParamType_Float32), ioState.range(0));
    IAudioComponentParamPrivateRef(param)->SetAutomationMode(kMode);
    const SN::IRenderableAudioComponentParamRef renderable(param);
    // The blocks must be asked for between this call and EndRenderPass. The automation mode is set
    // before it. The pass isn't read-only, as the write mode is measured too.
    renderable->BeginRenderPass(512, qelmediatypes::kFrameRate_Audio48000, /*inReadOnly=*/false);
    ZB::KeyframeCache<ZB::Keyframe<float>> cache;
    ZB::Keyframe<float> keyframe;
    SInt64 frame = 0;
    for (auto _ : ioState)
        renderable->GetRenderKeyframe(TickTime(frame += 512, qelmediatypes::kFrameRate_Audio48000), &cache, &keyframe);
    renderable->EndRenderPass();
}
// 9,000 blocks of 512 frames at 48,000 a second are 96 s, so even the parameter with 100
// keyframes, the last at 99 s, covers the whole run.
BENCHMARK_TEMPLATE(RenderAudioBlock, kAutomationMode_Read)->Apply(Sizes<100, 10000>)->Iterations(9000);
BENCHMARK_TEMPLATE(RenderAudioBlock, kAutomationMode_Write)->Apply(Sizes<100, 10000>)->Iterations(9000);

template <class T> void SaveKeyframes(benchmark::State& ioState)
{
    const IComponentParamRef param = Fill<T>(CreateTestParam<T>(), ioState.range(0));
    for (auto _ : ioState) benchmark::DoNotOptimize(Save(param));
}
BENCHMARK_TEMPLATE(SaveKeyframes, float)->Apply(Sizes<100, 10000>)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(SaveKeyframes, BinaryData)->Apply(Sizes<100, 10000>)->Unit(benchmark::kMillisecond);

template <class T> void LoadKeyframes(benchmark::State& ioState)
{
    const auto root = MakeObject<ForgetfulRoot>();
    const TestFolder folder;
    // Saved to a file once, before the clock starts. Each iteration then reads that file again.
    const UTF16String path = folder.Write("Film.vqproj", Save(Fill<T>(CreateTestParam<T>(), ioState.range(0))));
    for (auto _ : ioState) {
        // A fresh reference for each load. It is released within the timed part.
        UlvoUnknownRef param;
        if (!ResultSucceeded(ProjectLoader::LoadProject(path, {}, param))) ioState.SkipWithError("The load failed.");
    }
}
BENCHMARK_TEMPLATE(LoadKeyframes, float)->Apply(Sizes<100, 10000>)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(LoadKeyframes, BinaryData)->Apply(Sizes<100, 10000>)->Unit(benchmark::kMillisecond);

}
