#pragma once
#include <CV/Core/SerializationErrors.h>
#include <Utils/ScopedValue.h>
#include <cstddef>

// A damaged document may nest objects without end, where a real one has about thirty levels. These keep it from
// overflowing the stack.
namespace CV {

struct exObjectsTooDeep : exIllegalData {
    exObjectsTooDeep() : exIllegalData(u"The objects of this document nest too deeply.") {}
};

/// How many objects may hold one another in a row. Each is released in the destructor of the one before it.
inline constexpr UInt32 kLongestChain = 3000;

/// Counts a held object into the chain of its holder. inRest is the length of the held object's own chain.
inline void AddToChain(UInt32& ioLength, UInt32 inRest)
{
    if (inRest + 1 > ioLength) ioLength = inRest + 1;
    if (ioLength > kLongestChain) throw exObjectsTooDeep();
}

/// Guards one level of a recursion, and throws exObjectsTooDeep when all levels together take too much of the stack.
class StackLimit {
public:
    /// All levels share ioOutermost, which starts as null.
    explicit StackLimit(const char*& ioOutermost) : mOutermost(ioOutermost, ioOutermost ? ioOutermost : GetHere())
    {
        if (ioOutermost - GetHere() > kMostBytes) throw exObjectsTooDeep();
    }

private:
    static constexpr std::ptrdiff_t kMostBytes = 4 << 20;
    static const char* GetHere() { return static_cast<const char*>(__builtin_frame_address(0)); }
    ScopedValue<const char*> mOutermost;
};

}
