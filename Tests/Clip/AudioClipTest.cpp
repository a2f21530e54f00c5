/*
 * Tests how an audio clip assigns channels, copies, saves, renders, hashes and measures its sound.
 * Each test gets a new fixture with a root, a stereo content and a mono content, and adds its
 * clips to that root. GetChannels reduces a clip's assignments to pairs of content and channel
 * index, which many of the tests compare. TakeMessages also empties the list it returns, so each
 * count covers what happened since the call before.
 */
#include "TestContent.h"
#include <CV/Component/IComponentParam.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <Clip/AudioClip.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/Serializer.h>
#include <Core/TestProgress.h>
#include <Core/TestRoot.h>
#include <Core/Transaction.h>
#include <Project/ProjectLoader.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/TestFolder.h>
#include <cmath>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

const FrameRate kRate = qelmediatypes::kFrameRate_Audio48000;
using Channels = std::vector<std::pair<const TestContent*, SInt32>>;

class AudioClipTest : public testing::Test {
protected:
    AudioClipTest() { TestContent::RegisterClass(); }
    AudioClipRef AddClip(const TestContent::Ref& inContent)
    {
        const AudioClipRef clip = AudioClip::Create(IAudioRenderableRef(inContent), kRate);
        mRoot->AddChild(clip);
        return clip;
    }
    // The pairs hold raw pointers, so they compare by identity: a copied content is not equal to
    // its original. An assignment without content gives nullptr.
    static Channels GetChannels(const AudioClipRef& inClip)
    {
        Channels channels;
        for (const auto& secondary : inClip->GetSecondaryContents())
            channels.emplace_back(InterfaceRef<TestContent>(secondary->GetContent()).Get(),
                                  secondary->GetChannelIndex());
        return channels;
    }
    const InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
    const TestContent::Ref mStereo = TestContent::Create(TickTime(100.0)),
                           mMono = TestContent::Create(TickTime(100.0), ZB::kAudioChannelType_Mono);
    // Must stay below mStereo and mMono, since members are initialized in the order of their
    // declaration.
    TestContent* const mA = mStereo.Get();
    TestContent* const mB = mMono.Get();
};

TEST_F(AudioClipTest, PlaysTheChannelsOfItsContent)
{
    for (const auto type : {ZB::kAudioChannelType_Mono, ZB::kAudioChannelType_Stereo, ZB::kAudioChannelType_51,
                            ZB::kAudioChannelType_16Channel}) {
        const AudioClipRef clip = AddClip(TestContent::Create(TickTime(1.0), type));
        EXPECT_EQ(clip->GetSecondaryContentCount(), ZB::GetAudioChannelCount(type));
        EXPECT_EQ(clip->GetAudioChannelType(), type);
        EXPECT_EQ(clip->GetAudioChannelLayout(), ZB::CreateAudioChannelLayout(type));
        // Starts at a value that no case expects, so the check below fails if the call leaves it
        // alone. For stereo the last assignment must report channel 1.
        SInt32 channel = -1;
        EXPECT_TRUE(clip->GetSecondaryAssignment(clip->GetSecondaryContentCount() - 1, channel) == clip->GetContent());
        EXPECT_EQ(channel, SInt32(clip->GetSecondaryContentCount()) - 1);
    }
    // Compares the count alone, not the type and layout as the loop does.
    EXPECT_EQ(AddClip(TestContent::Create(TickTime(1.0), ZB::kAudioChannelType_8Channel))->GetSecondaryContentCount(),
              8u);
}

