/*
 * Tests how nodes find their root, executor and number by way of their parents, and how they cope
 * with being shared, moved, stored or let go of on another thread. A node may have several
 * parents, and adding or removing a link changes what all nodes below it report. Trees are built
 * with AddChild or with RegisterChild; the latter doesn't keep the child alive, so the test has
 * to. Much of what is misused is reported and not thrown, so the tests compare the collected
 * reports along with the state of the tree.
 */
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CVObject.h>
#include <Core/OutputValue.h>
#include <Core/SimpleExecutor.h>
#include <Core/TestRoot.h>
#include <UlvoMessaging/Station.h>
#include <atomic>
#include <gtest/gtest.h>
#include <qelcore/FailingAllocation.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <thread>

using Ulvo::MakeObject;
using NodeRef = Ulvo::InterfaceRef<TestNode>;
using Reports = std::vector<std::string>;

namespace {
struct StoredNode : CV::ISerializeable, CV::Node {
    ULVO_OBJECT(StoredNode, CV::ISerializeable, CV::Node)
public:
    StoredNode() : Node("StoredNode") {}
    static constexpr CV::StoredClass kStored{"StoredNode", CV::Guid("d3b4c4a3-5a42-4f4c-9d0a-3b0b1f5f9a02"), 1};
    const CV::StoredClass& GetStoredClass() const override { return kStored; }
    // Adds nothing of its own, so what is stored and restored is just the part that every node
    // has.
    void Serialize(CV::StoredPart& ioPart) override { Node::Serialize(ioPart); }
};
}

TEST(Node, TakesItsRootFromItsParents)
{
    const auto root = MakeObject<TestRoot>();
    const NodeRef left = MakeObject<TestNode>(), right = MakeObject<TestNode>(), shared = MakeObject<TestNode>(),
                  leaf = MakeObject<TestNode>();
    shared->AddChild(leaf);
    left->AddChild(shared);
    right->AddChild(shared);
    EXPECT_FALSE(leaf->GetRootNode());
    EXPECT_EQ(leaf->GetProjectKey(), u"");
    // Without a root a node still has an executor, the simple one, and a newly made SimpleExecutor
    // compares equal to it.
    EXPECT_EQ(leaf->GetExecutor(), CV::IExecutorRef(MakeObject<CV::SimpleExecutor>()));

    root->AddChild(left);
    root->AddChild(right);
    EXPECT_EQ(leaf->GetRootNode(), root.Get());
    EXPECT_EQ(leaf->GetProjectKey(), u"TestRoot");
    EXPECT_EQ(leaf->GetExecutor(), root->GetExecutor());
    // left itself, shared and leaf. Seen from the root, the nodes made here are five; counting
    // shared and leaf once for each way down would make the total 9 and not 7.
    EXPECT_EQ(left->GetSubtreeNodeCount(false), 3u);
    EXPECT_EQ(root->GetSubtreeNodeCount(false), 7u); // each once, with the executor and its change index

    root->RemoveChild(left); // there is another way up
    EXPECT_FALSE(left->GetRootNode());
    EXPECT_EQ(leaf->GetRootNode(), root.Get());
    right->RemoveChild(shared);
    EXPECT_FALSE(leaf->GetRootNode());
}

