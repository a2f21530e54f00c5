#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/Component.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/AudioChannels.h>
#include <Zephyrbase/ParamValue.h>

namespace CV {
class AudioComponentImpl : public Component,
                           public IAudioComponentConfig { // the base of every audio component, panners too
public:
    static constexpr Guid kInterfaceID{"5A97BE30-709A-46D1-8FC2-04DDAC762FC0"};
    using Interfaces = Ulvo::InterfaceList<AudioComponentImpl, Component, IAudioComponentConfig, AudioComponentImpl>;
    Guid GetMediaType() const override { return kMediaType_Audio; }
    bool IsOffline() const override { return false; }
    void ClearDisplayName() { SetDisplayName({}); }
    void Serialize(StoredPart& ioPart); // the section "AudioComponent"
    ZB::AudioChannelType GetChannelType() const override;
    SInt32 GetChannelCount() const override;
    ZB::AudioChannelLayout GetChannelLayout() const override;
    void SetChannelType(ZB::AudioChannelType inChannelType) override;
    void SetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout) override;
    FrameRate GetFrameRate() const override;
    void SetFrameRate(const FrameRate& inRate) override;
    SInt32 GetAudioComponentType() const override;
    void SetAutomationMode(SInt32 inAutomationMode) override;

protected:
    explicit AudioComponentImpl(SInt32 inAudioComponentType = 0) : mAudioComponentType(inAudioComponentType) {}
    void CopyInit(const AudioComponentImpl& inSource);

    // For CreateRenderer, for AppendHash, and for the end of Init, CopyInit and Serialize
    SN::AudioParams GetRenderableParams() const; // one for each parameter, in their order
    void AppendParamHashes(AudioHashAccumulator& ioHash, bool inForce) const;
    void SetParamControl(UInt32 inIndex,
                         const ZB::ParamValuePtr& inControl); // the parameter keeps its value, in inControl from now on
private:
    SInt32 mAudioComponentType;
    FrameRate mFrameRate;
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_None;
    ZB::AudioChannelLayout mChannelLayout;
};
}
