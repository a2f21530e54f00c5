#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {
using namespace TestFixtures;

namespace {
struct PlacementCase {
    const char* mName;
    Fixture mFixture;
    UInt32 mNewClips;
    double mOffset;
    std::string_view mResult;
    double mDuration = 1.0;
    Caller mRow = Caller::current();
};

template <auto Place> void CheckPlacement(const PlacementCase& inCase)
{
    TestTimeline timeline = inCase.mFixture();
    const ITrackItemSelectionRef clips = TestTimeline::NewClips(inCase.mNewClips, inCase.mDuration);
    timeline.CheckEdit((timeline.*Place)(clips, inCase.mOffset, /*inTrackOffset=*/0), inCase.mResult, inCase.mRow);
    timeline.CheckHolds(clips, inCase.mRow);
}
}

/// New clips take the room that they need, and nothing moves. The pattern is 0-1 1-2 2-3 4-5 5-6 6-7.
Ulvo::TestPtr CreateSequenceOverwriteTestSuite()
{
    return MakeSuite<PlacementCase>(
        "overwrite",
        {
            PlacementCase("SingleAVClip_OnEmpty", Empty(), 1, 1, "1-2"),
            PlacementCase("SingleAVClip_OnFilled_Snapped", Filled(1, 2), 1, 0, "0-1 1-2"),
            PlacementCase("SingleAVClip_OnFilled_Unsnapped", Filled(1, 2), 1, 0.5, "0-0.5 0.5-1.5 1.5-2"),
            PlacementCase("SingleAVClip_OnFilled_BigClip", Filled(1, 3), 1, 0.5, "0-0.5 0.5-2.5 2.5-3", 2),
            PlacementCase("SingleAVClip_OnPattern_SnappedOverClip", Trios(1, 2), 1, 2, "0-1 1-2 2-3 4-5 5-6 6-7"),
            PlacementCase("SingleAVClip_OnPattern_SnappedOverHole", Trios(1, 2), 1, 3, "0-1 1-2 2-3 3-4 4-5 5-6 6-7"),
            PlacementCase("SingleAVClip_OnPattern_SnappedOverEnd", Trios(1, 2), 1, 7, "0-1 1-2 2-3 4-5 5-6 6-7 7-8"),
            PlacementCase("SingleAVClip_OnPattern_UnsnappedOverClipAndHole", Trios(1, 2), 1, 2.5,
                          "0-1 1-2 2-2.5 2.5-3.5 4-5 5-6 6-7"),
            PlacementCase("SingleAVClip_OnPattern_UnsnappedOverHoleAndClip", Trios(1, 2), 1, 3.5,
                          "0-1 1-2 2-3 3.5-4.5 4.5-5 5-6 6-7"),
            PlacementCase("SingleAVClip_OnPattern_UnsnappedBigClipOverHole", Trios(1, 2), 1, 2.5,
                          "0-1 1-2 2-2.5 2.5-4.5 4.5-5 5-6 6-7", 2),
            PlacementCase("SingleAVClip_OnPattern_UnsnappedOverClipAndEnd", Trios(1, 2), 1, 6.5,
                          "0-1 1-2 2-3 4-5 5-6 6-6.5 6.5-7.5"),
            PlacementCase("SingleAVClip_OnPattern_UnsnappedOverEnd", Trios(1, 2), 1, 9.5,
                          "0-1 1-2 2-3 4-5 5-6 6-7 9.5-10.5"),
            PlacementCase("MultipleAVClip_OnEmpty", Empty(), 3, 1, "1-2 2-3 3-4"),
            PlacementCase("MultipleAVClip_OnFilled_SnappedOverClips", Filled(1, 5), 3, 1, "0-1 1-2 2-3 3-4 4-5"),
            PlacementCase("MultipleAVClip_OnFilled_SnappedOverClipsAndEnd", Filled(1, 4), 3, 2, "0-1 1-2 2-3 3-4 4-5"),
            PlacementCase("MultipleAVClip_OnFilled_UnsnappedOverClips", Filled(1, 5), 3, 1.5,
                          "0-1 1-1.5 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5"),
            PlacementCase("MultipleAVClip_OnFilled_UnsnappedOverClipsAndEnd", Filled(1, 3), 3, 1.5,
                          "0-1 1-1.5 1.5-2.5 2.5-3.5 3.5-4.5"),
            PlacementCase("MultipleAVClip_OnPattern_SnappedOverClipsAndHole", Trios(1, 2), 3, 2,
                          "0-1 1-2 2-3 3-4 4-5 5-6 6-7"),
            PlacementCase("MultipleAVClip_OnPattern_SnappedOverEnd", Trios(1, 2), 3, 7,
                          "0-1 1-2 2-3 4-5 5-6 6-7 7-8 8-9 9-10"),
            PlacementCase("MultipleAVClip_OnPattern_UnsnappedOverClipsAndHole", Trios(1, 2), 3, 0.5,
                          "0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 4-5 5-6 6-7"),
            PlacementCase("MultipleAVClip_OnPattern_UnsnappedOverHoleAndClips", Trios(1, 2), 3, 3.5,
                          "0-1 1-2 2-3 3.5-4.5 4.5-5.5 5.5-6.5 6.5-7"),
            PlacementCase("MultipleAVClip_OnPattern_UnsnappedOverClipsAndEnd", Trios(1, 2), 3, 5.5,
                          "0-1 1-2 2-3 4-5 5-5.5 5.5-6.5 6.5-7.5 7.5-8.5"),
            PlacementCase("MultipleAVClip_OnPattern_UnsnappedOverEnd", Trios(1, 2), 3, 10.5,
                          "0-1 1-2 2-3 4-5 5-6 6-7 10.5-11.5 11.5-12.5 12.5-13.5"),
        },
        CheckPlacement<&TestTimeline::Overwrite>);
}

