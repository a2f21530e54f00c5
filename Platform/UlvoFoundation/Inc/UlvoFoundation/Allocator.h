#pragma once
#include <cstddef>
#include <new>
#include <vector>

namespace Ulvo {

/// Memory in huge pages, for the objects that a project has by the hundred thousand and for its large tables: ordinary
/// pages would each cost a fault. Any thread may call it. Builds with a sanitizer use the ordinary heap, which that
/// watches.
class Allocator {
public:
    /// Memory aligned as by new. Throws std::bad_alloc.
    static void* Allocate(std::size_t inSize);

    /// inSize must be the size that was asked for.
    static void Dispose(void* inMemory, std::size_t inSize) noexcept;

    /// The bytes in use that the ordinary heap does not know of.
    static std::size_t GetUsedSize();
};

/// A base for classes whose objects come from the Allocator.
class Allocated {
public:
    static void* operator new(std::size_t inSize) { return Allocator::Allocate(inSize); }
    static void operator delete(void* inMemory, std::size_t inSize) noexcept { Allocator::Dispose(inMemory, inSize); }
    static void* operator new(std::size_t inSize, std::align_val_t inAlignment)
    {
        return ::operator new(inSize, inAlignment);
    }
    static void operator delete(void* inMemory, std::align_val_t inAlignment) noexcept
    {
        ::operator delete(inMemory, inAlignment);
    }
};

/// The Allocator for standard containers and shared values.
template <class T> struct StdAllocator {
    using value_type = T;
    StdAllocator() noexcept = default;
    template <class U> StdAllocator(const StdAllocator<U>&) noexcept {}
    T* allocate(std::size_t inCount)
    {
        static_assert(alignof(T) <= alignof(std::max_align_t));
        return static_cast<T*>(Allocator::Allocate(inCount * sizeof(T)));
    }
    void deallocate(T* inMemory, std::size_t inCount) noexcept { Allocator::Dispose(inMemory, inCount * sizeof(T)); }
    friend bool operator==(StdAllocator, StdAllocator) noexcept { return true; }
};
template <class T> using AllocatedVector = std::vector<T, StdAllocator<T>>;
}
