/*
 * Keeps a table of files in use, with a key and weak references to the owners of each, and passes
 * requests to quiet, refresh or delete a file on to those owners. A request first copies strong
 * references or paths under mLock and then calls the owners without it, so they may call back into
 * the cache. While refreshes are paused, their paths gather in mPendingRefreshes, and the end of
 * the pause makes up for them. The calls about deletable files, contexts and tags only check their
 * arguments and go on to mKeptFiles.
 */
#include "FileCache.h"
#include <Core/CreatableClass.h>
#include <Core/MessagePool.h>
#include <FileCache/OwnFiles.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <iterator>
#include <new>
#include <optional>
#include <qelcore/Debug.h>
#include <qelcore/Threads.h>
#include <utility>

namespace CV {

CV_CREATABLE_CLASS(FileCache)

const FileCache::OwnedFileInfo& FileCache::GetOwnedFile(const UTF16String& inFilePath, const UTF16String& inProposedKey)
{
    // The caller must hold mLock, also while it uses the returned reference. A known file keeps
    // its key: proposing K2 after K1 still gives K1.
    auto file = mOwnedFiles.find(inFilePath);
    if (file == mOwnedFiles.end())
        file = mOwnedFiles
                   .insert({inFilePath, inProposedKey.empty() ? Guid::CreateUnique().AsString() : inProposedKey, {}})
                   .first;
    // Counts each registration, also of a known file, so that DeleteFile can tell newer ones from
    // older ones. The member is mutable and in no index, so it can change in place.
    file->mRegistration = ++mLastRegistration;
    return *file;
}

void FileCache::RegisterFile(const UTF16String& inFilePath, const UTF16String& inProposedKey, UTF16String& outKey)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    const Ulvo::CriticalSectionLock lock(mLock);
    outKey = GetOwnedFile(inFilePath, inProposedKey).mFileKey;
}

void FileCache::RegisterFileInterest(const UTF16String& inFilePath, const IFileOwnerRef& inFileOwner)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    QELCORE_REQUIRE(inFileOwner != NULL);
    // mOwners holds weak references alone, so an owner that can't give one is refused here.
    QELCORE_REQUIRE(Ulvo::IWeakReferenceCapableRef(inFileOwner) != NULL);
    mKeptFiles.GetPlaces().Add(inFilePath);
    const Ulvo::CriticalSectionLock lock(mLock);
    GetOwnedFile(inFilePath, {}).mOwners.emplace_back(inFileOwner);
}

void FileCache::RemoveFileInterest(const UTF16String& inFilePath, const IFileOwnerRef& inFileOwner)
{
    QELCORE_REQUIRE(inFileOwner != NULL);
    const Ulvo::WeakReference removed(inFileOwner);
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto file = mOwnedFiles.find(inFilePath);
    if (file == mOwnedFiles.end()) return;
    // Takes out one entry only. An owner that registered twice for a file has to be removed twice.
    // The file itself stays in the table with its key, even without owners.
    const auto owner = std::find(file->mOwners.begin(), file->mOwners.end(), removed);
    if (owner != file->mOwners.end()) file->mOwners.erase(owner);
}

UTF16String FileCache::GetFileKey(const UTF16String& inFilePath)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto file = mOwnedFiles.find(inFilePath);
    return file == mOwnedFiles.end() ? UTF16String() : file->mFileKey;
}

UTF16String FileCache::GetFilePath(const UTF16String& inKey)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto [first, last] = mOwnedFiles.get<1>().equal_range(inKey);
    // Several files may share a proposed key. The smallest path is taken, so that the answer
    // doesn't hang on the order of the hash table. An empty range gives last, and so an empty
    // path.
    const auto file = std::min_element(
        first, last, [](const OwnedFileInfo& a, const OwnedFileInfo& b) { return a.mFilePath < b.mFilePath; });
    return file == last ? UTF16String() : file->mFilePath;
}

void FileCache::Clear()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    // Files in mKeptFiles and the state of the pause are left as they are.
    mOwnedFiles.clear();
    mPendingRefreshes.clear();
}

// Those alive, in the order in which they registered. The others are dropped.
std::vector<IFileOwnerRef> FileCache::GetOwners(const UTF16String& inFilePath, const char* inLockName)
{
    // Declared before the lock and so destroyed after it: if something throws, the references are
    // let go without the lock.
    std::vector<IFileOwnerRef> owners;
    const auto isGone = [&owners](const Ulvo::WeakReference& inOwner) {
        IFileOwnerRef owner(inOwner.Get());
        if (!owner) return true;
        owners.push_back(std::move(owner)); // not released here: it could be the last reference, and the lock is held
        return false;
    };
    const Ulvo::CriticalSectionLock lock(mLock, inLockName);
    // The predicate runs once for each entry, so a single pass both collects the living owners and
    // drops the others.
    if (const auto file = mOwnedFiles.find(inFilePath); file != mOwnedFiles.end()) std::erase_if(file->mOwners, isGone);
    return owners;
}

