#pragma once
#include <CV/Audio/IAudioInputBuffer.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Core/TestMemory.h>
#include <Core/TestRoot.h>
#include <Sonarium/AudioSource.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <vector>

/// The samples of each channel.
using Sound = std::vector<std::vector<float>>;

/// No two samples of a test's signal are the same, and none is zero.
inline float GetTestSample(CV::UInt32 inChannel, CV::UInt32 inFrame) { return inFrame + (inChannel + 1) / 8.0f; }

/// A stretch of these channels of the signal.
inline Sound MakeSound(const std::vector<CV::UInt32>& inChannels, CV::UInt32 inFirstFrame, CV::UInt32 inNumFrames)
{
    Sound sound(inChannels.size(), std::vector<float>(inNumFrames));
    for (std::size_t index = 0; index < inChannels.size(); ++index)
        for (CV::UInt32 frame = 0; frame < inNumFrames; ++frame)
            sound[index][frame] = GetTestSample(inChannels[index], inFirstFrame + frame);
    return sound;
}

inline void FillWithSignal(SN::AudioBuffer& outBuffer, CV::UInt32 inFirstFrame)
{
    for (CV::UInt32 channel = 0; channel < outBuffer.GetNumChannels(); ++channel) {
        float* const samples = outBuffer.GetChannel(channel);
        for (CV::UInt32 frame = 0; frame < outBuffer.GetBufferSize(); ++frame)
            samples[frame] = GetTestSample(channel, inFirstFrame + frame);
    }
}

inline Sound GetSound(const SN::AudioBuffer& inBuffer)
{
    Sound sound;
    for (CV::UInt32 channel = 0; channel < inBuffer.GetNumChannels(); ++channel)
        sound.emplace_back(inBuffer.GetChannel(channel), inBuffer.GetChannel(channel) + inBuffer.GetBufferSize());
    return sound;
}

/// Reads with the renderer's sound-file library, which shares no code with the writer. Empty for an invalid file.
inline Sound ReadSound(const CV::UTF16String& inPath, CV::FrameRate inRate = qelmediatypes::kFrameRate_Audio48000)
{
    const SN::IAudioSourceFileRef file = SN::OpenAudioFile(inPath);
    if (!file) return {};
    const SN::IAudioSourceRef source(file);
    EXPECT_EQ(source->GetFrameRate(), inRate);
    SN::AudioBuffer buffer;
    buffer.Init(source->GetNumChannels(), file->GetConformedDuration().ToFrame32(inRate));
    source->ReadAudioData(0, buffer);
    return GetSound(buffer);
}

/// A host that captures the signal from four inputs, and has a project in a folder of its own, where takes go.
class TestCapture {
public:
    static constexpr CV::UInt32 kBlockSize = 100;

    TestCapture() { CV::GetCorvel()->GetPreferences()->SetCurrentProjectPath(mTakes.GetPath("Film.vqproj")); }
    ~TestCapture()
    {
        mInputs->SetBuffer({}, {}, 0);
        mInputs->SetPrerollSamples(0);
        SetAutoMute(false);
    }

    static void SetAutoMute(bool inMute)
    {
        CV::IPropertiesRef(CV::GetCorvel())->SetValue(CV::kPrefsAudioAutoMuteVoiceover, inMute, false);
    }

    void StartCapture(CV::FrameRate inRate = qelmediatypes::kFrameRate_Audio48000, CV::UInt32 inNumBlocks = 3,
                      CV::UInt32 inBlockSize = kBlockSize)
    {
        const auto ring = std::make_shared<SN::AudioBuffer>();
        ring->Init(4, inNumBlocks * inBlockSize);
        mInputs->SetBuffer(ring, inRate, inBlockSize);
        mCaptureRate = inRate;
    }

    /// The block that begins at this frame of the time line. inError is by how many frames the host is wrong about it. A
    /// step must allocate nothing.
    void Capture(CV::UInt32 inFirstFrame, CV::SInt32 inError = 0)
    {
        {
            const FailingAllocation noMemory(0);
            mInputs->Advance(CV::TickTime(CV::SInt64{inFirstFrame} + inError, mCaptureRate));
        }
        SN::AudioSubBuffer block;
        mInputs->GetCurrentBlock(block);
        FillWithSignal(block, inFirstFrame);
    }

    std::ptrdiff_t CountTakes() const
    {
        return std::ranges::distance(std::filesystem::directory_iterator(mTakes.GetNative()));
    }

    const CV::InterfaceRef<TestRoot> mLibrary = CV::MakeObject<TestRoot>(); // starts it
    const TestFolder mTakes;
    const CV::IAudioInputBufferRef mInputs = CV::CreateAudioInputBufferRef();
    CV::FrameRate mCaptureRate;
};
