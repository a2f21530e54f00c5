/*
 * Links a master clip to one set of media after another and checks that clips cut with it go on
 * with the same stream at the same place of the tape. A test makes file descriptions with a start
 * timecode, a length and channels, opens and imports them, places and trims clips, calls Link, and
 * compares played times or the channel strings of GetChannels. In those strings "10" is channel 0
 * of audio clip 1, and "--" a channel that is silent or waits for its stream. The randomised test
 * at the beginning drives two FilmProject objects with the same edits and links only one of them,
 * so the other one is the model. They can be compared once the linked one is back in its first
 * files, and their histories must have the same number of steps.
 */
#include "TestMasterClips.h"
#include <CV/Component/IComponentParam.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <Core/CompoundAction.h>
#include <Marker/ShiftInFile.h>
#include <Project/TestHost.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <TestCode/SequenceTestUtils.h>
#include <UlvoFoundation/Path.h>
#include <qelcore/FailingAllocation.h>
#include <random>
#include <regex>
#include <sstream>

using namespace CV;

namespace {

constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo;

// A film is cut with copies of it, and linked to the full film in the end.
class LinkSeriesTest : public MasterClipTest {
protected:
    // By timecode, a clip at 20 s of a file that starts at 1000 goes to 30 s of one that starts at
    // 990, as 1000 + 20 - 990 = 30. With false it stays at 20 s in a file that the master clip
    // hasn't met yet, but goes to its last place in one that it has. The call isn't an action, so
    // the tests can't undo it.
    static void Link(const MasterClipRef& inMasterClip, const std::vector<IMediaRef>& inMedia,
                     bool inAlignByTimecode = true)
    {
        inMasterClip->UpdateClipsFromMedia(inMedia, qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                           qelmediatypes::kFrameRate_Audio48000, inAlignByTimecode);
    }
    // A file without pictures is made by giving MakeFile a picture length of 0, while the sound
    // keeps inSeconds. inStart is the timecode of the first frame, not a trim: second 20 of a file
    // from 1000 is 1020 on the tape. Callers that need a certain path set mFilePath on the result
    // before they open it.
    static TestMediaInfo::Ref MakeFileFrom(double inStart, double inSeconds, const ChannelTypes& inAudio,
                                           bool inHasVideo = true)
    {
        const auto file = MakeFile(inHasVideo ? inSeconds : 0, inAudio, inSeconds);
        file->mStart = Seconds(inStart);
        return file;
    }
    // The ending of the path decides whether there are pictures: ".mov" has them, another ending
    // has sound alone. Open gives one media for each stream number, and just the first is
    // returned. That holds the whole file here, because the callers pass one audio stream at most;
    // further ones would be lost.
    static IMediaRef OpenNamed(const UTF16String& inPath, double inStart, double inSeconds,
                               const ChannelTypes& inAudio = {kMono})
    {
        const auto file = MakeFileFrom(inStart, inSeconds, inAudio, /*inHasVideo=*/inPath.ends_with(u".mov"));
        file->mFilePath = inPath;
        return Open(file)[0];
    }
    // The pictures are made to play at twice kRate, so a distance on the tape takes half the time
    // in the clip. The action is executed through the fixture's mProject, and not through the
    // executor of a FilmProject whose steps are counted and undone.
    void OverrideRate(const IMediaRef& inMedia)
    {
        mProject.Execute(
            inMedia->GetStream(kMediaType_Video)->CreateOverrideFrameRateAction(true, FrameRate(2 * kRate.GetValue())));
    }

    static std::string GetGains(const MasterClipRef& inMasterClip)
    {
        std::ostringstream text;
        // GetClip answers null past the last audio clip, which ends the loop. Each gain is
        // followed by a space, the last one too, so the strings expected by the tests end with
        // one, as in "1 0.5 ".
        for (UInt32 index = 0; const IAudioClipRef sound{inMasterClip->GetClip(kMediaType_Audio, index)}; ++index)
            text << sound->GetGain() << ' ';
        return text.str();
    }

    // "10-15 in group 1: 10 --", and how much the channels are off
    static std::string Describe(const MasterClipRef& inMasterClip, const ClipRef& inClip)
    {
        const auto [start, end] = inClip->GetPlayedContent();
        // std::to_string writes six decimals, so a clip from 15 to 25 s reads
        // "15.000000-25.000000" in the expected strings. The times are those that the clip plays,
        // counted from the beginning of its content and not of the file.
        std::string text = std::to_string(start.ToSeconds()) + "-" + std::to_string(end.ToSeconds());
        // The conversion gives null for a clip of pictures, which has neither a group nor
        // channels, so the text ends with the times.
        const AudioClipRef sound(inClip);
        if (!sound) return text;
        text += " in group " + std::to_string(sound->GetSecondaryIndex()) + ": " + GetChannels(inMasterClip, sound);
        for (const auto& channel : sound->GetSecondaryContents())
            text += " " + std::to_string(channel->GetOffset().ToSeconds());
        return text;
    }
};

// Two sequences play a film, a part of it, what a recorder took beside it, and a clip of a camera and a recorder. Items
// are known by their place, so that two such projects can be edited alike.
class FilmProject {
public:
    // The constructor must add its sources in this order, because Get uses the value as an index
    // into the root of the bin. The first four are 0 to 3, which is what pick(4) and inChoice % 4
    // draw from. kFirstSequence is 4 and so also the number of sources; the second sequence is at
    // 5.
    enum Source { kFilm, kPart, kRecording, kScene, kFirstSequence }; // as the bin has them

    FilmProject(const IMasterClipRef& inFilm, const IMasterClipRef& inRecording, const IMasterClipRef& inScene)
    {
        // The part holds seconds 10 to 60 of the film, so its clips count from 10 s in the file.
        // It is a master clip of its own and is linked apart from the film.
        const IMasterClipRef part = inFilm->CreateRangeCopy(TickTime(10.0), TickTime(60.0), /*inTakeVideo=*/true,
                                                            /*inTakeAudio=*/true);
        for (const IMasterClipRef& source : {inFilm, part, inRecording, inScene, MakeSequence(), MakeSequence()})
            Add(mProject, mProject->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(source)});
        // Adding the sources must not stay in the history. The random test undoes until nothing is
        // left, and would otherwise take the sources and sequences out of the bin that Get reads.
        GetExecutor()->Clear();
    }
    IExecutorRef GetExecutor() const { return IExecutorRef(mProject); }
    MasterClipRef Get(int inSource) const
    {
        return MasterClipRef(IClipProjectItemRef(GetItems(mProject->GetRootProjectItem())[inSource])->GetMasterClip());
    }
    // A sequence lies in the bin as a master clip that plays it, so it is reached through the
    // content of that master clip. It is looked up at each call, which keeps it right after Open
    // has put another project in place.
    SequenceRef GetSequence(int inIndex) const
    {
        return SequenceRef(GetPlayedSequence(Get(kFirstSequence + inIndex)->GetContent(kMediaType_Any, 0)));
    }
    // The order is sequence, then pictures before sound, then track, then the items of the track.
    // This order is what identifies an item: the same index must mean the same item in both
    // projects, or an edit would hit different clips. An edit can shift the indices, so the list
    // is made anew for each.
    std::vector<ClipTrackItemRef> GetTrackItems() const
    {
        std::vector<ClipTrackItemRef> items;
        for (const int index : {0, 1})
            for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
                for (const IClipTrackRef& track : GetSequence(index)->GetTrackGroup(mediaType)->GetClipTracks())
                    std::ranges::copy(ClipTrackRef(track)->GetClipItems(), std::back_inserter(items));
        return items;
    }
    // Empty points leave the clip untrimmed.
    void Place(const IChildClipRef& inClip, const ClipRange& inRange) const
    {
        // The range is set on the clip directly and not by an action, and before the clip is on a
        // track. Undoing the placement therefore takes the item away but leaves its trim, and a
        // redo brings it back trimmed.
        if (inRange.mStart != kTime_Invalid) ClipRef(inClip->GetClip())->SetRange(inRange);
        const Guid mediaType = inClip->GetClip()->GetMediaType();
        // Pictures go to the first sequence and sound to the second. The random edits rely on this
        // when they choose the sequence for an item from whether its clip is sound.
        const SequenceRef sequence = GetSequence(mediaType == kMediaType_Video ? 0 : 1);
        const TrackItemRef item(TrackItemFactory::CreateClipTrackItem(inClip, {}, {}, 0));
        // The item is appended at the end of the whole sequence, so it covers nothing that was
        // placed before.
        const TickTime start = sequence->GetEnd();
        item->SetSpan(start, start + item->GetDuration());
        // Adding the item is the one action of a placement, so each Place is exactly one step to
        // undo. Tests count on that, for instance with Undo(2) for a placement and the edit before
        // it.
        GetExecutor()->Execute(
            ClipTrackRef(sequence->GetTrackGroup(mediaType)->GetClipTrack(0))->CreateAddItemAction(item));
    }
    std::string Save() const
    {
        std::string text;
        EXPECT_EQ(mProject->Save({}, text), kResult_DocumentDone);
        return text;
    }
    void Open(const IProjectRef& inProject)
    {
        // From here on the getters answer the loaded project, with its own executor. Clips, items
        // and sequences fetched earlier belong to the former project and have to be fetched again.
        // The load is completed before the wait, and a description made before the media have
        // arrived could not be compared.
        mProject = inProject;
        mProject->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_Open, mProject), {});
        EXPECT_TRUE(WaitForMedia(mProject));
    }

    // "film.mov 10-15, film.mov 1 0 10": the pictures or each channel, as they lie in the file
    std::string Describe() const
    {
        std::ostringstream text;
        for (const ClipTrackItemRef& item : GetTrackItems()) {
            const ClipRef clip(item->GetClip());
            const auto [start, end] = clip->GetPlayedContent();
            // The place in the file is the start of the content in it, plus what the clip plays,
            // plus the offset of the channel. A clip of the part that plays from 2 s is thus
            // written as 12, since the part begins at 10. Path and stream number are given rather
            // than an index in the master clip, as links may change that index.
            const auto describe = [&](const IContentRef& inContent, const TickTime& inOffset) {
                const IMediaRef media = GetPlayedMedia(inContent);
                // A channel without media counts as silence and still takes its place in the text,
                // so a channel that is lost in one project makes the descriptions differ.
                if (!media) return void(text << "silence ");
                text << Ulvo::MakeStdString(media->GetFilePath()) << ' ' << media->GetStreamNumber() << ' '
                     << (GetStartInFile(inContent) + start + inOffset).ToSeconds() << ' ';
            };
            text << item->GetStart().ToSeconds() << (clip->GetPlayBackwards() ? ": back " : ": ");
            // Sound is described channel by channel, because each can come from another file and
            // have an offset of its own. Pictures have one content and no offset.
            if (const AudioClipRef sound(item->GetClip()); sound)
                for (const auto& channel : sound->GetSecondaryContents())
                    describe(channel->GetContent(), channel->GetOffset());
            else describe(clip->GetContent(), kTime_Zero);
            text << "for " << (end - start).ToSeconds() << '\n';
        }
        return text.str();
    }

private:
    static IMasterClipRef MakeSequence()
    {
        return MasterClipFactory::CreateMasterClip(
            SequenceTestUtils::CreateEmptySequence(1, qelmediatypes::kFrameRate_VideoPAL,
                                                   qelmediatypes::kFrameRate_Audio48000, kStereo),
            {});
    }
    IProjectRef mProject = MakeProject();
};

