#include <CV/Corvel/Corvel.h>
#include <Core/ChangeModel.h>
#include <Core/DataLock.h>
#include <Core/MessagePool.h>
#include <Media/Media.h>
#include <Media/MediaLookUp.h>
#include <Media/MediaRelinker.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <condition_variable>
#include <deque>
#include <exception>
#include <map>
#include <mutex>
#include <new>
#include <optional>
#include <thread>
#include <unordered_map>
#include <utility>
#include <vector>

namespace CV {

static constexpr std::size_t kUpdatesInOneTurn = 25; // so that the host stays awake

// Milliseconds between tries while the model lock is taken. The wait begins short and doubles: mostly it is the
// relinker's own worker that has the lock, for a moment.
static constexpr UInt32 kShortestWait = 1;
static constexpr UInt32 kLongestWait = 250;

// A player has to begin its graph anew for each update. So both take turns: after this time the updates wait until nobody
// reads the model, unless that takes too long.
static constexpr std::chrono::milliseconds kTurnOfUpdates(100);
static constexpr std::chrono::milliseconds kLongestTurnOfPlayers(2000);

namespace {
// A thread that asks a host for files. Whoever waits for its end waits for no answer longer than agreed: then the
// thread is left to its question.
class AskingThread {
public:
    void StartQuestion()
    {
        const std::lock_guard lock(mLock);
        mAskedAt = Clock::now();
    }
    // False if the thread was given up, and another one has taken over.
    bool EndQuestion()
    {
        const std::lock_guard lock(mLock);
        mAskedAt = kNever;
        return !mIsLeft;
    }
    void End()
    {
        const std::lock_guard lock(mLock);
        mHasEnded = true;
        mEnded.notify_all();
    }
    // False if the host took too long, and the thread is given up.
    bool WaitForEnd(std::chrono::milliseconds inPatience)
    {
        std::unique_lock lock(mLock);
        while (!mHasEnded && !mIsLeft) {
            mEnded.wait_until(lock, std::min(mAskedAt, Clock::now()) + inPatience);
            mIsLeft = !mHasEnded && mAskedAt != kNever && Clock::now() - mAskedAt >= inPatience;
        }
        return mHasEnded;
    }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr Clock::time_point kNever = Clock::time_point::max();
    std::mutex mLock;
    std::condition_variable mEnded;
    Clock::time_point mAskedAt = kNever;
    bool mHasEnded = false, mIsLeft = false;
};
}

// One that fails costs the others nothing.
template <class Call> static void RunAlone(const Call& inCall)
{
    try {
        inCall();
    } catch (const std::exception& error) {
        QELCORE_ASSERT(false, error.what());
    } catch (...) {
        QELCORE_ASSERT(false, "An update of a media has thrown an unknown exception.");
    }
}

// Shared with the threads that are under way: one that a host never ends outlives the relinker. Whatever waits, a request
// or an update, has a worker or a turn of the main thread coming. A turn needs no memory, and makes up for a worker that
// found none.
struct MediaRelinker::Work : std::enable_shared_from_this<Work> {
    using Place = std::pair<SInt32, SInt64>; // the priority, then the turn
    struct Request {
        const Ulvo::ReferenceBroker* mKey;
        Ulvo::WeakReference mMedia;
    };
    struct Update {
        Ulvo::WeakReference mMedia;
        std::function<void()> mUpdate;
        bool mMerge;
        UInt32 mRelink = 0; // the number of the look-up that it ends
    };

    Work(const qelcore::threads::AsyncThreadedExecutorRef& inExecutor, std::chrono::milliseconds inPatience)
        : mExecutor(inExecutor), mPatience(inPatience)
    {
    }
    void AddRequest(const MediaRef& inMedia, RelinkPriority inPriority);
    Ulvo::WeakReference TakeRequest();
    void StartWorker();
    void LookUpAll();
    void LookUp(const Ulvo::WeakReference& inRequest, AskingThread& ioThread);
    static void GiveUp(const Ulvo::WeakReference& inMedia, UInt32 inRelink);
    void AddUpdate(Update inUpdate);
    std::vector<Update> TakeUpdates(std::size_t inMost);
    void TakeTurn();
    // False if the model was busy, and none ran.
    bool RunSomeUpdates();
    bool IsTurnOfPlayersOf(const std::vector<MediaRef>& inMedia);

