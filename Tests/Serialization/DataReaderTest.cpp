/*
 * Writes values, sections and object references into an output tree, turns it into an input tree
 * and checks what a reader makes of it. Tests fill mOutput through mWriter, or directly where the
 * writer would not produce such data, and then call Read once to get the reader. Failures show in
 * three ways that the tests keep apart: a result code for a missing key, an exception for data of
 * the wrong form, and a report for a broken assertion.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/DataReaderImpl.h>
#include <Core/DataWriterImpl.h>
#include <Core/ObjectIDTable.h>
#include <Serialization/TestDocument.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace TestDocument;

namespace {

// A value whose type the writer does not recognise. The overrides only make the class complete,
// since writing it throws before anything is stored.
class OddValue : public SerializeableValueBase {
public:
    OddValue() : SerializeableValueBase(14) {}
    void FromText(const char*) override {}
    std::string ToUTF8Text() const override { return {}; }
    void Assign(const SerializeableValueBase&) override {}
    SerializeableValueBase* Clone() const override { return nullptr; }
    const ConstString& GetTypeString() const override { return mName; }

private:
    ConstString mName;
};

// What is written is read back directly, without becoming a text in between.
class DataReaderTest : public testing::Test {
protected:
    DataReaderTest() { RegisterClasses(); }
    ~DataReaderTest() override { BreakCircles(); }
    // Carries over what has been written so far, so all writing comes first. The tree and the
    // reader are members and outlive the reader that is returned.
    DataReader Read()
    {
        ToInputValue(mOutput, mInput);
        mReader.emplace(mInput);
        return *mReader;
    }
    OutputValueTree mOutput;
    DataWriterImpl mWriter{mOutput};
    InputValueTree mInput;
    std::optional<DataReaderImpl> mReader;
    TestReports mReports;
};

TEST_F(DataReaderTest, FieldsOfOneText)
{
    // Each text stands with the rectangle expected from it, or with none if it is refused. In the
    // second, 12abc reads as 12, the empty field and abc together yield a single 0, and the 6 lies
    // beyond the four values.
    const std::pair<const char*, std::optional<ParamRect>> texts[] = {{"0,0,720,480", ParamRect{0, 0, 720, 480}},
                                                                      {" 12,12abc,,abc,-5,6", ParamRect{12, 12, 0, -5}},
                                                                      {"0,0,720", {}},
                                                                      {",1,2,3,4", {}},
                                                                      {"1,2,3,", {}}};
    for (std::size_t index = 0; index < std::size(texts); ++index)
        mWriter.WriteValue(NumberedKey("Rect", index), std::string(texts[index].first));
    mWriter.WriteRect("Written", {10, 20, 110, 220});
    mWriter.WriteByteTriple("Color", 255, 128, 0);
    mWriter.WriteValue("Ratio", std::string("10,65547"));
    mWriter.WriteValue("Empty", std::string());
    const DataReader reader = Read();
    for (std::size_t index = 0; index < std::size(texts); ++index) {
        // The sevens show that a refused text leaves the rectangle untouched.
        ParamRect rect{7, 7, 7, 7};
        const std::string key = NumberedKey("Rect", index);
        if (texts[index].second) EXPECT_EQ(reader.ReadRect(key, rect), 0);
        else EXPECT_THROW(reader.ReadRect(key, rect), exInvalidDataFormat);
        EXPECT_EQ(rect, texts[index].second.value_or(ParamRect{7, 7, 7, 7})) << texts[index].first;
    }
    ParamRect rect;
    ParamColor color;
    PixelAspectRatio ratio;
    EXPECT_EQ(reader.ReadRect("Written", rect), 0);
    EXPECT_EQ(rect, (ParamRect{10, 20, 110, 220}));
    // An empty text counts as a missing key and not as bad data, and the rectangle keeps its
    // values.
    EXPECT_EQ(reader.ReadRect("Empty", rect), kResult_KeyNotFound);
    EXPECT_EQ(reader.ReadRect("Missing", rect), kResult_KeyNotFound);
    EXPECT_EQ(rect, (ParamRect{10, 20, 110, 220}));
    EXPECT_EQ(reader.ReadColor("Color", color), 0);
    // The first byte written is the lowest: 255 is 0xFF, 128 is 0x80 one byte higher, and the 0
    // lies above both.
    EXPECT_EQ(color.value, 0x000080FFu);
    EXPECT_EQ(reader.ReadPAR("Ratio", ratio), 0);
    EXPECT_EQ(ratio.GetDenominator(), 65547u);
    EXPECT_EQ(reader.ReadPixelAspectRatio("Ratio", ratio), 0);
    // ReadPixelAspectRatio keeps only 16 bits of the same text, 65547 - 65536 = 11, while ReadPAR
    // keeps the whole number.
    EXPECT_EQ(ratio.GetDenominator(), 11u);
}

TEST_F(DataReaderTest, ValuesWithTheirType)
{
    mWriter.WriteSerializeableValue("Double", SerializeableValue<double>(0.5));
    mWriter.WriteNthSerializeableValue("Item", 0, SerializeableValue<unsigned short>(65));
    EXPECT_THROW(mWriter.WriteSerializeableValue("Odd", OddValue()), exUnrecognizedSerializeableType);
    EXPECT_EQ(mReports.Take(), std::vector<std::string>{"assertion false: SwitchOnType(): unrecognized type."});
    const DataReader reader = Read();
    SerializeableValue<double> number(7);
    // The refused value left no key behind, and a missing key leaves the 7 in place.
    EXPECT_EQ(reader.ReadSerializeableValue("Odd", number), kResult_KeyNotFound);
    EXPECT_EQ(number.GetValue(), 7);
    EXPECT_EQ(reader.ReadSerializeableValue("Double", number), 0);
    EXPECT_EQ(number.GetValue(), 0.5);
    SerializeableValue<UTF16String> text;
    EXPECT_EQ(reader.ReconstructNthSerializeableValue(0, text), kResult_DocumentDone);
    // The stored type need not be the one asked for: the unsigned short comes back as its digits,
    // not as the character with that code.
    EXPECT_EQ(text.GetValue(), u"65");
    EXPECT_EQ(reader.ReconstructNthSerializeableValue(1, text), kResult_KeyNotFound);
}

TEST_F(DataReaderTest, SectionsAndLists)
{
    const std::vector<InterfaceRef<Shape>> shapes{MakeObject<Shape>(u"a"), {}, MakeObject<Shape>(u"b")};
    mWriter.WriteNestedItems("Shapes", DataWriter::WriteItemsFunc(shapes, "Shape"));
    mWriter.WriteNestedData("Section", [](DataWriter& ioWriter) {
        ioWriter.SetVersion(5);
        ioWriter.WriteInt("Number", 6);
    });
    mWriter.CreateNestedData("Section").WriteInt("Number", 7); // a second one does not count
    mWriter.WriteNestedData("Fields", DataWriter::SerializeOutFunc(*shapes[2].Get()));
    // References to an object 99 that does not exist, put into the tree directly because the
    // writer only refers to objects it is given.
    mOutput.mRoot.CreateValue("Missing", -1, UInt32(99));
    mOutput.mRoot.CreateSubGroup("Holes").CreateValue("Shape", 0, UInt32(99));
    const DataReader reader = Read();
    EXPECT_EQ(mReports.Take(), std::vector<std::string>{"assertion success: "});

    SInt32 number = 0;
    const auto read = [&number](UInt32 inVersion, DataReader& inReader) {
        // Combines version and result code: 50 means version 5 and result 0. The sum replaces the
        // 6 that ReadInt has put into number.
        number = 10 * static_cast<SInt32>(inVersion) + inReader.ReadInt("Number", number);
    };
    EXPECT_TRUE(reader.ReadNestedData("Section", true, read));
    EXPECT_EQ(number, 50);
    EXPECT_FALSE(reader.ReadNestedData("None", false, read));
    // The flag decides what a missing section means: false returns false without calling the
    // function, true throws.
    EXPECT_THROW(reader.ReadNestedData("None", true, read), exNestedDataNotFound);
    EXPECT_THROW(reader.ReadInt("Section", number), exInputValueTypeMismatch);
    EXPECT_THROW(reader.GetNestedData("Missing"), exInputValueTypeMismatch);

    // With the version of their class.
    EXPECT_TRUE(reader.ReadNestedData("Fields", true, DataReader::InSerializer(*shapes[0].Get())));
    EXPECT_EQ(shapes[0]->mName, u"b");

    std::vector<InterfaceRef<Shape>> read1, read2, holes;
    reader.ReadNestedItems("Shapes", DataReader::Inserter(read1));
    reader.ReadNestedItems("Shapes", DataReader::Inserter(read2));
    // The null between the two shapes leaves no gap in the list.
    ASSERT_EQ(read1.size(), 2u);
    EXPECT_EQ(read1[1]->mName, u"b");
    // Reading the list again gives the same objects, not new ones, because the reader keeps what
    // it has made for each reference.
    EXPECT_TRUE(read1[1] == read2[1]);
    EXPECT_FALSE(reader.ReconstructObject("Missing"));
    reader.ReadNestedItems("Holes", DataReader::Inserter(holes));
    // A reference that leads nowhere still takes its place as an empty item. It causes one of the
    // two reports below, ReconstructObject the other.
    EXPECT_EQ(holes.size(), 1u);
    EXPECT_EQ(mReports.Take(),
              (std::vector<std::string>{"assertion nestedValue != NULL: ", "assertion nestedValue != NULL: "}));
    EXPECT_THROW(reader.ReconstructNthObject(0), exObjectNotFound); // an object, not a reference to one
}

TEST_F(DataReaderTest, AnyNumberOfKeys)
{
    for (int count : {10, 100000}) {
        // Keys are written from the highest down. The second round writes into the same output, so
        // its last ten keys are there already and must not count twice.
        for (int index = count; index-- > 0;) mWriter.WriteInt(NumberedKey("Key", index), index);
        InputValueTree tree;
        ToInputValue(mOutput, tree);
        const DataReaderImpl reader(tree);
        EXPECT_EQ(tree.mRoot.GetValueCount(), static_cast<UInt32>(count));
        SInt32 sum = 0, number = 0;
        std::string_view key;
        for (UInt32 index = 0; reader.ReadNthValue(index, key); ++index) {
            EXPECT_EQ(reader.ReadInt(key, number), 0);
            // The remainder keeps the sum within 32 bits; the full sum for 100000 keys is
            // 4999950000. It does not depend on the order in which the keys are listed.
            sum = (sum + number) % 1000003;
        }
        EXPECT_EQ(sum, SInt64(count) * (count - 1) / 2 % 1000003);
        // A key has to match as a whole, not just as the beginning of others.
        EXPECT_EQ(reader.ReadInt("Key", number), kResult_KeyNotFound);
    }
}

TEST_F(DataReaderTest, WriterRefusesWhatCannotBeReadAgain)
{
    const auto shape = MakeObject<Shape>();
    EXPECT_ANY_THROW(mWriter.WriteObject("", shape));
    EXPECT_ANY_THROW(mWriter.WriteObject("Shape", {}));
    EXPECT_THROW(mWriter.WriteNthObject("Shape", 0, {}), Ulvo::NullInterfaceException);
    // A refused object leaves nothing behind, not even an empty entry.
    EXPECT_EQ(mOutput.mRoot.GetFirst(), nullptr);
}
}
