/*
 * Walks the node graph from the given nodes and stops at the first media that is pending or
 * offline.
 */
#include <CV/Media/IMedia.h>
#include <Media/LacksFootage.h>
#include <unordered_set>

namespace CV {

static bool IsMissing(const IMediaRef& inMedia)
{
    const MediaInfoStatus status = inMedia->GetMediaInfoStatus(/*inRequestRelink=*/false);
    const bool isFootage = !inMedia->IsProxy() && !inMedia->IsPreviewMedia();
    // Pending counts for proxies and previews too, offline does not.
    return status == kMediaInfo_Pending || (status == kMediaInfo_Offline && isFootage);
}

bool LacksFootage(NodeList inNodes)
{
    std::unordered_set<const INodePrivate*> met;
    while (!inNodes.empty()) {
        const NodeRef node(inNodes.back());
        inNodes.pop_back();
        // Shared children are visited once, and a cycle comes to an end.
        if (!node || !met.insert(node.Get()).second) continue;
        if (const IMediaRef media(node); media && IsMissing(media)) return true;
        node->GetChildren(/*inDocumentOnly=*/false, inNodes);
    }
    return false;
}

}
