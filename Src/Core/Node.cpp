#include "DataLock.h"
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/DataReader.h>
#include <CV/Core/DataWriter.h>
#include <CV/Core/StoredPart.h>
#include <Core/ChangeModel.h>
#include <Core/Executor.h>
#include <Core/MessagePool.h>
#include <Core/MessagePoolers.h>
#include <Core/Node.h>
#include <Core/PrefetchMemory.h>
#include <Core/SimpleExecutor.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <array>
#include <optional>
#include <qelcore/Threads.h>
#include <unordered_set>
#include <utility>

namespace CV {

static constinit Ulvo::CriticalSection sTreeLock; // there before the first static object and after the last

static MessagePool* GetCurrentPool() // null: none, or one that drops everything
{
    MessagePipe* const messagePipe = MessagePipe::GetForCurrentThread();
    return messagePipe && messagePipe->IsPooling() ? static_cast<MessagePool*>(messagePipe) : nullptr;
}

Node::~Node()
{
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    QELCORE_ASSERT(mParents.empty());
    while (!mParents.empty()) Unlink(mParents.begin());
    while (!mChildren.empty()) (*mChildren.begin())->RemoveParent(this);
}

void Node::RegisterChild(const INodePrivateRef& inChild, bool inNoPendingPropagation)
{
    if (!inChild) return;
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    inChild->AddParent(this, inNoPendingPropagation);
    const OnFailure unlink([&] { inChild->RemoveParent(this); });
    if (mRoot) inChild->ReleaseRootIfUnreachable();
}

void Node::UnregisterChild(const INodePrivateRef& inChild)
{
    if (inChild) inChild->RemoveParent(this);
}

void Node::ReplaceChild(const INodePrivateRef& inOldChild, const INodePrivateRef& inNewChild,
                        bool inNoPendingPropagation)
{
    UnregisterChild(inOldChild); // first: the new one may have the same number
    const OnFailure putBack([&] { RegisterChild(inOldChild, inNoPendingPropagation); });
    RegisterChild(inNewChild, inNoPendingPropagation);
}

void Node::AddParent(Node* inParent, bool inNoPendingPropagation)
{
    QELCORE_REQUIRE(inParent != NULL);
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    QELCORE_ASSERT(mParents.find(inParent) == mParents.end());
    if (mParents.find(inParent) != mParents.end()) return;
    mParents.insert(inParent);
    {
        const OnFailure forgetParent([&] { mParents.erase(mParents.find(inParent)); });
        inParent->mChildren.insert(this);
    }
    NoteParentRoot(nullptr, inParent->mRoot);

    MessagePool* const messagePool = inNoPendingPropagation ? nullptr : GetCurrentPool();
    const auto* const messageState = messagePool ? messagePool->FindMessageState(this) : nullptr;
    if (!messageState || !messageState->mMessagePending) return;
    try {
        inParent->SetMessagePending(*messagePool, this);
    } catch (const std::bad_alloc&) {
        KeepLostMessage();
    }
}

void Node::RemoveParent(Node* inParent)
{
    QELCORE_REQUIRE(inParent != NULL);
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    const NodeLinks::iterator parent = mParents.find(inParent);
    QELCORE_ASSERT(mParents.find(inParent) != mParents.end());
    if (parent == mParents.end()) return;
    Unlink(parent);
    if (!inParent->mRoot) return; // it led to no root, so nothing is lost with it
    ReleaseRootIfUnreachable();
}

void Node::Unlink(NodeLinks::iterator inParent)
{
    Node* const parent = *inParent;
    NoteParentRoot(parent->mRoot, nullptr);
    parent->mChildren.erase(parent->mChildren.find(this));
    mParents.erase(inParent);
}

// A part that two projects have in common is read by the players of both.
static void ShareData(INodePrivate* inRoot, INodePrivate* inOther)
{
    try {
        const DataLockRef dataLock(inRoot->GetExecutor()->GetDataLock()), other(inOther->GetExecutor()->GetDataLock());
        if (dataLock && other) dataLock->ShareWith(*other.Get());
    } catch (const std::bad_alloc&) { // a sequence without a project has made its executor here: it has no players
    }
}

// A parent has come or gone, or has another root now.
void Node::NoteParentRoot(INodePrivate* inFormer, INodePrivate* inPresent)
{
    if (!mRoot) return;
    if (inFormer == mRoot) --mParentsWithRoot;
    if (inPresent == mRoot) ++mParentsWithRoot;
    else if (inPresent && mParentsWithRoot != 0) ShareData(mRoot, inPresent);
}

// The nodes whose parents have another root now. They are chained through themselves, so that a deep tree
// needs no deep stack and taking one apart no memory.
class Node::RootWalk {
public:
    RootWalk() { sCurrent = this; }
    RootWalk(const RootWalk&) = delete;
    ~RootWalk()
    {
        while (mFirst) Take();
        sCurrent = nullptr;
    }

