#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace CV {
// A host implements both. They make the components that every clip has, marked as intrinsic.
class IIntrinsicVideoFilterFactory : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"DDDB95C6-08C6-462A-A438-7267A46397F4"};
    virtual IComponentRef CreateMotionComponent() = 0; // "OJ.KVRN Motion", "OJ.KVRN Opacity"
    virtual IComponentRef CreateOpacityComponent() = 0;
};
class IIntrinsicAudioFilterFactory : public UlvoUnknown { // called on any thread that needs a clip's sound
public:
    static constexpr Guid kInterfaceID{"72599747-00E3-4416-9721-2E7BEE876F2F"};
    virtual IComponentRef CreateVolumeComponent(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate) = 0;
    virtual IComponentRef CreateChannelVolumeComponent(ZB::AudioChannelType inChannelType,
                                                       const FrameRate& inFrameRate) = 0; // may be empty
};

struct OfflineComponentParam {
    SInt32 mType = 0;
}; // ZB::ParamType

namespace ComponentFactory { // new components, in no chain
IComponentRef CreateVideoFilterComponent(const IVideoFilterRef& inVideoFilter);
IComponentRef CreateAudioFilterComponent(const SN::IAudioFilterRef& inAudioFilter, ZB::AudioChannelType inChannelType,
                                         const FrameRate& inFrameRate);
IComponentRef
CreateAudioFilterComponent(const SN::IAudioFilterRef& inAudioFilter, ZB::AudioChannelType inChannelType,
                           const FrameRate& inFrameRate,
                           SInt32 inFilterIndex); // hosts of application type 7; in others reported, and empty
IComponentRef CreateOfflineVideoFilterComponent(const ImmutableString& inMatchName, SInt32 inVideoFilterType,
                                                const std::vector<OfflineComponentParam>& inParams);
IComponentRef CreateOfflineAudioFilterComponent(const ImmutableString& inMatchName, ZB::AudioChannelType inChannelType,
                                                const FrameRate& inFrameRate,
                                                const std::vector<OfflineComponentParam>& inParams);
void RegisterIntrinsicVideoFilterFactory(
    const IIntrinsicVideoFilterFactoryRef& inFactory); // before the first project; empty: none any more
void RegisterIntrinsicAudioFilterFactory(const IIntrinsicAudioFilterFactoryRef& inFactory);
IIntrinsicVideoFilterFactoryRef GetIntrinsicVideoFilterFactory(); // none: reported the first time; both
IIntrinsicAudioFilterFactoryRef GetIntrinsicAudioFilterFactory();
}
}
