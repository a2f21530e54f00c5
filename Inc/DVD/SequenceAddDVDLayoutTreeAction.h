#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <Core/Action.h>
#include <Sequence/Sequence.h>
#include <qelcore/Debug.h>

namespace CV {
/// Gives the sequence a layout tree, without a message. Undo brings the former tree back, or leaves it without one.
struct SequenceAddDVDLayoutTreeAction : SetValueAction<&Sequence::GetDVDLayoutTree, &Sequence::SetDVDLayoutTree> {
    SequenceAddDVDLayoutTreeAction(const SequenceRef& inSequence, const IDVDLayoutTreeRef& inDVDLayoutTree)
        : SetValueAction(inSequence, inDVDLayoutTree)
    {
        QELCORE_REQUIRE(inSequence != NULL);
        QELCORE_REQUIRE(inDVDLayoutTree != NULL);
    }
};
}
