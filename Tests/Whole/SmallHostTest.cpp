// What the smallest host gets: one that answers only what it must, and reads timelines as the example host does.
#include "../../Hosts/EditProject/Pictures.h"
#include "../../Hosts/EditProject/Sound.h"
#include "TestHostUse.h"
#include <CV/CV.h>
#include <Corvel/TestLibrary.h>
#include <Media/TestMediaInfo.h>
#include <Track/TestTransition.h>
#include <UlvoFoundation/TestFolder.h>
#include <functional>
#include <gtest/gtest.h>

namespace CV {
namespace {

constexpr FrameRate kFrameRate = qelmediatypes::kFrameRate_VideoPAL;
// At 25 frames per second, 500 frames are 20 seconds.
constexpr SInt64 kFrameCount = 500;

class FilmPictures : public IVideoSource, public ZB::ISource {
    ULVO_OBJECT(FilmPictures, IVideoSource, ZB::ISource)
public:
    FrameRate GetFrameRate() const override { return kFrameRate; }
    ParamRect GetFrameRect() const override { return {0, 0, 1920, 1080}; }
    TickTime GetDuration(double) const override { return {kFrameCount, kFrameRate}; }
};

// Media info and media file in one object, known by its path alone. Nothing is read from disk, so
// /films/Beach.mov need not exist.
class Film : public IMediaInfo, public IMediaFile {
    ULVO_OBJECT(Film, IMediaInfo, IMediaFile)
public:
    explicit Film(UTF16String inPath) : mPath(std::move(inPath)) {}
    UInt32 GetStreamCount(const Guid& inMediaType) const override
    {
        return inMediaType == kMediaType_Video || inMediaType == kMediaType_Audio;
    }
    ZB::ISourceRef GetStreamSource(const Guid& inMediaType, SInt32) const override
    {
        if (inMediaType == kMediaType_Video) return MakeObject<FilmPictures>();
        // One frame lasts 48000 / 25 = 1920 samples, so the sound is as long as the picture:
        // 960000 samples.
        return MakeObject<TestAudioSource>(kFrameCount * 1920);
    }
    Guid GetImplementationID() const override { return Guid("6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7B01"); }
    UTF16String GetFilePath() const override { return mPath; }
    bool IsVideoFile() const override { return true; }
    // Two bytes for each char16_t, so "/A" gives 4. The state depends on the path only, so a film
    // never seems modified.
    BinaryData GetModificationState() const override { return {mPath.data(), mPath.size() * sizeof(char16_t)}; }
    Result Clone(const BinaryData&, IMediaInfoRef& outMediaInfo) const override
    {
        outMediaInfo = MakeObject<Film>(mPath);
        return kResult_Success;
    }

private:
    const UTF16String mPath;
};

class Films : public IMediaInfoProvider {
    ULVO_OBJECT(Films, IMediaInfoProvider)
public:
    // Answers a film for whatever path is asked, which lets a loaded project find its media again.
    Result FindMediaInfo(MediaDescription& ioDescription, IMediaInfoRef& outMediaInfo) override
    {
        outMediaInfo = MakeObject<Film>(ioDescription.mFilePath);
        return kResult_Success;
    }
};

// Sets up the library with no more than a media provider and a cutlist factory, and offers the
// steps that build a sequence without a project.
class SmallHost : public testing::Test {
public:
    SmallHost()
    {
        SetMediaInfoProvider(MakeObject<Films>());
        ZB::SetCutlistFactory(MakeObject<PictureFactory>());
    }
    // Members go after this body, so the library is still started when the provider is taken away.
    ~SmallHost() override { SetMediaInfoProvider({}); }

    static IMasterClipRef Import(const UTF16String& inPath)
    {
        IMediaRef media;
        EXPECT_TRUE(ResultSucceeded(MediaFactory::CreateFileMedia(
            MakeObject<Film>(inPath), {}, {}, kFrameRate, /*inIgnoreVideo=*/false, /*inIgnoreAudio=*/false,
            /*inSingleAudioChannel=*/-1, /*inStreamNumber=*/0, media)));
        return MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode);
    }

