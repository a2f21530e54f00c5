#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A transition moves exactly when all its clips do, whether it is selected or not.
class SequenceTransitionQueryMoveTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("querymove");
        AddTest(*suite, "TransitionOnly", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            SelectTransition(timeline, 3.0);
            ULVO_CHECK(timeline.QueryMove(3.0, 0, nullptr) == kSequenceResult_InvalidSelection);
            SelectTransition(timeline, 8.5);
            ULVO_CHECK(timeline.QueryMove(10.0, 0, nullptr) == kSequenceResult_InvalidSelection);
        });
        AddTest(*suite, "ClipAndTransition", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            timeline.Select({6.5}, "V0");
            SelectTransition(timeline, 8.5);
            CheckQuery(timeline, 10.0, "V0: 16-19 T18-19@1");
            SelectTransition(timeline, 6.0);
            CheckQuery(timeline, 10.0, "V0: 16-19 T18-19@1");
        });
        AddTest(*suite, "BothClips", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            timeline.Select({3.5, 6.5}, "V0");
            CheckQuery(timeline, 10.0, "V0: 13-16 16-19 T15.5-16.5@0.5 T18-19@1");
            SelectTransition(timeline, 3.0);
            CheckQuery(timeline, 10.0, "V0: 13-16 16-19 T15.5-16.5@0.5 T18-19@1");
        });
        AddTest(*suite, "ClipOnly", [](Ulvo::TestContext&) {
            const TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            const ITrackItemSelectionRef selection = timeline.Select({0.0}, "V0");
            CheckQuery(timeline, 10.0, "V0: 10-13 T10-11@0");
            selection->Clear();
            timeline.Select({3.5}, "V0");
            CheckQuery(timeline, 10.0, "V0: 13-16");
        });
        return suite;
    }

private:
    static void SelectTransition(const TestTimeline& inTimeline, double inTime)
    {
        inTimeline.Select({})->AddItem(inTimeline.GetTransition("V0", inTime));
    }

    static void CheckQuery(const TestTimeline& inTimeline, double inOffset, std::string_view inFeedback,
                           TestTimeline::Caller inCaller = TestTimeline::Caller::current())
    {
        ITrackItemGroupRef feedback;
        ULVO_CHECK(inTimeline.QueryMove(inOffset, 0, &feedback) == kSequenceResult_Ok);
        TimelineLayout::CheckFeedback(feedback, inFeedback, inCaller);
    }
};

Ulvo::TestPtr CreateSequenceTransitionQueryMoveTestSuite() { return SequenceTransitionQueryMoveTests::CreateSuite(); }

}
