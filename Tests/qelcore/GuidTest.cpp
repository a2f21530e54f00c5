/*
 * Checks that a Guid converts to and from a single text form, sorts like that text and stays
 * unique across threads of work split by fork. Malformed text yields the nil Guid instead of an
 * exception, so callers compare with Guid() to notice it.
 */
#include <qelcore/Guid.h>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <set>
#include <sstream>
#include <unordered_set>

using namespace qelcore;
using qelcore::utility::Guid;

TEST(Guid, HasOneTextForm)
{
    constexpr Guid kGuid("4F9CB3F7-c5df-4f33-b5a5-784cdf9c3fb9");
    // Parsing must work at compile time. Capital digits are read, but the text form has small
    // ones.
    static_assert(kGuid == Guid(0x4f9cb3f7, 0xc5df, 0x4f33, {0xb5, 0xa5, 0x78, 0x4c, 0xdf, 0x9c, 0x3f, 0xb9}));
    EXPECT_EQ(kGuid.AsString(), u"4f9cb3f7-c5df-4f33-b5a5-784cdf9c3fb9");
    EXPECT_EQ(Guid(kGuid.AsString()), kGuid);
    std::ostringstream stream;
    stream << kGuid;
    EXPECT_EQ(stream.str(), "4f9cb3f7-c5df-4f33-b5a5-784cdf9c3fb9");
}

TEST(Guid, OtherTextsGiveNil)
{
    // Several of these have the right length of 36 bytes and fail only by a misplaced hyphen,
    // braces or bytes outside ASCII.
    for (const std::string_view text : {"", "4f9cb3f7", "4f9cb3f7-c5df-4f33-b5a5-784cdf9c3fb",
                                        "4f9cb3f7-c5df-4f33-b5a5-784cdf9c3fb90", "4f9cb3f7-c5df-4f33-b5a5-784cdf9c3fbg",
                                        "4f9cb3f7c-5df-4f33-b5a5-784cdf9c3fb9", "{f9cb3f7-c5df-4f33-b5a5-784cdf9c3fb}",
                                        "4f9cb3f7-c5df-4f33-b5a5-784cdf9c\xC3\xA4"
                                        "b9"}) {
        EXPECT_EQ(Guid(text), Guid()) << text;
    }
    // Cut to eight bits, the last two characters would be "b9" and complete a valid text.
    EXPECT_EQ(Guid(u"4f9cb3f7-c5df-4f33-b5a5-784cdf9c3f\x0162\x0139"), Guid());
}

TEST(Guid, SortsAsItsText)
{
    std::set<Guid> sorted;
    std::unordered_set<Guid> unique;
    for (int i = 0; i < 1000; ++i) {
        const Guid guid = Guid::CreateUnique();
        EXPECT_NE(guid, Guid());
        sorted.insert(guid);
        unique.insert(guid);
    }
    EXPECT_EQ(sorted.size(), 1000u);
    EXPECT_EQ(unique.size(), 1000u);
    UTF16String previous;
    for (const Guid& guid : sorted) {
        // The empty start value is less than the first text, so the loop needs no special case.
        EXPECT_LT(previous, guid.AsString());
        previous = guid.AsString();
    }
}

TEST(Guid, DiffersAfterAFork)
{
    Guid::CreateUnique(); // from here on the thread has random bytes in store
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    const pid_t child = fork();
    // Parent and child both run this line, each with its own copy of the stored random bytes.
    const Guid guid = Guid::CreateUnique();
    if (child == 0) _exit(write(ends[1], &guid, sizeof guid) == sizeof guid ? 0 : 1);
    Guid other;
    // With its own write end open, the parent would wait forever in read if the child ended
    // without writing.
    close(ends[1]);
    EXPECT_EQ(read(ends[0], &other, sizeof other), static_cast<ssize_t>(sizeof other));
    close(ends[0]);
    EXPECT_EQ(waitpid(child, nullptr, 0), child);
    EXPECT_NE(guid, other);
}
