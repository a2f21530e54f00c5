/*
 * Runs tables of timeline edits, each row naming a layout, an edit to build on it and the layout
 * expected afterwards. Rows that should succeed go through Check, which hands them one by one to
 * Run; rows that should fail go through CheckRefused, which executes the edit itself and compares
 * the timeline before and after. One test, on how far a ripple trim may go, has its own loop,
 * because it compares a query with the trims that follow from it. Each row gets a new Timeline, so
 * rows share no tracks, only the fixture's mReports, which has to be emptied between them.
 */
#include "TestEditing.h"
#include <Track/TestSoundness.h>
#include <optional>

// What each edit leaves on the tracks. Every case is done, undone and redone.
namespace TestEditing {
namespace {

using Layouts = std::vector<std::string_view>;

// A row for Check. mAfter may leave tracks out, and those are not thereby expected to be empty:
// moving only the V0 clip of "0-1" expects "V0: 1-2", although the A0 clip is still there, as the
// links of that row show. A track that must be empty is written with nothing after its colon, as
// in "V0: | A0: 0-1".
struct Case {
    // Times are in seconds, and a layout without track names stands for V0 and A0 alike. The
    // parentheses hold the part of the media that a clip shows. Where they are left out of a
    // starting layout, media begins at 10, so the right half of "0-1" after a cut at 0.5 is
    // "0.5-1(10.5-11)".
    std::string_view mBefore;
    std::function<IActionRef(Timeline&)> mEdit;
    std::string_view mAfter;
    /// They are compared where a case has them.
    std::optional<Layouts> mLinks = {}, mGroups = {};
    // As a default member initializer in an aggregate, current() yields the place where the row is
    // written, not this line. Leave it out of the rows, so that a failure points at the right one.
    std::source_location mRow = std::source_location::current();
};
// Variadic, so that commas inside braces and between calls reach the lambda. In EDIT(t.Lock("V0"),
// t.Razor(1)) the comma operator runs the lock first and returns only the razor action. The lambda
// captures nothing, which is why the helpers and constants that the tests declare for use inside
// it are static or are constexpr values that need no capture.
#define EDIT(...) [](Timeline& t) { return __VA_ARGS__; }

constexpr std::string_view kOne = "0-1", kTwo = "0-1 1-2", kThree = "0-1 1-2 2-3", kFive = "0-1 1-2 2-3 3-4 4-5";
// kPattern has a gap at 3-4, for edits that begin, end or land in empty room.
constexpr std::string_view kLongTwo = "0-3 3-6", kPattern = "0-1 1-2 2-3 4-5 5-6 6-7";
// Each clip starts one second into its media, so a head can be pulled out by up to a second before
// the media runs out. The points also show which clip gave or took time.
constexpr std::string_view kTrimmed = "0-1(1-2) 1-2(1-2) 2-3(1-2)";
constexpr std::string_view kSevenTrimmed = "0-1(1-2) 1-2(1-2) 2-3(1-2) 3-4(1-2) 4-5(1-2) 5-6(1-2) 6-7(1-2)";
// The transitions on the cuts at 3 and 6 reach half a second into both neighbours, and the first
// and last clip have one at their outer end. This shows which transitions follow an edit and which
// are lost by it.
constexpr std::string_view kJoined = "0-3 3-6 6-9 In0-1 T2.5-3.5 T5.5-6.5 Out8-9";
constexpr std::string_view kDissolve = "0-3 3-6 T2.5-3.5";
// The gap at 6-8 lies on both tracks, so the second trio can move at most two seconds to the left
// on either of them.
constexpr std::string_view kTwoTrios = "V0 V1: 0-2 2-4 4-6 8-10 10-12 12-14";
// Not the same as leaving the field out: an empty optional skips the comparison, whereas this list
// is passed on and expects that no links or groups are left.
const Layouts kNone;

struct EditTable : QuietTest {
    // A row that throws is recorded by EXPECT_NO_THROW and the loop goes on, so one run shows the
    // failures of all rows.
    void Check(const std::vector<Case>& inCases)
    {
        for (const Case& row : inCases) {
            // Attaches the row's place and starting layout to failures raised while it runs, as
            // the expectations themselves sit in shared functions.
            const testing::ScopedTrace trace(row.mRow.file_name(), static_cast<int>(row.mRow.line()), row.mBefore);
            EXPECT_NO_THROW(Run(row));
            // A successful edit must report nothing. Taking the reports here also keeps those of
            // one row from being counted in the next.
            EXPECT_EQ(mReports.Take(), std::vector<std::string>());
        }
    }

    struct Refusal {
        std::string_view mBefore;
        std::function<IActionRef(Timeline&)> mEdit;
        std::source_location mRow = std::source_location::current();
    };
    // Expects the refusal from Execute, not from building the action: mEdit is called outside
    // EXPECT_ANY_THROW, so a throw from there would end the test. A refused edit has to raise
    // exactly one report and leave the layout, the soundness of the sequence and the number of
    // undoable actions as they were.
    void CheckRefused(const std::vector<Refusal>& inCases)
    {
        for (const Refusal& row : inCases) {
            const testing::ScopedTrace trace(row.mRow.file_name(), static_cast<int>(row.mRow.line()), row.mBefore);
            Timeline timeline(row.mBefore);
            // Built before the count and the layout are taken, so that whatever the row does to
            // set up its timeline belongs to the state that must survive the refusal.
            const IActionRef edit = row.mEdit(timeline);
            const IExecutorRef executor = timeline.GetExecutor();
            const UInt32 count = executor->GetUndoableActionCount();
            const std::string before = TimelineLayout::Describe(timeline.GetSequence());
            // Drops reports made while the edit was built, so that the single one expected below
            // comes from Execute.
            mReports.Take();
            EXPECT_ANY_THROW(executor->Execute(edit));
            EXPECT_EQ(mReports.Take().size(), 1u);
            EXPECT_EQ(TimelineLayout::Describe(timeline.GetSequence()), before);
            EXPECT_TRUE(IsSound(timeline.GetSequence()));
            EXPECT_EQ(executor->GetUndoableActionCount(), count);
        }
    }

