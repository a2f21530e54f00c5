/*
 * Tests the waveform that an audio clip draws from its media. Request asks the clip for three
 * points between seconds 10 and 12 and blocks on a gate until they are done. The points come from
 * a TestWaveform behind the media source, which gives fixed values for each channel, so the
 * channel assignments and the gain can be read from the result. Other tests cover absent sound,
 * edits during requests, and peaks of files that are not complete.
 */
#include "TestContent.h"
#include <Clip/AudioClip.h>
#include <Media/TestMedia.h>
#include <Sonarium/Sonarium.h>
#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using namespace CV;

namespace {

class TestWaveform : public SN::IAudioWaveform,
                     public SN::IAudioWaveformGenerator,
                     public SN::IAsyncAudioSource { // the second channel is as loud as the first is low
    ULVO_OBJECT(TestWaveform, SN::IAudioWaveform, SN::IAudioWaveformGenerator, SN::IAsyncAudioSource)
public:
    void SetSpeed(double) override {}
    void SetSingleChannel(SInt32) override {}
    SN::IAudioWaveformBufferRef CreateWaveformBuffer(UInt32, bool) override { return {}; }
    void RequestWaveform(const TickTime&, const TickTime&, SN::IAudioWaveformBufferRef, bool) override {}
    void RequestWaveform(const TickTime&, const TickTime&, SN::IAudioWaveformBufferRef,
                         SN::IAudioWaveformWaitableGateHolderRef, bool) override
    {
    }
    Result GenerateWaveform(const TickTime&, const TickTime&, UInt32 inPointCount, SN::IAudioWaveformBufferRef inBuffer,
                            bool, SN::IAudioWaveformWaitableGateHolderRef, TickTime&, bool) override
    {
        // Refuses until PrefetchAudio has run, so a caller must fetch the sound and try again.
        if (mNeedsPrefetch) return SN::kResult_DataNotAvailable;
        auto& channels = inBuffer->GetChannelPoints();
        for (std::size_t i = 0; i < channels.size(); ++i)
            channels[i].assign(inPointCount,
                               i == 0 ? SN::AudioWaveformPoint{-20000, 0} : SN::AudioWaveformPoint{0, 20000});
        inBuffer->SetFilledPointCount(inPointCount);
        return 0;
    }
    void CancelRequests() override {}
    void PrefetchAudio(const TickTime& inTime, UInt32 inNumFrames) override
    {
        // Stored before the atomic flag is cleared, so a thread that sees false also sees these
        // values.
        mPrefetched = {inTime, inNumFrames};
        mNeedsPrefetch = false;
    }
    std::atomic<bool> mNeedsPrefetch{false};
    std::pair<TickTime, UInt32> mPrefetched;
};

class SourceWithWaveform : public TestAudioSource {
public:
    explicit SourceWithWaveform(const SN::IAudioWaveformRef& inWaveform)
        : TestAudioSource(4800000), mWaveform(inWaveform)
    {
    }
    SN::IAudioWaveformRef GetWaveform() override { return mWaveform; }

private:
    const SN::IAudioWaveformRef mWaveform;
};

class AudioClipWaveformTest : public testing::Test {
protected:
    AudioClipWaveformTest()
    {
        mContent->mMedia = mProject.AddMedia(TestMediaInfo::Create(u"/film.wav", {}, {mSource}));
        mProject.mRoot->AddChild(mClip);
    }
    SN::IAudioWaveformBufferRef Request(bool inKeepUnfilled = false)
    {
        const SN::IAudioWaveformBufferRef buffer = mClip->CreateWaveformBuffer(3, true);
        const auto gate = SN::CreateAudioWaveformGateHolder();
        mClip->RequestWaveform(TickTime(10.0), TickTime(12.0), buffer, gate, inKeepUnfilled);
        // Has no time limit: a request that never opens its gate hangs the test.
        gate->WaitForGate();
        return buffer;
    }
    static std::pair<int, int> GetPoint(const SN::IAudioWaveformBufferRef& inBuffer, std::size_t inChannel)
    {
        // Reads the last of the three points, which is filled only if the whole buffer is. at()
        // throws if the channel is missing.
        const SN::AudioWaveformPoint point = inBuffer->GetChannelPoints().at(inChannel).at(2);
        return {point.mMin, point.mMax};
    }
    TestMediaProject mProject;
    // The order matters: mSource needs mWaveform, and mClip needs mContent.
    const InterfaceRef<TestWaveform> mWaveform = MakeObject<TestWaveform>();
    const TestMediaInfo::AudioRef mSource{MakeObject<SourceWithWaveform>(mWaveform)};
    const TestContent::Ref mContent = TestContent::Create(TickTime(100.0));
    const AudioClipRef mClip = AudioClip::Create(IAudioRenderableRef(mContent), qelmediatypes::kFrameRate_Audio48000);
};

TEST_F(AudioClipWaveformTest, ShowsWhatEachChannelPlaysWithItsGain)
{
    // The first two channels are crossed and the third plays nothing.
    mClip->SetSecondaryContents({MakeObject<SecondaryContent>(mContent, 1), MakeObject<SecondaryContent>(mContent, 0),
                                 MakeObject<SecondaryContent>()});
    mClip->SetGainInternal(2.0f);
    SN::IAudioWaveformBufferRef buffer = Request();
    EXPECT_EQ(buffer->GetFilledPointCount(), 3u);
    // 20000 times the gain of 2 is 40000, which is held at 32767. On the other channel -40000 is
    // held at -32768.
    EXPECT_EQ(GetPoint(buffer, 0), std::pair(0, 32767));
    EXPECT_EQ(GetPoint(buffer, 1), std::pair(-32768, 0));
    EXPECT_EQ(GetPoint(buffer, 2), std::pair(0, 0));

    mWaveform->mNeedsPrefetch = true; // the queue fetches the sound, and asks again
    buffer = Request();
    EXPECT_EQ(GetPoint(buffer, 0), std::pair(0, 32767));
    // Fetching starts 65536 frames early, about 1.37 seconds at 48000 frames a second. The two
    // requested seconds add 96000 frames, 161536 in all.
    EXPECT_EQ(mWaveform->mPrefetched.first, TickTime(10.0) - TickTime(65536, mClip->GetFrameRate()));
    EXPECT_EQ(mWaveform->mPrefetched.second, 65536u + 96000);
}

TEST_F(AudioClipWaveformTest, NobodyWaitsForSoundThatIsNotThere)
{
    mClip->SetSecondaryContents({MakeObject<SecondaryContent>(), MakeObject<SecondaryContent>()});
    // With no content on either channel the buffer must still be finished, or whoever waits for it
    // would never go on.
    EXPECT_TRUE(Request()->IsFinished());
    // Gives the clip its assignments back, so that the loop tests a content without media rather
    // than empty channels.
    mClip->ResetSecondaryContent();
    mContent->mContentType = kContentType_Sequence;
    mContent->mMedia.Clear();
    for (const bool keepUnfilled : {false, true}) {
        const SN::IAudioWaveformBufferRef buffer = Request(keepUnfilled);
        // The points count as filled and are silent, whichever way inKeepUnfilled is set.
        EXPECT_EQ(buffer->GetFilledPointCount(), 3u);
        EXPECT_EQ(GetPoint(buffer, 0), std::pair(0, 0));
    }
}

TEST_F(AudioClipWaveformTest, IsMadeOnAnyThreadWhileTheClipChanges)
{
    std::thread other([&] {
        // Checks no values, because they depend on which edit came last. Each request must return,
        // whatever the main thread is changing.
        for (int i = 0; i < 200; ++i) Request();
    });
    for (int i = 0; i < 100; ++i) {
        mProject.Execute(mClip->CreateSetGainAction(static_cast<float>(i)));
        // Switches the first channel between channels 0 and 1 of the content, so the assignments
        // change along with the gain.
        mProject.Execute(mClip->CreateAssignSecondaryContentAction(mContent, i % 2, 0));
    }
    // The thread uses the fixture, so it must end before the test does.
    other.join();
}

TEST_F(AudioClipWaveformTest, ThePeakWaitsForTheWholeFile)
{
    mContent->mSound = [](const TickTime&, UInt32) { return 0.5f; };
    mSource->mIsConformed = false;
    // An unconformed source gives full level instead of the 0.5 of its sound.
    EXPECT_EQ(mClip->CalculatePeakAmplitude({}), 1.0f);
    mSource->mIsConformed = true;
    mClip->SetNativeOutPoint(TickTime(1.0));
    // The sound is measured now, so the 1.0 from before was not kept as the peak.
    EXPECT_EQ(mClip->CalculatePeakAmplitude({}), 0.5f);
    mClip->NotifyAudioSourceFile();
    // The notice given to the clip must reach the source behind its content.
    EXPECT_TRUE(mSource->mIsFinished);
}

}
