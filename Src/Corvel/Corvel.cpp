/*
 * Implements the object through which a host reaches the library without a project: it creates and
 * loads projects and presets, and looks after the file cache, the preview caches and the
 * preferences. Projects leave it wrapped in a ProjectProxy. Sequence presets are cached by
 * normalized path and modification time, under a lock, and both cache and callers work on their
 * own copies. The preferences need SetAppPreferencesFilePath first; then ReadPreferences and
 * WritePreferences move them between that file and this object's property store.
 */
#include "Corvel.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IPreviewCache.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Content/ProxyPool.h>
#include <Core/CreatableClass.h>
#include <Core/Serializer.h>
#include <Core/SimpleExecutor.h>
#include <Project/ExportPreset.h>
#include <Project/Project.h>
#include <Project/ProjectPreset.h>
#include <Project/ProjectProxy.h>
#include <Sonarium/Sonarium.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <UlvoMessaging/Station.h>

namespace CV {

class FileCache;

ICorvelRef GetCorvel() { return Corvel::GetInstance(); }

Corvel::Corvel()
    : mFileCache(CreateForFactory<FileCache>()),
      mExecutor(SimpleExecutor::GetInstance()),
      mPreferences(MakeObject<Preferences>()),
      mProxyPool(ProxyPool::GetInstance())
{
    // Comes after all members are made: if one of them throws, no destructor runs, and the station
    // would stay registered for good.
    Ulvo::StationRegistry::RegisterStation(kPreferencesStation);
}

Corvel::~Corvel() { Ulvo::StationRegistry::DisposeStation(kPreferencesStation); }

IProjectRef Corvel::CreateProject(const UTF16String& inFilePath, const IProjectSettingsRef& inProjectSettings)
{
    return ProjectProxy::Create(Project::Create(inFilePath, inProjectSettings));
}

IProjectRef Corvel::CloneProject(const IProjectRef& inProject, const IProgressRef& inProgress)
{
    const IProjectRef copy = inProject->CopyProject(inProgress);
    // A null copy is returned as it is, so callers see that there is none instead of getting a
    // proxy around nothing.
    return copy ? ProjectProxy::Create(copy) : copy;
}

// Without its classes the library would take every document for a damaged one.
static void RequireReadyToLoad(const UTF16String& inFilePath)
{
    QELCORE_REQUIRE(IsInitialized(), "Call CV::Initialize first.");
    QELCORE_REQUIRE(!inFilePath.empty());
}

Result Corvel::LoadProject(const UTF16String& inFilePath, const IProgressRef& inProgress, IProjectRef& outProject)
{
    RequireReadyToLoad(inFilePath);
    // Loading goes into a local reference, so outProject keeps its value when the load fails.
    ProjectRef project;
    const Result result = Project::Load(inFilePath, inProgress, project);
    if (ResultSucceeded(result)) {
        QELCORE_ASSERT(project != NULL);
        outProject = ProjectProxy::Create(project);
    }
    QELCORE_ENSURE(!ResultSucceeded(result) || outProject != NULL);
    return result;
}

template <class Preset, class T> static Result LoadPreset(const UTF16String& inFilePath, InterfaceRef<T>& outPreset)
{
    RequireReadyToLoad(inFilePath);
    // Load needs the concrete class, while callers get the interface; the assignment below
    // converts one into the other.
    InterfaceRef<Preset> preset;
    const Result result = Preset::Load(inFilePath, preset);
    if (ResultSucceeded(result)) outPreset = preset;
    QELCORE_ENSURE(!ResultSucceeded(result) || outPreset != NULL);
    return result;
}

Result Corvel::LoadProjectPreset(const UTF16String& inFilePath, IProjectPresetRef& outPreset)
{
    return LoadPreset<ProjectPreset>(inFilePath, outPreset);
}

Result Corvel::LoadExportPreset(const UTF16String& inFilePath, IExportPresetRef& outPreset)
{
    return LoadPreset<ExportPreset>(inFilePath, outPreset);
}

// Returns a copy of the cached preset if the file's time is still the same, else null. An entry
// with another time is erased, newer or older, since a file may also be replaced by an older one.
SequencePresetRef Corvel::FindCachedPreset(const UTF16String& inPath, UInt64 inModificationTime)
{
    const Ulvo::CriticalSectionLock lock(mSequencePresetLock);
    const auto found = mSequencePresets.find(inPath);
    if (found == mSequencePresets.end()) return {};
    if (found->second.modificationTime == inModificationTime) return found->second.preset->Clone();
    mSequencePresets.erase(found);
    return {};
}

Result Corvel::LoadSequencePreset(const UTF16String& inFilePath, ISequencePresetRef& outPreset)
{
    RequireReadyToLoad(inFilePath);
    // Makes different spellings of one path share a cache entry.
    const UTF16String path = Ulvo::PathUtils::ToNormalizedPath(inFilePath);
    // The time is read before the file. If the file changes while it is being loaded, the entry
    // carries the earlier time, so the next call finds a difference and loads again.
    UInt64 modificationTime = 0;
    Ulvo::File::GetLastModificationTime(path, modificationTime);
    SequencePresetRef preset = FindCachedPreset(path, modificationTime);
    Result result = kResult_Success;
    if (!preset) {
        // Loads without holding the lock, so a slow file doesn't hold up others. Two threads may
        // then load the same preset; insert_or_assign lets the later one replace the entry.
        result = SequencePreset::Load(inFilePath, preset);
        if (!ResultSucceeded(result)) return result;
        QELCORE_ENSURE(preset != NULL);
        // The cache keeps this copy and the caller gets the loaded preset, so changes the caller
        // makes don't show up in later loads.
        const SequencePresetRef copy = preset->Clone();
        const Ulvo::CriticalSectionLock lock(mSequencePresetLock);
        mSequencePresets.insert_or_assign(path, CachedPreset{modificationTime, copy});
    }
    outPreset = preset;
    return result;
}

void Corvel::RefreshFileCache(const IExecutorRef& inExecutor, std::vector<UTF16String>& ioFailedPaths)
{
    QELCORE_REQUIRE(inExecutor != NULL);
    mFileCache->RefreshFiles(ioFailedPaths, {});
}

void Corvel::ClearVideoPreviewCache()
{
    IVideoPreviewCacheRef(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID))->SetAllPreviewMediaOffline();
}

