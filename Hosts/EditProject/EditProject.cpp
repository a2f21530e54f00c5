// A host in small, to be read from the top down.
//
//     EditProject                cuts a short film, saves it and opens it again. It draws the timeline at each step, and
//                                lists what a renderer gets
//     EditProject Film.vqproj    opens that project and shows what is in it
#include "Drawing.h"
#include "Effects.h"
#include "Importer.h"
#include "Pictures.h"
#include "Sound.h"
#include <CV/CV.h>
#include <filesystem>
#include <future>
#include <iostream>
#include <stdexcept>

using namespace CV;

namespace {

constexpr FrameRate kFrameRate = qelmediatypes::kFrameRate_VideoPAL;
constexpr FrameRate kSampleRate = qelmediatypes::kFrameRate_Audio48000;

/// What can fail in normal use answers a Result. <CV/Core/Results.h> lists them all.
void Check(Result inResult, const std::string& inWhat)
{
    if (ResultSucceeded(inResult)) return;
    const auto fail = [&](const char* inReason) {
        throw std::runtime_error("Can't " + inWhat + ": " + inReason + ".");
    };
    switch (inResult) {
    case kResult_InvalidPath:
    case kResult_PathNotNormalized: return fail("there is no such file");
    case kResult_AccessDenied: return fail("access is denied");
    case kResult_FileNotCreated: return fail("no file can be made there");
    case kResult_DocumentMalformed:
    case kResult_DocumentVersion:
    case kResult_InterfaceNotSupported: return fail("it is no project, or it is cut off");
    case kResult_Unspecified:
    case kResult_DocumentUnreadable: return fail("it is damaged");
    case kResult_ObjectVersionTooOld:
    case kResult_ObjectVersionUnsupported: return fail("it comes from a version that is no longer read");
    case kResult_ObjectVersionTooNew: return fail("it comes from a later version");
    case kResult_OutOfMemory: return fail("there is not enough memory");
    default: return fail("the system has refused");
    }
}

/// The tour films its own takes, of 20 seconds each: a silent sound file, and what Importer.h reads for the picture.
std::string MakeTake(const std::string& inTitle)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "Takes";
    create_directories(folder);
    const std::string path = folder / inTitle;
    std::ofstream(path + ".take") << "25 500";
    const SN::AudioFileInfo sound{Ulvo::MakeString(path + ".wav"), qelmediatypes::kFrameRate_Audio8000,
                                  ZB::CreateAudioChannelLayout(ZB::kAudioChannelType_Stereo), TickTime(20.0)};
    const auto beSilent = [](const TickTime&, SN::AudioBuffer&) { return kResult_Success; };
    Check(SN::CreateAudioFile(sound, beSilent)->Build(/*inAbort=*/{}, /*inName=*/{}), "record a take");
    return path + ".take";
}

/// What a host does with each file that the user chooses.
IMasterClipRef Import(const std::string& inPath)
{
    MediaDescription file;
    file.mFilePath = Ulvo::MakeString(inPath);
    IMediaInfoRef mediaInfo;
    Check(GetMediaInfoProvider()->FindMediaInfo(file, mediaInfo), "open " + inPath);
    // One will do for the files of this importer. One with several recordings of sound has a media for each.
    IMediaRef media;
    Check(MediaFactory::CreateFileMedia(mediaInfo, file.mOpaqueData, file.mDependencies, /*inFrameRate=*/{},
                                        /*inIgnoreVideo=*/false, /*inIgnoreAudio=*/false, /*inSingleAudioChannel=*/-1,
                                        /*inStreamNumber=*/0, media),
          "import " + inPath);
    return MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode);
}

/// Cuts a film in a project, and hears what each edit has changed.
class CuttingRoom : private Ulvo::Listener {
public:
    explicit CuttingRoom(const IProjectRef& inProject) : mProject(inProject), mExecutor(inProject)
    {
        // A sequence lies in a bin as a master clip, like the takes.
        const IProjectItemRef takes = ProjectItemFactory::CreateBinProjectItem(u"Takes");
        const IProjectItemRef root = mProject->GetRootProjectItem();
        File(takes, root);
        File(ProjectItemFactory::CreateClipProjectItem(MasterClipFactory::CreateMasterClip(mSequence, {})), root);
        for (const IMasterClipRef& take : {mBeach, mGulls, mSunset})
            File(ProjectItemFactory::CreateClipProjectItem(take), takes);

        // Nothing changes but by an action. The project's executor runs it, and can undo it.
        const IClipTrackRef video = TrackFactory::CreateVideoClipTrack(kFrameRate);
        const IClipTrackRef audio = TrackFactory::CreateAudioClipTrack(ZB::kAudioChannelType_Stereo, kSampleRate, {});
        Execute(mEditor->CreateAppendClipTrackAction(ITrackRef(video)));
        Execute(mEditor->CreateAppendClipTrackAction(ITrackRef(audio)));

        qelcore::threads::PumpMainThread();
        Ulvo::StationUtils::AddListener(INotificationRef(mSequence)->GetStationID(), *this);
    }

