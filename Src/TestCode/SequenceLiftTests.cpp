/*
 * Lifts a time range from all tracks in ten cases. A row gives the fixture, the range and the
 * layout expected; the run lambda builds the timeline, creates the lift action and has CheckEdit
 * compare the outcome.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// A range of all tracks is emptied, and nothing moves.
Ulvo::TestPtr CreateSequenceLiftTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        double mStart, mEnd;
        std::string_view mResult;
        // Set where the row is written, so that CheckEdit is given the place of the row and not
        // that of the shared lambda.
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        const IActionRef action =
            timeline->CreateLiftAction(TickTime(inCase.mStart), TickTime(inCase.mEnd), TestTimeline::AllTracks());
        timeline.CheckEdit(action, inCase.mResult, inCase.mRow);
    };
    // With 3.5-4.5 lifted from the pattern, the clip 4-5 loses its first half and its rest stays
    // at 4.5-5, with 5-6 and 6-7 untouched. Ranges may run past the last clip: 2-6.5 on four clips
    // just takes 2-3 and 3-4.
    return MakeSuite<Case>(
        "lift",
        {
            Case("OnEmpty", Empty(qelmediatypes::kFrameRate_VideoNTSC), 2, 4, "V0 A0:"),
            Case("OnFilled_Aligned_OverEnd", Filled(1, 3), 3, 4, "0-1 1-2 2-3"),
            Case("OnFilled_Aligned_OverClip", Filled(1, 3), 1, 2, "0-1 2-3"),
            Case("OnFilled_Aligned_OverClipAndEnd", Filled(1, 4), 2, 6.5, "0-1 1-2"),
            Case("OnFilled_Unaligned_OverBigClip", Filled(1, 2, 3), 0.5, 2.5, "0-0.5 2.5-3 3-6"),
            Case("OnFilled_Unaligned_OverClips", Filled(1, 4), 0.5, 2.5, "0-0.5 2.5-3 3-4"),
            Case("OnFilled_Unaligned_OverEnd", Filled(1, 3), 6.5, 9.5, "0-1 1-2 2-3"),
            Case("OnPattern_Aligned_OverHole", Trios(1, 2), 3, 4, "0-1 1-2 2-3 4-5 5-6 6-7"),
            Case("OnPattern_Unaligned_OverHole", Trios(1, 2, 3), 9.5, 11, "0-3 3-6 6-9 12-15 15-18 18-21"),
            Case("OnPattern_Unaligned_OverHoleAndClip", Trios(1, 2), 3.5, 4.5, "0-1 1-2 2-3 4.5-5 5-6 6-7"),
        },
        run);
}

}
