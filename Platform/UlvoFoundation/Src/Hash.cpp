/*
 * Hashes bytes in two ways: into three mixed words, which can also be read as a Guid, and into a
 * running 64-bit checksum driven by a byte table. HashData collects its input and mixes it in one
 * go, while MixHash and CRCHashValue carry their state from call to call.
 */
#include <UlvoFoundation/Hash.h>
#include <algorithm>
#include <bit>
#include <cstring>
#include <qelcore/Debug.h>

namespace Ulvo {

void HashData::AddData(const void* inData, std::size_t inSize)
{
    QELCORE_REQUIRE(inData != NULL || inSize == 0);
    const UInt8* const data = static_cast<const UInt8*>(inData);
    insert(end(), data, data + inSize);
}

HashValue HashData::GetHash() const
{
    HashValue value;
    MixHash::MixInData(value, data(), static_cast<UInt32>(size()));
    return value;
}

// Names of rendered preview files are made of these values: the result for given bytes never changes.
void MixHash::MixInData(HashValue& ioValue, const void* inData, UInt32 inSize)
{
    static_assert(std::endian::native == std::endian::little);
    auto [a, b, c] = ioValue.mWords;
    // The size goes in because the last block is filled up with zeros: without it, one byte 5 and
    // the bytes 5, 0 would give the same value.
    c += inSize;
    const UInt8* data = static_cast<const UInt8*>(inData);
    for (UInt32 left = inSize; left > 0;) {
        UInt32 k[3]{};
        // 14 bytes make a block of 12, then one of 2 with ten zeros behind them.
        const UInt32 size = std::min<UInt32>(left, sizeof(k));
        std::memcpy(k, data, size);
        data += size;
        left -= size;
        a += k[0], b += k[1], c += k[2];
        a -= c, a ^= std::rotl(c, 4), c += b;
        b -= a, b ^= std::rotl(a, 6), a += c;
        c -= b, c ^= std::rotl(b, 8), b += a;
        a -= c, a ^= std::rotl(c, 16), c += b;
        b -= a, b ^= std::rotl(a, 19), a += c;
        c -= b, c ^= std::rotl(b, 4), b += a;
    }
    c ^= b, c -= std::rotl(b, 14);
    a ^= c, a -= std::rotl(c, 11);
    b ^= a, b -= std::rotl(a, 25);
    c ^= b, c -= std::rotl(b, 16);
    a ^= c, a -= std::rotl(c, 4);
    b ^= a, b -= std::rotl(a, 14);
    c ^= b, c -= std::rotl(b, 24);
    ioValue = {{a, b, c}};
}

// Each call fills up and finishes its own input, so 4 bytes and then 8 give another value than the
// same 12 at once.
void MixHash::MixIn(const void* inData, UInt32 inSize)
{
    mByteCount += inSize;
    MixInData(mValue, inData, inSize);
}

Guid MixHash::AsGuid() const
{
    const auto& words = mValue.mWords;
    std::array<UInt8, 8> rest;
    for (int i = 0; i < 4; ++i) {
        rest[i] = static_cast<UInt8>(words[2] >> (24 - 8 * i));
        // Highest byte first: a count of 258 ends the Guid with 0, 0, 1, 2.
        rest[4 + i] = static_cast<UInt8>(mByteCount >> (24 - 8 * i));
    }
    return Guid(words[0], static_cast<UInt16>(words[1] >> 16), static_cast<UInt16>(words[1]), rest);
}

// Entry i is the lowest byte of the 64-bit CRC of byte i. Checksums in documents depend on it.
constinit const std::array<UInt8, 256> CRCHashValue::sCRCTable = [] {
    std::array<UInt8, 256> table{};
    for (UInt64 i = 0; i < 256; ++i) {
        UInt64 crc = i << 56;
        for (int bit = 0; bit < 8; ++bit) crc = crc << 1 ^ (crc >> 63 ? 0x42F0E1EBA9EA3693 : 0);
        table[i] = static_cast<UInt8>(crc);
    }
    return table;
}();

void CRCHashValue::AddData(const void* inData, std::size_t inSize)
{
    const UInt8* const data = static_cast<const UInt8*>(inData);
    // The state's top byte, mixed with the input, picks the entry. Nothing is finished here, so
    // input may come in pieces of any size.
    for (std::size_t i = 0; i < inSize; ++i) mState = mState << 8 ^ sCRCTable[mState >> 56 ^ data[i]];
}

}
