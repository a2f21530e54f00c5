/*
 * Exercises MasterClip through a test project: its answers by media type, its undoable edits, its
 * audio channel groups, its copies and its bookkeeping of child clips. Edits run as actions in
 * mProject, and many tests compare the saved text before an edit with the text after undo, which
 * catches state that was recomputed instead of restored. Audio is checked at two levels that can
 * differ: the groups stored in the master clip, and the channels a source or placed clip plays.
 * GetGroups and GetChannels write both as pairs of digits, audio clip index then channel, so 10 is
 * channel 0 of the second audio clip and -- is silence. In GetGroups the number before the bracket
 * is 1 for stereo and 0 for mono.
 */
#include "TestMasterClips.h"
#include <CV/Component/IComponentParam.h>
#include <CV/Core/IProperties.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <CV/Project/Settings.h>
#include <Core/TestMemory.h>
#include <UlvoFoundation/ClassFactory.h>
#include <functional>

using namespace CV;

namespace {

constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo,
               k4 = ZB::kAudioChannelType_4Channel;

TEST_F(MasterClipTest, AnswersForItsClipsByMediaType)
{
    // The video lasts 100 seconds and the sound 60, so the longest duration and the audio duration
    // can be told apart. Under kMediaType_Any the video clip comes first, which puts audio clip 1
    // at index 2.
    const MasterClipRef masterClip = Import(MakeFile(100, {kStereo, kMono}, 60));
    EXPECT_EQ(masterClip->GetName(), u"Beach");
    EXPECT_EQ(masterClip->GetClipCount(kMediaType_Any), 3u);
    EXPECT_EQ(masterClip->GetClipCount(kMediaType_Audio), 2u);
    EXPECT_EQ(masterClip->GetClip(kMediaType_Audio, 1), masterClip->GetClip(kMediaType_Any, 2));
    // An index past the end gives an empty ref rather than an error. ContainsMedia answers for a
    // concrete media type and is false for kMediaType_Any even though there are three clips.
    EXPECT_FALSE(masterClip->GetClip(kMediaType_Audio, 2) || masterClip->ContainsMedia(kMediaType_Any) ||
                 masterClip->GetContent(kMediaType_Video, 1));
    EXPECT_TRUE(masterClip->ContainsMedia(kMediaType_Video));
    EXPECT_EQ(masterClip->GetMaxScaledDuration(kMediaType_Any), Seconds(100));
    EXPECT_EQ(masterClip->GetDuration(kMediaType_Audio), Seconds(60));

    // Three different ranges show that the extremes are taken across the clips: the earliest in
    // point, 1, and the latest out point, 9, both come from the first audio clip. The video's
    // duration is now its range, 7 - 2 = 5.
    ClipRef(masterClip->GetClip(kMediaType_Video, 0))->SetRange({Seconds(2), Seconds(7)});
    ClipRef(masterClip->GetClip(kMediaType_Audio, 0))->SetRange({Seconds(1), Seconds(9)});
    ClipRef(masterClip->GetClip(kMediaType_Audio, 1))->SetRange({Seconds(3), Seconds(4)});
    EXPECT_EQ(masterClip->GetMinInPoint(kMediaType_Any), Seconds(1));
    EXPECT_EQ(masterClip->GetMaxOutPoint(kMediaType_Any), Seconds(9));
    EXPECT_EQ(masterClip->GetDuration(kMediaType_Video), Seconds(5));

    // Without clips the duration is zero and there are no boundaries. An in point action is still
    // created, so callers get an empty compound action and not a null one, along with one report.
    const auto empty = MakeObject<MasterClip>();
    EXPECT_EQ(empty->GetDuration(kMediaType_Any), kTime_Zero);
    TickTime start, end;
    EXPECT_FALSE(empty->HasContentBoundaries() || empty->GetContentBoundaries(start, end));
    TestReports reports;
    EXPECT_TRUE(ICompoundActionRef(empty->CreateSetInPointAction(kMediaType_Any, start))->IsEmpty());
    EXPECT_EQ(reports.Take().size(), 1u);
}

TEST_F(MasterClipTest, EveryEditIsTheSameDocumentAgainAfterUndoAndRedo)
{
    const MasterClipRef masterClip = ImportFilm({kStereo, kMono});
    // Saved together with the master clip below, because changing the channel groups also rewrites
    // the channels of clips already placed.
    const AudioClipRef placed = PlaceAudio(masterClip);
    // At speed 1.7 the odd tick count used as an in point below neither multiplies nor divides to
    // a whole number, so an undo that converted it back could miss the original value.
    ClipRef(masterClip->GetClip(kMediaType_Video, 0))->SetPlaybackSpeedInternal(1.7);
    const IClipLoggingInfoRef loggingInfo = masterClip->GetLoggingInfo();
    loggingInfo->SetScene(u"12");
    const ClipChannelGroups groups{{{{1, 0}, {0, 1}}, kStereo}, {{{0, 0}, {7, 7}}, kStereo}};
    // The actions are built one at a time, just before they run, since each starts from the state
    // the edits before it left. Order matters too: the log is set, then removed, so that the
    // second renaming runs without one.
    const std::function<IActionRef()> edits[] = {
        [&] { return masterClip->CreateSetNameAction(u"A day at the beach"); },
        [&] { return masterClip->CreateSetAdjustmentLayerAction(true); },
        [&] { return masterClip->CreateSetLoggingInfoAction(loggingInfo); },
        [&] { return masterClip->CreateSetLoggingInfoAction({}); },
        [&] { return masterClip->CreateSetNameAction(u"Without a log"); },
        [&] {
            return masterClip->CreateSetCaptureSettingsAction(
                ICaptureSettingsRef(Ulvo::CreateClassInstanceRef(kCaptureSettingsClassID)));
        },
        [&] { return masterClip->CreateSetInPointAction(kMediaType_Any, TickTime::TicksToTime(1234567890123)); },
        [&] { return masterClip->CreateSetOutPointAction(kMediaType_Any, Seconds(50)); },
        [&] { return masterClip->CreateClearInPointAction(kMediaType_Video); },
        [&] { return masterClip->CreateClearOutPointAction(kMediaType_Any); },
        [&] { return masterClip->CreateSetContentBoundariesAction(Seconds(10), Seconds(90)); },
        [&] { return masterClip->CreateSetAudioClipChannelGroupsAction(groups, kDefaultChannelMapID_Stereo, {}); },
    };
    // documents[i] is the state before edit i, and the state after the last edit is added at the
    // end, so 12 edits give 13 entries.
    std::vector<std::string> documents;
    const auto save = [&] { return Save(masterClip) + Save(placed); };
    for (const auto& edit : edits) {
        documents.push_back(save());
        mProject.Execute(edit());
        // An edit that left the text unchanged would make the comparison after its undo
        // meaningless.
        EXPECT_NE(save(), documents.back()) << documents.size();
    }
    documents.push_back(save());
    // Group 1 asks for clip 7, channel 7, which doesn't exist and reads as silence. The placed
    // clip follows group 0.
    EXPECT_EQ(GetGroups(masterClip), "1(10 01)1(00 --)");
    EXPECT_EQ(GetChannels(masterClip, placed), "10 01");
    // Starts at the entry before the last one and walks down to 0, with one undo for each edit.
    for (std::size_t i = documents.size() - 1; i-- > 0;) {
        mProject.Undo();
        EXPECT_EQ(save(), documents[i]) << i;
    }
    // Brings back the first edit alone, to show that renaming the master clip also renames it in
    // the log. The loop after it therefore starts at 2, leaving 11 of the 12 edits to redo.
    mProject.Redo();
    EXPECT_EQ(masterClip->GetLoggingInfo()->GetClipName(), u"A day at the beach");
    for (std::size_t i = 2; i < documents.size(); ++i) mProject.Redo();
    EXPECT_EQ(save(), documents.back());
}

TEST_F(MasterClipTest, EveryEditHappensWhollyOrNotAtAllThoughNoMemoryIsLeft)
{
    const MasterClipRef masterClip = ImportFilm({kStereo, kMono});
    const AudioClipRef placed = PlaceAudio(masterClip);
    mProject.Execute(IMarkerOwnerRef(placed)->GetMarkers()->CreateAddMarkerAction(
        MarkerFactory::CreateGlintCueMarker(Seconds(20), u"a")));
    const ClipChannelGroups groups{{{{1, 0}, {0, 1}}, kStereo}, {{{0, 0}, {7, 7}}, kStereo}};
    // These edits touch several clips in one step: both media types, or the master clip's groups
    // together with the placed clip. That is where a failed allocation could leave a change half
    // done, so the saved text of both clips is what gets compared.
    const std::function<IActionRef()> edits[] = {
        [&] { return masterClip->CreateSetInPointAction(kMediaType_Any, Seconds(20)); },
        [&] { return masterClip->CreateSetContentBoundariesAction(Seconds(10), Seconds(90)); },
        [&] { return masterClip->CreateSetAudioClipChannelGroupsAction(groups, kDefaultChannelMapID_Stereo, {}); },
    };
    for (const auto& edit : edits)
        ExpectWholeOrNotAtAll(
            mProject.GetExecutor(), edit, [&] { return Save(masterClip) + Save(placed); }, Shortage::kLasting);
}

TEST_F(MasterClipTest, EachChangeIsToldOnce)
{
    const MasterClipRef masterClip = ImportFilm();
    EXPECT_EQ(CountAfter<MasterClipNameChangedMessage>(masterClip->CreateSetNameAction(u"x")), 1u);
    EXPECT_EQ(CountAfter<MasterClipCaptureSettingsChangedMessage>(masterClip->CreateSetCaptureSettingsAction({})), 1u);
    EXPECT_EQ(CountAfter<MasterClipLoggingInfoChangedMessage>(masterClip->CreateSetLoggingInfoAction({})), 1u);
    // A poster frame set on the video clip is announced as a change of the logging info, not as a
    // change of the clip, hence the zero count that follows.
    EXPECT_EQ(CountAfter<MasterClipLoggingInfoChangedMessage>(
                  IVideoClipRef(masterClip->GetClip(kMediaType_Video, 0))->CreateSetPosterFrameAction(Seconds(1))),
              1u);
    EXPECT_EQ(mProject.Count<MasterClipClipChangedMessage>(), 0u);
    // Also when it was so.
    EXPECT_EQ(CountAfter<MasterClipClipChangedMessage>(masterClip->CreateSetAdjustmentLayerAction(false)), 1u);
    // The in point is set on the video and the audio clip, yet listeners hear of it once.
    EXPECT_EQ(CountAfter<MasterClipClipChangedMessage>(masterClip->CreateSetInPointAction(kMediaType_Any, Seconds(1))),
              1u);
}

TEST_F(MasterClipTest, PlacedClipsKeepTheirChannelsUntilTheGroupsChange)
{
    // The lambda limits TestReports to the import, so it is gone before the edits that follow.
    const MasterClipRef masterClip = [&] {
        TestReports reports; // four channels have no layout
        return ImportFilm({kStereo, k4});
    }();
    const AudioClipRef placed = PlaceAudio(masterClip),
                       placedFour =
                           Place<AudioClip>(masterClip->CreateAudioChildClip(1, qelmediatypes::kFrameRate_Audio48000));
    // Puts channel 0 in slot 1 as well, so the placed clip differs from its group, which would
    // give 00 01. The gain change after it shows that an ordinary edit of the source clip leaves
    // this difference alone.
    mProject.Execute(placed->CreateAssignSecondaryContentAction(masterClip->GetContent(kMediaType_Audio, 0), 0, 1));
    EXPECT_EQ(GetChannels(masterClip, placed), "00 00");
    const AudioClipRef source(masterClip->GetClip(kMediaType_Audio, 0));
    EXPECT_EQ(CountAfter<MasterClipClipChangedMessage>(source->CreateSetGainAction(0.5f)), 1u);
    EXPECT_EQ(GetChannels(masterClip, placed), "00 00");

    // The secondary index says which group a placed clip follows, here the second one. That group
    // has three entries for four channels, so the clip plays 13 12 00 and its last channel is
    // silent.
    placedFour->SetSecondaryIndex(1);
    const ClipChannelGroups groups{{{{0, 1}, {0, 0}}, kStereo}, {{{1, 3}, {1, 2}, {0, 0}}, k4}};
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction(groups, {}, {}));
    EXPECT_EQ(GetChannels(masterClip, placed), "01 00");
    EXPECT_EQ(GetChannels(masterClip, placedFour), "13 12 00 --");
    mProject.Undo();
    EXPECT_EQ(GetChannels(masterClip, placed), "00 00"); // as it was edited, not as the groups say
    EXPECT_EQ(GetChannels(masterClip, placedFour), "10 11 12 13");

