/*
 * Measures the tree of nodes: attaching and releasing subtrees, delivering messages to a parent,
 * and the memory of a bare node. Most benchmarks build their trees from TestNode under a TestRoot.
 * The message benchmarks notify from children while a MessagePool exists, broadcast, and then
 * empty what the track has received. Where a rate is set, it counts nodes, so that sizes can be
 * compared.
 */
#include "Sizes.h"
#include "UsedMemory.h"
#include <CV/Core/ChangeMessage.h>
#include <Core/MessagePool.h>
#include <Core/TestRoot.h>
#include <benchmark/benchmark.h>

using Ulvo::MakeObject;
using NodeRef = Ulvo::InterfaceRef<TestNode>;

// A bin of clips: each of these has ten nodes below it.
static NodeRef MakeTree(int inNodeCount)
{
    const NodeRef tree = MakeObject<TestNode>();
    // A clip and its ten children make 11 nodes. For 1,000 the division gives 90 clips, so the
    // tree has 990 nodes and its own top, 991 in all.
    for (int i = 0; i < inNodeCount / 11; ++i) {
        const NodeRef clip = MakeObject<TestNode>();
        for (int j = 0; j < 10; ++j) clip->AddChild(MakeObject<TestNode>());
        tree->AddChild(clip);
    }
    return tree;
}

static void AttachAndDetachASubtree(benchmark::State& ioState)
{
    const auto root = MakeObject<TestRoot>();
    const NodeRef tree = MakeTree(static_cast<int>(ioState.range(0)));
    for (auto _ : ioState) {
        // The same tree is used throughout. Each iteration ends with it detached, so the next can
        // register it again.
        root->RegisterChild(CV::INodePrivateRef(tree));
        root->UnregisterChild(CV::INodePrivateRef(tree));
    }
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range(0));
}
BENCHMARK(AttachAndDetachASubtree)->Apply(Sizes<1000, 100000>)->Unit(benchmark::kMillisecond);

static void MakeAndReleaseASubtree(benchmark::State& ioState)
{
    const auto root = MakeObject<TestRoot>();
    for (auto _ : ioState) {
        const NodeRef tree = MakeTree(static_cast<int>(ioState.range(0)));
        root->AddChild(tree);
        // Must come before the end of the iteration: only when the root has let go does the local
        // reference release the whole subtree, still within the timed part.
        root->RemoveChild(tree);
    }
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range(0));
}
BENCHMARK(MakeAndReleaseASubtree)->Apply(Sizes<100000>)->Unit(benchmark::kMillisecond);

// A media that thousands of contents play, when their clips go one by one.
static void ReleaseTheParentsOfASharedNode(benchmark::State& ioState)
{
    // Lives outside the loop, so it survives each iteration while all its parents go.
    const NodeRef shared = MakeObject<TestNode>();
    for (auto _ : ioState) {
        // Both the building and the release are timed. The root and the tree are destroyed at the
        // end of each iteration, and the contents with them, each of which has to be taken off the
        // shared node's parents.
        const auto root = MakeObject<TestRoot>();
        const NodeRef tree = MakeObject<TestNode>();
        for (int i = 0; i < ioState.range(0); ++i) {
            const NodeRef content = MakeObject<TestNode>();
            content->AddChild(shared);
            tree->AddChild(content);
        }
        root->AddChild(tree);
    }
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range(0));
}
BENCHMARK(ReleaseTheParentsOfASharedNode)->Apply(Sizes<1000, 10000, 100000>)->Unit(benchmark::kMillisecond);

// One item of a track changes: what it costs must not depend on how many there are.
static void DeliverOneMessage(benchmark::State& ioState)
{
    const auto root = MakeObject<TestRoot>();
    const NodeRef track = MakeObject<TestNode>(), item = MakeObject<TestNode>();
    root->AddChild(track);
    track->AddChild(item);
    // Starts at 1 because the item itself is already a child, so for an argument of 1 the track
    // has only that.
    for (int i = 1; i < ioState.range(0); ++i) track->AddChild(MakeObject<TestNode>());
    for (auto _ : ioState) {
        CV::MessagePool pool;
        item->Notify(CV::ChangeIndexChangedMessage(item.Get()));
        pool.BroadcastMessages();
        // Empties what the track has received, or it would pile up from one iteration to the next.
        track->TakeMessages<CV::ChangeIndexChangedMessage>();
    }
}
BENCHMARK(DeliverOneMessage)->Apply(Sizes<1, 10000>);

static void DeliverOneMessageOfEachNode(benchmark::State& ioState)
{
    const auto root = MakeObject<TestRoot>();
    const NodeRef track = MakeObject<TestNode>();
    root->AddChild(track);
    std::vector<NodeRef> items(ioState.range(0));
    // The reference is stored and passed on in one step, since each item is needed again below to
    // notify.
    for (NodeRef& item : items) track->AddChild(item = MakeObject<TestNode>());
    for (auto _ : ioState) {
        CV::MessagePool pool;
        // All messages gather in one pool and go out in a single broadcast, unlike in
        // DeliverOneMessage.
        for (const NodeRef& item : items) item->Notify(CV::ChangeIndexChangedMessage(item.Get()));
        pool.BroadcastMessages();
        track->TakeMessages<CV::ChangeIndexChangedMessage>();
    }
    ioState.SetItemsProcessed(ioState.iterations() * ioState.range(0));
}
BENCHMARK(DeliverOneMessageOfEachNode)->Apply(Sizes<10000>)->Unit(benchmark::kMillisecond);

static void MemoryOfAnEmptyNode(benchmark::State& ioState)
{
    // Adds no members of its own, so the bytes are those of the base class and of its allocation.
    struct EmptyNode : CV::Node {
        ULVO_OBJECT(EmptyNode, CV::Node)
    public:
        EmptyNode() : Node("EmptyNode") {}
    };
    // The vector gets its storage before the first reading, so the references aren't counted.
    std::vector<Ulvo::InterfaceRef<EmptyNode>> nodes(GetSize(100000));
    std::size_t bytes = 0;
    for (auto _ : ioState) {
        const std::size_t before = GetUsedMemory();
        for (auto& node : nodes) node = MakeObject<EmptyNode>();
        bytes = GetUsedMemory() - before;
        // Released so that the next reading starts without these nodes. The clock runs on, so the
        // time covers making and releasing.
        for (auto& node : nodes) node.Clear();
    }
    // The average for one node, from the last iteration.
    ioState.counters["bytes"] = static_cast<double>(bytes) / static_cast<double>(nodes.size());
}
BENCHMARK(MemoryOfAnEmptyNode)->Unit(benchmark::kMillisecond);
