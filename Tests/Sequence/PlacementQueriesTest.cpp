/*
 * Checks the answers a sequence gives before an edit is made: where a ripple starts, how far a gap
 * can close, which track can take a composite, and why an edit would be refused. Timelines are
 * built from layout strings and queried either through the editor interface or, by way of Impl(),
 * on the implementation behind it. Results that are sets or tables are turned into text by
 * Describe, so one string comparison covers tracks, times and order. Locks, links and edits stay
 * on a timeline, so within a test later expectations build on the earlier steps.
 */
#include "TestLayouts.h"
#include <Plinth/ApplicationInfo.h>

using namespace CV;

namespace {

class PlacementQueriesTest : public SequenceTestBase {
protected:
    // Gives a form such as "V0@2": track, then start time. Anything that is not video is written
    // as "A".
    static std::string Describe(const TrackItemInfo& inInfo)
    {
        const std::string track =
            (inInfo.mMediaType == kMediaType_Video ? "V" : "A") + std::to_string(inInfo.mTrackIndex);
        return track + "@" + Text(inInfo.mStart);
    }
    // Calls itself for nested containers and ends at the overload for a single item. A set becomes
    // "[V0@2 A0@3]" and a table of sets "[[V0@2 A0@2]]"; an empty one gives "[]", so it still
    // shows in a comparison.
    template <class Infos> static std::string Describe(const Infos& inInfos)
    {
        std::string text;
        for (const auto& info : inInfos) text += (text.empty() ? "" : " ") + Describe(info);
        return "[" + text + "]";
    }
    static SequenceResult QueryAdd(const TestTimeline& inTimeline, const ITrackItemSelectionRef& inItems,
                                   double inOffset, bool inInsert = false, bool inCheckCircles = true)
    {
        return QueryAddItems(inTimeline.GetEditor(), inItems, TickTime(inOffset),
                             {.mInsert = inInsert, .mCheckCircularDependencies = inCheckCircles});
    }
};

// At time 2, V0 has a clip starting right there. The clip 1-3 on A0 is already running, so the
// ripple starts with the next one, at 3. V1 has nothing from 2 on and is not listed. Skipping
// passes over only a clip that starts exactly at the time, which moves V0 on to 5 and leaves A0
// and A1 unchanged.
TEST_F(PlacementQueriesTest, ARippleBeginsAtTheFirstWholeClipOfEachUnlockedTrackOrAtItsPartner)
{
    TestTimeline timeline = Make("V0: 0-2 2-3 5-6 | A0: 1-3 3-4 | V1: 0-1 | A1: 4-5 7-8");
    const auto heads = [&](bool inSkip) {
        TrackItemInfoSet found;
        Impl(timeline)->GenerateRippleHeadItemInfoList(Time("2"), inSkip, found);
        return Describe(found);
    };
    EXPECT_EQ(heads(false), "[V0@2 A0@3 A1@4]");
    EXPECT_EQ(heads(true), "[V0@5 A0@3 A1@4]");

    TrackItemInfoSet found;
    const ITrackItemGroupRef dragged(Pick(timeline, "V0: 2-3 | A0: 3-4 | A1: 4-5"));
    Impl(timeline)->GenerateRippleHeadItemInfoListForAnimation(Time("2"), dragged, false, found);
    // Dragged clips do not count as heads. V0 and A1 go on to their next clips, and A0, whose only
    // later clip is dragged, drops out.
    EXPECT_EQ(Describe(found), "[V0@5 A1@7]");

    Link(timeline, "V0: 2-3 | A0: 1-3");
    Link(timeline, "V0: 5-6 | A1: 4-5"); // they only touch
    timeline.Lock("A1");
    // The clip at 2 on V0 brings in its linked partner on A0, although that starts at 1, before
    // the ripple. When the V0 clip is skipped, its partner is not brought in either and A0 is back
    // at 3. A1 is locked and no longer appears.
    EXPECT_EQ(heads(false), "[V0@2 A0@1]");
    EXPECT_EQ(heads(true), "[V0@5 A0@3]");
}

// V1 keeps its sync lock and A1 is locked, so neither is listed. The first call adds V0, V2 and
// A0. In the second the map sends the V0 clip to track 3, which is listed in place of 0, and the
// V2 clip to track 9, which the layout does not have and which adds nothing. Both calls append to
// the same vectors, hence the repeated 0 for audio.
TEST_F(PlacementQueriesTest, OnlyTracksThatWouldStayBehindAreSyncLockedForAnEdit)
{
    TestTimeline timeline = Make("V0 V1 V2 A0 A1: 0-1 | V3:");
    for (const char* const name : {"V0", "V2", "V3", "A0", "A1"})
        timeline.Execute(ITrackRef(timeline.GetTrack(name))->CreateSetSyncLockedAction(false));
    timeline.Lock("A1");
    const ITrackItemGroupRef clips(Pick(timeline, "V0 V1 V2 A0 A1: 0-1"));
    const TrackIndexMap moved{{TrackItemInfo(timeline.GetClip("V0", 0.0)), 3},
                              {TrackItemInfo(timeline.GetClip("V2", 0.0)), 9}};
    std::vector<UInt32> video, audio;
    Impl(timeline)->BuildTemporarySyncLockTrackInfoFromSelection(clips, {}, {}, video, audio);
    Impl(timeline)->BuildTemporarySyncLockTrackInfoFromSelection(clips, moved, {}, video, audio);
    EXPECT_EQ(video, (std::vector<UInt32>{0, 2, 3}));
    EXPECT_EQ(audio, (std::vector<UInt32>{0, 0}));
}

// V1 is not among the tracks of the selection, so its clip at 2 is ignored. A clip already running
// at the start of the range counts as starting there: 0.5 to 3 gives 0.5. A clip running past the
// end is not counted: 3 to 6 gives 5, not 6. In an empty range such as 2.5 to 3, the next start
// falls back to the end and the previous end to the start.
TEST_F(PlacementQueriesTest, FindsTheNearestClipOnTheTracksOfASelection)
{
    const TestTimeline timeline = Make("V0: 0-1 4-5 | A0: 0-2 5-7 | V1: 2-4");
    const ITrackItemGroupRef clips(Pick(timeline, "0-1"));
    const double cases[][4] = {{2, 9, 4, 7}, {0.5, 3, 0.5, 2}, {2.5, 3, 3, 2.5}, {3, 6, 4, 5}, {0, 0.5, 0, 0}};
    for (const auto& [start, end, nextStart, previousEnd] : cases) {
        EXPECT_EQ(Impl(timeline)->FindNextClipStart(TickTime(start), TickTime(end), clips), TickTime(nextStart));
        EXPECT_EQ(Impl(timeline)->FindPreviousClipEnd(TickTime(start), TickTime(end), clips), TickTime(previousEnd));
    }
}

// The offsets pair the start of each stretch covered by the clips with how far it can close.
// Removing V0: 0-2 while A0 is free only from 1 to 1.5 gives -0.5. One stretch that can close is
// enough for Ok, as "0:-1 3:0" shows. Clips that overlap, such as 0-2 and 1-3, are split at their
// edges into three stretches.
TEST_F(PlacementQueriesTest, ARippleDeleteNeedsOneStretchThatEveryUnlockedTrackCanFollow)
{
    const struct {
        const char *mLayout, *mClips, *mLocked;
        SequenceResult mResult;
        const char* mOffsets;
    } cases[] = {
        {"0-1 1-2", "0-1", "", kSequenceResult_Ok, "0:-1"},
        {"0-1 1-2", "V0: 0-1", "", kSequenceResult_RippleBlocked, "0:0"},
        {"0-1 1-2", "V0: 0-1", "A0", kSequenceResult_Ok, "0:0"},
        {"0-1 1-2", "V0: 0-1", "V0", kSequenceResult_LockedObject, "0:0"},
        {"0-1 1-2", "", "", kSequenceResult_InvalidSelection, ""},
        {"V0: 0-2 2-3 | A0: 0-1 1.5-3", "V0: 0-2", "", kSequenceResult_Ok, "0:-0.5"},
        {"V0: 0-1 3-4 4-5 | A0: 2-4 4-5", "V0: 0-1 3-4", "", kSequenceResult_Ok, "0:-1 3:0"},
        {"V0: 0-2 | A0: 1-3", "V0: 0-2 | A0: 1-3", "", kSequenceResult_Ok, "0:-1 1:-1 2:-1"},
    };
    for (const auto& [layout, clips, locked, result, expectedOffsets] : cases) {
        SCOPED_TRACE(testing::Message() << layout << ", " << clips << ", locked " << locked);
        const TestTimeline timeline = Make(layout);
        if (*locked) timeline.Lock(locked);
        const ITrackItemSelectionRef selection = Pick(timeline, clips);
        EXPECT_EQ(timeline->QueryRemoveItems(selection, true), result);
        // Without a ripple nothing has to follow, so only the blocked result turns into Ok; a
        // locked or empty selection is refused either way.
        const SequenceResult withoutRipple = result == kSequenceResult_RippleBlocked ? kSequenceResult_Ok : result;
        EXPECT_EQ(timeline->QueryRemoveItems(selection, false), withoutRipple);

        std::vector<std::pair<TickTime, TickTime>> offsets;
        timeline->QueryBlockingRippleDeleteOffset(selection, offsets);
        std::string text;
        for (const auto& [start, offset] : offsets)
            text += (text.empty() ? "" : " ") + Text(start) + ":" + Text(offset);
        EXPECT_EQ(text, expectedOffsets);
    }
}

// Between 0.5 and 2 the gap on A0 runs from 1 to 1.52, and whole frames leave 0.5 of its 0.52.
// Both tracks are empty from 2 to 2.2, so that range closes fully. Extracting 3-4 from A0 is
// blocked by the V0 clip in the same place until V0 is locked and no longer has to follow.
TEST_F(PlacementQueriesTest, ARangeClosesByWholeFramesAsFarAsTheTightestTrackLetsIt)
{
    const TestTimeline timeline = Make("V0: 3-4 4-5 | A0: 0-1 1.52-2");
    EXPECT_EQ(Impl(timeline)->GetLegalRippleDeleteOffset(Time("0.5"), Time("2")), Time("-0.5"));
    EXPECT_EQ(Impl(timeline)->GetLegalRippleDeleteOffset(Time("2"), Time("2.2")), Time("-0.2"));
    EXPECT_EQ(timeline->QueryExtractTrack(kMediaType_Audio, 0, Time("0.5"), Time("2")), kSequenceResult_Ok);
    EXPECT_EQ(timeline->QueryExtractTrack(kMediaType_Audio, 0, Time("3"), Time("4")), kSequenceResult_RippleBlocked);
    timeline.Lock("V0");
    EXPECT_EQ(timeline->QueryExtractTrack(kMediaType_Audio, 0, Time("3"), Time("4")), kSequenceResult_Ok);
    EXPECT_EQ(timeline->QueryExtractTrack(kMediaType_Video, 0, Time("3"), Time("4")), kSequenceResult_LockedObject);
}

// The composite spans all the chosen clips, so a clip left out can be in its way even on a track
// it was chosen from. In the fourth case it would cover 0-2 on V0, where 1-2 stays behind, so it
// goes to V1. The answer can be a track that the layout does not have yet, as with V0 and A0
// alone, and sound without pictures gets no track.
TEST_F(PlacementQueriesTest, ACompositeKeepsOtherClipsAboveAndBelowItOnAnUnlockedTrack)
{
    const struct {
        const char *mLayout, *mClips, *mLocked;
        SInt32 mTrack;
        bool mAudioInPlace;
    } cases[] = {
        {"V1 V2 A0: 0-2", "V1 V2 A0: 0-2", "", 1, true},
        {"V1 V2 A0: 0-2", "V1 V2 A0: 0-2", "V1 A0", 2, false},
        {"V1 V2: 0-2 | V3: | V4:", "V1 V2: 0-2", "V1 V2 V3", 4, false},
        {"V0: 0-1 1-2 | V1: 0-2", "V0: 0-1 | V1: 0-2", "", 1, false},
        {"V0: 0-1 | V1: 1-2 | V2: | V3: 1-2", "V0: 0-1 | V3: 1-2", "", 2, false},   // hidden by V3, so it stays below
        {"V0: 0-1 | V1: 0-1 | V2: 1-2 | V3:", "V0: 0-1 | V2: 1-2", "V0", 3, false}, // hides V0, so it stays above
        {"V0 A0: 0-1 1-2 2-3", "V0 A0: 0-1 2-3", "", 1, false},
        {"A0 A1: 0-1", "A0 A1: 0-1", "", ISequenceEditor::kNoCompifyTrack, false},
    };
    for (const auto& [layout, clips, locked, track, expectedInPlace] : cases) {
        const TestTimeline timeline = Make(layout);
        if (*locked) timeline.Lock(locked);
        // Starts with the opposite of what is expected, so a query that never sets the flag fails
        // the check.
        bool audioInPlace = !expectedInPlace;
        EXPECT_EQ(timeline->QueryCompify(Pick(timeline, clips), audioInPlace), track) << layout << ", " << locked;
        EXPECT_EQ(audioInPlace, expectedInPlace) << layout << ", " << locked;
    }
}

// Only clips cut in two leave a new piece. A range from 1 to 1.99 merely trims the head of the A1
// clip, which starts at 1, so A1 is missing from both lists. The video pieces start on the frame
// at 2, the sound at exactly 1.99. A range that reaches the end at 3 leaves no tails to list.
TEST_F(PlacementQueriesTest, ListsTheNewPiecesOfClipsThatAreCutTogether)
{
    TestTimeline timeline = Make("V0 A0 V1: 0-3 | A1: 1-3");
    Link(timeline, "V0 A0: 0-3 | A1: 1-3");
    Group(timeline, "V0 A0 V1: 0-3 | A1: 1-3");
    const auto tables = [&](const char* inStart, const char* inEnd, const TrackFlagList& inTracks) {
        TrackItemInfoTable links, groups;
        Impl(timeline)->BuildRelinkingTableForLift(Time(inStart), Time(inEnd), inTracks, links);
        Impl(timeline)->BuildRegroupingTableForLift(Time(inStart), Time(inEnd), inTracks, groups);
        return Describe(links) + " " + Describe(groups);
    };
    const TrackFlagList all = TestTimeline::AllTracks();
    EXPECT_EQ(tables("1", "1.99", all), "[[V0@2 A0@1.99]] [[V0@2 A0@1.99 V1@2]]");
    EXPECT_EQ(tables("1", "3", all), "[] []");
    // An empty range acts as a cut. With only video flagged, V0 is the single linked clip that is
    // cut, and one piece alone makes no link, while V0 and V1 together still make a group.
    EXPECT_EQ(tables("2", "2", {{kMediaType_Video, {true, true}}}), "[] [[V0@2 V1@2]]");
    timeline.Lock("V0");
    EXPECT_EQ(tables("2", "2", all), "[[A0@2 A1@2]] [[A0@2 V1@2 A1@2]]");

    Plinth::SetApplicationInfo({.type = Plinth::kApplicationType_CutsOffHeads});
    // With this application type a plain cut makes the heads the new pieces, listed at the
    // original starts 0 and 1. A range that takes something out still lists the tails.
    EXPECT_EQ(tables("2", "2", all), "[[A0@0 A1@1]] [[A0@0 V1@0 A1@1]]");
    EXPECT_EQ(tables("1.5", "2", all), "[[A0@2 A1@2]] [[A0@2 V1@2 A1@2]]");
    Plinth::SetApplicationInfo({});
}

// The earliest clip sets the limit, and one video clip in the selection is enough to require whole
// frames. From 1.03, video can go back only by 1, while sound alone reaches zero with -1.03. In
// the last case the sound at 1.03 sets the limit and the video rounds it to -1.
TEST_F(PlacementQueriesTest, AMoveIsWholeFramesAndNeverBeforeZero)
{
    const struct {
        const char *mClips, *mOffset, *mAligned;
    } cases[] = {{"V0: 1-2", "0.51", "0.5"},    {"V0: 1-2", "-5", "-1"},     {"V0: 1.03-2", "-5", "-1"},
                 {"A0: 1.03-2", "-5", "-1.03"}, {"A0: 1-2", "0.51", "0.51"}, {"V0: 2-3 | A0: 1.03-3", "-5", "-1"}};
    for (const auto& [clips, offset, aligned] : cases) {
        const TestTimeline timeline = Make(clips);
        EXPECT_EQ(Text(Impl(timeline)->AlignOffsetForMove(Pick(timeline, clips), Time(offset), kMediaType_Any)),
                  aligned);
    }
}

// The limit itself is allowed: two seconds placed at 86398 end exactly at 86400. An insert also
// counts what it pushes, so the clip ending at 86399 would end at 86401, though the new clips go
// in at 0.
TEST_F(PlacementQueriesTest, RefusesWhatWouldEndAfterADay)
{
    const ITrackItemSelectionRef clips = TestTimeline::NewClips(1, 2.0);
    for (const bool inserts : {false, true}) {
        EXPECT_EQ(QueryAdd(Make("0-1"), clips, 86398.0, inserts), kSequenceResult_Ok);
        EXPECT_EQ(QueryAdd(Make("0-1"), clips, 86398.5, inserts), kSequenceResult_TooLong);
    }
    EXPECT_EQ(QueryAdd(Make("A0: 86398-86399"), clips, 0.0, false), kSequenceResult_Ok);
    EXPECT_EQ(QueryAdd(Make("A0: 86398-86399"), clips, 0.0, true), kSequenceResult_TooLong);

    // An insert of sound pushes pictures too.
    const TestTimeline sound = Make("A0: 0-2"), late = Make("V0: 18017990-18017999");
    // The overwrite leaves the late clip in place and is accepted, although that clip lies far
    // beyond 86400. The insert would move its end from 18017999 to 18018001.
    EXPECT_EQ(QueryAdd(late, Pick(sound, "A0: 0-2"), 0.0, false), kSequenceResult_Ok);
    EXPECT_EQ(QueryAdd(late, Pick(sound, "A0: 0-2"), 0.0, true), kSequenceResult_TooLong);
}

TEST_F(PlacementQueriesTest, RefusesAClipThatPlaysTheSequenceAtAnyDepth)
{
    TestTimeline inner = Make("0-1"), middle = Make("0-1"), outer = Make("0-1");
    middle.Execute(middle.Overwrite(Nest(inner), 1.0));
    outer.Execute(outer.Overwrite(Nest(middle), 1.0));
    EXPECT_EQ(QueryAdd(outer, Nest(inner), 0.0), kSequenceResult_Ok);
    EXPECT_EQ(QueryAdd(inner, Nest(inner), 0.0), kSequenceResult_CircularDependency);
    EXPECT_EQ(QueryAdd(inner, Nest(outer), 0.0), kSequenceResult_CircularDependency);
    EXPECT_EQ(QueryAdd(inner, Nest(outer), 0.0, false, /*inCheckCircles=*/false), kSequenceResult_Ok);

    // The set gathers the sequences already searched, here outer, middle and inner, and cuts the
    // search short when it meets one again. A new question therefore needs an empty set: with the
    // used one, even inner, which outer does play, is not found.
    std::set<ISequenceRef> visited;
    EXPECT_FALSE(outer.GetSequence()->ContainsSequence(Make("0-1").GetSequence(), visited));
    EXPECT_EQ(visited.size(), 3u);
    EXPECT_FALSE(outer.GetSequence()->ContainsSequence(inner.GetSequence(), visited)); // not searched again
}

// Every edit runs on the result of the one before. With no video the razor cuts at 1.01; in the
// film it cuts both V0 and A0 at 1. The razor for a single audio track still cuts at 0.51.
// Inserting 1.5 to 1.51 shrinks to nothing on frames, while 0.99 to 2.01 becomes 1 to 2 and pushes
// the last V0 clip to 2-3. V1 is locked and stays whole.
TEST_F(PlacementQueriesTest, CutsAndRangesGoOntoVideoFramesOnceThereIsVideo)
{
    TestTimeline sound = Make("A0: 0-2");
    sound.CheckEdit(sound->CreateRazorAction(Time("1.01"), kMediaType_Any), "A0: 0-1.01 1.01-2");

    TestTimeline film = Make("V0 A0 V1: 0-2");
    film.Lock("V1");
    film.CheckEdit(film->CreateRazorAction(Time("1.01"), kMediaType_Any), "0-1 1-2 | V1: 0-2");
    film.CheckEdit(film->CreateRazorTrackAction(kMediaType_Audio, 0, Time("0.51"), false, kMediaType_Any),
                   "A0: 0-0.51 0.51-1 1-2");
    film.CheckEdit(film->CreateRazorTrackGroupAction(kMediaType_Video, Time("0.51"), kMediaType_Any),
                   "V0: 0-0.5 0.5-1 1-2");
    film.CheckEdit(film->CreateInsertAction(Time("1.5"), Time("1.51"), kMediaType_Any), "V0: 0-0.5 0.5-1 1-2");
    film.CheckEdit(film->CreateInsertAction(Time("0.99"), Time("2.01"), kMediaType_Any),
                   "V0: 0-0.5 0.5-1 2-3 | V1: 0-2");
    film.CheckEdit(film->CreateClipTrackShiftAction(kMediaType_Video, 0, Time("2"), Time("3"), Time("-0.5")),
                   "V0: 0-0.5 0.5-1 1.5-2.5");
}

// A null selection and an empty one fail different conditions. A plain selection is a group but
// not a link, so it cannot be unlinked. An extract needs an end after its start, and a razor just
// below zero is refused rather than moved to 0.
TEST_F(PlacementQueriesTest, BuildsNoActionFromArgumentsThatCannotBeMeant)
{
    const TestTimeline timeline = Make("0-1");
    const ITrackItemSelectionRef none = Pick(timeline, ""), one = Pick(timeline, "V0: 0-1");
    const TickTime second(1.0);
    ExpectContract("inSelection != NULL", [&] { timeline->QuerySlipItems({}, second, kMediaType_Any); });
    ExpectContract("srcGroupImpl->GetItemCount() > 0", [&] { timeline.Move(none, 1.0); });
    ExpectContract("inGroup->GetItemCount() >= 2", [&] { timeline->CreateLinkItemsAction(one); });
    ExpectContract("linkImpl != NULL", [&] { timeline->CreateUnlinkItemsAction(ITrackItemGroupRef(one)); });
    ExpectContract("inEnd > inStart", [&] { timeline->CreateExtractTrackAction(kMediaType_Video, 0, second, second); });
    ExpectContract("inTrackIndex < GetTrackGroup(inMediaType)->GetClipTrackCount()",
                   [&] { timeline->CreateLiftTrackAction(kMediaType_Video, 1, kTime_Zero, second); });
    ExpectContract("inPosition >= qelmediatypes::kTime_Zero", [&] { timeline.Razor(-0.001); });
}

}
