#include "TestMasterClips.h"
#include <Content/IContentPrivate.h>
#include <random>

using namespace CV;

namespace {

constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo;

// A film is cut with copies of it, and linked to the full film in the end.
class LinkSeriesTest : public MasterClipTest {
protected:
    static void Link(const MasterClipRef& inMasterClip, const std::vector<IMediaRef>& inMedia,
                     bool inAlignByTimecode = true)
    {
        inMasterClip->UpdateClipsFromMedia(inMedia, qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                           qelmediatypes::kFrameRate_Audio48000, inAlignByTimecode);
    }
    static TestMediaInfo::Ref MakeFileFrom(double inStart, double inSeconds, const ChannelTypes& inAudio,
                                           bool inHasVideo = true)
    {
        const auto file = MakeFile(inHasVideo ? inSeconds : 0, inAudio, inSeconds);
        file->mStart = Seconds(inStart);
        return file;
    }
    void OverrideRate(const IMediaRef& inMedia)
    {
        mProject.Execute(
            inMedia->GetStream(kMediaType_Video)->CreateOverrideFrameRateAction(true, FrameRate(2 * kRate.GetValue())));
    }

    // "10-15 in group 1: 10 --", and how much the channels are off
    static std::string Describe(const MasterClipRef& inMasterClip, const ClipRef& inClip)
    {
        const auto [start, end] = inClip->GetPlayedContent();
        std::string text = std::to_string(start.ToSeconds()) + "-" + std::to_string(end.ToSeconds());
        const AudioClipRef sound(inClip);
        if (!sound) return text;
        text += " in group " + std::to_string(sound->GetSecondaryIndex()) + ": " + GetChannels(inMasterClip, sound);
        for (const auto& channel : sound->GetSecondaryContents())
            text += " " + std::to_string(channel->GetOffset().ToSeconds());
        return text;
    }
};

TEST_F(LinkSeriesTest, AFilmThatComesBackPlaysWhatItDid)
{
    constexpr unsigned kSeries = 200;
    for (unsigned seed = 1; seed <= kSeries; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937_64 dice(seed);
        const auto pick = [&](unsigned inCount) { return static_cast<unsigned>(dice() % inCount); };
        const auto makeFile = [&](unsigned inFewestStreams) {
            const ChannelTypes audio(inFewestStreams + pick(4 - inFewestStreams), pick(2) ? kMono : kStereo);
            return MakeFileFrom(950 + 10 * pick(10), 20 + 10 * pick(15), audio,
                                /*inHasVideo=*/audio.empty() || pick(6));
        };
        const auto film = MakeFileFrom(1000, 100, ChannelTypes(1 + pick(3), pick(2) ? kMono : kStereo)),
                   recording = MakeFileFrom(0, 100, {kStereo}, /*inHasVideo=*/false);
        const MasterClipRef masterClip = Import(film), recorder = Import(recording);

        std::vector<ClipRef> clips{Place<Clip>(masterClip->CreateVideoChildClip(0))};
        for (UInt32 group = 0; group < masterClip->GetChannelGrouping().mGroups.size(); ++group)
            clips.emplace_back(PlaceAudio(masterClip, group));
        const IContentRef last =
            masterClip->GetContent(kMediaType_Audio, masterClip->GetClipCount(kMediaType_Audio) - 1);
        for (const IContentRef& content : {last, IContentRef(), recorder->GetContent(kMediaType_Audio, 0)}) {
            const AudioClipRef clip = PlaceAudio(masterClip);
            clip->SetAudioChannelType(kStereo);
            clip->ReplaceSecondaryContent(content, content ? 0 : -1, pick(2));
            clips.emplace_back(clip);
        }
        for (const ClipRef& clip : clips) {
            const double start = pick(40);
            clip->SetRange({Seconds(start), Seconds(start + 1 + pick(50)), pick(4) == 0});
        }
        if (pick(4) == 0) mProject.Execute(masterClip->CreateSetContentBoundariesAction(Seconds(10), Seconds(90)));

        const auto describe = [&] {
            std::vector<std::string> all;
            for (const ClipRef& clip : clips) all.push_back(Describe(masterClip, clip));
            return all;
        };
        std::vector<std::vector<std::string>> states{describe()};
        const AudioClipRef edited(clips[clips.size() - 2]); // has a silent channel
        const UInt32 silent = edited->GetSecondaryContents()[0]->GetContent() ? 1 : 0;
        for (const IContentRef& content : {last, recorder->GetContent(kMediaType_Audio, 0)}) {
            mProject.Execute(edited->CreateAssignSecondaryContentAction(content, 0, silent));
            states.push_back(describe());
        }
        std::size_t present = states.size() - 1;
        const auto walkHistory = [&] {
            for (; present > 0 && pick(2); --present) mProject.Undo();
            for (; present + 1 < states.size() && pick(2); ++present) mProject.Redo();
        };
        const bool isAligned = pick(2), hasOtherRate = pick(4) == 0;
        for (unsigned count = 1 + pick(4); count > 0; --count) {
            std::vector<IMediaRef> media = Open(makeFile(0));
            if (media.size() > 1 && pick(3) == 0) media.erase(media.begin() + pick(2)); // the host leaves one out
            if (hasOtherRate && media[0]->HasStream(kMediaType_Video)) OverrideRate(media[0]);
            Link(masterClip, media, isAligned);
            if (!hasOtherRate) walkHistory(); // the override is an edit of its own
            if (present + 1 == states.size() && pick(3) == 0) {
                mProject.Execute(masterClip->CreateSetContentBoundariesAction(Seconds(5), Seconds(15)));
                mProject.Undo();
            }
            if (pick(3) == 0) Link(recorder, Open(makeFile(1)), isAligned);
        }
        Link(recorder, Open(recording), isAligned);
        Link(masterClip, Open(film), isAligned);
        EXPECT_EQ(describe(), states[present]);
    }
}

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

TEST_F(LinkSeriesTest, AFilmThatIsPutInPlaceOfAnotherHasItsOwnTimecode)
{
    const MasterClipRef masterClip = Import(MakeFileFrom(1000, 100, {}));
    const ClipRef clip = Place<Clip>(masterClip->CreateVideoChildClip(0));
    clip->SetRange({Seconds(50), Seconds(60)});
    Link(masterClip, Open(MakeFileFrom(1000, 20, {}))); // lacks what the clip plays
    const auto other = MakeFileFrom(5000, 100, {}), longer = MakeFileFrom(4990, 120, {});
    other->mFilePath = longer->mFilePath = u"/films/harbour.mov";
    masterClip->UpdateClips({{masterClip->GetClip(kMediaType_Video, 0), UlvoUnknownRef(Open(other)[0])}}, {},
                            Seconds(100), /*inKeepVideo=*/true, /*inKeepAudio=*/true);
    Link(masterClip, Open(longer));
    EXPECT_EQ(clip->GetRange().mStart, Seconds(60));
}

TEST_F(LinkSeriesTest, AStreamThatTheFileGainsGoesToWhatWaitsForIt)
{
    const MasterClipRef masterClip = ImportFilm({kMono, kMono});
    const AudioClipRef second = PlaceAudio(masterClip, 1);
    Link(masterClip, Open(MakeFile(100, {kMono})));
    EXPECT_EQ(GetChannels(masterClip, second), "--");
    const IMediaRef media = IMediaContentRef(masterClip->GetContent(kMediaType_Audio, 0))->GetMedia();
    mProject.Execute(media->CreateSetMediaInfoAction(MakeFile(100, {kMono, kMono}), {}));
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(GetChannels(masterClip, second), "10");
        mProject.Undo();
        EXPECT_EQ(GetChannels(masterClip, second), "--");
        mProject.Redo();
    }
}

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

TEST_F(LinkSeriesTest, AMasterClipOfAPlacedAdjustmentLayerIsOneToo)
{
    const MasterClipRef masterClip = ImportFilm({});
    mProject.Execute(masterClip->CreateSetAdjustmentLayerAction(true));
    const MasterClipRef made = MasterClip::CreateFromClips(u"Look", {masterClip->CreateVideoChildClip(0)->GetClip()});
    EXPECT_TRUE(made->IsAdjustmentLayer());
    EXPECT_TRUE(VideoClipRef(made->CreateVideoChildClip(0)->GetClip())->GetAdjustmentLayer());
}

}
