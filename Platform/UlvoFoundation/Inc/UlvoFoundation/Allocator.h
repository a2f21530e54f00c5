#pragma once
#include <cstddef>
#include <new>
#include <vector>

namespace Ulvo {
// Memory in huge pages, for what a project has by the hundred thousand, and for its large tables: each ordinary page would be a fault of its own.
// Any thread. Builds with a sanitizer take it from the ordinary heap, which that watches.
class Allocator {
public:
    static void* Allocate(std::size_t inSize);                        // aligned as by new; throws std::bad_alloc
    static void Dispose(void* inMemory, std::size_t inSize) noexcept; // with the size that was asked for
    static std::size_t GetUsedSize();                                 // of all that the ordinary heap does not know of
};

class Allocated { // a base for classes whose objects lie there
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

template <class T> struct StdAllocator { // the same for containers and shared values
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
