#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A range of all tracks is emptied, and nothing moves.
class SequenceLiftTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_OnEmpty(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Empty(1, qelmediatypes::kFrameRate_VideoNTSC);
        timeline.CheckEdit(Lift(timeline, 2.0, 4.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnFilled_Aligned_OverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(Lift(timeline, 3.0, 4.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnFilled_Aligned_OverClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(Lift(timeline, 1.0, 2.0), "0-1 2-3");
    }

    void Test_OnFilled_Aligned_OverClipAndEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 4, 1.0);
        timeline.CheckEdit(Lift(timeline, 2.0, 6.5), "0-1 1-2");
    }

    void Test_OnFilled_Unaligned_OverBigClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 3.0);
        timeline.CheckEdit(Lift(timeline, 0.5, 2.5), "0-0.5 2.5-3 3-6");
    }

    void Test_OnFilled_Unaligned_OverClips(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 4, 1.0);
        timeline.CheckEdit(Lift(timeline, 0.5, 2.5), "0-0.5 2.5-3 3-4");
    }

    void Test_OnFilled_Unaligned_OverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(Lift(timeline, 6.5, 9.5), [&] { timeline.CheckFixture(); });
    }

    void Test_OnPattern_Aligned_OverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(Lift(timeline, 3.0, 4.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnPattern_Unaligned_OverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 3.0);
        timeline.CheckEdit(Lift(timeline, 9.5, 11.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnPattern_Unaligned_OverHoleAndClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(Lift(timeline, 3.5, 4.5), "0-1 1-2 2-3 4.5-5 5-6 6-7");
    }

private:
    static IActionRef Lift(const TestTimeline& inTimeline, double inStart, double inEnd)
    {
        return inTimeline->CreateLiftAction(TickTime(inStart), TickTime(inEnd), TestTimeline::AllTracks());
    }
};

Ulvo::TestPtr SequenceLiftTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("lift");
    suite->AddTest("OnEmpty", &SequenceLiftTests::Test_OnEmpty);
    suite->AddTest("OnFilled_Aligned_OverEnd", &SequenceLiftTests::Test_OnFilled_Aligned_OverEnd);
    suite->AddTest("OnFilled_Aligned_OverClip", &SequenceLiftTests::Test_OnFilled_Aligned_OverClip);
    suite->AddTest("OnFilled_Aligned_OverClipAndEnd", &SequenceLiftTests::Test_OnFilled_Aligned_OverClipAndEnd);
    suite->AddTest("OnFilled_Unaligned_OverBigClip", &SequenceLiftTests::Test_OnFilled_Unaligned_OverBigClip);
    suite->AddTest("OnFilled_Unaligned_OverClips", &SequenceLiftTests::Test_OnFilled_Unaligned_OverClips);
    suite->AddTest("OnFilled_Unaligned_OverEnd", &SequenceLiftTests::Test_OnFilled_Unaligned_OverEnd);
    suite->AddTest("OnPattern_Aligned_OverHole", &SequenceLiftTests::Test_OnPattern_Aligned_OverHole);
    suite->AddTest("OnPattern_Unaligned_OverHole", &SequenceLiftTests::Test_OnPattern_Unaligned_OverHole);
    suite->AddTest("OnPattern_Unaligned_OverHoleAndClip", &SequenceLiftTests::Test_OnPattern_Unaligned_OverHoleAndClip);
    return suite;
}

Ulvo::TestPtr CreateSequenceLiftTestSuite() { return SequenceLiftTests::CreateSuite(); }

}
