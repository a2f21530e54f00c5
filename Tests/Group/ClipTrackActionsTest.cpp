/*
 * Checks the edits of a clip track by writing the layouts before and after them as text. Most
 * tests go through Expect, which builds a new timeline for each kind of track, asks the maker for
 * an action on that track and compares the result. Times in the text are seconds on the timeline:
 * a plain range is a clip, In and Out are fades at its ends, and T is a transition between two
 * neighbours. A range in brackets is the part of the media that the clip shows, and in these
 * layouts that starts at 4 unless an edit moved it.
 */
#include "TestGroups.h"
#include <Core/CompoundAction.h>
#include <Sequence/Action/ClipTrackActions.h>
#include <Sequence/Action/TrackItemActions.h>

namespace CV {
namespace {

// The makers below return functions instead of actions, because an action belongs to one track and
// Expect makes its timelines only later. They capture their numbers by value, since they outlive
// the call that made them.
class ClipTrackActionsTest : public GroupTestBase {
protected:
    using MakeAction = std::function<IActionRef(const ClipTrackRef&)>;

    /// Does, undoes and redoes the edit, on a video track and on an audio track.
    static void Expect(std::string_view inBefore, const MakeAction& inEdit, std::string_view inAfter)
    {
        for (const std::string track : {"V0", "A0"}) {
            TestTimeline timeline = Make(track + ": " + std::string(inBefore));
            EXPECT_NO_THROW(timeline.CheckEdit(inEdit(TrackOf(timeline, track)), track + ": " + std::string(inAfter)))
                << "from " << inBefore;
        }
    }
    static MakeAction Lift(double inStart, double inEnd)
    {
        return [=](const ClipTrackRef& track) { return track->CreateLiftAction(TickTime(inStart), TickTime(inEnd)); };
    }
    static MakeAction Razor(double inPosition)
    {
        return [=](const ClipTrackRef& track) { return track->CreateRazorAction(TickTime(inPosition)); };
    }
    // Moves the clips that start at inPosition or later; with inStrict, only those that start
    // after it.
    static MakeAction Ripple(double inPosition, double inOffset, bool inStrict = false)
    {
        return [=](const ClipTrackRef& track) {
            return track->CreateRippleAction(TickTime(inPosition), TickTime(inOffset), inStrict);
        };
    }
    static MakeAction Shift(double inStart, double inEnd, double inOffset)
    {
        return [=](const ClipTrackRef& track) {
            return track->CreateShiftAction(TickTime(inStart), TickTime(inEnd), TickTime(inOffset));
        };
    }
    static MakeAction Remove(TrackItemType inType, double inTime)
    {
        return [=](const ClipTrackRef& track) {
            return track->CreateRemoveItemAction(track->GetTrackItem(inType, TickTime(inTime)));
        };
    }
    // The clip is cloned from one with fades at both ends, so a test can see whether these come
    // along onto the track.
    static ClipTrackItemRef NewClip(double inStart, double inEnd)
    {
        const ClipTrackItemRef clip(ClipAt(Make("V0: 0-2 In0-0.5 Out1.5-2"), 0)->Clone());
        clip->SetSpan(TickTime(inStart), TickTime(inEnd));
        return clip;
    }

