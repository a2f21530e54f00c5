#include "FileCache.h"
#include <CV/Media/IMedia.h>
#include <CV/Media/IPreviewCache.h>
#include <Content/Played.h>
#include <Core/CreatableClass.h>
#include <Core/MessagePool.h>
#include <Core/Node.h>
#include <FileCache/OwnFiles.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <iterator>
#include <optional>
#include <qelcore/Debug.h>
#include <qelcore/Threads.h>
#include <utility>

namespace CV {

CV_CREATABLE_CLASS(FileCache)

static ConstString GetProjectKey(const IFileOwnerRef& inOwner)
{
    const INodePrivateRef node(inOwner);
    return node ? node->GetProjectKey() : ConstString();
}

const FileCache::OwnedFileInfo& FileCache::GetOwnedFile(const UTF16String& inFilePath, const UTF16String& inProposedKey)
{
    auto file = mOwnedFiles.find(inFilePath);
    if (file == mOwnedFiles.end())
        file = mOwnedFiles
                   .insert({inFilePath, inProposedKey.empty() ? Guid::CreateUnique().AsString() : inProposedKey, {}})
                   .first;
    file->mRegistration = ++mLastRegistration;
    return *file;
}

void FileCache::RegisterFile(const UTF16String& inFilePath, const UTF16String& inProposedKey, UTF16String& outKey)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    const Ulvo::CriticalSectionLock lock(mLock);
    outKey = GetOwnedFile(inFilePath, inProposedKey).mFileKey;
}

FileCache::Place::Place(const UTF16String& inFilePath, const UTF16String& inRealPath)
    : mName(Ulvo::PathUtils::GetFullFilePart(inRealPath)),
      mFolder(Ulvo::PathUtils::GetFullDirectoryPart(inRealPath)),
      mFolderName(Ulvo::MakeString(Ulvo::PathUtils::ToNativePath(mFolder).parent_path().filename().native())),
      mPath(inFilePath)
{
}

static UTF16String FollowLink(const UTF16String& inFilePath)
{
    namespace fs = std::filesystem;
    const fs::path path = Ulvo::PathUtils::ToNativePath(inFilePath);
    std::error_code error;
    return fs::is_symlink(path, error) ? Ulvo::MakeString(fs::weakly_canonical(path, error).native()) : inFilePath;
}

void FileCache::RegisterFileInterest(const UTF16String& inFilePath, const IFileOwnerRef& inFileOwner)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    QELCORE_REQUIRE(inFileOwner != NULL);
    QELCORE_REQUIRE(Ulvo::IWeakReferenceCapableRef(inFileOwner) != NULL);
    const Ulvo::CriticalSectionLock lock(mLock);
    mNewPaths.emplace_back(inFilePath);
    GetOwnedFile(inFilePath, {}).mOwners.emplace_back(inFileOwner);
}

void FileCache::RemoveFileInterest(const UTF16String& inFilePath, const IFileOwnerRef& inFileOwner)
{
    QELCORE_REQUIRE(inFileOwner != NULL);
    const Ulvo::WeakReference removed(inFileOwner);
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto file = mOwnedFiles.find(inFilePath);
    if (file == mOwnedFiles.end()) return;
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
    const auto file = std::min_element(
        first, last, [](const OwnedFileInfo& a, const OwnedFileInfo& b) { return a.mFilePath < b.mFilePath; });
    return file == last ? UTF16String() : file->mFilePath;
}

void FileCache::Clear()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    mOwnedFiles.clear();
    mPendingRefreshes.clear();
}

// Those alive, in the order in which they registered. The others are dropped, but their deletable files stay noted.
std::vector<IFileOwnerRef> FileCache::GetOwners(const UTF16String& inFilePath, Owners inOwners, const char* inLockName)
{
    std::vector<IFileOwnerRef> owners;
    const auto isGone = [&owners](const Ulvo::WeakReference& inOwner) {
        IFileOwnerRef owner(inOwner.Get());
        if (!owner) return true;
        owners.push_back(std::move(owner)); // not released here: it could be the last reference, and the lock is held
        return false;
    };
    const Ulvo::CriticalSectionLock lock(mLock, inLockName);
    if (const auto file = mOwnedFiles.find(inFilePath); file != mOwnedFiles.end()) std::erase_if(file->mOwners, isGone);
    if (inOwners == Owners::kRegistered) return owners;
    if (const auto file = mDeletableFiles.find(inFilePath); file != mDeletableFiles.end())
        for (const DeletableFileItem& item : file->second) isGone(item.mOwner);
    return owners;
}

