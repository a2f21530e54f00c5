/*
 * Runs lift and extract over the same ten fixtures and time ranges, so the two result tables can
 * be read side by side. A row is a CutCase; MakeSuite gets the rows together with CheckCut, which
 * builds the timeline, creates the action through the member function given as template argument,
 * and leaves running and comparing to CheckEdit.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {
using namespace TestFixtures;

namespace {
// One row of a table. The fixture is a callable, not a finished timeline, so nothing is built
// until the case runs.
struct CutCase {
    const char* mName;
    Fixture mFixture;
    double mStart, mEnd;
    std::string_view mResult;
    // Filled in by default where the row is written and handed on to CheckEdit, so a check can
    // name the row instead of the shared code in CheckCut. It stays last so that rows can leave it
    // out.
    Caller mRow = Caller::current();
};

using CutFactory = IActionRef (ISequenceEditor::*)(const TickTime&, const TickTime&, const TrackFlagList&);

// The edit is a template argument, so each instance is a plain function of one case, which is the
// form MakeSuite is given.
template <CutFactory Create> void CheckCut(const CutCase& inCase)
{
    TestTimeline timeline = inCase.mFixture();
    // The arrow operator is called by name because ->* does not go through an overloaded -> on its
    // own.
    const IActionRef action =
        (timeline.operator->()->*Create)(TickTime(inCase.mStart), TickTime(inCase.mEnd), TestTimeline::AllTracks());
    timeline.CheckEdit(action, inCase.mResult, inCase.mRow);
}
}

/// A range of all tracks is emptied, and nothing moves.
Ulvo::TestPtr CreateSequenceLiftTestSuite()
{
    // For OverBigClip the clips are 0-3 and 3-6. Lifting 0.5-2.5 leaves 0-0.5 and 2.5-3 of the
    // first clip, and 3-6 stays where it was.
    return MakeSuite<CutCase>(
        "lift",
        {
            CutCase("OnEmpty", Empty(qelmediatypes::kFrameRate_VideoNTSC), 2, 4, "V0 A0:"),
            CutCase("OnFilled_Aligned_OverEnd", Filled(1, 3), 3, 4, "0-1 1-2 2-3"),
            CutCase("OnFilled_Aligned_OverClip", Filled(1, 3), 1, 2, "0-1 2-3"),
            CutCase("OnFilled_Aligned_OverClipAndEnd", Filled(1, 4), 2, 6.5, "0-1 1-2"),
            CutCase("OnFilled_Unaligned_OverBigClip", Filled(1, 2, 3), 0.5, 2.5, "0-0.5 2.5-3 3-6"),
            CutCase("OnFilled_Unaligned_OverClips", Filled(1, 4), 0.5, 2.5, "0-0.5 2.5-3 3-4"),
            CutCase("OnFilled_Unaligned_OverEnd", Filled(1, 3), 6.5, 9.5, "0-1 1-2 2-3"),
            CutCase("OnPattern_Aligned_OverHole", Trios(1, 2), 3, 4, "0-1 1-2 2-3 4-5 5-6 6-7"),
            CutCase("OnPattern_Unaligned_OverHole", Trios(1, 2, 3), 9.5, 11, "0-3 3-6 6-9 12-15 15-18 18-21"),
            CutCase("OnPattern_Unaligned_OverHoleAndClip", Trios(1, 2), 3.5, 4.5, "0-1 1-2 2-3 4.5-5 5-6 6-7"),
        },
        CheckCut<&ISequenceEditor::CreateLiftAction>);
}

/// A range leaves all tracks, and what follows moves back by its length.
Ulvo::TestPtr CreateSequenceExtractTestSuite()
{
    // The same range in OverBigClip is 2 long, so here 2.5-3 moves to 0.5-1 and 3-6 to 1-4. A hole
    // shrinks likewise: taking 9.5-11 out of the hole 9-12 moves the clip 12-15 back by 1.5 to
    // 10.5-13.5.
    return MakeSuite<CutCase>(
        "extract",
        {
            CutCase("OnEmpty", Empty(qelmediatypes::kFrameRate_VideoNTSC), 2, 4, "V0 A0:"),
            CutCase("OnFilled_Aligned_OverEnd", Filled(1, 3), 3, 4, "0-1 1-2 2-3"),
            CutCase("OnFilled_Aligned_OverClip", Filled(1, 3), 1, 2, "0-1 1-2"),
            CutCase("OnFilled_Aligned_OverClipAndEnd", Filled(1, 4), 2, 6.5, "0-1 1-2"),
            CutCase("OnFilled_Unaligned_OverBigClip", Filled(1, 2, 3), 0.5, 2.5, "0-0.5 0.5-1 1-4"),
            CutCase("OnFilled_Unaligned_OverClips", Filled(1, 4), 0.5, 2.5, "0-0.5 0.5-1 1-2"),
            CutCase("OnFilled_Unaligned_OverEnd", Filled(1, 3), 6.5, 9.5, "0-1 1-2 2-3"),
            CutCase("OnPattern_Aligned_OverHole", Trios(1, 2), 3, 4, "0-1 1-2 2-3 3-4 4-5 5-6"),
            CutCase("OnPattern_Unaligned_OverHole", Trios(1, 2, 3), 9.5, 11,
                    "0-3 3-6 6-9 10.5-13.5 13.5-16.5 16.5-19.5"),
            CutCase("OnPattern_Unaligned_OverHoleAndClip", Trios(1, 2), 3.5, 4.5, "0-1 1-2 2-3 3.5-4 4-5 5-6"),
        },
        CheckCut<&ISequenceEditor::CreateExtractAction>);
}

}