    static RootWalk* GetCurrent() { return sCurrent; }

    void Add(Node* inNode)
    {
        if (inNode->mNextInWalk) return;
        inNode->mNextInWalk = mFirst ? mFirst : inNode; // the last one names itself
        mFirst = inNode;
    }

    void Run()
    {
        // Several nodes at a time, so that memory is asked for all their children at once.
        // Measure a change with Benchmarks/NodeBenchmark.cpp.
        constexpr std::size_t kNodesAtOnce = 32;
        std::array<Node*, kNodesAtOnce> nodes;
        while (mFirst) {
            std::size_t count = 0;
            for (; mFirst && count < nodes.size(); ++count) {
                nodes[count] = Take();
                for (const Node* const child : nodes[count]->mChildren) Prefetch(child, sizeof(Node));
            }
            for (std::size_t node = 0; node < count; ++node) nodes[node]->ReleaseRootIfUnreachable();
        }
    }

private:
    Node* Take()
    {
        Node* const node = mFirst;
        Node* const next = std::exchange(node->mNextInWalk, nullptr);
        mFirst = next == node ? nullptr : next;
        return node;
    }

    static inline RootWalk* sCurrent = nullptr; // guarded by sTreeLock
    Node* mFirst = nullptr;
};

// Only a root's register of numbers can throw. Some nodes below have the root then, and lose it with this one.
void Node::SetRootNode(INodePrivate* inRoot)
{
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    INodePrivate* const oldRoot = mRoot;
    if (inRoot == oldRoot) return;
    try {
        if (mID != 0 && inRoot) inRoot->AddNode(this);
    } catch (const std::bad_alloc&) {
        if (!oldRoot) throw;
        SetID(0); // it has to leave the old root all the same, and gets a new number when it is asked
    }
    if (mID != 0 && oldRoot) RemoveNode(this);
    mRoot.store(inRoot, std::memory_order_release);

    mParentsWithRoot = 0;
    for (const Node* const parent : mParents) NoteParentRoot(nullptr, parent->mRoot);

    std::optional<RootWalk> ownWalk;
    RootWalk* const walk = RootWalk::GetCurrent() ? RootWalk::GetCurrent() : &ownWalk.emplace();
    for (Node* const child : mChildren) {
        child->NoteParentRoot(oldRoot, inRoot);
        walk->Add(child);
    }
    if (ownWalk) ownWalk->Run();
}

void Node::ReleaseRootIfUnreachable()
{
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    if (mParentsWithRoot != 0) return;
    const auto rooted = std::ranges::find_if(mParents, [](const Node* inParent) { return inParent->mRoot != nullptr; });
    SetRootNode(rooted == mParents.end() ? nullptr : (*rooted)->mRoot.load());
}

void Node::GetChildren(bool inDocumentOnly, NodeList& outChildren)
{
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    outChildren.insert(outChildren.end(), mChildren.begin(), mChildren.end());
}

SInt32 Node::TakeLastCount(Ulvo::AtomicValue& ioCount) noexcept
{
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    if (!mChildren.empty() && !qelcore::threads::IsMainThread()) {
        // Until it goes it is a parent and a root like others: a weak reference may bring it back, and what two trees
        // share is still in use.
        mLeft.Leave(static_cast<INode*>(this));
        return 1;
    }
    const SInt32 left = --ioCount;
    mIsGoing = left == 0;
    return left;
}

// Without those whose last count is gone: they can't be held any more.
std::vector<NodeRef> Node::GetParents() const
{
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    std::vector<NodeRef> parents;
    parents.reserve(mParents.end() - mParents.begin());
    for (Node* const parent : mParents)
        if (!parent->mIsGoing) parents.emplace_back(parent);
    return parents;
}

void Node::CollectNodes(bool inDocumentOnly, std::set<INodePrivateRef>& ioNodes)
{
    if (!ioNodes.insert(this).second) return;
    NodeList children;
    GetChildren(inDocumentOnly, children);
    for (const INodePrivateRef& child : children)
        if (child) child->CollectNodes(inDocumentOnly, ioNodes);
}

// Every save with a progress asks for it, so no list of all nodes is made: those with one parent can't be met twice.
UInt64 Node::GetSubtreeNodeCount(bool inDocumentOnly)
{
    const auto hasSeveralParents = [](const Node& inNode) {
        const Ulvo::CriticalSectionLock lock(sTreeLock);
        return inNode.mParents.end() - inNode.mParents.begin() > 1;
    };
    std::unordered_set<const Node*> met; // those with several parents
    NodeList nodes;                      // still to be counted
    GetChildren(inDocumentOnly, nodes);
    UInt64 count = 1;
    while (!nodes.empty()) {
        const INodePrivateRef next = std::move(nodes.back());
        nodes.pop_back();
        Node* const node = static_cast<Node*>(next.Get());
        if (!node || node == this || (hasSeveralParents(*node) && !met.insert(node).second)) continue;
        ++count;
        node->GetChildren(inDocumentOnly, nodes);
    }
    return count;
}

INodePrivateRef Node::HoldRoot()
{
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    INodePrivate* const root = mRoot;
    return root && !static_cast<Node*>(root)->mIsGoing ? INodePrivateRef(root) : INodePrivateRef();
}

// What the root decides. A root that does not override these is asked by itself: its nodes have no key and no numbers
// then.
template <class Ask> auto Node::AskOtherRoot(const Ask& inAsk)
{
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    INodePrivate* const root = GetRootNode();
    using Answer = decltype(inAsk(root));
    return root && root != static_cast<INodePrivate*>(this) ? inAsk(root) : Answer();
}

IExecutorRef Node::GetExecutor()
{
    const IExecutorRef executor = AskOtherRoot([](INodePrivate* inRoot) { return inRoot->GetExecutor(); });
    return executor ? executor : IExecutorRef(MakeObject<SimpleExecutor>());
}

ConstString Node::GetProjectKey()
{
    INodePrivate* const root = GetRootNode();
    if (root == static_cast<INodePrivate*>(this)) QELCORE_ASSERT(root != INodeRef(this));
    return AskOtherRoot([](INodePrivate* inRoot) { return inRoot->GetProjectKey(); });
}

SInt64 Node::NewID()
{
    return AskOtherRoot([](INodePrivate* inRoot) { return inRoot->NewID(); });
}

void Node::AddNode(const INodeRef& inNode)
{
    AskOtherRoot([&](INodePrivate* inRoot) { return inRoot->AddNode(inNode); });
}

void Node::RemoveNode(const INodeRef& inNode)
{
    AskOtherRoot([&](INodePrivate* inRoot) { return inRoot->RemoveNode(inNode); });
}

SInt64 Node::GetID()
{
    if (mID == 0) SetID(NewID());
    return mID;
}

void Node::SetID(SInt64 inID)
{
    if (inID != 0) QELCORE_ASSERT(mID == 0);
    if (mID != 0) RemoveNode(this);
    const SInt64 oldID = std::exchange(mID, inID);
    const OnFailure takeBack([&] {
        mID = oldID;
        if (mID != 0) AddNode(this);
    });
    if (mID != 0) AddNode(this);
}

void Node::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("Node");
    SerializeProperties(part);
    SInt64 id = mID;
    if (part.IsReading() || id != 0) part.Value("ID", id);
    if (id == mID) return;
    SetID(0);
    SetID(id);
}

