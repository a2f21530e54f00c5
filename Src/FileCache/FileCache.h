#pragma once
#include <CV/FileCache/IFileCache.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <atomic>
#include <boost/multi_index/hashed_index.hpp>
#include <boost/multi_index/member.hpp>
#include <boost/multi_index_container.hpp>
#include <chrono>
#include <functional>
#include <mutex>
#include <optional>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

namespace CV {

// The files on disk that objects of the model made or depend on. It keeps no object alive, and all it ever does to the
// disk is delete a file. Its lock guards the tables alone: owners and the disk are called without it, since an owner
// may wait for a thread that waits for the cache.
class FileCache : public IFileCache {
    ULVO_OBJECT(FileCache, IFileCache, FileCache)
public:
    static constexpr Guid kInterfaceID{"8BAF41C1-9561-4A23-BCBE-5E5E8FBCDF86"};
    using Paths = std::vector<ConstString>;
    void RegisterFile(const UTF16String& inFilePath, const UTF16String& inProposedKey, UTF16String& outKey) override;
    void RegisterFileInterest(const UTF16String& inFilePath, const IFileOwnerRef& inFileOwner) override;
    void QuietFile(const UTF16String& inFilePath, SInt32 inValue) override;
    void QuietFiles(const Cancel& inCancel, SInt32 inValue) override;
    void RefreshFile(const UTF16String& inFilePath, bool& ioFailed) override;
    void RefreshFiles(std::vector<UTF16String>& ioFailedPaths, const Cancel& inCancel) override;
    Result DeleteFile(const UTF16String& inFilePath) override;
    Result DeleteFileByKey(const UTF16String& inKey) override;
    UTF16String GetFileKey(const UTF16String& inFilePath) override;
    void Clear() override;
    void RegisterDeletableFile(const ConstString& inContextKey, const UTF16String& inFilePath,
                               const IFileOwnerRef& inOwner) override;
    UInt32 GetDeletionTag() override;
    void TagForNonDelete(const ConstString& inContextKey, const UTF16String& inFilePath, UInt32 inTag) override;
    void CommitTag(const ConstString& inContextKey, UInt32 inTag) override;
    void RevertTag(const ConstString& inContextKey, UInt32 inTag) override;
    void PurgeDeletableFiles(const ConstString& inContextKey) override;
    void ShareDeletableFile(const ConstString& inProjectKey, const UTF16String& inFilePath) override;
    void TakeOverUnneededFiles(const ConstString& inDocumentKey, const ConstString& inProjectKey) override;
    void PauseFileRefreshes(bool inPause) override;
    void RemoveFileInterest(const UTF16String& inFilePath, const IFileOwnerRef& inFileOwner) override;

    /// All paths by which somebody may know the file, its own among them: a link or a second mount gives it others. It
    /// looks at the folders of files with the same name alone.
    Paths FindPaths(const UTF16String& inFilePath);
    /// Whether a clip plays the file itself, also one that an undo brings back, or a saved document has such a clip.
    bool IsFootage(const Paths& inPaths);
    /// The document that is being saved has a clip that plays the file, and has tagged it.
    void NoteFootage(const ConstString& inContextKey, const UTF16String& inFilePath);
    /// Whether an open project, with its undo, or an object of the host's uses the file beside that owner.
    bool IsNeededElsewhere(const Paths& inPaths, const IFileOwnerRef& inOwner);

private:
    struct OwnedFileInfo {
        ConstString mFilePath;
        UTF16String mFileKey; // mostly its own; callers may propose one twice
        mutable std::vector<Ulvo::WeakReference> mOwners;
        mutable UInt64 mRegistration = 0; // the number of the last one
    };
    using OwnedFiles = boost::multi_index_container<
        OwnedFileInfo, boost::multi_index::indexed_by<
                           boost::multi_index::hashed_unique<
                               boost::multi_index::member<OwnedFileInfo, ConstString, &OwnedFileInfo::mFilePath>,
                               std::hash<ConstString>>,
                           boost::multi_index::hashed_non_unique<
                               boost::multi_index::member<OwnedFileInfo, UTF16String, &OwnedFileInfo::mFileKey>,
                               std::hash<UTF16String>>>>;

    // Where a file is by its path. The path may be a link to it with another name.
    struct Place {
        Place(const UTF16String& inFilePath, const UTF16String& inRealPath);
        ConstString mName, mFolder, mFolderName, mPath;
        auto operator<=>(const Place&) const = default;
        friend bool operator<(const Place& inPlace, const ConstString& inName) { return inPlace.mName < inName; }
    };
    using FolderNumbers = std::optional<std::pair<UInt64, UInt64>>; // none while it is away

    // What a save has found out about a file.
    struct Tag {
        UInt32 mNumber = 0;      // of the save; 0: the document doesn't need the file
        bool mIsFootage = false; // a clip of the document plays it
        bool operator==(const Tag& inOther) const { return mNumber == inOther.mNumber; }
    };
    // An open project that uses a file which may be deleted, or a document that names it: saves tag what they still
    // need, under the path that they write to.
    struct DeletableFileItem {
        ConstString mContextKey;
        // Who registered the file. None: a save came upon it, and it goes only with a context that has an owner.
        Ulvo::WeakReference mOwner;
        UInt64 mRegistration;
        Tag mActiveTag = {};   // without a number the file may go with its context. Never so without an owner
        Tag mRollbackTag = {}; // the one before, until the save has succeeded
        bool IsRegistered() const { return bool(mOwner); }
        bool IsProtected() const { return mActiveTag != Tag(); }
        bool IsFootage() const { return mActiveTag.mIsFootage || mRollbackTag.mIsFootage; }
    };
    using DeletableFileItems = std::vector<DeletableFileItem>;

    enum class Owners { kRegistered, kAll }; // of the file; or also those that registered it as deletable
    const OwnedFileInfo& GetOwnedFile(const UTF16String& inFilePath, const UTF16String& inProposedKey);
    std::vector<IFileOwnerRef> GetOwners(const UTF16String& inFilePath, Owners inOwners,
                                         const char* inLockName = std::source_location::current().function_name());
    std::vector<UTF16String> StartRound(Owners inOwners,
                                        const char* inLockName = std::source_location::current().function_name());
    UTF16String GetFilePath(const UTF16String& inKey);
    void Forget(const UTF16String& inFilePath, UInt64 inLastRegistration);
    FolderNumbers LookAtFolder(const ConstString& inFolder);
    void FindNewPlaces();
    std::vector<IFileOwnerRef> GetOwners(const Paths& inPaths);
    IFileOwnerRef FindHeir(const Paths& inPaths, const IFileOwnerRef& inOwner, const ConstString& inContextKey);
    template <class Test, class Change> void ChangeItems(const Test& inTest, const Change& inChange);

    Ulvo::CriticalSection mLock;
    OwnedFiles mOwnedFiles;
    std::unordered_map<ConstString, DeletableFileItems> mDeletableFiles; // no list is empty
    Paths mNewPaths;                                                     // they are looked at when it matters
    std::mutex mPlacesLock;                                              // held while the disk is asked
    std::set<Place, std::less<>> mPlaces;                                // of all files that were ever in use
    std::unordered_map<ConstString, FolderNumbers> mFolders;
    std::chrono::steady_clock::time_point mFirstLook; // at any of them
    std::set<ConstString> mPendingRefreshes;
    bool mRefreshesPaused = false;
    UInt32 mNextDeletionTag = 1;
    std::atomic<UInt64> mLastRegistration{0};
};

}
