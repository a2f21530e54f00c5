/*
 * Checks what becomes of a master clip, and of the child clips made from it, when it is given
 * other media through UpdateClipsFromMedia or UpdateClips. The tests build files in memory, import
 * one, place clips or set channel groups, and then update to another file. Results are compared as
 * strings of clip and channel indexes, as ranges in seconds, or as the saved text of the master
 * clip. Groups set for one file can come back after an update to another, so the order of updates
 * within a test matters.
 */
#include "TestMasterClips.h"

using namespace CV;

namespace {

// The group strings begin with these values as numbers: the tests expect 0 for a mono group and 1
// for a stereo one, as in "0(00)" and "1(00 01)".
constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo;

class MasterClipUpdateTest : public MasterClipTest {
protected:
    // Opens the file anew on each call and hands over the media of all its streams at once. With
    // inAlignByTimecode a placed clip is expected to keep its timecodes where the new file allows
    // it; without it, a range such as 10 to 15 seconds keeps its numbers from one film to the
    // next.
    static void Update(const MasterClipRef& inMasterClip, const TestMediaInfo::Ref& inFile,
                       bool inAlignByTimecode = false)
    {
        inMasterClip->UpdateClipsFromMedia(Open(inFile), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                           qelmediatypes::kFrameRate_Audio48000, inAlignByTimecode);
    }
    static IMediaRef GetMedia(const IClipRef& inClip) { return IMediaContentRef(inClip->GetContent())->GetMedia(); }
    // A time that is not set becomes -1, so a range without a start or end can still be compared
    // as plain numbers.
    static std::pair<double, double> GetPlayedRange(const ClipRef& inClip)
    {
        const TickTime start = inClip->GetRange().mStart, end = inClip->GetRange().mEnd;
        return {start == kTime_Invalid ? -1 : start.ToSeconds(), end == kTime_Invalid ? -1 : end.ToSeconds()};
    }
};

TEST_F(MasterClipUpdateTest, PlacedClipsFollowToTheNewMedia)
{
    const MasterClipRef masterClip = ImportFilm({kStereo, kStereo, kStereo});
    const IClipRef video = masterClip->GetClip(kMediaType_Video, 0), audio = masterClip->GetClip(kMediaType_Audio, 0);
    // The second child clip is a temporary: what stays of it is its clip, which was not marked in
    // use.
    const ClipRef picture = Place<Clip>(masterClip->CreateVideoChildClip(0)),
                  deleted(masterClip->CreateVideoChildClip(0)->GetClip());
    // Held here, but neither added to the project nor marked in use. It has to follow to the new
    // media all the same.
    const IChildClipRef unused = masterClip->CreateVideoChildClip(0);
    // thirdSound plays group 2, the third stereo stream, which the next file lacks.
    const AudioClipRef sound = PlaceAudio(masterClip), thirdSound = PlaceAudio(masterClip, 2);
    // The results are dropped: the counts expected below are those of the update, not of the
    // set-up above.
    mProject.Count<MasterClipClipChangedMessage>();
    mProject.Count<ChildClipChangedMessage>();

    Update(masterClip, MakeFile(50, {kStereo, kStereo}, 50));
    EXPECT_EQ(mProject.Count<MasterClipClipChangedMessage>(), 1u);
    // Three clips have been placed: picture, sound and thirdSound.
    EXPECT_EQ(mProject.Count<ChildClipChangedMessage>(), 3u);
    // The clips of the master clip stay the same objects and get new media, so references to them
    // hold across an update.
    EXPECT_TRUE(masterClip->GetClip(kMediaType_Video, 0) == video && masterClip->GetClip(kMediaType_Audio, 0) == audio);
    EXPECT_EQ(masterClip->GetClipCount(kMediaType_Audio), 2u);
    EXPECT_EQ(GetGroups(masterClip), "1(00 01)1(10 11)");
    for (const IClipRef& clip : {IClipRef(picture), unused->GetClip()}) EXPECT_EQ(GetMedia(clip), GetMedia(video));
    EXPECT_EQ(GetChannels(masterClip, sound), "00 01");
    EXPECT_EQ(GetChannels(masterClip, thirdSound), "-- --"); // what it played is gone
    // Group 2 no longer exists, so the index goes back to 0. The channels stay silent nevertheless
    // and do not take over those of group 0.
    EXPECT_EQ(thirdSound->GetSecondaryIndex(), 0u);
    EXPECT_EQ(picture->GetContentDuration(), Seconds(50));

    // Whose picture is in another stream.
    const auto file = MakeFile(50, {kStereo}, 50);
    // The same picture twice makes two video streams beside one of sound, so stream 1 has a
    // picture and no sound.
    file->mVideo.push_back(file->mVideo[0]);
    const IMediaRef second = Open(file)[1];
    // Only the second stream is handed over, so the video clip has to take its picture from there,
    // not from stream 0.
    masterClip->UpdateClipsFromMedia({second}, qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                     qelmediatypes::kFrameRate_Audio48000, false);
    EXPECT_EQ(masterClip->GetClip(kMediaType_Video, 0), video);
    for (const IClipRef& clip : {IClipRef(picture), unused->GetClip()}) EXPECT_EQ(GetMedia(clip), second);
}

TEST_F(MasterClipUpdateTest, AssignmentsStayWhileTheFileHasTheSameChannels)
{
    const MasterClipRef masterClip = ImportFilm();
    const AudioClipRef sound = PlaceAudio(masterClip);
    // Swaps left and right: the group's first place plays channel 1 of clip 0, its second place
    // channel 0, hence "1(01 00)".
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{0, 1}, {0, 0}}, kStereo}}, {}, {}));
    // An empty content with channel -1 silences place 1 of the placed clip. This belongs to that
    // clip alone and leaves the group as it is.
    mProject.Execute(sound->CreateAssignSecondaryContentAction({}, -1, 1));
    Update(masterClip, MakeFile(100, {kStereo}));
    EXPECT_EQ(GetGroups(masterClip), "1(01 00)");
    EXPECT_EQ(GetChannels(masterClip, sound), "01 --");
    // Channel 1 is gone, so the swapped pair gives way to the one mono group of the file.
    Update(masterClip, MakeFile(100, {kMono}));
    EXPECT_EQ(GetGroups(masterClip), "0(00)");
    Update(masterClip, MakeFile(100, {}));
    EXPECT_EQ(GetGroups(masterClip), "");
    EXPECT_EQ(GetChannels(masterClip, sound), "-- --");
}

