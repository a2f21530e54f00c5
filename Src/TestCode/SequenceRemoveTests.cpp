#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// The selected clips leave a gap, and nothing moves.
class SequenceRemoveTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_SingleAVClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(timeline.Remove(timeline.Select({1.0})), "0-1 2-3");
    }

    void Test_MultipleAVClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 5, 1.0);
        timeline.CheckEdit(timeline.Remove(timeline.Select({1.0, 2.0, 3.0})), "0-1 4-5");
    }
};

Ulvo::TestPtr SequenceRemoveTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("remove");
    suite->AddTest("SingleAVClip", &SequenceRemoveTests::Test_SingleAVClip);
    suite->AddTest("MultipleAVClip", &SequenceRemoveTests::Test_MultipleAVClip);
    return suite;
}

Ulvo::TestPtr CreateSequenceRemoveTestSuite() { return SequenceRemoveTests::CreateSuite(); }

}