// The paths to go through one by one, in order; none while refreshes are paused.
std::vector<UTF16String> FileCache::StartRound(Owners inOwners, const char* inLockName)
{
    std::vector<UTF16String> paths, deletablePaths;
    {
        const Ulvo::CriticalSectionLock lock(mLock, inLockName);
        if (mRefreshesPaused) return paths;
        mPendingRefreshes.clear();
        for (const OwnedFileInfo& file : mOwnedFiles) paths.push_back(file.mFilePath);
        if (inOwners == Owners::kAll)
            for (const auto& file : mDeletableFiles) deletablePaths.push_back(file.first);
    }
    std::sort(paths.begin(), paths.end());
    std::sort(deletablePaths.begin(), deletablePaths.end());
    paths.insert(paths.end(), deletablePaths.begin(), deletablePaths.end());
    return paths;
}

void FileCache::QuietFile(const UTF16String& inFilePath, SInt32 inValue)
{
    for (const IFileOwnerRef& owner : GetOwners(inFilePath, Owners::kAll)) owner->QuietFile(inFilePath, inValue);
}

void FileCache::QuietFiles(const Cancel& inCancel, SInt32 inValue)
{
    for (const UTF16String& path : StartRound(Owners::kAll)) {
        if (inCancel && inCancel()) return;
        QuietFile(path, inValue);
    }
}

void FileCache::RefreshFile(const UTF16String& inFilePath, bool& ioFailed)
{
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        if (mRefreshesPaused) {
            mPendingRefreshes.insert(inFilePath);
            return;
        }
    }
    const std::vector<IFileOwnerRef> owners = GetOwners(inFilePath, Owners::kRegistered);
    std::optional<MessagePool> pool;
    if (!MessagePipe::GetForCurrentThread()) pool.emplace();
    std::set<SInt32> shared;
    for (const IFileOwnerRef& owner : owners) {
        const Result result = owner->RefreshFile(inFilePath, shared);
        if (!ResultSucceeded(result) && result != kResult_FileUnreadable) ioFailed = true;
    }
    if (pool) pool->BroadcastMessages();
}

void FileCache::RefreshFiles(std::vector<UTF16String>& ioFailedPaths, const Cancel& inCancel)
{
    for (const UTF16String& path : StartRound(Owners::kRegistered)) {
        if (ioFailedPaths.empty() && inCancel && inCancel()) return;
        bool failed = false;
        RefreshFile(path, failed);
        if (failed) ioFailedPaths.push_back(path);
    }
}

void FileCache::PauseFileRefreshes(bool inPause)
{
    std::set<ConstString> paths;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        mRefreshesPaused = inPause;
        if (!inPause) paths.swap(mPendingRefreshes);
    }
    if (paths.empty()) return;
    qelcore::threads::CreateIOBoundExecutor()->AsyncCall(
        [cache = InterfaceRef<FileCache>(this), paths = std::move(paths)] {
            for (const ConstString& path : paths) {
                bool failed = false;
                cache->RefreshFile(path, failed);
            }
        });
}

// By the first owner that can, or else by itself: the owner of a file that is offline can't.
static Result DeleteFromDisk(const UTF16String& inFilePath, const std::vector<IFileOwnerRef>& inOwners)
{
    for (const IFileOwnerRef& owner : inOwners)
        if (const Result result = owner->DeleteFile(inFilePath); ResultSucceeded(result)) return result;
    const Result result = Ulvo::File::Delete(inFilePath);
    const bool isGone = result == Ulvo::kResult_FileNotFound || result == Ulvo::kResult_PathNotFound;
    return isGone ? kResult_FileDeleted : result;
}

Result FileCache::DeleteFile(const UTF16String& inFilePath)
{
    if (!GetFileKey(inFilePath).empty()) QuietFile(inFilePath, 0);
    const UInt64 lastRegistration = mLastRegistration;
    const Result result = DeleteFromDisk(inFilePath, GetOwners(inFilePath, Owners::kRegistered));
    if (!ResultSucceeded(result)) return result;
    bool failed = false;
    RefreshFile(inFilePath, failed);
    Forget(inFilePath, lastRegistration);
    return result;
}

