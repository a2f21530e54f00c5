#include <CV/Media/IMedia.h>
#include <Marker/MarkerExecutorManager.h>
#include <Marker/MarkerFileLink.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/String.h>
#include <UlvoMessaging/Station.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <chrono>
#include <mutex>
#include <thread>

namespace CV {

// How long a shut-down waits for a host's write, when further edits of that film wait behind it.
constexpr std::chrono::seconds kPatience(5);
constexpr std::chrono::milliseconds kPause(2);

static MarkerExecutorManager* sInstance = nullptr;

// What has found no memory is tried again after a pause, or a host that pumps until nothing is left would never end.
const qelcore::threads::StandingCall MarkerExecutorManager::sTurn([] {
    const OnFailure again([] { sTurn.Post(kPause.count()); });
    if (sInstance) sInstance->RunTurn();
});

// What goes wrong with one list must not keep the others waiting.
template <class Call> static void Contain(const Call& inCall)
{
    try {
        inCall();
    } catch (...) {
        QELCORE_ASSERT(false, "A list of markers could not be brought in step with its file.");
    }
}

/// Carries a report from the worker to the main thread.
class MarkerExecutorManager::Task {
public:
    template <class Work> void Run(const Work& inWork) // a std::function may need memory, and then no report would come
    {
        try {
            mReport = inWork();
        } catch (...) { // a host may throw anything
            mReport = {MarkerFileReport::kOutcome_Failed};
        }
        mHasRun = true;
        sTurn.Post();
    }

    /// Null until it has run.
    const MarkerFileReport* GetReport() const { return mHasRun ? &mReport : nullptr; }

private:
    MarkerFileReport mReport;
    std::atomic<bool> mHasRun{false};
};

/// What a film is busy with. It listens to the host itself: the messages of a content reach no list whose clip has left the
/// project meanwhile.
class MarkerExecutorManager::FilmTask : public Ulvo::Listener {
public:
    FilmTask(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath, const FilmMarkersRef& inFilm,
             UInt64 inNumber)
        : mMetaData(inMetaData), mFilePath(inFilePath), mFilm(inFilm), mNumber(inNumber)
    {
        Ulvo::StationUtils::AddListener(IMediaInfoRef(inMetaData)->GetStationID(), *this);
    }
    ~FilmTask() override { StopListening(); }

    // It may come before the task knows the ID of its write.
    void OnMessage(const Message& inMessage) override
    {
        const auto* const complete = MessageCast<MediaMetaDataWriteCompleteMessage>(inMessage);
        if (!complete) return;
        const std::lock_guard lock(mLock);
        mResults[complete->mParam1] = complete->mParam3;
        sTurn.Post();
    }

    /// None while it is under way.
    std::optional<MarkerFileReport> GetEnd() const
    {
        const MarkerFileReport* const report = mTask->GetReport();
        if (!report) return {};
        const bool isWriting = report->mOutcome == MarkerFileReport::kOutcome_Writing;
        if (!isWriting && report->mOutcome != MarkerFileReport::kOutcome_Written) return *report;
        const std::optional<Result> result = FindResult(report->mWriteID);
        if (result && !ResultSucceeded(*result)) return MarkerFileReport{MarkerFileReport::kOutcome_Failed};
        if (isWriting && !result) return {};

        MarkerFileReport end = *report;
        end.mOutcome = MarkerFileReport::kOutcome_Written;
        if (isWriting) Contain([&] { end.mState = GetContentState(mMetaData); });
        return end;
    }

    const IMediaMetaDataRef mMetaData;
    const UTF16String mFilePath;
    const FilmMarkersRef mFilm;
    const UInt64 mNumber;
    std::shared_ptr<Task> mTask = std::make_shared<Task>();
    std::vector<MarkersRef> mLists, mLaterLists; // those that it was started for, and those that look again after it

private:
    std::optional<Result> FindResult(UInt32 inWriteID) const
    {
        const std::lock_guard lock(mLock);
        const auto found = mResults.find(inWriteID);
        return found == mResults.end() ? std::nullopt : std::optional(found->second);
    }

