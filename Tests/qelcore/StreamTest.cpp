/*
 * Compares the UTF-16 streams with the narrow standard streams: the same values and manipulators
 * go through both, and the results must agree after conversion to UTF-8. The narrow stream uses
 * the classic locale and serves as the model for formatting, for the success of a read and for the
 * place where reading stops. Where the two differ on purpose, namely in the value after a failed
 * read, the helper says what is expected.
 */
#include <qelcore/Guid.h>
#include <qelcore/Stream.h>

#include <gtest/gtest.h>

#include <iomanip>
#include <limits>
#include <locale>
#include <sstream>

using namespace qelcore;

namespace {

// Under this locale 1234567 would appear as 1.234.567 and 2.5 as 2,5, so any use of it is easy to
// see.
struct GroupingNumbers : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
    char do_thousands_sep() const override { return '.'; }
    std::string do_grouping() const override { return "\3"; }
};

// Reads one T from the text, then the word that follows.
template <class T> void ExpectAsNarrowStream(const char* inText)
{
    std::istringstream narrow(inText);
    narrow.imbue(std::locale::classic());
    T expected{}, value{};
    std::string expectedWord;
    narrow >> expected;
    // Has to be noted before the word is read, since that read fails by itself at the end of the
    // text.
    const bool isGood = !narrow.fail();
    narrow >> expectedWord;

    iUTF16StringStream stream(utility::UTF8to16(inText));
    UTF16String word;
    stream >> value;
    EXPECT_EQ(bool(stream), isGood) << inText;
    // After a failure the UTF-16 stream gives zero, while the narrow one may store a limit: for
    // "3000000000 x" as a 32-bit integer that is 2147483647.
    EXPECT_EQ(value, isGood ? expected : T{}) << inText;
    // Shows how much the number took. After a failed read both words stay empty.
    stream >> word;
    EXPECT_EQ(utility::UTF16to8(word), expectedWord) << inText;
}

}

TEST(OutputStream, TakesWhatANarrowStreamTakes)
{
    // Generic, so that both streams get exactly the same sequence.
    const auto fill = [](auto& ioStream) -> auto&
    {
        return ioStream << 1 << ' ' << -2.5f << ' ' << 1234567.0 << ' ' << 1e-7 << " é " << true << std::boolalpha
                        << false << std::hex << 255 << std::dec << std::setprecision(17) << 0.1 << std::setw(5)
                        << std::setfill('*') << 7 << std::left << std::setw(4) << 8 << std::string("x")
                        << utility::Guid("4f9cb3f7-c5df-4f33-b5a5-784cdf9c3fb9") << std::endl;
    };
    std::ostringstream expected;
    expected.imbue(std::locale::classic());
    fill(expected);

    // The global locale changes before the stream is created, so the stream could pick it up both
    // then and while writing. The locale object owns the facet and deletes it.
    const std::locale previous = std::locale::global(std::locale(std::locale::classic(), new GroupingNumbers));
    oUTF16StringStream stream;
    fill(stream);
    // Put back before anything is checked, since the locale holds for the whole process.
    std::locale::global(previous);
    EXPECT_EQ(utility::UTF16to8(stream.str()), expected.str());
}

TEST(OutputStream, TakesWideText)
{
    oUTF16StringStream stream;
    // A width applies to the next output only: "b" is padded to four characters, "c" not at all,
    // and "d" is filled up on the right.
    stream << u"a" << u'é' << UTF16String(u"🎬") << std::setw(4) << u"b" << u"c" << std::left << std::setw(3) << u"d"
           << 1;
    EXPECT_EQ(stream.str(), u"aé🎬   bcd  1");
}

TEST(InputStream, ReadsAsANarrowStream)
{
    // Chosen for the edges: 70000 exceeds 16 bits, 1e39 exceeds float but not double, "1.5e x"
    // breaks off within the exponent, and 2 is no valid bool.
    for (const char* const text : {"",
                                   " ",
                                   "12 x",
                                   " -7x",
                                   "+3",
                                   "+",
                                   "-",
                                   "abc",
                                   "3000000000 x",
                                   "-3000000000",
                                   "99999999999999999999 x",
                                   "70000",
                                   "1.5 x",
                                   "-.5e3x",
                                   "1.5e x",
                                   "1e5e x",
                                   "1e+",
                                   "1e400 x",
                                   "1e-400 x",
                                   "1e39",
                                   "inf",
                                   "nan",
                                   "0x1p3",
                                   "1.5.5",
                                   ".",
                                   "0 x",
                                   "1 x",
                                   "2 x"}) {
        ExpectAsNarrowStream<short>(text);
        ExpectAsNarrowStream<std::uint16_t>(text);
        ExpectAsNarrowStream<std::int32_t>(text);
        ExpectAsNarrowStream<std::uint32_t>(text);
        ExpectAsNarrowStream<std::int64_t>(text);
        ExpectAsNarrowStream<std::uint64_t>(text);
        ExpectAsNarrowStream<float>(text);
        ExpectAsNarrowStream<double>(text);
        ExpectAsNarrowStream<bool>(text);
    }
}

TEST(InputStream, ReadsWordsAndStaysFailed)
{
    iUTF16StringStream stream(u" true false 0.25 Größe yes 5");
    bool yes = false, no = true;
    double number = 0;
    UTF16String word;
    // boolalpha stays in force for the later reads too.
    stream >> std::boolalpha >> yes >> no >> number >> word;
    EXPECT_TRUE(stream && yes && !no && number == 0.25);
    EXPECT_EQ(word, u"Größe");

    int untouched = 7;
    // "yes" is neither true nor false, so the stream fails and the bool becomes false. The reads
    // behind it then leave their variables alone, though a 5 would follow.
    stream >> yes >> untouched >> word;
    EXPECT_FALSE(stream);
    EXPECT_FALSE(yes);
    EXPECT_EQ(untouched, 7);
    EXPECT_EQ(word, u"Größe");
}
