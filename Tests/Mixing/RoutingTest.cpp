/*
 * Checks how clip tracks, submixes and the master feed each other by assignment and by sends, and
 * that edits of these routes are refused, run, undone and redone as a whole. Edits are made as
 * actions and run through Do, Undo and Redo. Expected routes are written as short texts: "S0(A0:2)
 * M(A0 S0)" says that send 2 of the first clip track feeds the first submix, and that both tracks
 * feed the master. Towards the end come random edits, changes that the history does not know of,
 * and shortage of memory.
 */
#include "TestMixFixture.h"
#include <CV/Audio/AudioChannels.h>
#include <Core/Action.h>
#include <Core/TestMemory.h>
#include <Project/TestProject.h>
#include <random>

using namespace CV;

namespace {

class RoutingTest : public MixTest {
protected:
    /// The rules at the head of AudioTrackGroup.
    void ExpectSoundRoutes()
    {
        // Works out from assignments and sends what each inlet should hold, then compares that
        // with the inlets. A multiset, so that a generator that is connected twice is noticed; the
        // order is not compared.
        std::map<UInt32, std::multiset<UlvoUnknownRef>> feeders;
        for (const AudioTrackImplRef& track : mGroup->GetAudioTracks()) {
            if (const AudioMixTrackRef target = mGroup->FindMixTrack(track->GetAssign())) {
                feeders[track->GetAssign()].emplace(track);
                // A target that already feeds the track would close a loop.
                EXPECT_FALSE(mGroup->Feeds(target, track));
                EXPECT_EQ(track->GetOutputAudioChannelLayout(), target->GetChannels());
            }
            for (const AudioSendRef& send : track->GetSends()) {
                feeders[send->GetTargetID()].emplace(send);
                // The target of a send has to exist here, unlike that of an assignment, which may
                // be none.
                EXPECT_FALSE(mGroup->Feeds(mGroup->FindMixTrack(send->GetTargetID()), track));
            }
        }
        for (const AudioMixTrackRef& track : mGroup->GetMixTracks()) {
            const AudioGenerators& generators = track->GetInlet()->GetGenerators();
            EXPECT_TRUE(std::multiset(generators.begin(), generators.end()) == feeders[track->GetTrackID()])
                << GetInlets();
        }
    }

