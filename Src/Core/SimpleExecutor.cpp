/*
 * Runs an action at once and keeps no undo: it gets a fresh transaction and a message pool for the
 * run, and running out of memory becomes a result code.
 */
#include "ExecutorHandlers.h"
#include "ReentrantGuard.h"
#include <CV/Corvel/Corvel.h>
#include <Core/Executor.h>
#include <Core/MessagePool.h>
#include <Core/SimpleExecutor.h>
#include <new>

namespace CV {

Result ExecuteActionWithoutUndoOrNotification(const IActionRef& inAction)
{
    QELCORE_REQUIRE(inAction != NULL);
    try {
        const MessagePool pool; // nobody listens, but what the objects keep follows
        RunHandler(ExecuteHandler(inAction, Transaction::Create()));
    } catch (const std::bad_alloc&) {
        return Ulvo::kResult_OutOfMemory;
    }
    return kResult_Success;
}

SimpleExecutor::~SimpleExecutor() { QELCORE_ASSERT(!mBusy); }

Result SimpleExecutor::ExecuteWithoutUndo(const IActionRef& inAction, bool inNotify, bool inQuiet)
{
    QELCORE_REQUIRE(inAction != NULL);
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    // Set after the lock is held, so the flag refuses an action that starts another on this
    // executor.
    const ReentrantGuard guard(mBusy);
    return ExecuteActionWithoutUndoOrNotification(inAction);
}

}
