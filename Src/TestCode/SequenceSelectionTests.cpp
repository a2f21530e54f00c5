/*
 * Checks how many items stay selected through overwrite, remove, move, undo and redo, and where
 * the in and out points of master clips put the items of a new selection. The edit tests build a
 * timeline, select, edit and compare clips and counts along the way, several of them back and
 * forth through the undo history. The placement tests make master clips with the private helpers,
 * pass them to the selection factory and compare the result with a layout string. Two helper
 * selections are used twice, once on their own and once laid over a timeline at one second.
 */
#include "SelfTests.h"
#include <CV/Clip/IClip.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Core/Executor.h>
#include <TestCode/TestTimeline.h>

namespace CV {

using qelmediatypes::kFrameRate_Audio48000;
using qelmediatypes::kFrameRate_Video30;

/// What edits do to the current selection, and where the items of new selections lie.
class SequenceSelectionTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("selection");
        AddTest(*suite, "Single_AddMultipleClips", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Empty();
            CheckPairs(timeline, 0);
            timeline.Execute(timeline.Overwrite(TestTimeline::NewClips(2, 1.0), 0.0));
            CheckPairs(timeline, 2);
            // Adding clips does not select them, so the test has to do that itself before it can
            // see what undo does to a selection.
            ULVO_CHECK(CountSelected(timeline) == 0);
            timeline.SelectLinks({0.0, 1.0});
            ULVO_CHECK(CountSelected(timeline) == 4);

            timeline.GetExecutor()->Undo();
            // Undo takes the clips away, and the selection must let go of them as well.
            CheckPairs(timeline, 0);
            ULVO_CHECK(CountSelected(timeline) == 0);
            timeline.GetExecutor()->Redo();
            CheckPairs(timeline, 2);
        });
        AddTest(*suite, "Multiple_AddSingleClip", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Empty();
            timeline.Execute(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 0.0));
            CheckPairs(timeline, 1);
            timeline.Execute(timeline.Overwrite(TestTimeline::NewClips(1, 1.0), 1.0));
            CheckPairs(timeline, 2);
            ULVO_CHECK(CountSelected(timeline) == 0);
            timeline.SelectLinks({0.0, 1.0});
            ULVO_CHECK(CountSelected(timeline) == 4);

            timeline.GetExecutor()->Undo();
            CheckPairs(timeline, 1);
            // Only the second overwrite is undone. Its two items leave the selection, and the pair
            // at zero stays selected.
            ULVO_CHECK(CountSelected(timeline) == 2);
            timeline.GetExecutor()->Undo();
            CheckPairs(timeline, 0);
            ULVO_CHECK(CountSelected(timeline) == 0);
            timeline.GetExecutor()->Redo();
            CheckPairs(timeline, 1);
            timeline.GetExecutor()->Redo();
            CheckPairs(timeline, 2);
        });
        AddTest(*suite, "Single_RemoveMultipleClips", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
            // The selection handed to the edit is the sequence's current one, so it has to be
            // empty once its clips are gone.
            timeline.CheckEdit(timeline.Remove(timeline.SelectLinks({0.0, 1.0})), [&] {
                CheckPairs(timeline, 0);
                ULVO_CHECK(CountSelected(timeline) == 0);
            });
        });
        AddTest(*suite, "Multiple_RemoveSingleClip", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 2, 1.0);
            CheckPairs(timeline, 2);
            ULVO_CHECK(CountSelected(timeline) == 0);
            const ITrackItemSelectionRef selection = timeline.SelectLinks({1.0});
            ULVO_CHECK(CountSelected(timeline) == 2);
            timeline.Execute(timeline.Remove(selection));
            CheckPairs(timeline, 1);
            ULVO_CHECK(CountSelected(timeline) == 0);
            // Fills the current selection again. The variable selection is not assigned anew, yet
            // the next Remove takes the pair at 0 through it, so this test relies on SelectLinks
            // returning the current selection itself and not a copy.
            timeline.SelectLinks({0.0});
            ULVO_CHECK(CountSelected(timeline) == 2);
            timeline.Execute(timeline.Remove(selection));
            CheckPairs(timeline, 0);
            ULVO_CHECK(CountSelected(timeline) == 0);

            timeline.GetExecutor()->Undo();
            CheckPairs(timeline, 1);
            // Undo brings the clips back but does not select them again.
            ULVO_CHECK(CountSelected(timeline) == 0);
            timeline.GetExecutor()->Undo();
            CheckPairs(timeline, 2);
            ULVO_CHECK(CountSelected(timeline) == 0);
            timeline.GetExecutor()->Redo();
            CheckPairs(timeline, 1);
            ULVO_CHECK(CountSelected(timeline) == 0);
            timeline.GetExecutor()->Redo();
            CheckPairs(timeline, 0);
            ULVO_CHECK(CountSelected(timeline) == 0);
        });
        AddTest(*suite, "Multiple_MoveSingleClip", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
            CheckPairs(timeline, 3);
            ULVO_CHECK(CountSelected(timeline) == 0);
            const ITrackItemSelectionRef selection = timeline.SelectLinks({2.0});
            ULVO_CHECK(CountSelected(timeline) == 2);
            // The pair at 2 lands on the pair at 0 and replaces it, so three pairs become two. The
            // moved items stay selected.
            timeline.Execute(timeline.Move(selection, -2.0));
            CheckPairs(timeline, 2);
            ULVO_CHECK(CountSelected(timeline) == 2);
            // Drops the pair that has just moved to 0, so that the next count of two stands for
            // the pair at 1 alone.
            selection->Clear();
            timeline.SelectLinks({1.0});
            ULVO_CHECK(CountSelected(timeline) == 2);
            // Again moves onto 0 and replaces what lies there, which leaves one pair.
            timeline.Execute(timeline.Move(selection, -1.0));
            CheckPairs(timeline, 1);
            ULVO_CHECK(CountSelected(timeline) == 2);

            timeline.GetExecutor()->Undo();
            CheckPairs(timeline, 2);
            timeline.GetExecutor()->Undo();
            CheckPairs(timeline, 3);
            timeline.GetExecutor()->Redo();
            CheckPairs(timeline, 2);
            timeline.GetExecutor()->Redo();
            CheckPairs(timeline, 1);
        });
        AddTest(*suite, "Single_MoveHalfLink", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Filled(1, 1, 1.0);
            // Naming V0 alone selects one half of the linked pair, hence a count of one where
            // SelectLinks would give two.
            const ITrackItemSelectionRef selection = timeline.Select({0.0}, "V0");
            ULVO_CHECK(CountSelected(timeline) == 1);
            timeline.Execute(timeline.Move(selection, 1.0));
            ULVO_CHECK(CountSelected(timeline) == 1);
            // The halves no longer overlap in time, but the link between them has to survive the
            // move, the undo and the redo.
            CheckLinkedPair(timeline, "V0: 1-2 | A0: 0-1");

            timeline.GetExecutor()->Undo();
            CheckLinkedPair(timeline, "V0: 0-1 | A0: 0-1");
            timeline.GetExecutor()->Redo();
            CheckLinkedPair(timeline, "V0: 1-2 | A0: 0-1");
        });
        AddTest(*suite, "Create_VideoAligned_Single", [](Ulvo::TestContext&) {
            CheckItems(Create_VideoAligned_Single_Selection(kFrameRate_Video30), "V0: 0-10f | A0: 5f-10f");
        });
        AddTest(*suite, "Create_VideoAligned_Multiple", [](Ulvo::TestContext&) {
            CheckItems(Create_VideoAligned_Multiple_Selection(kFrameRate_Video30),
                       "V0: 0-10f 20f-30f | A0: 0-15f 15f-30f");
        });
        AddTest(*suite, "Create_AudioAligned_Single", [](Ulvo::TestContext&) {
            CheckItems(Create_AudioAligned_Single_Selection(kFrameRate_Audio48000), "A0: 0-100smp");
        });
        AddTest(*suite, "Create_HybridAligned_Multiple", [](Ulvo::TestContext&) {
            // The audio starts 100 samples after the picture and ends 900 samples after it. At
            // 48000 samples and 30 frames a second a frame has 1600 samples, so both points lie
            // inside a frame.
            const std::vector<IMasterClipRef> masterClips{MakeAVClip("10f", "20f", "10f+100smp", "20f+900smp"),
                                                          MakeAudioClip("100smp", "200smp")};
            // The second clip starts at 10f+900smp, exactly where the audio before it ends, and
            // lasts 100 samples. Rounding to whole frames would move it to another place.
            CheckItems(SelectAll(masterClips, kFrameRate_Audio48000),
                       "V0: 0-10f | A0: 100smp-10f+900smp 10f+900smp-10f+1000smp");
        });
        AddTest(*suite, "Add_VideoAligned_Single", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Empty();
            // One second is 30 frames, so each item lies 30f later than in the selection itself,
            // and the audio still starts 5f after the picture.
            timeline.CheckEdit(timeline.Overwrite(Create_VideoAligned_Single_Selection(kFrameRate_Video30), 1.0),
                               "V0: 30f-40f | A0: 35f-40f");
        });
        AddTest(*suite, "Add_VideoAligned_Multiple", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Empty();
            timeline.CheckEdit(timeline.Overwrite(Create_VideoAligned_Multiple_Selection(kFrameRate_Video30), 1.0),
                               "V0: 30f-40f 50f-60f | A0: 30f-45f 45f-60f");
        });
        AddTest(*suite, "Add_AudioAligned_Single", [](Ulvo::TestContext&) {
            const ISequenceRef sequence =
                CreateSequence(kFrameRate_Video30, kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo);
            AddClipTracks(ISequenceEditorRef(sequence), kMediaType_Audio, 1, kFrameRate_Audio48000,
                          ZB::kAudioChannelType_Stereo);
            TestTimeline timeline(sequence);
            // Sample 2000 is one and a quarter video frames, a place that alignment to video could
            // not keep. The options ask for audio alignment, and the clip has to start on that
            // very sample.
            const IActionRef add =
                CreateAddItemsAction(timeline.GetEditor(), Create_AudioAligned_Single_Selection(kFrameRate_Audio48000),
                                     TickTime(2000, kFrameRate_Audio48000), {.mAlignToMediaType = kMediaType_Audio});
            timeline.CheckEdit(add, "A0: 2000smp-2100smp");
        });
        return suite;
    }

