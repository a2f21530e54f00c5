/*
 * Checks that messages sent to a named station reach its listeners, directly or through the main
 * thread's queue. Each test gets a station of its own and records what its listeners hear as
 * "name:text", so one list shows who heard what and in which order. A broadcast is delivered
 * within the call, while a post waits until the test pumps the main thread. The harder cases
 * change the listeners during delivery, throw from handlers, run out of memory or speak from
 * several threads.
 */
#include <UlvoMessaging/Messaging.h>
#include <UlvoMessaging/Station.h>
#include <atomic>
#include <functional>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <qelcore/FailingAllocation.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Ulvo::ImmutableString;
using Ulvo::StationRegistry;
using Ulvo::StationUtils;

struct Text : Ulvo::ParamMessage<Text, std::string> {
    using ParamMessage::ParamMessage;
};
// The shared pointer reveals by its use count whether a copy of the message is still kept
// somewhere.
struct Held : Ulvo::ParamMessage<Held, std::shared_ptr<int>, int> {
    using ParamMessage::ParamMessage;
};

class Ear : public Ulvo::Listener {
public:
    using Handler = std::function<void()>;
    Ear(std::vector<std::string>& outHeard, std::string inName, Handler inHandler = {})
        : mHeard(&outHeard), mName(std::move(inName)), mHandler(std::move(inHandler))
    {
    }
    void OnMessage(const Ulvo::Message& inMessage) override
    {
        // Any message other than a Text makes the cast throw std::bad_cast, so a wrong delivery
        // can't go unnoticed.
        mHeard->push_back(mName + ":" + dynamic_cast<const Text&>(inMessage).mParam1);
        // Runs a copy, because the handler may destroy this Ear and mHandler with it. No member
        // may be used after the call.
        if (const Handler handler = mHandler) handler();
    }

private:
    std::vector<std::string>* mHeard;
    std::string mName;
    Handler mHandler;
};

class Station : public testing::Test {
protected:
    ~Station() override { StationRegistry::DisposeStation(station); }
    void Say(const char* inText) { StationUtils::BroadcastMessage(station, Text(inText)); }

    // A name of its own keeps subscriptions and posts of one test from reaching another.
    const ImmutableString station = StationRegistry::RegisterUniqueStation();
    std::vector<std::string> heard;
};

TEST(Message, IsToldByItsID)
{
    // Fixed values: a change of the hash would change the message IDs.
    EXPECT_EQ(Ulvo::HashMessageTypeNameToMessageID(""), 2166136261u);
    EXPECT_EQ(Ulvo::HashMessageTypeNameToMessageID("foobar"), 0xBF9CF968u);
    const Held message(std::make_shared<int>(5), 1);
    EXPECT_EQ(Ulvo::MessageCast<Text>(message), nullptr);
    // Equality covers the parameters, and shared pointers are equal when they share their object,
    // so the clone refers to the same int.
    EXPECT_EQ(*Ulvo::MessageCast<Held>(*message.Clone()), message);
}

TEST_F(Station, ListenersHearOnceInOrderOfSubscribing)
{
    Ear b(heard, "b"), a(heard, "a");
    // The second subscription of b neither makes it hear twice nor moves it behind a.
    for (Ear* ear : {&b, &a, &b}) StationUtils::AddListener(station, *ear);
    Say("1");
    StationUtils::RemoveListener(station, b);
    StationUtils::RemoveListener(station, b);
    // Copying a listener doesn't copy its subscriptions, so "2" is heard once.
    const Ear copy = a;
    Say("2");
    EXPECT_THAT(heard, ElementsAre("b:1", "a:1", "a:2"));
}

