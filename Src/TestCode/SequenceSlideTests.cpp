/*
 * Slides the selected clips of each row by half a second and compares places and media ranges. The
 * selected clips keep their media and length, and their outer neighbours take up the difference at
 * the edge that touches them.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// The selected clips move, and the clips or gaps beside them grow and shrink.
Ulvo::TestPtr CreateSequenceSlideTestSuite()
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
        // Selects on the tracks of the row, since the last one slides clips on two video tracks.
        const ITrackItemSelectionRef clips = timeline.Select(inCase.mClips, inCase.mTracks);
        timeline.CheckEdit(timeline.Slide(clips, inCase.mOffset), inCase.mResult, inCase.mRow);
    };
    // In Single_Encased_ToLeft the clip before ends at 0.5 instead of 1, and the one after starts
    // its media at 0.5 instead of 1. Beside a gap only the gap changes on that side. In
    // Multiple_Disjoint the clip at 3 lies between two moving runs: it grows at its head and
    // shrinks at its tail, so it keeps its length and shows media 0.5-1.5.
    return MakeSuite<Case>(
        "slide",
        {
            Case("FirstClip", Trimmed(1, 1), {0}, 0.5, "0.5-1.5(1-2)"),
            Case("Single_Encased_ToLeft", Trimmed(1, 3), {1}, -0.5, "0-0.5(1-1.5) 0.5-1.5(1-2) 1.5-3(0.5-2)"),
            Case("Single_Encased_ToRight", Trimmed(1, 3), {1}, 0.5, "0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3(1.5-2)"),
            Case("Single_ButtedLeft_ToLeft", Without(Trimmed(1, 5), 2), {1}, -0.5,
                 "0-0.5(1-1.5) 0.5-1.5(1-2) 3-4(1-2) 4-5(1-2)"),
            Case("Single_ButtedLeft_ToRight", Without(Trimmed(1, 5), 2), {1}, 0.5,
                 "0-1.5(1-2.5) 1.5-2.5(1-2) 3-4(1-2) 4-5(1-2)"),
            Case("Single_ButtedRight_ToLeft", Without(Trimmed(1, 5), 2), {3}, -0.5,
                 "0-1(1-2) 1-2(1-2) 2.5-3.5(1-2) 3.5-5(0.5-2)"),
            Case("Single_ButtedRight_ToRight", Without(Trimmed(1, 5), 2), {3}, 0.5,
                 "0-1(1-2) 1-2(1-2) 3.5-4.5(1-2) 4.5-5(1.5-2)"),
            Case("Multiple_Joint", Trimmed(1, 5), {1, 2, 3}, 0.5,
                 "0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3.5(1-2) 3.5-4.5(1-2) 4.5-5(1.5-2)"),
            Case("Multiple_Disjoint", Trimmed(1, 6), {1, 2, 4, 5}, -0.5,
                 "0-0.5(1-1.5) 0.5-1.5(1-2) 1.5-2.5(1-2) 2.5-3.5(0.5-1.5) 3.5-4.5(1-2) 4.5-5.5(1-2)"),
            Case("Multiple_Tracks", Trimmed(2, 3), {1}, 0.5, "V0 V1: 0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3(1.5-2)", "V0 V1"),
        },
        run);
}

}
