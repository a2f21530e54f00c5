/*
 * Keeps an XMP packet as a DOM tree and reads, replaces or deletes one property of the file at a
 * time. A lookup indexes the named nodes of the tree as it is now, gathers every occurrence of the
 * property from the top-level nodes and lets one PropertyReader merge them. Setting deletes all
 * occurrences first and then writes a single new one into the main description. No index outlives
 * the call that made it, because edits to the tree would leave it outdated.
 */
#include "Document.h"
#include "PropertyReader.h"
#include <HalvornXMP/XMP.h>
#include <qelcore/String.h>
#include <set>

using HalvornXMP::kRDF;
using HalvornXMP::NamedNodes;
using qelcore::utility::UTF8to16;
using xercesc::DOMElement;
using xercesc::DOMNode;

struct TXMPMeta::Packet : HalvornXMP::Document {};

// XML 1.0 has no way to write these units, even escaped, so each becomes U+FFFD: control
// characters other than tab, line feed and carriage return, and also U+FFFE and U+FFFF. Surrogates
// are below U+FFFD and pass unchanged, so pairs stay whole.
std::u16string ToXMPText(std::string_view inText)
{
    std::u16string text = UTF8to16(inText);
    for (char16_t& unit : text) {
        const bool isControl = unit < u' ' && unit != u'\t' && unit != u'\n' && unit != u'\r';
        if (isControl || unit > u'\uFFFD') unit = u'\uFFFD';
    }
    return text;
}

namespace {

constexpr std::string_view kHeader = "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>";
constexpr std::string_view kTrailer = "<?xpacket end=\"w\"?>";
constexpr std::string_view kEmptyPacket =
    R"(<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""/></rdf:RDF>)";

std::vector<DOMNode*> FindProperty(const DOMElement& inRDF, const NamedNodes& inNamedNodes,
                                   std::string_view inNamespace, std::string_view inName)
{
    const std::u16string uri = UTF8to16(inNamespace), name = UTF8to16(inName);
    std::vector<DOMNode*> found;
    for (DOMElement* node = inRDF.getFirstElementChild(); node; node = node->getNextElementSibling()) {
        // Otherwise a field inside a separately described value would be taken for a property of
        // the file when it has the same name.
        if (inNamedNodes.IsPartOfValue(*node)) continue;
        for (DOMNode* const property : HalvornXMP::GetProperties(*node))
            if (HalvornXMP::IsNamed(*property, uri, name)) found.push_back(property);
    }
    return found;
}

DOMElement& AppendElement(DOMElement& ioParent, const char16_t* inNamespace, const std::u16string& inQualifiedName)
{
    // Xerces throws a DOMException here when the name is not valid in XML; SetProperty turns it
    // into an XMP_Error.
    DOMElement* const element = ioParent.getOwnerDocument()->createElementNS(inNamespace, inQualifiedName.c_str());
    ioParent.appendChild(element);
    return *element;
}

/// Writes the values of one namespace. The serializer adds the declarations of the prefixes.
struct PropertyWriter {
    std::u16string mNamespace, mPrefix;

    void WriteProperty(DOMElement& ioParent, std::string_view inName, const XMPValue& inValue) const
    {
        WriteValue(AppendElement(ioParent, mNamespace.c_str(), mPrefix + u':' + UTF8to16(inName)), inValue);
    }

    // Calls itself for items and goes through WriteProperty for fields, which therefore share the
    // namespace and prefix of the property. Only one kind is written: items win over fields, and
    // fields over text. Items "a" and "b" give one rdf:Seq with two rdf:li; a value with nothing
    // in it leaves the element empty.
    void WriteValue(DOMElement& ioProperty, const XMPValue& inValue) const
    {
        if (!inValue.mItems.empty()) {
            DOMElement& array = AppendElement(ioProperty, kRDF, u"rdf:Seq");
            for (const XMPValue& item : inValue.mItems) WriteValue(AppendElement(array, kRDF, u"rdf:li"), item);
        } else if (!inValue.mFields.empty()) {
            ioProperty.setAttributeNS(kRDF, u"rdf:parseType", u"Resource");
            for (const auto& [name, field] : inValue.mFields) WriteProperty(ioProperty, name, field);
        } else if (!inValue.mText.empty()) {
            ioProperty.appendChild(ioProperty.getOwnerDocument()->createTextNode(ToXMPText(inValue.mText).c_str()));
        }
    }
};

// Where the properties of the file itself stand.
DOMElement& GetMainDescription(DOMElement& ioRDF)
{
    // Made anew, since SetProperty has just deleted nodes that an earlier index may still point
    // to.
    const NamedNodes namedNodes(ioRDF);
    for (DOMElement* node = ioRDF.getFirstElementChild(); node; node = node->getNextElementSibling())
        if (HalvornXMP::IsNamed(*node, kRDF, u"Description") && !namedNodes.IsPartOfValue(*node)) return *node;
    DOMElement& description = AppendElement(ioRDF, kRDF, u"rdf:Description");
    description.setAttributeNS(kRDF, u"rdf:about", u"");
    return description;
}

}