    static SInt32 GetPannerID(const IAudioTrackRef& inTrack) { return IComponentRef(inTrack->GetPanner())->GetID(); }
};

TEST(AudioChannelsTest, KnowsTheStandardListsByTheirLabels)
{
    ZB::AudioChannelLayout reversed51 = ZB::Make51ChannelLabels();
    std::ranges::reverse(reversed51);
    // Order counts for stereo, as the swapped pair is not known, but not for 5.1, as the reversed
    // list is. One channel is mono without a label but not as a left channel, while 16 equal
    // labels still make the 16-channel type.
    const std::pair<ZB::AudioChannelLayout, ZB::AudioChannelType> kCases[] = {
        {ZB::AudioChannelLayout(1), TestMix::kMono},
        {{{qelmediatypes::kAudioChannelLabel_Left}}, ZB::kAudioChannelType_None},
        {ZB::MakeStereoChannelLabels(), TestMix::kStereo},
        {{ZB::MakeStereoChannelLabels()[1], ZB::MakeStereoChannelLabels()[0]}, ZB::kAudioChannelType_None},
        {reversed51, TestMix::k51},
        {ZB::AudioChannelLayout(6), ZB::kAudioChannelType_None},
        {ZB::AudioChannelLayout(16, reversed51[0]), TestMix::k16},
        {{}, ZB::kAudioChannelType_None},
    };
    for (const auto& [labels, type] : kCases) EXPECT_EQ(GetAudioChannelTypeFromLabels(labels), type) << labels.size();
}

TEST_F(RoutingTest, NewTracksFeedTheMasterAndNeverShareAnID)
{
    const auto track = AddTrack();
    const auto first = AddSubMix();
    const UInt32 firstID = first->GetTrackID();
    Undo();
    // A track that is out of the group has the ID 0. The next submix must not get the former ID,
    // so that nothing that still names it finds the wrong track.
    EXPECT_EQ(first->GetTrackID(), 0u);
    EXPECT_EQ(GetInlets(), "M(A0)");

    const auto second = AddSubMix();
    EXPECT_NE(second->GetTrackID(), firstID);
    mRoot->TakeMessages<AudioTrackGroupStructureChangedMessage>();
    Do(mGroup->CreateInsertSubMixTrackAction(first, 0));
    EXPECT_EQ(mRoot->TakeMessages<AudioTrackGroupStructureChangedMessage>().size(), 1u);
    // The inserted track comes first among the submixes but last in the master's inlet, which
    // keeps the order in which tracks were connected.
    EXPECT_EQ(GetInlets(), "S0() S1() M(A0 S1 S0)");
    // Goes from clip tracks through the submixes in their order to the master, after which there
    // is none.
    EXPECT_EQ(mGroup->GetNextMixTrackID(track), first->GetTrackID());
    EXPECT_EQ(mGroup->GetNextMixTrackID(first), second->GetTrackID());
    EXPECT_EQ(mGroup->GetNextMixTrackID(second), GetMaster()->GetTrackID());
    EXPECT_EQ(mGroup->GetNextMixTrackID(GetMaster()), kAudioMixTrack_None);

    // With two submixes, 0 to 2 are places to insert at and 3 is not. A track that is already in
    // the group is refused too, while a wrong index for a removal throws at once.
    ExpectRefused(mGroup->CreateInsertSubMixTrackAction(MakeSubMix(), 3));
    ExpectRefused(mGroup->CreateAppendSubMixTrackAction(first));
    EXPECT_THROW(mGroup->CreateRemoveSubMixTrackAction(2), exInvalidTrackIndex);
    EXPECT_THROW(mGroup->CreateRemoveClipTrackAction(1), exInvalidTrackIndex);
}

TEST_F(RoutingTest, ATrackGetsANewPannerOnlyForOtherChannels)
{
    const auto track = AddTrack();
    AddTrack();
    const auto stereo = AddSubMix();
    const auto surround = AddSubMix(ZB::Make51ChannelLabels());
    const IAudioPanProcessorRef panner = track->GetPanProcessor();
    EXPECT_EQ(GetPannerID(track), -16);

    Hears<AudioTrackAssignedMessage> assigned(track);
    assigned.Take();
    Route(track, stereo);
    EXPECT_EQ(assigned.Take().size(), 1u);
    // Stereo to stereo needs no other panner, so the same object stays with its settings. Only the
    // 5.1 target brings a new one.
    EXPECT_TRUE(track->GetPanProcessor() == panner);
    Route(track, surround);
    EXPECT_EQ(track->GetPanProcessor()->GetOutputChannelType(), k51);
    EXPECT_EQ(GetPannerID(track), -17);

    Undo();
    Undo();
    // Undoing both routes brings back the very object and not an equal one. A0 also returns to the
    // first place in the master's inlet.
    EXPECT_TRUE(track->GetPanProcessor() == panner);
    EXPECT_EQ(GetPannerID(track), -16);
    EXPECT_EQ(GetInlets(), "S0() S1() M(A0 A1 S0 S1)");

    Route(track, AddSubMix(ZB::AudioChannelLayout(4)));
    Route(track, AddSubMix(ZB::AudioChannelLayout(20)));
    // The output follows all 20 channels of the target, while the count of adaptive channels stays
    // at 16.
    EXPECT_EQ(track->GetOutputAudioChannelLayout().size(), 20u);
    EXPECT_EQ(track->GetNumAdaptiveChannels(), 16);
}

TEST_F(RoutingTest, ThePanControlFitsThePanner)
{
    const struct {
        ZB::AudioChannelType mFrom, mTo;
        SInt32 mType, mDimensions;
    } kCases[] = {{kMono, kMono, kAudioPan_None, 0}, {kStereo, kStereo, kAudioPan_LeftRight, 1},
                  {k51, kStereo, kAudioPan_None, 0}, {kMono, kStereo, kAudioPan_LeftRight, 1},
                  {kStereo, k51, kAudioPan_51, 2},   {kMono, k16, kAudioPan_16Channel, 2},
                  {k16, k16, kAudioPan_LeftRight, 1}};
    for (const auto& [from, to, type, dimensions] : kCases) {
        const auto track = AddTrack(from);
        Route(track, AddSubMix(ZB::CreateAudioChannelLayout(to)));
        // Not a possible count of dimensions, so a call that leaves it unset is noticed.
        SInt32 found = -1;
        EXPECT_EQ(track->GetPanType(found), type) << from << " to " << to;
        EXPECT_EQ(found, dimensions) << from << " to " << to;
    }
}

TEST_F(RoutingTest, NoTrackCanFeedItself)
{
    const auto first = AddSubMix();
    const auto second = AddSubMix();
    const auto third = AddSubMix();
    Route(first, second);
    Send(second, 0, third);
    // Leaves the third track without a target. The master would therefore close no loop by feeding
    // it and must be refused because it is the master.
    Route(third, {});
    // The first track is in reach of the third by an assignment and then a send, so loops over
    // either kind are covered. The last case is a track that is not in the group.
    const std::pair<IAudioTrackRef, IAudioTrackRef> kCases[] = {
        {first, first}, {second, first}, {third, first}, {GetMaster(), third}, {MakeSubMix(), first}};
    for (const auto& [track, target] : kCases) {
        ExpectRefused(mGroup->CreateAssignAudioTrackAction(track, target->GetTrackID()));
        ExpectRefused(mGroup->CreateAudioSendSelectAction(track, 1, target->GetTrackID(), false));
    }
}

TEST_F(RoutingTest, EffectsAndSendsKeepTheirOrderOnEachSideOfTheFader)
{
    const auto track = AddTrack();
    const auto submix = AddSubMix();
    Send(track, 3, submix, /*inPreFader=*/true);
    Send(track, 1, submix, /*inPreFader=*/true);
    Send(track, 2, submix);
    AddFilter(track, 1, /*inPreFader=*/true);
    AddFilter(track, 2, /*inPreFader=*/false);
    // Effects stand before sends on each side of F, in the order of their indices and not of their
    // creation: sends 3 and 1 were added in that order and read S1 S3.
    EXPECT_EQ(GetChain(track), "E1 S1 S3 F M E2 S2");

    Do(track->CreateMoveFilterAction(2, true));
    Do(track->CreateMoveSendAction(2, true));
    EXPECT_EQ(GetChain(track), "E1 E2 S1 S2 S3 F M");
    // What is already on the wanted side gives no action, and neither does a send that does not
    // exist.
    EXPECT_FALSE(track->CreateMoveFilterAction(2, true));
    EXPECT_FALSE(track->CreateMoveSendAction(2, true));
    EXPECT_FALSE(track->CreateMoveSendAction(4, false));
    Do(track->CreateMoveSendAction(3, false));
    Do(track->CreateMoveFilterAction(1, false));
    EXPECT_EQ(GetChain(track), "E2 S1 S2 F M E1 S3");
    // Moving sends across the fader leaves their places in the inlet of the submix as they were
    // made.
    EXPECT_EQ(GetInlets(), "S0(A0:3 A0:1 A0:2) M(A0 S0)");
}

TEST_F(RoutingTest, ASendWithAnotherTargetIsANewOne)
{
    const auto track = AddTrack();
    const auto submix = AddSubMix();
    const AudioSendRef old = Send(track, 1, submix, /*inPreFader=*/true);
    Send(track, 2, submix);
    // The same target again is no edit, and neither is taking away a send that is not there.
    EXPECT_FALSE(mGroup->CreateAudioSendSelectAction(track, 1, submix->GetTrackID(), false));
    EXPECT_FALSE(mGroup->CreateAudioSendSelectAction(track, 0, kAudioMixTrack_None, false));

    // A new target makes a new send, which here comes behind the fader although the old one stood
    // before it. The undo puts the old object back.
    EXPECT_FALSE(Send(track, 1, GetMaster()) == old);
    EXPECT_EQ(GetChain(track), "F M S1 S2");
    EXPECT_EQ(GetInlets(), "S0(A0:2) M(A0 S0 A0:1)");
    Undo();
    EXPECT_TRUE(track->FindSend(1) == old);

    // No track has this ID. The edit still runs: it removes the send and makes one report.
    Do(mGroup->CreateAudioSendSelectAction(track, 1, /*inTargetID=*/99, false));
    EXPECT_EQ(mReports.Take().size(), 1u);
    EXPECT_EQ(GetChain(track), "F M S2");
}

TEST_F(RoutingTest, RemovingASubmixTrackReroutesWhatFeedsItWhenTheEditRuns)
{
    const auto routed = AddTrack();
    const auto sending = AddTrack();
    const auto doomed = AddSubMix();
    const auto other = AddSubMix();
    // Made before anything feeds the submix. The action has to look for the feeders when it runs,
    // or it would miss the routes that are made below.
    const IActionRef removal = mGroup->CreateRemoveSubMixTrackAction(0);
    Route(routed, doomed);
    Send(sending, 1, doomed, /*inPreFader=*/true);
    Send(sending, 2, doomed);
    Send(sending, 3, other);
    Send(doomed, 0, other);
    const std::string before = SaveWithoutCounters();

    Do(removal);
    // The other submix moves up to S0. The clip track that was routed to the removed one now feeds
    // the master, at the end of its inlet, and the sends to and from the removed track are gone.
    EXPECT_EQ(GetInlets(), "S0(A1:3) M(A1 S0 A0)");
    EXPECT_EQ(GetChain(sending), "F M S3");
    EXPECT_EQ(doomed->GetTrackID(), 0u);
    Undo();
    EXPECT_EQ(SaveWithoutCounters(), before);
}

TEST_F(RoutingTest, TheSendsOfARemovedTrackLeaveWithIt)
{
    const auto track = AddTrack();
    const auto submix = AddSubMix();
    Send(track, 0, submix);
    Send(track, 1, GetMaster());
    Route(AddTrack(), submix);
    Do(mGroup->CreateRemoveClipTrackAction(0));
    EXPECT_EQ(GetInlets(), "S0(A0) M(S0)");
    // Out of the group the track keeps its own sends; they are just no longer connected.
    EXPECT_EQ(GetChain(track), "F M S0 S1");
    Undo();
    EXPECT_EQ(GetInlets(), "S0(A0:0 A1) M(A0 S0 A0:1)");

    Redo();
    // The target of send 0 goes while the track is away. When the track comes back, that send is
    // dropped and the one to the master is connected again.
    Do(mGroup->CreateRemoveSubMixTrackAction(0));
    Do(mGroup->CreateAppendClipTrackAction(track));
    EXPECT_EQ(GetInlets(), "M(A0 A1 A1:1)");
    EXPECT_EQ(GetChain(track), "F M S1");
}

TEST_F(RoutingTest, ATrackOfAnotherGroupIsRefusedAndItsCopyKeepsNoSend)
{
    const auto track = AddTrack();
    const UInt32 targetID = Send(track, 0, AddSubMix())->GetTargetID();
    // Both copies are made while the track is in its group. One goes back into that group and
    // keeps its send, the other goes into a new group.
    const AudioClipTrackRef ownCopy(track->CreateCopy(/*inKeepIDs=*/false));
    const AudioClipTrackRef copy(track->CreateCopy(/*inKeepIDs=*/false));
    Do(mGroup->CreateAppendClipTrackAction(ownCopy));
    EXPECT_EQ(GetInlets(), "S0(A0:0 A1:0) M(A0 S0 A1)");

    const AudioTrackGroupRef former = mGroup;
    Use(AudioTrackGroup::Create(kRate, kStereo, 2, {}));
    AddTrack();
    // The submix of the new group has the same ID by chance. A check by ID alone would connect the
    // copy's send to it.
    ASSERT_EQ(AddSubMix()->GetTrackID(), targetID);
    for (const UInt32 target : {kAudioMixTrack_None, targetID})
        ExpectRefused(mGroup->CreateAssignAudioTrackAction(track, target));
    ExpectRefused(mGroup->CreateAudioSendSelectAction(track, 0, kAudioMixTrack_None, false));
    Do(mGroup->CreateAppendClipTrackAction(copy));
    EXPECT_EQ(GetInlets(), "S0() M(A0 S0 A1)");
    EXPECT_EQ(GetChain(copy), "F M");
    mGroup = former;
    // The refused edits and the copy must have left the former group as it was.
    EXPECT_EQ(GetInlets(), "S0(A0:0 A1:0) M(A0 S0 A1)");
}

TEST_F(RoutingTest, ARegisteredSourceStaysWithItsTrackAndIsNotKeptAlive)
{
    AddTrack();
    UlvoUnknownRef source(MakeObject<TestNode>());
    mGroup->SetSource(source, 0);
    mGroup->SetSource(source, AudioTrackGroup::kGroupSourceIndex);
    // Inserting in front moves the track from 0 to 1. Its source moves along, since it belongs to
    // the track and not to the index.
    Do(mGroup->CreateInsertClipTrackAction(AudioClipTrack::Create(kMono, kRate, {}), 0));
    EXPECT_FALSE(mGroup->GetTrackSource(0));
    EXPECT_TRUE(mGroup->GetTrackSource(1) == source);
    EXPECT_TRUE(mGroup->GetGroupSource() == source);
    // Drops the only strong reference, and the group must not have held another.
    source.Clear();
    EXPECT_FALSE(mGroup->GetTrackSource(1));
    EXPECT_FALSE(mGroup->GetGroupSource());
}

TEST_F(RoutingTest, SoloMutesTheOthersOfItsKindWhileTheTrackIsThere)
{
    const auto soloed = AddTrack();
    const auto other = AddTrack();
    const auto submix = AddSubMix();
    mRoot->TakeMessages<TrackGroupChangedMessage>();
    mGroup->SetTrackSolo(soloed, true);
    EXPECT_FALSE(mRoot->TakeMessages<TrackGroupChangedMessage>().empty());
    EXPECT_FALSE(soloed->IsMutedBySolo());
    // Solo works among clip tracks: the submix is still heard, and a clip track that is added
    // later is muted too.
    EXPECT_TRUE(other->IsMutedBySolo());
    EXPECT_FALSE(submix->IsMutedBySolo());
    EXPECT_TRUE(AddTrack()->IsMutedBySolo());

    // A soloed track that is not in the group must not keep the others silent. The undo brings its
    // solo back with it.
    Do(mGroup->CreateRemoveClipTrackAction(0));
    EXPECT_FALSE(other->IsMutedBySolo());
    Undo();
    EXPECT_TRUE(other->IsMutedBySolo());
    mGroup->SetTrackSolo(soloed, false);
    EXPECT_FALSE(other->IsMutedBySolo());
}

TEST_F(RoutingTest, EveryTrackTakesTheCountOfAdaptiveChannels)
{
    const auto track = AddTrack(k16);
    EXPECT_EQ(track->GetNumAdaptiveChannels(), 16); // as the group says
    // Counts from 1 to 16 are allowed; these are the nearest ones outside.
    for (const SInt32 count : {0, 17}) ExpectRefused(mGroup->CreateSetNumAdaptiveChannelsAction(count));

    mRoot->TakeMessages<TrackGroupChangedMessage>();
    Hears<TrackChangedMessage> ofTrack(track);
    ofTrack.Take();
    Do(mGroup->CreateSetNumAdaptiveChannelsAction(10));
    EXPECT_EQ(ofTrack.Take().size(), 1u);
    EXPECT_EQ(mRoot->TakeMessages<TrackGroupChangedMessage>().size(), 1u);
    EXPECT_EQ(track->GetNumAdaptiveChannels(), 10);
    EXPECT_EQ(GetMaster()->GetNumAdaptiveChannels(), 10);
    Undo();
    EXPECT_EQ(mGroup->GetNumAdaptiveChannels(), 16);
    EXPECT_EQ(track->GetNumAdaptiveChannels(), 16);

    Use(AudioTrackGroup::Create(kRate, k16, 10, {}));
    EXPECT_EQ(AddTrack(kMono)->GetNumAdaptiveChannels(), 10);
    // Without a count the group takes 16, even with a layout of 20 channels.
    EXPECT_EQ(AudioTrackGroup::Create(kRate, ZB::AudioChannelLayout(20), {})->GetNumAdaptiveChannels(), 16);
}

TEST_F(RoutingTest, TracksAndComponentsFollowTheSampleRate)
{
    constexpr FrameRate kNewRate = qelmediatypes::kFrameRate_Audio96000;
    const auto track = AddTrack();
    const auto submix = AddSubMix();
    const AudioSendRef send = Send(track, 0, submix);
    using SetRateAction = SetValueAction<&AudioTrackGroup::GetAudioFrameRate, &AudioTrackGroup::SetAudioFrameRate>;
    const auto makeAction = [&] { return CreateAction(SetRateAction(mGroup, kNewRate)); };
    // Tries the edit with memory running out and leaves it done, which the checks below rely on.
    ExpectWholeOrNotAtAll(mRoot->GetExecutor(), makeAction, [&] { return SaveWithoutCounters(); });
    EXPECT_EQ(mGroup->GetFrameRate(), kNewRate);
    EXPECT_EQ(track->GetFrameRate(), kNewRate);
    EXPECT_EQ(track->GetFader()->GetFrameRate(), kNewRate);
    EXPECT_EQ(track->GetPanner()->GetFrameRate(), kNewRate);
    EXPECT_EQ(send->GetFrameRate(), kNewRate);
    EXPECT_EQ(submix->GetInlet()->GetAudioFrameRate(), kNewRate);
}

TEST_F(RoutingTest, RandomEditsKeepTheRoutesSoundAndAreUndoneExactly)
{
    const ZB::AudioChannelLayout kLayouts[] = {ZB::AudioChannelLayout(1), ZB::MakeStereoChannelLabels(),
                                               ZB::Make51ChannelLabels(), ZB::AudioChannelLayout(4)};
    // A fixed seed, and choices by remainder instead of a library distribution, give the same
    // edits in each run, so a failure can be repeated.
    std::mt19937 random(1);
    const auto pick = [&](const auto& inChoices) { return inChoices[random() % std::size(inChoices)]; };
    const auto makeEdit = [&]() -> IActionRef {
        const AudioTrackImplRef track = pick(mGroup->GetAudioTracks());
        const AudioMixTrackRef target = pick(mGroup->GetMixTracks());
        const auto index = static_cast<UInt32>(track->GetTrack().GetIndex());
        const bool isMaster = track == GetMaster();
        // Keeps the edits to those that the group accepts. If the target is the track itself or
        // already feeds it, the ID 0 is used, which no track in the group has.
        const bool canFeed = !isMaster && !mGroup->Feeds(target, track);
        // Of eight equal chances, two go to assignments and three to sends, so that routes change
        // more often than tracks come and go.
        switch (random() % 8) {
        case 0: return mGroup->CreateInsertClipTrackAction(AudioClipTrack::Create(pick(kLayouts), kRate, {}), 0);
        case 1: return mGroup->CreateInsertSubMixTrackAction(MakeSubMix(pick(kLayouts)), 0);
        case 2:
            if (isMaster) return {};
            // The index counts within the kind of the track, so submixes and clip tracks need
            // different actions.
            return AudioMixTrackRef(track) ? mGroup->CreateRemoveSubMixTrackAction(index)
                                           : mGroup->CreateRemoveClipTrackAction(index);
        case 3:
        case 4: return mGroup->CreateAssignAudioTrackAction(track, canFeed ? target->GetTrackID() : 0);
        default:
            const auto sendIndex = static_cast<SInt32>(random() % 3);
            return mGroup->CreateAudioSendSelectAction(track, sendIndex, canFeed ? target->GetTrackID() : 0,
                                                       random() % 2);
        }
    };
    // Stops at the first failure, since later edits would only repeat it on a broken state.
    for (int count = 0; count < 120 && !HasFailure(); ++count) {
        const IActionRef edit = makeEdit();
        // There is no edit for removing the master, nor for a choice that would change nothing.
        if (!edit) continue;
        const std::string before = SaveWithoutCounters();
        Do(edit);
        ExpectSoundRoutes();
        const std::string after = SaveWithoutCounters();
        Undo();
        EXPECT_EQ(SaveWithoutCounters(), before) << count;
        Redo();
        EXPECT_EQ(SaveWithoutCounters(), after) << count;
    }
}

TEST_F(RoutingTest, UndoAndRedoGoOnAfterAChangeWithoutARecord)
{
    const auto getTrack = [&](UInt32 inIndex) { return IAudioTrackRef(mGroup->GetClipTrack(inIndex)); };
    // Functions rather than finished actions, because the group is a new one in each round and the
    // tracks are looked up when the change is made.
    const std::function<IActionRef()> kChanges[] = {
        [&] { return mGroup->CreateRemoveSubMixTrackAction(0); },
        [&] { return mGroup->CreateRemoveSubMixTrackAction(1); },
        [&] { return mGroup->CreateRemoveClipTrackAction(1); },
        [&] { return mGroup->CreateInsertSubMixTrackAction(MakeSubMix(), 0); },
        [&] { return mGroup->CreateAssignAudioTrackAction(mGroup->GetSubMixTrack(0), kAudioMixTrack_None); },
        [&] { return mGroup->CreateAssignAudioTrackAction(getTrack(0), mGroup->GetSubMixTrack(1)->GetTrackID()); },
        [&] { return mGroup->CreateAudioSendSelectAction(getTrack(1), 0, kAudioMixTrack_None, false); },
    };
    for (const auto& makeChange : kChanges) {
        Use(AudioTrackGroup::Create(kRate, kStereo, 2, {}));
        const auto old = AddTrack();
        // Forgets how this first track was added. The undos below therefore leave it in the group,
        // and it must still feed the master after them.
        mRoot->GetExecutor()->Clear();
        const auto track = AddTrack();
        const auto surround = AddSubMix(ZB::Make51ChannelLabels());
        const auto other = AddSubMix();
        Send(track, 0, other);
        Route(track, surround);
        Route(surround, other);
        // Changes the group behind the history, whose steps were recorded for another state. They
        // must still run in both directions, and the routes are checked after each step.
        mRoot->GetExecutor()->ExecuteWithoutUndo(makeChange(), /*inNotify=*/true, /*inQuiet=*/false);
        for (; mRoot->GetExecutor()->CanUndo(); ExpectSoundRoutes()) Undo();
        EXPECT_EQ(old->GetAssign(), GetMaster()->GetTrackID());
        for (; mRoot->GetExecutor()->CanRedo(); ExpectSoundRoutes()) Redo();
    }
}

TEST_F(RoutingTest, AnEditHappensWhollyOrNotAtAllWithoutMemory)
{
    const auto track = AddTrack();
    // Mono, so that routing the stereo output to it also changes the output layout and shows in
    // the description.
    const auto submix = AddSubMix(ZB::AudioChannelLayout(1));
    // Holds something of each state that the edits below touch, so a half-done edit matches
    // neither the text before nor the one after.
    const auto describe = [&] {
        return GetInlets() + GetChain(track) + std::to_string(track->GetAssign()) +
               std::to_string(track->GetOutputAudioChannelLayout().size()) + std::to_string(track->GetMatrix().size()) +
               std::to_string(mGroup->GetNumAdaptiveChannels()) + std::to_string(track->GetRecordChannelIndex());
    };
    // Starts with one entry, so that the edit to two changes the size in the description.
    Do(track->CreateSetMatrixAction({{0, {1}}}));
    const std::function<IActionRef()> kEdits[] = {
        [&] {
            return track->CreateSetMatrixAction({{0, {0}}, {1, {0}}});
        },
        [&] { return mGroup->CreateAssignAudioTrackAction(track, submix->GetTrackID()); },
        [&] { return mGroup->CreateAudioSendSelectAction(track, 0, submix->GetTrackID(), false); },
        [&] { return mGroup->CreateSetNumAdaptiveChannelsAction(5); },
        [&] { return track->CreateSetRecordChannelIndexAction(2); },
        [&] { return mGroup->CreateRemoveSubMixTrackAction(0); },
        [&] { return mGroup->CreateRemoveClipTrackAction(0); },
    };
    for (const auto& edit : kEdits) ExpectWholeOrNotAtAll(mRoot->GetExecutor(), edit, describe, Shortage::kLasting);
}

}
