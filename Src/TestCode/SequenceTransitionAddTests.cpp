#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A new transition lies over a cut as it is aligned, at a free edge wholly on its clip, and never beyond its clips.
class SequenceTransitionAddTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_LeftAnchor(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(2, 3, 3.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(1.0, 0.0f), 3.0), "V1: 0-3 3-6 6-9 T3-4@0");
    }

    void Test_MiddleAnchor(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(2, 3, 3.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(1.0, 0.5f), 3.0), "V1: 0-3 3-6 6-9 T2.5-3.5@0.5");
    }

    void Test_RightAnchor(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(2, 3, 3.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(1.0, 1.0f), 3.0), "V1: 0-3 3-6 6-9 T2-3@1");
    }

    void Test_Valid_Zero(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 3.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(1.0, 0.5f), 0.0),
                           "V1: 0-3 3-6 6-9 12-15 15-18 18-21 In0-1");
    }

    void Test_Valid_Middle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 3.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(1.0, 0.5f), 3.0),
                           "V1: 0-3 3-6 6-9 12-15 15-18 18-21 T2.5-3.5");
    }

    void Test_Valid_HoleLeft(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 3.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(1.0, 0.5f), 9.0),
                           "V1: 0-3 3-6 6-9 12-15 15-18 18-21 Out8-9");
    }

    void Test_Valid_HoleRight(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 3.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(1.0, 0.5f), 12.0),
                           "V1: 0-3 3-6 6-9 12-15 15-18 18-21 In12-13");
    }

    void Test_Valid_End(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 3.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(1.0, 0.5f), 21.0),
                           "V1: 0-3 3-6 6-9 12-15 15-18 18-21 Out20-21");
    }

    void Test_Invalid_Zero(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 1.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(3.0, 0.5f), 0.0),
                           "V1: 0-1 1-2 2-3 4-5 5-6 6-7 In0-1");
    }

    void Test_Invalid_Middle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 1.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(3.0, 0.5f), 1.0),
                           "V1: 0-1 1-2 2-3 4-5 5-6 6-7 T0-2");
    }

    void Test_Invalid_HoleLeft(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 1.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(3.0, 0.5f), 3.0),
                           "V1: 0-1 1-2 2-3 4-5 5-6 6-7 Out2-3");
    }

    void Test_Invalid_HoleRight(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 1.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(3.0, 0.5f), 4.0),
                           "V1: 0-1 1-2 2-3 4-5 5-6 6-7 In4-5");
    }

    void Test_Invalid_End(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(2, 2, 1.0);
        timeline.CheckEdit(Add(timeline, TestTimeline::NewTransition(3.0, 0.5f), 7.0),
                           "V1: 0-1 1-2 2-3 4-5 5-6 6-7 Out6-7");
    }

    void Test_CopyPasteAddItems(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        const ITrackItemSelectionRef copied = timeline->BuildMoveEditingSelection(timeline.Select({3.5, 6.5}, "V0"));
        timeline.CheckEdit(timeline.Overwrite(copied->CloneWithItemCopies(), 47.0),
                           "V0: 0-3 3-6 6-9 50-53 53-56 In0-1 T2.5-3.5 T5.5-6.5 Out8-9 T52.5-53.5 Out55-56");
    }

private:
    /// To the second video track.
    static IActionRef Add(const TestTimeline& inTimeline, const ITransitionTrackItemRef& inTransition, double inTime)
    {
        return inTimeline->CreateAddTransitionAction(inTransition, 1, TickTime(inTime), /*inSingleSided=*/false,
                                                     kMediaType_Video);
    }
};

Ulvo::TestPtr SequenceTransitionAddTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("add");
    suite->AddTest("LeftAnchor", &SequenceTransitionAddTests::Test_LeftAnchor);
    suite->AddTest("MiddleAnchor", &SequenceTransitionAddTests::Test_MiddleAnchor);
    suite->AddTest("RightAnchor", &SequenceTransitionAddTests::Test_RightAnchor);
    suite->AddTest("Valid_Zero", &SequenceTransitionAddTests::Test_Valid_Zero);
    suite->AddTest("Valid_Middle", &SequenceTransitionAddTests::Test_Valid_Middle);
    suite->AddTest("Valid_HoleLeft", &SequenceTransitionAddTests::Test_Valid_HoleLeft);
    suite->AddTest("Valid_HoleRight", &SequenceTransitionAddTests::Test_Valid_HoleRight);
    suite->AddTest("Valid_End", &SequenceTransitionAddTests::Test_Valid_End);
    suite->AddTest("Invalid_Zero", &SequenceTransitionAddTests::Test_Invalid_Zero);
    suite->AddTest("Invalid_Middle", &SequenceTransitionAddTests::Test_Invalid_Middle);
    suite->AddTest("Invalid_HoleLeft", &SequenceTransitionAddTests::Test_Invalid_HoleLeft);
    suite->AddTest("Invalid_HoleRight", &SequenceTransitionAddTests::Test_Invalid_HoleRight);
    suite->AddTest("Invalid_End", &SequenceTransitionAddTests::Test_Invalid_End);
    suite->AddTest("CopyPasteAddItems", &SequenceTransitionAddTests::Test_CopyPasteAddItems);
    return suite;
}

Ulvo::TestPtr CreateSequenceTransitionAddTestSuite() { return SequenceTransitionAddTests::CreateSuite(); }

}
