#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
class IAudioProcessor
    : public UlvoUnknown { // processes the sound of a clip or track. Also answered by every SN::IAudioFilter of a host
public:
    static constexpr Guid kInterfaceID{"8D7B8F15-DF6D-44C9-ADD7-C92DD2520C3A"};
    virtual SInt32 GetDelay() const = 0; // samples
    virtual Result CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                  SN::IAudioProcessorRef& outProcessor) = 0; // SN::kNoProcessorNode: none
    virtual void AppendHash(AudioHashAccumulator& ioHash, bool inForce) = 0; // what decides how it sounds
};

enum AudioComponentType : SInt32 { // bits
    kAudioComponentType_Fader = 0x1,
    kAudioComponentType_Meter = 0x2,
    kAudioComponentType_Send = 0x8,
    kAudioComponentType_ChannelMatrix = 0x80,
};
class IAudioComponentConfig
    : public UlvoUnknown { // every audio component; set by its chain or track, without undo or message
public:
    static constexpr Guid kInterfaceID{"F0CCE810-5BBF-4527-91E8-2675A139D31C"};
    virtual ZB::AudioChannelType GetChannelType() const = 0;
    virtual SInt32 GetChannelCount() const = 0; // of the layout
    virtual ZB::AudioChannelLayout GetChannelLayout() const = 0;
    virtual void
    SetChannelType(ZB::AudioChannelType
                       inChannelType) = 0; // with the type's layout; kAudioChannelType_Custom keeps the one it has
    virtual void SetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout) = 0; // the type stays
    virtual FrameRate GetFrameRate() const = 0;                                       // samples a second
    virtual void SetFrameRate(const FrameRate& inRate) = 0;                           // contract: not zero
    virtual SInt32 GetAudioComponentType() const = 0;                                 // 0: an effect or a panner
    virtual void SetAutomationMode(SInt32 inAutomationMode) = 0;                      // of its parameters
};

class IAudioFilterComponent : public UlvoUnknown { // a component with an SN::IAudioFilter
public:
    static constexpr Guid kInterfaceID{"44ACF912-3390-48FA-B9E5-B771408FCEB0"};
    virtual SN::IAudioFilterRef GetAudioFilter() const = 0; // empty while it is offline
    virtual ImmutableString GetMatchName() const = 0;
    virtual SInt32 GetFilterIndex() const = 0; // its effect slot on a track, 0 to 4; -1: none
    virtual bool GetFilterFlag() const = 0;
    virtual ZB::AudioChannelType GetChannelType() const = 0;
    virtual SInt32 GetChannelCount() const = 0;
    virtual ZB::AudioChannelLayout GetChannelLayout() const = 0;
    virtual FrameRate GetFrameRate() const = 0;
    virtual SInt32 GetPresetCount() const = 0;
    virtual SInt64 SelectPreset(SInt32 inPreset) = 0; // these two: not while it is offline
    virtual UTF16String GetPresetName(SInt32 inPreset) const = 0;
};
}
