/*
 * Reads the value of a property out of the RDF tree into an XMPValue. NamedNodes first gathers, by
 * name, the elements that describe a node and the number of references to it. PropertyReader then
 * goes round from ReadProperty to ReadNode to ReadMembers and back, following names to wherever
 * the node is described. Two things end a walk that names would make endless or huge: the depth,
 * which ReadMembers raises, and the sum mSpent, to which the steps add their cost.
 */
#include "PropertyReader.h"
#include <algorithm>
#include <optional>
#include <qelcore/String.h>

namespace HalvornXMP {

using qelcore::utility::UTF16to8;
using xercesc::DOMElement;
using xercesc::DOMNode;

// Names let a small packet stand for an endless value, so reading has a limit of its own.
constexpr std::size_t kMostBytesRead = 256 << 20;
// A charge for the node itself, so that nodes without text use up the limit too: at 128 bytes
// each, about two million are possible.
constexpr std::size_t kBytesPerNode = 128;
constexpr std::size_t kBytesPerSkippedNode = 32;

// A missing attribute and an empty one both give an empty view.
static std::u16string_view GetRDFAttribute(const DOMElement& inElement, const char16_t* inName)
{
    return View(inElement.getAttributeNS(kRDF, inName));
}

// Empty: it has none.
static std::u16string GetNodeName(const DOMElement& inElement)
{
    // The prefixes keep the kinds apart and let references meet: rdf:ID "a" becomes "#a", as does
    // rdf:resource "#a", while rdf:nodeID "a" becomes "_:a". An empty rdf:about counts as no name.
    if (!inElement.hasAttributes()) return {};
    if (const auto id = GetRDFAttribute(inElement, u"nodeID"); !id.empty()) return u"_:" + std::u16string(id);
    if (const auto uri = GetRDFAttribute(inElement, u"resource"); !uri.empty()) return std::u16string(uri);
    if (const auto id = GetRDFAttribute(inElement, u"ID"); !id.empty()) return u"#" + std::u16string(id);
    return std::u16string(GetRDFAttribute(inElement, u"about"));
}

// Attributes come first, then child elements, namespace declarations and RDF's own attributes
// included; the caller must sort them out.
std::vector<DOMNode*> GetProperties(const DOMElement& inDescription)
{
    std::vector<DOMNode*> properties;
    const xercesc::DOMNamedNodeMap& attributes = *inDescription.getAttributes();
    for (XMLSize_t index = 0; index < attributes.getLength(); ++index) properties.push_back(attributes.item(index));
    for (DOMElement* child = inDescription.getFirstElementChild(); child; child = child->getNextElementSibling())
        properties.push_back(child);
    return properties;
}

NamedNodes::NamedNodes(DOMElement& inRDF)
{
    // One element can be both. Nested with only its name, it is a mere reference; with a child or
    // a second attribute it also describes the node. Directly below rdf:RDF it describes, and is
    // not counted as a reference.
    ForEachElement(inRDF, [&](DOMElement& inElement) {
        const std::u16string name = GetNodeName(inElement);
        if (name.empty()) return;
        Node& node = mNodes[name];
        const bool isAtTop = inElement.getParentNode() == &inRDF;
        const bool saysMore = inElement.getFirstElementChild() || inElement.getAttributes()->getLength() > 1;
        if (isAtTop || saysMore) node.mDescriptions.push_back(&inElement);
        if (!isAtTop) ++node.mReferenceCount;
    });
}

const NamedNodes::Node& NamedNodes::Find(const DOMElement& inElement) const
{
    // Unnamed and unknown elements share this empty node. The empty name is never in the map,
    // since the constructor skips it.
    static const Node sNone;
    const auto found = mNodes.find(GetNodeName(inElement));
    return found == mNodes.end() ? sNone : found->second;
}

const Elements& NamedNodes::GetDescriptions(const DOMElement& inElement) const { return Find(inElement).mDescriptions; }

bool NamedNodes::IsOnlyReference(const DOMElement& inElement) const
{
    // The count includes a nested element itself, so 1 means that no other one refers to the node.
    // Nodes named by a URI or by rdf:ID answer false.
    return !GetRDFAttribute(inElement, u"nodeID").empty() && Find(inElement).mReferenceCount == 1;
}

bool NamedNodes::IsPartOfValue(const DOMElement& inDescription) const
{
    // A node named by rdf:about is not counted here, even if something refers to it.
    const bool hasLocalName =
        inDescription.hasAttributeNS(kRDF, u"nodeID") || inDescription.hasAttributeNS(kRDF, u"ID");
    return hasLocalName && Find(inDescription).mReferenceCount > 0;
}

PropertyReader::PropertyReader(const NamedNodes& inNamedNodes, std::u16string_view inNamespace)
    : mNamedNodes(inNamedNodes), mNamespace(inNamespace)
{
}

void PropertyReader::Spend(std::size_t inBytes)
{
    // The sum runs on over all values, which catches what the depth can't: nodes that each refer
    // twice to the next double the work at every level.
    mSpent += inBytes;
    if (mSpent > kMostBytesRead) ThrowBadPacket("A value is too large");
}

// Each look at an element passes over its attributes and its children again.
void PropertyReader::SpendOnMarkup(const DOMElement& inElement)
{
    // Two attributes with 10 characters each and one child cost 2 * (32 + 10) + 32 = 116. Text is
    // free here, as ReadText charges what it takes.
    const xercesc::DOMNamedNodeMap& attributes = *inElement.getAttributes();
    for (XMLSize_t index = 0; index < attributes.getLength(); ++index)
        Spend(kBytesPerSkippedNode + View(attributes.item(index)->getNodeValue()).size());
    for (const DOMNode* child = inElement.getFirstChild(); child; child = child->getNextSibling())
        if (child->getNodeType() != DOMNode::TEXT_NODE) Spend(kBytesPerSkippedNode);
}

std::string PropertyReader::ReadText(const DOMNode& inNode)
{
    // Only the element's own text counts; a comment in the middle is skipped and the parts around
    // it are joined.
    std::u16string text;
    for (const DOMNode* child = inNode.getFirstChild(); child; child = child->getNextSibling()) {
        const DOMNode::NodeType type = child->getNodeType();
        if (type == DOMNode::TEXT_NODE || type == DOMNode::CDATA_SECTION_NODE) text += View(child->getNodeValue());
    }
    Spend(text.size());
    return UTF16to8(text);
}

void PropertyReader::ReadProperty(DOMNode& inProperty, XMPValue& ioValue, std::size_t inDepth)
{
    // Two nodes that refer to each other end here, once the depth passes 100.
    if (inDepth > kDeepestElement) ThrowBadPacket("A value is nested too deeply");
    if (inProperty.getNodeType() == DOMNode::ATTRIBUTE_NODE) {
        ioValue.mText = UTF16to8(View(inProperty.getNodeValue()));
        return Spend(ioValue.mText.size());
    }
    // The cast holds because GetProperties gives only attributes and elements.
    auto& element = static_cast<DOMElement&>(inProperty);
    SpendOnMarkup(element);
    DOMElement* const firstChild = element.getFirstElementChild();
    const std::u16string_view parseType = GetRDFAttribute(element, u"parseType");
    // The element itself stands for the structure here, without a node element in between.
    if (parseType == u"Resource") {
        ReadMembers({&element}, ioValue, inDepth);
    } else if (parseType == u"Collection") {
        for (DOMElement* child = firstChild; child; child = child->getNextElementSibling())
            ReadNode(*child, ioValue.mItems.emplace_back(), inDepth);
    } else if (firstChild && parseType.empty()) {
        if (firstChild->getNextElementSibling()) ThrowBadPacket("A property has more than one value");
        ReadNode(*firstChild, ioValue, inDepth);
    } else if (std::string text = ReadText(element); !text.empty() && !element.hasAttributes()) {
        ioValue.mText = std::move(text);
    } else {
        // A reference "#a" is first taken as text. If a description of "#a" has fields, ReadNode
        // adds them and the last line clears the text; if nothing describes it, the text "#a"
        // stays.
        ioValue.mText = text.empty() ? UTF16to8(GetRDFAttribute(element, u"resource")) : std::move(text);
        if (parseType.empty()) ReadNode(element, ioValue, inDepth);
    }
    if (!ioValue.mItems.empty() || !ioValue.mFields.empty()) ioValue.mText.clear();
}

void PropertyReader::ReadNode(DOMElement& inNode, XMPValue& ioValue, std::size_t inDepth)
{
    Spend(kBytesPerNode);
    SpendOnMarkup(inNode);
    // A named node may be described in several places, and all of them are read as one. Only
    // without any does the element speak for itself.
    const Elements& descriptions = mNamedNodes.GetDescriptions(inNode);
    if (descriptions.empty()) ReadMembers({&inNode}, ioValue, inDepth);
    else ReadMembers(descriptions, ioValue, inDepth);
}

// The place of an item in its array: rdf:_3 is the third, and so is the third rdf:li.
static std::optional<std::size_t> GetPlace(std::u16string_view inRDFName, std::size_t& ioItemCount)
{
    // The count rises first, so the first rdf:li gets place 1. Numbered names leave it alone.
    if (inRDFName == u"li") return ++ioItemCount;
    if (!inRDFName.starts_with(u'_')) return {};
    return qelcore::utility::StringToNumber<std::uint64_t>(UTF16to8(inRDFName.substr(1)));
}

void PropertyReader::ReadMembers(const Elements& inDescriptions, XMPValue& ioValue, std::size_t inDepth)
{
    std::vector<DOMNode*> fields;
    // Sorted by place, and in reading order where places are equal. Gaps close up: rdf:_2 and
    // rdf:_5 become the first and second item.
    std::multimap<std::size_t, DOMNode*> items;
    for (const DOMElement* const description : inDescriptions) {
        SpendOnMarkup(*description);
        // Each description counts from 1 again, so A, B in one and C in another give A, C, B.
        std::size_t itemCount = 0;
        for (DOMNode* const property : GetProperties(*description)) {
            const std::u16string_view uri = View(property->getNamespaceURI()), name = View(property->getLocalName());
            Spend(kBytesPerNode + uri.size() + name.size());
            if (uri == mNamespace) fields.push_back(property);
            if (uri != kRDF) continue;
            // Nothing has been written to ioValue yet, so what was gathered before can simply be
            // dropped.
            if (name == u"value") return ReadProperty(*property, ioValue, inDepth + 1); // the rest are its qualifiers
            if (const auto place = GetPlace(name, itemCount)) items.emplace(*place, property);
        }
    }
    for (const auto& [place, item] : items) ReadProperty(*item, ioValue.mItems.emplace_back(), inDepth + 1);
    // Items win over fields if a node has both.
    if (!items.empty()) return;
    for (DOMNode* const field : fields) {
        // The reference to the new field stays valid during the call, which fills only that
        // field's value and never this vector.
        ioValue.mFields.push_back({UTF16to8(View(field->getLocalName())), {}});
        ReadProperty(*field, ioValue.mFields.back().mValue, inDepth + 1);
    }
}

}
