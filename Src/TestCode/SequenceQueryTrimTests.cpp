/*
 * Runs a table of trim queries, each on a timeline of its own. A row selects clips, names the head
 * or tail side and lists offsets with the part that should be granted and the trimmed clip as
 * feedback should show it. Offsets run along the timeline, so a positive one shortens a clip at
 * its head and lengthens it at its tail.
 */
#include "OffsetQueryChecks.h"
#include "SelfTests.h"

namespace CV {

/// A trim stops at the last frame of its clip, at the end of its media, at the next clip and at zero.
Ulvo::TestPtr CreateSequenceQueryTrimTestSuite()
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
        // Passes the same options for every row, so the rows differ only in fixture, clips, side
        // and offset.
        const auto query = [&](const TickTime& inOffset, ITrackItemGroupRef* outFeedback) {
            return QueryTrimItems(timeline.GetEditor(), clips, inCase.mSide, inOffset,
                                  {.mCarryNextItem = true, .mLimitByTransitions = false}, outFeedback);
        };
        CheckAnswers(query, inCase.mAnswers);
    };
    // A one-second clip trimmed by 1.5 gives up 29f and keeps the thirtieth frame. At zero the
    // head cannot go left: -0.5 grants 0 and the feedback still shows 0-1. In
    // TailTrim_Single_ToRight_Butted the clip at 10 grows to 12, where the second trio starts.
    // With several clips selected only the outer one is trimmed, the first for a head and the last
    // for a tail.
    return MakeSuite<Case>("querytrim",
                           {
                               Case("HeadTrim_Single_ToRight", Filled(1, 3), {1}, kHead,
                                    {{"0.5", "0.5", "1.5-2"}, {"1.5", "29f", "1+29f-2"}}),
                               Case("HeadTrim_Single_ToLeft_AtStart", Filled(1, 3), {0}, kHead, {{"-0.5", "0", "0-1"}}),
                               Case("HeadTrim_Single_ToLeft_AtHole", With(Filled(1, 2), 5), {5}, kHead,
                                    {{"-0.5", "-0.5", "4.5-6"}, {"-1.5", "-1", "4-6"}}),
                               Case("HeadTrim_Single_ToLeft_Butted", With(Filled(1, 2), 3, 1, 2), {3}, kHead,
                                    {{"-0.5", "-0.5", "2.5-4"}, {"-1.5", "-1", "2-4"}}),
                               Case("HeadTrim_Multiple_ToRight", Filled(2, 3), {0, 1, 2}, kHead,
                                    {{"0.5", "0.5", "V1 A1: 0.5-1"}, {"1.5", "29f", "V1 A1: 29f-1"}}, "V1 A1"),
                               Case("TailTrim_Single_ToLeft", Filled(1, 3), {1}, kTail,
                                    {{"-0.5", "-0.5", "1-1.5"}, {"-1.5", "-29f", "1-1+1f"}}),
                               Case("TailTrim_Single_ToRight_AtEnd", With(Filled(1, 1), 1), {1}, kTail,
                                    {{"0.5", "0.5", "1-2.5"}, {"1.5", "1", "1-3"}}),
                               Case("TailTrim_Single_ToRight_AtHole", With(Trios(1, 2, 3), 9), {9}, kTail,
                                    {{"0.5", "0.5", "9-10.5"}, {"1.5", "1", "9-11"}}),
                               Case("TailTrim_Single_ToRight_Butted", With(Trios(1, 2, 3), 10, 1, 2), {10}, kTail,
                                    {{"0.5", "0.5", "10-11.5"}, {"1.5", "1", "10-12"}}),
                               Case("TailTrim_Multiple_ToLeft", Filled(2, 3), {0, 1, 2}, kTail,
                                    {{"-0.5", "-0.5", "V1 A1: 2-2.5"}, {"-1.5", "-29f", "V1 A1: 2-2+1f"}}, "V1 A1"),
                           },
                           run);
}

}