// A film is cut while it is linked to copies, and back in its first file its clips play what they would without those.
// CORVEL_EDITS says how many series are tried, and CORVEL_SEED which is the first.
TEST_F(LinkSeriesTest, AFilmThatComesBackPlaysWhatItDid)
{
    // A variable that isn't set gives the default. Text that isn't a number makes std::stoul
    // throw, which ends the test as a failure.
    const auto getSetting = [](const char* inName, unsigned inDefault) {
        const char* const text = std::getenv(inName);
        return text ? static_cast<unsigned>(std::stoul(text)) : inDefault;
    };
    // lastSeed isn't tried any more: seed 7 with 1 edit runs series 7 alone, which is how a
    // reported seed is repeated. The loop stops after the first series that fails, so its story
    // isn't buried under others.
    const unsigned firstSeed = getSetting("CORVEL_SEED", 1), lastSeed = firstSeed + getSetting("CORVEL_EDITS", 50);
    for (unsigned seed = firstSeed; seed < lastSeed && !HasFailure(); ++seed) {
        // The random decisions of a series all come from dice, and so a seed gives the same series
        // again in the same build. A call of pick that is added or moved changes what follows it
        // for each seed. inCount is a divisor and must not be 0.
        std::mt19937_64 dice(seed);
        const auto pick = [&](std::size_t inCount) { return static_cast<unsigned>(dice() % inCount); };
        TestMediaInfoProvider::Files files;
        // The path comes from the number of files so far, so no two files of a series share one: 0
        // is the film, 1 the recording and 2 the voice. The provider is set again after each new
        // file, because it has to know that one too.
        const auto makeFile = [&](double inStart, double inSeconds, const ChannelTypes& inAudio, bool inHasVideo) {
            const auto file = MakeFileFrom(inStart, inSeconds, inAudio, inHasVideo);
            file->mFilePath = Ulvo::MakeString("/films/" + std::to_string(files.size()) + ".mov");
            files[file->mFilePath] = file;
            SetMediaInfoProvider(TestMediaInfoProvider::Create(files));
            return file;
        };
        // One to three streams, either all mono or all stereo. There is at least one, since the
        // edits below take a number modulo the count of audio clips.
        const ChannelTypes streams(1 + pick(3), pick(2) ? kMono : kStereo);
        // The three clocks differ: the film runs from 1000 to 1100, the recording from 0 and the
        // voice from 500. Their timecodes don't overlap, so sound can't be matched to the wrong
        // one of them by timecode alone.
        const auto film = makeFile(1000, 100, streams, true), recording = makeFile(0, 100, {kStereo}, false),
                   voice = makeFile(500, 100, {kMono}, false);
        // The scene has the pictures and the first sound of the film, and the voice as a second
        // device. The files are opened anew at each call, so the two projects get media of their
        // own.
        const auto openScene = [&] { return std::vector{Open(film)[0], Open(voice)[0]}; };
        // Both start from the same files. From here on linked is the one that is linked to copies,
        // while other gets the edits, undos and reopenings but no link, and so shows what should
        // be played.
        FilmProject linked(Import(film), Import(recording), Import(openScene())),
            other(Import(film), Import(recording), Import(openScene()));
        std::string story;
        const auto editBoth = [&](const std::string& inName, const auto& inEdit) {
            story += inName + "\n";
            // The number is drawn once, before the loop. If an edit drew for itself, the two
            // projects would get different edits and the dice would advance twice, so the edits
            // below take what they need from inChoice.
            const unsigned choice = pick(1000);
            for (const FilmProject* const project : {&linked, &other}) inEdit(*project, choice);
        };
        // After a link by timecode the same link is made once more and must change nothing. This
        // finds shifts that are added again instead of being worked out from where the clip lies.
        // Without timecode the check is left out, because the second link, which is by timecode,
        // may rightly move the clips.
        const auto link = [&](int inSource, const TestMediaInfo::Ref& inFile, const std::vector<IMediaRef>& inMedia) {
            const bool isAligned = pick(2);
            story += "link " + std::to_string(inSource) + (isAligned ? " by timecode" : "") + " to " +
                     std::to_string(inFile->mStart.ToSeconds()) + ", " + std::to_string(inFile->mAudio.size()) +
                     " streams\n";
            Link(linked.Get(inSource), inMedia, isAligned);
            if (!isAligned) return;
            const std::string cut = linked.Describe();
            Link(linked.Get(inSource), inMedia);
            EXPECT_EQ(linked.Describe(), cut) << "CORVEL_SEED=" << seed << '\n' << story << "again";
        };
        const auto linkToAnother = [&](int inSource) {
            // In one of six cases a source with pictures is linked to a still. It has no sound and
            // no end, so sound has to wait, and the trims of the pictures must survive in order to
            // be right again later.
            if (linked.Get(inSource)->ContainsMedia(kMediaType_Video) && pick(6) == 0) { // by mistake
                const auto still = makeFile(0, kStillMediaDuration.ToSeconds(), {}, true);
                still->mVideo[0]->mIsInfinite = true;
                return link(inSource, still, Open(still));
            }
            if (inSource == FilmProject::kScene) {
                // In two of three cases the camera starts between 950 and 1040, in steps of ten,
                // and otherwise at 0, like a copy without timecode. It lasts 20 to 160 s, so it
                // often lacks a part of what is played. The recorder does the same around 500.
                const auto camera = makeFile(pick(3) ? 950 + 10 * pick(10) : 0, 20 + 10 * pick(15),
                                             ChannelTypes(pick(3), kMono), true),
                           recorder = makeFile(pick(3) ? 450 + 10 * pick(10) : 0, 20 + 10 * pick(15), {kMono}, false);
                // In one of three cases the first film takes the place of the copy, and likewise
                // the voice, which mixes known files with new ones. At least two media are in the
                // list, so one can be taken out and the link still has something to offer.
                std::vector<IMediaRef> media = Open(pick(3) ? camera : film);
                media.push_back(Open(pick(3) ? recorder : voice)[0]);
                if (pick(3) == 0) media.erase(media.begin() + pick(media.size()));
                return link(inSource, camera, media);
            }
            const ChannelTypes audio(pick(4), pick(2) ? kMono : kStereo);
            // The recording has no pictures, and a file without sound would offer it nothing.
            if (inSource == FilmProject::kRecording && audio.empty()) return;
            // A file has pictures whenever it has no sound, and in five of six cases otherwise, so
            // it isn't empty. The start lies between 950 and 1040 and the length between 20 and
            // 160 s: a file from 950 with 20 s shares nothing with a film from 1000.
            const auto file = makeFile(950 + 10 * pick(10), 20 + 10 * pick(15), audio, audio.empty() || pick(6));
            std::vector<IMediaRef> media = Open(file);
            if (media.size() > 1 && pick(3) == 0) media.erase(media.begin() + pick(2)); // the host leaves one out
            if (media[0]->HasStream(kMediaType_Video) && pick(8) == 0) OverrideRate(media[0]);
            link(inSource, file, media);
        };
        // The items show what is played, but not what the bin would give to the next clip. Hence
        // the groups and gains of the four sources are compared too; they have to come back with
        // their streams.
        const auto describe = [](const FilmProject& inProject) {
            std::string text = inProject.Describe();
            for (int source = 0; source < FilmProject::kFirstSequence; ++source)
                text += GetGroups(inProject.Get(source)) + " gain " + GetGains(inProject.Get(source)) + '\n';
            return text;
        };
        const auto linkBack = [&] {
            story += "back\n";
            // Whether these links are by timecode is left to chance, as a known file must bring
            // the clips back to their places either way. The copies in between must leave no
            // trace, or the two descriptions differ.
            for (const int source : {FilmProject::kFilm, FilmProject::kPart, FilmProject::kRecording})
                Link(linked.Get(source), Open(source == FilmProject::kRecording ? recording : film), pick(2));
            Link(linked.Get(FilmProject::kScene), openScene(), pick(2));
            EXPECT_EQ(describe(linked), describe(other)) << "CORVEL_SEED=" << seed << '\n' << story;
        };
        const auto place = [&](const FilmProject& inProject, unsigned inChoice) {
            const MasterClipRef source = inProject.Get(inChoice % 4);
            const double start = inChoice % 41;
            // The clip begins at 0 to 40 s and lasts 1 to 83 s, so it may reach past the end of
            // the part, which has 50 s. One in five plays backwards. The film is source 0, which
            // is just when inChoice % 4 is 0, so its clips are placed untrimmed and those of the
            // other sources are trimmed.
            ClipRange range{Seconds(start), Seconds(start + 1 + inChoice % 83), inChoice % 5 == 0};
            if (inChoice % 4 == 0) range = {};
            if (source->ContainsMedia(kMediaType_Video) && inChoice % 7 < 2)
                return inProject.Place(source->CreateVideoChildClip(0), range);
            // Sound is placed by channel group, as from the bin. The child clip is made from the
            // source clip of the first channel in the group, and PlayChannelGroup then gives it
            // the channels of the whole group.
            const ClipChannelGroups groups = source->GetChannelGrouping().mGroups;
            const UInt32 group = inChoice % static_cast<UInt32>(groups.size());
            const IChildClipRef clip =
                source->CreateAudioChildClip(static_cast<UInt32>(groups[group].mClipChannels[0].mSourceClipIndex),
                                             qelmediatypes::kFrameRate_Audio48000);
            const AudioClipRef sound(clip->GetClip());
            source->PlayChannelGroup(sound, group);
            if (inChoice % 11 < 4) { // another microphone, or the recorder, on one of two channels
                const MasterClipRef heard = inProject.Get(inChoice % 2 ? FilmProject::kFilm : FilmProject::kRecording);
                // The clip must be stereo first: the channel replaced below is number 0 or 1, and
                // a mono clip has no number 1. An odd choice takes the sound from the film, an
                // even one from the recording, so one clip can depend on two master clips that are
                // linked at different times.
                sound->SetAudioChannelType(kStereo);
                sound->ReplaceSecondaryContent(
                    heard->GetContent(kMediaType_Audio, inChoice % heard->GetClipCount(kMediaType_Audio)), 0,
                    inChoice / 2 % 2);
            }
            inProject.Place(clip, range);
        };
        const auto edit = [&](const FilmProject& inProject, unsigned inChoice) {
            const std::vector<ClipTrackItemRef> items = inProject.GetTrackItems();
            if (items.empty()) return;
            // The item comes from inChoice modulo the number of items, and the edit from inChoice
            // / 7 % 8. A choice of 100 with 6 items takes item 4, and 100 / 7 = 14, 14 % 8 = 6,
            // the speed curve.
            const ClipTrackItemRef item = items[inChoice % items.size()];
            const ClipRef clip(item->GetClip());
            const AudioClipRef sound(clip);
            const SequenceRef sequence = inProject.GetSequence(sound ? 1 : 0);
            const ISequenceEditorRef editor(sequence);
            const TickTime middle = item->GetStart() + item->GetDuration() / 2;
            const auto select = [](const ITrackItemRef& inItem) {
                return TrackItemSelectionFactory::CreateSelection(TrackItemList{inItem});
            };
            const auto makeAction = [&]() -> IActionRef {
                // Case 7 has no entry and cuts the item in its middle. So do case 1 for pictures,
                // which have no channel to silence, and case 6 for a clip that is backwards or has
                // a curve already. Each call therefore yields one action and adds one step in both
                // projects.
                switch (inChoice / 7 % 8) {
                case 0: return editor->CreateLiftAction(middle, middle + Seconds(1));
                case 1:
                    if (sound) return sound->CreateAssignSecondaryContentAction({}, -1, 0);
                    break;
                case 2: return clip->CreateSetPlayBackwardsAction(!clip->GetPlayBackwards());
                case 3: return clip->CreateSetPlaybackSpeedAction(0.5);
                case 4:
                    return editor->CreateAddItemsAction(select(item->Clone()), sequence->GetEnd() - item->GetStart());
                case 5:
                    // A quarter of the item is cut from its head, rounded to whole frames.
                    return editor->CreateTrimItemsAction(select(item), kSequenceTrimType_Head,
                                                         (item->GetDuration() / 4).AlignToFrame(kRate));
                case 6: {
                    if (clip->IsRemapped() || clip->GetPlayBackwards()) break;
                    const auto [start, end] = clip->GetPlayedContent();
                    const IComponentParamEditorRef curve(clip->GetTimeRemapping()->GetSpeedParam());
                    // A keyframe says which picture, in seconds of the content, is shown at a
                    // time. For a clip from 10 to 20 the three are 10 at 10, 14.8 at 15 and 20 at
                    // 20: it is slow at first and then catches up, with its ends where they were.
                    // The compound makes them one step.
                    const auto show = [&](const TickTime& inTime, const TickTime& inPicture) {
                        return curve->CreateAddKeyframeAction(ZB::Keyframe<double>(inTime, inPicture.ToSeconds()));
                    };
                    const TickTime time = start + (end - start) / 2;
                    return CompoundAction::Create(
                        {show(start, start), show(time, time - Seconds(0.2)), show(end, end)});
                }
                }
                return editor->CreateRazorAction(middle);
            };
            inProject.GetExecutor()->Execute(makeAction());
        };
        const auto travel = [](const FilmProject& inProject, unsigned inChoice) {
            const IExecutorRef executor = inProject.GetExecutor();
            // An odd choice redoes one step if there is one. In the other cases one to four steps
            // are undone, but no more than there are. Links don't enter the history, so both
            // projects answer CanUndo and CanRedo alike and stay in step.
            if (inChoice % 2 && executor->CanRedo()) executor->Redo(1);
            else if (executor->CanUndo())
                executor->Undo(std::min(executor->GetUndoableActionCount(), 1 + inChoice % 4));
        };

        const auto tryBoundaries = [&](const FilmProject& inProject, unsigned inChoice) {
            // The film or the part gets boundaries that are undone at once, which must leave its
            // clips as they were. The new name is the step that remains, and it stands in both
            // histories.
            const MasterClipRef source = inProject.Get(inChoice % 2);
            inProject.GetExecutor()->Execute(source->CreateSetContentBoundariesAction(Seconds(5), Seconds(15)));
            inProject.GetExecutor()->Undo(1);
            inProject.GetExecutor()->Execute(source->CreateSetNameAction(u"Beach")); // no redo of it
        };

        const auto setBoundaries = [](const FilmProject& inProject, unsigned inChoice) {
            // The part gets a start of 0 to 24 s and a length of 50 s. This is used right after
            // linkBack, when the same seconds mean the same place of the same file in both
            // projects.
            const double start = inChoice % 25;
            inProject.GetExecutor()->Execute(
                inProject.Get(FilmProject::kPart)
                    ->CreateSetContentBoundariesAction(Seconds(start), Seconds(start + 50)));
        };

        const auto makeGroups = [](const MasterClipRef& inSource, unsigned inChoice) {
            // The source needs at least one audio clip, as last would be -1 otherwise. With a
            // single one last is 0, and the groups name the same clip twice, which is allowed.
            const auto last = static_cast<SInt32>(inSource->GetClipCount(kMediaType_Audio)) - 1;
            // The first choice pairs the last clip with the first in one stereo group. The second
            // has a mono group for each of them in reverse order. The third has a stereo group
            // with a silent second channel, and one with the same channel on both sides. They
            // cover order, silence and repetition, which a link must bring back.
            const ClipChannelGroups choices[] = {{{{{last, 0}, {0, 0}}, kStereo}},
                                                 {{{{last, 0}}, kMono}, {{{0, 0}}, kMono}},
                                                 {{{{0, 0}, {}}, kStereo}, {{{last, 0}, {last, 0}}, kStereo}}};
            return inSource->CreateSetAudioClipChannelGroupsAction(choices[inChoice / 4 % 3], {}, {});
        };

        const auto group = [&](const FilmProject& inProject, unsigned inChoice) {
            const MasterClipRef source = inProject.Get(inChoice % 4);
            // Both projects placed the same clips, so they leave out the same sources and their
            // histories stay equally long.
            if (source->HasChildClipsInUse(kMediaType_Audio)) return; // known by a number that links change
            inProject.GetExecutor()->Execute(makeGroups(source, inChoice));
        };

        const auto setGain = [](const FilmProject& inProject, unsigned inChoice) {
            const MasterClipRef source = inProject.Get(inChoice % 4);
            const IAudioClipRef clip(
                source->GetClip(kMediaType_Audio, inChoice % source->GetClipCount(kMediaType_Audio)));
            // The gain is 0 to 0.99. It belongs to a clip in the bin and has to come back with the
            // stream, whichever number that had in between.
            inProject.GetExecutor()->Execute(clip->CreateSetGainAction(0.01f * static_cast<float>(inChoice % 100)));
        };

        const auto tryGroups = [&](int inSource) { // which the user takes back when another copy may be linked
            if (!linked.Get(inSource)->ContainsMedia(kMediaType_Audio)) return;
            story += "try groups\n";
            // Just the linked project gets these groups, since they are gone again before anything
            // is compared. Up to two links come between the action and its undo, so the undo meets
            // another file, perhaps with fewer streams, than the action did.
            linked.GetExecutor()->Execute(makeGroups(linked.Get(inSource), pick(1000)));
            for (unsigned count = pick(3); count > 0; --count) linkToAnother(inSource);
            // This takes back the groups and not the links, which aren't steps of the history. The
            // name that follows is executed in both projects, so they have equally many steps
            // again.
            linked.GetExecutor()->Undo(1);
            for (const FilmProject* const project : {&linked, &other})
                project->GetExecutor()->Execute(project->Get(inSource)->CreateSetNameAction(u"Beach")); // no redo of it
        };

        // Groups are chosen before anything is placed, because a source whose sound is in use
        // keeps its groups. Each source can be drawn more than once.
        for (int i = 0; i < 3; ++i) editBoth("other groups", group);
        for (int i = 0; i < 6; ++i) editBoth("place", place);
        // Of twelve values, 0 to 4 link to another file, 5 goes to a longer copy and back, 6
        // edits, 7 and 8 travel in the history, 9 reopens, and 10 and 11 link back and go on from
        // there. A 5 with the recording falls through to the edit.
        for (unsigned step = 0; step < 12; ++step) {
            const unsigned what = pick(12);
            const auto source = static_cast<int>(pick(4));
            if (pick(4) == 0) tryGroups(source);
            if (what < 5) {
                linkToAnother(source);
            } else if (what == 5 &&
                       source != FilmProject::kRecording) { // cut on with a longer copy, and come back to it
                const bool isScene = source == FilmProject::kScene;
                // These copies hold everything that the first files have. The camera's begins at
                // 900 to 990 and lasts 250 s, so it covers 1000 to 1100; the recorder's begins at
                // 400 to 490 and covers 500 to 600. No clip has to give up a part here, and a
                // later difference comes from the links in between.
                const auto copy = makeFile(900 + 10 * pick(10), 250, isScene ? ChannelTypes{kMono} : streams, true),
                           recorder = makeFile(400 + 10 * pick(10), 250, {kMono}, false);
                const std::vector<IMediaRef> media =
                    isScene ? std::vector{Open(copy)[0], Open(recorder)[0]} : Open(copy);
                link(source, copy, media);
                const std::string cut = linked.Describe();
                for (unsigned count = pick(4); count > 0; --count) linkToAnother(source);
                // The copy is known by now, so the clips must find the places that they had in it
                // even without timecode. Up to three other files have come in between.
                Link(linked.Get(source), media, /*inAlignByTimecode=*/false);
                EXPECT_EQ(linked.Describe(), cut) << "CORVEL_SEED=" << seed << '\n' << story;
            } else if (what < 7) {
                editBoth("edit", edit);
            } else if (what < 9) {
                editBoth("undo or redo", travel);
                if (pick(4) == 0) editBoth("other boundaries and back", tryBoundaries);
            } else if (what == 9) {
                story += "reopen\n";
                for (FilmProject* const project : {&linked, &other}) {
                    const std::string text = project->Save();
                    // The seed chooses the loader, so a series uses one of the two throughout, and
                    // both are used over several seeds. What is remembered about former files has
                    // to be in the document, or the next link back would fail.
                    project->Open(seed % 2 ? LoadFast<IProject>(text) : LoadGenerally<IProject>(text));
                }
            } else {
                linkBack();
                // New boundaries, groups, gains and clips are made only now, while the linked
                // project has its first files. In a copy the same numbers could mean another
                // second or another stream, and the projects would differ without any error in a
                // link.
                if (pick(3) == 0) editBoth("other boundaries", setBoundaries);
                editBoth("other groups", group);
                if (pick(2)) editBoth("gain", setGain);
                editBoth("place", place);
            }
        }
        linkBack();
        // The whole history is taken back in the first files. Steps that were made while a copy
        // was linked are undone in another file than they were made in, and must leave what they
        // leave in the project without links. One condition is enough for both, as the histories
        // are equally long.
        while (linked.GetExecutor()->CanUndo() && !HasFailure()) {
            for (const FilmProject* const project : {&linked, &other}) project->GetExecutor()->Undo(1);
            EXPECT_EQ(describe(linked), describe(other)) << "CORVEL_SEED=" << seed << '\n' << story << "undo";
        }
    }
}

