/*
 * Turns an audio channel type into a channel layout, labelled for stereo and 5.1 and built from a
 * bare count for mono and 16 channels, or into a plain number of channels.
 */
#include <Zephyrbase/AudioChannels.h>
#include <qelcore/Debug.h>

namespace ZB {
AudioChannelLayout CreateAudioChannelLayout(AudioChannelType inType)
{
    switch (inType) {
    case kAudioChannelType_None: return {};
    case kAudioChannelType_Mono: return AudioChannelLayout(1);
    case kAudioChannelType_Stereo: return MakeStereoChannelLabels();
    case kAudioChannelType_51: return Make51ChannelLabels();
    case kAudioChannelType_16Channel: return AudioChannelLayout(16);
    default: QELCORE_ASSERT(false, "Unrecognised audio channel type"); return {};
    }
}

AudioChannelLayout MakeStereoChannelLabels()
{
    return {{qelmediatypes::kAudioChannelLabel_Left}, {qelmediatypes::kAudioChannelLabel_Right}};
}

AudioChannelLayout Make51ChannelLabels()
{
    // The position in this list is the position of the channel: both surrounds come before center
    // and low frequency.
    return {{qelmediatypes::kAudioChannelLabel_Left},         {qelmediatypes::kAudioChannelLabel_Right},
            {qelmediatypes::kAudioChannelLabel_LeftSurround}, {qelmediatypes::kAudioChannelLabel_RightSurround},
            {qelmediatypes::kAudioChannelLabel_Center},       {qelmediatypes::kAudioChannelLabel_LowFrequency}};
}

Ulvo::UInt32 GetAudioChannelCount(AudioChannelType inType)
{
    // Indexed by the value of the type itself, so the entries have to follow the enumerators. A
    // type outside the range checked below counts 0 channels.
    constexpr Ulvo::UInt32 kCounts[] = {1, 2, 6, 16, 4, 8};
    return inType >= kAudioChannelType_Mono && inType <= kAudioChannelType_8Channel ? kCounts[inType] : 0;
}
}
