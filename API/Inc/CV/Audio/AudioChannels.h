#pragma once
#include <Zephyrbase/AudioChannels.h>

namespace CV {

/// The standard type of a channel list, or kAudioChannelType_None when it has none.
/// Stereo is left, then right. The labels of 5.1 may stand in any order. Any sixteen channels count as 16-channel.
ZB::AudioChannelType GetAudioChannelTypeFromLabels(const ZB::AudioChannelLayout& inLabels);

}
