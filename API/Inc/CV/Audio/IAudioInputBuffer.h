#pragma once
#include <CV/Core/Types.h>
#include <Sonarium/AudioBuffer.h>
#include <vector>

namespace CV {

/// The machine's audio inputs, where the host that captures them meets the tracks that record them. The host hands over
/// a ring of blocks, with one channel for each input, and steps through it. With each step, the tracks that record bring
/// their files up to date with what the renderer has asked them for. Any thread.
///
/// When a recording ends, finish all tracks that any of its graphs has recorded: one that was locked or removed meanwhile
/// is not in the last graph.
class IAudioInputBuffer : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"B1C068B1-ACFA-4C1C-ABDF-9EB230A41D68"};

    /// Notes that a track records one input, or two that follow each other, and answers the generator of its takes.
    /// inFrameRate is the track's.
    virtual IAudioRenderableRef RegisterForInput(UInt32 inFirstInput, UInt32 inNumInputs,
                                                 const FrameRate& inFrameRate) = 0;

    /// Balances one RegisterForInput.
    virtual void UnregisterForInput(UInt32 inFirstInput, UInt32 inNumInputs) = 0;

    /// The inputs that the host has to capture, in ascending order.
    virtual std::vector<UInt32> GetRegisteredInputs() const = 0;

    /// Sets the ring, which must hold one block at least, and makes its last block the current one. The host keeps its
    /// size as it is. It should hold a second, since renderers ask late: what the ring has no more then is lost. An empty
    /// pointer ends the input.
    virtual void SetBuffer(const ObjectPtr<SN::AudioBuffer>& inBuffer, const FrameRate& inFrameRate,
                           UInt32 inBlockSize) = 0;

    /// Makes the next block the current one. inTime is where it lies on the renderer's time line, less the pre-roll.
    /// Without a ring it does nothing.
    virtual void Advance(const TickTime& inTime) = 0;

    /// Has outBlock show the current block, and answers whether it is aligned, as SN::AudioBuffer::SetBufferSize does.
    /// There must be a ring.
    virtual bool GetCurrentBlock(SN::AudioSubBuffer& outBlock) = 0;

    /// For how many samples a take is silent at its start. They are not written to its file.
    virtual void SetPrerollSamples(UInt32 inNumSamples) = 0;
};

/// Every reference reaches the same inputs.
IAudioInputBufferRef CreateAudioInputBufferRef();
}
