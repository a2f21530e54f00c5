#pragma once
#include <Core/Node.h>
#include <Utils/WholeStep.h>

namespace CV {

/// Has two owners exchange a child. One lets go first: a child that both had for a moment might need memory, which a
/// roll-back may not find.
template <class T> void ExchangeChildren(ChildRef<T>& ioOne, ChildRef<T>& ioOther)
{
    const InterfaceRef<T> one = ioOne, other = ioOther;
    ioOther = InterfaceRef<T>();
    const OnFailure putOtherBack([&] { ioOther = other; });
    ioOne = other;
    const OnFailure putOneBack([&] { ioOne = one; });
    ioOther = one;
}

}
