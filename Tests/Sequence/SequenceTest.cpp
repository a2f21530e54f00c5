/*
 * Tests a sequence outside a project: how it is created, cloned and given track groups, which
 * messages it sends for an edit, and how it moves keyframes and holds rendered sound. Create fixes
 * the picture settings, so tests vary just the channel type, the channel count and whether the
 * sequence is its own root. Edits run on timelines built from layout strings. Messages are
 * gathered by listeners and taken after a step, so a check sees what has arrived since the last
 * take.
 */
#include "TestLayouts.h"
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Component/IKeyframeSelection.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/Sequence/SequenceFactory.h>
#include <Content/AudioSequenceShim.h>
#include <Core/TestMemory.h>
#include <Parameter/TestParams.h>
#include <Sequence/Action/SequenceActions.h>

using namespace CV;

namespace {

using qelmediatypes::kFrameRate_Audio48000;
using qelmediatypes::kFrameRate_VideoPAL;
constexpr FieldType kUpperFirst = qelmediatypes::kFieldType_UpperFirst;
const ParamRect kRect{0, 0, 720, 576};
const PixelAspectRatio kSquare = qelmediatypes::kPixelAspectRatio_Square;

class SequenceTest : public SequenceTestBase {
protected:
    // With inIsOwnRoot the sequence is the root of its own tree and can hand out executors without
    // a project.
    static ISequenceRef Create(ZB::AudioChannelType inType, SInt32 inChannelCount, bool inIsOwnRoot = false)
    {
        return SequenceFactory::CreateSequence(u"Cut", kFrameRate_VideoPAL, kRect, kSquare, kUpperFirst,
                                               kFrameRate_Audio48000, inType, inChannelCount, {}, {}, inIsOwnRoot);
    }
    static IAudioTrackGroupRef GetAudio(const ISequenceRef& inSequence)
    {
        return IAudioTrackGroupRef(inSequence->GetTrackGroup(kMediaType_Audio));
    }
    static std::string Describe(const SequenceChange& inChange)
    {
        // A start beyond the end stands for no change, which is how an untouched SequenceChange
        // begins. An end at kTime_Max means up to the very end, however long the sequence is.
        const auto range = [](const TickTime& inStart, const TickTime& inEnd) {
            return inStart > inEnd ? "none" : Text(inStart) + "-" + (inEnd == kTime_Max ? "end" : Text(inEnd));
        };
        return "video " + range(inChange.mVideoStart, inChange.mVideoEnd) + ", audio " +
               range(inChange.mAudioStart, inChange.mAudioEnd);
    }
};

TEST_F(SequenceTest, ANewSequenceHasItsSettingsAndNothingElse)
{
    const ISequenceRef model = Create(ZB::kAudioChannelType_16Channel, 5);
    // The model gets a video track so that the new sequence can be seen to leave it behind:
    // settings are taken over, but tracks, GUID and number are not.
    SequenceTestUtils::AddClipTracks(ISequenceEditorRef(model), kMediaType_Video, 1, kFrameRate_VideoPAL,
                                     ZB::kAudioChannelType_Stereo);
    const ISequenceRef sequence = SequenceFactory::CreateSequence(u"Like it", model, {}, false);
    EXPECT_EQ(sequence->GetName(), u"Like it");
    EXPECT_EQ(sequence->GetVideoFrameRate(), kFrameRate_VideoPAL);
    EXPECT_EQ(sequence->GetVideoFrameRect(), kRect);
    EXPECT_EQ(IVideoSegmentsRef(sequence)->GetFrameRect(), kRect);
    EXPECT_EQ(sequence->GetFieldType(), kUpperFirst);
    EXPECT_EQ(sequence->GetAudioFrameRate(), kFrameRate_Audio48000);
    EXPECT_EQ(sequence->GetAudioChannelType(), ZB::kAudioChannelType_16Channel);
    EXPECT_EQ(GetAudio(sequence)->GetNumAdaptiveChannels(), 5);
    EXPECT_EQ(sequence->GetTrackGroup(kMediaType_Video)->GetClipTrackCount(), 0u);
    EXPECT_NE(sequence->GetGUID(), model->GetGUID());
    EXPECT_EQ(sequence->GetSequenceID(), 0u);
    // The type rules over the count here: 5.1 gives six channels although five are asked for,
    // while the 16-channel type above keeps its five.
    EXPECT_EQ(GetAudio(Create(ZB::kAudioChannelType_51, 5))->GetNumAdaptiveChannels(), 6);

    ZB::AudioChannelLayout channels = ZB::Make51ChannelLabels();
    // With three labels left of the six of 5.1, the channel type alone can't describe the layout,
    // so the new sequence has to take over the labels themselves.
    channels.resize(3);
    const ISequenceRef custom = SequenceFactory::CreateSequence(
        u"Three", kFrameRate_VideoPAL, kRect, kSquare, kUpperFirst, kFrameRate_Audio48000, channels, {}, {}, false);
    EXPECT_TRUE(GetAudio(SequenceFactory::CreateSequence(u"Like it", custom, {}, false))->GetChannels() == channels);
}

TEST_F(SequenceTest, HasOneTrackGroupOfEachMediaTypeAtMost)
{
    // Created without audio arguments, the sequence has no audio track group, so there is nothing
    // to remove and no place for sound.
    TestTimeline timeline(SequenceFactory::CreateSequence(u"Silent", kFrameRate_VideoPAL, kRect, kSquare, kUpperFirst));
    const SequenceRef sequence = Impl(timeline);
    EXPECT_THROW(sequence->RemoveTrackGroup(kMediaType_Audio), exUnrecognizedMediaType);
    // Asking to add clips that need the absent group gives a result and one report, not an
    // exception.
    EXPECT_EQ(
        timeline->QueryAddItems(TestTimeline::NewClips(1, 1.0), kTime_Zero, 0, 0, false, 0, kMediaType_Video, false),
        kSequenceResult_TracksMissing);
    EXPECT_EQ(mReports.Take().size(), 1u);

    const TrackGroupRef audio(Create(ZB::kAudioChannelType_Mono, 1)->GetTrackGroup(kMediaType_Audio));
    timeline.GetExecutor()->Execute(timeline->CreateAddTrackGroupAction(audio));
    EXPECT_EQ(sequence->GetAudioChannelType(), ZB::kAudioChannelType_Mono);
    // A second audio group is turned down with a report and the first one stays. This call goes
    // past the history, so the undo below takes back the action before it.
    sequence->AddTrackGroup(Create(ZB::kAudioChannelType_51, 6)->GetTrackGroup(kMediaType_Audio));
    EXPECT_EQ(mReports.Take().size(), 1u);
    EXPECT_EQ(sequence->GetTrackGroup(kMediaType_Audio), audio);
    timeline.GetExecutor()->Undo();
    EXPECT_FALSE(sequence->GetTrackGroup(kMediaType_Audio));
    // Even when memory runs short, the action must either add the group or leave the sequence as
    // it was; the text tells the two states apart.
    ExpectWholeOrNotAtAll(
        timeline.GetExecutor(), [&] { return timeline->CreateAddTrackGroupAction(audio); },
        [&] { return std::string(sequence->GetTrackGroup(kMediaType_Audio) ? "with" : "without") + " sound"; },
        Shortage::kLasting);
}

TEST_F(SequenceTest, ItsOwnRootHandsOutExecutorsThatUndo)
{
    const ISequenceRef sequence = Create(ZB::kAudioChannelType_Stereo, 2, /*inIsOwnRoot=*/true);
    const INodePrivateRef node(sequence);
    Hears<SequenceNameChangedMessage> names(sequence);
    const IExecutorRef executor = node->GetExecutor();
    executor->Execute(sequence->CreateSetNameAction(u"Other"));
    // A second executor knows nothing of what the first one did, so the one that ran the action
    // has to be kept for undoing it.
    EXPECT_FALSE(node->GetExecutor()->CanUndo());
    executor->Undo();
    EXPECT_EQ(sequence->GetName(), u"Cut");
    // One message for the new name and one for its undo.
    EXPECT_EQ(names.Take().size(), 2u);
    EXPECT_TRUE(node->GetProjectKey().empty());
}

TEST_F(SequenceTest, TellsOnceForAnEditWhereItsPictureAndSoundChanged)
{
    TestTimeline timeline = Make("V0 V1: 0-1 2-3 4-5 | A0: 0-9");
    const SequenceRef sequence = Impl(timeline);
    sequence->SetRootNode(sequence.Get());
    Hears<SequenceChangedMessage> changes(sequence);
    Hears<SequenceInfoChangedMessage> infos(sequence);
    Hears<SequenceStructureChangedMessage> structures(sequence);
    const auto expectChange = [&](const char* inRanges, std::size_t inStructureChanges) {
        // Take empties the list, so the next call sees just the messages of its own edit. An edit
        // that told twice would fail here.
        const std::vector<SequenceChangedMessage> heard = changes.Take();
        ASSERT_EQ(heard.size(), 1u);
        EXPECT_EQ(Describe(heard[0]), inRanges);
        EXPECT_EQ(structures.Take().size(), inStructureChanges);
    };

    // The removals at 2-3 and 4-5 come as one range from the first start to the last end, so the
    // untouched 3-4 is in it too. Both are on video tracks, so sound has no range.
    timeline.Execute(timeline.Remove(Pick(timeline, "V0: 2-3 | V1: 4-5")));
    expectChange("video 2-5, audio none", 0);
    EXPECT_EQ(Describe(infos.Take().at(0)), "video 2-5, audio none");
    timeline.GetExecutor()->Undo();
    expectChange("video 2-5, audio none", 0);
    // Removing a track counts as a change of all the sound from 0 on, and also as one of the
    // structure.
    timeline.Execute(timeline->CreateRemoveClipTrackAction(kMediaType_Audio, 1));
    expectChange("video none, audio 0-end", 1);
    // The marker message gives no range, so picture and sound are both reported from 0 to the end.
    sequence->OnChildMessage(MarkersChangedMessage(IMarkersRef()));
    expectChange("video 0-end, audio 0-end", 0);

    // This passes on as a change of structure alone, without a changed range for picture or sound.
    sequence->OnChildMessage(AudioTrackGroupStructureChangedMessage(GetAudio(sequence)));
    EXPECT_EQ(structures.Take().size(), 1u);
    EXPECT_TRUE(changes.Take().empty());
}

TEST_F(SequenceTest, PassesChangesOfItsDVDMenusOnAtOnce)
{
    struct : Ulvo::Listener {
        void OnMessage(const Message& inMessage) override
        {
            // The cast gives nothing for a message of another type, so just the menu message adds
            // one.
            mCount += bool(MessageCast<DVDLayoutTreeChangedMessage>(inMessage));
        }
        int mCount = 0;
    } listener;
    // The listener sits at the station and not at the sequence, since that is where the message
    // has to arrive.
    Ulvo::StationUtils::AddListener(ImmutableString::CreateStatic("cv.dvdlayout"), listener);
    Impl(Make(""))->OnChildMessage(DVDLayoutTreeChangedMessage(std::set<IDVDMenuRef>()));
    EXPECT_EQ(listener.mCount, 1);
}

TEST_F(SequenceTest, ACopyHasItemsTransitionsLinksAndGroupsOfItsOwn)
{
    TestTimeline source = Make("0-2 2-4 4-6 T1.5-2.5");
    Link(source, "0-2");
    Link(source, "2-4");
    Group(source, "2-4 4-6");
    // Selection, number and use are set on the source to see which of them a copy takes over.
    source.Select({0.0});
    Impl(source)->SetSequenceID(7);
    Impl(source)->SetInUse(true);
    const std::string before = TimelineLayout::Describe(source.GetSequence());

    for (const bool keepsIDs : {false, true}) {
        // A clone with the same IDs keeps number 7 and the GUID; a plain one starts at 0 with a
        // GUID of its own. Neither takes over the selection or being in use.
        TestTimeline copy(keepsIDs ? source.GetSequence()->CloneWithSameIDs() : source.GetSequence()->Clone());
        EXPECT_EQ(TimelineLayout::Describe(copy.GetSequence()), before);
        copy.CheckTracks("0-2 2-4 4-6 T1.5-2.5");
        EXPECT_EQ(Impl(copy)->GetSequenceID(), keepsIDs ? 7u : 0u);
        EXPECT_EQ(Impl(copy)->GetGUID() == Impl(source)->GetGUID(), keepsIDs);
        EXPECT_FALSE(Impl(copy)->IsInUse());
        TimelineLayout::CheckItems(ITrackItemGroupRef(copy.Select({})), "");
        TimelineLayout::CheckItems(Impl(copy)->GetLink(copy.GetClip("A0", 2.0), true), "2-4");

        // Taking out 1-5 leaves 0-1 and the old 5-6, now at 1-2. If the copy shared items with the
        // source, the edit would show in the source's description.
        copy.CheckEdit(copy->CreateExtractAction(Time("1"), Time("5")), "0-1 1-2");
        EXPECT_EQ(TimelineLayout::Describe(source.GetSequence()), before);
    }
}

TEST_F(SequenceTest, SelectedKeyframesMoveTogetherWithoutLandingOnEachOther)
{
    using Keyframes = TestKeyframes<double>;
    const Keyframes before = {{1, 10}, {2, 20}, {3, 30}};
    // Moving by 1 sends the keyframe at 1 to 2 and the one at 2 to 3, where others still stand.
    // Moved one at a time in this order, the first would overwrite the second. Moving by -1 has
    // the same problem from the other end.
    const std::pair<double, Keyframes> cases[] = {{1, {{2, 10}, {3, 20}, {4, 30}}}, {-1, {{0, 10}, {1, 20}, {2, 30}}}};
    for (const auto& [offset, after] : cases) {
        TestTimeline timeline = Make("V0: 0-4");
        const IComponentParamRef param = CreateTestParam<double>(before);
        const IKeyframeSelectionRef selection = KeyframeSelectionFactory::CreateSelection(param);
        selection->AddAllItems();
        const IActionRef action =
            timeline->CreateMoveKeyframesAction(IClipTrackItemRef(timeline.GetClip("V0", 0.0)), selection,
                                                TickTime(offset), {}, {}, {}, /*inKeyframesOnly=*/true);

        timeline.Execute(action);
        EXPECT_EQ(GetTestKeyframes<double>(param), after);
        // The selection finds keyframes by time, so it has to follow them to their new places.
        for (const auto& [seconds, value] : after) EXPECT_TRUE(selection->ContainsItem(TickTime(seconds)));

        // What an undo has taken away since it was selected doesn't land on the others.
        IComponentParamPrivateRef(param)->RemoveKeyframe(TickTime(2 + offset));
        // With offset 1 the keyframes stand at 2, 3 and 4, and the one at 3 is removed. Moving
        // back by 1 puts the values 10 and 30 at 1 and 3, and nothing may appear at 2.
        timeline.Execute(timeline->CreateMoveKeyframesAction(IClipTrackItemRef(timeline.GetClip("V0", 0.0)), selection,
                                                             TickTime(-offset), {}, {}, {}, /*inKeyframesOnly=*/true));
        EXPECT_EQ(GetTestKeyframes<double>(param), (Keyframes{{1, 10}, {3, 30}}));
    }
}

TEST_F(SequenceTest, RenderedSoundLivesAsLongAsSomebodyHoldsTheShim)
{
    const TestTimeline timeline = Make("A0: | A1:");
    const SequenceRef sequence = Impl(timeline);
    const auto newSound = [] { return UlvoUnknownRef(Create(ZB::kAudioChannelType_Mono, 1)); }; // any weak object
    AudioSequenceShimRef shim = GetOrCreateAudioSequenceShim(sequence);
    EXPECT_EQ(GetOrCreateAudioSequenceShim(sequence), shim);
    // The master mix index sets the sound of the whole group and a plain number that of one track,
    // so track 0 stays without.
    sequence->SetAudioPreviewFile(newSound(), Sequence::kMasterMixIndex);
    sequence->SetAudioPreviewFile(newSound(), 1);
    // Held weakly, to show that setting another file for track 1 releases the old one at once.
    const Ulvo::WeakReference first(GetAudio(sequence)->GetTrackSource(1));
    sequence->SetAudioPreviewFile(newSound(), 1);
    EXPECT_FALSE(first.Get());
    EXPECT_TRUE(GetAudio(sequence)->GetGroupSource());
    EXPECT_FALSE(GetAudio(sequence)->GetTrackSource(0));
    EXPECT_TRUE(GetAudio(sequence)->GetTrackSource(1));

    // The sequence doesn't keep the shim itself: with the last holder gone it can't be found any
    // more, and the sounds for the group and the track go with it.
    shim.Clear();
    EXPECT_FALSE(FindAudioSequenceShim(sequence));
    EXPECT_FALSE(GetAudio(sequence)->GetGroupSource());
    EXPECT_FALSE(GetAudio(sequence)->GetTrackSource(1));
}

}
