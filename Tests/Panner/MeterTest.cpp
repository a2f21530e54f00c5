/*
 * Tests the audio meter by feeding it buffers as a renderer would and reading its levels back.
 * Play pushes samples in through the setter interface, the meter gathers them into windows, and
 * GetLevels returns the short, long and maximum level of a channel. A peak shows up only once its
 * window is full, so the tests count frames and windows.
 */
#include <CV/Audio/IAudioMeter.h>
#include <CV/Core/ClassIDs.h>
#include <Component/TestComponents.h>
#include <Core/TestMemory.h>
#include <Sonarium/AudioBuffer.h>
#include <UlvoFoundation/ClassFactory.h>
#include <cmath>
#include <thread>

using namespace CV;

namespace {
class MeterTest : public ComponentFixture {
protected:
    static constexpr UInt32 kWindow = 480;

    MeterTest()
    {
        mConfig->SetFrameRate(kTestSampleRate);
        mConfig->SetChannelType(ZB::kAudioChannelType_Stereo);
        mMeter->SetEnabled(true);
        mRenderer->SetDelay(kTime_Zero);
    }
    /// The last sample of the first channel is inPeak. Without one the buffer is marked as silent.
    void Play(float inPeak, UInt32 inCount = kWindow)
    {
        SN::AudioBuffer buffer;
        buffer.Init(2, inCount);
        // Needs an inCount of at least 1, because 0 - 1 would wrap around to a huge index.
        buffer.GetChannel(0)[inCount - 1] = inPeak;
        if (inPeak == 0) buffer.FillWithSilence();
        // Starts after the buffer has its memory and lasts to the end of the method, so it covers
        // just the meter's own processing.
        const FailingAllocation noMemory(0);
        mRenderer->ProcessAudioData(buffer);
    }
    std::vector<float> GetLevels(UInt32 inChannel = 0) const
    {
        return {mMeter->GetShortAmplitude(inChannel), mMeter->GetLongAmplitude(inChannel),
                mMeter->GetMaximumAmplitude(inChannel)};
    }

    const IAudioMeterRef mMeter{Ulvo::CreateClassInstanceRef(kAudioMeterClassID)};
    const IAudioComponentConfigRef mConfig{mMeter};
    const SN::IAudioMeterSetterRef mRenderer{mMeter};
};
}

TEST_F(MeterTest, HoldsAPeakForTheLongTimeAndTheMaximumUntilAReset)
{
    Play(-0.5f, kWindow - 1);
    EXPECT_EQ(GetLevels(), (std::vector{0.0f, 0.0f, 0.0f}));
    // Frame 480 completes the window. Its level is the largest absolute value, |-0.5| and not
    // 0.25, and 20 * log10(0.5) gives -6.02 dB.
    Play(0.25f, 1);
    EXPECT_EQ(GetLevels(), (std::vector{0.5f, 0.5f, 0.5f}));
    EXPECT_EQ(GetLevels(1), (std::vector{0.0f, 0.0f, 0.0f}));
    EXPECT_NEAR(mMeter->GetShortdB(0), -6.02, 0.001);
    EXPECT_EQ(mMeter->GetMaximumdB(1), -INFINITY);

    Play(0.25f, 3 * kWindow);
    EXPECT_EQ(GetLevels(), (std::vector{0.25f, 0.5f, 0.5f}));
    Play(0, 296 * kWindow);
    EXPECT_EQ(GetLevels(), (std::vector{0.0f, 0.5f, 0.5f}));
    // The peak came in the first of the 300 windows so far and is still held. After 302 the hold
    // is over, and the long level drops to the current 0, not to the 0.25 of window 4.
    Play(0, 2 * kWindow);
    EXPECT_EQ(GetLevels(), (std::vector{0.0f, 0.0f, 0.5f}));
    mMeter->Reset();
    mMeter->SetEnabled(false);
    Play(1);
    EXPECT_EQ(GetLevels(), (std::vector{0.0f, 0.0f, 0.0f}));
}

