/*
 * Checks that placed clips keep their pictures, sound and speed curve when the media behind them
 * grows, shrinks, loses a stream or gains one. The tests import a made-up file, place and edit a
 * clip, change the media, and then compare played ranges, curve lengths, channels or hashes. Media
 * changes come in two ways: CreateSetMediaInfoAction runs through the project's history and can be
 * undone, while UpdateClipsFromMedia is called directly and leaves the history alone, so a later
 * undo reaches the edit made before it. Several tests also save a clip and open it again with both
 * loaders.
 */
#include "TestMasterClips.h"
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Media/IMediaInfo.h>
#include <Content/IContentPrivate.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/TestMemory.h>
#include <Core/Transaction.h>
#include <Parameter/TestParams.h>
#include <qelcore/Threads.h>

using namespace CV;

namespace {

constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo;

// What clips do when the media behind them change.
class ClipFollowingTest : public MasterClipTest {
protected:
    // Expects a content that plays media; the result is the media object that the tests then
    // change behind the clip.
    static IMediaRef GetMedia(const MasterClipRef& inMasterClip, const Guid& inMediaType, UInt32 inIndex = 0)
    {
        return IMediaContentRef(inMasterClip->GetContent(inMediaType, inIndex))->GetMedia();
    }
    // Starts a fresh accumulator for each call, so two results differ only by what the clip itself
    // adds.
    static Ulvo::HashValue GetHash(const AudioClipRef& inClip)
    {
        AudioHashAccumulator hash;
        inClip->AccumulateHash(hash, false);
        return hash.GetHash();
    }
    // Gives the range in seconds from the start of the film, also for a reversed clip, whose in
    // point counts from the other end.
    static std::pair<double, double> GetPlayedRange(const ClipRef& inClip)
    {
        const TickTime start = inClip->GetRange().mStart, end = inClip->GetRange().mEnd;
        return {start.ToSeconds(), end.ToSeconds()};
    }
};

TEST_F(ClipFollowingTest, AReversedClipKeepsItsPicturesWhenItsMediaGrows)
{
    const MasterClipRef masterClip = Import(MakeFile(10, {}));
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    clip->SetRange({Seconds(2), Seconds(5), false});
    // In a reversed clip the in point is the distance from the end of the film to the end of the
    // range: 10 - 5 = 5 seconds. Setting it to 6 therefore cuts the range from 2-5 to 2-4.
    mProject.Execute(clip->CreateSetPlayBackwardsAction(true));
    mProject.Execute(clip->CreateSetInPointAction(Seconds(6)));
    // Saved while the film lasts 10 seconds, to be opened at the end of the test when it lasts 30.
    const std::string shortFilm = Save(clip);
    mProject.Execute(GetMedia(masterClip, kMediaType_Video)->CreateSetMediaInfoAction(MakeFile(30, {}), {}));
    ASSERT_EQ(clip->GetContentDuration(), Seconds(30));
    EXPECT_EQ(GetPlayedRange(clip), std::pair(2.0, 4.0));
    // The same pictures now lie further from the end: 30 - 4 = 26. An in point left at 6 would
    // show the film around second 24 instead.
    EXPECT_EQ(clip->GetInPoint(), Seconds(26));
    EXPECT_EQ(GetPlayedRange(LoadFast<Clip>(Save(clip))), std::pair(2.0, 4.0));

    // The steps back are the media, the in point and the direction. The range changes just with
    // the second one, since turning a clip round keeps its range.
    for (const double end : {4.0, 5.0, 5.0}) { // also by the steps that were made for the short film
        mProject.Undo();
        EXPECT_EQ(GetPlayedRange(clip), std::pair(2.0, end));
    }
    for (const double end : {5.0, 4.0}) {
        mProject.Redo();
        EXPECT_EQ(GetPlayedRange(clip), std::pair(2.0, end));
    }

    SetMediaInfoProvider(TestMediaInfoProvider::Create({{u"/films/beach.mov", MakeFile(30, {})}}));
    const ClipRef opened = LoadGenerally<Clip>(shortFilm); // it has grown while the project was closed
    // The file is looked up here, and the in point saved for 10 seconds has to be converted to the
    // 30 seconds now found.
    Complete(opened, kProjectLoadType_NewTrackIDs);
    ASSERT_EQ(opened->GetContentDuration(), Seconds(30));
    EXPECT_EQ(GetPlayedRange(opened), std::pair(2.0, 4.0));
}

TEST_F(ClipFollowingTest, AReversedClipOpensWithItsPicturesThoughItsFilmLastsADay)
{
    // At 86400 seconds the in point lies at 86400 - 5 = 86395, so a small error in a long time
    // would already show as other pictures.
    const ClipRef clip = Place<Clip>(Import(MakeFile(86400, {}))->CreateVideoChildClip(0));
    clip->SetRange({Seconds(2), Seconds(5), true});
    for (const ClipRef& opened : {LoadFast<Clip>(Save(clip)), LoadGenerally<Clip>(Save(clip))}) {
        Complete(opened);
        EXPECT_EQ(GetPlayedRange(opened), std::pair(2.0, 5.0));
    }
}

TEST_F(ClipFollowingTest, AReversedClipKeepsItsSoundWhileItsFileLacksIt)
{
    const MasterClipRef masterClip = Import(MakeFile(10, {kMono}, 10));
    const AudioClipRef clip = PlaceAudio(masterClip);
    clip->SetRange({Seconds(2), Seconds(5), true});
    const MediaRef media(GetMedia(masterClip, kMediaType_Audio));
    media->RemoveStreams(/*inKeepVideo=*/true, /*inKeepAudio=*/false);
    // The stream was removed directly on the media, so the message is sent by hand to let the clip
    // hear of it.
    media->Notify(MediaChangedMessage(media));
    ASSERT_EQ(clip->GetContentDuration(), kTime_Zero);
    // The content has no length now, but the clip still counts from the 10 seconds it knew: 10 - 5
    // = 5. Counting from zero would lose the range.
    EXPECT_EQ(clip->GetInPoint(), Seconds(5));
    EXPECT_EQ(clip->GetTimeRemapping()->GetDuration(), Seconds(10));
    // Edits go on working on the remembered length: 10 - 6 = 4 is the new end of the range. The
    // saved text must carry enough for both loaders to arrive at the same.
    mProject.Execute(clip->CreateSetInPointAction(Seconds(6)));
    const std::string text = Save(clip);
    TestReports reports; // of the stream that the document lacks
    for (const ClipRef& each : {ClipRef(clip), LoadFast<Clip>(text), LoadGenerally<Clip>(text)})
        EXPECT_EQ(GetPlayedRange(each), std::pair(2.0, 4.0));
}

TEST_F(ClipFollowingTest, AReversedClipOpensWithoutTheLengthOfItsContent)
{
    const ClipRef clip = Place<Clip>(Import(MakeFile(10, {}))->CreateVideoChildClip(0));
    clip->SetRange({Seconds(2), Seconds(5), true});
    std::string text = Save(clip);
    const std::size_t start = text.find("<OriginalDuration>"), end = text.find("</OriginalDuration>");
    ASSERT_NE(start, std::string::npos);
    // Replaces the opening tag and the number behind it and leaves the closing tag, so the
    // document stays well formed but states a length of zero.
    text.replace(start, end - start, "<OriginalDuration>0");
    SetMediaInfoProvider(TestMediaInfoProvider::Create({{u"/films/beach.mov", MakeFile(10, {})}}));
    for (const ClipRef& opened : {LoadFast<Clip>(text), LoadGenerally<Clip>(text)}) {
        // Without a length there is nothing to count back from, so the in and out points are kept
        // as read. Once the film is found they give 10 - 8 = 2 and 10 - 5 = 5.
        EXPECT_EQ(opened->GetInPoint(), Seconds(5)); // as the document has it
        EXPECT_EQ(opened->GetOutPoint(), Seconds(8));
        const ITimeRemappingRef curve = opened->GetTimeRemapping(); // whoever draws a timeline asks for it
        Complete(opened);
        EXPECT_EQ(GetPlayedRange(opened), std::pair(2.0, 5.0));
        EXPECT_EQ(opened->GetInPoint(), Seconds(5));
        // The curve was fetched before the length was known. The same object must take on the 10
        // seconds, with just a first and a last keyframe and none left over from the time without
        // a length.
        EXPECT_EQ(curve->GetDuration(), Seconds(10));
        EXPECT_EQ(GetTestKeyframes<double>(curve->GetSpeedParam()).size(), 2);
    }
}

TEST_F(ClipFollowingTest, AReversedClipWithASpeedCurveKeepsItsPicturesWhenItsMediaGrows)
{
    const MasterClipRef masterClip = Import(MakeFile(10, {}));
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    // Moves the last keyframe from 10 to 5 seconds without changing its value, so the whole film
    // plays in half the time. Ranges below are in this scaled time.
    mProject.Execute(
        IComponentParamEditorRef(curve)->CreateMoveKeyframeAction(*curve->GetKeyframe(Seconds(10)), Seconds(5), 0));
    clip->SetRange({Seconds(1), Seconds(4), false});
    mProject.Execute(clip->CreateSetPlayBackwardsAction(true));
    // The in point was 5 - 4 = 1 on the curve of 5 seconds; 2 moves the end of the range to 3.
    mProject.Execute(clip->CreateSetInPointAction(Seconds(2)));
    mProject.Execute(GetMedia(masterClip, kMediaType_Video)->CreateSetMediaInfoAction(MakeFile(30, {}), {}));
    // The 20 new seconds are added at normal speed behind the 5 that the curve had. The in point
    // must be counted from this length of 25, not from the 30 of the film.
    ASSERT_EQ(clip->GetTimeRemapping()->GetDuration(), Seconds(25));
    EXPECT_EQ(GetPlayedRange(clip), std::pair(1.0, 3.0));
    EXPECT_EQ(GetPlayedRange(ClipRef(clip->CreateCopyQuietly())), std::pair(1.0, 3.0));
    EXPECT_EQ(GetPlayedRange(LoadFast<Clip>(Save(clip))), std::pair(1.0, 3.0));

    // Media, in point and direction are undone in this order; the move of the keyframe stays, so
    // the curve is never back to plain speed.
    for (const double end : {3.0, 4.0, 4.0}) { // also by the steps that were made for the short film
        mProject.Undo();
        EXPECT_EQ(GetPlayedRange(clip), std::pair(1.0, end));
    }
    for (const double end : {4.0, 3.0, 3.0}) {
        mProject.Redo();
        EXPECT_EQ(GetPlayedRange(clip), std::pair(1.0, end));
    }
}

TEST_F(ClipFollowingTest, AReversedClipOpensWithASpeedCurveThatEndsBeforeItsContentBegins)
{
    const ClipRef clip = Place<Clip>(Import(MakeFile(10, {}))->CreateVideoChildClip(0));
    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    // The film is squeezed into one second, so the curve is much shorter than its content.
    mProject.Execute(
        IComponentParamEditorRef(curve)->CreateMoveKeyframeAction(*curve->GetKeyframe(Seconds(10)), Seconds(1), 0));
    clip->SetRange({Seconds(0), Seconds(1), true});
    // Moves the content by two seconds, which is more than the one second of the curve. The saved
    // clip then has a curve that ends before its content begins.
    clip->PlayInstead({}, Seconds(-2)); // as another file that begins later
    for (const ClipRef& opened : {LoadFast<Clip>(Save(clip)), LoadGenerally<Clip>(Save(clip))}) {
        Complete(opened);
        // Moving the content back by the same amount must give the old range, which shows that
        // nothing was clipped away while loading.
        opened->PlayInstead({}, Seconds(2));
        EXPECT_EQ(GetPlayedRange(opened), std::pair(0.0, 1.0));
    }
}

TEST_F(ClipFollowingTest, ASpeedCurveReachesTheEndOfWhateverItsClipPlays)
{
    IMediaRef media;
    // Three ways to give a clip other media: linking the master clip, updating its clips, and
    // setting the content of the placed clip itself. The functions capture media by reference and
    // so use the file opened in the current round.
    const std::function<void(const MasterClipRef&, const ClipRef&)> changes[] = {
        [&](const MasterClipRef& inMasterClip, const ClipRef&) {
            inMasterClip->UpdateClipsFromMedia({media}, qelmediatypes::kTimeDisplay_25Timecode, kRate, kRate, false);
        },
        [&](const MasterClipRef& inMasterClip, const ClipRef&) {
            inMasterClip->UpdateClips({{inMasterClip->GetClip(kMediaType_Video, 0), UlvoUnknownRef(media)}}, {},
                                      media->GetDuration(), true, false);
        },
        [&](const MasterClipRef&, const ClipRef& inClip) {
            mProject.Execute(inClip->CreateSetContentAction(CreateMediaContent(kMediaType_Video, media)));
        }};
    for (const auto& change : changes) {
        for (const double length : {30, 5}) {
            media = Open(MakeFile(length, {}))[0];
            const MasterClipRef masterClip = Import(MakeFile(10, {}));
            const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
            const ITimeRemappingRef curve = clip->GetTimeRemapping();
            // The lock is committed outside the project's history. It is there to show that a
            // curve locked against edits still follows its content.
            IComponentParamEditorRef(curve->GetSpeedParam())
                ->CreateSetLockedAction(true)
                ->Commit(Transaction::Create());
            change(masterClip, clip);
            const bool keepsEnd = &change == changes; // a clip that waits for the rest of its film
            // Linking a 5 second file in place of 10 leaves the curve at 10, while the two other
            // ways cut it to 5. With 30 seconds all three grow to 30.
            EXPECT_EQ(curve->GetDuration(), Seconds(keepsEnd ? std::max(length, 10.0) : length)) << &change - changes;
        }
    }
}

TEST_F(ClipFollowingTest, ASpeedCurveThatEndsBeforeItsContentGrowsOnlyWithThat)
{
    const MasterClipRef masterClip = Import(MakeFile(10, {}));
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    const ITimeRemappingRef curve = clip->GetTimeRemapping();
    // The last keyframe now shows second 8 of the film at time 10, so the curve ends before the
    // content does.
    ZB::Keyframe<double> last(Seconds(10), 8.0);
    mProject.Execute(IComponentParamEditorRef(curve->GetSpeedParam())->CreateUpdateKeyframeAction(last));
    // A message without a new length must not stretch the curve, although two seconds of the film
    // lie beyond its end.
    NodeRef(clip->GetContent())->Notify(ContentChangedMessage(clip->GetContent(), kTime_Min, kTime_Max));
    EXPECT_EQ(curve->GetDuration(), Seconds(10));
    masterClip->UpdateClipsFromMedia(Open(MakeFile(30, {})), qelmediatypes::kTimeDisplay_25Timecode, kRate, kRate,
                                     false);
    // The film grows to 30, so from the last keyframe the remaining 30 - 8 = 22 seconds follow at
    // normal speed: 10 + 22 = 32.
    EXPECT_EQ(curve->GetDuration(), Seconds(32));
}

TEST_F(ClipFollowingTest, UndoTakesAwayAllThatASpeedCurveHasGained)
{
    const MasterClipRef masterClip = Import(MakeFile(10, {}));
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    const IComponentParamEditorRef editor(curve);
    // Switching the variation off and on again leaves a curve without keyframes, the state that
    // the undo below has to restore.
    mProject.Execute(editor->CreateSetTimeVaryingAction(false));
    mProject.Execute(editor->CreateSetTimeVaryingAction(true));
    ZB::Keyframe<double> keyframe(Seconds(5), 2.0);
    mProject.Execute(editor->CreateAddKeyframeAction(keyframe));
    masterClip->UpdateClipsFromMedia(Open(MakeFile(30, {})), qelmediatypes::kTimeDisplay_25Timecode, kRate, kRate,
                                     false);
    // The added keyframe shows second 2 at time 5, and the other 28 seconds follow at normal
    // speed: 5 + 28 = 33.
    EXPECT_EQ(clip->GetTimeRemapping()->GetDuration(), Seconds(33));
    // The link is not in the history, so this undoes the added keyframe. The end that the curve
    // gained through the link must go with it, or the curve would not be empty; the clip then
    // lasts as long as its new film.
    mProject.Undo();
    EXPECT_TRUE(curve->IsEmpty());
    EXPECT_EQ(clip->GetScaledDuration(), Seconds(30));
}

TEST_F(ClipFollowingTest, ARedoneSpeedCurveHasNoKeyframeWhereAFormerContentEnded)
{
    const MasterClipRef masterClip = Import(MakeFile(10, {})), longer = Import(MakeFile(100, {}));
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    const IComponentParamEditorRef editor(curve);
    // Adding and removing a keyframe leaves the curve with its end at 10 seconds, which the steps
    // below must not carry over to other contents.
    mProject.Execute(editor->CreateAddKeyframeAction(ZB::Keyframe<double>(Seconds(5), 2.0)));
    mProject.Execute(editor->CreateRemoveKeyframeAction(Seconds(5)));
    mProject.Execute(clip->CreateSetContentAction(longer->GetContent(kMediaType_Video, 0)));
    mProject.Execute(editor->CreateAddKeyframeAction(ZB::Keyframe<double>(Seconds(50), 20.0)));
    // Takes back all four actions, so the link below meets the clip in its first state and gives
    // it a film of 30 seconds.
    mProject.GetExecutor()->Undo(4);
    masterClip->UpdateClipsFromMedia(Open(MakeFile(30, {})), qelmediatypes::kTimeDisplay_25Timecode, kRate, kRate,
                                     false);
    mProject.GetExecutor()->Redo(4);
    // The content set by the redo lasts 100 seconds. Keyframes at 10 or 30 would be ends of films
    // that the clip no longer plays.
    EXPECT_EQ(GetKeyframeSeconds(curve), (std::vector<double>{0, 50, 100}));
}

TEST_F(ClipFollowingTest, ARedoneSpeedCurveKeepsWhatItHadGainedWithALongerFile)
{
    const MasterClipRef masterClip = Import(MakeFile(10, {}));
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    clip->SetRange({Seconds(0), Seconds(5)});
    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    const auto link = [&](double inDuration) {
        masterClip->UpdateClipsFromMedia(Open(MakeFile(inDuration, {})), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                         kRate, false);
    };
    ZB::Keyframe<double> last(Seconds(10), 8.0);
    mProject.Execute(IComponentParamEditorRef(curve)->CreateUpdateKeyframeAction(last));
    // The curve grows to 10 + (30 - 8) = 32 seconds. The shorter link that follows does not cut it
    // back.
    link(30);
    link(10);
    // The links are not part of the history, so these steps undo and redo the changed last
    // keyframe, with the gained end attached to it.
    mProject.Undo();
    mProject.Redo();
    mProject.Undo();
    link(12);
    mProject.Redo();
    // The redo comes after a link to 12 seconds, but it brings back the end at 32 that the curve
    // had gained from the file of 30.
    EXPECT_EQ(GetKeyframeSeconds(curve), (std::vector<double>{0, 10, 32}));
}

TEST_F(ClipFollowingTest, UndoOfChannelGroupsBringsBackNoFormerFileAndKeepsNewStreams)
{
    // Puts the second stream into the first group and the first stream into the second, an order
    // that differs from that of the file.
    const auto swap = [&](const MasterClipRef& inMasterClip) {
        mProject.Execute(
            inMasterClip->CreateSetAudioClipChannelGroupsAction({{{{1, 0}}, kMono}, {{{0, 0}}, kMono}}, {}, {}));
    };
    const MasterClipRef linked = ImportFilm({kMono, kMono});
    const AudioClipRef first = PlaceAudio(linked), second = PlaceAudio(linked, 1);
    swap(linked);
    linked->UpdateClipsFromMedia(Open(MakeFile(100, {kStereo})), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                 qelmediatypes::kFrameRate_Audio48000, false);
    mProject.Undo();
    // The new file has one stream, so the undone groups can fill just the first clip. The second
    // one falls silent instead of playing the former file.
    EXPECT_EQ(GetChannels(linked, first), "00");
    EXPECT_EQ(GetChannels(linked, second), "--");
    mProject.Redo();

    const auto file = MakeFile(100, {kMono, kMono});
    const MasterClipRef grown = Import(file);
    swap(grown);
    file->mAudio.push_back(MakeFile(100, {kMono})->mAudio[0]);
    // The file object itself has grown and sends the news. The master clip takes it up later on
    // the main thread, so the test has to pump that thread until the groups appear or the wait
    // ends.
    file->Send(MediaInfoChangedMessage());
    const std::string groups = "0(00)0(10)0(20)";
    EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return GetGroups(grown) == groups; })) << GetGroups(grown);
    mProject.Undo();
    // The undone step knew of two streams. The third came from the file and not from an edit, so
    // it must stay.
    EXPECT_EQ(GetGroups(grown), "0(00)0(10)0(20)");
    mProject.Redo();
    EXPECT_EQ(GetGroups(grown), groups);
}

