/*
 * Delivers messages to the listeners of named stations, either at once on the calling thread or
 * later through a posted call. One registry holds stations, running calls and waiting posts under
 * one mutex. CallListener gives the mutex up while a handler runs, so handlers may add and remove
 * listeners or stations in the middle of a broadcast. It also records the call, which lets
 * StopListening wait for handlers on other threads. Subscription numbers only grow, and a
 * broadcast uses them to find its next listener and its end.
 */
#include <UlvoMessaging/Messaging.h>
#include <UlvoMessaging/Station.h>
#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <qelcore/Debug.h>
#include <qelcore/Threads.h>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

namespace Ulvo {

namespace {

struct Station {
    // A station opened by a listener goes with its last listener, while a registered one stays
    // until it is disposed of. A closed one is kept only as long as it has listeners.
    enum State { kClosed, kOpenedByListener, kRegistered };
    State state = kClosed;
    std::map<std::uint64_t, Listener*> listeners; // by the number of the subscription
};

// A call of a listener's OnMessage. It lies on the stack of the thread that runs it.
struct RunningCall {
    const Listener* listener;
    std::thread::id thread;
};

struct Post {
    ImmutableString stationID;
    ObjectPtr<Message> message;
};

// Equal names are one text in memory, so its address will do as the hash.
struct NameHash {
    std::size_t operator()(const ImmutableString& inName) const noexcept
    {
        return inName.empty() ? 0 : std::hash<const void*>()(inName.c_str());
    }
};
using Stations = std::unordered_map<ImmutableString, Station, NameHash>;

// The mutex guards everything here and the subscriptions of all listeners. No handler and no destructor of a message
// runs under it.
struct Registry {
    std::mutex mutex;
    std::condition_variable callEnded;
    Stations stations; // those that are open or listened to
    std::vector<RunningCall*> runningCalls;
    std::map<std::uint64_t, Post> posts;
    std::uint64_t lastSubscription = 0, lastUniqueStation = 0;
    // Atomic because PostMessageToUIThread raises it without the mutex.
    std::atomic<std::uint64_t> lastPost{0};
    int starts = 0;

    bool IsHeard(const ImmutableString& inStationID) const
    {
        const auto station = stations.find(inStationID);
        return station != stations.end() && station->second.state != Station::kClosed &&
               !station->second.listeners.empty();
    }
    // May erase the station, so the iterator must not be used afterwards. A closed station with
    // listeners stays, and they hear messages again once it is registered anew.
    void RemoveWhenUnused(Stations::iterator inStation)
    {
        if (inStation->second.state != Station::kRegistered && inStation->second.listeners.empty())
            stations.erase(inStation);
    }
    void EndSubscription(const ImmutableString& inStationID, std::uint64_t inSubscription)
    {
        const auto station = stations.find(inStationID);
        if (station == stations.end()) return;
        station->second.listeners.erase(inSubscription);
        RemoveWhenUnused(station);
    }
};

Registry& GetRegistry()
{
    // Objects that outlive this library's statics still close their stations.
    static Registry* const sRegistry = new Registry;
    return *sRegistry;
}

// Expects the lock held and returns with it held, also after an exception. In between the registry
// may change, so iterators and references from before the call are no longer valid. The call is
// recorded before the lock is released; otherwise StopListening on another thread could miss it
// and let the listener be destroyed while its handler runs.
void CallListener(Registry& ioRegistry, std::unique_lock<std::mutex>& ioLock, Listener& inListener,
                  const Message& inMessage)
{
    RunningCall call{&inListener, std::this_thread::get_id()};
    ioRegistry.runningCalls.push_back(&call);
    struct End { // also when the handler throws
        ~End()
        {
            lock.lock();
            std::erase(registry.runningCalls, call);
            registry.callEnded.notify_all();
        }
        Registry& registry;
        std::unique_lock<std::mutex>& lock;
        RunningCall* call;
    } const end{ioRegistry, ioLock, &call};
    ioLock.unlock();
    inListener.OnMessage(inMessage);
}

}

Listener::~Listener()
{
    StopListening();
    // What still runs is on this thread and destroys the listener. Another one may get its address before the call
    // returns.
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    for (RunningCall* call : registry.runningCalls)
        if (call->listener == this) call->listener = nullptr;
}

void Listener::StopListening()
{
    Registry& registry = GetRegistry();
    std::unique_lock lock(registry.mutex);
    for (const auto& [stationID, subscription] : mSubscriptions) registry.EndSubscription(stationID, subscription);
    mSubscriptions.clear();
    // The subscriptions are gone by now, so broadcasts no longer find the listener, and only calls
    // already running are left. Those of this thread do not count: a handler that stops its own
    // listener would wait for itself for ever. The wait releases the mutex, which an ending call
    // needs.
    registry.callEnded.wait(lock, [&] {
        const auto isOfOtherThread = [&](const RunningCall* inCall) {
            return inCall->listener == this && inCall->thread != std::this_thread::get_id();
        };
        return std::none_of(registry.runningCalls.begin(), registry.runningCalls.end(), isOfOtherThread);
    });
}

void StationRegistry::RegisterStation(const ImmutableString& inStationID)
{
    Registry& registry = GetRegistry();
    bool isNew;
    {
        const std::lock_guard lock(registry.mutex);
        Station& station = registry.stations[inStationID];
        // The old state decides: a station that a listener has opened still counts as new, and
        // only a second registration fails the assertion.
        isNew = std::exchange(station.state, Station::kRegistered) != Station::kRegistered;
    }
    QELCORE_ASSERT(isNew, std::string("station ") + inStationID.c_str());
}

ImmutableString StationRegistry::RegisterUniqueStation()
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    // The number is raised under the lock, so two threads cannot get the same name. The first is
    // "Ulvo.UniqueStation.1".
    const ImmutableString stationID =
        ImmutableString::CreateDynamic("Ulvo.UniqueStation." + std::to_string(++registry.lastUniqueStation));
    registry.stations[stationID].state = Station::kRegistered;
    return stationID;
}

