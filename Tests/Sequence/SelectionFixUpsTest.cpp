/*
 * Checks how a sequence mends a selection: transitions follow the clips they belong to, links and
 * groups shrink to what is picked, and selections built for an edit drop items on locked tracks.
 * Timelines, picks and expected results are written as layout strings, so a case reads as what
 * goes in and what must come out. The fix-ups work on the selection handed to them, while the
 * builders return another one.
 */
#include "TestLayouts.h"

using namespace CV;

namespace {

using SelectionFixUpsTest = SequenceTestBase;

TEST_F(SelectionFixUpsTest, ATransitionIsSelectedExactlyWhenAllItsClipsAre)
{
    // The first and last transitions lie at a single clip, the middle two join neighbours. Picking
    // 0-2 therefore brings T0-1 along, but T1.5-2.5 needs both 0-2 and 2-4, and in the fourth case
    // it goes because 2-4 isn't picked.
    const TestTimeline timeline = Make("V0: 0-2 2-4 4-6 In0-1 T1.5-2.5 T3.5-4.5 Out5-6");
    const std::pair<const char*, const char*> cases[] = {
        {"V0: 2-4", "V0: 2-4"},
        {"V0: 0-2", "V0: 0-2 T0-1"},
        {"V0: 2-4 4-6", "V0: 2-4 4-6 T3.5-4.5 T5-6"},
        {"V0: 0-2 4-6 T1.5-2.5 T3.5-4.5 T5-6", "V0: 0-2 4-6 T0-1 T5-6"},
        {"V0: T0-1", ""},
    };
    for (const auto& [before, after] : cases) {
        const ITrackItemSelectionRef selection = Pick(timeline, before);
        timeline.GetSequence()->FixSelectionTransitions(selection);
        TimelineLayout::CheckItems(ITrackItemGroupRef(selection), after);
    }
}

TEST_F(SelectionFixUpsTest, LinksAndGroupsAreNarrowedToTheSelectedClips)
{
    TestTimeline timeline = Make("V0 A0 A1: 0-1 1-2 2-3");
    Link(timeline, "V0 A0 A1: 0-1");
    Link(timeline, "1-2");
    Link(timeline, "2-3");
    Group(timeline, "1-2 2-3");
    const struct {
        const char* mClips;
        std::vector<std::string_view> mLinks, mGroups;
    } cases[] = {
        {"V0: 0-1", {}, {}},
        {"V0 A1: 0-1", {"V0 A1: 0-1"}, {}},
        {"1-2", {"1-2"}, {}}, // one link covers all that is selected of the group
        {"V0: 1-2 2-3", {}, {"V0: 1-2 2-3"}},
        {"V0: 0-1 1-2 2-3 | A0: 0-1 1-2", {"0-1"}, {"V0: 1-2 2-3 | A0: 1-2"}},
    };
    // A link or group needs two members left: V0 0-1 alone loses its link, and V0 1-2 2-3 loses
    // both links but keeps the group.
    for (const auto& [clips, links, groups] : cases) {
        SCOPED_TRACE(clips);
        const ITrackItemSelectionRef selection = Pick(timeline, clips);
        // The second round must find nothing more to change.
        for (int round = 0; round < 2; ++round) timeline.GetSequence()->FixSelectionGroups(selection);
        TimelineLayout::CheckLinks(selection, links);
        TimelineLayout::CheckGroups(selection, groups);
    }

    const ITrackItemSelectionRef moved = timeline->BuildMoveEditingSelection(Pick(timeline, "1-2 2-3"));
    TimelineLayout::CheckItems(moved->FindLink(timeline.GetClip("A0", 2.0), true), "2-3");
}

TEST_F(SelectionFixUpsTest, EditingSelectionsLeaveLockedTracksOutAndTheirSourceAlone)
{
    TestTimeline timeline = Make("V0 A0 V1: 0-2 2-4 T1.5-2.5");
    Link(timeline, "V0 A0 V1: 0-2");
    timeline.Lock("A0");
    const ITrackItemSelectionRef selection = Pick(timeline, "V0 A0: 0-2 2-4 | V1: 0-2 T1.5-2.5");
    timeline.GetSequence()->FixSelectionGroups(selection);
    const auto check = [](const ITrackItemSelectionRef& inFound, const char* inLayout) {
        TimelineLayout::CheckItems(ITrackItemGroupRef(inFound), inLayout);
    };
    check(timeline->BuildTrimEditingSelection(selection, kSequenceTrimType_Head), "V0 V1: 0-2");
    // By the tail V0 gives its last picked clip, 2-4, where the head gave 0-2; V1 has just one
    // clip picked.
    check(timeline->BuildRollEditingSelection(selection, kSequenceTrimType_Tail), "V0: 2-4 | V1: 0-2");
    check(timeline->BuildEditingSelection(selection), "V0: 0-2 2-4 | V1: 0-2 T1.5-2.5");
    // For a move V0 gains the transition between its two picked clips, and V1 loses its own
    // because 2-4 isn't picked there.
    check(timeline->BuildMoveEditingSelection(selection), "V0: 0-2 2-4 T1.5-2.5 | V1: 0-2");
    TimelineLayout::CheckLinks(timeline->BuildEditingSelection(selection), {"V0 V1: 0-2"});
    TimelineLayout::CheckLinks(selection, {"V0 A0 V1: 0-2"});

    const ITrackItemSelectionRef newClips = TestTimeline::NewClips(1, 1.0); // on no track, whatever their indices say
    timeline.GetSequence()->RemoveLockedItemsFromSelection(newClips);
    check(newClips, "0-1");
}

}
