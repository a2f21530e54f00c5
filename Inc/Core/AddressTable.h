#pragma once
#include <CV/Core/Types.h>
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace CV {
class AddressTable {                                 // numbers addresses from 1, in the order in which they come
public:
    UInt32 Find(const void* inAddress) const { return mSlots.empty() ? 0 : mSlots[FindSlot(inAddress)]; }        // 0: it is not here
    bool Add(const void* inAddress)                  // false: it was here before
    {
        if (mSlots.size() <= 2 * mAddresses.size()) Grow();
        UInt32& slot = mSlots[FindSlot(inAddress)];
        if (slot != 0) return false;
        mAddresses.push_back(inAddress);
        slot = static_cast<UInt32>(mAddresses.size());
        return true;
    }
    std::size_t GetCount() const { return mAddresses.size(); }
private:
    std::size_t FindSlot(const void* inAddress) const                    // its own, or the free one for it
    {
        std::size_t slot = reinterpret_cast<std::uintptr_t>(inAddress) * 0x9E3779B97F4A7C15u >> 32 & (mSlots.size() - 1);
        while (mSlots[slot] != 0 && mAddresses[mSlots[slot] - 1] != inAddress) slot = (slot + 1) & (mSlots.size() - 1);
        return slot;
    }
    void Grow()
    {
        mSlots.assign(std::max<std::size_t>(16, 4 * mSlots.size()), 0);
        for (UInt32 number = 0; number < mAddresses.size();) {
            std::size_t slot = FindSlot(mAddresses[number]);
            mSlots[slot] = ++number;
        }
    }
    std::vector<const void*> mAddresses;
    std::vector<UInt32> mSlots;                      // their numbers, small enough to stay near the processor. Open addressing, at most half full
};
}
