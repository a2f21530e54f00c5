/*
 * Creates video and audio filter components for callers, and keeps the host's two factories for
 * intrinsic filters. A component is made either around a filter at hand, or offline from a match
 * name and a list of parameters. Registering a factory replaces the one before and drops the
 * stored defaults.
 */
#include "AudioFilterComponent.h"
#include "StoredDefaults.h"
#include "VideoFilterComponent.h"
#include <CV/Component/ComponentFactory.h>
#include <Plinth/ApplicationInfo.h>

namespace CV {

// Set before there is a project, so that renderers' threads only ever read them.
static IIntrinsicVideoFilterFactoryRef sVideoFactory;
static IIntrinsicAudioFilterFactoryRef sAudioFactory;

// Lets a caller ask whether a factory is there without meeting the assertion in the getters below.
bool HasDefaultFactory(bool inIsVideo) { return inIsVideo ? bool(sVideoFactory) : bool(sAudioFactory); }

namespace ComponentFactory {

IComponentRef CreateVideoFilterComponent(const IVideoFilterRef& inVideoFilter)
{
    QELCORE_REQUIRE(inVideoFilter != NULL);
    return VideoFilterComponent::Create(inVideoFilter);
}

IComponentRef CreateAudioFilterComponent(const SN::IAudioFilterRef& inAudioFilter, ZB::AudioChannelType inChannelType,
                                         const FrameRate& inFrameRate)
{
    QELCORE_REQUIRE(inAudioFilter != NULL);
    return AudioFilterComponent::Create(inAudioFilter, kFilterIndex_None, inChannelType, inFrameRate);
}

IComponentRef CreateAudioFilterComponent(const SN::IAudioFilterRef& inAudioFilter, ZB::AudioChannelType inChannelType,
                                         const FrameRate& inFrameRate, SInt32 inFilterIndex)
{
    // The host is checked before the filter, so in another host the result is an empty reference
    // whatever filter is passed.
    if (Plinth::GetApplicationType() != Plinth::kApplicationType_KeepsMonoGain) {
        QELCORE_ASSERT(false, "Only a host of kApplicationType_KeepsMonoGain makes effects with a filter index.");
        return {};
    }
    QELCORE_REQUIRE(inAudioFilter != NULL);
    return AudioFilterComponent::Create(inAudioFilter, inFilterIndex, inChannelType, inFrameRate);
}

IComponentRef CreateOfflineVideoFilterComponent(const ImmutableString& inMatchName, SInt32 inVideoFilterType,
                                                const std::vector<OfflineComponentParam>& inParams)
{
    return VideoFilterComponent::CreateOffline(inMatchName, inVideoFilterType, inParams);
}

IComponentRef CreateOfflineAudioFilterComponent(const ImmutableString& inMatchName, ZB::AudioChannelType inChannelType,
                                                const FrameRate& inFrameRate,
                                                const std::vector<OfflineComponentParam>& inParams)
{
    // No filter is needed yet. SetAudioFilter later attaches one that has this match name, and
    // until then the component counts as offline.
    return AudioFilterComponent::CreateOffline(inMatchName, kFilterIndex_None, inChannelType, inFrameRate, inParams);
}

void RegisterIntrinsicVideoFilterFactory(const IIntrinsicVideoFilterFactoryRef& inFactory)
{
    sVideoFactory = inFactory;
    // The factory is replaced first, so defaults that are asked for again meet the new one.
    ForgetStoredDefaults();
}

void RegisterIntrinsicAudioFilterFactory(const IIntrinsicAudioFilterFactoryRef& inFactory)
{
    sAudioFactory = inFactory;
    ForgetStoredDefaults();
}

IIntrinsicVideoFilterFactoryRef GetIntrinsicVideoFilterFactory()
{
    // Without a registered factory the empty reference is returned, so callers that can run that
    // early should ask HasDefaultFactory first.
    QELCORE_ASSERT(sVideoFactory, "The host has registered no factory for motion and opacity.");
    return sVideoFactory;
}

IIntrinsicAudioFilterFactoryRef GetIntrinsicAudioFilterFactory()
{
    QELCORE_ASSERT(sAudioFactory, "The host has registered no factory for volumes.");
    return sAudioFactory;
}

}
}
