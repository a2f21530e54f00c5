/*
 * Checks the audio nodes that the factory functions build, mostly by pulling samples and comparing
 * them with the formula that made the test file. Three helpers form a chain: a stream reads the
 * file, a content renderer cuts a range out of the stream, and a clip plays that content from a
 * start, at a rate and with a channel map. GetSamples then pulls one buffer at a given time. Other
 * tests look into the nodes through GetNode, or compare the calls and failed assertions that were
 * recorded. Each test file is built before samples are pulled from it.
 */
#include <Sonarium/AudioParam.h>
#include <Sonarium/Sonarium.h>
#include <Sonarium/SonariumFactory.h>
#include <Sonarium/TestAudioFile.h>
#include <Zephyrbase/TimeTransform.h>
#include <cmath>
#include <numbers>
#include <qelcore/TestReports.h>

using namespace SN;
using namespace SonariumFactory;
using namespace qelmediatypes;
using Reported = std::vector<std::string>;

namespace {
constexpr FrameRate kRate = kFrameRate_Audio48000;

// With -1 the stream hands on the file's channels as they are. A channel number picks that one
// alone and puts it into channel 0.
IAudioGeneratorRef MakeStream(const IAudioSourceRef& inSource, Ulvo::SInt32 inChannel = -1)
{
    IAudioGeneratorRef stream;
    // EXPECT rather than ASSERT, since gtest's ASSERT macros only compile in functions that return
    // void. After a failure the caller still gets whatever the reference holds.
    EXPECT_EQ(CreateAudioStreamRenderer({}, kRate, inSource, inChannel, 1, {}, stream), 0);
    return stream;
}

// inStart is the second of the content at which the clip begins. inChannels maps each output
// channel to the source channel that it plays: with {0, 1}, output channel 0 plays source channel
// 1.
IAudioGeneratorRef MakeClip(const IAudioGeneratorRef& inContent, double inStart = 0, double inRateFactor = 1,
                            std::map<Ulvo::UInt32, Ulvo::UInt32> inChannels = {{0, 0}, {1, 1}})
{
    IAudioGeneratorRef clip;
    EXPECT_EQ(CreateAudioClipRenderer({}, kRate, {{inContent, inChannels}}, ZB::kAudioChannelType_Stereo,
                                      TickTime(inStart), 1, inRateFactor, clip),
              0);
    return clip;
}

// The range counts only if inEnd lies after inStart. With 0 and 0 the flag passed below is false
// and the content plays uncut.
IAudioGeneratorRef MakeContent(const IAudioGeneratorRef& inStream, double inStart, double inEnd,
                               FrameRate inFrameRate = kRate)
{
    IAudioGeneratorRef content;
    EXPECT_EQ(CreateAudioContentRenderer({}, inFrameRate, inFrameRate, inStream, inEnd > inStart, TickTime(inStart),
                                         TickTime(inEnd), {}, content),
              0);
    return content;
}

// The samples of one channel from a time on
std::vector<float> GetSamples(const IAudioGeneratorRef& inGenerator, double inTime, Ulvo::UInt32 inNumFrames = 2048,
                              Ulvo::UInt32 inChannel = 0)
{
    AudioBuffer buffer;
    // Two channels even for a mono source, so inChannel may be 0 or 1.
    buffer.Init(2, inNumFrames);
    inGenerator->GetAudioData(TickTime(inTime), buffer, 0);
    const float* const samples = buffer.GetChannel(inChannel);
    // The silence flag alone is not enough: callers compare raw samples, so a buffer flagged as
    // silent must really hold zeros.
    if (buffer.IsSilent()) {
        EXPECT_EQ(std::vector<float>(samples, samples + inNumFrames), std::vector<float>(inNumFrames));
    }
    return {samples, samples + inNumFrames};
}

// Appends a word for each call to mCalls, with a space after it, so that one string comparison
// checks both the calls and their order.
class TestMeter : public IAudioMeterSetter {
    ULVO_OBJECT(TestMeter, IAudioMeterSetter)
public:
    void SetDelay(const TickTime& inDelay) override { mCalls += "delay " + std::to_string(inDelay.GetTicks()) + ' '; }
    void ProcessAudioData(AudioBuffer& inoutBuf) override { mCalls += inoutBuf.IsSilent() ? "silence " : "sound "; }
    void ResetMeter() override { mCalls += "reset "; }
    std::string mCalls;
};
}

