/*
 * Checks how a group of clip tracks, submixes and a master track is turned into a graph of render
 * nodes, and how the preview IDs follow the sound of that group. A test edits the group, mostly by
 * undoable actions through Do, renders it and looks straight into the fields of the resulting
 * nodes, or compares preview IDs taken before and after. The tests share the undo history of
 * mRoot, so the number of steps undone has to match the number of actions done since the state
 * that is wanted back; changes made by direct setters are outside that count. Later tests repeat
 * edits while allocations fail, while a component refuses to render and while a second thread
 * builds the graph.
 */
#include "TestMixFixture.h"
#include <Clip/AudioClip.h>
#include <Component/Mixer/AudioFader.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/TestMemory.h>
#include <Project/TestProject.h>
#include <TestCode/SequenceTestUtils.h>
#include <atomic>
#include <mutex>
#include <random>
#include <thread>

using namespace CV;

namespace {

class MixGraphTest : public MixTest {
protected:
    /// The items of a track from zero on: "0-1 C1-2 T2-3 3-". C is a clip, T a transition, the rest silence.
    static std::string Describe(const SN::AudioItems& inItems)
    {
        // Starting from kTime_Min makes the first item begin there, and every later one has to
        // begin exactly where the one before it ended. That the row reaches kTime_Max shows only
        // in the text, as a last entry without an end, like "13-".
        std::ostringstream text;
        TickTime end = kTime_Min;
        for (const SN::IAudioTrackRenderableItemRef& item : inItems) {
            EXPECT_EQ(item->GetStart(), end) << "The row has a hole or an overlap.";
            end = item->GetEnd();
            // Items that end by zero are checked for holes but not printed. The tests therefore
            // index one further than the text suggests: the entry "0-1" is items[1], because
            // items[0] lies before zero.
            if (end <= kTime_Zero) continue;
            if (item->GetStart() > kTime_Zero) text << ' ';
            // The transition has to be asked for first, because whatever is neither a transition
            // nor silence is printed as a clip.
            if (SN::GetNode<SN::AudioTransitionNode>(item)) text << 'T';
            else if (!SN::IsSilentAudioTrackRenderableItem(item)) text << 'C';
            text << item->GetStart().ToSeconds() << '-';
            if (end != kTime_Max) text << end.ToSeconds();
        }
        return text.str();
    }

    // Gives one letter per processor in the order of the chain: X for a channel matrix, E for a
    // filter, S for a send, F for the fader and M for the meter. A node of another type adds no
    // letter, so it would go unnoticed in a comparison.
    static std::string Describe(const SN::AudioProcessors& inProcessors)
    {
        std::string text;
        for (const SN::IAudioProcessorRef& processor : inProcessors) {
            if (SN::GetNode<SN::AudioChannelMatrixNode>(processor)) text += 'X';
            if (SN::GetNode<SN::AudioFilterNode>(processor)) text += 'E';
            if (SN::GetNode<SN::AudioSendNode>(processor)) text += 'S';
            if (SN::GetNode<SN::AudioFaderNode>(processor)) text += 'F';
            if (SN::GetNode<SN::AudioMeterNode>(processor)) text += 'M';
        }
        return text;
    }

    static bool IsSilence(const SN::IAudioGeneratorRef& inNode) { return SN::GetNode<SN::SilentNode>(inNode); }

