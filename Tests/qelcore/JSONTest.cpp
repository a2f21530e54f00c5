/*
 * Checks writing and parsing of JSON, strict casts of parsed values and the extraction of object
 * members. Text becomes a Variant through JSONParse, and JSONCast or ExtractPropertyFromObject
 * takes typed values out of it. Malformed text and wrong kinds throw, whereas a lossy integer cast
 * or a missing member is only reported as a failed assertion, which TestReports collects.
 */
#include <qelcore/Error.h>
#include <qelcore/JSON.h>

#include "TestReports.h"

#include <gmock/gmock.h>

#include <limits>

using namespace qelcore;
using namespace qelcore::serialization;
using testing::ElementsAre;

TEST(JSON, IsWrittenAndReadBack)
{
    // The members are not in alphabetical order, so the expected text also proves that their order
    // is kept.
    const Variant value(grammar::object{
        {u"SerializerWrappedObject",
         Variant(grammar::array{Variant(grammar::object{{u"channellabel", Variant(std::int64_t(100))}}), Variant()})},
        {u"a", Variant(true)},
        {u"text", Variant(UTF16String(u"\"C:\\ü\"\r\n\x01 🎬"))},
        {u"highest", Variant(std::numeric_limits<std::uint64_t>::max())},
        {u"lowest", Variant(std::numeric_limits<std::int64_t>::min())},
        {u"tenth", Variant(0.1)},
        {u"whole", Variant(-2.0)},
        {u"empty", Variant(grammar::object())},
    });
    const UTF16String text = GetJSONString(value);
    EXPECT_EQ(
        text,
        u"{\"SerializerWrappedObject\":[{\"channellabel\":100},null],\"a\":true,\"text\":\"\\\"C:"
        u"\\\\ü\\\"\\r\\n\\u0001 🎬\","
        u"\"highest\":18446744073709551615,\"lowest\":-9223372036854775808,\"tenth\":0.1,\"whole\":-2.0,\"empty\":{}}");
    // The comparison includes the kind of number: -2.0 is written with its decimal point so that
    // it comes back as a double and not as an integer.
    EXPECT_EQ(JSONParse(text), value);
}

TEST(JSON, NumbersHaveTheFewestDigits)
{
    // Whole values get ".0", very large and very small ones an exponent, and the digits are just
    // enough to read the same double back.
    const struct {
        double value;
        const char16_t* text;
    } cases[] = {{0.0, u"0.0"},
                 {-0.0, u"-0.0"},
                 {100000, u"100000.0"},
                 {0.30000001192092896, u"0.30000001192092896"},
                 {1e-5, u"0.00001"},
                 {1e15, u"1e+15"},
                 {4.1752050594835e78, u"4.1752050594835e+78"},
                 {5e-324, u"5e-324"}};
    for (const auto& [value, text] : cases) {
        EXPECT_EQ(GetJSONString(Variant(value)), text);
        EXPECT_EQ(JSONParse(text), Variant(value));
    }
    // JSON has no notation for infinity.
    EXPECT_EQ(GetJSONString(Variant(std::numeric_limits<double>::infinity())), u"null");
}

TEST(JSON, ReadsStoredTexts)
{
    // Line breaks and tabs may stand unescaped within strings, which is more than the JSON
    // standard allows.
    EXPECT_EQ(JSONParse(u" [ \"two\r\nlines\\\\\" , \"\t\\\"\n\" ] \n"),
              Variant(grammar::array{UTF16String(u"two\r\nlines\\"), UTF16String(u"\t\"\n")}));
    // This is 2 to the power of 64, one more than the largest unsigned integer, so it becomes a
    // double. The next number still fits the signed type and takes that.
    EXPECT_EQ(JSONParse(u"18446744073709551616"), Variant(18446744073709551616.0));
    EXPECT_EQ(JSONParse(u"9223372036854775807"), Variant(std::numeric_limits<std::int64_t>::max()));
}

