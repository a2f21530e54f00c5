/*
 * Searches everything below the given nodes for media whose information is still pending, and
 * stops at the first.
 */
#include <CV/Media/IMedia.h>
#include <Media/WaitsForMedia.h>
#include <unordered_set>

namespace CV {

bool WaitsForMedia(NodeList inNodes)
{
    std::unordered_set<const INodePrivate*> met;
    while (!inNodes.empty()) {
        const NodeRef node(inNodes.back());
        inNodes.pop_back();
        // The set keeps shared nodes from being searched twice and cycles from going on forever.
        if (!node || !met.insert(node.Get()).second) continue;
        const IMediaRef media(node);
        if (media && media->GetMediaInfoStatus(/*inRequestRelink=*/false) == kMediaInfo_Pending) return true;
        node->GetChildren(/*inDocumentOnly=*/false, inNodes);
    }
    return false;
}

}
