#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// Selected clips that touch keep their place together; inside it their media moves, cuts and all.
/// Every clip starts out showing (1-2) of a media of three seconds.
class SequenceSlipTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_Single_Right(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Slip(timeline, timeline.Select({1.0}), 0.5), "0-1(1-2) 1-2(0.5-1.5) 2-3(1-2)");
    }

    void Test_Single_Left(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Slip(timeline, timeline.Select({1.0}), -0.5), "0-1(1-2) 1-2(1.5-2.5) 2-3(1-2)");
    }

    void Test_Double_Disjoint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        timeline.CheckEdit(Slip(timeline, timeline.Select({1.0, 3.0}), 0.5),
                           "0-1(1-2) 1-2(0.5-1.5) 2-3(1-2) 3-4(0.5-1.5) 4-5(1-2)");
    }

    void Test_Double_Joint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 4, 1.0, 1.0);
        timeline.CheckEdit(Slip(timeline, timeline.Select({1.0, 2.0}), 0.5),
                           "0-1(1-2) 1-2.5(0.5-2) 2.5-3(1-1.5) 3-4(1-2)");
    }

    void Test_Multiple_Joint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        timeline.CheckEdit(Slip(timeline, timeline.Select({1.0, 2.0, 3.0}), -0.5),
                           "0-1(1-2) 1-1.5(1.5-2) 1.5-2.5(1-2) 2.5-4(1-2.5) 4-5(1-2)");
    }

    void Test_Multiple_Mixed(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 7, 1.0, 1.0);
        timeline.CheckEdit(Slip(timeline, timeline.Select({1.0, 2.0, 4.0, 5.0}), 0.5),
                           "0-1(1-2) 1-2.5(0.5-2) 2.5-3(1-1.5) 3-4(1-2) 4-5.5(0.5-2) 5.5-6(1-1.5) 6-7(1-2)");
    }

    void Test_Multiple_Tracks(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(2, 3, 1.0, 1.0);
        timeline.CheckEdit(Slip(timeline, timeline.Select({1.0}, "V0 V1"), 0.5),
                           "V0 V1: 0-1(1-2) 1-2(0.5-1.5) 2-3(1-2)");
    }

private:
    static IActionRef Slip(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inClips, double inOffset)
    {
        return inTimeline->CreateSlipItemsAction(inClips, TickTime(inOffset), kMediaType_Video);
    }
};

Ulvo::TestPtr SequenceSlipTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("slip");
    suite->AddTest("Single_Right", &SequenceSlipTests::Test_Single_Right);
    suite->AddTest("Single_Left", &SequenceSlipTests::Test_Single_Left);
    suite->AddTest("Double_Disjoint", &SequenceSlipTests::Test_Double_Disjoint);
    suite->AddTest("Double_Joint", &SequenceSlipTests::Test_Double_Joint);
    suite->AddTest("Multiple_Joint", &SequenceSlipTests::Test_Multiple_Joint);
    suite->AddTest("Multiple_Mixed", &SequenceSlipTests::Test_Multiple_Mixed);
    suite->AddTest("Multiple_Tracks", &SequenceSlipTests::Test_Multiple_Tracks);
    return suite;
}

Ulvo::TestPtr CreateSequenceSlipTestSuite() { return SequenceSlipTests::CreateSuite(); }

}