/// What lies under the start of the new clips is cut there, and all behind it moves on by their length.
/// The pattern is 0-1 1-2 2-3 4-5 5-6 6-7.
Ulvo::TestPtr CreateSequenceInsertTestSuite()
{
    return MakeSuite<PlacementCase>(
        "insert",
        {
            PlacementCase("SingleAVClip_OnEmpty", Empty(), 1, 1, "1-2"),
            PlacementCase("SingleAVClip_OnFilled_Aligned", Filled(1, 3), 1, 1, "0-1 1-2 2-3 3-4"),
            PlacementCase("SingleAVClip_OnFilled_Unaligned", Filled(1, 2), 1, 0.5, "0-0.5 0.5-1.5 1.5-2 2-3"),
            PlacementCase("SingleAVClip_OnPattern_AlignedOverClip", Trios(1, 2), 1, 1, "0-1 1-2 2-3 3-4 5-6 6-7 7-8"),
            PlacementCase("SingleAVClip_OnPattern_AlignedOverHole", Trios(1, 2), 1, 3, "0-1 1-2 2-3 3-4 5-6 6-7 7-8"),
            PlacementCase("SingleAVClip_OnPattern_AlignedOverEnd", Trios(1, 2), 1, 7, "0-1 1-2 2-3 4-5 5-6 6-7 7-8"),
            PlacementCase("SingleAVClip_OnPattern_UnalignedOverClip", Trios(1, 2), 1, 1.5,
                          "0-1 1-1.5 1.5-2.5 2.5-3 3-4 5-6 6-7 7-8"),
            PlacementCase("SingleAVClip_OnPattern_UnalignedOverHole", Trios(1, 2), 1, 3.5,
                          "0-1 1-2 2-3 3.5-4.5 5-6 6-7 7-8"),
            PlacementCase("SingleAVClip_OnPattern_UnalignedOverEnd", Trios(1, 2), 1, 9.5,
                          "0-1 1-2 2-3 4-5 5-6 6-7 9.5-10.5"),
            PlacementCase("MultipleAVClip_OnEmpty", Empty(), 3, 1, "1-2 2-3 3-4"),
            PlacementCase("MultipleAVClip_OnFilled_UnalignedOverClip", Filled(1, 2), 3, 0.5,
                          "0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 3.5-4 4-5"),
            PlacementCase("MultipleAVClip_OnFilled_UnalignedOverEnd", Filled(1, 2), 3, 4.5,
                          "0-1 1-2 4.5-5.5 5.5-6.5 6.5-7.5"),
        },
        CheckPlacement<&TestTimeline::Insert>);
}

}
