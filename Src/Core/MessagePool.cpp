/*
 * Collects the messages that nodes post on a thread and delivers them later in rounds. While a
 * pipe exists it is its thread's current one. BroadcastMessages repeats PassOnMessages until
 * listeners post nothing more; each round sorts the messages into states per node, then lets every
 * root concerned deliver them. An exception on the way doesn't stop the rest: the first is kept
 * and thrown at the end.
 */
#include <Core/MessagePool.h>
#include <Core/Node.h>
#include <Core/UnannouncedSound.h>
#include <algorithm>
#include <atomic>
#include <new>
#include <qelcore/Debug.h>
#include <string>
#include <utility>

namespace CV {

static thread_local MessagePipe* sCurrentPipe = nullptr;
static std::atomic<UInt32> sLossCount{0};
static constexpr const char* kTraceCategory = "CV.MessagePool";

MessagePipe* MessagePipe::GetForCurrentThread() { return sCurrentPipe; }
// Pipes nest like a stack, so they must be destroyed in reverse order and on the thread that made
// them.
MessagePipe::MessagePipe() : mPrevious(std::exchange(sCurrentPipe, this)) {}
MessagePipe::~MessagePipe() { sCurrentPipe = mPrevious; }

MessagePool::MessagePool(bool inQuiet) : mQuiet(inQuiet) {}

// Messages not yet broadcast still reach the parents, but quietly, and a kept exception is not
// thrown from here.
MessagePool::~MessagePool()
{
    while (!mMessages.empty()) PassOnMessages(/*inQuiet=*/true);
}

MessagePool::MessageState* MessagePool::FindMessageState(INodePrivate* inNode)
{
    const auto found = mMessageStates.find(inNode);
    return found == mMessageStates.end() ? nullptr : &found->second;
}

MessagePool::MessageState& MessagePool::GetMessageState(INodePrivate* inNode)
{
    MessageState& messageState = mMessageStates[inNode];
    if (!messageState.mNode) messageState.mNode = inNode;
    return messageState;
}

void MessagePool::PostMessage(const INodePrivateRef& inNode, const Message& inMessage)
{
    QELCORE_REQUIRE(inNode != NULL);
    try {
        mMessages.push_back({inNode, inMessage.Clone()});
        // RequireAllMessages throws for it later: the step that sends it has made its change already.
    } catch (const std::bad_alloc&) {
        KeepException();
    }
    if (qelcore::debug::TraceEnabled(kTraceCategory, 9))
        qelcore::debug::TraceLine(kTraceCategory, 9, "Message pool size: " + std::to_string(mMessages.size()));
}

void MessagePool::BroadcastMessages()
{
    while (!mMessages.empty()) PassOnMessages(mQuiet);
    // Cleared before it is thrown, so the next broadcast starts without it.
    if (mException) std::rethrow_exception(std::exchange(mException, nullptr));
}

void MessagePool::RequireAllMessages()
{
    if (!sCurrentPipe || !sCurrentPipe->IsPooling()) return;
    // Leaves the exception in place, unlike BroadcastMessages, which will still throw it.
    if (const std::exception_ptr exception = static_cast<MessagePool*>(sCurrentPipe)->mException)
        std::rethrow_exception(exception);
}

void MessagePool::KeepException()
{
    // Later exceptions only add to the count.
    if (!mException) mException = std::current_exception();
    ++sLossCount;
    NoteUnannouncedSound();
}

UInt32 MessagePool::GetLossCount() { return sLossCount; }

static bool IsOutOfMemory(const std::exception_ptr& inException)
{
    try {
        if (inException) std::rethrow_exception(inException);
    } catch (const std::bad_alloc&) {
        return true;
    } catch (...) {
    }
    return false;
}

void MessagePool::PassOnMessages(bool inQuiet)
{
    const auto attempt = [this](const auto& inStep) {
        try {
            inStep();
        } catch (...) { // the others still have to go out
            KeepException();
        }
    };
    attempt([&] {
        if (qelcore::debug::TraceEnabled(kTraceCategory, 9))
            qelcore::debug::TraceLine(kTraceCategory, 9,
                                      "Broadcast received. Current pool size: " + std::to_string(mMessages.size()));
    });
    // Taken out first: what listeners post during delivery goes into the emptied list and waits
    // for the next round.
    const std::vector<PostedMessage> messages = std::exchange(mMessages, {});
    const auto passOn = [&] {
        std::vector<INodePrivateRef> roots, withoutRoot;
        for (const auto& [node, message] : messages) {
            attempt([&] { node->AcceptPooledMessage(this, message); });
            attempt([&] {
                INodePrivateRef root = static_cast<Node*>(node.Get())->HoldRoot();
                const auto isRoot = [&](const INodePrivateRef& inOther) { return inOther.Get() == root.Get(); };
                // Ten messages below one root lead to a single walk from it.
                if (!root) withoutRoot.push_back(node);
                else if (std::ranges::none_of(roots, isRoot)) roots.push_back(std::move(root));
            });
        }
        for (const INodePrivateRef& root : roots) attempt([&] { root->ProcessMessagesFromRoot(this, inQuiet); });
        for (const INodePrivateRef& node : withoutRoot)
            attempt([&] { node->ProcessPendingMessages(this, /*inQuiet=*/true); });
        const auto delivered = std::exchange(mMessageStates, {}); // what goes with it finds an empty table
    };
    // An exception from before this round, such as a message lost in PostMessage, can't be mended
    // by delivering again and must not be cleared below.
    const bool wasWhole = !mException;
    passOn();
    if (!wasWhole || !IsOutOfMemory(mException)) return;
    mException = nullptr; // there may be memory again, and to hear of a change twice does no harm
    // Should this fail too, the new exception is kept and no third attempt follows.
    passOn();
}

}