TEST(Node, RegistersItsNumberWithItsRoot)
{
    const auto root = MakeObject<TestRoot>(), other = MakeObject<TestRoot>();
    const NodeRef parent = MakeObject<TestNode>(), node = MakeObject<TestNode>();
    parent->AddChild(node);
    // A node without a number gets one only when it is asked for it below a root. Until then the
    // answer is 0.
    EXPECT_EQ(node->GetID(), 0);

    root->AddChild(parent);
    const CV::SInt64 id = node->GetID();
    EXPECT_NE(id, 0);
    EXPECT_EQ(node->GetID(), id);
    EXPECT_EQ(root->FindNode(id), node.Get());

    root->RemoveChild(parent);
    // The number is taken off the root's list, but the node keeps it and registers it with the
    // next root.
    EXPECT_FALSE(root->FindNode(id));
    other->AddChild(parent);
    EXPECT_EQ(node->PeekID(), id);
    EXPECT_EQ(other->FindNode(id), node.Get());

    node->SetID(0);
    EXPECT_FALSE(other->FindNode(id));
    node->SetID(77);
    EXPECT_EQ(other->FindNode(77), node.Get());
    TestReports reports;
    // A number should be given up with 0 before another is set. Setting it straight over the old
    // one is reported but carried out, and 77 no longer finds the node.
    node->SetID(78);
    EXPECT_EQ(reports.Take(), Reports{"assertion mID == 0: "});
    EXPECT_FALSE(other->FindNode(77));
    EXPECT_EQ(other->FindNode(78), node.Get());
}

TEST(Node, StaysWithoutANumberBelowARootThatNumbersNone)
{
    const NodeRef root = MakeObject<TestNode>(), node = MakeObject<TestNode>();
    // Makes a plain test node its own root. It hands out no numbers, so its nodes stay at 0.
    root->SetRootNode(root.Get());
    root->AddChild(node);
    EXPECT_EQ(node->GetID(), 0);
    EXPECT_EQ(root->GetID(), 0);
    node->SetID(5);
    node->SetID(0);
    TestReports reports;
    // The node is its own root and has no other to ask for the key. This is reported, and the key
    // is empty.
    EXPECT_EQ(node->GetProjectKey(), u"");
    EXPECT_EQ(reports.Take(), Reports{"assertion root != INodeRef(this): "});
}

TEST(Node, LeavesNoPointersBehind)
{
    const NodeRef node = MakeObject<TestNode>(), leaf = MakeObject<TestNode>();
    node->AddChild(leaf);
    {
        const auto root = MakeObject<TestRoot>();
        root->RegisterChild(CV::INodePrivateRef(node)); // and never unregistered
        // Registers the number with a root that is about to go, which must not take the number
        // along.
        node->SetID(9);
        EXPECT_EQ(leaf->GetRootNode(), root.Get());
    }
    // Both would point to a root that no longer exists if it hadn't told its children when it
    // went.
    EXPECT_FALSE(node->GetRootNode());
    EXPECT_FALSE(leaf->GetRootNode());
    EXPECT_EQ(node->GetID(), 9);

    const auto root = MakeObject<TestRoot>();
    TestReports reports;
    // The child dies at the end of this statement while it still has a parent. That is reported,
    // and the root must drop it from its children.
    root->RegisterChild(CV::INodePrivateRef(MakeObject<TestNode>())); // nobody holds this one
    EXPECT_EQ(reports.Take(), Reports{"assertion mParents.empty(): "});
    CV::NodeList children;
    root->GetChildren(false, children);
    EXPECT_EQ(children.size(), 1u); // its executor
}

TEST(Node, ReportsWhatDoesNotFitAndGoesOn)
{
    const auto root = MakeObject<TestRoot>(), other = MakeObject<TestRoot>();
    const NodeRef node = MakeObject<TestNode>();
    const CV::INodePrivateRef child(node);
    TestReports reports;
    // No child at all is passed over without a report.
    root->RegisterChild({});
    root->UnregisterChild({});
    root->RegisterChild(child);
    EXPECT_EQ(reports.Take(), Reports{});
    // Reported and not counted as a second link, so a single UnregisterChild is enough to undo
    // both calls.
    root->RegisterChild(child);
    EXPECT_EQ(reports.Take(), Reports{"assertion mParents.find(inParent) == mParents.end(): "});
    root->UnregisterChild(child);
    EXPECT_EQ(reports.Take(), Reports{});
    root->UnregisterChild(child);
    EXPECT_EQ(reports.Take(), Reports{"assertion mParents.find(inParent) != mParents.end(): "});
    // No parent is a breach of contract and throws, where a missing child is ignored.
    EXPECT_THROW(node->AddParent(nullptr, false), qelcore::config::Error);
    EXPECT_THROW(node->RemoveParent(nullptr), qelcore::config::Error);
}

