/*
 * Checks the selections that the factory builds from child clips, master clips, nested sequences
 * and loose items. A test sets in and out points on its clips or makes loose copies, calls the
 * factory, and compares the result with a layout written as text. There, "V0: 1-3(4-6)" is an item
 * on V0 from 1 to 3 that plays 4 to 6 of its source, and a layout that names no track stands for
 * V0 and A0. Links are compared apart from the items, because the factory may return the right
 * items without linking them.
 */
#include "TestGroups.h"
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Clip/IAudioClip.h>
#include <Clip/MasterClip.h>

namespace CV {
namespace {

using qelmediatypes::kFrameRate_Video30;
using qelmediatypes::kFrameRate_Zero;
using TrackItemSelectionFactory::CreateSelection;
using TrackItemSelectionMode::kTrackItemSelectionMode_Clip;
using TrackItemSelectionMode::kTrackItemSelectionMode_SequenceItems;

class SelectionFactoryTest : public GroupTestBase {
protected:
    /// Of a media of ten seconds, with these points.
    IChildClipRef ChildClip(const Guid& inMediaType, std::string_view inInPoint = "0",
                            std::string_view inOutPoint = "2")
    {
        const IChildClipRef childClip = SequenceTestUtils::CreateTestChildClip(mFilm, inMediaType);
        SetPoints(childClip->GetClip(), inInPoint, inOutPoint);
        return childClip;
    }
    static void SetPoints(const IClipRef& inClip, std::string_view inInPoint, std::string_view inOutPoint)
    {
        // Goes to the implementation class and sets the range at once, without an action, so there
        // is nothing to undo.
        ClipRef(inClip)->SetRange({Time(inInPoint), Time(inOutPoint)});
    }
    static void Expect(const ITrackItemSelectionRef& inSelection, std::string_view inItems,
                       const std::vector<std::string_view>& inLinks,
                       TestTimeline::Caller inCaller = TestTimeline::Caller::current())
    {
        // The default argument is evaluated where the helper is called, so a failure names the
        // line of the test. Helpers that call each other must pass inCaller on, or the trace would
        // point into this class.
        const testing::ScopedTrace trace(inCaller.file_name(), static_cast<int>(inCaller.line()), "");
        ExpectItems(inSelection, inItems);
        // An empty list means that no link is expected.
        EXPECT_NO_THROW(TimelineLayout::CheckLinks(inSelection, inLinks));
    }
    static void ExpectLinked(const ITrackItemSelectionRef& inSelection, std::string_view inItems,
                             TestTimeline::Caller inCaller = TestTimeline::Caller::current())
    {
        // One entry with all the items: they must form a single link.
        Expect(inSelection, inItems, {inItems}, inCaller);
    }
    /// Copies on no track.
    static TrackItemSelectionRef Loose(std::string_view inItems)
    {
        // Factory methods that take finished items refuse those that are still on a track, so the
        // tests hand them these copies.
        return TrackItemSelectionRef(Pick(Make(inItems), inItems)->CloneWithItemCopies());
    }
    static IClipRef GetClip(const ITrackItemSelectionRef& inSelection, std::size_t inIndex)
    {
        return ClipTrackItemRef(TrackItemGroupRef(inSelection)->GetTrackItems().at(inIndex))->GetClip();
    }

