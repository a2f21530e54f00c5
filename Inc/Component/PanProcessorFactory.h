#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
namespace PanProcessorFactory {
IAudioPanProcessorRef CreatePanProcessor(ZB::AudioChannelType inInput,
                                         ZB::AudioChannelType inOutput); // mono to 16 channels; empty for others
IAudioPanProcessorRef CreateMultiChannelPanProcessor(const ZB::AudioChannelLayout& inInput,
                                                     const ZB::AudioChannelLayout& inOutput);
IAudioPanProcessorRef CreatePanProcessor(const ZB::AudioChannelLayout& inInput,
                                         const ZB::AudioChannelLayout& inOutput); // the right one of the two
}
IAudioPanProcessorRef CreateDefaultPanProcessor(
    const ZB::AudioChannelLayout& inChannels); // out as they came in. The next two are for the factory
IAudioPanProcessorRef CreateAdaptiveDownmixPanProcessor(ZB::AudioChannelType inOutput);
IAudioPanProcessorRef CreateDefaultMultiChannelPanProcessor(const ZB::AudioChannelLayout& inInput,
                                                            const ZB::AudioChannelLayout& inOutput);
}
