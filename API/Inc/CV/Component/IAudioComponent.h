#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
/// Processes the sound of a clip or a track. Every component of an audio chain answers it, and a host's
/// SN::IAudioFilter must. It is called on any thread that holds the data lock, also while the user moves a value.
class IAudioProcessor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"8D7B8F15-DF6D-44C9-ADD7-C92DD2520C3A"};

    virtual SInt32 GetDelay() const = 0; // samples
    /// Makes its node of the render graph. SN::kNoProcessorNode means that it has nothing to do, and is no failure.
    virtual Result CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                  SN::IAudioProcessorRef& outProcessor) = 0;
    /// Appends all that decides how it sounds. inForce asks it not to rely on a hash that it has kept.
    virtual void AppendHash(AudioHashAccumulator& ioHash, bool inForce) = 0;
};

/// The bits by which the parts of a mixer are told apart. Effects and panners have none.
enum AudioComponentType : SInt32 {
    kAudioComponentType_Fader = 0x1,
    kAudioComponentType_Meter = 0x2,
    kAudioComponentType_Send = 0x8,
    kAudioComponentType_ChannelMatrix = 0x80,
};

/// The sound that a component works on. Every audio component answers it. The setters are for its chain or track; they
/// act at once, without undo or message.
class IAudioComponentConfig : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"F0CCE810-5BBF-4527-91E8-2675A139D31C"};

    virtual ZB::AudioChannelType GetChannelType() const = 0;
    /// The length of the layout, whatever the type says.
    virtual SInt32 GetChannelCount() const = 0;
    virtual ZB::AudioChannelLayout GetChannelLayout() const = 0;
    /// Also sets the standard layout of the type. kAudioChannelType_Custom keeps the layout that is there.
    virtual void SetChannelType(ZB::AudioChannelType inChannelType) = 0;
    /// Leaves the type as it is.
    virtual void SetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout) = 0;
    virtual FrameRate GetFrameRate() const = 0; // samples a second
    /// The rate must not be zero.
    virtual void SetFrameRate(const FrameRate& inRate) = 0;
    /// Answers bits of AudioComponentType.
    virtual SInt32 GetAudioComponentType() const = 0;
    /// Hands the AutomationMode to every parameter.
    virtual void SetAutomationMode(SInt32 inAutomationMode) = 0;
};

/// The filter index of an effect that stands in no slot of a track.
inline constexpr SInt32 kFilterIndex_None = -1;

/// A component around a host's SN::IAudioFilter. Its first parameter is a bypass that can be automated; the filter's
/// parameters follow, with values from 0 to 1. If the filter throws or describes nonsense after a load, the effect
/// counts as missing.
class IAudioFilterComponent : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"44ACF912-3390-48FA-B9E5-B771408FCEB0"};

    /// Answers an empty reference while the component is offline.
    virtual SN::IAudioFilterRef GetAudioFilter() const = 0;
    virtual ImmutableString GetMatchName() const = 0;
    /// Its effect slot on a track, or kFilterIndex_None.
    virtual SInt32 GetFilterIndex() const = 0;
    /// Passes on the filter's flag; false while the component is offline.
    virtual bool GetFilterFlag() const = 0;
    virtual ZB::AudioChannelType GetChannelType() const = 0;
    virtual SInt32 GetChannelCount() const = 0;
    virtual ZB::AudioChannelLayout GetChannelLayout() const = 0;
    virtual FrameRate GetFrameRate() const = 0;
    virtual SInt32 GetPresetCount() const = 0;
    /// Passes the call on to the filter, and its answer back. Throws while the component is offline.
    virtual SInt64 SelectPreset(SInt32 inPreset) = 0;
    /// Throws while the component is offline.
    virtual UTF16String GetPresetName(SInt32 inPreset) const = 0;
};
}
