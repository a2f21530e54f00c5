#pragma once
#include <Core/Node.h>

namespace CV {

/// Whether a media among the nodes or below them is not online: its file is not there, or has not been looked up since
/// the load. What was rendered of it can't be told from other files then. Proxies and previews that are offline don't
/// count. It requests no look-up, and may visit every node.
bool LacksFootage(NodeList inNodes);

}
