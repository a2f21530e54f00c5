/*
 * Makes, loads, saves and copies projects, and runs each as the root of its node tree, with
 * numbers for nodes and sequences. A project comes from Create, or from Load followed by
 * PostProcessLoad, which marks it as open. Both forms of Save go through SaveDocument, which takes
 * the whole document into memory before it writes. From constructor to destructor a project stands
 * in one list under sOpenProjectsLock, through which projects find shared sequences, equal paths
 * and edits made through another's history. The dirty state compares two counters with their
 * values at the last save.
 */
#include "RootProjectItem.h"
#include <CV/Clip/IClip.h>
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Content/SequenceContent.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Core/Executor.h>
#include <Core/MessagePool.h>
#include <Core/OutputValue.h>
#include <Core/PostProcessContext.h>
#include <Core/ScopedTimingTrace.h>
#include <Core/Serializer.h>
#include <Project/Project.h>
#include <Project/ProjectItemActions.h>
#include <Project/ProjectLoader.h>
#include <Project/Settings.h>
#include <Sequence/ISequencePrivate.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <limits>
#include <optional>
#include <set>
#include <utility>

namespace CV {

// From this level on, the traces tell how long loads and saves take.
constexpr SInt32 kTraceLevel = 6;

CV_CREATABLE_CLASS(Project)

static const ImmutableString kProjectKey = ImmutableString::CreateStatic("Project");

// All that are open may share sequences, and one file may be open twice.
static constinit Ulvo::CriticalSection sOpenProjectsLock;

// The list holds plain pointers, which keep no project alive, so callers hold sOpenProjectsLock
// for as long as they use them.
static std::vector<Project*>& GetOpenProjects() // never destroyed: static objects of a host may hold projects
{
    static auto& sOpenProjects = *new std::vector<Project*>;
    return sOpenProjects;
}

// Life

Project::Project()
    : Node("Project"),
      mRootItem(this),
      mProjectSettings(MakeObject<ProjectSettings>()),
      mScratchDiskSettings(MakeObject<ScratchDiskSettings>()),
      mWorkspaceSettings(MakeObject<WorkspaceSettings>()),
      mFileCache(GetCorvel()->GetFileCache()),
      mPreviewCache(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID)),
      mVideoPreviewCache(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID))
{
    // Each slot needs an object of its own, because SetCompileSettings copies into what is there
    // instead of replacing it.
    for (ICompileSettingsRef& settings : mCompileSettings) settings = MakeObject<CompileSettings>();
    mExecutor = Executor::Create();
    RegisterChild(INodePrivateRef(mExecutor));
    mSavedChangeIndex = mExecutor->GetChangeIndex();
    const Ulvo::CriticalSectionLock lock(sOpenProjectsLock);
    // The project enters the list only when mExecutor is set, since IsEditedThroughAnother asks
    // the executor of each listed project from whatever project gets a message.
    GetOpenProjects().push_back(this);
}

Project::~Project()
{
    {
        // The project leaves the list before anything else is taken down. From here on
        // IsKnownToAProject no longer counts it, so a sequence that only this project had is seen
        // as free. The inner block gives the lock back before the remaining steps.
        const Ulvo::CriticalSectionLock lock(sOpenProjectsLock);
        std::erase(GetOpenProjects(), this);
    }
    ReleaseDVDCircles();
    // This comes before the members go, so that all nodes below withdraw their numbers.
    SetRootNode(nullptr);
    UnregisterChild(INodePrivateRef(mExecutor));
    HandOverSequences();
    ReleaseRenderedFiles();
}

// Derives the settings for video previews from those of the project. Create and SetProjectSettings
// put the result into the last slot of mCompileSettings, so that it follows each change of the
// project settings.
static ICompileSettingsRef MakeVideoPreviewCompileSettings(const IProjectSettingsRef& inProjectSettings)
{
    const IVideoCompileSettingsRef video = inProjectSettings->GetVideoCompileSettings();
    const ICompileSettingsRef settings = MakeObject<CompileSettings>();
    settings->SetCompilerClassIDFourCC(video->GetVideoCompilerClassIDFourCC());
    settings->SetCompilerFourCC(video->GetVideoFileTypeFourCC());
    settings->SetCompilerPrefsData(inProjectSettings->GetCompilerPrefsData());
    settings->SetVideoCompileSettings(video);
    return settings;
}

ProjectRef Project::Create(const UTF16String& inFilePath, const IProjectSettingsRef& inProjectSettings)
{
    QELCORE_REQUIRE(inProjectSettings != NULL);
    const auto project = MakeObject<Project>();
    project->mPath = inFilePath;
    project->mName = inFilePath;
    project->mProjectSettings = inProjectSettings;
    project->mCompileSettings.back() = MakeVideoPreviewCompileSettings(inProjectSettings);
    const RootProjectItemRef rootItem = RootProjectItem::Create(u"Root Bin");
    rootItem->SetProject(project);
    project->mRootItem = rootItem;
    project->SetRootNode(project.Get());
    // A new project counts as open at once, whereas a loaded one has to wait for the end of
    // PostProcessLoad.
    project->mIsOpen = true;
    return project;
}