TEST_F(ClipFollowingTest, DetachedSoundAnnouncesNewMedia)
{
    const MasterClipRef masterClip = ImportFilm({kMono});
    const AudioClipRef clip = Place<AudioClip>(masterClip->CreateDetachedAudioChildClip(0));
    const Ulvo::HashValue before = GetHash(clip);
    // The result is dropped on purpose: the call takes the messages of the setup out of the count
    // below.
    mProject.Count<ChildClipChangedMessage>();
    masterClip->UpdateClipsFromMedia(Open(MakeFile(100, {kMono}, 50)), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                     qelmediatypes::kFrameRate_Audio48000, false);
    EXPECT_EQ(mProject.Count<ChildClipChangedMessage>(), 1u);
    EXPECT_NE(GetHash(clip), before);
}

TEST_F(ClipFollowingTest, APlacedClipHearsOfAllThatItsChannelsPlay)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono});
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{0, 0}, {1, 0}}, kStereo}}, {}, {}));
    const AudioClipRef clip = PlaceAudio(masterClip);
    const IMediaRef second = GetMedia(masterClip, kMediaType_Audio, 1);
    const Ulvo::HashValue before = GetHash(clip);
    mProject.Count<ChildClipChangedMessage>();
    // The clip plays the second stream on its right side, so it must listen to that media as well
    // as to the one behind its main content.
    EXPECT_EQ(CountAfter<ChildClipChangedMessage>(second->CreateSetOfflineAction(kMediaOffline_UserRequest)), 1u);
    EXPECT_NE(GetHash(clip), before);
    mProject.Undo();
    EXPECT_EQ(GetHash(clip), before);

    // Both sides now play the first stream. The clip must stop listening to the second media, or
    // news of it would reach a clip that no longer uses it.
    mProject.Execute(clip->CreateAssignSecondaryContentAction(clip->GetContent(), 0, 1));
    mProject.Count<ChildClipChangedMessage>();
    EXPECT_EQ(CountAfter<ChildClipChangedMessage>(second->CreateSetOfflineAction(kMediaOffline_UserRequest)), 0u);
}

