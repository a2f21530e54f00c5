#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/Component.h>
#include <Sonarium/AudioParam.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/AudioChannels.h>
#include <Zephyrbase/ParamValue.h>

namespace CV {

/// Empty for other types than mono to 16 channels. A step that goes back finds room in each object for the layout that
/// was there, and must not need room for another.
const ZB::AudioChannelLayout& GetStandardLayout(ZB::AudioChannelType inChannelType);

/// The base of every audio component, panners too: a component that knows the channels and the rate of its sound.
class AudioComponentImpl : public Component, public IAudioComponentConfig {
public:
    static constexpr Guid kInterfaceID{"5A97BE30-709A-46D1-8FC2-04DDAC762FC0"};
    using Interfaces = Ulvo::InterfaceList<AudioComponentImpl, Component, IAudioComponentConfig, AudioComponentImpl>;

    Guid GetMediaType() const override { return kMediaType_Audio; }
    bool IsOffline() const override { return false; }
    void ClearDisplayName() { SetDisplayName({}); }
    /// Writes or reads the section "AudioComponent". Reading calls none of the setters below.
    void Serialize(StoredPart& ioPart);

    ZB::AudioChannelType GetChannelType() const override { return mChannelType; }
    SInt32 GetChannelCount() const override { return static_cast<SInt32>(mChannelLayout.size()); }
    ZB::AudioChannelLayout GetChannelLayout() const override { return mChannelLayout; }
    void SetChannelType(ZB::AudioChannelType inChannelType) override;
    void SetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout) override { mChannelLayout = inChannelLayout; }
    FrameRate GetFrameRate() const override { return mFrameRate; }
    void SetFrameRate(const FrameRate& inRate) override;
    SInt32 GetAudioComponentType() const override { return mAudioComponentType; }
    void SetAutomationMode(SInt32 inAutomationMode) override;
    void SetParams(const ComponentParams& inParams) override;

protected:
    explicit AudioComponentImpl(SInt32 inAudioComponentType = 0) : mAudioComponentType(inAudioComponentType) {}
    void CopyInit(const AudioComponentImpl& inSource);
    bool HasChannelLayout(const ZB::AudioChannelLayout& inLayout) const { return mChannelLayout == inLayout; }

    /// Answers one for each parameter, in their order.
    SN::AudioParams GetRenderableParams() const;
    void AppendParamHashes(AudioHashAccumulator& ioHash, bool inForce) const;
    /// Appends the twelve bytes that stand for inData, or nothing if it is empty.
    static void AppendMixedHash(AudioHashAccumulator& ioHash, const AudioHashAccumulator& inData);
    /// Whether a parameter that was read from a document can serve as an audio parameter of this type.
    static bool IsAudioParam(const IComponentParamRef& inParam, ZB::ParamType inType);
    /// Lets the values and the control of a float parameter run from 0 to inUpperBound.
    static void SetParamBounds(const IComponentParamRef& inParam, float inUpperBound);

private:
    SInt32 mAudioComponentType;
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_None;
    FrameRate mFrameRate;
    ZB::AudioChannelLayout mChannelLayout;
};
}
