/*
 * Rolls one edge of the selected clips by half a second in each row and compares places and media
 * ranges. The edge moves along the timeline while the media stays where it was, so a clip that
 * grows shows more of its media and its neighbour shows less.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// A cut moves between its two clips; of several selected clips only the outer edge.
Ulvo::TestPtr CreateSequenceRollTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        Times mClips;
        SequenceTrimType mSide;
        double mOffset;
        std::string_view mResult;
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        timeline.CheckEdit(timeline.Roll(timeline.Select(inCase.mClips), inCase.mSide, inCase.mOffset), inCase.mResult,
                           inCase.mRow);
    };
    // Head_Left_Butted moves the cut from 1 to 0.5: the left clip ends its media at 1.5 instead of
    // 2, and the right one starts at 0.5 instead of 1. Adding the clip at 2 to the selection
    // changes nothing, since the head of the first clip is the one that rolls; for a tail it is
    // that of the last clip. Beside a hole only one clip changes.
    return MakeSuite<Case>(
        "roll",
        {
            Case("FirstClip", Trimmed(1, 3), {0}, kHead, 0.5, "0.5-1(1.5-2) 1-2(1-2) 2-3(1-2)"),
            Case("Head_Left_Butted", Trimmed(1, 3), {1}, kHead, -0.5, "0-0.5(1-1.5) 0.5-2(0.5-2) 2-3(1-2)"),
            Case("Head_Left_Multiple", Trimmed(1, 3), {1, 2}, kHead, -0.5, "0-0.5(1-1.5) 0.5-2(0.5-2) 2-3(1-2)"),
            Case("Head_Left_WithHole", With(Trimmed(1, 2), 3), {3}, kHead, -0.5, "0-1(1-2) 1-2(1-2) 2.5-4(0.5-2)"),
            Case("Head_Right_Butted", Trimmed(1, 3), {1}, kHead, 0.5, "0-1.5(1-2.5) 1.5-2(1.5-2) 2-3(1-2)"),
            Case("Head_Right_Multiple", Trimmed(1, 3), {1, 2}, kHead, 0.5, "0-1.5(1-2.5) 1.5-2(1.5-2) 2-3(1-2)"),
            Case("Head_Right_WithHole", With(Trimmed(1, 2), 3), {3}, kHead, 0.5, "0-1(1-2) 1-2(1-2) 3.5-4(1.5-2)"),
            Case("Tail_Left_Butted", Trimmed(1, 3), {1}, kTail, -0.5, "0-1(1-2) 1-1.5(1-1.5) 1.5-3(0.5-2)"),
            Case("Tail_Left_Multiple", Trimmed(1, 3), {0, 1}, kTail, -0.5, "0-1(1-2) 1-1.5(1-1.5) 1.5-3(0.5-2)"),
            Case("Tail_Left_WithHole", Trimmed(1, 3), {2}, kTail, -0.5, "0-1(1-2) 1-2(1-2) 2-2.5(1-1.5)"),
            Case("Tail_Right_Butted", Trimmed(1, 3), {1}, kTail, 0.5, "0-1(1-2) 1-2.5(1-2.5) 2.5-3(1.5-2)"),
            Case("Tail_Right_Multiple", Trimmed(1, 3), {0, 1}, kTail, 0.5, "0-1(1-2) 1-2.5(1-2.5) 2.5-3(1.5-2)"),
            Case("Tail_Right_WithHole", Trimmed(1, 3), {2}, kTail, 0.5, "0-1(1-2) 1-2(1-2) 2-3.5(1-2.5)"),
        },
        run);
}

}
