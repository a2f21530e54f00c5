#pragma once
#include "Document.h"
#include <map>
#include <string>
#include <vector>

namespace HalvornXMP {

using Elements = std::vector<xercesc::DOMElement*>;

/// RDF may describe a value apart from the property that has it, under a name. This finds such descriptions.
class NamedNodes {
public:
    explicit NamedNodes(xercesc::DOMElement& inRDF);

    /// What the document says about the node that inElement describes or refers to. Empty when that has no name.
    const Elements& GetDescriptions(const xercesc::DOMElement& inElement) const;

    /// Whether inElement is the only reference to a node whose name means nothing outside the document.
    bool IsOnlyReference(const xercesc::DOMElement& inElement) const;

    /// Whether a description at the top is that of some property's value, and says nothing about the file itself.
    bool IsPartOfValue(const xercesc::DOMElement& inDescription) const;

private:
    struct Node {
        Elements mDescriptions;
        std::size_t mReferenceCount = 0;
    };
    const Node& Find(const xercesc::DOMElement& inElement) const;
    std::map<std::u16string, Node> mNodes;
};

/// Reads the values of one namespace, in all the forms that RDF/XML has for them.
class PropertyReader {
public:
    /// inNamedNodes must outlive the reader.
    PropertyReader(const NamedNodes& inNamedNodes, std::u16string_view inNamespace);

    /// Reads a property that is an attribute or an element. Items and fields are appended to those of ioValue.
    void ReadProperty(xercesc::DOMNode& inProperty, XMPValue& ioValue, std::size_t inDepth = 0);

private:
    void ReadNode(xercesc::DOMElement& inNode, XMPValue& ioValue, std::size_t inDepth);
    void ReadMembers(const Elements& inDescriptions, XMPValue& ioValue, std::size_t inDepth);
    std::string ReadText(const xercesc::DOMNode& inNode);
    void Spend(std::size_t inBytes);
    void SpendOnMarkup(const xercesc::DOMElement& inElement);

    const NamedNodes& mNamedNodes;
    const std::u16string mNamespace;
    std::size_t mSpent = 0;
};

/// The attributes of an element, then its child elements.
std::vector<xercesc::DOMNode*> GetProperties(const xercesc::DOMElement& inDescription);

}
