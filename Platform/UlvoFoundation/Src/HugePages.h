#pragma once
#include <cstddef>

namespace Ulvo::HugePages {
inline constexpr std::size_t kSize = 2 << 20;
// Begins at a multiple of kSize; throws std::bad_alloc. A system without them gives ordinary ones.
void* Map(std::size_t inSize);
void Unmap(void* inMemory, std::size_t inSize) noexcept;
}