TEST_F(MeterTest, ShowsAWindowWhenItIsHeard)
{
    for (const auto& [delay, windows] : {std::pair{0.0, 1}, {0.01, 1}, {0.011, 2}, {0.05, 5}}) {
        mRenderer->SetDelay(TickTime(delay));
        Play(1);
        int played = 1;
        // The loud window counts as 1, and silent ones follow until the peak appears or the count
        // reaches 10. A delay of 0.01 costs no extra window, 0.011 costs one.
        for (; mMeter->GetShortAmplitude(0) == 0 && played < 10; ++played) Play(0);
        EXPECT_EQ(played, windows) << delay;
    }
}

TEST_F(MeterTest, RoundsItsWindowAndSkipsBuffersWhileNothingIsLeftOfIt)
{
    mConfig->SetFrameRate(FrameRate(44100));
    Play(1, 431);
    EXPECT_EQ(mMeter->GetShortAmplitude(0), 0);
    // At 44100 the window is 432 frames: 431 leave the level at 0, and one more completes it.
    Play(0, 1);
    EXPECT_EQ(mMeter->GetShortAmplitude(0), 1);

    // Accepted as a time, but it is fewer than 9 frames at 44100, and the level of 1 stays as it
    // was.
    mMeter->SetShortTime(TickTime(0.0002));
    SN::AudioBuffer buffer;
    buffer.Init(2, kWindow);
    mRenderer->ProcessAudioData(buffer);
    EXPECT_EQ(mMeter->GetShortAmplitude(0), 1);
    EXPECT_EQ(mMeter->GetShortAmplitude(2), 0);
    EXPECT_EQ(mReports.Take().size(), 2u);

    EXPECT_THROW(mMeter->SetShortTime(TickTime(0.0001)), eIllegalTimeValue);
    EXPECT_THROW(mMeter->SetShortTime(mMeter->GetLongTime()), eIllegalTimeValue);
    EXPECT_THROW(mMeter->SetLongTime(TickTime(0.1)), eIllegalTimeValue);
}

TEST_F(MeterTest, ALoadedOrCopiedMeterMeasuresThroughItsNode)
{
    const std::string text = Save(mMeter);
    const std::string untyped =
        Replace(Replace(text, "<ChannelType>1", "<ChannelType>-1"), "<AudioChannelLayout>.*</AudioChannelLayout>", "");
    // Neither the missing type nor this channel count may survive loading: both meters must save
    // as the original text again.
    const std::string boastful = Replace(text, "<NumChannels>2", "<NumChannels>4000000000");
    for (const IAudioMeterRef& meter : {IAudioMeterRef(IComponentRef(mMeter)->Clone()), Load<IAudioMeter>(text),
                                        Load<IAudioMeter>(untyped), Load<IAudioMeter>(boastful)}) {
        EXPECT_EQ(Save(meter), text);
        meter->SetEnabled(true);
        SN::IAudioProcessorRef node;
        ASSERT_EQ(IAudioProcessorRef(meter)->CreateRenderer(MakeRenderContext(), node), kResult_Success);
        SN::AudioBuffer buffer;
        buffer.Init(2, kWindow);
        buffer.GetChannel(1)[7] = 0.5f;
        node->StartRendering();
        node->ProcessAudioData(kTime_Zero, buffer);
        EXPECT_EQ(meter->GetShortAmplitude(1), 0.5f);
    }
    EXPECT_FALSE(mReports.Take().empty());
}

TEST_F(MeterTest, IsReadAndResetWhileItRenders)
{
    std::atomic<bool> isDone = false;
    // Declared after isDone, so the thread is joined before the flag it writes goes away.
    const std::jthread renderer([&] {
        for (int round = 0; round < 2000; ++round) {
            if (round % 500 == 0) mRenderer->SetDelay(TickTime(round / 10000.0));
            Play(0.5f);
        }
        isDone = true;
    });
    for (int round = 0; !isDone; ++round) {
        // Nothing but 0.5 is played, so another value would mean a level read in the middle of a
        // change.
        for (const float level : GetLevels()) EXPECT_TRUE(level == 0 || level == 0.5f);
        if (round % 100 == 0) mMeter->Reset();
        if (round % 150 == 0) mMeter->SetLongTime(TickTime(1.0));
    }
}