// Each clip goes on with what it plays of the tape, whichever copy it was placed and trimmed with.
TEST_F(LinkSeriesTest, AClipKeepsItsStreamAndItsTimecodesInEachCopy)
{
    struct Placed {
        // The clip is watched by what it should play: a stream number, or kPictures, and its start
        // and end as timecodes of the tape. The last pair is the present one. The first is from
        // the placement, which isn't undone here, so the list doesn't become empty.
        ClipRef mClip;
        UInt32 mStream;
        std::vector<std::pair<double, double>> mTimecodes; // after each of its edits
    };
    constexpr UInt32 kPictures = 99;
    constexpr std::size_t kNone = 999;
    // Three hundred short series of twelve steps each. kNone can't be mistaken for a clip, as a
    // series places twelve at most.
    for (unsigned seed = 1; seed <= 300 && !HasFailure(); ++seed) {
        std::mt19937_64 dice(seed);
        const auto pick = [&](std::size_t inCount) { return static_cast<unsigned>(dice() % inCount); };
        const auto openCopy = [&] {
            const ChannelTypes audio(pick(4), kMono);
            // A copy starts at 980 to 999 and ends at 1070 to 1089. The clips below lie between
            // 1000 and 1059, so each copy has the whole time that they play, and just a missing
            // stream can make one wait.
            const double start = 980 + pick(20);
            std::vector<IMediaRef> media =
                Open(MakeFileFrom(start, 1070 + pick(20) - start, audio, audio.empty() || pick(5)));
            if (media.size() > 1 && pick(4) == 0)
                media.erase(media.begin() + pick(media.size())); // the host leaves it out
            return media;
        };
        const MasterClipRef masterClip(
            MasterClipFactory::CreateMasterClip(openCopy(), qelmediatypes::kTimeDisplay_25Timecode));
        mProject.mRoot->AddChild(masterClip);
        // The part begins 30 s into a first file that may start anywhere from 980 to 999. Its
        // timecode is noted and must be the same after each link: from 985 it is 1015, which is 35
        // s into a copy from 980.
        const MasterClipRef part(
            masterClip->CreateRangeCopy(Seconds(30), Seconds(50), /*inTakeVideo=*/true, /*inTakeAudio=*/true));
        const auto getStartOfPart = [&] {
            return IMediaContentRef(part->GetContent(kMediaType_Any, 0))->GetSourceStart();
        };
        const TickTime startOfPart = getStartOfPart();
        std::vector<Placed> clips;
        std::vector<std::size_t> edits; // the clip of each that can be undone
        const auto gainStream = [&] {
            const UInt32 count = masterClip->GetClipCount(kMediaType_Audio);
            const IMediaRef media = GetPlayedMedia(masterClip->GetContent(kMediaType_Audio, 0)),
                            last = GetPlayedMedia(masterClip->GetContent(kMediaType_Audio, count - 1));
            // Without sound both contents are null, and the first half of the condition returns
            // before last is used. If clips play streams 0 and 2, count is 2 but the last number
            // is 2 and not 1, so one has been left out and a new stream wouldn't be the next
            // number.
            if (!media || last->GetStreamNumber() != count - 1) return; // the host has left one out
            const auto file = MakeFileFrom(media->GetStart().ToSeconds(), media->GetDuration().ToSeconds(),
                                           ChannelTypes(count + 1, kMono), media->HasStream(kMediaType_Video));
            // The same file is described again with one more mono stream. This is an action,
            // unlike a link, so it enters the history and is noted as kNone, a step that changes
            // no clip's times.
            mProject.Execute(media->CreateSetMediaInfoAction(file, {}));
            edits.push_back(kNone);
        };
        for (int step = 0; step < 12; ++step) {
            // 0 links, 1 trims, 2 undoes and 5 adds a stream; 3 and 4 place a clip. A 1 without
            // clips and a 2 without edits place one too.
            const unsigned what = pick(6);
            if (what == 0) {
                Link(masterClip, openCopy());
                Link(part, openCopy());
                EXPECT_EQ(getStartOfPart(), startOfPart) << "seed " << seed << ", step " << step;
            } else if (what == 1 && !clips.empty()) {
                edits.push_back(pick(clips.size()));
                Placed& placed = clips[edits.back()];
                // The out point is where playing ends. Forwards that is the later timecode, so
                // 1010 to 1030 becomes 1010 to 1029. Backwards it is the earlier one, and the same
                // clip becomes 1011 to 1030. Twelve steps can't use up its 20 s.
                mProject.Execute(placed.mClip->CreateSetOutPointAction(placed.mClip->GetOutPoint() - Seconds(1)));
                const auto [start, end] = placed.mTimecodes.back();
                const bool isBackwards = placed.mClip->GetPlayBackwards();
                placed.mTimecodes.emplace_back(start + isBackwards, end - !isBackwards);
            } else if (what == 2 && !edits.empty()) {
                mProject.Undo();
                // The undo belongs to the latest entry of edits. Its clip may have been linked
                // since, but it must return to the timecodes that it had before the trim, not to
                // the seconds in the former file.
                if (edits.back() != kNone) clips[edits.back()].mTimecodes.pop_back();
                edits.pop_back();
            } else if (what == 5) {
                gainStream();
            } else {
                const UInt32 index = pick(masterClip->GetClipCount(kMediaType_Any));
                const IClipRef source = masterClip->GetClip(kMediaType_Any, index);
                const IMediaRef media = GetPlayedMedia(source->GetContent());
                const bool isVideo = source->GetMediaType() == kMediaType_Video;
                // Over all media types the clips of pictures come first, so their count is
                // subtracted to get the number of an audio clip. With one of pictures, index 2 is
                // audio clip 1.
                const ClipRef clip = Place<Clip>(
                    isVideo ? masterClip->CreateVideoChildClip(0)
                            : masterClip->CreateAudioChildClip(index - masterClip->GetClipCount(kMediaType_Video),
                                                               qelmediatypes::kFrameRate_Audio48000));
                // The place is chosen as a timecode and turned into seconds of the present file:
                // 1010 is 25 s in one from 985. One in three clips plays backwards.
                const double start = 1000 + pick(40);
                clip->SetRange(
                    {Seconds(start) - media->GetStart(), Seconds(start + 20) - media->GetStart(), pick(3) == 0});
                clips.push_back({clip, isVideo ? kPictures : media->GetStreamNumber(), {{start, start + 20}}});
            }
            for (const Placed& placed : clips) {
                const Guid mediaType = placed.mClip->GetMediaType();
                const IContentRef content = placed.mClip->GetContent();
                const IMediaRef media = GetPlayedMedia(content);
                // After each step the clip must wait exactly when the master clip has no content
                // for its stream. For pictures one with pictures is enough. Played by another
                // stream would be as wrong as silent, so the number is compared as well.
                bool isThere = false;
                for (UInt32 index = 0; const IContentRef own = masterClip->GetContent(mediaType, index); ++index)
                    isThere |= placed.mStream == kPictures || GetPlayedMedia(own)->GetStreamNumber() == placed.mStream;
                EXPECT_EQ(!IContentPrivateRef(content)->IsWaiting(), isThere) << "seed " << seed << ", step " << step;
                if (!isThere) continue;
                EXPECT_TRUE(placed.mStream == kPictures || media->GetStreamNumber() == placed.mStream)
                    << "seed " << seed;
                const auto [start, end] = placed.mClip->GetPlayedContent();
                EXPECT_EQ(std::pair((media->GetStart() + start).ToSeconds(), (media->GetStart() + end).ToSeconds()),
                          placed.mTimecodes.back())
                    << "seed " << seed << ", step " << step;
            }
        }
    }
}

// The files each have one stream, so the clip can't go by its number in the file. The second
// stream goes to the second file in the list, and back again.
TEST_F(LinkSeriesTest, FilesOfOneStreamEachPlayForTheStreamsOfOneFile)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono});
    const AudioClipRef second = PlaceAudio(masterClip, 1);
    Link(masterClip, {OpenNamed(u"/films/left.wav", 0, 100), OpenNamed(u"/films/right.wav", 0, 100)});
    EXPECT_EQ(GetChannels(masterClip, second), "10");
    Link(masterClip, Open(MakeFile(100, {kMono, kMono})));
    EXPECT_EQ(GetChannels(masterClip, second), "10");
}

// The clips are cut with streams 0 and 1 of one file, and must go to the first and the second
// recorder, whose clock is another one. With wasSilent the recorders have been missing before the
// copy comes, so it is linked after a file without sound.
TEST_F(LinkSeriesTest, SoundThatWasCutWithACopyOfOneFileIsInTheFilesOfItsRecorders)
{
    const auto silent = MakeFileFrom(1000, 100, {}), copy = MakeFileFrom(1000, 100, {kMono, kMono});
    copy->mFilePath = u"/films/copy.mov";
    std::vector<IMediaRef> film = Open(silent);
    for (const char16_t* const path : {u"/films/first.wav", u"/films/second.wav"}) {
        const auto recorder = MakeFileFrom(500, 100, {kMono}, /*inHasVideo=*/false);
        recorder->mFilePath = path;
        film.push_back(Open(recorder)[0]);
    }
    for (const bool wasSilent : {false, true}) {
        const MasterClipRef masterClip = Import(film);
        if (wasSilent) Link(masterClip, Open(silent));
        Link(masterClip, Open(copy));
        const AudioClipRef clips[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1)};
        for (const std::vector<IMediaRef>& media : {film, Open(copy), film}) {
            Link(masterClip, media);
            EXPECT_EQ(GetChannels(masterClip, clips[0]), "00") << wasSilent;
            EXPECT_EQ(GetChannels(masterClip, clips[1]), "10") << wasSilent;
        }
    }
}

// The recorders have the same start and length as the camera. While they come without it the first
// of them is the first file in the list, where the camera was, and it must not be taken for the
// camera when that returns.
TEST_F(LinkSeriesTest, RecordersInStepWithEachOtherKeepTheirSoundOnceTheirCameraComesBack)
{
    const IMediaRef camera = Open(MakeFileFrom(1000, 100, {}))[0];
    std::vector<IMediaRef> recorders;
    for (const char16_t* const path : {u"/films/first.wav", u"/films/second.wav"}) {
        const auto recorder = MakeFileFrom(1000, 100, {kMono}, /*inHasVideo=*/false);
        recorder->mFilePath = path;
        recorders.push_back(Open(recorder)[0]);
    }
    const std::vector<IMediaRef> film{camera, recorders[0], recorders[1]};
    const MasterClipRef masterClip = Import(film);
    const AudioClipRef clips[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1)};
    for (const std::vector<IMediaRef>& media : {recorders, film}) Link(masterClip, media);
    EXPECT_EQ(GetChannels(masterClip, clips[0]), "00");
    EXPECT_EQ(GetChannels(masterClip, clips[1]), "10");
}

// One that comes alone in an unknown file may be taken for the other, but only until both come.
TEST_F(LinkSeriesTest, TwoRecordersKeepTheirSoundWheneverBothCome)
{
    const auto open = [](const std::string& inPath, double inEarlier) {
        // The first file is the camera's, as the list is still empty then, and has pictures but no
        // sound. With inEarlier 10 the starts are 990, 490 and 590 and the length is 120 s, so a
        // copy has ten seconds more at either end.
        std::vector<IMediaRef> media;
        for (const double start : {1000, 500, 600}) {
            const bool isCamera = media.empty();
            const auto file = MakeFileFrom(start - inEarlier, 100 + 2 * inEarlier,
                                           isCamera ? ChannelTypes() : ChannelTypes{kMono}, isCamera);
            file->mFilePath = Ulvo::MakeString(inPath + std::to_string(media.size()));
            media.push_back(Open(file)[0]);
        }
        return media;
    };
    const std::vector<IMediaRef> film = open("/films/take", 0), longer = open("/films/longer", 10);
    using Links = std::vector<std::vector<IMediaRef>>;
    // The first series begins with the second recorder alone, which may be played by the wrong
    // clip for a while. Both series also have the recorders in exchanged order.
    for (const Links& links : {Links{{longer[2]}, longer, film, {film[0], film[2], film[1]}, longer},
                               Links{longer, {longer[0], longer[2], longer[1]}}}) {
        for (const bool isAligned : {false, true}) {
            const MasterClipRef masterClip = Import(film);
            const AudioClipRef clips[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1)};
            for (const std::vector<IMediaRef>& media : links) {
                Link(masterClip, media, isAligned);
                if (media.size() < film.size()) continue;
                // The expected file goes by recorder and not by position in the list: clip 0 must
                // play the one from 500 even where the one from 600 comes before it.
                for (const int index : {0, 1})
                    EXPECT_EQ(GetPlayedMedia(clips[index]->GetSecondaryContents()[0]->GetContent()),
                              (media[0] == film[0] ? film : longer)[1 + index]);
            }
        }
    }
}

// Recorders that were started together have files of the same start and length, and so may a copy of the camera's.
TEST_F(LinkSeriesTest, SoundIsInTheFileThatHasItsName)
{
    // The two recorders agree in start and length, so here the name is what tells them apart. In
    // the copies their lengths differ, and the folder differs from that of the film.
    const std::vector<IMediaRef> film{OpenNamed(u"/films/beach.mov", 1000, 100),
                                      OpenNamed(u"/films/first.wav", 500, 100),
                                      OpenNamed(u"/films/second.wav", 500, 100)},
        copy{OpenNamed(u"/copies/beach.mov", 990, 120), OpenNamed(u"/copies/first.wav", 490, 120),
             OpenNamed(u"/copies/second.wav", 490, 130)};
    // The series are an exchanged order, a new file between the known ones, a copy that lacks the
    // first recorder before the full one, and files without timecode that come for one device at a
    // time, mixed with a known one.
    const std::vector<std::vector<IMediaRef>> series[] = {
        {{film[0], film[2], film[1]}},
        {{film[0], OpenNamed(u"/films/new.wav", 500, 100), film[1], film[2]}},
        {{copy[0], copy[2]}, copy},
        {{film[0], OpenNamed(u"/copies/first.wav", 0, 90)}, {OpenNamed(u"/copies/beach.mov", 0, 90), film[1]}}};
    const auto getName = [](const IMediaRef& inMedia) {
        return inMedia ? Ulvo::MakeStdString(Ulvo::PathUtils::GetFullFilePart(inMedia->GetFilePath())) : "silence";
    };
    for (const auto& links : series) {
        for (const bool isAligned : {false, true}) {
            const MasterClipRef masterClip = Import(film);
            const AudioClipRef clips[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1),
                                          PlaceAudio(masterClip, 2)};
            for (const std::vector<IMediaRef>& media : links) {
                Link(masterClip, media, isAligned);
                for (std::size_t index = 0; index < film.size(); ++index) {
                    const std::string name = getName(film[index]);
                    // A clip should play the file of its name if the list has one, and be silent
                    // if not. It must not take over a file with another name, though that may fit
                    // by its timecode.
                    const bool isThere = std::ranges::find(media, name, getName) != media.end();
                    EXPECT_EQ(getName(GetPlayedMedia(clips[index]->GetSecondaryContents()[0]->GetContent())),
                              isThere ? name : "silence");
                }
            }
        }
    }

    // The gain belongs to the first recorder, audio clip 1. After the copy, a document and a link
    // in exchanged order, that recorder is audio clip 2, so the gain is expected in the third
    // place.
    const MasterClipRef masterClip = Import(film);
    mProject.Execute(IAudioClipRef(masterClip->GetClip(kMediaType_Audio, 1))->CreateSetGainAction(0.5f));
    Link(masterClip, copy);
    const std::string text = Save(masterClip);
    for (const MasterClipRef& opened : {LoadFast<MasterClip>(text), LoadGenerally<MasterClip>(text)}) {
        Complete(opened);
        Link(opened, series[0][0]);
        EXPECT_EQ(GetGains(opened), "1 1 0.5 ");
    }
}

