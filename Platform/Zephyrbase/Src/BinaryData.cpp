/*
 * Holds bytes in a shared block that can't be changed, and converts them to and from Base64 text.
 * Empty data has no block at all, whichever constructor made it, and the comparison counts on
 * that. Encoding works on groups of three bytes, decoding on groups of four symbols, and both
 * treat an incomplete last group separately.
 */
#include <Zephyrbase/BinaryData.h>
#include <algorithm>
#include <array>
#include <qelcore/Debug.h>
#include <utility>

namespace ZB {
namespace {
constexpr char kAlphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr Ulvo::UInt8 kInvalid = 0x80, kSpace = 0x81, kPadding = 0x82;

// Built at compile time. Symbols map to 0 to 63 and the three markers lie above that, so a single
// comparison with 64 tells them apart. Characters are cast to unsigned first, as a negative char
// would index before the table.
constexpr std::array<Ulvo::UInt8, 256> kValues = [] {
    std::array<Ulvo::UInt8, 256> values{};
    values.fill(kInvalid);
    for (Ulvo::UInt8 i = 0; i < 64; ++i) values[static_cast<Ulvo::UInt8>(kAlphabet[i])] = i;
    for (const char space : {' ', '\t', '\n', '\v', '\f', '\r'}) values[static_cast<Ulvo::UInt8>(space)] = kSpace;
    values['='] = kPadding;
    return values;
}();
}

BinaryData::BinaryData(const void* inData, std::size_t inSize)
{
    QELCORE_REQUIRE(inData != NULL || inSize == 0);
    const auto* const bytes = static_cast<const Ulvo::UInt8*>(inData);
    if (inSize != 0) mBlock = std::make_shared<const std::vector<Ulvo::UInt8>>(bytes, bytes + inSize);
}

BinaryData::BinaryData(std::vector<Ulvo::UInt8> inBytes)
{
    if (!inBytes.empty()) mBlock = std::make_shared<const std::vector<Ulvo::UInt8>>(std::move(inBytes));
}

bool operator==(const BinaryData& inLeft, const BinaryData& inRight) noexcept
{
    // The same block, or none on both sides, is equal without a look at the bytes. If just one
    // side has a block, the other is empty and they differ.
    return inLeft.mBlock == inRight.mBlock || (inLeft.mBlock && inRight.mBlock && *inLeft.mBlock == *inRight.mBlock);
}

Ulvo::Result Base64::Encode(const BinaryData& inData, std::string& outText)
{
    const Ulvo::UInt8* in = inData.GetData();
    const std::size_t size = inData.GetSize();
    // Filling with '=' first supplies the padding, as the code below overwrites only the places
    // that carry data. The single byte 77 becomes 19 and 16, so "TQ", and the last two places stay
    // "==".
    outText.assign((size + 2) / 3 * 4, '=');
    char* out = outText.data();
    std::size_t left = size;
    for (; left >= 3; left -= 3, in += 3) {
        const Ulvo::UInt32 bits = in[0] << 16 | in[1] << 8 | in[2];
        *out++ = kAlphabet[bits >> 18];
        *out++ = kAlphabet[bits >> 12 & 63];
        *out++ = kAlphabet[bits >> 6 & 63];
        *out++ = kAlphabet[bits & 63];
    }
    if (left != 0) {
        const Ulvo::UInt32 bits = in[0] << 16 | (left == 2 ? in[1] << 8 : 0);
        *out++ = kAlphabet[bits >> 18];
        *out++ = kAlphabet[bits >> 12 & 63];
        if (left == 2) *out = kAlphabet[bits >> 6 & 63];
    }
    return Ulvo::kResult_Success;
}

Ulvo::Result Base64::Decode(std::string_view inText, BinaryData& outData)
{
    // Room for each full group and for the two bytes that an incomplete one can add, so the writes
    // below need no check.
    std::vector<Ulvo::UInt8> bytes(inText.size() / 4 * 3 + 2);
    Ulvo::UInt8* out = bytes.data();
    Ulvo::UInt32 bits = 0, symbols = 0, padding = 0; // symbols: of the group begun
    for (const char character : inText) {
        const Ulvo::UInt8 value = kValues[static_cast<Ulvo::UInt8>(character)];
        // Once padding has begun, a further symbol falls through to the error at the end of the
        // chain.
        if (value < 64 && padding == 0) {
            bits = bits << 6 | value;
            if (++symbols == 4) {
                *out++ = static_cast<Ulvo::UInt8>(bits >> 16);
                *out++ = static_cast<Ulvo::UInt8>(bits >> 8);
                *out++ = static_cast<Ulvo::UInt8>(bits);
                symbols = 0;
            }
        } else if (value == kPadding) {
            // Padding may only fill up a group of two or three symbols. It may also be missing:
            // "TQ" decodes like "TQ==".
            if (symbols + ++padding > 4 || symbols < 2) return kResult_InvalidBase64;
        } else if (value != kSpace) {
            return kResult_InvalidBase64;
        }
    }
    if (symbols == 1) return kResult_InvalidBase64;
    // Two symbols hold 12 bits and three hold 18, of which the top 8 or 16 are data: "TQ" gives 19
    // * 64 + 16 = 1232, and 1232 >> 4 is 77. Bits of earlier groups are cut off by the cast.
    if (symbols >= 2) *out++ = static_cast<Ulvo::UInt8>(symbols == 2 ? bits >> 4 : bits >> 10);
    if (symbols == 3) *out++ = static_cast<Ulvo::UInt8>(bits >> 2);
    bytes.resize(static_cast<std::size_t>(out - bytes.data()));
    outData = BinaryData(std::move(bytes));
    return Ulvo::kResult_Success;
}

Ulvo::Result EncodeBinaryDataToUTF8String(const BinaryData& inData, std::string& outText)
{
    return Base64::Encode(inData, outText);
}
Ulvo::Result DecodeBinaryDataFromUTF8String(std::string_view inText, BinaryData& outData)
{
    return Base64::Decode(inText, outData);
}
}
