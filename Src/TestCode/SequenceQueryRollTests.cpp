#include "OffsetQueryChecks.h"
#include "SelfTests.h"

namespace CV {

/// A roll stops at the end of the media that grow, at the last frame of the clip that shrinks, and at the end of a gap.
class SequenceQueryRollTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_FirstClip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        CheckRoll(timeline, timeline.Select({0.0}), kSequenceTrimType_Head,
                  {
                      {"0.5", "0.5", "0.5-1"},
                      {"-0.5", "0", "0-1"},
                  });
    }

    void Test_Head_Right_Butted(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        CheckRoll(timeline, timeline.Select({1.0}), kSequenceTrimType_Head,
                  {
                      {"0.5", "0.5", "0-1.5 1.5-2"},
                      {"1.5", "29f", "0-1+29f 1+29f-2"},
                  });
    }

    void Test_Head_Right_WithHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 1.0, 1.0);
        CheckRoll(timeline, AddTrimmedClip(timeline, 3.0, 1.0, 1.0), kSequenceTrimType_Head,
                  {
                      {"0.5", "0.5", "3.5-4"},
                      {"1.5", "29f", "3+29f-4"},
                  });
    }

    void Test_Head_Left_SmallHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 3.0, 1.0);
        CheckRoll(timeline, timeline.Select({3.0}), kSequenceTrimType_Head,
                  {
                      {"-0.5", "-0.5", "0-2.5 2.5-6"},
                      {"-1.5", "-1", "0-2 2-6"},
                  });
    }

    void Test_Head_Left_BigHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 2.0);
        CheckRoll(timeline, timeline.Select({1.0}), kSequenceTrimType_Head,
                  {
                      {"-0.5", "-0.5", "0-0.5 0.5-2"},
                      {"-1.5", "-29f", "0-1f 1f-2"},
                  });
    }

    void Test_Head_Left_WithHole_SmallHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 3.0, 1.0);
        CheckRoll(timeline, AddTrimmedClip(timeline, 9.0, 3.0, 1.0), kSequenceTrimType_Head,
                  {
                      {"-0.5", "-0.5", "8.5-12"},
                      {"-1.5", "-1", "8-12"},
                  });
    }

    void Test_Head_Left_WithHole_BigHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 1.0, 2.0);
        CheckRoll(timeline, AddTrimmedClip(timeline, 3.0, 1.0, 1.0), kSequenceTrimType_Head,
                  {
                      {"-0.5", "-0.5", "2.5-4"},
                      {"-1.5", "-1", "2-4"},
                  });
    }

    void Test_Head_MultipleTracks(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(2, 5, 1.0, 1.0);
        CheckRoll(timeline, timeline.Select({1.0, 2.0, 3.0}, "V0 V1"), kSequenceTrimType_Head,
                  {
                      {"0.5", "0.5", "V0 V1: 0-1.5 1.5-2"},
                      {"-0.5", "-0.5", "V0 V1: 0-0.5 0.5-2"},
                  });
    }

    void Test_Tail_Left_Butted(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 1.0);
        CheckRoll(timeline, timeline.Select({1.0}), kSequenceTrimType_Tail,
                  {
                      {"-0.5", "-0.5", "1-1.5 1.5-3"},
                      {"-1.5", "-29f", "1-1+1f 1+1f-3"},
                  });
    }

    void Test_Tail_Left_WithHole(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 1.0, 1.0);
        AddTrimmedClip(timeline, 3.0, 1.0, 1.0);
        CheckRoll(timeline, timeline.Select({1.0}), kSequenceTrimType_Tail,
                  {
                      {"-0.5", "-0.5", "1-1.5"},
                      {"-1.5", "-29f", "1-1+1f"},
                  });
    }

    void Test_Tail_Right_SmallHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 3.0, 1.0);
        CheckRoll(timeline, timeline.Select({3.0}), kSequenceTrimType_Tail,
                  {
                      {"0.5", "0.5", "3-6.5 6.5-9"},
                      {"1.5", "1", "3-7 7-9"},
                  });
    }

    void Test_Tail_Right_BigHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 3, 1.0, 2.0);
        CheckRoll(timeline, timeline.Select({1.0}), kSequenceTrimType_Tail,
                  {
                      {"0.5", "0.5", "1-2.5 2.5-3"},
                      {"1.5", "29f", "1-2+29f 2+29f-3"},
                  });
    }

    void Test_Tail_Right_WithHole_SmallHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 3.0, 1.0);
        AddTrimmedClip(timeline, 9.0, 3.0, 1.0);
        CheckRoll(timeline, timeline.Select({3.0}), kSequenceTrimType_Tail,
                  {
                      {"0.5", "0.5", "3-6.5"},
                      {"1.5", "1", "3-7"},
                  });
    }

    void Test_Tail_Right_WithHole_BigHandle(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(1, 2, 1.0, 2.0);
        AddTrimmedClip(timeline, 3.0, 1.0, 1.0);
        CheckRoll(timeline, timeline.Select({1.0}), kSequenceTrimType_Tail,
                  {
                      {"0.5", "0.5", "1-2.5"},
                      {"1.5", "1", "1-3"},
                  });
    }

    void Test_Tail_MultipleTracks(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Trimmed(2, 5, 1.0, 1.0);
        CheckRoll(timeline, timeline.Select({1.0, 2.0, 3.0}, "V0 V1"), kSequenceTrimType_Tail,
                  {
                      {"0.5", "0.5", "V0 V1: 3-4.5 4.5-5"},
                      {"-0.5", "-0.5", "V0 V1: 3-3.5 3.5-5"},
                  });
    }

