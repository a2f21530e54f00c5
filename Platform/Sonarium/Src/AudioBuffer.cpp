/*
 * Stores float samples channel after channel in one aligned block, each channel mStride samples
 * behind the one before. Init allocates the block; Show turns a buffer into a view that shares
 * another's memory, and the sub-buffer and channel classes are built on it. The size in use may
 * change up to mCapacity without a new allocation.
 */
#include <Sonarium/AudioBuffer.h>
#include <algorithm>
#include <bit>
#include <cstdint>
#include <new>
#include <qelcore/Debug.h>
#include <utility>

namespace SN {
using Ulvo::UInt32;

// Aligned allocation needs a power of two, so 24 becomes 32; the least is the size of a float.
AudioBuffer::AudioBuffer(UInt32 inAlignment, bool inClear)
    : mAlignment(std::bit_ceil(std::max<UInt32>(inAlignment, sizeof(float)))), mClear(inClear)
{
}

void AudioBuffer::Init(UInt32 inNumChannels, UInt32 inNumFrames)
{
    // The stride is rounded up so that every channel starts aligned: 16 bytes make a step of 4
    // samples, and 10 frames a stride of 12.
    const std::size_t step = mAlignment / sizeof(float), stride = (inNumFrames + step - 1) / step * step;
    const auto alignment = static_cast<std::align_val_t>(mAlignment);
    // Aligned memory must be freed with the alignment it was allocated with, hence the captured
    // value.
    mMemory = {::operator new(inNumChannels* stride * sizeof(float), alignment),
               [alignment](void* inMemory) { ::operator delete(inMemory, alignment); }};
    mSamples = static_cast<float*>(mMemory.get());
    mStride = stride;
    mNumChannels = inNumChannels;
    mNumFrames = mCapacity = inNumFrames;
    if (mClear) std::fill_n(mSamples, inNumChannels * stride, 0.0f);
    mIsSilent = false;
}

bool AudioBuffer::SetBufferSize(UInt32 inNumFrames)
{
    QELCORE_REQUIRE(inNumFrames <= GetCapacity());
    mNumFrames = inNumFrames;
    // Tells whether all channels start at 16 bytes and hold whole groups of four samples. The
    // stride matters only from the second channel on.
    const bool isAligned =
        reinterpret_cast<std::uintptr_t>(mSamples) % 16 == 0 && (mNumChannels < 2 || mStride % 4 == 0);
    return isAligned && inNumFrames % 4 == 0;
}

const float* AudioBuffer::GetChannel(UInt32 inChannel) const
{
    QELCORE_REQUIRE(inChannel < GetNumChannels());
    return mSamples + inChannel * mStride;
}

float* AudioBuffer::GetChannel(UInt32 inChannel)
{
    return const_cast<float*>(std::as_const(*this).GetChannel(inChannel));
}

void AudioBuffer::FillWithSilence()
{
    for (UInt32 i = 0; i < mNumChannels; ++i) std::fill_n(GetChannel(i), mNumFrames, 0.0f);
    mIsSilent = true;
}

void AudioBuffer::CopyFrom(const AudioBuffer& inSource)
{
    const UInt32 numFrames = std::min(mNumFrames, inSource.mNumFrames);
    for (UInt32 i = 0; i < std::min(mNumChannels, inSource.mNumChannels); ++i)
        std::copy_n(inSource.GetChannel(i), numFrames, GetChannel(i));
    mIsSilent = inSource.mIsSilent;
}

void AudioBuffer::Show(const AudioBuffer& inBuffer, UInt32 inChannel, UInt32 inNumChannels, UInt32 inStartFrame)
{
    mMemory = inBuffer.mMemory;
    mSamples = inBuffer.mSamples + inChannel * inBuffer.mStride;
    mStride = inBuffer.mStride;
    mNumChannels = inNumChannels;
    // The capacity is the source's present size, so a view cannot grow into frames the source is
    // not using.
    mNumFrames = mCapacity = inBuffer.mNumFrames;
    mIsSilent = false;
    Skip(inStartFrame);
}

void AudioBuffer::Skip(UInt32 inNumFrames)
{
    // The pointer moves before mCapacity shrinks, as both use the old value. Skipping 150 of 100
    // frames leaves an empty view at the end.
    mSamples += std::min(inNumFrames, mCapacity);
    mCapacity -= std::min(inNumFrames, mCapacity);
    mNumFrames -= std::min(inNumFrames, mNumFrames);
}

void AudioSubBuffer::Assign(AudioBuffer& inBuffer, UInt32 inStartFrame)
{
    const UInt32 channels = GetNumChannels();
    QELCORE_REQUIRE(channels <= inBuffer.GetNumChannels());
    Show(inBuffer, 0, channels, inStartFrame);
}

void AudioBufferChannel::Assign(AudioBuffer& inBuffer, UInt32 inChannel)
{
    // A missing channel gives an empty view, made by skipping all of channel 0, rather than a
    // failure.
    const bool exists = inChannel < inBuffer.GetNumChannels();
    Show(inBuffer, exists ? inChannel : 0, 1, exists ? 0 : inBuffer.GetBufferSize());
}
}
