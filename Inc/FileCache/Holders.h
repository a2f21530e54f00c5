#pragma once
#include <Core/Node.h>
#include <set>
#include <vector>

namespace CV {

/// Who may bring the nodes back or still plays them: the topmost ones above them. Those are open projects, and parts that
/// lie in none, since only an undo, a message or the host holds them.
std::set<NodeRef> FindHolders(std::vector<NodeRef> inNodes);

}
