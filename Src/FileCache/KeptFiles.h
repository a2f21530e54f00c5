#pragma once
#include "FilePlaces.h"
#include <CV/FileCache/IFileCache.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Unknown.h>
#include <chrono>
#include <filesystem>
#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace CV {

// Knows who needs the library's own files (proxies, rendered sound and pictures), and deletes each once nobody does.
//
// A file has keepers, the projects that use it. One that closes lets go of its files. Where it was the last keeper,
// whoever else needs the file keeps it from now on (FindNextKeeper). If there is nobody, it is deleted. Who needs it is
// found out only then, by all paths of the file. Rendered sound and pictures lie in no tree, so who plays them says so
// (Share).
//
// A project is known by its key. The path of a document stands for the next project that saves there: a host that
// registers a file knows no key, and a document that names a file keeps it once no project does.
class KeptFiles {
public:
    using Paths = FilePlaces::Paths;
    using Owners = std::vector<IFileOwnerRef>;
    using FindOwners = std::function<Owners(const Paths&)>; // all objects that have the file open

    explicit KeptFiles(FindOwners inFindOwners) : mFindOwners(std::move(inFindOwners)) {}

    void Add(const ConstString& inFilePath, const ConstString& inProject, const IFileOwnerRef& inOwner);
    /// Whether the last keeper has let go of the file, which is still there. One that is added now goes all the same.
    bool IsBeingDeleted(const ConstString& inFilePath);
    /// One more project uses the file. Does nothing for a file that nobody has added: it may be of an earlier run, and
    /// a document that this run hasn't seen may name it.
    void Share(const ConstString& inFilePath, const ConstString& inProject);
    /// Gives the project what the document keeps but doesn't name.
    void TakeOver(const ConstString& inDocument, const ConstString& inProject);
    /// The project lets go of all its files.
    void LetGo(const ConstString& inProject);

    // A document names what its last save has found. Until the next one has succeeded, what that or a load finds counts
    // too. It is footage if a clip plays the file itself.
    void AddToDocument(const ConstString& inDocument, UInt32 inSave, const ConstString& inFilePath, bool inIsFootage);
    /// A document that this run hasn't seen may name a file that was there before it.
    void KeepIfOfEarlierRun(const ConstString& inFilePath);
    void CommitSave(const ConstString& inDocument, UInt32 inSave);
    void RevertSave(const ConstString& inDocument, UInt32 inSave);

    /// The file is gone. What comes to lie there later is another one.
    void Forget(const ConstString& inFilePath);

    Paths GetAll();
    /// Those that were added with the file and are still alive.
    Owners GetOwners(const ConstString& inFilePath);
    FilePlaces& GetPlaces() { return mPlaces; }

    /// Whether a clip plays the file itself, also one that an undo brings back, or a saved document has such a clip.
    bool IsFootage(const UTF16String& inFilePath) { return IsFootage(mPlaces.FindPaths(inFilePath)); }
    /// Whether it is footage, or an open project, with its undo, or an object of the host's uses it beside that owner.
    bool IsNeededElsewhere(const UTF16String& inFilePath, const IFileOwnerRef& inOwner);

private:
    struct Keeper {
        ConstString mKey;
        Ulvo::WeakReference mOwner; // who is asked to delete the file
    };
    using Keepers = std::vector<Keeper>;
    struct Finding {
        UInt32 mSave;
        bool mIsFootage;
    };
    using Document = std::unordered_map<ConstString, std::vector<Finding>>; // each file has one

    Keeper FindNextKeeper(const ConstString& inFilePath, const Keeper& inLast);
    bool IsFootage(const Paths& inPaths);
    template <class IsOver> void EndFindings(const ConstString& inDocument, const IsOver& inIsOver);

    const FindOwners mFindOwners;
    // The times of files are behind by up to a tick of the system. Where a disk rounds them, a file stays too long, which
    // is better than one that goes though a program that has just been started anew needs it.
    const std::filesystem::file_time_type mStart =
        std::filesystem::file_time_type::clock::now() - std::chrono::milliseconds(20);
    FilePlaces mPlaces;
    Ulvo::CriticalSection mLock; // guards the tables below; owners and the disk are asked without it
    std::unordered_map<ConstString, Keepers> mFiles; // each has a keeper
    std::unordered_set<ConstString> mGoingFiles;     // that are being deleted
    std::unordered_map<ConstString, Document> mDocuments;
};

/// Has the first owner delete the file that can, or else does it itself: the owner of a file that is offline can't.
Result DeleteFromDisk(const UTF16String& inFilePath, const std::vector<IFileOwnerRef>& inOwners);

}