TEST_F(ClipFollowingTest, ALinkToMoreStreamsReachesPlacedClipsAndIsUndoneWhole)
{
    const MasterClipRef masterClip = ImportFilm({kMono});
    // One microphone is put on both sides. The clip therefore plays 00 00 until the media offers
    // more streams.
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{0, 0}, {0, 0}}, kStereo}}, {}, {}));
    const AudioClipRef clip = PlaceAudio(masterClip);
    const std::string before = Save(masterClip);
    const IMediaRef media = GetMedia(masterClip, kMediaType_Audio);
    mProject.Execute(media->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono, kMono}), {}));
    // The groups are laid out anew over three streams: a full pair, then the third stream with an
    // empty right side. The placed clip follows the pair.
    EXPECT_EQ(GetGroups(masterClip), "1(00 10)1(20 --)");
    EXPECT_EQ(GetChannels(masterClip, clip), "00 10");
    const AudioClipRef added(masterClip->GetClip(kMediaType_Audio, 2));
    // This edits a clip that exists only through the link. After undo and redo of all three
    // actions the gain must find the clip that the link has brought back.
    mProject.Execute(added->CreateSetGainAction(0.5f));
    mProject.Execute(media->CreateSetOfflineAction(kMediaOffline_UserRequest));
    EXPECT_EQ(masterClip->GetClipCount(kMediaType_Audio), 3u);
    const std::string after = Save(masterClip);

    mProject.GetExecutor()->Undo(3);
    // Compares the whole saved master clip, so an added audio clip or a group left over from the
    // link would be noticed.
    EXPECT_EQ(Save(masterClip), before);
    EXPECT_EQ(GetChannels(masterClip, clip), "00 00");
    mProject.GetExecutor()->Redo(3);
    EXPECT_EQ(Save(masterClip), after);
    EXPECT_EQ(GetChannels(masterClip, clip), "00 10");
}

