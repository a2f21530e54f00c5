#pragma once
#include <CV/Core/SerializationErrors.h>
#include <utility>

namespace CV {
/// Gives a variable another value until the end of the scope.
template <class T> class ScopedValue {
public:
    ScopedValue(T& ioVariable, T inValue)
        : mVariable(ioVariable), mBefore(std::exchange(ioVariable, std::move(inValue)))
    {
    }
    ~ScopedValue() { mVariable = std::move(mBefore); }
    ScopedValue(const ScopedValue&) = delete;

private:
    T& mVariable;
    T mBefore;
};

struct exObjectsTooDeep : exIllegalData {
    exObjectsTooDeep() : exIllegalData(u"The objects of this document nest too deeply.") {}
};

// Objects that hold one another go one inside the other as well, when the last reference to the first one does.
inline constexpr UInt32 kLongestChain = 3000;
inline void AddToChain(UInt32& ioLength, UInt32 inRest) // inRest: that of the object held
{
    if (inRest + 1 > ioLength) ioLength = inRest + 1;
    if (ioLength > kLongestChain) throw exObjectsTooDeep();
}

// One object that is written or read in the middle of another. A damaged document may nest them without end, a real one
// has about thirty levels.
class StackLimit {
public:
    explicit StackLimit(const char*& ioOutermost) : mOutermost(ioOutermost, ioOutermost ? ioOutermost : GetHere())
    {
        if (ioOutermost - GetHere() > (4 << 20)) throw exObjectsTooDeep();
    }

private:
    static const char* GetHere() { return static_cast<const char*>(__builtin_frame_address(0)); }
    ScopedValue<const char*> mOutermost;
};
}