    // A file that turns out to have less sound, and then all of it again
    const IAudioStreamRef stream(
        IMediaContentRef(masterClip->GetContent(kMediaType_Audio, 0))->GetMedia()->GetStream(kMediaType_Audio));
    const std::string before = Save(masterClip) + Save(placed);
    // With one channel left in the stream the source clip drops its second slot. Undo has to bring
    // back that slot and also the hand-made 00 00 of the placed clip, which can't be derived from
    // the stream.
    mProject.Execute(stream->CreateSetAudioChannelTypeAction(kMono));
    EXPECT_EQ(source->GetSecondaryContentCount(), 1u);
    mProject.Undo();
    EXPECT_EQ(Save(masterClip) + Save(placed), before);
}

// Stands in for an installed preset with groups unlike the default ones. The first swaps the two
// channels; the second asks for clip 3, which a film with one audio stream doesn't have, so that
// slot reads as --.
class TestChannelsPreset : public IAudioChannelsPreset {
    ULVO_OBJECT(TestChannelsPreset, IAudioChannelsPreset)
public:
    UTF16String GetName() const override { return u"Crossed"; }
    const ClipChannelGroups& GetChannelGroups() const override { return mGroups; }
    Guid GetID() const override { return mID; }
    const ClipChannelGroups mGroups{{{{0, 1}, {0, 0}}, kStereo}, {{{3, 0}, {0, 0}}, kStereo}};
    const Guid mID{"11111111-2222-3333-4444-555555555555"};
};