// Cards may have files of one name, and copies other ones.
TEST_F(LinkSeriesTest, AMisleadingNameExchangesNoRecorders)
{
    const auto open = [](const std::vector<UTF16String>& inPaths, const std::vector<double>& inStarts,
                         double inSeconds) {
        std::vector<IMediaRef> media;
        for (const UTF16String& path : inPaths)
            media.push_back(OpenNamed(path, inStarts[media.size()], inSeconds,
                                      media.empty() ? ChannelTypes() : ChannelTypes{kMono}));
        return media;
    };
    // First the recorders are renamed in the copies and share the camera's start, so that order
    // remains. Then both have one name in different folders. At last the second card's file has
    // the name that the first recorder had in the film, and its timecode shows whose it is.
    struct {
        std::vector<IMediaRef> mFilm, mCopy;
    } const cases[] = {
        {open({u"/films/beach.mov", u"/films/first.wav", u"/films/second.wav"}, {1000, 1000, 1000}, 100),
         open({u"/copies/beach.mov", u"/copies/first_small.wav", u"/copies/second_small.wav"}, {990, 990, 990}, 120)},
        {open({u"/films/beach.mov", u"/films/a/sound.wav", u"/films/b/sound.wav"}, {1000, 500, 600}, 100),
         open({u"/copies/beach.mov", u"/copies/a/sound.wav", u"/copies/b/sound.wav"}, {990, 490, 590}, 120)},
        {open({u"/films/beach.mov", u"/films/sound.wav", u"/films/sound_2.wav"}, {1000, 500, 600}, 100),
         open({u"/cards/beach.mov", u"/cards/a/sound.wav", u"/cards/b/sound.wav"}, {1000, 500, 600}, 100)}};
    for (const auto& [film, copy] : cases) {
        const MasterClipRef masterClip = Import(film);
        const AudioClipRef clips[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1)};
        // The second recorder comes without the first and may be taken for it. The full list must
        // set that right.
        Link(masterClip, {copy[0], copy[2]});
        Link(masterClip, copy);
        for (const int index : {0, 1})
            EXPECT_EQ(GetPlayedMedia(clips[index]->GetSecondaryContents()[0]->GetContent()), copy[1 + index]);
    }
}

TEST_F(LinkSeriesTest, ALinkWithoutMemoryIsMadeWhollyOrNotAtAll)
{
    const MasterClipRef masterClip = Import(MakeFileFrom(1000, 100, {kMono, kMono}));
    const AudioClipRef sound = PlaceAudio(masterClip, 1);
    const ClipRef clips[] = {Place<Clip>(masterClip->CreateVideoChildClip(0)), sound};
    // The clip of the pictures is trimmed and gets a curve with picture 22 at second 25, and the
    // sound gets a second channel from another film. A link has to change ranges, curves and
    // offsets together, which gives it many points at which it can fail.
    for (const ClipRef& clip : clips) clip->SetRange({Seconds(20), Seconds(30)});
    const IComponentParamEditorRef curve(clips[0]->GetTimeRemapping()->GetSpeedParam());
    mProject.Execute(curve->CreateAddKeyframeAction(ZB::Keyframe<double>(Seconds(25), 22.0)));
    sound->SetAudioChannelType(kStereo);
    sound->ReplaceSecondaryContent(ImportFilm()->GetContent(kMediaType_Audio, 0), 0, 1);
    // The saved document is a part of this, so a change that isn't heard or seen counts as well.
    const auto describe = [&] {
        return Describe(masterClip, clips[0]) + "\n" + Describe(masterClip, sound) + "\n" + Save(masterClip);
    };
    const std::string played = Describe(masterClip, clips[0]);
    for (const Shortage shortage : {Shortage::kOnce, Shortage::kLasting}) {
        for (const auto& file : {MakeFileFrom(990, 150, {kMono}), MakeStill(), MakeFileFrom(1010, 60, {kStereo}, false),
                                 MakeFileFrom(1000, 100, {kMono, kMono})}) {
            const std::vector<IMediaRef> media = Open(file);
            const std::string before = describe();
            std::string present = before;
            // The link is tried with allocation 0 failing, then 1 and so on, until it has changed
            // something. Once the number is greater than the allocations that a link makes, it
            // succeeds, and the loop ends. Each file in the list must therefore differ from the
            // one before it, or this would not end.
            for (std::size_t number = 0; present == before; ++number) {
                bool hasThrown = false;
                {
                    // The failure is in force in this block alone. describe needs memory too and
                    // must run after it.
                    const FailingAllocation failure(number, shortage);
                    try {
                        Link(masterClip, media);
                    } catch (const std::bad_alloc&) {
                        hasThrown = true;
                    }
                }
                // When one allocation fails and the exception comes out, nothing may have changed.
                // If memory stays short, the link may have been made although the exception came
                // out, but then it must be whole.
                present = describe();
                // While there is no memory at all, nobody hears of a link either.
                const bool mayBeMade = !hasThrown || shortage == Shortage::kLasting;
                ASSERT_TRUE(mayBeMade || present == before) << "allocation " << number;
            }
            // The same link with enough memory must find nothing left to do. The list of former
            // files is cut out of both texts first, as it may rightly differ. In the expression
            // [^]* also matches line breaks.
            Link(masterClip, media);
            const std::regex formerFiles("<FilmFiles[^]*</FilmFiles>"); // have the present one from now on
            EXPECT_EQ(std::regex_replace(describe(), formerFiles, ""), std::regex_replace(present, formerFiles, ""))
                << "It was made in part.";
        }
        // The last file is like the first, so the pictures must play what they did before these
        // links, in spite of the still and the shorter file.
        EXPECT_EQ(Describe(masterClip, clips[0]), played);
    }
}

// The sound is stream 1 and the copy has one stream, so the clip waits when it is saved. The
// opened document must know which stream it waits for. In the variant for older documents its
// channel is replaced by an empty one after the link. The copy starts at 1010, so the clip lies 10
// s into it and must be at 20 again in the film.
TEST_F(LinkSeriesTest, ADocumentKnowsWhatWaitsForItsStream)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono});
    for (const bool isOfOlderVersion : {false, true}) {
        SCOPED_TRACE(isOfOlderVersion);
        const MasterClipRef masterClip = Import(film);
        const IChildClipRef childClip =
            isOfOlderVersion ? IChildClipRef(ChildClip::Create(masterClip->GetClip(kMediaType_Audio, 1)->CreateCopy(),
                                                               u"Talk", masterClip))
                             : masterClip->CreateAudioChildClip(1, qelmediatypes::kFrameRate_Audio48000);
        const AudioClipRef clip = Place<AudioClip>(childClip);
        clip->SetRange({Seconds(20), Seconds(30)});
        Link(masterClip, Open(MakeFileFrom(1010, 90, {kMono})));
        if (isOfOlderVersion) clip->SetSecondaryContents({MakeObject<SecondaryContent>()});
        const std::string text = Save(childClip);
        for (const ChildClipRef& opened : {LoadFast<ChildClip>(text), LoadGenerally<ChildClip>(text)}) {
            Complete(opened);
            const MasterClipRef openedMasterClip(opened->GetMasterClip());
            const AudioClipRef openedClip(opened->GetClip());
            EXPECT_EQ(GetChannels(openedMasterClip, openedClip), "--");
            Link(openedMasterClip, Open(film));
            EXPECT_EQ(GetChannels(openedMasterClip, openedClip), "10");
            EXPECT_EQ(openedClip->GetRange().mStart, Seconds(20));
        }
    }
}

// The copy is mono, so the second channel has gone, and an empty one is put in its place. The
// document is opened as it is, where the channel counts as silenced and stays so, and without the
// stored index, where it comes back as channel 1 of clip 0, "01".
TEST_F(LinkSeriesTest, AChannelThatAnOlderVersionLostComesBackWithItsFile)
{
    const auto film = MakeFileFrom(1000, 100, {kStereo});
    const MasterClipRef masterClip = Import(film);
    const IChildClipRef childClip = masterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
    const AudioClipRef clip = Place<AudioClip>(childClip);
    Link(masterClip, Open(MakeFileFrom(1000, 100, {kMono})));
    clip->SetSecondaryContents({clip->GetSecondaryContents()[0], MakeObject<SecondaryContent>()});
    const std::string text = Save(childClip);
    const std::regex silence("<ChannelIndex>4294967295</ChannelIndex>"); // was not stored
    for (const auto& [document, channels] :
         {std::pair(text, "00 --"), {std::regex_replace(text, silence, ""), "00 01"}}) {
        for (const ChildClipRef& opened : {LoadFast<ChildClip>(document), LoadGenerally<ChildClip>(document)}) {
            Complete(opened);
            const MasterClipRef openedMasterClip(opened->GetMasterClip());
            Link(openedMasterClip, Open(film));
            EXPECT_EQ(GetChannels(openedMasterClip, AudioClipRef(opened->GetClip())), channels);
        }
    }
}

// Both files are called beach, and the copy has no sound, so the recorder waits. The document
// holds the recorder's clip but none for the camera's sound. After the link it must be audio clip
// 1, not the camera's sound, which is audio clip 0.
TEST_F(LinkSeriesTest, ADocumentTellsARecorderFromItsCameraThoughNobodyPlaysThat)
{
    const std::vector<IMediaRef> film{OpenNamed(u"/films/beach.mov", 1000, 100),
                                      OpenNamed(u"/films/beach.wav", 500, 100)};
    const MasterClipRef masterClip = Import(film);
    const IChildClipRef recorder = masterClip->CreateAudioChildClip(1, qelmediatypes::kFrameRate_Audio48000);
    Place<Clip>(recorder);
    Link(masterClip, Open(MakeFileFrom(1000, 100, {})));
    const std::string text = Save(recorder);
    for (const ChildClipRef& opened : {LoadFast<ChildClip>(text), LoadGenerally<ChildClip>(text)}) {
        Complete(opened);
        const MasterClipRef openedMasterClip(opened->GetMasterClip());
        Link(openedMasterClip, film);
        EXPECT_EQ(GetChannels(openedMasterClip, AudioClipRef(opened->GetClip())), "10");
    }
}

// The clip plays the second microphone. A file with one stream has the first, so the clip goes on
// waiting rather than playing it. This is checked with the clip itself and with documents from
// both loaders.
TEST_F(LinkSeriesTest, AMicrophoneThatWaitsPlaysNoOtherOne)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono});
    const MasterClipRef masterClip = Import(film);
    const IChildClipRef childClip = masterClip->CreateAudioChildClip(1, qelmediatypes::kFrameRate_Audio48000);
    Place<Clip>(childClip);
    Link(masterClip, Open(MakeFileFrom(1000, 100, {})));
    const std::string text = Save(childClip);
    for (const ChildClipRef& opened :
         {ChildClipRef(childClip), LoadFast<ChildClip>(text), LoadGenerally<ChildClip>(text)}) {
        // The clip that is still alive needs no completion, unlike those that were loaded.
        if (opened != ChildClipRef(childClip)) Complete(opened);
        const MasterClipRef openedMasterClip(opened->GetMasterClip());
        Link(openedMasterClip, Open(MakeFileFrom(1000, 100, {kMono})));
        EXPECT_EQ(GetChannels(openedMasterClip, AudioClipRef(opened->GetClip())), "--");
        Link(openedMasterClip, Open(film));
        EXPECT_EQ(GetChannels(openedMasterClip, AudioClipRef(opened->GetClip())), "10");
    }
}

// The master clip begins with stream 1 of two and is then linked to a file with a single stream,
// which is what the clip is placed with. When the file with two comes again the clip must keep the
// first stream, though the master clip began with the other one.
TEST_F(LinkSeriesTest, AClipPlaysTheStreamThatWasThereWhenItWasPlaced)
{
    const auto two = MakeFileFrom(1000, 100, {kMono, kMono}), film = MakeFileFrom(1000, 100, {kMono});
    const MasterClipRef masterClip( // the host leaves the first one out
        MasterClipFactory::CreateMasterClip({Open(two)[1]}, qelmediatypes::kTimeDisplay_None));
    mProject.mRoot->AddChild(masterClip);
    Link(masterClip, Open(film));
    const AudioClipRef clip = PlaceAudio(masterClip);
    for (const auto& file : {two, film}) {
        Link(masterClip, Open(file));
        EXPECT_EQ(GetChannels(masterClip, clip), "00");
    }
}

// The first two clips have a content that no master clip has, as in a document where the stream
// was lost, so they must wait for stream 1 of the copy. The third shares its content with the
// film, which still plays it, so that content must not be made to wait; its emptied channel stays
// silent.
TEST_F(LinkSeriesTest, OnlyWhatNobodyPlaysWaitsForItsStreamInAnOlderDocument)
{
    const MasterClipRef copy = ImportFilm({kMono}), film = ImportFilm({kMono, kMono});
    const IContentRef heard = film->GetContent(kMediaType_Audio, 1);
    const IClipRef lost = film->GetClip(kMediaType_Audio, 1)->CreateCopy();
    std::vector<ChildClipRef> childClips;
    std::vector<AudioClipRef> clips;
    for (const IClipRef& clip :
         {lost, IClipPrivateRef(lost)->CreateCopySharingContent(false),
          IClipPrivateRef(film->GetClip(kMediaType_Audio, 1))->CreateCopySharingContent(false)}) {
        childClips.push_back(ChildClip::Create(clip, u"Talk", copy));
        clips.push_back(Place<AudioClip>(childClips.back()));
        clips.back()->SetSecondaryContents({MakeObject<SecondaryContent>()});
    }
    for (const ChildClipRef& childClip : childClips) Complete(childClip);
    EXPECT_FALSE(IContentPrivateRef(heard)->IsWaiting());
    EXPECT_EQ(GetChannels(film, clips[2]), "--");
    Link(copy, Open(MakeFile(100, {kMono, kMono})));
    EXPECT_EQ(GetChannels(copy, clips[0]), "10");
    EXPECT_EQ(GetChannels(copy, clips[1]), "10");
}

TEST_F(LinkSeriesTest, SoundThatAHostHasLeftOutFollowsTheNextFileWithIt)
{
    const auto film = MakeFileFrom(1000, 100, {kMono}), longer = MakeFileFrom(990, 120, {kMono});
    for (const bool isSilenced : {false, true}) {
        SCOPED_TRACE(isSilenced);
        const MasterClipRef masterClip = Import(film);
        const IChildClipRef childClip = masterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
        const AudioClipRef clip = Place<AudioClip>(childClip);
        if (isSilenced) clip->SetSecondaryContents({MakeObject<SecondaryContent>()});
        masterClip->UpdateClips({{masterClip->GetClip(kMediaType_Video, 0), UlvoUnknownRef(Open(film)[0])}}, {},
                                Seconds(100), /*inKeepVideo=*/true, /*inKeepAudio=*/false);
        const std::string text = Save(childClip);
        for (const ChildClipRef& opened :
             {ChildClipRef(childClip), LoadFast<ChildClip>(text), LoadGenerally<ChildClip>(text)}) {
            if (opened != ChildClipRef(childClip)) Complete(opened);
            const MasterClipRef openedMasterClip(opened->GetMasterClip());
            const AudioClipRef openedClip(opened->GetClip());
            EXPECT_EQ(GetChannels(openedMasterClip, openedClip), isSilenced ? "--" : "??");
            Link(openedMasterClip, Open(longer));
            EXPECT_EQ(GetChannels(openedMasterClip, openedClip), isSilenced ? "--" : "00");
        }
    }
}