TEST(AudioNodes, ClipsPlayTheirSource)
{
    const TestFolder folder;
    // Channel 1 changes from -0.5 to -0.25 at frame 48000, one second in, so its level tells on
    // which side of that second a read began. Channel 0 stays at 0.2.
    const auto file =
        MakeTestAudioFile(folder.GetPath("stereo.wav"), 2, 4 * 48000, [](Ulvo::UInt32 inChannel, Ulvo::SInt64 inFrame) {
            return inChannel == 0 ? 0.2f : inFrame < 48000 ? -0.5f : -0.25f;
        });
    ASSERT_EQ(file->Build({}, {}), 0);
    const IAudioGeneratorRef stream = MakeStream(file);
    const IAudioGeneratorRef clip = MakeClip(MakeContent(stream, 0, 0));
    clip->StartRendering();
    EXPECT_EQ(GetSamples(clip, 0, 2048, 0), std::vector<float>(2048, 0.2f));
    EXPECT_EQ(GetSamples(clip, 0, 2048, 1), std::vector<float>(2048, -0.5f));
    EXPECT_EQ(GetSamples(MakeClip(MakeContent(stream, 0, 0), 1), 0, 1, 1)[0], -0.25f); // starts later in its source
    // A rate factor of 0 is accepted and gives silence.
    EXPECT_EQ(GetSamples(MakeClip(MakeContent(stream, 0, 0), 0, 0), 0, 1)[0], 0);
    // A source channel that does not exist, however large its number, must not disturb the other
    // output channel. The next line checks that the output channel mapped to a missing one is
    // silent.
    EXPECT_EQ(GetSamples(MakeClip(MakeContent(stream, 0, 0), 0, 1, {{0, 1}, {1, 4000000000u}}), 0, 1, 0)[0], -0.5f);
    EXPECT_EQ(GetSamples(MakeClip(MakeContent(stream, 0, 0), 0, 1, {{0, 1}, {1, 7}}), 0, 1, 1)[0], 0);
    EXPECT_EQ(GetSamples(MakeStream(file, 1), 0, 1, 0)[0], -0.5f);
    // The file has channels 0 and 1, so asking for channel 2 gives silence, not an error.
    EXPECT_EQ(GetSamples(MakeStream(file, 2), 0, 1, 0)[0], 0);

    // Seconds 1 to 3 of a file of four seconds: clip time 0 is file time 1, where channel 1 is
    // already at -0.25.
    const IAudioGeneratorRef part = MakeClip(MakeContent(stream, 1, 3));
    EXPECT_EQ(GetSamples(part, 0, 1, 1)[0], -0.25f);
    // The buffer starts 1000 frames before clip time 2, which is file time 3 and the end of the
    // range. Sample 999 is therefore the last with sound, although the file itself goes on for
    // another second.
    const std::vector<float> end = GetSamples(part, 2 - 1000 / 48000.0);
    EXPECT_EQ(end[999], 0.2f);
    EXPECT_EQ(end[1000], 0);
    EXPECT_EQ(GetSamples(part, 2.5), std::vector<float>(2048));

    // An offset of one second makes the stream silent before time 1, and a clone keeps it. The
    // clips above were made from this same stream, so their checks come first.
    IOffsetablePreviewRef(stream)->SetOffset(TickTime(1.0));
    EXPECT_EQ(GetSamples(stream, 0.5, 1)[0], 0);
    EXPECT_EQ(GetSamples(stream, 1, 1)[0], 0.2f);
    EXPECT_EQ(GetSamples(stream->Clone(), 0.5, 1)[0], 0);
}

