#pragma once
#include <array>
#include <cstddef>
#include <mutex>

namespace Ulvo {

/// Small blocks, cut from huge pages. A page is divided into slabs, and a slab holds blocks of one size. An empty slab
/// serves any size, and empty pages go back to the system, all but one. Any thread may call it.
class BlockPool {
public:
    static constexpr std::size_t kLargestBlock = 2048;

    /// It has no destructor, since blocks may come back until the process ends.
    constexpr BlockPool() = default;

    /// inSize is at most kLargestBlock. Throws std::bad_alloc.
    void* Allocate(std::size_t inSize);

    void Dispose(void* inBlock) noexcept;

    /// The bytes of the blocks that are handed out.
    std::size_t GetUsedSize() const;

    /// The bytes of its pages.
    std::size_t GetReservedSize() const;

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
    Page* mEmptyPage = nullptr; // its slabs are among mEmptySlabs
    std::size_t mUsedSize = 0, mPageCount = 0;
};
}
