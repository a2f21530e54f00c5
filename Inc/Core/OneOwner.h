#pragma once
#include <CV/Core/StoredPart.h>
#include <Core/Node.h>
#include <Utils/ScopedValue.h>
#include <functional>

// A clip, a list of markers, an effect or a parameter has one owner. A damaged document may give it to several, and an
// edit of one of them would change them all. So the first owner that is read keeps it, and each later one gets a copy.
namespace CV {

/// Lives as long as one load, and limits its copies: a small document could otherwise fill any memory with them.
/// Parts beyond the limit stay shared.
class CopyAllowance {
public:
    static constexpr UInt32 kMostCopies = 256;

    /// False when none is left.
    static bool TakeOne();

private:
    static thread_local UInt32 sCopiesLeft;
    const ScopedValue<UInt32> mScope{sCopiesLeft, kMostCopies};
};

struct CopyByCloning {
    template <class T> auto operator()(const InterfaceRef<T>& inPart) const { return inPart->Clone(); }
};

/// For a part that has just been read, before it becomes a child: the part itself, or a copy if it has an owner.
template <class T, class Copy = CopyByCloning> InterfaceRef<T> Unshare(InterfaceRef<T> inPart, const Copy& inCopy = {})
{
    const NodeRef node(inPart);
    const bool isShared = node && node->HasParent();
    QELCORE_ASSERT(!isShared, "Two objects of the document share a part that can have one owner only.");
    if (isShared && CopyAllowance::TakeOne()) return InterfaceRef<T>(std::invoke(inCopy, inPart));
    return inPart;
}

/// StoredPart::Object for a child that has no other owner.
template <class T, class Copy = CopyByCloning>
bool SerializeOwned(StoredPart& ioPart, std::string_view inKey, ChildRef<T>& ioChild, const Copy& inCopy = {})
{
    if (ioPart.IsWriting()) return ioPart.Object(inKey, ioChild);
    InterfaceRef<T> part;
    if (!ioPart.Object(inKey, part)) return false;
    if (part.Get() != ioChild.Get().Get()) ioChild = Unshare(std::move(part), inCopy);
    return true;
}

}