// What was registered since then is a new file in the old one's place.
void FileCache::Forget(const UTF16String& inFilePath, UInt64 inLastRegistration)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    if (const auto file = mOwnedFiles.find(inFilePath);
        file != mOwnedFiles.end() && file->mRegistration <= inLastRegistration)
        mOwnedFiles.erase(file);
    if (const auto file = mDeletableFiles.find(inFilePath); file != mDeletableFiles.end()) {
        std::erase_if(file->second,
                      [=](const DeletableFileItem& inItem) { return inItem.mRegistration <= inLastRegistration; });
        if (file->second.empty()) mDeletableFiles.erase(file);
    }
}

Result FileCache::DeleteFileByKey(const UTF16String& inKey)
{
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
    const Ulvo::CriticalSectionLock lock(mLock);
    mNewPaths.emplace_back(inFilePath);
    mDeletableFiles[inFilePath].push_back({inContextKey, Ulvo::WeakReference(inOwner), ++mLastRegistration});
}

UInt32 FileCache::GetDeletionTag()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return mNextDeletionTag++;
}

void FileCache::TagForNonDelete(const ConstString& inContextKey, const UTF16String& inFilePath, UInt32 inTag)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    QELCORE_REQUIRE(!inFilePath.empty());
    QELCORE_REQUIRE(inTag > 0);
    const Ulvo::CriticalSectionLock lock(mLock);
    DeletableFileItems& items = mDeletableFiles[inFilePath];
    if (items.empty()) mNewPaths.emplace_back(inFilePath);
    const auto item = std::find_if(items.begin(), items.end(),
                                   [&](const DeletableFileItem& inItem) { return inItem.mContextKey == inContextKey; });
    if (item == items.end()) items.push_back({inContextKey, {}, ++mLastRegistration, {inTag}});
    else if (item->mActiveTag != Tag{inTag}) item->mRollbackTag = std::exchange(item->mActiveTag, Tag{inTag});
}

// Ends a save: of each file the first item that inTest picks is changed, and goes when it protects nothing and nobody
// registered it.
template <class Test, class Change> void FileCache::ChangeItems(const Test& inTest, const Change& inChange)
{
    for (auto file = mDeletableFiles.begin(); file != mDeletableFiles.end();) {
        DeletableFileItems& items = file->second;
        if (const auto item = std::find_if(items.begin(), items.end(), inTest); item != items.end()) {
            inChange(item);
            if (!item->IsProtected() && !item->mOwner) items.erase(item);
        }
        file = items.empty() ? mDeletableFiles.erase(file) : std::next(file);
    }
}

void FileCache::CommitTag(const ConstString& inContextKey, UInt32 inTag)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    QELCORE_REQUIRE(inTag > 0);
    const Ulvo::CriticalSectionLock lock(mLock);
    ChangeItems([&](const DeletableFileItem& inItem) { return inItem.mContextKey == inContextKey; },
                [&](auto foundItem) {
                    if (foundItem->mActiveTag != Tag{inTag}) foundItem->mActiveTag = {};
                    foundItem->mRollbackTag = {};
                });
}

void FileCache::RevertTag(const ConstString& inContextKey, UInt32 inTag)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    QELCORE_REQUIRE(inTag > 0);
    const Ulvo::CriticalSectionLock lock(mLock);
    ChangeItems(
        [&](const DeletableFileItem& inItem) {
            return inItem.mContextKey == inContextKey && inItem.mActiveTag == Tag{inTag};
        },
        [](auto foundItem) {
            QELCORE_ASSERT(foundItem->mActiveTag != foundItem->mRollbackTag);
            if (foundItem->mRollbackTag != Tag() || !foundItem->mOwner)
                foundItem->mActiveTag = std::exchange(foundItem->mRollbackTag, {});
            else foundItem->mActiveTag.mIsFootage = false;
        });
}

void FileCache::NoteFootage(const ConstString& inContextKey, const UTF16String& inFilePath)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto file = mDeletableFiles.find(inFilePath);
    if (file == mDeletableFiles.end()) return;
    const auto item = std::ranges::find(file->second, inContextKey, &DeletableFileItem::mContextKey);
    if (item != file->second.end()) item->mActiveTag.mIsFootage = true;
}