// After the host has dropped all sound, the recorder must be found again as audio clip 1. Its gain
// shows this even when no clip is placed: it would be "0.5 1 " if the two were exchanged.
TEST_F(LinkSeriesTest, ARecorderIsNotTakenForItsCameraAfterAHostHasLeftOutAllSound)
{
    const std::vector<IMediaRef> film{OpenNamed(u"/films/beach.mov", 1000, 100),
                                      OpenNamed(u"/films/beach.wav", 500, 100)};
    for (const bool isPlaced : {true, false}) {
        const MasterClipRef masterClip = Import(film);
        mProject.Execute(IAudioClipRef(masterClip->GetClip(kMediaType_Audio, 1))->CreateSetGainAction(0.5f));
        AudioClipRef clip;
        if (isPlaced) {
            clip = Place<AudioClip>(masterClip->CreateAudioChildClip(1, qelmediatypes::kFrameRate_Audio48000));
            clip->SetRange({Seconds(20), Seconds(30)});
        }
        masterClip->UpdateClips({{masterClip->GetClip(kMediaType_Video, 0), UlvoUnknownRef(film[0])}}, {}, Seconds(100),
                                /*inKeepVideo=*/true, /*inKeepAudio=*/false);
        Link(masterClip, film);
        EXPECT_EQ(GetGains(masterClip), "1 0.5 ");
        if (!isPlaced) continue;
        EXPECT_EQ(GetChannels(masterClip, clip), "10");
        EXPECT_EQ(clip->GetRange().mStart, Seconds(20));
    }
}

// With an empty list and nothing kept, the master clip has no clips left. A range copy must still
// be made of it, and a later link must bring back the sound to the clip that was placed.
TEST_F(LinkSeriesTest, AFilmComesBackAfterAHostHasLeftOutAllOfIt)
{
    const auto film = MakeFileFrom(1000, 100, {kMono});
    const MasterClipRef masterClip = Import(film);
    const AudioClipRef clip = PlaceAudio(masterClip);
    masterClip->UpdateClips({}, {}, {}, /*inKeepVideo=*/false, /*inKeepAudio=*/false);
    EXPECT_TRUE(masterClip->CreateRangeCopy(Seconds(10), Seconds(20), /*inTakeVideo=*/true, /*inTakeAudio=*/true));
    Link(masterClip, Open(film));
    EXPECT_EQ(GetChannels(masterClip, clip), "00");
}

// The copy has pictures from 990 and no sound. The waiting sound goes with the pictures, from 20
// to 30 s. A file without timecode leaves it at 30, where the pictures would be, and the film,
// which is known, brings it to 20.
TEST_F(LinkSeriesTest, ADocumentLeavesSoundThatWaitsInStep)
{
    const auto film = MakeFileFrom(1000, 100, {kMono});
    const MasterClipRef masterClip = Import(film);
    const IChildClipRef childClip = masterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
    Place<AudioClip>(childClip)->SetRange({Seconds(20), Seconds(30)});
    Link(masterClip, Open(MakeFileFrom(990, 120, {})));
    const std::string text = Save(childClip);
    for (const ChildClipRef& opened : {LoadFast<ChildClip>(text), LoadGenerally<ChildClip>(text)}) {
        Complete(opened);
        for (const auto& [file, start] : {std::pair(MakeFileFrom(0, 150, {kMono}), 30.0), {film, 20.0}}) {
            Link(MasterClipRef(opened->GetMasterClip()), Open(file), /*inAlignByTimecode=*/false);
            EXPECT_EQ(ClipRef(opened->GetClip())->GetRange().mStart, Seconds(start)); // as the pictures
        }
    }
}

TEST_F(LinkSeriesTest, ClipsLieWhereTheyDidInACopyWithoutTimecodes)
{
    const auto film = MakeFileFrom(1000, 100, {}), copy = MakeFileFrom(0, 100, {}), longer = MakeFileFrom(990, 120, {});
    for (const bool isCopyAligned : {true, false}) {
        const MasterClipRef masterClip = Import(film);
        const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
        clip->SetRange({Seconds(20), Seconds(30)});
        // The copy starts at 0, so timecode 1020 isn't in it, and the clip keeps its 20 s whether
        // the link is by timecode or not. The longer file starts at 990, where the same picture is
        // at 30 s. Just the link to the copy is made without timecode, in the second round.
        for (const auto& [file, start] :
             {std::pair(copy, 20.0), {longer, 30.0}, {copy, 20.0}, {longer, 30.0}, {film, 20.0}}) {
            Link(masterClip, Open(file), /*inAlignByTimecode=*/isCopyAligned || file != copy);
            EXPECT_EQ(clip->GetRange().mStart, Seconds(start));
        }
    }
}

TEST_F(LinkSeriesTest, AFilmComesBackToTheLastPlaceThatItHadInAFile)
{
    const auto film = MakeFileFrom(1000, 100, {}), copy = MakeFileFrom(990, 120, {});
    const MasterClipRef masterClip = Import(film);
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    clip->SetRange({Seconds(20), Seconds(30)});
    // The copy is linked without timecode first and leaves the clip at 20 s, then by timecode,
    // which moves it to 30. When it comes again without timecode the later place counts, so 30 is
    // expected and not 20.
    for (const auto& [file, isAligned, start] :
         {std::tuple(copy, false, 20.0), {copy, true, 30.0}, {film, true, 20.0}, {copy, false, 30.0}}) {
        Link(masterClip, Open(file), isAligned);
        EXPECT_EQ(clip->GetRange().mStart, Seconds(start));
    }
}

// The master clip is copied while the longer file is linked and the clip is at 30 s. The copy must
// know the first file as well: it is linked without timecode, so the clip would stay at 30 if the
// file were new to it.
TEST_F(LinkSeriesTest, AClipThatGoesToACopyOfItsMasterClipComesBackToItsFile)
{
    const MasterClipRef masterClip = Import(MakeFileFrom(1000, 100, {}));
    const IChildClipRef childClip = masterClip->CreateVideoChildClip(0);
    const ClipRef clip = Place<Clip>(childClip);
    clip->SetRange({Seconds(20), Seconds(30)});
    Link(masterClip, Open(MakeFileFrom(990, 120, {})));
    const MasterClipRef copy(masterClip->Clone());
    ASSERT_EQ(childClip->SwitchMasterClip(copy, {}), kResult_Success);
    Link(copy, Open(MakeFileFrom(1000, 100, {})), /*inAlignByTimecode=*/false);
    EXPECT_EQ(clip->GetRange().mStart, Seconds(20));
}

// The host drops the sound after a link to the longer file, which must not make the master clip
// forget the film. The film comes without timecode, and 20 s is right only if it is recognised.
TEST_F(LinkSeriesTest, AFilmThatLosesItsSoundIsStillKnownByItsFormerFile)
{
    const auto film = MakeFileFrom(1000, 100, {kMono}), longer = MakeFileFrom(990, 120, {kMono});
    const MasterClipRef masterClip = Import(film);
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    clip->SetRange({Seconds(20), Seconds(30)});
    Link(masterClip, Open(longer));
    masterClip->UpdateClips({{masterClip->GetClip(kMediaType_Video, 0), UlvoUnknownRef(Open(longer)[0])}}, {},
                            Seconds(120), /*inKeepVideo=*/true, /*inKeepAudio=*/false);
    EXPECT_EQ(clip->GetRange().mStart, Seconds(30));
    Link(masterClip, Open(film), /*inAlignByTimecode=*/false);
    EXPECT_EQ(clip->GetRange().mStart, Seconds(20));
}

// The file of the film grows from 100 to 105 s while it is linked. It must be known later with its
// new length; as a new file it would leave the clip at the 30 s that it had in the longer one.
TEST_F(LinkSeriesTest, AFilmThatHasGrownSinceItWasLinkedIsKnownAgain)
{
    const auto film = MakeFileFrom(1000, 100, {}), longer = MakeFileFrom(990, 120, {});
    const MasterClipRef masterClip = Import(film);
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    clip->SetRange({Seconds(20), Seconds(30)});
    for (const auto& file : {longer, film}) Link(masterClip, Open(file));
    const IMediaRef media = IMediaContentRef(masterClip->GetContent(kMediaType_Video, 0))->GetMedia();
    mProject.Execute(media->CreateSetMediaInfoAction(MakeFileFrom(1000, 105, {}), {}));
    Link(masterClip, Open(longer));
    Link(masterClip, {media}, /*inAlignByTimecode=*/false);
    EXPECT_EQ(clip->GetRange().mStart, Seconds(20));
}

// The clip waits for stream 1. A master clip with one stream can't give it that, so the switch is
// refused and the clip stays where it is. The one with two streams takes it, and 1020 is at 30 s
// in its file from 990.
TEST_F(LinkSeriesTest, AClipThatWaitsGoesToAnotherMasterClipWithItsStream)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono});
    const MasterClipRef masterClip = Import(film), other = Import(MakeFileFrom(990, 110, {kMono, kMono})),
                        otherCopy = Import(MakeFileFrom(990, 110, {kMono}));
    const IChildClipRef sound = masterClip->CreateAudioChildClip(1, qelmediatypes::kFrameRate_Audio48000);
    const AudioClipRef clip = Place<AudioClip>(sound);
    clip->SetRange({Seconds(20), Seconds(30)});
    Link(masterClip, Open(MakeFileFrom(990, 110, {kMono})));
    EXPECT_EQ(sound->SwitchMasterClip(otherCopy, {}), kResult_Unspecified);
    EXPECT_EQ(sound->SwitchMasterClip(other, {}), kResult_Success);
    EXPECT_EQ(GetChannels(other, clip), "10");
    EXPECT_EQ(clip->GetRange().mStart, Seconds(30)); // as the pictures, which have gone to the copy
}

// A stereo group is made of the two mono streams, and the second is missing when the master clip
// is copied. The clip waits with that one channel, moves to the copy and must get it back there.
// The offset is zero again because both channels lie in one file.
TEST_F(LinkSeriesTest, AChannelThatWaitsGoesToACopyOfTheMasterClipWithItsClip)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono});
    const MasterClipRef masterClip = Import(film);
    mProject.Execute(masterClip->CreateSetAudioClipChannelGroupsAction({{{{0, 0}, {1, 0}}, kStereo}}, {}, {}));
    const IChildClipRef sound = masterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
    const AudioClipRef clip = Place<AudioClip>(sound);
    masterClip->PlayChannelGroup(clip, 0);
    Link(masterClip, Open(MakeFileFrom(990, 110, {kMono})));
    const MasterClipRef copy(masterClip->Clone());
    EXPECT_EQ(sound->SwitchMasterClip(copy, {}), kResult_Success);
    Link(copy, Open(film));
    EXPECT_EQ(GetChannels(copy, clip), "00 10");
    EXPECT_EQ(clip->GetSecondaryContents()[1]->GetOffset(), kTime_Zero);
}

TEST_F(LinkSeriesTest, AFilmThatIsPutInPlaceOfAnotherHasItsOwnTimecode)
{
    const MasterClipRef masterClip = Import(MakeFileFrom(1000, 100, {}));
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    clip->SetRange({Seconds(50), Seconds(60)});
    // The file has 1000 to 1020 and the clip plays from 1050, so its trim is remembered beyond
    // what is there. Then another film is put in place without a link, and 50 s now means 5050. In
    // the longer file from 4990 that is at 60 s; the former film's timecodes must not count any
    // more.
    Link(masterClip, Open(MakeFileFrom(1000, 20, {}))); // lacks what the clip plays
    const auto other = MakeFileFrom(5000, 100, {}), longer = MakeFileFrom(4990, 120, {});
    other->mFilePath = longer->mFilePath = u"/films/harbour.mov";
    masterClip->UpdateClips({{masterClip->GetClip(kMediaType_Video, 0), UlvoUnknownRef(Open(other)[0])}}, {},
                            Seconds(100), /*inKeepVideo=*/true, /*inKeepAudio=*/true);
    Link(masterClip, Open(longer));
    EXPECT_EQ(clip->GetRange().mStart, Seconds(60));
}

// The file itself gets a second stream, without a link. It must go to the clip that waits, and the
// gain of 0.5 returns with it. An undo takes the stream away and a redo brings it back, twice, so
// that nothing is used up by the first round.
TEST_F(LinkSeriesTest, AStreamThatTheFileGainsGoesToWhatWaitsForIt)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono});
    const AudioClipRef second = PlaceAudio(masterClip, 1);
    mProject.Execute(IAudioClipRef(masterClip->GetClip(kMediaType_Audio, 1))->CreateSetGainAction(0.5f));
    Link(masterClip, Open(MakeFile(100, {kMono})));
    EXPECT_EQ(GetChannels(masterClip, second), "--");
    const IMediaRef media = IMediaContentRef(masterClip->GetContent(kMediaType_Audio, 0))->GetMedia();
    mProject.Execute(media->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono}), {}));
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(GetChannels(masterClip, second), "10");
        EXPECT_EQ(GetGains(masterClip), "1 0.5 ");
        mProject.Undo();
        EXPECT_EQ(GetChannels(masterClip, second), "--");
        mProject.Redo();
    }
}

// Links aren't part of the history, so that goes back and forth beside them.
TEST_F(LinkSeriesTest, AStreamThatAFileGainsIsUndoneAndRedoneBesideLinks)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono}), longer = MakeFileFrom(980, 130, {kMono, kMono}),
               silent = MakeFileFrom(970, 140, {});
    // A story is a number with up to four digits in base 5, read from the lowest one, and each
    // digit is a step. 7 is 12 in base 5, so it links to the film and then to the copy. There are
    // 625 of them. A story ends with its highest digit above 0, so none ends with an undo or redo.
    for (int story = 0; story < 5 * 5 * 5 * 5; ++story) {
        const MasterClipRef masterClip = Import(film);
        const AudioClipRef clip = PlaceAudio(masterClip, 1);
        clip->SetRange({Seconds(20), Seconds(30)});
        const std::vector<IMediaRef> copy = Open(MakeFileFrom(990, 120, {kMono}));
        Link(masterClip, copy);
        mProject.Execute(copy[0]->CreateSetMediaInfoAction(MakeFileFrom(990, 120, {kMono, kMono}), {}));
        bool isUndone = false;
        std::string steps;
        for (int rest = story; rest > 0; rest /= 5) {
            switch (rest % 5) {
            case 0:
                // The history has the one step of the added stream to go back and forth over, and
                // isUndone says which way is next.
                if (isUndone) mProject.Redo();
                else mProject.Undo();
                isUndone = !isUndone;
                break;
            case 1: Link(masterClip, copy); break;
            case 2: Link(masterClip, Open(film)); break;
            case 3: Link(masterClip, Open(longer)); break;
            case 4: Link(masterClip, Open(silent)); break;
            }
            steps += std::to_string(rest % 5);
            const bool isThere = masterClip->GetClipCount(kMediaType_Audio) == 2;
            EXPECT_EQ(GetChannels(masterClip, clip), isThere ? "10" : "--") << steps;
            // The clip was set to 20 s of a film from 1000, so it must be at 1020 whenever its
            // stream is there: 20 s in the film, 40 in the file from 980. Range and offset are
            // added, as a link may divide the place between them.
            const TickTime fileStart = GetPlayedMedia(masterClip->GetContent(kMediaType_Video, 0))->GetStart(),
                           start = clip->GetRange().mStart + clip->GetSecondaryContents()[0]->GetOffset();
            EXPECT_TRUE(!isThere || fileStart + start == Seconds(1020)) << steps;
        }
        Link(masterClip, Open(film));
        EXPECT_EQ(GetChannels(masterClip, clip), "10") << steps;
        EXPECT_EQ(clip->GetRange().mStart, Seconds(20)) << steps;
    }
}

