/*
 * Picks the panner for a pair of channel layouts, gathers the render nodes of a processor chain
 * and hashes what the chain and its panner do to the sound. CreateChainRenderers and
 * AppendSignalPathHash both walk the list that the chain fills in, so nodes and hash values follow
 * its order. Where a standard type is known it decides; the channel lists step in for the rest.
 */
#include "SignalPath.h"
#include <CV/Audio/AudioChannels.h>
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioSendComponent.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Core/Results.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <Sonarium/Sonarium.h>

namespace CV {

ZB::AudioChannelLayout GetStandardChannels(ZB::AudioChannelType inChannelType)
{
    if (!PanProcessorFactory::IsStandardType(inChannelType)) return {};
    return ZB::CreateAudioChannelLayout(inChannelType);
}

// Equal lists match at once, even when their labels make up no standard type. Lists that differ
// still match when their labels give the same type. Two that both give kAudioChannelType_None do
// not, since None says nothing about which channels they hold.
bool TakeSamePanner(const ZB::AudioChannelLayout& inFirst, const ZB::AudioChannelLayout& inSecond)
{
    if (inFirst == inSecond) return true;
    const ZB::AudioChannelType type = GetAudioChannelTypeFromLabels(inFirst);
    return type != ZB::kAudioChannelType_None && type == GetAudioChannelTypeFromLabels(inSecond);
}

// A panner has the last word on what leaves the send. Without one the channels pass as they are,
// so the layout of the send itself counts.
ZB::AudioChannelLayout GetOutputChannels(const IAudioSendComponentRef& inSend)
{
    const IAudioPanProcessorRef panner = inSend->GetPanner();
    return panner ? panner->GetOutputChannels() : IAudioComponentConfigRef(inSend)->GetChannelLayout();
}

IAudioPanProcessorRef CreatePannerBetween(ZB::AudioChannelType inInputType, const ZB::AudioChannelLayout& inInput,
                                          ZB::AudioChannelType inOutputType, const ZB::AudioChannelLayout& inOutput)
{
    // One side without a standard type is enough to need the lists: a type alone would not tell
    // the factory which channels that side has.
    if (PanProcessorFactory::IsStandardType(inInputType) && PanProcessorFactory::IsStandardType(inOutputType))
        return PanProcessorFactory::CreatePanProcessor(inInputType, inOutputType);
    return PanProcessorFactory::CreateMultiChannelPanProcessor(inInput, inOutput);
}

static std::vector<IAudioProcessorRef> GetProcessors(const IAudioComponentChainRef& inChain)
{
    std::vector<IAudioProcessorRef> processors;
    inChain->GetProcessors(processors);
    return processors;
}

Result CreateChainRenderers(const IAudioComponentChainRef& inChain, const SN::IAudioRenderContextRef& inContext,
                            SN::AudioProcessors& ioProcessors)
{
    for (const IAudioProcessorRef& processor : GetProcessors(inChain)) {
        SN::IAudioProcessorRef node;
        const Result result = processor->CreateRenderer(inContext, node);
        // This has to come before the check for success: a processor without a node is neither a
        // failure nor a reason to append an empty reference.
        if (result == SN::kNoProcessorNode) continue;
        // The nodes appended so far stay in ioProcessors, so a caller that gets a failure holds an
        // incomplete chain.
        if (!ResultSucceeded(result)) return result;
        ioProcessors.push_back(std::move(node));
    }
    return kResult_Success;
}

void AppendChannelsInUse(const IAudioPanProcessorRef& inPanner, AudioHashAccumulator& ioHash)
{
    if (!inPanner || inPanner->GetOutputChannelType() != ZB::kAudioChannelType_16Channel) return;
    const SInt32 count = inPanner->GetNumAdaptiveChannels();
    // With all channels in use nothing is added, so the hash is the same as if no count were
    // looked at.
    if (count != kMaxAdaptiveChannels) ioHash.AddValue(count);
}

void AppendSignalPathHash(const IAudioComponentChainRef& inChain, const IAudioPanProcessorRef& inPanner,
                          AudioHashAccumulator& ioHash, bool inForce)
{
    for (const IAudioProcessorRef& processor : GetProcessors(inChain)) {
        processor->AppendHash(ioHash, inForce);
        // A send is a processor that also feeds another track. Its target goes into the hash, so
        // that two sends that are otherwise alike but feed different tracks differ.
        if (const IAudioSendComponentRef send(processor); send) {
            ioHash.AddValue(send->GetTargetID());
            AppendChannelsInUse(send->GetPanner(), ioHash);
        }
    }
    if (!inPanner) return;

    // A panner hashes its parameters alone, and panners to different channels may have the same ones.
    inPanner->AppendHash(ioHash, inForce);
    for (const auto& channel : inPanner->GetOutputChannels()) ioHash.AddValue(channel.mChannelLabel);
}

}