    static void Run(const IActionRef& inAction) { ExecuteActionWithoutUndoOrNotification(inAction); }

    static ISequenceRef MakeSequence()
    {
        return SequenceFactory::CreateSequence(
            u"Scene", kFrameRate, {0, 0, 1920, 1080}, qelmediatypes::kPixelAspectRatio_Square,
            qelmediatypes::kFieldType_Progressive, qelmediatypes::kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo,
            /*inSourceFactory=*/{}, /*inPreviewSettings=*/{}, /*inIsOwnRoot=*/false);
    }

    /// Plays frames of a master clip, at a frame of the sequence.
    static void Place(const ISequenceRef& inSequence, const IMasterClipRef& inClip, int inFrom, int inTo, int inAt,
                      int inTrack = 0)
    {
        // The points stay set on the master clip afterwards. The out point is the first frame not
        // played: 11 to 61 at 0 fills frames 0 to 49 and ends with film frame 60.
        Run(inClip->CreateSetInPointAction(kMediaType_Any, At(inFrom)));
        Run(inClip->CreateSetOutPointAction(kMediaType_Any, At(inTo)));
        const ITrackItemSelectionRef items =
            TrackItemSelectionFactory::CreateSelection(inClip, kFrameRate, {}, /*inDetachFromMasterClip=*/false,
                                                       TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
        Run(ISequenceEditorRef(inSequence)->CreateAddItemsAction(items, At(inAt), inTrack, inTrack));
    }

    /// Changes the picture and the sound of the first clip.
    static void Change(const ISequenceRef& inSequence, const std::function<IActionRef(const IClipRef&)>& inMakeAction)
    {
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
            const IClipTrackRef track = inSequence->GetTrackGroup(mediaType)->GetClipTrack(0);
            // Throws if the track has no clip. inMakeAction runs once for video and once for
            // audio, each time with another clip.
            const IClipTrackItemRef item(track->GetItems(kTrackItemType_Clip).at(0));
            Run(inMakeAction(item->GetChildClip()->GetClip()));
        }
    }

    static TickTime At(int inFrame) { return {inFrame, kFrameRate}; }

private:
    const StartedLibrary mLibrary;
};

// Writes each shot as its take and frame, in the order of the list, with " > " before one that is
// mixed in and a blank before others. A at 56 with B at 195 mixed in gives "A56 > B195"; no shots
// give an empty text.
std::string ToText(const Shots& inShots)
{
    std::string text;
    for (const Shot& shot : inShots) {
        if (!text.empty()) text += shot.mIsMixedIn ? " > " : " ";
        text += Ulvo::MakeStdString(shot.mTake) + std::to_string(shot.mTime.ToFrame64(kFrameRate));
    }
    return text;
}

TEST_F(SmallHost, OpensFilesAndGetsCutListsByWhatItMustAnswer)
{
    const TestFolder folder;
    const UTF16String path = folder.GetPath("Film.vqproj");
    {
        const IProjectSettingsRef settings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
        const IProjectRef project = GetCorvel()->CreateProject(path, settings);
        const IProjectItemRef item = ProjectItemFactory::CreateClipProjectItem(Import(u"/films/Beach.mov"));
        IExecutorRef(project)->Execute(project->CreateAddItemsAction(
            ProjectItemFactory::CreateSelection({item}), IProjectItemContainerRef(project->GetRootProjectItem())));
        EXPECT_TRUE(ResultSucceeded(project->Save(path, /*inUpdate=*/true, {})));
    }
    IProjectRef project;
    ASSERT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(path, {}, project)));
    project->PostProcessLoad(MakeObject<ProjectLoadSupport>(project), {});
    // Media are looked for after the load, so wait before asking whether the film is offline.
    Settle(project);

    ProjectItemList items;
    IProjectItemContainerRef(project->GetRootProjectItem())->GetItems(items);
    const IMasterClipRef film = IClipProjectItemRef(items.at(0))->GetMasterClip();
    const IMediaRef media = MasterClipUtils::GetMedia(film);
    EXPECT_FALSE(media->IsOffline());
    EXPECT_EQ(media->GetTitle(), u"Beach.mov");
    EXPECT_EQ(media->GetStreamCount(kMediaType_Any), 2u);
    EXPECT_EQ(IVideoStreamRef(media->GetStream(kMediaType_Video))->GetPixelAspectRatio(),
              qelmediatypes::kPixelAspectRatio_Square);

    const ISequenceRef sequence = MakeSequence();
    Place(sequence, film, 10, 20, 0);
    ZB::IRenderableCutlistRef cutlist, withPreviews;
    const ZB::IRenderableCutlistProviderRef pictures(sequence);
    EXPECT_TRUE(ResultSucceeded(pictures->GetRenderableCutlist(cutlist, /*inCreate=*/true)));
    EXPECT_TRUE(ResultSucceeded(pictures->GetRenderableCutlistWithPreviewFiles(withPreviews, /*inCreate=*/true)));
    // Frame 3 of a clip that starts at film frame 10 shows frame 13.
    EXPECT_EQ(ToText(FindPictures(cutlist, At(3))), "Beach.mov13");
    // No preview files were made, so both calls must answer the same cutlist.
    EXPECT_EQ(cutlist, withPreviews);
}

