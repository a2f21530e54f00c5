/*
 * Tests how messages are held back while a message pool exists, merged, and then passed on to
 * parents and listeners. The fixture builds a chain of root, mParent and mNode. A test sends with
 * Notify, has the pool broadcast and then takes what a parent received. The pool has to exist
 * before anything is sent, as messages go to the parents at once without one. Hooks let a test
 * send more or rebuild the tree while the broadcast is still running.
 */
#include <CV/Core/ChangeMessage.h>
#include <Core/MessagePool.h>
#include <Core/MessagePoolers.h>
#include <Core/TestRoot.h>
#include <UlvoMessaging/Station.h>
#include <atomic>
#include <functional>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <stdexcept>
#include <thread>

using CV::TickTime;
using Ulvo::MakeObject;
using NodeRef = Ulvo::InterfaceRef<TestNode>;
using Reports = std::vector<std::string>;

// The first parameter has to match for two of them to merge. The second may differ, and then the
// earlier message is the one that stays.
struct TestSimpleMessage : CV::SimpleMessage<TestSimpleMessage, int, int> {
    using SimpleMessage::SimpleMessage;
};
// Two ranges merge into one that spans both, along with any gap between them.
struct TestRangeMessage : CV::RangeMessage<TestRangeMessage, int> {
    using RangeMessage::RangeMessage;
};
struct TestItemsMessage : Ulvo::ParamMessage<TestItemsMessage, std::vector<int>> {
    using ParamMessage::ParamMessage;
};
// Travels as a TestItemsMessage once it has been in a pool, even if it was the only one.
struct TestItemMessage : CV::ItemMessage<TestItemMessage, TestItemsMessage, int> {
    using ItemMessage::ItemMessage;
};
// No pooler is registered for this one, so two of them in a pool can't be merged.
struct TestPlainMessage : Ulvo::ParamMessage<TestPlainMessage, int> {
    using ParamMessage::ParamMessage;
};

template <class T> static void RegisterPoolerOf()
{
    // The fixture is built anew for each test, but registered poolers remain, and registering one
    // twice is reported.
    if (!CV::MessagePoolerDatabase::FindPooler(T::GetID())) CV::RegisterMessagePooler<typename T::Pooler>();
}

namespace {

struct Listener : Ulvo::Listener {
    void OnMessage(const CV::Message& inMessage) override { mIDs.push_back(inMessage.GetMessageID()); }
    std::vector<CV::UInt32> mIDs;
};

struct HookedNode : TestNode { // does something about what its children send
    std::function<void(const CV::Message&)> mHook;
    void OnChildMessage(const CV::Message& inMessage) override
    {
        // Comes before the hook, so the message counts as received even if the hook throws.
        TestNode::OnChildMessage(inMessage);
        if (mHook) mHook(inMessage);
    }
};
using HookedNodeRef = Ulvo::InterfaceRef<HookedNode>;

class MessagePool : public testing::Test {
protected:
    MessagePool()
    {
        RegisterPoolerOf<TestSimpleMessage>();
        RegisterPoolerOf<TestRangeMessage>();
        RegisterPoolerOf<TestItemMessage>();
        mRoot->AddChild(mParent);
        mParent->AddChild(mNode);
    }
    const Ulvo::InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
    const HookedNodeRef mParent = MakeObject<HookedNode>();
    const HookedNodeRef mNode = MakeObject<HookedNode>();
};

}