void Node::SerializeOut(DataWriter& inWriter)
{
    StoredPart part(inWriter);
    Serialize(part);
}

void Node::SerializeIn(DataReader& inReader)
{
    StoredPart part(inReader);
    Serialize(part);
}

void Node::SerializeSelfInFromObject(const Object& inObject)
{
    StoredPart part(inObject);
    Serialize(part);
}

void Node::PostSerializeInFromObject(ObjectRegistry& inRegistry) {} // no part of a node waits for other objects

void Node::Notify(const Message& inMessage)
{
    MessagePipe* const messagePipe = MessagePipe::GetForCurrentThread();
    if (!messagePipe) {
        NotifyDirect(inMessage);
        return;
    }
    if (!messagePipe->IsPooling()) return;
    if (const auto* const found = static_cast<MessagePool*>(messagePipe)->FindMessageState(this);
        found && found->mMessagePending) {
        const auto& messageState = *found;
        QELCORE_ASSERT(!messageState.mProcessingMessages);
        if (!messageState.mProcessingMessages) {
            try {
                AcceptPooledMessage(messagePipe, inMessage.Clone());
            } catch (const std::bad_alloc&) {
                KeepLostMessage();
            }
            return;
        }
    }
    messagePipe->PostMessage(this, inMessage); // for the next pass, when this node is delivering now
}

