#include "PatientCaller.h"
#include <CV/Corvel/Corvel.h>
#include <Core/MessagePool.h>
#include <Media/Media.h>
#include <Media/MediaLookUp.h>
#include <Media/MediaRelinker.h>
#include <deque>
#include <exception>
#include <map>
#include <mutex>
#include <unordered_map>
#include <utility>
#include <vector>

namespace CV {

static constexpr std::size_t kUpdatesInOneTurn = 25; // so that the host stays awake
static constexpr UInt32 kNextTry = 250;              // milliseconds, after the model lock was taken

// Shared with the calls that are under way: one that a host never ends may outlive the relinker.
struct MediaRelinker::Work : std::enable_shared_from_this<Work> {
    using Place = std::pair<SInt32, SInt64>;         // the priority, then the turn
    struct Request {
        const Ulvo::ReferenceBroker* mKey;
        Ulvo::WeakReference mMedia;
    };
    struct Update {
        Ulvo::WeakReference mMedia;
        std::function<void()> mUpdate;
        bool mMerge;
    };

    explicit Work(std::chrono::milliseconds inPatience) : mCaller(inPatience) {}
    bool AddRequest(const MediaRef& inMedia, RelinkPriority inPriority); // false: it waits already
    Ulvo::WeakReference TakeRequest();
    void LookUpNext();
    void AddUpdate(Update inUpdate);
    std::vector<Update> TakeUpdates(std::size_t inMost);
    void RunUpdates();
    void RunLater(UInt32 inDelay);

    std::mutex mLock;
    bool mIsStopped = false, mRunsSoon = false;
    std::map<Place, Request> mRequests;
    std::unordered_map<const Ulvo::ReferenceBroker*, Place> mPlaces;
    SInt64 mFirstTurn = 0, mLastTurn = 0;
    std::deque<Update> mUpdates;
    PatientCaller mCaller;                           // the worker's
};

MediaRelinker::MediaRelinker(const qelcore::threads::AsyncThreadedExecutorRef& inExecutor, std::chrono::milliseconds inPatience)
    : mExecutor(inExecutor), mWork(std::make_shared<Work>(inPatience))
{}

MediaRelinker::~MediaRelinker() { Stop(); }

void MediaRelinker::Request(const MediaRef& inMedia, RelinkPriority inPriority)
{
    if (mWork->AddRequest(inMedia, inPriority)) mExecutor->AsyncCall([work = mWork] { work->LookUpNext(); });
}

void MediaRelinker::Update(const MediaRef& inMedia, std::function<void()> inUpdate, bool inMerge)
{
    mWork->AddUpdate({Ulvo::WeakReference(inMedia), std::move(inUpdate), inMerge});
}

void MediaRelinker::Flush()
{
    {
        const std::lock_guard lock(mWork->mLock);
        mWork->mRequests.clear();
        mWork->mPlaces.clear();
    }
    Resume();
}

void MediaRelinker::Pause() { mExecutor->Pause(); }
void MediaRelinker::Resume() { mExecutor->Resume(); }

void MediaRelinker::Stop()
{
    std::deque<Work::Update> updates;                // they go without the lock
    {
        const std::lock_guard lock(mWork->mLock);
        mWork->mIsStopped = true;
        mWork->mRequests.clear();
        mWork->mPlaces.clear();
        updates.swap(mWork->mUpdates);
    }
    mExecutor->Resume();
    mExecutor->Stop();
    mExecutor->WaitUntilIdle();
}

bool MediaRelinker::Work::AddRequest(const MediaRef& inMedia, RelinkPriority inPriority)
{
    const Request request{inMedia->GetReferenceBroker().get(), Ulvo::WeakReference(inMedia)};
    const std::lock_guard lock(mLock);
    if (mIsStopped) return false;
    const auto [place, isNew] = mPlaces.try_emplace(request.mKey);
    if (!isNew) {
        if (inPriority > place->second.first || (inPriority == place->second.first && inPriority != kRelink_Urgent)) return false;
        mRequests.erase(place->second);
    }
    place->second = Place(inPriority, inPriority == kRelink_Urgent ? --mFirstTurn : ++mLastTurn);
    mRequests.emplace(place->second, request);
    return isNew;
}

Ulvo::WeakReference MediaRelinker::Work::TakeRequest()
{
    const std::lock_guard lock(mLock);
    if (mRequests.empty()) return {};
    const auto first = mRequests.extract(mRequests.begin());
    mPlaces.erase(first.mapped().mKey);
    return first.mapped().mMedia;
}

void MediaRelinker::Work::LookUpNext()
{
    const Ulvo::WeakReference request = TakeRequest();
    MediaRef media(request.Get());
    if (!media) return;
    const UInt32 number = media->BeginRelink();
    if (number == 0) {                               // linked by others meanwhile, which its report still tells
        AddUpdate({request, {}, true});
        return;
    }
    const auto lookUp = std::make_shared<MediaLookUp>();
    {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "MediaRelinker::LookUp");
        *lookUp = media->PrepareLookUp();
    }
    media.Clear();                                   // it may go while the host looks for its file
    mCaller.Run([work = shared_from_this(), request, number, lookUp] {
        lookUp->Find();
        const auto take = [request, number, lookUp] {
            const MediaRef found(request.Get());
            if (found->EndRelink(number, lookUp->mMediaInfo)) found->TakeLookUp(*lookUp);
        };
        work->AddUpdate({request, take, true});
    });
}