TEST_F(MessagePool, MergesWhatANodeSends)
{
    CV::MessagePool pool;
    mNode->Notify(TestSimpleMessage(1, 10));
    mNode->Notify(TestItemMessage(5));
    mNode->Notify(TestRangeMessage(1, TickTime(10), TickTime(20)));
    mNode->Notify(TestItemsMessage({6, 5}));
    mNode->Notify(TestRangeMessage(1, TickTime(30), TickTime(40)));
    mNode->Notify(TestRangeMessage(1, TickTime(15), TickTime(18)));
    mNode->Notify(TestItemMessage(7));
    mNode->Notify(TestSimpleMessage(1, 11));
    EXPECT_TRUE(mParent->TakeMessages<TestRangeMessage>().empty());
    std::vector<CV::UInt32> order;
    // A merged message takes the place of the last one that went into it. TestSimpleMessage was
    // sent first but also at the very end, so it arrives last.
    mParent->mHook = [&](const CV::Message& inMessage) { order.push_back(inMessage.GetMessageID()); };
    pool.BroadcastMessages();

    // Where they were last.
    EXPECT_EQ(order, (std::vector{TestRangeMessage::GetID(), TestItemsMessage::GetID(), TestSimpleMessage::GetID()}));
    const auto ranges = mParent->TakeMessages<TestRangeMessage>();
    // 10 to 20, 30 to 40 and 15 to 18 give 10 to 40.
    EXPECT_EQ(ranges[0].mParam2, TickTime(10));
    EXPECT_EQ(ranges[0].mParam3, TickTime(40));
    // Items are strung together in the order they were sent, and the second 5 is kept: 5, then 6
    // and 5, then 7.
    EXPECT_EQ(mParent->TakeMessages<TestItemsMessage>()[0].mParam1, (std::vector{5, 6, 5, 7}));
    EXPECT_EQ(mParent->TakeMessages<TestSimpleMessage>()[0].mParam2, 10); // the first stays
}

TEST_F(MessagePool, ReportsWhatItCannotMerge)
{
    CV::MessagePool pool;
    // Sends two of each kind that don't belong together: one kind has no pooler, and the other two
    // differ in their first parameter. Each pair brings one report.
    for (const int object : {1, 2}) {
        mNode->Notify(TestPlainMessage(object));
        mNode->Notify(TestSimpleMessage(object, 0));
        mNode->Notify(TestRangeMessage(object, TickTime(0), TickTime(object)));
    }
    TestReports reports;
    pool.BroadcastMessages();
    EXPECT_EQ(reports.Take(), (Reports{"assertion success: ", "assertion oneTypedMessage == anotherTypedMessage: ",
                                       "assertion oneTypedMessage.mParam1 == anotherTypedMessage.mParam1: "}));
    EXPECT_EQ(mParent->TakeMessages<TestPlainMessage>().size(), 1u);
    // A mismatch is reported but doesn't stop the delivery: from 0 to 1 and 0 to 2, one range
    // arrives, and it ends at 2.
    EXPECT_EQ(mParent->TakeMessages<TestRangeMessage>()[0].mParam3, TickTime(2));

    const auto message = std::make_shared<TestPlainMessage>(1);
    EXPECT_THROW(TestSimpleMessage::Pooler().PoolMessages(message, message), qelcore::config::Error);
    EXPECT_EQ(reports.Take(), Reports{"contract inOneMessage->GetMessageID() == MessageClass::GetID(): "});
    // The first message is of a kind that this pooler takes, so it is the second that gets
    // refused.
    EXPECT_THROW(
        TestItemMessage::Pooler().PoolMessages(std::make_shared<TestItemsMessage>(std::vector<int>{}), message),
        qelcore::config::Error);
    EXPECT_THROW(CV::MessagePoolerDatabase::RegisterPooler(nullptr), qelcore::config::Error);
    reports.Take();
    CV::RegisterMessagePooler<TestItemMessage::Pooler>(); // once for each of its IDs
    EXPECT_EQ(reports.Take(), (Reports{"assertion success: ", "assertion success: "}));
}

TEST_F(MessagePool, DeliversChildrenBeforeTheirParents)
{
    // mNode has a second parent, which stands higher up, and a child
    const HookedNodeRef leaf = MakeObject<HookedNode>();
    mNode->AddChild(leaf);
    mRoot->AddChild(mNode);
    // The first parameter tells who sent a message: 1 is leaf, 2 is mNode, 3 is mParent.
    std::vector<int> order;
    mParent->mHook = [&](const CV::Message& inMessage) {
        order.push_back(Ulvo::MessageCast<TestSimpleMessage>(inMessage)->mParam1);
        mParent->Notify(TestSimpleMessage(3, 0)); // joins what it sends in this pass
    };
    mNode->mHook = [&](const CV::Message& inMessage) {
        order.push_back(Ulvo::MessageCast<TestSimpleMessage>(inMessage)->mParam1);
    };

    CV::MessagePool pool;
    // Sent from the top down, so if the children come first, that isn't due to the order of
    // sending.
    mParent->Notify(TestSimpleMessage(3, 0));
    mNode->Notify(TestSimpleMessage(2, 0));
    leaf->Notify(TestSimpleMessage(1, 0));
    pool.BroadcastMessages();
    EXPECT_EQ(order, (std::vector{1, 2}));
    // mNode reaches the root directly as its second parent. From mParent comes a single 3, since
    // what its hook sent was merged with the one still waiting. The 1 of leaf went no further than
    // mNode.
    const auto atRoot = mRoot->TakeMessages<TestSimpleMessage>();
    ASSERT_EQ(atRoot.size(), 2u);
    EXPECT_EQ(atRoot[0].mParam1, 2);
    EXPECT_EQ(atRoot[1].mParam1, 3);
}

