#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// Queries and edits leave the items of a locked track alone, and do their work on the others.
Ulvo::TestPtr CreateSequenceLockTrackTestSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("locktrack");
    AddTest(*suite, "QueryAdd", [](Ulvo::TestContext&) {
        const TestTimeline timeline = TestTimeline::Empty(2);
        timeline.Lock("V0");
        const ITrackItemSelectionRef selection = TestTimeline::NewClips(2, 1.0);
        ULVO_CHECK(timeline.QueryAdd(selection, 1.0, nullptr) == kSequenceResult_Ok);
        timeline.Lock("A0");
        ULVO_CHECK(timeline.QueryAdd(selection, 1.0, nullptr) == kSequenceResult_Ok);
    });
    AddTest(*suite, "QueryMove", [](Ulvo::TestContext&) {
        const TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0});
        timeline.Lock("V0");
        ITrackItemGroupRef feedback;
        ULVO_CHECK(timeline.QueryMove(0.0, +1, &feedback) == kSequenceResult_Ok);
        TimelineLayout::CheckFeedback(feedback, "A1: 1-2");

        timeline.Lock("A0");
        ULVO_CHECK(timeline.QueryMove(0.0, +1, nullptr) == kSequenceResult_InvalidSelection);

        selection->Clear();
        timeline.Select({1.0}, "V1 A1");
        ULVO_CHECK(timeline.QueryMove(0.0, -1, &feedback) == kSequenceResult_Ok);
        TimelineLayout::CheckFeedback(feedback, "V1 A1: 1-2");

        timeline.Lock("V0", /*inLocked=*/false);
        ULVO_CHECK(timeline.QueryMove(0.0, -1, &feedback) == kSequenceResult_Ok);
        TimelineLayout::CheckFeedback(feedback, "V0 A1: 1-2");
    });
    AddTest(*suite, "QueryTrim", [](Ulvo::TestContext&) {
        const TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0});
        timeline.Lock("V0");
        ITrackItemGroupRef feedback;
        const TickTime legalOffset =
            QueryTrimItems(timeline.GetEditor(), selection, kSequenceTrimType_Head, TickTime(0.5),
                           {.mCarryNextItem = true, .mLimitByTransitions = false}, &feedback);
        ULVO_CHECK(legalOffset == qelmediatypes::TickTime(+0.5));
        TimelineLayout::CheckFeedback(feedback, "A0: 1.5-2");
    });
    AddTest(*suite, "QuerySlip", [](Ulvo::TestContext&) {
        const TestTimeline timeline = TestTimeline::Trimmed(1, 4, 1.0, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0, 2.0});
        timeline.Lock("V0");
        ITrackItemGroupRef feedback;
        const TickTime legalOffset = timeline->QuerySlipItems(selection, TickTime(0.5), kMediaType_Video, &feedback);
        ULVO_CHECK(legalOffset == qelmediatypes::TickTime(+0.5));
        TimelineLayout::CheckFeedback(feedback, "A0: 1-2.5(0.5-2) 2.5-3(1-1.5)");
    });
    AddTest(*suite, "QuerySlide", [](Ulvo::TestContext&) {
        const TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0});
        timeline.Lock("V0");
        ITrackItemGroupRef feedback;
        const TickTime legalOffset = timeline->QuerySlideItems(selection, TickTime(0.5), kMediaType_Video, &feedback);
        ULVO_CHECK(legalOffset == qelmediatypes::TickTime(+0.5));
        TimelineLayout::CheckFeedback(feedback, "A0: 0-1.5 1.5-2.5 2.5-3");
    });
    AddTest(*suite, "QueryRoll", [](Ulvo::TestContext&) {
        const TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0});
        timeline.Lock("V0");
        ITrackItemGroupRef feedback;
        const TickTime legalOffset =
            timeline->QueryRollItems(selection, kSequenceTrimType_Head, TickTime(0.5),
                                     /*inLimitByTransitions=*/false, kMediaType_Video, &feedback);
        ULVO_CHECK(legalOffset == qelmediatypes::TickTime(+0.5));
        TimelineLayout::CheckFeedback(feedback, "A0: 0-1.5 1.5-2");
    });
    AddTest(*suite, "QueryAddTransition", [](Ulvo::TestContext&) {
        const TestTimeline timeline = TestTimeline::Trimmed(1, 3, 3.0, 1.0);
        timeline.Lock("V0");
        const SequenceResult result =
            timeline->QueryAddTransition(TestTimeline::NewTransition(1.0, 0.5f), kMediaType_Video, 0, TickTime(3.0));
        ULVO_CHECK(result == kSequenceResult_LockedObject);
    });
    AddTest(*suite, "Add", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Empty();
        timeline.Lock("V0");
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(2, 1.0), 1.0), "V0: | V1: 1-2 2-3 | A0: 1-2 2-3");
    });
    AddTest(*suite, "Move", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Filled(2, 2, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0});
        timeline.Lock("V0");
        timeline.CheckEdit(timeline.Move(timeline->BuildMoveEditingSelection(selection), 1.0, +1),
                           "V0 V1: 0-1 1-2 | A0: 0-1 | A1: 0-1 1-2 2-3");
    });
    AddTest(*suite, "Remove", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Filled(1, 1, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({0.0});
        timeline.Lock("V0");
        timeline.CheckEdit(timeline.Remove(selection), "V0: 0-1 | A0:");
    });
    AddTest(*suite, "Razor", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Filled(1, 1, 2.0);
        timeline.Lock("V0");
        timeline.CheckEdit(timeline.Razor(1.0), "V0: 0-2 | A0: 0-1 1-2");
    });
    AddTest(*suite, "Lift", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Filled(1, 1, 3.0);
        timeline.Lock("V0");
        timeline.CheckEdit(timeline->CreateLiftAction(TickTime(1.0), TickTime(2.0), TestTimeline::AllTracks()),
                           "V0: 0-3 | A0: 0-1 2-3");
    });
    AddTest(*suite, "Extract", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
        timeline.Lock("V0");
        timeline.CheckEdit(timeline->CreateExtractAction(TickTime(1.0), TickTime(2.0), TestTimeline::AllTracks()),
                           "V0: 0-1 1-2 2-3 | V1 A0 A1: 0-1 1-2");
    });
    AddTest(*suite, "RippleDelete", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0});
        timeline.Lock("V1 A1");
        timeline.CheckEdit(timeline.RippleDelete(selection), "V0 A0: 0-1 1-2 | V1 A1: 0-1 1-2 2-3");
    });
    AddTest(*suite, "Trim", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Filled(1, 1, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({0.0});
        timeline.Lock("V0");
        const ITrackItemSelectionRef trimmed = timeline->BuildTrimEditingSelection(selection, kSequenceTrimType_Tail);
        timeline.CheckEdit(timeline.Trim(trimmed, kSequenceTrimType_Tail, -0.5), "V0: 0-1 | A0: 0-0.5");
    });
    AddTest(*suite, "Slip", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 1.0, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({0.0, 1.0});
        timeline.Lock("V0");
        timeline.CheckEdit(timeline.Slip(selection, 0.5), "V0: 0-1(1-2) 1-2(1-2) | A0: 0-1.5(0.5-2) 1.5-2(1-1.5)");
    });
    AddTest(*suite, "Slide", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0});
        timeline.Lock("V0");
        const IActionRef slide = timeline.Slide(timeline->BuildEditingSelection(selection), 0.5);
        timeline.CheckEdit(slide, "V0: 0-1(1-2) 1-2(1-2) 2-3(1-2) | A0: 0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3(1.5-2)");
    });
    AddTest(*suite, "Roll", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 1.0, 1.0);
        const ITrackItemSelectionRef selection = timeline.Select({1.0});
        timeline.Lock("V0");
        const ITrackItemSelectionRef rolled = timeline->BuildRollEditingSelection(selection, kSequenceTrimType_Head);
        timeline.CheckEdit(timeline.Roll(rolled, kSequenceTrimType_Head, -0.5),
                           "V0: 0-1(1-2) 1-2(1-2) | A0: 0-0.5(1-1.5) 0.5-2(0.5-2)");
    });
    return suite;
}

}