TEST_F(MasterClipUpdateTest, GroupsOfTheUsersOwnStayWhileTheFileHasTheSameChannels)
{
    // Files and groups go together by index. The stereo stream is split into two mono groups,
    // "0(01)0(00)"; the two mono streams are joined into one stereo group, "1(10 00)".
    const ChannelTypes files[] = {{kStereo}, {kMono, kMono}};
    const ClipChannelGroups groups[] = {{{{{0, 1}}, kMono}, {{{0, 0}}, kMono}}, {{{{1, 0}, {0, 0}}, kStereo}}};
    for (const int number : {0, 1}) {
        const MasterClipRef masterClip = ImportFilm(files[number]);
        mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction(groups[number], {}, {}));
        // Plays the last group, index 1 in the first case and 0 in the second, so that a fall back
        // to group 0 would show in the first.
        const AudioClipRef last = PlaceAudio(masterClip, static_cast<UInt32>(groups[number].size() - 1));
        const std::string played = GetChannels(masterClip, last);
        // The picture grows from 100 to 120 seconds while the channels stay alike, and the
        // channels are what decides about the groups.
        Update(masterClip, MakeFile(120, files[number]));
        EXPECT_EQ(GetGroups(masterClip), GetGroups(groups[number]));
        EXPECT_EQ(last->GetSecondaryIndex(), groups[number].size() - 1);
        EXPECT_EQ(GetChannels(masterClip, last), played);
    }
}

