#pragma once
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
/// Chooses the class of a panner. A new panner has no sample rate and no ID yet.
namespace PanProcessorFactory {
/// Serves any two lists of channels: by their types where both are standard, else by the lists themselves.
IAudioPanProcessorRef CreatePanProcessor(const ZB::AudioChannelLayout& inInput, const ZB::AudioChannelLayout& inOutput);
/// Serves mono, stereo, 5.1 and sixteen channels. Any other type is reported and gives an empty reference.
IAudioPanProcessorRef CreatePanProcessor(ZB::AudioChannelType inInput, ZB::AudioChannelType inOutput);
/// The panner has no positions: it assigns each input to the output of the same number.
IAudioPanProcessorRef CreateMultiChannelPanProcessor(const ZB::AudioChannelLayout& inInput,
                                                     const ZB::AudioChannelLayout& inOutput);
/// Whether the type has a channel list and panners of its own: mono, stereo, 5.1 and 16 channels.
bool IsStandardType(ZB::AudioChannelType inChannelType);
/// The standard type of the list, or kAudioChannelType_Custom.
ZB::AudioChannelType GetChannelType(const ZB::AudioChannelLayout& inChannels);
}

/// Makes a panner whose channels go out as they came in.
IAudioPanProcessorRef CreateDefaultPanProcessor(const ZB::AudioChannelLayout& inChannels);
/// Makes a panner from sixteen channels down to mono, stereo or 5.1.
IAudioPanProcessorRef CreateAdaptiveDownmixPanProcessor(ZB::AudioChannelType inOutput);
IAudioPanProcessorRef CreateDefaultMultiChannelPanProcessor(const ZB::AudioChannelLayout& inInput,
                                                            const ZB::AudioChannelLayout& inOutput);
}