TEST_F(MessagePool, DeliversWhatIsSentMeanwhile)
{
    std::vector<std::string> lines;
    qelcore::debug::SetTraceHandler([&](std::string_view inLine) { lines.emplace_back(inLine); });
    qelcore::debug::SetTraceLevel("CV.MessagePool", 9);
    TestReports reports;
    mParent->mHook = [&](const CV::Message& inMessage) {
        // While mNode is delivering.
        if (Ulvo::MessageCast<TestPlainMessage>(inMessage)) mNode->Notify(TestSimpleMessage(7, 0));
    };
    CV::MessagePool pool;
    mNode->Notify(TestPlainMessage(1));
    pool.BroadcastMessages();
    // Level and handler are global, and the handler refers to lines, so both are reset before the
    // checks and before lines goes away.
    qelcore::debug::SetTraceLevel("CV.MessagePool", 0);
    qelcore::debug::SetTraceHandler({});

    EXPECT_EQ(mParent->TakeMessages<TestSimpleMessage>().size(), 1u);
    EXPECT_EQ(reports.Take(), Reports{"assertion !messageState.mProcessingMessages: "});
    ASSERT_EQ(lines.size(), 4u);
    EXPECT_NE(lines[0].find("> <CV.MessagePool> <9> Message pool size: 1\r\n"), std::string::npos);
    EXPECT_NE(lines[3].find("Broadcast received. Current pool size: 1\r\n"), std::string::npos);
}

// late becomes a parent of mParent in the middle of a broadcast and sends something itself. Its
// message has to wait until mParent has sent its own, so the root sees 1 before 2.
TEST_F(MessagePool, MakesANewParentWaitForWhatItsChildStillHasToSend)
{
    const HookedNodeRef late = MakeObject<HookedNode>(), first = MakeObject<HookedNode>();
    mRoot->AddChild(late);
    mRoot->AddChild(first);
    std::vector<int> order;
    // Runs for whatever late receives. The single entry expected at the end is the message of
    // mParent, which also reaches the parent it has only just got.
    late->mHook = [&](const CV::Message&) { order.push_back(1); };
    mRoot->RemoveChild(mParent);
    mRoot->AddChild(mParent); // visited after first
    mParent->mHook = [&](const CV::Message& inMessage) {
        if (!Ulvo::MessageCast<TestPlainMessage>(inMessage)) return;
        late->AddChild(mParent); // whose own message is still to come
        late->Notify(TestSimpleMessage(2, 0));
    };
    CV::MessagePool pool;
    mNode->Notify(TestPlainMessage(1));
    mParent->Notify(TestSimpleMessage(1, 0));
    pool.BroadcastMessages();
    const auto atRoot = mRoot->TakeMessages<TestSimpleMessage>();
    ASSERT_EQ(atRoot.size(), 2u);
    EXPECT_EQ(atRoot[0].mParam1, 1);
    EXPECT_EQ(atRoot[1].mParam1, 2);
    EXPECT_EQ(order, std::vector{1});
    late->RemoveChild(mParent);
}

TEST_F(MessagePool, TellsTheOthersWhenAParentThrows)
{
    const HookedNodeRef second = MakeObject<HookedNode>();
    second->AddChild(mNode);
    mRoot->AddChild(second);
    // Both parents of mNode throw for each message they receive.
    mParent->mHook = second->mHook = [](const CV::Message&) { throw std::runtime_error("no"); };
    CV::MessagePool pool;
    mNode->Notify(TestPlainMessage(1));
    mNode->Notify(TestSimpleMessage(1, 0));
    mParent->Notify(TestSimpleMessage(2, 0));
    EXPECT_THROW(pool.BroadcastMessages(), std::runtime_error);
    // Each parent has received both messages, though the other one and it itself have thrown. The
    // exception only comes out once the rest has been delivered, and that includes what mParent
    // sent to the root.
    for (const auto& parent : {mParent, second})
        EXPECT_EQ(parent->TakeMessages<TestPlainMessage>().size() + parent->TakeMessages<TestSimpleMessage>().size(),
                  2u);
    EXPECT_EQ(mRoot->TakeMessages<TestSimpleMessage>().size(), 1u);
    pool.BroadcastMessages(); // nothing is left
}

