#pragma once
#include <CV/Core/Types.h>

namespace CV {
class Sequence;
using SequenceRef = InterfaceRef<Sequence>;
}

/// What every edit owes its sequence: done, undone or redone, the links and groups are in order afterwards and hold
/// only what is on a track. inWithCurrentSelection asks the same for the current selection.
namespace CV::SequenceUpkeep {

/// Commit it ahead of the changes. Its steps do their work when the changes have been undone.
void CommitBefore(const ITransactionRef& inTransaction, const SequenceRef& inSequence);

/// Commit it behind the changes. Its steps do their work when the changes are done or redone.
void CommitAfter(const ITransactionRef& inTransaction, const SequenceRef& inSequence);

}
