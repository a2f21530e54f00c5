/*
 * Checks that immutable strings of equal text share one stored text, also while several threads
 * make and drop them, and that they sort by text. The later tests cover conversion between UTF-8
 * and UTF-16, splitting at a separator and trimming of zeros.
 */
#include <UlvoFoundation/String.h>
#include <algorithm>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

using namespace Ulvo;

namespace {

// Made during static initialization, so whatever keeps the shared texts must already work before
// main runs.
const ImmutableString kEarlyKey = ImmutableString::CreateStatic("made before main");

TEST(ImmutableStringTest, EqualTextsAreOneString)
{
    const std::string text = "made before main";
    // The wide text ends at its NUL, so it equals the key although more characters follow.
    const ImmutableString dynamic = ImmutableString::CreateDynamic(text),
                          wide = ImmutableString::CreateDynamic(u"made before main\0and more");
    EXPECT_TRUE(dynamic == kEarlyKey && wide == kEarlyKey);
    EXPECT_EQ(wide.c_str(), kEarlyKey.c_str());
    EXPECT_NE(dynamic.c_str(), text.c_str());
    EXPECT_EQ(std::string_view(dynamic), text);
    EXPECT_FALSE(dynamic == ImmutableString::CreateDynamic("made before Main"));

    const ImmutableString none;
    EXPECT_TRUE(none == ImmutableString::CreateStatic("") && none == ImmutableString::CreateDynamic(u"") &&
                none.empty() && !dynamic.empty());
    EXPECT_STREQ(none.c_str(), "");
}

TEST(ImmutableStringTest, OrdersByText)
{
    std::vector<ImmutableString> keys;
    // Bytes decide, taken as unsigned: B (0x42) comes before a (0x61), and the text that starts
    // with 0xC3 comes last. The empty one sorts first and adds just the leading space to the
    // result.
    for (const char* text : {"b", "\xC3\xA4", "", "ab", "a", "B"}) keys.push_back(ImmutableString::CreateStatic(text));
    std::sort(keys.begin(), keys.end());
    std::string sorted;
    for (const ImmutableString& key : keys) sorted += std::string(key) + ' ';
    EXPECT_EQ(sorted, " B a ab b \xC3\xA4 ");
}

TEST(ImmutableStringTest, StaysOneStringWhileThreadsMakeAndDropIt)
{
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            for (int round = 0; round < 20000; ++round) {
                // Three texts for four threads, so that one thread often drops a text while
                // another asks for it.
                const std::string text = "station " + std::to_string(round % 3);
                const ImmutableString a = ImmutableString::CreateDynamic(text);
                const ImmutableString b = ImmutableString::CreateDynamic(text), c = a;
                ASSERT_TRUE(a == b && b == c && std::string_view(b) == text);
            }
        });
    for (std::thread& thread : threads) thread.join();
}

TEST(StringTest, ConvertsAndSplits)
{
    EXPECT_EQ(MakeString("\xC3\xA4\xF0\x9F\x8E\xAC"), u"\u00E4\U0001F3AC");
    EXPECT_EQ(MakeStdString(u"\u00E4\U0001F3AC"), "\xC3\xA4\xF0\x9F\x8E\xAC");
    // The first separator splits; later ones stay in the second half.
    EXPECT_EQ(SplitString(u"0.5:0.25:1", u":"), std::pair(UTF16String(u"0.5"), UTF16String(u"0.25:1")));
    EXPECT_EQ(SplitString(u"0.5", u":"), std::pair(UTF16String(u"0.5"), UTF16String()));
}

TEST(StringTest, TrimsZerosAfterThePointOnly)
{
    for (const auto& [number, trimmed] :
         {std::pair("0.500", "0.5"), {"3.000", "3."}, {"100", "100"}, {"-10.010", "-10.01"}, {"0.0", "0."}, {"", ""}}) {
        EXPECT_EQ(StringUtils::TrimTrailingZeros(std::string(number)), trimmed);
        EXPECT_EQ(StringUtils::TrimTrailingZeros(MakeString(number)), MakeString(trimmed));
    }
}

}