TEST_F(MasterClipUpdateTest, GroupsOfTheUsersOwnComeBackWithTheirChannels)
{
    const auto film = MakeFile(100, {kMono, kMono});
    // Three ways to lose the channels of the film: one stereo stream in place of two mono ones,
    // which has as many channels but not the same streams; no sound at all; and an update that
    // drops the audio.
    const std::function<void(const MasterClipRef&)> links[] = {
        [](const MasterClipRef& inMasterClip) { Update(inMasterClip, MakeFile(100, {kStereo})); },
        [](const MasterClipRef& inMasterClip) { Update(inMasterClip, MakeFile(100, {})); },
        [&](const MasterClipRef& inMasterClip) { // the host leaves the sound out
            inMasterClip->UpdateClips({{inMasterClip->GetClip(kMediaType_Video, 0), UlvoUnknownRef(Open(film)[0])}}, {},
                                      Seconds(100), /*inKeepVideo=*/true, /*inKeepAudio=*/false);
        }};
    for (const auto& link : links) {
        SCOPED_TRACE(&link - links);
        const MasterClipRef masterClip = Import(film);
        mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{1, 0}, {0, 0}}, kStereo}}, {}, {}));
        link(masterClip);
        EXPECT_NE(GetGroups(masterClip), "1(10 00)");
        // Saved while the master clip is away from the film, so the film's groups have to be in
        // the text although they are not the current ones.
        const std::string text = Save(masterClip);
        // A clone, one copy from each loader and the master clip itself are all made before the
        // first update, so each of them must have remembered the groups on its own.
        for (const MasterClipRef& each : {MasterClipRef(masterClip->Clone()), LoadFast<MasterClip>(text),
                                          LoadGenerally<MasterClip>(text), masterClip}) {
            Update(each, film);
            EXPECT_EQ(GetGroups(each), "1(10 00)");
        }
        link(masterClip);
        // The one action executed in this round set the film's groups. Undone while the other
        // media is in place, it has to reach the remembered groups, so the film comes back with
        // one mono group for each stream.
        mProject.Undo(); // changes the film's groups, and not those of the copy
        Update(masterClip, film);
        EXPECT_EQ(GetGroups(masterClip), "0(00)0(10)");
    }
}

TEST_F(MasterClipUpdateTest, GroupsOfTheUsersOwnComeBackWithAStreamThatTheFileGains)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono});
    // Lists the streams in reverse, "0(10)0(00)", so that the film's own order cannot be mistaken
    // for these groups.
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{1, 0}}, kMono}, {{{0, 0}}, kMono}}, {}, {}));
    const AudioClipRef clips[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1)};
    Update(masterClip, MakeFile(100, {kMono}));
    // Placed while there is a single stream, so it plays "00" from group 0.
    const AudioClipRef later = PlaceAudio(masterClip);
    // The first round executes the action and the second redoes it; both must bring the groups
    // back, and the undo at the end of each must take them away again.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(GetGroups(masterClip), "0(00)");
        if (round == 0)
            mProject.Execute(GetMedia(masterClip->GetClip(kMediaType_Audio, 0))
                                 ->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono}), {}));
        else mProject.Redo();
        EXPECT_EQ(GetGroups(masterClip), "0(10)0(00)");
        // The clips are matched to groups by the channel they play. later had group 0 when "00"
        // was the sole group; that channel is now in the second group, so its index becomes 1.
        for (const auto& [clip, channel, group] :
             {std::tuple(clips[0], "10", 0u), {clips[1], "00", 1u}, {later, "00", 1u}}) {
            EXPECT_EQ(GetChannels(masterClip, clip), channel);
            EXPECT_EQ(clip->GetSecondaryIndex(), group);
        }
        mProject.Undo();
    }
}

