/*
 * Checks conversion between UTF-8 and UTF-16, case folding, the filling in of arguments, and the
 * writing and reading of numbers. Invalid text and unreadable numbers raise no error: bad units
 * are dropped and numbers fall back to zero or to the nearest limit. For floating point the C
 * library provides the expected results at run time, while the integer cases are listed in a
 * table.
 */
#include <qelcore/String.h>

#include <gmock/gmock.h>

#include <bit>
#include <cmath>
#include <cstdio>
#include <limits>
#include <locale>
#include <random>
#include <string>

using namespace qelcore;
using namespace qelcore::utility;

TEST(Text, ConvertsBothWays)
{
    // The last text holds the highest code point and a noncharacter, both of which are valid and
    // must survive.
    for (const char* const text : {"", "Clip 1", "Müller", "日本語", "🎬 take", "a\U0010FFFF\uFFFF"})
        EXPECT_EQ(UTF16to8(UTF8to16(text)), text);
    EXPECT_EQ(UTF8to16("ü🎬"), u"ü🎬");
    // With an explicit length a zero character is ordinary text.
    EXPECT_EQ(UTF8to16(std::string_view("a\0b", 3)), std::u16string_view(u"a\0b", 3));
    EXPECT_EQ(AsciiToUTF16("Halvorn"), u"Halvorn");
}

TEST(Text, DropsOnlyWhatIsNotValid)
{
    // In order: a stray continuation byte, a lead byte without one, an overlong form, an encoded
    // surrogate, a value above U+10FFFF, a sequence cut off at the end, and a byte that never
    // occurs. The literals are split because "b" would otherwise be read as another hex digit.
    for (const char* const text : {"a\x80"
                                   "b",
                                   "a\xC3"
                                   "b",
                                   "a\xC0\x80"
                                   "b",
                                   "a\xED\xA0\x80"
                                   "b",
                                   "a\xF5\x80\x80\x80"
                                   "b",
                                   "ab\xE2\x82",
                                   "a\xFF"
                                   "b"}) {
        EXPECT_EQ(UTF8to16(text), u"ab") << testing::PrintToString(text);
    }
    // Surrogates without a partner: a high one, a low one, a high one at the end, and a pair in
    // the wrong order.
    for (const std::u16string_view text : {u"a\xD800"
                                           u"b",
                                           u"a\xDC00"
                                           u"b",
                                           u"ab\xD83C",
                                           u"\xDC00\xD800"
                                           u"ab"})
        EXPECT_EQ(UTF16to8(text), "ab");
    // The first high surrogate is dropped alone; the second still pairs with the low one behind
    // it.
    EXPECT_EQ(UTF16to8(u"\xD83C\xD83C\xDFAC"), "🎬");
}

TEST(Text, NamesThatDifferInCaseFoldToTheSame)
{
    EXPECT_EQ(FoldCase(u"ÄÖÜ Ω Ж Clip"), FoldCase(u"äöü ω ж cLIP"));
    // These letters take two UTF-16 units each, so folding unit by unit would miss them.
    EXPECT_EQ(FoldCase(u"\U00010400"), FoldCase(u"\U00010428"));
    EXPECT_NE(FoldCase(u"clip"), FoldCase(u"clips"));
    // Folding must not drop lone surrogates, or two different names would become equal.
    EXPECT_NE(FoldCase(u"a\xD800"), FoldCase(u"a\xD801"));
}

TEST(Text, ReplacesArguments)
{
    EXPECT_EQ(ReplaceInString(u"Halvorn @0 Preview Files", {u"Corvel"}), u"Halvorn Corvel Preview Files");
    // Inserted text is not searched again: @1 gives "b", @0 gives a literal "@1", @2 has no
    // argument and vanishes, and the last @ stays.
    EXPECT_EQ(ReplaceInString(u"@1@0@2@", {u"@1", u"b"}), u"b@1@");
    EXPECT_EQ(ReplaceInString(u"a@b @@0", {u"x"}), u"a@b @x");
}

