#pragma once
#include <CV/Media/IMedia.h>
#include <Core/Node.h>
#include <limits>
#include <set>

namespace CV {

/// The media among the nodes or below them that are not online: their file is not there, or has not been looked up since
/// the load. What was rendered of them can't be told from other files then. Proxies and previews that are offline don't
/// count. It requests no look-up, and may visit every node if there are fewer than inMost.
std::set<IMediaRef> FindMissingFootage(NodeList inNodes, std::size_t inMost = std::numeric_limits<std::size_t>::max());

}
