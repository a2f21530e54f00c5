#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A cut moves between its two clips; of several selected clips only the outer edge.
/// Every clip starts out showing (1-2) of a media of three seconds.
class SequenceRollTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_FirstClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({0.0}), kSequenceTrimType_Head, 0.5),
                           "0.5-1(1.5-2) 1-2(1-2) 2-3(1-2)");
    }

    void Test_Head_Left_Butted(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({1.0}), kSequenceTrimType_Head, -0.5),
                           "0-0.5(1-1.5) 0.5-2(0.5-2) 2-3(1-2)");
    }

    void Test_Head_Left_Multiple(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({1.0, 2.0}), kSequenceTrimType_Head, -0.5),
                           "0-0.5(1-1.5) 0.5-2(0.5-2) 2-3(1-2)");
    }

    void Test_Head_Left_WithHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, AddClipAfterHole(timeline), kSequenceTrimType_Head, -0.5),
                           "0-1(1-2) 1-2(1-2) 2.5-4(0.5-2)");
    }

    void Test_Head_Right_Butted(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({1.0}), kSequenceTrimType_Head, 0.5),
                           "0-1.5(1-2.5) 1.5-2(1.5-2) 2-3(1-2)");
    }

    void Test_Head_Right_Multiple(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({1.0, 2.0}), kSequenceTrimType_Head, 0.5),
                           "0-1.5(1-2.5) 1.5-2(1.5-2) 2-3(1-2)");
    }

    void Test_Head_Right_WithHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, AddClipAfterHole(timeline), kSequenceTrimType_Head, 0.5),
                           "0-1(1-2) 1-2(1-2) 3.5-4(1.5-2)");
    }

    void Test_Tail_Left_Butted(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({1.0}), kSequenceTrimType_Tail, -0.5),
                           "0-1(1-2) 1-1.5(1-1.5) 1.5-3(0.5-2)");
    }

    void Test_Tail_Left_Multiple(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({0.0, 1.0}), kSequenceTrimType_Tail, -0.5),
                           "0-1(1-2) 1-1.5(1-1.5) 1.5-3(0.5-2)");
    }

    void Test_Tail_Left_WithHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({2.0}), kSequenceTrimType_Tail, -0.5),
                           "0-1(1-2) 1-2(1-2) 2-2.5(1-1.5)");
    }

    void Test_Tail_Right_Butted(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({1.0}), kSequenceTrimType_Tail, 0.5),
                           "0-1(1-2) 1-2.5(1-2.5) 2.5-3(1.5-2)");
    }

    void Test_Tail_Right_Multiple(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({0.0, 1.0}), kSequenceTrimType_Tail, 0.5),
                           "0-1(1-2) 1-2.5(1-2.5) 2.5-3(1.5-2)");
    }

    void Test_Tail_Right_WithHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        timeline.CheckEdit(Roll(timeline, timeline.Select({2.0}), kSequenceTrimType_Tail, 0.5),
                           "0-1(1-2) 1-2(1-2) 2-3.5(1-2.5)");
    }

private:
    static IActionRef Roll(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inClips,
                           SequenceTrimType inSide, double inOffset)
    {
        return inTimeline->CreateRollItemsAction(inClips, inSide, TickTime(inOffset), kMediaType_Video,
                                                 /*inVerifyOffset=*/true);
    }

    /// The new pair lies at 3-4.
    static ITrackItemSelectionRef AddClipAfterHole(TestTimeline& ioTimeline)
    {
        const ITrackItemSelectionRef selection = TestTimeline::NewTrimmedClip(1.0, 1.0);
        ULVO_CHECK(selection != NULL);
        ioTimeline.Execute(ioTimeline.Overwrite(selection, 3.0));
        return selection;
    }
};

Ulvo::TestPtr SequenceRollTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("roll");
    suite->AddTest("FirstClip", &SequenceRollTests::Test_FirstClip);
    suite->AddTest("Head_Left_Butted", &SequenceRollTests::Test_Head_Left_Butted);
    suite->AddTest("Head_Left_Multiple", &SequenceRollTests::Test_Head_Left_Multiple);
    suite->AddTest("Head_Left_WithHole", &SequenceRollTests::Test_Head_Left_WithHole);
    suite->AddTest("Head_Right_Butted", &SequenceRollTests::Test_Head_Right_Butted);
    suite->AddTest("Head_Right_Multiple", &SequenceRollTests::Test_Head_Right_Multiple);
    suite->AddTest("Head_Right_WithHole", &SequenceRollTests::Test_Head_Right_WithHole);
    suite->AddTest("Tail_Left_Butted", &SequenceRollTests::Test_Tail_Left_Butted);
    suite->AddTest("Tail_Left_Multiple", &SequenceRollTests::Test_Tail_Left_Multiple);
    suite->AddTest("Tail_Left_WithHole", &SequenceRollTests::Test_Tail_Left_WithHole);
    suite->AddTest("Tail_Right_Butted", &SequenceRollTests::Test_Tail_Right_Butted);
    suite->AddTest("Tail_Right_Multiple", &SequenceRollTests::Test_Tail_Right_Multiple);
    suite->AddTest("Tail_Right_WithHole", &SequenceRollTests::Test_Tail_Right_WithHole);
    return suite;
}

Ulvo::TestPtr CreateSequenceRollTestSuite() { return SequenceRollTests::CreateSuite(); }

}
