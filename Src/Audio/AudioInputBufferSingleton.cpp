/*
 * Shares one ring of captured input blocks between the host's audio callback and the generators
 * that record from it. SetBuffer installs a ring, and each Advance first hands the captured blocks
 * to the generators through WriteTakes, then moves on by one block. Registrations are counted per
 * input under mInputMapLock, while the state of the ring has mInputLock. Where both are needed,
 * one is released before the other is taken.
 */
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
    // The list does not keep generators alive. Those that have gone are cleared out here, at the
    // next registration.
    std::erase_if(mGenerators, [](const Ulvo::WeakReference& inGenerator) { return !inGenerator.Get(); });
    mGenerators.emplace_back(generator);
    // HoldInputs takes mInputMapLock again, so that lock has to be a recursive one.
    HoldInputs(inFirstInput, inNumInputs);
    return generator;
}

void AudioInputBufferSingleton::HoldInputs(UInt32 inFirstInput, UInt32 inNumInputs)
{
    const std::lock_guard lock(mInputMapLock);
    // The entries are all made first, since that may run out of memory. The counting in the second
    // loop then cannot fail halfway and leave some inputs held.
    for (UInt32 channel = 0; channel < inNumInputs; ++channel) mInputMap.try_emplace(inFirstInput + channel);
    for (UInt32 channel = 0; channel < inNumInputs; ++channel) ++mInputMap[inFirstInput + channel];
}

void AudioInputBufferSingleton::UnregisterForInput(UInt32 inFirstInput, UInt32 inNumInputs)
{
    const std::lock_guard lock(mInputMapLock);
    for (UInt32 channel = 0; channel < inNumInputs; ++channel) {
        const auto iter = mInputMap.find(inFirstInput + channel);
        const bool isRegistered = iter != mInputMap.end() && iter->second > 0;
        QELCORE_ASSERT(isRegistered, "The input is not registered.");
        // The entry stays at zero, and GetRegisteredInputs passes over it. An input registered
        // twice is still listed after the first call.
        if (isRegistered) --iter->second;
    }
}

std::vector<UInt32> AudioInputBufferSingleton::GetRegisteredInputs() const
{
    const std::lock_guard lock(mInputMapLock);
    std::vector<UInt32> inputs;
    for (const auto& [input, count] : mInputMap)
        if (count > 0) inputs.push_back(input);
    return inputs;
}

std::vector<InputAudioGeneratorRef> AudioInputBufferSingleton::GetGenerators() const
{
    const std::lock_guard lock(mInputMapLock);
    std::vector<InputAudioGeneratorRef> generators;
    // The references keep the generators alive after the lock is released. One that has gone gives
    // a null entry, which callers must test for.
    for (const Ulvo::WeakReference& generator : mGenerators) generators.emplace_back(generator.Get());
    return generators;
}

CapturedInput AudioInputBufferSingleton::GetInput() const
{
    // The caller gets a copy to work with outside the lock, but its mTimes is shared with the ring
    // that Advance goes on writing.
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
    CapturedInput input; // the old one is freed without the lock
    input.mBuffer = inBuffer;
    if (inBuffer) {
        input.mRate = inFrameRate;
        input.mBlockSize = inBlockSize;
        // Only whole blocks are used. A buffer of 4096 frames with blocks of 512 has 8; starting
        // at block 7 lets the first Advance arrive at block 0.
        input.mNumBlocks = inBuffer->GetBufferSize() / inBlockSize;
        input.mCurrentBlock = input.mNumBlocks - 1;
        // The times are atomic because Advance stores them while holders of a copied CapturedInput
        // may read them.
        input.mTimes = std::make_shared<std::vector<std::atomic<SInt64>>>(input.mNumBlocks);
    }
    for (const InputAudioGeneratorRef& generator : GetGenerators())
        if (generator) generator->EndRing(input.mRate);

    // This lock is declared after input and so released before it. That order is what frees the
    // old ring outside the lock.
    const std::lock_guard lock(mInputLock);
    input.mPrerollSamples = mInput.mPrerollSamples;
    // A take may go on. Its next frame follows those of the old ring, as if that had ended with a block of the new size.
    input.mRingStart = mInput.GetEndFrame();
    // One block early, because Advance adds a block before anything is captured: if the old ring
    // ended at frame 10000, blocks of 512 start from 9488 and the first Advance reaches 10000.
    input.mFirstFrame = input.mRingStart - input.mBlockSize;
    std::swap(mInput, input);
}

void AudioInputBufferSingleton::WriteTakes() const
{
    const CapturedInput input = GetInput();
    if (input.mNumCaptured == 0) return;
    const std::lock_guard lock(mInputMapLock); // a list of its own would have to be allocated, for each block
    for (const Ulvo::WeakReference& generator : mGenerators)
        if (const InputAudioGeneratorRef held(generator.Get()); held) held->WriteCaptured(input);
}

void AudioInputBufferSingleton::Advance(const TickTime& inTime)
{
    // This has to come before the lock below, as it fetches the input under mInputLock itself. It
    // sees the ring as the previous call left it.
    WriteTakes();
    const std::lock_guard lock(mInputLock);
    if (!mInput.mBuffer) return;
    mInput.mTime = inTime;
    mInput.mFirstFrame += mInput.mBlockSize;

    // The host may be filling the oldest block already.
    const UInt32 mostCaptured = std::max(mInput.mNumBlocks, 2u) - 1;
    mInput.mNumCaptured = std::min(mInput.mNumCaptured + 1, mostCaptured);
    mInput.mCurrentBlock = (mInput.mCurrentBlock + 1) % mInput.mNumBlocks;
    (*mInput.mTimes)[mInput.mCurrentBlock] = inTime.GetTicks();
}

bool AudioInputBufferSingleton::GetCurrentBlock(SN::AudioSubBuffer& outBlock)
{
    const CapturedInput input = GetInput();
    QELCORE_REQUIRE(input.mBuffer != nullptr, "There is no block before SetBuffer.");
    outBlock.Init(input.mBuffer->GetNumChannels());
    // The copy in input holds the buffer while it is used here. Block 3 of 512 frames starts at
    // frame 1536.
    outBlock.Assign(*input.mBuffer, input.mCurrentBlock * input.mBlockSize);
    return outBlock.SetBufferSize(std::min(input.mBlockSize, outBlock.GetCapacity()));
}

void AudioInputBufferSingleton::SetPrerollSamples(UInt32 inNumSamples)
{
    const std::lock_guard lock(mInputLock);
    // SetBuffer carries this value over to a new ring, so it may be set before or after.
    mInput.mPrerollSamples = inNumSamples;
}

}