    // It is made before the body of a test runs, so it comes first in the group: its node is
    // mGenerators[0] and its delay mDelays[0]. Tracks that a test adds follow behind it, and the
    // submixes and the master come after the clip tracks.
    const AudioClipTrackRef mTrack = AddTrack();
};

// Five tracks give five generators: mTrack, muted, soloed, submix and the master. The muted clip
// track becomes a SilentNode that keeps its own channel count, here one, while the muted submix
// still has a mix track node with all of its sources.
TEST_F(MixGraphTest, AMixHasANodeForEachTrackInTheOrderOfTheFlow)
{
    const auto muted = AddTrack(kMono);
    const auto soloed = AddTrack();
    const auto submix = AddSubMix();
    Route(soloed, submix);
    const AudioSendRef before = Send(mTrack, 0, submix, /*inPreFader=*/true);
    const AudioSendRef behind = Send(mTrack, 1, submix);
    Do(muted->CreateSetMutedAction(true));
    Do(submix->CreateSetMutedAction(true));

    const auto& mix = Render<SN::AudioTrackGroupNode>(mGroup);
    ASSERT_EQ(mix.mGenerators.size(), 5u);
    EXPECT_EQ(mix.mChannels, ZB::MakeStereoChannelLabels());
    const auto& first = As<SN::AudioClipTrackNode>(mix.mGenerators[0]);
    // The send before the fader comes first, then the fader and the meter, and the other send
    // last.
    EXPECT_EQ(Describe(first.mProcessors), "SFMS");
    EXPECT_EQ(As<SN::AudioPanNode>(first.mPanProcessor).mType, SN::kPan_StereoToStereo);
    EXPECT_EQ(As<SN::SilentNode>(mix.mGenerators[1]).mChannels.size(), 1u);
    const auto getSources = [&](std::size_t inIndex) {
        return As<SN::AudioTrackInletNode>(As<SN::AudioMixTrackNode>(mix.mGenerators[inIndex]).mInlet).mSources;
    };
    // The track routed to the submix is listed ahead of the sends, although the sends belong to
    // mTrack, which comes earlier in the group. The master, below, lists the muted track as a
    // source too.
    EXPECT_TRUE(getSources(3) == (AudioGenerators{soloed, before, behind}));
    EXPECT_TRUE(getSources(4) == (AudioGenerators{mTrack, muted, submix}));

    // Solo reaches a graph that is playing already.
    mGroup->SetTrackSolo(soloed, true);
    EXPECT_EQ(*first.mMutedBySolo, 1);
    EXPECT_EQ(*As<SN::AudioClipTrackNode>(mix.mGenerators[2]).mMutedBySolo, 0);
}

// Delays add up from the end of the mix backwards. The master has 1 and the submix 100 + 1 = 101.
// From mTrack the way through the send takes 10 + 101 = 111, and the direct route 10 + 20 + 1 =
// 31. The longest way counts as the delay of the track, so the route has to be held back by 111 -
// 31 = 80.
TEST_F(MixGraphTest, FasterWaysWaitForTheSlowest)
{
    const auto submix = AddSubMix();
    Send(mTrack, 0, submix, /*inPreFader=*/true);
    AddFilter(mTrack, 0, /*inPreFader=*/true, 10);
    AddFilter(mTrack, 1, /*inPreFader=*/false, 20);
    AddFilter(submix, 0, /*inPreFader=*/true, 100);
    AddFilter(GetMaster(), 0, /*inPreFader=*/true, 1);
    EXPECT_EQ(mGroup->GetPreroll(), 10u + 100 + 1);

    for (const IAudioRenderableRef& sound :
         {IAudioRenderableRef(mGroup), CreateMixTrackSourceAudioGenerator(mGroup, GetMaster())}) {
        const auto& mix = Render<SN::AudioTrackGroupNode>(sound);
        EXPECT_EQ(mix.mDelays, (std::vector{TickTime(111, kRate), TickTime(101, kRate), TickTime(1, kRate)}));
        // The sends of a track come first in its dependencies and its route last, so entry 0 is
        // the send to the submix and entry 1 the route to the master.
        ASSERT_EQ(mix.mDependencies[0].size(), 2u);
        EXPECT_EQ(mix.mDependencies[0][0].mTargetTrackID, submix->GetTrackID());
        EXPECT_EQ(mix.mDependencies[0][0].mCompensation, 0);
        EXPECT_EQ(mix.mDependencies[0][1].mCompensation, 80);
    }
}

// Builds random mixes and checks for each way out of each track that the delay on the track before
// that way, its compensation and the delay of its target add up to the delay of the track itself.
// If one way were shorter, the same sound would arrive at the end twice, shifted in time.
TEST_F(MixGraphTest, AllWaysToTheEndOfTheMixAreEquallyLong)
{
    // The fixed seed gives the same sequence of numbers on every run, so a failing round can be
    // repeated.
    std::mt19937 random(1);
    const auto pick = [&](const auto& inChoices) { return inChoices[random() % std::size(inChoices)]; };
    for (int count = 0; count < 3; ++count) AddTrack();
    for (int count = 0; count < 4; ++count) AddSubMix();
    const auto edit = [&] {
        const AudioTrackImplRef track = pick(mGroup->GetAudioTracks());
        const AudioMixTrackRef target = pick(mGroup->GetMixTracks());
        // The master feeds nothing, and a track must not feed a target that already feeds it, or
        // the mix would contain a loop and its delays would have no end.
        const bool canFeed = track != GetMaster() && !mGroup->Feeds(target, track);
        // Half of the edits add a filter with a delay from 0 to 199. The others set the bypass of
        // the first component if it is a filter, change a route or add a send. An edit may also do
        // nothing, for example when the track cannot feed the target.
        if (random() % 2) return AddFilter(track, random() % 3, /*inPreFader=*/random() % 2, random() % 200);
        if (random() % 2) {
            const Components components = track->GetComponentChain()->GetComponents();
            if (const IAudioFilterComponentRef effect(components.front()); effect)
                Do(IComponentRef(effect)->CreateSetBypassAction(random() % 2));
        } else if (canFeed && random() % 2) {
            Route(track, target);
        } else if (canFeed && !track->FindSend(0)) {
            Send(track, 0, target, /*inPreFader=*/random() % 2);
        }
    };
    // Sums the delays of the components in front of the given send, leaving out bypassed ones
    // because they hold nothing up. An empty reference stands for the route: it matches no
    // component, so the loop runs through the whole chain.
    const auto getDelayBefore = [](const AudioTrackImplRef& inTrack, const AudioSendRef& inSend) {
        SInt32 delay = 0;
        for (const IComponentRef& component : inTrack->GetComponentChain()->GetComponents()) {
            if (component == IComponentRef(inSend)) break;
            if (!component->IsBypassed()) delay += IAudioProcessorRef(component)->GetDelay();
        }
        return delay;
    };
    for (int round = 0; round < 60; ++round) {
        // The edits are never undone, so the mix grows more tangled from round to round, up to 180
        // edits in the end.
        for (int count = 0; count < 3; ++count) edit();
        const AudioTracks tracks = mGroup->GetAudioTracks();
        const auto& mix = Render<SN::AudioTrackGroupNode>(mGroup);
        ASSERT_EQ(mix.mDelays.size(), tracks.size());
        EXPECT_EQ(TickTime(mGroup->GetPreroll(), kRate), std::ranges::max(mix.mDelays));
        for (const AudioMixTrackRef& track : mGroup->GetMixTracks()) { // the host renders its file with this preroll
            const IAudioRenderableRef sound = CreateMixTrackSourceAudioGenerator(mGroup, track);
            const auto& delays = Render<SN::AudioTrackGroupNode>(sound).mDelays;
            EXPECT_EQ(TickTime(sound->GetPreroll(), kRate), std::ranges::max(delays));
        }
        for (std::size_t index = 0; index < tracks.size(); ++index) {
            // The list has to be in the order of mDependencies, with the sends first and the route
            // last, because both are read with the same index below.
            std::vector<AudioSendRef> ways = tracks[index]->GetSends();
            ways.emplace_back(); // the route
            ASSERT_EQ(mix.mDependencies[index].size(), ways.size());
            for (std::size_t way = 0; way < ways.size(); ++way) {
                const SN::DelayDependency& dependency = mix.mDependencies[index][way];
                TickTime length(getDelayBefore(tracks[index], ways[way]) + dependency.mCompensation, kRate);
                // A target ID of 0 matches no track, so such a way has to reach the full delay by
                // the track's own components and its compensation alone.
                for (std::size_t target = 0; target < tracks.size(); ++target)
                    if (dependency.mTargetTrackID != 0 && tracks[target]->GetTrackID() == dependency.mTargetTrackID)
                        length = length + mix.mDelays[target];
                EXPECT_EQ(length, mix.mDelays[index]) << GetInlets();
            }
        }
    }
}

// A submix that nothing feeds gives two generators. Routing a second submix into it adds that one,
// while mTrack and the third submix, which do not lead there, stay out. Muting the submix silences
// the last generator, and the graph is still built.
TEST_F(MixGraphTest, TheSoundOfOneMixTrackHasAllThatFeedsIt)
{
    const auto first = AddSubMix();
    const auto second = AddSubMix();
    AddSubMix();
    const auto countNodes = [&] {
        return Render<SN::AudioTrackGroupNode>(CreateMixTrackSourceAudioGenerator(mGroup, first)).mGenerators.size();
    };
    EXPECT_EQ(countNodes(), 2u);
    Route(second, first);
    EXPECT_EQ(countNodes(), 3u);
    Do(first->CreateSetMutedAction(true));
    EXPECT_TRUE(
        IsSilence(Render<SN::AudioTrackGroupNode>(CreateMixTrackSourceAudioGenerator(mGroup, first)).mGenerators[2]));
}

// The generators keep their places when one track is built alone: index 0 is there but silent, and
// index 1 has the sound.
TEST_F(MixGraphTest, OneTrackCanBeBuiltAlone)
{
    AddTrack();
    const SN::IAudioRenderContextRef context = MakeContext();
    SN::IAudioGeneratorRef renderer;
    ASSERT_EQ(mGroup->CreateSoloTrackRenderer(context, 1, renderer), kResult_Success);
    EXPECT_TRUE(IsSilence(As<SN::AudioTrackGroupNode>(renderer).mGenerators[0]));
    EXPECT_FALSE(IsSilence(As<SN::AudioTrackGroupNode>(renderer).mGenerators[1]));
    EXPECT_FALSE(context->IsCloningDisabled());

    // Without a panner on the master the build throws. The context has to be left as it was found
    // even then, with cloning allowed and depth 0, since the caller may go on using it.
    GetMaster()->SetPanner({});
    EXPECT_ANY_THROW(mGroup->CreateSoloTrackRenderer(context, 1, renderer));
    mReports.Take();
    EXPECT_FALSE(context->IsCloningDisabled());
    EXPECT_EQ(context->GetDepth(), 0);
}

// Both calls share one context, and the Descend around them makes the group a nested one. The two
// outer nodes are different objects, but they hold the very same generators, so the tracks are not
// built a second time.
TEST_F(MixGraphTest, AMixThatIsNestedTwiceIsBuiltOnce)
{
    const SN::IAudioRenderContextRef context = MakeContext();
    SN::IAudioGeneratorRef first, second;
    context->Descend();
    mGroup->CreateRenderer(context, first);
    mGroup->CreateRenderer(context, second);
    context->Ascend();
    EXPECT_FALSE(first == second);
    EXPECT_TRUE(As<SN::AudioTrackGroupNode>(first).mGenerators == As<SN::AudioTrackGroupNode>(second).mGenerators);
}

// The clip named covered lies from 4 to 6, wholly beneath the transitions 3-5 and 5-7, so it gets
// no C of its own in the row and is reachable only through them. The muted clip shows as the
// silence 7-9, which is not merged with the gap 9-10 behind it.
TEST_F(MixGraphTest, TransitionsLieOverTheirClipsInOneRowWithoutHoles)
{
    EXPECT_EQ(Describe(Render<SN::AudioClipTrackNode>(mTrack).mItems), "0-");
    const auto first = AddClip(mTrack, 1, 4);
    const auto covered = AddClip(mTrack, 4, 6);
    const auto muted = AddClip(mTrack, 6, 9);
    const auto last = AddClip(mTrack, 10, 13);
    Do(muted->CreateSetMutedAction(true));
    AddTransition(mTrack, 1, 2, {}, first);
    AddTransition(mTrack, 3, 5, first, covered);
    AddTransition(mTrack, 5, 7, covered, muted);
    AddTransition(mTrack, 12, 13, last, {});

    const SN::AudioItems& items = Render<SN::AudioClipTrackNode>(mTrack).mItems;
    ASSERT_EQ(Describe(items), "0-1 T1-2 C2-3 T3-5 T5-7 7-9 9-10 C10-12 T12-13 13-");
    const auto& fadeIn = As<SN::AudioTransitionNode>(items[2]);
    const auto& cross = As<SN::AudioTransitionNode>(items[4]);
    const auto& toMuted = As<SN::AudioTransitionNode>(items[5]);
    EXPECT_TRUE(IsSilence(fadeIn.mOutgoing));
    EXPECT_TRUE(fadeIn.mIncoming == items[3]);
    // The piece of the clip in the row starts at 2, behind the transition, but its origin stays at
    // 1, where the clip itself starts. Otherwise the clip would play from its beginning again
    // after the fade.
    EXPECT_EQ(items[3]->GetOrigin(), TickTime(1.0));
    EXPECT_TRUE(cross.mOutgoing == items[3]);
    EXPECT_EQ(cross.mOutgoingOrigin, TickTime(1.0));
    EXPECT_EQ(cross.mIncomingOrigin, TickTime(4.0));
    EXPECT_EQ(cross.mDuration, TickTime(2.0));
    // Both transitions that touch the covered clip use one node for it, while the muted side of
    // the second one is silence.
    EXPECT_TRUE(toMuted.mOutgoing == cross.mIncoming);
    EXPECT_TRUE(IsSilence(toMuted.mIncoming));
    EXPECT_TRUE(IsSilence(As<SN::AudioTransitionNode>(items[9]).mIncoming));
}

// With 3 channels in use a track of 16 passes on channels 0 to 2 by a matrix that maps each to
// itself. A matrix set on the track takes precedence over that, and once all 16 channels are in
// use no matrix node is needed.
TEST_F(MixGraphTest, AnAdaptiveTrackPassesOnTheChannelsInUse)
{
    const auto track = AddTrack(k16);
    const auto getMatrix = [&] {
        const auto* const node =
            SN::GetNode<SN::AudioChannelMatrixNode>(Render<SN::AudioClipTrackNode>(track).mProcessors[0]);
        // The first processor may be of another type. An empty matrix stands for that case, and
        // the last check relies on it.
        return node ? node->mMatrix : ChannelMatrix();
    };
    Do(mGroup->CreateSetNumAdaptiveChannelsAction(3));
    EXPECT_EQ(getMatrix(), (ChannelMatrix{{0, {0}}, {1, {1}}, {2, {2}}}));
    Do(track->CreateSetMatrixAction({{0, {5}}}));
    EXPECT_EQ(getMatrix(), (ChannelMatrix{{0, {5}}}));
    Undo();
    Do(mGroup->CreateSetNumAdaptiveChannelsAction(16));
    EXPECT_EQ(getMatrix(), ChannelMatrix());
}

TEST_F(MixGraphTest, OnlyAClipThatNeedsItGetsTheSlowRenderer)
{
    // Playing backwards, or another speed with the pitch kept, needs the slow renderer even in
    // real time. Speed 2 without keeping the pitch depends on the context: the live node does it
    // in real time, and the time altered one otherwise.
    const struct {
        double mSpeed;
        bool mIsBackwards, mKeepsPitch, mIsRealtime, mIsAltered;
    } kCases[] = {{1, false, true, false, false},
                  {1, true, false, true, true},
                  {2, false, true, true, true},
                  {2, false, false, true, false},
                  {2, false, false, false, true}};
    const auto item = AddClip(mTrack, 0, 2, kMono);
    const IClipRef clip = item->GetClip();
    for (const auto& [speed, isBackwards, keepsPitch, isRealtime, isAltered] : kCases) {
        Do(clip->CreateSetPlaybackSpeedAction(speed));
        Do(clip->CreateSetPlayBackwardsAction(isBackwards));
        Do(clip->CreateSetMaintainPitchAction(keepsPitch));

        // Without a source factory the track plays it live all the same.
        const auto node = Render<SN::AudioClipTrackNode>(mTrack, MakeContext(isRealtime)).mItems[1];
        if (isAltered) {
            EXPECT_EQ(As<SN::TimeAlteredAudioClipTrackItemNode>(node).mPlaybackSpeed, speed);
            // The duration is the length of the clip on the track, 2 seconds, and does not shrink
            // with the speed.
            EXPECT_EQ(As<SN::TimeAlteredAudioClipTrackItemNode>(node).mDuration, TickTime(2.0));
        } else {
            const auto& live = As<SN::RealtimeAudioClipTrackItemNode>(node);
            EXPECT_EQ(As<SN::AudioPanNode>(live.mPanProcessor).mType, SN::kPan_MonoToStereo);
        }
        EXPECT_FALSE(mTrack->NeedToBuildSourceFiles(item));
    }
}

TEST_F(MixGraphTest, AClipKeepsItsPannerAsLongAsItsTrackHasTheSameChannels)
{
    const auto item = AddClip(mTrack, 0, 1, kMono);
    const IAudioPanProcessorRef panner = item->GetPanner();
    Do(SetValue(panner, 0.25f));
    // Cuts off the first 36 characters, in which the IDs of two copies may differ. What follows
    // has to be equal for each kind of copy, while the whole ID is equal only if the copy keeps
    // its IDs.
    const auto getHash = [](const IAudioRenderableRef& inSound) { return inSound->GetPreviewID().substr(36); };
    for (const auto mode : {kTrackItemCopy_Plain, kTrackItemCopy_KeepingIDs, kTrackItemCopy_WithoutComponents}) {
        const AudioClipTrackItemRef copy(item->CreateCopy(mode));
        EXPECT_EQ(getHash(copy), getHash(item));
        EXPECT_EQ(copy->GetPreviewID() == item->GetPreviewID(), mode == kTrackItemCopy_KeepingIDs);
    }

    const auto surround = AddTrack(k51);
    Do(mTrack->CreateRemoveItemAction(item));
    Do(item->CreateSetTrackIndexAction(1));
    Do(surround->CreateAddItemAction(item));
    EXPECT_EQ(item->GetOutputAudioChannelLayout(), ZB::Make51ChannelLabels());
    // The three steps are removing the item, changing its track index and adding it to the
    // surround track. The setting of 0.25 made earlier stays, and the item has to get back the
    // very panner object that holds it, not a new one with default values.
    mRoot->Undo(3);
    EXPECT_TRUE(item->GetPanner() == panner);

    const UTF16String panned = mGroup->GetPreviewID();
    item->ResetPanner();
    EXPECT_EQ(GetParamValue<float>(IComponentRef(item->GetPanner())->GetParam(0), kTime_Zero), 0.5f);
    EXPECT_NE(mGroup->GetPreviewID(), panned);
}

// Whichever way the clip comes to other channels, its effects and the input of its panner follow,
// while the output stays that of the stereo track. When the stereo content returns, so does the
// same panner object, and with it the settings made on it.
TEST_F(MixGraphTest, EffectsAndPannerTakeTheChannelsThatTheClipHas)
{
    const auto item = AddClip(mTrack, 0, 1);
    const IAudioPanProcessorRef panner = item->GetPanner();
    const auto getChannels = [&] {
        return std::pair(item->GetFormat().mEffectChannels, item->GetPanner()->GetInputChannelType());
    };
    for (const auto type : {kMono, k51}) {
        Do(item->CreateSetChildClipAction(MakeClip(0, 1, type)->GetChildClip()));
        EXPECT_EQ(getChannels(), std::pair(type, type));
        EXPECT_EQ(item->GetOutputAudioChannelLayout(), ZB::MakeStereoChannelLabels());
        Undo();
        EXPECT_EQ(getChannels(), std::pair(kStereo, kStereo));
        EXPECT_TRUE(item->GetPanner() == panner);
    }

    // The clip gets others where it is.
    const AudioClipRef clip(item->GetClip());
    const SecondaryContents both = clip->GetSecondaryContents();
    // Leaving only the first of the two contents makes the clip mono without exchanging the clip
    // itself, so the track item has to notice a change that happens inside its clip.
    clip->SetSecondaryContents({both[0]});
    EXPECT_EQ(getChannels(), std::pair(kMono, kMono));
    clip->SetSecondaryContents(both);
    EXPECT_EQ(getChannels(), std::pair(kStereo, kStereo));
    EXPECT_TRUE(item->GetPanner() == panner);
    clip->SetAudioChannelType(kMono);
    EXPECT_EQ(getChannels(), std::pair(kMono, kMono));
}

// The rate of the clip, of its effects and of its panner have to change together, for clips
// already placed as well as for one added later.
TEST_F(MixGraphTest, ClipsFollowTheSampleRateOfTheirTrack)
{
    const auto item = AddClip(mTrack, 0, 1);
    const auto getRates = [&] {
        const SoundFormat format = item->GetFormat();
        const FrameRate ofPanner = IAudioComponentConfigRef(item->GetPanner())->GetFrameRate();
        return std::vector{format.mClipRate, format.mEffectRate, ofPanner};
    };
    const auto setRate = [&](const FrameRate& inRate) { mGroup->SetAudioFrameRate(inRate); };
    const FrameRate newRate = qelmediatypes::kFrameRate_Audio44100;
    setRate(newRate);
    EXPECT_EQ(getRates(), std::vector(3, newRate));
    EXPECT_EQ(AddClip(mTrack, 2, 3)->GetFormat().mClipRate, newRate);
    setRate(kRate);
    EXPECT_EQ(getRates(), std::vector(3, kRate));
}

TEST_F(MixGraphTest, WhateverChangesTheSoundChangesItsNameUntilItIsUndone)
{
    const auto submix = AddSubMix();
    const auto mutedSubmix = AddSubMix();
    const auto adaptive = AddTrack(k16);
    const auto item = AddClip(mTrack, 1, 3);
    const auto transition = AddTransition(mTrack, 1, 2, {}, item);
    const auto adaptiveItem = AddClip(adaptive, 0, 1);
    Route(adaptive, mutedSubmix);
    Do(mutedSubmix->CreateSetMutedAction(true));
    const AudioSendRef send = Send(mTrack, 0, submix);
    AddFilter(mTrack, 0, /*inPreFader=*/true);
    const IComponentRef effect = mTrack->GetComponentChain()->GetComponent(0);

    // All actions are created here, in the same starting state, and then done and undone one by
    // one. Even the fader of a muted submix has to count, since muting does not take a track's
    // settings out of the name.
    const std::pair<const char*, IActionRef> kEdits[] = {
        {"gain", IAudioClipRef(item->GetClip())->CreateSetGainAction(0.5f)},
        {"end", item->CreateSetEndAction(TickTime(4.0))},
        {"clip muted", item->CreateSetMutedAction(true)},
        {"other clip", item->CreateSetChildClipAction(MakeClip(0, 1, kMono)->GetChildClip())},
        {"clip's pan", SetValue(item->GetPanner(), 0)},
        {"transition", transition->CreateSetEndAction(TickTime(2.5))},
        {"new clip", mTrack->CreateAddItemAction(MakeClip(5, 6))},
        {"ripple", mTrack->CreateRippleAction(kTime_Zero, TickTime(1.0), false)},
        {"track muted", mTrack->CreateSetMutedAction(true)},
        {"fader", SetValue(mTrack->GetFader(), 0.5f)},
        {"pan", SetValue(mTrack->GetPanner(), 0)},
        {"matrix", mTrack->CreateSetMatrixAction({{0, {1}}})},
        {"bypass", effect->CreateSetBypassAction(true)},
        {"send's volume", SetValue(send, 0.5f)},
        {"send's side", mTrack->CreateMoveSendAction(0, true)},
        {"send's target", mGroup->CreateAudioSendSelectAction(mTrack, 0, mutedSubmix->GetTrackID(), false)},
        {"route", mGroup->CreateAssignAudioTrackAction(mTrack, submix->GetTrackID())},
        {"submix", SetValue(submix->GetFader(), 0.5f)},
        {"muted submix", SetValue(mutedSubmix->GetFader(), 0.5f)},
        {"automation", submix->CreateSetAutomationModeAction(kAutomationMode_Off)},
        {"adaptive channels", mGroup->CreateSetNumAdaptiveChannelsAction(1)},
        {"track removed", mGroup->CreateRemoveClipTrackAction(0)},
    };
    const UTF16String ofGroup = mGroup->GetPreviewID();
    const UTF16String ofMaster = GetMaster()->GetPreviewID();
    for (const auto& [name, edit] : kEdits) {
        Do(edit);
        EXPECT_NE(mGroup->GetPreviewID(), ofGroup) << name;
        EXPECT_NE(GetMaster()->GetPreviewID(), ofMaster) << name;
        Undo();
        // Stops at the first name that does not come back, because the edits after it would
        // otherwise be compared with a state that is no longer the starting one.
        ASSERT_EQ(mGroup->GetPreviewID(), ofGroup) << name;
        ASSERT_EQ(GetMaster()->GetPreviewID(), ofMaster) << name;
    }

    const auto echo = [](float inValue) { return CreateTestAudioEffect("Echo", {inValue}); };
    const IComponentRef used = echo(0.5f);
    Do(IComponentChainEditorRef(mTrack->GetComponentChain())->CreateAppendComponentAction(used));
    const ZB::IControlRef fader(IComponentRef(mTrack->GetFader())->GetParam(0));
    const IAudioClipRef clip(item->GetClip());
    // These changes are not undone after each check. Every one starts from what the ones before it
    // have left, so the order matters.
    const std::function<void()> kDirectChanges[] = {
        [&] { mGroup->SetTrackSolo(adaptive, true); },
        [&] { mTrack->SetFaderLevel(0.1f); },
        [&] { mGroup->SetAutomationSafeFlags(1); },
        [&] {
            Do(IComponentParamEditorRef(fader)->CreateAddKeyframeAction(ZB::Keyframe<float>(kTime_Zero, 1)));
            Do(mTrack->CreateSetAutomationModeAction(kAutomationMode_Off));
        },
        [&] {
            fader->SetValue(ZB::ParamValue<float>(0.75f));
            fader->OnControlValueChanged();
        },
        [&] {
            // Writing automation has to change the name by itself, before the next entry calls
            // FlushAutomation.
            Do(mTrack->CreateSetAutomationModeAction(kAutomationMode_Write));
            SN::IRenderableAudioComponentParamRef(fader)->BeginRenderPass(480, kRate, /*inReadOnly=*/false);
            IAudioComponentParamPrivateRef(fader)->ProcessAutomationBlock(kTime_Zero, nullptr);
        },
        [&] { IComponentParamEditorRef(fader)->FlushAutomation(kTime_Zero, kTime_Max); },
        [&] { IComponentRef(mTrack->GetFader())->CopyMatchingParams(AudioFader::Create(1)); },
        [&] { used->CopyMatchingParams(echo(0.25f)); },
        [&] { used->SetParams(echo(0.75f)->GetParams()); },
        [&] { IAudioFilterComponentRef(used)->SelectPreset(1); },
        [&] {
            used->GetParam(1)->SetOfflineBinaryKeyframeInfo({{}, {}, {{TickTime(1.0), {}}}});
        },
        [&] { Do(clip->CreateSetSecondaryAssignmentAction(0, {})); },
        [&] { clip->SetAudioChannelType(kMono); },
        [&] { adaptive->GetPanProcessor()->SetNumAdaptiveChannels(3); },
        [&] { adaptiveItem->GetPanner()->SetNumAdaptiveChannels(3); },
        [&] { transition->SetTransition(SequenceTestUtils::CreateTestTransition(kMediaType_Audio, u"Dissolve")); }};
    for (const auto& change : kDirectChanges) {
        // The name is taken anew for each change, because the one before has already altered it.
        const UTF16String before = mGroup->GetPreviewID();
        change();
        EXPECT_NE(mGroup->GetPreviewID(), before);
    }
    // The track went to write mode before SetParams and SelectPreset were called on the effect,
    // and its parameter still has to be in that mode afterwards.
    EXPECT_EQ(IAudioComponentParamPrivateRef(used->GetParam(1))->GetAutomationMode(), kAutomationMode_Write);
}

TEST_F(MixGraphTest, SoundThatChangesWhileNobodyListensHasItsNewName)
{
    // An action that runs mLook in the middle of a compound and then throws. Reading the names at
    // that moment gives them a chance to be remembered for a state that is about to be rolled
    // back.
    struct Interruption {
        std::function<void()> mLook;
        void Commit(const ITransactionRef&) const
        {
            mLook();
            throw std::runtime_error("The host has changed its mind.");
        }
    };
    const auto item = AddClip(mTrack, 0, 2);
    const IClipRef clip = item->GetClip();
    const auto getNames = [&] {
        return std::vector{mGroup->GetPreviewID(), GetMaster()->GetPreviewID(), mTrack->GetPreviewID(),
                           item->GetPreviewID()};
    };
    const auto expectOtherNames = [&](const std::vector<UTF16String>& inNames) {
        const std::vector<UTF16String> names = getNames();
        for (std::size_t index = 0; index < names.size(); ++index) EXPECT_NE(names[index], inNames[index]) << index;
    };
    const std::vector before = getNames();

    // It changes while it is out of the tree.
    Do(clip->CreateSetPlaybackSpeedAction(2));
    const std::vector faster = getNames();
    Do(mTrack->CreateRemoveItemAction(item));
    mRoot->Undo(2);
    EXPECT_EQ(getNames(), before);
    // Names are not read after the redo, while the item is off the track. After one step back it
    // has to show the name of the faster clip, and not one remembered from before the speed
    // changed.
    mRoot->Redo(2);
    Undo();
    EXPECT_EQ(getNames(), faster);
    Undo();
    EXPECT_EQ(getNames(), before);

    EXPECT_ANY_THROW(
        Do(CompoundAction::Create({clip->CreateSetPlayBackwardsAction(true), CreateAction(Interruption{getNames})})));
    // The clip had been turned backwards when the names were read inside the compound. After the
    // rollback none of those names may survive.
    EXPECT_EQ(getNames(), before);

    Hears<TrackChangedMessage> changes(mTrack);
    // Drops the messages of the edits above, so that the count below belongs to the quiet edit
    // alone.
    changes.Take();
    // Nobody is notified here, so the new names cannot depend on a message having been received.
    mRoot->ExecuteWithoutUndo(clip->CreateSetPlayBackwardsAction(true), /*inNotify=*/false, /*inQuiet=*/false);
    expectOtherNames(before);
    EXPECT_EQ(changes.Take().size(), 0u);

    // A clip that is on no track runs the action as its own executor, and its name has to change
    // without any parent taking part.
    const auto loose = MakeClip(0, 1);
    const UTF16String forwards = loose->GetPreviewID();
    IExecutorRef(loose)->ExecuteWithoutUndo(loose->GetClip()->CreateSetPlayBackwardsAction(true), true, false);
    EXPECT_NE(loose->GetPreviewID(), forwards);
}

// Repeats the edit with a failure at a later allocation each time, until a run gets through
// without one. Whether or not the edit took hold, the name has to be the one that belongs to the
// direction the clip then has.
TEST_F(MixGraphTest, AChangedSoundHasItsNewNameAlsoWhenMemoryRanOutWhileParentsWereTold)
{
    const IClipRef clip = AddClip(mTrack, 0, 2)->GetClip();
    const UTF16String forwards = mGroup->GetPreviewID();
    Do(clip->CreateSetPlayBackwardsAction(true));
    const UTF16String backwards = mGroup->GetPreviewID();
    bool wasShort = true;
    for (SInt64 number = 0; wasShort; ++number) {
        // The action is made before the failure is armed, so only its execution can run short of
        // memory. It turns the clip round from its present direction, as an earlier round may have
        // left it either way.
        const IActionRef edit = clip->CreateSetPlayBackwardsAction(!clip->GetPlayBackwards());
        {
            const FailingAllocation failure(number);
            mRoot->GetExecutor()->Execute(edit);
            wasShort = failure.HasFailed();
        }
        EXPECT_EQ(mGroup->GetPreviewID(), clip->GetPlayBackwards() ? backwards : forwards) << number;
    }
}

// The transition covers the clip completely in both cases, with equal times. The only difference
// is whether the clip is its outgoing or its incoming side, and the hash has to tell them apart.
// Two fade-ins on different tracks still have equal hashes.
TEST_F(MixGraphTest, AFadeOutOverAWholeClipIsAnotherSoundThanAFadeIn)
{
    const auto getHash = [&](bool inIsFadeIn) {
        const auto track = AddTrack();
        const auto item = AddClip(track, 0, 2);
        AddTransition(track, 0, 2, inIsFadeIn ? ClipTrackItemRef() : item, inIsFadeIn ? item : ClipTrackItemRef());
        return track->GetPreviewID().substr(36);
    };
    EXPECT_EQ(getHash(true), getHash(true));
    EXPECT_NE(getHash(true), getHash(false));
}

// An empty track, a lock and a clip on a track that does not feed the submix are all inaudible
// there. The ripple moves the item by a second, which changes the sound of the group but not that
// of the item, so the item's own name must not contain its position.
TEST_F(MixGraphTest, WhatDoesNotChangeASoundLeavesItsName)
{
    EXPECT_EQ(mTrack->GetPreviewID().substr(36), u"+0:0:0");
    const auto item = AddClip(mTrack, 0, 1);
    const auto submix = AddSubMix();
    Route(mTrack, submix);
    const UTF16String ofItem = item->GetPreviewID();
    const UTF16String ofGroup = mGroup->GetPreviewID();
    const auto other = AddTrack();
    Do(mTrack->CreateSetLockedAction(true));
    EXPECT_EQ(mGroup->GetPreviewID(), ofGroup);

    const UTF16String ofSubmix = submix->GetPreviewID();
    AddClip(other, 0, 1);
    EXPECT_EQ(submix->GetPreviewID(), ofSubmix);
    Undo();
    Undo();
    Do(mTrack->CreateRippleAction(kTime_Zero, TickTime(1.0), false));
    EXPECT_EQ(item->GetPreviewID(), ofItem);
}

// Both kinds of messages are emptied before each edit, so one of each has to come from that edit
// alone. The edits stay in place, and the three actions are created before the first is done.
TEST_F(MixGraphTest, TheGroupAnnouncesChangesOfMixTracksAndRoutes)
{
    const auto submix = AddSubMix();
    for (const IActionRef& edit : {SetValue(GetMaster()->GetFader(), 0.5f), SetValue(submix->GetPanner(), 0),
                                   mGroup->CreateAssignAudioTrackAction(mTrack, submix->GetTrackID())}) {
        mRoot->TakeMessages<TrackGroupChangedMessage>();
        mRoot->TakeMessages<TrackGroupInfoChangedMessage>();
        Do(edit);
        EXPECT_EQ(mRoot->TakeMessages<TrackGroupChangedMessage>().size(), 1u);
        EXPECT_EQ(mRoot->TakeMessages<TrackGroupInfoChangedMessage>().size(), 1u);
    }
}

// The undo has to be announced as well, or a hash kept from the other mode would go on being used.
TEST_F(MixGraphTest, AnotherAutomationModeIsAnnouncedToWhoeverKeepsTheHash)
{
    mRoot->TakeMessages<TrackGroupChangedMessage>();
    Do(mTrack->CreateSetAutomationModeAction(kAutomationMode_Off));
    EXPECT_EQ(mRoot->TakeMessages<TrackGroupChangedMessage>().size(), 1u);
    Undo();
    EXPECT_EQ(mRoot->TakeMessages<TrackGroupChangedMessage>().size(), 1u);
}

// A processor that can be put into any component chain and whose only purpose is to refuse a
// renderer with kResult_AccessDenied. It reports no delay and adds nothing to the hash, so nothing
// else about the mix stands out.
class FailingComponent : public IAudioProcessor, public AudioMixComponent {
    ULVO_OBJECT(FailingComponent, IAudioProcessor, AudioMixComponent)
public:
    FailingComponent() : AudioMixComponent(kNoParams) {}
    IComponentRef Clone() const override { return MakeObject<FailingComponent>(); }
    SInt32 GetDelay() const override { return 0; }
    void AppendHash(AudioHashAccumulator&, bool) override {}
    const StoredClass& GetStoredClass() const override { throw std::logic_error("It is never stored."); }
    void Serialize(StoredPart&) override {}
    Result CreateRenderer(const SN::IAudioRenderContextRef&, SN::IAudioProcessorRef&) override
    {
        return kResult_AccessDenied;
    }

private:
    // It is static because the constructor hands it to the base class, and at that point a member
    // of the object itself would not exist yet.
    static inline const std::vector<AudioParamKind> kNoParams;
};

// Whether the component sits on a clip, a track or the master, its own result has to come through
// unchanged, without a half-built renderer, and the depth of the context has to be back at 0.
TEST_F(MixGraphTest, AComponentThatFailsAnywhereFailsTheWholeGraph)
{
    const auto item = AddClip(mTrack, 0, 1);
    for (const IComponentChainRef& chain :
         {item->GetComponentChain(), mTrack->GetComponentChain(), GetMaster()->GetComponentChain()}) {
        Do(IComponentChainEditorRef(chain)->CreateInsertComponentAction(MakeObject<FailingComponent>(), 0));
        const SN::IAudioRenderContextRef context = MakeContext();
        SN::IAudioGeneratorRef renderer;
        EXPECT_EQ(mGroup->CreateRenderer(context, renderer), kResult_AccessDenied);
        EXPECT_FALSE(renderer);
        EXPECT_EQ(context->GetDepth(), 0);
        Undo();
    }
}

// A group without clips already counts as 1. The 27 come from twelve clips in a row and four
// filters on the first of them.
TEST_F(MixGraphTest, EstimatesTheLoadByClipsAndTheirEffects)
{
    EXPECT_EQ(mGroup->EstimateRenderLoad(), 1u);
    for (int start = 0; start < 12; ++start) AddClip(mTrack, start, start + 1);
    const IAudioComponentChainRef chain(mTrack->GetClipItems()[0]->GetComponentChain());
    for (SInt32 slot = 0; slot < 4; ++slot)
        Do(chain->CreateSetFilterAction(slot, MakeObject<TestAudioFilter>("Echo"), true));
    EXPECT_EQ(mGroup->EstimateRenderLoad(), 27u);
}

/// An edit that takes the data lock from it waits until it has stopped reading.
class Renderer : public IDataLockClient, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Renderer, IDataLockClient, Ulvo::IWeakReferenceCapable)
public:
    // Waits for mReading, which the render thread holds during a build, and only then sets the
    // flag. Once this returns, no build is running, and the next one sees the flag before it reads
    // anything.
    void LockLost() override
    {
        const std::lock_guard reading(mReading);
        mHasLostLock = true;
    }
    std::mutex mReading;
    std::atomic<bool> mHasLostLock{false};
};