// outProject is set only on success, and the result of the reader is passed on as it is, including
// a success that says more than kResult_Success. The project isn't open yet when this returns.
Result Project::Load(const UTF16String& inFilePath, const IProgressRef& inProgress, ProjectRef& outProject)
{
    const ScopedTimingTrace trace("CV.Project.Load", kTraceLevel, "Loading project file");
    SInt32 version = 0;
    UlvoUnknownRef loadedProject;
    const bool isFast = ProjectLoader::ShouldUseFastReader(inFilePath, version);
    // The fast reader makes all other objects first, and would fail at the first class that it doesn't know.
    if (version > static_cast<SInt32>(kStored.mVersion)) return kResult_ObjectVersionTooNew;
    const Result result = isFast ? ProjectLoader::LoadProject(inFilePath, inProgress, loadedProject)
                                 : Serializer::LoadObject(inFilePath, kProjectKey, inProgress, loadedProject);
    if (!ResultSucceeded(result)) return result;
    QELCORE_ASSERT(loadedProject != NULL);
    const ProjectRef project(loadedProject);
    // The document may hold an object of another class under the project's key; the conversion
    // then gives null.
    if (!project) return Ulvo::kResult_InterfaceNotSupported;
    project->SetPath(inFilePath);
    // A version of 0 leaves mLoadedVersion as reading has set it. PostProcessLoad needs the value
    // to tell whether the document had scratch folders.
    if (version != 0) project->mLoadedVersion = static_cast<UInt32>(version);
    outProject = project;
    return result;
}

// One sequence of calls serves both reading and writing, so a new part needs a version check that
// holds in both directions. Example: a document of version 20 brings scratch disk settings but no
// workspace, and mWorkspaceSettings stays the object that the constructor made.
void Project::Serialize(StoredPart& ioPart)
{
    static constexpr const char* kCompileSettingsKeys[] = {"MovieCompileSettings", "StillCompileSettings",
                                                           "AudioCompileSettings", "CustomCompileSettings"};
    ioPart.RequireVersion(15, "Project", kStored.mVersion);
    if (ioPart.IsReading()) mLoadedVersion = ioPart.GetVersion();
    Node::Serialize(ioPart);
    ioPart.Object("RootProjectItem", mRootItem);
    ioPart.Object("ProjectSettings", mProjectSettings);
    for (std::size_t type = 0; type < std::size(kCompileSettingsKeys); ++type)
        ioPart.Object(kCompileSettingsKeys[type], mCompileSettings[type]);
    UInt64 nextSequenceID = mNextSequenceID; // stored with 64 bits, of which the upper ones say nothing
    ioPart.Value("NextSequenceID", nextSequenceID);
    ioPart.Value("NextID", mNextNodeID);
    ioPart.Object("VideoPreviewCompileSettings", mCompileSettings.back());
    if (ioPart.GetVersion() >= 20) ioPart.Object("ScratchDiskSettings", mScratchDiskSettings);
    if (ioPart.GetVersion() >= 21) ioPart.Object("ProjectWorkspace", mWorkspaceSettings);
    if (ioPart.IsWriting()) return;
    // Tells ReadScratchDiskPreferences whether the folders come from the document or are just the
    // defaults of the constructor.
    mHasScratchFolders = ioPart.GetVersion() >= 20;
    // The other methods use mRootItem without a check, so a document without one is refused here.
    if (!mRootItem) throw exIllegalData(u"A project without its root bin");
    // Keeps the lower 32 bits: a stored 0x100000005 becomes 5. If that number is taken or 0,
    // NewSequenceID moves on from it.
    mNextSequenceID = static_cast<UInt32>(nextSequenceID);
    // The nodes join the tree last, when the root bin and both counters have been read.
    SetRootNode(this);
}

// With inUpdate false this writes a copy, such as a backup: the path, the name and the dirty state
// stay as they were.
Result Project::Save(const UTF16String& inFilePath, bool inUpdate, const IProgressRef& inProgress)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    // The folders must be in mScratchDiskSettings before SaveDocument takes the document into
    // memory.
    ReadScratchDiskPreferences();
    // Taken before the save, so that edits made during it still count as unsaved. If the index is
    // 7 here and an edit raises it to 8 while the file is written, 7 is noted as saved and the
    // project stays dirty.
    const UInt32 changeIndex = mExecutor->GetChangeIndex(), markCount = mMarkCount; // the host may go on editing
    const Result result = SaveDocument(inFilePath, inFilePath, inProgress, [&](const OutputValueTree& inTree) {
        return Serializer::WriteTree(inTree, kProjectKey, inFilePath, inProgress);
    });
    if (!ResultSucceeded(result) || !inUpdate) return result;
    // This has to come before SetPath, as it needs the old path. Another open project with the
    // same path may still need the files registered under it, so they are taken over only if there
    // is none.
    if (HasPathAlone()) mFileCache->TakeOverUnneededFiles(mPath, mKey); // what a host has registered under it
    SetPath(inFilePath);
    mSavedMarkCount = markCount;
    mSavedChangeIndex = changeIndex;
    NotifyDirect(ProjectDirtyMessage(this));
    return result;
}