TEST_F(MasterClipTest, APresetBringsItsOwnGroups)
{
    const MasterClipRef masterClip = ImportFilm();
    const Guid missingPreset("99999999-2222-3333-4444-555555555555"); // not installed here
    // The grouping keeps the ID of a preset even when no such preset can be found.
    SetGroups(masterClip, {masterClip->GetChannelGrouping().mGroups, {}, missingPreset});
    const auto preset = MakeObject<TestChannelsPreset>();
    // The groups argument is empty, so the groups stored are those of the preset, together with
    // its ID.
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({}, {}, preset));
    EXPECT_EQ(GetGroups(masterClip), "1(01 00)1(-- 00)");
    EXPECT_EQ(masterClip->GetChannelGrouping().mAudioPresetID, preset->mID);
    mProject.Undo();
    // Undo restores the stored ID as it was, though looking the preset up still gives nothing.
    EXPECT_EQ(masterClip->GetChannelGrouping().mAudioPresetID, missingPreset);
    EXPECT_FALSE(masterClip->GetAudioPreset());
}

TEST_F(MasterClipTest, DamagedGroupsAreSilent)
{
    const MasterClipRef masterClip = ImportFilm();
    const AudioClipRef placed = PlaceAudio(masterClip);
    // Group 0 names a clip and a channel that don't exist, group 1 is stereo without entries, and
    // group 2 has a channel type that isn't a known one.
    SetGroups(
        masterClip,
        {{{{{5, 0}, {0, 9}}, kStereo}, {{}, kStereo}, {{{0, 0}}, static_cast<ZB::AudioChannelType>(77)}}, {}, {}});
    // Groups 0 and 1 have a usable channel type, so the placed clip does switch to them, with both
    // slots unassigned.
    for (const UInt32 group : {0u, 1u}) {
        masterClip->PlayChannelGroup(placed, group);
        SInt32 channel = 0;
        for (const UInt32 index : {0u, 1u}) EXPECT_FALSE(placed->GetSecondaryAssignment(index, channel));
        EXPECT_EQ(placed->GetSecondaryIndex(), group);
    }
    // Group 2 has an unknown type and group 3 is past the end. Both are ignored, so the clip stays
    // on group 1 from the loop above.
    for (const UInt32 group : {2u, 3u}) masterClip->PlayChannelGroup(placed, group);
    EXPECT_EQ(placed->GetSecondaryIndex(), 1u);
    EXPECT_FALSE(masterClip->HasDefaultChannelGroups());
    // One stereo stream or no sound at all counts as the default grouping; two stereo streams
    // don't.
    EXPECT_TRUE(ImportFilm()->HasDefaultChannelGroups() && ImportFilm({})->HasDefaultChannelGroups());
    EXPECT_FALSE(ImportFilm({kStereo, kStereo})->HasDefaultChannelGroups());
}