    void CutTheFilm()
    {
        Place(mBeach, /*inFrom=*/2, /*inTo=*/12, /*inAt=*/0, Placing::kOverwrite);
        Place(mSunset, /*inFrom=*/5, /*inTo=*/15, /*inAt=*/8, Placing::kOverwrite);
        Show("Overwrite: two takes, the second over the end of the first");

        Place(mGulls, /*inFrom=*/4, /*inTo=*/10, /*inAt=*/8, Placing::kInsert);
        Show("Insert: a third one pushes its way in between");

        // Edits that take many flags are also there with names for them: see <CV/Sequence/EditOptions.h>.
        Execute(CreateMoveItemsAction(mEditor, Select(8), TickTime(-8.0), {.mInsert = true, .mRippleDelete = true}));
        Show("Move: the second clip changes places with the first");

        Execute(mEditor->CreateRazorAction(TickTime(11.0)));
        Show("Razor: a cut through all tracks at 11 s");

        Execute(mEditor->CreateRemoveItemsAction(Select(12), /*inRipple=*/true));
        Show("Ripple delete: the second half goes, and the gap closes");

        LengthenTheEnding();
        Show("Trim: the last clip gets what its take has left");

        const TickTime twoSecondsEarlier(-2.0);
        Execute(mEditor->CreateRollItemsAction(Select(0), kSequenceTrimType_Tail, twoSecondsEarlier));
        Show("Roll: the first cut moves, and the film stays as long as it was");

        const ITransitionTrackItemRef dissolve =
            TrackItemFactory::CreateTransitionTrackItem(MakeObject<Dissolve>(), TickTime(2.0), /*inAlignment=*/0.5f);
        Execute(mEditor->CreateAddTransitionAction(dissolve, /*inTrackIndex=*/0, TickTime(11.0)));
        Show("Transition: a dissolve over the second cut");

        BlurTheOpening();
        Show("Effect: the film begins blurred");

        const IMarkersRef markers = IMarkerOwnerRef(mSequence)->GetMarkers();
        Execute(markers->CreateAddMarkerAction(MarkerFactory::CreateMarker(
            u"Music", TickTime(15.0), kTime_Zero, markers->GetSpeed(), markers->GetTimeOffset(), {}, u"Comment")));
        Show("Marker: where the music is to begin");

        mExecutor->Undo(5);
        Show("Undo: the last five edits are taken back");
        mExecutor->Redo(5);
        Show("Redo: and made again");
        Play();
    }

private:
    enum class Placing { kOverwrite, kInsert };

    void Execute(const IActionRef& inAction) { Check(mExecutor->Execute(inAction), "edit"); }

    void File(const IProjectItemRef& inItem, const IProjectItemRef& inBin)
    {
        Execute(mProject->CreateAddItemsAction(ProjectItemFactory::CreateSelection({inItem}),
                                               IProjectItemContainerRef(inBin)));
    }