// The key differs from a file path, so this can run while a file is being saved. The empty path
// turns off the traces. Neither the path nor the dirty state changes.
Result Project::Save(const IProgressRef& inProgress, std::string& outText)
{
    return SaveDocument(mKey + u" as a text", {}, inProgress, [&](const OutputValueTree& inTree) {
        return Serializer::WriteTree(inTree, inProgress, outText);
    });
}

// The documents that are being saved. A host may start a further save whenever it hears of the progress of one.
static std::set<ConstString>& GetRunningSaves() // never destroyed, as the projects
{
    static auto& sRunningSaves = *new std::set<ConstString>;
    return sRunningSaves;
}

namespace {
// Marks the files that one save keeps. Unless that save succeeds, it is as if it had never been there.
class DeletionTag {
public:
    // insert reports false if the key is already there. A second save of the same document thus
    // learns that it isn't alone, and its destructor leaves the entry to the save that made it.
    explicit DeletionTag(const ConstString& inKey)
        : mFileCache(GetCorvel()->GetFileCache()),
          mKey(inKey),
          mTag(mFileCache->GetDeletionTag()),
          mIsAlone(GetRunningSaves().insert(inKey).second)
    {
    }
    // A copy would revert the tag and erase the key a second time.
    DeletionTag(const DeletionTag&) = delete;
    ~DeletionTag()
    {
        // Covers each way out of SaveDocument before Commit: an error, a cancellation, an
        // exception or a refused second save.
        if (!mIsCommitted) mFileCache->RevertTag(mKey, mTag);
        if (mIsAlone) GetRunningSaves().erase(mKey);
    }
    /// Whether no other save of the document is under way.
    bool IsAlone() const { return mIsAlone; }
    void Commit()
    {
        mFileCache->CommitTag(mKey, mTag);
        mIsCommitted = true;
    }
    UInt32 Get() const { return mTag; }

private:
    IFileCacheRef mFileCache;
    ConstString mKey;
    UInt32 mTag;
    bool mIsAlone, mIsCommitted = false;
};
}

// Works in three stages: PreProcessSave and MakeTree build the document, inWrite puts it where it
// belongs, and the tag is committed if that has succeeded. inKey names the running save and its
// files in the cache; inFilePath is empty when no file is written.
template <class Write>
Result Project::SaveDocument(const ConstString& inKey, const UTF16String& inFilePath, const IProgressRef& inProgress,
                             const Write& inWrite)
{
    const auto startTrace = [&](std::optional<ScopedTimingTrace>& outTrace, const char* inName) {
        if (!inFilePath.empty()) outTrace.emplace("CV.Project.Save", kTraceLevel, inName);
    };
    DeletionTag tag(inKey);
    if (!tag.IsAlone()) return kResult_SaveUnderWay;

    // Whenever the host hears of the progress, it may edit or save a backup. So it hears nothing before all is in here.
    OutputValueTree document;
    {
        const NamesOfChosenCameras names;
        std::optional<ScopedTimingTrace> trace;
        startTrace(trace, "Preprocessing project save");
        // The context carries the number of the tag to the items, so PreProcessSave has to run
        // while the tag is still uncommitted.
        PreProcessContext context(inKey, static_cast<SInt32>(tag.Get()), inFilePath);
        mRootItem->PreProcessSave(context);
        const Result result = Serializer::MakeTree(UlvoUnknownRef(this), kProjectKey, {}, /*inStepCount=*/0, document);
        if (!ResultSucceeded(result)) return result;
    }

    // One step each goes to the pass before the writing and to the end.
    constexpr SInt64 kWritingShare = 18, kWritingPhases = 2;
    // The range has 20 steps: 1 for the pass before the writing, 18 for the writing and 1 for the
    // end. Advance returns true if the host has canceled.
    ProgressRange progress(inProgress, kWritingShare + 2);
    if (progress.Advance()) return kResult_Canceled;
    Result result = kResult_Success;
    {
        const ProgressRange writing(inProgress, kWritingPhases, kWritingShare);
        // Without a progress nobody needs the count, which spares a walk through the tree.
        const auto nodeCount = static_cast<SInt64>(inProgress ? GetSubtreeNodeCount(/*inDocumentOnly=*/true) : 0);
        // The first of the two phases passes in one go, because its nodes have already been put
        // into the tree without a report.
        const bool isCanceled = ProgressRange(inProgress, nodeCount).Advance(nodeCount);
        std::optional<ScopedTimingTrace> trace;
        startTrace(trace, "Writing project to disk");
        // After a cancellation inWrite isn't called at all, so an existing file keeps its content.
        result = isCanceled ? kResult_Canceled : inWrite(document);
    }
    if (ResultSucceeded(result)) {
        // Reached only after a successful write. Otherwise the tag is still uncommitted when it
        // goes out of scope, and its destructor reverts it.
        tag.Commit();
        mFileCache->TakeOverUnneededFiles(inKey, mKey);
    }
    // A cancellation at this point is ignored, since the document has already been written.
    progress.Advance();
    return result;
}

