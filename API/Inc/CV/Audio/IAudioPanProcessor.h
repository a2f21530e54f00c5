#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace CV {
/// The kinds of control by which a user pans a track.
enum AudioPanType : SInt32 { kAudioPan_None = 0, kAudioPan_LeftRight = 1, kAudioPan_51 = 3, kAudioPan_16Channel = 4 };

/// Every audio track answers it.
class IAudioPan : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"AB1BA06E-0A76-42AF-A8EB-217C4E553E97"};

    /// Answers the AudioPanType of the control that the track's panner takes. It has 0, 1 or 2 dimensions.
    virtual SInt32 GetPanType(SInt32& outDimensions) const = 0;
};

/// A panner leads the channels of a clip item, a track or a send into those of what it feeds. Its owner chooses it, and
/// replaces it when the channels on either side change. It is an IComponent as well: its positions are parameters.
class IAudioPanProcessor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"B14C3610-2724-43A4-A1F0-0188BBBC0993"};

    /// Where a type is kAudioChannelType_Custom, only the list of channels tells anything.
    virtual ZB::AudioChannelType GetInputChannelType() const = 0;
    virtual ZB::AudioChannelType GetOutputChannelType() const = 0;
    virtual ZB::AudioChannelLayout GetInputChannels() const = 0;
    virtual ZB::AudioChannelLayout GetOutputChannels() const = 0;
    /// How many channels are in use on a side that has sixteen.
    virtual SInt32 GetNumAdaptiveChannels() const = 0;
    virtual void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels) = 0; // 1 to 16
    /// The panner from mono to 5.1 can follow its channel assignment in place of its positions. Other panners report
    /// the question and answer false.
    virtual bool IsDirectAssignmentModeEnabled() const = 0;
    /// Acts at once, without undo. Other panners than that from mono to 5.1 report the call and ignore it.
    virtual void SetDirectAssignmentModeEnabled(bool inEnabled) = 0;
    /// Makes its node of the render graph, on any thread that holds the data lock.
    virtual Result CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                  SN::IAudioPanProcessorRef& outRenderer) = 0;
    /// Appends its positions and its channel assignment, but not its channels.
    virtual void AppendHash(AudioHashAccumulator& ioHash, bool inForce) = 0;
};

/// The output channel of each input channel. An input whose output does not exist is silent.
using ChannelAssignments = std::vector<UInt32>;

/// A panner whose channels go where the user says: those into sixteen channels from fewer, that from mono to 5.1, and
/// those between explicit lists of channels.
class IDirectAudioPanProcessor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"F98B39D9-2B21-4E7E-B0DB-5B47D00C1E25"};

    /// The action throws and changes nothing unless each input has one entry and no two share an output.
    virtual IActionRef CreateSetChannelAssignAction(const ChannelAssignments& inAssignments) = 0;
    virtual ChannelAssignments GetChannelAssignments() const = 0;
};
}