TEST_F(AudioClipTest, ChangesItsNumberOfChannels)
{
    const AudioClipRef clip = AddClip(mStereo);
    // Shrinking keeps the first assignment, and growing again gives the second channel its own
    // index back.
    clip->SetAudioChannelType(ZB::kAudioChannelType_Mono);
    EXPECT_EQ(GetChannels(clip), (Channels{{mA, 0}}));
    EXPECT_EQ(clip->GetAudioChannelCount(), 1u);
    clip->SetAudioChannelType(ZB::kAudioChannelType_Stereo);
    EXPECT_EQ(GetChannels(clip), (Channels{{mA, 0}, {mA, 1}}));
    // Channels beyond the two of the content stay without a source, here seen at index 2.
    clip->SetAudioChannelType(ZB::kAudioChannelType_16Channel);
    EXPECT_EQ(GetChannels(clip)[2], Channels::value_type(mA, -1));
    // Back to two channels, so that the next step starts from a known state.
    clip->SetAudioChannelType(ZB::kAudioChannelType_Stereo);
    TestReports reports;
    // Unlike with 16 channels, the two extra ones play channel 0 of the content, and the clip
    // reports it.
    clip->SetAudioChannelType(ZB::kAudioChannelType_4Channel);
    EXPECT_EQ(GetChannels(clip), (Channels{{mA, 0}, {mA, 1}, {mA, 0}, {mA, 0}}));
    EXPECT_EQ(reports.Take().size(), 1u); // its layout is stereo

    // Drops the messages of the changes above, so that the next count covers the two updates
    // alone.
    mRoot->TakeMessages<AudioClipChannelsChangedMessage>();
    clip->UpdateChannelsFromContent();
    // The second call finds the channels already right and sends nothing, hence one message for
    // two calls.
    clip->UpdateChannelsFromContent();
    EXPECT_EQ(GetChannels(clip), (Channels{{mA, 0}, {mA, 1}}));
    EXPECT_EQ(mRoot->TakeMessages<AudioClipChannelsChangedMessage>().size(), 1u);
    const AudioClipRef quad = AddClip(TestContent::Create(TickTime(1.0), ZB::kAudioChannelType_4Channel));
    // The clip already has one channel for each of its content, so nothing changes and no message
    // goes out.
    quad->UpdateChannelsFromContent();
    EXPECT_EQ(mRoot->TakeMessages<AudioClipChannelsChangedMessage>().size(), 0u);

    // The two channels play different sounds here, so they cannot become one. Once both play
    // channel 0 of the same content, the call succeeds and leaves a single assignment.
    EXPECT_FALSE(clip->CollapseMonoAsStereo());
    clip->ReplaceSecondaryContent(mStereo, 0, 1);
    EXPECT_TRUE(clip->CollapseMonoAsStereo());
    EXPECT_EQ(GetChannels(clip), (Channels{{mA, 0}}));
}

TEST_F(AudioClipTest, AssignsOtherChannelsWithUndo)
{
    const AudioClipRef clip = AddClip(mStereo);
    const Channels before = GetChannels(clip);
    // Each row holds an action, the channels expected after it and the number of
    // ClipChangedMessages. The arguments of CreateAssignSecondaryContentAction are the content,
    // its channel and the channel of the clip. CreateSetSecondaryAssignmentAction differs: it
    // replaces the content but keeps index 1, though mono has no such channel, and sends no
    // message.
    const struct {
        IActionRef mAction;
        Channels mChannels;
        std::size_t mMessages;
    } edits[] = {
        {clip->CreateAssignSecondaryContentAction(mMono, 0, 1), {{mA, 0}, {mB, 0}}, 1},
        {clip->CreateAssignSecondaryContentAction(mMono, 1, 1),
         {{mA, 0}, {nullptr, -1}},
         1}, // mono has no such channel
        {clip->CreateAssignSecondaryContentAction(mStereo, -1, 0), {{nullptr, -1}, {mA, 1}}, 1},
        {clip->CreateAssignSecondaryContentAction({}, 0, 0), {{nullptr, 0}, {mA, 1}}, 1},
        {clip->CreateSetSecondaryAssignmentAction(1, mMono), {{mA, 0}, {mB, 1}}, 0},
        {clip->CreateSetGainAction(0.5f), before, 1},
    };
    // The actions were all made for the untouched clip, so each must be undone before the next one
    // runs.
    for (const auto& edit : edits) {
        EXPECT_FALSE(edit.mAction->NeedsNoDataLock());
        EXPECT_EQ(mRoot->Execute(edit.mAction), 0);
        EXPECT_EQ(GetChannels(clip), edit.mChannels);
        EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), edit.mMessages);
        mRoot->Undo();
        EXPECT_EQ(GetChannels(clip), before);
        EXPECT_EQ(clip->GetGain(), 1.0f);
        // Undo must send as many messages as the action did.
        EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), edit.mMessages);
    }
    TestReports reports;
    // The clip has channels 0 and 1, so 2 is out of range. The second call may throw while the
    // action is made or while it runs, as the macro encloses both.
    EXPECT_ANY_THROW(clip->CreateSetSecondaryAssignmentAction(2, mMono));
    EXPECT_ANY_THROW(mRoot->Execute(clip->CreateAssignSecondaryContentAction(mMono, 0, 2)));
    EXPECT_EQ(GetChannels(clip), before);
}

