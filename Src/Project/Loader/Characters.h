/*
 * Sorts bytes into kinds with a table built at compile time, so that scanning needs one lookup for
 * each character.
 */
#pragma once
#include <CV/Core/Types.h>
#include <array>

namespace CV::ProjectLoader {

enum Characters : UInt8 { kSpace = 1, kName = 2, kPlainText = 4 };

inline bool Is(Characters inKind, char inCharacter)
{
    static constexpr auto kKinds = [] {
        std::array<UInt8, 256> kinds{};
        // The loop leaves out 0, which thus belongs to no kind and stops Skip at the end of a
        // block.
        for (int character = 1; character < 256; ++character) {
            const bool isLetter = (character | 0x20) >= 'a' && (character | 0x20) <= 'z',
                       isDigit = character >= '0' && character <= '9';
            if (character == ' ' || (character >= '\t' && character <= '\r')) kinds[character] |= kSpace;
            if (isLetter || isDigit || character == '_' || character == '.' || character == '-' || character == ':')
                kinds[character] |= kName; // others are encoded
            if (character != '<' && character != '\r') kinds[character] |= kPlainText;
        }
        return kinds;
    }();
    // A char may be signed; without the cast, bytes from 0x80 up could give a negative index.
    return kKinds[static_cast<unsigned char>(inCharacter)] & inKind;
}

inline const char* Skip(Characters inKind, const char* inText)
{
    while (Is(inKind, *inText)) ++inText;
    return inText;
}

}
