/*
 * Spells a hash as lowercase hexadecimal words with colons between them, without leading zeros:
 * 0x0A and 0xFF give "a:ff".
 */
#include <CV/Audio/AudioHashAccumulator.h>
#include <charconv>

namespace CV {

UTF16String AudioHashToString(const Ulvo::HashValue& inHash)
{
    constexpr int kHexadecimal = 16;
    UTF16String text;
    for (const UInt32 word : inHash.mWords) {
        char digits[2 * sizeof(word)];
        if (!text.empty()) text += u':';
        text.append(digits, std::to_chars(std::begin(digits), std::end(digits), word, kHexadecimal).ptr);
    }
    return text;
}

}