void StationRegistry::DisposeStation(const ImmutableString& inStationID)
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    const auto station = registry.stations.find(inStationID);
    if (station == registry.stations.end()) return;
    // Listeners keep their subscriptions, but IsHeard now turns new messages away.
    station->second.state = Station::kClosed;
    registry.RemoveWhenUnused(station);
}

void StationUtils::AddListener(const ImmutableString& inStationID, Listener& inListener)
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    Station& station = registry.stations[inStationID];
    if (station.state == Station::kClosed) station.state = Station::kOpenedByListener;
    // Adding a listener twice changes nothing: try_emplace fails, no number is used up, and the
    // listener still hears each message once.
    if (inListener.mSubscriptions.try_emplace(inStationID, registry.lastSubscription + 1).second)
        station.listeners.emplace(++registry.lastSubscription, &inListener);
}

// Does not wait as StopListening does: a handler may still be running on another thread when this
// returns.
void StationUtils::RemoveListener(const ImmutableString& inStationID, Listener& inListener)
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    const auto subscription = inListener.mSubscriptions.find(inStationID);
    if (subscription == inListener.mSubscriptions.end()) return;
    registry.EndSubscription(inStationID, subscription->second);
    inListener.mSubscriptions.erase(subscription);
}

void StationUtils::BroadcastMessage(const ImmutableString& inStationID, const Message& inMessage)
{
    Registry& registry = GetRegistry();
    const ImmutableString stationID = inStationID; // a handler may destroy who holds the argument
    std::unique_lock lock(registry.mutex);
    if (!registry.IsHeard(stationID)) return;

    // Handlers change the station, so each turn looks up the next one of those who listened when the message came and
    // still do.
    const std::uint64_t last = registry.lastSubscription;
    // Numbers start at 1, so 0 comes before all of them. Say 3, 5 and 8 listen and the handler of
    // 3 removes 5 and adds 9: the next number above 3 is 8, and 9 lies beyond last and ends the
    // loop.
    for (std::uint64_t heard = 0;;) {
        const auto station = registry.stations.find(stationID);
        if (station == registry.stations.end()) return;
        const auto next = station->second.listeners.upper_bound(heard);
        if (next == station->second.listeners.end() || next->first > last) return;
        heard = next->first;
        CallListener(registry, lock, *next->second, inMessage);
    }
}

void StationUtils::PostMessageToUIThread(const ImmutableString& inStationID, const Message& inMessage)
{
    Registry& registry = GetRegistry();
    {
        const std::lock_guard lock(registry.mutex);
        // Without a listener no copy is made. The lock is released before Clone, which is the
        // message's own code.
        if (!registry.IsHeard(inStationID)) return;
    }
    Post post{inStationID, inMessage.Clone()};
    const std::uint64_t number = ++registry.lastPost;
    // Made first: a post without its call would hold what the message names for ever.
    const qelcore::threads::StandingCall deliver([&registry, number] {
        std::unique_lock lock(registry.mutex);
        // Taking the post out under the lock decides who gets it. If DropPostedMessages or
        // Terminate came first, the node is empty and nothing is sent.
        const auto waiting = registry.posts.extract(number);
        lock.unlock();
        if (waiting) BroadcastMessage(waiting.mapped().stationID, *waiting.mapped().message);
    });
    {
        const std::lock_guard lock(registry.mutex);
        // Must be stored before deliver.Post, or the call could run first, find nothing and leave
        // the post behind.
        registry.posts.emplace(number, std::move(post));
    }
    deliver.Post();
}

void StationUtils::DropPostedMessages(const ImmutableString& inStationID)
{
    Registry& registry = GetRegistry();
    std::map<std::uint64_t, Post> dropped; // goes after the lock
    const std::lock_guard lock(registry.mutex);
    for (auto next = registry.posts.begin(); next != registry.posts.end();) {
        // The iterator moves on first, since extract takes its element out of the map.
        const auto post = next++;
        if (post->second.stationID == inStationID) dropped.insert(registry.posts.extract(post));
    }
}

void Messaging::Initialize()
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    ++registry.starts;
}

void Messaging::Terminate()
{
    Registry& registry = GetRegistry();
    std::map<std::uint64_t, Post> dropped;
    std::unique_lock lock(registry.mutex);
    const bool isStarted = registry.starts > 0;
    // Only the Terminate that matches the first Initialize drops the waiting posts. They are
    // swapped out here and destroyed at the end of the function, when the lock is released.
    if (isStarted && --registry.starts == 0) dropped.swap(registry.posts);
    lock.unlock();
    QELCORE_ASSERT(isStarted);
}

}