TEST_F(MessagePool, ReachesListenersUnlessItIsQuiet)
{
    Listener listener;
    Ulvo::StationUtils::AddListener(mNode->GetStationID(), listener);
    // Starts with the quiet pool: the listener's list isn't cleared between the rounds, so it has
    // to be still empty after the first.
    for (const bool isQuiet : {true, false}) {
        CV::MessagePool pool(isQuiet);
        mNode->Notify(TestItemMessage(1));
        {
            CV::MessagePool dropped; // an edit that fails: parents hear of it, listeners don't
            mNode->Notify(TestPlainMessage(1));
        }
        pool.BroadcastMessages();
        qelcore::threads::PumpMainThread();
        EXPECT_EQ(mParent->TakeMessages<TestItemsMessage>().size(), 1u);
        EXPECT_EQ(listener.mIDs, isQuiet ? std::vector<CV::UInt32>{} : std::vector{TestItemsMessage::GetID()});
    }
    // One from each round's dropped pool.
    EXPECT_EQ(mParent->TakeMessages<TestPlainMessage>().size(), 2u);

    mNode->Notify(TestPlainMessage(2)); // no pool: at once
    EXPECT_EQ(mParent->TakeMessages<TestPlainMessage>().size(), 1u);
    // Lets the message just sent arrive before the list is cleared, as it would otherwise turn up
    // in the last check.
    qelcore::threads::PumpMainThread();
    listener.mIDs.clear();
    // mNode keeps its parent, but there is no longer a root above them. Both messages that follow
    // reach mParent, one without a pool and one through it, and neither reaches the listener.
    mRoot->RemoveChild(mParent);
    mNode->Notify(TestPlainMessage(3)); // without a root, parents alone
    {
        CV::MessagePool pool;
        mNode->Notify(TestPlainMessage(4));
        pool.BroadcastMessages();
    }
    qelcore::threads::PumpMainThread();
    EXPECT_EQ(mParent->TakeMessages<TestPlainMessage>().size(), 2u);
    EXPECT_TRUE(listener.mIDs.empty());
}

TEST_F(MessagePool, ServesEachThreadAlone)
{
    struct Counter : CV::Node {
        ULVO_OBJECT(Counter, CV::Node)
    public:
        Counter() : Node("Counter") {}
        void OnChildMessage(const CV::Message&) override { ++mCount; }
        // Both threads deliver to this node at the same time.
        std::atomic<int> mCount{0};
    };
    const auto counter = MakeObject<Counter>();
    mRoot->AddChild(counter);
    const auto send = [&] {
        const NodeRef node = MakeObject<TestNode>();
        counter->RegisterChild(CV::INodePrivateRef(node));
        for (int round = 0; round < 200; ++round) {
            CV::MessagePool pool;
            // The two are merged within the thread's own pool, so each round delivers one message:
            // 200 per thread, 400 in all. Unmerged, they would make 800.
            node->Notify(TestItemMessage(round));
            node->Notify(TestItemMessage(round));
            pool.BroadcastMessages();
        }
        // node goes away with this function and has to leave its parent first.
        counter->UnregisterChild(CV::INodePrivateRef(node));
    };
    std::thread renderer(send);
    send();
    renderer.join();
    EXPECT_EQ(counter->mCount, 400);
}

TEST(NotificationImpl, OpensAStationForEachObjectThatIsAsked)
{
    const NodeRef node = MakeObject<TestNode>(), other = MakeObject<TestNode>();
    const std::string id(node->GetStationID()), next(other->GetStationID());
    EXPECT_EQ(id.rfind("TestNode.Station.", 0), 0u);
    // The part before the number is 17 characters long. Numbers are given out when a node is first
    // asked, and node was asked just before other.
    EXPECT_EQ(std::stoi(next.substr(17)), std::stoi(id.substr(17)) + 1);
    // Asking again gives the same station and opens no new one.
    EXPECT_EQ(node->GetStationID(), CV::ImmutableString::CreateDynamic(id));
}
