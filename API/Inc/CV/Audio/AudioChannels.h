#pragma once
#include <Zephyrbase/AudioChannels.h>

namespace CV {
ZB::AudioChannelType GetAudioChannelTypeFromLabels(
    const ZB::AudioChannelLayout& inLabels); // kAudioChannelType_None when they are no type's own
}