std::vector<IFileOwnerRef> FileCache::GetOwnersByAllPaths(const KeptFiles::Paths& inPaths)
{
    std::vector<IFileOwnerRef> owners;
    // The lock is taken anew for each path. An owner registered for two of the paths comes twice.
    for (const ConstString& path : inPaths) std::ranges::move(GetOwners(path), std::back_inserter(owners));
    return owners;
}

// The paths to go through one by one, in order; none while refreshes are paused.
std::vector<UTF16String> FileCache::StartRound(KeptFiles::Paths inKeptFiles, const char* inLockName)
{
    std::vector<UTF16String> paths;
    {
        const Ulvo::CriticalSectionLock lock(mLock, inLockName);
        // The pause is looked at only here. If one begins during a round of refreshes, RefreshFile
        // puts the remaining paths among the pending ones.
        if (mRefreshesPaused) return paths;
        mPendingRefreshes.clear();
        for (const OwnedFileInfo& file : mOwnedFiles) paths.push_back(file.mFilePath);
    }
    // The hash table has no useful order, so the paths are sorted. The kept files are sorted on
    // their own and follow the others.
    std::sort(paths.begin(), paths.end());
    std::sort(inKeptFiles.begin(), inKeptFiles.end());
    paths.insert(paths.end(), inKeptFiles.begin(), inKeptFiles.end());
    return paths;
}

void FileCache::QuietFile(const UTF16String& inFilePath, SInt32 inValue)
{
    // Both lists are complete before the first owner is called, so owners may register or leave
    // meanwhile without disturbing the loop.
    for (const auto& owners : {GetOwners(inFilePath), mKeptFiles.GetOwners(inFilePath)})
        for (const IFileOwnerRef& owner : owners) owner->QuietFile(inFilePath, inValue);
}

void FileCache::QuietFiles(const Cancel& inCancel, SInt32 inValue)
{
    for (const UTF16String& path : StartRound(mKeptFiles.GetAll())) {
        if (inCancel && inCancel()) return;
        QuietFile(path, inValue);
    }
}

void FileCache::RefreshFile(const UTF16String& inFilePath, bool& ioFailed)
{
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        if (mRefreshesPaused) {
            // The caller sees no failure then, as ioFailed is left untouched. The set holds a path
            // once, however often it is asked for.
            mPendingRefreshes.insert(inFilePath);
            return;
        }
    }
    const std::vector<IFileOwnerRef> owners = GetOwners(inFilePath);
    std::optional<MessagePool> pool;
    // Made only where the thread has no message pipe. It has to be there before the owners are
    // called, and it broadcasts after the last of them.
    if (!MessagePipe::GetForCurrentThread()) pool.emplace();
    // One set goes through all owners of the file, so a later one can see what an earlier one put
    // in.
    std::set<SInt32> shared;
    for (const IFileOwnerRef& owner : owners) {
        const Result result = owner->RefreshFile(inFilePath, shared);
        // An unreadable file isn't a failure. The flag is only ever set, so callers start it at
        // false, and one owner's failure doesn't keep the others from being called.
        if (!ResultSucceeded(result) && result != kResult_FileUnreadable) ioFailed = true;
    }
    if (pool) pool->BroadcastMessages();
}

void FileCache::RefreshFiles(std::vector<UTF16String>& ioFailedPaths, const Cancel& inCancel)
{
    for (const UTF16String& path : StartRound({})) {
        // Cancelling works only until the first failure; after that the round goes on to the end.
        // A list that isn't empty at the start rules it out altogether.
        if (ioFailedPaths.empty() && inCancel && inCancel()) return;
        bool failed = false;
        RefreshFile(path, failed);
        if (failed) ioFailedPaths.push_back(path);
    }
}

void FileCache::PauseFileRefreshes(bool inPause)
{
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        // A plain flag, not a count: one call with false ends any number of pauses.
        mRefreshesPaused = inPause;
        if (inPause || mPendingRefreshes.empty()) return;
    }
    // Holds the cache until the other thread is done with it.
    const InterfaceRef<FileCache> cache(this);
    try {
        qelcore::threads::CreateIOBoundExecutor()->AsyncCall([cache] { cache->MakeUpForRefreshes(); });
    } catch (const std::bad_alloc&) { // then here and now
        MakeUpForRefreshes();
    }
}

