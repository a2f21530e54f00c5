#pragma once
#include <CV/Component/IAudioComponent.h>
#include <CV/Component/IComponent.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace CV {
/// A host implements it. It makes the components that every video clip should have, with their default values and marked
/// as intrinsic. The host appends them to the chain of a new clip. A document leaves out those that are untouched, and
/// the chain asks for them again after a load.
class IIntrinsicVideoFilterFactory : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"DDDB95C6-08C6-462A-A438-7267A46397F4"};

    /// The match name is "OJ.KVRN Motion".
    virtual IComponentRef CreateMotionComponent() = 0;
    /// The match name is "OJ.KVRN Opacity".
    virtual IComponentRef CreateOpacityComponent() = 0;
};

/// A host implements it, as IIntrinsicVideoFilterFactory for audio clips. It is called on any thread that needs the
/// sound of a clip.
class IIntrinsicAudioFilterFactory : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"72599747-00E3-4416-9721-2E7BEE876F2F"};

    /// The match name is "Internal Volume " and one of "Mono", "Stereo", "5.1" and "16 Channel".
    virtual IComponentRef CreateVolumeComponent(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate) = 0;
    /// The match name is "Internal Channel Volume " and such an ending. An empty reference: these channels have none.
    virtual IComponentRef CreateChannelVolumeComponent(ZB::AudioChannelType inChannelType,
                                                       const FrameRate& inFrameRate) = 0;
};

/// A parameter of an effect that is not installed.
struct OfflineComponentParam {
    SInt32 mType = 0; // a ZB::ParamType
};

/// Makes effects. They stand in no chain and have no ID. A sample rate must not be zero.
namespace ComponentFactory {
IComponentRef CreateVideoFilterComponent(const IVideoFilterRef& inVideoFilter);
/// The filter must answer IAudioProcessor.
IComponentRef CreateAudioFilterComponent(const SN::IAudioFilterRef& inAudioFilter, ZB::AudioChannelType inChannelType,
                                         const FrameRate& inFrameRate);
/// Makes an effect for a slot of a track. Only a host of Plinth::kApplicationType_KeepsMonoGain may; others get a
/// report and an empty reference, and should use IAudioTrack::CreateAddFilterAction.
IComponentRef CreateAudioFilterComponent(const SN::IAudioFilterRef& inAudioFilter, ZB::AudioChannelType inChannelType,
                                         const FrameRate& inFrameRate, SInt32 inFilterIndex);
/// Makes a stand-in for an effect that is not installed, with bare parameters. A later load looks for its filter.
IComponentRef CreateOfflineVideoFilterComponent(const ImmutableString& inMatchName, SInt32 inVideoFilterType,
                                                const std::vector<OfflineComponentParam>& inParams);
/// Makes such a stand-in for an audio effect. inParams begins with the bypass, a bool; the others are floats.
IComponentRef CreateOfflineAudioFilterComponent(const ImmutableString& inMatchName, ZB::AudioChannelType inChannelType,
                                                const FrameRate& inFrameRate,
                                                const std::vector<OfflineComponentParam>& inParams);

/// Register the factories before the first project opens; an empty reference takes one away. Without its factory a
/// chain lacks its untouched intrinsic components, but a save keeps them.
void RegisterIntrinsicVideoFilterFactory(const IIntrinsicVideoFilterFactoryRef& inFactory);
void RegisterIntrinsicAudioFilterFactory(const IIntrinsicAudioFilterFactoryRef& inFactory);
/// If no factory is registered, that is reported and the reference is empty.
IIntrinsicVideoFilterFactoryRef GetIntrinsicVideoFilterFactory();
IIntrinsicAudioFilterFactoryRef GetIntrinsicAudioFilterFactory();
}
}