TEST_F(SmallHost, FindsTheFramesAndTheSoundOfEachMoment)
{
    using Moments = std::vector<std::pair<int, std::string>>;
    struct Case {
        const char* mName;
        // Answers the sequence to look at, which may be a new one around the scene, as nest does.
        std::function<ISequenceRef(const ISequenceRef&)>
            mEdit; // of a scene: frames 11 to 61 of A, then 200 to 250 of B
        Moments mSeen;
        Moments mHeard; // empty: the same
    };
    // Turns a maker of actions into an edit, which changes picture and sound of the first clip and
    // answers the same scene. The edit outlives this call, so it holds inMakeAction by value.
    const auto change = [](auto inMakeAction) {
        return [=](const ISequenceRef& inScene) { return Change(inScene, inMakeAction), inScene; };
    };
    // Picture frames count back from the last one, 60, but sound runs from the out point, 61. So
    // the first moment shows A60 and sounds A61, and moment 49 gives A11 and A12.
    const auto playBackwards = [](const IClipRef& inClip) { return inClip->CreateSetPlayBackwardsAction(true); };
    // Clip frame 200 plays film frame 100, so the film runs at half speed from 0. The scene starts
    // at clip frame 11, which shows 11 / 2 = 5; moment 49 is clip frame 60 and shows 30.
    const auto slowDown = [](const IClipRef& inClip) {
        const IComponentParamEditorRef curve(inClip->GetTimeRemapping()->GetSpeedParam());
        return curve->CreateAddKeyframeAction(ZB::Keyframe<double>(At(200), At(100).ToSeconds()));
    };
    // Adds a transition of 10 frames to picture and sound. Alignment 0.5 centres it on the cut at
    // 50, over frames 45 to 54, where A runs on past its out point to 65 and B begins early at
    // 195. Alignment 0 starts it at the cut.
    const auto dissolve = [](const ISequenceRef& inScene, UInt32 inTrack, int inAt, float inAlignment) {
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
            const ITransitionTrackItemRef transition =
                TrackItemFactory::CreateTransitionTrackItem(MakeObject<TestTransition>(mediaType), At(10), inAlignment);
            Run(ISequenceEditorRef(inScene)->CreateAddTransitionAction(transition, inTrack, At(inAt)));
        }
        return inScene;
    };
    // The film plays scene frames 20 to 59, so its frame 29 is scene frame 49, A60, and frame 30
    // is the first of B. Played backwards it starts with scene frame 59, B209.
    const auto nest = [](const ISequenceRef& inScene) {
        const ISequenceRef film = MakeSequence();
        Place(film, MasterClipFactory::CreateMasterClip(inScene, {}), 20, 60, 0);
        return film;
    };
    const Case cases[] = {
        {"cut", std::identity(), {{0, "A11"}, {49, "A60"}, {50, "B200"}, {99, "B249"}, {100, ""}}, {}},
        {"dissolve",
         [&](const ISequenceRef& inScene) { return dissolve(inScene, /*inTrack=*/0, 50, /*inAlignment=*/0.5f); },
         {{44, "A55"}, {45, "A56 > B195"}, {54, "A65 > B204"}, {55, "B205"}},
         {}},
        {"fade-in over another track",
         [&](const ISequenceRef& inScene) {
             // C lies alone on its track, so the fade has no earlier take to mix it with: frame 10
             // gives A21 from one track and C100 from the other, without a " > ".
             Place(inScene, Import(u"/C"), 100, 130, 10, /*inTrack=*/1);
             return dissolve(inScene, /*inTrack=*/1, 10, /*inAlignment=*/0);
         },
         {{9, "A20"}, {10, "A21 C100"}},
         {}},
        {"speed",
         change([](const IClipRef& inClip) { return inClip->CreateSetPlaybackSpeedAction(2); }),
         {{0, "A11"}, {10, "A31"}},
         {}},
        {"backwards", change(playBackwards), {{0, "A60"}, {1, "A59"}, {49, "A11"}}, {{0, "A61"}, {49, "A12"}}},
        {"speed curve", change(slowDown), {{0, "A5"}, {1, "A6"}, {49, "A30"}}, {}},
        {"speed curve, backwards",
         [&](const ISequenceRef& inScene) { return change(playBackwards)(change(slowDown)(inScene)); },
         {{0, "A30"}, {48, "A6"}, {49, "A5"}},
         {{0, "A30"}}},
        {"frozen picture in two pieces",
         [&](const ISequenceRef& inScene) {
             // The curve must go on before the razor, as Change reaches the first clip only; both
             // pieces then have it. Up to clip frame 40 the picture stands at 0. From there the
             // curve catches up by the film's end, 500 frames in 460: moment 49 is clip frame 60,
             // and 20 * 500 / 460 gives 21.
             change([](const IClipRef& inClip) {
                 const IComponentParamEditorRef curve(inClip->GetTimeRemapping()->GetSpeedParam());
                 return curve->CreateAddKeyframeAction(ZB::Keyframe<double>(At(40), 0));
             })(inScene);
             Run(ISequenceEditorRef(inScene)->CreateRazorAction(At(10)));
             return inScene;
         },
         {{0, "A0"}, {10, "A0"}, {49, "A21"}},
         {}},
        {"subclip",
         [](const ISequenceRef& inScene) {
             // Points on a subclip count from its start: 100 + 10 gives C110. It is placed at 100,
             // right behind the last frame of B.
             const IMasterClipRef part = Import(u"/C")->CreateRangeCopy(At(100), At(200), true, true);
             return Place(inScene, part, 10, 20, 100), inScene;
         },
         {{100, "C110"}},
         {}},
        {"subclip of a film that the user plays at double rate",
         [](const ISequenceRef& inScene) {
             const IMasterClipRef film = Import(u"/C");
             const IMediaRef media = MasterClipUtils::GetMedia(film);
             // The picture goes from 25 to 50 and the sound from 48000 to 96000, so both stay in
             // step. The range is copied afterwards, and must show the same C110 as at the normal
             // rate.
             Run(media->GetStream(kMediaType_Video)->CreateOverrideFrameRateAction(true, FrameRate(50)));
             Run(media->GetStream(kMediaType_Audio)->CreateOverrideFrameRateAction(true, FrameRate(96000)));
             return Place(inScene, film->CreateRangeCopy(At(100), At(200), true, true), 10, 20, 100), inScene;
         },
         {{100, "C110"}},
         {}},
        {"nested sequence", nest, {{0, "A31"}, {29, "A60"}, {30, "B200"}}, {}},
        {"nested sequence, backwards",
         [&](const ISequenceRef& inScene) { return change(playBackwards)(nest(inScene)); },
         {{0, "B209"}, {9, "B200"}, {10, "A60"}},
         {{0, "B210"}, {11, "A60"}}},
        {"multicam clip",
         [&](const ISequenceRef& inScene) {
             Place(inScene, Import(u"/C"), 0, 100, 0, /*inTrack=*/1);
             return change([](const IClipRef& inClip) {
                 const ISequenceContentRef cameras(inClip->GetContent());
                 // Switched on at once, since the returned action that picks a camera runs only
                 // later. Track 1 holds C from scene frame 0, and the nested clip starts at 20,
                 // hence C20.
                 Run(cameras->CreateSetIsMulticamAction(true));
                 return cameras->CreateSelectTrackIndexAction(1);
             })(nest(inScene));
         },
         {{0, "C20"}},
         {}},
        {"soloed track",
         [&](const ISequenceRef& inScene) {
             Place(inScene, Import(u"/C"), 0, 100, 0, /*inTrack=*/1);
             const IAudioTrackGroupRef mix(inScene->GetTrackGroup(kMediaType_Audio));
             // Solo silences the other tracks but does not hide their pictures, so A11 is seen and
             // not heard.
             mix->SetTrackSolo(IAudioTrackRef(ITrackGroupRef(mix)->GetClipTrack(1)), /*inSolo=*/true);
             return inScene;
         },
         {{0, "A11 C0"}},
         {{0, "C0"}}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.mName);
        const ISequenceRef scene = MakeSequence();
        Place(scene, Import(u"/A"), 11, 61, 0);
        Place(scene, Import(u"/B"), 200, 250, 50);
        const ISequenceRef film = test.mEdit(scene);
        ZB::IRenderableCutlistRef cutlist;
        ZB::IRenderableCutlistProviderRef(film)->GetRenderableCutlist(cutlist, /*inCreate=*/true);
        const SN::IAudioGeneratorRef graph = MakeAudioGraph(film);
        for (const auto& [frame, takes] : test.mSeen)
            EXPECT_EQ(ToText(FindPictures(cutlist, At(frame))), takes) << frame;
        for (const auto& [frame, takes] : test.mHeard.empty() ? test.mSeen : test.mHeard)
            EXPECT_EQ(ToText(FindSounds(graph, At(frame))), takes) << frame;
    }
}

TEST_F(SmallHost, NamesEqualPicturesAlike)
{
    // Builds the scene anew, with its own media and master clip, so equal IDs can't come from
    // shared objects.
    const auto getID = [](const std::function<void(const ISequenceRef&)>& inEdit) {
        const ISequenceRef scene = MakeSequence();
        Place(scene, Import(u"/A"), 11, 61, 0);
        inEdit(scene);
        ZB::IRenderableCutlistRef cutlist;
        ZB::IRenderableCutlistProviderRef(scene)->GetRenderableCutlist(cutlist, /*inCreate=*/true);
        return cutlist->GetID();
    };
    const auto keep = [](const ISequenceRef&) {};
    // Slips the picture by one frame: the clip keeps its place and length but shows other frames.
    const auto slip = [](const ISequenceRef& inScene) {
        const TrackItemList items =
            inScene->GetTrackGroup(kMediaType_Video)->GetClipTrack(0)->GetItems(kTrackItemType_Clip);
        Run(ISequenceEditorRef(inScene)->CreateSlipItemsAction(TrackItemSelectionFactory::CreateSelection(items),
                                                               At(1)));
    };
    EXPECT_EQ(getID(keep), getID(keep));
    EXPECT_NE(getID(keep), getID(slip));
}

}
}