TEST_F(AudioClipTest, ACopyPlaysItsOwnContent)
{
    const AudioClipRef clip = AddClip(mStereo);
    // The clip plays its own content on one channel and a foreign one on the other, because a copy
    // treats them differently.
    clip->SetSecondaryContents({MakeObject<SecondaryContent>(mStereo, 1), MakeObject<SecondaryContent>(mMono, 0)});
    clip->SetGainInternal(0.5f);
    clip->SetSecondaryIndex(3);
    const AudioClipRef copy(clip->CreateCopy()), sharing(clip->CreateCopySharingContent(false));
    // The copy gets a content of its own, and the assignment that pointed at mA now points at
    // that. The mono content is not the clip's own, so the copy goes on using mB.
    const InterfaceRef<TestContent> own(copy->GetContent());
    EXPECT_NE(own.Get(), mA);
    EXPECT_EQ(GetChannels(copy), (Channels{{own.Get(), 1}, {mB, 0}}));
    EXPECT_EQ(copy->GetGain(), 0.5f);
    EXPECT_EQ(copy->GetSecondaryIndex(), 3u);
    EXPECT_EQ(sharing->GetSecondaryContents(), clip->GetSecondaryContents());
}

TEST_F(AudioClipTest, SavesAndLoadsOnBothRoads)
{
    const TestFolder folder;
    const ImmutableString key = ImmutableString::CreateStatic("Project");
    // Loads the same text through ProjectLoader and through Serializer, saves both results and
    // expects equal text. The returned pair comes from the Serializer.
    const auto load = [&](const std::string& inText) {
        folder.Write("Film.vqproj", inText);
        UlvoUnknownRef fast;
        AudioClipRef general;
        EXPECT_EQ(ProjectLoader::LoadProject(folder.GetPath("Film.vqproj"), {}, fast), 0);
        EXPECT_TRUE(ResultSucceeded(Serializer::LoadObject(inText, key, {}, general)));
        std::string fastText, generalText;
        Serializer::SaveObject(fast, key, {}, 1, fastText);
        Serializer::SaveObject(general, key, {}, 1, generalText);
        EXPECT_EQ(fastText, generalText);
        return std::pair(general, generalText);
    };
    const AudioClipRef clip = AddClip(mStereo);
    // Covers a normal assignment, one without content and one with content but no channel.
    clip->SetSecondaryContents({MakeObject<SecondaryContent>(mStereo, 1), MakeObject<SecondaryContent>(),
                                MakeObject<SecondaryContent>(mMono, -1)});
    clip->SetGainInternal(0.25f);
    clip->SetSecondaryIndex(3);
    clip->SetAudioChannelLayout(ZB::AudioChannelLayout(3));
    std::string text;
    Serializer::SaveObject(clip, key, {}, 1, text);
    const auto [loaded, again] = load(text);
    // Saving what was loaded must give the first text again, character for character.
    EXPECT_EQ(again, text);
    EXPECT_EQ(loaded->GetAudioChannelCount(), 3u);
    EXPECT_EQ(loaded->GetSecondaryIndex(), 3u);
    const Channels channels = GetChannels(loaded);
    ASSERT_EQ(channels.size(), 3u);
    // Loading makes new content objects, so only the index can be compared here, while the empty
    // assignment can be compared whole.
    EXPECT_EQ(channels[0].second, 1);
    EXPECT_EQ(channels[1], Channels::value_type(nullptr, -1));
    EXPECT_EQ(channels[2].second, -1);

    // Before version 4 a clip played all of its content, or one channel on two.
    const std::string version = "Version=\"8\"", gain = "<Gain>";
    for (const bool monoAsStereo : {false, true}) {
        std::string old = text;
        // find returns the first match, so later objects in the text keep their version.
        old.replace(old.find(version), version.size(), "Version=\"3\"");
        if (monoAsStereo) old.insert(old.find(gain), "<MonoAsStereo>true</MonoAsStereo>");
        const AudioClipRef oldClip = load(old).first;
        // The text still lists three assignments, but a clip of version 3 gets two. The second
        // plays channel 1, or channel 0 again if MonoAsStereo is set.
        ASSERT_EQ(oldClip->GetSecondaryContentCount(), 2u);
        EXPECT_EQ(oldClip->GetSecondaryContents()[1]->GetChannelIndex(), monoAsStereo ? 0 : 1);
        EXPECT_EQ(oldClip->GetAudioChannelLayout(), ZB::MakeStereoChannelLabels());
    }
}