TEST_F(MasterClipUpdateTest, GroupsThatTheUserMakesForACopyLeaveThoseOfTheFilmAlone)
{
    const auto film = MakeFile(100, {kMono, kMono}), copy = MakeFile(100, {kMono});
    const MasterClipRef masterClip = Import(film);
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{1, 0}, {0, 0}}, kStereo}}, {}, {}));
    Update(masterClip, copy);
    // Made while the copy is in place, so this belongs to the copy, and the film's "1(10 00)" has
    // to survive it.
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{0, 0}, {0, 0}}, kStereo}}, {}, {}));
    // Goes back and forth to show that both sets are kept side by side and neither replaces the
    // other.
    for (const auto& [file, groups] : {std::pair(film, "1(10 00)"), {copy, "1(00 00)"}, {film, "1(10 00)"}}) {
        Update(masterClip, file);
        EXPECT_EQ(GetGroups(masterClip), groups);
    }
    // A third stream fits neither of the remembered sets, so new groups are made: three mono
    // channels in stereo pairs fill "00 10" and "20", and the last place stays silent.
    mProject.Execute(GetMedia(masterClip->GetClip(kMediaType_Audio, 0))
                         ->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono, kMono}), {}));
    EXPECT_EQ(GetGroups(masterClip), "1(00 10)1(20 --)");
    Update(masterClip, film);
    EXPECT_EQ(GetGroups(masterClip), "1(10 00)");
}

TEST_F(MasterClipUpdateTest, AFilmWithoutGroupsGetsThoseOfItsFile)
{
    const MasterClipRef masterClip = ImportFilm();
    // An empty grouping does not count as a choice to be kept, even though the next file has the
    // same channels.
    SetGroups(masterClip, {});
    Update(masterClip, MakeFile(100, {kStereo}));
    EXPECT_EQ(GetGroups(masterClip), "1(00 01)");
}

TEST_F(MasterClipUpdateTest, AGroupThatLacksAChannelInACopyHasItAgainInTheFilm)
{
    const MasterClipRef masterClip = ImportFilm({kStereo, kStereo});
    Update(masterClip, MakeFile(100, {kStereo, kMono}));
    // The second group stays stereo with a silent place, rather than turning into a mono group, so
    // channel 1 can return to it.
    EXPECT_EQ(GetGroups(masterClip), "1(00 01)1(10 --)");
    Update(masterClip, MakeFile(100, {kStereo, kStereo}));
    EXPECT_EQ(GetGroups(masterClip), "1(00 01)1(10 11)");
}

TEST_F(MasterClipUpdateTest, AChannelOfAnotherFilmStaysInStepWithItsClip)
{
    const MasterClipRef masterClip = ImportFilm(), music = ImportFilm();
    const AudioClipRef sound = PlaceAudio(masterClip);
    // Place 0 of the sound now plays channel 1 of the music, while place 1 still belongs to the
    // film.
    mProject.Execute(sound->CreateAssignSecondaryContentAction(music->GetContent(kMediaType_Audio, 0), 1, 0));
    const auto getOffset = [&] { return sound->GetSecondaryContents()[0]->GetOffset(); };
    const auto earlier = MakeFile(120, {kStereo}, 120), mute = MakeFile(120, {});
    // Both files begin 20 seconds before the film. What was at 0 in the film is at 20 in them, and
    // the borrowed channel needs an offset of -20 to sound at the same moment as before.
    earlier->mStart = mute->mStart = Seconds(-20);
    // The offset has to follow even if the new file has no sound, and to return to 0 with a file
    // that starts like the film.
    for (const auto& [file, offset] : {std::pair(earlier, -20.0), {mute, -20.0}, {MakeFile(100, {kStereo}), 0.0}}) {
        Update(masterClip, file, /*inAlignByTimecode=*/true);
        // Read against the music, where the borrowed channel is "01"; the other place is not the
        // music's and is cut off.
        EXPECT_EQ(GetChannels(music, sound).substr(0, 2), "01");
        EXPECT_EQ(getOffset(), Seconds(offset));
    }
    // Now the music itself begins 20 seconds earlier, so the offset goes the other way, from 0 to
    // 20.
    Update(music, earlier, /*inAlignByTimecode=*/true);
    EXPECT_EQ(getOffset(), Seconds(20));
}

