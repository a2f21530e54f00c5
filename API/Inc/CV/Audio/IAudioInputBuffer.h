#pragma once
#include <CV/Core/Types.h>
#include <Sonarium/AudioBuffer.h>
#include <vector>

namespace CV {
class IAudioInputBuffer
    : public UlvoUnknown { // the machine's audio inputs, for all who record; every reference reaches the same ones. Any thread
public:
    static constexpr Guid kInterfaceID{"B1C068B1-ACFA-4C1C-ABDF-9EB230A41D68"};
    virtual IAudioRenderableRef RegisterForInput(UInt32 inFirstInput, UInt32 inNumInputs,
                                                 const FrameRate& inFrameRate) = 0; // for tracks
    virtual void UnregisterForInput(UInt32 inFirstInput, UInt32 inNumInputs) = 0;
    virtual std::vector<UInt32> GetRegisteredInputs() const = 0; // from here on for the host, which captures
    virtual void SetBuffer(const ObjectPtr<SN::AudioBuffer>& inBuffer, const FrameRate& inFrameRate,
                           UInt32 inBlockSize) = 0; // a ring of blocks
    virtual void
    Advance(const TickTime& inTime) = 0; // the next block, at first block 0, is there; its time for the renderer
    virtual bool GetCurrentBlock(SN::AudioSubBuffer& outBlock) = 0; // is it aligned?
    virtual void SetPrerollSamples(UInt32 inNumSamples) = 0;        // silence at the start of a take
};
IAudioInputBufferRef CreateAudioInputBufferRef();
}
