#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// New clips take the room that they need, and nothing moves. The pattern is 0-1 1-2 2-3 4-5 5-6 6-7.
class SequenceOverwriteTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_SingleAVClip_OnEmpty(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Empty();
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 1.0), "1-2");
    }

    void Test_SingleAVClip_OnFilled_Snapped(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 0.0), "0-1 1-2");
    }

    void Test_SingleAVClip_OnFilled_Unsnapped(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 0.5), "0-0.5 0.5-1.5 1.5-2");
    }

    void Test_SingleAVClip_OnFilled_BigClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 2.0), 0.5), "0-0.5 0.5-2.5 2.5-3");
    }

    void Test_SingleAVClip_OnPattern_SnappedOverClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 2.0), "0-1 1-2 2-3 4-5 5-6 6-7");
    }

    void Test_SingleAVClip_OnPattern_SnappedOverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 3.0), "0-1 1-2 2-3 3-4 4-5 5-6 6-7");
    }

    void Test_SingleAVClip_OnPattern_SnappedOverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 7.0), "0-1 1-2 2-3 4-5 5-6 6-7 7-8");
    }

    void Test_SingleAVClip_OnPattern_UnsnappedOverClipAndHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 2.5),
                           "0-1 1-2 2-2.5 2.5-3.5 4-5 5-6 6-7");
    }

    void Test_SingleAVClip_OnPattern_UnsnappedOverHoleAndClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 3.5),
                           "0-1 1-2 2-3 3.5-4.5 4.5-5 5-6 6-7");
    }

    void Test_SingleAVClip_OnPattern_UnsnappedBigClipOverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 2.0), 2.5),
                           "0-1 1-2 2-2.5 2.5-4.5 4.5-5 5-6 6-7");
    }

    void Test_SingleAVClip_OnPattern_UnsnappedOverClipAndEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 6.5),
                           "0-1 1-2 2-3 4-5 5-6 6-6.5 6.5-7.5");
    }

    void Test_SingleAVClip_OnPattern_UnsnappedOverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 9.5), "0-1 1-2 2-3 4-5 5-6 6-7 9.5-10.5");
    }

    void Test_MultipleAVClip_OnEmpty(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Empty();
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 1.0), "1-2 2-3 3-4");
    }

    void Test_MultipleAVClip_OnFilled_SnappedOverClips(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 5, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 1.0), "0-1 1-2 2-3 3-4 4-5");
    }

    void Test_MultipleAVClip_OnFilled_SnappedOverClipsAndEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 4, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 2.0), "0-1 1-2 2-3 3-4 4-5");
    }

    void Test_MultipleAVClip_OnFilled_UnsnappedOverClips(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 5, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 1.5),
                           "0-1 1-1.5 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5");
    }

    void Test_MultipleAVClip_OnFilled_UnsnappedOverClipsAndEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 1.5),
                           "0-1 1-1.5 1.5-2.5 2.5-3.5 3.5-4.5");
    }

    void Test_MultipleAVClip_OnPattern_SnappedOverClipsAndHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 2.0), "0-1 1-2 2-3 3-4 4-5 5-6 6-7");
    }

    void Test_MultipleAVClip_OnPattern_SnappedOverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 7.0),
                           "0-1 1-2 2-3 4-5 5-6 6-7 7-8 8-9 9-10");
    }

    void Test_MultipleAVClip_OnPattern_UnsnappedOverClipsAndHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 0.5),
                           "0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 4-5 5-6 6-7");
    }

    void Test_MultipleAVClip_OnPattern_UnsnappedOverHoleAndClips(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 3.5),
                           "0-1 1-2 2-3 3.5-4.5 4.5-5.5 5.5-6.5 6.5-7");
    }

    void Test_MultipleAVClip_OnPattern_UnsnappedOverClipsAndEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 5.5),
                           "0-1 1-2 2-3 4-5 5-5.5 5.5-6.5 6.5-7.5 7.5-8.5");
    }

    void Test_MultipleAVClip_OnPattern_UnsnappedOverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        timeline.CheckEdit(timeline.Overwrite(TestTimeline::NewClips(3, 1.0), 10.5),
                           "0-1 1-2 2-3 4-5 5-6 6-7 10.5-11.5 11.5-12.5 12.5-13.5");
    }
};

