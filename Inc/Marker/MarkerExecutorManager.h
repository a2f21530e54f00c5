#pragma once
#include <CV/Core/Types.h>
#include <Marker/FilmMarkers.h>
#include <Marker/Markers.h>
#include <atomic>
#include <filesystem>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <qelcore/Threads.h>
#include <string>
#include <utility>
#include <vector>

namespace CV {

/// Reads and writes the files of all films that lists of markers follow, one task at a time on one worker. It belongs to
/// the main thread, and holds the lists there: a task sees records and the host's metadata alone. Each film has one task
/// under way at most, and a write ends when the host says so.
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

    /// For Update. A film may be open by several paths.
    const FilmMarkersRef& GetFilm(const UTF16String& inFilePath);
    void SetFilm(const UTF16String& inFilePath, const FilmMarkersRef& inFilm) { mFilms[inFilePath] = inFilm; }

    /// Reads the film, or writes these versions if there are any. The list is updated again when that has ended, unless it
    /// has failed. While the film is busy, the list waits, and the answer is false. It has asked for the film when there had
    /// been so many tasks.
    bool Start(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath, FilmMarkers::Versions inVersions,
               const MarkersRef& inMarkers, UInt64 inAskedAt);

    /// How many tasks have been started.
    UInt64 GetTaskCount() const { return mTaskCount; }

private:
    class Task;
    class FilmTask;
    using NumbersOnDisk = std::pair<UInt64, UInt64>; // of Ulvo::File
    struct KnownFile {
        std::filesystem::path mPath; // where it was last
        UTF16String mRealPath;
    };

    void RunTurn();
    void FinishTasks();
    void Finish(FilmTask& ioTask, const MarkerFileReport& inReport);
    UTF16String GetRealPath(const UTF16String& inFilePath); // for the worker
    bool HasEditsWaitingForHost() const;

    static const qelcore::threads::StandingCall sTurn; // any thread posts it
    const qelcore::threads::AsyncThreadedExecutorRef mExecutor;
    MarkerExecutorManager* const mPrevious;
    std::atomic<bool> mIsStopping{false};
    UInt64 mTaskCount = 0;
    std::vector<MarkersRef> mRequests;
    std::list<std::unique_ptr<FilmTask>> mTasks; // in the order in which they were started
    std::vector<FileMarkersRef> mToFree;
    std::map<UTF16String, FilmMarkersRef> mFilms, mRealFilms; // by each path, and by the real one
    const std::shared_ptr<MarkerIDs> mIDs = std::make_shared<MarkerIDs>();

    // The worker's alone
    std::map<std::pair<NumbersOnDisk, std::string>, UTF16String> mRealPaths; // by folder and name
    std::map<NumbersOnDisk, KnownFile> mKnownFiles;
};
}
