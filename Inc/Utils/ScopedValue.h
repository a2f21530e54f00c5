#pragma once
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
}