    // Both transitions lie half a second to either side of their cuts, at 3 and at 6, so an edit
    // can touch one side without reaching the cut.
    static constexpr std::string_view kJoined = "0-3 3-6 6-9 In0-1 T2.5-3.5 T5.5-6.5 Out8-9";
};

TEST_F(ClipTrackActionsTest, ALiftLeavesWhatLiesOutsideItsRangeAsItWas)
{
    // The second piece starts 2.5 into the clip, so its media starts at 4 + 2.5 = 6.5.
    Expect("0-3 3-6", Lift(0.5, 2.5), "0-0.5(4-4.5) 2.5-3(6.5-7) 3-6(4-7)");
    Expect("0-1 1-2 2-3 3-4", Lift(0.5, 3.5), "0-0.5(4-4.5) 3.5-4(4.5-5)");
    Expect("0-1 1-2 2-3", Lift(1, 2), "0-1 2-3");
    // The range covers only the gap, so nothing changes.
    Expect("0-1 3-4", Lift(1, 3), "0-1 3-4");
}

TEST_F(ClipTrackActionsTest, ALiftShortensAFadeButRemovesATransitionThatJoinedTwoClips)
{
    // Each fade keeps the part that lies outside the range: 0-1.5 becomes 0-1, and 2.5-4 becomes
    // 3-4.
    Expect("0-4 In0-1.5 Out2.5-4", Lift(1, 3), "0-1 3-4 In0-1 Out3-4");
    Expect("0-4 In0-1.5 Out2.5-4", Lift(3, 5), "0-3 In0-1.5 Out2.5-3");
    Expect("0-4 In0-1.5 Out2.5-4", Lift(1, 4), "0-1 In0-1");
    Expect("0-4 In0-1.5 Out2.5-4", Lift(0, 1), "1-4 In1-1.5 Out2.5-4");
    Expect("0-4 In0-1.5 Out2.5-4", Lift(0, 3), "3-4 Out3-4");
    // Lifting even 0.2 seconds beside the cut at 3 parts the two clips, and the transition goes
    // entirely.
    Expect(kJoined, Lift(3, 3.2), "0-3 3.2-6 6-9 In0-1 T5.5-6.5 Out8-9");
    Expect(kJoined, Lift(2.8, 3), "0-2.8 3-6 6-9 In0-1 T5.5-6.5 Out8-9");
    Expect(kJoined, Lift(3, 6), "0-3 6-9 In0-1 Out8-9");
    // Here both cuts survive, so the transitions stay and only lose what reached into the range:
    // 2.5-3.5 ends at 3.2, and 5.5-6.5 starts at 5.8.
    Expect(kJoined, Lift(3.2, 5.8), "0-3 3-3.2 5.8-6 6-9 In0-1 T2.5-3.2 T5.8-6.5 Out8-9");
}

TEST_F(ClipTrackActionsTest, ARazorLeavesEachTransitionAtItsEndWhicheverPieceIsNew)
{
    for (const Plinth::ApplicationType type :
         {Plinth::kApplicationType_Default, Plinth::kApplicationType_CutsOffHeads}) {
        // Nothing below names this object; its type decides which piece of a cut clip is the new
        // one.
        const Application application(type);
        // A cut in a gap, or exactly where a clip starts, divides nothing.
        Expect("0-1 2-3", Razor(1.5), "0-1 2-3");
        Expect("0-1 2-3", Razor(2), "0-1 2-3");
        Expect("0-3 In0-1 Out2-3", Razor(0.5), "0-0.5(4-4.5) 0.5-3(4.5-7) In0-0.5 Out2-3");
        Expect("0-3 3-6 In0-1 T2.5-3.5", Razor(2.7), "0-2.7 2.7-3 3-6 In0-1 T2.7-3.5");

        TestTimeline timeline = Make("V0: 0-2");
        const ClipTrackItemRef original = ClipAt(timeline, 0);
        timeline.Execute(Razor(1)(TrackOf(timeline)));
        // The original clip keeps the tail, from 1, when heads are cut off, and the head, from 0,
        // otherwise.
        EXPECT_EQ(Text(original->GetStart()), type == Plinth::kApplicationType_CutsOffHeads ? "1" : "0");
    }
}

TEST_F(ClipTrackActionsTest, MovedClipsTakeTheirTransitionsAlongAndTearThoseThatTheyShare)
{
    Expect(kJoined, Ripple(0, 1), "1-4 4-7 7-10 In1-2 T3.5-4.5 T6.5-7.5 Out9-10");
    // The clip at 3 moves away from its neighbour, so the transition at 3 goes, while the one at 6
    // moves along with both of its clips.
    Expect(kJoined, Ripple(3, 1), "0-3 4-7 7-10 In0-1 T6.5-7.5 Out9-10");
    Expect(kJoined, Ripple(3, 1, /*inStrict=*/true), "0-3 3-6 7-10 In0-1 T2.5-3.5 Out9-10");
    // No clip starts at 6.5 or later, and the one that merely spans that time stays.
    Expect(kJoined, Ripple(6.5, 1), kJoined);
    Expect("0-2 2-4 T1-2", Ripple(2, 1), "0-2 3-5");
    Expect("0-1 4-5 5-6 T4.5-5.5", Ripple(1, -3), "0-1 1-2 2-3 T1.5-2.5");
    // The clip at 6 stays although the range ends there, so the transition it shares with a moved
    // clip is torn.
    Expect("0-1 4-5 5-6 6-7 T4.8-5.2 T5.8-6.2", Shift(4, 6, -1), "0-1 3-4 4-5 6-7 T3.8-4.2");
    // An empty range still takes the clip that starts at it.
    Expect("0-1 4-5 5-6", Shift(4, 4, -1), "0-1 3-4 5-6");
    // The first clip is cut at 1, and all that follows moves by 3 - 1 = 2, so 1-2 becomes 3-4 and
    // 2-3 becomes 4-5.
    Expect(
        "0-2 2-3", [](const ClipTrackRef& track) { return track->CreateInsertAction(Time("1"), Time("3")); },
        "0-1(4-5) 3-4(5-6) 4-5");
}

TEST_F(ClipTrackActionsTest, NothingMovesToBeforeZero)
{
    const std::string_view layout = "V0: 0-1 1-2 T0.5-1.5";
    TestTimeline timeline = Make(layout);
    // The clip at 1 would land at -1. The check afterwards shows that the refused edit left the
    // transition in place too.
    ExpectContract("inStart >= qelmediatypes::kTime_Zero", [&] { timeline.Execute(Ripple(1, -2)(TrackOf(timeline))); });
    timeline.CheckTracks(layout);
}

TEST_F(ClipTrackActionsTest, NothingNamesARemovedItem)
{
    Expect(kJoined, Remove(kTrackItemType_Clip, 4), "0-3 6-9 In0-1 Out8-9");
    Expect(kJoined, Remove(kTrackItemType_Transition, 3), "0-3 3-6 6-9 In0-1 T5.5-6.5 Out8-9");
    // The transition is found at its very start, 1, though the cut it belongs to is at 2.
    Expect("0-2 2-4 T1-2", Remove(kTrackItemType_Transition, 1), "0-2 2-4");
    Expect(
        kJoined, [](const ClipTrackRef& track) { return CreateAction(ClipTrackRemoveAllItemsAction{track}); }, "");
}

TEST_F(ClipTrackActionsTest, AClipComesWithoutTransitionsAndIsInUseWhileItsTrackIs)
{
    TestTimeline timeline = Make("V0: 0-4");
    const ClipTrackRef track = TrackOf(timeline);
    timeline.Execute(track->CreateSetInUseAction(true));
    const ClipTrackItemRef clip = NewClip(1, 3);
    timeline.CheckEdit(track->CreateOverwriteItemAction(clip), "V0: 0-1 1-3 3-4");
    EXPECT_TRUE(clip->GetClip()->IsInUse());
    // The piece of the old clip after the new one must be in use as well, not only the clip that
    // was put in.
    EXPECT_TRUE(ClipAt(timeline, 3)->GetClip()->IsInUse());
    timeline.Execute(track->CreateRemoveItemAction(clip));
    EXPECT_FALSE(clip->GetClip()->IsInUse());
}

TEST_F(ClipTrackActionsTest, ALockedTrackRefusesAllButRemovals)
{
    TestTimeline timeline = Make("V0: 0-4");
    timeline.Lock("V0");
    const MakeAction add = [](const ClipTrackRef& track) { return track->CreateAddItemAction(NewClip(5, 7)); };
    for (const MakeAction& edit : {add, Razor(1), Lift(1, 2), Ripple(0, 1), Shift(0, 1, 1)}) {
        ExpectContract("mClipTrack->IsLocked() == false", [&] { timeline.Execute(edit(TrackOf(timeline))); });
    }
    timeline.CheckTracks("V0: 0-4");
    timeline.CheckEdit(Remove(kTrackItemType_Clip, 0)(TrackOf(timeline)), "V0:");
}

TEST_F(ClipTrackActionsTest, TransitionsFollowTheEdgesOfATrimmedClipAndTheFavouredOneKeepsItsLength)
{
    // Two fades of 1 second do not fit into a clip of 1.5 seconds: the favoured one keeps its full
    // second and the other gets the remaining 0.5. In a clip of 0.5 seconds the favoured one takes
    // all the room and the other goes, or keeps only its part on the neighbouring clip, as T0.5-1
    // does.
    const struct {
        const char* mBefore;
        double mStart, mEnd;
        SequenceTrimType mFavoredSide;
        const char* mAfter;
    } cases[] = {
        {"V0: 1-5 In1-2 Out4-5", 2, 6, kSequenceTrimType_Head, "V0: 2-6(5-9) In2-3 Out5-6"},
        {"V0: 1-5 In1-2 Out4-5", 1, 2.5, kSequenceTrimType_Head, "V0: 1-2.5 In1-2 Out2-2.5"},
        {"V0: 1-5 In1-2 Out4-5", 1, 2.5, kSequenceTrimType_Tail, "V0: 1-2.5 In1-1.5 Out1.5-2.5"},
        {"V0: 1-5 In1-2 Out4-5", 1, 1.5, kSequenceTrimType_Head, "V0: 1-1.5 In1-1.5"},
        {"V0: 0-1 1-5 T0.5-2 Out4-5", 1, 1.5, kSequenceTrimType_Tail, "V0: 0-1 1-1.5 T0.5-1 Out1-1.5"},
        {"V0: 1-5 5-6 In1-2 T4-5", 4.5, 5, kSequenceTrimType_Head, "V0: 4.5-5 5-6 In4.5-5"},
    };
    for (const auto& test : cases) {
        TestTimeline timeline = Make(test.mBefore);
        const ClipTrackItemRef clip = ClipAt(timeline, 1);
        // The transitions are fixed last, because they have to fit the edges that the two trims
        // set.
        const IActionRef edit = CompoundAction::Create(
            {clip->CreateTrimStartAction(TickTime(test.mStart)), clip->CreateTrimEndAction(TickTime(test.mEnd)),
             CreateAction(TrackItemFixTransitionsAction{Impl(timeline), clip, test.mFavoredSide})});
        EXPECT_NO_THROW(timeline.CheckEdit(edit, test.mAfter));
    }
}

TEST_F(ClipTrackActionsTest, TheTransitionOverARolledCutPushesTheOtherOneOfTheShorterClipAside)
{
    // With +2 the cut lies at 5, and the transition takes 5-5.5 of the last clip, so its fade
    // shrinks to 5.5-6. With -2.8 the transition would start at 2.5 - 2.8 = -0.3; it is cut off at
    // 0, covers the whole first clip and leaves no room for the fade in.
    for (const auto& [offset, after] :
         {std::pair{+2.0, "V0: 0-5 5-6 In0-1 T4.5-5.5 Out5.5-6"}, std::pair{-2.8, "V0: 0-0.2 0.2-6 T0-0.7 Out5-6"}}) {
        TestTimeline timeline = Make("V0: 0-3 3-6 In0-1 T2.5-3.5 Out5-6");
        const std::vector<ClipTrackItemRef> clips{ClipAt(timeline, 0), ClipAt(timeline, 3)};
        const TickTime by(offset);
        const IActionRef roll = ActionOf([&](const ITransactionRef& inTransaction) {
            TrackItemTrimEndAction{clips[0], Time("3") + by}.Commit(inTransaction);
            TrackItemTrimStartAction{clips[1], Time("3") + by}.Commit(inTransaction);
            FixTransitionsOfRun(Impl(timeline), clips, by, inTransaction);
        });
        EXPECT_NO_THROW(timeline.CheckEdit(roll, after));
    }
}

}
}