TEST_F(ClipFollowingTest, AClipKeepsBothChannelsInACopyThatHasAStreamForEach)
{
    const MasterClipRef masterClip = ImportFilm({kStereo});
    const IMediaRef media = GetMedia(masterClip, kMediaType_Audio);
    const AudioClipRef former = PlaceAudio(masterClip);
    // The file shrinks to one channel while former was placed for two. The clip placed next has
    // never seen the second channel, yet both must end up with a side on each stream.
    mProject.Execute(media->CreateSetMediaInfoAction(MakeFile(100, {kMono}), {}));
    const AudioClipRef later = PlaceAudio(masterClip);
    mProject.Execute(media->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono}), {}));
    for (const AudioClipRef& clip : {former, later}) EXPECT_EQ(GetChannels(masterClip, clip), "00 10");
}

TEST_F(ClipFollowingTest, AClipKeepsTheChannelsThatTheUserHasChosenWhenItsFileGainsAStream)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono, kMono});
    mProject.Execute(
        masterClip->CreateSetAudioClipChannelGroupsAction({{{{0, 0}, {1, 0}}, kStereo}, {{{2, 0}}, kStereo}}, {}, {}));
    // From the second group usual plays 20 --, with its right side free. The next two actions set
    // doubled to 20 20 and silenced to -- 10.
    const AudioClipRef usual = PlaceAudio(masterClip, 1), doubled = PlaceAudio(masterClip, 1),
                       silenced = PlaceAudio(masterClip);
    mProject.Execute(doubled->CreateAssignSecondaryContentAction(masterClip->GetContent(kMediaType_Audio, 2), 0, 1));
    mProject.Execute(silenced->CreateAssignSecondaryContentAction({}, -1, 0));
    mProject.Execute(GetMedia(masterClip, kMediaType_Audio)
                         ->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono, kMono, kMono}), {}));
    // The free side takes the new fourth stream. A side that was doubled or silenced by an edit
    // looks similar but is a choice, so it is left alone.
    EXPECT_EQ(GetChannels(masterClip, usual), "20 30");
    EXPECT_EQ(GetChannels(masterClip, doubled), "20 20");
    EXPECT_EQ(GetChannels(masterClip, silenced), "-- 10");
}

