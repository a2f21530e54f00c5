#include "OffsetQueryChecks.h"
#include "SelfTests.h"

namespace CV {

/// A slide stops where a neighbour runs out of media or is down to a frame, and where a gap has closed.
class SequenceQuerySlideTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_FirstClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 1, 1.0, 1.0);
        CheckSlide(timeline, timeline.Select({0.0}),
                   {
                       {"0.5", "0.5", "0.5-1.5"},
                       {"-0.5", "0", "0-1"},
                   });
    }

    void Test_Single_Encased_SmallHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 3.0, 1.0);
        CheckSlide(timeline, timeline.Select({3.0}),
                   {
                       {"0.5", "0.5", "0-3.5 3.5-6.5 6.5-9"},
                       {"1.5", "1", "0-4 4-7 7-9"},
                       {"-0.5", "-0.5", "0-2.5 2.5-5.5 5.5-9"},
                       {"-1.5", "-1", "0-2 2-5 5-9"},
                   });
    }

    void Test_Single_Encased_BigHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 2.0);
        CheckSlide(timeline, timeline.Select({1.0}),
                   {
                       {"0.5", "0.5", "0-1.5 1.5-2.5 2.5-3"},
                       {"1.5", "29f", "0-1+29f 1+29f-2+29f 2+29f-3"},
                       {"-0.5", "-0.5", "0-0.5 0.5-1.5 1.5-3"},
                       {"-1.5", "-29f", "0-1f 1f-1+1f 1+1f-3"},
                   });
    }

    void Test_Single_ButtedLeft_SmallHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 3.0, 1.0);
        RemovePair(timeline, 9.0);
        CheckSlide(timeline, timeline.Select({6.0}),
                   {
                       {"0.5", "0.5", "3-6.5 6.5-9.5"},
                       {"1.5", "1", "3-7 7-10"},
                       {"-2.5", "-2.5", "3-3.5 3.5-6.5"},
                       {"-3.5", "-89f", "3-3+1f 3+1f-6+1f"},
                   });
    }

    void Test_Single_ButtedLeft_BigHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 2.0);
        RemovePair(timeline, 3.0);
        CheckSlide(timeline, timeline.Select({2.0}),
                   {
                       {"0.5", "0.5", "1-2.5 2.5-3.5"},
                       {"1.5", "1", "1-3 3-4"},
                       {"-0.5", "-0.5", "1-1.5 1.5-2.5"},
                       {"-1.5", "-29f", "1-1+1f 1+1f-2+1f"},
                   });
    }

    void Test_Single_ButtedRight_SmallHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 3.0, 1.0);
        RemovePair(timeline, 6.0);
        CheckSlide(timeline, timeline.Select({9.0}),
                   {
                       {"2.5", "2.5", "11.5-14.5 14.5-15"},
                       {"3.5", "89f", "11+29f-14+29f 14+29f-15"},
                       {"-0.5", "-0.5", "8.5-11.5 11.5-15"},
                       {"-1.5", "-1", "8-11 11-15"},
                   });
    }

    void Test_Single_ButtedRight_BigHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 2.0);
        RemovePair(timeline, 2.0);
        CheckSlide(timeline, timeline.Select({3.0}),
                   {
                       {"0.5", "0.5", "3.5-4.5 4.5-5"},
                       {"1.5", "29f", "3+29f-4+29f 4+29f-5"},
                       {"-0.5", "-0.5", "2.5-3.5 3.5-5"},
                       {"-1.5", "-1", "2-3 3-5"},
                   });
    }

    void Test_Multiple_Joint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 3.0, 1.0);
        CheckSlide(timeline, timeline.Select({3.0, 6.0, 9.0}),
                   {
                       {"0.5", "0.5", "0-3.5 3.5-6.5 6.5-9.5 9.5-12.5 12.5-15"},
                       {"1.5", "1", "0-4 4-7 7-10 10-13 13-15"},
                       {"-0.5", "-0.5", "0-2.5 2.5-5.5 5.5-8.5 8.5-11.5 11.5-15"},
                       {"-1.5", "-1", "0-2 2-5 5-8 8-11 11-15"},
                   });
    }

    void Test_Multiple_Disjoint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 7, 1.0, 2.0);
        CheckSlide(timeline, timeline.Select({1.0, 2.0, 4.0, 5.0}, "V0"),
                   {
                       {"0.5", "0.5", "V0: 0-1.5 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5.5 5.5-6.5 6.5-7"},
                       {"1.5", "29f", "V0: 0-59f 59f-89f 89f-119f 119f-149f 149f-179f 179f-209f 209f-7"},
                       {"-0.5", "-0.5", "V0: 0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5.5 5.5-7"},
                       {"-1.5", "-29f", "V0: 0-1f 1f-31f 31f-61f 61f-91f 91f-121f 121f-151f 151f-7"},
                   });
    }

    void Test_Multiple_Tracks(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(2, 3, 1.0, 2.0);
        CheckSlide(timeline, timeline.Select({1.0}, "V0 V1"),
                   {
                       {"0.5", "0.5", "V0 V1: 0-1.5 1.5-2.5 2.5-3"},
                   });
    }

private:
    static void RemovePair(TestTimeline& ioTimeline, double inTime)
    {
        const ITrackItemSelectionRef selection = ioTimeline.Select({inTime});
        ioTimeline.Execute(ioTimeline.Remove(selection));
        selection->Clear();
    }

    static void CheckSlide(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inSelection,
                           OffsetAnswers inAnswers)
    {
        const auto query = [&](const TickTime& inOffset, ITrackItemGroupRef* outFeedback) {
            return inTimeline->QuerySlideItems(inSelection, inOffset, kMediaType_Video, outFeedback);
        };
        CheckAnswers(query, inAnswers);
    }
};

Ulvo::TestPtr SequenceQuerySlideTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("queryslide");
    suite->AddTest("FirstClip", &SequenceQuerySlideTests::Test_FirstClip);
    suite->AddTest("Single_Encased_SmallHandle", &SequenceQuerySlideTests::Test_Single_Encased_SmallHandle);
    suite->AddTest("Single_Encased_BigHandle", &SequenceQuerySlideTests::Test_Single_Encased_BigHandle);
    suite->AddTest("Single_ButtedLeft_SmallHandle", &SequenceQuerySlideTests::Test_Single_ButtedLeft_SmallHandle);
    suite->AddTest("Single_ButtedLeft_BigHandle", &SequenceQuerySlideTests::Test_Single_ButtedLeft_BigHandle);
    suite->AddTest("Single_ButtedRight_SmallHandle", &SequenceQuerySlideTests::Test_Single_ButtedRight_SmallHandle);
    suite->AddTest("Single_ButtedRight_BigHandle", &SequenceQuerySlideTests::Test_Single_ButtedRight_BigHandle);
    suite->AddTest("Multiple_Joint", &SequenceQuerySlideTests::Test_Multiple_Joint);
    suite->AddTest("Multiple_Disjoint", &SequenceQuerySlideTests::Test_Multiple_Disjoint);
    suite->AddTest("Multiple_Tracks", &SequenceQuerySlideTests::Test_Multiple_Tracks);
    return suite;
}

Ulvo::TestPtr CreateSequenceQuerySlideTestSuite() { return SequenceQuerySlideTests::CreateSuite(); }

}
