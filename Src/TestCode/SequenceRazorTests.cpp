#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A clip under the position becomes two; at a cut or in a gap nothing happens.
class SequenceRazorTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_OnEmpty(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Empty(1, qelmediatypes::kFrameRate_VideoNTSC);
        timeline.CheckEdit(timeline.Razor(2.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnFilled_Aligned_OverClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Razor(1.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnFilled_Aligned_OverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Razor(2.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnFilled_Unaligned_OverClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Razor(1.5), "0-1 1-1.5 1.5-2");
    }

    void Test_OnFilled_Unaligned_OverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Razor(4.5), [&] { timeline.CheckFixture(); });
    }

    void Test_OnPattern_Unaligned_OverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Razor(3.5), [&] { timeline.CheckFixture(); });
    }
};

Ulvo::TestPtr SequenceRazorTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("razor");
    suite->AddTest("OnEmpty", &SequenceRazorTests::Test_OnEmpty);
    suite->AddTest("OnFilled_Aligned_OverClip", &SequenceRazorTests::Test_OnFilled_Aligned_OverClip);
    suite->AddTest("OnFilled_Aligned_OverEnd", &SequenceRazorTests::Test_OnFilled_Aligned_OverEnd);
    suite->AddTest("OnFilled_Unaligned_OverClip", &SequenceRazorTests::Test_OnFilled_Unaligned_OverClip);
    suite->AddTest("OnFilled_Unaligned_OverEnd", &SequenceRazorTests::Test_OnFilled_Unaligned_OverEnd);
    suite->AddTest("OnPattern_Unaligned_OverHole", &SequenceRazorTests::Test_OnPattern_Unaligned_OverHole);
    return suite;
}

Ulvo::TestPtr CreateSequenceRazorTestSuite() { return SequenceRazorTests::CreateSuite(); }

}