// The second channel belongs to another film. That one is linked after the stream was added to the
// first, and so before its undo. The undo may restore what belongs to the first film, but not the
// offset that the music had at that time, or it would be off after the last links.
TEST_F(LinkSeriesTest, AnUndoneStreamLeavesAnotherFilmWhereItsLinkHasPutIt)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono});
    const MasterClipRef masterClip = Import(film), music = Import(film);
    const AudioClipRef clip = PlaceAudio(masterClip, 1);
    clip->SetAudioChannelType(kStereo);
    clip->ReplaceSecondaryContent(music->GetContent(kMediaType_Audio, 0), 0, 1);
    const std::vector<IMediaRef> copy = Open(MakeFileFrom(990, 120, {kMono}));
    Link(masterClip, copy);
    mProject.Execute(copy[0]->CreateSetMediaInfoAction(MakeFileFrom(990, 120, {kMono, kMono}), {}));
    Link(music, Open(MakeFileFrom(980, 130, {kMono})));
    mProject.Undo();
    for (const MasterClipRef& linked : {masterClip, music}) Link(linked, Open(film));
    EXPECT_EQ(clip->GetSecondaryContents()[1]->GetOffset(), kTime_Zero);
}

// The other film runs from 5000, so its timecodes say nothing about this one, and 20 s in it
// stands for 20 s in the first, 1020. The stream that it gains must be counted in the same way as
// the pictures, so that both are at 30 s in the file from 990.
TEST_F(LinkSeriesTest, AStreamThatAnotherFilmGainsIsInStepWithItsPictures)
{
    const MasterClipRef masterClip = Import(MakeFileFrom(1000, 100, {kMono}));
    Place<Clip>(masterClip->CreateVideoChildClip(0));
    const std::vector<IMediaRef> other = Open(MakeFileFrom(5000, 100, {kMono}));
    Link(masterClip, other); // by mistake
    mProject.Execute(other[0]->CreateSetMediaInfoAction(MakeFileFrom(5000, 100, {kMono, kMono}), {}));
    const ClipRef clips[] = {Place<Clip>(masterClip->CreateVideoChildClip(0)), PlaceAudio(masterClip, 1)};
    for (const ClipRef& clip : clips) clip->SetRange({Seconds(20), Seconds(30)});
    Link(masterClip, Open(MakeFileFrom(990, 120, {kMono, kMono})));
    for (const ClipRef& clip : clips) EXPECT_EQ(clip->GetRange().mStart, Seconds(30));
}

TEST_F(LinkSeriesTest, AClipOfAGainedStreamThatIsRedoneAfterALinkFollowsTheNextOnes)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono}), longer = MakeFileFrom(980, 130, {kMono, kMono}),
               silent = MakeFileFrom(970, 140, {});
    for (const auto& linked : {film, longer, silent}) {
        // The project is used for its executor and tracks, and no second one is needed. Its film
        // has one stream at first.
        const FilmProject project(Import(MakeFileFrom(1000, 100, {kMono})), Import(film), Import(film));
        const MasterClipRef masterClip = project.Get(FilmProject::kFilm);
        const IMediaRef media = GetPlayedMedia(masterClip->GetContent(kMediaType_Audio, 0));
        project.GetExecutor()->Execute(media->CreateSetMediaInfoAction(film, {}));
        project.Place(masterClip->CreateAudioChildClip(1, qelmediatypes::kFrameRate_Audio48000),
                      {Seconds(20), Seconds(30)});
        const AudioClipRef clip(project.GetTrackItems()[0]->GetClip());
        // The two steps are the placement and the added stream. The clip is held by the reference
        // above while it is on no track. The link comes while neither the clip nor its stream is
        // there, and the redo must bring both into the file of that moment, even one without
        // sound.
        project.GetExecutor()->Undo(2);
        Link(masterClip, Open(linked));
        project.GetExecutor()->Redo(2);
        // 1020 is at 40 s in the file from 980 and at 20 s in the film. The longer one comes
        // first, so that the clip has to move after its redo.
        for (const auto& [file, start] : {std::pair(longer, 40.0), {film, 20.0}}) {
            Link(masterClip, Open(file));
            EXPECT_EQ(GetChannels(masterClip, clip), "10");
            EXPECT_EQ(clip->GetRange().mStart, Seconds(start));
        }
    }
}

// A master clip has the pictures of a camera, and what a recorder took beside them.
TEST_F(LinkSeriesTest, ARecorderWithAClockOfItsOwnStaysInStep)
{
    const auto open = [](double inCameraStart, double inRecorderStart) {
        const auto recorder = MakeFileFrom(inRecorderStart, 100, {kMono}, false);
        recorder->mFilePath = u"/films/beach.wav";
        // The camera's copy from 990 has 110 s and that from 1000 has 100. One from 0 is cut to
        // 120. The recorder has 100 s in each case and a path of its own.
        const double seconds = 1100 - inCameraStart; // it always ends there
        return std::vector{Open(MakeFileFrom(inCameraStart, std::min(seconds, 120.0), {kMono}))[0], Open(recorder)[0]};
    };
    const std::vector<IMediaRef> film = open(1000, 500);
    for (const bool isAligned : {false, true}) {
        const MasterClipRef masterClip = Import(film);
        const AudioClipRef clip = PlaceAudio(masterClip, 1);
        clip->SetRange({Seconds(20), Seconds(30)});
        const auto linkTo = [&](const std::vector<IMediaRef>& inMedia) { // answers where the recorder's sound lies then
            // The range follows the pictures, and the offset makes up for the recorder, so only
            // their sum tells where its sound lies in its file.
            Link(masterClip, inMedia, isAligned);
            return (clip->GetRange().mStart + clip->GetSecondaryContents()[0]->GetOffset()).ToSeconds();
        };
        EXPECT_EQ(linkTo(open(1000, 500)), 20);
        EXPECT_EQ(linkTo(open(0, 0)), 20) << "copies without timecodes";
        EXPECT_EQ(linkTo(film), 20);
        EXPECT_EQ(linkTo(open(990, 500)), 20);
        // Without the recorder its clip has nothing to play, and so the answer isn't checked. What
        // matters is where it lies after the next link. The same goes for the recorder's file from
        // 490 below, which is checked through the return to the film.
        linkTo({film[0]});
        EXPECT_EQ(linkTo(open(0, 0)), 20) << "copies without timecodes, after one without the recorder";
        linkTo({film[0]});
        linkTo(open(1000, 490));
        EXPECT_EQ(linkTo(film), 20);
    }
}

TEST_F(LinkSeriesTest, ARecorderStaysInStepThoughItsTrimmedCopyLacksAPart)
{
    const std::vector<IMediaRef> film{OpenNamed(u"/films/beach.mov", 1000, 100),
                                      OpenNamed(u"/films/beach.wav", 500, 100)};
    // The recorder's copy has 520 to 549 and the clip plays 525 to 550, so its last second is
    // missing. The clip must still begin at 5 s, as that of the camera does with 1025 in a file
    // from 1020, and not be moved to fit in.
    const std::vector<IMediaRef> trimmed{OpenNamed(u"/trimmed/beach.mov", 1020, 60),
                                         OpenNamed(u"/trimmed/beach.wav", 520, 29)};
    for (const bool isAlignedAtFirst : {true, false}) {
        const MasterClipRef masterClip = Import(film);
        std::vector<ClipRef> clips; // of the camera and of the recorder
        for (const UInt32 index : {0, 1}) {
            clips.push_back(Place<Clip>(masterClip->CreateAudioChildClip(index, qelmediatypes::kFrameRate_Audio48000)));
            clips.back()->SetRange({Seconds(25), Seconds(50)});
        }
        // The first of the two links may be without timecode, but the one after it is by timecode
        // and decides the place.
        Link(masterClip, trimmed, isAlignedAtFirst);
        Link(masterClip, trimmed);
        for (const ClipRef& clip : clips) EXPECT_EQ(clip->GetRange().mStart, Seconds(5));
    }
}

TEST_F(LinkSeriesTest, AFilmThatWasCutFromCopiesWithoutTimecodesStaysInStep)
{
    const auto open = [](double inCameraStart, double inRecorderStart, double inSeconds) {
        return std::vector{Open(MakeFileFrom(inCameraStart, inSeconds, {kMono}))[0],
                           Open(MakeFileFrom(inRecorderStart, inSeconds, {kMono}, /*inHasVideo=*/false))[0]};
    };
    const std::vector<IMediaRef> film = open(1000, 500, 100), longer = open(990, 490, 120);
    const MasterClipRef masterClip = Import(open(0, 0, 100));
    const AudioClipRef clips[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1)};
    for (const AudioClipRef& clip : clips) clip->SetRange({Seconds(20), Seconds(30)});
    const auto getPlace = [](const AudioClipRef& inClip) {
        return (inClip->GetRange().mStart + inClip->GetSecondaryContents()[0]->GetOffset()).ToSeconds();
    };
    // The clips were cut in files from 0, at 20 s. The film's timecodes are then learnt through
    // the link without timecode, and in the longer files the same sound is at 30. The fourth step
    // has the recorder alone, so the camera's clip isn't checked there.
    for (const auto& [media, isAligned, place] : {std::tuple(film, false, 20.0),
                                                  {film, true, 20.0},
                                                  {longer, true, 30.0},
                                                  {{longer[1]}, true, 30.0},
                                                  {film, true, 20.0}}) {
        Link(masterClip, media, isAligned);
        if (media.size() > 1) {
            EXPECT_EQ(getPlace(clips[0]), place);
        }
        EXPECT_EQ(getPlace(clips[1]), place);
    }
}

// The camera's copy has no sound, so the recorder is the first audio clip of the master clip, and
// its clip reads "00" instead of "10". The camera's clip must wait and not take the recorder's
// sound. With the film all three must be described as before.
TEST_F(LinkSeriesTest, ARecorderIsKnownByItsFileBesideACopyOfItsCameraWithoutSound)
{
    const auto camera = MakeFileFrom(1000, 100, {kMono}), silent = MakeFileFrom(1000, 100, {}),
               recorder = MakeFileFrom(500, 100, {kMono}, /*inHasVideo=*/false);
    recorder->mFilePath = u"/films/beach.wav";
    const std::vector<IMediaRef> film{Open(camera)[0], Open(recorder)[0]};
    for (const bool isAligned : {false, true}) {
        const MasterClipRef masterClip = Import(film);
        const ClipRef pictures = Place<Clip>(masterClip->CreateVideoChildClip(0));
        const AudioClipRef sounds[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1)};
        for (const ClipRef& clip : {pictures, ClipRef(sounds[0]), ClipRef(sounds[1])})
            clip->SetRange({Seconds(20), Seconds(30)});
        const auto describe = [&] {
            return Describe(masterClip, pictures) + ", " + Describe(masterClip, sounds[0]) + ", " +
                   Describe(masterClip, sounds[1]);
        };
        const std::string former = describe();
        for (const std::vector<IMediaRef>& copies : {std::vector{Open(silent)[0], Open(recorder)[0]}, Open(recorder)}) {
            Link(masterClip, copies, isAligned);
            EXPECT_EQ(GetChannels(masterClip, sounds[0]), "--");
            EXPECT_EQ(GetChannels(masterClip, sounds[1]), "00");
        }
        Link(masterClip, film, isAligned);
        EXPECT_EQ(describe(), former);
    }
}

TEST_F(LinkSeriesTest, AFilmKeepsItsSoundBesideGradedPictures)
{
    // The graded pictures have no sound, start at 1009 and last 50 s. The clips of the sound run
    // to 90 s, which is longer than that, so their ends show whether they are cut to the pictures.
    const IMediaRef camera = OpenNamed(u"camera.mov", 1000, 100), recorder = OpenNamed(u"recorder.wav", 500, 100),
                    graded = OpenNamed(u"graded.mov", 1009, 50, {});
    const MasterClipRef masterClip = Import({camera, recorder});
    const ClipRef clips[] = {Place<Clip>(masterClip->CreateVideoChildClip(0)), PlaceAudio(masterClip, 0),
                             PlaceAudio(masterClip, 1)};
    for (const ClipRef& clip : clips) clip->SetRange({Seconds(20), Seconds(clip == clips[0] ? 30 : 90)});
    const auto describe = [&] {
        std::ostringstream text;
        for (const ClipRef& clip : clips) {
            const AudioClipRef sound(clip);
            // The pictures get a channel made up with offset 0, so one formula serves for all
            // three clips: the start in the file, plus the range, plus the offset.
            const auto channel =
                sound ? sound->GetSecondaryContents()[0] : MakeObject<SecondaryContent>(clip->GetContent(), 0);
            const IMediaRef media = GetPlayedMedia(channel->GetContent());
            const TickTime start =
                GetStartInFile(channel->GetContent()) + clip->GetRange().mStart + channel->GetOffset();
            text << Ulvo::MakeStdString(media->GetFilePath()) << ' ' << (media->GetStart() + start).ToSeconds() << ' ';
        }
        return text.str();
    };
    // Each clip is given with its file and timecode. The camera's sound stays at 1020 in whichever
    // file brings it, and the recorder's at 520. In the second list the recorder comes before the
    // extracted sound, so the timecode has to decide and not the order.
    const std::pair<std::vector<IMediaRef>, std::string> links[] = {
        {{graded, camera, OpenNamed(u"cleaned.wav", 500, 100)}, "graded.mov 1020 camera.mov 1020 cleaned.wav 520 "},
        {{graded, recorder, OpenNamed(u"extracted.wav", 1000, 100)},
         "graded.mov 1020 extracted.wav 1020 recorder.wav 520 "},
        {{camera, recorder}, "camera.mov 1020 camera.mov 1020 recorder.wav 520 "}};
    for (const auto& [media, played] : links) {
        Link(masterClip, media);
        EXPECT_EQ(describe(), played);
    }
}

TEST_F(LinkSeriesTest, AFilmKeepsTheSoundThatASecondCameraHasTaken)
{
    const auto open = [](const UTF16String& inPath, const ChannelTypes& inAudio = {kMono}) {
        return OpenNamed(inPath, 1000, 100, inAudio);
    };
    const IMediaRef sound = open(u"second.mov");
    // The master clip takes the sound of the second camera without its pictures. The lists below
    // have that file whole, so its pictures must not make it pass for the first camera.
    sound->RemoveStreams(/*inKeepVideo=*/false, /*inKeepAudio=*/true);
    const std::vector<IMediaRef> links[] = {{open(u"first.mov"), open(u"second.mov")},
                                            {open(u"graded.mov", {}), open(u"second.mov")},
                                            {open(u"first_small.mov"), open(u"second_small.mov")}};
    for (const ChannelTypes& ownSound : {ChannelTypes{}, {kMono}})
        for (const std::vector<IMediaRef>& media : links) {
            const MasterClipRef masterClip = Import({open(u"first.mov", ownSound), sound});
            // The second camera's sound comes after that of the first, so it is audio clip 0 or 1,
            // depending on whether the first has any.
            const AudioClipRef clip = PlaceAudio(masterClip, static_cast<UInt32>(ownSound.size()));
            Link(masterClip, media);
            EXPECT_EQ(GetPlayedMedia(clip->GetSecondaryContents()[0]->GetContent()), media[1]);
        }
}