TEST(AudioNodes, OtherRatesAreInterpolatedWithoutDelay)
{
    const TestFolder folder;
    // The sound as a function of time gives the exact value between frames too, which is what
    // interpolated samples are compared with.
    const auto getSound = [](double inSeconds) { return 0.5 * std::sin(2 * std::numbers::pi * 1000 * inSeconds); };
    const auto file = MakeTestAudioFile(
        folder.GetPath("sine.wav"), 1, 44100,
        [&](Ulvo::UInt32, Ulvo::SInt64 inFrame) { return float(getSound(double(inFrame) / 44100)); },
        kFrameRate_Audio44100);
    ASSERT_EQ(file->Build({}, {}), 0);
    for (const double speed : {0.5, 1.0, 3.0}) {
        // The rate factor counts file frames per output frame. Speed 1 needs 44100 / 48000 =
        // 0.91875, which makes one second of output use up one second of the file.
        const IAudioGeneratorRef clip =
            MakeClip(MakeContent(MakeStream(file), 0, 0, kFrameRate_Audio44100), 0, speed * 44100 / 48000);
        const std::vector<float> samples = GetSamples(clip, 0.1, 20000);
        // Only the first 5000 samples are compared. At speed 3 they reach 3 * (0.1 + 5000 / 48000)
        // = 0.6125 s into the file, whereas the whole request of 20000 runs past its end at 1 s.
        for (std::size_t i = 0; i < 5000; ++i)
            ASSERT_NEAR(samples[i], getSound((0.1 + double(i) / 48000) * speed), 2e-5) << speed << ' ' << i;
    }
    // A start between two frames
    const TickTime start =
        TickTime(4410, kFrameRate_Audio44100) + TickTime::TicksToTime(kFrameRate_Audio44100.GetTicksPerFrame() / 3);
    AudioBuffer buffer;
    buffer.Init(1, 100);
    MakeStream(file)->GetAudioData(start, buffer, 0);
    // Sample i lies at file frame 4410 + i + 1/3. The stream thus advances one file frame per
    // sample, although it was made for 48000, and interpolates only for the fraction in its start.
    for (int i = 0; i < 100; ++i) ASSERT_NEAR(buffer.GetChannel(0)[i], getSound((4410 + i + 1 / 3.0) / 44100), 2e-5);
    // The samples are not compared with any sound here. What counts is that reading returns at
    // extreme factors, infinity included, and that a buffer flagged as silent holds zeros.
    for (const double factor : {1e-300, 1e6, 1e300, std::numeric_limits<double>::infinity()})
        GetSamples(MakeClip(MakeContent(MakeStream(file), 0, 0), 1, factor), 1, 100);
}

TEST(AudioNodes, MulticamFollowsTheSelectedTrack)
{
    const TestFolder folder;
    AudioGenerators generators;
    // Each file has one constant level, so a single sample tells which generator was heard.
    for (const float level : {0.25f, 0.5f}) {
        const auto file = MakeTestAudioFile(folder.GetPath(level < 0.5f ? "a.wav" : "b.wav"), 1, 48000,
                                            [=](Ulvo::UInt32, Ulvo::SInt64) { return level; });
        ASSERT_EQ(file->Build({}, {}), 0);
        generators.push_back(MakeStream(file));
    }
    // The test and the renderer share this value, so a new selection takes effect at the next read
    // without building the renderer again.
    const auto selected = std::make_shared<Ulvo::AtomicValue>(1);
    IAudioGeneratorRef multicam;
    EXPECT_EQ(CreateAudioContentMulticamRenderer({}, kRate, kRate, generators, selected, false, {}, {}, multicam), 0);
    EXPECT_EQ(GetSamples(multicam, 0, 1)[0], 0.5f);
    *selected = 0;
    EXPECT_EQ(GetSamples(multicam, 0, 1)[0], 0.25f);
    // With two generators, 2 is one past the last and -1 lies before the first. Both select
    // nothing and give silence.
    for (const int none : {2, -1}) {
        *selected = none;
        EXPECT_EQ(GetSamples(multicam, 0, 1)[0], 0);
    }
}

