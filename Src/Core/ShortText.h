/*
 * Copies, compares and hashes short texts with a few fixed-size loads. Each function picks a word
 * size by the length and lets the last word end at the last byte, overlapping the one before it,
 * so no byte outside the text is touched.
 */
#pragma once
#include <Core/HashSeed.h>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

// Documents are millions of names and numbers of a few bytes each. A word from either end covers such a text, for less
// than a call into the C library.
namespace CV {
template <class Word> Word LoadWord(const char* inText)
{
    // memcpy allows an address that is not aligned for Word.
    Word word;
    std::memcpy(&word, inText, sizeof word);
    return word;
}

// The size must lie between kWord and twice kWord. With words of 8 and 11 bytes, the copies cover
// bytes 0 to 7 and 3 to 10.
template <std::size_t kWord> void CopyEnds(char* outText, const char* inText, std::size_t inSize)
{
    std::memcpy(outText, inText, kWord);
    std::memcpy(outText + inSize - kWord, inText + inSize - kWord, kWord);
}

[[gnu::always_inline]] inline char* PutText(char* outText, std::string_view inText) // answers its end
{
    // The caller provides the room, and no terminator is written. An empty text writes nothing and
    // returns outText.
    const std::size_t size = inText.size();
    if (size > 32) std::memcpy(outText, inText.data(), size);
    else if (size >= 16) CopyEnds<16>(outText, inText.data(), size);
    else if (size >= 8) CopyEnds<8>(outText, inText.data(), size);
    else if (size >= 4) CopyEnds<4>(outText, inText.data(), size);
    else if (size >= 2) CopyEnds<2>(outText, inText.data(), size);
    else if (size == 1) *outText = *inText.data();
    return outText + size;
}

[[gnu::always_inline]] inline bool IsSameText(std::string_view a, std::string_view b)
{
    const std::size_t size = a.size();
    if (size != b.size()) return false;
    const auto isSameAt = [&]<class Word>(std::size_t inPlace, Word) {
        return LoadWord<Word>(a.data() + inPlace) == LoadWord<Word>(b.data() + inPlace);
    };
    // The short sizes must leave first, as size - 8 would wrap around below 8.
    if (size < 4) return a == b;
    if (size < 8) return isSameAt(0, std::uint32_t()) && isSameAt(size - 4, std::uint32_t());
    // For 20 bytes this compares at 0 and 8, and the last word at 12.
    for (std::size_t place = 0; place < size - 8; place += 8)
        if (!isSameAt(place, std::uint64_t())) return false;
    return isSameAt(size - 8, std::uint64_t());
}

[[gnu::always_inline]] inline std::uint32_t HashText(std::string_view inText)
{
    std::uint64_t hash = GetHashSeed() + inText.size();
    const auto add = [&hash](std::uint64_t inWord) {
        const __uint128_t product = __uint128_t(hash ^ inWord) * 0x9E3779B97F4A7C15u;
        hash = static_cast<std::uint64_t>(product ^ product >> 64);
    };
    if (inText.size() < 4) {
        // Without the cast, a byte such as 0xE9 would be sign-extended where char is signed.
        for (const char character : inText) add(static_cast<unsigned char>(character));
    } else if (inText.size() < 8) {
        add(std::uint64_t(LoadWord<std::uint32_t>(inText.data())) << 32 |
            LoadWord<std::uint32_t>(inText.data() + inText.size() - 4));
    } else {
        for (std::size_t place = 0; place < inText.size() - 8; place += 8)
            add(LoadWord<std::uint64_t>(inText.data() + place));
        add(LoadWord<std::uint64_t>(inText.data() + inText.size() - 8));
    }
    return static_cast<std::uint32_t>(hash ^ hash >> 32);
}
}
