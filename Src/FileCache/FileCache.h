#pragma once
#include "KeptFiles.h"
#include <CV/FileCache/IFileCache.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <atomic>
#include <boost/multi_index/hashed_index.hpp>
#include <boost/multi_index/member.hpp>
#include <boost/multi_index_container.hpp>
#include <functional>
#include <set>
#include <source_location>
#include <vector>

namespace CV {

// Knows who has which file open, and asks them to let go of it, to look at it again or to delete it. What a host tells it
// of the library's own files goes to KeptFiles. It keeps no owner alive. Its lock guards the tables alone: owners and the
// disk are called without it, since an owner may wait for a thread that waits for the cache.
class FileCache : public IFileCache {
    ULVO_OBJECT(FileCache, IFileCache, FileCache)
public:
    static constexpr Guid kInterfaceID{"8BAF41C1-9561-4A23-BCBE-5E5E8FBCDF86"};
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

    KeptFiles& GetKeptFiles() { return mKeptFiles; }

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

    const OwnedFileInfo& GetOwnedFile(const UTF16String& inFilePath, const UTF16String& inProposedKey);
    std::vector<IFileOwnerRef> GetOwners(const UTF16String& inFilePath,
                                         const char* inLockName = std::source_location::current().function_name());
    std::vector<IFileOwnerRef> GetOwnersByAllPaths(const KeptFiles::Paths& inPaths);
    std::vector<UTF16String> StartRound(KeptFiles::Paths inKeptFiles,
                                        const char* inLockName = std::source_location::current().function_name());
    UTF16String GetFilePath(const UTF16String& inKey);
    void MakeUpForRefreshes();

    KeptFiles mKeptFiles{[this](const KeptFiles::Paths& inPaths) { return GetOwnersByAllPaths(inPaths); }};
    Ulvo::CriticalSection mLock; // guards all below
    OwnedFiles mOwnedFiles;
    std::set<ConstString> mPendingRefreshes;
    bool mRefreshesPaused = false;
    std::atomic<UInt32> mNextDeletionTag{1};
    std::atomic<UInt64> mLastRegistration{0};
};

}
