#pragma once
#include <array>
#include <cstddef>
#include <mutex>

namespace Ulvo {
// Small blocks, cut from huge pages. A page is divided into slabs, and a slab holds blocks of one size. An empty slab serves any size, and empty pages
// go back to the system, all but one. Any thread.
class BlockPool {
public:
    static constexpr std::size_t kLargestBlock = 2048;
    constexpr BlockPool() = default;    // and no destructor: blocks may come back until the process ends
    void* Allocate(std::size_t inSize); // up to kLargestBlock; throws std::bad_alloc
    void Dispose(void* inBlock) noexcept;
    std::size_t GetUsedSize() const;     // of the blocks that are out
    std::size_t GetReservedSize() const; // of its pages
private:
    struct Slab;
    struct Page;
    struct Slabs {
        void Add(Slab& ioSlab);
        void Remove(Slab& ioSlab);
        Slab* mFirst = nullptr;
    };
    static constexpr std::size_t kStep = alignof(std::max_align_t); // from one size to the next
    Slab& OpenSlab(std::size_t inBlockSize);
    void CloseSlab(Slab& ioSlab);

    mutable std::mutex mLock;
    std::array<Slabs, kLargestBlock / kStep + 1> mOpenSlabs{}; // by size: in use, and with room
    Slabs mEmptySlabs;
    Page* mEmptyPage = nullptr; // its slabs are among those
    std::size_t mUsedSize = 0, mPageCount = 0;
};
}