    static void Run(const Case& inCase)
    {
        Timeline timeline(inCase.mBefore);
        // The lambda is the check for the edited state and is handed to CheckEdit along with the
        // action. It reads the sequence anew at each call, so it must not depend on items
        // remembered from an earlier state.
        timeline.CheckEdit(inCase.mEdit(timeline), [&] {
            timeline.CheckTracks(inCase.mAfter);
            EXPECT_TRUE(IsSound(timeline.GetSequence()));
            if (inCase.mLinks) timeline.CheckLinks(*inCase.mLinks);
            if (inCase.mGroups) timeline.CheckGroups(*inCase.mGroups);
        });
    }
};

TEST_F(EditTable, AnOverwriteTakesItsRoomAndMovesNothing)
{
    // In the first row a clip of one second lands at 0.5 across the cut at 1: the left clip keeps
    // 10-10.5, the right one starts at 1.5 with media from 10.5, and nothing shifts. In the last
    // row all tracks are listed, so the range 1-2 is cleared on A0 too, though the new item is
    // only video.
    Check({
        {kTwo, EDIT(t.Overwrite(t.NewClips(1, 1), 0.5)), "0-0.5(10-10.5) 0.5-1.5(0-1) 1.5-2(10.5-11)"},
        {kPattern, EDIT(t.Overwrite(t.NewClips(1, 2), 2.5)), "0-1 1-2 2-2.5 2.5-4.5 4.5-5 5-6 6-7"},
        {kOne, EDIT(t.Overwrite(t.NewClips(1, 1), 3)), "0-1 3-4"},
        {kOne, EDIT(t.Overwrite(t.NewClips(1, 1), 0, 1)), "V0 A0 V1 A1: 0-1", Layouts{"0-1", "V1 A1: 0-1"}},
        {"0-3", EDIT(t.AddWith(t.NewVideo(1), 1, {.mTracks = t.AllTracks()})), "V0: 0-1 1-2 2-3 | A0: 0-1 2-3"},
    });
}

TEST_F(EditTable, AnEditWithoutRoomIsRefused)
{
    constexpr std::string_view kThreeLong = "0-2 2-4 4-6";
    static constexpr auto shift = [](Timeline& t, double inStart, double inEnd, double inOffset) {
        return t->CreateClipTrackShiftAction(kMediaType_Video, 0, TickTime(inStart), TickTime(inEnd),
                                             TickTime(inOffset));
    };
    // Each row would put clips over each other, go before zero or use up a clip. Pulling the tail
    // of 4-6 back by 3 exceeds its two seconds, rolling the cut at 2 by 3 would carry it to 5,
    // past the end of 2-4, and sliding that clip by -3 would start it at -1.
    CheckRefused({
        {kThreeLong, EDIT(shift(t, 4, 6, -1))},
        {kThreeLong, EDIT(shift(t, 2, 3, -2))},
        {kThreeLong, EDIT(shift(t, 0, 1, -1))},
        {kThreeLong, EDIT(t.Trim(t.Take({2}), kTail, 1))},
        {kThreeLong, EDIT(t.Trim(t.Take({2}), kHead, 2))},
        {kThreeLong, EDIT(t.Trim(t.Take({2}), kTail, -3, {.mRipple = true}))},
        {"V0: 2-3 3-5 6-7", EDIT(t.Trim(t.Take({2}, "V0"), kTail, -3.5, {.mRipple = true, .mCarryNextItem = true}))},
        {kThreeLong, EDIT(t.Roll({2}, kHead, 3))},
        {kThreeLong, EDIT(t.Slip({0, 2}, 5))},
        {kThreeLong, EDIT(t.Slide({2}, -3))},
    });
}

// The clips that move end two seconds before the end of time.
TEST_F(EditTable, NothingGoesBeyondTheEndOfTime)
{
    // kLate has exactly two seconds left and kLast has none, so the same edit is tried with 2,
    // which must fit, and with a little or a lot more, which must not.
    constexpr std::string_view kLate = "0-1 18017990-18017998", kLast = "0-1 18017992-18018000";
    constexpr std::string_view kLonger = "0-1 18017990-18018000";
    static constexpr double kStart = 18017990, kEnd = kTrackTime_Max.ToSeconds();
    // Makes room from 1 to inEnd, so the late clip moves by inEnd - 1: with 3 it moves two seconds
    // and ends exactly at 18018000.
    static constexpr auto insert = [](Timeline& t, double inEnd) {
        return t->CreateInsertAction(TickTime(1.0), TickTime(inEnd));
    };
    static constexpr auto shift = [](Timeline& t, double inOffset) {
        return t->CreateClipTrackShiftAction(kMediaType_Video, 0, TickTime(kStart), TickTime(kEnd), TickTime(inOffset));
    };
    static constexpr TrimOptions kStretch{.mRateStretch = true};
    // The last two rows start from kLast and show that a clip touching the end can still be
    // brought back: extracting 0-18017992 leaves it at 0-8.
    Check({
        {kLate, EDIT(insert(t, 3)), kLast},
        {kLate, EDIT(t.Move(t.Take({kStart}), 2)), kLast},
        {kLate, EDIT(t.Slide({kStart}, 2)), kLast},
        {kLate, EDIT(t.Trim(t.Take({kStart}), kTail, 2)), kLonger},
        {kLate, EDIT(t.RippleTrim(0, kTail, 2)), "0-3 18017992-18018000"},
        {kLate, EDIT(t.RippleTrim(0, kHead, -2)), "0-3 18017992-18018000"},
        {kLast, EDIT(t.RippleDelete(t.Take({0}))), "18017991-18017999"},
        {kLast, EDIT(t.Extract(0, 18017992)), "0-8"},
    });
    // The excess of 0.04 is just over one frame of 1/30 second, so it cannot be lost in rounding
    // to frames. The rows with kEnd and its double try offsets that are themselves as long as the
    // timeline or longer.
    CheckRefused({
        {kLate, EDIT(insert(t, 3.04))},
        {kLate, EDIT(insert(t, kEnd))},
        {kLate, EDIT(shift(t, 2.04))},
        {kLate, EDIT(shift(t, kEnd))},
        {kLate, EDIT(shift(t, 2 * kEnd))},
        {kLate, EDIT(t.Insert(t.NewClips(1, 3), 1))},
        {kLate, EDIT(t.Overwrite(t.NewClips(1, 3), kEnd - 2))},
        {kLate, EDIT(t.Overwrite(t.NewClips(2, kEnd - 1), 0))},
        {kLate, EDIT(t.Move(t.Take({kStart}), 3))},
        {kLate, EDIT(t.Move(t.Take({0}), kEnd))},
        {kLate, EDIT(t.Slide({kStart}, 3))},
        {kLate, EDIT(t.Roll({kStart}, kTail, 3))},
        {kLate, EDIT(t.Trim(t.Take({kStart}), kTail, 3))},
        {kLate, EDIT(t.Trim(t.Take({kStart}), kTail, 3, kStretch))},
        {kLate, EDIT(t.RippleTrim(0, kTail, 3))},
        {kLate, EDIT(t.RippleTrim(0, kTail, 3, kStretch))},
        {kLate, EDIT(t.RippleTrim(0, kHead, -3))},
        {kLate, EDIT(TrackRef(t.GetTrack("V0"))->CreateInsertAction(TickTime(1.0), TickTime(kEnd)))},
        {kLate, EDIT(t.GetClip("V0", 0)->CreateSetStartAction(TickTime(kEnd)))},
        {kLate, EDIT(t.GetClip("V0", 0)->CreateSetEndAction(TickTime(2 * kEnd)))},
        {kLate, EDIT(t.GetClip("V0", 0)->CreateSetEndRelativeAction(TickTime(kEnd)))},
    });
}

// As far as the query says, and not a frame further.
TEST_F(EditTable, ARippleTrimGoesOnUntilSomethingReachesTheEndOfTime)
{
    // With mIgnoreHandles in all three option sets, the growths expected below follow from
    // positions on the tracks alone and not from the length of the media.
    constexpr TrimOptions kPlain{.mRipple = true, .mIgnoreHandles = true};
    constexpr TrimOptions kFill{.mRipple = true, .mFillGaps = true, .mIgnoreHandles = true};
    constexpr TrimOptions kCarry{.mRipple = true, .mCarryNextItem = true, .mIgnoreHandles = true};
    const auto leave = [](Timeline&) {};
    const auto free = [](Timeline& t) { t.FreeFromSyncLock("V1"); };
    const auto lock = [](Timeline& t) { t.Lock("V1"); };
    // The growth holds for both sides of the clip. On a sync-locked V1, a clip ending at 18017998
    // leaves 2 seconds; freed or locked, V1 no longer limits, and the whole 5 asked for is
    // granted. With kFill, "1-2 3-18018000" yields 1, as the gap beside the clip is used up before
    // anything has to move; with kPlain it yields 0.
    const struct {
        std::string_view mLayout;
        std::function<void(Timeline&)> mPrepare;
        double mTime; // of the clip on V0
        TrimOptions mHow;
        double mGrowth;
        std::source_location mRow = std::source_location::current();
    } cases[] = {
        {"V0: 0-1 2-3 | V1: 18017990-18017998", leave, 0, kPlain, 2},
        {"V0: 0-1 2-3 | V1: 18017990-18018000", free, 0, kPlain, 5},
        {"V0: 0-1 2-3 | V1: 18017990-18018000", lock, 0, kPlain, 5},
        {"V0: 1-2 2-3 | V1: 0-18018000", leave, 1, kPlain, 5}, // that clip stays
        {"V0: 1-2 3-18018000", leave, 1, kPlain, 0},
        {"V0: 1-2 3-18018000", leave, 1, kFill, 1},
        {"V0: 1-2 3-4 | A0: 18017990-18017999", leave, 1, kFill, 2},
        {"V0: 18017980-18017990 18017990-18017999", leave, 18017980, kCarry, 1},
        {"V0: 18017980-18017999", leave, 18017980, kPlain, 1},
    };
    const TickTime frame(1, qelmediatypes::kFrameRate_Video30), asked(5.0);
    for (const auto& [layout, prepare, time, how, growth, row] : cases) {
        for (const SequenceTrimType side : {kHead, kTail}) {
            const testing::ScopedTrace trace(row.file_name(), static_cast<int>(row.line()),
                                             side == kHead ? "head" : "tail");
            Timeline timeline(layout);
            prepare(timeline);
            const ITrackItemSelectionRef clip = timeline.Take({time}, "V0");
            // A head grows towards earlier times, so its offsets are negative. Multiplying by the
            // sign on the way in and again on the way out lets both sides be compared as positive
            // growth: a head limited to -2 gives 2.
            const SInt64 sign = side == kHead ? -1 : 1;
            const TickTime offset = QueryTrimItems(timeline.GetEditor(), clip, side, asked * sign, how) * sign;
            EXPECT_EQ(TimelineLayout::ToText(offset), TimelineLayout::ToText(TickTime(growth)));
            const auto trim = [&](const TickTime& inGrowth) {
                timeline.GetExecutor()->Execute(
                    CreateTrimItemsAction(timeline.GetEditor(), clip, side, inGrowth * sign, how));
            };
            // Where the query grants everything asked for, no limit was found and there is nothing
            // to exceed. Otherwise one more frame must be refused.
            if (offset < asked) {
                EXPECT_ANY_THROW(trim(offset + frame));
                // The refusal leaves a report, which is expected here and must not stay behind for
                // later.
                mReports.Take();
            }
            // Runs on the same timeline as the refused attempt, so it also relies on that attempt
            // having changed nothing. A growth of 0 must be accepted as well.
            EXPECT_NO_THROW(trim(offset));
        }
    }
}

TEST_F(EditTable, AnAdditionTakesOnlyWhatIsOnNoTrack)
{
    constexpr std::string_view kFour = "0-1 1-2 2-3 3-4";
    // Both actions are arguments and so are built before the first is prepared. The second is
    // therefore made while its items are still on no track, and the conflict can only be found
    // when it is executed.
    static constexpr auto after = [](Timeline& t, const IActionRef& inFirst, const IActionRef& inSecond) {
        t.Prepare(inFirst);
        return inSecond;
    };
    static constexpr auto twice = [](Timeline& t, const IActionRef& inEdit) { return after(t, inEdit, inEdit); };
    // Copies may be added once. In the last row two actions share one set of copies, and the
    // second is refused although it puts them at another time.
    CheckRefused({
        {kFour, EDIT(t.Overwrite(t.Take({1}), 1))},
        {kFour, EDIT(t.Overwrite(t.Take({1}), -1))},
        {kFour, EDIT(t.Insert(t.Take({1}), 1))},
        {kFour, EDIT(twice(t, t.Overwrite(t.NewClips(1, 1), 2)))},
        {kFour, EDIT([&] {
             const ITrackItemSelectionRef clipboard = t.Take({0, 1})->CloneWithItemCopies();
             return after(t, t.Overwrite(clipboard, 5), t.Overwrite(clipboard, 10));
         }())},
    });
}

TEST_F(EditTable, ATransitionJoinsTwoClipsThatMeet)
{
    constexpr std::string_view kTracks = "V0 V1: 0-2 2-4 4-6";
    static constexpr auto join = [](Timeline& t, const ITrackItemRef& inOutgoing, const ITrackItemRef& inIncoming) {
        return t->CreateAddTransitionAction(t.NewTransition(1, 0.5f), IClipTrackItemRef(inOutgoing),
                                            IClipTrackItemRef(inIncoming));
    };
    // The pairs fail for different reasons: 0-2 and 4-6 do not touch, V0 and V1 are different
    // tracks even though the times meet at 2, and the third pair is given in the wrong order. Then
    // come a clip that is only a clone, and a transition that already lies on a track.
    CheckRefused({
        {kTracks, EDIT(join(t, t.GetClip("V0", 0), t.GetClip("V0", 4)))},
        {kTracks, EDIT(join(t, t.GetClip("V0", 0), t.GetClip("V1", 2)))},
        {kTracks, EDIT(join(t, t.GetClip("V0", 2), t.GetClip("V0", 0)))},
        {kTracks, EDIT(join(t, t.GetClip("V0", 0)->Clone(), {}))},
        {kDissolve, EDIT(t->CreateAddTransitionAction(ITransitionTrackItemRef(t.GetTransition("V0", 3)),
                                                      IClipTrackItemRef(t.GetClip("V0", 3)), {}))},
    });
}

TEST_F(EditTable, AnInsertCutsAndMovesItsTracksAndTheSyncLockedOnes)
{
    // With mInsertFromFirstOverlap the tracks move only as far as the new clip needs. Three
    // seconds inserted at 1 end at 4: the clip at 2-3 has to move by 2 to 4-5, while one at 5-6 is
    // not in the way and stays. A plain insert of one second at 0.5 cuts the clip there and moves
    // everything behind by the full second.
    Check({
        {kTwo, EDIT(t.Insert(t.NewClips(1, 1), 0.5)), "0-0.5 0.5-1.5 1.5-2 2-3",
         Layouts{"0-0.5", "0.5-1.5", "1.5-2", "2-3"}},
        {kPattern, EDIT(t.Insert(t.NewClips(1, 1), 3.5)), "0-1 1-2 2-3 3.5-4.5 5-6 6-7 7-8"},
        {kJoined, EDIT(t.Insert(t.NewClips(1, 5), 0)), "0-5 5-8 8-11 11-14 In5-6 T7.5-8.5 T10.5-11.5 Out13-14"},
        {kTwo, EDIT(t.Insert(t.NewVideo(1), 0.5)), "A0: 0-0.5 1.5-2 2-3"},
        {kTwo, EDIT(t.FreeFromSyncLock("A0"), t.Insert(t.NewVideo(1), 0.5)), "A0: 0-1 1-2"},
        {kTwo, EDIT(t.FreeFromSyncLock("V0"), t.Insert(t.NewVideo(1), 1)), "V0: 0-1 1-2 2-3"},
        {kTwo, EDIT(t.AddWith(t.NewVideo(1), 1, {.mInsert = true, .mLockUnselectedTracks = true})),
         "V0: 0-1 1-2 2-3 | A0: 0-1 1-2"},
        {"0-1 2-3", EDIT(t.AddWith(t.NewClips(1, 3), 1, {.mInsert = true, .mInsertFromFirstOverlap = true})),
         "0-1 1-4 4-5"},
        {"0-1 5-6", EDIT(t.AddWith(t.NewClips(1, 3), 1, {.mInsert = true, .mInsertFromFirstOverlap = true})),
         "0-1 1-4 5-6"},
        {kTwo, EDIT(t->CreateInsertAction(TickTime(1.5), TickTime(2.5))), "0-1 1-1.5 2.5-3"},
        // Also with a list that does not name them.
        {"0-4", EDIT(t.AddWith(t.NewVideo(1), 2, {.mInsert = true, .mTracks = {{kMediaType_Audio, {true}}}})),
         "V0: 0-2 2-3 3-5 | A0: 0-2 3-5"},
        {"V0 V1: 0-4",
         EDIT(t.AddWith(t.NewVideo(1), 2,
                        {.mVideoVerticalOffset = 1,
                         .mAudioVerticalOffset = 1,
                         .mInsert = true,
                         .mTracks = {{kMediaType_Video, {true}}}})),
         "V0: 0-2 3-5 | V1: 0-2 2-3 3-5"},
    });
}

TEST_F(EditTable, ARemovalClosesGapsOnlyAsFarAsAllTracksCanFollow)
{
    // When clips are deleted on V0 alone and A0 is full, nothing can close and the rest of V0
    // stays put too. In the last row closing 5-10 first moves the V1 clips by 5, to 0.5-1 and 2-3.
    // They are then before 4, so closing 4-5 moves only the V0 clip, from 5-6 to 4-5. In the other
    // order V1 would have moved by 1 too.
    Check({
        {kFive, EDIT(t.Remove(t.Take({1, 2, 3}))), "0-1 4-5"},
        {kJoined, EDIT(t.Remove(t.Take({3}))), "0-3 6-9 In0-1 Out8-9"},
        {kFive, EDIT(t.RippleDelete(t.Take({0, 1, 3}))), "0-1 1-2"},
        {kFive, EDIT(t.RippleDelete(t.Take({0, 1, 3}, "V0"))), "V0: 2-3 4-5 | A0: 0-1 1-2 2-3 3-4 4-5"},
        {kThree, EDIT(t.FreeFromSyncLock("V0"), t.RippleDelete(t.Take({1}))), "0-1 1-2"},
        {"0-1 1-4 4-7 7-8 8-11 11-14 T3.5-4.5 T10.5-11.5", EDIT(t.RippleDelete(t.Take({0, 7}))),
         "0-3 3-6 6-9 9-12 T2.5-3.5 T8.5-9.5"},
        // The later gap closes first, and takes the clips of the other track out of the way of the earlier one.
        {"V0: 0-1 4-5 5-10 10-11 | V1: 5.5-6 7-8", EDIT(t.RippleDelete(t.Take({4, 5}, "V0"))),
         "V0: 0-1 4-5 | V1: 0.5-1 2-3"},
    });
}

TEST_F(EditTable, ALiftEmptiesItsRangeAndAnExtractClosesIt)
{
    // Video is cut on whole frames and sound is not: 1.01 and 1.99 are 30.3 and 59.7 frames, so V0
    // loses 1-2 while A0 loses just 1.01-1.99. Extracting 5-9 from V0 of kTwoTrios takes out four
    // seconds but closes only two, because the second trio on V1 meets the first one after moving
    // from 8 to 6.
    Check({
        {kLongTwo, EDIT(t.Lift(0.5, 2.5)), "0-0.5(10-10.5) 2.5-3(12.5-13) 3-6"},
        {kPattern, EDIT(t.Lift(3.5, 4.5)), "0-1 1-2 2-3 4.5-5 5-6 6-7"},
        {"0-3", EDIT(t.Lift(1.01, 1.99)), "V0: 0-1 2-3 | A0: 0-1.01 1.99-3"},
        {"0-3", EDIT(t.LiftV0(1.01, 1.99)), "V0: 0-1 2-3 | A0: 0-3"},
        {kLongTwo, EDIT(t.Extract(0.5, 2.5)), "0-0.5 0.5-1 1-4"},
        {kPattern, EDIT(t.Extract(3.5, 4.5)), "0-1 1-2 2-3 3.5-4 4-5 5-6"},
        {"6-9 14-17 Out8-9 In14-15", EDIT(t.Extract(9, 14)), "6-9 9-12 Out8-9 In9-10"},
        {"V0 V1: 0-1 1-2 2-3", EDIT(t.ExtractV0(1, 2)), "V0: 0-1 2-3 | V1: 0-1 1-2 2-3"},
        {kTwoTrios, EDIT(t.ExtractV0(4, 6)), "V0: 0-2 2-4 6-8 8-10 10-12 | V1: 0-2 2-4 4-6 6-8 8-10 10-12"},
        {kTwoTrios, EDIT(t.ExtractV0(5, 9)), "V0: 0-2 2-4 4-5 7-8 8-10 10-12 | V1: 0-2 2-4 4-6 6-8 8-10 10-12"},
        {"V0: 0-3", EDIT(t.FreeFromSyncLock("V0"), t.ExtractV0(1.01, 1.99)), "V0: 0-1 1-2(12-13)"},
        {"0-3", EDIT(t->CreateExtractAVTracksAction(0, 0, TickTime(1.0), TickTime(2.0))), "0-1 1-2",
         Layouts{"0-1", "1-2"}},
        {"0-3", EDIT(t.FreeFromSyncLock("A0"), t->CreateExtractAVTracksAction(0, 0, TickTime(1.0), TickTime(2.0))),
         "V0: 0-1 1-2 | A0: 0-1 2-3"},
    });
}

TEST_F(EditTable, ARazorLeavesTwoPiecesThatShowWhatTheOneDid)
{
    // A razor on an existing cut or in a gap changes nothing. Cutting at 2.7 inside the transition
    // 2.5-3.5 leaves it on the cut at 3, shortened to 2.7-3.5. When only V0 is cut, the link stays
    // with the first piece, and the piece 1-2 has none.
    Check({
        {kTwo, EDIT(t.Razor(1.5)), "0-1 1-1.5(10-10.5) 1.5-2(10.5-11)"},
        {kTwo, EDIT(t.Razor(1)), kTwo},
        {kPattern, EDIT(t.Razor(3.5)), kPattern},
        {"0-3 Out2-3", EDIT(t.Razor(2.5)), "0-2.5 2.5-3 Out2.5-3"},
        {kDissolve, EDIT(t.Razor(2.7)), "0-2.7 2.7-3 3-6 T2.7-3.5"},
        {"0-2", EDIT(t.RazorV0(1, true)), kTwo, Layouts{"0-1", "1-2"}},
        {"0-2", EDIT(t.RazorV0(1, false)), "V0: 0-1 1-2 | A0: 0-2", Layouts{"V0: 0-1 | A0: 0-2"}},
        {"V0 V1 A0: 0-2", EDIT(t->CreateRazorTrackGroupAction(kMediaType_Video, TickTime(1.0))),
         "V0 V1: 0-1 1-2 | A0: 0-2"},
    });
}

TEST_F(EditTable, AMoveRemovesAndThenOverwritesOrInserts)
{
    // The number given to Move is an offset, and it is cut short at zero: 2-3 moved by -5 lands at
    // 0-1. With both mInsert and mRippleDelete the target shifts along with the gap that closes: a
    // clip moved from 0 to 2 goes in at 1, since what followed it has already moved up by one
    // second. A transition travels if both its clips do.
    Check({
        {kThree, EDIT(t.Move(t.Take({1}), 3)), "0-1 2-3 4-5", Layouts{"0-1", "2-3", "4-5"}},
        {kFive, EDIT(t.Move(t.Take({1, 2, 3}), 0.5)), "0-1 1.5-2.5 2.5-3.5 3.5-4.5 4.5-5"},
        {kFive, EDIT(t.MoveWith(t.Take({3}), -1.5, {.mInsert = true})), "0-1 1-1.5 1.5-2.5 2.5-3 3-4 5-6"},
        {kJoined, EDIT(t.Move(t.Take({6}), 10)), "0-3 3-6 16-19 In0-1 T2.5-3.5 Out18-19"},
        {kJoined, EDIT(t.Move(t.Take({3, 6}), 10)), "0-3 13-16 16-19 In0-1 T15.5-16.5 Out18-19"},
        {"2-3", EDIT(t.Move(t.Take({2}), -5)), kOne},
        {kOne, EDIT(t.Move(t.Take({0}), 1, 1)), "V0 A0: | V1 A1: 1-2", Layouts{"V1 A1: 1-2"}},
        {"0-1(1-2) 1-2(2-3) 2-3(3-4)", EDIT(t.MoveWith(t.Take({0}), 2, {.mInsert = true, .mRippleDelete = true})),
         "0-1(2-3) 1-2(1-2) 2-3(3-4)"},
        {"0-1 1-3 3-4", EDIT(t.MoveWith(t.Take({1}), 1, {.mInsert = true, .mRippleDelete = true})), "0-1 1-3 3-4"},
        {"V0 A0 V1: 0-1 1-2", EDIT(t.MoveWith(t.Take({0}), 4, {.mRippleDelete = true, .mLockUnselectedTracks = true})),
         "V0 A0: 0-1 3-4 | V1: 0-1 1-2"},
    });
}

TEST_F(EditTable, AMoveTakesTheCurrentSelectionAsItIs)
{
    // Select, unlike Take in these rows, is combined with locks set beforehand: the selected clip
    // on the locked V0 stays, the one on A0 moves, and their link survives. With both tracks
    // locked the move does nothing, yet it is not refused.
    Check({
        {kOne, EDIT(t.Lock("V0"), t.Move(t.Select({0}), 3)), "V0: 0-1 | A0: 3-4", Layouts{"V0: 0-1 | A0: 3-4"}},
        {kOne, EDIT(t.Lock("V0 A0"), t.Move(t.Select({0}), 3)), kOne},
        {"0-3 3-6 In0-1 T2.5-3.5 Out5-6", EDIT(t.Move(t.Select({0, 3}), 7)), "7-10 10-13 In7-8 T9.5-10.5 Out12-13"},
        {kDissolve, EDIT(t.Move(t.Select({3}), 7)), "0-3 10-13"},
    });
}

TEST_F(EditTable, AMoveThatLeadsNowhereKeepsTheTransitions)
{
    // An offset of 0.01 is less than half a frame and rounds to zero, and -1 is cut to zero at the
    // start. If such a move still removed and overwrote its clip, the transition would be lost, so
    // it has to be recognised as no move.
    Check({
        {kDissolve, EDIT(t.Move(t.Take({3}), 0.01)), kDissolve},
        {kDissolve, EDIT(t.Move(t.Take({0}), -1)), kDissolve},
        {"V0: 0-1 | V1: 0-3 3-6 T2.5-3.5", EDIT(t.Lock("V0"), t.Move(t.Take({3}, "V1"), 0, -1)),
         "V0: 0-1 | V1: 0-3 3-6 T2.5-3.5"},
    });
}

TEST_F(EditTable, ATransitionNeedsNoRoomButAClip)
{
    // The offset 3 counts from where the transitions lie, so copies from the cut at 3 come to the
    // cut at 6. Adding them cuts and moves no clips, not even as an insert.
    constexpr std::string_view kBefore = "0-3 3-6 6-9 T2.5-3.5", kAfter = "0-3 3-6 6-9 T2.5-3.5 T5.5-6.5";
    static constexpr auto transitions = [](Timeline& t) {
        const ITrackItemSelectionRef items = TrackItemSelectionFactory::CreateSelection();
        items->AddItems({t.GetTransition("V0", 3), t.GetTransition("A0", 3)});
        return items;
    };
    static constexpr auto copies = [](Timeline& t) { return transitions(t)->CloneWithItemCopies(); };
    // On V1 there are no clips to join, so the copies are left out without an error. When a clip
    // is copied along with them, the insert does need room, and 6-9 moves to 9-12.
    Check({
        {kBefore, EDIT(t.Insert(copies(t), 3)), kAfter},
        {kBefore, EDIT(t.AddWith(copies(t), 3, {.mTracks = t.AllTracks()})), kAfter},
        {kBefore, EDIT(t.AddWith(copies(t), 3, {.mLockUnselectedTracks = true})), kAfter},
        {kBefore, EDIT(t.Overwrite(copies(t), 3, 1)), kBefore},
        {kBefore, EDIT(t.MoveWith(transitions(t), 3, {.mLockUnselectedTracks = true})), "0-3 3-6 6-9 T5.5-6.5"},
        {kBefore, EDIT([&] {
             const ITrackItemSelectionRef items = transitions(t);
             items->AddItems({t.GetClip("V0", 3), t.GetClip("A0", 3)});
             return t.Insert(items->CloneWithItemCopies(), 3);
         }()),
         "0-3 3-6 6-9 9-12 T2.5-3.5 T5.5-6.5"},
    });
    // Moving differs from adding copies: transitions that would end up without a cut are refused,
    // not dropped, as otherwise the move would delete them.
    CheckRefused({{kBefore, EDIT(t.Move(transitions(t), 10))}, {kBefore, EDIT(t.Move(transitions(t), 0, 1))}});
}

TEST_F(EditTable, ATrimMovesAnEdgeOverItsMedia)
{
    // Nothing else moves, so pulling the head from 6 to 7 opens a gap and drops the transition
    // that lay on that cut. In the last row two seconds of media squeezed into one run at double
    // speed, so the points 2-4 become 1-2.
    Check({
        {kThree, EDIT(t.Trim(t.Take({1}), kHead, 0.5)), "0-1 1.5-2(10.5-11) 2-3"},
        {kThree, EDIT(t.Trim(t.Take({1}), kTail, -0.5)), "0-1 1-1.5(10-10.5) 2-3"},
        {kJoined, EDIT(t.Trim(t.Take({6}), kHead, 1)), "0-3 3-6 7-9 In0-1 T2.5-3.5 Out8-9"},
        {kJoined, EDIT(t.Trim(t.Take({6}), kTail, 1)), "0-3 3-6 6-10 In0-1 T2.5-3.5 T5.5-6.5 Out9-10"},
        // Points are told in clip time, in which the same second of media now lasts two.
        {"0-1(0-1)", EDIT(t.Trim(t.Take({0}), kTail, 1, {.mRateStretch = true})), "0-2(0-2)"},
        {"0-2(2-4)", EDIT(t.Trim(t.Take({0}), kHead, 1, {.mRateStretch = true})), "1-2(1-2)"},
    });
}

TEST_F(EditTable, ARippleTrimTakesAlongWhatFollows)
{
    // A head trim keeps the clip's start and changes its length: +0.5 turns 1-2(1-2) into
    // 1-1.5(1.5-2), and the next clip follows to 1.5. With mFillGaps the gap is used first: a tail
    // growing by 1 over a gap of 0.5 pushes the next clip by just 0.5. In the row with the sound
    // gap 0.51-1, 14 whole frames fit, so the head goes to frame 16 and the other 16 frames are
    // added at the tail.
    Check({
        {kTrimmed, EDIT(t.RippleTrim(1, kHead, 0.5)), "0-1(1-2) 1-1.5(1.5-2) 1.5-2.5(1-2)"},
        {kTrimmed, EDIT(t.RippleTrim(1, kHead, -0.5)), "0-1(1-2) 1-2.5(0.5-2) 2.5-3.5(1-2)"},
        {kTrimmed, EDIT(t.RippleTrim(1, kTail, 0.5)), "0-1(1-2) 1-2.5(1-2.5) 2.5-3.5(1-2)"},
        {kTrimmed, EDIT(t.RippleTrim(1, kTail, -0.5)), "0-1(1-2) 1-1.5(1-1.5) 1.5-2.5(1-2)"},
        {kJoined, EDIT(t.RippleTrim(3, kTail, -1)), "0-3 3-5 5-8 In0-1 T2.5-3.5 T4.5-5.5 Out7-8"},
        {kJoined, EDIT(t.RippleTrim(3, kHead, -1)), "0-3 3-7(9-13) 7-10 In0-1 T2.5-3.5 T6.5-7.5 Out9-10"},
        {kJoined, EDIT(t.RippleTrim(0, kTail, 1, {.mCarryNextItem = true})),
         "0-4 4-7 7-10 In0-1 T3.5-4.5 T6.5-7.5 Out9-10"},
        {"0-1(1-2) 1.5-2(1-1.5)", EDIT(t.RippleTrim(0, kTail, 1, {.mFillGaps = true})), "0-2(1-3) 2-2.5(1-1.5)"},
        {"0-1 1.5-3 3-4", EDIT(t.RippleTrim(2, kHead, -2, {.mFillGaps = true})), "0-1 1-4.5(8-11.5) 4.5-5.5"},
        // Video fills whole frames of a gap that ends between two.
        {"V0: 1-2 | A0: 0-0.51 1-2", EDIT(t.RippleTrim(1, kHead, -1, {.mFillGaps = true})), "V0: 16f-2+16f"},
        {"V0: 0-1 | A0: 0-1 1.51-2", EDIT(t.RippleTrim(0, kTail, 1, {.mNoTailRipple = true})), "V0: 0-1.5"},
        {"0-1(0-1) 1-2", EDIT(t.RippleTrim(0, kTail, 1, {.mRateStretch = true})), "0-2(0-2) 2-3"},
    });
}

TEST_F(EditTable, ARippleTrimNeverLeavesClipsOverEachOtherOrATransitionOverAGap)
{
    // The clip 0-4 on V1 spans the edge at 3 and keeps 4-9 from moving left, so nothing can follow
    // the shortened clip. With mCarryNextItem the next clip and the transition between them still
    // follow, and the gap and the lost transition appear one cut later, at 5-6.
    constexpr std::string_view kBlocked = "V0 A0: 0-3 3-6 6-9 T2.5-3.5 T5.5-6.5 | V1: 0-4 4-9";
    // Select adds to the current selection, so in the last two rows the trim gets the clips of
    // both V0 and V1.
    Check({
        {kBlocked, EDIT(t.RippleTrim(0, kTail, -1)), "V0 A0: 0-2 3-6 6-9 T5.5-6.5 | V1: 0-4 4-9"},
        {kBlocked, EDIT(t.RippleTrim(0, kTail, -1, {.mCarryNextItem = true})), "0-2 2-5 6-9 T1.5-2.5"},
        {kDissolve, EDIT(t.RippleTrim(0, kTail, -1, {.mCarryNextItem = true, .mNoTailRipple = true})), "0-2 3-6"},
        {"0-1 2-3", EDIT(t.RippleTrim(0, kTail, 2, {.mNoTailRipple = true})), "0-2 2-3"},
        // The edges lie at different times, and only the earlier one has a gap beside it.
        {"V0: 0-1 | V1: 2-3 3-4",
         EDIT(t.Select({0}, "V0"), t.Trim(t.Select({2}, "V1"), kTail, 2, {.mRipple = true, .mFillGaps = true})),
         "V0: 0-3 | V1: 2-5 5-6"},
        {"V0: 0-1 | V1: 2-3 4-5",
         EDIT(t.Select({0}, "V0"), t.Trim(t.Select({2}, "V1"), kTail, 2, {.mRipple = true, .mCarryNextItem = true})),
         "V0: 0-3 | V1: 2-5 6-7"},
    });
}

TEST_F(EditTable, ARollMovesTheCutBetweenItsTwoClips)
{
    // A run of chosen clips rolls only at its outer edge: {0, 1} at the tail moves the cut at 2
    // and leaves the one at 1. Where no clip lies on the other side, as at the head of the first
    // one, the roll is a plain trim.
    Check({
        {kTrimmed, EDIT(t.Roll({1}, kHead, -0.5)), "0-0.5(1-1.5) 0.5-2(0.5-2) 2-3(1-2)"},
        {kTrimmed, EDIT(t.Roll({1}, kTail, 0.5)), "0-1(1-2) 1-2.5(1-2.5) 2.5-3(1.5-2)"},
        {kTrimmed, EDIT(t.Roll({0}, kHead, 0.5)), "0.5-1(1.5-2) 1-2(1-2) 2-3(1-2)"},
        {kTrimmed, EDIT(t.Roll({0, 1}, kTail, 0.5)), "0-1(1-2) 1-2.5(1-2.5) 2.5-3(1.5-2)"},
        {kJoined, EDIT(t.Roll({3}, kHead, 1)), "0-4 4-6 6-9 In0-1 T3.5-4.5 T5.5-6.5 Out8-9"},
    });
}

TEST_F(EditTable, ASlipMovesTheMediaInsideARun)
{
    // A positive offset shows earlier media: 1-2 slipped by 0.5 shows 0.5-1.5. In a run the outer
    // edges stay and the cuts inside it move instead, so {1, 2} becomes 1-2.5(0.5-2) and
    // 2.5-3(1-1.5).
    Check({
        {kTrimmed, EDIT(t.Slip({1}, 0.5)), "0-1(1-2) 1-2(0.5-1.5) 2-3(1-2)"},
        {kTrimmed, EDIT(t.Slip({1, 2}, 0.5)), "0-1(1-2) 1-2.5(0.5-2) 2.5-3(1-1.5)"},
        {kSevenTrimmed, EDIT(t.Slip({1, 2, 3}, -0.5)), "0-1 1-1.5(1.5-2) 1.5-2.5(1-2) 2.5-4(1-2.5) 4-5 5-6 6-7"},
        {kJoined, EDIT(t.Slip({0, 3, 6}, 1)), "0-4 4-7 7-9 In0-1 T3.5-4.5 T6.5-7.5 Out8-9"},
    });
    // Here the sign is the other way round from Slip above: +1 goes on to later media, from 0.5 to
    // 1.5, and the tail then grows by one second. With -1 the start would be at -0.5 and is held
    // at 0. A locked track is left alone without an error.
    static constexpr auto slipV0 = [](Timeline& t, double inOffset) {
        return t->CreateSlipAndTrimTailAction(IClipTrackItemRef(t.GetClip("V0", 0)), TickTime(inOffset), TickTime(1.0));
    };
    Check({
        {"0-2(0.5-2.5)", EDIT(slipV0(t, 1)), "V0: 0-3(1.5-4.5) | A0: 0-2(0.5-2.5)"},
        {"0-2(0.5-2.5)", EDIT(slipV0(t, -1)), "V0: 0-3(0-3)"},
        {"0-2(0.5-2.5)", EDIT(t.Lock("V0"), slipV0(t, 1)), "0-2(0.5-2.5)"},
    });
}

TEST_F(EditTable, ASlideMovesARunOverTheMediaOfItsNeighbours)
{
    // The neighbours make up the difference: sliding 1-2 by 0.5 lengthens the clip before it to
    // 1.5 seconds and takes half a second from the head of the one after. A clip between two
    // sliding runs gives at one end and takes at the other, so it keeps its length and shows
    // 0.5-1.5 in place of 1-2.
    Check({
        {kTrimmed, EDIT(t.Slide({1}, 0.5)), "0-1.5(1-2.5) 1.5-2.5(1-2) 2.5-3(1.5-2)"},
        {kSevenTrimmed, EDIT(t.Slide({1, 2, 4, 5}, -0.5)),
         "0-0.5(1-1.5) 0.5-1.5(1-2) 1.5-2.5(1-2) 2.5-3.5(0.5-1.5) 3.5-4.5(1-2) 4.5-5.5(1-2) 5.5-7(0.5-2)"},
        // The transition that moves takes the very place of the one that it crowds out.
        {kJoined, EDIT(t.Slide({3}, 2.5)), "0-5.5 5.5-8.5 8.5-9 In0-1 T5-6 T8-9"},
        {kJoined, EDIT(t.Slide({3}, 1)), "0-4 4-7 7-9 In0-1 T3.5-4.5 T6.5-7.5 Out8-9"},
        {kPattern,
         EDIT(t->CreateClipTrackShiftAction(kMediaType_Video, 0, TickTime(4.0), TickTime(6.0), TickTime(-1.0))),
         "V0: 0-1 1-2 2-3 3-4 4-5 6-7"},
    });
}

TEST_F(EditTable, ATransitionLiesOnItsCutAndWithinItsClips)
{
    static constexpr auto dissolve = [](Timeline& t) { return ITransitionTrackItemRef(t.GetTransition("V0", 3)); };
    // The last argument of AddTransition is the share that lies before the cut: 0 starts on it,
    // 0.5 centres and 1 ends on it. Of 0.1 seconds, which are 3 frames, a third puts one frame
    // before and two after. Three seconds on a cut between clips of one second are held to 0-2,
    // and a cut that already has a transition keeps it unchanged.
    Check({
        {kLongTwo, EDIT(t.AddTransition(3, 1, 0.0f)), "V0: 0-3 3-6 T3-4"},
        {kLongTwo, EDIT(t.AddTransition(3, 0.1, 1.0f / 3)), "V0: 0-3 3-6 T2+29f-3+2f@1f"},
        {kLongTwo,
         EDIT(t->CreateAddTransitionAction(t.NewTransition(0.1, 1.0f / 3), IClipTrackItemRef(t.GetClip("V0", 0)),
                                           IClipTrackItemRef(t.GetClip("V0", 3)))),
         "V0: 0-3 3-6 T2+29f-3+2f@1f"},
        {kLongTwo, EDIT(t.AddTransition(3, 1, 0.5f)), "V0: 0-3 3-6 T2.5-3.5"},
        {kLongTwo, EDIT(t.AddTransition(3, 1, 1.0f)), "V0: 0-3 3-6 T2-3"},
        {kLongTwo, EDIT(t.AddTransition(0, 1, 0.5f)), "V0: 0-3 3-6 In0-1"},
        {kLongTwo, EDIT(t.AddTransition(6, 1, 0.5f)), "V0: 0-3 3-6 Out5-6"},
        {kThree, EDIT(t.AddTransition(1, 3, 0.5f)), "V0: 0-1 1-2 2-3 T0-2"},
        {kDissolve, EDIT(t.AddTransition(3, 2, 0.0f)), kDissolve},
        {kDissolve, EDIT(t->CreateTrimTransitionAction(dissolve(t), kHead, TickTime(-0.5))), "V0: 0-3 3-6 T2-3.5"},
        {kDissolve, EDIT(t->CreateTrimTransitionAction(dissolve(t), kTail, TickTime(0.5))), "V0: 0-3 3-6 T2.5-4"},
        {kDissolve, EDIT(t->CreateSlideTransitionAction(dissolve(t), TickTime(0.2))), "V0: 0-3 3-6 T2.7-3.7"},
    });
}

TEST_F(EditTable, PiecesStayLinkedWithThePiecesBesideThem)
{
    // Pieces are linked anew by position: dropping clips at 2 and 4 into 0-7 leaves 0-2, 3-4 and
    // 5-7, each linked with its counterpart on the other track. If only V0 is cut, a second piece
    // has no partner of its own and ends up unlinked, as 3-5 does beside an A0 clip of 0-5.
    Check({
        {kOne, EDIT(t.Remove(t.Take({0}, "V0"))), "V0: | A0: 0-1", kNone},
        {kOne, EDIT(t.Move(t.Take({0}, "V0"), 1)), "V0: 1-2", Layouts{"V0: 1-2 | A0: 0-1"}},
        {"0-3", EDIT(t.Lift(0.5, 2.5)), "0-0.5 2.5-3", Layouts{"0-0.5", "2.5-3"}},
        {kThree, EDIT(t.Extract(0.5, 2.5)), "0-0.5 0.5-1", Layouts{"0-0.5", "0.5-1"}},
        {"0-1 1-2 2-3 3-4", EDIT(t.LiftV0(0.5, 3.5)), "V0: 0-0.5 3.5-4",
         Layouts{"V0: 0-0.5 | A0: 0-1", "V0: 3.5-4 | A0: 3-4"}},
        {"0-5", EDIT(t.Overwrite(t.NewClips(1, 1), 2)), "0-2 2-3 3-5", Layouts{"0-2", "2-3", "3-5"}},
        {"0-5", EDIT(t.Overwrite(t.NewVideo(1), 2)), "V0: 0-2 2-3 3-5", Layouts{"V0: 0-2 | A0: 0-5"}},
        {"0-7 10-11 12-13", EDIT(t.Move(t.Take({10, 12}), -8)), "0-2 2-3 3-4 4-5 5-7",
         Layouts{"0-2", "2-3", "3-4", "4-5", "5-7"}},
    });
}

TEST_F(EditTable, PiecesOfAGroupPartWhenAllItsTracksAreCut)
{
    constexpr std::string_view kStack = "V0 V1: 0-3";
    // A group splits by side only if its clips are cut on all its tracks. Otherwise the uncut clip
    // holds the pieces together in one group. When the overwrite covers the V0 member altogether,
    // the lone clip left on V1 is no group, and the old group must vanish.
    Check({
        {kStack, EDIT(t.Group({0}, "V0 V1"), t.Razor(1)), "V0 V1: 0-1 1-3", kNone, Layouts{"V0 V1: 0-1", "V0 V1: 1-3"}},
        {kStack, EDIT(t.Group({0}, "V0 V1"), t.RazorV0(1, false)), "V0: 0-1 1-3", kNone,
         Layouts{"V0: 0-1 1-3 | V1: 0-3"}},
        {kStack, EDIT(t.Group({0}, "V0 V1"), t.LiftV0(1, 2)), "V0: 0-1 2-3", kNone, Layouts{"V0: 0-1 2-3 | V1: 0-3"}},
        {kStack, EDIT(t.Group({0}, "V0 V1"), t.Overwrite(t.NewVideo(1), 1)), "V0: 0-1 1-2 2-3", kNone,
         Layouts{"V0: 0-1 2-3 | V1: 0-3"}},
        {"V0 V1: 1-5", EDIT(t.Group({1}, "V0 V1"), t.Overwrite(t.NewClips(3, 2), 0)), "V0 A0: 0-2 2-4 4-6 | V1: 1-5",
         Layouts{"0-2", "2-4", "4-6"}, kNone},
        // The lift takes away the other clip of the group.
        {"V0: 0-3 | A0: 1-2",
         EDIT(t.Group({1}, "V0 A0"), t->CreateLiftAVTracksAction(0, 0, TickTime(1.0), TickTime(2.0))),
         "V0: 0-1 2-3 | A0:", kNone, Layouts{"V0: 0-1 2-3"}},
    });
}

TEST_F(EditTable, AMoveKeepsLinksAndGroupsWhoseOtherItemsStay)
{
    constexpr std::string_view kStack = "V0 V1 V2 V3: 0-1";
    // In the row with four clips, the moved 5-7 covers the grouped 0-1 and part of 1-4, and 7-8
    // covers more, so only 3-4 remains of the group. One item cannot form a group, hence kNone.
    Check({
        {kStack, EDIT(t.Link({0}, "V0 V1 V2 V3"), t.Move(t.Take({0}, "V0 V1"), 2)), "V0 V1: 2-3",
         Layouts{"V0 V1: 2-3 | V2 V3: 0-1"}},
        {kStack, EDIT(t.Group({0}, "V0 V1 V2 V3"), t.Move(t.Take({0}, "V0 V1"), 2)), "V0 V1: 2-3", kNone,
         Layouts{"V0 V1: 2-3 | V2 V3: 0-1"}},
        // Of a group that is split by the second clip, the first leaves only one piece.
        {"V0: 0-1 1-4 5-7 7-8", EDIT(t.Group({0, 1}, "V0"), t.Move(t.Take({5, 7}, "V0"), -5)), "V0: 0-2 2-3 3-4", kNone,
         kNone},
        {kStack, EDIT(t.Group({0}, "V0 V1"), t.Move(t.Take({0}, "V0"), 2)), "V0: 2-3", kNone,
         Layouts{"V0: 2-3 | V1: 0-1"}},
        {kTwo, EDIT(t.Group({0, 1}, "V0 A0"), t.Move(t.Take({0, 1}), 3)), "3-4 4-5", kNone, Layouts{"3-4 4-5"}},
        // The link was made after the group, and goes on reaching out of it.
        {"V0: 0-1 1-2 2-3 3-4",
         EDIT(t.Group({0, 1, 2}, "V0"), t.Link({0, 1, 3}, "V0"), t.Move(t.Take({0, 1, 2}, "V0"), 5)),
         "V0: 3-4 5-6 6-7 7-8", Layouts{"V0: 3-4 5-6 6-7"}, Layouts{"V0: 5-6 6-7 7-8"}},
    });
}

TEST_F(EditTable, ALockedTrackIsPassedOverAndLimitsNoRipple)
{
    // A locked V0 neither changes nor holds the others back: A0 still closes the extracted second.
    // New video meant for the locked V0 goes to V1, while its sound goes to A0. An edit whose only
    // track is locked succeeds without changing anything.
    Check({
        {"0-2", EDIT(t.Lock("V0"), t.Razor(1)), "V0: 0-2 | A0: 0-1 1-2"},
        {"0-2", EDIT(t.Lock("A0"), t.RazorV0(1, true)), "V0: 0-1 1-2 | A0: 0-2", Layouts{"V0: 0-1 | A0: 0-2"}},
        {kThree, EDIT(t.Lock("V0"), t.Extract(1, 2)), "V0: 0-1 1-2 2-3 | A0: 0-1 1-2"},
        {kThree, EDIT(t.Lock("V0"), t.ExtractV0(1, 2)), kThree},
        {"0-3", EDIT(t.Lock("V0"), t->CreateLiftAVTracksAction(0, 0, TickTime(1.0), TickTime(2.0))),
         "V0: 0-3 | A0: 0-1 2-3"},
        {kTwo, EDIT(t.Lock("V0"), t.RippleTrim(0, kTail, -0.5)), "V0: 0-1 1-2 | A0: 0-0.5 0.5-1.5"},
        {kOne, EDIT(t.Lock("V0"), t.Overwrite(t.NewClips(1, 2), 0)), "V0: 0-1 | V1 A0: 0-2"},
        {kOne, EDIT(t.Lock("V0"), t.Move(t.Take({0}), 1)), "V0: 0-1 | A0: 1-2", Layouts{"V0: 0-1 | A0: 1-2"}},
    });
}

TEST_F(EditTable, ItemsGoOntoTheFramesOfTheSequence)
{
    // A move rounds each edge to the nearest frame: 1.02 is 30.6 frames and becomes 31, and the
    // media points shift with the edges. A clip from 0.001 to 0.01 would round to no length at
    // all, so it keeps its odd times. The change to 25 frames per second rounds down instead: 1.03
    // is 25.75 frames and becomes 25, and the clip of a single old frame disappears.
    Check({
        {"A0: 0.01-1.01(10.01-11.01)", EDIT(t.Move(t.Take({0.5}, "A0"), 1)), "A0: 1-2(10-11)"},
        // Its edges round apart, and its points go along.
        {"A0: 0.01-1.02(10.02-11.03)", EDIT(t.Move(t.Take({0.5}, "A0"), 1)), "A0: 1-2+1f(10.01-11.01+1f)"},
        {"V0: 0-1 | A0: 0-1(10+900smp-11+900smp)", EDIT(t.Move(t.Take({0}), 1)),
         "V0: 1-2 | A0: 1-2(10+900smp-11+900smp)"},
        // Sound that has nothing before it stays between the frames, and so does the edge beside it.
        {"V0: 0-1 1-2 | A0: 0-1.01 1.01-2(0-0.99)", EDIT(t.Move(t.Take({0, 1.5}), 1)),
         "V0: 1-2 2-3 | A0: 1-2.01 2.01-3(0-0.99)"},
        {"A0: 0.001-0.01", EDIT(t.Move(t.Take({0.005}, "A0"), 1)), "A0: 1.001-1.01(10-10.009)"},
        // The clip gets shorter than its transition, which must not keep the move from reaching zero.
        {"A0: 1-1.51 Out1-1.51", EDIT(t.Move(t.Take({1}, "A0"), -5)), "A0: 0-0.5 Out0-0.5"},
        // The edge beside a clip that keeps its times stays too.
        {"A0: 0-0.99 0.99-1 T0.5-1", EDIT(t.Move(t.Take({0, 0.995}, "A0"), 3)), "A0: 3-3.99 3.99-4 T3.5-4"},
        {"A0: 0-1.01 1.01-2 T0.51-1.51", EDIT(t.Move(t.Take({0, 1.5}, "A0"), 3)), "A0: 3-4 4-5 T3.5-4.5"},
        {"V0: 0-1f 1f-1 1-2 T0.5-1.5 | A0: 0.01-1.03",
         EDIT(t.GetSequence()->CreateSetVideoFrameRateAction(qelmediatypes::kFrameRate_VideoPAL)),
         "V0: 0-1(9+29f-10+29f) 1-2 T0.48-1.48 | A0: 0-1(9.99-10.99)"},
        {"A0: 0-1.01 1.01-2.03(0-1.02)",
         EDIT(t.GetSequence()->CreateSetVideoFrameRateAction(qelmediatypes::kFrameRate_VideoPAL)),
         "A0: 0-1.01 1.01-2(0-0.99)"},
    });
}

TEST_F(EditTable, TracksComeAndGoWithTheirItems)
{
    static constexpr auto newTrack = [] {
        return ITrackRef(SequenceTestUtils::CreateClipTrack(kMediaType_Video, qelmediatypes::kFrameRate_Video30,
                                                            ZB::kAudioChannelType_Stereo));
    };
    // Inserting a track at 0 renumbers the old V0 to V1, and its link to A0 must follow the items
    // and not the track number. Removing V0 brings V1 down to its place, even though V0 is locked,
    // and the clip left on A0 loses its link but keeps its transition.
    Check({
        {kOne, EDIT(t->CreateInsertClipTrackAction(newTrack(), 0)), "V0: | V1 A0: 0-1", Layouts{"V1 A0: 0-1"}},
        {"V0 A0: 0-1 In0-0.5 | V1 A1: 2-3", EDIT(t.Lock("V0"), t->CreateRemoveClipTrackAction(kMediaType_Video, 0)),
         "V0 A1: 2-3 | A0: 0-1 In0-0.5", Layouts{"V0 A1: 2-3"}},
    });
}

}
}