TEST(AudioNodes, DescribeWhatIsNotRendered)
{
    const IAudioRenderContextRef context = CreateAudioRenderContext({});
    IAudioGeneratorRef silent, track, group;
    IAudioProcessorRef fader;
    IAudioPanProcessorRef panner;
    EXPECT_EQ(CreateSilentRenderer(ZB::MakeStereoChannelLabels(), silent), 0);
    EXPECT_TRUE(silent->IsSilent());
    EXPECT_EQ(CreateAudioFaderRenderer(context, kRate, {{}, {}}, fader), 0);
    EXPECT_EQ(CreateDirectAudioPanProcessorRenderer(context, kRate, kPan_StereoTo51, 0, {0, 1}, {}, panner), 0);
    const auto muted = std::make_shared<Ulvo::AtomicValue>(0);
    EXPECT_EQ(CreateAudioClipTrackRenderer(
                  context, kRate,
                  {IAudioTrackRenderableItemRef(silent), CreateSilentAudioTrackRenderableItem({}, {}, kRate)}, context,
                  muted, {fader}, panner, ZB::kAudioChannelType_Stereo, ZB::MakeStereoChannelLabels(), track),
              0);
    // One dependency entry and one delay for the one generator; the lists must be of equal length,
    // as the reports further down show.
    EXPECT_EQ(CreateAudioTrackGroupRenderer(context, kRate, {track}, {{}}, {TickTime()}, {}, {}, group), 0);

    const auto* const found = GetNode<AudioClipTrackNode>(GetNode<AudioTrackGroupNode>(group)->mGenerators[0]);
    // GetNode gives null when the node is of another type, so this has to stop the test before
    // found is dereferenced.
    ASSERT_TRUE(found);
    *muted = 1;
    // The node holds the test's own atomic and not a copy, so a change made after creation shows
    // up here.
    EXPECT_EQ(found->mMutedBySolo->load(), 1);
    EXPECT_EQ(GetNode<AudioFaderNode>(found->mProcessors[0])->mParams.size(), 2u);
    EXPECT_EQ(GetNode<DirectAudioPanNode>(found->mPanProcessor)->mType, kPan_StereoTo51);
    // A silent renderer used as an item is still an ordinary item, even though its IsSilent is
    // true. Only the one from CreateSilentAudioTrackRenderableItem is recognised, and it too can
    // be used as a generator.
    EXPECT_FALSE(IsSilentAudioTrackRenderableItem(found->mItems[0]));
    EXPECT_TRUE(IsSilentAudioTrackRenderableItem(found->mItems[1]));
    EXPECT_TRUE(IAudioGeneratorRef(found->mItems[1]));
    // Another node type, a null reference and an object that is no such node all give null instead
    // of failing.
    EXPECT_FALSE(GetNode<AudioClipNode>(track));
    EXPECT_FALSE(GetNode<AudioClipNode>({}));
    EXPECT_FALSE(GetNode<AudioClipNode>(context));

    // Gathers failed assertions as text from here on. Take is expected to return just those
    // reported since the previous Take.
    TestReports reports;
    // A track node can be described but not rendered: it fills the buffer with zeros and reports
    // an assertion.
    EXPECT_EQ(GetSamples(track, 0), std::vector<float>(2048));
    EXPECT_EQ(reports.Take(), Reported{"assertion false: This audio node is not rendered."});
    // Both lists are empty while there is one generator. Each mismatch is reported, yet the
    // creation still returns 0.
    EXPECT_EQ(CreateAudioTrackGroupRenderer(context, kRate, {track}, {}, {}, {}, {}, group), 0);
    EXPECT_EQ(reports.Take(), (Reported{"assertion inDependencies.size() == inGenerators.size(): ",
                                        "assertion inDelays.size() == inGenerators.size(): "}));
    // The reference starts out non-null to show that a failed creation leaves it untouched.
    IAudioGeneratorRef same = group;
    EXPECT_EQ(CreateAudioStreamRenderer(context, kRate, {}, -1, 1, {}, same), kResult_InvalidArgument);
    EXPECT_EQ(same, group);
}