TEST_F(LinkSeriesTest, AFilmGoesOnWithItsOwnPicturesOfAFileThatHasSeveral)
{
    const auto open = [](const UTF16String& inPath) {
        const TestMediaInfo::Ref file = MakeFile(100, {kStereo, kStereo});
        // The file gets a second stream of pictures that is like the first, so Open gives two
        // media with pictures and sound each. The master clip is made from one of them, and in
        // each copy it must take the one with the same number.
        file->mVideo.push_back(file->mVideo[0]);
        file->mFilePath = inPath;
        return Open(file);
    };
    for (const std::size_t number : {0, 1}) {
        const MasterClipRef masterClip = Import({open(u"film.mov")[number]});
        const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
        std::vector<IMediaRef> media;
        for (const UTF16String path : {u"copy.mov", u"film.mov"}) {
            media = open(path);
            Link(masterClip, media);
            EXPECT_EQ(GetPlayedMedia(clip->GetContent()), media[number]);
        }
        // Graded pictures at the head of the list are taken, although the file with the known
        // stream comes too.
        const IMediaRef graded = OpenNamed(u"graded.mov", 0, 100, {});
        media.insert(media.begin(), graded);
        Link(masterClip, media);
        EXPECT_EQ(GetPlayedMedia(clip->GetContent()), graded);
    }
}

TEST_F(LinkSeriesTest, SoundWithoutTimecodeBeginsWithTheGradedPicturesThatItComesWith)
{
    const MasterClipRef masterClip = Import({OpenNamed(u"camera.mov", 1000, 100)});
    const AudioClipRef clip = PlaceAudio(masterClip, 0);
    clip->SetRange({Seconds(20), Seconds(30)});
    // The graded pictures start at 1009, so 1020 is at 11 s in them. The sound files start at 0
    // and have no timecode to go by, so they are laid beside the pictures: the clip is at 11 s in
    // graded.wav, and the music has no offset.
    Link(masterClip,
         {OpenNamed(u"graded.mov", 1009, 50, {}), OpenNamed(u"graded.wav", 0, 50), OpenNamed(u"music.wav", 0, 50)});
    EXPECT_EQ(clip->GetRange().mStart, Seconds(11));
    EXPECT_EQ(PlaceAudio(masterClip, 1)->GetSecondaryContents()[0]->GetOffset(), kTime_Zero);
}

// The recorder comes first, so it is audio clip 0 although the camera has the pictures. The copies
// have the same order, and each clip must stay with its device.
TEST_F(LinkSeriesTest, ARecorderKeepsItsSoundThoughItsFileCameBeforeThatOfItsCamera)
{
    const MasterClipRef masterClip =
        Import({OpenNamed(u"/films/beach.wav", 500, 100), OpenNamed(u"/films/beach.mov", 1000, 100)});
    const AudioClipRef clips[] = {PlaceAudio(masterClip, 0), PlaceAudio(masterClip, 1)};
    const std::vector<IMediaRef> longer{OpenNamed(u"/longer/beach.wav", 490, 120),
                                        OpenNamed(u"/longer/beach.mov", 990, 120)};
    Link(masterClip, longer);
    for (const int index : {0, 1})
        EXPECT_EQ(GetPlayedMedia(clips[index]->GetSecondaryContents()[0]->GetContent()), longer[index]);
}

// The second copy of the camera has the start and the length of the recorder's file, 0 and 100 s,
// and has sound. When the film returns the recorder must be told from that copy, and its clip must
// be at 10 s again.
TEST_F(LinkSeriesTest, ARecorderIsKnownByItsFileAfterACopyOfItsCameraThatIsAsLong)
{
    const auto recorder = MakeFileFrom(0, 100, {kMono}, /*inHasVideo=*/false);
    recorder->mFilePath = u"/films/beach.wav";
    const std::vector<IMediaRef> film{Open(MakeFileFrom(1000, 100, {}))[0], Open(recorder)[0]};
    const MasterClipRef masterClip = Import(film);
    const AudioClipRef clip = PlaceAudio(masterClip);
    clip->SetRange({Seconds(10), Seconds(20)});
    Link(masterClip, Open(MakeFileFrom(990, 120, {kMono})));
    Link(masterClip, Open(MakeFileFrom(0, 100, {kMono})));
    Link(masterClip, film);
    EXPECT_EQ(clip->GetRange().mStart, Seconds(10));
}

TEST_F(LinkSeriesTest, ARecorderIsInStepOnNewChannelsThoughOnlyItsCameraIsTrimmed)
{
    const IMediaRef recorder = OpenNamed(u"/films/beach.wav", 500, 100);
    const std::vector<IMediaRef> film{Open(MakeFileFrom(1000, 100, {kMono}))[0], recorder};
    for (const bool isPart : {false, true}) {
        MasterClipRef masterClip = Import(film);
        Link(masterClip, {Open(MakeFileFrom(0, 100, {kMono}))[0], recorder}); // which nobody plays yet
        Link(masterClip, film);
        if (isPart) {
            masterClip = MasterClipRef(
                masterClip->CreateRangeCopy(Seconds(15), Seconds(60), /*inTakeVideo=*/true, /*inTakeAudio=*/true));
            mProject.mRoot->AddChild(masterClip);
        }
        // The place is given in the file, and the clip counts from the start of its content. In
        // the part, which begins at 15, second 20 is 5 in the clip.
        const auto play = [](const AudioClipRef& inClip, double inStartInFile) {
            const TickTime start = Seconds(inStartInFile) - GetStartInFile(inClip->GetContent());
            inClip->SetRange({start, start + Seconds(10)});
        };
        const AudioClipRef clip = PlaceAudio(masterClip);
        play(clip, 20);
        const auto getRecorderStart = [&](const AudioClipRef& inClip) {
            const InterfaceRef<SecondaryContent> channel = inClip->GetSecondaryContents().back();
            EXPECT_EQ(channel->GetContent(), masterClip->GetContent(kMediaType_Audio, 1));
            return (GetStartInFile(channel->GetContent()) + inClip->GetRange().mStart + channel->GetOffset())
                .ToSeconds();
        };
        // The camera's copy begins ten seconds later, so its clip goes from 20 to 10 s, while the
        // recorder's file is the same and its sound stays at 20. From now on a channel of the
        // recorder needs an offset to be in step.
        Link(masterClip, {Open(MakeFileFrom(1010, 60, {kMono}))[0], recorder});
        // These are three ways to put the recorder on a channel: a group in the bin, an assigned
        // content and a changed assignment. Each has to work out the offset for itself. They are
        // undone one by one, so each starts from the same clip.
        const IActionRef edits[] = {
            masterClip->CreateSetAudioClipChannelGroupsAction({{{{1, 0}}, kMono}}, {}, {}),
            clip->CreateAssignSecondaryContentAction(masterClip->GetContent(kMediaType_Audio, 1), 0, 0),
            clip->CreateSetSecondaryAssignmentAction(0, masterClip->GetContent(kMediaType_Audio, 1))};
        for (const IActionRef& edit : edits) {
            SCOPED_TRACE(&edit - edits);
            mProject.Execute(edit);
            EXPECT_EQ(getRecorderStart(clip), 20) << isPart;
            mProject.Undo();
        }
        mProject.Execute(edits[0]);
        const AudioClipRef later = PlaceAudio(masterClip);
        // This clip is placed after the trim, at 10 s in the camera's copy. That is 1020, which
        // the recorder has at 20 s, the same sound as in the first clip.
        play(later, 10);
        EXPECT_EQ(getRecorderStart(later), 20) << isPart;
        Link(masterClip, film);
        for (const AudioClipRef& each : {clip, later}) EXPECT_EQ(getRecorderStart(each), 20) << isPart;
    }
}

// The camera starts at 1010 at first, beside the recorder's beginning, and then at 1000. Ten
// seconds of pictures have thus come in front, and picture 30 goes with second 20 of the recorder.
// The subclip must take each from its own place, and so must new boundaries from 40 s.
TEST_F(LinkSeriesTest, ASubclipHasWhatTheRecorderTookWithItsPictures)
{
    const auto file = MakeFileFrom(500, 100, {kMono}, /*inHasVideo=*/false);
    file->mFilePath = u"/films/beach.wav";
    const IMediaRef recorder = Open(file)[0];
    const MasterClipRef masterClip = Import({Open(MakeFileFrom(1010, 60, {}))[0], recorder});
    Link(masterClip, {Open(MakeFileFrom(1000, 100, {}))[0], recorder});
    const MasterClipRef part(
        masterClip->CreateRangeCopy(Seconds(30), Seconds(50), /*inTakeVideo=*/true, /*inTakeAudio=*/true));
    const auto getStart = [&](const Guid& inMediaType) { return GetStartInFile(part->GetContent(inMediaType, 0)); };
    for (const double start : {30.0, 40.0}) {
        EXPECT_EQ(getStart(kMediaType_Video), Seconds(start));
        EXPECT_EQ(getStart(kMediaType_Audio), Seconds(start - 10));
        mProject.Execute(part->CreateSetContentBoundariesAction(Seconds(40), Seconds(50)));
    }
}

TEST_F(LinkSeriesTest, ARecorderIsPlacedInStepWithItsPictures)
{
    const auto file = MakeFileFrom(500, 100, {kMono}, /*inHasVideo=*/false);
    file->mFilePath = u"/films/beach.wav";
    const IMediaRef recorder = Open(file)[0];
    const std::vector<IMediaRef> film{Open(MakeFileFrom(1000, 100, {}))[0], recorder};
    struct Case {
        double mCopyStart;
        bool mHasPoints;
        const char* mItems; // where each begins on its track, and in its file
    };
    // With a copy from 990 the pictures begin ten seconds before the recorder, so its item begins
    // at 10 on the track. With one from 1010 both begin together, and the recorder's first ten
    // seconds are left out. With an in point at 30 s the copy from 990 is at 1020, and the
    // recorder at 520.
    for (const auto& [copyStart, hasPoints, items] : {Case{990, false, "0 990, 10 500"},
                                                      {990, true, "0 1020, 0 520"},
                                                      {1010, false, "0 1010, 0 510"},
                                                      {1010, true, "0 1040, 0 540"}}) {
        const MasterClipRef masterClip = Import(film);
        Link(masterClip, {Open(MakeFileFrom(copyStart, 1100 - copyStart, {}))[0], recorder});
        if (hasPoints) {
            mProject.Execute(masterClip->CreateSetInPointAction(kMediaType_Any, Seconds(30)));
            mProject.Execute(masterClip->CreateSetOutPointAction(kMediaType_Any, Seconds(40)));
        }
        TrackItemList placed;
        ITrackItemGroupRef(
            TrackItemSelectionFactory::CreateSelection(masterClip, kRate, {}, /*inDetachFromMasterClip=*/false,
                                                       TrackItemSelectionMode::kTrackItemSelectionMode_Clip))
            ->GetItems(placed);
        // The first round has no link and looks at the items as they were placed. The second is
        // back in the film, where the timecodes and the places on the track must be the same.
        for (const std::vector<IMediaRef>& media : {std::vector<IMediaRef>(), film}) {
            if (!media.empty()) Link(masterClip, media);
            std::ostringstream text;
            for (const ITrackItemRef& item : placed) {
                const ClipRef clip(IClipTrackItemRef(item)->GetChildClip()->GetClip());
                text << (text.str().empty() ? "" : ", ") << item->GetStart().ToSeconds() << ' '
                     << (GetPlayedMedia(clip->GetContent())->GetStart() + clip->GetRange().mStart).ToSeconds();
            }
            EXPECT_EQ(text.str(), items);
        }
    }
}

// With the copy from 990 the recorder begins ten seconds after the pictures. When no pictures are
// taken, that gap must not appear: the item starts at 0, the whole copy runs from 0 to 100, and a
// part from 30 s begins at 530 on the recorder's clock.
TEST_F(LinkSeriesTest, TheSoundOfARecorderAloneCountsFromItsOwnBeginning)
{
    const IMediaRef recorder = Open(MakeFileFrom(500, 100, {kMono}, /*inHasVideo=*/false))[0];
    const MasterClipRef masterClip = Import({Open(MakeFileFrom(1000, 100, {}))[0], recorder});
    Link(masterClip, {Open(MakeFileFrom(990, 110, {}))[0], recorder});
    TrackItemList placed;
    ITrackItemGroupRef(TrackItemSelectionFactory::CreateSelection(
                           masterClip, kRate, {}, Seconds(0), /*inTakeVideo=*/false, /*inTakeAudio=*/true,
                           /*inDetachFromMasterClip=*/false, TrackItemSelectionMode::kTrackItemSelectionMode_Clip))
        ->GetItems(placed);
    EXPECT_EQ(placed.at(0)->GetStart(), Seconds(0));
    const MasterClipRef all(masterClip->CreateInOutRangeCopy(/*inTakeVideo=*/false, /*inTakeAudio=*/true)),
        part(masterClip->CreateRangeCopy(Seconds(30), Seconds(40), /*inTakeVideo=*/false, /*inTakeAudio=*/true));
    TickTime start, end;
    EXPECT_TRUE(all->GetContentBoundaries(start, end));
    EXPECT_EQ(std::pair(start, end), std::pair(Seconds(0), Seconds(100)));
    EXPECT_TRUE(part->GetContentBoundaries(start, end));
    EXPECT_EQ(std::pair(start, part->GetLoggingInfo()->GetMediaInPoint()), std::pair(Seconds(30), Seconds(530)));
}

TEST_F(LinkSeriesTest, AClipThatWasNeverTrimmedLeavesTheOthersTheirTimecodes)
{
    const MasterClipRef masterClip = Import(MakeFileFrom(1000, 100, {}));
    const ClipRef whole = Place<Clip>(masterClip->CreateVideoChildClip(0)),
                  clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    mProject.Execute(clip->CreateSetInPointAction(Seconds(20)));
    // An untrimmed clip keeps to the film's 1000 to 1100, even in longer files. In the one from
    // 960 it plays 40 to 140, and the clip with an in point at 1020 plays 60 to 140.
    for (const auto& [start, seconds] : {std::pair(960.0, 150.0), {950.0, 200.0}, {940.0, 165.0}}) {
        Link(masterClip, Open(MakeFileFrom(start, seconds, {})));
        EXPECT_EQ(whole->GetPlayedContent(), std::pair(Seconds(1000 - start), Seconds(1100 - start)));
        EXPECT_EQ(clip->GetPlayedContent(), std::pair(Seconds(1020 - start), Seconds(1100 - start)));
        // This undoes the in point while the copy is linked. The clip must then play what the
        // untrimmed one plays, and not begin with the file.
        mProject.Undo();
        EXPECT_EQ(clip->GetPlayedContent(), whole->GetPlayedContent());
        mProject.Redo();
    }
}

// The file is shorter, 70 s, while a curve and the direction are undone. The clip was never
// trimmed, so these undos must not fix its end at 70: in the film it has to play 0 to 100 again.
TEST_F(LinkSeriesTest, AnUndoneSpeedCurveLeavesAClipThatWasNeverTrimmedItsEnd)
{
    const auto film = MakeFileFrom(1000, 100, {});
    const MasterClipRef masterClip = Import(film);
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    const IComponentParamEditorRef curve(clip->GetTimeRemapping()->GetSpeedParam());
    mProject.Execute(curve->CreateAddKeyframeAction(ZB::Keyframe<double>(Seconds(50), 40.0)));
    mProject.Execute(clip->CreateSetPlayBackwardsAction(true));
    Link(masterClip, Open(MakeFileFrom(1000, 70, {})));
    for (int edit = 0; edit < 2; ++edit) mProject.Undo();
    Link(masterClip, Open(film));
    EXPECT_EQ(clip->GetPlayedContent(), std::pair(Seconds(0), Seconds(100)));
}

