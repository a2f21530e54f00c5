#pragma once
#include <algorithm>
#include <cstddef>
#include <exception>
#include <utility>

/// A step of an edit happens wholly or not at all, also when memory runs out. The executor takes back the steps
/// before the one that threw; that one must itself have changed nothing. So both its Do and its Undo
///  1. prepare: copy values, make room (ReserveMore), register children, with an OnFailure for what is done already;
///  2. change, by what can't throw: moves, swaps, erasing, filling room, Node::UnregisterChild;
///  3. tell: while an edit runs, Node::Notify does not throw. Node::NotifyWith is for a message that holds a list.
/// Taking apart allocates nothing and keeps its room, so that putting the same back allocates nothing either.
/// Node::RegisterChild, Node::ReplaceChild and ChildRef::Set are whole in themselves.
namespace CV {

/// Calls a function if an exception ends the scope. The function must not throw.
template <class TakeBack> class OnFailure {
public:
    explicit OnFailure(TakeBack inTakeBack) : mTakeBack(std::move(inTakeBack)) {}
    OnFailure(const OnFailure&) = delete;
    ~OnFailure()
    {
        if (std::uncaught_exceptions() > mExceptionsBefore) mTakeBack();
    }

private:
    TakeBack mTakeBack;
    const int mExceptionsBefore = std::uncaught_exceptions();
};

/// Makes room for more elements. Unlike reserve it grows by doubling, so that a call for each element stays linear.
template <class Vector> void ReserveMore(Vector& ioVector, std::size_t inCount = 1)
{
    const std::size_t size = ioVector.size() + inCount;
    if (size > ioVector.capacity()) ioVector.reserve(std::max(size, 2 * ioVector.capacity()));
}

}