TEST_F(MasterClipTest, StreamsThatAFileGetsLaterAreAdded)
{
    const auto file = MakeFile(100, {kStereo, kStereo});
    // Not the second one.
    const MasterClipRef masterClip(
        MasterClipFactory::CreateMasterClip({Open(file)[0]}, qelmediatypes::kTimeDisplay_25Timecode));
    mProject.mRoot->AddChild(masterClip);
    const AudioClipRef source(masterClip->GetClip(kMediaType_Audio, 0)), placed = PlaceAudio(masterClip);
    // An edit that announces a clip change isn't enough to pull in the stream left out at
    // creation. That takes a file whose streams have changed, as below.
    mProject.Execute(source->CreateSetGainAction(0.5f));
    EXPECT_EQ(masterClip->GetClipCount(kMediaType_Audio), 1u);
    // Replaces the file's two streams with four, and the notification makes the master clip look
    // again. Three clips are added, each with a stereo group of its own, while the placed clip
    // goes on playing the first stream.
    file->mAudio = MakeFile(100, {kStereo, kStereo, kStereo, kStereo})->mAudio;
    source->NotifyClipChanged();
    EXPECT_EQ(masterClip->GetClipCount(kMediaType_Audio), 4u);
    EXPECT_EQ(GetGroups(masterClip), "1(00 01)1(10 11)1(20 21)1(30 31)");
    EXPECT_EQ(GetChannels(masterClip, placed), "00 01");
}