// The copy is made by the serializer, so it has what a stored document would have. If cloning
// gives no object, the result is null.
IProjectRef Project::CopyProject(const IProgressRef& inProgress)
{
    constexpr SInt64 kPercent = 100, kPhases = 2;
    const ProgressRange progress(inProgress, kPercent), copying(inProgress, kPhases, kPercent);
    ProjectRef copy;
    Serializer::CloneObject(ProjectRef(this), inProgress, copy);
    if (copy) ShareRenderedFilesWith(*copy.Get()); // this project may play others before the copy can ask
    return copy;
}

UInt32 Project::GetPostProcessLoadObjectCount()
{
    PostProcessObjectSet objects;
    mRootItem->CountPostProcessLoadObjects(objects);
    return static_cast<UInt32>(objects.GetCount());
}

// Completes a project after Load. The order matters: the root item needs its project before its
// own pass, and the deferred sequences have to wait until that pass has brought in the others.
void Project::PostProcessLoad(const IProjectLoadSupportRef& inProjectLoadSupport, const IProgressRef& inProgress)
{
    QELCORE_REQUIRE(inProjectLoadSupport != NULL);
    MessagePool pool;
    // Documents before version 20 have no scratch folders, and writing the defaults would
    // overwrite the user's preferences. Loads of another type than opening leave the preferences
    // alone too.
    if (inProjectLoadSupport->GetLoadType() == kProjectLoadType_Open && mLoadedVersion >= 20)
        WriteScratchDiskPreferences();
    mRootItem->SetProject(this);
    ProjectLoadPostProcessContext context(this, inProgress);
    mRootItem->PostProcessLoad(inProjectLoadSupport, context);
    // Sequences without a usable number get one only now, when the numbers that the document
    // brings are known; an earlier choice could have taken one of them. The exchange empties the
    // member before the loop, so nothing is handled twice.
    for (const ISequenceRef& sequence : std::exchange(mUnnumberedSequences, {}))
        AddSequence(sequence, /*inDeferIfUnnumbered=*/false);
    mVideoPreviewCache->Compact();
    // Set before the pool sends its messages, so that their receivers find the project open.
    mIsOpen = true;
    pool.BroadcastMessages();
}

// Name and dirty state

std::vector<ProjectRef> Project::GetOtherProjects() const
{
    // The references are made under the lock, so the caller can go on using the projects after it
    // has been released.
    const Ulvo::CriticalSectionLock lock(sOpenProjectsLock);
    std::vector<ProjectRef> projects(GetOpenProjects().begin(), GetOpenProjects().end());
    std::erase_if(projects, [this](const ProjectRef& inProject) { return inProject.Get() == this; });
    return projects;
}

bool Project::HasPathAlone() const
{
    const Ulvo::CriticalSectionLock lock(sOpenProjectsLock);
    // An empty path doesn't count as the project's own, so an unsaved project gets false.
    return !mPath.empty() && std::ranges::none_of(GetOpenProjects(), [this](const Project* inProject) {
        return inProject != this && inProject->mPath == mPath;
    });
}

void Project::SetPath(const UTF16String& inFilePath)
{
    mPath = inFilePath;
    mName = Ulvo::PathUtils::GetFullFilePart(inFilePath);
    NotifyDirect(ProjectNameChangedMessage(this));
}

bool Project::IsProjectDirty() const
{
    // The test is for difference, not for greater: when the change index returns to its saved
    // value, the project is clean again. Marks don't go back, so after MarkProjectAsDirty only a
    // save with inUpdate helps.
    return mMarkCount != mSavedMarkCount || mExecutor->GetChangeIndex() != mSavedChangeIndex;
}

void Project::MarkProjectAsDirty()
{
    ++mMarkCount;
    NotifyDirectWithoutLock(ProjectDirtyMessage(this));
}

// An edit of a scene that projects share goes into the history of one, but the others save the scene too.
bool Project::IsEditedThroughAnother() const
{
    // If this project's own executor is at work, the edit goes into its own history and the change
    // index tells of it. A mark besides would keep the project dirty even when that index returns
    // to its saved value.
    if (mExecutor->IsBusy()) return false;
    const Ulvo::CriticalSectionLock lock(sOpenProjectsLock);
    return std::ranges::any_of(GetOpenProjects(),
                               [](const Project* inProject) { return inProject->mExecutor->IsBusy(); });
}

// Gets the messages of the executor too, as the constructor registers it as a child. That is how
// the message which SetProjectSettings gives to the executor comes back here and sets off the
// dropping of previews.
void Project::OnChildMessage(const Message& inMessage)
{
    if (IsEditedThroughAnother()) MarkProjectAsDirty();
    if (MessageCast<ProjectSettingsChangedMessage>(inMessage)) DropPreviewsOfOtherFieldType();
    const auto* const message = MessageCast<ExecutorChangeIndexChangedMessage>(inMessage);
    if (!message) return;
    const IExecutorRef& inExecutor = message->mParam1;
    QELCORE_ASSERT(inExecutor == mExecutor);
    NotifyDirect(ProjectDirtyMessage(this));
}

// Settings

IProjectSettingsRef Project::GetProjectSettings() const
{
    const IProjectSettingsRef settings = MakeObject<ProjectSettings>();
    settings->Copy(mProjectSettings);
    return settings;
}

