#include <CV/Project/IProjectItem.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Clip/IMasterClipPrivate.h>
#include <FileCache/Holders.h>
#include <algorithm>
#include <iterator>

namespace CV {

// Whether it brings nothing back, though it is in no part of the model.
static bool IsLeftOver(const NodeRef& inNode)
{
    if (ITrackGroupRef(inNode)) return true; // of a scene that is gone: its rendered sound holds it
    if (const IMasterClipPrivateRef masterClip(inNode); masterClip) return masterClip->HasLostItem();
    const IProjectItemRef item(inNode);
    return item && item->GetType() == kProjectItemType_Root; // of a project that is closing or closed
}

std::set<NodeRef> FindHolders(std::vector<NodeRef> inNodes)
{
    std::set<NodeRef> holders, met;
    while (!inNodes.empty()) {
        const NodeRef node = std::move(inNodes.back());
        inNodes.pop_back();
        if (!node || !met.insert(node).second) continue;
        std::ranges::move(node->GetParents(), std::back_inserter(inNodes));
        if (!node->HasParent() && !IsLeftOver(node)) holders.insert(node);
    }
    return holders;
}

}
