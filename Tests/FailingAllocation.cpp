#include "qelcore/FailingAllocation.h"
#include <dlfcn.h>
#include <new>

// Each test program has it. Memory comes from the operator that it hides, which the sanitizers watch.
void* operator new(std::size_t inSize)
{
    static const auto sAllocate = reinterpret_cast<void* (*)(std::size_t)>(dlsym(RTLD_NEXT, "_Znwm"));
    if (FailingAllocation::FailsNow()) throw std::bad_alloc();
    return sAllocate(inSize);
}
