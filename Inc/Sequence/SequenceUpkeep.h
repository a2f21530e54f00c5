#pragma once
#include <CV/Core/Types.h>

namespace CV {
class Sequence;
using SequenceRef = InterfaceRef<Sequence>;
}
namespace CV::SequenceUpkeep { // what every edit owes the links, groups and the current selection of its sequence
// Ahead of the changes, and behind them: the first does its work when they have been undone, the second when they are done or redone
void CommitBefore(const ITransactionRef& inTransaction, const SequenceRef& inSequence, bool inWithCurrentSelection);
void CommitAfter(const ITransactionRef& inTransaction, const SequenceRef& inSequence, bool inWithCurrentSelection);
}
