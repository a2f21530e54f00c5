/*
 * Keeps three tables under one lock: the keepers of each file, the files being deleted, and what
 * the saves of each document have found. Add and Share enter keepers, while AddToDocument,
 * CommitSave and RevertSave maintain the findings. LetGo is where a file can go: it asks
 * FindNextKeeper about each file of the leaving project, then either enters the new keeper or has
 * DeleteFromDisk remove the file. The lock is given up before that question and before the
 * deletion, so the tables are read anew afterwards.
 */
#include "KeptFiles.h"
#include <CV/Media/IMedia.h>
#include <CV/Media/IPreviewCache.h>
#include <Content/Played.h>
#include <Content/ProxyPool.h>
#include <Core/Node.h>
#include <FileCache/Holders.h>
#include <FileCache/OwnFiles.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <iterator>
#include <qelcore/Debug.h>

namespace CV {

static ConstString GetProjectKey(const IFileOwnerRef& inOwner)
{
    // An owner that isn't a node gets the same empty key as a node outside all projects. Callers
    // that must tell the two apart test the cast themselves.
    const INodePrivateRef node(inOwner);
    return node ? node->GetProjectKey() : ConstString();
}

// Whether an undo, a message or the host holds something with the media that lies in no project.
static bool IsHeld(const IMediaRef& inMedia, bool inAsFootage)
{
    // The search starts at the parents, not at the media, so media without parents, or an owner
    // that is no media, counts as not held.
    const NodeRef media(inMedia);
    std::vector<NodeRef> nodes = media ? media->GetParents() : std::vector<NodeRef>();
    // Parents that play something other than this media don't count as using it as footage. They
    // are dropped before the climb, since further up the difference can't be seen.
    if (inAsFootage)
        std::erase_if(nodes, [&](const NodeRef& inParent) { return GetPlayedMedia(IContentRef(inParent)) != inMedia; });
    return !FindHolders(std::move(nodes)).empty();
}

// Whether it is in an open project or its undo, or is an object of the host's.
static bool IsInUse(const IFileOwnerRef& inOwner)
{
    // An owner that isn't a node is taken for an object of the host's and counts at once. The
    // climb through the parents comes last, for nodes without a project key.
    return !INodePrivateRef(inOwner) || !GetProjectKey(inOwner).empty() ||
           IsHeld(IMediaRef(inOwner), /*inAsFootage=*/false);
}

// The rule. Without a key in the answer nobody needs the file.
KeptFiles::Keeper KeptFiles::FindNextKeeper(const ConstString& inFilePath, const Keeper& inLast)
{
    // A keeper or a document may know the file by another of its paths, so each step below goes
    // through all of them.
    const Paths paths = mPlaces.FindPaths(inFilePath);
    {
        // The lock ends with this block, since the calls further down ask owners and climb the
        // model.
        const Ulvo::CriticalSectionLock lock(mLock);
        // The answer joins the new key with the former owner, who can still be asked to delete the
        // file. Keepers with the leaving key are passed over, as LetGo removes them all. Documents
        // aren't compared with that key: if a document's own path lets go of a file that the
        // document still names, it becomes the keeper again.
        for (const ConstString& path : paths) {
            // Another project that keeps the file, or a document that names it.
            if (const auto file = mFiles.find(path); file != mFiles.end())
                for (const Keeper& keeper : file->second)
                    if (keeper.mKey != inLast.mKey) return {keeper.mKey, inLast.mOwner};
            for (const auto& [name, document] : mDocuments)
                if (document.contains(path)) return {name, inLast.mOwner};
        }
    }
    // An open project that has got the file with a pasted clip or a document, and has not asked for it.
    const IFileOwnerRef lastOwner(inLast.mOwner.Get());
    Owners owners = mFindOwners(paths);
    // The last owner is examined too, even if the search by paths doesn't report it. Listing it
    // twice does no harm, as the list is only searched for a match.
    if (lastOwner) owners.push_back(lastOwner);
    for (const IFileOwnerRef& owner : owners) {
        const ConstString project = GetProjectKey(owner);
        // Here the owner changes along with the key: the object found in the other project is the
        // one asked to delete the file later.
        if (!project.empty() && project != inLast.mKey) return {project, Ulvo::WeakReference(owner)};
    }
    // An undo, a message or an object of the host's. None tells when it has done with the file, so that stays until the
    // library stops.
    const bool isStopping = inLast.mKey == IPreviewCache::kNoProjectContext; // no undo brings back a proxy then
    // The last owner is exempt from the test for objects of the host's. Otherwise a host object
    // that registered a file would itself keep that file from going.
    const bool isHeld = std::ranges::any_of(owners, [&](const IFileOwnerRef& inOwner) {
        return IsHeld(IMediaRef(inOwner), isStopping) || (inOwner != lastOwner && !INodePrivateRef(inOwner));
    });
    return isHeld ? Keeper{IPreviewCache::kNoProjectContext, inLast.mOwner} : Keeper();
}

void KeptFiles::LetGo(const ConstString& inProject)
{
    // Copies, because the loop below works without the lock for long stretches and other calls may
    // change the table meanwhile. The copied keeper also still gives the owner after the entry is
    // erased.
    std::vector<std::pair<ConstString, Keeper>> files;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        for (const auto& [path, keepers] : mFiles)
            if (const auto keeper = std::ranges::find(keepers, inProject, &Keeper::mKey); keeper != keepers.end())
                files.emplace_back(path, *keeper);
    }
    // The table has no order of its own, so the files are handled sorted by path.
    std::ranges::sort(files, {}, [](const auto& inFile) { return inFile.first; });
    for (const auto& [path, keeper] : files) {
        // Asked before the lock is taken, since it locks for itself and calls out to owners.
        const Keeper next = FindNextKeeper(path, keeper);
        {
            const Ulvo::CriticalSectionLock lock(mLock);
            // Looked up again, as Forget may have removed the entry since the copy was made.
            const auto file = mFiles.find(path);
            if (file == mFiles.end()) continue;
            std::erase_if(file->second, [&](const Keeper& inKeeper) { return inKeeper.mKey == inProject; });
            // The next keeper is entered only if no other is left. With keepers A and B, letting
            // go of A leaves B and the answer isn't used. With A alone and an open project C that
            // has the file, C takes its place. With A alone and an empty key, the file goes.
            if (file->second.empty() && !next.mKey.empty()) file->second.push_back(next);
            if (!file->second.empty()) continue;
            // Marked under the same lock that removes the entry, so IsBeingDeleted sees no moment
            // at which the file is in neither table.
            mGoingFiles.insert(path);
            mFiles.erase(file);
        }
        const auto end = [&] {
            const Ulvo::CriticalSectionLock lock(mLock);
            mGoingFiles.erase(path);
        };
        // Covers leaving the scope early, while the call at the end covers the normal way. A mark
        // that stayed would make IsBeingDeleted answer true for good.
        const OnFailure endAnyway(end);
        // The reference is weak. If the owner has died, the list is empty and the file is deleted
        // by its path.
        const IFileOwnerRef owner(keeper.mOwner.Get());
        if (!ResultSucceeded(DeleteFromDisk(path, owner ? Owners{owner} : Owners())))
            QELCORE_ASSERT(false, "A file that no project needs could not be deleted.");
        end();
    }
}

