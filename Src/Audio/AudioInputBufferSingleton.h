#pragma once
#include <CV/Audio/IAudioInputBuffer.h>
#include <UlvoFoundation/Object.h>
#include <algorithm>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace CV {
class InputAudioGenerator;

/// By how much the input may begin behind the first request, for its take to begin in silence. Longer silence would keep
/// the writer from taking the sound behind it.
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
    SInt64 mRingStart = 0; // of the ring's first block
    /// The time of each block in the ring, in ticks. The capture goes on writing it while others read.
    std::shared_ptr<std::vector<std::atomic<SInt64>>> mTimes;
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
    /// The first frame that the ring will still have when the next block has come.
    SInt64 GetFirstKeptFrame() const { return GetEndFrame() - (SInt64{std::max(mNumBlocks, 2u)} - 2) * mBlockSize; }
    SInt64 GetEndFrame() const { return mFirstFrame + mBlockSize; }
    SInt64 GetFirstFrame(UInt32 inAge) const { return mFirstFrame - SInt64{inAge} * mBlockSize; }
    /// The age of the block that has a captured frame.
    UInt32 GetAge(SInt64 inFrame) const { return static_cast<UInt32>((GetEndFrame() - 1 - inFrame) / mBlockSize); }
    SInt64 GetOldestFrame() const { return GetEndFrame() - SInt64{mNumCaptured} * mBlockSize; }
    /// The renderer's time line begins with the pre-roll, that of the blocks behind it.
    TickTime GetPreroll() const { return {mPrerollSamples, mRate}; }
    /// On the renderer's time line.
    TickTime GetTime(UInt32 inAge) const { return TickTime::TicksToTime((*mTimes)[GetBlock(inAge)]) + GetPreroll(); }
    SInt64 GetFrameAt(const TickTime& inTime) const
    {
        return mFirstFrame + CountFrames(inTime - mTime - GetPreroll(), mRate);
    }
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

    /// Notes all of them or none. It needs no memory for those that it has noted before.
    void HoldInputs(UInt32 inFirstInput, UInt32 inNumInputs);

private:
    /// Those that still exist; entries may be empty.
    std::vector<InterfaceRef<InputAudioGenerator>> GetGenerators() const;

    /// Brings the files of all tracks up to date, also of those that are in no graph any more.
    void WriteTakes() const;

    /// The capture and the renderers wait for this lock, so nothing allocates under it.
    mutable std::mutex mInputLock;
    CapturedInput mInput;

    mutable std::recursive_mutex mInputMapLock;
    std::map<UInt32, SInt32> mInputMap;           // how many tracks record each input
    std::vector<Ulvo::WeakReference> mGenerators; // they may have takes also when their track is disarmed
};
}
