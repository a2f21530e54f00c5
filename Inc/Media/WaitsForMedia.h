#pragma once
#include <Core/Node.h>

namespace CV {

/// Whether a media among the nodes or below them is pending: its file has not been looked up since the load.
/// It requests no look-up, and may visit every node.
bool WaitsForMedia(NodeList inNodes);

}