bool Corvel::HasPreviewFiles(const Guid& inMediaType)
{
    SInt32 count = 0;
    // kMediaType_Any asks both caches: with no audio files and three video previews the count is
    // 3. For any other media type neither is asked, and the answer is false.
    if (inMediaType == kMediaType_Audio || inMediaType == kMediaType_Any)
        count += IPreviewCacheRef(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID))->GetPreviewFileCount();
    if (inMediaType == kMediaType_Video || inMediaType == kMediaType_Any)
        count += IVideoPreviewCacheRef(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID))->GetPreviewCount();
    return count != 0;
}

void Corvel::SetAppPreferencesFilePath(const UTF16String& inAppPreferencesFilePath)
{
    QELCORE_REQUIRE(!inAppPreferencesFilePath.empty());
    mAppPreferencesFilePath = inAppPreferencesFilePath;
}

Result Corvel::ReadPreferences()
{
    QELCORE_ASSERT(!mAppPreferencesFilePath.empty());
    PreferencesRef preferences;
    // Reads into a separate object, so a file that can't be loaded leaves the present preferences
    // untouched.
    const Result result = LoadPreferencesFile(mAppPreferencesFilePath, preferences);
    if (!ResultSucceeded(result)) return result;
    CopyFrom(*preferences.Get());
    // The audio mixer is told separately and has to follow CopyFrom, which brings in the values
    // just read.
    SN::AudioChannelMix::Set51MixdownType(mPreferences->GetAudioMixdownType());
    return result;
}

Result Corvel::WritePreferences()
{
    // Without a path there is nowhere to write, and that counts as success; ReadPreferences, in
    // contrast, asserts that a path is set.
    if (mAppPreferencesFilePath.empty()) return kResult_DocumentDone;
    // A new one: what a host has cleared is not to come back from an older copy.
    const PreferencesRef preferences = MakeObject<Preferences>();
    preferences->CopyInit(*this);
    return SavePreferencesFile(preferences, mAppPreferencesFilePath);
}

}
