/*
 * Checks slipping with a table of cases that all go through one lambda. For each row the lambda
 * builds a timeline, selects clips by time and track, slips them and passes the outcome to
 * CheckEdit with the expected layout. A layout entry gives a clip's place, then its media range in
 * brackets.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// Selected clips that touch keep their place together; inside it their media moves, cuts and all.
Ulvo::TestPtr CreateSequenceSlipTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        Times mClips;
        double mOffset;
        std::string_view mResult;
        std::string_view mTracks = "V0 A0";
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        const ITrackItemSelectionRef clips = timeline.Select(inCase.mClips, inCase.mTracks);
        timeline.CheckEdit(timeline.Slip(clips, inCase.mOffset), inCase.mResult, inCase.mRow);
    };
    // A positive offset lowers the media points: 0.5 turns 1-2(1-2) into 1-2(0.5-1.5). In
    // Multiple_Mixed the unselected clip 3-4 parts two blocks, so each one slips within its own
    // edges.
    return MakeSuite<Case>(
        "slip",
        {
            Case("Single_Right", Trimmed(1, 3), {1}, 0.5, "0-1(1-2) 1-2(0.5-1.5) 2-3(1-2)"),
            Case("Single_Left", Trimmed(1, 3), {1}, -0.5, "0-1(1-2) 1-2(1.5-2.5) 2-3(1-2)"),
            Case("Double_Disjoint", Trimmed(1, 5), {1, 3}, 0.5, "0-1(1-2) 1-2(0.5-1.5) 2-3(1-2) 3-4(0.5-1.5) 4-5(1-2)"),
            Case("Double_Joint", Trimmed(1, 4), {1, 2}, 0.5, "0-1(1-2) 1-2.5(0.5-2) 2.5-3(1-1.5) 3-4(1-2)"),
            Case("Multiple_Joint", Trimmed(1, 5), {1, 2, 3}, -0.5,
                 "0-1(1-2) 1-1.5(1.5-2) 1.5-2.5(1-2) 2.5-4(1-2.5) 4-5(1-2)"),
            Case("Multiple_Mixed", Trimmed(1, 7), {1, 2, 4, 5}, 0.5,
                 "0-1(1-2) 1-2.5(0.5-2) 2.5-3(1-1.5) 3-4(1-2) 4-5.5(0.5-2) 5.5-6(1-1.5) 6-7(1-2)"),
            Case("Multiple_Tracks", Trimmed(2, 3), {1}, 0.5, "V0 V1: 0-1(1-2) 1-2(0.5-1.5) 2-3(1-2)", "V0 V1"),
        },
        run);
}

}
