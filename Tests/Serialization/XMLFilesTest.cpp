/*
 * Sends a number and a shape object through the XML reader and writer classes, created by class
 * ID, and checks that they come back unchanged. The first test writes one temporary file twice,
 * reads it back and deletes it at the end. The second does the same with a string.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/XMLFiles.h>
#include <Serialization/TestDocument.h>
#include <UlvoFoundation/File.h>
#include <gtest/gtest.h>

using namespace TestDocument;

namespace {

template <class T> InterfaceRef<T> Create(const Guid& inClassID)
{
    return InterfaceRef<T>(Ulvo::CreateClassInstanceRef(inClassID));
}

TEST(XMLFilesTest, HostsReadWhatTheyWrote)
{
    RegisterClasses();
    const UTF16String path = Ulvo::File::MakeUniqueTempPath(u"XMLFilesTest.xml");
    const auto shape = MakeObject<Shape>(u"first");
    {
        const auto writer = Create<IXMLFileWriter>(kXMLFileWriterClassID);
        ASSERT_EQ(writer->WriteToFile(path), kResult_DocumentDone);
        // Without data the file holds the XML declaration (39 bytes with its line break), the
        // opening tag (27) and the closing tag (16), so 82 bytes.
        EXPECT_EQ(Ulvo::File::SizeOnDisk(path), 39u + 27u + 16u); // three lines
        writer->GetDataWriter()->WriteInt("Number", 7);
        writer->GetDataWriter()->WriteObject("Shape", shape);
        ASSERT_EQ(writer->WriteToFile(path), kResult_DocumentDone);
        // The path goes on below a regular file, so there is no folder to write into.
        EXPECT_EQ(writer->WriteToFile(path + u"/none"), kResult_PathNotFound);
    }
    // Declared outside the block, because the document must stay readable after its reader is
    // released.
    ObjectPtr<DataReader> document;
    {
        const auto reader = Create<IXMLFileReader>(kXMLFileReaderClassID);
        EXPECT_FALSE(ResultSucceeded(reader->ReadFromFile(path + u".none")));
        // A failed read leaves no document behind, and the same reader can still be used for the
        // next file.
        EXPECT_EQ(reader->GetDataReader(), nullptr);
        ASSERT_EQ(reader->ReadFromFile(path), kResult_DocumentDone);
        document = reader->GetDataReader();
    }
    SInt32 number = 0;
    EXPECT_EQ(document->ReadInt("Number", number), 0);
    EXPECT_EQ(number, 7);
    EXPECT_EQ(document->ReadInterface<Shape>("Shape")->mName, u"first");
    Ulvo::File::Delete(path);
}

TEST(XMLFilesTest, ObjectsAsTexts)
{
    RegisterClasses();
    // The object is stored under this key, so writing and reading must use the same one.
    const ImmutableString key = ImmutableString::CreateStatic("Shape");
    std::string text;
    UlvoUnknownRef object;
    ASSERT_EQ(Create<IXMLStringWriter>(kXMLStringWriterClassID)->WriteToString(MakeObject<Shape>(u"first"), key, text),
              kResult_DocumentDone);
    ASSERT_EQ(Create<IXMLStringReader>(kXMLStringReaderClassID)->ReadFromString(text, key, object), 0);
    EXPECT_EQ(InterfaceRef<Shape>(object)->mName, u"first");
}
}
