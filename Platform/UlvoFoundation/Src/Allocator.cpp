/*
 * Sends a request by its size to one of three places: up to 2048 bytes to the pool, from a whole
 * huge page upwards to a mapping of its own, and what lies between to the ordinary heap, which a
 * sanitized build uses for everything. No block notes where it came from; Dispose works it out
 * again from the size.
 */
#include "HugePages.h"
#include <UlvoFoundation/Allocator.h>
#include <UlvoFoundation/BlockPool.h>
#include <atomic>
#include <memory>

namespace Ulvo {

#ifdef ULVO_SANITIZED
static constexpr bool kIsSanitized = true;
#else
static constexpr bool kIsSanitized = false;
#endif

// Initialized at compile time, so that constructors of other static objects can already allocate.
static constinit BlockPool sPool;
static constinit std::atomic<std::size_t> sMappedSize{0};

// A huge page is there as a whole from its first byte on, so what is smaller gets none for itself.
static bool IsForTheHeap(std::size_t inSize)
{
    return kIsSanitized || (inSize > BlockPool::kLargestBlock && inSize < HugePages::kSize);
}

void* Allocator::Allocate(std::size_t inSize)
{
    if (IsForTheHeap(inSize)) return std::allocator<std::byte>().allocate(inSize);
    if (inSize <= BlockPool::kLargestBlock) return sPool.Allocate(inSize);
    void* const memory = HugePages::Map(inSize);
    sMappedSize += inSize;
    return memory;
}

void Allocator::Dispose(void* inMemory, std::size_t inSize) noexcept
{
    if (!inMemory) return;
    if (IsForTheHeap(inSize)) return std::allocator<std::byte>().deallocate(static_cast<std::byte*>(inMemory), inSize);
    if (inSize <= BlockPool::kLargestBlock) return sPool.Dispose(inMemory);
    HugePages::Unmap(inMemory, inSize);
    sMappedSize -= inSize;
}

std::size_t Allocator::GetUsedSize() { return sPool.GetUsedSize() + sMappedSize; }

}