TEST_F(ClipFollowingTest, AClipOfAGroupThatTheUserHasMovedKeepsItsMicrophoneWhenItsFileGainsAStream)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono});
    // The groups stand in reverse order, so the clip called second comes from group 0 and the clip
    // called first from group 1.
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{1, 0}}, kMono}, {{{0, 0}}, kMono}}, {}, {}));
    const AudioClipRef second = PlaceAudio(masterClip), first = PlaceAudio(masterClip, 1);
    mProject.Execute(
        GetMedia(masterClip, kMediaType_Audio)->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono, kMono}), {}));
    EXPECT_EQ(GetGroups(masterClip), "0(00)0(10)0(20)");
    // The new stream puts the groups back into the order of the file. The clips keep their
    // streams, so it is the group index that has to move: second goes from 0 to 1, and undo
    // returns it to 0.
    EXPECT_EQ(GetChannels(masterClip, first), "00");
    EXPECT_EQ(GetChannels(masterClip, second), "10");
    EXPECT_EQ(second->GetSecondaryIndex(), 1u);
    mProject.Undo();
    EXPECT_EQ(second->GetSecondaryIndex(), 0u);
}

TEST_F(ClipFollowingTest, ChosenChannelsAreSetAndUndoneWholeThoughNoMemoryIsLeft)
{
    const MasterClipRef masterClip = ImportFilm();
    const AudioClipRef clip = PlaceAudio(masterClip);
    // The channels are described as text, so an action that changed one part and then ran out of
    // memory would show a state that is neither the old nor the new one.
    ExpectWholeOrNotAtAll(
        mProject.GetExecutor(), [&] { return clip->CreateAssignSecondaryContentAction(clip->GetContent(), 1, 0); },
        [&] { return GetChannels(masterClip, clip); }, Shortage::kLasting);
}

