/*
 * Tests the links between a video clip and its audio clip: in new selections, in lookups, and
 * after remove, overwrite, lift and extract. Most tests start from Pairs, which lays linked clips
 * of one second end to end on V0 and A0. CheckSelection compares a selection, and CheckLinksAfter
 * what an edit leaves in the sequence; both also demand that no groups exist. A link reads "1-2"
 * if both clips have the same times, and is given track by track if not.
 */
#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// The links of new clips and of a selection, and which links a sequence keeps through an edit.
class SequenceLinkTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("link");
        AddTest(*suite, "SingleAVClipSelection",
                [](Ulvo::TestContext&) { CheckSelection(TestTimeline::NewClips(1, 1.0), "0-1", {"0-1"}); });
        AddTest(*suite, "MultipleAVClipSelection", [](Ulvo::TestContext&) {
            CheckSelection(TestTimeline::NewClips(3, 1.0), "0-1 1-2 2-3", {"0-1", "1-2", "2-3"});
        });
        AddTest(*suite, "FilledSequence", [](Ulvo::TestContext&) {
            CheckFilledSequenceGroups(CreateFilledSequence(1, 3, TickTime(1.0)), 1, 3, TickTime(1.0));
        });
        AddTest(*suite, "FindLink", [](Ulvo::TestContext&) {
            const TestTimeline timeline = Pairs(3);
            // The time 1.5 lies inside the clip 1-2, not at its start, so the clip is found by the
            // time that it covers.
            const ITrackItemGroupRef link =
                timeline.GetSequence()->GetLink(timeline.GetClip("V0", 1.5), /*inSearchGroups=*/true);
            ULVO_CHECK(link != NULL);
            TimelineLayout::CheckItems(link, "1-2");
        });
        AddTest(*suite, "AddSelectionLink", [](Ulvo::TestContext&) {
            const TestTimeline timeline = Pairs(3);
            // The selection of a new timeline must be empty, or the exact contents expected after
            // SelectLinks would mean little.
            CheckSelection(timeline.GetSequence()->GetCurrentSelection(), "", {});
            CheckSelection(timeline.SelectLinks({1.0}), "1-2", {"1-2"});
        });
        AddTest(*suite, "RemoveSelectionLink", [](Ulvo::TestContext&) {
            const TestTimeline timeline = Pairs(3);
            const ITrackItemSelectionRef selection = timeline.SelectLinks({1.0});
            CheckSelection(selection, "1-2", {"1-2"});
            const ITrackItemGroupRef link = selection->FindLink(timeline.GetClip("V0", 1.0), /*inSearchGroups=*/true);
            ULVO_CHECK(link != NULL);
            // A link here is a pair: the video clip that was looked up and the audio clip that
            // belongs to it.
            ULVO_CHECK(link->GetItemCount() == 2);
            // Removing the link takes its clips out of the selection too, so both the items and
            // the links are empty afterwards.
            selection->RemoveLink(link);
            CheckSelection(selection, "", {});
        });
        AddTest(*suite, "RemoveSingleLink", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            const ITrackItemSelectionRef selection = timeline.SelectLinks({1.0});
            CheckSelection(selection, "1-2", {"1-2"});
            CheckLinksAfter(timeline, timeline.Remove(selection), {"0-1", "2-3"});
        });
        AddTest(*suite, "RemoveMultipleLinks", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            // The times are given out of order on purpose; the layout expected below runs by time.
            const ITrackItemSelectionRef selection = timeline.SelectLinks({1.0, 0.0, 2.0});
            CheckSelection(selection, "0-1 1-2 2-3", {"0-1", "1-2", "2-3"});
            CheckLinksAfter(timeline, timeline.Remove(selection), {});
        });
        AddTest(*suite, "RemoveHalfSingleLink", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            // Selects the video clip without its audio partner, so the selection has an item but
            // no link.
            const ITrackItemSelectionRef selection = timeline.Select({1.0}, "V0");
            CheckSelection(selection, "V0: 1-2", {});
            // Only the video clip 1-2 is removed. Its audio clip has no partner left, so that link
            // must be gone, while 0-1 and 2-3 keep theirs.
            CheckLinksAfter(timeline, timeline.Remove(selection), {"0-1", "2-3"});
        });
        AddTest(*suite, "RemoveHalfMultipleLinks", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            const ITrackItemSelectionRef selection = timeline.Select({1.0, 0.0, 2.0}, "V0");
            CheckSelection(selection, "V0: 0-1 1-2 2-3", {});
            CheckLinksAfter(timeline, timeline.Remove(selection), {});
        });
        AddTest(*suite, "OverwriteSingleClip", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            const ITrackItemSelectionRef clips = TestTimeline::NewClips(1, 1.0);
            // The new pair takes the place of 1-2, so the links read the same as before the edit.
            CheckLinksAfter(timeline, timeline.Overwrite(clips, 1.0), {"0-1", "1-2", "2-3"});
            // Tells the new clips from the ones they replaced, which the list of links cannot do
            // here.
            timeline.CheckHolds(clips);
        });
        AddTest(*suite, "OverwriteMultipleClips", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            // One new pair of three seconds covers the three old ones, so a single link remains.
            CheckLinksAfter(timeline, timeline.Overwrite(TestTimeline::NewClips(1, 3.0), 0.0), {"0-3"});
        });
        AddTest(*suite, "OverwriteHalfMultipleClips", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            // Video alone replaces the three video clips. The audio clips lose their partners, and
            // the new clip brings none, so no link is left.
            const ITrackItemSelectionRef video =
                CreateSingleVideoClipSelection(TickTime(3.0), qelmediatypes::kFrameRate_Video30);
            CheckLinksAfter(timeline, timeline.Overwrite(video, 0.0), {});
        });
        AddTest(*suite, "Lift", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            // The range cuts 0-1 and 2-3 on both tracks and takes 1-2 out. The pieces that remain
            // must still be linked in pairs.
            CheckLinksAfter(timeline,
                            timeline->CreateLiftAction(TickTime(0.5), TickTime(2.5), TestTimeline::AllTracks()),
                            {"0-0.5", "2.5-3"});
        });
        AddTest(*suite, "LiftHalf", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(4);
            // Only the video clips 1-2 and 2-3 are lifted. Their audio clips stay on the track,
            // but no longer count as linked.
            CheckLinksAfter(timeline,
                            timeline->CreateLiftTrackAction(kMediaType_Video, 0, TickTime(1.0), TickTime(3.0)),
                            {"0-1", "3-4"});
        });
        AddTest(*suite, "LiftQuarter", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(4);
            // The video clips at both ends are only trimmed, not removed, so their links survive
            // even though video and audio now differ in length: 0-0.5 with 0-1, and 3.5-4 with
            // 3-4.
            CheckLinksAfter(timeline,
                            timeline->CreateLiftTrackAction(kMediaType_Video, 0, TickTime(0.5), TickTime(3.5)),
                            {"V0: 0-0.5 | A0: 0-1", "V0: 3.5-4 | A0: 3-4"});
        });
        AddTest(*suite, "Extract", [](Ulvo::TestContext&) {
            TestTimeline timeline = Pairs(3);
            // As with Lift, two cut pairs remain, but 2.5-3 has moved back by 2 to 0.5-1 on both
            // tracks and must still be linked there.
            CheckLinksAfter(timeline,
                            timeline->CreateExtractAction(TickTime(0.5), TickTime(2.5), TestTimeline::AllTracks()),
                            {"0-0.5", "0.5-1"});
        });
        return suite;
    }

