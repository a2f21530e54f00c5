#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// The selected clips move, and the clips or gaps beside them grow and shrink.
/// Every clip starts out showing (1-2) of a media of three seconds.
class SequenceSlideTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_FirstClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 1, 1.0, 1.0);
        timeline.CheckEdit(Slide(timeline, timeline.Select({0.0}), 0.5), "0.5-1.5(1-2)");
    }

    void Test_Single_Encased_ToLeft(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Slide(timeline, timeline.Select({1.0}), -0.5), "0-0.5(1-1.5) 0.5-1.5(1-2) 1.5-3(0.5-2)");
    }

    void Test_Single_Encased_ToRight(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Slide(timeline, timeline.Select({1.0}), 0.5), "0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3(1.5-2)");
    }

    void Test_Single_ButtedLeft_ToLeft(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        RemoveThirdClip(timeline);
        timeline.CheckEdit(Slide(timeline, timeline.Select({1.0}), -0.5),
                           "0-0.5(1-1.5) 0.5-1.5(1-2) 3-4(1-2) 4-5(1-2)");
    }

    void Test_Single_ButtedLeft_ToRight(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        RemoveThirdClip(timeline);
        timeline.CheckEdit(Slide(timeline, timeline.Select({1.0}), 0.5), "0-1.5(1-2.5) 1.5-2.5(1-2) 3-4(1-2) 4-5(1-2)");
    }

    void Test_Single_ButtedRight_ToLeft(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        RemoveThirdClip(timeline);
        timeline.CheckEdit(Slide(timeline, timeline.Select({3.0}), -0.5),
                           "0-1(1-2) 1-2(1-2) 2.5-3.5(1-2) 3.5-5(0.5-2)");
    }

    void Test_Single_ButtedRight_ToRight(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        RemoveThirdClip(timeline);
        timeline.CheckEdit(Slide(timeline, timeline.Select({3.0}), 0.5), "0-1(1-2) 1-2(1-2) 3.5-4.5(1-2) 4.5-5(1.5-2)");
    }

    void Test_Multiple_Joint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        timeline.CheckEdit(Slide(timeline, timeline.Select({1.0, 2.0, 3.0}), 0.5),
                           "0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3.5(1-2) 3.5-4.5(1-2) 4.5-5(1.5-2)");
    }

    void Test_Multiple_Disjoint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 6, 1.0, 1.0);
        timeline.CheckEdit(Slide(timeline, timeline.Select({1.0, 2.0, 4.0, 5.0}), -0.5),
                           "0-0.5(1-1.5) 0.5-1.5(1-2) 1.5-2.5(1-2) 2.5-3.5(0.5-1.5) 3.5-4.5(1-2) 4.5-5.5(1-2)");
    }

    void Test_Multiple_Tracks(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(2, 3, 1.0, 1.0);
        timeline.CheckEdit(Slide(timeline, timeline.Select({1.0}, "V0 V1"), 0.5),
                           "V0 V1: 0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3(1.5-2)");
    }

private:
    static IActionRef Slide(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inClips, double inOffset)
    {
        return inTimeline->CreateSlideItemsAction(inClips, TickTime(inOffset), kMediaType_Video);
    }

    static void RemoveThirdClip(TestTimeline& ioTimeline)
    {
        const ITrackItemSelectionRef selection = ioTimeline.Select({2.0});
        ioTimeline.Execute(ioTimeline.Remove(selection));
        selection->Clear();
    }
};

Ulvo::TestPtr SequenceSlideTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("slide");
    suite->AddTest("FirstClip", &SequenceSlideTests::Test_FirstClip);
    suite->AddTest("Single_Encased_ToLeft", &SequenceSlideTests::Test_Single_Encased_ToLeft);
    suite->AddTest("Single_Encased_ToRight", &SequenceSlideTests::Test_Single_Encased_ToRight);
    suite->AddTest("Single_ButtedLeft_ToLeft", &SequenceSlideTests::Test_Single_ButtedLeft_ToLeft);
    suite->AddTest("Single_ButtedLeft_ToRight", &SequenceSlideTests::Test_Single_ButtedLeft_ToRight);
    suite->AddTest("Single_ButtedRight_ToLeft", &SequenceSlideTests::Test_Single_ButtedRight_ToLeft);
    suite->AddTest("Single_ButtedRight_ToRight", &SequenceSlideTests::Test_Single_ButtedRight_ToRight);
    suite->AddTest("Multiple_Joint", &SequenceSlideTests::Test_Multiple_Joint);
    suite->AddTest("Multiple_Disjoint", &SequenceSlideTests::Test_Multiple_Disjoint);
    suite->AddTest("Multiple_Tracks", &SequenceSlideTests::Test_Multiple_Tracks);
    return suite;
}

Ulvo::TestPtr CreateSequenceSlideTestSuite() { return SequenceSlideTests::CreateSuite(); }

}
