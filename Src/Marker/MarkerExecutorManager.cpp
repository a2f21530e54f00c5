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
#include <filesystem>
#include <mutex>
#include <optional>
#include <ranges>
#include <thread>
#include <utility>

namespace CV {

// How long a shut-down waits for a host's write, when further edits of that file wait behind it.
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

/// A write from its task until its end. It listens to the host itself: the messages of a content reach no list whose
/// clip has left the project meanwhile.
class MarkerExecutorManager::FileWrite : public Ulvo::Listener {
public:
    FileWrite(const IMediaMetaDataRef& inMetaData, const MarkersRef& inWriter)
        : mMetaData(inMetaData), mWriter(inWriter)
    {
        Ulvo::StationUtils::AddListener(IMediaInfoRef(inMetaData)->GetStationID(), *this);
    }
    ~FileWrite() override { StopListening(); }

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
    const MarkersRef mWriter;
    std::map<Guid, MarkerInFilm> mEdits;
    std::vector<MarkersRef> mWaiting; // they want to write to the same file
    std::list<FileRead> mReads;       // their lists look at it again
    std::shared_ptr<Task> mTask;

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
        const UInt64 startedBefore = mStartedTasks;
        RunTurn();
        if (mStartedTasks != startedBefore) continue;
        if (!HasEditsWaitingForHost() || std::chrono::steady_clock::now() >= latest) break;
        std::this_thread::sleep_for(kPause);
    }
    sInstance = mPrevious;
    for (const auto& [realPath, write] : mWrites) Finish(realPath, *write, {MarkerFileReport::kOutcome_Failed});
}

MarkerExecutorManager* MarkerExecutorManager::GetInstance() { return sInstance; }

bool MarkerExecutorManager::HasEditsWaitingForHost() const
{
    const auto hasEdits = [](const MarkersRef& inList) { return inList->GetFileLink()->HasNewEdits(); };
    return std::ranges::any_of(mWrites, [&](const auto& inWrite) {
        const FileWrite& write = *inWrite.second;
        const auto lists = write.mReads | std::views::transform(&FileRead::mLists) | std::views::join;
        return hasEdits(write.mWriter) || !write.mWaiting.empty() || std::ranges::any_of(lists, hasEdits);
    });
}

void MarkerExecutorManager::RequestUpdate(const MarkersRef& inMarkers)
{
    mRequests.push_back(inMarkers);
    sTurn.Post();
}

void MarkerExecutorManager::RunTurn()
{
    FinishWrites(); // first: a reading may show what they have done
    FinishReads();
    for (const MarkersRef& list : std::exchange(mRequests, {}))
        Contain([&] { list->GetFileLink()->Update(*this, /*inForEditsOnly=*/mIsStopping); });
    StartReads();
    if (!mToFree.empty()) mExecutor->AsyncCall([toFree = std::exchange(mToFree, {})]() mutable { toFree.clear(); });
}

void MarkerExecutorManager::FreeLater(FileMarkersRef inMarkers)
{
    if (!inMarkers) return;
    try {
        mToFree.push_back(std::move(inMarkers));
    } catch (const std::bad_alloc&) { // then it goes here
    }
}