TEST_F(MasterClipUpdateTest, PlacedClipsShowTheSameStretch)
{
    const auto place = [&](const MasterClipRef& inMasterClip, const ClipRange& inRange) {
        const ClipRef clip = Place<Clip>(inMasterClip->CreateVideoChildClip(0));
        // Without a start the clip keeps the range it was created with, as the clips meant to play
        // everything do.
        if (inRange.mStart != kTime_Invalid) clip->SetRange(inRange);
        return clip;
    };
    const ClipRange range{Seconds(10), Seconds(15), false}, backwards{Seconds(10), Seconds(15), true};
    // The film covers 1000 to 1100 seconds on the tape and the later file 900 to 1200, so it holds
    // all of the film, 100 seconds further in.
    const auto file = MakeFile(100, {}), later = MakeFile(300, {});
    file->mStart = Seconds(1000);
    later->mStart = Seconds(900); // the same tape, from an earlier time on
    {
        const MasterClipRef masterClip = Import(file);
        const ClipRef clips[] = {place(masterClip, range), place(masterClip, backwards), place(masterClip, {})};
        Update(masterClip, later, true);
        // Second 10 of the film is timecode 1010, which is second 110 of the file that begins at
        // 900. The direction of play makes no difference, and the clip that played all still shows
        // the film's 100 seconds, now 100 to 200.
        for (const auto& [clip, expected] :
             {std::pair(clips[0], std::pair(110.0, 115.0)), {clips[1], {110.0, 115.0}}, {clips[2], {100.0, 200.0}}})
            EXPECT_EQ(GetPlayedRange(clip), expected);
    }
    const MasterClipRef masterClip = Import(file);
    const ClipRef clip = place(masterClip, range), reversed = place(masterClip, backwards),
                  whole = place(masterClip, {});
    // Without alignment the numbers stay, and a clip that played all keeps 0 to 100 although the
    // new file lasts 300 seconds.
    Update(masterClip, later);
    EXPECT_EQ(GetPlayedRange(clip), std::pair(10.0, 15.0));
    EXPECT_EQ(GetPlayedRange(reversed), std::pair(10.0, 15.0));
    EXPECT_EQ(GetPlayedRange(whole), std::pair(0.0, 100.0));
    // The ranges move by 3600 seconds when a still takes the film's place, and lengths are kept:
    // 10 to 15 becomes 3610 to 3615. Going back to the film takes the same amount off.
    Update(masterClip, MakeStill());
    EXPECT_EQ(GetPlayedRange(clip), std::pair(3610.0, 3615.0));
    EXPECT_EQ(GetPlayedRange(whole), std::pair(3600.0, 3700.0));
    Update(masterClip, file);
    EXPECT_EQ(GetPlayedRange(clip), std::pair(10.0, 15.0));
    const MasterClipRef still = Import(MakeStill());
    const ClipRef title = place(still, {Seconds(3602), Seconds(3605)});
    Update(still, MakeStill());
    EXPECT_EQ(GetPlayedRange(title), std::pair(3602.0, 3605.0));
    // A clip first placed on a still has no place in the film to return to: 3602 to 3605 becomes 0
    // to 3, keeping its three seconds, and not 2 to 5.
    Update(still, file);
    EXPECT_EQ(GetPlayedRange(title), std::pair(0.0, 3.0));
}

