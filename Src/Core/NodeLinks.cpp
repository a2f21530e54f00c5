#include <Core/Node.h>
#include <algorithm>
#include <cstdint>
#include <unordered_map>

namespace CV {

struct NodeLinks::Many {
    static constexpr std::size_t kMostToSearch = 32;
    std::vector<Node*> mNodes;
    std::unordered_map<const Node*, std::size_t> mPlaces; // once there were more than that
};

NodeLinks::Many* NodeLinks::GetMany() const
{
    const auto bits = reinterpret_cast<std::uintptr_t>(mOnly);
    return bits & 1 ? reinterpret_cast<Many*>(bits - 1) : nullptr;
}

NodeLinks::~NodeLinks() { delete GetMany(); }

NodeLinks::iterator NodeLinks::begin() const
{
    const Many* const many = GetMany();
    return many ? many->mNodes.data() : &mOnly;
}

NodeLinks::iterator NodeLinks::end() const
{
    const Many* const many = GetMany();
    return many ? many->mNodes.data() + many->mNodes.size() : &mOnly + (mOnly ? 1 : 0);
}

NodeLinks::iterator NodeLinks::find(const Node* inNode) const
{
    const Many* const many = GetMany();
    if (!many || many->mPlaces.empty()) return std::find(begin(), end(), inNode);
    const auto found = many->mPlaces.find(inNode);
    return found == many->mPlaces.end() ? end() : begin() + found->second;
}

void NodeLinks::insert(Node* inNode)
{
    if (!mOnly) {
        mOnly = inNode;
        return;
    }
    Many* many = GetMany();
    if (!many) {
        many = new Many{{mOnly}, {}};
        mOnly = reinterpret_cast<Node*>(reinterpret_cast<std::uintptr_t>(many) | 1);
    }
    many->mNodes.push_back(inNode);
    if (many->mPlaces.empty() && many->mNodes.size() <= Many::kMostToSearch) return;
    for (std::size_t place = many->mPlaces.size(); place < many->mNodes.size(); ++place) many->mPlaces[many->mNodes[place]] = place;
}

void NodeLinks::erase(iterator inPlace)
{
    Many* const many = GetMany();
    if (!many) {
        mOnly = nullptr;
        return;
    }
    const std::size_t place = inPlace - begin();
    many->mPlaces.erase(*inPlace);
    Node* const last = many->mNodes.back();
    many->mNodes.pop_back();
    if (place < many->mNodes.size()) {
        many->mNodes[place] = last;
        if (!many->mPlaces.empty()) many->mPlaces[last] = place;
    } else if (many->mNodes.empty()) {
        delete many;
        mOnly = nullptr;
    }
}

}
