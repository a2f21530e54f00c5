#pragma once
#include <cstdint>

namespace CV {

/// Another one in each process, so that no document is one of keys that all collide.
inline std::uint64_t GetHashSeed()
{
    static constexpr char kSomewhere = 0;
    return reinterpret_cast<std::uintptr_t>(&kSomewhere);
}
}
