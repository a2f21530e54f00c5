/*
 * Cuts huge pages into slabs of 64 KiB and those into blocks of one size. A slab in use with room
 * is in the open list for its size, a full one in no list, and an unused one among the empty
 * slabs. The public methods take mLock; OpenSlab and CloseSlab rely on it being held.
 */
#include "HugePages.h"
#include <UlvoFoundation/BlockPool.h>
#include <algorithm>
#include <cstdint>
#include <new>
#include <utility>

namespace Ulvo {

static constexpr std::size_t kSlabSize = 64 << 10;

struct BlockPool::Slab {
    struct FreeBlock {
        FreeBlock* mNext;
    };
    Slab *mPrevious, *mNext;
    FreeBlock* mFree; // those that came back
    char* mFresh;     // from here on none was ever out
    std::uint32_t mBlockSize, mCapacity, mUsed;
};

struct alignas(64) BlockPool::Page { // stands at its start, in the first slab
    static Page& Of(void* inAddress)
    {
        // Clearing the low bits finds the page only because mappings start at a multiple of the
        // huge page size.
        return *reinterpret_cast<Page*>(reinterpret_cast<std::uintptr_t>(inAddress) & ~(HugePages::kSize - 1));
    }
    char* GetStart() { return reinterpret_cast<char*>(this); }
    std::array<Slab, HugePages::kSize / kSlabSize> mSlabs;
    std::size_t mUsedSlabs;
};

void BlockPool::Slabs::Add(Slab& ioSlab)
{
    ioSlab.mPrevious = nullptr;
    ioSlab.mNext = std::exchange(mFirst, &ioSlab);
    if (ioSlab.mNext) ioSlab.mNext->mPrevious = &ioSlab;
}

void BlockPool::Slabs::Remove(Slab& ioSlab)
{
    (ioSlab.mPrevious ? ioSlab.mPrevious->mNext : mFirst) = ioSlab.mNext;
    if (ioSlab.mNext) ioSlab.mNext->mPrevious = ioSlab.mPrevious;
}

void* BlockPool::Allocate(std::size_t inSize)
{
    // With a step of 16, 20 bytes take 2 steps and get 32. Zero bytes count as one step and so get
    // a block too.
    const std::size_t steps = std::max<std::size_t>((inSize + kStep - 1) / kStep, 1);
    const std::lock_guard lock(mLock);
    Slabs& open = mOpenSlabs[steps];
    Slab& slab = open.mFirst ? *open.mFirst : OpenSlab(steps * kStep);
    // A full slab leaves the list, so the first one in it always has room.
    if (++slab.mUsed == slab.mCapacity) open.Remove(slab);
    mUsedSize += slab.mBlockSize;
    if (slab.mFree) return std::exchange(slab.mFree, slab.mFree->mNext);
    return std::exchange(slab.mFresh, slab.mFresh + slab.mBlockSize);
}

void BlockPool::Dispose(void* inBlock) noexcept
{
    Page& page = Page::Of(inBlock);
    Slab& slab = page.mSlabs[(static_cast<char*>(inBlock) - page.GetStart()) / kSlabSize];
    const std::lock_guard lock(mLock);
    slab.mFree = new (inBlock) Slab::FreeBlock{slab.mFree};
    mUsedSize -= slab.mBlockSize;
    // A slab that was full must be back in its list before CloseSlab, which takes it out of there.
    if (slab.mUsed-- == slab.mCapacity) mOpenSlabs[slab.mBlockSize / kStep].Add(slab);
    if (slab.mUsed == 0) CloseSlab(slab);
}

BlockPool::Slab& BlockPool::OpenSlab(std::size_t inBlockSize)
{
    if (!mEmptySlabs.mFirst) {
        for (Slab& slab : (new (HugePages::Map(HugePages::kSize)) Page{})->mSlabs) mEmptySlabs.Add(slab);
        ++mPageCount;
    }
    Slab& slab = *mEmptySlabs.mFirst;
    mEmptySlabs.Remove(slab);
    Page& page = Page::Of(&slab);
    ++page.mUsedSlabs;
    if (&page == mEmptyPage) mEmptyPage = nullptr;

    const std::size_t place = &slab - page.mSlabs.data();
    // The first slab gives up room to the Page itself. Blocks of 2048 bytes fit 32 times into any
    // other slab, but fewer times into that one.
    const std::size_t start = std::max(place * kSlabSize, sizeof(Page)), end = (place + 1) * kSlabSize;
    slab.mFree = nullptr;
    slab.mFresh = page.GetStart() + start;
    slab.mBlockSize = static_cast<std::uint32_t>(inBlockSize);
    slab.mCapacity = static_cast<std::uint32_t>((end - start) / inBlockSize);
    mOpenSlabs[inBlockSize / kStep].Add(slab);
    return slab;
}

void BlockPool::CloseSlab(Slab& ioSlab)
{
    mOpenSlabs[ioSlab.mBlockSize / kStep].Remove(ioSlab);
    mEmptySlabs.Add(ioSlab);
    Page& page = Page::Of(&ioSlab);
    if (--page.mUsedSlabs != 0) return;
    // One empty page is kept, so that taking and returning a single block does not map and unmap a
    // page each time.
    Page* const spare = std::exchange(mEmptyPage, &page);
    if (!spare) return;
    // The list runs through the slabs inside the page, so they must leave it before the memory
    // goes.
    for (Slab& slab : spare->mSlabs) mEmptySlabs.Remove(slab);
    HugePages::Unmap(spare, HugePages::kSize);
    --mPageCount;
}

std::size_t BlockPool::GetUsedSize() const
{
    const std::lock_guard lock(mLock);
    return mUsedSize;
}

std::size_t BlockPool::GetReservedSize() const
{
    const std::lock_guard lock(mLock);
    return mPageCount * HugePages::kSize;
}

}
