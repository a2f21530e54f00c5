/*
 * Reads an XML document from a file or a string into a tree of input values that live in the
 * tree's arena. A Xerces reader with limited memory reports elements to a handler, which keeps a
 * stack of the open ones; a value is completed and handed to its parent when its element ends.
 * Problems found by the handler, the file stream or the memory limit are thrown as ParseException
 * and become the Result of the parse, whereas running out of real memory leaves as std::bad_alloc.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/InputValue.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Hash.h>
#include <UlvoFoundation/Path.h>
#include <XML/XMLParser.h>
#include <algorithm>
#include <array>
#include <malloc.h>
#include <memory>
#include <new>
#include <qelcore/Debug.h>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/framework/MemoryManager.hpp>
#include <xercesc/parsers/SAX2XMLReaderImpl.hpp>
#include <xercesc/sax/InputSource.hpp>
#include <xercesc/sax/SAXException.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/BinInputStream.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/XMLUni.hpp>

namespace CV {
namespace {

struct ParseException {
    Result mResult;
}; // ends the parse
[[noreturn]] void ThrowMalformed() { throw ParseException{kResult_DocumentMalformed}; }

// The view refers to the reader's own buffer. Text needed after the callback has to be copied or
// converted.
std::u16string_view View(const XMLCh* inText) { return {inText, std::char_traits<char16_t>::length(inText)}; }

// "12abc" gives 12, and text without a leading digit gives 0, which callers treat as no ID or an
// unknown version.
UInt32 ParseDecimal(std::u16string_view inText) // up to the first character that is no digit
{
    UInt32 number = 0;
    for (const char16_t character : inText) {
        if (character < u'0' || character > u'9') break;
        number = number * 10 + (character - u'0');
    }
    return number;
}

Guid ParseGuid(std::u16string_view inText)
{
    // Anything after the 36 characters of a GUID is ignored.
    inText = inText.substr(0, 36);
    const Guid guid(inText);
    // Text that cannot be read also ends up as the null Guid, so that value is accepted only where
    // the text spells it out.
    if (guid == Guid() && inText != u"00000000-0000-0000-0000-000000000000") ThrowMalformed();
    return guid;
}

// These values index both name tables below, so the three must keep the same order and a new
// attribute needs a name in each table.
enum Attribute {
    kVersion,
    kObjectRef,
    kObjectURef,
    kEncoding,
    kObjectID,
    kObjectUID,
    kClassID,
    kIndex,
    kChecksum,
    kAttributeCount
};
using AttributeTexts = std::array<std::u16string_view, kAttributeCount>; // data() is null where there is none
constexpr AttributeTexts kAttributeNames{u"Version",   u"ObjectRef", u"ObjectURef", u"Encoding", u"ObjectID",
                                         u"ObjectUID", u"ClassID",   u"Index",      u"Checksum"};
// The names for version 2. Here "objectid" fills both kObjectRef and kObjectID, and MakeValue
// tells them apart: with a version the element is an object, without one it is a reference.
constexpr AttributeTexts kAttributeNames2{u"version",   u"objectid", u"ObjectURef", u"encoding", u"objectid",
                                          u"ObjectUID", u"classid",  u"Index",      u"Checksum"};

class XercesHandler : public xercesc::DefaultHandler { // builds the tree
public:
    explicit XercesHandler(InputValueTree& ioTree) : mTree(ioTree) {}

    void startElement(const XMLCh*, const XMLCh*, const XMLCh* inName, const xercesc::Attributes& inAttributes) override
    {
        if (!mNames) return StartRoot(View(inName), inAttributes);
        // Neither the root nor the new element is in mOpen, hence the 2: the first element below
        // the root has depth 2. Values other than composites take no children.
        if (mOpen.size() + 2 > kDeepestElement ||
            (!mOpen.empty() && mOpen.back().mValue->GetType() != kInputValueType_Composite))
            ThrowMalformed();
        // The attributes alone settle the kind of value; its text is filled in when the element
        // ends.
        mOpen.push_back(inAttributes.getLength() == 0 ? MakeText() : MakeValue(FindTexts(inAttributes)));
        // Also drops what the parent has gathered so far, such as the white space before a child.
        mText.clear();
    }

    void characters(const XMLCh* inText, XMLSize_t inLength) override
    {
        // The reader may deliver one text in several pieces, so they are appended. Text directly
        // below the root is ignored.
        if (!mOpen.empty()) mText.append(inText, inLength);
    }

    void endElement(const XMLCh*, const XMLCh*, const XMLCh* inName) override
    {
        // With no element open, the one that ends is the root.
        if (mOpen.empty()) return mTree.mRoot.Complete(mTree.mArena);
        const auto [value, isIndexed] = mOpen.back();
        // Removed before the parent is looked up, since the parent is then the last one on the
        // stack.
        mOpen.pop_back();
        // Must come before mText is cleared, which still holds the text of this element.
        Complete(*value);
        mText.clear();
        CompositeInputValue& parent =
            mOpen.empty() ? mTree.mRoot : static_cast<CompositeInputValue&>(*mOpen.back().mValue);
        const std::string_view key = ToUTF8(View(inName));
        if (key.size() != View(inName).size()) ThrowMalformed(); // keys with other characters than ASCII's are encoded
        const ElementName& name = mTree.mNames.Find(key);
        if (isIndexed) parent.InsertIndexed(name, *value);
        else parent.Insert(name, *value);
    }

    // Errors that the reader could recover from end the parse too.
    void error(const xercesc::SAXParseException&) override { ThrowMalformed(); }
    void fatalError(const xercesc::SAXParseException&) override { ThrowMalformed(); }

private:
    struct OpenValue {
        InputValueBase* mValue;
        bool mIsIndexed;
    };

    // The version decides which names apply, so it is looked up under both spellings first.
    // Version 2 takes the second table and higher ones the first; a missing version counts as 0
    // and is refused like 1.
    void StartRoot(std::u16string_view inName, const xercesc::Attributes& inAttributes)
    {
        if (inName != u"ArdentisData" && inName != u"ardentis.xml.root") ThrowMalformed();
        const XMLCh* version = inAttributes.getValue(kAttributeNames[kVersion].data());
        if (!version) version = inAttributes.getValue(kAttributeNames2[kVersion].data());
        const UInt32 number = version ? ParseDecimal(View(version)) : 0;
        if (number < 2) throw ParseException{kResult_DocumentVersion};
        mNames = number == 2 ? &kAttributeNames2 : &kAttributeNames;
    }

    AttributeTexts FindTexts(const xercesc::Attributes& inAttributes) const
    {
        // The views start with null data, while an attribute with empty text has a pointer and
        // length 0. That is how Index="" still counts as present.
        AttributeTexts texts;
        for (XMLSize_t index = 0; index < inAttributes.getLength(); ++index) {
            const std::u16string_view name = View(inAttributes.getQName(index));
            // Goes on after a match, because one name can stand for two attributes in version 2.
            // Unknown names are passed over.
            for (std::size_t attribute = 0; attribute < kAttributeCount; ++attribute)
                if ((*mNames)[attribute] == name) texts[attribute] = View(inAttributes.getValue(index));
        }
        return texts;
    }

    OpenValue MakeText() { return {&mTree.mArena.Make<AtomicInputValue>(std::string_view()), false}; }

    // The order of the tests matters: the version comes first, since an object of version 2 also
    // has its kObjectRef text filled in.
    OpenValue MakeValue(const AttributeTexts& inTexts)
    {
        const auto has = [&inTexts](Attribute inAttribute) { return inTexts[inAttribute].data() != nullptr; };
        ValueArena& arena = mTree.mArena;
        if (has(kVersion)) {
            auto& value = arena.Make<CompositeInputValue>();
            value.SetVersion(ParseDecimal(inTexts[kVersion]));
            const UInt32 id = ParseDecimal(inTexts[kObjectID]);
            // If both IDs are given, the number wins and the unique one is not read.
            const bool isUnique = has(kObjectUID) && !has(kObjectID);
            // A composite without an ID is a plain group of values and needs no class.
            if (id == 0 && !isUnique) return {&value, has(kIndex)};
            if (!has(kClassID)) ThrowMalformed();
            const Guid uid = isUnique ? ParseGuid(inTexts[kObjectUID]) : Guid();
            value.SetIDs(&arena.Make<StoredIDs>(ParseGuid(inTexts[kClassID]), uid, id));
            // Of several objects with one unique ID, the first keeps its place in the table.
            if (isUnique) mTree.mEntries.try_emplace(uid, InputValueEntry{&value, {}});
            // Objects count as indexed even without an Index attribute.
            return {&value, true};
        }
        if (has(kObjectRef)) {
            const UInt32 id = ParseDecimal(inTexts[kObjectRef]);
            if (id == 0) ThrowMalformed();
            return {&arena.Make<ObjectRefInputValue>(id, has(kIndex)), has(kIndex)};
        }
        if (has(kObjectURef))
            return {&arena.Make<UniqueObjectRefInputValue>(ParseGuid(inTexts[kObjectURef]), has(kIndex)), has(kIndex)};
        if (has(kEncoding)) {
            if (inTexts[kEncoding] != u"base64") throw ParseException{kResult_EncodingUnknown};
            if (!has(kChecksum)) throw ParseException{kResult_ChecksumMissing};
            // The block is still empty here; Complete decodes the text into it and compares the
            // checksum.
            return {&arena.Make<BinaryInputValue>(mTree.mBlocks.emplace_back(), ParseDecimal(inTexts[kChecksum])),
                    false};
        }
        return MakeText();
    }

    // Runs when the element ends and its text is whole. Composites are closed, texts and binary
    // data are filled in, and references ignore any text they have.
    void Complete(InputValueBase& ioValue)
    {
        if (ioValue.GetType() == kInputValueType_Composite)
            return static_cast<CompositeInputValue&>(ioValue).Complete(mTree.mArena);
        if (mText.empty()) return;
        // The text goes into the arena because the result of ToUTF8 is overwritten by the next
        // call.
        if (ioValue.GetType() == kInputValueType_Atomic)
            static_cast<AtomicInputValue&>(ioValue) = AtomicInputValue(mTree.mArena.Keep(ToUTF8(mText)));
        else if (ioValue.GetType() == kInputValueType_Binary) {
            ZB::BinaryData& data = mTree.mBlocks.back(); // nothing else stands in a binary value
            if (const Result result = ZB::Base64::Decode(ToUTF8(mText), data); !ResultSucceeded(result))
                throw ParseException{result};
            Ulvo::CRCHashValue hash;
            // Taken over the decoded bytes, as XMLValueIterator::AddBinary does before it encodes
            // them.
            hash.AddData(data.GetData(), data.GetSize());
            if (hash.GetChecksum() != static_cast<BinaryInputValue&>(ioValue).mChecksum)
                throw ParseException{kResult_ChecksumMismatch};
        }
    }

    // Narrows all units on trial and combines their bits: "ab" gives 0x61 | 0x62 = 0x63, below
    // 0x80, so the narrowed text is already UTF-8. A single unit from 0x80 up makes the sum fail
    // the test, and the whole text is converted properly.
    std::string_view ToUTF8(std::u16string_view inText) // until the next call
    {
        // The buffer may be longer than this text, so the result below takes its length from
        // inText.
        if (mNarrow.size() < inText.size()) mNarrow.resize(inText.size());
        char16_t all = 0;
        for (std::size_t index = 0; index < inText.size(); ++index) {
            all |= inText[index];
            mNarrow[index] = static_cast<char>(inText[index]);
        }
        if (all < 0x80) return {mNarrow.data(), inText.size()};
        return mNarrow = qelcore::utility::UTF16to8(inText);
    }

    InputValueTree& mTree;
    const AttributeTexts* mNames = nullptr; // of this version of the format; null before the root
    std::vector<OpenValue> mOpen;           // the elements below the root, the innermost last
    std::u16string mText;                   // of the innermost one
    std::string mNarrow;
};

// For the parser, which keeps some hundred bytes for every different name. A document of nothing else must not fill the
// memory.
class LimitedMemory : public xercesc::MemoryManager {
public:
    // The limit is eight times the document plus 32 MiB: a document of 1 MiB may use 40 MiB.
    explicit LimitedMemory(UInt64 inDocumentSize) : mLeft(8 * static_cast<SInt64>(inDocumentSize) + (32 << 20)) {}
    void* allocate(XMLSize_t inSize) override
    {
        if (static_cast<SInt64>(inSize) > mLeft) ThrowMalformed();
        void* const block = ::operator new(inSize);
        // Counts the usable size of the block, because deallocate is not told a size and has to
        // give back the same amount. That can be more than was asked for, so mLeft may fall a
        // little below zero, which the signed type allows.
        mLeft -= ::malloc_usable_size(block);
        return block;
    }
    void deallocate(void* inBlock) override
    {
        mLeft += ::malloc_usable_size(inBlock);
        ::operator delete(inBlock);
    }
    // The catch blocks in ParseInputSource run after this object is gone, so exceptions must not
    // keep their texts in its memory.
    xercesc::MemoryManager* getExceptionMemoryManager() override { return xercesc::XMLPlatformUtils::fgMemoryManager; }

private:
    SInt64 mLeft;
};

class FileBinInputStream : public xercesc::BinInputStream {
public:
    FileBinInputStream(const UTF16String& inPath, const IProgressRef& inProgress)
        : mProgress(inProgress, static_cast<SInt64>(Ulvo::File::SizeOnDisk(inPath)))
    {
        // A constructor has no result to return; the exception carries that of the file to the
        // caller of the parse.
        if (const Result result = mFile.Create(inPath, Ulvo::File::kAccess_Read); !ResultSucceeded(result))
            throw ParseException{result};
    }
    XMLFilePos curPos() const override { return mPosition; }
    // A size of 0 tells the reader that the document has ended. Progress advances with every read,
    // which is also where a cancellation is noticed.
    XMLSize_t readBytes(XMLByte* outBytes, XMLSize_t inSize) override
    {
        std::size_t size = 0;
        if (const Result result = mFile.Read(outBytes, inSize, size); !ResultSucceeded(result))
            throw ParseException{result};
        mPosition += size;
        if (mProgress.Advance(static_cast<SInt64>(size))) throw ParseException{kResult_Canceled};
        return size;
    }
    const XMLCh* getContentType() const override { return nullptr; }

private:
    Ulvo::File mFile;
    ProgressRange mProgress;
    XMLFilePos mPosition = 0;
};

class FileInputSource : public xercesc::InputSource {
public:
    FileInputSource(const UTF16String& inPath, const IProgressRef& inProgress) : mPath(inPath), mProgress(inProgress) {}
    // The reader takes over the stream and deletes it.
    xercesc::BinInputStream* makeStream() const override { return new FileBinInputStream(mPath, mProgress); }

private:
    // References, not copies: the source must not outlive the arguments of ParseFile.
    const UTF16String& mPath;
    const IProgressRef& mProgress;
};

// The library writes no document type declaration, and the entities of one can cost time and memory without end.
// A handler would not be told of every declaration.
class ReaderWithoutDocumentType : public xercesc::SAX2XMLReaderImpl {
public:
    using SAX2XMLReaderImpl::SAX2XMLReaderImpl;
    void doctypeDecl(const xercesc::DTDElementDecl&, const XMLCh*, const XMLCh*, bool, bool) override
    {
        ThrowMalformed();
    }
};

// After a failure outTree keeps whatever had been built by then, so the caller must look at the
// result before using it.
Result ParseInputSource(const xercesc::InputSource& inSource, UInt64 inSize, InputValueTree& outTree)
{
    using xercesc::XMLUni;
    try {
        // Declared before the reader, which gives its blocks back to it when destroyed.
        LimitedMemory memory(inSize);
        const auto reader = std::make_unique<ReaderWithoutDocumentType>(&memory);
        // The fastest for documents without a schema.
        reader->setProperty(XMLUni::fgXercesScannerName, const_cast<XMLCh*>(XMLUni::fgDGXMLScanner));
        // With namespaces off, the handler goes by the qualified names: the third argument of its
        // callbacks and getQName.
        for (const XMLCh* const feature :
             {XMLUni::fgSAX2CoreValidation, XMLUni::fgSAX2CoreNameSpaces, XMLUni::fgXercesSchema,
              XMLUni::fgXercesSchemaFullChecking, XMLUni::fgSAX2CoreNameSpacePrefixes, XMLUni::fgXercesLoadExternalDTD})
            reader->setFeature(feature, false);
        reader->setFeature(XMLUni::fgXercesDisableDefaultEntityResolution, true); // a document reads no other file
        XercesHandler handler(outTree);
        reader->setContentHandler(&handler);
        reader->setDeclarationHandler(&handler); // without one the reader hears of no declaration
        reader->setErrorHandler(&handler);
        reader->parse(inSource);
        return kResult_DocumentDone;
    } catch (const ParseException& exception) {
        return exception.mResult;
    } catch (const xercesc::XMLException&) {
        return kResult_DocumentMalformed;
    } catch (const xercesc::SAXException&) {
        return kResult_DocumentMalformed;
    } catch (const xercesc::OutOfMemoryException&) {
        // Lack of memory says nothing about the document, so it is not reported as malformed.
        throw std::bad_alloc();
    }
}

}

Result XMLParser::ParseFile(const UTF16String& inFilePath, const IProgressRef& inProgress, InputValueTree& outTree)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    if (!Ulvo::PathUtils::IsValidPath(inFilePath)) return kResult_InvalidPath;
    // A path that exists is taken in whatever form it has; the form is checked only when nothing
    // is found there.
    if (!Ulvo::PathUtils::ExistsOnDisk(inFilePath) && !Ulvo::PathUtils::IsNormalizedPath(inFilePath))
        return kResult_PathNotNormalized;
    return ParseInputSource(FileInputSource(inFilePath, inProgress), Ulvo::File::SizeOnDisk(inFilePath), outTree);
}

Result XMLParser::ParseString(const std::string& inText, const IProgressRef&, InputValueTree& outTree)
{
    // The source reads inText in place, and "text" is just the ID that Xerces wants for it.
    return ParseInputSource(
        xercesc::MemBufInputSource(reinterpret_cast<const XMLByte*>(inText.data()), inText.size(), "text"),
        inText.size(), outTree);
}
}
