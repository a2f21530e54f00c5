/*
 * Turns the bytes of a packet into a DOM tree, and a tree back into UTF-8. Parse first brings the
 * input to plain UTF-8 and counts tags and quotes in the raw text; only then does PacketParser
 * build the tree, checking depth, attributes and names in its callbacks. Tree, parser and
 * serializer draw on one PacketMemory, which the document's deleter keeps alive. The library's
 * exceptions leave WithOwnExceptions as std::bad_alloc or XMP_Error, while an XMP_Error from a
 * callback passes through unchanged.
 */
#include "Document.h"
#include <memory_resource>
#include <new>
#include <qelcore/String.h>
#include <unordered_set>
#include <utility>
#include <vector>
#include <xercesc/framework/MemBufFormatTarget.hpp>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/framework/MemoryManager.hpp>
#include <xercesc/framework/XMLAttr.hpp>
#include <xercesc/framework/XMLElementDecl.hpp>
#include <xercesc/parsers/XercesDOMParser.hpp>
#include <xercesc/sax/HandlerBase.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/PlatformUtils.hpp>

namespace HalvornXMP {
namespace {

using qelcore::utility::UTF16to8;

// The parser's memory grows with the first two, and its time with the square of the others.
constexpr std::size_t kLargestPacket = 64 << 20;
// Counted in the raw text, where an end tag counts too: an element with one attribute and an end
// tag makes three.
constexpr std::size_t kMostTagsAndAttributes = 2'000'000;
constexpr std::size_t kMostOpenAttributes = 2'000; // of an element and those around it
constexpr std::size_t kMostNames = 10'000;
constexpr std::size_t kLongestNamespace = 500; // it is read again for each name in it

std::string FromUTF16(std::string_view inBytes, bool inIsBigEndian)
{
    // An odd last byte is let through if it is zero, since that can only be padding; the division
    // below drops it.
    if (inBytes.size() % 2 != 0 && inBytes.back() != 0) ThrowBadPacket("The packet ends within a character");
    std::u16string text(inBytes.size() / 2, 0);
    for (std::size_t unit = 0; unit < text.size(); ++unit) {
        // The flag serves as 0 or 1. For the little-endian bytes 3C 00 the high byte is at offset
        // 1 and the low one at offset 0, which gives 0x003C. Without the casts a byte from 0x80 on
        // could be negative and spoil the other half.
        const auto high = static_cast<unsigned char>(inBytes[2 * unit + !inIsBigEndian]);
        const auto low = static_cast<unsigned char>(inBytes[2 * unit + inIsBigEndian]);
        text[unit] = static_cast<char16_t>(high << 8 | low);
    }
    std::string converted = UTF16to8(text);
    // Converting back shows whether anything was lost, so that damaged text is refused and not
    // silently altered.
    if (qelcore::utility::UTF8to16(converted) != text) ThrowBadPacket("The packet is not valid UTF-16");
    return converted;
}

// Without the byte order mark, and without the padding that files leave after a packet.
std::string ToPlainUTF8(std::string_view inBytes)
{
    // The padding needs its length, because the zero in it would otherwise end the string.
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF", kPadding(" \t\r\n\0", 5);
    // Without a mark the zero byte decides: a packet that starts with an ASCII character such as
    // 3C has 00 3C in big-endian and 3C 00 in little-endian order.
    const bool isBigEndian = inBytes.starts_with("\xFE\xFF") || inBytes.starts_with('\0');
    const bool isLittleEndian = inBytes.starts_with("\xFF\xFE") || (inBytes.size() > 1 && inBytes[1] == 0);
    std::string text = isBigEndian || isLittleEndian ? FromUTF16(inBytes, isBigEndian) : std::string(inBytes);
    // The conversion has made these three bytes of a UTF-16 mark as well, so one check serves all
    // encodings.
    if (text.starts_with(kByteOrderMark)) text.erase(0, kByteOrderMark.size());
    // If there is only padding, npos + 1 is 0 and the text becomes empty.
    text.erase(text.find_last_not_of(kPadding) + 1);
    return text;
}

// The parser works through all attributes of a tag before it tells of any, so they are counted beforehand.
void CheckSizeOfTags(std::string_view inText)
{
    // For an element with the attributes b="1>2" and c='3' the total is 3: the bracket within the
    // quotes doesn't end the tag, and a quote of the other kind wouldn't end the value.
    std::size_t total = 0, attributes = 0;
    bool isInTag = false;
    char quote = 0, previous = 0;
    for (const char character : inText) {
        const bool isFirstInTag = std::exchange(previous, character) == '<';
        // Forgetting an open quote here keeps a stray one from hiding all later tags from the
        // count.
        if (character == '<') { // no attribute holds one
            isInTag = true;
            quote = 0;
            attributes = 0;
            ++total;
        } else if (quote) {
            if (character == quote) quote = 0;
        } else if (isInTag && (character == '"' || character == '\'')) {
            quote = character;
            ++total;
            if (++attributes > kMostOpenAttributes) ThrowBadPacket("An element has too many attributes");
        } else if (character == '>' || (isFirstInTag && (character == '!' || character == '?'))) {
            isInTag = false; // comments, character data and instructions may hold any number of quotes
        }
    }
    if (total > kMostTagsAndAttributes) ThrowBadPacket("The packet has too many elements");
}

/// Of one packet, and freed with it: the parser loses what it has when memory runs out.
class PacketMemory : public xercesc::MemoryManager {
public:
    // The library passes on its own exception for this, which is no XMLException;
    // WithOwnExceptions turns it back into std::bad_alloc.
    void* allocate(XMLSize_t inSize) override
    {
        try {
            return mBlocks.allocate(inSize);
        } catch (const std::bad_alloc&) {
            throw xercesc::OutOfMemoryException();
        }
    }
    // Blocks are freed only together, by the destructor. So each Serialize of a document adds to
    // its memory, and as the resource has no lock, one document must not be used on two threads at
    // once.
    void deallocate(void*) override {}
    // Messages of exceptions lie outside the packet's blocks and so don't depend on how long those
    // live.
    xercesc::MemoryManager* getExceptionMemoryManager() override { return xercesc::XMLPlatformUtils::fgMemoryManager; }

private:
    std::pmr::monotonic_buffer_resource mBlocks;
};

/// A parser for bytes from anywhere: it expands and fetches nothing, and stops at the limits above.
class PacketParser : public xercesc::XercesDOMParser {
public:
    explicit PacketParser(PacketMemory& ioMemory) : XercesDOMParser(nullptr, &ioMemory)
    {
        // IsNamed and the property reader compare local names and namespace URIs, which the tree
        // has only with this on.
        setDoNamespaces(true);
        setValidationScheme(Val_Never);
        setLoadExternalDTD(false);
        setDisableDefaultEntityResolution(true);
        setErrorHandler(&mErrorHandler);
    }

