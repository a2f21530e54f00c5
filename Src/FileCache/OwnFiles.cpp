/*
 * Decides whether the library may change or delete a file, and passes deletions and registrations
 * on to the file cache. A file counts as own if its path was accepted in this run or its real
 * folder is one of made files. Even then KeptFiles can forbid the change or deletion, because the
 * file is footage or in use elsewhere. The set of accepted paths is shared by the whole process
 * and has its own lock.
 */
#include "FileCache.h"
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <Core/PreProcessContext.h>
#include <Corvel/Preferences.h>
#include <FileCache/OwnFiles.h>
#include <Media/Media.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <filesystem>
#include <unordered_set>

namespace CV::OwnFiles {

namespace fs = std::filesystem;

// Initialized at compile time, so it can be locked even while other static objects are still being
// constructed.
static constinit Ulvo::CriticalSection sAcceptedLock;

static std::unordered_set<UTF16String>& GetAccepted() // never destroyed: static objects of a host may hold projects
{
    // Callers hold the lock above for as long as they use the reference.
    static auto& sAccepted = *new std::unordered_set<UTF16String>;
    return sAccepted;
}

static bool IsAccepted(const UTF16String& inFilePath)
{
    const Ulvo::CriticalSectionLock lock(sAcceptedLock);
    return GetAccepted().contains(inFilePath);
}

// Empty for a link, a folder or a device, and where the folder can't be reached.
static fs::path GetRealFolder(const UTF16String& inFilePath)
{
    const fs::path path = Ulvo::PathUtils::ToNativePath(inFilePath);
    // Once a file with backslashes in its name is gone, they count as separators, and the text names another file.
    if (path.native().find('\\') != std::string::npos) return {};
    std::error_code error;
    const fs::file_type type = fs::symlink_status(path, error).type();
    // The status is that of the path itself, so a link shows as a link and is turned down. A
    // missing file passes, since a place that is yet to be written is judged by its folder.
    if (type != fs::file_type::regular && type != fs::file_type::not_found) return {};
    // Resolves links among the folders too. On an error the result is an empty path.
    return fs::canonical(path.parent_path(), error);
}

void Accept(const UTF16String& inFilePath)
{
    if (inFilePath.empty()) return;
    const Ulvo::CriticalSectionLock lock(sAcceptedLock);
    GetAccepted().insert(inFilePath);
}

void Withdraw(const UTF16String& inFilePath)
{
    const Ulvo::CriticalSectionLock lock(sAcceptedLock);
    GetAccepted().erase(inFilePath);
}

static KeptFiles& GetKeptFiles() { return InterfaceRef<FileCache>(GetCorvel()->GetFileCache())->GetKeptFiles(); }

void AcceptPlaceToWrite(const UTF16String& inFilePath)
{
    std::error_code error;
    // Writing through a link would change the file it points to. With the link gone, a new file is
    // made in its place.
    if (fs::is_symlink(Ulvo::PathUtils::ToNativePath(inFilePath), error)) Ulvo::File::Delete(inFilePath);
    Accept(inFilePath);
}

void AcceptFileOf(const IMediaRef& inMedia)
{
    const MediaRef media(inMedia);
    const UTF16String path = inMedia->GetFilePath();
    // Media loaded from a document doesn't get its path accepted, since the document could name
    // any file. Media of another class than ours passes this test, but footage is still refused.
    if ((!media || !media->IsFromDocument()) && !GetKeptFiles().IsFootage(path)) Accept(path);
}

static bool IsOwn(const UTF16String& inFilePath)
{
    // The set is asked first, which spares the disk for accepted paths.
    return IsAccepted(inFilePath) || IsFolderOfMadeFiles(GetRealFolder(inFilePath));
}

bool MayChange(const UTF16String& inFilePath) { return IsOwn(inFilePath) && !GetKeptFiles().IsFootage(inFilePath); }

bool MayDelete(const UTF16String& inFilePath, const IFileOwnerRef& inOwner)
{
    // Stricter than MayChange: besides footage, use by any owner other than the given one forbids
    // it.
    return IsOwn(inFilePath) && !GetKeptFiles().IsNeededElsewhere(inFilePath, inOwner);
}

Result TellWhetherGone(const UTF16String& inFilePath)
{
    // Tells a caller whose deletion was refused whether the file is there at all. One that has
    // vanished counts as deleted.
    return Ulvo::PathUtils::ExistsOnDisk(inFilePath) ? Ulvo::kResult_AccessDenied : kResult_FileDeleted;
}

Result Delete(const UTF16String& inFilePath, const IFileOwnerRef& inOwner)
{
    return MayDelete(inFilePath, inOwner) ? GetCorvel()->GetFileCache()->DeleteFile(inFilePath)
                                          : TellWhetherGone(inFilePath);
}

namespace {
// Stands in for an undo as the owner of a file. As it is no node, KeptFiles treats it like an
// object of the host's, which counts as a use.
class FileOfUndo : public IFileOwner, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(FileOfUndo, IFileOwner, Ulvo::IWeakReferenceCapable)
public:
    void QuietFile(const UTF16String&, SInt32) override {}
    Result RefreshFile(const UTF16String&, std::set<SInt32>&) override { return kResult_Success; }
    // Then another owner or the file cache does it.
    Result DeleteFile(const UTF16String&) override { return Ulvo::kResult_Failure; }
};
}

