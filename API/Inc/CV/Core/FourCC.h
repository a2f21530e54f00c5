#pragma once
#include <UlvoFoundation/Types.h>

namespace CV {

/// The number of a four-character code, such as MakeFourCC("WAVE"). The first character is the highest byte.
consteval Ulvo::UInt32 MakeFourCC(const char (&inText)[5])
{
    Ulvo::UInt32 code = 0;
    for (int index = 0; index < 4; ++index) code = code << 8 | static_cast<unsigned char>(inText[index]);
    return code;
}

/// The code of a codec or an encoder that is not known.
inline constexpr Ulvo::UInt32 kFourCC_Unknown = MakeFourCC("????");

}
