#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// Without a ripple only the trimmed edge moves.
class SequenceTrimTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_HeadTrim_Single_ToRight(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(TrimSecondClip(timeline, kSequenceTrimType_Head, 0.5), "0-1 1.5-2 2-3");
    }

    void Test_TailTrim_Single_ToLeft(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(TrimSecondClip(timeline, kSequenceTrimType_Tail, -0.5), "0-1 1-1.5 2-3");
    }

private:
    static IActionRef TrimSecondClip(const TestTimeline& inTimeline, SequenceTrimType inSide, double inOffset)
    {
        return inTimeline->CreateTrimItemsAction(inTimeline.Select({1.0}), inSide, TickTime(inOffset),
                                                 /*inRipple=*/false,
                                                 /*inFillGaps=*/false, /*inCarryNextItem=*/true,
                                                 /*inNoTailRipple=*/false, /*inRateStretch=*/false, kMediaType_Video);
    }
};

Ulvo::TestPtr SequenceTrimTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("trim");
    suite->AddTest("HeadTrim_Single_ToRight", &SequenceTrimTests::Test_HeadTrim_Single_ToRight);
    suite->AddTest("TailTrim_Single_ToLeft", &SequenceTrimTests::Test_TailTrim_Single_ToLeft);
    return suite;
}

Ulvo::TestPtr CreateSequenceTrimTestSuite() { return SequenceTrimTests::CreateSuite(); }

}
