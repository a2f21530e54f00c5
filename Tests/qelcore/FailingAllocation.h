#pragma once
#include <cstddef>

enum class Shortage {
    kOnce,   // one allocation fails
    kLasting // so do all after it, those of the roll-back too
};

/// While it exists, this thread's allocation with the given number fails. The first one has the number 0.
class FailingAllocation {
public:
    explicit FailingAllocation(std::size_t inNumber, Shortage inShortage = Shortage::kOnce)
        : mNumber(inNumber), mShortage(inShortage)
    {
        sCurrent = this;
    }
    FailingAllocation(const FailingAllocation&) = delete;
    ~FailingAllocation() { sCurrent = nullptr; }
    bool HasFailed() const { return mCount > mNumber; }

    static bool FailsNow()
    {
        if (!sCurrent) return false;
        const std::size_t number = sCurrent->mCount++;
        return number == sCurrent->mNumber || (number > sCurrent->mNumber && sCurrent->mShortage == Shortage::kLasting);
    }

private:
    static inline thread_local FailingAllocation* sCurrent = nullptr;
    const std::size_t mNumber;
    const Shortage mShortage;
    std::size_t mCount = 0;
};
