/*
 * Pins down how byte buffers behave as values and as Base64 text. Copies share one block of bytes
 * while equality goes by content, and each sample is encoded and decoded through both directions
 * of the conversion. MakeData passes an explicit length, so samples may hold bytes that are not
 * printable text.
 */
#include <Zephyrbase/BinaryData.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using ZB::BinaryData;

namespace {
BinaryData MakeData(std::string_view inBytes) { return BinaryData(inBytes.data(), inBytes.size()); }
}

TEST(BinaryData, SharesItsBytes)
{
    EXPECT_TRUE(BinaryData().IsEmpty());
    // No bytes means a null pointer, even when the buffer was made from a vector.
    EXPECT_EQ(BinaryData(std::vector<Ulvo::UInt8>()).GetData(), nullptr);
    const BinaryData data = MakeData("abc"), copy = data;
    EXPECT_EQ(copy.GetData(), data.GetData());
    EXPECT_EQ(MakeData("abc"), data);
    EXPECT_NE(MakeData("abd"), data);
    EXPECT_NE(BinaryData(), data);
    TestReports reports;
    // Null is accepted only together with size 0. The refusal both throws and leaves a report,
    // which Take must collect.
    EXPECT_THROW(BinaryData(nullptr, 1), qelcore::config::Error);
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"contract inData != NULL || inSize == 0: "});
}

TEST(BinaryData, Base64)
{
    // The last sample reaches the end of the alphabet: fb ff fe splits into the six-bit values 62,
    // 63, 63, 62, which is "+//+".
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"foobar", "Zm9vYmFy"}, {"\xfb\xff\xfe", "+//+"},
    };
    for (const auto& [bytes, text] : cases) {
        // Both outputs start filled, so the empty sample shows that old content is replaced.
        std::string encoded = "before";
        EXPECT_EQ(ZB::EncodeBinaryDataToUTF8String(MakeData(bytes), encoded), 0);
        EXPECT_EQ(encoded, text);
        BinaryData decoded = MakeData("before");
        EXPECT_EQ(ZB::DecodeBinaryDataFromUTF8String(text, decoded), 0);
        EXPECT_EQ(decoded, MakeData(bytes));
    }
}

TEST(BinaryData, Base64ReadsWhatOthersWrite)
{
    // Padding may be missing, short or spread out by white space; "Yg" alone already carries the
    // eight bits of the final 'b'.
    for (const std::string_view text : {"Zm9vYg", "Zm9vYg=", "Zm9vYg==", " Zm9v\r\n\tY g = =\n"}) {
        BinaryData decoded;
        EXPECT_EQ(ZB::Base64::Decode(text, decoded), 0) << text;
        EXPECT_EQ(decoded, MakeData("foob")) << text;
    }
    // A lone last character holds just six bits, too few for a byte. The explicit length 5 keeps
    // the trailing zero character, which a view of the plain literal would lose.
    for (const std::string_view text : std::initializer_list<std::string_view>{"Z",
                                                                               "Zm9vY",
                                                                               "=",
                                                                               "Z===",
                                                                               "Zg===",
                                                                               "Zm9v=",
                                                                               "Zg==Zg==",
                                                                               "Zm9-",
                                                                               "Zm9v&#10;",
                                                                               "Zm9v\xc3\xa9",
                                                                               {"Zm9v\0", 5}}) {
        BinaryData decoded = MakeData("before");
        EXPECT_EQ(ZB::Base64::Decode(text, decoded), ZB::kResult_InvalidBase64) << text;
        // A refused text leaves the output as it was.
        EXPECT_EQ(decoded, MakeData("before")) << text;
    }
}