TEST_F(MasterClipUpdateTest, PlacedClipsKeepTheirTimecodesIfATrimmedCopyHasAllThatTheyPlay)
{
    // The tape covers 1000 to 1100 seconds and the copy 1010 to 1050, which is second 10 to 50 of
    // the tape.
    const auto tape = MakeFile(100, {}), copy = MakeFile(40, {});
    tape->mStart = Seconds(1000);
    copy->mStart = Seconds(1010);
    // Fits the copy exactly at both ends, which shows that the limits themselves still count as
    // inside.
    const ClipRange whole{Seconds(10), Seconds(50), false}, backwards{Seconds(20), Seconds(30), true};
    // The shift is for all clips or for none. 12 to 20 lies within 10 to 50, so everything moves
    // by 10; starting at 9, ending at 51 or having no range of its own keeps all the clips where
    // they are.
    const std::pair<ClipRange, double> cases[] = {{{Seconds(12), Seconds(20), false}, 10},
                                                  {{Seconds(9), Seconds(30), false}, 0}, // the copy begins too late
                                                  {{Seconds(20), Seconds(51), false}, 0},
                                                  {{}, 0}};
    for (const auto& [range, shift] : cases) {
        const MasterClipRef masterClip = Import(tape);
        const auto place = [&](const ClipRange& inRange) {
            const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
            clip->SetRange(inRange);
            return clip;
        };
        const ClipRef clips[] = {place(whole), place(backwards), place(range)};
        // Plays more than the copy has, yet it must not prevent the shift in the first case, since
        // it is not in use.
        const IChildClipRef removed = masterClip->CreateVideoChildClip(0); // as the history keeps it; plays all
        Update(masterClip, copy, /*inAlignByTimecode=*/true);
        // With a shift of 10, 10 to 50 becomes 0 to 40, the whole copy.
        EXPECT_EQ(GetPlayedRange(clips[0]), std::pair(10 - shift, 50 - shift));
        EXPECT_EQ(GetPlayedRange(clips[1]), std::pair(20 - shift, 30 - shift));
    }
}

TEST_F(MasterClipUpdateTest, TrimPointsBeyondTheNewEndAreForgotten)
{
    const struct {
        double mSpeed, mDuration;
        bool mIsInPointKept;
    } cases[] = {{1.0, 10, false}, {1.0, 30, true}, {2.0, 30, false}};
    // The in point is at 20 seconds of the clip's own time. A file of 10 seconds ends before it
    // and one of 30 does not, but at double speed 30 seconds last 15, so the point is lost again.
    for (const auto& each : cases) {
        const MasterClipRef masterClip = ImportFilm({});
        const ClipRef clip(masterClip->GetClip(kMediaType_Video, 0));
        clip->SetPlaybackSpeedInternal(each.mSpeed);
        clip->SetInPointInternal(Seconds(20));
        Update(masterClip, MakeFile(each.mDuration, {}));
        EXPECT_EQ(masterClip->IsInPointSet(kMediaType_Any), each.mIsInPointKept)
            << each.mSpeed << ' ' << each.mDuration;
    }
    const MasterClipRef masterClip = ImportFilm();
    const std::string before = Save(masterClip);
    // An update without media has to leave everything as it was, down to the saved text.
    masterClip->UpdateClipsFromMedia({}, qelmediatypes::kTimeDisplay_25Timecode, kRate, kRate, false);
    EXPECT_EQ(Save(masterClip), before);

    const auto talk =
        TestMediaInfo::Create(u"/films/talk.wav", {}, {MakeObject<TestAudioSource>(11025, FrameRate(11025.0), kMono)});
    // No display goes with its rate.
    masterClip->UpdateClipsFromMedia(Open(talk), qelmediatypes::kTimeDisplay_None, kRate, kRate, false);
    // The format given at import stays when the update brings none.
    EXPECT_EQ(masterClip->GetLoggingInfo()->GetTimecodeFormat(), qelmediatypes::kTimeDisplay_25Timecode);
}

