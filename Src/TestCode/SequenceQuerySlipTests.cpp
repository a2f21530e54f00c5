/*
 * Runs a table of slip queries against prepared timelines. Each row builds its own timeline,
 * selects clips on it by start time and asks about several offsets in turn. For each offset the
 * row states how much of it should be granted and which layout the feedback group should show. No
 * edit is run, so the queries of a row can share one timeline.
 */
#include "OffsetQueryChecks.h"
#include "SelfTests.h"

namespace CV {

/// A slip stops at the ends of the media of the outer clips of each run, and leaves each of them a frame.
Ulvo::TestPtr CreateSequenceQuerySlipTestSuite()
{
    using namespace TestFixtures;
    // The start times in mClips pick clips on the tracks named in mTracks. Only the last row
    // replaces the default pair of tracks.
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
        // Holds timeline and clips by reference, so it must not outlive this call of run.
        const auto query = [&](const TickTime& inOffset, ITrackItemGroupRef* outFeedback) {
            return timeline->QuerySlipItems(clips, inOffset, kMediaType_Video, outFeedback);
        };
        // An answer reads as offset asked, offset granted, then place(media range) for each clip.
        CheckAnswers(query, inCase.mAnswers);
    };
    // Single shows media 1 to 2 out of 3: asking 1.5 grants 1, where the in point reaches 0, and
    // -1.5 grants -1, where the out point reaches 3. Clips that touch form a run: in
    // Double_Joint_SmallHandle 0.5 moves the first in point from 1 to 0.5, the cut from 6 to 6.5
    // and the last out point from 4 to 3.5. A middle clip, as in Multiple_Joint, only changes
    // place and keeps media 1-4. In Double_Joint_BigHandle the second clip lasts one second, so
    // 1.5 stops at 29f.
    return MakeSuite<Case>("queryslip",
                           {
                               Case("Single", Trimmed(1, 3), {1},
                                    {{"0.5", "0.5", "1-2(0.5-1.5)"},
                                     {"1.5", "1", "1-2(0-1)"},
                                     {"-0.5", "-0.5", "1-2(1.5-2.5)"},
                                     {"-1.5", "-1", "1-2(2-3)"}}),
                               Case("Double_Disjoint", Trimmed(1, 5), {1, 3},
                                    {{"0.5", "0.5", "1-2(0.5-1.5) 3-4(0.5-1.5)"},
                                     {"1.5", "1", "1-2(0-1) 3-4(0-1)"},
                                     {"-0.5", "-0.5", "1-2(1.5-2.5) 3-4(1.5-2.5)"},
                                     {"-1.5", "-1", "1-2(2-3) 3-4(2-3)"}}),
                               Case("Double_Joint_BigHandle", Trimmed(1, 4, 1, 2), {1, 2},
                                    {{"0.5", "0.5", "1-2.5(1.5-3) 2.5-3(2-2.5)"},
                                     {"1.5", "29f", "1-2+29f(1+1f-3) 2+29f-3(2-2+1f)"},
                                     {"-0.5", "-0.5", "1-1.5(2.5-3) 1.5-3(2-3.5)"},
                                     {"-1.5", "-29f", "1-1+1f(2+29f-3) 1+1f-3(2-3+29f)"}}),
                               Case("Double_Joint_SmallHandle", Trimmed(1, 4, 3), {3, 6},
                                    {{"0.5", "0.5", "3-6.5(0.5-4) 6.5-9(1-3.5)"},
                                     {"1.5", "1", "3-7(0-4) 7-9(1-3)"},
                                     {"-0.5", "-0.5", "3-5.5(1.5-4) 5.5-9(1-4.5)"},
                                     {"-1.5", "-1", "3-5(2-4) 5-9(1-5)"}}),
                               Case("Multiple_Disjoint", Trimmed(1, 5), {0, 2, 4},
                                    {{"0.5", "0.5", "0-1(0.5-1.5) 2-3(0.5-1.5) 4-5(0.5-1.5)"},
                                     {"1.5", "1", "0-1(0-1) 2-3(0-1) 4-5(0-1)"},
                                     {"-0.5", "-0.5", "0-1(1.5-2.5) 2-3(1.5-2.5) 4-5(1.5-2.5)"},
                                     {"-1.5", "-1", "0-1(2-3) 2-3(2-3) 4-5(2-3)"}}),
                               Case("Multiple_Joint", Trimmed(1, 5, 3), {3, 6, 9},
                                    {{"0.5", "0.5", "3-6.5(0.5-4) 6.5-9.5(1-4) 9.5-12(1-3.5)"},
                                     {"1.5", "1", "3-7(0-4) 7-10(1-4) 10-12(1-3)"},
                                     {"-0.5", "-0.5", "3-5.5(1.5-4) 5.5-8.5(1-4) 8.5-12(1-4.5)"},
                                     {"-1.5", "-1", "3-5(2-4) 5-8(1-4) 8-12(1-5)"}}),
                               Case("Multiple_Mixed", Trimmed(1, 7, 3), {3, 6, 12, 15},
                                    {{"0.5", "0.5", "3-6.5(0.5-4) 6.5-9(1-3.5) 12-15.5(0.5-4) 15.5-18(1-3.5)"},
                                     {"1.5", "1", "3-7(0-4) 7-9(1-3) 12-16(0-4) 16-18(1-3)"}}),
                               Case("Multiple_Tracks", Trimmed(2, 3), {1},
                                    {{"0.5", "0.5", "V0 V1: 1-2(0.5-1.5)"}, {"1.5", "1", "V0 V1: 1-2(0-1)"}}, "V0 V1"),
                           },
                           run);
}

}
