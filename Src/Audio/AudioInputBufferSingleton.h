#pragma once
#include <CV/Audio/IAudioInputBuffer.h>
#include <UlvoFoundation/Object.h>
#include <map>
#include <mutex>

namespace CV {

/// All that the host has said of its inputs, at one moment.
struct CapturedInput {
    ObjectPtr<SN::AudioBuffer> mBuffer; // empty: there is no input
    FrameRate mRate;
    UInt32 mBlockSize = 0;
    UInt32 mNumBlocks = 0;
    UInt32 mCurrentBlock = 0;
    /// Captured frames are numbered, and those of blocks that follow each other on. This is the current block's first.
    SInt64 mFirstFrame = 0;
    /// How many frames the ring has, up to the end of the current block. 0: no block has come yet.
    UInt32 mNumCaptured = 0;
    TickTime mTime; // of the current block
    UInt32 mPrerollSamples = 0;

    UInt32 GetBlockStart() const { return mCurrentBlock * mBlockSize; }
    SInt64 GetEndFrame() const { return mFirstFrame + mBlockSize; }
    SInt64 GetOldestFrame() const { return GetEndFrame() - mNumCaptured; }
    SInt64 GetFrameAt(const TickTime& inTime) const { return mFirstFrame + (inTime - mTime).ToFrame64(mRate); }
};

/// The one IAudioInputBuffer of the process.
class AudioInputBufferSingleton : public IAudioInputBuffer {
    ULVO_OBJECT(AudioInputBufferSingleton, IAudioInputBuffer)
public:
    static AudioInputBufferSingleton& Get();

    /// A copy, so that a renderer never sees the ring of one moment with the block of another. It allocates nothing.
    CapturedInput GetInput() const;

    IAudioRenderableRef RegisterForInput(UInt32 inFirstInput, UInt32 inNumInputs,
                                         const FrameRate& inFrameRate) override;
    void UnregisterForInput(UInt32 inFirstInput, UInt32 inNumInputs) override;
    std::vector<UInt32> GetRegisteredInputs() const override;
    void SetBuffer(const ObjectPtr<SN::AudioBuffer>& inBuffer, const FrameRate& inFrameRate,
                   UInt32 inBlockSize) override;
    void Advance(const TickTime& inTime) override;
    bool GetCurrentBlock(SN::AudioSubBuffer& outBlock) override;
    void SetPrerollSamples(UInt32 inNumSamples) override;

private:
    /// The capture and the renderers wait for this lock, so nothing allocates under it.
    mutable std::mutex mInputLock;
    CapturedInput mInput;

    mutable std::recursive_mutex mInputMapLock;
    std::map<UInt32, SInt32> mInputMap; // how many tracks record each input
};
}