    const qelcore::threads::AsyncThreadedExecutorRef mExecutor;
    const std::chrono::milliseconds mPatience;
    std::optional<qelcore::threads::StandingCall> mTurn; // there from the start
    std::mutex mLock;
    bool mIsStopped = false, mIsPaused = false, mWorksSoon = false;
    std::map<Place, Request> mRequests;
    std::unordered_map<const Ulvo::ReferenceBroker*, Place> mPlaces;
    SInt64 mFirstTurn = 0, mLastTurn = 0;
    std::deque<Update> mUpdates;
    UInt32 mWait = 0;                               // before the latest try
    std::chrono::steady_clock::time_point mTurnEnd; // of the updates; main thread
};

MediaRelinker::MediaRelinker(const qelcore::threads::AsyncThreadedExecutorRef& inExecutor,
                             std::chrono::milliseconds inPatience)
    : mWork(std::make_shared<Work>(inExecutor, inPatience))
{
    mWork->mTurn.emplace([waiting = std::weak_ptr(mWork)] {
        if (const auto work = waiting.lock()) work->TakeTurn();
    });
}

MediaRelinker::~MediaRelinker() { Stop(); }

void MediaRelinker::Request(const MediaRef& inMedia, RelinkPriority inPriority)
{
    mWork->AddRequest(inMedia, inPriority);
    mWork->StartWorker();
}

void MediaRelinker::Update(const MediaRef& inMedia, std::function<void()> inUpdate, bool inMerge)
{
    mWork->AddUpdate({Ulvo::WeakReference(inMedia), std::move(inUpdate), inMerge});
}

void MediaRelinker::Flush()
{
    {
        const std::lock_guard lock(mWork->mLock);
        // A stale media is asked for again, a changed one isn't.
        std::erase_if(mWork->mRequests, [](const auto& inEntry) { return inEntry.first.first != kRelink_Changed; });
        std::erase_if(mWork->mPlaces, [](const auto& inEntry) { return inEntry.second.first != kRelink_Changed; });
    }
    Resume();
}

void MediaRelinker::Pause()
{
    const std::lock_guard lock(mWork->mLock);
    mWork->mIsPaused = true;
}

void MediaRelinker::Resume()
{
    {
        const std::lock_guard lock(mWork->mLock);
        mWork->mIsPaused = false;
    }
    mWork->StartWorker();
}

void MediaRelinker::Stop()
{
    std::deque<Work::Update> updates; // released when the lock is free again
    {
        const std::lock_guard lock(mWork->mLock);
        mWork->mIsStopped = true;
        mWork->mRequests.clear();
        mWork->mPlaces.clear();
        updates.swap(mWork->mUpdates);
    }
    mWork->mExecutor->Stop();
    mWork->mExecutor->WaitUntilIdle();
}

void MediaRelinker::Work::AddRequest(const MediaRef& inMedia, RelinkPriority inPriority)
{
    const Request request{inMedia->GetReferenceBroker().get(), Ulvo::WeakReference(inMedia)};
    const std::lock_guard lock(mLock);
    if (mIsStopped) return;
    const auto [place, isNew] = mPlaces.try_emplace(request.mKey);
    if (!isNew) {
        if (inPriority > place->second.first || (inPriority == place->second.first && inPriority != kRelink_Urgent))
            return;
        mRequests.erase(place->second);
    }
    const OnFailure forget([&, key = place] { mPlaces.erase(key); });
    place->second = Place(inPriority, inPriority == kRelink_Urgent ? --mFirstTurn : ++mLastTurn);
    mRequests.emplace(place->second, request);
}

Ulvo::WeakReference MediaRelinker::Work::TakeRequest()
{
    const std::lock_guard lock(mLock);
    if (mRequests.empty() || mIsPaused) return {};
    const auto first = mRequests.extract(mRequests.begin());
    mPlaces.erase(first.mapped().mKey);
    return first.mapped().mMedia;
}

void MediaRelinker::Work::StartWorker()
try {
    const std::lock_guard lock(mLock);
    if (mRequests.empty() || mIsPaused || mWorksSoon) return;
    mExecutor->AsyncCall([waiting = weak_from_this()] {
        if (const auto work = waiting.lock()) work->LookUpAll();
    });
    mWorksSoon = true;
} catch (const std::bad_alloc&) {
    mTurn->Post(kLongestWait);
}

void MediaRelinker::Work::LookUpAll()
try {
    {
        const std::lock_guard lock(mLock);
        mWorksSoon = false;
        if (mRequests.empty() || mIsPaused) return;
    }
    for (bool isDone = false; !isDone;) {
        const auto state = std::make_shared<AskingThread>();
        std::thread thread([work = shared_from_this(), state] {
            bool goesOn = true;
            while (const Ulvo::WeakReference request = goesOn ? work->TakeRequest() : Ulvo::WeakReference()) {
                RunAlone([&] { work->LookUp(request, *state); });
                goesOn = state->EndQuestion();
            }
            state->End();
        });
        isDone = state->WaitForEnd(mPatience);
        if (isDone) thread.join();
        else thread.detach();
    }
} catch (const std::exception&) { // no memory, or no thread
    mTurn->Post(kLongestWait);
}

void MediaRelinker::Work::LookUp(const Ulvo::WeakReference& inRequest, AskingThread& ioThread)
{
    MediaRef media(inRequest.Get());
    if (!media) return;
    const UInt32 number = media->BeginRelink();
    if (number == 0) { // linked by others meanwhile, which its report still tells
        AddUpdate({inRequest, {}, true});
        return;
    }
    const OnFailure giveUp([&] { GiveUp(inRequest, number); });
    const auto lookUp = std::make_shared<MediaLookUp>();
    {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        *lookUp = media->PrepareLookUp();
    }
    ioThread.StartQuestion();
    if (lookUp->mMediaInfo) media->ReleaseConformedFile();
    media.Clear(); // it may go while the host looks at its file
    lookUp->Find();
    AddUpdate({inRequest, [inRequest, number, lookUp] { MediaRef(inRequest.Get())->TakeLookUp(number, *lookUp); },
               /*inMerge=*/true, number});
}

void MediaRelinker::Work::GiveUp(const Ulvo::WeakReference& inMedia, UInt32 inRelink)
{
    if (const MediaRef media(inMedia.Get()); media) media->GiveUpRelink(inRelink);
}

void MediaRelinker::Work::AddUpdate(Update inUpdate)
{
    const std::lock_guard lock(mLock);
    if (mIsStopped) return;
    mUpdates.push_back(std::move(inUpdate));
    mTurn->Post();
}

// The next ones whose messages may be merged, or a single one whose messages may not.
std::vector<MediaRelinker::Work::Update> MediaRelinker::Work::TakeUpdates(std::size_t inMost)
{
    std::vector<Update> updates;
    const std::lock_guard lock(mLock);
    updates.reserve(std::min(inMost, mUpdates.size()));
    while (!mUpdates.empty() && updates.size() < inMost &&
           (updates.empty() || (updates.back().mMerge && mUpdates.front().mMerge))) {
        updates.push_back(std::move(mUpdates.front()));
        mUpdates.pop_front();
    }
    return updates;
}

void MediaRelinker::Work::TakeTurn()
{
    StartWorker();
    bool isModelBusy = true; // or there was no memory
    RunAlone([&] { isModelBusy = !RunSomeUpdates(); });
    const std::lock_guard lock(mLock);
    mWait = isModelBusy && !mUpdates.empty() ? std::clamp(2 * mWait, kShortestWait, kLongestWait) : 0;
    if (!mUpdates.empty()) mTurn->Post(mWait);
}

bool MediaRelinker::Work::IsTurnOfPlayersOf(const std::vector<MediaRef>& inMedia)
{
    const auto now = std::chrono::steady_clock::now();
    if (now < mTurnEnd) return false;
    const auto isBeingRead = [](const MediaRef& media) {
        const DataLockRef dataLock(media ? media->GetDataLock() : IDataLockRef());
        return dataLock && dataLock->IsBeingRead();
    };
    if (now < mTurnEnd + kLongestTurnOfPlayers && std::ranges::any_of(inMedia, isBeingRead)) return true;
    mTurnEnd = now + kTurnOfUpdates;
    return false;
}

bool MediaRelinker::Work::RunSomeUpdates()
{
    std::vector<MediaRef> updated;
    bool isModelFree = true;
    for (std::size_t count = 0; count < kUpdatesInOneTurn;) {
        // This thread may be in the middle of an action.
        isModelFree = !MessagePipe::GetForCurrentThread() && std::unique_lock(GetCorvelLock(), std::try_to_lock);
        if (!isModelFree) break;
        std::vector<Update> updates = TakeUpdates(kUpdatesInOneTurn - count);
        if (updates.empty()) break;
        const OnFailure giveUp([&updates] {
            for (const Update& update : updates) GiveUp(update.mMedia, update.mRelink);
        });
        std::vector<MediaRef> media;
        for (const Update& update : updates) media.emplace_back(update.mMedia.Get());
        std::deque<DataLockHolder> dataLocks;
        std::unique_lock modelLock(GetCorvelLock(), std::defer_lock);
        if (!IsTurnOfPlayersOf(media)) {
            for (const MediaRef& held : media)
                if (held) dataLocks.emplace_back(held->GetDataLock());
            isModelFree = modelLock.try_lock();
        } else isModelFree = false;
        if (!isModelFree) { // a player or a renderer was faster
            const std::lock_guard lock(mLock);
            for (; !updates.empty(); updates.pop_back()) mUpdates.push_front(std::move(updates.back()));
            break;
        }
        count += updates.size();
        MessagePool pool;
        for (std::size_t index = 0; index < updates.size(); ++index) {
            if (!media[index]) continue;
            if (updates[index].mUpdate) RunAlone(updates[index].mUpdate);
            updated.push_back(media[index]);
        }
        RunAlone([&pool] { pool.BroadcastMessages(); });
    }
    for (const MediaRef& media : updated) RunAlone([&media] { media->UpdateMediaInfoStatusHandler(); });
    return isModelFree || !updated.empty();
}

}