TEST_F(MasterClipTest, AStreamThatAFileGetsLaterPlaysTheSamePartAsTheOthers)
{
    const auto file = MakeFile(100, {kMono});
    const MasterClipRef masterClip = Import(file);
    const ClipRef first(masterClip->GetClip(kMediaType_Audio, 0));
    // The later stream has to take over three things from the first clip: the part of the media,
    // 20 to 60 and so 40 seconds long, the in and out points within it, and the direction.
    mProject.Execute(masterClip->CreateSetContentBoundariesAction(Seconds(20), Seconds(60)));
    mProject.Execute(masterClip->CreateSetInPointAction(kMediaType_Audio, Seconds(5)));
    mProject.Execute(first->CreateSetPlayBackwardsAction(true));
    file->mAudio.push_back(MakeFile(0, {kMono})->mAudio[0]);
    first->NotifyClipChanged();
    const ClipRef second(masterClip->GetClip(kMediaType_Audio, 1));
    // The lines below use the second clip, so the test has to stop here if it wasn't added.
    ASSERT_TRUE(second);
    EXPECT_EQ(IMediaContentRef(second->GetContent())->GetSourceStart(), Seconds(20));
    EXPECT_EQ(second->GetContentDuration(), Seconds(40));
    EXPECT_EQ(second->GetInPoint(), first->GetInPoint());
    EXPECT_EQ(second->GetOutPoint(), first->GetOutPoint());
    EXPECT_TRUE(second->GetPlayBackwards());
}

TEST_F(MasterClipTest, CanBeCopiedThoughItsFileHasLostItsSound)
{
    const auto file = MakeFile(100, {kMono});
    const MasterClipRef masterClip = Import(file);
    const MediaRef media(MasterClipUtils::GetMedia(masterClip));
    file->mAudio.clear();
    media->SetMediaOpaqueData(BinaryData("silent", 6)); // has the file read again
    ASSERT_FALSE(media->HasStream(kMediaType_Audio));
    // The audio clip survives in the copy with no stream behind it, so its content lasts zero
    // seconds.
    const IMasterClipRef copy = masterClip->Clone();
    ASSERT_EQ(copy->GetClipCount(kMediaType_Audio), 1u);
    EXPECT_EQ(copy->GetClip(kMediaType_Audio, 0)->GetContentDuration(), kTime_Zero);
}

TEST_F(MasterClipTest, StreamsThatWereLeftOutStayOutAfterALoad)
{
    const auto file = MakeFile(100, {kStereo, kStereo});
    const MasterClipRef saved(
        MasterClipFactory::CreateMasterClip({Open(file)[0]}, qelmediatypes::kTimeDisplay_25Timecode));
    mProject.mRoot->AddChild(saved);
    // Crossed channels differ from the default 00 01, so groups rebuilt during a load would show
    // up in the check below.
    mProject.Execute(saved->CreateSetAudioClipChannelGroupsAction({{{{0, 1}, {0, 0}}, kStereo}}, {}, {}));
    // Lets the loaded media find their file by its path and come online. The provider stays in
    // place beyond this test unless it is reset, which the last line does.
    SetMediaInfoProvider(TestMediaInfoProvider::Create({{u"/films/beach.mov", file}}));
    // Both ways of loading have to give the same result.
    for (const MasterClipRef& masterClip :
         {LoadFast<MasterClip>(Save(saved)), LoadGenerally<MasterClip>(Save(saved))}) {
        mProject.mRoot->AddChild(masterClip);
        Complete(masterClip, kProjectLoadType_NewTrackIDs); // waits for the file
        EXPECT_FALSE(MasterClipUtils::GetMedia(masterClip)->IsOffline());
        // The gain change gives the master clip an occasion to look for new streams. The file has
        // two, but the second was left out before saving and has to stay out.
        mProject.Execute(AudioClipRef(masterClip->GetClip(kMediaType_Audio, 0))->CreateSetGainAction(0.5f));
        EXPECT_EQ(masterClip->GetClipCount(kMediaType_Audio), 1u);
        EXPECT_EQ(GetGroups(masterClip), "1(01 00)");
    }
    SetMediaInfoProvider({});
}

TEST_F(MasterClipTest, UndoingChannelTypesBringsBackWhatItsAudioClipPlayed)
{
    const MasterClipRef masterClip = ImportFilm();
    const AudioClipRef clip(masterClip->GetClip(kMediaType_Audio, 0));
    const IAudioStreamRef stream(MasterClipUtils::GetMedia(masterClip)->GetStream(kMediaType_Audio));
    // Makes both slots play channel 0, an assignment that the stream's channel type alone wouldn't
    // produce.
    mProject.Execute(clip->CreateAssignSecondaryContentAction(clip->GetContent(), 0, 1));
    const std::string before = Save(masterClip);
    // Going to mono removes slot 1, and going to four channels fills the slots in plain order.
    // After two undos the clip must read 00 00 again, so each step has to remember the slots it
    // replaced.
    mProject.Execute(stream->CreateSetAudioChannelTypeAction(kMono));
    EXPECT_EQ(GetChannels(masterClip, clip), "00");
    mProject.Execute(stream->CreateSetAudioChannelTypeAction(k4));
    EXPECT_EQ(GetChannels(masterClip, clip), "00 01 02 03");
    mProject.Undo();
    mProject.Undo();
    EXPECT_EQ(GetChannels(masterClip, clip), "00 00");
    EXPECT_EQ(Save(masterClip), before);
}