TEST_F(Station, SubscriptionsOutliveAClosedStation)
{
    const ImmutableString name = ImmutableString::CreateStatic("cv.test.comes.and.goes");
    const auto say = [&](const char* inText) { StationUtils::BroadcastMessage(name, Text(inText)); };
    Ear a(heard, "a"), b(heard, "b");
    StationUtils::AddListener(name, a); // whoever listens opens it
    say("1");
    StationRegistry::RegisterStation(name);
    say("2");
    StationRegistry::DisposeStation(name);
    StationRegistry::DisposeStation(name);
    // The station is closed, so nobody hears this, but the subscription of a remains and works
    // again after the next registration.
    say("3");
    StationRegistry::RegisterStation(name);
    say("4");
    StationRegistry::DisposeStation(name);
    // Subscribing opens the station again, for a as well as for b.
    StationUtils::AddListener(name, b);
    say("5");
    EXPECT_THAT(heard, ElementsAre("a:1", "a:2", "a:4", "a:5", "b:5"));
}

TEST_F(Station, RegisteringTwiceReportsAndChangesNothing)
{
    TestReports reports;
    Ear a(heard, "a");
    StationUtils::AddListener(station, a);
    StationRegistry::RegisterStation(station);
    EXPECT_EQ(reports.Take().size(), 1u);
    Say("1");
    EXPECT_THAT(heard, ElementsAre("a:1"));
}

TEST_F(Station, HandlersMayChangeWhoListens)
{
    Ear late(heard, "late"), removed(heard, "removed"), last(heard, "last");
    auto destroyed = std::make_unique<Ear>(heard, "destroyed");
    std::unique_ptr<Ear> self;
    self = std::make_unique<Ear>(heard, "self", [&] {
        // Destroys the Ear whose OnMessage is running; the handler goes on in the copy made there.
        self.reset();
        destroyed.reset();
        StationUtils::RemoveListener(station, removed);
        StationUtils::AddListener(station, late);
        Say("inner");
    });
    for (Ear* ear : {self.get(), destroyed.get(), &removed, &last}) StationUtils::AddListener(station, *ear);
    Say("outer");
    // The inner broadcast sees the changed list and ends before the outer one goes on. The outer
    // one skips those that have gone and also late, which joined after it began, so it has just
    // last to reach.
    EXPECT_THAT(heard, ElementsAre("self:outer", "last:inner", "late:inner", "last:outer"));
}

TEST_F(Station, AnExceptionEndsOnlyItsDelivery)
{
    Ear bad(heard, "bad", [] { throw std::runtime_error("no disk"); }), next(heard, "next");
    StationUtils::AddListener(station, bad);
    StationUtils::AddListener(station, next);
    // A broadcast passes the exception to its caller, and the listeners after the bad one are not
    // reached.
    EXPECT_THROW(Say("1"), std::runtime_error);

    TestReports reports;
    StationUtils::PostMessageToUIThread(station, Text("2"));
    StationUtils::PostMessageToUIThread(station, Text("3"));
    qelcore::threads::PumpMainThread();
    // The exception ends the delivery of "2" before next hears it, but the pump goes on with "3".
    // It has no caller to throw to, so each failure becomes a report.
    EXPECT_THAT(heard, ElementsAre("bad:1", "bad:2", "bad:3"));
    EXPECT_EQ(reports.Take().size(), 2u);
}

TEST_F(Station, PostsWaitForTheMainThreadInTheCommonOrder)
{
    auto a = std::make_unique<Ear>(heard, "a");
    StationUtils::AddListener(station, *a);
    StationUtils::PostMessageToUIThread(station, Text("1"));
    qelcore::threads::AsyncCallFromMainThread([&] { heard.push_back("call"); });
    // Joined at once, so "2" is certainly queued after the call. Posting from another thread must
    // not deliver on that thread.
    std::thread([&] { StationUtils::PostMessageToUIThread(station, Text("2")); }).join();
    EXPECT_THAT(heard, IsEmpty());
    qelcore::threads::PumpMainThread();
    EXPECT_THAT(std::exchange(heard, {}), ElementsAre("a:1", "call", "a:2"));

    StationUtils::PostMessageToUIThread(station, Text("3"));
    // A listener that goes before the pump must not be called by a post that was already waiting
    // for it.
    a.reset();
    qelcore::threads::PumpMainThread();
    EXPECT_THAT(heard, IsEmpty());
}