TEST_F(ClipFollowingTest, ALinkToMoreStreamsIsDoneAndUndoneWholeThoughMemoryRunsOut)
{
    const MasterClipRef masterClip = ImportFilm({kMono});
    const IMediaRef media = GetMedia(masterClip, kMediaType_Audio);
    const auto file = MakeFile(100, {kMono, kMono});
    // The number of audio clips is added to the groups because a link changes both, and an added
    // clip without a group would not show in the groups alone.
    ExpectWholeOrNotAtAll(
        mProject.GetExecutor(), [&] { return media->CreateSetMediaInfoAction(file, {}); },
        [&] { return GetGroups(masterClip) + std::to_string(masterClip->GetClipCount(kMediaType_Audio)); });
}

TEST_F(ClipFollowingTest, AnEditThatLinksToMoreStreamsAndSetsGroupsIsUndoneWhole)
{
    // Runs the two actions in both orders inside one compound action. Each order must end in the
    // same groups and be undone to the same start.
    for (const bool linksFirst : {true, false}) {
        SCOPED_TRACE(linksFirst);
        const MasterClipRef masterClip = ImportFilm({kMono});
        const AudioClipRef clip = PlaceAudio(masterClip);
        const IActionRef link =
            GetMedia(masterClip, kMediaType_Audio)->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono}), {});
        // One mono group with an empty channel, which is a layout made for the single stream known
        // before the link.
        const IActionRef silence = masterClip->CreateSetAudioClipChannelGroupsAction({{{{}}, kMono}}, {}, {});
        const auto describe = [&] { return GetGroups(masterClip) + " " + GetChannels(masterClip, clip); };
        mProject.Execute(CompoundAction::Create({linksFirst ? link : silence, linksFirst ? silence : link}));
        // The second round checks the state after a redo, so a step that was undone only in part
        // would show up there.
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(describe(), "0(00)0(10) 00");
            mProject.Undo();
            EXPECT_EQ(describe(), "0(00) 00");
            EXPECT_EQ(masterClip->GetClipCount(kMediaType_Audio), 1u);
            mProject.Redo();
        }
    }
}