// Hands the exception that is being handled to the pipe of this thread. False: there is none.
bool Node::KeepLostMessage()
{
    if (MessagePool* const messagePool = GetCurrentPool()) messagePool->KeepException();
    return MessagePipe::GetForCurrentThread() != nullptr;
}

void Node::NotifyDirect(const Message& inMessage)
{
    if (mRoot) NotifyDirectUsingNode(this, inMessage);
    // Out of the tree there is no listener, but the parents may come back with what they keep.
    else if (HasParent())
        ChangeModel(
            {}, [&] { Notify(inMessage); }, Delivery::kAtOnce);
}
void Node::NotifyDirectWithoutLock(const Message& inMessage) { NotifyDirectUsingNodeUnlocked(this, inMessage); }

void Node::AcceptPooledMessage(MessagePipe* inMessagePipe, MessagePtr inMessage)
{
    PoolMessage(inMessagePipe, std::move(inMessage));
    SetMessagePending(*static_cast<MessagePool*>(inMessagePipe), nullptr);
}

// Merges the message with the one of its group that this node has already. The result goes to the end: its place is
// that of the latest change.
void Node::PoolMessage(MessagePipe* inMessagePipe, MessagePtr inMessage)
{
    QELCORE_REQUIRE(inMessagePipe != NULL);
    QELCORE_REQUIRE(inMessage != NULL);
    auto& messages = static_cast<MessagePool*>(inMessagePipe)->GetMessageState(this).mMessages;
    const auto find = [&](UInt32 inMessageID) {
        return std::find_if(messages.begin(), messages.end(),
                            [&](const MessagePtr& inPooled) { return inPooled->GetMessageID() == inMessageID; });
    };
    if (const MessagePoolerBase* const pooler = MessagePoolerDatabase::FindPooler(inMessage->GetMessageID())) {
        std::vector<UInt32> messageIDs;
        pooler->GetMessageIDs(messageIDs);
        auto pooled = messages.end();
        for (auto id = messageIDs.begin(); id != messageIDs.end() && pooled == messages.end(); ++id) pooled = find(*id);
        if (pooled == messages.end()) inMessage = pooler->PoolFirstMessage(inMessage);
        else {
            inMessage = pooler->PoolMessages(*pooled, inMessage);
            messages.erase(pooled);
        }
        QELCORE_ASSERT(inMessage != NULL);
        if (!inMessage) return;
    }
    const bool success = find(inMessage->GetMessageID()) == messages.end();
    QELCORE_ASSERT(success);
    if (success) messages.push_back(std::move(inMessage));
}

