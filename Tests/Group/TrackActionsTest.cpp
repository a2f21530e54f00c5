/*
 * Checks the actions of tracks, track groups and their items: the layout after an edit, the
 * messages it sends, and what undo restores. A test lays out a timeline from text, then runs an
 * action either on the timeline's own executor or under the root of an Ear, which collects the
 * messages of one object. Preparations that must not be undone along with the tested edit run on a
 * separate executor. Layouts read like "V0: 0-2(4-6)", with the source range in brackets.
 */
#include "TestGroups.h"
#include <CV/Audio/IAudioTrack.h>
#include <CV/Clip/IAudioClip.h>
#include <CV/Marker/IMarkers.h>
#include <CV/Sequence/IVideoTransitionTrackItem.h>
#include <CV/Sequence/TrackFactory.h>
#include <Component/TestFilters.h>
#include <Sequence/Action/SequenceActions.h>
#include <Sequence/Action/TrackActions.h>
#include <Sequence/Action/TrackItemActions.h>
#include <UlvoMessaging/Station.h>

namespace CV {
namespace {

class TrackActionsTest : public GroupTestBase {
protected:
    /// Hears one object of a sequence that stands below a root.
    struct Ear {
        // Sequence and listening node stand below the same root, so the root can run actions on
        // the sequence while mParent receives what the sender reports. The two nodes are declared
        // further down but are initialized before this body runs.
        template <class T> Ear(const TestTimeline& inTimeline, const InterfaceRef<T>& inSender)
        {
            mRoot->AddChild(inTimeline.GetSequence());
            mRoot->AddChild(mParent);
            mParent->AddChild(inSender);
        }
        /// What one action sends when it is done. Undo must send as many.
        template <class Message> std::vector<Message> Hear(const IActionRef& inAction)
        {
            // Drops what came in before, so that just the messages of this action are counted.
            mParent->TakeMessages<Message>();
            mRoot->Execute(inAction);
            const std::vector<Message> messages = mParent->TakeMessages<Message>();
            // The action is always undone again, so a test can call this repeatedly and each call
            // starts from the same state.
            mRoot->Undo();
            EXPECT_EQ(mParent->TakeMessages<Message>().size(), messages.size());
            return messages;
        }
        const InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
        const InterfaceRef<TestNode> mParent = MakeObject<TestNode>();
    };