IFileOwnerRef KeepForUndo(const ConstString& inProjectKey, const UTF16String& inFilePath)
{
    // Without a path nothing is registered and the caller gets no owner.
    if (inFilePath.empty()) return {};
    const IFileOwnerRef owner(MakeObject<FileOfUndo>());
    GetCorvel()->GetFileCache()->RegisterFileInterest(inFilePath, owner);
    ShareWithProject(inProjectKey, inFilePath);
    return owner;
}

void Discard(const UTF16String& inFilePath)
{
    std::error_code error;
    if (fs::is_regular_file(Ulvo::PathUtils::ToNativePath(inFilePath), error)) Ulvo::File::Delete(inFilePath);
}

void DeleteWithProject(const ConstString& inProjectKey, const UTF16String& inFilePath, const IFileOwnerRef& inOwner)
{
    if (!IsOwn(inFilePath)) return;
    // Comes before the registration, so that a file from before this run is already named when its
    // project lets go.
    GetKeptFiles().KeepIfOfEarlierRun(inFilePath);
    // KeptFiles::Share looks for this key to hand the file to the first project that claims it.
    const ConstString key = inProjectKey.empty() ? ConstString(IPreviewCache::kNoProjectContext) : inProjectKey;
    GetCorvel()->GetFileCache()->RegisterDeletableFile(key, inFilePath, inOwner);
}

bool IsBeingDeleted(const UTF16String& inFilePath) { return GetKeptFiles().IsBeingDeleted(inFilePath); }

void KeepFootage(const PreProcessContext& inSave, const UTF16String& inFilePath)
{
    // The tag serves as the number of the save, so committing or reverting that save must use the
    // same number.
    GetKeptFiles().AddToDocument(inSave.mKey, static_cast<UInt32>(inSave.mDeletionTag), inFilePath,
                                 /*inIsFootage=*/true);
}

void ShareWithProject(const ConstString& inProjectKey, const UTF16String& inFilePath)
{
    GetCorvel()->GetFileCache()->ShareDeletableFile(inProjectKey, inFilePath);
}

bool IsInMediaCache(const UTF16String& inFilePath)
{
    const fs::path folder = GetRealFolder(inFilePath);
    UTF16String cachePath;
    if (folder.empty() || !ResultSucceeded(GetCorvel()->GetPreferences()->GetMediaCacheFilesFolder(cachePath)))
        return false;
    std::error_code error;
    const fs::path cache = fs::canonical(Ulvo::PathUtils::ToNativePath(cachePath), error);
    // Compares folder by folder, not letter by letter: for a cache at /a/Media, /a/Media/x is
    // inside and /a/Media2 is not. The error is tested first, because an empty cache path would be
    // the beginning of any folder.
    return !error && std::mismatch(cache.begin(), cache.end(), folder.begin(), folder.end()).first == cache.end();
}

}