// Hosts delete proxies by the thousand, and cameras give many films one name: no folder is looked at twice in a second.
FileCache::FolderNumbers FileCache::LookAtFolder(const ConstString& inFolder)
{
    const auto now = std::chrono::steady_clock::now();
    if (now - mFirstLook > std::chrono::seconds(1)) {
        mFolders.clear();
        mFirstLook = now;
    }
    if (const auto known = mFolders.find(inFolder); known != mFolders.end()) return known->second;
    return mFolders.emplace(inFolder, Ulvo::File::GetNumbersOnDisk(inFolder)).first->second;
}

void FileCache::FindNewPlaces()
{
    Paths newPaths;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        newPaths = mNewPaths;
    }
    for (const ConstString& path : newPaths) mPlaces.emplace(path, FollowLink(path));
    const Ulvo::CriticalSectionLock lock(mLock);
    mNewPaths.erase(mNewPaths.begin(), mNewPaths.begin() + static_cast<std::ptrdiff_t>(newPaths.size()));
}

FileCache::Paths FileCache::FindPaths(const UTF16String& inFilePath)
{
    const std::lock_guard lock(mPlacesLock);
    FindNewPlaces();
    Paths paths{inFilePath};
    if (!Ulvo::PathUtils::ExistsOnDisk(inFilePath)) return paths;
    const Place file(inFilePath, inFilePath);
    const FolderNumbers folder = LookAtFolder(file.mFolder);
    for (auto place = mPlaces.lower_bound(file.mName); place != mPlaces.end() && place->mName == file.mName; ++place) {
        if (place->mPath == inFilePath) continue;
        const FolderNumbers other = LookAtFolder(place->mFolder);
        // Its disk may be away. A proxy often has the name of its film, but not that of the folder too.
        if (other ? other == folder : place->mFolderName == file.mFolderName) paths.push_back(place->mPath);
    }
    return paths;
}

std::vector<IFileOwnerRef> FileCache::GetOwners(const Paths& inPaths)
{
    std::vector<IFileOwnerRef> owners;
    for (const ConstString& path : inPaths)
        std::ranges::move(GetOwners(path, Owners::kRegistered), std::back_inserter(owners));
    return owners;
}

bool FileCache::IsFootage(const Paths& inPaths)
{
    const auto isPlayed = [](const IFileOwnerRef& inOwner) { return CV::IsFootage(IMediaRef(inOwner)); };
    if (std::ranges::any_of(GetOwners(inPaths), isPlayed)) return true;
    const Ulvo::CriticalSectionLock lock(mLock);
    return std::ranges::any_of(inPaths, [this](const ConstString& inPath) {
        const auto file = mDeletableFiles.find(inPath);
        return file != mDeletableFiles.end() && std::ranges::any_of(file->second, &DeletableFileItem::IsFootage);
    });
}

// Whether a clip plays the media in an open project, or one that an undo may bring back. Those of a project that is closing
// don't count: they still hang on its root.
static bool IsPlayedElsewhere(const IMediaRef& inMedia)
{
    const NodeRef media(inMedia);
    std::vector<NodeRef> nodes = media ? media->GetParents() : std::vector<NodeRef>();
    std::erase_if(nodes, [&](const NodeRef& inParent) { return GetPlayedMedia(IContentRef(inParent)) != inMedia; });
    for (std::set<NodeRef> met; !nodes.empty();) {
        const NodeRef node = std::move(nodes.back());
        nodes.pop_back();
        if (!met.insert(node).second) continue;
        if (!node->HasParent()) return true;
        std::ranges::move(node->GetParents(), std::back_inserter(nodes));
    }
    return false;
}

bool FileCache::IsNeededElsewhere(const Paths& inPaths, const IFileOwnerRef& inOwner)
{
    const std::vector<IFileOwnerRef> owners = GetOwners(inPaths);
    return std::ranges::any_of(owners, [&](const IFileOwnerRef& inOther) {
        const bool isOther = inOther.Get() != inOwner.Get();
        return (isOther && (!INodePrivateRef(inOther) || !GetProjectKey(inOther).empty())) ||
               IsPlayedElsewhere(IMediaRef(inOther));
    });
}