TEST(AudioNodes, MetersHearEveryBuffer)
{
    const auto meter = Ulvo::MakeObject<TestMeter>();
    IAudioProcessorRef processor;
    AudioRenderContextSettings settings;
    settings.mOutputDelay = TickTime::TicksToTime(5);
    EXPECT_EQ(CreateAudioMeterRenderer(CreateAudioRenderContext(settings), kRate, meter, processor), 0);
    AudioBuffer buffer;
    // A buffer fresh from Init is not flagged as silent, so the meter notes "sound" although
    // nothing was written into it.
    buffer.Init(1, 8);
    processor->StartRendering();
    processor->ProcessAudioData(TickTime(), buffer);
    processor->StartRendering();
    buffer.FillWithSilence();
    processor->ProcessAudioData(TickTime(), buffer);
    // The meter is told the context's output delay once, ahead of the first buffer. It is reset
    // between the two buffers, where rendering starts again, and it gets the silent buffer as
    // well.
    EXPECT_EQ(meter->mCalls, "delay 5 sound reset silence ");
}

TEST(AudioRenderContext, ClonesTrackGroupsWithinOneBuild)
{
    const IAudioRenderContextRef context = CreateAudioRenderContext({});
    const auto owner = Ulvo::MakeObject<TestMeter>(); // any object
    IAudioGeneratorRef group, clone;
    const auto tryClone = [&](const IAudioRenderContextRef& inContext) {
        return CreateAudioTrackGroupRendererViaCloning(inContext, kRate, owner, clone);
    };
    // Depth 1 opens the build. Nothing has been created for owner yet, so there is nothing to
    // clone.
    context->Descend();
    EXPECT_EQ(tryClone(context), kResult_NothingToClone);
    // Creating a group with an owner is what makes it available for cloning under that owner.
    EXPECT_EQ(CreateAudioTrackGroupRenderer(context, kRate, {}, {}, {}, ZB::Make51ChannelLabels(), owner, group), 0);
    EXPECT_EQ(tryClone(context), 0);
    // The clone is an object of its own but carries the channel labels of the first group.
    EXPECT_NE(clone, group);
    EXPECT_EQ(GetNode<AudioTrackGroupNode>(clone)->mChannels, ZB::Make51ChannelLabels());
    EXPECT_EQ(tryClone({}), kResult_NothingToClone);
    // Disabling only hides the group: once cloning is enabled again, it is still found below.
    context->SetCloningDisabled(true);
    EXPECT_EQ(tryClone(context), kResult_NothingToClone);
    context->SetCloningDisabled(false);
    // Going down to depth 2 and back to 1 keeps the group. Only the return to depth 0 ends the
    // build and forgets it.
    context->Descend();
    context->Ascend();
    EXPECT_EQ(tryClone(context), 0);
    context->Ascend();
    EXPECT_EQ(tryClone(context), kResult_NothingToClone);

    TestReports reports;
    // One Ascend too many is reported and leaves the depth at 0 instead of letting it go negative.
    context->Ascend();
    EXPECT_EQ(reports.Take(), Reported{"assertion mDepth > 0: "});
    EXPECT_EQ(context->GetDepth(), 0);
    EXPECT_EQ(context->GetRecordEnd(), kTime_Max);
}

