#pragma once
#include <cstddef>
#include <cstdint>

namespace CV {

/// Has the processor fetch memory that is needed soon, all at once instead of line by line. Nothing is read: any
/// address and size will do.
inline void Prefetch(const void* inStart, std::size_t inSize)
{
    constexpr std::size_t kCacheLine = 64;
    const auto start = reinterpret_cast<std::uintptr_t>(inStart);
    for (std::uintptr_t line = start / kCacheLine * kCacheLine; line < start + inSize; line += kCacheLine)
        __builtin_prefetch(reinterpret_cast<const void*>(line));
}
}
