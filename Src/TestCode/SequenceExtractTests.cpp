/*
 * Checks extract with one test method per case, on empty, filled and patterned timelines. A method
 * builds its TestTimeline, gets the action from the Extract helper and passes it to CheckEdit with
 * the expected outcome. That outcome is a layout string where clips change, or a lambda calling
 * CheckFixture where the timeline must stay as it was built. CreateSuite ties the methods to their
 * test names.
 */
#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A range leaves all tracks, and what follows moves back by its length.
class SequenceExtractTests : public SequenceTestUtils {
public:
    // Defined below the class, where the list of names and method pointers is kept; a new test
    // method runs only once it is added there.
    static Ulvo::TestPtr CreateSuite();

    void Test_OnEmpty(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Empty(1, qelmediatypes::kFrameRate_VideoNTSC);
        // The lambda holds the timeline by reference, so it looks at the state at the time
        // CheckEdit calls it, not at the state when it was written.
        timeline.CheckEdit(Extract(timeline, 2.0, 4.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnFilled_Aligned_OverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        // The range starts exactly where the last clip ends, at 3. Touching that edge must neither
        // cut nor move the clip 2-3.
        timeline.CheckEdit(Extract(timeline, 3.0, 4.0), [&] { timeline.CheckFixture(); });
    }

    void Test_OnFilled_Aligned_OverClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        // The clip 1-2 goes as a whole and 2-3 moves back by 1 into its place, which leaves two
        // clips.
        timeline.CheckEdit(Extract(timeline, 1.0, 2.0), "0-1 1-2");
    }

    void Test_OnFilled_Aligned_OverClipAndEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 4, 1.0);
        // The range runs past the end of the last clip at 4. The clips 2-3 and 3-4 go, and there
        // is nothing behind them to move.
        timeline.CheckEdit(Extract(timeline, 2.0, 6.5), "0-1 1-2");
    }

    void Test_OnFilled_Unaligned_OverBigClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 3.0);
        // Both ends of the range fall within the clip 0-3, which leaves two pieces, 0-0.5 and
        // 2.5-3. The second moves back by 2 to 0.5-1, and 3-6 becomes 1-4.
        timeline.CheckEdit(Extract(timeline, 0.5, 2.5), "0-0.5 0.5-1 1-4");
    }

    void Test_OnFilled_Unaligned_OverClips(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 4, 1.0);
        // Here the ends fall in different clips: 0-1 keeps its first half, 1-2 goes, 2-3 keeps its
        // second half, which moves to 0.5-1, and 3-4 moves to 1-2.
        timeline.CheckEdit(Extract(timeline, 0.5, 2.5), "0-0.5 0.5-1 1-2");
    }

    void Test_OnFilled_Unaligned_OverEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        // The whole range lies behind the last clip, which ends at 3, so the edit has nothing to
        // take out.
        timeline.CheckEdit(Extract(timeline, 6.5, 9.5), [&] { timeline.CheckFixture(); });
    }

    void Test_OnPattern_Aligned_OverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        // The range is exactly the hole between the two trios. No clip is lost, but the second
        // trio moves from 4-7 to 3-6 and closes up with the first.
        timeline.CheckEdit(Extract(timeline, 3.0, 4.0), "0-1 1-2 2-3 3-4 4-5 5-6");
    }

    void Test_OnPattern_Unaligned_OverHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 3.0);
        // The hole is 9-12 and loses 1.5 of its length, so the second trio starts at 12 - 1.5 =
        // 10.5.
        timeline.CheckEdit(Extract(timeline, 9.5, 11.0), "0-3 3-6 6-9 10.5-13.5 13.5-16.5 16.5-19.5");
    }

    void Test_OnPattern_Unaligned_OverHoleAndClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 1.0);
        // The range takes the second half of the hole and the first half of the clip 4-5. What is
        // left of that clip, 4.5-5, moves back by 1 to 3.5-4.
        timeline.CheckEdit(Extract(timeline, 3.5, 4.5), "0-1 1-2 2-3 3.5-4 4-5 5-6");
    }

private:
    // Only creates the action; the timeline is unchanged until CheckEdit gets to run it.
    static IActionRef Extract(const TestTimeline& inTimeline, double inStart, double inEnd)
    {
        return inTimeline->CreateExtractAction(TickTime(inStart), TickTime(inEnd), TestTimeline::AllTracks());
    }
};

Ulvo::TestPtr SequenceExtractTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("extract");
    suite->AddTest("OnEmpty", &SequenceExtractTests::Test_OnEmpty);
    suite->AddTest("OnFilled_Aligned_OverEnd", &SequenceExtractTests::Test_OnFilled_Aligned_OverEnd);
    suite->AddTest("OnFilled_Aligned_OverClip", &SequenceExtractTests::Test_OnFilled_Aligned_OverClip);
    suite->AddTest("OnFilled_Aligned_OverClipAndEnd", &SequenceExtractTests::Test_OnFilled_Aligned_OverClipAndEnd);
    suite->AddTest("OnFilled_Unaligned_OverBigClip", &SequenceExtractTests::Test_OnFilled_Unaligned_OverBigClip);
    suite->AddTest("OnFilled_Unaligned_OverClips", &SequenceExtractTests::Test_OnFilled_Unaligned_OverClips);
    suite->AddTest("OnFilled_Unaligned_OverEnd", &SequenceExtractTests::Test_OnFilled_Unaligned_OverEnd);
    suite->AddTest("OnPattern_Aligned_OverHole", &SequenceExtractTests::Test_OnPattern_Aligned_OverHole);
    suite->AddTest("OnPattern_Unaligned_OverHole", &SequenceExtractTests::Test_OnPattern_Unaligned_OverHole);
    suite->AddTest("OnPattern_Unaligned_OverHoleAndClip",
                   &SequenceExtractTests::Test_OnPattern_Unaligned_OverHoleAndClip);
    return suite;
}

Ulvo::TestPtr CreateSequenceExtractTestSuite() { return SequenceExtractTests::CreateSuite(); }

}