private:
    using Links = std::vector<std::string_view>;

    using Caller = TestTimeline::Caller;

    /// Linked pairs of one second.
    static TestTimeline Pairs(SInt32 inCount)
    {
        const TestTimeline timeline = TestTimeline::Filled(1, inCount, 1.0);
        // The fixture is checked before it is handed out, so a wrong start does not show up as a
        // fault of the edit under test.
        CheckFilledSequenceGroups(timeline.GetSequence(), 1, inCount, TickTime(1.0));
        return timeline;
    }

    // Compares items, links and groups. An item without a partner counts among the items but not
    // among the links, which is how a half selected pair is told from a whole one.
    static void CheckSelection(const ITrackItemSelectionRef& inSelection, std::string_view inItems,
                               const Links& inLinks, Caller inCaller = Caller::current())
    {
        TimelineLayout::CheckItems(ITrackItemGroupRef(inSelection), inItems, inCaller);
        TimelineLayout::CheckLinks(inSelection, inLinks, inCaller);
        // Links alone must not make a group, so the list of groups is expected to be empty for
        // every selection checked here.
        TimelineLayout::CheckGroups(inSelection, {}, inCaller);
    }

    static void CheckLinksAfter(TestTimeline& ioTimeline, const IActionRef& inEdit, const Links& inLinks,
                                Caller inCaller = Caller::current())
    {
        // The lambda refers to the arguments of this method, which is fine as long as CheckEdit
        // calls it before it returns.
        const auto checkResult = [&] {
            ioTimeline.CheckLinks(inLinks, inCaller);
            // No test in this suite makes a group, so one found after an edit would have been made
            // by the edit.
            ioTimeline.CheckGroups({}, inCaller);
        };
        ioTimeline.CheckEdit(inEdit, checkResult, inCaller);
    }
};

Ulvo::TestPtr CreateSequenceLinkTestSuite() { return SequenceLinkTests::CreateSuite(); }

}
