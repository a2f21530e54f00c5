#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// The feedback of the add query shows where each selected item would land, and nothing that it would cover.
class SequenceQueryAddTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("queryadd");
        AddTest(*suite, "OverwriteSingleAVClip_OnEmpty", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Empty();
            CheckAdd(timeline, TestTimeline::NewClips(1, 1.0), 1.0, 0, "1-2");
        });
        AddTest(*suite, "OverwriteMultipleAVClip_OnEmpty", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Empty();
            CheckAdd(timeline, TestTimeline::NewClips(3, 1.0), 4.0, 0, "4-5 5-6 6-7");
        });
        AddTest(*suite, "MoveSingleAVClip_SameTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
            CheckAdd(timeline, timeline.Select({1.0}, "V1 A1"), 3.0, 0, "V1 A1: 4-5");
        });
        AddTest(*suite, "MoveSingleAVClip_DifferentTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
            CheckAdd(timeline, timeline.Select({2.0}, "V1 A1"), -1.5, -1, "V0 A0: 0.5-1.5");
        });
        AddTest(*suite, "MoveMultipleAVClip_SameTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(2, 5, 1.0);
            CheckAdd(timeline, timeline.Select({0.0, 1.0, 2.0}, "V1 A1"), 5.5, 0, "V1 A1: 5.5-6.5 6.5-7.5 7.5-8.5");
        });
        AddTest(*suite, "MoveMultipleAVClip_DifferentTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(2, 5, 1.0);
            CheckAdd(timeline, timeline.Select({2.0, 3.0, 4.0}, "V1 A1"), -1.5, -1, "V0 A0: 0.5-1.5 1.5-2.5 2.5-3.5");
        });
        return suite;
    }

private:
    static void CheckAdd(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inSelection, double inOffset,
                         SInt32 inTrackOffset, std::string_view inFeedback,
                         TestTimeline::Caller inCaller = TestTimeline::Caller::current())
    {
        ITrackItemGroupRef feedback;
        QueryAddItems(inTimeline.GetEditor(), inSelection, TickTime(inOffset), {inTrackOffset, inTrackOffset},
                      &feedback);
        TimelineLayout::CheckItems(feedback, inFeedback, inCaller);
    }
};

Ulvo::TestPtr CreateSequenceQueryAddTestSuite() { return SequenceQueryAddTests::CreateSuite(); }

}
