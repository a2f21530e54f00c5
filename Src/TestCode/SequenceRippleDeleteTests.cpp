/*
 * Tests two edits that take out time and then try to close the gap: extracting a range from one
 * track, and ripple deleting selected clips. Each test builds a timeline, creates the action and
 * hands it to CheckEdit with the expected result, either as a layout string or as a function that
 * inspects the sequence. The fixtures fill audio tracks as well as video tracks, and a full audio
 * track holds a gap open just as a video track does. Tests that want V0 to move alone therefore
 * empty A0 first.
 */
#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A gap closes only as far as every other track can follow. The pattern is 0-2 2-4 4-6 8-10 10-12 12-14.
class SequenceRippleDeleteTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("rippledelete");
        AddTest(*suite, "Extract_OnEmpty", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Empty(1, qelmediatypes::kFrameRate_VideoNTSC);
            timeline.CheckEdit(ExtractFromV0(timeline, 2.0, 4.0), [&] { timeline.CheckFixture(); });
        });
        AddTest(*suite, "Extract_OnFilled_SingleTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
            // With A0 still full, the clip at 2 could not move back to 1.
            EmptyA0(timeline);
            timeline.CheckEdit(ExtractFromV0(timeline, 1.0, 2.0), "V0: 0-1 1-2");
        });
        AddTest(*suite, "Extract_OnFilled_MultiTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
            // V1 has no gap to give up, so the hole from 1 to 2 in V0 stays.
            timeline.CheckEdit(ExtractFromV0(timeline, 1.0, 2.0), "V0: 0-1 2-3 | V1: 0-1 1-2 2-3");
        });
        AddTest(*suite, "Extract_AtZero", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(2, 2, 1.0);
            timeline.CheckEdit(ExtractFromV0(timeline, 0.0, 1.0), "V0: 1-2 | V1: 0-1 1-2");
        });
        AddTest(*suite, "Extract_AtHole_Left", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Trios(2, 2, 2.0);
            // V0 is now free from 4 to 8, but V1 only from 6 to 8. The later clips on both tracks
            // move back by those two seconds, so 8-10 becomes 6-8 and V0 keeps a gap from 4 to 6.
            timeline.CheckEdit(ExtractFromV0(timeline, 4.0, 6.0),
                               "V0: 0-2 2-4 6-8 8-10 10-12 | V1: 0-2 2-4 4-6 6-8 8-10 10-12");
        });
        AddTest(*suite, "Extract_AtHole_Right", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Trios(2, 2, 2.0);
            // The next clip on V0 starts at 10, and on V1 the clip 8-10 ends right there. Nothing
            // after it can move back, although V1 has a gap before 8.
            timeline.CheckEdit(ExtractFromV0(timeline, 8.0, 10.0),
                               "V0: 0-2 2-4 4-6 10-12 12-14 | V1: 0-2 2-4 4-6 8-10 10-12 12-14");
        });
        AddTest(*suite, "Extract_AtHole_Overlap", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Trios(2, 2, 2.0);
            // The range cuts into two clips and leaves 4-5 and 9-10 of them. V1 allows two
            // seconds, so the rest at 9-10 lands on 7-8 and V0 keeps a gap from 5 to 7.
            timeline.CheckEdit(ExtractFromV0(timeline, 5.0, 9.0),
                               "V0: 0-2 2-4 4-5 7-8 8-10 10-12 | V1: 0-2 2-4 4-6 6-8 8-10 10-12");
        });
        AddTest(*suite, "Remove_Single_OnEmpty", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 1, 1.0);
            EmptyA0(timeline);
            timeline.CheckEdit(timeline.RippleDelete(timeline.Select({0.0}, "V0")),
                               [&] { CheckEmptySequence(timeline.GetSequence(), 1); });
        });
        AddTest(*suite, "Remove_Single_OnFilled", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
            // Only the video half of the pair goes. A0 stays full and keeps V0 from closing up.
            timeline.CheckEdit(timeline.RippleDelete(timeline.Select({0.0}, "V0")), "V0: 1-2 2-3 | A0: 0-1 1-2 2-3");
        });
        AddTest(*suite, "Remove_Pair_OnEmpty", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 1, 1.0);
            timeline.CheckEdit(timeline.RippleDelete(timeline.Select({0.0})),
                               [&] { CheckEmptySequence(timeline.GetSequence(), 1); });
        });
        AddTest(*suite, "Remove_Pair_OnFilled", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
            // Without a track list the selection takes the clip on A0 too, so both tracks have the
            // same gap and it closes.
            timeline.CheckEdit(timeline.RippleDelete(timeline.Select({0.0})),
                               [&] { CheckFilledSequence(timeline.GetSequence(), 1, 2, TickTime(1.0)); });
        });
        AddTest(*suite, "Remove_Multiple_OnEmpty", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
            timeline.CheckEdit(timeline.RippleDelete(timeline.Select({0.0, 1.0, 2.0})),
                               [&] { CheckEmptySequence(timeline.GetSequence(), 1); });
        });
        AddTest(*suite, "Remove_Multiple_OnFilled", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 5, 1.0);
            // Clips 2-3 and 4-5 remain. The gaps 0-2 and 3-4 both close, which puts them at 0-1
            // and 1-2.
            timeline.CheckEdit(timeline.RippleDelete(timeline.Select({0.0, 1.0, 3.0})),
                               [&] { CheckFilledSequence(timeline.GetSequence(), 1, 2, TickTime(1.0)); });
        });
        return suite;
    }

private:
    // Only creates the action. It takes effect when the caller passes it to CheckEdit.
    static IActionRef ExtractFromV0(const TestTimeline& inTimeline, double inStart, double inEnd)
    {
        return inTimeline->CreateExtractTrackAction(kMediaType_Video, 0, TickTime(inStart), TickTime(inEnd));
    }

    // Runs at once, unlike ExtractFromV0, so it must come before the edit under test is checked.
    // The lift covers the whole length of the track.
    static void EmptyA0(TestTimeline& ioTimeline)
    {
        ioTimeline.Execute(ioTimeline->CreateLiftTrackAction(kMediaType_Audio, 0, kTime_Zero, kTrackTime_Max));
    }
};

Ulvo::TestPtr CreateSequenceRippleDeleteTestSuite() { return SequenceRippleDeleteTests::CreateSuite(); }

}