    // The implementation class is needed because the tests call methods of the track group that
    // are not reached through the sequence.
    static TrackGroupRef TracksOf(const TestTimeline& inTimeline, const Guid& inMediaType)
    {
        return TrackGroupRef(inTimeline.GetSequence()->GetTrackGroup(inMediaType));
    }
};

TEST_F(TrackActionsTest, AFlagIsAnnouncedAlsoWhenItStaysTheSame)
{
    const TestTimeline timeline = Make("V0: 0-2");
    const ClipTrackRef track = TrackOf(timeline);
    Ear ear(timeline, track);
    EXPECT_EQ(ear.Hear<TrackLockChangedMessage>(track->CreateSetLockedAction(true)).size(), 1u);
    EXPECT_EQ(ear.Hear<TrackSyncLockChangedMessage>(track->CreateSetSyncLockedAction(true)).size(), 1u);
    EXPECT_EQ(ear.Hear<TrackMuteChangedMessage>(track->CreateSetMutedAction(true)).size(), 1u);
    // The same action as above, asked for its other message. Hear has undone the first run, so the
    // track is unmuted here once more.
    EXPECT_EQ(ear.Hear<TrackChangedMessage>(track->CreateSetMutedAction(true)).size(), 1u);
    EXPECT_FALSE(track->IsLocked());
    EXPECT_FALSE(track->IsMuted());
}

TEST_F(TrackActionsTest, UndoSendsTheMessagesOfAnEditInTheSameOrder)
{
    // Writes one word for each message, so that the order across different message types can be
    // compared; a list for each type would lose it.
    struct Listener : TestNode {
        void OnChildMessage(const Message& inMessage) override
        {
            if (MessageCast<TrackChangedMessage>(inMessage) || MessageCast<TrackItemChangedMessage>(inMessage))
                mHeard += "changed ";
            else mHeard += MessageCast<TrackInfoChangedMessage>(inMessage) ? "info " : "mute ";
        }
        std::string mHeard;
    };
    const TestTimeline timeline = Make("V0: 0-2");
    const ClipTrackRef track = TrackOf(timeline);
    const ClipTrackItemRef clip = ClipAt(timeline, 0);
    const Ear ear(timeline, track);
    // Hangs a fresh listener on the root for each call. The text is emptied between execute and
    // undo, so the two runs are compared on their own; undo must repeat the order, not reverse it.
    const auto hear = [&](const auto& inSender, const IActionRef& inAction) {
        const auto listener = MakeObject<Listener>();
        ear.mRoot->AddChild(listener);
        listener->AddChild(inSender);
        ear.mRoot->Execute(inAction);
        const std::string done = std::exchange(listener->mHeard, {});
        ear.mRoot->Undo();
        EXPECT_EQ(listener->mHeard, done);
        return done;
    };
    EXPECT_EQ(hear(track, track->CreateSetMutedAction(true)), "changed info mute ");
    // Runs the notice by itself. Compared with muting, which also changes the track, just the last
    // word is missing.
    EXPECT_EQ(hear(track, CreateAction(TrackChangedAction{track, {Time("0"), Time("5")}})), "changed info ");
    EXPECT_EQ(hear(clip, clip->CreateSetMutedAction(true)), "changed mute ");
}

TEST_F(TrackActionsTest, AnEditAnnouncesWhatItChangedAndNoMore)
{
    const TestTimeline timeline = Make("A0: 0-1 2-3 5-6 8-9");
    const ClipTrackRef track = TrackOf(timeline, "A0");
    Ear ear(timeline, track);
    // Joins the ranges of all the messages, so a second message or a range that is too wide fails
    // the comparison. An empty text means that nothing was sent.
    const auto getRange = [&](const IActionRef& inAction) {
        std::string text;
        for (const TrackChangedMessage& message : ear.Hear<TrackChangedMessage>(inAction)) {
            text += Text(message.mParam2) + "-" + Text(message.mParam3);
        }
        return text;
    };
    // The range covers the old and the new place: 5-6 moves to 4-5, which gives 4-6.
    EXPECT_EQ(getRange(track->CreateShiftAction(Time("5"), Time("6"), Time("-1"))), "4-6");
    // A ripple moves all that follows, so its range has no end.
    EXPECT_EQ(getRange(track->CreateRippleAction(Time("4"), Time("-1"), false)), "4-max");
    // The last item ends at 9, so nothing moves and nothing is sent.
    EXPECT_EQ(getRange(track->CreateRippleAction(Time("9"), Time("1"), false)), "");
    EXPECT_EQ(getRange(track->CreateRazorAction(Time("2.5"))), "2-3");
    // A cut on an existing edge splits nothing, unlike the one at 2.5 inside 2-3.
    EXPECT_EQ(getRange(track->CreateRazorAction(Time("2"))), "");
}

TEST_F(TrackActionsTest, AnItemAnnouncesItsMuteLinkAndGroupStatus)
{
    const TestTimeline timeline = Make("V0: 0-2");
    const ClipTrackItemRef clip = ClipAt(timeline, 0);
    Ear ear(timeline, clip);
    EXPECT_EQ(ear.Hear<TrackItemsMuteChangedMessage>(clip->CreateSetMutedAction(true)).size(), 1u);
    EXPECT_FALSE(clip->IsMuted());
    // These two actions are bare notices: they are made directly for the clip, with no link or
    // group being made, and still must send one message each.
    EXPECT_EQ(ear.Hear<TrackItemLinkStatusChangedMessage>(CreateAction(TrackItemLinkStatusChangedAction{clip})).size(),
              1u);
    EXPECT_EQ(
        ear.Hear<TrackItemGroupStatusChangedMessage>(CreateAction(TrackItemGroupStatusChangedAction{clip})).size(), 1u);
}

TEST_F(TrackActionsTest, TheTrackOfALinkedClipHearsOfAnEditOfItsPartner)
{
    TestTimeline timeline = Make("V0: 0-1 1-2 | A1: 3-4 5-6");
    // Only the first items of both tracks are linked, so 1-2 and 5-6 can show whether unlinked
    // items are wrongly included.
    Link(timeline, "V0: 0-1 | A1: 3-4");
    Ear ear(timeline, TrackOf(timeline, "A1"));
    const TrackInfoChangedFromLinksAction notice{Impl(timeline), Pick(timeline, "V0: 0-1 1-2")};
    const std::vector<TrackInfoChangedMessage> messages = ear.Hear<TrackInfoChangedMessage>(CreateAction(notice));
    ASSERT_EQ(messages.size(), 1u);
    // The range is that of the partner on this track, 3-4, not that of the edited item, 0-1.
    EXPECT_EQ(Text(messages[0].mParam2) + "-" + Text(messages[0].mParam3), "3-4");
}

TEST_F(TrackActionsTest, RelativeEdgesStopAtZero)
{
    TestTimeline timeline = Make("V0: 2-4");
    const ClipTrackItemRef clip = ClipAt(timeline, 2);
    // 2 - 3 would put the start at -1. Exactly zero is allowed, as the edit by -2 below shows.
    ExpectContract("inStart >= qelmediatypes::kTime_Zero",
                   [&] { timeline.Execute(clip->CreateSetStartRelativeAction(Time("-3"))); });
    // The end must lie above zero, and this is refused when the action is created, before anything
    // is executed.
    ExpectContract("inEnd > qelmediatypes::kTime_Zero", [&] { clip->CreateSetEndAction(kTime_Zero); });
    timeline.Execute(clip->CreateSetStartRelativeAction(Time("-2")));
    // The start went from 2 to 0 and the end goes from 4 to 3. These actions move the edges of the
    // item alone: its clip still has the source range 4-6 of two seconds.
    timeline.CheckEdit(clip->CreateSetEndRelativeAction(Time("-1")), "V0: 0-3(4-6)");
}

TEST_F(TrackActionsTest, AnItemKeepsItsLengthAtAnotherSpeedAndGetsFasterOnlyAsFarAsItsMediaLasts)
{
    for (const auto& [asked, speed, after] :
         {std::tuple{2.0, 2.0, "V0: 0-2(1-3)"}, std::tuple{4.0, 2.5, "V0: 0-2(0.8-2.8)"},
          std::tuple{0.5, 0.5, "V0: 0-2(4-6)"}}) {
        TestTimeline timeline = Make("V0: 0-2(2-4)");
        timeline.CheckEdit(ClipAt(timeline, 0)->CreateSetPlaybackSpeedAction(asked), after);
        EXPECT_EQ(ClipAt(timeline, 0)->GetClip()->GetPlaybackSpeed(), speed);
    }
}

TEST_F(TrackActionsTest, AnotherChildClipTakesOverUseRateAndMarkersUntilThatIsUndone)
{
    TestTimeline timeline = Make("V0: 0-2");
    // Marks the first clip as in use, so that the exchange has a state to hand over.
    timeline.Execute(TrackOf(timeline)->CreateSetInUseAction(true));
    const ClipTrackItemRef item = ClipAt(timeline, 0);
    const IChildClipRef before = item->GetChildClip();
    const IChildClipRef after = before->CreateCopySharingContent();
    const IMarkerOwnerRef owner(after->GetClip());
    const IMarkersRef ownMarkers = owner->GetMarkers();
    // A rate unlike that of the sequence, so that both the takeover and its undo can be seen.
    IClipPrivateRef(after->GetClip())->SetFrameRate(qelmediatypes::kFrameRate_VideoPAL);

    timeline.Execute(item->CreateSetChildClipAction(after));
    EXPECT_EQ(item->GetChildClip(), after);
    EXPECT_TRUE(after->GetClip()->IsInUse());
    EXPECT_FALSE(before->GetClip()->IsInUse());
    EXPECT_EQ(after->GetClip()->GetFrameRate(), timeline.GetSequence()->GetVideoFrameRate());
    // A clip that had markers of its own must now have others; one that had none still has none.
    // The comparison covers both cases.
    EXPECT_EQ(owner->GetMarkers() != ownMarkers, ownMarkers != NULL);
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(item->GetChildClip(), before);
    EXPECT_TRUE(before->GetClip()->IsInUse());
    // Undo must give the new clip back its own rate and markers, not just put the old clip in its
    // place.
    EXPECT_EQ(after->GetClip()->GetFrameRate(), qelmediatypes::kFrameRate_VideoPAL);
    EXPECT_EQ(owner->GetMarkers(), ownMarkers);
}

TEST_F(TrackActionsTest, ARemovedTrackLeavesWithoutIDAndItsClipsOutOfUse)
{
    TestTimeline timeline = Make("V0: 0-1 | V1: 0-2 2-4 T1.5-2.5 | V2: 0-3");
    const TrackGroupRef tracks = TracksOf(timeline, kMediaType_Video);
    // Done on a separate executor, so that the undo below takes back the removal and not this.
    IExecutorRef(Executor::Create())->Execute(tracks->CreateSetInUseAction(true));
    // The lock does not keep the track from being removed.
    timeline.Lock("V1");
    const ClipTrackRef track = TrackOf(timeline, "V1");
    const UInt32 id = track->GetID();
    const IClipRef clip = ClipAt(timeline, 0, "V1")->GetClip();

    timeline.CheckEdit(tracks->CreateRemoveClipTrackAction(1), "V0: 0-1 | V1: 0-3");
    // An ID of 0 means that the track belongs to no group. Its old ID is kept by the action, since
    // undo must bring back the same track object with the same ID.
    EXPECT_EQ(track->GetID(), 0u);
    EXPECT_FALSE(clip->IsInUse());
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(TrackOf(timeline, "V1"), track);
    EXPECT_EQ(track->GetID(), id);
    EXPECT_TRUE(clip->IsInUse());

    const ClipTrackRef added(TrackFactory::CreateVideoClipTrack(tracks->GetFrameRate()));
    // With three tracks the last valid index is 3, which appends. The refused track must not have
    // been given an ID.
    EXPECT_THROW(timeline.Execute(tracks->CreateInsertClipTrackAction(added, 4)), exInvalidTrackIndex);
    EXPECT_EQ(added->GetID(), 0u);
    timeline.CheckEdit(tracks->CreateInsertClipTrackAction(added, 0), "V0: | V1: 0-1 | V3: 0-3");
    // After the insertion at 0 the former V2 is V3. The new track takes an ID above that one
    // although it stands first, so IDs do not follow the order of the tracks.
    EXPECT_GT(added->GetID(), TrackOf(timeline, "V3")->GetID());
    // The group is in use, and a track that joins it takes that over.
    EXPECT_TRUE(added->GetInUse());
}

TEST_F(TrackActionsTest, ATrackGroupRipplesEachFreeSyncLockedTrackFromItsHead)
{
    TestTimeline timeline = Make("V0 V1 V2 V3 V4: 0-1 1-2 2-3");
    timeline.Lock("V3");
    TrackOf(timeline, "V4")->SetSyncLocked(false);
    TrackItemInfoSet heads;
    // V0 ripples from its first item, so all three move by 1. V1 has an empty head at kTime_Max,
    // which leaves nothing behind it to move.
    heads.AddInfo(TrackItemInfo(timeline.GetClip("V0", 0)), false);
    heads.AddInfo({kTime_Max, 1, kTrackItemType_Empty, kMediaType_Video}, false);
    // V2 has no head in the set and is free, so it ripples by the given times and just 2-3 moves.
    // V3 is locked and V4 has no sync lock, so both stay.
    timeline.CheckEdit(TracksOf(timeline, kMediaType_Video)->CreateRippleAction(heads, Time("1"), Time("1")),
                       "V0: 1-2 2-3 3-4 | V1 V3 V4: 0-1 1-2 2-3 | V2: 0-1 1-2 3-4");
}

TEST_F(TrackActionsTest, ANewAudioTrackHasTheChannelsOfItsFirstClipUnlessTheHostPrefersOthers)
{
    // The default host ignores the preferred type. The other one turns mono into stereo when
    // nothing is preferred, takes a preferred mono for a stereo clip, but leaves a 5.1 clip its
    // own channels.
    const struct {
        Plinth::ApplicationType mApplication;
        ZB::AudioChannelType mClip, mPreferred, mTrack;
    } cases[] = {
        {Plinth::kApplicationType_Default, ZB::kAudioChannelType_Mono, ZB::kAudioChannelType_Stereo,
         ZB::kAudioChannelType_Mono},
        {Plinth::kApplicationType_MixesChannelTypes, ZB::kAudioChannelType_Mono, ZB::kAudioChannelType_None,
         ZB::kAudioChannelType_Stereo},
        {Plinth::kApplicationType_MixesChannelTypes, ZB::kAudioChannelType_Stereo, ZB::kAudioChannelType_Mono,
         ZB::kAudioChannelType_Mono},
        {Plinth::kApplicationType_MixesChannelTypes, ZB::kAudioChannelType_51, ZB::kAudioChannelType_Mono,
         ZB::kAudioChannelType_51},
    };
    for (const auto& test : cases) {
        // Restores the default host at the end of each pass, also when the pass fails, so that no
        // later test runs with another kind.
        const Application application(test.mApplication);
        TestTimeline timeline = TestTimeline::Empty();
        const TrackItemSelectionRef items(TestTimeline::NewClips(1, 1.0));
        const ClipTrackItemRef audio(items->GetTrackItems()[1]);
        // Items 0 and 1 are the video and the audio clip. On index 1 the audio asks for a track
        // A1.
        audio->SetTrackIndex(1);
        IAudioClipRef(audio->GetClip())->SetAudioChannelType(test.mClip);
        const TrackGroupRef tracks = TracksOf(timeline, kMediaType_Audio);
        // The items decide which tracks are added and with which channels; they are not placed
        // themselves, so A1 is empty.
        timeline.CheckEdit(CreateAction(AudioTrackGroupAutoAddTracksAction{tracks, items, test.mPreferred}), "A1:");
        EXPECT_EQ(IAudioTrackRef(timeline.GetTrack("A1"))->GetChannelType(), test.mTrack);
    }
}

TEST_F(TrackActionsTest, TracksThatAreLockedForAnEditAreFreeAgainAlsoWhenItThrows)
{
    const TestTimeline timeline = Make("V0 V1 A0: 0-1");
    // Locked before the edit, so it must still be locked after it; the other locks last just as
    // long as the work.
    timeline.Lock("A1");
    const auto getLocks = [&] {
        std::string text;
        for (const char* track : {"V0", "V1", "A0", "A1"}) text += TrackOf(timeline, track)->IsLocked() ? 'L' : '-';
        return text;
    };
    const auto work = [&] {
        // While the work runs, all tracks but V1, the one with the selected item, are locked.
        EXPECT_EQ(getLocks(), "L-LL");
        throw std::bad_alloc();
    };
    const IActionRef edit = ActionOf(
        [&](const ITransactionRef&) { CommitWithOthersLocked(Impl(timeline), Selected(timeline, "V1: 0-1"), work); });
    // The executor turns the exception into a result code, so the test can go on and look at the
    // locks.
    EXPECT_EQ(timeline.GetExecutor()->Execute(edit), Ulvo::kResult_OutOfMemory);
    EXPECT_EQ(getLocks(), "---L");
}

TEST_F(TrackActionsTest, ASequenceThatGetsItsIDTellsItsTransitionsAndEffects)
{
    TestTimeline timeline = Make("V0: 0-2 In0-1");
    const IVideoTransitionTrackItemRef transition(timeline.GetTransition("V0", 0));
    const auto blur = MakeObject<TestVideoFilter>("UW.Blur");
    const IComponentRef effect = ComponentFactory::CreateVideoFilterComponent(blur);
    // The effect is attached while the sequence still has ID 0, so it is there to be told when the
    // ID is set.
    timeline.Execute(
        IComponentChainEditorRef(ClipAt(timeline, 0)->GetComponentChain())->CreateAppendComponentAction(effect));

    timeline.Execute(Impl(timeline)->CreateSetSequenceIDAction(7));
    EXPECT_EQ(blur->mSequence, timeline.GetSequence().Get());
    EXPECT_EQ(timeline.GetSequence()->GetSequenceID(), 7u);
    EXPECT_EQ(transition->GetTransitionSequence(), timeline.GetSequence());
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(timeline.GetSequence()->GetSequenceID(), 0u);
    // Undo takes the sequence away from the transition again, as before it had an ID.
    EXPECT_FALSE(transition->GetTransitionSequence());
}

TEST_F(TrackActionsTest, ATrackOrATrackGroupThatJoinsASequenceTellsItsTransitionsAndEffects)
{
    // Both ways must reach the same transitions and effects: a whole group that is added, or a
    // single track that is appended to an existing group.
    for (const bool isWholeGroup : {false, true}) {
        const TestTimeline source = Make("V0: 0-2 In0-1");
        const IVideoTransitionTrackItemRef transition(source.GetTransition("V0", 0));
        const auto blur = MakeObject<TestVideoFilter>("UW.Blur");
        IExecutorRef(Executor::Create())
            ->Execute(IComponentChainEditorRef(ClipAt(source, 0)->GetComponentChain())
                          ->CreateAppendComponentAction(ComponentFactory::CreateVideoFilterComponent(blur)));
        // Both are held here because they are about to leave the source and can then no longer be
        // found through it.
        const TrackGroupRef tracks = TracksOf(source, kMediaType_Video);
        const ClipTrackRef track = TrackOf(source);
        TestTimeline timeline = Make("A0: 0-1");
        if (isWholeGroup) {
            // The group must leave its old sequence first, and the target must give up its own
            // video group to make room for it.
            Impl(source)->RemoveTrackGroup(kMediaType_Video);
            Impl(timeline)->RemoveTrackGroup(kMediaType_Video);
            timeline.Execute(timeline->CreateAddTrackGroupAction(tracks));
        } else {
            tracks->RemoveClipTrack(0);
            timeline.Execute(timeline->CreateAppendClipTrackAction(track));
        }
        EXPECT_EQ(blur->mSequence, timeline.GetSequence().Get());
        EXPECT_EQ(transition->GetTransitionSequence(), timeline.GetSequence());
        timeline.GetExecutor()->Undo();
        // Undo must not leave the transition pointing to a sequence that its track has left.
        EXPECT_NE(transition->GetTransitionSequence(), timeline.GetSequence());
    }
}

TEST_F(TrackActionsTest, TheItemsOfADeletedMasterClipGoFromLockedTracksToo)
{
    for (const auto& [mediaType, after] :
         {std::pair{kMediaType_Any, "5-6"}, std::pair{kMediaType_Audio, "V0: 0-1 2-3 5-6 | A0: 5-6"}}) {
        TestTimeline timeline = Make("0-1 2-3");
        // Adds clips of another master clip at 5, which must survive both deletions. Without
        // ripple they also stay at 5 when the items before them go.
        IExecutorRef(Executor::Create())->Execute(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 5.0));
        timeline.Lock("A0");
        const IMasterClipRef masterClip = ClipAt(timeline, 0)->GetChildClip()->GetMasterClip();
        // For kMediaType_Audio the video items of the same master clip stay, while those on the
        // locked A0 are still removed.
        timeline.CheckEdit(timeline->CreateDeleteChildClipsAction(masterClip, mediaType, /*inRipple=*/false), after);
    }
}

}
}
