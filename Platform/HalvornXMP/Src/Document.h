#pragma once
#include <HalvornXMP/XMP.h>
#include <memory>
#include <string>
#include <string_view>
#include <xercesc/dom/DOM.hpp>

namespace HalvornXMP {

inline constexpr char16_t kRDF[] = u"http://www.w3.org/1999/02/22-rdf-syntax-ns#";

/// Deeper elements would overflow the stack of the library that writes them.
inline constexpr std::size_t kDeepestElement = 100;

struct Releaser {
    template <class T> void operator()(T* inObject) const { inObject->release(); }
};
template <class T> using Owned = std::unique_ptr<T, Releaser>;

struct DocumentReleaser : Releaser {
    std::shared_ptr<xercesc::MemoryManager> mMemory; // that the XML lies in
};

/// The XML of a packet.
struct Document {
    std::unique_ptr<xercesc::DOMDocument, DocumentReleaser> mXML;
    xercesc::DOMElement* mRDF = nullptr; // the element rdf:RDF
};

/// Throws XMP_Error for what is no packet.
Document Parse(std::string_view inBytes);

/// The root element as UTF-8.
std::string Serialize(const Document& inDocument);

[[noreturn]] inline void ThrowBadPacket(std::string inMessage)
{
    throw XMP_Error(kXMPErr_BadPacket, std::move(inMessage));
}

inline std::u16string_view View(const XMLCh* inText) { return inText ? inText : std::u16string_view(); }

inline bool IsNamed(const xercesc::DOMNode& inNode, std::u16string_view inNamespace, std::u16string_view inName)
{
    return View(inNode.getLocalName()) == inName && View(inNode.getNamespaceURI()) == inNamespace;
}

/// Visits an element and all elements below it, in the order of the text.
template <class Visit> void ForEachElement(xercesc::DOMElement& inElement, const Visit& inVisit)
{
    inVisit(inElement);
    for (auto* child = inElement.getFirstElementChild(); child; child = child->getNextElementSibling())
        ForEachElement(*child, inVisit);
}

}
