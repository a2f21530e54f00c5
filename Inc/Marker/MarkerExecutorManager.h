#pragma once
#include <CV/Core/Types.h>
#include <Marker/MarkerFile.h>
#include <Marker/Markers.h>
#include <atomic>
#include <filesystem>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <qelcore/Threads.h>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace CV {

/// Reads and writes the files of all lists of markers, one task at a time on one worker. It belongs to the main thread,
/// and holds the lists there: a task sees records and the host's metadata alone. A file is read once for all lists that
/// ask at the same time, and has one write under way at most, until the host says that it has ended.
class MarkerExecutorManager {
public:
    /// It is the instance for as long as it exists. After it, the one before it is again.
    explicit MarkerExecutorManager(qelcore::threads::AsyncThreadedExecutorRef inExecutor =
                                       qelcore::threads::CreateSubExecutor(qelcore::threads::CreateIOBoundExecutor()));

    /// Writes the edits that still wait, and gives up all other reading.
    ~MarkerExecutorManager();

    MarkerExecutorManager(const MarkerExecutorManager&) = delete;

    /// Null before start-up and after shut-down.
    static MarkerExecutorManager* GetInstance();

    /// Calls Update of the list's MarkerFileLink when the main thread is pumped next.
    void RequestUpdate(const MarkersRef& inMarkers);

    /// For Update. They end in FinishReading or FinishWriting. A list writes to the real path that a report has told.
    void Read(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath, const MarkersRef& inMarkers);
    void Write(const IMediaMetaDataRef& inMetaData, const UTF16String& inRealPath, MarkerFileChange inChange,
               const MarkersRef& inMarkers);

    /// What a film has got of all edits, whichever clip has made them; empty if it has got none.
    MarkerInFilm FindInFilm(const UTF16String& inRealPath, const Guid& inMarkerID) const;
    void LearnInFilm(const UTF16String& inRealPath, const Guid& inMarkerID, const MarkerInFilm& inMarker);

    /// Tells markers apart, whatever new IDs other programs have given them in a file since the library first read it. The
    /// copies of a film have them under different ones then.
    Guid GetFirstID(const Guid& inMarkerID) const { return FindFirstID(inMarkerID).value_or(inMarkerID); }

    /// Has the worker free it, if nobody else holds it then. The markers of a file may be many. It does not throw.
    void FreeLater(FileMarkersRef inMarkers);

private:
    class Task;
    class FileWrite;
    struct FileRead {
        IMediaMetaDataRef mMetaData;
        UTF16String mFilePath;
        std::vector<MarkersRef> mLists;
        std::shared_ptr<Task> mTask;
        UInt64 mNumber = 0; // of the task
    };
    struct WrittenFilm {
        UInt64 mTaskCount = 0; // when the last write ended
        Guid mState{};         // then
    };

    using NumbersOnDisk = std::pair<UInt64, UInt64>; // of Ulvo::File
    struct KnownFile {
        std::filesystem::path mPath; // where it was last
        UTF16String mRealPath;
    };

    void RunTurn();
    void FinishReads();
    void FinishWrites();
    void StartReads();
    std::shared_ptr<Task> Start(const UTF16String& inFilePath, std::function<MarkerFileReport()> inWork,
                                std::vector<MarkerRecords> inOfDocuments = {});
    UTF16String GetRealPath(const UTF16String& inFilePath);                    // for the worker
    void FollowIDs(const UTF16String& inRealPath, const MarkerRecords& inNow); // the same
    bool IsOverlapped(const FileRead& inRead) const;                           // by a write of its film
    static void LookAgain(const FileRead& inRead);
    void Finish(const UTF16String& inRealPath, const FileWrite& inWrite, const MarkerFileReport& inReport);
    bool HasEditsWaitingForHost() const;
    std::optional<Guid> FindFirstID(const Guid& inMarkerID) const; // none if no film has had it

    static const qelcore::threads::StandingCall sTurn; // any thread posts it
    const qelcore::threads::AsyncThreadedExecutorRef mExecutor;
    MarkerExecutorManager* const mPrevious;
    std::atomic<bool> mIsStopping{false};
    UInt64 mStartedTasks = 0;
    std::vector<MarkersRef> mRequests;
    std::vector<FileMarkersRef> mToFree;
    std::map<IMediaMetaDataRef, FileRead> mNewReads;           // of this turn
    std::list<FileRead> mReads;                                // in the order in which their tasks end
    std::map<UTF16String, std::unique_ptr<FileWrite>> mWrites; // by real path, as those below
    std::map<UTF16String, WrittenFilm> mWritten;
    std::map<UTF16String, std::map<Guid, MarkerInFilm>> mInFilms; // by first marker ID

    // The worker's alone
    std::map<std::pair<NumbersOnDisk, std::string>, UTF16String> mRealPaths; // by folder and name
    std::map<NumbersOnDisk, KnownFile> mKnownFiles;
    std::map<MarkerWords, std::vector<Guid>> mSaid; // the first IDs of those that did in any film, the last one last
    std::map<UTF16String, std::set<Guid>> mHad;     // the first IDs of all that a film has had, by its real path

    mutable std::mutex mFirstIDsLock;
    std::map<Guid, Guid> mFirstIDs; // of all markers that films have had, and of those of old documents
};
}