TEST_F(MasterClipTest, OneMadeOfAChildClipKeepsItsChannels)
{
    const MasterClipRef source = ImportFilm({kStereo, kStereo});
    mProject.Execute(
        source->CreateSetAudioClipChannelGroupsAction({{{{0, 1}}, kMono}, {{{1, 0}, {1, 1}}, kStereo}}, {}, {}));
    // Makes a child clip of the first audio clip, lets it play the given group of the source, and
    // builds a master clip from that sound alone.
    const auto makeOfGroup = [&](UInt32 inGroup) {
        const IChildClipRef childClip = source->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
        source->PlayChannelGroup(AudioClipRef(childClip->GetClip()), inGroup);
        return MasterClipRef(MasterClipFactory::CreateMasterClip(IChildClipRef(), childClip));
    };
    // Group 0 plays channel 1 alone. The new master clip gets a mono group reading 00, while its
    // clip goes on playing 01, and setting an in point must not bring the clip in line with the
    // group.
    const MasterClipRef right = makeOfGroup(0);
    mProject.mRoot->AddChild(right);
    EXPECT_EQ(GetGroups(right), "0(00)");
    const std::string before = Save(right);
    mProject.Execute(right->CreateSetInPointAction(kMediaType_Any, Seconds(1)));
    EXPECT_EQ(GetChannels(right, AudioClipRef(right->GetClip(kMediaType_Audio, 0))), "01");
    mProject.Undo();
    EXPECT_EQ(Save(right), before);

    // Group 1 plays the source's second stream. The new master clip has its own content for it, on
    // the same media.
    const IContentRef played =
        AudioClipRef(makeOfGroup(1)->GetClip(kMediaType_Audio, 0))->GetSecondaryContents()[0]->GetContent();
    EXPECT_NE(played, source->GetContent(kMediaType_Audio, 1)); // which follows the source to other media
    EXPECT_EQ(IMediaContentRef(played)->GetMedia(),
              IMediaContentRef(source->GetContent(kMediaType_Audio, 1))->GetMedia());
}

TEST_F(MasterClipTest, ChannelsOfACopyPlayItsOwnStreams)
{
    const MasterClipRef masterClip = ImportFilm({kStereo, kStereo});
    // Slot 1 of the first clip now plays channel 0 of the second stream. In the copy that must
    // read 10 against the copy's own clips, so the link has to be carried over to them.
    mProject.Execute(AudioClipRef(masterClip->GetClip(kMediaType_Audio, 0))
                         ->CreateAssignSecondaryContentAction(masterClip->GetContent(kMediaType_Audio, 1), 0, 1));
    const MasterClipRef copy(masterClip->Clone());
    EXPECT_EQ(GetChannels(copy, AudioClipRef(copy->GetClip(kMediaType_Audio, 0))), "00 10");
}

TEST_F(MasterClipTest, KnowsItsChildClips)
{
    const MasterClipRef masterClip = ImportFilm();
    const ClipRef placed = Place<Clip>(masterClip->CreateVideoChildClip(0));
    // Held by this ref but not placed. It counts as a child clip of the master clip, though not as
    // one in use.
    const IChildClipRef unused = masterClip->CreateAudioChildClip(0, kRate);
    EXPECT_EQ(unused->GetClip()->GetFrameRate(), kRate);
    EXPECT_TRUE(masterClip->HasChildClip(placed) && masterClip->HasChildClip(unused->GetClip()));
    EXPECT_EQ(masterClip->CountChildClipsInUse(kMediaType_Any), 1u);
    EXPECT_FALSE(masterClip->HasChildClipsInUse(kMediaType_Audio));
    EXPECT_FALSE(masterClip->CreateVideoChildClip(1) || masterClip->CreateDetachedAudioChildClip(1));
    // A detached child clip doesn't know its master clip and isn't registered with it either.
    const IChildClipRef detached = masterClip->CreateDetachedAudioChildClip(0);
    EXPECT_FALSE(detached->GetMasterClip() || masterClip->HasChildClip(detached->GetClip()));

    const Guid instance("11111111-2222-3333-4444-555555555555");
    // The placed clip is a video clip, so its instance turns up when video is asked for and not
    // for audio.
    placed->SetValue(kMasterClipTrackItemSelectionInstanceGuidPropertyKey, instance, false);
    std::set<Guid> instances;
    masterClip->GetSelectionInstances(kMediaType_Audio, instances);
    EXPECT_TRUE(instances.empty());
    masterClip->GetSelectionInstances(kMediaType_Video, instances);
    EXPECT_EQ(instances, std::set<Guid>{instance});

    // Registrations are counted, so one removal still leaves the clip known. Clearing drops the
    // clips whatever their count.
    masterClip->RegisterChildClip(placed); // twice in, once out
    masterClip->UnregisterChildClip(placed);
    EXPECT_TRUE(masterClip->HasChildClip(placed));
    masterClip->ClearChildClips();
    EXPECT_TRUE(masterClip->GetChildClips(false).empty());
}

