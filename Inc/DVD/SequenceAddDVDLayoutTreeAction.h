#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <Core/Action.h>
#include <Sequence/Sequence.h>
#include <qelcore/Debug.h>

namespace CV {
class Sequence;
using SequenceRef = InterfaceRef<Sequence>;
}
namespace CV {
struct SequenceAddDVDLayoutTreeAction
    : SetValueAction<&Sequence::GetDVDLayoutTree, &Sequence::SetDVDLayoutTree> { // undo brings the former tree back
    SequenceAddDVDLayoutTreeAction(const SequenceRef& inSequence, const IDVDLayoutTreeRef& inDVDLayoutTree)
        : SetValueAction(inSequence, inDVDLayoutTree)
    {
        QELCORE_REQUIRE(inSequence != NULL);
        QELCORE_REQUIRE(inDVDLayoutTree != NULL);
    }
};
}