    // Refusing every declaration means that a packet can't define entities of its own.
    void doctypeDecl(const xercesc::DTDElementDecl&, const XMLCh*, const XMLCh*, bool, bool) override
    {
        ThrowBadPacket("The packet has a document type declaration");
    }

    void startElement(const xercesc::XMLElementDecl& inElement, unsigned inURI, const XMLCh* inPrefix,
                      const xercesc::RefVectorOf<xercesc::XMLAttr>& inAttributes, XMLSize_t inAttributeCount,
                      bool inIsEmpty, bool inIsRoot) override
    {
        // With 3 attributes on the outer element and 2 on the inner one, the entries are 3 and 5.
        // The entry must be there before the base class is called, since endElement takes it off
        // again. The number of entries is the depth.
        mOpenAttributes.push_back((mOpenAttributes.empty() ? 0 : mOpenAttributes.back()) + inAttributeCount);
        if (mOpenAttributes.size() > kDeepestElement) ThrowBadPacket("The elements are nested too deeply");
        if (mOpenAttributes.back() > kMostOpenAttributes) ThrowBadPacket("An element has too many attributes");
        CountName(inElement.getFullName());
        for (XMLSize_t index = 0; index < inAttributeCount; ++index) {
            const xercesc::XMLAttr& attribute = *inAttributes.elementAt(index);
            CountName(attribute.getQName());
            // Matches both the default declaration and those with a prefix. Their URIs go into the
            // same set as the names, so they share one limit.
            if (!View(attribute.getQName()).starts_with(u"xmlns")) continue;
            if (View(attribute.getValue()).size() > kLongestNamespace) ThrowBadPacket("A namespace is too long");
            CountName(attribute.getValue());
        }
        // For an empty element this calls endElement.
        XercesDOMParser::startElement(inElement, inURI, inPrefix, inAttributes, inAttributeCount, inIsEmpty, inIsRoot);
    }

    void endElement(const xercesc::XMLElementDecl& inElement, unsigned inURI, bool inIsRoot,
                    const XMLCh* inPrefix) override
    {
        mOpenAttributes.pop_back();
        XercesDOMParser::endElement(inElement, inURI, inIsRoot, inPrefix);
    }

private:
    void CountName(const XMLCh* inName)
    {
        mNames.insert(std::u16string(inName));
        if (mNames.size() > kMostNames) ThrowBadPacket("The packet has too many different names");
    }

