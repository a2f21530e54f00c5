#pragma once
#include <Core/HashSeed.h>
#include <UlvoFoundation/Allocator.h>
#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <utility>

namespace CV {

/// A hash map in one piece of memory, for registers of very many small entries: finding one is a single access to
/// memory. The key Key() marks free places and can't be added. Values move whenever one is added or removed.
template <class Key, class Value> class FlatMap {
public:
    std::size_t GetCount() const { return mCount; }
    const Value* Find(const Key& inKey) const // null: none
    {
        if (mCount == 0) return nullptr;
        const Slot& slot = mSlots[FindPlace(inKey)];
        return slot.IsFree() ? nullptr : &slot.mValue;
    }
    Value* Find(const Key& inKey) { return const_cast<Value*>(std::as_const(*this).Find(inKey)); }

    /// Answers the value under the key, and whether it is new. One that was there before stays.
    std::pair<Value&, bool> Add(const Key& inKey, Value inValue = {})
    {
        if (4 * mCount >= 3 * mSlots.size()) Grow();
        Slot& slot = mSlots[FindPlace(inKey)];
        if (!slot.IsFree()) return {slot.mValue, false};
        slot = {inKey, std::move(inValue)};
        ++mCount;
        return {slot.mValue, true};
    }
    void Remove(const Key& inKey)
    {
        if (mCount == 0) return;
        std::size_t gap = FindPlace(inKey);
        if (mSlots[gap].IsFree()) return;
        for (std::size_t place = Wrap(gap + 1); !mSlots[place].IsFree();
             place = Wrap(place + 1)) { // a search must not end at the gap
            if (Wrap(place - GetHome(mSlots[place].mKey)) >= Wrap(place - gap))
                mSlots[std::exchange(gap, place)] = std::move(mSlots[place]);
        }
        mSlots[gap] = {};
        --mCount;
    }
    void Prefetch(const Key& inKey) const // it will be looked for soon
    {
        if (mCount != 0) __builtin_prefetch(&mSlots[GetHome(inKey)]);
    }

private:
    struct Slot {
        bool IsFree() const { return mKey == Key(); }
        Key mKey{};
        Value mValue{};
    };
    std::size_t Wrap(std::size_t inPlace) const { return inPlace & (mSlots.size() - 1); }

    /// By the upper bits, so that growing goes through both tables from one end to the other.
    std::size_t GetHome(const Key& inKey) const
    {
        constexpr std::uint64_t kOdd = 0x9E3779B97F4A7C15;
        const std::uint64_t hash = (std::hash<Key>()(inKey) + GetHashSeed()) * kOdd;
        return (hash ^ hash >> 32) * kOdd >> (64 - std::countr_zero(mSlots.size()));
    }
    std::size_t FindPlace(const Key& inKey) const // its own, or the free one for it
    {
        std::size_t place = GetHome(inKey);
        while (!mSlots[place].IsFree() && mSlots[place].mKey != inKey) place = Wrap(place + 1);
        return place;
    }
    void Grow()
    {
        Ulvo::AllocatedVector<Slot> slots(std::max<std::size_t>(16, 2 * mSlots.size()));
        slots.swap(mSlots);
        for (Slot& slot : slots)
            if (!slot.IsFree()) mSlots[FindPlace(slot.mKey)] = std::move(slot);
    }
    Ulvo::AllocatedVector<Slot> mSlots;
    std::size_t mCount = 0;
};
}
