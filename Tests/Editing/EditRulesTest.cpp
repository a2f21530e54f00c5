/*
 * Holds edits to rules that need more than a comparison of layouts. Most tests build a Timeline
 * from a layout and run an edit. Execute leaves a record that Undo takes back, Prepare changes the
 * timeline without one, and CheckEdit judges the outcome and leaves the edit in force, so that a
 * second edit can start from it. Objects are fetched before the edit where their identity counts.
 * Where an edit is expected to report something, the test takes the reports and looks at them.
 */
#include "TestEditing.h"
#include <CV/Clip/ITimeRemapping.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Sequence/SequenceFactory.h>
#include <Component/TestFilters.h>
#include <Project/TestProject.h>
#include <Sequence/Action/SequenceActions.h>
#include <Sequence/Track/VideoClipTrackItem.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <gmock/gmock.h>

// What edits owe that a layout does not show: identities, flags, messages, refusals.
namespace TestEditing {
namespace {

using EditRules = QuietTest;
using testing::ElementsAre;
using testing::HasSubstr;

// Video and audio are counted singly, so one linked pair makes 2.
UInt32 CountSelected(const Timeline& inTimeline)
{
    return ITrackItemGroupRef(inTimeline.GetSequence()->GetCurrentSelection())->GetItemCount();
}

ITrackItemGroupRef GetLink(const Timeline& inTimeline, std::string_view inTrack, double inTime)
{
    // Groups are searched too, so a link is still found after its clips have been grouped.
    return inTimeline.GetSequence()->GetLink(inTimeline.GetClip(inTrack, inTime), /*inSearchGroups=*/true);
}

ITrackItemGroupRef GetGroup(const Timeline& inTimeline, std::string_view inTrack, double inTime)
{
    return inTimeline.GetSequence()->GetGroup(inTimeline.GetClip(inTrack, inTime));
}

TEST_F(EditRules, TheCurrentSelectionLosesWhatLeavesTheTracksAndKeepsWhatMoves)
{
    Timeline timeline("0-1");
    timeline.Execute(timeline.Overwrite(timeline.NewClips(1, 1), 2));
    EXPECT_EQ(CountSelected(timeline), 0u);
    // Two pairs are selected, four items. The undo takes the added pair off the tracks, which
    // leaves 2.
    timeline.Select({0, 2});
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(CountSelected(timeline), 2u);

    timeline.Execute(timeline.Move(timeline.Select({}), 5));
    EXPECT_EQ(CountSelected(timeline), 2u);
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(CountSelected(timeline), 2u);

    // The lift empties the selection, and its undo brings the clips back to the tracks but not
    // into the selection.
    timeline.Execute(timeline.Lift(0, 1));
    EXPECT_EQ(CountSelected(timeline), 0u);
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(CountSelected(timeline), 0u);
}

TEST_F(EditRules, ATransitionThatAShiftTearsLeavesTheCurrentSelection)
{
    Timeline timeline("V0: 0-1 1-2 T0.5-1.5");
    timeline.Select({})->AddItem(timeline.GetTransition("V0", 1));
    // The second clip goes from 1-2 to 2-3. The transition was on the cut at 1, which is no more,
    // so it leaves the track and the selection with it.
    timeline.Execute(
        timeline->CreateClipTrackShiftAction(kMediaType_Video, 0, TickTime(1.0), TickTime(2.0), TickTime(1.0)));
    EXPECT_EQ(CountSelected(timeline), 0u);
}

TEST_F(EditRules, ATransitionWhoseTrackIsTakenBackLeavesTheCurrentSelection)
{
    Timeline timeline("V0: 0-1 1-2 T0.5-1.5");
    timeline.Execute(timeline->CreateAppendClipTrackAction(ClipTrackRef(timeline.GetTrack("V0"))->Clone()));
    // V1 is a clone of V0 with a transition of its own. The undo removes the whole track, and no
    // edit of the item itself takes place.
    timeline.Select({})->AddItem(timeline.GetTransition("V1", 1));
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(CountSelected(timeline), 0u);
}

TEST_F(EditRules, UndoPassesOverWhatIsGoneOrThereAlready)
{
    // These edits leave no record, so the undo and redo below meet a timeline that differs from
    // the one they were recorded on.
    const auto executeUnrecorded = [](const Timeline& inTimeline, const IActionRef& inAction) {
        inTimeline.GetExecutor()->ExecuteWithoutUndo(inAction, /*inNotify=*/true, /*inQuiet=*/false);
    };
    Timeline timeline("V0: 0-4 4-8 8-12");
    // Opens a gap of 2 s, which gives 0-4 6-10 10-14. The clip at 6 is then removed behind the
    // record's back, so undo and redo have to move the last clip alone, to 8 and back to 10.
    timeline.Execute(timeline->CreateInsertAction(TickTime(4.0), TickTime(6.0)));
    const ITrackItemRef clip = timeline.GetClip("V0", 6);
    executeUnrecorded(timeline, timeline.Remove(timeline.Take({6}, "V0")));
    timeline.GetExecutor()->Undo();
    timeline.CheckTracks("V0: 0-4 8-12");
    timeline.GetExecutor()->Redo();
    timeline.CheckTracks("V0: 0-4 10-14");

    timeline.Execute(timeline.Remove(timeline.Take({0}, "V0")));
    const ITrackItemRef removed = timeline.GetClip("V0", 10);
    timeline.Execute(timeline.Remove(timeline.Take({10}, "V0")));
    // The clip at 10 is on its track again before the undo of its removal comes, which must not
    // add it twice. The second undo then brings back the clip at 0.
    executeUnrecorded(timeline, ClipTrackRef(timeline.GetTrack("V0"))->CreateAddItemAction(removed));
    timeline.GetExecutor()->Undo(2);
    timeline.CheckTracks("V0: 0-4 10-14");
    EXPECT_FALSE(ClipTrackItemRef(clip)->IsOnTrack());

    // What would start before zero stops there.
    executeUnrecorded(timeline, timeline->CreateClipTrackShiftAction(kMediaType_Video, 0, TickTime(10.0),
                                                                     TickTime(11.0), TickTime(-5.0)));
    executeUnrecorded(timeline, timeline.Remove(timeline.Take({0}, "V0")));
    // The clip has gone from 10 to 5, and now goes to 1. What is undone next is the first
    // insertion, which would take it 2 s back to -1, so it stops at 0.
    executeUnrecorded(timeline, timeline->CreateClipTrackShiftAction(kMediaType_Video, 0, TickTime(5.0), TickTime(6.0),
                                                                     TickTime(-4.0)));
    timeline.GetExecutor()->Undo();
    timeline.CheckTracks("V0: 0-4");

    // What would go beyond the end of time stops there.
    timeline.Execute(timeline->CreateInsertAction(TickTime(0.0), TickTime(8.0)));
    timeline.GetExecutor()->Undo();
    // Puts the clip at 18017995-18017999. The redo would move it on by 8 s, but it has 1 s left
    // until 18018000.
    executeUnrecorded(timeline, timeline->CreateInsertAction(TickTime(0.0), TickTime(18017995.0)));
    timeline.GetExecutor()->Redo();
    timeline.CheckTracks("V0: 18017996-18018000");
}

TEST_F(EditRules, UndoTakesBackWhatWasEditedThoughOthersHaveComeOrMovedWithoutARecord)
{
    Timeline timeline("V0: 0-4 4-8 | A0:");
    timeline.Execute(timeline.Trim(timeline.Take({4}, "V0"), kTail, -3));
    // The trim has made 4-8 into 4-5, and the ripple delete takes that to 0-1. The undo gives the
    // clip its recorded place 4-8, not one counted from where it lies now.
    timeline.Prepare(timeline.RippleDelete(timeline.Take({0}, "V0")));
    timeline.GetExecutor()->Undo();
    timeline.CheckTracks("V0: 4-8");

    const auto append = [](const Timeline& inTimeline) {
        return inTimeline->CreateAppendClipTrackAction(ClipTrackRef(inTimeline.GetTrack("V0"))->Clone());
    };
    timeline.Execute(append(timeline));
    timeline.Prepare(append(timeline));
    // Fetched by identity, since its index changes: it becomes V1 when the recorded track goes,
    // and V2 again when that track comes back below it.
    const IClipTrackRef stays = timeline.GetTrack("V2");
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(timeline.GetTrack("V1"), stays);
    timeline.GetExecutor()->Redo();
    EXPECT_EQ(timeline.GetTrack("V2"), stays);
}

TEST_F(EditRules, ATimelineThatHasAnOverlapAlreadyStaysEditable)
{
    Timeline timeline("V0: 0-2 3-5 7-8");
    const ClipTrackRef track(timeline.GetTrack("V0"));
    // Takes 3-5 to 1-3, over the end of the clip at 0-2. The edits below do not touch these two.
    timeline.Prepare(track->CreateShiftAction(TickTime(3.0), TickTime(4.0), TickTime(-2.0)));
    EXPECT_NO_THROW(timeline.Prepare(timeline.Move(timeline.Take({7}, "V0"), 2)));
    // The clip is at 9-10 now, so a trim by 1 s would leave nothing of it. This is refused for its
    // own sake and not for the overlap.
    EXPECT_ANY_THROW(timeline.Prepare(timeline.Trim(timeline.Take({9}, "V0"), kTail, -1)));
    EXPECT_EQ(mReports.Take().size(), 1u);
    EXPECT_NO_THROW(timeline.Prepare(timeline->CreateAppendClipTrackAction(track->Clone())));
}

TEST_F(EditRules, TheClipsOfACopiedSequenceAreNotInUse)
{
    const Timeline timeline("0-1 1-2");
    TestTimeline copy(timeline.GetSequence()->CloneWithSameIDs());
    copy.CheckEdit(copy.Remove(copy.Select({0})), "1-2");
}

TEST_F(EditRules, AClipWhosePartnerWasRemovedIsNotLinked)
{
    Timeline timeline("0-1");
    const IClipTrackItemRef audio(timeline.GetClip("A0", 0));
    // The lift takes the video alone. A link needs two items on the tracks, so the audio that
    // stays counts as free until the undo.
    timeline.Execute(timeline.LiftV0(0, 1));
    EXPECT_FALSE(audio->IsLinked());
    timeline.GetExecutor()->Undo();
    EXPECT_TRUE(audio->IsLinked());
}

TEST_F(EditRules, ALinkGoesIntoAGroupAndComesBackAsTheSameObject)
{
    Timeline timeline("V0 A0: 0-1 | V1: 0-1");
    const ITrackItemGroupRef link = GetLink(timeline, "V0", 0);
    // Two clips are named, but A0 comes along because it is linked to V0. Its link is no longer
    // found loose in the sequence, only inside the group, and it is the same object as before.
    timeline.CheckEdit(timeline->CreateGroupItemsAction(timeline.Take({0}, "V0 V1")), [&] {
        timeline.CheckLinks({});
        timeline.CheckGroups({"V0 V1 A0: 0-1"});
        EXPECT_EQ(GetLink(timeline, "A0", 0), link);
    });
    timeline.CheckEdit(timeline->CreateUngroupItemsAction(GetGroup(timeline, "V0", 0)), [&] {
        timeline.CheckGroups({});
        // Without a search in groups the link can be found only if it is back in the sequence
        // itself.
        EXPECT_EQ(timeline.GetSequence()->GetLink(timeline.GetClip("V0", 0), /*inSearchGroups=*/false), link);
    });
}

TEST_F(EditRules, GroupingFollowsLinksIntoOtherGroups)
{
    Timeline timeline("V0 V1 V2 V3 V4: 0-1");
    timeline.Group({0}, "V0 V1");
    timeline.Group({0}, "V2 V3");
    timeline.Link({0}, "V1 V2");
    // V0 brings V1 from its group, V1 brings V2 by the link, and V2 brings V3 from the other
    // group. The link between V1 and V2 goes on inside the new group.
    timeline.CheckEdit(timeline->CreateGroupItemsAction(timeline.Take({0}, "V0 V4")), [&] {
        timeline.CheckGroups({"V0 V1 V2 V3 V4: 0-1"});
        TimelineLayout::CheckLinks(GetGroup(timeline, "V0", 0), {"V1 V2: 0-1"});
    });
}

TEST_F(EditRules, UngroupingLeavesNoItemAloneInItsGroup)
{
    Timeline timeline("V0: 0-1 1-2 2-3");
    timeline.Group({0, 1, 2}, "V0");
    const auto ungroup = [&](double inTime) {
        return timeline->CreateUngroupItemsAction(ITrackItemGroupRef(timeline.Take({inTime}, "V0")));
    };
    // Two clips are left, which is enough for the group to go on.
    timeline.CheckEdit(ungroup(0), [&] { timeline.CheckGroups({"V0: 1-2 2-3"}); });

    const IClipTrackItemRef last(timeline.GetClip("V0", 2));
    const auto listener = MakeObject<TestNode>();
    listener->AddChild(last);
    // This would leave the clip at 2 by itself, so the group goes as a whole. That clip was not
    // named in the edit, and still has to be told, once.
    timeline.Execute(ungroup(1));
    timeline.CheckGroups({});
    EXPECT_FALSE(last->IsGrouped());
    EXPECT_EQ(listener->TakeMessages<TrackItemGroupStatusChangedMessage>().size(), 1u);
}

TEST_F(EditRules, AClipThatIsLinkedAgainLeavesItsFormerLink)
{
    Timeline timeline("V0 A0: 0-1 | V1: 0-1");
    // V0 can have one link. It goes over to V1, and A0 is left without any, which is why the edit
    // reports it.
    timeline.CheckEdit(timeline->CreateLinkItemsAction(timeline.Take({0}, "V0 V1")),
                       [&] { timeline.CheckLinks({"V0 V1: 0-1"}); });
    EXPECT_THAT(mReports.Take(), ElementsAre(HasSubstr("linked again")));
}

TEST_F(EditRules, UnlinkingTakesACopyOfTheLinkAndRefusesOneThatAGroupKeeps)
{
    Timeline timeline("0-1 1-2 2-3");
    timeline.Group({1, 2}, "V0 A0");
    // This is not the object that the sequence holds, but a link found through a selection.
    // Unlinking has to recognise its items all the same.
    const ITrackItemGroupRef copy = timeline.Take({0})->FindLink(timeline.GetClip("V0", 0), /*inSearchGroups=*/false);
    timeline.CheckEdit(timeline->CreateUnlinkItemsAction(copy), [&] { timeline.CheckLinks({}); });
    // The pair at 1 was grouped, so its link is kept by the group and cannot be taken out of it
    // this way.
    EXPECT_ANY_THROW(timeline.Execute(timeline->CreateUnlinkItemsAction(GetLink(timeline, "V0", 1))));
    EXPECT_FALSE(mReports.Take().empty());
}

TEST_F(EditRules, ARazorThatCutsNothingLeavesTheGroupAlone)
{
    Timeline timeline("V0 V1: 0-2");
    timeline.Group({0}, "V0 V1");
    // The razor is aimed at V0, and with that track locked nothing is cut. The group is compared
    // by identity, so one rebuilt with the same clips would fail.
    timeline.Lock("V0");
    const ITrackItemGroupRef group = GetGroup(timeline, "V0", 0);
    timeline.Execute(timeline.RazorV0(1, /*inWithLinked=*/true));
    EXPECT_EQ(GetGroup(timeline, "V0", 0), group);
}

TEST_F(EditRules, InOneApplicationTheNewPiecesOfARazorAreTheHeads)
{
    const ApplicationOfType application(Plinth::kApplicationType_CutsOffHeads);
    Timeline timeline("0-2");
    timeline.Group({0}, "V0 A0");
    const ITrackItemRef video = timeline.GetClip("V0", 0);
    timeline.CheckEdit(timeline.RazorV0(1, /*inWithLinked=*/true), [&] {
        // The original clip is found at 1, behind the cut, so the new object is the piece at 0-1.
        // All four pieces share the group, and each piece of video is linked to the audio beside
        // it.
        EXPECT_EQ(timeline.GetClip("V0", 1), video);
        timeline.CheckGroups({"0-1 1-2"});
        TimelineLayout::CheckLinks(GetGroup(timeline, "V0", 0), {"0-1", "1-2"});
    });
}

TEST_F(EditRules, APastedTransitionThatFindsNoClipIsLeftOut)
{
    Timeline timeline("V0: 0-3 3-6 T2.5-3.5");
    const ITrackItemSelectionRef clipboard = timeline.NewVideo(1);
    // A clone is added because the original is on its track. On the clipboard it comes without the
    // two clips that it joined, so only the new clip arrives at 10.
    clipboard->AddItem(timeline.GetTransition("V0", 3)->Clone());
    timeline.CheckEdit(timeline.Overwrite(clipboard, 10), "V0: 0-3 3-6 10-11 T2.5-3.5");
}

TEST_F(EditRules, CopiedSoundIsPastedWithItsTransitionAfterTheOriginalHasMoved)
{
    Timeline timeline("A0: 0-1 1-2 T0.5-1.5 | A1:");
    const ITrackItemSelectionRef clipboard = timeline.Take({0, 1}, "A0")->CloneWithItemCopies();
    // The copies were made at 0-2 and have to find their transition by themselves, since the
    // originals are at 5-7 by the time of the paste. From 0-2 a shift by 1 s gives 1-3.
    timeline.Prepare(timeline.Move(timeline.Take({0, 1}, "A0"), 5));
    timeline.CheckEdit(timeline.Overwrite(clipboard, 1, /*inTrackOffset=*/1), "A1: 1-2 2-3 T1.5-2.5");
}

TEST_F(EditRules, ASequenceWithoutAudioTakesVideoAndRefusesSound)
{
    const FrameRate rate = qelmediatypes::kFrameRate_Video30;
    const Timeline library("");
    TestTimeline timeline(SequenceFactory::CreateSequence(u"Silent", rate, {0, 0, 720, 480},
                                                          qelmediatypes::kPixelAspectRatio_Square,
                                                          qelmediatypes::kFieldType_Progressive));
    timeline.CheckEdit(timeline.Overwrite(Timeline::NewVideo(1), 1), "V0: 1-2");
    // The picture alone would fit, but the sound has no tracks to go to. The refusal covers both,
    // so the clip at 1-2 is neither overwritten nor joined by another.
    EXPECT_THROW(timeline.Execute(timeline.Overwrite(timeline.NewClips(1, 3), 0)), exUnrecognizedMediaType);
    timeline.CheckTracks("V0: 1-2");
}

TEST_F(EditRules, ASettingWhoseTrackGroupIsMissingIsReportedAndTheEditGoesOn)
{
    using namespace qelmediatypes;
    const Timeline timeline("");
    const SequenceRef sequence(timeline.GetSequence());
    sequence->RemoveTrackGroup(kMediaType_Video);
    sequence->RemoveTrackGroup(kMediaType_Audio);
    const IExecutorRef executor = timeline.GetRoot().GetExecutor();
    for (const IActionRef& action : {sequence->CreateSetVideoFrameRateAction(kFrameRate_VideoPAL),
                                     sequence->CreateSetVideoFrameRectAction({0, 0, 1920, 1080}),
                                     sequence->CreateSetVideoPixelAspectRatioAction(kPixelAspectRatio_Square),
                                     sequence->CreateSetFieldTypeAction(kFieldType_Progressive),
                                     sequence->CreateSetAudioFrameRateAction(kFrameRate_Audio44100)}) {
        // Clears the record, so that the undo below concerns this action and no earlier one.
        executor->Clear();
        EXPECT_EQ(executor->Execute(action), kResult_Success);
        EXPECT_THAT(mReports.Take(), testing::Contains(HasSubstr("no track group")));
        EXPECT_NO_THROW(executor->Undo());
        // Drops what the undo has reported, so that the next round finds only its own reports.
        mReports.Take();
    }
}

TEST_F(EditRules, APieceOfOneTickOfASlowClipKeepsItsPointsApart)
{
    const TickTime tick = TickTime::TicksToTime(1), end(2.0);
    // The first cut makes the piece of one tick at the start, the second at the end. At a quarter
    // of the speed it plays a quarter of a tick, which is less than a TickTime can hold, yet its
    // points must stay one tick apart.
    for (const auto& [cut, piece] : {std::pair(tick, kTime_Zero), std::pair(end - tick, end - tick)}) {
        Timeline timeline("A0: 0-2");
        timeline.Prepare(IClipTrackItemRef(timeline.GetClip("A0", 0))->CreateSetPlaybackSpeedAction(0.25));
        timeline.Execute(timeline->CreateRazorAction(cut, kMediaType_Any));
        const ClipTrackItemRef item(timeline.GetTrack("A0")->GetTrackItem(kTrackItemType_Clip, piece));
        ASSERT_EQ(item->GetDuration(), tick);
        EXPECT_EQ(item->GetClip()->GetNativeOutPoint(), item->GetClip()->GetNativeInPoint() + tick);
    }
}

TEST_F(EditRules, LocksForTheTimeOfAnEditEndWithIt)
{
    Timeline timeline("V0 A0 V1: 0-1 1-2");
    timeline.FreeFromSyncLock("V0");
    const ITrackRef own(timeline.GetTrack("V0")), other(timeline.GetTrack("V1"));
    timeline.CheckEdit(timeline.AddWith(timeline.NewVideo(1), 1, {.mInsert = true, .mLockUnselectedTracks = true}),
                       [&] {
                           // V0 had no sync lock before, and must not have gained one. V1 takes no
                           // new clip, so it was locked during the edit and has to be free again.
                           EXPECT_FALSE(own->IsSyncLocked());
                           EXPECT_FALSE(other->IsLocked());
                       });

    // The record takes the selection as it is, and its track refuses the clip.
    const ITrackItemSelectionRef clip = timeline.Take({0}, "A0");
    const std::string before = TimelineLayout::Describe(timeline.GetSequence());
    const SequenceRef sequence(timeline.GetSequence());
    timeline.Lock("A0");
    // Sends the clip to the track of index 0, which is the A0 that was just locked.
    const TrackIndexMap toLockedTrack{{TrackItemInfo(timeline.GetClip("A0", 0)), 0}};
    const SequenceAddItemsAction add{
        sequence, clip->CloneWithItemCopies(),   TickTime(5.0), 0, 0, kMediaType_Video, {}, toLockedTrack, false,
        false,    /*mLockUnselectedTracks=*/true};
    EXPECT_ANY_THROW(timeline.Execute(CreateAction(add)));
    EXPECT_THAT(mReports.Take(), ElementsAre(HasSubstr("IsLocked() == false")));
    // The edit fails after it was asked to lock the other tracks, so the temporary lock of V1 has
    // to be taken back on this way out too.
    EXPECT_FALSE(other->IsLocked());
    EXPECT_EQ(TimelineLayout::Describe(sequence), before);
}

TEST_F(EditRules, UndoOfAnAdditionGivesTheClipsTheirRatesAndPointsBack)
{
    Timeline timeline("");
    timeline.Prepare(timeline.GetSequence()->CreateSetVideoFrameRateAction(qelmediatypes::kFrameRate_VideoPAL));
    const ITrackItemSelectionRef selection = timeline.NewVideo(0.5);
    TrackItemList items;
    ITrackItemGroupRef(selection)->GetItems(items);
    const IClipRef clip = ClipTrackItemRef(items.at(0))->GetClip();
    // 0.5 s are 12.5 frames at 25 frames a second, so the clip becomes 13 frames or 0.52 s long,
    // and its points follow.
    timeline.CheckEdit(timeline.Overwrite(selection, 1), "V0: 1-1.52(0-0.52)");
    EXPECT_EQ(clip->GetFrameRate(), qelmediatypes::kFrameRate_VideoPAL);

    timeline.GetExecutor()->Undo();
    EXPECT_EQ(clip->GetFrameRate(), qelmediatypes::kFrameRate_Video30);
    // The selection holds the items that were placed, so the undo has to restore these too, or a
    // second paste would start from 0.52 s.
    TimelineLayout::CheckItems(ITrackItemGroupRef(selection), "V0: 0-0.5(0-0.5)");
}

/// What the clip of a track plays at that time, in content time.
TickTime FindPlayed(const Timeline& inTimeline, std::string_view inTrack, double inTime)
{
    // The transform counts from the start of the clip, so for a clip at 1-3 the time 2 is asked
    // for as 1 s.
    const IClipTrackItemRef item(inTimeline.GetClip(inTrack, inTime));
    return item->GetChildClip()->GetClip()->GetTimeTransform()->TransformTime(
        TickTime(inTime) - ITrackItemRef(item)->GetStart(), /*inFirstOnly=*/true);
}

TEST_F(EditRules, AMoveOntoTheFramesKeepsWhatEachMomentPlays)
{
    const std::vector<std::pair<const char*, std::function<IActionRef(const IClipTrackItemRef&)>>> cases{
        {"double speed", [](const auto& inItem) { return inItem->CreateSetPlaybackSpeedAction(2.0); }},
        {"backwards",
         [](const auto& inItem) { return inItem->GetChildClip()->GetClip()->CreateSetPlayBackwardsAction(true); }},
        {"along a curve", [](const auto& inItem) {
             const ITimeRemappingRef curve = inItem->GetChildClip()->GetClip()->GetTimeRemapping();
             return IComponentParamEditorRef(curve->GetSpeedParam())
                 ->CreateAddKeyframeAction(ZB::Keyframe<double>(TickTime(30.0), 10.0));
         }}};
    for (const auto& [name, change] : cases) {
        SCOPED_TRACE(name);
        // The video starts on a frame, but its in point is a frame past 10 s. The audio lies
        // between frames on both sides.
        Timeline timeline("V0: 1-3(10+1f-12+1f) | A0: 1.01-3.02");
        for (const char* const track : {"V0", "A0"})
            timeline.Prepare(change(IClipTrackItemRef(timeline.GetClip(track, 2))));
        const TickTime seen = FindPlayed(timeline, "V0", 2), heard = FindPlayed(timeline, "A0", 2);
        timeline.CheckEdit(timeline.Move(timeline.Take({2}), 1), [&] {
            // The audio would go to 2.01-4.02. On frames that is 2 and 4 s and a frame, so its
            // start moves by 0.01 s. At double speed the in point has to make up for that with
            // 0.02 s of content, and backwards it goes the other way.
            timeline.CheckTracks("V0: 2-4 | A0: 2-4+1f");
            EXPECT_EQ(FindPlayed(timeline, "V0", 3), seen);
            EXPECT_EQ(FindPlayed(timeline, "A0", 3), heard);
        });
    }
}

TEST_F(EditRules, MatchedSoundKeepsItsOffsetWhenItIsPlaced)
{
    const IMasterClipRef film = SequenceTestUtils::CreateTestAVMasterClip(TickTime(10.0));
    // A frame is 1600 samples long, so 300 is less than half a frame and 900 more than half. Both
    // are tried with the sound early and late.
    for (const char* const offset : {"300smp", "900smp", "-300smp", "-900smp"}) {
        SCOPED_TRACE(offset);
        Timeline timeline("");
        const ITrackItemSelectionRef pair = TrackItemSelectionFactory::CreateSelection(
            film->CreateVideoChildClip(0), film->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000), {},
            ParseTime(offset), qelmediatypes::kFrameRate_Video30);
        timeline.CheckEdit(timeline.Overwrite(pair, 1), [&] {
            // The difference is taken in content time at one moment of the timeline, so it holds
            // wherever the edges of the two clips have been put.
            EXPECT_EQ(FindPlayed(timeline, "V0", 3) - FindPlayed(timeline, "A0", 3), ParseTime(offset));
        });
    }
}

TEST_F(EditRules, ASceneThatIsPlacedClipByClipKeepsItsCutsAndLooks)
{
    const Timeline scene("0-0.125 0.125-0.375 0.375-1 T0.275-0.475 Out0.75-1"); // made at 24 frames
    const ClipTrackItemRef clip(scene.GetClip("V0", 0.2));
    scene.Prepare(clip->CreateSetMutedAction(true));
    scene.Prepare(IComponentChainEditorRef(clip->GetComponentChain())
                      ->CreateAppendComponentAction(CreateTestVideoEffect("UW.Blur")));
    Timeline timeline("");
    const ITrackItemSelectionRef items = TrackItemSelectionFactory::CreateSelection(
        MasterClipFactory::CreateMasterClip(scene.GetSequence(), {}), qelmediatypes::kFrameRate_Video30, {},
        /*inDetachFromMasterClip=*/false, TrackItemSelectionMode::kTrackItemSelectionMode_SequenceItems);
    timeline.CheckEdit(timeline.Overwrite(items, 1), [&] {
        // At 30 frames the cuts at 0.125 and 0.375 s are 3.75 and 11.25 frames, and become 4 and
        // 11. The transition at 0.275-0.475 is 8.25-14.25 frames and becomes 8-14.
        timeline.CheckTracks("1-1+4f 1+4f-1+11f 1+11f-2 T1+8f-1+14f Out1.75-2");
        EXPECT_EQ(FindPlayed(timeline, "V0", 1.2), FindPlayed(scene, "V0", 0.2));
        // The clip in the middle was muted and given an effect, and its copy must have both.
        const ClipTrackItemRef copy(timeline.GetClip("V0", 1.2));
        EXPECT_TRUE(copy->IsMuted());
        EXPECT_EQ(copy->GetComponentChain()->GetComponents().size(), clip->GetComponentChain()->GetComponents().size());
    });
}

TEST_F(EditRules, AClipOfAFilmWithAnotherFrameRateStartsWhereItIsPasted)
{
    const std::tuple<const char*, double, const char*> pastes[] = {
        {"0.1-1.1", 0, "0-1"}, // between two frames of the other film
        {"0.1-1.1", 1, "1-2"},
        {"V0: 8f-38f | A0: 4f-38f", 1, "V0: 1.16-2.16 | A0: 1-2.16"}}; // its sound begins before it
    for (const auto& [layout, place, pasted] : pastes) {
        const ITrackItemSelectionRef clips = Timeline(layout).Take({1})->CloneWithItemCopies();
        const TickTime start = ITrackItemGroupRef(clips)->GetStart();
        TestTimeline timeline = TestTimeline::Empty(1, qelmediatypes::kFrameRate_VideoPAL);
        // The shift is counted from the start of the earliest copy. In the last case the video
        // starts at 6.67 and the sound at 3.33 of the new frames, and the shift is 21.67. Rounded
        // to 7, 3 and 22 they give frames 29 and 25, or 1.16 and 1 s.
        timeline.CheckEdit(timeline.Overwrite(clips, place - start.ToSeconds()), pasted);
    }
}

TEST_F(EditRules, AVideoClipWithoutLengthOnTheFramesIsLeftOut)
{
    Timeline timeline("");
    timeline.Prepare(timeline.GetSequence()->CreateSetVideoFrameRateAction(qelmediatypes::kFrameRate_Video10));
    const ITrackItemSelectionRef selection = timeline.NewClips(1, 1.0 / 30);
    // A thirtieth of a second is a third of a frame here, so nothing is left of the picture. The
    // sound is not bound to frames and comes in alone, and so without a link.
    timeline.CheckEdit(timeline.Overwrite(selection, 1), [&] {
        timeline.CheckTracks("V0: | A0: 1-1+1f");
        timeline.CheckLinks({});
    });
}

TEST_F(EditRules, ATransitionGoesWithTheLastOfItsClipsThatAMoveLeavesOut)
{
    Timeline timeline("V0: 1-1+300smp 3-4 In1-1+300smp");
    // 300 samples are less than half a frame, so the clip has no length where it is put, and the
    // transition on it has no other clip to stay with. The move aims at 3.5, inside the clip at
    // 3-4, which must stay uncut.
    timeline.CheckEdit(timeline.Move(timeline.Take({1}, "V0"), 2.5), "V0: 3-4");
}

TEST_F(EditRules, UndoOfAFrameSizeGivesEachClipItsOwn)
{
    Timeline timeline("0-1");
    const VideoClipTrackItemRef clip(timeline.GetClip("V0", 0));
    const ParamRect own{0, 0, 100, 50}, wide{0, 0, 1920, 1080};
    const ParamRect former = timeline.GetSequence()->GetVideoFrameRect();
    timeline.Prepare(clip->CreateSetFrameRectAction(own));
    // The new size of the sequence goes to its clips as well and replaces the 100 by 50 of this
    // one. The undo has to give that back, and not the former size of the sequence.
    timeline.Execute(timeline.GetSequence()->CreateSetVideoFrameRectAction(wide));
    EXPECT_EQ(timeline.GetSequence()->GetVideoFrameRect(), wide);
    EXPECT_EQ(clip->GetOwnFrameRect(), wide);

    timeline.GetExecutor()->Undo();
    EXPECT_EQ(timeline.GetSequence()->GetVideoFrameRect(), former);
    EXPECT_EQ(clip->GetOwnFrameRect(), own);
}

TEST_F(EditRules, TheClipsOfARemovedTrackAreNotInUse)
{
    Timeline timeline("0-1");
    const IClipRef clip = ClipTrackItemRef(timeline.GetClip("V0", 0))->GetClip();
    timeline.Execute(timeline->CreateRemoveClipTrackAction(kMediaType_Video, 0));
    // The clip is still held here and by the record of the edit, so what counts is its place in
    // the sequence and not whether it exists.
    EXPECT_FALSE(clip->IsInUse());
    timeline.GetExecutor()->Undo();
    EXPECT_TRUE(clip->IsInUse());
}

TEST_F(EditRules, UndoOfASecondTrackGroupLeavesTheFirst)
{
    Timeline timeline("0-1");
    const ITrackGroupRef second =
        VideoTrackGroup::Create(qelmediatypes::kFrameRate_Video30, {0, 0, 720, 480},
                                qelmediatypes::kPixelAspectRatio_Square, qelmediatypes::kFieldType_Progressive);
    // The sequence has a video group already, so nothing is added but a report. An undo that
    // simply removed the video group would take away the clip at 0-1.
    timeline.CheckEdit(timeline->CreateAddTrackGroupAction(second), "0-1");
    EXPECT_THAT(mReports.Take(), ElementsAre(HasSubstr("already")));
}

TEST_F(EditRules, AnEditIsAnnouncedOnceOverWhatItChanged)
{
    Timeline timeline("0-1 1-2 2-3 3-4");
    // Earlier messages are dropped first, so that those counted belong to this edit alone. There
    // has to be exactly one, and its spans are the answer.
    const auto announce = [&](const IActionRef& inEdit) {
        timeline.GetRoot().TakeMessages<SequenceChangedMessage>();
        timeline.Prepare(inEdit);
        const auto messages = timeline.GetRoot().TakeMessages<SequenceChangedMessage>();
        EXPECT_EQ(messages.size(), 1u);
        return SequenceChange(messages.at(0));
    };
    const SequenceChange removal = announce(timeline.Remove(timeline.Take({1}, "A0")));
    EXPECT_EQ(removal.mAudioStart, TickTime(1.0));
    EXPECT_EQ(removal.mAudioEnd, TickTime(2.0));
    // A start behind the end stands for no change, as only the sound was removed.
    EXPECT_GT(removal.mVideoStart, removal.mVideoEnd);

    const SequenceChange insert = announce(timeline.Insert(timeline.NewVideo(1), 3));
    // All that follows 3 s moves on, in the sound as well as in the picture, so both spans reach
    // to the end of time.
    EXPECT_LE(insert.mAudioStart, TickTime(3.0));
    EXPECT_EQ(insert.mAudioEnd, kTime_Max);
    EXPECT_EQ(insert.mVideoEnd, kTime_Max);

    // The last edge goes back from 5 s to a frame before it, and its track tells of the place that it has left.
    Hears<TrackChangedMessage> ofTrack(timeline.GetTrack("V0"));
    const SequenceChange rate =
        announce(timeline.GetSequence()->CreateSetVideoFrameRateAction(qelmediatypes::kFrameRate_VideoNTSC));
    EXPECT_GE(rate.mAudioEnd, TickTime(5.0));
    EXPECT_GE(rate.mVideoEnd, TickTime(5.0));
    // The insertion has made the timeline 5 s long. The end has moved to an earlier time, and 5 s
    // is where it was.
    EXPECT_EQ(ofTrack.Take().at(0).mParam3, TickTime(5.0));

    const ISequenceRef sequence = timeline.GetSequence();
    // The rate concerns every moment of the sound, so the span does not end with the last clip.
    // The same holds for the frame size and the picture below.
    EXPECT_EQ(announce(sequence->CreateSetAudioFrameRateAction(qelmediatypes::kFrameRate_Audio44100)).mAudioEnd,
              kTime_Max);
    EXPECT_EQ(announce(sequence->CreateSetVideoFrameRectAction({0, 0, 1920, 1080})).mVideoEnd, kTime_Max);
}

}
}