    xercesc::HandlerBase mErrorHandler;       // throws for what is not well-formed
    std::vector<std::size_t> mOpenAttributes; // a running sum, with an entry for each open element
    std::unordered_set<std::u16string> mNames;
};

// SAXException is what the error handler throws for text that is not well-formed. The order of the
// handlers doesn't matter, as none of these types derives from another.
template <class Work> auto WithOwnExceptions(const Work& inWork)
{
    try {
        return inWork();
    } catch (const xercesc::OutOfMemoryException&) {
        throw std::bad_alloc();
    } catch (const xercesc::SAXException& exception) {
        ThrowBadPacket(UTF16to8(View(exception.getMessage())));
    } catch (const xercesc::XMLException& exception) {
        ThrowBadPacket(UTF16to8(View(exception.getMessage())));
    } catch (const xercesc::DOMException& exception) {
        ThrowBadPacket(UTF16to8(View(exception.getMessage())));
    }
}

}

Document Parse(std::string_view inBytes)
{
    // Starts are counted. This one is never ended, so that a packet may outlive whoever else uses the parser.
    [[maybe_unused]] static const bool sIsStarted = (xercesc::XMLPlatformUtils::Initialize(), true);

    // Checked before the conversion, which can make UTF-16 half as large again: a unit of two
    // bytes may need three in UTF-8.
    if (inBytes.size() > kLargestPacket) ThrowBadPacket("The packet is too large");
    const std::string text = ToPlainUTF8(inBytes);
    if (text.find('\0') != std::string::npos) ThrowBadPacket("The packet holds a zero character");
    CheckSizeOfTags(text);

    // Declared outside the call below, so that the blocks still exist when parser and source are
    // destroyed, also after an exception.
    const auto memory = std::make_shared<PacketMemory>();
    Document document;
    WithOwnExceptions([&] {
        xercesc::MemBufInputSource source(reinterpret_cast<const XMLByte*>(text.data()), text.size(), u"XMP",
                                          /*adoptBuffer=*/false, memory.get());
        // Overrules the encoding in the XML declaration, which may still say UTF-16 although the
        // text has been converted.
        source.setEncoding(u"UTF-8");
        // The parser reads straight from text, which must therefore stay unchanged until parse
        // returns.
        source.setCopyBufToStream(false);
        PacketParser parser(*memory);
        parser.parse(source);
        // The handler throws for fatal errors only; others are just counted, and then mXML stays
        // null and is refused below. The deleter gets a share of the memory, so that the tree is
        // released before its blocks are.
        if (parser.getErrorCount() == 0) document.mXML = {parser.adoptDocument(), {{}, memory}};
    });
    if (!document.mXML || !document.mXML->getDocumentElement()) ThrowBadPacket("The packet is not well-formed");
    // The first one in the order of the text is taken, be it the root or deeper; later ones are
    // ignored.
    ForEachElement(*document.mXML->getDocumentElement(), [&](xercesc::DOMElement& inElement) {
        if (!document.mRDF && IsNamed(inElement, kRDF, u"RDF")) document.mRDF = &inElement;
    });
    if (!document.mRDF) ThrowBadPacket("The packet has no rdf:RDF element");
    return document;
}

std::string Serialize(const Document& inDocument)
{
    return WithOwnExceptions([&] {
        xercesc::DOMImplementation& implementation = *inDocument.mXML->getImplementation();
        xercesc::MemoryManager* const memory = inDocument.mXML.get_deleter().mMemory.get();
        const Owned<xercesc::DOMLSSerializer> serializer(implementation.createLSSerializer(memory));
        // Only the root element is written, so instructions and comments around it are left out as
        // well.
        serializer->getDomConfig()->setParameter(xercesc::XMLUni::fgDOMXMLDeclaration, false);
        xercesc::MemBufFormatTarget target;
        // Declared after the target, so it is released before the target that it points to.
        const Owned<xercesc::DOMLSOutput> output(implementation.createLSOutput(memory));
        output->setEncoding(u"UTF-8");
        output->setByteStream(&target);
        if (!serializer->write(inDocument.mXML->getDocumentElement(), output.get()))
            ThrowBadPacket("The packet cannot be written");
        return std::string(reinterpret_cast<const char*>(target.getRawBuffer()), target.getLen());
    });
}

}