    mutable std::mutex mLock;
    std::map<UInt32, Result> mResults;
};

MarkerExecutorManager::MarkerExecutorManager(qelcore::threads::AsyncThreadedExecutorRef inExecutor)
    : mExecutor(std::move(inExecutor)), mPrevious(std::exchange(sInstance, this))
{
}

MarkerExecutorManager::~MarkerExecutorManager()
{
    mIsStopping = true;
    const auto latest = std::chrono::steady_clock::now() + kPatience;
    for (;;) {
        mExecutor->WaitUntilIdle();
        const UInt64 countBefore = mTaskCount;
        RunTurn();
        if (mTaskCount != countBefore) continue;
        if (!HasEditsWaitingForHost() || std::chrono::steady_clock::now() >= latest) break;
        std::this_thread::sleep_for(kPause);
    }
    sInstance = mPrevious;
}

MarkerExecutorManager* MarkerExecutorManager::GetInstance() { return sInstance; }

bool MarkerExecutorManager::HasEditsWaitingForHost() const
{
    const auto hasEdits = [](const MarkersRef& inList) { return inList->GetFileLink()->HasNewEdits(); };
    return std::ranges::any_of(mTasks,
                               [&](const auto& inTask) { return std::ranges::any_of(inTask->mLaterLists, hasEdits); });
}

void MarkerExecutorManager::RequestUpdate(const MarkersRef& inMarkers)
{
    mRequests.push_back(inMarkers);
    sTurn.Post();
}

void MarkerExecutorManager::RunTurn()
{
    FinishTasks();
    for (const MarkersRef& list : std::exchange(mRequests, {}))
        Contain([&] { list->GetFileLink()->Update(*this, /*inForEditsOnly=*/mIsStopping); });
    if (!mToFree.empty()) mExecutor->AsyncCall([toFree = std::exchange(mToFree, {})]() mutable { toFree.clear(); });
}

const FilmMarkersRef& MarkerExecutorManager::GetFilm(const UTF16String& inFilePath)
{
    FilmMarkersRef& film = mFilms[inFilePath];
    if (!film) film = std::make_shared<FilmMarkers>(mIDs);
    return film;
}

bool MarkerExecutorManager::Start(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath,
                                  FilmMarkers::Versions inVersions, const MarkersRef& inMarkers, UInt64 inAskedAt)
{
    const FilmMarkersRef film = GetFilm(inFilePath);
    for (const auto& task : mTasks) {
        if (task->mFilm != film) continue;
        const bool isReading = film->GetWriting().empty() && inVersions.empty() && task->mNumber > inAskedAt;
        (isReading ? task->mLists : task->mLaterLists).push_back(inMarkers);
        return false;
    }
    std::vector<MarkerVersion> versions;
    for (const auto& [firstID, version] : inVersions) {
        versions.push_back(version);
        mIDs->Add(version.mRecord->GetGUID(), firstID);
    }
    auto started = std::make_unique<FilmTask>(inMetaData, inFilePath, film, mTaskCount + 1);
    started->mLists.push_back(inMarkers);
    mTasks.push_back(std::move(started));
    const OnFailure forget([&] { mTasks.pop_back(); });
    // At a shut-down the readings that were queued give way. Lists with edits then ask again.
    mExecutor->AsyncCall([this, task = mTasks.back()->mTask, number = mTaskCount + 1, inMetaData, inFilePath,
                          known = film->GetFile(), versions = std::move(versions), isLast = mIsStopping.load()] {
        task->Run([&] {
            if (versions.empty() && mIsStopping && !isLast) return MarkerFileReport();
            UTF16String realPath = GetRealPath(inFilePath); // first: once a host writes, nothing may fail
            MarkerFileReport report =
                versions.empty() ? ReadMarkersTask(inMetaData, known) : WriteMarkersTask(inMetaData, known, versions);
            report.mTask = number;
            report.mRealPath = std::move(realPath);
            return report;
        });
    });
    film->SetWriting(std::move(inVersions));
    ++mTaskCount;
    return true;
}

// The disk may be slow. No path tells of a second mount, but the number of the folder does, also when a host replaces the
// file as it writes. The number of the file tells of a hard link.
UTF16String MarkerExecutorManager::GetRealPath(const UTF16String& inFilePath)
{
    std::error_code error;
    const std::filesystem::path path =
        std::filesystem::weakly_canonical(Ulvo::PathUtils::ToNativePath(inFilePath), error);
    if (error) return inFilePath;
    const UTF16String canonicalPath = Ulvo::MakeString(path.native());
    const auto folder = Ulvo::File::GetNumbersOnDisk(Ulvo::MakeString(path.parent_path().native()));
    if (!folder) return canonicalPath;
    UTF16String& realPath = mRealPaths[{*folder, path.filename()}];
    KnownFile& known = mKnownFiles[Ulvo::File::GetNumbersOnDisk(canonicalPath).value_or(NumbersOnDisk())];
    if (realPath.empty()) // a new file may have the number of a deleted one
        realPath = std::filesystem::equivalent(known.mPath, path, error) ? known.mRealPath : canonicalPath;
    known = {path, realPath};
    return realPath;
}

void MarkerExecutorManager::FinishTasks()
{
    std::list<std::unique_ptr<FilmTask>> tasks = std::exchange(mTasks, {});
    while (!tasks.empty()) {
        const std::unique_ptr<FilmTask>& task = tasks.front();
        if (const std::optional<MarkerFileReport> end = task->GetEnd()) {
            Contain([&] { Finish(*task, *end); });
            using enum MarkerFileReport::Outcome;
            const bool hasFailed = end->mOutcome == kOutcome_Failed ||
                                   (end->mOutcome == kOutcome_NoPacket && !task->mFilm->GetWriting().empty());
            if (!hasFailed)
                for (const MarkersRef& list : task->mLists) Contain([&] { RequestUpdate(list); });
            for (const MarkersRef& list : task->mLaterLists) Contain([&] { RequestUpdate(list); });
            task->mFilm->SetWriting({});
            tasks.pop_front();
        } else mTasks.splice(mTasks.end(), tasks, tasks.begin());
    }
}

void MarkerExecutorManager::Finish(FilmTask& ioTask, const MarkerFileReport& inReport)
{
    using enum MarkerFileReport::Outcome;
    if (inReport.mOutcome == kOutcome_Failed || inReport.mOutcome == kOutcome_NotRun) return;
    const FilmMarkersRef& realFilm = mRealFilms.emplace(inReport.mRealPath, ioTask.mFilm).first->second;
    if (realFilm != ioTask.mFilm) { // it is open by another path, and may have been written since this task began
        mFilms[ioTask.mFilePath] = realFilm;
        return;
    }
    mToFree.push_back(ioTask.mFilm->GetFile()); // it may be long, and the user need not wait for that
    if (inReport.mOutcome != kOutcome_Written) return ioTask.mFilm->FinishReading(inReport);
    ioTask.mFilm->FinishWriting(inReport);
    // The host tells the film's other clips of each change. An edit of markers that the film hasn't got makes none.
    if (inReport.mWriteID != MarkerFileLink::kWriteOfNothing) return;
    const IMediaInfoRef file(ioTask.mMetaData);
    const UTF16String path = Ulvo::PathUtils::ToNormalizedPath(IMediaFileRef(file)->GetFilePath());
    const MediaMetaDataWriteCompleteMessage message(MarkerFileLink::kWriteOfNothing, path, 0);
    Ulvo::StationUtils::BroadcastMessage(file->GetStationID(), message);
}

}
