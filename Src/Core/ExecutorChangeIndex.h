#pragma once
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>
#include <atomic>

namespace CV {

// Numbers the states that an executor has brought the model to. Undo brings the former number back; no number is given
// out twice.
class ExecutorChangeIndex : public NodeWithNoChildren {
    ULVO_OBJECT(ExecutorChangeIndex, NodeWithNoChildren, ExecutorChangeIndex)
public:
    static constexpr Guid kInterfaceID{"0F6C6275-225E-4C62-98C7-2CA8701BE7BC"};
    ExecutorChangeIndex() : NodeWithNoChildren("ExecutorChangeIndex") {}
    UInt32 GetIndex() const { return mIndex; }
    /// Announces the index, also when it is the current one.
    void SetIndex(UInt32 inIndex);
    UInt32 TakeNextIndex() { return mNextIndex++; }

private:
    std::atomic<UInt32> mIndex{0};
    std::atomic<UInt32> mNextIndex{1};
};
using ExecutorChangeIndexRef = InterfaceRef<ExecutorChangeIndex>;

}
