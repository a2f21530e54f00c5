#include "OffsetQueryChecks.h"
#include "SelfTests.h"

namespace CV {

/// A roll stops at the end of the media that grow, at the last frame of the clip that shrinks, and at the end of a gap.
Ulvo::TestPtr CreateSequenceQueryRollTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        Times mClips;
        SequenceTrimType mSide;
        OffsetAnswers mAnswers;
        std::string_view mTracks = "V0 A0";
    };
    const auto run = [](const Case& inCase) {
        const TestTimeline timeline = inCase.mFixture();
        const ITrackItemSelectionRef clips = timeline.Select(inCase.mClips, inCase.mTracks);
        const auto query = [&](const TickTime& inOffset, ITrackItemGroupRef* outFeedback) {
            return timeline->QueryRollItems(clips, inCase.mSide, inOffset, /*inLimitByTransitions=*/false,
                                            kMediaType_Video, outFeedback);
        };
        CheckAnswers(query, inCase.mAnswers);
    };
    return MakeSuite<Case>(
        "queryroll",
        {
            Case("FirstClip", Trimmed(1, 3), {0}, kHead, {{"0.5", "0.5", "0.5-1"}, {"-0.5", "0", "0-1"}}),
            Case("Head_Right_Butted", Trimmed(1, 3), {1}, kHead,
                 {{"0.5", "0.5", "0-1.5 1.5-2"}, {"1.5", "29f", "0-1+29f 1+29f-2"}}),
            Case("Head_Right_WithHole", With(Trimmed(1, 2), 3), {3}, kHead,
                 {{"0.5", "0.5", "3.5-4"}, {"1.5", "29f", "3+29f-4"}}),
            Case("Head_Left_SmallHandle", Trimmed(1, 3, 3), {3}, kHead,
                 {{"-0.5", "-0.5", "0-2.5 2.5-6"}, {"-1.5", "-1", "0-2 2-6"}}),
            Case("Head_Left_BigHandle", Trimmed(1, 3, 1, 2), {1}, kHead,
                 {{"-0.5", "-0.5", "0-0.5 0.5-2"}, {"-1.5", "-29f", "0-1f 1f-2"}}),
            Case("Head_Left_WithHole_SmallHandle", With(Trimmed(1, 2, 3), 9, 3), {9}, kHead,
                 {{"-0.5", "-0.5", "8.5-12"}, {"-1.5", "-1", "8-12"}}),
            Case("Head_Left_WithHole_BigHandle", With(Trimmed(1, 2, 1, 2), 3), {3}, kHead,
                 {{"-0.5", "-0.5", "2.5-4"}, {"-1.5", "-1", "2-4"}}),
            Case("Head_MultipleTracks", Trimmed(2, 5), {1, 2, 3}, kHead,
                 {{"0.5", "0.5", "V0 V1: 0-1.5 1.5-2"}, {"-0.5", "-0.5", "V0 V1: 0-0.5 0.5-2"}}, "V0 V1"),
            Case("Tail_Left_Butted", Trimmed(1, 3), {1}, kTail,
                 {{"-0.5", "-0.5", "1-1.5 1.5-3"}, {"-1.5", "-29f", "1-1+1f 1+1f-3"}}),
            Case("Tail_Left_WithHole", With(Trimmed(1, 2), 3), {1}, kTail,
                 {{"-0.5", "-0.5", "1-1.5"}, {"-1.5", "-29f", "1-1+1f"}}),
            Case("Tail_Right_SmallHandle", Trimmed(1, 3, 3), {3}, kTail,
                 {{"0.5", "0.5", "3-6.5 6.5-9"}, {"1.5", "1", "3-7 7-9"}}),
            Case("Tail_Right_BigHandle", Trimmed(1, 3, 1, 2), {1}, kTail,
                 {{"0.5", "0.5", "1-2.5 2.5-3"}, {"1.5", "29f", "1-2+29f 2+29f-3"}}),
            Case("Tail_Right_WithHole_SmallHandle", With(Trimmed(1, 2, 3), 9, 3), {3}, kTail,
                 {{"0.5", "0.5", "3-6.5"}, {"1.5", "1", "3-7"}}),
            Case("Tail_Right_WithHole_BigHandle", With(Trimmed(1, 2, 1, 2), 3), {1}, kTail,
                 {{"0.5", "0.5", "1-2.5"}, {"1.5", "1", "1-3"}}),
            Case("Tail_MultipleTracks", Trimmed(2, 5), {1, 2, 3}, kTail,
                 {{"0.5", "0.5", "V0 V1: 3-4.5 4.5-5"}, {"-0.5", "-0.5", "V0 V1: 3-3.5 3.5-5"}}, "V0 V1"),
        },
        run);
}

}
