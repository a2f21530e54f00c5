#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// New clips take the room that they need, and nothing moves. The pattern is 0-1 1-2 2-3 4-5 5-6 6-7.
Ulvo::TestPtr CreateSequenceOverwriteTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        UInt32 mNewClips;
        double mOffset;
        std::string_view mResult;
        double mDuration = 1.0;
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        const ITrackItemSelectionRef clips = TestTimeline::NewClips(inCase.mNewClips, inCase.mDuration);
        timeline.CheckEdit(timeline.Overwrite(clips, inCase.mOffset), inCase.mResult, inCase.mRow);
        timeline.CheckHolds(clips, inCase.mRow);
    };
    return MakeSuite<Case>(
        "overwrite",
        {
            Case("SingleAVClip_OnEmpty", Empty(), 1, 1, "1-2"),
            Case("SingleAVClip_OnFilled_Snapped", Filled(1, 2), 1, 0, "0-1 1-2"),
            Case("SingleAVClip_OnFilled_Unsnapped", Filled(1, 2), 1, 0.5, "0-0.5 0.5-1.5 1.5-2"),
            Case("SingleAVClip_OnFilled_BigClip", Filled(1, 3), 1, 0.5, "0-0.5 0.5-2.5 2.5-3", 2),
            Case("SingleAVClip_OnPattern_SnappedOverClip", Trios(1, 2), 1, 2, "0-1 1-2 2-3 4-5 5-6 6-7"),
            Case("SingleAVClip_OnPattern_SnappedOverHole", Trios(1, 2), 1, 3, "0-1 1-2 2-3 3-4 4-5 5-6 6-7"),
            Case("SingleAVClip_OnPattern_SnappedOverEnd", Trios(1, 2), 1, 7, "0-1 1-2 2-3 4-5 5-6 6-7 7-8"),
            Case("SingleAVClip_OnPattern_UnsnappedOverClipAndHole", Trios(1, 2), 1, 2.5,
                 "0-1 1-2 2-2.5 2.5-3.5 4-5 5-6 6-7"),
            Case("SingleAVClip_OnPattern_UnsnappedOverHoleAndClip", Trios(1, 2), 1, 3.5,
                 "0-1 1-2 2-3 3.5-4.5 4.5-5 5-6 6-7"),
            Case("SingleAVClip_OnPattern_UnsnappedBigClipOverHole", Trios(1, 2), 1, 2.5,
                 "0-1 1-2 2-2.5 2.5-4.5 4.5-5 5-6 6-7", 2),
            Case("SingleAVClip_OnPattern_UnsnappedOverClipAndEnd", Trios(1, 2), 1, 6.5,
                 "0-1 1-2 2-3 4-5 5-6 6-6.5 6.5-7.5"),
            Case("SingleAVClip_OnPattern_UnsnappedOverEnd", Trios(1, 2), 1, 9.5, "0-1 1-2 2-3 4-5 5-6 6-7 9.5-10.5"),
            Case("MultipleAVClip_OnEmpty", Empty(), 3, 1, "1-2 2-3 3-4"),
            Case("MultipleAVClip_OnFilled_SnappedOverClips", Filled(1, 5), 3, 1, "0-1 1-2 2-3 3-4 4-5"),
            Case("MultipleAVClip_OnFilled_SnappedOverClipsAndEnd", Filled(1, 4), 3, 2, "0-1 1-2 2-3 3-4 4-5"),
            Case("MultipleAVClip_OnFilled_UnsnappedOverClips", Filled(1, 5), 3, 1.5,
                 "0-1 1-1.5 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5"),
            Case("MultipleAVClip_OnFilled_UnsnappedOverClipsAndEnd", Filled(1, 3), 3, 1.5,
                 "0-1 1-1.5 1.5-2.5 2.5-3.5 3.5-4.5"),
            Case("MultipleAVClip_OnPattern_SnappedOverClipsAndHole", Trios(1, 2), 3, 2, "0-1 1-2 2-3 3-4 4-5 5-6 6-7"),
            Case("MultipleAVClip_OnPattern_SnappedOverEnd", Trios(1, 2), 3, 7, "0-1 1-2 2-3 4-5 5-6 6-7 7-8 8-9 9-10"),
            Case("MultipleAVClip_OnPattern_UnsnappedOverClipsAndHole", Trios(1, 2), 3, 0.5,
                 "0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 4-5 5-6 6-7"),
            Case("MultipleAVClip_OnPattern_UnsnappedOverHoleAndClips", Trios(1, 2), 3, 3.5,
                 "0-1 1-2 2-3 3.5-4.5 4.5-5.5 5.5-6.5 6.5-7"),
            Case("MultipleAVClip_OnPattern_UnsnappedOverClipsAndEnd", Trios(1, 2), 3, 5.5,
                 "0-1 1-2 2-3 4-5 5-5.5 5.5-6.5 6.5-7.5 7.5-8.5"),
            Case("MultipleAVClip_OnPattern_UnsnappedOverEnd", Trios(1, 2), 3, 10.5,
                 "0-1 1-2 2-3 4-5 5-6 6-7 10.5-11.5 11.5-12.5 12.5-13.5"),
        },
        run);
}

}
