#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/Types.h>
#include <Sonarium/SonariumFactory.h>
#include <Zephyrbase/AudioChannels.h>

// What audio clip items and audio tracks share: each leads its sound through a chain and then through a panner.
namespace CV {

/// The list of a standard type; empty for any other.
ZB::AudioChannelLayout GetStandardChannels(ZB::AudioChannelType inChannelType);

/// Whether a panner that leads to the one list also leads to the other.
bool TakeSamePanner(const ZB::AudioChannelLayout& inFirst, const ZB::AudioChannelLayout& inSecond);

/// The channels that a send hands to the mix track that it feeds.
ZB::AudioChannelLayout GetOutputChannels(const IAudioSendComponentRef& inSend);

/// A new panner: by the types when they are standard ones, else by the lists.
IAudioPanProcessorRef CreatePannerBetween(ZB::AudioChannelType inInputType, const ZB::AudioChannelLayout& inInput,
                                          ZB::AudioChannelType inOutputType, const ZB::AudioChannelLayout& inOutput);

/// Appends the node of each component that is not bypassed and has one. Stops at the first failure.
Result CreateChainRenderers(const IAudioComponentChainRef& inChain, const SN::IAudioRenderContextRef& inContext,
                            SN::AudioProcessors& ioProcessors);

/// Appends how many of sixteen channels the panner of a clip or a send leads to, unless it is all of them.
void AppendChannelsInUse(const IAudioPanProcessorRef& inPanner, AudioHashAccumulator& ioHash);

/// Appends all that the chain and the panner do to the sound. The panner may be empty.
void AppendSignalPathHash(const IAudioComponentChainRef& inChain, const IAudioPanProcessorRef& inPanner,
                          AudioHashAccumulator& ioHash, bool inForce);

}
