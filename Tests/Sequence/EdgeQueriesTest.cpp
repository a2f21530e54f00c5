// The built-in self-tests ask these queries about whole frames of plain clips. Here are transitions, locks, edges
// between frames, and media that is not all there.
#include "TestLayouts.h"
#include <Content/IContentPrivate.h>
#include <Utils/FrameTimes.h>

using namespace CV;

namespace {

constexpr SequenceTrimType kHead = kSequenceTrimType_Head, kTail = kSequenceTrimType_Tail;
// Bits that Trim spreads over TrimOptions. With kPlain nothing ripples, the media sets a limit,
// and transitions set none.
enum TrimOption { kPlain = 0, kRipple = 1, kByTransitions = 2, kIgnoreHandles = 4 };

// Layouts are written as text: a clip is its range on the track, with its range in the media in
// brackets, and T, In and Out are transitions across a cut, at a head and at a tail. An offset may
// count frames, as in "1+29f", at 30 to the second.
class EdgeQueriesTest : public SequenceTestBase {
protected:
    static TickTime Trim(const TestTimeline& inTimeline, std::string_view inClips, SequenceTrimType inSide,
                         std::string_view inOffset, int inOptions = kPlain, const Guid& inAlignTo = kMediaType_Any,
                         ITrackItemGroupRef* outFeedback = nullptr)
    {
        const TrimOptions how{.mRipple = (inOptions & kRipple) != 0,
                              .mLimitByTransitions = (inOptions & kByTransitions) != 0,
                              .mIgnoreHandles = (inOptions & kIgnoreHandles) != 0,
                              .mAlignToMediaType = inAlignTo};
        // Answers how far the edge may really go; nothing is edited. The feedback is optional.
        return QueryTrimItems(inTimeline.GetEditor(), Pick(inTimeline, inClips), inSide, Time(inOffset), how,
                              outFeedback);
    }
};

TEST(FrameTimesTest, RoundsTheSameOnBothSidesOfZero)
{
    const FrameRate rate = qelmediatypes::kFrameRate_VideoPAL;
    // Each row has a time, its nearest frame and the frame outward from zero. A PAL frame lasts
    // 0.04 seconds, so 0.02 is just half of one and must go away from zero on both sides.
    const double cases[][3] = {{0.0, 0.0, 0.0}, {0.01, 0.0, 0.04}, {0.02, 0.04, 0.04}, {0.04, 0.04, 0.04}};
    for (const auto& [time, nearest, outward] : cases) {
        for (const double sign : {1.0, -1.0}) {
            EXPECT_EQ(AlignToNearestFrame(TickTime(sign * time), rate), TickTime(sign * nearest)) << sign * time;
            EXPECT_EQ(SnapTimeOutwardToFrame(TickTime(sign * time), rate), TickTime(sign * outward)) << sign * time;
        }
    }
    // Rounding must not carry a time past the greatest one.
    EXPECT_EQ(AlignToNearestFrame(kTime_Max + TickTime(1.0), rate), kTime_Max);
}

TEST_F(EdgeQueriesTest, TheTightestRuleLimitsATrim)
{
    const char* const joined = "V0: 0-2(7-9) 2-4(1-3) T1.5-2.5"; // each clip has half a second beyond the transition
    // In the first rows the neighbour stops a plain trim at once. A ripple pushes it away and can
    // use the second of media before 1, so -1. The transition already uses half of that, so -0.5,
    // and without regard to handles the whole -3 is legal. Time ends at 18018000: a clip that ends
    // at 18017998 leaves 2 seconds, one at 18017998.01 leaves 1.99, which goes down to 1 second
    // and 29 frames. A head at 1.01 that is moved by 0.5 would come to 1.51 and goes onto the
    // frame at 1.5, hence 0.49.
    const struct {
        const char *mLayout, *mClips;
        SequenceTrimType mSide;
        const char* mOffset;
        int mOptions;
        const char* mLegal;
    } cases[] = {
        {joined, "V0: 2-4", kHead, "-3", kPlain, "0"},
        {joined, "V0: 2-4", kHead, "-3", kRipple, "-1"},
        {joined, "V0: 2-4", kHead, "-3", kRipple | kByTransitions, "-0.5"},
        {joined, "V0: 2-4", kHead, "-3", kRipple | kByTransitions | kIgnoreHandles, "-3"},
        {joined, "V0: 0-2", kTail, "3", kRipple, "1"},
        {joined, "V0: 0-2", kTail, "3", kRipple | kByTransitions, "0.5"},
        {"V0: 0-2 2-4(1-3) T0.5-2.5", "V0: 2-4", kHead, "-3", kRipple | kByTransitions, "-1"}, // beyond it already
        {"V0: 2-4(1-3) In2-3", "V0: 2-4", kHead, "-3", kRipple | kByTransitions, "-1"},
        {"V0: 0-1(9-10) 3-4", "V0: 0-1", kTail, "5", kIgnoreHandles, "2"},
        {"V0: 0-1(9.5-10.5)", "V0: 0-1", kTail, "1", kPlain, "0"},
        {"V0: 0-1 3-4 | A0: 0-1 2-3", "0-1", kTail, "5", kPlain, "1"},
        // A ripple goes no further than to the end of time.
        {"V0: 0-1 18017990-18017998", "V0: 0-1", kTail, "5", kRipple | kIgnoreHandles, "2"},
        {"V0: 0-1 18017990-18017998", "V0: 0-1", kHead, "-5", kRipple | kIgnoreHandles, "-2"},
        {"V0: 0-1 | A0: 18017990-18017998.01", "V0: 0-1", kTail, "5", kRipple | kIgnoreHandles, "1+29f"},
        // Rounding and clips shorter than a frame stop a trim; they never turn it round.
        {"V0: 0-1 1-1.01 1.01-2", "V0: 1-1.01", kHead, "1", kPlain, "0"},
        {"V0: 0-1 1-1.01 1.01-2", "V0: 1-1.01", kTail, "-1", kPlain, "0"},
        {"V0: 0-1.01 1.01-2", "V0: 1.01-2", kHead, "0.001", kPlain, "0"},
        // The leading edge goes onto a frame, unless it is sound that leads a picture.
        {"V0: 1.01-2", "V0: 1.01-2", kHead, "0.5", kPlain, "0.49"},
        {"V0: 1.01-2", "V0: 1.01-2", kHead, "0.51", kRipple, "0.5"},
        {"V0: 2-3 | A0: 1.01-3", "V0: 2-3 | A0: 1.01-3", kHead, "0.51", kPlain, "0.5"},
        {"V0: 2-3 | A0: 1.03-3", "V0: 2-3 | A0: 1.03-3", kHead, "-2", kPlain, "-1"},
        {"V0: 0-1 | A0: 0-2.01", "V0: 0-1 | A0: 0-2.01", kTail, "0.51", kPlain, "0.5"},
        {"V0: 0-1 1.52-2", "V0: 0-1", kTail, "2", kPlain, "0.5"},
        {"A0: 0-1", "A0: 0-1", kTail, "0.123456", kPlain, "0.123456"},
    };
    for (const auto& [layout, clips, side, offset, options, legal] : cases)
        EXPECT_EQ(Text(Trim(Make(layout), clips, side, offset, options)), Text(Time(legal)))
            << layout << ", " << offset;

    // Aligned to audio, the offset is rounded to a finer grid than that of frames. With no type
    // given, the last row above kept 0.123456 as it was.
    EXPECT_EQ(Trim(Make("A0: 0-1"), "A0: 0-1", kTail, "0.50001", kPlain, kMediaType_Audio), Time("0.5"));
}

TEST_F(EdgeQueriesTest, AReversedClipCannotGrowIntoMediaThatIsGone)
{
    TestTimeline timeline = Make("V0: 5-6(4-5)");
    const IClipRef clip = ClipTrackItemRef(timeline.GetClip("V0", 5.0))->GetClip();
    timeline.Execute(clip->CreateSetPlayBackwardsAction(true));
    // The content now claims three seconds more than there is media. Played backwards, the clip
    // has this missing end at its beginning.
    IContentPrivateRef(clip->GetContent())->SetOriginalDuration(TickTime(kMediaDuration + 3.0));
    // The head may go back until the in point is at 3, not at 0, however far it is asked to go.
    EXPECT_EQ(Text(Trim(timeline, "V0: 5-6", kHead, "-20", kRipple)), Text(TickTime(3.0) - clip->GetInPoint()));
}

TEST_F(EdgeQueriesTest, ClipsOnLockedTracksNeitherLimitNorMove)
{
    const TestTimeline timeline = Make("V0: 1-2 | A0: 0-1 1-2 2-3");
    // Picked before the lock, so that the selections hold clips of a track that is locked later.
    const ITrackItemSelectionRef both = Pick(timeline, "1-2"), audio = Pick(timeline, "A0: 1-2");
    timeline.Lock("A0");
    ITrackItemGroupRef feedback;
    // The audio clip at 2-3 would stop the tail at once if its track weren't locked. The feedback
    // shows the picture alone, yet the selection keeps both of its items.
    EXPECT_EQ(Trim(timeline, "1-2", kTail, "1", kPlain, kMediaType_Any, &feedback), Time("1"));
    TimelineLayout::CheckItems(feedback, "V0: 1-3");
    EXPECT_EQ(ITrackItemGroupRef(both)->GetItemCount(), 2u);

    // With nothing left to move, trims and rolls answer zero and don't touch the feedback they are
    // given, so it still shows the former query.
    EXPECT_EQ(Trim(timeline, "A0: 1-2", kTail, "-0.5", kPlain, kMediaType_Any, &feedback), kTime_Zero);
    EXPECT_EQ(timeline->QueryRollItems(audio, kTail, Time("0.5"), false, kMediaType_Any, &feedback), kTime_Zero);
    TimelineLayout::CheckItems(feedback, "V0: 1-3"); // left alone
    // Slips and slides differ: without feedback they only round the offset to a frame, 0.51 to
    // 0.5, whatever is locked. With feedback they answer zero and empty it.
    for (const auto query : {&ISequenceEditor::QuerySlipItems, &ISequenceEditor::QuerySlideItems}) {
        EXPECT_EQ((timeline.operator->()->*query)(audio, Time("0.51"), kMediaType_Video, nullptr), Time("0.5"));
        EXPECT_EQ((timeline.operator->()->*query)(audio, Time("0.51"), kMediaType_Video, &feedback), kTime_Zero);
        EXPECT_EQ(feedback->GetItemCount(), 0u);
    }
}

TEST_F(EdgeQueriesTest, OnlyClipsThatARippleMovesKeepItFromTheEndOfTime)
{
    // The last audio clip ends at the end of time, so whatever moves it later is illegal.
    TestTimeline timeline = Make("V0: 0-1 | A0: 0-1 18017990-18018000");
    const auto trim = [&](std::string_view inClips) {
        return Trim(timeline, inClips, kTail, "1", kRipple | kIgnoreHandles);
    };
    // The clip on A0 isn't selected, but the ripple takes it along as long as the track is
    // sync-locked.
    EXPECT_EQ(trim("V0: 0-1"), kTime_Zero);
    timeline.Execute(ITrackRef(timeline.GetTrack("A0"))->CreateSetSyncLockedAction(false));
    EXPECT_EQ(trim("V0: 0-1"), Time("1"));
    // Trimming a clip on A0 itself ripples that track, sync lock or not.
    EXPECT_EQ(trim("0-1"), kTime_Zero);
    timeline.Execute(ITrackRef(timeline.GetTrack("A0"))->CreateSetSyncLockedAction(true));
    timeline.Lock("A0");
    // A locked track doesn't move even if its clip is selected and its sync lock is on, so the
    // picture is free to go.
    EXPECT_EQ(trim("0-1"), Time("1"));
}

TEST_F(EdgeQueriesTest, TransitionsKeepTheirMediaInRollsSlipsAndSlides)
{
    // Beyond each transition there is half a second of media, beyond each clip a whole one.
    const TestTimeline timeline = Make("V0: 0-2(7-9) 2-10(1-9) 10-12(1-3) T1.5-2.5 T9.5-10.5");
    const ITrackItemSelectionRef middle = Pick(timeline, "V0: 2-10");
    // Both directions must give the same limit, since there is as much media before the clips as
    // behind them.
    for (const double sign : {1.0, -1.0}) {
        const TickTime far(3 * sign), half(0.5 * sign);
        for (const SequenceTrimType side : {kHead, kTail}) {
            EXPECT_EQ(timeline->QueryRollItems(middle, side, far), half);
            // The false lifts the limit by transitions, and the whole second beyond the clips can
            // be used.
            EXPECT_EQ(timeline->QueryRollItems(middle, side, far, false), TickTime(sign));
        }
        EXPECT_EQ(timeline->QuerySlipItems(middle, far), half);
        EXPECT_EQ(timeline->QuerySlideItems(middle, far), half);
    }
}

TEST_F(EdgeQueriesTest, ARollReportsNoOffsetThatItsQueryAnswered)
{
    const TestTimeline timeline = Make("V0: 0-1.01(8.48-9.49) 1.01-3"); // the nearest frame lies beyond the media
    const ITrackItemSelectionRef clip = Pick(timeline, "V0: 1.01-3");
    // The first clip has 10 - 9.49 = 0.51 seconds of media left, and the answer is the 15 whole
    // frames that fit into it.
    const TickTime offset = timeline->QueryRollItems(clip, kHead, Time("2"), false);
    EXPECT_EQ(Text(offset), "0.5");
    // The reports come when an action is made, so neither action has to be executed. The second
    // offset, 1, goes beyond the media and is reported once.
    timeline->CreateRollItemsAction(clip, kHead, offset);
    EXPECT_TRUE(mReports.Take().empty());
    timeline->CreateRollItemsAction(clip, kHead, Time("1"));
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(EdgeQueriesTest, FeedbackShowsTransitionsWhereTheEditPutsThem)
{
    enum Edit { kRollHead, kSlip, kSlide };
    // Feedback names transitions with T even if they lie at one end of a clip. Those on the outer
    // edges of a slip stay where they are and aren't shown. In the first row the transition would
    // reach from 3.3 to 4.3, but its clip ends at 4, so it is cut there.
    const struct {
        Edit mEdit;
        const char *mLayout, *mClips, *mOffset, *mFeedback;
    } cases[] = {
        {kRollHead, "V0: 0-2 2-4 T1.5-2.5", "V0: 2-4", "1.8", "V0: 0-3.8 3.8-4 T3.3-4"},
        {kSlip, "V0: 0-2 2-4 In0-1 T1.5-2.5 Out3.5-4", "V0: 0-2 2-4", "0.5", "V0: 0-2.5 2.5-4 T2-3"},
        {kSlip, "V0: 0-2 2-3 3-6 Out1-2 In2-3", "V0: 0-2 2-3 3-6", "0.5", "V0: 0-2.5 2.5-3.5 3.5-6 T1.5-2.5 T2.5-3.5"},
        {kSlide, "V0: 4-5 In4-4.5 Out4.5-5", "V0: 4-5", "3", "V0: 7-8 T7-7.5 T7.5-8"},
        {kSlide, "V0: 4-5 In4-4.5 Out4.5-5", "V0: 4-5", "-3", "V0: 1-2 T1-1.5 T1.5-2"},
        {kSlide, "V0: 0-2 2-4 4-6 T1.5-2.5 T3.5-4.5", "V0: 0-2 4-6", "1", "V0: 1-3 3-5 5-7 T2.5-3.5 T4.5-5.5"},
    };
    for (const auto& [edit, layout, clips, offsetText, expected] : cases) {
        SCOPED_TRACE(layout);
        TestTimeline timeline = Make(layout);
        const ITrackItemSelectionRef selection = Pick(timeline, clips);
        const TickTime offset = Time(offsetText);
        ITrackItemGroupRef feedback;
        if (edit == kRollHead) {
            // In each branch the query has to come before the edit, as it reckons from where the
            // clips are. The offsets are chosen to be legal, so each comes back unchanged.
            EXPECT_EQ(timeline->QueryRollItems(selection, kHead, offset, true, kMediaType_Video, &feedback), offset);
            timeline.Execute(timeline->CreateRollItemsAction(selection, kHead, offset));
        } else if (edit == kSlip) {
            EXPECT_EQ(timeline->QuerySlipItems(selection, offset, kMediaType_Video, &feedback), offset);
            timeline.Execute(timeline->CreateSlipItemsAction(selection, offset));
        } else {
            EXPECT_EQ(timeline->QuerySlideItems(selection, offset, kMediaType_Video, &feedback), offset);
            timeline.Execute(timeline->CreateSlideItemsAction(selection, offset));
        }
        TimelineLayout::CheckItems(feedback, expected);
        // The feedback dates from before the edit, but its source items have been edited since.
        // Start and end of both must agree now, transitions included.
        for (const TrackItemRef& shown : TrackItemGroupRef(feedback)->GetTrackItems()) {
            const ITrackItemRef item = IFeedbackTrackItemRef(shown)->GetSourceItem();
            EXPECT_EQ(Text(item->GetStart()), Text(shown->GetStart()));
            EXPECT_EQ(Text(item->GetEnd()), Text(shown->GetEnd()));
        }
    }
}

TEST_F(EdgeQueriesTest, TheEdgesOfATransitionStayOnItsClipsAndOnTheirSidesOfTheCut)
{
    const char* const joined = "V0: 0-4(5-9) 4-8(1-5) In0-1 T3.5-4.5 Out6-8";
    // The first two have the values of the trim types, so that they can be cast to one below.
    enum Edit { kTrimHead = kHead, kTrimTail = kTail, kSlide };
    // The transition at 4 may grow to where its neighbours begin: from 3.5 back to 1, so -2.5, and
    // from 4.5 on to 6, so 1.5. Limited to the media, half a second is left on either side.
    // Neither edge may cross the cut, so inwards, and for a slide, 0.5 is the most. One at the end
    // of a clip can't leave the clip's edge and keeps at least a frame: 29 of 30 go from In0-1, 59
    // of 60 from Out6-8. An offset of 0.02 rounds up to a frame, 0.01 to none.
    const struct {
        const char* mLayout;
        double mTransition;
        Edit mEdit;
        const char* mOffset;
        bool mLimitToMedia;
        const char* mLegal;
    } cases[] = {
        {joined, 4.0, kTrimHead, "-10", false, "-2.5"},
        {joined, 4.0, kTrimHead, "-10", true, "-0.5"},
        {joined, 4.0, kTrimHead, "10", false, "0.5"},
        {joined, 4.0, kTrimTail, "10", false, "1.5"},
        {joined, 4.0, kTrimTail, "10", true, "0.5"},
        {joined, 4.0, kTrimTail, "-10", false, "-0.5"},
        {joined, 4.0, kTrimHead, "0.02", false, "1f"},
        {joined, 4.0, kTrimHead, "0.01", false, "0"},
        {joined, 4.0, kSlide, "10", false, "0.5"},
        {joined, 4.0, kSlide, "-10", false, "-0.5"},
        {joined, 0.0, kTrimHead, "0.5", false, "0"},
        {joined, 0.0, kTrimTail, "10", true, "2.5"},
        {joined, 0.0, kTrimTail, "-10", true, "-29f"},
        {joined, 0.0, kSlide, "1", false, "0"},
        {joined, 7.0, kTrimHead, "10", false, "59f"},
        {joined, 7.0, kTrimTail, "-1", false, "0"},
        {"V0: 0-4(5.8-9.8) 4-8 T3-4.1", 3.5, kSlide, "1", true, "0.1"},
        {"V0: 0-4 4-8 T3.51-4.5", 4.0, kTrimHead, "0.001", false, "0"},
    };
    for (const auto& [layout, time, edit, offsetText, limitToMedia, legalText] : cases) {
        SCOPED_TRACE(testing::Message() << layout << ", edit " << edit << " at " << time << " by " << offsetText);
        TestTimeline timeline = Make(layout);
        const ITrackItemRef item = timeline.GetTransition("V0", time);
        const ITransitionTrackItemRef transition(item);
        // A slide has no side, and its query and action don't use this value.
        const auto side = static_cast<SequenceTrimType>(edit == kSlide ? kTrimHead : edit);
        ITrackItemGroupRef feedback;
        const auto query = [&] {
            const TickTime offset = Time(offsetText);
            if (edit == kSlide)
                return timeline->QuerySlideTransition(transition, offset, limitToMedia, kMediaType_Any, &feedback);
            return timeline->QueryTrimTransition(transition, side, offset, limitToMedia, kMediaType_Any, &feedback);
        };
        // On a locked track the same query must answer zero. The second call then fills the
        // feedback that is compared after the edit.
        timeline.Lock("V0");
        EXPECT_EQ(query(), kTime_Zero);
        timeline.Lock("V0", false);
        const TickTime legal = query();
        EXPECT_EQ(Text(legal), Text(Time(legalText)));

        const IActionRef action = edit == kSlide
                                      ? timeline->CreateSlideTransitionAction(transition, legal, kMediaType_Any)
                                      : timeline->CreateTrimTransitionAction(transition, side, legal, kMediaType_Any);
        EXPECT_TRUE(action->NeedsNoDataLock());
        timeline.Execute(action);
        // The item itself has moved, and must lie where the feedback said.
        EXPECT_EQ(Text(item->GetStart()), Text(feedback->GetStart()));
        EXPECT_EQ(Text(item->GetEnd()), Text(feedback->GetEnd()));
    }
}

TEST_F(EdgeQueriesTest, ANewTransitionTakesOneSideOrThePlaceOfAnOldOne)
{
    // An alignment of 0 puts the transition behind the cut, 0.5 puts half of it on either side. A
    // single-sided one goes wholly before or behind the cut, so 0.5 gives Out1-2. An old
    // transition may pass its place on, so in two rows the layout reads the same before and after.
    const struct {
        const char* mLayout;
        float mAlignment;
        bool mSingleSided;
        const char* mAfter;
    } cases[] = {
        {"V0: 0-2 2-4", 0.0f, true, "V0: 0-2 2-4 In2-3"},
        {"V0: 0-2 2-4", 0.5f, true, "V0: 0-2 2-4 Out1-2"},
        {"V0: 0-2 2-4 T1.8-2.4", 0.5f, true, "V0: 0-2 2-4 T1.8-2.4"},
        {"V0: 0-2 2-4 Out1.5-2 In2-2.2", 0.0f, false, "V0: 0-2 2-4 Out1.5-2 In2-2.2"},
        {"V0: 0-2 2-4 Out1.5-2", 0.5f, false, "V0: 0-2 2-4 T1.5-2.5"},
        {"V0: 0-2(8-10) 2-4(0-2)", 0.5f, false, "V0: 0-2 2-4 T1.5-2.5"}, // pictures are held
        {"A0: 0-2(8-10) 2-4(0-2)", 0.5f, false, "A0: 0-2 2-4 In2-3"},    // sound cannot be
    };
    for (const auto& [layout, alignment, singleSided, after] : cases) {
        SCOPED_TRACE(layout);
        TestTimeline timeline = Make(layout);
        const Guid mediaType = layout[0] == 'V' ? kMediaType_Video : kMediaType_Audio;
        const auto transition = TrackItemFactory::CreateDummyTransitionTrackItem(mediaType, TickTime(1.0), alignment);
        // The time is a little off the cut at 2, and the transition must still find it.
        const IActionRef action = timeline->CreateAddTransitionAction(transition, 0, Time("2.01"), singleSided);
        // Pictures need no data lock for this edit, sound does.
        EXPECT_EQ(action->NeedsNoDataLock(), mediaType == kMediaType_Video);
        timeline.CheckEdit(action, after);
        // Where the layout doesn't change, only this shows that the new transition has been taken
        // in.
        EXPECT_TRUE(TrackItemRef(transition)->IsAttached());
    }
}

TEST_F(EdgeQueriesTest, ATransitionWhosePlaceHasGoneIsReportedAndLeftOut)
{
    TestTimeline timeline = Make("V0: 0-2 2-4");
    const auto transition = TrackItemFactory::CreateDummyTransitionTrackItem(kMediaType_Video, TickTime(1.0), 0.5f);
    const IActionRef action = timeline->CreateAddTransitionAction(transition, 0, Time("2"));
    // One clip now covers 0-4, so the cut at 2, for which the action was made, no longer exists.
    timeline.Execute(timeline.Overwrite(TestTimeline::NewClips(1, 4.0), 0.0));
    // The action succeeds all the same, leaves the clip as it is and reports once what it left
    // out.
    EXPECT_TRUE(ResultSucceeded(timeline.GetExecutor()->Execute(action)));
    timeline.CheckTracks("0-4");
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(EdgeQueriesTest, SlipAndTrimTailGoesBeyondTheMediaButNotIntoTheNextClip)
{
    TestTimeline timeline = Make("V0: 0-1(8-9) 4-5");
    const IClipTrackItemRef clip(timeline.GetClip("V0", 0.0));
    // Without a slip or a trim there must be no empty steps in the action.
    EXPECT_TRUE(ICompoundActionRef(timeline->CreateSlipAndTrimTailAction(clip, kTime_Zero, kTime_Zero))->IsEmpty());
    // The slip takes the media from 8 to 2. The tail should go to 6 but stops at 4, where the next
    // clip begins, so the clip shows 2-6.
    timeline.CheckEdit(timeline->CreateSlipAndTrimTailAction(clip, Time("-6"), Time("5")), "V0: 0-4(2-6) 4-5");
    // Goes on from the former result: 2-6 slips by 4 to 6-10, and the tail can't move, as it
    // already touches the next clip.
    timeline.CheckEdit(timeline->CreateSlipAndTrimTailAction(clip, Time("4"), Time("1")), "V0: 0-4(6-10) 4-5");
}

}