TEST_F(AudioClipTest, RendersWhatItsChannelsPlay)
{
    const AudioClipRef clip = AddClip(mStereo);
    mStereo->mSound = mMono->mSound = [](const TickTime&, UInt32) { return 0.5f; };
    mStereo->mRateRatio = 2.0;
    clip->SetRange({TickTime(10.0), TickTime(30.0), false});
    clip->SetGainInternal(0.5f);
    // Returns a copy of the node, which can be examined after the renderer is gone.
    const auto render = [&] {
        SN::IAudioGeneratorRef renderer;
        EXPECT_EQ(clip->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer), 0);
        return *SN::GetNode<SN::AudioClipNode>(renderer);
    };
    clip->ReplaceSecondaryContent(mMono, 0, 1);
    SN::AudioClipNode node = render();
    // One generator for each content, as the two channels play different ones.
    EXPECT_EQ(node.mGenerators.size(), 2u);
    EXPECT_EQ(node.mStart, TickTime(10.0));
    EXPECT_EQ(node.mGain, 0.5f);
    // The clip has no speed of its own here, so the factor is the rate ratio of its content.
    EXPECT_EQ(node.mRateFactor, 2.0);
    EXPECT_EQ(clip->GetEffectiveSpeed(), 2.0);

    clip->SetRange({TickTime(70.0), TickTime(90.0), true});
    clip->ReplaceSecondaryContent(mStereo, 0, 1); // one channel on both sides
    node = render();
    EXPECT_EQ(node.mStart, TickTime(70.0));
    // 0.7071 is about 1/√2, which gives 0.35355 here. One channel played on two sides thus keeps
    // the power it has on one.
    EXPECT_FLOAT_EQ(node.mGain, 0.5f * 0.7071f);
    clip->SetSecondaryContents({MakeObject<SecondaryContent>(mStereo, -1), MakeObject<SecondaryContent>(mStereo, 1)});
    node = render();
    // The assignment with channel -1 has no entry in the map.
    EXPECT_EQ(node.mGenerators.begin()->second, (std::map<UInt32, UInt32>{{1, 1}}));
    mStereo->mChannelType = ZB::kAudioChannelType_Mono; // the file has lost that channel
    node = render();
    // The generator is still there, but no channel is routed through it.
    EXPECT_TRUE(node.mGenerators.begin()->second.empty());

    mStereo->mSound = nullptr;
    SN::IAudioGeneratorRef renderer;
    // Failures are negative results, and the renderer must stay empty.
    EXPECT_LT(clip->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer), 0);
    EXPECT_FALSE(renderer);
}

TEST_F(AudioClipTest, ItsChannelsStayInStepWhenWhatTheyPlayMoves)
{
    const AudioClipRef clip = AddClip(mStereo);
    // Each sample equals its time in seconds, so a rendered value tells which moment of a content
    // was played.
    mStereo->mSound =
        mMono->mSound = [](const TickTime& inTime, UInt32) { return static_cast<float>(inTime.ToSeconds()); };
    clip->ReplaceSecondaryContent(mMono, 0, 1);
    clip->SetRange({TickTime(10.0), TickTime(30.0)});
    const auto expect = [&](float inOwn, float inOther) {
        SN::IAudioGeneratorRef renderer;
        ASSERT_EQ(clip->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer), 0);
        SN::AudioBuffer buffer;
        // Two channels of one frame are enough, since only the first sample matters.
        buffer.Init(2, 1);
        renderer->GetAudioData(kTime_Zero, buffer, 0);
        EXPECT_FLOAT_EQ(buffer.GetChannel(0)[0], inOwn);
        EXPECT_FLOAT_EQ(buffer.GetChannel(1)[0], inOther);
    };
    expect(10, 10);
    // The clip's own channel stays at 10 and the other one moves the opposite way, to 10 - 2 = 8.
    clip->KeepInStep(mStereo, TickTime(2.0), Transaction::Create());
    expect(10, 8);
    // Moving the other content by 5 shifts its channel alone, from 8 to 13.
    clip->KeepInStep(mMono, TickTime(5.0), Transaction::Create());
    expect(10, 13);
}

