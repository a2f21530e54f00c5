/*
 * Pins down how text becomes a value of each type, including text that is malformed or out of
 * range, where the result is a value and not an error.
 */
#include <CV/Core/Conversion.h>
#include <gtest/gtest.h>

using namespace CV;

namespace {

template <class T> T Convert(const char* inText)
{
    // Starts at zero or empty, so a result of 0 does not show whether the conversion wrote it.
    T value{};
    Conversion::Result(inText, value);
    return value;
}

TEST(ConversionTest, ReadsWhatItCanAndNeverFails)
{
    EXPECT_EQ(Convert<SInt32>("42abc"), 42);
    EXPECT_EQ(Convert<SInt32>("abc"), 0);
    EXPECT_EQ(Convert<SInt32>("0x10"), 0);
    // Too large for 32 bits stops at the maximum, but the narrower types below wrap: 70000 - 65536
    // = 4464 and 300 - 256 = 44.
    EXPECT_EQ(Convert<SInt32>("99999999999"), 2147483647);
    EXPECT_EQ(Convert<UInt32>("-1"), 4294967295u);
    EXPECT_EQ(Convert<short>(" -7"), -7);
    EXPECT_EQ(Convert<short>("70000"), 4464);
    EXPECT_EQ(Convert<unsigned short>("65537"), 1);
    EXPECT_EQ(Convert<char>("65"), 'A');
    EXPECT_EQ(Convert<unsigned char>("300"), 44);
    EXPECT_EQ(Convert<SInt64>("-9000000000"), -9000000000);
    EXPECT_EQ(Convert<UInt64>("18446744073709551615"), 18446744073709551615u);
    EXPECT_EQ(Convert<double>("1e3"), 1000.0);
    EXPECT_EQ(Convert<float>("0.1"), 0.1f);
    EXPECT_TRUE(Convert<bool>("true"));
    for (const char* text : {"true ", "True", "1", ""}) EXPECT_FALSE(Convert<bool>(text)) << text;
    EXPECT_EQ(Convert<UTF16String>("\xC3\xA4"), u"\u00E4");
    // Entities are left as they are; the conversion does not decode them.
    EXPECT_EQ(Convert<std::string>("a&amp;b"), "a&amp;b");
    EXPECT_EQ(Convert<Guid>("ffffffff-ffff-ffff-ffff-ffffffffffff"), kMediaType_Any);
    EXPECT_EQ(Convert<Guid>("none"), Guid());
}

}