// Hands out the project's own object, not a copy as GetProjectSettings does. A change to it would
// get round SetProjectSettings, leaving the preview settings as they were and sending no message.
IProjectSettingsRef Project::GetReadOnlyProjectSettings() const { return mProjectSettings; }

static qelmediatypes::FieldType GetFieldType(const ICompileSettingsRef& inSettings)
{
    return inSettings->GetVideoCompileSettings()->GetVideoFieldType();
}

void Project::SetProjectSettings(const IProjectSettingsRef& inProjectSettings)
{
    QELCORE_REQUIRE(inProjectSettings != NULL);
    // The project keeps a copy, so later changes to the caller's object don't reach it.
    const IProjectSettingsRef settings = MakeObject<ProjectSettings>();
    settings->Copy(inProjectSettings);
    const ICompileSettingsRef previewSettings = MakeVideoPreviewCompileSettings(inProjectSettings);
    // Must be read before the last slot is replaced below, as that slot is the only place it is
    // taken from.
    const auto oldFieldType = GetFieldType(mCompileSettings.back());
    const bool changesFieldType = GetFieldType(previewSettings) != oldFieldType;
    mProjectSettings = settings;
    mCompileSettings.back() = previewSettings;
    Notify(ProjectSettingsChangedMessage(this));
    if (!changesFieldType) return;

    // Dropping previews can't be taken back, so it waits for a message, which comes only if the whole edit succeeds.
    if (!mFieldTypeOfPreviews) mFieldTypeOfPreviews = oldFieldType;
    // Goes through the executor, not through this node, so that it arrives in OnChildMessage.
    mExecutor->Notify(ProjectSettingsChangedMessage(this));
}

void Project::DropPreviewsOfOtherFieldType()
{
    // Compares the type from before the first change with the present one. If an edit goes from A
    // to B and back to A, the member still holds A and the previews stay. The exchange clears it,
    // so a further message drops nothing until the type changes again.
    const auto fieldType = std::exchange(mFieldTypeOfPreviews, std::nullopt);
    if (!fieldType || fieldType == GetFieldType(mCompileSettings.back())) return;
    FindWhoElsePlays(); // they keep theirs
    mVideoPreviewCache->SetAllPreviewMediaOffline(mKey);
}

// The common part of both proxy settings: exactly one of video and audio is exported, and whatever
// would follow an ordinary export is off.
static ICompileSettingsRef MakeProxyCompileSettings(bool inVideo)
{
    const ICompileSettingsRef settings = MakeObject<CompileSettings>();
    settings->SetExportVideo(inVideo);
    settings->SetExportAudio(!inVideo);
    settings->SetAddToProjectWhenFinished(false);
    settings->SetBeepWhenFinished(false);
    settings->SetExportWorkAreaOnly(false);
    settings->SetEmbedProjectLink(false);
    return settings;
}

static ICompileSettingsRef MakeVideoProxyCompileSettings(const IProjectSettingsRef& inProjectSettings)
{
    const IVideoCompileSettingsRef video = inProjectSettings->GetVideoProxyCompileSettings();
    const ICompileSettingsRef settings = MakeProxyCompileSettings(/*inVideo=*/true);
    settings->SetCompilerClassIDFourCC(video->GetVideoCompilerClassIDFourCC());
    settings->SetCompilerFourCC(video->GetVideoFileTypeFourCC());
    settings->SetVideoCompileSettings(video);
    return settings;
}

static ICompileSettingsRef MakeAudioProxyCompileSettings(const IProjectSettingsRef& inProjectSettings)
{
    constexpr UInt32 kWave = MakeFourCC("WAVE");
    const ICompileSettingsRef settings = MakeProxyCompileSettings(/*inVideo=*/false);
    settings->SetCompilerClassIDFourCC(kWave);
    settings->SetCompilerFourCC(kWave);
    settings->SetAudioCompileSettings(inProjectSettings->GetAudioProxyCompileSettings());
    return settings;
}

// Proxy settings aren't stored but derived from the project settings at each call. For the other
// types the caller gets a copy, so changes to it have no effect until they are given to
// SetCompileSettings. An unknown type gives default settings.
ICompileSettingsRef Project::GetCompileSettings(UInt32 inType) const
{
    if (inType == kCompileSettingsType_VideoProxy) return MakeVideoProxyCompileSettings(mProjectSettings);
    if (inType == kCompileSettingsType_AudioProxy) return MakeAudioProxyCompileSettings(mProjectSettings);
    const ICompileSettingsRef settings = MakeObject<CompileSettings>();
    if (inType >= kCompileSettingsType_Movie && inType <= kCompileSettingsType_VideoPreview)
        settings->Copy(mCompileSettings[inType - kCompileSettingsType_Movie]);
    else QELCORE_ASSERT(false, "Invalid Compile Settings type!");
    return settings;
}

