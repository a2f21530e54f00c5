#include "SelfTests.h"
#include <CV/Sequence/TrackItemFactory.h>
#include <TestCode/TestTimeline.h>

namespace CV {

/// A transition stays with the piece whose end it lies on, and reaches no further than that piece.
/// Every test starts from 0-3 3-6 In0-1 T2.5-3.5 Out5-6.
class SequenceTransitionRazorTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_Single_Middle(Ulvo::TestContext&)
    {
        TestTimeline timeline = CreateJoinedClips();
        timeline.CheckEdit(timeline.Razor(0.5), "0-0.5 0.5-3 3-6 In0-0.5 T2.5-3.5 Out5-6");
    }

    void Test_Single_Edge(Ulvo::TestContext&)
    {
        TestTimeline timeline = CreateJoinedClips();
        timeline.CheckEdit(timeline.Razor(5.0), "0-3 3-5 5-6 In0-1 T2.5-3.5 Out5-6");
    }

    void Test_Double_Left(Ulvo::TestContext&)
    {
        TestTimeline timeline = CreateJoinedClips();
        timeline.CheckEdit(timeline.Razor(2.5), "0-2.5 2.5-3 3-6 In0-1 T2.5-3.5 Out5-6");
    }

    void Test_Double_OutgoingMiddle(Ulvo::TestContext&)
    {
        TestTimeline timeline = CreateJoinedClips();
        timeline.CheckEdit(timeline.Razor(2.7), "0-2.7 2.7-3 3-6 In0-1 T2.7-3.5@0.3 Out5-6");
    }

    void Test_Double_CutPoint(Ulvo::TestContext&)
    {
        TestTimeline timeline = CreateJoinedClips();
        timeline.CheckEdit(timeline.Razor(3.0), "0-3 3-6 In0-1 T2.5-3.5 Out5-6");
    }

    void Test_Double_IncomingMiddle(Ulvo::TestContext&)
    {
        TestTimeline timeline = CreateJoinedClips();
        timeline.CheckEdit(timeline.Razor(3.3), "0-3 3-3.3 3.3-6 In0-1 T2.5-3.3@0.5 Out5-6");
    }

    void Test_Double_Right(Ulvo::TestContext&)
    {
        TestTimeline timeline = CreateJoinedClips();
        timeline.CheckEdit(timeline.Razor(3.5), "0-3 3-3.5 3.5-6 In0-1 T2.5-3.5 Out5-6");
    }

private:
    static TestTimeline CreateJoinedClips()
    {
        TestTimeline timeline(CreateTrimmedSequence(1, 2, TickTime(3.0), TickTime(1.0)));
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
            for (const double edge : {0.0, 3.0, 6.0}) {
                const ITransitionTrackItemRef transition =
                    TrackItemFactory::CreateDummyTransitionTrackItem(mediaType, TickTime(1.0), /*inAlignment=*/0.5f);
                timeline.Execute(timeline->CreateAddTransitionAction(transition, 0, TickTime(edge),
                                                                     /*inSingleSided=*/false, kMediaType_Video));
            }
        }
        return TestTimeline(timeline.GetSequence(), [sequence = timeline.GetSequence()] {
            TimelineLayout::CheckTracks(sequence, "0-3 3-6 In0-1 T2.5-3.5 Out5-6");
        });
    }
};

Ulvo::TestPtr SequenceTransitionRazorTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("razor");
    suite->AddTest("Single_Middle", &SequenceTransitionRazorTests::Test_Single_Middle);
    suite->AddTest("Single_Edge", &SequenceTransitionRazorTests::Test_Single_Edge);
    suite->AddTest("Double_Left", &SequenceTransitionRazorTests::Test_Double_Left);
    suite->AddTest("Double_OutgoingMiddle", &SequenceTransitionRazorTests::Test_Double_OutgoingMiddle);
    suite->AddTest("Double_CutPoint", &SequenceTransitionRazorTests::Test_Double_CutPoint);
    suite->AddTest("Double_IncomingMiddle", &SequenceTransitionRazorTests::Test_Double_IncomingMiddle);
    suite->AddTest("Double_Right", &SequenceTransitionRazorTests::Test_Double_Right);
    return suite;
}

Ulvo::TestPtr CreateSequenceTransitionRazorTestSuite() { return SequenceTransitionRazorTests::CreateSuite(); }

}
