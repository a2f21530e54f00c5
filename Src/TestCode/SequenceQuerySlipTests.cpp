#include "OffsetQueryChecks.h"
#include "SelfTests.h"

namespace CV {

/// A slip stops at the ends of the media of the outer clips of each run, and leaves each of them a frame.
class SequenceQuerySlipTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_Single(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        CheckSlip(timeline, timeline.Select({1.0}),
                  {
                      {"0.5", "0.5", "1-2(0.5-1.5)"},
                      {"1.5", "1", "1-2(0-1)"},
                      {"-0.5", "-0.5", "1-2(1.5-2.5)"},
                      {"-1.5", "-1", "1-2(2-3)"},
                  });
    }

    void Test_Double_Disjoint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        CheckSlip(timeline, timeline.Select({1.0, 3.0}),
                  {
                      {"0.5", "0.5", "1-2(0.5-1.5) 3-4(0.5-1.5)"},
                      {"1.5", "1", "1-2(0-1) 3-4(0-1)"},
                      {"-0.5", "-0.5", "1-2(1.5-2.5) 3-4(1.5-2.5)"},
                      {"-1.5", "-1", "1-2(2-3) 3-4(2-3)"},
                  });
    }

    void Test_Double_Joint_BigHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 4, 1.0, 2.0);
        CheckSlip(timeline, timeline.Select({1.0, 2.0}),
                  {
                      {"0.5", "0.5", "1-2.5(1.5-3) 2.5-3(2-2.5)"},
                      {"1.5", "29f", "1-2+29f(1+1f-3) 2+29f-3(2-2+1f)"},
                      {"-0.5", "-0.5", "1-1.5(2.5-3) 1.5-3(2-3.5)"},
                      {"-1.5", "-29f", "1-1+1f(2+29f-3) 1+1f-3(2-3+29f)"},
                  });
    }

    void Test_Double_Joint_SmallHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 4, 3.0, 1.0);
        CheckSlip(timeline, timeline.Select({3.0, 6.0}),
                  {
                      {"0.5", "0.5", "3-6.5(0.5-4) 6.5-9(1-3.5)"},
                      {"1.5", "1", "3-7(0-4) 7-9(1-3)"},
                      {"-0.5", "-0.5", "3-5.5(1.5-4) 5.5-9(1-4.5)"},
                      {"-1.5", "-1", "3-5(2-4) 5-9(1-5)"},
                  });
    }

    void Test_Multiple_Disjoint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 1.0, 1.0);
        CheckSlip(timeline, timeline.Select({0.0, 2.0, 4.0}),
                  {
                      {"0.5", "0.5", "0-1(0.5-1.5) 2-3(0.5-1.5) 4-5(0.5-1.5)"},
                      {"1.5", "1", "0-1(0-1) 2-3(0-1) 4-5(0-1)"},
                      {"-0.5", "-0.5", "0-1(1.5-2.5) 2-3(1.5-2.5) 4-5(1.5-2.5)"},
                      {"-1.5", "-1", "0-1(2-3) 2-3(2-3) 4-5(2-3)"},
                  });
    }

    void Test_Multiple_Joint(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 5, 3.0, 1.0);
        CheckSlip(timeline, timeline.Select({3.0, 6.0, 9.0}),
                  {
                      {"0.5", "0.5", "3-6.5(0.5-4) 6.5-9.5(1-4) 9.5-12(1-3.5)"},
                      {"1.5", "1", "3-7(0-4) 7-10(1-4) 10-12(1-3)"},
                      {"-0.5", "-0.5", "3-5.5(1.5-4) 5.5-8.5(1-4) 8.5-12(1-4.5)"},
                      {"-1.5", "-1", "3-5(2-4) 5-8(1-4) 8-12(1-5)"},
                  });
    }

    void Test_Multiple_Mixed(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 7, 3.0, 1.0);
        CheckSlip(timeline, timeline.Select({3.0, 6.0, 12.0, 15.0}),
                  {
                      {"0.5", "0.5", "3-6.5(0.5-4) 6.5-9(1-3.5) 12-15.5(0.5-4) 15.5-18(1-3.5)"},
                      {"1.5", "1", "3-7(0-4) 7-9(1-3) 12-16(0-4) 16-18(1-3)"},
                  });
    }

    void Test_Multiple_Tracks(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(2, 3, 1.0, 1.0);
        CheckSlip(timeline, timeline.Select({1.0}, "V0 V1"),
                  {
                      {"0.5", "0.5", "V0 V1: 1-2(0.5-1.5)"},
                      {"1.5", "1", "V0 V1: 1-2(0-1)"},
                  });
    }

private:
    static void CheckSlip(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inSelection,
                          OffsetAnswers inAnswers)
    {
        const auto query = [&](const TickTime& inOffset, ITrackItemGroupRef* outFeedback) {
            return inTimeline->QuerySlipItems(inSelection, inOffset, kMediaType_Video, outFeedback);
        };
        CheckAnswers(query, inAnswers);
    }
};

Ulvo::TestPtr SequenceQuerySlipTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("queryslip");
    suite->AddTest("Single", &SequenceQuerySlipTests::Test_Single);
    suite->AddTest("Double_Disjoint", &SequenceQuerySlipTests::Test_Double_Disjoint);
    suite->AddTest("Double_Joint_BigHandle", &SequenceQuerySlipTests::Test_Double_Joint_BigHandle);
    suite->AddTest("Double_Joint_SmallHandle", &SequenceQuerySlipTests::Test_Double_Joint_SmallHandle);
    suite->AddTest("Multiple_Disjoint", &SequenceQuerySlipTests::Test_Multiple_Disjoint);
    suite->AddTest("Multiple_Joint", &SequenceQuerySlipTests::Test_Multiple_Joint);
    suite->AddTest("Multiple_Mixed", &SequenceQuerySlipTests::Test_Multiple_Mixed);
    suite->AddTest("Multiple_Tracks", &SequenceQuerySlipTests::Test_Multiple_Tracks);
    return suite;
}

Ulvo::TestPtr CreateSequenceQuerySlipTestSuite() { return SequenceQuerySlipTests::CreateSuite(); }

}