bool XMPValue::operator==(const XMPValue& inOther) const
{
    return mText == inOther.mText && mItems == inOther.mItems && mFields == inOther.mFields;
}

// The first field of that name, or null. The pointer leads into mFields and lasts only until the
// fields change.
const XMPValue* XMPValue::Find(std::string_view inField) const
{
    for (const auto& [name, value] : mFields)
        if (name == inField) return &value;
    return nullptr;
}

TXMPMeta::TXMPMeta() : mPacket(std::make_shared<Packet>(Packet{HalvornXMP::Parse(kEmptyPacket)})) {}

void TXMPMeta::ParseFromBuffer(const char* inBuffer, XMP_StringLen inSize, Ulvo::UInt32)
{
    // Checked before parsing. The new packet is assigned only once Parse has returned, so when
    // that throws, the former document stays.
    if (!inBuffer || inSize == 0) throw XMP_Error(kXMPErr_BadParam, "Null or empty input buffer");
    *mPacket = Packet{HalvornXMP::Parse({inBuffer, inSize})};
}

void TXMPMeta::SerializeToBuffer(std::string* outPacket, Ulvo::UInt32, Ulvo::UInt32, const char*, const char*,
                                 Ulvo::SInt32) const
{
    if (!outPacket) throw XMP_Error(kXMPErr_BadParam, "Null output string");
    *outPacket = std::string(kHeader) + HalvornXMP::Serialize(*mPacket) + std::string(kTrailer);
}

bool TXMPMeta::GetProperty(std::string_view inNamespace, std::string_view inName, XMPValue& outValue) const
{
    const NamedNodes namedNodes(*mPacket->mRDF);
    const std::vector<DOMNode*> occurrences = FindProperty(*mPacket->mRDF, namedNodes, inNamespace, inName);
    if (occurrences.empty()) return false;
    HalvornXMP::PropertyReader reader(namedNodes, UTF8to16(inNamespace));
    // Collected apart from outValue, which stays as it was when the property is missing or the
    // reader throws. Two occurrences with the items "a" and "b" give one value with both.
    XMPValue value;
    for (DOMNode* const property : occurrences) reader.ReadProperty(*property, value);
    outValue = std::move(value);
    return true;
}

void TXMPMeta::SetProperty(std::string_view inNamespace, std::string_view inPrefix, std::string_view inName,
                           const XMPValue& inValue)
{
    // Without this, GetProperty would append the new items to those of the old occurrences.
    DeleteProperty(inNamespace, inName);
    const PropertyWriter writer{UTF8to16(inNamespace), UTF8to16(inPrefix)};
    try {
        writer.WriteProperty(GetMainDescription(*mPacket->mRDF), inName, inValue);
    } catch (const xercesc::DOMException&) {
        throw XMP_Error(kXMPErr_BadParam, "A name is not valid in XML");
    }
}

void TXMPMeta::DeleteProperty(std::string_view inNamespace, std::string_view inName)
{
    DOMElement& rdf = *mPacket->mRDF;
    const NamedNodes namedNodes(rdf);
    HalvornXMP::Elements going;
    for (DOMNode* const property : FindProperty(rdf, namedNodes, inNamespace, inName)) {
        // Attributes can go at once. Elements wait, because the search below still has to walk
        // through them.
        if (property->getNodeType() == DOMNode::ELEMENT_NODE) {
            going.push_back(static_cast<DOMElement*>(property));
        } else {
            auto* const attribute = static_cast<xercesc::DOMAttr*>(property);
            attribute->getOwnerElement()->removeAttributeNode(attribute);
        }
    }

    // The parts of the value that stand apart go with it, unless something else refers to them.
    std::set<DOMElement*> met;
    // The list grows during the loop, so a description reached from another description is
    // followed too; an index stays valid where an iterator would not. The set keeps a description
    // from being queued twice, which also ends circles of references.
    for (std::size_t next = 0; next < going.size(); ++next) {
        DOMElement& element = *going[next];
        HalvornXMP::ForEachElement(element, [&](DOMElement& inPart) {
            // A queued description stands at the top and bears its own name, so it is not a
            // reference made by the value.
            if (inPart.getParentNode() == &rdf || !namedNodes.IsOnlyReference(inPart)) return;
            for (DOMElement* const description : namedNodes.GetDescriptions(inPart))
                if (description->getParentNode() == &rdf && met.insert(description).second)
                    going.push_back(description);
        });
    }
    // Removed last, as the index and the walk above rely on the whole tree. Each element is here
    // once; a second removal would find no parent.
    for (DOMElement* const element : going) element->getParentNode()->removeChild(element);
}