std::shared_ptr<MarkerExecutorManager::Task> MarkerExecutorManager::Start(const UTF16String& inFilePath,
                                                                          std::function<MarkerFileReport()> inWork,
                                                                          std::vector<MarkerRecords> inOfDocuments)
{
    const auto task = std::make_shared<Task>();
    mExecutor->AsyncCall([this, task, inFilePath, work = std::move(inWork), ofDocuments = std::move(inOfDocuments)] {
        task->Run([&] {
            UTF16String realPath = GetRealPath(inFilePath); // first: once a host writes, nothing may fail
            MarkerFileReport report = work();
            try {
                if (report.mMarkers) FollowIDs(realPath, report.mMarkers->mRecords);
                // Documents of earlier versions tell no IDs, or others in each clip.
                for (const MarkerRecords& records : ofDocuments) FollowIDs(realPath, records);
            } catch (const std::bad_alloc&) { // what the host has written is written
            }
            report.mRealPath = std::move(realPath);
            return report;
        });
    });
    ++mStartedTasks;
    return task;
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

// A list can't do this alone: it may have missed packets, in which others moved the marker or a program renewed its ID. So
// an unknown ID belongs to the marker that has last said the same, in this film or else in any, unless that is here under
// another ID.
void MarkerExecutorManager::FollowIDs(const UTF16String& inRealPath, const MarkerRecords& inNow)
{
    std::set<Guid>& had = mHad[inRealPath];
    std::set<Guid> there;
    for (const Marker::RecordRef& record : inNow.GetAll()) there.insert(GetFirstID(record->GetGUID()));
    std::map<const std::vector<Guid>*, std::vector<Guid>> formerIDs; // of each text, the best one last
    for (const Marker::RecordRef& record : inNow.GetAll()) {
        const Guid markerID = record->GetGUID();
        std::vector<Guid>& said = mSaid[GetSaid(record)];
        std::optional<Guid> firstID = FindFirstID(markerID);
        if (!firstID) {
            const auto [found, isNew] = formerIDs.try_emplace(&said, said);
            std::vector<Guid>& former = found->second;
            if (isNew) std::ranges::stable_partition(former, [&](const Guid& inID) { return !had.contains(inID); });
            while (!former.empty() && there.contains(former.back())) former.pop_back();
            const std::lock_guard lock(mFirstIDsLock);
            firstID = mFirstIDs.emplace(markerID, former.empty() ? markerID : former.back()).first->second;
            there.insert(*firstID);
        }
        std::erase(said, *firstID);
        said.push_back(*firstID);
        had.insert(*firstID);
    }
}

std::optional<Guid> MarkerExecutorManager::FindFirstID(const Guid& inMarkerID) const
{
    const std::lock_guard lock(mFirstIDsLock);
    const auto found = mFirstIDs.find(inMarkerID);
    return found == mFirstIDs.end() ? std::nullopt : std::optional(found->second);
}

void MarkerExecutorManager::Read(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath,
                                 const MarkersRef& inMarkers)
{
    FileRead& read = mNewReads[inMetaData];
    read.mMetaData = inMetaData;
    read.mFilePath = inFilePath;
    read.mLists.push_back(inMarkers);
}

// Many lists know the same.
static std::vector<FileMarkersRef> GetKnownMarkers(const std::vector<MarkersRef>& inLists)
{
    std::set<FileMarkersRef> known;
    for (const MarkersRef& list : inLists) known.insert(list->GetFileLink()->GetKnownMarkers());
    known.erase(nullptr);
    return {known.begin(), known.end()};
}

static std::vector<MarkerRecords> GetMarkersOfDocuments(const std::vector<MarkersRef>& inLists)
{
    std::vector<MarkerRecords> markers;
    for (const MarkersRef& list : inLists)
        if (!list->GetFileLink()->GetKnownMarkers()) markers.push_back(list->GetFileLink()->GetMarkersOfDocument());
    return markers;
}

void MarkerExecutorManager::StartReads()
{
    while (!mNewReads.empty()) {
        FileRead& read = mNewReads.begin()->second;
        // At a shut-down the reads that were queued give way. Lists with edits then ask again.
        read.mTask = Start(
            read.mFilePath,
            [this, metaData = read.mMetaData, known = GetKnownMarkers(read.mLists), isLast = mIsStopping.load()] {
                return mIsStopping && !isLast ? MarkerFileReport() : ReadMarkersTask(metaData, known);
            },
            GetMarkersOfDocuments(read.mLists));
        read.mNumber = mStartedTasks;
        mReads.push_back(std::move(read));
        mNewReads.erase(mNewReads.begin());
    }
}

// While a film is written, a reading may show it from before that or after it, and a list would take the difference for a
// change of another program. So a list that has markers looks again once the write has ended.
void MarkerExecutorManager::FinishReads()
{
    while (!mReads.empty() && mReads.front().mTask->GetReport()) {
        std::list<FileRead> ended;
        ended.splice(ended.end(), mReads, mReads.begin());
        const FileRead& read = ended.front();
        const MarkerFileReport& report = *read.mTask->GetReport();
        const bool isOverlapped = IsOverlapped(read);
        const MarkerFileReport none{MarkerFileReport::kOutcome_Failed};
        for (const MarkersRef& list : read.mLists) {
            const MarkerFileReport& found = isOverlapped && list->HasHadMarkers() ? none : report;
            Contain([&] { list->GetFileLink()->FinishReading(read.mMetaData, found); });
        }
        if (!isOverlapped) continue;
        const auto write = mWrites.find(report.mRealPath);
        if (write != mWrites.end()) write->second->mReads.splice(write->second->mReads.end(), ended);
        else LookAgain(read);
    }
}

bool MarkerExecutorManager::IsOverlapped(const FileRead& inRead) const
{
    const MarkerFileReport& report = *inRead.mTask->GetReport();
    if (mWrites.contains(report.mRealPath)) return true;
    const auto written = mWritten.find(report.mRealPath);
    return written != mWritten.end() && inRead.mNumber <= written->second.mTaskCount &&
           report.mState != written->second.mState;
}

void MarkerExecutorManager::LookAgain(const FileRead& inRead)
{
    for (const MarkersRef& list : inRead.mLists) list->GetFileLink()->CheckFile();
}

void MarkerExecutorManager::Write(const IMediaMetaDataRef& inMetaData, const UTF16String& inRealPath,
                                  MarkerFileChange inChange, const MarkersRef& inMarkers)
{
    // A second packet would be made from the one before the first, and take its markers out again.
    if (const auto found = mWrites.find(inRealPath); found != mWrites.end())
        return found->second->mWaiting.push_back(inMarkers);

    const auto write = mWrites.emplace(inRealPath, std::make_unique<FileWrite>(inMetaData, inMarkers)).first;
    const OnFailure forget([&] { mWrites.erase(write); });
    write->second->mEdits = inChange.mEdits;
    for (const auto& [markerID, edits] : inChange.mEdits) { // the film may get them for the first time
        const std::lock_guard lock(mFirstIDsLock);
        mFirstIDs.emplace(markerID, markerID);
    }
    write->second->mTask =
        Start(inRealPath, [inMetaData, change = std::move(inChange)] { return WriteMarkersTask(inMetaData, change); });
}

MarkerInFilm MarkerExecutorManager::FindInFilm(const UTF16String& inRealPath, const Guid& inMarkerID) const
{
    const auto film = mInFilms.find(inRealPath);
    if (film == mInFilms.end()) return {};
    const auto found = film->second.find(GetFirstID(inMarkerID));
    return found == film->second.end() ? MarkerInFilm() : found->second;
}

void MarkerExecutorManager::LearnInFilm(const UTF16String& inRealPath, const Guid& inMarkerID,
                                        const MarkerInFilm& inMarker)
{
    mInFilms[inRealPath][GetFirstID(inMarkerID)].Learn(inMarker);
}

void MarkerExecutorManager::FinishWrites()
{
    std::erase_if(mWrites, [this](const auto& inWrite) {
        const std::optional<MarkerFileReport> end = inWrite.second->GetEnd();
        if (end) Finish(inWrite.first, *inWrite.second, *end);
        return end.has_value();
    });
}

void MarkerExecutorManager::Finish(const UTF16String& inRealPath, const FileWrite& inWrite,
                                   const MarkerFileReport& inReport)
{
    if (inReport.mOutcome == MarkerFileReport::kOutcome_Written) {
        Contain([&] {
            mWritten[inRealPath] = {mStartedTasks, inReport.mState};
            for (const auto& [markerID, marker] : inWrite.mEdits) LearnInFilm(inRealPath, markerID, marker);
        });
    }
    Contain([&] { inWrite.mWriter->GetFileLink()->FinishWriting(inWrite.mMetaData, inReport); });
    for (const MarkersRef& list : inWrite.mWaiting)
        Contain([&] { list->GetFileLink()->FinishWriting(inWrite.mMetaData, {}); });
    std::ranges::for_each(inWrite.mReads, LookAgain);
    // The host tells the film's other clips of each change. An edit of markers that the film hasn't got makes none.
    const bool wasNeeded = inReport.mWriteID != MarkerFileLink::kWriteOfNothing;
    if (inReport.mOutcome != MarkerFileReport::kOutcome_Written || wasNeeded) return;
    Contain([&] {
        const IMediaInfoRef file(inWrite.mMetaData);
        const UTF16String path = Ulvo::PathUtils::ToNormalizedPath(IMediaFileRef(file)->GetFilePath());
        const MediaMetaDataWriteCompleteMessage message(MarkerFileLink::kWriteOfNothing, path, 0);
        Ulvo::StationUtils::BroadcastMessage(file->GetStationID(), message);
    });
}

}