// One that fails waits for the end of the next pause, with those after it.
void FileCache::MakeUpForRefreshes()
{
    std::set<ConstString> paths;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        if (mRefreshesPaused) return;
        // Swapped out, so that the owners are called without the lock and new paths can gather
        // meanwhile.
        paths.swap(mPendingRefreshes);
    }
    const OnFailure keep([&] {
        const Ulvo::CriticalSectionLock lock(mLock);
        mPendingRefreshes.merge(paths);
    });
    // A path is erased only after its refresh, so one that throws is still in the set when the
    // rest is put back. If a new pause begins meanwhile, RefreshFile itself notes the path again,
    // and erasing it here loses nothing.
    for (; !paths.empty(); paths.erase(paths.begin())) {
        bool failed = false;
        RefreshFile(*paths.begin(), failed);
    }
}

Result FileCache::DeleteFile(const UTF16String& inFilePath)
{
    if (!GetFileKey(inFilePath).empty()) QuietFile(inFilePath, 0);
    // Read before the file is deleted. If it is 7, an owner that registers the path again during
    // the deletion or the refresh gets at least 8, and the entry survives the check below.
    const UInt64 lastRegistration = mLastRegistration;
    const Result result = DeleteFromDisk(inFilePath, GetOwners(inFilePath));
    // If the deletion fails, the file stays known here and to mKeptFiles.
    if (!ResultSucceeded(result)) return result;
    mKeptFiles.Forget(inFilePath);
    bool failed = false;
    RefreshFile(inFilePath, failed);
    const Ulvo::CriticalSectionLock lock(mLock);
    // What was registered since then is a new file in the old one's place.
    if (const auto file = mOwnedFiles.find(inFilePath);
        file != mOwnedFiles.end() && file->mRegistration <= lastRegistration)
        mOwnedFiles.erase(file);
    return result;
}

Result FileCache::DeleteFileByKey(const UTF16String& inKey)
{
    // If files share the key, only the one with the smallest path is deleted. An unknown key trips
    // the assertion and otherwise counts as success.
    const ConstString constFilePath = GetFilePath(inKey);
    QELCORE_ASSERT(!constFilePath.empty());
    return constFilePath.empty() ? kResult_Success : DeleteFile(constFilePath);
}

void FileCache::RegisterDeletableFile(const ConstString& inContextKey, const UTF16String& inFilePath,
                                      const IFileOwnerRef& inOwner)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    QELCORE_REQUIRE(!inFilePath.empty());
    QELCORE_REQUIRE(inOwner != NULL);
    QELCORE_REQUIRE(Ulvo::IWeakReferenceCapableRef(inOwner) != NULL);
    OwnFiles::Accept(inFilePath);
    // This owner is noted in mKeptFiles alone: QuietFile reaches it, but RefreshFile asks only
    // those who registered an interest.
    mKeptFiles.Add(inFilePath, inContextKey, inOwner);
}

void FileCache::ShareDeletableFile(const ConstString& inProjectKey, const UTF16String& inFilePath)
{
    // Without a project there is nobody to share with, so an empty key is let through and ignored
    // here.
    if (!inProjectKey.empty()) mKeptFiles.Share(inFilePath, inProjectKey);
}

void FileCache::TakeOverUnneededFiles(const ConstString& inDocumentKey, const ConstString& inProjectKey)
{
    mKeptFiles.TakeOver(inDocumentKey, inProjectKey);
}

void FileCache::PurgeDeletableFiles(const ConstString& inContextKey)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    mKeptFiles.LetGo(inContextKey);
}

// Counts from 1, which leaves 0 as no tag; the methods below insist on that. The same tag and
// context key go to TagForNonDelete and then to CommitTag or RevertTag.
UInt32 FileCache::GetDeletionTag() { return mNextDeletionTag++; }

void FileCache::TagForNonDelete(const ConstString& inContextKey, const UTF16String& inFilePath, UInt32 inTag)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    QELCORE_REQUIRE(!inFilePath.empty());
    QELCORE_REQUIRE(inTag > 0);
    mKeptFiles.AddToDocument(inContextKey, inTag, inFilePath, /*inIsFootage=*/false);
}

void FileCache::CommitTag(const ConstString& inContextKey, UInt32 inTag)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    QELCORE_REQUIRE(inTag > 0);
    mKeptFiles.CommitSave(inContextKey, inTag);
}

void FileCache::RevertTag(const ConstString& inContextKey, UInt32 inTag)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    QELCORE_REQUIRE(inTag > 0);
    mKeptFiles.RevertSave(inContextKey, inTag);
}

}
