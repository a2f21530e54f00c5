/*
 * Tests groups that hold several linked clip pairs. Most tests start from Grouped or Filled,
 * create an edit, and let CheckGroupsAfter compare the groups that result; others look a group up
 * or put it into a selection. Clips are named by their time on V0, and the linked audio clips come
 * along. A layout such as "0-1 2-3" is one group, and a list of such strings is the groups
 * expected.
 */
#include "SelfTests.h"
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Core/Executor.h>
#include <TestCode/TestTimeline.h>

namespace CV {

/// Groups that the user makes: how they come, are found and selected, and what edits leave of them.
class SequenceGroupTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("group");
        AddTest(*suite, "WithTransition", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            const ITrackItemSelectionRef selection = timeline.SelectLinks({0.0, 3.0});
            // The selected links bring in the clips 0-3 and 3-6 only, so the transition between
            // them at 3 has to be added by itself.
            selection->AddItem(timeline.GetTransition("V0", 3.0));
            CheckGroupsAfter(timeline, timeline->CreateGroupItemsAction(selection), {"0-3 3-6"});
            // Grouping must leave the tracks as they were built, transition included.
            timeline.CheckFixture();
        });
        AddTest(*suite, "Lift", [](Ulvo::TestContext&) {
            TestTimeline timeline = Grouped();
            // The groups start as 0-2 2-4 and 4-6 6-8. Lifting 1-3 cuts both clips of the first
            // group, and what remains, 0-1 and 3-4, must still be one group.
            CheckGroupsAfter(timeline,
                             timeline->CreateLiftAction(TickTime(1.0), TickTime(3.0), TestTimeline::AllTracks()),
                             {"0-1 3-4", "4-6 6-8"});
        });
        AddTest(*suite, "Extract", [](Ulvo::TestContext&) {
            TestTimeline timeline = Grouped();
            // The same cut, with the gap closed: 3-4 moves to 1-2, and the second group moves back
            // by 2 without losing its clips.
            CheckGroupsAfter(timeline,
                             timeline->CreateExtractAction(TickTime(1.0), TickTime(3.0), TestTimeline::AllTracks()),
                             {"0-1 1-2", "2-4 4-6"});
        });
        AddTest(*suite, "Razor", [](Ulvo::TestContext&) {
            TestTimeline timeline = Grouped();
            // The cut is asked for on the video track alone, but it takes the linked audio along.
            // Both halves of 0-2 stay in the group, which then has three pairs.
            const IActionRef razor = timeline->CreateRazorTrackAction(kMediaType_Video, 0, TickTime(1.0),
                                                                      /*inIncludeLinkedItems=*/true);
            CheckGroupsAfter(timeline, razor, {"0-1 1-2 2-4", "4-6 6-8"});
        });
        AddTest(*suite, "AddSingleGroup", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
            // The grouped clips need not be neighbours: 1-2 lies between them and stays outside
            // the group.
            CheckGroupsAfter(timeline, Group(timeline, {0.0, 2.0}), {"0-1 2-3"});
            // Only the pair outside the group is expected here; the links of 0-1 and 2-3 now
            // belong to the group.
            timeline.CheckLinks({"1-2"});
            // The audio clip is asked on purpose: Group adds only video clips, so this shows that
            // the linked audio was grouped with them.
            ULVO_CHECK(IClipTrackItemRef(timeline.GetClip("A0", 2.0))->IsGrouped());
            ULVO_CHECK(!IClipTrackItemRef(timeline.GetClip("A0", 1.0))->IsGrouped());
        });
        AddTest(*suite, "AddMultipleGroups", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 4, 1.0);
            // The first group must exist before the second is made, and the two interlock in time.
            // The expected list goes by time, so the group made first comes second in it.
            timeline.Execute(Group(timeline, {1.0, 3.0}));
            CheckGroupsAfter(timeline, Group(timeline, {0.0, 2.0}), {"0-1 2-3", "1-2 3-4"});
        });
        AddTest(*suite, "FindGroup", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
            timeline.Execute(Group(timeline, {0.0, 2.0}));
            const ISequenceRef& sequence = timeline.GetSequence();
            TimelineLayout::CheckItems(GetGroup(timeline, 2.0), "0-1 2-3");
            ULVO_CHECK(sequence->GetGroup(timeline.GetClip("V0", 1.0)) == NULL);
            // The link of a grouped clip is found only if groups are searched too, so the same
            // clip gives NULL here and the pair 2-3 in the next check.
            ULVO_CHECK(sequence->GetLink(timeline.GetClip("V0", 2.0), /*inSearchGroups=*/false) == NULL);
            TimelineLayout::CheckItems(sequence->GetLink(timeline.GetClip("V0", 2.0), /*inSearchGroups=*/true), "2-3");
        });
        AddTest(*suite, "AddSelectionGroup", [](Ulvo::TestContext&) {
            const TestTimeline timeline = Grouped();
            const ITrackItemSelectionRef selection = SelectGroups(timeline, {4.0});
            TimelineLayout::CheckItems(ITrackItemGroupRef(selection), "4-6 6-8");
            TimelineLayout::CheckGroups(selection, {"4-6 6-8"});
            // The group in the selection still knows its links one by one, and has not merged them
            // into a single set of four clips.
            TimelineLayout::CheckLinks(selection->FindGroup(timeline.GetClip("V0", 4.0)), {"4-6", "6-8"});
        });
        AddTest(*suite, "RemoveSelectionGroup", [](Ulvo::TestContext&) {
            const TestTimeline timeline = Grouped();
            const ITrackItemSelectionRef selection = SelectGroups(timeline, {0.0, 4.0});
            // The group is looked up in the sequence, not in the selection, and must still be
            // recognised as the one selected.
            selection->RemoveGroup(GetGroup(timeline, 0.0));
            TimelineLayout::CheckItems(ITrackItemGroupRef(selection), "4-6 6-8");
            TimelineLayout::CheckGroups(selection, {"4-6 6-8"});
            // Taking a group out of the selection must not dissolve it in the sequence.
            timeline.CheckGroups({"0-2 2-4", "4-6 6-8"});
        });
        AddTest(*suite, "RemoveSingleGroup", [](Ulvo::TestContext&) {
            TestTimeline timeline = Grouped();
            CheckGroupsAfter(timeline, timeline.Remove(SelectGroups(timeline, {0.0})), {"4-6 6-8"});
            // Remove leaves a gap: the second group stays at 4-8 and does not move up to zero.
            timeline.CheckTracks("4-6 6-8");
        });
        AddTest(*suite, "RemoveMultipleGroups", [](Ulvo::TestContext&) {
            TestTimeline timeline = Grouped();
            CheckGroupsAfter(timeline, timeline.Remove(SelectGroups(timeline, {0.0, 4.0})), {});
            // With both groups gone the tracks V0 and A0 are still there, but empty.
            timeline.CheckTracks("V0 A0:");
        });
        return suite;
    }