    // Made anew for each test. Within a test it is shared, so points or channel groups that are
    // set on it also count for later selections.
    const IMasterClipRef mFilm = SequenceTestUtils::CreateTestAVMasterClip(TickTime(10.0));
};

TEST_F(SelectionFactoryTest, AChildClipStartsAtItsInPointAndLastsWholeFrames)
{
    Expect(CreateSelection(mFilm->CreateVideoChildClip(0), {}), "V0: 0-10(0-10)", {});
    // Both points lose their samples: 10f+800smp becomes 10f, and the length of 10f+100smp becomes
    // 10f.
    Expect(CreateSelection(ChildClip(kMediaType_Video, "10f+800smp", "20f+900smp"), {}), "V0: 10f-20f(10f-20f)", {});
    // 900 samples do not fill a video frame, so at this rate no item is made. The next case passes
    // no rate, and audio keeps its exact samples.
    Expect(CreateSelection(ChildClip(kMediaType_Audio, "10f", "10f+900smp"), kFrameRate_Video30, {}), "", {});
    Expect(CreateSelection(ChildClip(kMediaType_Audio, "100smp", "900smp"), {}), "A0: 100smp-900smp", {});
}

TEST_F(SelectionFactoryTest, AnOffsetDelaysWhicheverComesLaterAndOnlyVideoLinks)
{
    // The offset is that of the audio against the video. Since the selection starts at zero, a
    // negative offset moves the video instead: -1 puts the audio at 0 and the video at 1.
    const auto pair = [&](std::string_view inOffset, std::string_view inVideoOut = "2") {
        return CreateSelection(ChildClip(kMediaType_Video, "0", inVideoOut), ChildClip(kMediaType_Audio), {},
                               Time(inOffset), kFrameRate_Zero);
    };
    ExpectLinked(pair("1"), "V0: 0-2 | A0: 1-3");
    ExpectLinked(pair("-1"), "V0: 1-3 | A0: 0-2");
    // An empty video range gives no item. The audio still keeps its delay of 1, but has nothing to
    // be linked with.
    Expect(pair("1", "0"), "A0: 1-3", {});

    std::vector<IChildClipRef> audio{ChildClip(kMediaType_Audio), ChildClip(kMediaType_Audio),
                                     ChildClip(kMediaType_Audio)};
    // One offset fewer than there are clips: the list is filled up to three, and the last clip
    // starts with the video. The earliest clip, at -1, becomes zero, so the video starts at 1 and
    // the second audio clip at 1 + 2 = 3.
    std::vector<TickTime> offsets{Time("-1"), Time("2")};
    ExpectLinked(CreateSelection(ChildClip(kMediaType_Video), audio, {}, offsets, kFrameRate_Zero),
                 "V0 A2: 1-3 | A0: 0-2 | A1: 3-5");
    EXPECT_EQ(offsets.size(), 3u);
    audio = {ChildClip(kMediaType_Audio), ChildClip(kMediaType_Audio)};
    // Without video there is nothing to be offset from: the 5 has no effect, and audio alone is
    // not linked.
    Expect(CreateSelection({}, audio, {}, Time("5"), kFrameRate_Zero), "A0 A1: 0-2", {});
}

TEST_F(SelectionFactoryTest, EachChannelGroupOfAMasterClipIsAnItemOnItsOwnTrack)
{
    // The source channels are swapped on purpose, so that a mix-up of group index and channel
    // index shows.
    const IMasterClip::ClipChannelGroups groups{{{{0, 1}}, ZB::kAudioChannelType_Mono},
                                                {{{0, 0}}, ZB::kAudioChannelType_Mono}};
    IExecutorRef(Executor::Create())->Execute(mFilm->CreateSetAudioClipChannelGroupsAction(groups, {}, {}));
    SetPoints(mFilm->GetClip(kMediaType_Video, 0), "3", "5");
    SetPoints(mFilm->GetClip(kMediaType_Audio, 0), "2", "4");

    const ITrackItemSelectionRef selection =
        CreateSelection(mFilm, kFrameRate_Video30, {}, Time("1"), true, true, false, kTrackItemSelectionMode_Clip);
    // The clips stay in sync by their in points. The earliest, 2 of the audio, is placed at the
    // asked time 1, and the video, with its in point at 3, comes one second later.
    ExpectLinked(selection, "V0: 2-4(3-5) | A0 A1: 1-3(2-4)");
    // In this selection the audio items come first, so the index of an item is also that of its
    // channel group.
    for (UInt32 index = 0; index < 2; ++index) {
        const IAudioClipRef clip(GetClip(selection, index));
        SInt32 sourceChannel = -1;
        EXPECT_TRUE(clip->GetSecondaryAssignment(0, sourceChannel));
        EXPECT_EQ(sourceChannel, groups[index].mClipChannels[0].mSourceChannelIndex);
        EXPECT_EQ(clip->GetAudioChannelType(), ZB::kAudioChannelType_Mono);
        EXPECT_EQ(clip->GetSecondaryIndex(), index);
    }
    EXPECT_TRUE(mFilm->HasChildClip(GetClip(selection, 0)));

    const ITrackItemSelectionRef detached =
        CreateSelection(mFilm, kFrameRate_Video30, {}, kTime_Zero, true, false, true, kTrackItemSelectionMode_Clip);
    // The audio in point of 2 still counts although no audio is asked for: the video starts at 3 -
    // 2 = 1, not at zero.
    Expect(detached, "V0: 1-3", {});
    EXPECT_FALSE(mFilm->HasChildClip(GetClip(detached, 0)));

    // Takes one track index for each channel group; -1 leaves that group out, so just the second
    // group arrives, on A5.
    const auto onTracks = [&](const std::vector<SInt32>& inVideo) {
        return CreateSelection(mFilm, kFrameRate_Video30, {}, inVideo, {-1, 5}, {}, false,
                               kTrackItemSelectionMode_Clip);
    };
    ExpectLinked(onTracks({2}), "V2: 1-3 | A5: 0-2");
    // An empty list of video tracks does not leave the video out. It goes to V0, but then nothing
    // is linked.
    Expect(onTracks({}), "V0: 1-3 | A5: 0-2", {});
}

TEST_F(SelectionFactoryTest, ASequenceCanBePlacedAsItsOwnClipsButNotIntoItself)
{
    const TestTimeline nested = Make("V0: 0-1 1-3 4-7 | V1: 8-9 | A0: 0-6");
    const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(nested.GetSequence(), {});
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
        SetPoints(masterClip->GetClip(mediaType, 0), "2", "5");
    const auto expand = [&] {
        return CreateSelection(masterClip, kFrameRate_Video30, {}, Time("10"), true, true, false,
                               kTrackItemSelectionMode_SequenceItems);
    };
    const ITrackItemSelectionRef first = expand();
    // The part from 2 to 5 is cut out and moved by 10. The item at 1-3(4-6) is cut to 2-3(5-6) and
    // lands at 12-13; the one at 4-7 keeps 4-5 and lands at 14-15. Gaps stay, and V1 has nothing
    // in this part.
    ExpectLinked(first, "V0: 12-13(5-6) 14-15(4-5) | A0: 12-15(6-9)");
    // The cuts were made on copies: the items in the nested sequence keep their edges.
    nested.CheckTracks("V0: 0-1(4-5) 1-3(4-6) 4-7(4-7) | A0: 0-6(4-10)");

    // Neither speed nor direction of the master clip is passed on to the items that it is expanded
    // into.
    for (const bool isBackwards : {false, true}) {
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
            const ClipRef clip(masterClip->GetClip(mediaType, 0));
            clip->SetPlaybackSpeedInternal(2.0); // it still plays the same part
            clip->SetRange({Time("2"), Time("5"), isBackwards});
        }
        ExpectLinked(expand(), "V0: 12-13(5-6) 14-15(4-5) | A0: 12-15(6-9)");
    }
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
        ClipRef(masterClip->GetClip(mediaType, 0))->SetPlaybackSpeedInternal(1.0);