void KeptFiles::Add(const ConstString& inFilePath, const ConstString& inProject, const IFileOwnerRef& inOwner)
{
    const Keeper keeper{inProject, Ulvo::WeakReference(inOwner)};
    mPlaces.Add(inFilePath);
    const Ulvo::CriticalSectionLock lock(mLock);
    // The list is created with its first keeper in it, so no file has an empty list, which Share
    // relies on. A project that adds a file twice has two entries, each with its owner, and LetGo
    // removes both.
    if (const auto [file, isNew] = mFiles.try_emplace(inFilePath, Keepers{keeper}); !isNew)
        file->second.push_back(keeper);
}

bool KeptFiles::IsBeingDeleted(const ConstString& inFilePath)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return mGoingFiles.contains(inFilePath);
}

void KeptFiles::Share(const ConstString& inFilePath, const ConstString& inProject)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto file = mFiles.find(inFilePath);
    if (file == mFiles.end()) return;
    Keepers& keepers = file->second;
    // A keeper without a project is claimed rather than joined by a second one: from none and A,
    // sharing with B makes B and A. Without such an entry the project is added once, with the
    // owner of the first keeper.
    const auto unclaimed = std::ranges::find(keepers, IPreviewCache::kNoProjectContext, &Keeper::mKey);
    if (unclaimed != keepers.end()) unclaimed->mKey = inProject;
    else if (std::ranges::count(keepers, inProject, &Keeper::mKey) == 0)
        keepers.push_back({inProject, Ulvo::WeakReference(keepers.front().mOwner)});
}