void Project::SetCompileSettings(UInt32 inType, const ICompileSettingsRef& inSettings)
{
    if (inType < kCompileSettingsType_Movie || inType > kCompileSettingsType_VideoPreview) {
        QELCORE_ASSERT(false, "Invalid Compile Settings flag!");
        return;
    }
    // Custom settings are taken once: the first call sets the flag below, and later ones return
    // without a word.
    if (inType == kCompileSettingsType_Custom && mHasCustomCompileSettings) return;
    // The types follow one another, so the distance from kCompileSettingsType_Movie is the slot: 0
    // for Movie, the last one for VideoPreview.
    mCompileSettings[inType - kCompileSettingsType_Movie]->Copy(inSettings);
    mHasCustomCompileSettings |= inType == kCompileSettingsType_Custom;
}

IWorkspaceSettingsRef Project::GetWorkspaceSettings() const { return mWorkspaceSettings; }
void Project::SetCurrentWorkspaceXML(const std::string& inXML) { mWorkspaceSettings->SetWorkspaceDefinition(inXML); }
void Project::SetCurrentWorkspaceName(const std::string& inName) { mWorkspaceSettings->SetWorkspaceName(inName); }

namespace {
// A scratch folder: the application's preference for it, and where a project keeps it.
struct ScratchDiskFolder {
    const ImmutableString& mKey;
    UTF16String (IScratchDiskSettings::*mGet)() const;
    void (IScratchDiskSettings::*mSet)(const UTF16String&);
};
using Settings = IScratchDiskSettings;
// The transfer media folder has to stay last, because ReadScratchDiskPreferences recognizes it by
// its position and gives it another default. New folders go before it.
const ScratchDiskFolder kScratchDiskFolders[] = {
    {kPrefsScratchDisksFirstVideoCaptureFolder, &Settings::GetCapturedVideoLocation,
     &Settings::SetCapturedVideoLocation},
    {kPrefsScratchDisksFirstAudioCaptureFolder, &Settings::GetCapturedAudioLocation,
     &Settings::SetCapturedAudioLocation},
    {kPrefsScratchDisksFirstVideoPreviewFolder, &Settings::GetVideoPreviewLocation, &Settings::SetVideoPreviewLocation},
    {kPrefsScratchDisksFirstAudioPreviewFolder, &Settings::GetAudioPreviewLocation, &Settings::SetAudioPreviewLocation},
    {kPrefsScratchDisksFirstDVDEncodingFolder, &Settings::GetDVDEncodingLocation, &Settings::SetDVDEncodingLocation},
    {kPrefsScratchDisksTransferMediaFolder, &Settings::GetTransferMediaLocation, &Settings::SetTransferMediaLocation},
};
}

// The folders that differ from user to user and from place to place are stored by what they are.
static UTF16String MakeScratchDiskFolderPlaceholder(const UTF16String& inFolder, const UTF16String& inProjectPath)
{
    using namespace Ulvo::PathUtils;
    if (inFolder.empty()) return inFolder;
    // Both sides are compared with a trailing slash, so "/p" matches the project "/p/a", whose
    // directory is "/p/". A folder that matches neither place, such as one that is already a
    // placeholder, is returned as it came in.
    const UTF16String folder = AddTrailingSlash(inFolder);
    if (folder == AddTrailingSlash(Ulvo::DirectoryRegistry::FindDirectory("userdocuments")))
        return kPrefsScratchDisksFolderMyDocuments;
    if (folder == GetFullDirectoryPart(inProjectPath)) return kPrefsScratchDisksFolderSameAsProject;
    return inFolder;
}

// Under this key the application notes which folder the opening of a project has set. It isn't persistent.
static ImmutableString GetKeyOfOpenedFolder(const ScratchDiskFolder& inFolder)
{
    return ImmutableString::CreateDynamic(std::string(std::string_view(inFolder.mKey)) + ".Opened");
}

// Takes over the application's folders unless they merely come from a project that was opened.
// Suppose opening one project has set a preference to "/a". While it is still "/a", another
// project with folders of its own keeps them. Once the user chooses "/c", it differs from the
// noted "/a", and the next save takes it into the project.
void Project::ReadScratchDiskPreferences()
{
    for (const ScratchDiskFolder& folder : kScratchDiskFolders) {
        const bool isTransferMedia = &folder == std::end(kScratchDiskFolders) - 1;
        const UTF16String text =
            GetPreference(folder.mKey, isTransferMedia ? kPrefsScratchDisksFolderSameAsProject : UTF16String());
        UTF16String openedFolder;
        const bool isOfAProject =
            IPropertiesRef(GetCorvel())->GetValue(GetKeyOfOpenedFolder(folder), openedFolder) && openedFolder == text;
        // A project without folders of its own takes the preference in any case, whoever has set
        // it.
        if (isOfAProject && mHasScratchFolders) continue;
        (mScratchDiskSettings.Get()->*folder.mSet)(MakeScratchDiskFolderPlaceholder(text, mPath));
    }
    mHasScratchFolders = true;
}

// Writes the same text under both keys. ReadScratchDiskPreferences relies on that: as long as they
// are equal, the preference stems from an opened project and not from the user.
void Project::WriteScratchDiskPreferences() const
{
    const IPropertiesRef preferences(GetCorvel());
    for (const ScratchDiskFolder& folder : kScratchDiskFolders) {
        const UTF16String text = (mScratchDiskSettings.Get()->*folder.mGet)();
        preferences->SetValue(folder.mKey, text, /*inPersistent=*/true);
        preferences->SetValue(GetKeyOfOpenedFolder(folder), text, /*inPersistent=*/false);
    }
}

