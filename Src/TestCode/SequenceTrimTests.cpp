/*
 * Trims the middle one of three joined clips at its head or tail and checks that its neighbours
 * stay where they are, which leaves a gap.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// Without a ripple only the trimmed edge moves.
Ulvo::TestPtr CreateSequenceTrimTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        SequenceTrimType mSide;
        double mOffset;
        std::string_view mResult;
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        // Time 1.0 picks the clip 1-2 on V0 and A0. The offset is signed: 0.5 at the head gives
        // 1.5-2, and -0.5 at the tail gives 1-1.5.
        timeline.CheckEdit(timeline.Trim(timeline.Select({1.0}), inCase.mSide, inCase.mOffset), inCase.mResult,
                           inCase.mRow);
    };
    return MakeSuite<Case>("trim",
                           {
                               Case("HeadTrim_Single_ToRight", Filled(1, 3), kHead, 0.5, "0-1 1.5-2 2-3"),
                               Case("TailTrim_Single_ToLeft", Filled(1, 3), kTail, -0.5, "0-1 1-1.5 2-3"),
                           },
                           run);
}

}