void KeptFiles::TakeOver(const ConstString& inDocument, const ConstString& inProject)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    // If the document names two files and keeps three under its path, only the third goes to the
    // project. An unknown document names nothing, so all it keeps goes over.
    const auto document = mDocuments.find(inDocument);
    for (auto& [path, keepers] : mFiles)
        for (Keeper& keeper : keepers)
            if (keeper.mKey == inDocument && (document == mDocuments.end() || !document->second.contains(path)))
                keeper.mKey = inProject;
}

void KeptFiles::AddToDocument(const ConstString& inDocument, UInt32 inSave, const ConstString& inFilePath,
                              bool inIsFootage)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto [file, isNew] = mDocuments[inDocument].try_emplace(inFilePath);
    if (isNew) mPlaces.Add(inFilePath);
    std::vector<Finding>& findings = file->second;
    // There is one finding for each save. If save 5 meets the file twice and only once as footage,
    // a single finding remains, and it says footage.
    const auto known = std::ranges::find(findings, inSave, &Finding::mSave);
    if (known == findings.end()) findings.push_back({inSave, inIsFootage});
    else known->mIsFootage |= inIsFootage;
}

void KeptFiles::KeepIfOfEarlierRun(const ConstString& inFilePath)
{
    std::error_code error;
    const auto time = std::filesystem::last_write_time(Ulvo::PathUtils::ToNativePath(inFilePath), error);
    // The file is entered under a name that stands for no real document. FindNextKeeper then finds
    // that name and keeps the file. If the time can't be read, nothing is entered.
    if (!error && time < mStart) AddToDocument(u"Of an earlier run", /*inSave=*/1, inFilePath, /*inIsFootage=*/false);
}

// Removes the findings the callback calls over, then files without findings, then a document
// without files. The callback runs under the lock, so it may read the tables but must not call
// out.
template <class IsOver> void KeptFiles::EndFindings(const ConstString& inDocument, const IsOver& inIsOver)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto document = mDocuments.find(inDocument);
    if (document == mDocuments.end()) return;
    for (auto file = document->second.begin(); file != document->second.end();) {
        std::erase_if(file->second, [&](Finding& ioFinding) { return inIsOver(file->first, ioFinding); });
        // Erasing gives the next position, so the loop head doesn't advance by itself.
        file = file->second.empty() ? document->second.erase(file) : std::next(file);
    }
    if (document->second.empty()) mDocuments.erase(document);
}

void KeptFiles::CommitSave(const ConstString& inDocument, UInt32 inSave)
{
    // With findings of saves 4 and 5, committing 5 leaves only that of 5. A file found by 4 alone
    // is no longer named.
    EndFindings(inDocument, [=](const ConstString&, const Finding& inFinding) { return inFinding.mSave != inSave; });
}