// Items

IProjectItemRef Project::GetRootProjectItem() const { return mRootItem.Get(); }

bool Project::QueryAddItems(const IProjectItemSelectionRef& inSelection, const IProjectItemContainerRef& inTarget,
                            SInt32& outWhyNot)
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(IProjectItemContainerRef(inSelection) != NULL);
    QELCORE_REQUIRE(inTarget != NULL);
    // An empty selection gives false without a reason: outWhyNot stays untouched, because the
    // target isn't asked.
    return !IProjectItemContainerRef(inSelection)->IsEmpty() &&
           IProjectItemContainerActionsRef(inTarget)->QueryAddItems(inSelection, outWhyNot);
}

bool Project::QueryMoveItems(const IProjectItemSelectionRef& inSelection, const IProjectItemContainerRef& inTarget,
                             SInt32& outWhyNot)
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(IProjectItemContainerRef(inSelection) != NULL);
    QELCORE_REQUIRE(inTarget != NULL);
    return !IProjectItemContainerRef(inSelection)->IsEmpty() &&
           IProjectItemContainerActionsRef(inTarget)->QueryMoveItems(inSelection, outWhyNot);
}

// Only makes the action, without the checks of QueryMoveItems and without executing it.
IActionRef Project::CreateMoveItemsAction(const IProjectItemSelectionRef& inSelection,
                                          const IProjectItemContainerRef& inTarget)
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(inTarget != NULL);
    return IProjectItemContainerActionsRef(inTarget)->CreateMoveItemsAction(inSelection);
}

bool Project::QueryDeleteItems(const IProjectItemSelectionRef& inSelection, SInt32& outWhyNot)
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(IProjectItemContainerRef(inSelection) != NULL);
    ProjectItemList items;
    IProjectItemContainerRef(inSelection)->GetItems(items);
    // all_of is true for an empty list, hence the separate test. It stops at the first item that
    // refuses, so outWhyNot comes from that one.
    return !items.empty() && std::all_of(items.begin(), items.end(), [&](const IProjectItemRef& inItem) {
        return IProjectItemActionsRef(inItem)->QueryDeleteItem(outWhyNot);
    });
}

// Sequences

ISequenceRef Project::FindSequence(UInt32 inSequenceID) const
{
    const auto found = mSequences.find(inSequenceID);
    return found == mSequences.end() ? ISequenceRef() : found->second;
}

// A document may leave the counter so high that it starts again.
UInt32 Project::NewSequenceID()
{
    while (mNextSequenceID == 0 || mSequences.contains(mNextSequenceID)) ++mNextSequenceID;
    // 0 means that a sequence has no number, so the loop passes over it. With the counter at
    // 0xFFFFFFFF that number is given out and the counter wraps to 0; the next call starts from 1.
    return mNextSequenceID++;
}

// Keeps the number that the sequence brings if it is free here. During a load inDeferIfUnnumbered
// puts off the others until PostProcessLoad calls again with false.
void Project::AddSequence(const ISequenceRef& inSequence, bool inDeferIfUnnumbered)
{
    QELCORE_REQUIRE(inSequence != NULL);
    if (KnowsSequence(inSequence)) return;
    const UInt32 formerID = inSequence->GetSequenceID();
    const bool needsNumber = formerID == 0 || mSequences.contains(formerID);
    if (needsNumber && inDeferIfUnnumbered) {
        mUnnumberedSequences.push_back(inSequence);
        return;
    }
    // A node handle can't be made from a value directly, so a map with one entry provides the one
    // that PutBackSequence takes.
    SequenceMap entry{{needsNumber ? NewSequenceID() : formerID, inSequence}};
    PutBackSequence(entry.extract(entry.begin()));
    if (!needsNumber) return;
    // Its effects may have found the first owner of the number.
    mExecutor->ExecuteWithoutUndo(
        ISequencePrivateRef(inSequence)->CreateSetSequenceIDAction(inSequence->GetSequenceID()),
        /*inNotify=*/true, /*inQuiet=*/false);
}

// Finding the number isn't enough, as another sequence may have it here. The answer also depends
// on the sequence's present number, so map and sequence must change together.
bool Project::KnowsSequence(const ISequenceRef& inSequence) const
{
    return FindSequence(inSequence->GetSequenceID()) == inSequence;
}

static bool IsKnownToAProject(const ISequenceRef& inSequence)
{
    const Ulvo::CriticalSectionLock lock(sOpenProjectsLock);
    return std::ranges::any_of(GetOpenProjects(),
                               [&](const Project* inProject) { return inProject->KnowsSequence(inSequence); });
}