void MediaRelinker::Work::AddUpdate(Update inUpdate)
{
    const std::lock_guard lock(mLock);
    if (mIsStopped) return;
    mUpdates.push_back(std::move(inUpdate));
    if (!std::exchange(mRunsSoon, true)) RunLater(0);
}

void MediaRelinker::Work::RunLater(UInt32 inDelay)
{
    qelcore::threads::GetRegisteredMainThread().AsyncCall([work = shared_from_this()] { work->RunUpdates(); }, inDelay);
}

// The next ones whose messages may be merged, or a single one whose messages may not.
std::vector<MediaRelinker::Work::Update> MediaRelinker::Work::TakeUpdates(std::size_t inMost)
{
    std::vector<Update> updates;
    const std::lock_guard lock(mLock);
    while (!mUpdates.empty() && updates.size() < inMost && (updates.empty() || (updates.back().mMerge && mUpdates.front().mMerge))) {
        updates.push_back(std::move(mUpdates.front()));
        mUpdates.pop_front();
    }
    return updates;
}

// One that fails costs the others nothing.
static void RunAlone(const std::function<void()>& inCall)
{
    try {
        if (inCall) inCall();
    } catch (const std::exception& error) {
        QELCORE_ASSERT(false, error.what());
    } catch (...) {
        QELCORE_ASSERT(false);
    }
}

void MediaRelinker::Work::RunUpdates()
{
    std::vector<MediaRef> updated;
    std::size_t count = 0;
    bool isModelBusy = false;
    while (count < kUpdatesInOneTurn) {
        std::unique_lock modelLock(GetCorvelLock(), std::defer_lock);
        isModelBusy = MessagePipe::GetForCurrentThread() || !modelLock.try_lock();   // this thread may be in the middle of an action
        if (isModelBusy) break;
        const std::vector<Update> updates = TakeUpdates(kUpdatesInOneTurn - count);
        if (updates.empty()) break;
        count += updates.size();
        MessagePool pool;
        for (const Update& update : updates) {
            if (!updated.emplace_back(update.mMedia.Get())) updated.pop_back();
            else RunAlone(update.mUpdate);
        }
        modelLock.unlock();
        RunAlone([&pool] { pool.BroadcastMessages(); });
    }
    for (const MediaRef& media : updated) media->UpdateMediaInfoStatusHandler();
    const std::lock_guard lock(mLock);
    mRunsSoon = !mUpdates.empty();
    if (mRunsSoon) RunLater(isModelBusy ? kNextTry : 0);
}

}
