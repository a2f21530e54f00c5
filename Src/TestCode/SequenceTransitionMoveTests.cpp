#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// Moved clips take along the transitions that are theirs alone; one that they shared with a clip that stays goes.
class SequenceTransitionMoveTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("move");
        AddTest(*suite, "SingleClip_SingleOperand", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            timeline.CheckEdit(Move(timeline, {6.5}, 10.0), "V0: 0-3 3-6 16-19 In0-1 T2.5-3.5 Out18-19");
        });
        AddTest(*suite, "SingleClip_DoubleOperand", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            timeline.CheckEdit(Move(timeline, {3.5}, 10.0), "V0: 0-3 6-9 13-16 In0-1 Out8-9");
        });
        AddTest(*suite, "DoubleClip", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            timeline.CheckEdit(Move(timeline, {3.5, 6.5}, 10.0), "V0: 0-3 13-16 16-19 In0-1 T15.5-16.5 Out18-19");
        });
        return suite;
    }

private:
    static IActionRef Move(const TestTimeline& inTimeline, const std::vector<double>& inClips, double inOffset)
    {
        return inTimeline.Move(inTimeline->BuildMoveEditingSelection(inTimeline.Select(inClips, "V0")), inOffset);
    }
};

Ulvo::TestPtr CreateSequenceTransitionMoveTestSuite() { return SequenceTransitionMoveTests::CreateSuite(); }

}
