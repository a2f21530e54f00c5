/*
 * Runs two suites of table rows, for slipping and for sliding selected clips, through one shared
 * case type and one shared check. MakeSuite gets the rows together with an instance of CheckShift,
 * whose template argument names the edit. The check builds the row's timeline, selects clips on
 * it, applies the edit and hands the outcome to CheckEdit with the expected layout. In that layout
 * 1-2(0.5-1.5) is a clip placed from 1 to 2 that plays its media from 0.5 to 1.5.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {
using namespace TestFixtures;

namespace {
// Rows fill the members by position, so their order matters; only the last two have defaults and
// may be left out.
struct ShiftCase {
    const char* mName;
    Fixture mFixture;
    Times mClips;
    double mOffset;
    std::string_view mResult;
    std::string_view mTracks = "V0 A0";
    Caller mRow = Caller::current();
};

template <auto Shift> void CheckShift(const ShiftCase& inCase)
{
    TestTimeline timeline = inCase.mFixture();
    const ITrackItemSelectionRef clips = timeline.Select(inCase.mClips, inCase.mTracks);
    // The brackets around timeline.*Shift are needed, since a call binds tighter than .* does.
    timeline.CheckEdit((timeline.*Shift)(clips, inCase.mOffset), inCase.mResult, inCase.mRow);
}
}

/// Selected clips that touch keep their place together; inside it their media moves, cuts and all.
Ulvo::TestPtr CreateSequenceSlipTestSuite()
{
    // In Double_Joint the block 1-3 keeps its outer edges while its cut goes from 2 to 2.5, so the
    // first clip starts at media 0.5 instead of 1.
    return MakeSuite<ShiftCase>(
        "slip",
        {
            ShiftCase("Single_Right", Trimmed(1, 3), {1}, 0.5, "0-1(1-2) 1-2(0.5-1.5) 2-3(1-2)"),
            ShiftCase("Single_Left", Trimmed(1, 3), {1}, -0.5, "0-1(1-2) 1-2(1.5-2.5) 2-3(1-2)"),
            ShiftCase("Double_Disjoint", Trimmed(1, 5), {1, 3}, 0.5,
                      "0-1(1-2) 1-2(0.5-1.5) 2-3(1-2) 3-4(0.5-1.5) 4-5(1-2)"),
            ShiftCase("Double_Joint", Trimmed(1, 4), {1, 2}, 0.5, "0-1(1-2) 1-2.5(0.5-2) 2.5-3(1-1.5) 3-4(1-2)"),
            ShiftCase("Multiple_Joint", Trimmed(1, 5), {1, 2, 3}, -0.5,
                      "0-1(1-2) 1-1.5(1.5-2) 1.5-2.5(1-2) 2.5-4(1-2.5) 4-5(1-2)"),
            ShiftCase("Multiple_Mixed", Trimmed(1, 7), {1, 2, 4, 5}, 0.5,
                      "0-1(1-2) 1-2.5(0.5-2) 2.5-3(1-1.5) 3-4(1-2) 4-5.5(0.5-2) 5.5-6(1-1.5) 6-7(1-2)"),
            ShiftCase("Multiple_Tracks", Trimmed(2, 3), {1}, 0.5, "V0 V1: 0-1(1-2) 1-2(0.5-1.5) 2-3(1-2)", "V0 V1"),
        },
        CheckShift<&TestTimeline::Slip>);
}

/// The selected clips move, and the clips or gaps beside them grow and shrink.
Ulvo::TestPtr CreateSequenceSlideTestSuite()
{
    // Slid clips keep their media points. In Multiple_Disjoint the unselected clip 3-4(1-2) lies
    // between two moving pairs: it gains 0.5 at its start and loses 0.5 at its end, which gives
    // 2.5-3.5(0.5-1.5).
    return MakeSuite<ShiftCase>(
        "slide",
        {
            ShiftCase("FirstClip", Trimmed(1, 1), {0}, 0.5, "0.5-1.5(1-2)"),
            ShiftCase("Single_Encased_ToLeft", Trimmed(1, 3), {1}, -0.5, "0-0.5(1-1.5) 0.5-1.5(1-2) 1.5-3(0.5-2)"),
            ShiftCase("Single_Encased_ToRight", Trimmed(1, 3), {1}, 0.5, "0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3(1.5-2)"),
            ShiftCase("Single_ButtedLeft_ToLeft", Without(Trimmed(1, 5), 2), {1}, -0.5,
                      "0-0.5(1-1.5) 0.5-1.5(1-2) 3-4(1-2) 4-5(1-2)"),
            ShiftCase("Single_ButtedLeft_ToRight", Without(Trimmed(1, 5), 2), {1}, 0.5,
                      "0-1.5(1-2.5) 1.5-2.5(1-2) 3-4(1-2) 4-5(1-2)"),
            ShiftCase("Single_ButtedRight_ToLeft", Without(Trimmed(1, 5), 2), {3}, -0.5,
                      "0-1(1-2) 1-2(1-2) 2.5-3.5(1-2) 3.5-5(0.5-2)"),
            ShiftCase("Single_ButtedRight_ToRight", Without(Trimmed(1, 5), 2), {3}, 0.5,
                      "0-1(1-2) 1-2(1-2) 3.5-4.5(1-2) 4.5-5(1.5-2)"),
            ShiftCase("Multiple_Joint", Trimmed(1, 5), {1, 2, 3}, 0.5,
                      "0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3.5(1-2) 3.5-4.5(1-2) 4.5-5(1.5-2)"),
            ShiftCase("Multiple_Disjoint", Trimmed(1, 6), {1, 2, 4, 5}, -0.5,
                      "0-0.5(1-1.5) 0.5-1.5(1-2) 1.5-2.5(1-2) 2.5-3.5(0.5-1.5) 3.5-4.5(1-2) 4.5-5.5(1-2)"),
            ShiftCase("Multiple_Tracks", Trimmed(2, 3), {1}, 0.5, "V0 V1: 0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3(1.5-2)",
                      "V0 V1"),
        },
        CheckShift<&TestTimeline::Slide>);
}

}
