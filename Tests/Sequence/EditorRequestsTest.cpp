// What a host asks of a sequence's editor beside the edits of clips, and what it gets for asking wrongly.
#include "TestLayouts.h"
#include <CV/Component/IKeyframeSelection.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Sequence/SequenceFactory.h>
#include <Media/TestMediaInfo.h>
#include <Parameter/TestParams.h>
#include <Plinth/ApplicationInfo.h>

using namespace CV;

namespace {

using Keyframes = TestKeyframes<double>;

class EditorRequestsTest : public SequenceTestBase {
protected:
    // Checks just the first report and drops the rest, because Take() empties the store. A call
    // whose reports don't matter therefore has to be followed by a Take() of its own before the
    // next ExpectAssertion, or its report would be the one compared. The ASSERT stops this helper
    // before reports[0] is read from an empty vector, but the calling test goes on.
    void ExpectAssertion(const std::string& inCondition)
    {
        const std::vector<std::string> reports = mReports.Take();
        ASSERT_FALSE(reports.empty()) << inCondition;
        EXPECT_TRUE(reports[0].starts_with("assertion " + inCondition + ":")) << reports[0];
    }
};

// The time given only has to lie inside the segment: 2.5 falls between the keyframes at 2 and 3,
// so both values rise by 5, to 25 and 35, and their times stay. The keyframe at 1 belongs to the
// segment before and is left alone.
TEST_F(EditorRequestsTest, ASegmentMovesWithTheKeyframesAtBothItsEnds)
{
    TestTimeline timeline = Make("V0: 0-4");
    const Keyframes before = {{1, 10}, {2, 20}, {3, 30}};
    const IComponentParamRef param = CreateTestParam<double>(before);
    timeline.Execute(timeline->CreateMoveKeyframeSegmentAction({}, param, Time("2.5"), 5.0));
    EXPECT_EQ(GetTestKeyframes<double>(param), (Keyframes{{1, 10}, {2, 25}, {3, 35}}));
    timeline.GetExecutor()->Undo();
    EXPECT_EQ(GetTestKeyframes<double>(param), before);
    ExpectContract("inParam != NULL", [&] { timeline->CreateMoveKeyframeSegmentAction({}, {}, kTime_Zero, 1.0); });
}

// Only the keyframes at 1 and 2 are selected. In the first case they move by 1, and the one
// arriving at 3 replaces the unselected keyframe there. The slip takes the media from 4-6 to 5-7,
// then the tail adds a second, which gives 0-3(5-8).
TEST_F(EditorRequestsTest, KeyframesMoveAndTheirClipSlipsAndIsTrimmedInOneEdit)
{
    const Keyframes before = {{1, 10}, {2, 20}, {3, 30}};
    const struct {
        const char *mOffset, *mSlip, *mTail;
        bool mKeyframesOnly;
        Keyframes mKeyframes;
        const char* mLayout;
    } cases[] = {
        {"1", "1", "1", false, {{2, 10}, {3, 20}}, "V0: 0-3(5-8) 4-5"}, // lands on one that is not selected
        {"-1", "-3", "-1", false, {{0, 10}, {1, 20}, {3, 30}}, "V0: 0-1(1-2) 4-5"},
        {"0", "3", "9", false, before, "V0: 0-4(7-11) 4-5"},
        {"0.5", "1", "1", true, {{1.5, 10}, {2.5, 20}, {3, 30}}, "V0: 0-2(4-6) 4-5"},
    };
    for (const auto& [offset, slip, tail, keyframesOnly, keyframes, layout] : cases) {
        SCOPED_TRACE(offset);
        TestTimeline timeline = Make("V0: 0-2(4-6) 4-5");
        const IComponentParamRef param = CreateTestParam<double>(before);
        const IKeyframeSelectionRef selection = KeyframeSelectionFactory::CreateSelection(param);
        selection->AddAllItems();
        // Leaves one keyframe out, so that the cases can show what happens to a keyframe that is
        // not part of the move.
        selection->RemoveItem(Time("3"));
        timeline.Execute(timeline->CreateMoveKeyframesAction(IClipTrackItemRef(timeline.GetClip("V0", 0.0)), selection,
                                                             Time(offset), Time(slip), Time(tail), {}, keyframesOnly));
        timeline.CheckTracks(layout);
        EXPECT_EQ(GetTestKeyframes<double>(param), keyframes);
        // The selection is keyed by time, so the edit has to move its entries along with the
        // keyframes, and undo has to bring them back to 1 and 2.
        EXPECT_TRUE(selection->ContainsItem(Time("2") + Time(offset)));

        timeline.GetExecutor()->Undo();
        timeline.CheckTracks("V0: 0-2(4-6) 4-5");
        EXPECT_EQ(GetTestKeyframes<double>(param), before);
        EXPECT_TRUE(selection->ContainsItem(Time("1")));
        EXPECT_TRUE(selection->ContainsItem(Time("2")));
    }
}

// Media that names one sequence as its origin through ICircularDependencyOwner. It contains no
// nested clip of that sequence, so a circle can only be found by asking DependsOnSequence.
class MediaMadeFromSequence : public TestMediaInfo, public ICircularDependencyOwner {
    ULVO_DERIVED_OBJECT(MediaMadeFromSequence, TestMediaInfo, ICircularDependencyOwner)
public:
    explicit MediaMadeFromSequence(const Guid& inSequenceID) : mSequenceID(inSequenceID)
    {
        mVideo = {MakeObject<TestVideoSource>(50)};
    }
    bool DependsOnSequence(const Guid& inSequenceID) const override { return inSequenceID == mSequenceID; }

private:
    Guid mSequenceID;
};

// The same clips are refused by the sequence whose GUID the media holds and accepted by another
// one with an equal layout, so identity decides and not content. Turning the check off accepts
// them even in the source sequence.
TEST_F(EditorRequestsTest, RefusesMediaThatWasMadeFromTheSequence)
{
    const TestTimeline source = Make("0-1"), other = Make("0-1");
    IMediaRef media;
    ASSERT_TRUE(ResultSucceeded(
        MediaFactory::CreateFileMedia(MakeObject<MediaMadeFromSequence>(source.GetSequence()->GetGUID()), {}, {},
                                      FrameRate(), false, false, -1, 0, media)));
    const ITrackItemSelectionRef clips = Nest(MasterClipFactory::CreateMasterClip({media}, {}));
    const auto query = [&](const TestTimeline& inTimeline, bool inCheckCircles) {
        return QueryAddItems(inTimeline.GetEditor(), clips, kTime_Zero, {.mCheckCircularDependencies = inCheckCircles});
    };
    EXPECT_EQ(query(source, true), kSequenceResult_CircularDependency);
    EXPECT_EQ(query(source, false), kSequenceResult_Ok);
    EXPECT_EQ(query(other, true), kSequenceResult_Ok);
}

// The foreign transition comes from a second timeline with the same layout, so an equal track and
// position are not enough for it to be found. Both calls end in a null interface exception, the
// slide after first reporting that it has no clip track.
TEST_F(EditorRequestsTest, ATransitionThatIsNotInTheSequenceIsNeitherTrimmedNorSlid)
{
    const char* const layout = "V0: 0-2 2-4 T1.5-2.5";
    const TestTimeline timeline = Make(layout), other = Make(layout);
    const ITransitionTrackItemRef foreign(other.GetTransition("V0", 2.0));
    EXPECT_THROW(timeline->CreateSlideTransitionAction(foreign, Time("0.1"), kMediaType_Any),
                 Ulvo::NullInterfaceException);
    ExpectAssertion("clipTrack != NULL");
    EXPECT_THROW(timeline->QueryTrimTransition(TestTimeline::NewTransition(1.0, 0.5f), kSequenceTrimType_Tail,
                                               Time("0.1"), false, kMediaType_Any),
                 Ulvo::NullInterfaceException);
    // Drops whatever the trim query reported; only its exception is checked.
    mReports.Take();
}

// The create calls do not correct an offset that is out of range: they compare it with the legal
// one, report the difference and still return an action. None of these actions is executed. A
// caller is expected to pass an offset that the matching query has answered.
TEST_F(EditorRequestsTest, AnOffsetThatNoQueryAnswersIsOnlyReported)
{
    const TestTimeline timeline = Make("V0: 0-2 2-4 4-6 T1.5-2.5");
    const ITrackItemSelectionRef clip = Pick(timeline, "V0: 2-4");
    const ITransitionTrackItemRef transition(timeline.GetTransition("V0", 2.0));
    const TickTime tooFar = Time("20");
    EXPECT_TRUE(timeline->CreateSlipItemsAction(clip, tooFar, kMediaType_Any));
    ExpectAssertion("inOffset == GetLegalSlipOffset(editingSelection, inOffset, inAlignToMediaType)");
    EXPECT_TRUE(timeline->CreateSlideItemsAction(clip, tooFar, kMediaType_Any));
    ExpectAssertion("inOffset == GetLegalSlideOffset(editingSelection, inOffset, inAlignToMediaType)");
    // Rolling can skip the comparison. With inVerifyOffset false the same offset leaves no report,
    // while the call below, which relies on the default, does.
    EXPECT_TRUE(timeline->CreateRollItemsAction(clip, kSequenceTrimType_Tail, tooFar, kMediaType_Any,
                                                /*inVerifyOffset=*/false));
    EXPECT_TRUE(mReports.Take().empty());
    EXPECT_TRUE(timeline->CreateRollItemsAction(clip, kSequenceTrimType_Tail, tooFar, kMediaType_Any));
    ExpectAssertion(
        "inOffset == GetLegalRollOffset(editingSelection, inSideToRoll, inOffset, false, inAlignToMediaType)");
    EXPECT_TRUE(timeline->CreateSlideTransitionAction(transition, tooFar, kMediaType_Any));
    ExpectAssertion("inOffset == GetLegalSlideTransitionOffset(inTransition, inOffset, false, inAlignToMediaType)");
}

TEST_F(EditorRequestsTest, QueriesAndFixUpsWithoutASelectionFailAtItsFirstUse)
{
    const TestTimeline timeline = Make("0-1");
    bool audioInPlace = false;
    std::vector<std::pair<TickTime, TickTime>> offsets;
    EXPECT_THROW(timeline->QueryRemoveItems({}, false), Ulvo::NullInterfaceException);
    EXPECT_THROW(timeline->QueryBlockingRippleDeleteOffset({}, offsets), Ulvo::NullInterfaceException);
    EXPECT_THROW(timeline->QueryCompify({}, audioInPlace), Ulvo::NullInterfaceException);
    // Clears what the three queries may have reported, so that the first report seen next is that
    // of RemoveLockedItemsFromSelection.
    mReports.Take();
    EXPECT_THROW(timeline.GetSequence()->RemoveLockedItemsFromSelection({}), Ulvo::NullInterfaceException);
    ExpectAssertion("dstGroup != NULL");
    EXPECT_THROW(timeline.GetSequence()->FixSelectionTransitions({}), Ulvo::NullInterfaceException);
    ExpectAssertion("dstGroupImpl != NULL");
}

// The sequence is created directly rather than from a layout, and the selection is empty. With
// kMediaType_Any the offset comes back unchanged; without that argument it is put on a video
// frame, and at 30 frames a second 0.51 is 15.3 frames, which becomes 15, or 0.5.
TEST_F(EditorRequestsTest, ASlipOfNothingNeedsNoSoundInTheSequence)
{
    const ISequenceEditorRef editor(SequenceFactory::CreateSequence(
        u"Silent", qelmediatypes::kFrameRate_Video30, {0, 0, 720, 480}, qelmediatypes::kPixelAspectRatio_Square,
        qelmediatypes::kFieldType_Progressive));
    const ITrackItemSelectionRef nothing = TrackItemSelectionFactory::CreateSelection();
    EXPECT_EQ(editor->QuerySlipItems(nothing, Time("0.51"), kMediaType_Any), Time("0.51"));
    EXPECT_EQ(editor->QuerySlipItems(nothing, Time("0.51")), Time("0.5"));
}

// A selection whose clips are all on locked tracks still yields actions that can be executed; they
// just do nothing. All of them are built before the first one runs, so each is made against the
// same layout.
TEST_F(EditorRequestsTest, EditsOfClipsThatAreAllLockedChangeNothing)
{
    const char* const layout = "V0: 1-2 2-3";
    TestTimeline timeline = Make(layout);
    timeline.Lock("V0");
    const ITrackItemSelectionRef clip = Pick(timeline, "V0: 1-2");
    const TickTime offset = Time("-0.5");
    const IActionRef edits[] = {
        timeline.Remove(clip),
        timeline.RippleDelete(clip),
        timeline->CreateSlipItemsAction(clip, offset),
        timeline->CreateSlideItemsAction(clip, offset),
        timeline->CreateRollItemsAction(clip, kSequenceTrimType_Tail, kTime_Zero),
        timeline->CreateTrimItemsAction(clip, kSequenceTrimType_Tail, offset),
        timeline->CreateTrimItemsAction(clip, kSequenceTrimType_Tail, offset, true),
    };
    for (const IActionRef& edit : edits) {
        timeline.Execute(edit);
        timeline.CheckTracks(layout);
    }
}

// The link has to survive every cut. Lifting 1-2 leaves 0-1 and 2-6, the razor splits the latter
// at 3, and extracting 4-5 leaves 3-4 and pulls 5-6 back to 4-5. The application type decides
// whether a razor makes the head or the tail the new piece, and the result must be the same for
// both.
TEST_F(EditorRequestsTest, BothPiecesOfALinkedPairStayLinkedWhicheverPieceIsTheNewOne)
{
    for (const bool cutsOffHeads : {false, true}) {
        if (cutsOffHeads) Plinth::SetApplicationInfo({.type = Plinth::kApplicationType_CutsOffHeads});
        TestTimeline timeline = Make("0-6");
        Link(timeline, "0-6");
        timeline.Execute(timeline->CreateLiftAction(Time("1"), Time("2")));
        timeline.Execute(timeline.Razor(3.0));
        timeline.Execute(timeline->CreateExtractAction(Time("4"), Time("5")));
        timeline.CheckLinks({"0-1", "2-3", "3-4", "4-5"});
    }
    // The application info is global, so it is reset for the tests that run after this one.
    Plinth::SetApplicationInfo({});
}

}
