/*
 * Builds trees of output values by hand and compares the XML that the writer makes of them,
 * including trees that stored objects would not produce. One group of tests looks at the text
 * through a string stream. The other uses a sink that records block sizes and can fail, to see
 * when the writer hands data on and when it gives up.
 */
#include <CV/Core/SerializationErrors.h>
#include <Core/FileDataSink.h>
#include <Core/OutputValue.h>
#include <XML/XMLWriter.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <sstream>

using namespace CV;

namespace {

// Keeps the size of each block instead of its bytes and can fail at a chosen one. The size is
// recorded before the comparison, so mFailsAt counts from 1 and its default of 0 matches no block.
class BlockSink : public DataSink {
public:
    Result Write(const char* inData, UInt32 inSize) override
    {
        mBlocks.push_back(inSize);
        return mBlocks.size() == mFailsAt ? -7 : 0;
    }
    std::vector<UInt32> mBlocks;
    std::size_t mFailsAt = 0;
};

std::string Write(OutputValueTree& ioTree)
{
    std::ostringstream stream;
    StreamDataSink sink(stream);
    EXPECT_EQ(XMLWriter(sink).Write(ioTree), kResult_DocumentDone);
    const std::string text = stream.str();
    // Skips the 13 characters of the search text itself, so that the result starts after the line
    // break of the opening tag and ends before the last closing tag.
    const std::size_t start = text.find("Version=\"3\">\n") + 13;
    return text.substr(start, text.rfind("</") - start);
}

TEST(XMLWriterTest, WritesWhatNoObjectNeeds)
{
    OutputValueTree tree;
    EXPECT_EQ(Write(tree), "");
    // Values have no index, and a document keeps only one of them.
    tree.mRoot.CreateValue("Text", 0, std::string_view("a"));
    tree.mRoot.CreateValue("Text", 1, std::string_view("b"));
    // Entries with index -1 come out first, sorted by key (A before Z), followed by the others in
    // the order of their indices 0, 1 and 2. The second Z and the empty Data are left out.
    tree.mRoot.CreateSubGroup("Section", 2);
    tree.mRoot.CreateValue("Z", -1, std::string_view("first"));
    tree.mRoot.CreateValue("Z", -1, std::string_view("second"));
    tree.mRoot.CreateValue("A", -1, UInt32(5));
    tree.mRoot.CreateValue("Data", -1, BinaryData());
    TestReports reports;
    // The second round shows that writing leaves the tree as it was: text and report are the same
    // again.
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(Write(tree), "\t<A ObjectRef=\"5\"/>\n\t<Z>first</Z>\n\t<Text>a</Text>\n\t<Text>b</Text>\n\t<Section "
                               "Version=\"1\" Index=\"2\">\n\t</Section>\n");
        EXPECT_EQ(reports.Take(), std::vector<std::string>{"assertion success: "});
    }
}

TEST(XMLWriterTest, WritesNoNameThatReadersRefuse)
{
    TestReports reports;
    // A space, a digit at the start, markup and a letter outside ASCII each make a key unusable.
    for (const char* key : {"My Key", "1st", "a<b", "\xC3\xA4"}) {
        OutputValueTree tree;
        tree.mRoot.CreateValue(key, -1, UInt32(5));
        BlockSink sink;
        EXPECT_EQ(XMLWriter(sink).Write(tree), kResult_DocumentUnreadable) << key;
        // The document is given up before its first block is handed on, so not even the XML
        // declaration reaches the sink.
        EXPECT_TRUE(sink.mBlocks.empty());
        EXPECT_EQ(reports.Take(), std::vector<std::string>{"assertion ValidateKey(inKey): "});
    }
    OutputValueTree tree;
    tree.mRoot.CreateValue("_49_.b-c:D", -1, UInt32(5));
    EXPECT_NE(Write(tree), "");
}

TEST(XMLWriterTest, LeavesOutWhatNoDocumentCanHold)
{
    // The explicit length 7 keeps the text from ending at its null byte. Control characters other
    // than the tab are dropped, while 0x7F stays. Dropped as well are the lone lead byte C3, the
    // encoded surrogate ED A0 80, the byte FF and the noncharacters U+FFFE and U+FFFF; U+FFFD is
    // an ordinary character and stays. A text of which nothing is left still gives an empty
    // element.
    const std::pair<std::string, std::string> texts[] = {{std::string("a\0b\x01\x1F\x7F\t", 7), "ab\x7F\t"},
                                                         {"\xC3\xA4\xC3|\xED\xA0\x80|\xFF", "\xC3\xA4||"},
                                                         {"\xEF\xBF\xBE\xEF\xBF\xBF\xEF\xBF\xBD", "\xEF\xBF\xBD"},
                                                         {"\xFF", ""}};
    for (const auto& [text, written] : texts) {
        OutputValueTree tree;
        tree.mRoot.CreateValue("A", -1, std::string_view(text));
        EXPECT_EQ(Write(tree), "\t<A>" + written + "</A>\n");
    }
}

TEST(XMLWriterTest, HandsOnWholeBlocksUntilTheSinkFails)
{
    OutputValueTree tree;
    for (int count = 0; count < 3; ++count)
        tree.mRoot.CreateValue("A", count, std::string_view(std::string(100000, 'x')));
    BlockSink sink;
    EXPECT_EQ(XMLWriter(sink).Write(tree), kResult_DocumentDone);
    // Each line adds 9 bytes to its 100000: a tab, both tags and a line break. With 82 bytes for
    // the frame the document has 300109 bytes, which makes two full blocks and a rest of 37965.
    EXPECT_EQ(sink.mBlocks, (std::vector<UInt32>{131072, 131072, 300000 + 3 * 9 + 39 + 27 + 16 - 2 * 131072}));
    // Block 1 fails while values are still being written, block 3 is the last rest. Either way the
    // sink's own result comes back and no further block follows.
    for (const std::size_t block : {1, 3}) {
        BlockSink failing;
        failing.mFailsAt = block;
        EXPECT_EQ(XMLWriter(failing).Write(tree), -7);
        EXPECT_EQ(failing.mBlocks.size(), block);
    }
}

TEST(XMLWriterTest, WritesNothingThatNestsTooDeeplyToBeRead)
{
    OutputValueTree tree;
    CompositeOutputValue* section = &tree.mRoot;
    // Counting starts at 2 because the root element is level 1. The loop ends exactly at the
    // deepest level allowed, so the value added afterwards is one level too deep.
    for (UInt32 level = 2; level <= kDeepestElement; ++level) section = &section->CreateSubGroup("A");
    EXPECT_NE(Write(tree), "");
    section->CreateValue("A", -1, UInt32(1));
    BlockSink sink;
    EXPECT_EQ(XMLWriter(sink).Write(tree), kResult_DocumentUnreadable);
}
}