private:
    static void CheckRoll(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inSelection,
                          SequenceTrimType inSide, OffsetAnswers inAnswers)
    {
        const auto query = [&](const TickTime& inOffset, ITrackItemGroupRef* outFeedback) {
            return inTimeline->QueryRollItems(inSelection, inSide, inOffset, /*inLimitByTransitions=*/false,
                                              kMediaType_Video, outFeedback);
        };
        CheckAnswers(query, inAnswers);
    }
};

Ulvo::TestPtr SequenceQueryRollTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("queryroll");
    suite->AddTest("FirstClip", &SequenceQueryRollTests::Test_FirstClip);
    suite->AddTest("Head_Right_Butted", &SequenceQueryRollTests::Test_Head_Right_Butted);
    suite->AddTest("Head_Right_WithHole", &SequenceQueryRollTests::Test_Head_Right_WithHole);
    suite->AddTest("Head_Left_SmallHandle", &SequenceQueryRollTests::Test_Head_Left_SmallHandle);
    suite->AddTest("Head_Left_BigHandle", &SequenceQueryRollTests::Test_Head_Left_BigHandle);
    suite->AddTest("Head_Left_WithHole_SmallHandle", &SequenceQueryRollTests::Test_Head_Left_WithHole_SmallHandle);
    suite->AddTest("Head_Left_WithHole_BigHandle", &SequenceQueryRollTests::Test_Head_Left_WithHole_BigHandle);
    suite->AddTest("Head_MultipleTracks", &SequenceQueryRollTests::Test_Head_MultipleTracks);
    suite->AddTest("Tail_Left_Butted", &SequenceQueryRollTests::Test_Tail_Left_Butted);
    suite->AddTest("Tail_Left_WithHole", &SequenceQueryRollTests::Test_Tail_Left_WithHole);
    suite->AddTest("Tail_Right_SmallHandle", &SequenceQueryRollTests::Test_Tail_Right_SmallHandle);
    suite->AddTest("Tail_Right_BigHandle", &SequenceQueryRollTests::Test_Tail_Right_BigHandle);
    suite->AddTest("Tail_Right_WithHole_SmallHandle", &SequenceQueryRollTests::Test_Tail_Right_WithHole_SmallHandle);
    suite->AddTest("Tail_Right_WithHole_BigHandle", &SequenceQueryRollTests::Test_Tail_Right_WithHole_BigHandle);
    suite->AddTest("Tail_MultipleTracks", &SequenceQueryRollTests::Test_Tail_MultipleTracks);
    return suite;
}

Ulvo::TestPtr CreateSequenceQueryRollTestSuite() { return SequenceQueryRollTests::CreateSuite(); }

}
