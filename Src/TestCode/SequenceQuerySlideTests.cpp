#include "OffsetQueryChecks.h"
#include "SelfTests.h"

namespace CV {

/// A slide stops where a neighbour runs out of media or is down to a frame, and where a gap has closed.
Ulvo::TestPtr CreateSequenceQuerySlideTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        Times mClips;
        OffsetAnswers mAnswers;
        std::string_view mTracks = "V0 A0";
    };
    const auto run = [](const Case& inCase) {
        const TestTimeline timeline = inCase.mFixture();
        const ITrackItemSelectionRef clips = timeline.Select(inCase.mClips, inCase.mTracks);
        const auto query = [&](const TickTime& inOffset, ITrackItemGroupRef* outFeedback) {
            return timeline->QuerySlideItems(clips, inOffset, kMediaType_Video, outFeedback);
        };
        CheckAnswers(query, inCase.mAnswers);
    };
    return MakeSuite<Case>(
        "queryslide",
        {
            Case("FirstClip", Trimmed(1, 1), {0}, {{"0.5", "0.5", "0.5-1.5"}, {"-0.5", "0", "0-1"}}),
            Case("Single_Encased_SmallHandle", Trimmed(1, 3, 3), {3},
                 {{"0.5", "0.5", "0-3.5 3.5-6.5 6.5-9"},
                  {"1.5", "1", "0-4 4-7 7-9"},
                  {"-0.5", "-0.5", "0-2.5 2.5-5.5 5.5-9"},
                  {"-1.5", "-1", "0-2 2-5 5-9"}}),
            Case("Single_Encased_BigHandle", Trimmed(1, 3, 1, 2), {1},
                 {{"0.5", "0.5", "0-1.5 1.5-2.5 2.5-3"},
                  {"1.5", "29f", "0-1+29f 1+29f-2+29f 2+29f-3"},
                  {"-0.5", "-0.5", "0-0.5 0.5-1.5 1.5-3"},
                  {"-1.5", "-29f", "0-1f 1f-1+1f 1+1f-3"}}),
            Case("Single_ButtedLeft_SmallHandle", Without(Trimmed(1, 5, 3), 9), {6},
                 {{"0.5", "0.5", "3-6.5 6.5-9.5"},
                  {"1.5", "1", "3-7 7-10"},
                  {"-2.5", "-2.5", "3-3.5 3.5-6.5"},
                  {"-3.5", "-89f", "3-3+1f 3+1f-6+1f"}}),
            Case("Single_ButtedLeft_BigHandle", Without(Trimmed(1, 5, 1, 2), 3), {2},
                 {{"0.5", "0.5", "1-2.5 2.5-3.5"},
                  {"1.5", "1", "1-3 3-4"},
                  {"-0.5", "-0.5", "1-1.5 1.5-2.5"},
                  {"-1.5", "-29f", "1-1+1f 1+1f-2+1f"}}),
            Case("Single_ButtedRight_SmallHandle", Without(Trimmed(1, 5, 3), 6), {9},
                 {{"2.5", "2.5", "11.5-14.5 14.5-15"},
                  {"3.5", "89f", "11+29f-14+29f 14+29f-15"},
                  {"-0.5", "-0.5", "8.5-11.5 11.5-15"},
                  {"-1.5", "-1", "8-11 11-15"}}),
            Case("Single_ButtedRight_BigHandle", Without(Trimmed(1, 5, 1, 2), 2), {3},
                 {{"0.5", "0.5", "3.5-4.5 4.5-5"},
                  {"1.5", "29f", "3+29f-4+29f 4+29f-5"},
                  {"-0.5", "-0.5", "2.5-3.5 3.5-5"},
                  {"-1.5", "-1", "2-3 3-5"}}),
            Case("Multiple_Joint", Trimmed(1, 5, 3), {3, 6, 9},
                 {{"0.5", "0.5", "0-3.5 3.5-6.5 6.5-9.5 9.5-12.5 12.5-15"},
                  {"1.5", "1", "0-4 4-7 7-10 10-13 13-15"},
                  {"-0.5", "-0.5", "0-2.5 2.5-5.5 5.5-8.5 8.5-11.5 11.5-15"},
                  {"-1.5", "-1", "0-2 2-5 5-8 8-11 11-15"}}),
            Case("Multiple_Disjoint", Trimmed(1, 7, 1, 2), {1, 2, 4, 5},
                 {{"0.5", "0.5", "V0: 0-1.5 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5.5 5.5-6.5 6.5-7"},
                  {"1.5", "29f", "V0: 0-59f 59f-89f 89f-119f 119f-149f 149f-179f 179f-209f 209f-7"},
                  {"-0.5", "-0.5", "V0: 0-0.5 0.5-1.5 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5.5 5.5-7"},
                  {"-1.5", "-29f", "V0: 0-1f 1f-31f 31f-61f 61f-91f 91f-121f 121f-151f 151f-7"}},
                 "V0"),
            Case("Multiple_Tracks", Trimmed(2, 3, 1, 2), {1}, {{"0.5", "0.5", "V0 V1: 0-1.5 1.5-2.5 2.5-3"}}, "V0 V1"),
        },
        run);
}

}
