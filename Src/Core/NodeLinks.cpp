/*
 * Keeps a set of node pointers that needs no allocation while it holds at most one. The member
 * mOnly is null, the node itself, or the address of a Many with the lowest bit set; GetMany tells
 * these apart and the other methods branch on it. Many holds the nodes in a vector and, for longer
 * lists, a table from node to place. Erasing fills the gap with the last node, so the order is not
 * kept.
 */
#include <Core/FlatMap.h>
#include <Core/Node.h>
#include <UlvoFoundation/Allocator.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <cstdint>

namespace CV {

struct NodeLinks::Many : Ulvo::Allocated {
    static constexpr std::size_t kMostToSearch = 32;
    Ulvo::AllocatedVector<Node*> mNodes;
    FlatMap<const Node*, std::size_t> mPlaces; // once there were more than that
};

NodeLinks::Many* NodeLinks::GetMany() const
{
    // Node and Many must have even addresses, since the lowest bit marks a Many.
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
    if (!many || many->mPlaces.GetCount() == 0) return std::find(begin(), end(), inNode);
    const std::size_t* const place = many->mPlaces.Find(inNode);
    return place ? begin() + *place : end();
}

void NodeLinks::insert(Node* inNode)
{
    if (!mOnly) {
        mOnly = inNode;
        return;
    }
    Many* const many = GetMany();
    if (!many) {
        mOnly = reinterpret_cast<Node*>(reinterpret_cast<std::uintptr_t>(new Many{{}, {mOnly, inNode}, {}}) | 1);
        return;
    }
    ReserveMore(many->mNodes);
    const std::size_t count = many->mNodes.size();
    if (many->mPlaces.GetCount() != 0) many->mPlaces.Add(inNode, count);
    else if (count >= Many::kMostToSearch) {
        // find trusts any table that is not empty, so a half-filled one would hide nodes.
        const OnFailure forgetPlaces([&] { many->mPlaces = {}; });
        for (std::size_t place = 0; place < count; ++place) many->mPlaces.Add(many->mNodes[place], place);
        many->mPlaces.Add(inNode, count);
    }
    many->mNodes.push_back(inNode);
}

// The room stays, also when the list gets empty: putting a node back must not need memory.
void NodeLinks::erase(iterator inPlace)
{
    Many* const many = GetMany();
    if (!many) {
        mOnly = nullptr;
        return;
    }
    const std::size_t place = inPlace - begin();
    // Must come before pop_back and the move, which change what inPlace points at.
    many->mPlaces.Remove(*inPlace);
    Node* const last = many->mNodes.back();
    many->mNodes.pop_back();
    if (place < many->mNodes.size()) {
        many->mNodes[place] = last;
        // With five nodes, erasing place 1 brings the node from place 4 there, and its table entry
        // must follow.
        if (std::size_t* const placeOfLast = many->mPlaces.Find(last)) *placeOfLast = place;
    }
}

}