    /// Puts a part of a take onto the lowest tracks, as a video clip and an audio clip that are linked.
    void Place(const IMasterClipRef& inTake, double inFrom, double inTo, double inAt, Placing inPlacing)
    {
        Execute(inTake->CreateSetInPointAction(kMediaType_Any, TickTime(inFrom)));
        Execute(inTake->CreateSetOutPointAction(kMediaType_Any, TickTime(inTo)));
        const ITrackItemSelectionRef clips =
            TrackItemSelectionFactory::CreateSelection(inTake, kFrameRate, {}, /*inDetachFromMasterClip=*/false,
                                                       TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
        Execute(CreateAddItemsAction(mEditor, clips, TickTime(inAt), {.mInsert = inPlacing == Placing::kInsert}));
    }

    ITrackItemRef GetVideoClip(double inTime) const
    {
        const IClipTrackRef track = mSequence->GetTrackGroup(kMediaType_Video)->GetClipTrack(0);
        return track->GetTrackItem(kTrackItemType_Clip, TickTime(inTime));
    }

    /// Edits work on selections. This one holds the picture at a time and the sound that is linked to it.
    ITrackItemSelectionRef Select(double inTime) const
    {
        const ITrackItemSelectionRef selection = mSequence->GetCurrentSelection();
        selection->Clear();
        selection->AddLink(mSequence->GetLink(GetVideoClip(inTime), /*inSearchGroups=*/true));
        return selection;
    }

    /// A host asks before it edits, as the user drags. The query changes nothing and answers how far the edit can go.
    void LengthenTheEnding()
    {
        const ITrackItemSelectionRef ending = Select(20);
        const TickTime wanted(60.0);
        const TickTime possible = mEditor->QueryTrimItems(ending, kSequenceTrimType_Tail, wanted);
        std::cout << "\nQuery: can the last clip be " << wanted.ToSeconds() << " s longer? It can be "
                  << possible.ToSeconds() << " s longer.\n";
        Execute(mEditor->CreateTrimItemsAction(ending, kSequenceTrimType_Tail, possible));
    }

    /// Four actions that run, and are undone, as one. Keyframes count in the time of the take, not of the film.
    void BlurTheOpening()
    {
        const IComponentChainEditorRef effects(IComponentOwnerRef(GetVideoClip(0))->GetComponentChain());
        const IComponentRef blur = ComponentFactory::CreateVideoFilterComponent(MakeObject<Blur>());
        const IComponentParamEditorRef radius(blur->GetParam(0));

        const ICompoundActionRef edit(Ulvo::CreateClassInstanceRef(kCompoundActionClassID));
        edit->AddAction(effects->CreateAppendComponentAction(blur));
        edit->AddAction(radius->CreateSetTimeVaryingAction(true));
        edit->AddAction(radius->CreateAddKeyframeAction(ZB::Keyframe<float>(TickTime(4.0), 40)));
        edit->AddAction(radius->CreateAddKeyframeAction(ZB::Keyframe<float>(TickTime(6.0), 0)));
        Execute(IActionRef(edit));
    }

    /// A renderer asks the sequence for a cut list of its pictures, which PictureFactory makes, and for a graph of its
    /// sound.
    void Play()
    {
        ZB::IRenderableCutlistRef cutlist;
        Check(ZB::IRenderableCutlistProviderRef(mSequence)->GetRenderableCutlist(cutlist, /*inCreate=*/true),
              "list the pictures");
        // Players have a thread of their own.
        const auto listen = [this, lock = mExecutor->GetDataLock()] { return MakeAudioGraph(mSequence, lock); };
        const SN::IAudioGeneratorRef graph = std::async(std::launch::async, listen).get();
        std::cout << "\nPlay: what a renderer gets\n";
        ListShots("Pictures", mSequence->GetEnd(), kFrameRate, std::bind_front(FindPictures, cutlist));
        ListShots("Sound", mSequence->GetEnd(), kFrameRate, std::bind_front(FindSounds, graph));
    }

    /// Listeners hear nothing until the host pumps. A real one does that in every turn of its event loop.
    void Show(const char* inStep)
    {
        std::cout << '\n' << inStep << '\n';
        DrawTimeline(mSequence);
        qelcore::threads::PumpMainThread();
    }

    /// However many clips an edit has touched, the sequence says once where its picture must be drawn anew.
    void OnMessage(const Message& inMessage) override
    {
        const auto* const change = MessageCast<SequenceChangedMessage>(inMessage);
        if (!change || change->mVideoStart >= change->mVideoEnd) return;
        std::cout << "        heard: the picture has changed from " << std::max(0.0, change->mVideoStart.ToSeconds());
        if (change->mVideoEnd < kTime_Max) std::cout << " s to " << change->mVideoEnd.ToSeconds() << " s\n";
        else std::cout << " s on\n";
    }

    const IProjectRef mProject;
    const IExecutorRef mExecutor;
    const IMasterClipRef mBeach = Import(MakeTake("Beach"));
    const IMasterClipRef mGulls = Import(MakeTake("Gulls"));
    const IMasterClipRef mSunset = Import(MakeTake("Sunset"));
    const ISequenceRef mSequence = SequenceFactory::CreateSequence(
        u"Holiday", kFrameRate, {0, 0, 1920, 1080}, qelmediatypes::kPixelAspectRatio_Square,
        qelmediatypes::kFieldType_Progressive, kSampleRate, ZB::kAudioChannelType_Stereo, /*inSourceFactory=*/{},
        /*inPreviewSettings=*/{}, /*inIsOwnRoot=*/false);
    const ISequenceEditorRef mEditor{mSequence};
};

void MakeProject(const std::string& inPath)
{
    const IProjectSettingsRef settings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
    const IProjectRef project = GetCorvel()->CreateProject(Ulvo::MakeString(inPath), settings);
    CuttingRoom(project).CutTheFilm();
    Check(project->Save(Ulvo::MakeString(inPath), /*inUpdate=*/true, /*inProgress=*/{}), "save " + inPath);
    std::cout << "\nSaved in " << inPath << " and closed\n\n";
}

void OpenProject(const std::string& inPath)
{
    // Otherwise the importer would still be looking for the takes when the film begins.
    DisableAsyncMediaRelinking();
    IProjectRef project;
    Check(GetCorvel()->LoadProject(Ulvo::MakeString(inPath), /*inProgress=*/{}, project), "open " + inPath);
    project->PostProcessLoad(MakeObject<LoadSupport>(project), /*inProgress=*/{});
    std::cout << "Opened " << inPath << '\n';
    DrawProject(project);
}

}

int main(int inArgumentCount, char** inArguments)
{
    Initialize();
    SetMediaInfoProvider(MakeObject<Importer>());
    ZB::SetCutlistFactory(Ulvo::MakeObject<PictureFactory>());
    int exitCode = EXIT_SUCCESS;
    try {
        const bool hasPath = inArgumentCount > 1;
        const std::string path = hasPath ? inArguments[1] : std::filesystem::temp_directory_path() / "Holiday.vqproj";
        if (!hasPath) MakeProject(path);
        OpenProject(path);
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        exitCode = EXIT_FAILURE;
    }
    Shutdown();
    return exitCode;
}
