#include "SelfTests.h"
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <TestCode/TestTimeline.h>

namespace CV {

/// Where a transition may be added, where it would lie, and which clips it would join.
class SequenceTransitionQueryAddTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("queryadd");
        AddTest(*suite, "AddItems", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Trios(1, 2, 10.0);
            const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection();
            selection->AddItem(ITrackItemRef(TestTimeline::NewTransition(1.0, 0.5f)));
            ULVO_CHECK(timeline.QueryAdd(selection, 10.0, nullptr) == kSequenceResult_Ok);
            ULVO_CHECK(timeline.QueryAdd(selection, 150.0, nullptr) == kSequenceResult_Ok);
        });
        AddTest(*suite, "CopyAddItems", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            const ITrackItemSelectionRef selection = timeline.Select({3.5, 6.5}, "V0");
            selection->AddItem(timeline.GetTransition("V0", 6.0));
            selection->AddItem(timeline.GetTransition("V0", 8.5));
            ITrackItemGroupRef feedback;
            ULVO_CHECK(timeline.QueryAdd(selection, 47.0, &feedback) == kSequenceResult_Ok);
            TimelineLayout::CheckFeedback(feedback, "V0: 50-53 53-56 T52.5-53.5@0.5 T55-56@1");
        });
        AddTest(*suite, "Illegal", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Trios(2, 3, 10.0);
            ULVO_CHECK(Query(timeline, kMediaType_Video, 1, -1.0) == kSequenceResult_InvalidTime);
            ULVO_CHECK(Query(timeline, kMediaType_Video, 3, 10.0) == kSequenceResult_TracksMissing);
            ULVO_CHECK(Query(timeline, kMediaType_Audio, 0, 10.0) == kSequenceResult_MediaTypeMismatch);
            ULVO_CHECK(Query(timeline, kMediaType_Video, 0, 35.0) == kSequenceResult_EdgeMissing);
            ULVO_CHECK(Query(timeline, kMediaType_Video, 0, 5.0) == kSequenceResult_EdgeMissing);
        });
        AddTest(*suite, "Alignments", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Filled(2, 3, 3.0);
            CheckQuery(timeline, TestTimeline::NewTransition(1.0, 0.0f), 3.0, "V1: 0-3 3-6 T3-4@0");
            CheckQuery(timeline, TestTimeline::NewTransition(1.0, 0.5f), 3.0, "V1: 0-3 3-6 T2.5-3.5@0.5");
            CheckQuery(timeline, TestTimeline::NewTransition(1.0, 1.0f), 3.0, "V1: 0-3 3-6 T2-3@1");
        });
        AddTest(*suite, "Valid_Zero", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Trios(2, 3, 3.0);
            CheckQuery(timeline, TestTimeline::NewTransition(1.0, 0.5f), 0.0, "V1: 0-3 T0-1@0");
            ULVO_CHECK(Query(timeline, kMediaType_Video, 1, 1.5) == kSequenceResult_EdgeMissing);
        });
        AddTest(*suite, "Valid_Middle", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Trios(2, 3, 3.0);
            CheckQuery(timeline, TestTimeline::NewTransition(1.0, 0.5f), 3.0, "V1: 0-3 3-6 T2.5-3.5@0.5");
        });
        AddTest(*suite, "Valid_Hole", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Trios(2, 3, 3.0);
            CheckQuery(timeline, TestTimeline::NewTransition(1.0, 0.5f), 9.0, "V1: 6-9 T8-9@1");
            CheckQuery(timeline, TestTimeline::NewTransition(1.0, 0.5f), 12.0, "V1: 12-15 T12-13@0");
        });
        AddTest(*suite, "Valid_End", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Filled(2, 3, 3.0);
            CheckQuery(timeline, TestTimeline::NewTransition(1.0, 0.5f), 9.0, "V1: 6-9 T8-9@1");
        });
        AddTest(*suite, "Invalid_Zero", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Trios(2, 3, 1.0);
            CheckQuery(timeline, TestTimeline::NewTransition(3.0, 0.5f), 0.0, "V1: 0-1 T0-1@0");
        });
        AddTest(*suite, "Invalid_Middle", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Trios(2, 3, 1.0);
            CheckQuery(timeline, TestTimeline::NewTransition(3.0, 0.5f), 1.0, "V1: 0-1 1-2 T0-2@1");
        });
        AddTest(*suite, "Invalid_Hole", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Trios(2, 3, 1.0);
            CheckQuery(timeline, TestTimeline::NewTransition(3.0, 0.5f), 3.0, "V1: 2-3 T2-3@1");
            CheckQuery(timeline, TestTimeline::NewTransition(3.0, 0.5f), 4.0, "V1: 4-5 T4-5@0");
        });
        AddTest(*suite, "Invalid_End", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
            CheckQuery(timeline, TestTimeline::NewTransition(3.0, 0.5f), 3.0, "V1: 2-3 T2-3@1");
        });
        return suite;
    }

private:
    static SequenceResult Query(const TestTimeline& inTimeline, const Guid& inMediaType, UInt32 inTrackIndex,
                                double inTime)
    {
        return inTimeline->QueryAddTransition(TestTimeline::NewTransition(1.0, 0.5f), inMediaType, inTrackIndex,
                                              TickTime(inTime));
    }

    /// Asks about the second video track.
    static void CheckQuery(const TestTimeline& inTimeline, const ITransitionTrackItemRef& inTransition, double inTime,
                           std::string_view inFeedback, TestTimeline::Caller inCaller = TestTimeline::Caller::current())
    {
        ITrackItemGroupRef feedback;
        const SequenceResult result = inTimeline->QueryAddTransition(
            inTransition, kMediaType_Video, 1, TickTime(inTime), /*inSingleSided=*/false, kMediaType_Video, &feedback);
        ULVO_CHECK(result == kSequenceResult_Ok);
        TimelineLayout::CheckFeedback(feedback, inFeedback, inCaller);
    }
};

Ulvo::TestPtr CreateSequenceTransitionQueryAddTestSuite() { return SequenceTransitionQueryAddTests::CreateSuite(); }

}