    const ITrackItemSelectionRef second = expand();
    std::set<Guid> instances;
    ClipAt(nested, 0)->GetChildClip()->GetMasterClip()->GetSelectionInstances(kMediaType_Any, instances);
    // Each expansion is an instance of its own. The two made in the loop are gone by now, while
    // first and second are still held.
    EXPECT_EQ(instances.size(), 2u);

    const auto into = [&](const std::vector<IMasterClipRef>& inMasterClips) {
        return CreateSelection(inMasterClips, kFrameRate_Video30, {}, true, false, nested.GetSequence(), false);
    };
    // Among other clips, the clip of the target sequence is skipped and leaves no gap: the second
    // film follows at 10.
    Expect(into({mFilm, masterClip, mFilm}), "V0: 0-10 10-20", {});
    // Alone in the list it does give an item, with the length of its part, 5 - 2 = 3.
    Expect(into({masterClip}), "V0: 0-3", {});
}

TEST_F(SelectionFactoryTest, EveryAudioTrackOfASequenceThatIsPlacedAsItsOwnClipsComesOnce)
{
    const char* const items = "V0 A0: 0-2 | A1: 1-3 | A2: 2-4";
    const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(Make(items).GetSequence(), {});
    const IMasterClip::ClipChannelGroups split{{{{0, 0}}, ZB::kAudioChannelType_Mono},
                                               {{{0, 1}}, ZB::kAudioChannelType_Mono}};
    // The second pass splits the audio of the same master clip into two clips. Expanding each of
    // them by itself would bring every audio track twice.
    for (const bool isSplit : {false, true}) {
        if (isSplit)
            IExecutorRef(Executor::Create())->Execute(masterClip->CreateSetAudioClipChannelGroupsAction(split, {}, {}));
        ExpectLinked(CreateSelection(masterClip, kFrameRate_Video30, {}, kTime_Zero, true, true, false,
                                     kTrackItemSelectionMode_SequenceItems),
                     items);
    }
}

TEST_F(SelectionFactoryTest, ARangeOfAnItemIsANewItemFromZero)
{
    const TestTimeline timeline = Make("V1 A1: 3-5");
    const auto select = [&](const ITrackItemRef& inAudio, std::string_view inOutPoint) {
        return TrackItemSelectionFactory::CreateSelectionFromSrcInAndOutPoint(
            timeline.GetClip("V1", 3), inAudio, kFrameRate_Video30, {}, Time("2"), Time(inOutPoint));
    };
    // The range may be longer than the item it is taken from, here 3 seconds from an item of 2.
    // The extra 0.02 is less than a frame of 1/30 second and is dropped.
    ExpectLinked(select(timeline.GetClip("A1", 3), "5.02"), "0-3(2-5)");
    Expect(select({}, "5"), "V0: 0-3(2-5)", {});
    // 0.02 seconds is no whole frame, and below the out point lies before the in point; both give
    // an empty selection.
    Expect(select({}, "2.02"), "", {});
    Expect(select({}, "1"), "", {});
    timeline.CheckTracks("V1 A1: 3-5(4-6)");
}

TEST_F(SelectionFactoryTest, AFourPointEditFitsItemsAndTheirCompanionsBySpeedOrByTrim)
{
    // Takes the first video and audio item out of the group and passes what remains as their
    // companions. The duration has to be read before that, while the group still spans all items.
    const auto fit = [](std::string_view inItems, double inDestination, bool inChangeSpeed, SequenceTrimType inSide) {
        const TrackItemSelectionRef items = Loose(inItems);
        const TickTime duration = items->GetEnd() - items->GetStart();
        TrackItemList video, audio;
        items->GetItems(kMediaType_Video, video);
        items->GetItems(kMediaType_Audio, audio);
        items->RemoveItem(video[0]);
        items->RemoveItem(audio[0]);
        return TrackItemSelectionFactory::Create4PointSelection(
            video[0], audio[0], items, duration, TickTime(inDestination), inChangeSpeed, inSide, kFrameRate_Video30);
    };
    const ITrackItemSelectionRef faster = fit("V0: 1-5 | A0 A1: 2-5", 2, true, kSequenceTrimType_Tail);
    // Four seconds in two make speed 2. Distances from the start at 1 are halved too, so the audio
    // at 2 moves to 1.5. Source times count at the new speed: 4-8 becomes 2-4.
    ExpectLinked(faster, "V0: 1-3(2-4) | A0 A1: 1.5-3(2-3.5)");
    EXPECT_EQ(GetClip(faster, 2)->GetPlaybackSpeed(), 2.0);
    ExpectLinked(fit("V0 A0 A1: 0-4", 3, false, kSequenceTrimType_Tail), "V0 A0 A1: 0-3(4-7)");
    // The head loses 4 - 3 = 1 second. The audio starts at 2, after the new start at 1, and is
    // left as it is.
    ExpectLinked(fit("V0: 0-4 | A0 A1: 2-4", 3, false, kSequenceTrimType_Head), "V0: 1-4(5-8) | A0 A1: 2-4(4-6)");
    // The tail is cut at 3, just where the audio starts. Nothing is left of it, and the video
    // stands without a link.
    Expect(fit("V0: 0-4 | A0 A1: 3-4", 3, false, kSequenceTrimType_Tail), "V0: 0-3", {});
    // A longer destination stretches nothing when the speed may not change.
    ExpectLinked(fit("0-4", 6, false, kSequenceTrimType_Tail), "0-4(4-8)");
}

TEST_F(SelectionFactoryTest, ALinkedSelectionCountsItsTracksAnew)
{
    // Video and audio are each shifted so that their lowest track becomes 0. Gaps stay: A1 and A4
    // become A0 and A3.
    ExpectLinked(TrackItemSelectionFactory::CreateLinkedSelection(Loose("V2 V3 A1 A4: 0-1")), "V0 V1 A0 A3: 0-1");
    Expect(TrackItemSelectionFactory::CreateLinkedSelection(Loose("A2: 0-1")), "A0: 0-1", {});

    TrackItemList video, audio;
    Loose("V0 V1: 0-1")->GetItems(video);
    Loose("A0: 0-1")->GetItems(audio);
    // With given tracks nothing is shifted. One entry for two video items puts one on V4, and the
    // other keeps V1.
    ExpectLinked(TrackItemSelectionFactory::CreateLinkedSelection(video, audio, {4}, {2}), "V1 V4 A2: 0-1");
}

TEST_F(SelectionFactoryTest, ItemsOnATrackAreRefusedBeforeAnyChanges)
{
    const TestTimeline timeline = TestTimeline::Filled(2, 2, 1.0);
    const ITrackItemSelectionRef selection = timeline.Select({0}, "V1 A1");
    const ITrackItemRef video = timeline.GetClip("V1", 0), audio = timeline.GetClip("A1", 0);
    EXPECT_ANY_THROW(TrackItemSelectionFactory::CreateLinkedSelection(selection));
    EXPECT_ANY_THROW(TrackItemSelectionFactory::Create4PointSelection(video, audio, {}, TickTime(1.0), TickTime(2.0),
                                                                      /*inChangeSpeed=*/true, kSequenceTrimType_Tail,
                                                                      qelmediatypes::kFrameRate_Video30));
    // One report for each of the two refused calls.
    EXPECT_EQ(mReports.Take().size(), 2u);
    timeline.CheckTracks("V0 V1 A0 A1: 0-1 1-2");
}

}
}