private:
    using Caller = TestTimeline::Caller;

    /// Groups the video clips at these times, and with them the audio clips that they are linked to.
    static IActionRef Group(const TestTimeline& inTimeline, const std::vector<double>& inTimes)
    {
        // A selection of its own is used, so the current selection of the sequence plays no part
        // in grouping.
        const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection();
        for (const double time : inTimes) selection->AddItem(inTimeline.GetClip("V0", time));
        return inTimeline->CreateGroupItemsAction(selection);
    }

    /// Four linked pairs of two seconds, in two groups.
    static TestTimeline Grouped()
    {
        const TestTimeline timeline = TestTimeline::Filled(1, 4, 2.0);
        const IExecutorRef executor(Executor::Create());
        // Creating a group action does not run it, so each one is executed here before the
        // timeline is handed out.
        executor->Execute(Group(timeline, {0.0, 2.0}));
        executor->Execute(Group(timeline, {4.0, 6.0}));
        return timeline;
    }

    static ITrackItemGroupRef GetGroup(const TestTimeline& inTimeline, double inTime)
    {
        // Any time within a member clip will do, since the lookup goes from the clip to its group.
        // A time without a group fails the check below.
        const ITrackItemGroupRef group = inTimeline.GetSequence()->GetGroup(inTimeline.GetClip("V0", inTime));
        ULVO_CHECK(group != NULL);
        return group;
    }

    static ITrackItemSelectionRef SelectGroups(const TestTimeline& inTimeline, const std::vector<double>& inTimes)
    {
        // Adds to the current selection of the sequence and clears nothing first, so the exact
        // results expected by the tests need a timeline in which nothing is selected yet.
        const ITrackItemSelectionRef selection = inTimeline.GetSequence()->GetCurrentSelection();
        for (const double time : inTimes) selection->AddGroup(GetGroup(inTimeline, time));
        return selection;
    }

    // The default for inCaller is taken at the call, so the checks are given the line of the test
    // and not a line in this helper.
    static void CheckGroupsAfter(TestTimeline& ioTimeline, const IActionRef& inEdit,
                                 const std::vector<std::string_view>& inGroups, Caller inCaller = Caller::current())
    {
        // Capturing by reference is enough, because the lambda is used within the CheckEdit call,
        // while the arguments still exist.
        const auto checkResult = [&] { ioTimeline.CheckGroups(inGroups, inCaller); };
        ioTimeline.CheckEdit(inEdit, checkResult, inCaller);
    }
};

Ulvo::TestPtr CreateSequenceGroupTestSuite() { return SequenceGroupTests::CreateSuite(); }

}
