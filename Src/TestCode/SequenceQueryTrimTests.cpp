#include "OffsetQueryChecks.h"
#include "SelfTests.h"

namespace CV {

/// A trim stops at the last frame of its clip, at the end of its media, at the next clip and at zero.
class SequenceQueryTrimTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_HeadTrim_Single_ToRight(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        CheckTrim(timeline, timeline.Select({1.0}), kSequenceTrimType_Head,
                  {
                      {"0.5", "0.5", "1.5-2"},
                      {"1.5", "29f", "1+29f-2"},
                  });
    }

    void Test_HeadTrim_Single_ToLeft_AtStart(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        CheckTrim(timeline, timeline.Select({0.0}), kSequenceTrimType_Head,
                  {
                      {"-0.5", "0", "0-1"},
                  });
    }

    void Test_HeadTrim_Single_ToLeft_AtHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        CheckTrim(timeline, AddTrimmedClip(timeline, 5.0, 1.0, 1.0), kSequenceTrimType_Head,
                  {
                      {"-0.5", "-0.5", "4.5-6"},
                      {"-1.5", "-1", "4-6"},
                  });
    }

    void Test_HeadTrim_Single_ToLeft_Butted(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
        CheckTrim(timeline, AddTrimmedClip(timeline, 3.0, 1.0, 2.0), kSequenceTrimType_Head,
                  {
                      {"-0.5", "-0.5", "2.5-4"},
                      {"-1.5", "-1", "2-4"},
                  });
    }

    void Test_HeadTrim_Multiple_ToRight(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
        CheckTrim(timeline, timeline.Select({0.0, 1.0, 2.0}, "V1 A1"), kSequenceTrimType_Head,
                  {
                      {"0.5", "0.5", "V1 A1: 0.5-1"},
                      {"1.5", "29f", "V1 A1: 29f-1"},
                  });
    }

    void Test_TailTrim_Single_ToLeft(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
        CheckTrim(timeline, timeline.Select({1.0}), kSequenceTrimType_Tail,
                  {
                      {"-0.5", "-0.5", "1-1.5"},
                      {"-1.5", "-29f", "1-1+1f"},
                  });
    }

    void Test_TailTrim_Single_ToRight_AtEnd(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(1, 1, 1.0);
        CheckTrim(timeline, AddTrimmedClip(timeline, 1.0, 1.0, 1.0), kSequenceTrimType_Tail,
                  {
                      {"0.5", "0.5", "1-2.5"},
                      {"1.5", "1", "1-3"},
                  });
    }

    void Test_TailTrim_Single_ToRight_AtHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 3.0);
        CheckTrim(timeline, AddTrimmedClip(timeline, 9.0, 1.0, 1.0), kSequenceTrimType_Tail,
                  {
                      {"0.5", "0.5", "9-10.5"},
                      {"1.5", "1", "9-11"},
                  });
    }

    void Test_TailTrim_Single_ToRight_Butted(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trios(1, 2, 3.0);
        CheckTrim(timeline, AddTrimmedClip(timeline, 10.0, 1.0, 2.0), kSequenceTrimType_Tail,
                  {
                      {"0.5", "0.5", "10-11.5"},
                      {"1.5", "1", "10-12"},
                  });
    }

    void Test_TailTrim_Multiple_ToLeft(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Filled(2, 3, 1.0);
        CheckTrim(timeline, timeline.Select({0.0, 1.0, 2.0}, "V1 A1"), kSequenceTrimType_Tail,
                  {
                      {"-0.5", "-0.5", "V1 A1: 2-2.5"},
                      {"-1.5", "-29f", "V1 A1: 2-2+1f"},
                  });
    }

private:
    static void CheckTrim(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inSelection,
                          SequenceTrimType inSide, OffsetAnswers inAnswers)
    {
        const auto query = [&](const TickTime& inOffset, ITrackItemGroupRef* outFeedback) {
            return inTimeline->QueryTrimItems(inSelection, inSide, inOffset, /*inRipple=*/false, /*inFillGaps=*/false,
                                              /*inCarryNextItem=*/true, /*inLimitByTransitions=*/false,
                                              /*inRateStretch=*/false, /*inIgnoreHandles=*/false, kMediaType_Video,
                                              outFeedback);
        };
        CheckAnswers(query, inAnswers);
    }
};

Ulvo::TestPtr SequenceQueryTrimTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("querytrim");
    suite->AddTest("HeadTrim_Single_ToRight", &SequenceQueryTrimTests::Test_HeadTrim_Single_ToRight);
    suite->AddTest("HeadTrim_Single_ToLeft_AtStart", &SequenceQueryTrimTests::Test_HeadTrim_Single_ToLeft_AtStart);
    suite->AddTest("HeadTrim_Single_ToLeft_AtHole", &SequenceQueryTrimTests::Test_HeadTrim_Single_ToLeft_AtHole);
    suite->AddTest("HeadTrim_Single_ToLeft_Butted", &SequenceQueryTrimTests::Test_HeadTrim_Single_ToLeft_Butted);
    suite->AddTest("HeadTrim_Multiple_ToRight", &SequenceQueryTrimTests::Test_HeadTrim_Multiple_ToRight);
    suite->AddTest("TailTrim_Single_ToLeft", &SequenceQueryTrimTests::Test_TailTrim_Single_ToLeft);
    suite->AddTest("TailTrim_Single_ToRight_AtEnd", &SequenceQueryTrimTests::Test_TailTrim_Single_ToRight_AtEnd);
    suite->AddTest("TailTrim_Single_ToRight_AtHole", &SequenceQueryTrimTests::Test_TailTrim_Single_ToRight_AtHole);
    suite->AddTest("TailTrim_Single_ToRight_Butted", &SequenceQueryTrimTests::Test_TailTrim_Single_ToRight_Butted);
    suite->AddTest("TailTrim_Multiple_ToLeft", &SequenceQueryTrimTests::Test_TailTrim_Multiple_ToLeft);
    return suite;
}

Ulvo::TestPtr CreateSequenceQueryTrimTestSuite() { return SequenceQueryTrimTests::CreateSuite(); }

}