TEST_F(ClipFollowingTest, EveryOtherSoundHasAnotherHash)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono});
    const AudioClipRef clip = PlaceAudio(masterClip);
    const IMediaStreamRef stream = GetMedia(masterClip, kMediaType_Audio, 1)->GetStream(kMediaType_Audio);
    // The changes build on one another, and each is compared with the hash just before it. The
    // first makes the clip play the second stream; without it the new frame rate of that stream
    // would not concern the clip.
    const std::function<void()> changes[] = {
        [&] {
            mProject.Execute(
                clip->CreateAssignSecondaryContentAction(masterClip->GetContent(kMediaType_Audio, 1), 0, 0));
        },
        [&] { mProject.Execute(stream->CreateOverrideFrameRateAction(true, FrameRate(50000.0))); },
        [&] { clip->SetNativeInPoint(Seconds(1)); },
        [&] { clip->OffsetTrimPoints(Seconds(1)); },
        [&] { // at half speed from before its content on
            // Time -2 shows second -1 and time 2 shows second 1, so one second of sound takes two.
            // The keyframes are added without a message, so the hash has to read the curve itself.
            const IComponentParamPrivateRef curve(clip->GetTimeRemapping()->GetSpeedParam());
            for (const double time : {-2, 2})
                curve->AddKeyframe(ZB::Keyframe<double>(Seconds(time), time / 2), /*inNotify=*/false);
        },
        [&] { clip->FollowContent(); }};
    for (const auto& change : changes) {
        const Ulvo::HashValue before = GetHash(clip);
        change();
        EXPECT_NE(GetHash(clip), before) << &change - changes;
    }
}