private:
    using Caller = TestTimeline::Caller;

    using Time = std::string_view; // as TimelineLayout writes it
    // Longer than any in or out point used here, the latest of which is 25f, so no clip runs out
    // of media.
    static constexpr TickTime kMediaDuration{10.0};

    // The earlier of the two in points, 10f, becomes zero. Audio that starts at 15f therefore lies
    // at 5f and does not move up to the start of the picture.
    static ITrackItemSelectionRef Create_VideoAligned_Single_Selection(const FrameRate& inFrameRate)
    {
        return SelectOne(MakeAVClip("10f", "20f", "15f", "20f"), inFrameRate);
    }

    // A clip takes up the time from its earliest in point to its latest out point. The first runs
    // from 10f to 25f and fills 15f. The second starts there with its audio, whose in point is 5f,
    // and its picture follows 10f later at 20f. This leaves a gap on V0 from 10f to 20f while A0
    // has none.
    static ITrackItemSelectionRef Create_VideoAligned_Multiple_Selection(const FrameRate& inFrameRate)
    {
        return SelectAll({MakeAVClip("10f", "20f", "10f", "25f"), MakeAVClip("10f", "20f", "5f", "20f")}, inFrameRate);
    }

    // The in point becomes zero here too, so 100smp to 200smp turns into 0 to 100smp.
    static ITrackItemSelectionRef Create_AudioAligned_Single_Selection(const FrameRate& inFrameRate)
    {
        return SelectOne(MakeAudioClip("100smp", "200smp"), inFrameRate);
    }

    // Changes the clip through an executor of its own, so these steps do not enter the undo
    // history of a timeline under test.
    static void SetPoints(const IClipRef& inClip, Time inInPoint, Time inOutPoint)
    {
        ULVO_CHECK(inClip != NULL);
        const IExecutorRef executor(Executor::Create());
        executor->Execute(inClip->CreateSetInPointAction(TimelineLayout::ParseTime(inInPoint)));
        executor->Execute(inClip->CreateSetOutPointAction(TimelineLayout::ParseTime(inOutPoint)));
    }

    // The video and audio points are set apart from each other, which lets a test start or end one
    // before the other.
    static IMasterClipRef MakeAVClip(Time inVideoIn, Time inVideoOut, Time inAudioIn, Time inAudioOut)
    {
        const IMasterClipRef masterClip = CreateTestAVMasterClip(kMediaDuration);
        SetPoints(masterClip->GetClip(kMediaType_Video, 0), inVideoIn, inVideoOut);
        SetPoints(masterClip->GetClip(kMediaType_Audio, 0), inAudioIn, inAudioOut);
        return masterClip;
    }

    static IMasterClipRef MakeAudioClip(Time inInPoint, Time inOutPoint)
    {
        const IMasterClipRef masterClip = CreateTestAudioMasterClip(kMediaDuration);
        SetPoints(masterClip->GetClip(kMediaType_Audio, 0), inInPoint, inOutPoint);
        return masterClip;
    }

    // Uses the factory call for one master clip. SelectAll uses the one for a list, which lays the
    // clips end to end, so the tests cover both ways in.
    static ITrackItemSelectionRef SelectOne(const IMasterClipRef& inMasterClip, const FrameRate& inFrameRate)
    {
        return TrackItemSelectionFactory::CreateSelection(inMasterClip, inFrameRate, {},
                                                          /*inDetachFromMasterClip=*/false,
                                                          TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
    }

    static ITrackItemSelectionRef SelectAll(const std::vector<IMasterClipRef>& inMasterClips,
                                            const FrameRate& inFrameRate)
    {
        return TrackItemSelectionFactory::CreateSelection(inMasterClips, inFrameRate, {}, /*inTakeVideo=*/true,
                                                          /*inTakeAudio=*/true, {}, /*inDetachFromMasterClip=*/false);
    }

    // The default for inCaller is taken at the call, so it stands for the test and not for this
    // helper.
    static void CheckItems(const ITrackItemSelectionRef& inSelection, std::string_view inLayout,
                           Caller inCaller = Caller::current())
    {
        ULVO_CHECK(inSelection != NULL);
        TimelineLayout::CheckItems(ITrackItemGroupRef(inSelection), inLayout, inCaller);
    }

    // Counts items and not links: a linked pair that is selected whole counts as two.
    static UInt32 CountSelected(const TestTimeline& inTimeline)
    {
        return ITrackItemGroupRef(inTimeline.GetSequence()->GetCurrentSelection())->GetItemCount();
    }

    /// The sequence holds so many linked pairs of one second, end to end from zero.
    static void CheckPairs(const TestTimeline& inTimeline, SInt32 inCount)
    {
        CheckFilledSequence(inTimeline.GetSequence(), 1, inCount, TickTime(1.0));
        // The clips alone could be right while their links are lost, so the groups are checked as
        // well.
        CheckFilledSequenceGroups(inTimeline.GetSequence(), 1, inCount, TickTime(1.0));
    }

    /// The sequence holds these two clips, which know that they are linked. The audio clip starts at zero.
    static void CheckLinkedPair(const TestTimeline& inTimeline, std::string_view inLayout,
                                Caller inCaller = Caller::current())
    {
        inTimeline.CheckTracks(inLayout, inCaller);
        // Finds the link through the audio clip, which is why that clip has to start at zero. A
        // layout with its audio elsewhere would not work here.
        const ITrackItemGroupRef link =
            inTimeline.GetSequence()->GetLink(inTimeline.GetClip("A0", 0.0), /*inSearchGroups=*/true);
        ULVO_CHECK(link != NULL);
        // The same layout serves for the tracks and for the link, so the link has to hold both
        // clips and nothing else.
        TimelineLayout::CheckItems(link, inLayout, inCaller);
        TrackItemList itemList;
        link->GetItems(itemList);
        // Asks each clip too, since the link could list an item that does not itself report being
        // linked.
        for (const ITrackItemRef& item : itemList) ULVO_CHECK(IClipTrackItemRef(item)->IsLinked() == true);
    }
};

Ulvo::TestPtr CreateSequenceSelectionTestSuite() { return SequenceSelectionTests::CreateSuite(); }

}
