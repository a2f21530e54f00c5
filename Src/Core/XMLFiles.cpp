/*
 * Reads and writes XML documents in files and strings. The file classes hold a value tree and hand
 * out a reader or writer over it: ReadFromFile has to succeed before GetDataReader gives the new
 * document, and what goes in through GetDataWriter reaches the disk with WriteToFile. The string
 * classes keep no state and leave whole objects to Serializer.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Results.h>
#include <CV/Core/XMLFiles.h>
#include <Core/CreatableClass.h>
#include <Core/DataReaderImpl.h>
#include <Core/DataWriterImpl.h>
#include <Core/ObjectIDTable.h>
#include <Core/Serializer.h>
#include <XML/XMLParser.h>
#include <XML/XMLWriter.h>
#include <qelcore/Debug.h>

namespace CV {

class XMLFileReader : public IXMLFileReader {
    ULVO_OBJECT(XMLFileReader, IXMLFileReader)
public:
    Result ReadFromFile(const UTF16String& inPath) override
    {
        // Each call parses into a document of its own, so a failed one leaves the reader of an
        // earlier file in place.
        const auto document = std::make_shared<Document>();
        const Result result = XMLParser::ParseFile(inPath, {}, document->mTree);
        if (!ResultSucceeded(result)) return result;
        document->mReader.emplace(document->mTree);
        // Points to the reader but shares ownership of the whole document: a caller that keeps the
        // reader keeps the tree under it too, even after this object has gone or read another
        // file.
        mDataReader = ObjectPtr<DataReader>(document, &*document->mReader);
        return result;
    }
    ObjectPtr<DataReader> GetDataReader() override { return mDataReader; }

private:
    struct Document { // as long as somebody reads it
        // Declared before the reader that refers to it, so it is destroyed after it.
        InputValueTree mTree;
        std::optional<DataReaderImpl> mReader;
    };
    ObjectPtr<DataReader> mDataReader;
};

class XMLFileWriter : public IXMLFileWriter {
    ULVO_OBJECT(XMLFileWriter, IXMLFileWriter)
public:
    ObjectPtr<DataWriter> GetDataWriter() override { return ObjectPtr<DataWriter>(mDocument, &mDocument->mWriter); }
    Result WriteToFile(const UTF16String& inPath) override
    {
        Ulvo::ReplacementFile file(inPath);
        Result result = file.Create();
        if (ResultSucceeded(result)) result = WriteXMLFile(mDocument->mTree, file);
        // Any kind of success becomes this one result; failures of Create and of the writing pass
        // through unchanged.
        return ResultSucceeded(result) ? kResult_DocumentDone : result;
    }

private:
    struct Document {
        OutputValueTree mTree;
        DataWriterImpl mWriter{mTree};
    };
    const ObjectPtr<Document> mDocument = std::make_shared<Document>();
};

class XMLStringReader : public IXMLStringReader {
    ULVO_OBJECT(XMLStringReader, IXMLStringReader)
public:
    Result ReadFromString(const std::string& inText, const ImmutableString& inKey, UlvoUnknownRef& outObject) override
    {
        return Serializer::LoadObject(inText, inKey, {}, outObject);
    }
};

class XMLStringWriter : public IXMLStringWriter {
    ULVO_OBJECT(XMLStringWriter, IXMLStringWriter)
public:
    Result WriteToString(const UlvoUnknownRef& inObject, const ImmutableString& inKey, std::string& outText) override
    {
        return Serializer::SaveObject(inObject, inKey, {}, 0, outText);
    }
};

CV_CREATABLE_CLASS(XMLFileReader)
CV_CREATABLE_CLASS(XMLFileWriter)
CV_CREATABLE_CLASS(XMLStringReader)
CV_CREATABLE_CLASS(XMLStringWriter)
}
