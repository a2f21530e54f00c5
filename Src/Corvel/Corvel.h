#pragma once
#include "Preferences.h"
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <Core/Executor.h>
#include <Sequence/SequencePreset.h>
#include <map>

namespace CV {

/// Whether the library runs: Initialize has been called more often than Shutdown.
bool IsInitialized();

// What a host reaches without a project: one object for each process, from the first GetCorvel to the last reference.
// Its own property store holds the application preferences.
class Corvel : public ICorvel, public PropertiesImpl, public Ulvo::SingletonSupport<Corvel> {
    ULVO_SINGLETON(Corvel, ICorvel, PropertiesImpl, Corvel)
public:
    static constexpr Guid kInterfaceID{"94C62189-D9F2-43A0-B7DF-F6428B11EBD8"};
    IProjectRef CreateProject(const UTF16String& inFilePath, const IProjectSettingsRef& inProjectSettings) override;
    IProjectRef CloneProject(const IProjectRef& inProject, const IProgressRef& inProgress) override;
    Result LoadProject(const UTF16String& inFilePath, const IProgressRef& inProgress, IProjectRef& outProject) override;
    Result LoadProjectPreset(const UTF16String& inFilePath, IProjectPresetRef& outPreset) override;
    Result LoadSequencePreset(const UTF16String& inFilePath, ISequencePresetRef& outPreset) override;
    Result LoadExportPreset(const UTF16String& inFilePath, IExportPresetRef& outPreset) override;
    IFileCacheRef GetFileCache() override { return mFileCache; }
    void RefreshFileCache(const IExecutorRef& inExecutor, std::vector<UTF16String>& ioFailedPaths) override;
    void ClearVideoPreviewCache() override;
    bool HasPreviewFiles(const Guid& inMediaType) override;
    void SetAppPreferencesFilePath(const UTF16String& inAppPreferencesFilePath) override;
    Result ReadPreferences() override;
    Result WritePreferences() override;
    IPreferencesRef GetPreferences() override { return mPreferences; }

private:
    struct CachedPreset {
        UInt64 modificationTime;
        SequencePresetRef preset; // the cache's own: callers get copies
    };
    Corvel();
    ~Corvel() override;
    SequencePresetRef FindCachedPreset(const UTF16String& inPath, UInt64 inModificationTime);

    IFileCacheRef mFileCache;
    IExecutorRef mExecutor; // the executor of nodes without a root lives as long as this object, and so does the pool
    UTF16String mAppPreferencesFilePath;
    IPreferencesRef mPreferences;
    UlvoUnknownRef mProxyPool;
    Ulvo::CriticalSection mSequencePresetLock;
    std::map<UTF16String, CachedPreset> mSequencePresets; // by normalized path
};

}