void KeptFiles::RevertSave(const ConstString& inDocument, UInt32 inSave)
{
    EndFindings(inDocument, [&](const ConstString& inFilePath, Finding& ioFinding) {
        // Findings of other saves stay, so the document names again what it did before the failed
        // one.
        if (ioFinding.mSave != inSave) return false;
        ioFinding.mIsFootage = false;
        // A host that has registered a file under the document's path finds it protected by the first save, even by one
        // that fails.
        const auto file = mFiles.find(inFilePath);
        return file == mFiles.end() || std::ranges::count(file->second, inDocument, &Keeper::mKey) == 0;
    });
}

void KeptFiles::Forget(const ConstString& inFilePath)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    // LetGo copes with an entry that vanishes here between its locked parts.
    mFiles.erase(inFilePath);
    for (auto& [name, document] : mDocuments) document.erase(inFilePath);
}

KeptFiles::Paths KeptFiles::GetAll()
{
    Paths paths;
    const Ulvo::CriticalSectionLock lock(mLock);
    for (const auto& [path, keepers] : mFiles) paths.push_back(path);
    return paths;
}

KeptFiles::Owners KeptFiles::GetOwners(const ConstString& inFilePath)
{
    Owners owners; // none is released here: it could be the last reference, and the lock is held
    const Ulvo::CriticalSectionLock lock(mLock);
    if (const auto file = mFiles.find(inFilePath); file != mFiles.end())
        for (const Keeper& keeper : file->second)
            if (IFileOwnerRef owner(keeper.mOwner.Get()); owner) owners.push_back(std::move(owner));
    return owners;
}

bool KeptFiles::IsFootage(const Paths& inPaths)
{
    const auto isPlayed = [](const IFileOwnerRef& inOwner) { return CV::IsFootage(IMediaRef(inOwner)); };
    // Live objects are asked first and without the lock. After that a finding of any save is
    // enough, also of one not yet committed.
    if (std::ranges::any_of(mFindOwners(inPaths), isPlayed)) return true;
    const Ulvo::CriticalSectionLock lock(mLock);
    for (const ConstString& path : inPaths)
        for (const auto& [name, document] : mDocuments)
            if (const auto file = document.find(path);
                file != document.end() && std::ranges::any_of(file->second, &Finding::mIsFootage))
                return true;
    return false;
}

bool KeptFiles::IsNeededElsewhere(const UTF16String& inFilePath, const IFileOwnerRef& inOwner)
{
    const Paths paths = mPlaces.FindPaths(inFilePath);
    return IsFootage(paths) || std::ranges::any_of(mFindOwners(paths), [&](const IFileOwnerRef& inOther) {
               return inOther.Get() != inOwner.Get() && IsInUse(inOther);
           });
}

static Result DeleteByOwnerOrPath(const UTF16String& inFilePath, const std::vector<IFileOwnerRef>& inOwners)
{
    // The first owner that succeeds ends the search. If none does, or there is none, the file is
    // deleted by its path.
    for (const IFileOwnerRef& owner : inOwners)
        if (const Result result = owner->DeleteFile(inFilePath); ResultSucceeded(result)) return result;
    const Result result = Ulvo::File::Delete(inFilePath);
    const bool isGone = result == Ulvo::kResult_FileNotFound || result == Ulvo::kResult_PathNotFound;
    // A file that was already gone is reported as deleted, not as an error.
    return isGone ? kResult_FileDeleted : result;
}

Result DeleteFromDisk(const UTF16String& inFilePath, const std::vector<IFileOwnerRef>& inOwners)
{
    const Result result = DeleteByOwnerOrPath(inFilePath, inOwners);
    if (!ResultSucceeded(result)) return result;
    // Only after a deletion that succeeded. A file that later appears at this path must be
    // accepted anew.
    OwnFiles::Withdraw(inFilePath);
    for (const IFileOwnerRef& owner : inOwners)
        if (const IMediaRef media(owner); media) ProxyPool::GetInstance()->RemoveProxyMedia(media);
    return result;
}

}
