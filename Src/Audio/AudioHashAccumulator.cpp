#include <CV/Audio/AudioHashAccumulator.h>

namespace CV {

UTF16String AudioHashToString(const Ulvo::HashValue& inHash)
{
    UTF16String text;
    for (const UInt32 word : inHash.mWords) {
        if (!text.empty()) text += u':';
        for (int shift = 28; shift >= 0; shift -= 4) text += u"0123456789abcdef"[word >> shift & 15];
    }
    return text;
}

}
