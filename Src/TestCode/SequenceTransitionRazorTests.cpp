/*
 * Razors a small timeline at one moment per row and compares the layout that results. Each row
 * builds its own timeline of two joined clips with transitions at the head, the cut and the tail,
 * so no state passes between rows. CheckEdit then runs the cut, undoes it and redoes it.
 */
#include "SelfTests.h"
#include <CV/Sequence/TrackItemFactory.h>
#include <TestCode/TestTimeline.h>

namespace CV {

/// 0-3 3-6 In0-1 T2.5-3.5 Out5-6
static TestTimeline CreateJoinedClips()
{
    TestTimeline timeline(SequenceTestUtils::CreateTrimmedSequence(1, 2, TickTime(3.0), TickTime(1.0)));
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        for (const double edge : {0.0, 3.0, 6.0}) {
            // Half of the second lies before the edge, so at 3.0 it covers 2.5-3.5. At 0.0 and 6.0
            // the layout below expects it wholly inside the clip, as 0-1 and 5-6.
            const ITransitionTrackItemRef transition =
                TrackItemFactory::CreateDummyTransitionTrackItem(mediaType, TickTime(1.0), /*inAlignment=*/0.5f);
            timeline.Execute(timeline->CreateAddTransitionAction(transition, 0, TickTime(edge)));
        }
    }
    // A second TestTimeline around the same sequence starts with an empty undo history. CheckEdit
    // therefore undoes the razor alone and comes back to clips with transitions, not to bare
    // clips.
    return TestTimeline(timeline.GetSequence(), [sequence = timeline.GetSequence()] {
        TimelineLayout::CheckTracks(sequence, "0-3 3-6 In0-1 T2.5-3.5 Out5-6");
    });
}

/// A transition stays with the piece whose end it lies on, and reaches no further than that piece.
Ulvo::TestPtr CreateSequenceTransitionRazorTestSuite()
{
    struct Case {
        const char* mName;
        double mPosition;
        std::string_view mResult;
        TestTimeline::Caller mRow = TestTimeline::Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = CreateJoinedClips();
        timeline.CheckEdit(timeline.Razor(inCase.mPosition), inCase.mResult, inCase.mRow);
    };
    // A cut at 2.7 falls inside T2.5-3.5, and the transition stays at 3 with the piece 2.7-3, so
    // 0.3 s remain before its cut.
    return MakeSuite<Case>("razor",
                           {
                               {"Single_Middle", 0.5, "0-0.5 0.5-3 3-6 In0-0.5 T2.5-3.5 Out5-6"},
                               {"Single_Edge", 5.0, "0-3 3-5 5-6 In0-1 T2.5-3.5 Out5-6"},
                               {"Double_Left", 2.5, "0-2.5 2.5-3 3-6 In0-1 T2.5-3.5 Out5-6"},
                               {"Double_OutgoingMiddle", 2.7, "0-2.7 2.7-3 3-6 In0-1 T2.7-3.5@0.3 Out5-6"},
                               {"Double_CutPoint", 3.0, "0-3 3-6 In0-1 T2.5-3.5 Out5-6"},
                               {"Double_IncomingMiddle", 3.3, "0-3 3-3.3 3.3-6 In0-1 T2.5-3.3@0.5 Out5-6"},
                               {"Double_Right", 3.5, "0-3 3-3.5 3.5-6 In0-1 T2.5-3.5 Out5-6"},
                           },
                           run);
}

}
