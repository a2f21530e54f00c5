/*
 * Keeps preview files in groups by the first key and in each group by the second, each file with
 * the project contexts that use it. Adding or finding a file notes the caller's context. An entry
 * goes when RemoveContext takes its last context, when its group is removed, or when
 * DeleteAllPreviewFiles finds no reason to keep its path; only the last of these also deletes
 * files on disk. To call or release files without the lock, the methods first copy references or
 * move entries into locals.
 */
#include <Audio/AudioSourceFiles.h>
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <Core/CreatableClass.h>
#include <FileCache/OwnFiles.h>
#include <FileCache/ProjectKeys.h>
#include <Sonarium/AudioSource.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <UlvoMessaging/Station.h>
#include <algorithm>
#include <map>
#include <set>
#include <utility>
#include <vector>

namespace CV {

// Opened preview files that are no ranges of video, by a key of two parts, and the records of those that could not be
// opened. Its lock guards the groups alone: files are called and released without it.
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
    Result DeleteAllPreviewFiles(const std::vector<ConstString>& inKeepFor) override;
    ImmutableString GetStationID() override;

private:
    struct PreviewFile {
        UlvoUnknownRef mFile;
        // Mutable because std::erase_if shows TakeOut the entry as const, while RemoveContext
        // takes a context out of it.
        mutable ProjectKeys mContexts;
    };
    using Files = std::map<UTF16String, PreviewFile>;
    using Groups = std::map<UTF16String, Files>;
    ~PreviewCache() override = default;

    template <class Goes> void TakeOut(const Goes& inGoes, std::vector<UlvoUnknownRef>& ioFiles);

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

// What a document says of a file.
static bool IsRecord(const UlvoUnknownRef& inFile) { return bool(AudioSourceItemRef(inFile)); }

// Asks a record first, then a sound file; anything else gives an empty path.
static UTF16String GetPath(const UlvoUnknownRef& inFile)
{
    if (const AudioSourceItemRef record(inFile); record) return record->GetFilePath();
    const SN::IAudioSourceFileRef sound(inFile);
    return sound ? sound->GetFilePath() : UTF16String();
}

static bool IsUsable(const UlvoUnknownRef& inFile)
{
    if (IsRecord(inFile)) return false;
    const SN::IAudioSourceFileRef sourceFile(inFile);
    // A sound counts only once it is complete, while a file of another kind always counts.
    return !sourceFile || IsComplete(sourceFile);
}

SInt32 PreviewCache::GetPreviewFileCount()
{
    std::vector<UlvoUnknownRef> files;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        for (const auto& group : mGroups)
            for (const auto& file : group.second) files.push_back(file.second.mFile);
    }
    return static_cast<SInt32>(std::count_if(files.begin(), files.end(), IsUsable));
}

void PreviewCache::AddPreviewFile(const UTF16String& inKey1, const UTF16String& inKey2, const ConstString& inContext,
                                  const UlvoUnknownRef& inFile)
{
    PreviewFile added{inFile, ProjectKeys(GetPath(inFile), inContext)}; // then the former, released without the lock
    // This also adds inContext to the entry that is there. An empty context finds nothing, so such
    // a call can fill a free key but not replace a record.
    const UlvoUnknownRef former = FindPreviewFile(inKey1, inKey2, inContext);
    const bool givesWay = IsRecord(former) || IsLost(SN::IAudioSourceFileRef(former));
    Ulvo::CriticalSectionLock lock(mLock);
    // Copies the new entry only if the key is free; otherwise it stays whole for the swap below.
    const auto [file, isNew] = mGroups[inKey1].try_emplace(inKey2, added);
    // Another thread may have changed the entry since it was looked up without this lock. Only the
    // very file that was judged to give way is replaced.
    const bool success = isNew || (givesWay && file->second.mFile == former);
    if (success && !isNew) { // those who had the former play the file from now on
        added.mContexts.Add(file->second.mContexts);
        std::swap(file->second, added);
    }
    lock.Unlock();
    QELCORE_ASSERT(success);
}