TEST_F(AudioClipTest, ItsHashFollowsItsSound)
{
    const AudioClipRef clip = AddClip(mStereo);
    std::set<AudioHashAccumulator> hashes;
    // True if no earlier call in this test gave the same hash. inForce goes on to AccumulateHash.
    const auto isNew = [&](bool inForce = false) {
        AudioHashAccumulator hash;
        clip->AccumulateHash(hash, inForce);
        EXPECT_EQ(hash.size(), 12u);
        return hashes.insert(hash).second;
    };
    EXPECT_TRUE(isNew());
    EXPECT_FALSE(isNew());
    // These edits are not undone, so each hash must differ from those of all the states before it.
    const IActionRef edits[] = {clip->CreateSetGainAction(2.0f), clip->CreateSetInPointAction(TickTime(1.0)),
                                clip->CreateSetPlaybackSpeedAction(2.0), clip->CreateSetPlayBackwardsAction(true),
                                clip->CreateSetSecondaryAssignmentAction(1, mMono)};
    for (const IActionRef& edit : edits) {
        mRoot->Execute(edit);
        EXPECT_TRUE(isNew());
    }
    mStereo->mFileState = 1; // without a message
    // The clip must notice the new file state by itself, as nothing told it.
    EXPECT_TRUE(isNew());
    // Passing true must give the same hash as the call before, not another one.
    EXPECT_FALSE(isNew(true));

    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    EXPECT_FALSE(isNew()); // it does nothing yet
    // Moves the keyframe from second 100 to second 50, which changes the speed and so the sound.
    mRoot->Execute(IComponentParamEditorRef(curve)->CreateMoveKeyframeAction(*curve->GetKeyframe(TickTime(100.0)),
                                                                             TickTime(50.0), 0));
    EXPECT_TRUE(isNew());
}

TEST_F(AudioClipTest, MeasuresTheStretchThatItPlays)
{
    int blocks = 0;
    mStereo->mSound = [&](const TickTime& inTime, UInt32 inChannel) { // louder from second to second
        // Counts reads of channel 0 at multiples of 2048 frames, which shows whether a measurement
        // read the sound at all.
        if (inChannel == 0 && inTime.GetTicks() % TickTime(2048, kRate).GetTicks() == 0) ++blocks;
        // At 2.5 seconds channel 1 gives -0.02. The values are negative, so the peak must be taken
        // from their size, not their sign.
        return inChannel == 0 ? 0.0f : static_cast<float>(std::floor(inTime.ToSeconds())) * -0.01f;
    };
    const AudioClipRef clip = AddClip(mStereo);
    clip->SetRange({TickTime(1.0), TickTime(3.0), false});
    clip->SetGainInternal(0.1f);
    // A measurement that is stopped returns -1, and the next call still measures in full.
    EXPECT_EQ(clip->CalculatePeakAmplitude(MakeObject<TestProgress>(/*inLastStep=*/0)), -1.0f);
    // Seconds 1 and 2 are played, so the peak is 0.02. With the gain of 0.1 it would be 0.002, so
    // the gain is left out.
    EXPECT_FLOAT_EQ(clip->CalculatePeakAmplitude({}), 0.02f);
    clip->SetPlaybackSpeedInternal(2.0);
    EXPECT_FLOAT_EQ(clip->CalculatePeakAmplitude({}), 0.02f);
    clip->SetRange({TickTime(5.0), TickTime(10.0), true});
    EXPECT_FLOAT_EQ(clip->CalculatePeakAmplitude({}), 0.09f);
    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    // Content that lasted 100 seconds now takes 200. Seconds 10 to 20 of the clip thus play 5 to
    // 10 of the content, with a peak of 0.09; at full speed it would be 0.19.
    IComponentParamPrivateRef(curve)->MoveKeyframe(*curve->GetKeyframe(TickTime(100.0)), TickTime(200.0));
    clip->SetRange({TickTime(10.0), TickTime(20.0), true}); // at half speed
    EXPECT_FLOAT_EQ(clip->CalculatePeakAmplitude({}), 0.09f);
    blocks = 0;
    // A new gain must not cause a new measurement, as the peak does not contain it.
    clip->SetGainInternal(0.2f);
    EXPECT_FLOAT_EQ(clip->CalculatePeakAmplitude({}), 0.09f);
    EXPECT_EQ(blocks, 0); // known already
    clip->ReplaceSecondaryContent(mStereo, 0, 1);
    // Both channels now play the silent channel 0, so the old peak must not be used again.
    EXPECT_EQ(clip->CalculatePeakAmplitude({}), 0.0f);
    mStereo->mContentType = kContentType_Sequence;
    // A sequence is not measured: the result is full level, although its channels are silent.
    EXPECT_EQ(clip->CalculatePeakAmplitude({}), 1.0f);
}

}
