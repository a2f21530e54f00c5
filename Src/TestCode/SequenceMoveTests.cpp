#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// Moved clips leave a gap, and then overwrite or insert like new ones.
class SequenceMoveTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("move");
        AddTest(*suite, "OverwriteSingleAVClip_SameTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
            timeline.CheckEdit(timeline.Move(timeline.Select({1.0}), 3.0), "0-1 2-3 4-5");
        });
        AddTest(*suite, "OverwriteSingleAVClip_DifferentTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
            timeline.CheckEdit(timeline.Move(timeline.Select({1.0}), 3.0, +1),
                               "V0 A0: 0-1 2-3 | V1 A1: 0-1 1-2 2-3 4-5");
        });
        AddTest(*suite, "OverwriteMultipleAVClip_SameTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 5, 1.0);
            timeline.CheckEdit(timeline.Move(timeline.Select({1.0, 2.0, 3.0}), 0.5),
                               "0-1 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5");
        });
        AddTest(*suite, "OverwriteMultipleAVClip_DifferentTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
            timeline.CheckEdit(timeline.Move(timeline.Select({0.0, 1.0, 2.0}, "V1 A1"), 4.0, -1),
                               "V0 A0: 0-1 1-2 2-3 4-5 5-6 6-7 | V1 A1:");
        });
        AddTest(*suite, "InsertSingleAVClip_SameTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 5, 1.0);
            timeline.CheckEdit(MoveAndInsert(timeline, {3.0}, -1.5), "0-1 1-1.5 1.5-2.5 2.5-3 3-4 5-6");
        });
        AddTest(*suite, "InsertMultipleAVClip_SameTrack", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 5, 1.0);
            timeline.CheckEdit(MoveAndInsert(timeline, {1.0, 2.0, 3.0}, -0.5),
                               "0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 3.5-4 7-8");
        });
        return suite;
    }

private:
    static IActionRef MoveAndInsert(const TestTimeline& inTimeline, const std::vector<double>& inClips, double inOffset)
    {
        return inTimeline->CreateMoveItemsAction(inTimeline.Select(inClips), TickTime(inOffset), 0, 0,
                                                 /*inInsert=*/true);
    }
};

Ulvo::TestPtr CreateSequenceMoveTestSuite() { return SequenceMoveTests::CreateSuite(); }

}