TEST(JSON, RefusesOtherTexts)
{
    // Among these are a line break behind a backslash, a lone surrogate escape and a number beyond
    // the range of double.
    for (const std::u16string_view text : {u"", u"{", u"[1,]", u"[1] x", u"{\"a\" 1}", u"nul", u"\"open", u"\"\\\n\"",
                                           u"01", u"'a'", u"\"\\ud800\"", u"1e999", u"NaN"}) {
        EXPECT_THROW(JSONParse(text), Exception) << utility::UTF16to8(text);
    }
    // The length is given because the view would otherwise end at the zero character.
    EXPECT_THROW(JSONParse(std::u16string_view(u"1\0x", 3)), Exception);

    const auto nested = [](std::size_t inDepth) { return UTF16String(inDepth, u'[') + UTF16String(inDepth, u']'); };
    // A hundred levels are the limit. The million open brackets below must also end in an
    // exception and not use up the stack.
    EXPECT_EQ(GetJSONString(JSONParse(nested(100))), nested(100));
    EXPECT_THROW(JSONParse(nested(101)), Exception);
    EXPECT_THROW(JSONParse(UTF16String(1000000, u'[')), Exception);
}

TEST(JSON, TakesNoLongerForManyMembers)
{
    UTF16String text = u"{";
    for (int i = 0; i < 200000; ++i) text += u"\"" + utility::NumberToString(i) + u"\":0,";
    // Turns the last comma into the closing brace. Comparing each new name with all earlier ones
    // would take about 20 billion comparisons here, which would show in the running time.
    text.back() = u'}';
    EXPECT_EQ(JSONCast<grammar::object>(JSONParse(text)).size(), 200000u);
}

TEST(JSON, CastsAreStrictAboutKinds)
{
    TestReports reports;
    const Variant integer(std::int64_t(-1)), positive(std::uint64_t(5000000000)), number(1.5), text(UTF16String(u"1"));
    EXPECT_EQ(JSONCast<std::int32_t>(integer), -1);
    // A negative number wraps around in the unsigned type of the same width without a report.
    EXPECT_EQ(JSONCast<std::uint64_t>(integer), std::numeric_limits<std::uint64_t>::max());
    EXPECT_EQ(JSONCast<float>(integer), -1.0f);
    EXPECT_EQ(JSONCast<double>(positive), 5e9);
    // The cast refers to the string inside the Variant and makes no copy, so the result lives no
    // longer than the Variant.
    EXPECT_EQ(&JSONCast<UTF16String>(text), std::get_if<UTF16String>(&text));
    EXPECT_TRUE(reports.Take().empty());

    // Only the low 32 bits remain: 5000000000 - 4294967296 = 705032704. The value is returned all
    // the same, with one report for each of these two casts.
    EXPECT_EQ(JSONCast<std::int32_t>(positive), 705032704);
    EXPECT_EQ(JSONCast<std::uint32_t>(integer), 4294967295u);
    EXPECT_EQ(reports.Take().size(), 2u);

    // Integers convert to floating point, but not the other way round, and booleans and strings
    // convert to no number.
    EXPECT_THROW(JSONCast<std::int64_t>(number), Exception);
    EXPECT_THROW(JSONCast<bool>(integer), Exception);
    EXPECT_THROW(JSONCast<double>(text), Exception);
    EXPECT_THROW(JSONCast<double>(Variant(true)), Exception);
    EXPECT_THROW(JSONCast<grammar::array>(text), Exception);
    EXPECT_THROW(JSONCast<UTF16String>(Variant()), Exception);
}

TEST(JSON, ExtractsMembers)
{
    TestReports reports;
    const Variant object = JSONParse(u"{\"mName\":\"A\",\"mPan\":1,\"mMatrix\":[1]}");
    UTF16String name;
    float pan = 0;
    Variant matrix;
    bool isOpen = true;
    ExtractPropertyFromObject(object, u"mName", name);
    // The text holds the integer 1, which a float member accepts.
    ExtractPropertyFromObject(object, u"mPan", pan);
    ExtractPropertyFromObject(object, u"mMatrix", matrix);
    EXPECT_TRUE(name == u"A" && pan == 1.0f && std::holds_alternative<grammar::array>(matrix) &&
                reports.Take().empty());

    ExtractPropertyFromObject(object, u"mIsOpen", isOpen);
    // A missing member leaves the variable as it was, so the value set beforehand serves as the
    // default.
    EXPECT_TRUE(isOpen);
    EXPECT_THAT(reports.Take(), ElementsAre("assertion v.get(): mIsOpen"));
    EXPECT_THROW(ExtractPropertyFromObject(object, u"mName", pan), Exception);
    EXPECT_THROW(ExtractPropertyFromObject(matrix, u"mName", name), Exception);

    // Unlike the extraction above, the plain lookup answers with null for something that is not an
    // object. Names are compared with regard to case.
    EXPECT_EQ(GetVariantInObject(matrix, u"mName"), nullptr);
    EXPECT_EQ(GetVariantInObject(object, u"mname"), nullptr);
}
