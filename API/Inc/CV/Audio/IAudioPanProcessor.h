#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace CV {
enum AudioPanType : SInt32 { kAudioPan_None = 0, kAudioPan_LeftRight = 1, kAudioPan_51 = 3, kAudioPan_16Channel = 4 };
class IAudioPan : public UlvoUnknown { // every audio track
public:
    static constexpr Guid kInterfaceID{"AB1BA06E-0A76-42AF-A8EB-217C4E553E97"};
    virtual SInt32 GetPanType(SInt32& outDimensions) const = 0; // what control its panner takes: 0, 1 or 2 dimensions
};

class IAudioPanProcessor
    : public UlvoUnknown { // a panner: leads the channels of a clip, track or send into those of the next one. Also an IComponent
public:
    static constexpr Guid kInterfaceID{"B14C3610-2724-43A4-A1F0-0188BBBC0993"};
    virtual ZB::AudioChannelType GetInputChannelType() const = 0; // kAudioChannelType_Custom: only the list counts
    virtual ZB::AudioChannelType GetOutputChannelType() const = 0;
    virtual ZB::AudioChannelLayout GetInputChannels() const = 0;
    virtual ZB::AudioChannelLayout GetOutputChannels() const = 0;
    virtual SInt32 GetNumAdaptiveChannels() const = 0;
    virtual void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels) = 0; // 1 to 16
    virtual bool IsDirectAssignmentModeEnabled() const = 0;                // these two: from mono to 5.1 only
    virtual void SetDirectAssignmentModeEnabled(bool inEnabled) = 0;
    virtual Result CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                  SN::IAudioPanProcessorRef& outRenderer) = 0;
    virtual void AppendHash(AudioHashAccumulator& ioHash, bool inForce) = 0;
};

using ChannelAssignments =
    std::vector<UInt32>; // the output channel of each input channel. One that does not exist: silent
class IDirectAudioPanProcessor : public UlvoUnknown { // a panner whose channels go where the user says
public:
    static constexpr Guid kInterfaceID{"F98B39D9-2B21-4E7E-B0DB-5B47D00C1E25"};
    virtual IActionRef
    CreateSetChannelAssignAction(const ChannelAssignments& inAssignments) = 0; // no two to one channel
    virtual ChannelAssignments GetChannelAssignments() const = 0;
};
}
