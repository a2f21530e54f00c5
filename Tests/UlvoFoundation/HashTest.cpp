/*
 * Pins exact results for known input, so a change to the mixing, the byte order or the table shows
 * at once.
 */
#include <UlvoFoundation/Hash.h>
#include <cstdio>
#include <gtest/gtest.h>
#include <string>
#include <string_view>

using namespace Ulvo;

namespace {

// Joins the three words in hex without leading zeros, so a hash of no data reads 0:0:0.
std::string GetText(const HashValue& inValue)
{
    char text[32];
    std::snprintf(text, sizeof(text), "%x:%x:%x", inValue.mWords[0], inValue.mWords[1], inValue.mWords[2]);
    return text;
}

TEST(HashTest, MixesTheSameValuesForever)
{
    HashData digits, zero;
    digits.AddData("123456789", 9);
    zero.AddValue(UInt8(0));
    EXPECT_EQ(GetText(digits.GetHash()), "3a9edf2d:ad59c28a:46b04b09");
    EXPECT_EQ(GetText(zero.GetHash()), "8e45a394:92f14e0c:9ce3cd88");
    EXPECT_EQ(GetText(HashData().GetHash()), "0:0:0");
    EXPECT_LT(digits.GetHash(), zero.GetHash());
}

TEST(HashTest, MakesGuidsOfWordsAndByteCount)
{
    MixHash hash;
    hash.MixIn("123456789", 9);
    // The three words of the same nine bytes above, followed by the count 00000009.
    EXPECT_EQ(hash.AsGuid(), Guid("3a9edf2d-ad59-c28a-46b0-4b0900000009"));
}

TEST(HashTest, ChecksumsStayReadable)
{
    EXPECT_EQ((std::vector<int>(CRCHashValue::sCRCTable.begin(), CRCHashValue::sCRCTable.begin() + 5)),
              (std::vector<int>{0, 147, 38, 181, 223}));
    EXPECT_EQ(CRCHashValue::sCRCTable[255], 7);
    CRCHashValue checksum;
    // Without data the checksum has all 32 bits set.
    EXPECT_EQ(checksum.GetChecksum(), 4294967295u);
    checksum.AddData("1234", 4);
    // The state carries on between calls, so both pieces count as the one text 123456789.
    checksum.AddData("56789", 5);
    EXPECT_EQ(checksum.GetChecksum(), 3478947907u);
}

}
