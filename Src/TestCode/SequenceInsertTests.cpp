#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// What lies under the start of the new clips is cut there, and all behind it moves on by their length.
/// The pattern is 0-1 1-2 2-3 4-5 5-6 6-7.
class SequenceInsertTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_SingleAVClip_OnEmpty(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Empty();
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 1.0), "1-2");
    }

    void Test_SingleAVClip_OnFilled_Aligned(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 1.0), "0-1 1-2 2-3 3-4");
    }

    void Test_SingleAVClip_OnFilled_Unaligned(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 0.5), "0-0.5 0.5-1.5 1.5-2 2-3");
    }

    void Test_SingleAVClip_OnPattern_AlignedOverClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 1.0), "0-1 1-2 2-3 3-4 5-6 6-7 7-8");
    }

    void Test_SingleAVClip_OnPattern_AlignedOverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 3.0), "0-1 1-2 2-3 3-4 5-6 6-7 7-8");
    }

    void Test_SingleAVClip_OnPattern_AlignedOverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 7.0), "0-1 1-2 2-3 4-5 5-6 6-7 7-8");
    }

    void Test_SingleAVClip_OnPattern_UnalignedOverClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 1.5),
                           "0-1 1-1.5 1.5-2.5 2.5-3 3-4 5-6 6-7 7-8");
    }

    void Test_SingleAVClip_OnPattern_UnalignedOverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 3.5), "0-1 1-2 2-3 3.5-4.5 5-6 6-7 7-8");
    }

    void Test_SingleAVClip_OnPattern_UnalignedOverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(1, 1.0), 9.5), "0-1 1-2 2-3 4-5 5-6 6-7 9.5-10.5");
    }

    void Test_MultipleAVClip_OnEmpty(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Empty();
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(3, 1.0), 1.0), "1-2 2-3 3-4");
    }

    void Test_MultipleAVClip_OnFilled_UnalignedOverClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(3, 1.0), 0.5),
                           "0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 3.5-4 4-5");
    }

    void Test_MultipleAVClip_OnFilled_UnalignedOverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Insert(TestTimeline::NewClips(3, 1.0), 4.5), "0-1 1-2 4.5-5.5 5.5-6.5 6.5-7.5");
    }
};

Ulvo::TestPtr SequenceInsertTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("insert");
    suite->AddTest("SingleAVClip_OnEmpty", &SequenceInsertTests::Test_SingleAVClip_OnEmpty);
    suite->AddTest("SingleAVClip_OnFilled_Aligned", &SequenceInsertTests::Test_SingleAVClip_OnFilled_Aligned);
    suite->AddTest("SingleAVClip_OnFilled_Unaligned", &SequenceInsertTests::Test_SingleAVClip_OnFilled_Unaligned);
    suite->AddTest("SingleAVClip_OnPattern_AlignedOverClip",
                   &SequenceInsertTests::Test_SingleAVClip_OnPattern_AlignedOverClip);
    suite->AddTest("SingleAVClip_OnPattern_AlignedOverHole",
                   &SequenceInsertTests::Test_SingleAVClip_OnPattern_AlignedOverHole);
    suite->AddTest("SingleAVClip_OnPattern_AlignedOverEnd",
                   &SequenceInsertTests::Test_SingleAVClip_OnPattern_AlignedOverEnd);
    suite->AddTest("SingleAVClip_OnPattern_UnalignedOverClip",
                   &SequenceInsertTests::Test_SingleAVClip_OnPattern_UnalignedOverClip);
    suite->AddTest("SingleAVClip_OnPattern_UnalignedOverHole",
                   &SequenceInsertTests::Test_SingleAVClip_OnPattern_UnalignedOverHole);
    suite->AddTest("SingleAVClip_OnPattern_UnalignedOverEnd",
                   &SequenceInsertTests::Test_SingleAVClip_OnPattern_UnalignedOverEnd);
    suite->AddTest("MultipleAVClip_OnEmpty", &SequenceInsertTests::Test_MultipleAVClip_OnEmpty);
    suite->AddTest("MultipleAVClip_OnFilled_UnalignedOverClip",
                   &SequenceInsertTests::Test_MultipleAVClip_OnFilled_UnalignedOverClip);
    suite->AddTest("MultipleAVClip_OnFilled_UnalignedOverEnd",
                   &SequenceInsertTests::Test_MultipleAVClip_OnFilled_UnalignedOverEnd);
    return suite;
}

Ulvo::TestPtr CreateSequenceInsertTestSuite() { return SequenceInsertTests::CreateSuite(); }

}