TEST_F(MasterClipTest, ChildClipsOfStillsStartAnHourIntoThem)
{
    const IPropertiesRef preferences(GetCorvel());
    // The preferences are read during the import: they are cleared before the checks, and the clip
    // keeps the rate and length. 125 frames at 25 per second make the out point of 5 seconds.
    preferences->SetValue(kPrefsStillImagesDefaultFramerate, kRate.GetTicksPerFrame(), false);
    preferences->SetValue(kPrefsStillImagesDefaultDuration, UInt32(125), false);
    const MasterClipRef masterClip = Import(MakeStill());
    preferences->ClearValue(kPrefsStillImagesDefaultFramerate);
    preferences->ClearValue(kPrefsStillImagesDefaultDuration);
    EXPECT_EQ(masterClip->GetClip(kMediaType_Video, 0)->GetFrameRate(), kRate);
    EXPECT_EQ(masterClip->GetMaxOutPoint(kMediaType_Any), Seconds(5));
    bool isDropFrame = true;
    EXPECT_TRUE(IPropertiesRef(masterClip->GetClip(kMediaType_Video, 0))
                    ->GetValue(kPrefsStillImagesDefaultIsDropFrame, isDropFrame));
    EXPECT_FALSE(isDropFrame);

    mProject.Execute(masterClip->CreateSetInPointAction(kMediaType_Any, Seconds(2)));
    mProject.Execute(masterClip->CreateSetAdjustmentLayerAction(true));
    VideoClipRef(masterClip->GetClip(kMediaType_Video, 0))->SetFrameBlendInternal(true);
    // The master clip's range of 2 to 5 seconds is moved by 3600 for the child clip, giving 3602
    // to 3605. The adjustment layer flag is carried over, frame blending is not.
    const VideoClipRef placed = Place<VideoClip>(masterClip->CreateVideoChildClip(0));
    EXPECT_EQ(placed->GetInPoint(), Seconds(3602));
    EXPECT_EQ(placed->GetOutPoint(), Seconds(3605));
    EXPECT_TRUE(placed->GetAdjustmentLayer() && !placed->GetFrameBlend());

    // Playing backwards must not mirror the range, so the same 3602 to 3605 is expected.
    ClipRef(masterClip->GetClip(kMediaType_Video, 0))->SetPlayBackwardsInternal(true);
    const VideoClipRef reversed = Place<VideoClip>(masterClip->CreateVideoChildClip(0));
    EXPECT_EQ(reversed->GetRange().mStart, Seconds(3602));
    EXPECT_EQ(reversed->GetRange().mEnd, Seconds(3605));
}

TEST_F(MasterClipTest, APartOfAClipBeginsAnewButForItsPosterFrame)
{
    const MasterClipRef masterClip = ImportFilm({});
    const VideoClipRef clip(masterClip->GetClip(kMediaType_Video, 0));
    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    mProject.Execute( // at half speed
        IComponentParamEditorRef(curve)->CreateMoveKeyframeAction(*curve->GetKeyframe(Seconds(100)), Seconds(200), 0));
    // At half speed 40 to 80 seconds of playing time cover 20 to 40 seconds of media, which become
    // the boundaries of the part. The part lasts 20 seconds and not 40, so it no longer has the
    // slower speed.
    clip->SetRange({Seconds(40), Seconds(80), false});
    clip->SetNativePosterFrame(Seconds(25));
    const IMasterClipRef part = masterClip->CreateInOutRangeCopy(true, false);
    TickTime start, end;
    part->GetContentBoundaries(start, end);
    EXPECT_EQ(start, Seconds(20));
    EXPECT_EQ(end, Seconds(40));
    EXPECT_EQ(part->GetClip(kMediaType_Video, 0)->GetScaledDuration(), Seconds(20));
    // The poster frame at 25 seconds is counted from the start of the copy: from 20 it lands at 5.
    // A copy from 30 begins after it and gets 0. A copy from 0 to 10 ends before it and gets its
    // last frame, 10 - 0.04 = 9.96 at 25 frames per second.
    for (const auto& [from, expected] : {std::pair(20.0, 5.0), {30.0, 0.0}, {0.0, 9.96}}) {
        const IMasterClipRef other = masterClip->CreateRangeCopy(Seconds(from), Seconds(from + 10), true, false);
        EXPECT_EQ(IVideoClipRef(other->GetClip(kMediaType_Video, 0))->GetPosterFrame(), Seconds(expected)) << from;
    }
}