TEST(Node, HasAnyNumberOfParentsAndChildren)
{
    constexpr std::size_t kCount = 200;
    const auto root = MakeObject<TestRoot>();
    const NodeRef shared = MakeObject<TestNode>();
    std::vector<NodeRef> parents;
    for (std::size_t i = 0; i < kCount; ++i) {
        parents.push_back(MakeObject<TestNode>());
        parents.back()->AddChild(shared);
        root->AddChild(parents.back());
    }
    for (std::size_t i = 0; i < kCount; ++i) { // from both ends and the middle
        // Takes the first parent, the last and the middle one in turn.
        const std::size_t place = i % 3 == 0 ? 0 : i % 3 == 1 ? parents.size() - 1 : parents.size() / 2;
        // As long as one parent is left, shared has a way up to the root.
        EXPECT_EQ(shared->GetRootNode(), root.Get());
        root->RemoveChild(parents[place]);
        EXPECT_FALSE(parents[place]->GetRootNode());
        parents.erase(parents.begin() + place);
        CV::NodeList children;
        root->GetChildren(false, children);
        // One more than the parents, for the root's executor.
        EXPECT_EQ(children.size(), parents.size() + 1);
    }
    EXPECT_FALSE(shared->GetRootNode());
}

// The tree is 100000 levels deep, so walking it by recursion could use up the stack.
TEST(Node, MovesAVeryDeepTree)
{
    std::vector<NodeRef> nodes{MakeObject<TestNode>()};
    for (int depth = 0; depth < 100000; ++depth) {
        nodes.push_back(MakeObject<TestNode>());
        // The new node goes on top of the one before, which makes the first node the deepest.
        nodes.back()->RegisterChild(CV::INodePrivateRef(nodes[depth]));
    }
    const auto root = MakeObject<TestRoot>();
    root->AddChild(nodes.back());
    EXPECT_EQ(nodes.front()->GetRootNode(), root.Get());
    root->RemoveChild(nodes.back());
    EXPECT_FALSE(nodes.front()->GetRootNode());
    while (nodes.size() > 1) {
        // Each child is unregistered before its parent goes, one level at a time from the top.
        nodes.back()->UnregisterChild(CV::INodePrivateRef(nodes[nodes.size() - 2]));
        nodes.pop_back();
    }
}

TEST(Node, TakesChildrenFromOtherThreads)
{
    const auto root = MakeObject<TestRoot>();
    const NodeRef parent = MakeObject<TestNode>();
    root->AddChild(parent);
    std::vector<std::thread> renderers;
    // Four threads hang children below parent and take them off again, while the main thread lists
    // its children and moves it out of and into the tree.
    for (int i = 0; i < 4; ++i)
        renderers.emplace_back([&] {
            for (int round = 0; round < 300; ++round) {
                const NodeRef effect = MakeObject<TestNode>();
                parent->RegisterChild(CV::INodePrivateRef(effect));
                effect->SetValue(Ulvo::ImmutableString::CreateDynamic("round"), CV::SInt32(round), false);
                parent->UnregisterChild(CV::INodePrivateRef(effect));
            }
        });
    for (int round = 0; round < 300; ++round) {
        CV::NodeList children;
        parent->GetChildren(false, children);
        root->RemoveChild(parent);
        root->AddChild(parent);
    }
    for (std::thread& renderer : renderers) renderer.join();
    // Only parent itself is left, so no child has been lost track of on the way.
    EXPECT_EQ(parent->GetSubtreeNodeCount(false), 1u);
}