TEST_F(Station, PostsThatNobodyWillHearHoldNothing)
{
    const auto value = std::make_shared<int>(1);
    // Without a listener the message isn't queued, so no copy of it holds the value.
    StationUtils::PostMessageToUIThread(station, Held(value, 0));
    EXPECT_EQ(value.use_count(), 1);

    Ear a(heard, "a");
    StationUtils::AddListener(station, a);
    Ulvo::Messaging::Initialize();
    Ulvo::Messaging::Initialize();
    StationUtils::PostMessageToUIThread(station, Held(value, 0));
    Ulvo::Messaging::Terminate();
    // Initialize was called twice, so the first Terminate leaves the waiting post alone; the
    // second one drops it.
    EXPECT_EQ(value.use_count(), 2);
    Ulvo::Messaging::Terminate();
    EXPECT_EQ(value.use_count(), 1);
    qelcore::threads::AsyncCallFromMainThread([&] { heard.push_back("call"); });
    // Posting still works after the last Terminate. The dropped Held must not turn up in this
    // pump, where Ear would refuse it.
    StationUtils::PostMessageToUIThread(station, Text("after"));
    qelcore::threads::PumpMainThread();
    EXPECT_THAT(heard, ElementsAre("call", "a:after"));
}

TEST_F(Station, APostThatFindsNoMemoryHoldsNothing)
{
    const auto value = std::make_shared<int>(1);
    Ear a(heard, "a");
    StationUtils::AddListener(station, a);
    const Held message(value, 0);
    // Counts value and the copy inside message; a failed post has to return to this number.
    const auto holderCount = value.use_count();
    // Each round moves the shortage on by one, until a post gets through and ends the loop. That
    // way the failure visits the allocations of a post one by one.
    for (std::size_t number = 0;; ++number) {
        const FailingAllocation shortage(number);
        try {
            StationUtils::PostMessageToUIThread(station, message);
            break;
        } catch (const std::bad_alloc&) {
            EXPECT_EQ(value.use_count(), holderCount) << number;
        }
    }
    Ulvo::Messaging::Initialize();
    Ulvo::Messaging::Terminate(); // drops the last one
}

TEST_F(Station, ListenersComeAndGoWhileOtherThreadsSpeak)
{
    struct Counter : Ulvo::Listener {
        explicit Counter(std::atomic<int>& ioLate) : late(ioLate) {}
        ~Counter() override
        {
            // Waits for a handler that still runs on another thread. It has to be called here: by
            // the time a base destructor runs, isAlive and this OnMessage are already gone.
            StopListening();
            isAlive = false; // a race with a handler that still runs
        }
        void OnMessage(const Ulvo::Message&) override
        {
            // Gives the main thread a chance to destroy the counter in the middle of a delivery.
            std::this_thread::yield();
            if (!isAlive) ++late;
        }
        std::atomic<int>& late;
        bool isAlive = true;
    };
    std::atomic<int> late{0};
    std::atomic<bool> isDone{false};
    std::vector<std::thread> speakers;
    for (int i = 0; i < 2; ++i)
        speakers.emplace_back([&] {
            for (int turn = 0; !isDone; ++turn) {
                Say("broadcast");
                // No more than the pump below keeps up with.
                if (turn < 1000) StationUtils::PostMessageToUIThread(station, Text("post"));
                std::this_thread::yield();
            }
        });
    // Each counter lives for one turn, so subscribing and leaving keep meeting the broadcasts of
    // the speakers, while the pump delivers posts on this thread.
    for (int i = 0; i < 1000; ++i) {
        Counter counter(late);
        StationUtils::AddListener(station, counter);
        qelcore::threads::PumpMainThread();
    }
    isDone = true;
    for (std::thread& speaker : speakers) speaker.join();
    // Delivers what the speakers posted last, after the final counter has gone.
    qelcore::threads::PumpMainThread();
    EXPECT_EQ(late, 0);
}

}