TEST_F(LinkSeriesTest, ALinkToTheSameFileMovesNothing)
{
    const MasterClipRef part(Import(MakeFileFrom(1000, 100, {kMono, kMono}))
                                 ->CreateRangeCopy(Seconds(10), Seconds(60), /*inTakeVideo=*/true,
                                                   /*inTakeAudio=*/true));
    mProject.mRoot->AddChild(part);
    const ClipRef pictures = Place<Clip>(part->CreateVideoChildClip(0)), sound = PlaceAudio(part);
    pictures->SetRange({Seconds(13), Seconds(24)});
    sound->SetRange({Seconds(2), Seconds(43)});
    // This file is offered with its second stream alone, so it has neither the pictures nor the
    // first sound. The rounds after it open the same file twice, and the second must leave both
    // clips where the first has put them.
    Link(part, {Open(MakeFileFrom(980, 130, {kMono, kMono}))[1]}); // both wait
    for (int round = 0; round < 2; ++round) {
        Link(part, Open(MakeFileFrom(970, 80, {kMono}))); // lacks the end of the sound
        for (const auto& [clip, start] : {std::pair(pictures, 43.0), {sound, 32.0}})
            EXPECT_EQ(GetStartInFile(clip->GetContent()) + clip->GetRange().mStart, Seconds(start));
    }
}

// The subclip begins at 1010, which is at 60 s in the file from 950, and the clip fills it from
// end to end. The file has much more, but the clip must end with the content of the subclip, as
// the last check shows.
TEST_F(LinkSeriesTest, ClipsStayWithinTheirSubclipOrTheyWouldBeSilent)
{
    const MasterClipRef part(Import(MakeFileFrom(1000, 100, {kMono}))
                                 ->CreateRangeCopy(Seconds(10), Seconds(60), /*inTakeVideo=*/true,
                                                   /*inTakeAudio=*/true));
    mProject.mRoot->AddChild(part);
    const AudioClipRef clip = PlaceAudio(part);
    clip->SetRange({Seconds(0), Seconds(50)});
    Link(part, Open(MakeFileFrom(950, 200, {kMono})));
    EXPECT_EQ(GetStartInFile(clip->GetContent()) + clip->GetRange().mStart, Seconds(60));
    EXPECT_EQ(clip->GetRange().mEnd, clip->GetContentDuration());
}

TEST_F(LinkSeriesTest, ASpeedCurveBeginsWithAClipThatLiesBeforeItsSubclip)
{
    const MasterClipRef part(Import(MakeFileFrom(1000, 100, {}))
                                 ->CreateRangeCopy(Seconds(10), Seconds(60), /*inTakeVideo=*/true,
                                                   /*inTakeAudio=*/false));
    mProject.mRoot->AddChild(part);
    const ClipRef clip = Place<Clip>(part->CreateVideoChildClip(0));
    clip->SetRange({Seconds(0), Seconds(50)});
    // The start of the subclip moves from 10 to 20 s and the clip stays with its pictures, so it
    // now begins at -10. With a curve that shows picture 30 at second 40 the end becomes 30, and
    // the start must still be -10 and not 0.
    mProject.Execute(part->CreateSetContentBoundariesAction(Seconds(20), Seconds(60)));
    ASSERT_EQ(clip->GetPlayedContent(), std::pair(Seconds(-10), Seconds(40)));
    const IComponentParamEditorRef curve(clip->GetTimeRemapping()->GetSpeedParam());
    mProject.Execute(curve->CreateAddKeyframeAction(ZB::Keyframe<double>(Seconds(40), 30.0)));
    EXPECT_EQ(clip->GetPlayedContent(), std::pair(Seconds(-10), Seconds(30)));
}

TEST_F(LinkSeriesTest, WhatLiesInTheBinStaysWithItsPictures)
{
    const auto copy = MakeFileFrom(1010, 60, {kMono}), film = MakeFileFrom(1000, 100, {kMono});
    const MasterClipRef masterClip = Import(copy);
    const MasterClipRef part(
        masterClip->CreateRangeCopy(Seconds(5), Seconds(30), /*inTakeVideo=*/true, /*inTakeAudio=*/true));
    mProject.mRoot->AddChild(part);
    const auto getMarkers = [](const MasterClipRef& inOwner) {
        return ClipRef(inOwner->GetClip(kMediaType_Video, 0))->GetMarkers();
    };
    for (const MasterClipRef& marked : {masterClip, part})
        mProject.Execute(getMarkers(marked)->CreateAddMarkerAction(
            MarkerFactory::CreateMarker(u"Sun", Seconds(20), kTime_Zero, 1.0, {}, {}, {})));
    // The first file starts at 1010. The shift is how much later a picture lies in the file at
    // hand: 10 s in the film from 1000, and 30 s in the one from 980. The still leaves the places
    // of the first file. A marker of the part stays at 20, since the start of the part moves
    // instead.
    for (const auto& [file, shift] :
         {std::pair(film, 10.0), {copy, 0.0}, {MakeStill(), 0.0}, {film, 10.0}, {MakeFileFrom(980, 120, {}), 30.0}}) {
        for (const MasterClipRef& linked : {masterClip, part}) Link(linked, Open(file));
        EXPECT_EQ(getMarkers(masterClip)->GetMarker(u"Sun")->GetStartTime(), Seconds(20 + shift));
        EXPECT_EQ(getMarkers(part)->GetMarker(u"Sun")->GetStartTime(), Seconds(20));
        EXPECT_EQ(GetStartInFile(part->GetContent(kMediaType_Video, 0)), Seconds(5 + shift));
    }
}

// A stream that is missing for a while must come back with the same clip object, and not with a
// new one, or its markers and gain would be lost. First the pictures are missing and then the
// sound. An in point that is set meanwhile must also reach the missing one.
TEST_F(LinkSeriesTest, TheBinHasTheClipsOfAStreamAgainWhenItComesBack)
{
    const auto film = MakeFileFrom(1000, 100, {kMono});
    const MasterClipRef masterClip = Import(film);
    const IClipRef pictures = masterClip->GetClip(kMediaType_Video, 0),
                   sound = masterClip->GetClip(kMediaType_Audio, 0);
    mProject.Execute(IMarkerOwnerRef(pictures)->GetMarkers()->CreateAddMarkerAction(
        MarkerFactory::CreateMarker(u"Sun", Seconds(20), kTime_Zero, 1.0, {}, {}, {})));
    mProject.Execute(IAudioClipRef(sound)->CreateSetGainAction(0.5f));
    for (const auto& copy : {MakeFileFrom(1000, 100, {kMono}, /*inHasVideo=*/false), MakeFileFrom(1000, 100, {})}) {
        Link(masterClip, Open(copy));
        mProject.Execute(masterClip->CreateSetInPointAction(kMediaType_Any, Seconds(30)));
        Link(masterClip, Open(film));
        EXPECT_EQ(masterClip->GetClip(kMediaType_Video, 0), pictures);
        EXPECT_EQ(masterClip->GetClip(kMediaType_Audio, 0), sound);
        for (const IClipRef& clip : {pictures, sound}) EXPECT_EQ(clip->GetInPoint(), Seconds(30)); // as the other
        // Undoes the in point, so that the second copy starts from the same state. The link in
        // between isn't a step.
        mProject.Undo();
    }
    EXPECT_TRUE(IMarkerOwnerRef(pictures)->GetMarkers()->GetMarker(u"Sun"));
    EXPECT_EQ(IAudioClipRef(sound)->GetGain(), 0.5f);
}

TEST_F(LinkSeriesTest, WhatTheUserDidToAStreamIsInDocumentsAndCopiesThoughItsFileLacksIt)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono});
    for (const auto& copy :
         {MakeFileFrom(1000, 100, {kMono, kMono}, /*inHasVideo=*/false), MakeFileFrom(1010, 90, {kMono})}) {
        const MasterClipRef masterClip = Import(film);
        mProject.Execute(
            IMarkerOwnerRef(masterClip->GetClip(kMediaType_Video, 0))
                ->GetMarkers()
                ->CreateAddMarkerAction(MarkerFactory::CreateMarker(u"Sun", Seconds(20), kTime_Zero, 1.0, {}, {}, {})));
        mProject.Execute(IAudioClipRef(masterClip->GetClip(kMediaType_Audio, 1))->CreateSetGainAction(0.5f));
        Link(masterClip, Open(copy));
        const std::string text = Save(masterClip);
        std::set<Guid> ids;
        const MasterClipRef part(
            masterClip->CreateRangeCopy(Seconds(5), Seconds(60), /*inTakeVideo=*/true, /*inTakeAudio=*/true));
        // A clone, a subclip, both loaded documents and the master clip itself are linked to the
        // film. They were made while the stream was missing, so what belongs to it must have been
        // copied or saved with them.
        for (const MasterClipRef& each : {MasterClipRef(masterClip->Clone()), part, LoadFast<MasterClip>(text),
                                          LoadGenerally<MasterClip>(text), masterClip}) {
            if (each != masterClip) Complete(each, kProjectLoadType_NewTrackIDs);
            Link(each, Open(film));
            // insert answers false if the ID is in the set already, so this fails when two of the
            // five have a clip with the same ID.
            EXPECT_TRUE(ids.insert(each->GetClip(kMediaType_Video, 0)->GetID()).second);
            EXPECT_TRUE(ids.insert(each->GetClip(kMediaType_Audio, 1)->GetID()).second);
            EXPECT_EQ(GetGains(each), "1 0.5 ");
            const IClipRef pictures = each->GetClip(kMediaType_Video, 0);
            const IMarkerRef marker = IMarkerOwnerRef(pictures)->GetMarkers()->GetMarker(u"Sun");
            ASSERT_TRUE(marker);
            const TickTime start = GetStartInFile(pictures->GetContent());
            // The marker is at 20 s in the file. In the subclip, which starts at 5, it is at 15
            // within the content, and so the sum is compared. The sound that comes back must start
            // at the same place as the pictures.
            EXPECT_EQ(start + marker->GetStartTime(), Seconds(20));
            EXPECT_EQ(GetStartInFile(each->GetContent(kMediaType_Audio, 1)), start);
        }
    }
}

TEST_F(LinkSeriesTest, AFilmIsPlacedWholeAfterALinkToAStill)
{
    const auto film = MakeFileFrom(1000, 100, {kMono}), sound = MakeFileFrom(1000, 100, {kMono}, false);
    // The master clip begins with the film, with sound alone or with a still, and is linked to
    // stills in between. A clip placed with a still lasts less than a second, and that length must
    // not be taken over to the film, which is placed with its 100 s.
    for (const auto& first : {film, sound, MakeStill()}) {
        const MasterClipRef masterClip = Import(first);
        const auto place = [&] { return masterClip->CreateVideoChildClip(0)->GetClip()->GetDuration(); };
        for (const auto& between : {MakeStill(), sound}) {
            Link(masterClip, Open(MakeStill()));
            EXPECT_LT(place(), Seconds(1));
            Link(masterClip, Open(between));
            Link(masterClip, Open(film));
            EXPECT_EQ(place(), Seconds(100));
        }
    }
    const MasterClipRef marked = Import(film);
    // An in point that the user has set must survive the still, while the out point is still the
    // end of the film.
    mProject.Execute(marked->CreateSetInPointAction(kMediaType_Any, Seconds(20)));
    for (const auto& file : {MakeStill(), film}) Link(marked, Open(file));
    EXPECT_EQ(marked->GetMinInPoint(kMediaType_Video), Seconds(20));
    EXPECT_EQ(marked->GetMaxOutPoint(kMediaType_Video), Seconds(100));
}

// Both files play at twice the rate, so the ten seconds from 990 to 1000 on the tape take five in
// the clip. It goes from 10 to 15 s, where a shift by the plain difference would give 20.
TEST_F(LinkSeriesTest, ADistanceOnTheTapeIsShorterInAFilmThatPlaysFaster)
{
    const std::vector<IMediaRef> film = Open(MakeFileFrom(1000, 100, {})), copy = Open(MakeFileFrom(990, 110, {}));
    const MasterClipRef masterClip = Import(MakeFileFrom(1000, 100, {}));
    for (const auto& media : {film, copy}) OverrideRate(media[0]);
    Link(masterClip, film);
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    clip->SetRange({Seconds(10), Seconds(15)});
    Link(masterClip, copy);
    EXPECT_EQ(clip->GetRange().mStart, Seconds(15));
}

// The boundaries start at 5, so the clips go from 20 to 15 s within the subclip, and the channel
// of the other film's clip gets an offset of -5. Then one clip goes to another master clip. An
// undo brings back the remaining clip and the channel, but must leave the one that has gone at 15.
TEST_F(LinkSeriesTest, NewBoundariesAreUndoneOnlyForThoseWhoPlayTheSubclip)
{
    const MasterClipRef masterClip = ImportFilm(), other = ImportFilm();
    const IChildClipRef gone = masterClip->CreateVideoChildClip(0);
    const ClipRef clips[] = {Place<Clip>(gone), Place<Clip>(masterClip->CreateVideoChildClip(0))};
    for (const ClipRef& clip : clips) clip->SetRange({Seconds(20), Seconds(30)});
    const AudioClipRef sound = PlaceAudio(other); // has a channel of the subclip
    sound->ReplaceSecondaryContent(masterClip->GetContent(kMediaType_Audio, 0), 0, 1);
    const auto describe = [&] { return Describe(other, clips[0]) + ", " + Describe(other, clips[1]); };
    const auto getOffset = [&] { return sound->GetSecondaryContents()[1]->GetOffset(); };

    mProject.Execute(masterClip->CreateSetContentBoundariesAction(Seconds(5), Seconds(50)));
    EXPECT_EQ(describe(), "15.000000-25.000000, 15.000000-25.000000");
    EXPECT_EQ(getOffset(), Seconds(-5));
    EXPECT_EQ(gone->SwitchMasterClip(other, {}), kResult_Success);
    for (int round = 0; round < 2; ++round) {
        mProject.Undo();
        EXPECT_EQ(describe(), "15.000000-25.000000, 20.000000-30.000000");
        EXPECT_EQ(getOffset(), kTime_Zero);
        mProject.Redo();
        EXPECT_EQ(describe(), "15.000000-25.000000, 15.000000-25.000000");
    }
}

// The master clip begins with the first stream, and the link brings just the second one of a
// longer file. The undo and redo of the boundaries must act on the content that is there now, not
// on the former one. The start of 5 s in a file from 1000 is 15 s in one from 990.
TEST_F(LinkSeriesTest, NewBoundariesAreUndoneInTheStreamThatALinkHasBrought)
{
    const auto film = MakeFileFrom(1000, 100, {kMono, kMono}), longer = MakeFileFrom(990, 120, {kMono, kMono});
    const MasterClipRef masterClip = Import({Open(film)[0]});
    mProject.Execute(masterClip->CreateSetContentBoundariesAction(Seconds(5), Seconds(50)));
    Link(masterClip, {Open(longer)[1]});
    mProject.Undo();
    EXPECT_FALSE(masterClip->HasContentBoundaries());
    mProject.Redo();
    EXPECT_EQ(GetStartInFile(masterClip->GetContent(kMediaType_Any, 0)), Seconds(15));
}

// The mark is set on the master clip, and the new one is made from a clip of it alone. It must
// take the mark over from that clip and hand it on to the clips that are created from it.
TEST_F(LinkSeriesTest, AMasterClipOfAPlacedAdjustmentLayerIsOneToo)
{
    const MasterClipRef masterClip = ImportFilm({});
    mProject.Execute(masterClip->CreateSetAdjustmentLayerAction(true));
    const MasterClipRef made = MasterClip::CreateFromClips(u"Look", {masterClip->CreateVideoChildClip(0)->GetClip()});
    EXPECT_TRUE(made->IsAdjustmentLayer());
    EXPECT_TRUE(VideoClipRef(made->CreateVideoChildClip(0)->GetClip())->GetAdjustmentLayer());
}

}
