#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <Core/CreatableClass.h>
#include <FileCache/OwnFiles.h>
#include <Sonarium/AudioSource.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <UlvoMessaging/Station.h>
#include <algorithm>
#include <map>
#include <vector>

namespace CV {

// Opened preview files that are no ranges of video, by a key of two parts. All files with the same first part belong to
// the context that asked for that part first. Its lock guards the groups alone: files are called and released without
// it.
class PreviewCache : public IPreviewCache, public Ulvo::SingletonSupport<PreviewCache> {
    ULVO_SINGLETON(PreviewCache, IPreviewCache, PreviewCache)
public:
    static constexpr Guid kInterfaceID{"ECCD2350-A5F6-4941-893B-356891D0C03A"};
    SInt32 GetPreviewFileCount() override;
    void AddPreviewFile(const UTF16String& inKey1, const UTF16String& inKey2, const ConstString& inContext,
                        const UlvoUnknownRef& inFile) override;
    UlvoUnknownRef FindPreviewFile(const UTF16String& inKey1, const UTF16String& inKey2,
                                   const ConstString& inContext) override;
    bool HasPreviewFiles(const UTF16String& inKey1) override;
    void RemovePreviewFiles(const UTF16String& inKey1) override;
    void RemoveContext(const ConstString& inContext) override;
    void RenameContext(const ConstString& inOldContext, const ConstString& inNewContext) override;
    void DeleteAllPreviewFiles() override;
    ImmutableString GetStationID() override;

private:
    struct PreviewFileGroup {
        ConstString mContext;
        std::map<UTF16String, UlvoUnknownRef> mFiles;
    };
    using Groups = std::map<UTF16String, PreviewFileGroup>;
    ~PreviewCache() override = default;
    PreviewFileGroup& GetGroup(const UTF16String& inKey1, const ConstString& inContext)
    {
        const auto [group, isNew] = mGroups.try_emplace(inKey1);
        if (isNew) group->second.mContext = inContext;
        return group->second;
    }

    Ulvo::CriticalSection mLock;
    Groups mGroups;
};

CV_CREATABLE_CLASS(PreviewCache)

// The station outlives the cache: a document's tracks and contents subscribe before the project that keeps the cache
// alive is made.
ImmutableString PreviewCache::GetStationID()
{
    static const ImmutableString sStationID = Ulvo::StationRegistry::RegisterUniqueStation();
    return sStationID;
}

static bool IsUsable(const UlvoUnknownRef& inFile)
{
    const SN::IAudioSourceFileRef sourceFile(inFile);
    return !sourceFile || sourceFile->IsValid(/*inCheckDisk=*/false);
}

SInt32 PreviewCache::GetPreviewFileCount()
{
    std::vector<UlvoUnknownRef> files;
    {
        const Ulvo::CriticalSectionLock lock(mLock, "PreviewCache::GetPreviewFileCount");
        for (const auto& group : mGroups)
            for (const auto& file : group.second.mFiles) files.push_back(file.second);
    }
    return static_cast<SInt32>(std::count_if(files.begin(), files.end(), IsUsable));
}

void PreviewCache::AddPreviewFile(const UTF16String& inKey1, const UTF16String& inKey2, const ConstString& inContext,
                                  const UlvoUnknownRef& inFile)
{
    Ulvo::CriticalSectionLock lock(mLock, "PreviewCache::AddPreviewFile");
    const bool success = GetGroup(inKey1, inContext).mFiles.try_emplace(inKey2, inFile).second;
    lock.Unlock();
    QELCORE_ASSERT(success);
}

UlvoUnknownRef PreviewCache::FindPreviewFile(const UTF16String& inKey1, const UTF16String& inKey2,
                                             const ConstString& inContext)
{
    if (inContext.empty()) return {};
    const Ulvo::CriticalSectionLock lock(mLock, "PreviewCache::FindPreviewFile");
    const auto& files = GetGroup(inKey1, inContext).mFiles;
    const auto found = files.find(inKey2);
    return found == files.end() ? UlvoUnknownRef() : found->second;
}

bool PreviewCache::HasPreviewFiles(const UTF16String& inKey1)
{
    const Ulvo::CriticalSectionLock lock(mLock, "PreviewCache::HasPreviewFiles");
    const auto group = mGroups.find(inKey1);
    return group != mGroups.end() && !group->second.mFiles.empty();
}

void PreviewCache::RemovePreviewFiles(const UTF16String& inKey1)
{
    Groups::node_type removed;
    const Ulvo::CriticalSectionLock lock(mLock, "PreviewCache::RemovePreviewFiles");
    removed = mGroups.extract(inKey1);
}

void PreviewCache::RemoveContext(const ConstString& inContext)
{
    std::vector<Groups::node_type> removed;
    const Ulvo::CriticalSectionLock lock(mLock, "PreviewCache::RemoveContext");
    for (auto group = mGroups.begin(); group != mGroups.end();) {
        const auto current = group++;
        if (current->second.mContext == inContext) removed.push_back(mGroups.extract(current));
    }
}

void PreviewCache::RenameContext(const ConstString& inOldContext, const ConstString& inNewContext)
{
    const Ulvo::CriticalSectionLock lock(mLock, "PreviewCache::RenameContext");
    for (auto& [key, group] : mGroups)
        if (group.mContext == inOldContext) group.mContext = inNewContext;
}

static void DeletePreviewFile(const UlvoUnknownRef& inFile)
{
    const SN::IAudioSourceFileRef sound(inFile); // may have been opened by the path in a document
    if (sound && !OwnFiles::MayChange(sound->GetFilePath())) return;
    if (const IFileOwnerRef owner(inFile); owner) owner->DeleteFile({});
}

void PreviewCache::DeleteAllPreviewFiles()
{
    Groups groups;
    {
        const Ulvo::CriticalSectionLock lock(mLock, "PreviewCache::DeleteAllPreviewFiles");
        groups.swap(mGroups);
    }
    for (const auto& group : groups)
        for (const auto& file : group.second.mFiles) DeletePreviewFile(file.second);
    groups.clear();
    Ulvo::StationUtils::BroadcastMessage(GetStationID(), AllPreviewFilesDeletedMessage());
}

}