TEST(Node, TellsParentsThatAnotherThreadLetsGoOf)
{
    const auto root = MakeObject<TestRoot>();
    const NodeRef child = MakeObject<TestNode>();
    root->AddChild(child);
    std::atomic<bool> isDone{false};
    const std::jthread other([&] {
        // Each parent is let go of right after it got its child, on this thread, but it is the
        // main thread that ends it. Until then child may still be sending it messages.
        for (int round = 0; round < 2000; ++round) MakeObject<TestNode>()->AddChild(child);
        isDone = true;
    });
    while (!isDone) {
        child->NotifyDirect(CV::PropertiesChangedMessage(std::vector<CV::PropertyChangedParam>()));
        qelcore::threads::PumpMainThread(); // which lets them go
    }
}

// Which may be on its way from a child to the parent.
TEST(Node, GoesOnTheMainThreadWhileItHasChildrenThoughThereIsNoMemory)
{
    const NodeRef child = MakeObject<TestNode>();
    NodeRef parents[] = {MakeObject<TestNode>(), MakeObject<TestNode>()}, alone = MakeObject<TestNode>();
    for (const NodeRef& parent : parents) parent->AddChild(child);
    const Ulvo::WeakReference leftAlone(alone);
    std::thread([&] {
        // No allocation works while the references are dropped, so passing the parents on to the
        // main thread has to do without memory.
        const FailingAllocation none(0, Shortage::kLasting);
        for (NodeRef& parent : parents) parent.Clear();
        alone.Clear();
    }).join();
    // Without children there is nothing to wait for, and the node goes on the thread that dropped
    // it.
    EXPECT_FALSE(leftAlone.Get());
    // These two still have a child, so they live until the main thread is pumped.
    EXPECT_TRUE(child->HasParent());
    qelcore::threads::PumpMainThread();
    EXPECT_FALSE(child->HasParent());
}

// A weak reference may bring it back, and another project may share what is below it.
TEST(Node, ThatAnotherThreadHasLetGoOfIsInUseUntilItGoes)
{
    struct Listener : Ulvo::Listener {
        void OnMessage(const Ulvo::Message&) override { ++mCount; }
        int mCount = 0;
    } listener;
    const NodeRef shared = MakeObject<TestNode>();
    auto first = MakeObject<TestRoot>();
    const auto second = MakeObject<TestRoot>();
    first->AddChild(shared);
    second->AddChild(shared);
    Ulvo::StationUtils::AddListener(shared->GetStationID(), listener);
    // Taken while first still holds the root. It can be used until the main thread is pumped,
    // which is when the root really goes.
    TestRoot* const going = first.Get();
    const Ulvo::WeakReference left(first);
    std::thread([&] { first.Clear(); }).join();

    shared->Notify(CV::PropertiesChangedMessage(std::vector<CV::PropertyChangedParam>()));
    EXPECT_TRUE(left.Get());
    for (TestNode* const parent : {going, second.Get()})
        EXPECT_EQ(parent->TakeMessages<CV::PropertiesChangedMessage>().size(), 1u);
    qelcore::threads::PumpMainThread();
    // Two roots have received the message, but the listener gets it once.
    EXPECT_EQ(listener.mCount, 1);
    EXPECT_FALSE(left.Get());
    EXPECT_EQ(shared->GetRootNode(), second.Get());
}

TEST(Node, RefusesChildrenWhereThereAreNone)
{
    struct Leaf : CV::NodeWithNoChildren {
        ULVO_OBJECT(Leaf, CV::NodeWithNoChildren)
    public:
        Leaf() : NodeWithNoChildren("Leaf") {}
    };
    const auto leaf = MakeObject<Leaf>();
    const NodeRef node = MakeObject<TestNode>();
    TestReports reports;
    // Both calls are reported and change nothing; neither throws.
    leaf->RegisterChild(CV::INodePrivateRef(node));
    leaf->UnregisterChild(CV::INodePrivateRef(node));
    EXPECT_EQ(reports.Take(), Reports(2, "assertion false: A node of this kind has no children."));
    EXPECT_EQ(leaf->GetSubtreeNodeCount(false), 1u);
}

