/*
 * Runs edits on small timelines and checks what becomes of links, groups and selections that were
 * taken before the edit. A test builds a Timeline from a text such as "0-1 1-2", looks ties up by
 * track and time through the fixture, runs an action and compares the tracks with another text.
 * Undo and redo go through the timeline's executor, so the counts given to them must match the
 * steps recorded before: Execute and CheckEdit leave one step, Prepare leaves none. Clips and ties
 * that are asked about after an edit are fetched before it, as their place may have changed by
 * then.
 */
#include "TestEditing.h"
#include <CV/Sequence/TrackFactory.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>

// Links, groups and selections that a host keeps from one edit to the next.
namespace TestEditing {
namespace {

const ImmutableString kNote = ImmutableString::CreateStatic("Note");

struct Ties : QuietTest {
    // Goes from the clip on V0 to its link, so the linked sound comes along without being named.
    // There must be a clip on V0 at each of the times.
    static ITrackItemSelectionRef KeepPairs(const Timeline& inTimeline, const std::vector<double>& inTimes)
    {
        const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection();
        for (const double time : inTimes) selection->AddLink(GetLink(inTimeline, "V0", time));
        return selection;
    }
    // Looks the link up anew on every call, so the time must be where the clip is at that moment,
    // not where it was when the test began. The search goes into groups too, as a linked clip may
    // also be a member of one.
    static ITrackItemGroupRef GetLink(const Timeline& inTimeline, std::string_view inTrack, double inTime)
    {
        return inTimeline.GetSequence()->GetLink(inTimeline.GetClip(inTrack, inTime), /*inSearchGroups=*/true);
    }
    static ITrackItemGroupRef GetGroup(const Timeline& inTimeline, std::string_view inTrack, double inTime)
    {
        return inTimeline.GetSequence()->GetGroup(inTimeline.GetClip(inTrack, inTime));
    }
    static void Annotate(const ITrackItemGroupRef& inTie)
    {
        IPropertiesRef(inTie)->SetValue(kNote, UTF16String(u"Interview"), /*inPersistent=*/true);
    }
    // A tie that is gone gives null and counts as not annotated, so the expectation fails without
    // touching a null reference.
    static bool IsAnnotated(const ITrackItemGroupRef& inTie)
    {
        return inTie && IPropertiesRef(inTie)->PropertyExists(kNote);
    }
};

TEST_F(Ties, AKeptSelectionGoesByWhereItsClipsAreNow)
{
    Timeline timeline("0-1 1-2 2-3");
    const ITrackItemSelectionRef kept = KeepPairs(timeline, {0, 1, 2});
    timeline.Prepare(timeline.Move(timeline.Take({0}), 10));
    // A second interface to the same selection: what is later added or removed through kept shows
    // up here, and the last check of the test builds on that.
    const ITrackItemGroupRef items(kept);
    // The pair from 0 now starts at 10, so the earliest start is that of the pair at 1.
    EXPECT_EQ(items->GetStart(), TickTime(1.0));
    EXPECT_TRUE(items->FindItem(timeline.GetClip("A0", 10)));
    TimelineLayout::CheckItems(items, "1-2 2-3 10-11");

    // The clip that was selected first is now the last one, so the tail trim falls on it: 10-11
    // becomes 10-10.5 and the others keep their ends.
    timeline.CheckEdit(timeline.Trim(kept, kTail, -0.5), "1-2 2-3 10-10.5");
    timeline.GetExecutor()->Undo();
    // The head trim goes to the pair that now comes first, 1-2, not to the one that was at 0 when
    // the selection was made.
    timeline.CheckEdit(timeline.Trim(kept, kHead, 0.5), "1.5-2 2-3 10-11");
    timeline.GetExecutor()->Undo();
    // This link is in the selection already. Adding it again must not shift its clips twice: 1 +
    // 20 gives 21.
    kept->AddLink(GetLink(timeline, "V0", 1));
    timeline.CheckEdit(timeline.Move(kept, 20), "21-22 22-23 30-31");
    kept->RemoveLink(GetLink(timeline, "V0", 30));
    TimelineLayout::CheckItems(items, "21-22 22-23");
}

TEST_F(Ties, EditsOfAKeptSelectionPassOverWhatHasLeftTheTracks)
{
    using Edit = std::function<IActionRef(const Timeline&, const ITrackItemSelectionRef&)>;
    // Of the two pairs selected, only 1-2 is still on the tracks when the edit is made, and 2-3
    // was never selected. A move by 5 therefore gives 6-7 beside 2-3. The ripple delete takes out
    // 1-2 and pulls 2-3 back to 1-2, while the gap that the earlier removal left at 0-1 stays.
    const std::pair<Edit, const char*> cases[] = {
        {[](auto& t, auto& kept) { return t.Move(kept, 5); }, "2-3 6-7"},
        {[](auto& t, auto& kept) { return t.Move(t->BuildMoveEditingSelection(kept), 5); }, "2-3 6-7"},
        {[](auto& t, auto& kept) { return t.Trim(kept, kHead, 0.5); }, "1.5-2 2-3"},
        {[](auto& t, auto& kept) { return t->CreateSlipItemsAction(kept, TickTime(0.5)); }, "1-2(9.5-10.5) 2-3"},
        {[](auto& t, auto& kept) { return t.Remove(kept); }, "2-3"},
        {[](auto& t, auto& kept) { return t.RippleDelete(kept); }, "1-2"},
    };
    for (const auto& [makeEdit, after] : cases) {
        SCOPED_TRACE(after);
        Timeline timeline("0-1 1-2 2-3");
        // The selection has to be made before the removal, or it would not hold a clip that has
        // left the tracks.
        const ITrackItemSelectionRef kept = KeepPairs(timeline, {0, 1});
        timeline.Prepare(timeline.Remove(timeline.Take({0})));
        timeline.CheckEdit(makeEdit(timeline, kept), after);
    }
}

TEST_F(Ties, AClipThatIsSelectedTwiceIsEditedOnce)
{
    Timeline timeline("V0: 0-1 1-2");
    const ITrackItemSelectionRef selection = timeline.Take({0}, "V0");
    const ITrackItemRef clip = timeline.GetClip("V0", 0), other = timeline.GetClip("V0", 1);
    // One clip is in the selection from the start and the other is added twice, yet the count must
    // come to two.
    selection->AddItems({clip, other, other});
    EXPECT_EQ(ITrackItemGroupRef(selection)->GetItemCount(), 2u);
    timeline.CheckEdit(timeline.Move(selection, 3), "V0: 3-4 4-5");
}

TEST_F(Ties, AMoveAndAClipboardFollowTheSequenceInWhatIsTied)
{
    Timeline timeline("0-1 1-2 2-3");
    timeline.Group({1, 2}, "V0 A0");
    const ITrackItemSelectionRef selection = timeline.SelectLinks({0});
    // Now the selection knows a link at 0 and a group over 1-2 and 2-3. The sequence gives up both
    // ties below, and the selection is not told by the test.
    selection->AddGroup(GetGroup(timeline, "V0", 1));
    timeline.Execute(timeline->CreateUnlinkItemsAction(GetLink(timeline, "V0", 0)));
    timeline.Execute(timeline->CreateUngroupItemsAction(GetGroup(timeline, "V0", 1)));
    // The clips land on 5-6, 6-7 and 7-8. Only the pair at 0 was unlinked, so the links of the
    // other two are still there after the ungrouping.
    timeline.CheckEdit(timeline.Move(selection, 5), [&] {
        timeline.CheckLinks({"6-7", "7-8"});
        timeline.CheckGroups({});
    });
    // Pastes a copy of the clipboard, not the clipboard itself. The time is added to that of the
    // clips, it is not where the first one lands: 6-7 goes to 16-17.
    const auto paste = [&](const ITrackItemSelectionRef& inClipboard) {
        return timeline.Overwrite(inClipboard->CloneWithItemCopies(), 10);
    };
    timeline.CheckEdit(paste(selection->CloneWithItemCopies()), [&] {
        timeline.CheckLinks({"6-7", "7-8", "16-17", "17-18"});
        timeline.CheckGroups({});
    });
    // Takes back the paste, the move, the ungrouping and the unlinking, so that both ties exist
    // again.
    timeline.GetExecutor()->Undo(4);
    // The same selection now copies its ties as well. The links of 1-2 and 2-3 are not listed
    // while a group holds them; they did show above, where the group was gone.
    timeline.CheckEdit(paste(selection->CloneWithItemCopies()), [&] {
        timeline.CheckLinks({"0-1", "10-11"});
        timeline.CheckGroups({"1-2 2-3", "11-12 12-13"});
    });
}

TEST_F(Ties, AClipboardHoldsOnToNoneButItsOwnTransitions)
{
    Timeline timeline("V0: 0-3 3-6 In0-1 T2.5-3.5 Out5-6 | V1:");
    const ITrackItemSelectionRef clipboard = timeline.Take({0, 3}, "V0")->CloneWithItemCopies();
    // Unlike the clipboard, this selection holds the clips without their transitions.
    const ITrackItemSelectionRef selection = timeline.Select({0, 3}, "V0");
    const ITrackItemSelectionRef clipsAlone = selection->CloneWithItemCopies();
    selection->Clear();
    // Moves the originals away from the times at which the copies still are. The copies must find
    // their transitions among themselves, not on the track.
    timeline.Prepare(timeline.Move(timeline.Take({0, 3}, "V0"), 7));

    timeline.GetSequence()->FixSelectionTransitions(clipboard);
    TimelineLayout::CheckItems(ITrackItemGroupRef(clipboard), "V0: 0-3 3-6 T0-1 T2.5-3.5 T5-6");
    timeline.GetSequence()->FixSelectionTransitions(clipsAlone);
    TimelineLayout::CheckItems(ITrackItemGroupRef(clipsAlone), "V0: 0-3 3-6");
    const ITrackItemSelectionRef part = clipboard->CloneWithItemCopies();
    // The range cuts into the outer transitions at 0-1 and 5-6, so they go. The one at 2.5-3.5
    // lies wholly inside and stays. This is done to another copy, as the clipboard is pasted whole
    // below.
    ITrackItemGroupRef(part)->RemoveDanglingTransitions(TickTime(0.5), TickTime(5.5));
    TimelineLayout::CheckItems(ITrackItemGroupRef(part), "V0: 0-3 3-6 T2.5-3.5");
    timeline.CheckEdit(timeline.Overwrite(clipboard, 0, /*inTrackOffset=*/1),
                       "V0: 7-10 10-13 In7-8 T9.5-10.5 Out12-13 | V1: 0-3 3-6 In0-1 T2.5-3.5 Out5-6");
}

TEST_F(Ties, ATrackTakesItsClipsAlongWhoeverRemovesIt)
{
    Timeline timeline("0-1 | V1: 0-1 1-2");
    timeline.Group({0, 1}, "V1");
    // The current selection gets the linked pair from V0 and A0 and the group on V1, so it holds
    // clips of the track that goes and of one that stays.
    timeline.SelectLinks({0})->AddGroup(GetGroup(timeline, "V1", 0));
    const ITrackGroupRef tracks = timeline.GetSequence()->GetTrackGroup(kMediaType_Video);
    const IClipTrackItemRef sound(timeline.GetClip("A0", 0));
    // With the first video track gone, V1 moves down and its clips are listed under V0. The sound
    // has lost its partner and must be free.
    timeline.CheckEdit(tracks->CreateRemoveClipTrackAction(0), [&] {
        EXPECT_FALSE(sound->IsLinked());
        EXPECT_TRUE(timeline.GetSequence()->Clone());
        TimelineLayout::CheckItems(ITrackItemGroupRef(timeline.GetSequence()->GetCurrentSelection()),
                                   "A0: 0-1 | V0: 0-1 1-2");
    });
}

TEST_F(Ties, UndoOfANewTrackTakesItsClipsOutOfTheCurrentSelection)
{
    for (const bool isAppended : {true, false}) {
        Timeline timeline("0-1");
        IClipTrackRef track;
        {
            // The track comes from another sequence, and the block lets go of that sequence before
            // the track is put into this one.
            const ISequenceRef clone = Timeline("0-1 1-2").GetSequence()->Clone();
            track = clone->GetTrackGroup(kMediaType_Video)->GetClipTrack(0);
        }
        const ITrackGroupRef tracks = timeline.GetSequence()->GetTrackGroup(kMediaType_Video);
        timeline.Execute(isAppended ? tracks->CreateAppendClipTrackAction(track)
                                    : tracks->CreateInsertClipTrackAction(track, 0));
        // An appended track comes after the existing one and is V1; one inserted at 0 pushes the
        // old track up and is V0.
        const ITrackItemSelectionRef selection = timeline.Select({0, 1}, isAppended ? "V1" : "V0");
        const ITrackItemSelectionRef pair = TrackItemSelectionFactory::CreateSelection();
        pair->AddItems({track->GetTrackItem(kTrackItemType_Clip, kTime_Zero),
                        track->GetTrackItem(kTrackItemType_Clip, TickTime(1.0))});
        timeline.Execute(timeline->CreateLinkItemsAction(pair));
        // The link was made after the selection, which has to take it in before the undo can show
        // whether it is dropped again.
        timeline.GetSequence()->FixSelectionGroups(selection);
        // The first step back undoes the link, the second takes the track out with its clips.
        timeline.GetExecutor()->Undo(2);
        EXPECT_EQ(ITrackItemGroupRef(selection)->GetItemCount(), 0u);
        TimelineLayout::CheckLinks(selection, {});
    }
}

TEST_F(Ties, WhatStaysOfALinkOrAGroupTellsThatItIsFree)
{
    using Edit = std::function<IActionRef(const Timeline&)>;
    // Each of these takes the clip at 0-1 off V0 and leaves its sound alone. The move does it by
    // covering: 2-3 goes to 0-1.
    const Edit edits[] = {
        [](auto& t) { return t.Remove(t.Take({0}, "V0")); },
        [](auto& t) { return t.LiftV0(0, 1); },
        [](auto& t) { return t.ExtractV0(0, 1); },
        [](auto& t) { return t.Overwrite(t.NewVideo(1), 0); },
        [](auto& t) { return t.Move(t.Take({2}, "V0"), -2); },
        [](auto& t) { return t->CreateRemoveClipTrackAction(kMediaType_Video, 0); },
    };
    for (const Edit& makeEdit : edits) {
        Timeline timeline("V0: 0-1 2-3 | A0 V1: 0-1");
        const ClipTrackItemRef sound(timeline.GetClip("A0", 0));
        timeline.Group({0}, "V0 A0");
        const auto listener = MakeObject<TestNode>();
        listener->AddChild(sound);
        listener->AddChild(sound->GetClipTrack());
        // One action serves for all three steps, so what it stores when it runs has to be good for
        // undo and redo.
        const IActionRef edit = makeEdit(timeline);
        const std::function<void()> steps[] = {[&] { timeline.Execute(edit); }, [&] { timeline.GetExecutor()->Undo(); },
                                               [&] { timeline.GetExecutor()->Redo(); }};
        // Flips with each step: free after the edit, tied after the undo, free after the redo.
        bool isTied = true;
        for (const auto& step : steps) {
            step();
            isTied = !isTied;
            EXPECT_EQ(sound->IsLinked(), isTied);
            EXPECT_EQ(sound->IsGrouped(), isTied);
            // Exactly one message for each kind of tie and step. A second one would mean that the
            // clip was told twice of one change.
            EXPECT_EQ(listener->TakeMessages<TrackItemLinkStatusChangedMessage>().size(), 1u);
            EXPECT_EQ(listener->TakeMessages<TrackItemGroupStatusChangedMessage>().size(), 1u);
            EXPECT_FALSE(listener->TakeMessages<TrackInfoChangedMessage>().empty());
        }
    }
}

TEST_F(Ties, WhatAHostHasNotedOnALinkOrAGroupStaysWhileTwoOfItsClipsDo)
{
    using Edit = std::function<IActionRef(const Timeline&)>;
    // After each of these at least two clips of the link at 0 and of the group are left, even
    // where a clip is cut in two or moved with its partner. The last one takes a clip from the
    // group alone and leaves three in it.
    const Edit edits[] = {
        [](auto& t) { return t.Move(t.Take({0}), 10); },
        [](auto& t) {
            return t.Move(t.Take({0, 4}), 10);
        },
        [](auto& t) { return t.RazorV0(2, /*inWithLinked=*/true); },
        [](auto& t) { return t.Razor(2); },
        [](auto& t) { return t.LiftV0(1, 2); },
        [](auto& t) { return t.Lift(1, 2); },
        [](auto& t) { return t.Overwrite(t.NewClips(1, 1), 1); },
        [](auto& t) { return t.Insert(t.NewClips(1, 1), 1); },
        [](auto& t) { return t.Remove(t.Take({4}, "V0")); },
    };
    for (const Edit& makeEdit : edits) {
        Timeline timeline("0-4 4-5 6-7");
        timeline.Group({0, 4}, "V0 A0");
        const ITrackItemGroupRef link = GetLink(timeline, "V0", 0), group = GetGroup(timeline, "V0", 0);
        // The sound is the one at 4, not the partner of the picture. It stays in the group
        // throughout, which is why its listener must hear of no change below.
        const ClipTrackItemRef picture(timeline.GetClip("V0", 0)), sound(timeline.GetClip("A0", 4));
        Annotate(link);
        Annotate(group);
        const auto listener = MakeObject<TestNode>();
        listener->AddChild(sound);
        timeline.CheckEdit(makeEdit(timeline), [&] {
            EXPECT_TRUE(IsAnnotated(timeline.GetSequence()->GetLink(picture, /*inSearchGroups=*/true)));
            EXPECT_TRUE(IsAnnotated(timeline.GetSequence()->GetGroup(picture)));
            // Compares the group itself, not its notes: a new group with copied notes would not
            // pass.
            EXPECT_EQ(timeline.GetSequence()->GetGroup(sound), group);
        });
        EXPECT_TRUE(listener->TakeMessages<TrackItemGroupStatusChangedMessage>().empty());
    }
}

TEST_F(Ties, ACutReachesThroughNoLinkIntoAnotherGroup)
{
    Timeline timeline("V0 V1 V2 V3: 0-2");
    timeline.Group({0}, "V0 V1");
    timeline.Group({0}, "V2 V3");
    timeline.Link({0}, "V1 V2");
    // The cut on V1 takes V2 along through their link, but stops there. V0 and V3 are tied to
    // these two by groups alone and stay whole.
    timeline.CheckEdit(timeline->CreateRazorTrackAction(kMediaType_Video, 1, TickTime(1.0),
                                                        /*inIncludeLinkedItems=*/true),
                       [&] {
                           timeline.CheckGroups({"V0: 0-2 | V1: 0-1 1-2", "V2: 0-1 1-2 | V3: 0-2"});
                       });
}

TEST_F(Ties, UndoAndRedoGoOnAfterAChangeWithoutARecord)
{
    using Edit = std::function<IActionRef(const Timeline&)>;
    // Each change pulls at the ties that the recorded steps made, so undo meets a timeline other
    // than the one it left.
    const Edit changes[] = {
        [](auto& t) { return t.Remove(t.Take({0}, "V0")); },
        [](auto& t) { return t.Remove(t.Take({0}, "V1 V2")); },
        [](auto& t) { return t->CreateUngroupItemsAction(GetGroup(t, "V0", 0)); },
        [](auto& t) { return t->CreateUngroupItemsAction(ITrackItemGroupRef(t.Take({0}, "V2"))); },
        [](auto& t) { return t->CreateLinkItemsAction(t.Take({0}, "V1 V2")); },
        [](auto& t) { return t->CreateRemoveClipTrackAction(kMediaType_Video, 1); },
    };
    for (const Edit& makeChange : changes) {
        Timeline timeline("V0 V1 V2: 0-2");
        timeline.Execute(timeline->CreateLinkItemsAction(timeline.Take({0}, "V0 V1")));
        timeline.Execute(timeline->CreateGroupItemsAction(timeline.Take({0}, "V0 V1 V2")));
        // Link, group and lift are the three recorded steps, which the undo of two and then one,
        // and the redo of three, go through.
        timeline.Execute(timeline.Lift(1, 2));
        const IClipTrackItemRef clip(timeline.GetClip("V0", 0));
        timeline.Prepare(makeChange(timeline));
        mReports.Take();
        EXPECT_NO_THROW(timeline.GetExecutor()->Undo(2));
        EXPECT_TRUE(timeline.GetSequence()->Clone());
        EXPECT_NO_THROW(timeline.GetExecutor()->Undo());
        // With the link and the group undone the clip must be free, also in the case where the
        // change took it off its track.
        EXPECT_FALSE(clip->IsLinked() || clip->IsGrouped());
        EXPECT_NO_THROW(timeline.GetExecutor()->Redo(3));
    }
}

TEST_F(Ties, LinkingAndGroupingTakeOnlyWhatIsOnTheTracksByThen)
{
    for (const auto create : {&ISequenceEditor::CreateLinkItemsAction, &ISequenceEditor::CreateGroupItemsAction}) {
        Timeline timeline("V0 V1 V2 V3: 0-1");
        const ITrackItemSelectionRef all = timeline.Take({0}, "V0 V1 V2 V3");
        // The action is made while four clips are there but runs after two have gone, so it has to
        // look at the tracks when it runs.
        const IActionRef tie = (timeline.operator->()->*create)(all);
        timeline.Prepare(timeline.Remove(timeline.Take({0}, "V0 V1")));
        timeline.Execute(tie);
        const ITrackItemRef clip = timeline.GetClip("V2", 0);
        const ITrackItemGroupRef made = create == &ISequenceEditor::CreateLinkItemsAction
                                            ? timeline.GetSequence()->GetLink(clip, false)
                                            : timeline.GetSequence()->GetGroup(clip);
        TimelineLayout::CheckItems(made, "V2 V3: 0-1");
        timeline.GetExecutor()->Undo();
        // Leaves V3 as the one clip of the four, and a single clip cannot be tied, so the same
        // action now has to throw.
        timeline.Prepare(timeline.Remove(timeline.Take({0}, "V2")));
        EXPECT_ANY_THROW(timeline.Execute(tie));
        mReports.Take();
    }
}

}
}
