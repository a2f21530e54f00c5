#include "AudioInputBufferSingleton.h"
#include <Audio/InputAudioGenerator.h>
#include <algorithm>
#include <utility>

namespace CV {

IAudioInputBufferRef CreateAudioInputBufferRef() { return IAudioInputBufferRef(&AudioInputBufferSingleton::Get()); }

AudioInputBufferSingleton& AudioInputBufferSingleton::Get()
{
    // Never destroyed: static objects of a host may hold tracks that are armed.
    static const auto& sInstance = *new auto(MakeObject<AudioInputBufferSingleton>());
    return *sInstance.Get();
}

IAudioRenderableRef AudioInputBufferSingleton::RegisterForInput(UInt32 inFirstInput, UInt32 inNumInputs,
                                                                const FrameRate& inFrameRate)
{
    const auto generator = MakeObject<InputAudioGenerator>();
    generator->SetChannelType(inNumInputs == 1 ? ZB::kAudioChannelType_Mono : ZB::kAudioChannelType_Stereo);
    generator->SetFrameRate(inFrameRate);
    for (UInt32 channel = 0; channel < inNumInputs; ++channel)
        generator->SetChannelMapEntry(channel, inFirstInput + channel);

    const std::lock_guard lock(mInputMapLock);
    auto inputMap = mInputMap; // all are registered, or none
    for (UInt32 channel = 0; channel < inNumInputs; ++channel) ++inputMap[inFirstInput + channel];
    mInputMap.swap(inputMap);
    return generator;
}

void AudioInputBufferSingleton::UnregisterForInput(UInt32 inFirstInput, UInt32 inNumInputs)
{
    const std::lock_guard lock(mInputMapLock);
    for (UInt32 channel = 0; channel < inNumInputs; ++channel) {
        const auto iter = mInputMap.find(inFirstInput + channel);
        QELCORE_ASSERT(iter != mInputMap.end(), "The input is not registered.");
        if (iter != mInputMap.end() && --iter->second == 0) mInputMap.erase(iter);
    }
}

std::vector<UInt32> AudioInputBufferSingleton::GetRegisteredInputs() const
{
    const std::lock_guard lock(mInputMapLock);
    std::vector<UInt32> inputs;
    for (const auto& [input, count] : mInputMap) inputs.push_back(input);
    return inputs;
}

CapturedInput AudioInputBufferSingleton::GetInput() const
{
    const std::lock_guard lock(mInputLock);
    return mInput;
}

void AudioInputBufferSingleton::SetBuffer(const ObjectPtr<SN::AudioBuffer>& inBuffer, const FrameRate& inFrameRate,
                                          UInt32 inBlockSize)
{
    if (inBuffer) {
        QELCORE_REQUIRE(inBlockSize > 0 && inBlockSize <= inBuffer->GetBufferSize());
        QELCORE_REQUIRE(inFrameRate != qelmediatypes::kFrameRate_Zero);
    }
    ObjectPtr<SN::AudioBuffer> oldBuffer; // freed without the lock
    const std::lock_guard lock(mInputLock);
    oldBuffer = std::exchange(mInput.mBuffer, inBuffer);
    mInput.mNumCaptured = 0;
    if (!inBuffer) return;
    mInput.mRate = inFrameRate;
    mInput.mBlockSize = inBlockSize;
    mInput.mNumBlocks = inBuffer->GetBufferSize() / inBlockSize;
    mInput.mCurrentBlock = mInput.mNumBlocks - 1;
}

void AudioInputBufferSingleton::Advance(const TickTime& inTime)
{
    const std::lock_guard lock(mInputLock);
    if (!mInput.mBuffer) return;
    const SInt64 size = mInput.mBlockSize;
    const SInt64 step = (inTime - std::exchange(mInput.mTime, inTime)).ToFrame64(mInput.mRate);

    // A host's times may be a few frames off, or drift. To go by them would tear a hole or lose samples at every block.
    const bool isNextBlock = step >= 0 && 4 * step < 7 * size;
    if (mInput.mNumCaptured == 0) mInput.mFirstFrame = inTime.ToFrame64(mInput.mRate);
    else mInput.mFirstFrame += isNextBlock ? size : step;
    if (!isNextBlock) mInput.mNumCaptured = 0;

    // The host may be filling the oldest block already.
    const UInt32 numReadableBlocks = std::max(mInput.mNumBlocks, 2u) - 1;
    mInput.mNumCaptured = std::min(mInput.mNumCaptured + mInput.mBlockSize, numReadableBlocks * mInput.mBlockSize);
    mInput.mCurrentBlock = (mInput.mCurrentBlock + 1) % mInput.mNumBlocks;
}

bool AudioInputBufferSingleton::GetCurrentBlock(SN::AudioSubBuffer& outBlock)
{
    const CapturedInput input = GetInput();
    QELCORE_REQUIRE(input.mBuffer != nullptr, "There is no block before SetBuffer.");
    outBlock.Init(input.mBuffer->GetNumChannels());
    outBlock.Assign(*input.mBuffer, input.GetBlockStart());
    return outBlock.SetBufferSize(std::min(input.mBlockSize, outBlock.GetCapacity()));
}

void AudioInputBufferSingleton::SetPrerollSamples(UInt32 inNumSamples)
{
    const std::lock_guard lock(mInputLock);
    mInput.mPrerollSamples = inNumSamples;
}

}
