/*
 * Walks from the given nodes down through their children, with the list as its stack, and collects
 * media that are pending or offline until inMost are found.
 */
#include <Media/MissingFootage.h>
#include <unordered_set>

namespace CV {

static bool IsMissing(const IMediaRef& inMedia)
{
    const MediaInfoStatus status = inMedia->GetMediaInfoStatus(/*inRequestRelink=*/false);
    const bool isFootage = !inMedia->IsProxy() && !inMedia->IsPreviewMedia();
    // Proxies and previews count only while pending.
    return status == kMediaInfo_Pending || (status == kMediaInfo_Offline && isFootage);
}

std::set<IMediaRef> FindMissingFootage(NodeList inNodes, std::size_t inMost)
{
    std::set<IMediaRef> missing;
    std::unordered_set<const INodePrivate*> met;
    while (!inNodes.empty() && missing.size() < inMost) {
        const NodeRef node(inNodes.back());
        inNodes.pop_back();
        // A node reached by several ways is looked at once.
        if (!node || !met.insert(node.Get()).second) continue;
        if (const IMediaRef media(node); media && IsMissing(media)) missing.insert(media);
        node->GetChildren(/*inDocumentOnly=*/false, inNodes);
    }
    return missing;
}

}
