#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A transition stays with the piece whose end it lies on, and reaches no further than that piece.
/// The pattern is 0-3 3-6 6-9 In0-1 T2.5-3.5 T5.5-6.5 Out8-9.
class SequenceTransitionRazorTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_Single_Middle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(timeline.Razor(0.5), "0-0.5 0.5-3 3-6 6-9 In0-0.5 T2.5-3.5 T5.5-6.5 Out8-9");
    }

    void Test_Single_Edge(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(timeline.Razor(8.0), "0-3 3-6 6-8 8-9 In0-1 T2.5-3.5 T5.5-6.5 Out8-9");
    }

    void Test_Double_Left(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(timeline.Razor(2.5), "0-2.5 2.5-3 3-6 6-9 In0-1 T2.5-3.5 T5.5-6.5 Out8-9");
    }

    void Test_Double_OutgoingMiddle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(timeline.Razor(2.7), "0-2.7 2.7-3 3-6 6-9 In0-1 T2.7-3.5@0.3 T5.5-6.5 Out8-9");
    }

    void Test_Double_CutPoint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(timeline.Razor(3.0), "0-3 3-6 6-9 In0-1 T2.5-3.5 T5.5-6.5 Out8-9");
    }

    void Test_Double_IncomingMiddle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(timeline.Razor(3.3), "0-3 3-3.3 3.3-6 6-9 In0-1 T2.5-3.3@0.5 T5.5-6.5 Out8-9");
    }

    void Test_Double_Right(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(timeline.Razor(3.5), "0-3 3-3.5 3.5-6 6-9 In0-1 T2.5-3.5 T5.5-6.5 Out8-9");
    }
};

Ulvo::TestPtr SequenceTransitionRazorTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("razor");
    suite->AddTest("Single_Middle", &SequenceTransitionRazorTests::Test_Single_Middle);
    suite->AddTest("Single_Edge", &SequenceTransitionRazorTests::Test_Single_Edge);
    suite->AddTest("Double_Left", &SequenceTransitionRazorTests::Test_Double_Left);
    suite->AddTest("Double_OutgoingMiddle", &SequenceTransitionRazorTests::Test_Double_OutgoingMiddle);
    suite->AddTest("Double_CutPoint", &SequenceTransitionRazorTests::Test_Double_CutPoint);
    suite->AddTest("Double_IncomingMiddle", &SequenceTransitionRazorTests::Test_Double_IncomingMiddle);
    suite->AddTest("Double_Right", &SequenceTransitionRazorTests::Test_Double_Right);
    return suite;
}

Ulvo::TestPtr CreateSequenceTransitionRazorTestSuite() { return SequenceTransitionRazorTests::CreateSuite(); }

}