TEST_F(MasterClipUpdateTest, NewTargetsAreTakenWhollyOrNotAtAll)
{
    const MasterClipRef masterClip = ImportFilm();
    const IClipRef video = masterClip->GetClip(kMediaType_Video, 0), audio = masterClip->GetClip(kMediaType_Audio, 0);
    const ClipRef picture = Place<Clip>(masterClip->CreateVideoChildClip(0));
    const ClipRef reversed = Place<Clip>(masterClip->CreateVideoChildClip(0));
    reversed->SetRange({Seconds(10), Seconds(15), true});
    const AudioClipRef sound = PlaceAudio(masterClip);
    const UlvoUnknownRef film(Open(MakeFile(40, {kStereo}, 40))[0]), mute(Open(MakeFile(40, {}))[0]);
    const std::string before = Save(masterClip);
    // Each set leaves the sound without a usable target while audio is to be kept: no target, a
    // media without sound, or an empty one. The update has to refuse before it changes the
    // picture, whose target is good.
    for (const std::map<IClipRef, UlvoUnknownRef>& targets : {std::map<IClipRef, UlvoUnknownRef>{{video, film}},
                                                              {{video, film}, {audio, mute}},
                                                              {{video, film}, {audio, {}}}}) {
        TestReports reports;
        EXPECT_ANY_THROW(masterClip->UpdateClips(targets, {}, Seconds(40), true, true));
        EXPECT_EQ(Save(masterClip), before);
    }
    const IMediaRef oldMedia = GetMedia(sound);
    // The first set of targets is enough once the audio need not be kept.
    masterClip->UpdateClips({{video, film}}, {}, Seconds(40), true, false);
    EXPECT_EQ(GetMedia(picture), film);
    EXPECT_EQ(picture->GetContentDuration(), Seconds(40));
    EXPECT_EQ(GetPlayedRange(reversed), std::pair(10.0, 15.0));
    EXPECT_FALSE(masterClip->ContainsMedia(kMediaType_Audio));
    // The master clip lets go of its audio, but a placed clip that plays it holds on to the old
    // media.
    EXPECT_EQ(GetMedia(sound), oldMedia); // still played

    const MasterClipRef unplaced = ImportFilm();
    const IContentRef content = unplaced->GetContent(kMediaType_Video, 0);
    // Never placed, but its content must keep its media below, while the content of the master
    // clip's unused picture loses its own.
    const IChildClipRef detached = unplaced->CreateDetachedAudioChildClip(0);
    unplaced->UpdateClips({}, {}, Seconds(40), false, false);
    EXPECT_FALSE(IMediaContentRef(content)->GetMedia());
    EXPECT_TRUE(IMediaContentRef(detached->GetClip()->GetContent())->GetMedia());
}

TEST_F(MasterClipUpdateTest, NoChannelStaysOnAStreamThatIsGoneThoughTheGroupsAreAlike)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono});
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{1, 0}, {0, 0}}, kStereo}}, {}, {}));
    const AudioClipRef placed = PlaceAudio(masterClip), muted = PlaceAudio(masterClip);
    // Empties place 0 and leaves place 1 on stream 0, so this clip starts out as "-- 00".
    muted->ReplaceSecondaryContent({}, -1, 0);
    // Made from a copy of the audio clip and not through PlaceAudio, so it stays out of the master
    // clip's groups while still counting as its child, as asserted next.
    const AudioClipRef apart =
        Place<AudioClip>(ChildClip::Create(masterClip->GetClip(kMediaType_Audio, 0)->CreateCopy(), u"Use", masterClip));
    ASSERT_TRUE(masterClip->HasChildClip(apart));
    Update(masterClip, MakeFile(100, {kStereo}));
    EXPECT_EQ(GetGroups(masterClip), "1(00 00)");
    // Place 0 of the placed clip played stream 1, which is gone. It falls silent and does not take
    // the "00" that the group now has there; place 1 goes on with stream 0.
    for (const AudioClipRef& clip : {placed, muted}) EXPECT_EQ(GetChannels(masterClip, clip), "-- 00");
    // One with a content of its own keeps its sound.
    EXPECT_EQ(apart->GetSecondaryContents()[0]->GetContent(), apart->GetContent());
}

}