TEST_F(MasterClipTest, CopiesHaveMediaOfTheirOwnAndShareItAmongTheirClips)
{
    const MasterClipRef masterClip = ImportFilm();
    mProject.Execute(masterClip->CreateSetInPointAction(kMediaType_Any, Seconds(2)));
    mProject.Execute(masterClip->CreateSetOutPointAction(kMediaType_Any, Seconds(5)));
    const MasterClipRef copy(masterClip->Clone());
    const IMediaRef media = MasterClipUtils::GetMedia(copy);
    EXPECT_NE(media, MasterClipUtils::GetMedia(masterClip));
    // The video and the audio clip of the copy share one new media object instead of getting one
    // each.
    EXPECT_EQ(media, MasterClipUtils::GetMedia(copy, 1));
    EXPECT_EQ(GetChannels(copy, AudioClipRef(copy->GetClip(kMediaType_Audio, 0))), "00 01");
    EXPECT_EQ(GetGroups(copy), GetGroups(masterClip));
    EXPECT_NE(copy->GetUniqueID(), masterClip->GetUniqueID());
    EXPECT_EQ(copy->GetMinInPoint(kMediaType_Any), Seconds(2));
    const MasterClipRef picture(masterClip->Clone(true, false));
    EXPECT_TRUE(picture->GetClipCount(kMediaType_Any) == 1 && GetGroups(picture).empty());

    // The in and out points of 2 and 5 become the boundaries of the part, which then has no in
    // point set. The second range counts from the start of the part, so 1 to 2 means 3 to 4 in the
    // media. It takes the sound alone, hence capture mode 1.
    const IMasterClipRef part = masterClip->CreateInOutRangeCopy(true, true),
                         smaller = part->CreateRangeCopy(Seconds(1), Seconds(2), false, true);
    TickTime start, end;
    EXPECT_TRUE(part->GetContentBoundaries(start, end) && !part->IsInPointSet(kMediaType_Any));
    EXPECT_TRUE(start == Seconds(2) && end == Seconds(5));
    EXPECT_TRUE(smaller->GetContentBoundaries(start, end));
    EXPECT_TRUE(start == Seconds(3) && end == Seconds(4));
    EXPECT_EQ(smaller->GetLoggingInfo()->GetMediaInPoint(), Seconds(3));
    EXPECT_EQ(smaller->GetLoggingInfo()->GetCaptureMode(), 1);

    // The same stretch, whichever way it plays.
    ClipRef(masterClip->GetClip(kMediaType_Video, 0))->SetPlayBackwardsInternal(true);
    // start and end still hold 3 and 4 from above, so the check would fail if this call left them
    // untouched.
    masterClip->CreateInOutRangeCopy(true, false)->GetContentBoundaries(start, end);
    EXPECT_TRUE(start == Seconds(2) && end == Seconds(5));
    TestReports reports;
    // A copy with neither video nor audio would have no clips, and asking for one throws.
    EXPECT_ANY_THROW(masterClip->Clone(false, false));
}

TEST_F(MasterClipTest, AttachedNodesStayOutOfDocuments)
{
    const MasterClipRef masterClip = ImportFilm({});
    const auto attached = MakeObject<TestNode>();
    const UInt64 count = masterClip->GetSubtreeNodeCount(false),
                 countInDocument = masterClip->GetSubtreeNodeCount(true);
    // Registering the same node twice counts once, and one removal takes it out, unlike child
    // clips, whose registrations are counted. The node shows up in the full count but not in the
    // count for documents.
    masterClip->RegisterAttachedNode(UlvoUnknownRef(attached));
    masterClip->RegisterAttachedNode(UlvoUnknownRef(attached));
    EXPECT_EQ(masterClip->GetSubtreeNodeCount(false), count + 1);
    EXPECT_EQ(masterClip->GetSubtreeNodeCount(true), countInDocument);
    masterClip->UnregisterAttachedNode(UlvoUnknownRef(attached));
    EXPECT_EQ(masterClip->GetSubtreeNodeCount(false), count);
    masterClip->RegisterAttachedNode(UlvoUnknownRef(attached)); // and lets go of it when it goes
}

}
