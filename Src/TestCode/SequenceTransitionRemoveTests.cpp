/*
 * Removes clips, transitions or both from a timeline of three joined clips and compares what
 * remains on one track. A row gives times for clips and for transitions; both go into one
 * selection, which is removed in a single action. CheckEdit then verifies the result, the undo and
 * the redo.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// A transition can be removed alone, and goes with either of its clips.
Ulvo::TestPtr CreateSequenceTransitionRemoveTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        std::string_view mTrack;
        Times mClips, mTransitions;
        std::string_view mResult;
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        // Two tracks of each media type with clips at 0-3, 3-6 and 6-9, and with In0-1, T2.5-3.5,
        // T5.5-6.5 and Out8-9.
        TestTimeline timeline = TestTimeline::Transitions(2, 1, 3.0, 1.0);
        // With no clip times this still returns the current selection, so rows with transitions
        // alone can add to it.
        const ITrackItemSelectionRef items = timeline.Select(inCase.mClips, inCase.mTrack);
        for (const double time : inCase.mTransitions) items->AddItem(timeline.GetTransition(inCase.mTrack, time));
        timeline.CheckEdit(timeline.Remove(items), inCase.mResult, inCase.mRow);
    };
    // Removing the clip at 4 takes T2.5-3.5 and T5.5-6.5 along, while In and Out stay with the
    // outer clips. Selecting a transition that would go anyway must not change the result.
    return MakeSuite<Case>("remove",
                           {
                               Case("Single_Transition", "V1", {}, {0.5}, "V1: 0-3 3-6 6-9 T2.5-3.5 T5.5-6.5 Out8-9"),
                               Case("Single_Clip", "V1", {0.5}, {}, "V1: 3-6 6-9 T5.5-6.5 Out8-9"),
                               Case("Single_Both", "V1", {8.5}, {8.5}, "V1: 0-3 3-6 In0-1 T2.5-3.5"),
                               Case("Double_Clip", "V1", {4}, {}, "V1: 0-3 6-9 In0-1 Out8-9"),
                               Case("Double_ClipAndTransition", "V1", {0.5}, {3}, "V1: 3-6 6-9 T5.5-6.5 Out8-9"),
                               Case("Double_BothClips", "V1", {3.5, 6.5}, {}, "V1: 0-3 In0-1"),
                               Case("Double_ClipsAndTransition", "V1", {3.5, 6.5}, {6}, "V1: 0-3 In0-1"),
                               Case("Multiple_Clips", "V0", {0.5, 3.5, 6.5}, {}, "V0:"),
                               Case("Multiple_Transitions", "V0", {}, {0.5, 3, 6, 8.5}, "V0: 0-3 3-6 6-9"),
                               Case("Multiple_ClipsAndTransitions", "V0", {0.5, 3.5, 6.5}, {0.5, 3, 6, 8.5}, "V0:"),
                           },
                           run);
}

}
