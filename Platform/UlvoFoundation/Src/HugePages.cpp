#include "HugePages.h"
#include <cstdint>
#include <limits>
#include <new>
#include <sys/mman.h>

namespace Ulvo::HugePages {

static std::size_t RoundUp(std::size_t inSize) { return (inSize + kSize - 1) & ~(kSize - 1); }

void* Map(std::size_t inSize)
{
    if (inSize > std::numeric_limits<std::size_t>::max() - 2 * kSize) throw std::bad_alloc();
    const std::size_t size = RoundUp(inSize);
    void* const mapped = mmap(nullptr, size + kSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED) throw std::bad_alloc();

    // Of the aligned places the last one: the system hands out addresses downwards, so it joins the mapping before, and
    // the two count as one.
    const std::size_t behind = reinterpret_cast<std::uintptr_t>(mapped) % kSize;
    char* const memory = static_cast<char*>(mapped) + kSize - behind;
    munmap(mapped, kSize - behind);
    if (behind != 0) munmap(memory + size, behind);
    madvise(memory, size, MADV_HUGEPAGE);
    return memory;
}

void Unmap(void* inMemory, std::size_t inSize) noexcept { munmap(inMemory, RoundUp(inSize)); }

}
