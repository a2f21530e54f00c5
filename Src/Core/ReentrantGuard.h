#pragma once
#include <CV/Core/IExecutor.h>
#include <atomic>

namespace CV {

/// Sets a flag for its scope. A flag that is set already is refused.
class ReentrantGuard {
public:
    explicit ReentrantGuard(std::atomic<bool>& ioFlag) : mFlag(ioFlag)
    {
        if (!ioFlag.exchange(true)) return;
        QELCORE_ASSERT(false, "Illegal reentrancy detected.");
        throw exIllegalReentrancy();
    }
    ~ReentrantGuard() { mFlag = false; }
    ReentrantGuard(const ReentrantGuard&) = delete;

private:
    std::atomic<bool>& mFlag;
};

}