TEST_F(MixGraphTest, ARendererWithTheDataLockWorksBesideEdits)
{
    const auto item = AddClip(mTrack, 0, 1);
    const auto submix = AddSubMix();
    const UTF16String previewID = mGroup->GetPreviewID();
    const IDataLockRef dataLock = mRoot->GetDataLock();
    const auto client = MakeObject<Renderer>();
    std::atomic<int> buildCount{0};
    std::atomic<bool> isDone{false};
    std::thread renderer([&] {
        for (UInt32 lockID = 0; !isDone; std::this_thread::yield()) {
            // Has to be reset before Lock. Afterwards it could wipe out the news that an edit had
            // already taken the lock away again.
            client->mHasLostLock = false;
            if (!dataLock->Lock(client, lockID)) continue;
            // The flag is checked while mReading is held. If it is not set, LockLost cannot finish
            // before the build is done; if it is, the build is skipped. The guard lasts to the end
            // of the if statement and is released before Unlock.
            if (const std::lock_guard reading(client->mReading); !client->mHasLostLock) {
                SN::IAudioGeneratorRef node;
                const Result result = mGroup->CreateRenderer(MakeContext(), node);
                // A build may be cut short by an edit that is waiting, so an abort is as good as a
                // success here, and it counts as a build below.
                EXPECT_TRUE(result == kResult_Success || result == SN::kResult_Aborted) << result;
                EXPECT_NE(mGroup->GetPreviewID(), GetMaster()->GetPreviewID());
                ++buildCount;
            }
            dataLock->Unlock(lockID);
        }
    });
    // The edits of a round stay until the thread has finished more builds than the number of the
    // round: round 0 waits for the first, round 19 for the twentieth. The three edits are then
    // undone together, so each round starts from the same mix.
    for (int round = 0; round < 20; ++round) {
        Route(mTrack, submix);
        Send(mTrack, 0, submix);
        Do(SetValue(item->GetPanner(), 0));
        while (buildCount <= round) std::this_thread::yield();
        mRoot->Undo(3);
    }
    // Has to come before the join, because the loop of the thread ends only when it sees this
    // flag.
    isDone = true;
    renderer.join();
    EXPECT_EQ(mGroup->GetPreviewID(), previewID);
}

// A later allocation fails in each round, until the channel change runs without a failure. Whether
// the clip ends up mono or keeps its old type, its panner has to take the same type and its layout
// has to be as long as its list of contents.
TEST_F(MixGraphTest, APlacedClipHasThePannerOfItsChannelsAlsoIfMemoryRunsOut)
{
    const AudioClipTrackRef track = AddTrack();
    bool hasFailed = true;
    for (int number = 0; hasFailed; ++number) {
        const AudioClipTrackItemRef item = AddClip(track, 0, 1);
        const AudioClipRef clip(item->GetClip());
        {
            // Armed only after the clip has been placed and released before the checks, so that
            // just the channel change is hit.
            const FailingAllocation failure(number);
            try {
                clip->SetAudioChannelType(kMono);
            } catch (const std::bad_alloc&) {
            }
            hasFailed = failure.HasFailed();
        }
        EXPECT_EQ(item->GetPanner()->GetInputChannelType(), clip->GetAudioChannelType()) << "allocation " << number;
        EXPECT_EQ(clip->GetAudioChannelLayout().size(), clip->GetSecondaryContentCount());
        Undo();
    }
}

}
