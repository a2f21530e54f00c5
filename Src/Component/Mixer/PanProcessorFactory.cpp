/*
 * Chooses the class of a panner from the channels on its two sides, creates it and tells it these
 * channels. Two standard types lead to a table of classes; if either side is custom, one general
 * panner works from the explicit channel lists. Each panner passes through CreatePanner, which
 * completes its parameters before its channels are set.
 */
#include <CV/Audio/AudioChannels.h>
#include <CV/Core/ClassIDs.h>
#include <Component/Mixer/AudioPanProcessor.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <UlvoFoundation/ClassFactory.h>

namespace CV {

static InterfaceRef<AudioPanProcessor> CreatePanner(const Guid& inClassID)
{
    const InterfaceRef<AudioPanProcessor> panner(Ulvo::CreateClassInstanceRef(inClassID));
    // A newly created panner has no parameters until Init makes them.
    panner->Init();
    return panner;
}

ZB::AudioChannelType PanProcessorFactory::GetChannelType(const ZB::AudioChannelLayout& inChannels)
{
    const ZB::AudioChannelType type = GetAudioChannelTypeFromLabels(inChannels);
    // A type that the labels yield but the table does not cover is treated as custom, so its
    // panner is built from the lists.
    return IsStandardType(type) ? type : ZB::kAudioChannelType_Custom;
}

bool PanProcessorFactory::IsStandardType(ZB::AudioChannelType inChannelType)
{
    // The test relies on the numbering of the types: the standard ones must lie together, with
    // mono first and sixteen channels last.
    return inChannelType >= ZB::kAudioChannelType_Mono && inChannelType <= ZB::kAudioChannelType_16Channel;
}

IAudioPanProcessorRef PanProcessorFactory::CreatePanProcessor(ZB::AudioChannelType inInput,
                                                              ZB::AudioChannelType inOutput)
{
    // A row for each input and a column for each output: mono, stereo, 5.1, sixteen channels.
    constexpr std::size_t kTypeCount = 4;
    // A class can stand for several pairs: the default panner serves mono to mono and 5.1 to 5.1,
    // and one downmix class serves three outputs.
    static constexpr Guid kClasses[kTypeCount][kTypeCount] = {
        {kDefaultPanProcessorClassID, kMonoToStereoPanProcessorClassID, kMonoTo51PanProcessorClassID,
         kMonoTo16ChannelPanProcessorClassID},
        {kStereoToMonoPanProcessorClassID, kStereoToStereoPanProcessorClassID, kStereoTo51PanProcessorClassID,
         kStereoTo16ChannelPanProcessorClassID},
        {k51ToMonoPanProcessorClassID, k51ToStereoPanProcessorClassID, kDefaultPanProcessorClassID,
         k51To16ChannelPanProcessorClassID},
        {kAdaptiveDownmixPanProcessorClassID, kAdaptiveDownmixPanProcessorClassID, kAdaptiveDownmixPanProcessorClassID,
         kAdaptiveToAdaptivePanProcessorClassID},
    };
    // The types are used as indices into the table, so this check must come before the access.
    // Other types yield an empty reference.
    if (!IsStandardType(inInput) || !IsStandardType(inOutput)) {
        QELCORE_ASSERT(false, "There is no panner between these channel types.");
        return {};
    }
    const auto panner = CreatePanner(kClasses[inInput][inOutput]);
    // The class alone does not settle the channels, as the downmix from sixteen channels shows, so
    // the panner is told the actual pair.
    panner->SetChannelTypes(inInput, inOutput);
    return panner;
}

IAudioPanProcessorRef PanProcessorFactory::CreatePanProcessor(const ZB::AudioChannelLayout& inInput,
                                                              const ZB::AudioChannelLayout& inOutput)
{
    const ZB::AudioChannelType input = GetChannelType(inInput);
    const ZB::AudioChannelType output = GetChannelType(inOutput);
    // Here a custom layout is not an error, unlike in the overload for types: it leads to the
    // panner that works from lists.
    if (IsStandardType(input) && IsStandardType(output)) return CreatePanProcessor(input, output);
    return CreateMultiChannelPanProcessor(inInput, inOutput);
}

IAudioPanProcessorRef PanProcessorFactory::CreateMultiChannelPanProcessor(const ZB::AudioChannelLayout& inInput,
                                                                          const ZB::AudioChannelLayout& inOutput)
{
    return CreateDefaultMultiChannelPanProcessor(inInput, inOutput);
}

IAudioPanProcessorRef CreateDefaultPanProcessor(const ZB::AudioChannelLayout& inChannels)
{
    const auto panner = CreatePanner(kDefaultPanProcessorClassID);
    const ZB::AudioChannelType type = PanProcessorFactory::GetChannelType(inChannels);
    // The types must be set before the lists. For a standard type this call fills in the standard
    // lists, which would overwrite the given channels if it came last.
    panner->SetChannelTypes(type, type);
    panner->SetInputChannels(inChannels);
    panner->SetOutputChannels(inChannels);
    return panner;
}

IAudioPanProcessorRef CreateAdaptiveDownmixPanProcessor(ZB::AudioChannelType inOutput)
{
    const auto panner = CreatePanner(kAdaptiveDownmixPanProcessorClassID);
    // The class handles several outputs, so the one that is wanted has to be set after creation.
    panner->SetChannelTypes(ZB::kAudioChannelType_16Channel, inOutput);
    return panner;
}

IAudioPanProcessorRef CreateDefaultMultiChannelPanProcessor(const ZB::AudioChannelLayout& inInput,
                                                            const ZB::AudioChannelLayout& inOutput)
{
    const auto panner = CreatePanner(kDefaultMultiChannelPanProcessorClassID);
    // Only the lists are set. The channel types remain those that the panner's kind gave it in the
    // constructor.
    panner->SetInputChannels(inInput);
    panner->SetOutputChannels(inOutput);
    return panner;
}

}
