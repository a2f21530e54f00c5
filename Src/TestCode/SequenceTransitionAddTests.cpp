#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// A new transition lies over a cut as it is aligned, at a free edge wholly on its clip, and never beyond its clips.
Ulvo::TestPtr CreateSequenceTransitionAddTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        double mDuration;
        float mAlignment;
        double mTime;
        std::string_view mResult;
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        const IActionRef add =
            timeline->CreateAddTransitionAction(TestTimeline::NewTransition(inCase.mDuration, inCase.mAlignment),
                                                /*inTrackIndex=*/1, TickTime(inCase.mTime));
        timeline.CheckEdit(add, inCase.mResult, inCase.mRow);
    };
    auto suite = MakeSuite<Case>(
        "add",
        {
            Case("LeftAnchor", Filled(2, 3, 3), 1, 0.0f, 3, "V1: 0-3 3-6 6-9 T3-4@0"),
            Case("MiddleAnchor", Filled(2, 3, 3), 1, 0.5f, 3, "V1: 0-3 3-6 6-9 T2.5-3.5@0.5"),
            Case("RightAnchor", Filled(2, 3, 3), 1, 1.0f, 3, "V1: 0-3 3-6 6-9 T2-3@1"),
            Case("Valid_Zero", Trios(2, 2, 3), 1, 0.5f, 0, "V1: 0-3 3-6 6-9 12-15 15-18 18-21 In0-1"),
            Case("Valid_Middle", Trios(2, 2, 3), 1, 0.5f, 3, "V1: 0-3 3-6 6-9 12-15 15-18 18-21 T2.5-3.5"),
            Case("Valid_HoleLeft", Trios(2, 2, 3), 1, 0.5f, 9, "V1: 0-3 3-6 6-9 12-15 15-18 18-21 Out8-9"),
            Case("Valid_HoleRight", Trios(2, 2, 3), 1, 0.5f, 12, "V1: 0-3 3-6 6-9 12-15 15-18 18-21 In12-13"),
            Case("Valid_End", Trios(2, 2, 3), 1, 0.5f, 21, "V1: 0-3 3-6 6-9 12-15 15-18 18-21 Out20-21"),
            Case("Invalid_Zero", Trios(2, 2), 3, 0.5f, 0, "V1: 0-1 1-2 2-3 4-5 5-6 6-7 In0-1"),
            Case("Invalid_Middle", Trios(2, 2), 3, 0.5f, 1, "V1: 0-1 1-2 2-3 4-5 5-6 6-7 T0-2"),
            Case("Invalid_HoleLeft", Trios(2, 2), 3, 0.5f, 3, "V1: 0-1 1-2 2-3 4-5 5-6 6-7 Out2-3"),
            Case("Invalid_HoleRight", Trios(2, 2), 3, 0.5f, 4, "V1: 0-1 1-2 2-3 4-5 5-6 6-7 In4-5"),
            Case("Invalid_End", Trios(2, 2), 3, 0.5f, 7, "V1: 0-1 1-2 2-3 4-5 5-6 6-7 Out6-7"),
        },
        run);
    AddTest(*suite, "CopyPasteAddItems", [](Ulvo::TestContext&) {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        const ITrackItemSelectionRef copied = timeline->BuildMoveEditingSelection(timeline.Select({3.5, 6.5}, "V0"));
        timeline.CheckEdit(timeline.Overwrite(copied->CloneWithItemCopies(), 47.0),
                           "V0: 0-3 3-6 6-9 50-53 53-56 In0-1 T2.5-3.5 T5.5-6.5 Out8-9 T52.5-53.5 Out55-56");
    });
    return suite;
}

}