UlvoUnknownRef PreviewCache::FindPreviewFile(const UTF16String& inKey1, const UTF16String& inKey2,
                                             const ConstString& inContext)
{
    if (inContext.empty()) return {};
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto group = mGroups.find(inKey1);
    if (group == mGroups.end()) return {};
    const auto file = group->second.find(inKey2);
    if (file == group->second.end()) return {};
    // Finding a file makes the project one of its users: contexts A become A and B when B asks. A
    // real project also takes the place of kNoProjectContext. The result of RemoveLast does not
    // matter here, since a context is added right after.
    if (inContext != kNoProjectContext) {
        file->second.mContexts.RemoveLast(kNoProjectContext);
        file->second.mContexts.Add(inContext);
    }
    return file->second.mFile;
}

bool PreviewCache::HasPreviewFiles(const UTF16String& inKey1)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto group = mGroups.find(inKey1);
    return group != mGroups.end() && !group->second.empty();
}

void PreviewCache::RemovePreviewFiles(const UTF16String& inKey1)
{
    // Declared before the lock and so destroyed after it, which releases the files without the
    // lock. An unknown key leaves it empty.
    Groups::node_type removed;
    const Ulvo::CriticalSectionLock lock(mLock);
    removed = mGroups.extract(inKey1);
}

// The caller holds the lock, and releases the files without it.
template <class Goes> void PreviewCache::TakeOut(const Goes& inGoes, std::vector<UlvoUnknownRef>& ioFiles)
{
    for (auto& [key, files] : mGroups) {
        std::erase_if(files, [&](const auto& inFile) {
            if (!inGoes(inFile.second.mContexts)) return false;
            ioFiles.push_back(inFile.second.mFile);
            return true;
        });
    }
    // Groups left empty go in a pass of their own, as erasing one inside the loop would invalidate
    // its iterator.
    std::erase_if(mGroups, [](const auto& inGroup) { return inGroup.second.empty(); });
}

void PreviewCache::RemoveContext(const ConstString& inContext)
{
    // Must stand before the lock, so that it is destroyed after the lock is released.
    std::vector<UlvoUnknownRef> released;
    const Ulvo::CriticalSectionLock lock(mLock);
    TakeOut([&](ProjectKeys& ioContexts) { return ioContexts.RemoveLast(inContext); }, released);
}

static void DeletePreviewFile(const UlvoUnknownRef& inFile, const UTF16String& inPath)
{
    const SN::IAudioSourceFileRef sound(inFile); // may have been opened by the path in a document
    const IFileOwnerRef owner(inFile);
    // A file without an owner is left alone. A sound also needs the consent of OwnFiles, while
    // other files go by their owner alone.
    if (!owner || (sound && !OwnFiles::MayDelete(inPath, owner))) return;
    owner->DeleteFile({});
    if (sound)
        OwnFiles::Delete(inPath, owner); // so that the file cache hears of it: the next one there may be the user's
}

Result PreviewCache::DeleteAllPreviewFiles(const std::vector<ConstString>& inKeepFor)
{
    std::set<UTF16String> staying, expected; // the latter to be gone
    std::vector<UlvoUnknownRef> files;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        for (const auto& [key, group] : mGroups)
            for (const auto& [subKey, file] : group) {
                // A path stays if any of its contexts is to be kept, and is expected to go if any
                // is not. Keeping A, a file of A alone stays and one of B alone goes. One of both
                // A and B is in both sets: it stays, yet its path is still checked at the end.
                if (file.mContexts.HasAny(inKeepFor)) staying.insert(file.mContexts.GetFilePath());
                if (!file.mContexts.AreAmong(inKeepFor)) expected.insert(file.mContexts.GetFilePath());
            }
        // Needs the finished set, because another entry with the same path may be what keeps a
        // file.
        TakeOut([&](const ProjectKeys& inContexts) { return !staying.contains(inContexts.GetFilePath()); }, files);
    }
    for (const UlvoUnknownRef& file : files) DeletePreviewFile(file, GetPath(file));
    // Lets go of the files before listeners hear of it and the paths are checked.
    files.clear();
    Ulvo::StationUtils::BroadcastMessage(GetStationID(), AllPreviewFilesDeletedMessage());
    const bool areGone = std::ranges::all_of(
        expected, [](const UTF16String& inPath) { return ResultSucceeded(OwnFiles::TellWhetherGone(inPath)); });
    // With nothing expected to go, this is kResult_FileDeleted as well.
    return areGone ? kResult_FileDeleted : Ulvo::kResult_AccessDenied;
}

}
