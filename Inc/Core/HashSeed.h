#pragma once
#include <cstdint>

namespace CV {
inline std::uint64_t GetHashSeed() // another one in each process, so that no document is one of keys that all collide
{
    static constexpr char kSomewhere = 0;
    return reinterpret_cast<std::uintptr_t>(&kSomewhere);
}
}
