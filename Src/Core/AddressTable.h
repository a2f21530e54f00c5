#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Allocator.h>
#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace CV {

/// Numbers addresses from 1, in the order in which they come. Objects are mostly met in the order in which they were
/// made, so neighbours in memory are neighbours here too: a table that scatters them waits for memory at each one.
class AddressTable {
public:
    UInt32 Find(const void* inAddress) const // 0: it is not here
    {
        UInt32 number = mLast.empty() ? 0 : mLast[GetList(inAddress)];
        while (number != 0 && mAddresses[number - 1] != inAddress) number = mPrevious[number - 1];
        return number;
    }
    bool Add(const void* inAddress) // false: it was here before
    {
        if (Find(inAddress) != 0) return false;
        if (mAddresses.size() == mLast.size()) Grow();
        mAddresses.push_back(inAddress);
        Link(mAddresses.size());
        return true;
    }
    std::size_t GetCount() const { return mAddresses.size(); }

private:
    std::size_t GetList(const void* inAddress) const // one for every 256 bytes; each megabyte begins somewhere else
    {
        const auto address = reinterpret_cast<std::uintptr_t>(inAddress);
        return ((address >> 8) + (address >> 20) * 0x9E3779B1u) & (mLast.size() - 1);
    }
    void Link(std::size_t inNumber)
    {
        UInt32& last = mLast[GetList(mAddresses[inNumber - 1])];
        mPrevious[inNumber - 1] = last;
        last = static_cast<UInt32>(inNumber);
    }
    void Grow()
    {
        const std::size_t size = std::max<std::size_t>(16, 2 * mLast.size());
        mPrevious.resize(size);
        mLast.assign(size, 0);
        for (std::size_t number = 1; number <= mAddresses.size(); ++number) Link(number);
    }
    Ulvo::AllocatedVector<const void*> mAddresses;

    /// The last number of each list; for each number the one before it in its list.
    Ulvo::AllocatedVector<UInt32> mLast, mPrevious;
};
}