TEST(Numbers, AreWrittenLikePrintf)
{
    EXPECT_EQ(NumberToString(std::numeric_limits<std::int64_t>::min()), u"-9223372036854775808");
    EXPECT_EQ(NumberToString(std::numeric_limits<std::uint64_t>::max()), u"18446744073709551615");
    // An 8-bit integer is written as a number, not as a character.
    EXPECT_EQ(NumberToString(std::int8_t(-5)), u"-5");

    const double values[] = {0.5,      -0.0,     0.1, 2.5, 1e300, -1.7976931348623157e308, 5e-324, 123456789.987654321,
                             INFINITY, -INFINITY};
    for (const double value : values) {
        for (const int decimals : {0, 2, 6, 17, 400}) {
            // The longest result has a sign, 309 digits, a point and 400 decimals, 711 characters
            // in all.
            char expected[1024];
            std::snprintf(expected, sizeof expected, "%.*f", decimals, value);
            EXPECT_EQ(UTF16to8(NumberToString(value, decimals)), expected);
        }
    }
}

TEST(Numbers, AreReadLikeStrtol)
{
    // Reading skips leading white space and stops at the first character that does not fit. Signed
    // results are clamped. An unsigned one is negated if its digits fit, so -1 gives the maximum
    // and -5000000000 gives 2^64 - 5000000000 in 64 bits; in 32 bits the digits do not fit and the
    // maximum results.
    const struct {
        const char* text;
        std::int32_t int32;
        std::uint32_t uint32;
        std::int64_t int64;
        std::uint64_t uint64;
    } cases[] = {
        {"", 0, 0, 0, 0},
        {"abc", 0, 0, 0, 0},
        {"- 1", 0, 0, 0, 0},
        {"+-1", 0, 0, 0, 0},
        {" \t\n+42.9", 42, 42, 42, 42},
        {"0x10", 0, 0, 0, 0},
        {"-1", -1, 4294967295, -1, 18446744073709551615u},
        {"-5000000000", -2147483647 - 1, 4294967295, -5000000000, 18446744068709551616u},
        {"4294967295", 2147483647, 4294967295, 4294967295, 4294967295},
        {"99999999999999999999999", 2147483647, 4294967295, 9223372036854775807, 18446744073709551615u},
        {"-99999999999999999999999", -2147483647 - 1, 4294967295, std::numeric_limits<std::int64_t>::min(),
         18446744073709551615u},
    };
    for (const auto& expected : cases) {
        EXPECT_EQ(StringToNumber<std::int32_t>(expected.text), expected.int32) << expected.text;
        EXPECT_EQ(StringToNumber<std::uint32_t>(expected.text), expected.uint32) << expected.text;
        EXPECT_EQ(StringToNumber<std::int64_t>(expected.text), expected.int64) << expected.text;
        EXPECT_EQ(StringToNumber<std::uint64_t>(expected.text), expected.uint64) << expected.text;
    }
}

TEST(Numbers, AreReadLikeStrtod)
{
    for (const char* const text : {"",        "x",         "-",     "+-1",    " 1.5abc",
                                   "+.5",     "1e",        "1e400", "-1e400", "1e-400",
                                   "-1e-400", "4e-320",    "0x1p4", "-0X.8",  "0x",
                                   "inf",     "-Infinity", "1,5",   "0.1",    "123456789012345678901234567890",
                                   "-0"}) {
        // Comparing the bits tells -0 from 0, which matters for "-0" and "-1e-400".
        EXPECT_EQ(std::bit_cast<std::uint64_t>(StringToNumber<double>(text)),
                  std::bit_cast<std::uint64_t>(std::strtod(text, nullptr)))
            << text;
    }
    // Kept apart from the others because NaN has many bit patterns.
    EXPECT_TRUE(std::isnan(StringToNumber<double>("nan")));

    // The fixed seed gives the same numbers in each run.
    std::mt19937_64 random(1);
    for (int i = 0; i < 1000; ++i) {
        // An integer scaled down by at most 64 powers of two has no more than 64 decimals. The 100
        // decimals below therefore write it exactly, and reading has to return the same value.
        const double value = std::ldexp(static_cast<double>(random()), static_cast<int>(random() % 64) - 64);
        EXPECT_EQ(StringToNumber<double>(UTF16to8(NumberToString(value, 100))), value);
    }
}