TEST(AudioTrackRenderableItem, TimesFallOnFrames)
{
    // An open start stays at kTime_Min. The number of frames up to zero does not fit, so the count
    // stops at 4294967295, the largest 32-bit value.
    const auto open = CreateSilentAudioTrackRenderableItem(kTime_Min, kTime_Zero, kRate);
    EXPECT_EQ(open->GetStart(), kTime_Min);
    EXPECT_EQ(open->GetEnd(), kTime_Zero);
    EXPECT_EQ(open->GetFrameCount(), 4294967295u);
    // 100 ticks are less than one frame, so both ends drop them and exactly one second, 48000
    // frames, remains.
    const TickTime part = TickTime::TicksToTime(100);
    const auto item = CreateSilentAudioTrackRenderableItem(TickTime(1.0) + part, TickTime(2.0) + part, kRate);
    EXPECT_EQ(item->GetStart(), TickTime(1.0));
    EXPECT_EQ(item->GetEnd(), TickTime(2.0));
    EXPECT_EQ(item->GetFrameCount(), 48000u);
}

TEST(AudioFilterControl, TellsItsFilter)
{
    // Only the two parameter values do anything; the other overrides are there because the
    // interface demands them. The test reads mValues directly to see what the control wrote.
    class TestFilter : public IAudioFilter {
        ULVO_OBJECT(TestFilter, IAudioFilter)
    public:
        UTF16String GetDisplayName() const override { return {}; }
        Ulvo::ImmutableString GetMatchName() const override { return {}; }
        bool GetFilterFlag() const override { return false; }
        Ulvo::SInt32 GetPresetCount() const override { return 0; }
        Ulvo::SInt64 SelectPreset(Ulvo::SInt32, bool) override { return 0; }
        UTF16String GetPresetName(Ulvo::SInt32) const override { return {}; }
        Ulvo::UInt32 GetNumParameters() const override { return 2; }
        float GetParameterValue(Ulvo::SInt32 inIndex) const override { return mValues[inIndex]; }
        void SetParameterValue(Ulvo::SInt32 inIndex, float inValue) override { mValues[inIndex] = inValue; }
        UTF16String GetParameterName(Ulvo::SInt32) const override { return {}; }
        UTF16String GetParameterUnits(Ulvo::SInt32) const override { return {}; }
        void GetOpaqueData(ZB::BinaryData&) const override {}
        void SetOpaqueData(const ZB::BinaryData&) override {}
        Ulvo::SInt32 GetDelay() const override { return 0; }
        IAudioFilterRef Clone() const override { return {}; }
        void SetParameterControls(const std::vector<ZB::IControlRef>&) override {}
        void ComponentDestroyed() override {}
        bool NeedsOwnInstance() const override { return false; }
        float mValues[2] = {0, 0.25f};
    };
    const auto filter = Ulvo::MakeObject<TestFilter>();
    // The control stands for parameter 1 and takes over the filter's present value, 0.25.
    AudioFilterControl control(filter, 1);
    EXPECT_EQ(control.GetValue(), 0.25f);
    EXPECT_EQ(control.ToString(), u"0.250000000000");
    control.SetValue(0.5f);
    EXPECT_EQ(filter->mValues[1], 0.5f);
    // Changed behind the control's back, so that a Clone which wrote the control's own 0.5 to the
    // filter would be noticed.
    filter->mValues[1] = 0.75f;
    const ZB::ParamValuePtr copy = control.Clone();
    EXPECT_EQ(filter->mValues[1], 0.75f);
    static_cast<ZB::ParamValue<float>&>(*copy).SetValue(1);
    EXPECT_EQ(filter->mValues[1], 1);
    // Setting the copy reached the shared filter but not this control, which still returns the
    // value that it was last given.
    EXPECT_EQ(control.GetValue(), 0.5f);
}