// Of another open project, which may have got the file with a pasted clip or a document, and has not asked for it.
IFileOwnerRef FileCache::FindHeir(const Paths& inPaths, const IFileOwnerRef& inOwner, const ConstString& inContextKey)
{
    std::vector<IFileOwnerRef> owners = GetOwners(inPaths);
    owners.push_back(inOwner);
    const auto heir = std::ranges::find_if(owners, [&](const IFileOwnerRef& inOther) {
        const ConstString project = GetProjectKey(inOther);
        return !project.empty() && project != inContextKey;
    });
    return heir == owners.end() ? IFileOwnerRef() : *heir;
}

void FileCache::PurgeDeletableFiles(const ConstString& inContextKey)
{
    QELCORE_REQUIRE(!inContextKey.empty());
    const auto isUnprotected = [&](const DeletableFileItem& inItem) {
        return inItem.mContextKey == inContextKey && !inItem.IsProtected();
    };
    std::vector<ConstString> paths;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        for (const auto& [path, items] : mDeletableFiles)
            if (std::any_of(items.begin(), items.end(), isUnprotected)) paths.push_back(path);
    }
    std::sort(paths.begin(), paths.end());
    for (const ConstString& path : paths) {
        const Paths allPaths = FindPaths(path);
        Ulvo::WeakReference registrant;
        {
            const Ulvo::CriticalSectionLock lock(mLock);
            const auto file = mDeletableFiles.find(path);
            if (file == mDeletableFiles.end()) continue;
            DeletableFileItems& items = file->second;
            const auto item = std::find_if(items.begin(), items.end(), isUnprotected);
            if (item == items.end()) continue;
            registrant = item->mOwner;
            std::erase_if(items, isUnprotected);
            for (const ConstString& other : allPaths) { // which a document may name
                const auto found = mDeletableFiles.find(other);
                if (found == mDeletableFiles.end()) continue;
                for (const DeletableFileItem& use : found->second)
                    if (!isUnprotected(use) &&
                        std::ranges::count(items, use.mContextKey, &DeletableFileItem::mContextKey) == 0)
                        items.push_back(use);
            }
            if (!items.empty()) {
                // Only documents are left: the file goes once none of them names it.
                if (std::ranges::none_of(items, &DeletableFileItem::IsRegistered)) items.front().mOwner = registrant;
                continue;
            }
            mDeletableFiles.erase(file);
        }
        const IFileOwnerRef owner(registrant.Get());
        if (const IFileOwnerRef heir = FindHeir(allPaths, owner, inContextKey); heir)
            RegisterDeletableFile(GetProjectKey(heir), path, heir);
        else if (IsNeededElsewhere(allPaths, owner)) {
            // An undo, a message or an object of the host's holds it, and tells nobody when that ends.
            const Ulvo::CriticalSectionLock lock(mLock);
            mDeletableFiles[path].push_back({IPreviewCache::kNoProjectContext, registrant, ++mLastRegistration});
        } else if (!ResultSucceeded(DeleteFromDisk(path, owner ? std::vector{owner} : std::vector<IFileOwnerRef>())))
            QELCORE_ASSERT(false, "A file that no project needs could not be deleted.");
    }
}

void FileCache::ShareDeletableFile(const ConstString& inProjectKey, const UTF16String& inFilePath)
{
    if (inProjectKey.empty()) return;
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto file = mDeletableFiles.find(inFilePath);
    if (file == mDeletableFiles.end()) return;
    DeletableFileItems& items = file->second;
    const auto isUnclaimed = [](const DeletableFileItem& inItem) {
        return inItem.mContextKey == IPreviewCache::kNoProjectContext;
    };
    if (const auto item = std::ranges::find_if(items, isUnclaimed); item != items.end()) {
        item->mContextKey = inProjectKey; // it was rendered while it lay in no project
        return;
    }
    const auto registered = std::ranges::find_if(items, &DeletableFileItem::IsRegistered);
    if (registered == items.end() || std::ranges::count(items, inProjectKey, &DeletableFileItem::mContextKey) != 0)
        return;
    items.push_back({inProjectKey, Ulvo::WeakReference(registered->mOwner), ++mLastRegistration});
}

void FileCache::TakeOverUnneededFiles(const ConstString& inDocumentKey, const ConstString& inProjectKey)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    for (auto& [path, items] : mDeletableFiles)
        for (DeletableFileItem& item : items)
            if (item.mContextKey == inDocumentKey && !item.IsProtected()) item.mContextKey = inProjectKey;
}

}
