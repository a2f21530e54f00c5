#pragma once
#include <UlvoFoundation/Object.h>

namespace CV {
class Node;

/// The parents or the children of a node. Nearly all nodes have one or none, which takes a single pointer.
class NodeLinks {
public:
    using iterator = Node* const*;
    NodeLinks() = default;
    NodeLinks(const NodeLinks&) = delete;
    ~NodeLinks();
    iterator begin() const;
    iterator end() const;
    iterator find(const Node* inNode) const;
    bool empty() const { return begin() == end(); }

    /// The node must not be in it yet.
    void insert(Node* inNode);

    /// The last one takes its place.
    void erase(iterator inPlace);

private:
    struct Many;
    Many* GetMany() const;
    Node* mOnly = nullptr; // or a Many, marked by its lowest bit
};
}
