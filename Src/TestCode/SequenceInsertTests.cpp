/*
 * Inserts one or three new clips into empty, filled and patterned timelines and compares the
 * tracks that result. For a row, the run lambda builds the timeline and the clips, inserts them at
 * mOffset, and then checks that the timeline holds those very clips.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// What lies under the start of the new clips is cut there, and all behind it moves on by their length.
/// The pattern is 0-1 1-2 2-3 4-5 5-6 6-7.
Ulvo::TestPtr CreateSequenceInsertTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        UInt32 mNewClips;
        double mOffset;
        std::string_view mResult;
        // The rows leave this out, so their new clips last 1.0 each; three of them push what
        // follows on by 3.
        double mDuration = 1.0;
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        const ITrackItemSelectionRef clips = TestTimeline::NewClips(inCase.mNewClips, inCase.mDuration);
        timeline.CheckEdit(timeline.Insert(clips, inCase.mOffset), inCase.mResult, inCase.mRow);
        // The layout text alone cannot tell a new clip from an old one: "0-1 1-2 2-3 3-4" reads
        // the same wherever the new clip went. This must come after CheckEdit, which puts the
        // clips in.
        timeline.CheckHolds(clips, inCase.mRow);
    };
    // Inserting at 0.5 into 0-1 1-2 cuts the first clip, puts the new one at 0.5-1.5, and moves
    // the rest to 1.5-2 and 2-3. In the pattern, 3.5 falls in the hole, so nothing is cut, and 4-5
    // moves to 5-6. An offset of 9.5 lies behind the last clip, and the gap before the new clip
    // stays.
    return MakeSuite<Case>(
        "insert",
        {
            Case("SingleAVClip_OnEmpty", Empty(), 1, 1, "1-2"),
            Case("SingleAVClip_OnFilled_Aligned", Filled(1, 3), 1, 1, "0-1 1-2 2-3 3-4"),
            Case("SingleAVClip_OnFilled_Unaligned", Filled(1, 2), 1, 0.5, "0-0.5 0.5-1.5 1.5-2 2-3"),
            Case("SingleAVClip_OnPattern_AlignedOverClip", Trios(1, 2), 1, 1, "0-1 1-2 2-3 3-4 5-6 6-7 7-8"),
            Case("SingleAVClip_OnPattern_AlignedOverHole", Trios(1, 2), 1, 3, "0-1 1-2 2-3 3-4 5-6 6-7 7-8"),
            Case("SingleAVClip_OnPattern_AlignedOverEnd", Trios(1, 2), 1, 7, "0-1 1-2 2-3 4-5 5-6 6-7 7-8"),
            Case("SingleAVClip_OnPattern_UnalignedOverClip", Trios(1, 2), 1, 1.5,
                 "0-1 1-1.5 1.5-2.5 2.5-3 3-4 5-6 6-7 7-8"),
            Case("SingleAVClip_OnPattern_UnalignedOverHole", Trios(1, 2), 1, 3.5, "0-1 1-2 2-3 3.5-4.5 5-6 6-7 7-8"),
            Case("SingleAVClip_OnPattern_UnalignedOverEnd", Trios(1, 2), 1, 9.5, "0-1 1-2 2-3 4-5 5-6 6-7 9.5-10.5"),
            Case("MultipleAVClip_OnEmpty", Empty(), 3, 1, "1-2 2-3 3-4"),
            Case("MultipleAVClip_OnFilled_UnalignedOverClip", Filled(1, 2), 3, 0.5,
                 "0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 3.5-4 4-5"),
            Case("MultipleAVClip_OnFilled_UnalignedOverEnd", Filled(1, 2), 3, 4.5, "0-1 1-2 4.5-5.5 5.5-6.5 6.5-7.5"),
        },
        run);
}

}