void Node::SetMessagePending(MessagePool& ioMessagePool, Node* inChild)
{
    auto& messageState = ioMessagePool.GetMessageState(this);
    if (inChild) messageState.mPendingChildren.push_back(inChild);
    if (std::exchange(messageState.mMessagePending, true)) return;
    const Ulvo::CriticalSectionLock lock(sTreeLock);
    for (Node* const parent : mParents)
        if (!parent->mIsGoing) parent->SetMessagePending(ioMessagePool, this);
}

void Node::ProcessMessagesFromRoot(MessagePipe* inMessagePipe, bool inQuiet)
{
    if (INodePrivate* const root = GetRootNode()) root->ProcessPendingMessages(inMessagePipe, inQuiet);
}

// Delivers what is pending below this node, then its own. False: something below is being delivered further up the
// stack, which comes back here.
bool Node::ProcessPendingMessages(MessagePipe* inMessagePipe, bool inQuiet)
{
    auto* const messageState = static_cast<MessagePool*>(inMessagePipe)->FindMessageState(this);
    if (!messageState || !messageState->mMessagePending) return true;
    if (messageState->mProcessingChildren) return false;
    messageState->mProcessingChildren = true;
    bool isReady = true;
    for (std::size_t child = 0; child < messageState->mPendingChildren.size(); ++child) // more may come meanwhile
        isReady &= messageState->mPendingChildren[child]->ProcessPendingMessages(inMessagePipe, inQuiet);
    if (isReady) ProcessMessages(*static_cast<MessagePool*>(inMessagePipe), inQuiet);
    messageState->mProcessingChildren = false;
    return isReady;
}

void Node::ProcessMessages(MessagePool& ioMessagePool, bool inQuiet)
{
    auto& messageState = ioMessagePool.GetMessageState(this);
    messageState.mProcessingMessages = true;
    for (const MessagePtr& message : messageState.mMessages) {
        if (const MessagePoolerBase* const pooler = MessagePoolerDatabase::FindPooler(message->GetMessageID()))
            pooler->FinishMessage(*message);
        DeliverMessage(ioMessagePool, *message, inQuiet);
    }
    messageState.mMessages.clear();
    messageState.mPendingChildren.clear();
    messageState.mProcessingMessages = messageState.mMessagePending = false;
    // The walk from the root doesn't meet every parent.
    for (const NodeRef& parent : GetParents()) parent->ProcessPendingMessages(&ioMessagePool, inQuiet);
}

void Node::DeliverMessage(MessagePool& ioMessagePool, const Message& inMessage, bool inQuiet)
{
    for (const NodeRef& parent : GetParents()) {
        try {
            parent->OnChildMessage(inMessage);
        } catch (...) { // the others still have to hear it
            ioMessagePool.KeepException();
        }
    }
    if (!inQuiet) PostMessageToUIThread(inMessage);
}

void NodeWithNoChildren::RegisterChild(const INodePrivateRef& inChild, bool inNoPendingPropagation)
{
    QELCORE_ASSERT(false, "A node of this kind has no children.");
}
void NodeWithNoChildren::UnregisterChild(const INodePrivateRef& inChild)
{
    QELCORE_ASSERT(false, "A node of this kind has no children.");
}

}
