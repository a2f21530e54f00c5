/*
 * Runs actions at once and answers each question about history as if there were none. Execute
 * leads to ExecuteWithoutUndo, so both ways of running an action share one path.
 */
#pragma once
#include <CV/Core/IExecutor.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>
#include <atomic>

namespace CV {
/// The executor of nodes without a root. It keeps no history and sends no messages.
class SimpleExecutor : public IExecutor, public Ulvo::SingletonSupport<SimpleExecutor> {
    ULVO_SINGLETON(SimpleExecutor, IExecutor)
public:
    Result Execute(const IActionRef& inAction, const UlvoUnknownRef& inUndoInfo) override
    {
        // The undo info is dropped here, since there is no stack that could keep it.
        return ExecuteWithoutUndo(inAction, /*inNotify=*/false, /*inQuiet=*/false);
    }
    Result ExecuteWithoutUndo(const IActionRef& inAction, bool inNotify, bool inQuiet) override;
    bool CanUndo() override { return false; }
    UInt32 GetUndoableActionCount() override { return 0; }
    void Undo(UInt32 inCount) override {}
    bool CanRedo() override { return false; }
    UInt32 GetRedoableActionCount() override { return 0; }
    void Redo(UInt32 inCount) override {}
    void Clear() override {}
    void ClearRedoableActions() override {}
    // This reference and the data lock are empty, so test them before use.
    IUndoStackRef GetUndoStack() override { return {}; }
    IDataLockRef GetDataLock() override { return {}; }
    // Constant, so comparing two indices never shows a change.
    UInt32 GetChangeIndex() override { return 1; }
    ImmutableString GetStationID() override { return {}; }

private:
    ~SimpleExecutor() override;
    std::atomic<bool> mBusy{false};
};
}
