#pragma once
#include <CV/Audio/IAudioInputBuffer.h>
#include <UlvoFoundation/Object.h>
#include <algorithm>
#include <atomic>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace CV {
class InputAudioGenerator;

/// A longer gap in the times of the input is a jump of the player. The file of a take has no silence for it, which would
/// keep the writer from taking the sound behind it.
constexpr TickTime kLongestInputGap(2.0);

/// All that the host has said of its inputs, at one moment.
struct CapturedInput {
    ObjectPtr<SN::AudioBuffer> mBuffer; // empty: there is no input
    FrameRate mRate;
    UInt32 mBlockSize = 0;
    UInt32 mNumBlocks = 0;
    UInt32 mCurrentBlock = 0;
    /// Captured frames are numbered on and on, whatever their times are. This is the current block's first.
    SInt64 mFirstFrame = 0;
    /// The same for each block in the ring. The capture goes on writing it while others read.
    std::shared_ptr<std::vector<std::atomic<SInt64>>> mFirstFrames;
    SInt64 mLostEnd = std::numeric_limits<SInt64>::min(); // of the newest block that this ring has lost
    UInt32 mNumCaptured = 0; // blocks that can be read, back from the current one. 0: none has come yet
    TickTime mTime;          // of the current block
    UInt32 mPrerollSamples = 0;

    /// Also a time below zero lies in the frame that begins before it.
    static SInt64 CountFrames(const TickTime& inTime, const FrameRate& inRate)
    {
        const SInt64 numFrames = inTime.ToFrame64(inRate);
        return TickTime(numFrames, inRate) > inTime ? numFrames - 1 : numFrames;
    }

    /// The place in the ring of the block that came as many blocks before the current one.
    UInt32 GetBlock(UInt32 inAge) const { return (mCurrentBlock + mNumBlocks - inAge) % mNumBlocks; }
    /// Whether the ring will still have a frame when the next block has come.
    bool Keeps(SInt64 inFrame) const
    {
        return GetEndFrame() - inFrame <= (SInt64{std::max(mNumBlocks, 2u)} - 2) * mBlockSize;
    }
    SInt64 GetEndFrame() const { return mFirstFrame + mBlockSize; }
    SInt64 GetOldestFrame() const { return (*mFirstFrames)[GetBlock(mNumCaptured - 1)]; }
    /// The same one, or the next that has come if it lies in a gap of the input.
    SInt64 PassGap(SInt64 inFrame) const
    {
        SInt64 next = inFrame;
        for (UInt32 age = 0; age < mNumCaptured && inFrame >= mLostEnd; ++age) {
            const SInt64 blockStart = (*mFirstFrames)[GetBlock(age)];
            if (inFrame < blockStart + mBlockSize) next = std::max(inFrame, blockStart);
        }
        return next;
    }
    SInt64 GetFrameAt(const TickTime& inTime) const { return mFirstFrame + CountFrames(inTime - mTime, mRate); }
    TickTime GetTimeOf(SInt64 inFrame) const { return mTime.AddFrames(inFrame - mFirstFrame, mRate); }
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
    /// Those that still exist; entries may be empty.
    std::vector<InterfaceRef<InputAudioGenerator>> GetGenerators() const;

    /// For tracks that are in no graph any more: nobody else writes what has come too late for their last one.
    void WriteAwaited() const;

    /// The capture and the renderers wait for this lock, so nothing allocates under it.
    mutable std::mutex mInputLock;
    CapturedInput mInput;

    mutable std::recursive_mutex mInputMapLock;
    std::map<UInt32, SInt32> mInputMap;           // how many tracks record each input
    std::vector<Ulvo::WeakReference> mGenerators; // they may have takes also when their track is disarmed
};
}