Ulvo::TestPtr SequenceOverwriteTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("overwrite");
    suite->AddTest("SingleAVClip_OnEmpty", &SequenceOverwriteTests::Test_SingleAVClip_OnEmpty);
    suite->AddTest("SingleAVClip_OnFilled_Snapped", &SequenceOverwriteTests::Test_SingleAVClip_OnFilled_Snapped);
    suite->AddTest("SingleAVClip_OnFilled_Unsnapped", &SequenceOverwriteTests::Test_SingleAVClip_OnFilled_Unsnapped);
    suite->AddTest("SingleAVClip_OnFilled_BigClip", &SequenceOverwriteTests::Test_SingleAVClip_OnFilled_BigClip);
    suite->AddTest("SingleAVClip_OnPattern_SnappedOverClip",
                   &SequenceOverwriteTests::Test_SingleAVClip_OnPattern_SnappedOverClip);
    suite->AddTest("SingleAVClip_OnPattern_SnappedOverHole",
                   &SequenceOverwriteTests::Test_SingleAVClip_OnPattern_SnappedOverHole);
    suite->AddTest("SingleAVClip_OnPattern_SnappedOverEnd",
                   &SequenceOverwriteTests::Test_SingleAVClip_OnPattern_SnappedOverEnd);
    suite->AddTest("SingleAVClip_OnPattern_UnsnappedOverClipAndHole",
                   &SequenceOverwriteTests::Test_SingleAVClip_OnPattern_UnsnappedOverClipAndHole);
    suite->AddTest("SingleAVClip_OnPattern_UnsnappedOverHoleAndClip",
                   &SequenceOverwriteTests::Test_SingleAVClip_OnPattern_UnsnappedOverHoleAndClip);
    suite->AddTest("SingleAVClip_OnPattern_UnsnappedBigClipOverHole",
                   &SequenceOverwriteTests::Test_SingleAVClip_OnPattern_UnsnappedBigClipOverHole);
    suite->AddTest("SingleAVClip_OnPattern_UnsnappedOverClipAndEnd",
                   &SequenceOverwriteTests::Test_SingleAVClip_OnPattern_UnsnappedOverClipAndEnd);
    suite->AddTest("SingleAVClip_OnPattern_UnsnappedOverEnd",
                   &SequenceOverwriteTests::Test_SingleAVClip_OnPattern_UnsnappedOverEnd);
    suite->AddTest("MultipleAVClip_OnEmpty", &SequenceOverwriteTests::Test_MultipleAVClip_OnEmpty);
    suite->AddTest("MultipleAVClip_OnFilled_SnappedOverClips",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnFilled_SnappedOverClips);
    suite->AddTest("MultipleAVClip_OnFilled_SnappedOverClipsAndEnd",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnFilled_SnappedOverClipsAndEnd);
    suite->AddTest("MultipleAVClip_OnFilled_UnsnappedOverClips",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnFilled_UnsnappedOverClips);
    suite->AddTest("MultipleAVClip_OnFilled_UnsnappedOverClipsAndEnd",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnFilled_UnsnappedOverClipsAndEnd);
    suite->AddTest("MultipleAVClip_OnPattern_SnappedOverClipsAndHole",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnPattern_SnappedOverClipsAndHole);
    suite->AddTest("MultipleAVClip_OnPattern_SnappedOverEnd",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnPattern_SnappedOverEnd);
    suite->AddTest("MultipleAVClip_OnPattern_UnsnappedOverClipsAndHole",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnPattern_UnsnappedOverClipsAndHole);
    suite->AddTest("MultipleAVClip_OnPattern_UnsnappedOverHoleAndClips",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnPattern_UnsnappedOverHoleAndClips);
    suite->AddTest("MultipleAVClip_OnPattern_UnsnappedOverClipsAndEnd",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnPattern_UnsnappedOverClipsAndEnd);
    suite->AddTest("MultipleAVClip_OnPattern_UnsnappedOverEnd",
                   &SequenceOverwriteTests::Test_MultipleAVClip_OnPattern_UnsnappedOverEnd);
    return suite;
}

Ulvo::TestPtr CreateSequenceOverwriteTestSuite() { return SequenceOverwriteTests::CreateSuite(); }

}
