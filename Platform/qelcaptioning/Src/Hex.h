#pragma once
#include <charconv>
#include <qelcaptioning/Captioning.h>
#include <string_view>

namespace qelcaptioning {

/// Moves the byte that the first two hexadecimal digits of ioText spell to the end of ioBytes. False: there is none.
inline bool TakeHexByte(std::string_view& ioText, BinaryData& ioBytes)
{
    constexpr std::size_t kDigits = 2;
    constexpr int kBase = 16;
    if (ioText.size() < kDigits) return false;
    const char* const end = ioText.data() + kDigits;
    Ulvo::UInt8 byte = 0;
    if (std::from_chars(ioText.data(), end, byte, kBase).ptr != end) return false;
    ioBytes.push_back(byte);
    ioText.remove_prefix(kDigits);
    return true;
}

}
