/*
 * Cuts prepared timelines at one position per row and compares the clips that result.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// A clip under the position becomes two; at a cut or in a gap nothing happens.
Ulvo::TestPtr CreateSequenceRazorTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        double mPosition;
        std::string_view mResult;
        // The rows leave this out, so it takes its default where the row is built, and run hands
        // it on to the check. A field added after it needs a default too.
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        timeline.CheckEdit(timeline.Razor(inCase.mPosition), inCase.mResult, inCase.mRow);
    };
    // Position 1.5 splits 1-2 into 1-1.5 and 1.5-2. Position 3.5 falls between the trios, in the
    // gap from 3 to 4.
    return MakeSuite<Case>("razor",
                           {
                               Case("OnEmpty", Empty(qelmediatypes::kFrameRate_VideoNTSC), 2, "V0 A0:"),
                               Case("OnFilled_Aligned_OverClip", Filled(1, 2), 1, "0-1 1-2"),
                               Case("OnFilled_Aligned_OverEnd", Filled(1, 2), 2, "0-1 1-2"),
                               Case("OnFilled_Unaligned_OverClip", Filled(1, 2), 1.5, "0-1 1-1.5 1.5-2"),
                               Case("OnFilled_Unaligned_OverEnd", Filled(1, 2), 4.5, "0-1 1-2"),
                               Case("OnPattern_Unaligned_OverHole", Trios(1, 2), 3.5, "0-1 1-2 2-3 4-5 5-6 6-7"),
                           },
                           run);
}

}
