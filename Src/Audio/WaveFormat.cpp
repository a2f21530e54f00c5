/*
 * Builds the header of a float WAV file as one string, from the inside outwards. MakeHeader makes
 * the extension first, then the format fields, then the chunks around them, since a size can be
 * written only when what it counts is known. The template argument of AsBytes sets the width of
 * each field.
 */
#include "WaveFormat.h"
#include <bit>

namespace CV {

static_assert(std::endian::native == std::endian::little, "Numbers and samples go to the file as they lie in memory.");

template <class Number> static std::string AsBytes(UInt32 inValue)
{
    const auto number = static_cast<Number>(inValue);
    return {reinterpret_cast<const char*>(&number), sizeof(number)};
}

std::string WaveFormat::MakeHeader(UInt32 inDataSize) const
{
    constexpr UInt32 kFormat_Float = 3;
    constexpr UInt32 kFormat_Extensible = 0xFFFE;
    constexpr UInt32 kBitsPerSample = 32;
    constexpr UInt32 kSurroundChannels = 6;
    constexpr UInt32 kSurroundSpeakerMask = 0x3F;
    constexpr UInt32 kAllBitsValid = 0;
    constexpr char kSubFormat_Float[] = "\x03\x00\x00\x00\x00\x00\x10\x00\x80\x00\x00\xAA\x00\x38\x9B\x71";

    // Only the extensible form can tell which speaker a channel is for.
    std::string extension;
    if (mNumChannels == kSurroundChannels) {
        extension = AsBytes<UInt16>(kAllBitsValid) + AsBytes<UInt32>(kSurroundSpeakerMask);
        // Without the - 1 the closing zero of the literal would go along, and the extension would
        // have 23 bytes instead of 22.
        extension.append(kSubFormat_Float, sizeof(kSubFormat_Float) - 1);
    }

    const UInt32 frameSize = mNumChannels * sizeof(float);
    std::string format = AsBytes<UInt16>(extension.empty() ? kFormat_Float : kFormat_Extensible);
    format += AsBytes<UInt16>(mNumChannels);
    format += AsBytes<UInt32>(mSampleRate);
    format += AsBytes<UInt32>(mSampleRate * frameSize);
    format += AsBytes<UInt16>(frameSize);
    format += AsBytes<UInt16>(kBitsPerSample);
    format += AsBytes<UInt16>(extension.size()) + extension;

    // For two channels the format has 18 bytes and chunks 38, so 800 bytes of samples give a RIFF
    // size of 838.
    const std::string chunks =
        "WAVEfmt " + AsBytes<UInt32>(format.size()) + format + "data" + AsBytes<UInt32>(inDataSize);
    return "RIFF" + AsBytes<UInt32>(inDataSize == 0 ? 0 : chunks.size() + inDataSize) + chunks;
}

}