// Returns the entry so that PutBackSequence can restore it. If sequence 5 leaves its last project,
// its own number becomes 0, but the key of the entry still says 5. The result is empty if the
// sequence wasn't registered here.
Project::SequenceMap::node_type Project::RemoveSequence(const ISequenceRef& inSequence)
{
    QELCORE_REQUIRE(inSequence != NULL);
    QELCORE_REQUIRE(inSequence->GetSequenceID() != 0);
    QELCORE_ASSERT(KnowsSequence(inSequence), "A sequence that leaves the project was not registered.");
    if (!KnowsSequence(inSequence)) return {};
    SequenceMap::node_type entry = mSequences.extract(inSequence->GetSequenceID());
    // Asked after the extraction, so this project no longer counts. If another one still has the
    // sequence, it stays in use and keeps its number.
    if (!IsKnownToAProject(inSequence)) {
        const ISequencePrivateRef sequence(inSequence);
        sequence->SetInUse(false);
        sequence->SetSequenceID(0);
    }
    return entry;
}

void Project::PutBackSequence(SequenceMap::node_type inEntry)
{
    if (!inEntry) return;
    const ISequenceRef sequence = inEntry.mapped();
    const UInt32 formerID = sequence->GetSequenceID();
    // A sequence that another project has goes by its present number; otherwise the key of the
    // entry tells the one it had. IsKnownToAProject takes the lock itself and is called before it
    // is taken here.
    UInt32 sequenceID = IsKnownToAProject(sequence) ? formerID : inEntry.key();

    const Ulvo::CriticalSectionLock lock(sOpenProjectsLock);
    // A number is taken if a different sequence has it in this project or in another that shares
    // this sequence. Example: a shared sequence has 5, but 5 belongs to another one here. New
    // numbers are tried until one is free in all these projects, and each of them then files the
    // sequence under it.
    const auto isTaken = [&](const Project* inProject) {
        const ISequenceRef owner = inProject->FindSequence(sequenceID);
        return owner && owner != sequence && (inProject == this || inProject->KnowsSequence(sequence));
    };
    while (std::ranges::any_of(GetOpenProjects(), isTaken)) sequenceID = NewSequenceID();
    for (Project* const project : GetOpenProjects())
        if (project->KnowsSequence(sequence)) project->FileSequence(project->mSequences.extract(formerID), sequenceID);
    FileSequence(std::move(inEntry), sequenceID);

    const ISequencePrivateRef numbered(sequence);
    // Has to follow the loop above, in which KnowsSequence and extract still find the sequence by
    // its former number.
    numbered->SetSequenceID(sequenceID);
    if (!numbered->IsInUse()) numbered->SetInUse(true);
}

// Changes the key within the extracted entry. The number must be free in this map, since insert
// would drop an entry whose key is taken; PutBackSequence sees to that beforehand.
void Project::FileSequence(SequenceMap::node_type inEntry, UInt32 inSequenceID)
{
    inEntry.key() = inSequenceID;
    // Keeps the counter behind the highest number filed. For 0xFFFFFFFF the sum wraps to 0, and
    // max leaves the counter as it is.
    mNextSequenceID = std::max(mNextSequenceID, inSequenceID + 1);
    mSequences.insert(std::move(inEntry));
}

// The root of the node tree

IExecutorRef Project::GetExecutor() { return mExecutor; }

// The executor belongs to the tree but not to the document, so the node count for a save leaves it
// out.
void Project::GetChildren(bool inDocumentOnly, NodeList& outChildren)
{
    outChildren.emplace_back(mRootItem.Get());
    if (!inDocumentOnly) outChildren.emplace_back(mExecutor);
}

// A document may have the highest one.
static SInt64 GetNext(SInt64 inNodeID) { return static_cast<SInt64>(static_cast<UInt64>(inNodeID) + 1); }

// Gives out the counter's value and moves it on. AddNode keeps it above the numbers of nodes that
// bring their own.
SInt64 Project::NewID() { return std::exchange(mNextNodeID, GetNext(mNextNodeID)); }

INodeRef Project::FindNode(SInt64 inNodeID) const
{
    INode* const* const node = mNodes.Find(inNodeID);
    return node ? INodeRef(*node) : INodeRef();
}

void Project::AddNode(const INodeRef& inNode)
{
    QELCORE_REQUIRE(inNode != NULL);
    const SInt64 nodeID = inNode->GetID();
    QELCORE_ASSERT(nodeID != 0);
    // With the counter at 4, a node with number 9 raises it to 10. For the highest number GetNext
    // wraps to the lowest negative one, and max keeps the counter.
    mNextNodeID = std::max(mNextNodeID, GetNext(nodeID));
    if (nodeID == 0) return;
    // One that comes from elsewhere gives up a number that is taken here, and gets a new one when it is asked.
    if (mNodes.Add(nodeID, inNode.Get()).first != inNode.Get()) INodePrivateRef(inNode)->SetID(0);
}

void Project::RemoveNode(const INodeRef& inNode)
{
    QELCORE_REQUIRE(inNode != NULL);
    QELCORE_REQUIRE(inNode->GetID() != 0);
    INode* const* const node = mNodes.Find(inNode->GetID());
    QELCORE_ASSERT(node != NULL, "A node that leaves the project was not registered.");
    if (node && *node == inNode.Get()) mNodes.Remove(inNode->GetID()); // another one may have had the number first
}

}