TEST_F(ClipFollowingTest, ThePeakIsThatOfTheStreamThatPlays)
{
    // A mono source of 4800 samples, a tenth of a second at 48 kHz, all at one level. The peak of
    // a clip thus tells which stream it plays.
    struct Tone : TestAudioSource {
        explicit Tone(float inLevel)
            : TestAudioSource(4800, qelmediatypes::kFrameRate_Audio48000, kMono), mLevel(inLevel)
        {
        }
        void ReadAudioData(SInt64, SN::AudioBuffer& outBuffer) override
        {
            std::fill_n(outBuffer.GetChannel(0), outBuffer.GetBufferSize(), mLevel);
            // The buffer carries a silence mark beside its samples, so it must be told that it now
            // holds sound.
            outBuffer.SetNotSilent();
        }
        const float mLevel;
    };
    const auto file = MakeFile(0, {});
    file->mAudio = {MakeObject<Tone>(0.25f), MakeObject<Tone>(0.5f)};
    const MasterClipRef masterClip = Import(file);
    const AudioClipRef clip = PlaceAudio(masterClip);
    // 0.25 and 0.5 are exact as floats, so the peaks can be compared without a tolerance.
    EXPECT_EQ(clip->CalculatePeakAmplitude({}), 0.25f);
    // Moves the clip to the second group, which holds the louder stream. A peak still taken from
    // the first stream, or kept from the call before, would give 0.25 again.
    masterClip->PlayChannelGroup(clip, 1);
    EXPECT_EQ(clip->CalculatePeakAmplitude({}), 0.5f);
}

}