TEST(Node, IsStoredWithItsNumberAndProperties)
{
    const auto key = CV::ImmutableString::CreateStatic("key");
    const auto root = MakeObject<TestRoot>();
    const auto node = MakeObject<StoredNode>(), copy = MakeObject<StoredNode>();
    root->AddChild(copy);
    node->SetID(70);
    node->SetValue(key, CV::SInt32(5), true);
    // copy is below a root already, so the restored number has to be registered there as well.
    CV::OutputValueTree(*node.Get()).Restore(*copy.Get());
    EXPECT_EQ(copy->GetID(), 70);
    EXPECT_EQ(root->FindNode(70), static_cast<CV::INode*>(copy.Get()));
    EXPECT_TRUE(copy->PropertyExists(key));
    // The stored node has no number, and restoring it must not wipe out the 70.
    CV::OutputValueTree(*MakeObject<StoredNode>().Get()).Restore(*copy.Get()); // one without a number
    EXPECT_EQ(copy->PeekID(), 70);

    CV::ValueArena arena; // the same as an element of a project file
    CV::ElementNames names;
    CV::Object element(arena, names.Get("StoredNode")), section(arena, names.Get("Node")),
        properties(arena, names.Get("Properties"));
    section.AddValue(names.Get("ID"), "80");
    // Names and text are stored in escaped form: _32_ is the space in "My Key", and the text is
    // read back as "a < b".
    properties.AddValue(names.Get("My_32_Key"), "a &lt; b");
    properties.AddValue(names.Get("data"), "AAEC", true);
    section.AddObject(properties);
    element.AddObject(section);
    const auto loaded = MakeObject<StoredNode>();
    loaded->Node::SerializeSelfInFromObject(element);
    EXPECT_EQ(loaded->PeekID(), 80);
    CV::UTF16String text;
    EXPECT_TRUE(loaded->GetValue(CV::ImmutableString::CreateStatic("My Key"), text));
    EXPECT_EQ(text, u"a < b");
    CV::BinaryData data;
    EXPECT_TRUE(loaded->GetBinaryData(CV::ImmutableString::CreateStatic("data"), data));
    EXPECT_EQ(data.GetSize(), 3u);
}

TEST(Node, ThatTwoTreesShareKeepsItsRootForAsLongAsThatTreeHasIt)
{
    const NodeRef shared = MakeObject<TestNode>(), leaf = MakeObject<TestNode>(), bin = MakeObject<TestNode>();
    const auto first = MakeObject<TestRoot>(), second = MakeObject<TestRoot>();
    shared->AddChild(leaf);
    first->AddChild(shared);
    // Gives shared a second way up to first, which isn't used until the direct one is gone.
    bin->AddChild(shared);
    first->AddChild(bin);
    const CV::SInt64 id = leaf->GetID();

    const NodeRef pasted = MakeObject<TestNode>();
    // From here on shared is in both trees. It stays with first, and so does the number of leaf,
    // until the last link to first is cut.
    pasted->AddChild(shared);
    second->AddChild(pasted);
    first->RemoveChild(shared);
    EXPECT_EQ(leaf->GetRootNode(), first.Get()); // by way of the bin
    EXPECT_FALSE(second->FindNode(id));
    // Cuts that last link. Now the nodes change over to second, and the number moves from one
    // root's list to the other's.
    first->RemoveChild(bin);
    EXPECT_EQ(leaf->GetRootNode(), second.Get());
    EXPECT_EQ(second->FindNode(id), leaf.Get());
    EXPECT_FALSE(first->FindNode(id));
    second->RemoveChild(pasted);
    EXPECT_FALSE(leaf->GetRootNode());
}
