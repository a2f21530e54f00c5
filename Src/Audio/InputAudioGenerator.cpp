#include "AudioInputBufferSingleton.h"
#include <Audio/AudioFileWriter.h>
#include <Audio/InputAudioGenerator.h>
#include <CV/Core/Results.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <algorithm>

namespace CV {

/// Fills a buffer with the inputs of the map, from a frame of the ring on. What the ring doesn't have is silent.
static void ReadInputs(const SN::AudioBuffer& inRing, const std::vector<UInt32>& inChannelMap, SInt64 inPosition,
                       SN::AudioBuffer& outBuffer)
{
    outBuffer.FillWithSilence();
    const SInt64 first = std::max<SInt64>(inPosition, 0);
    const SInt64 end = std::min<SInt64>(inPosition + outBuffer.GetBufferSize(), inRing.GetBufferSize());
    if (first >= end) return;
    const std::size_t numChannels = std::min<std::size_t>(inChannelMap.size(), outBuffer.GetNumChannels());
    for (UInt32 channel = 0; channel < numChannels; ++channel) {
        if (inChannelMap[channel] >= inRing.GetNumChannels()) continue;
        const float* const samples = inRing.GetChannel(inChannelMap[channel]);
        std::copy(samples + first, samples + end, outBuffer.GetChannel(channel) + (first - inPosition));
    }
}

/// The file of one recording. It has the generator's channels, whatever those of the track are, and the rate of the
/// first input that reaches it.
class InputAudioGenerator::Take {
public:
    Take(const std::vector<UInt32>& inChannelMap, const FrameRate& inExpectedRate)
        : mChannelMap(inChannelMap),
          mFileWriter(AudioFileFactory::CreateAudioFileWriter({}, inChannelMap.size(), inExpectedRate))
    {
        constexpr UInt32 kPieceFrames = 4096;
        mPiece.Init(inChannelMap.size(), kPieceFrames);
    }

    UTF16String GetFilePath() const { return mFileWriter->GetFilePath(); }

    /// inOffset counts from the start of the current block.
    void Write(const CapturedInput& inInput, SInt64 inOffset, SInt64 inNumFrames)
    {
        if (mRate == qelmediatypes::kFrameRate_Zero) {
            mRate = inInput.mRate;
            mFileWriter->SetFrameRate(mRate);
        } else if (inInput.mRate != mRate) {
            mIsWhole = false;
            return;
        }
        for (SInt64 done = 0; done < inNumFrames; done += mPiece.GetBufferSize()) {
            mPiece.SetBufferSize(std::min<SInt64>(inNumFrames - done, mPiece.GetCapacity()));
            ReadInputs(*inInput.mBuffer, mChannelMap, inInput.GetBlockStart() + inOffset + done, mPiece);
            if (!mFileWriter->WriteAudioData(mPiece)) mIsWhole = false;
        }
    }

    /// Writes the current block from inOffset to its end, unless it was written before.
    void WriteBlockOnce(const CapturedInput& inInput, SInt64 inOffset)
    {
        if (std::exchange(mLastWrittenBlock, inInput.mBlockSerial) == inInput.mBlockSerial) return;
        const SInt64 offset = std::max<SInt64>(inOffset, 0);
        Write(inInput, offset, inInput.mBlockSize - offset);
    }

    /// False: there is no file.
    bool Finish()
    {
        QELCORE_ASSERT(mIsWhole, "Some of the recorded sound could not be written to its file.");
        return mFileWriter->CloseFile() != 0;
    }

private:
    const std::vector<UInt32> mChannelMap;
    const AudioFileWriterRef mFileWriter;
    SN::AudioBuffer mPiece;
    FrameRate mRate; // zero until there is input
    UInt64 mLastWrittenBlock = 0;
    bool mIsWhole = true;
};

InputAudioGenerator::InputAudioGenerator() = default;
InputAudioGenerator::~InputAudioGenerator() = default;

void InputAudioGenerator::SetChannelType(ZB::AudioChannelType inChannelType)
{
    mChannelType = inChannelType;
    mChannelLayout = ZB::CreateAudioChannelLayout(inChannelType);
    mChannelMap.resize(mChannelLayout.size());
}

void InputAudioGenerator::SetChannelMapEntry(UInt32 inChannelInSource, UInt32 inInput)
{
    QELCORE_REQUIRE(inChannelInSource < mChannelMap.size());
    mChannelMap[inChannelInSource] = inInput;
}

void InputAudioGenerator::SetFrameRate(const FrameRate& inFrameRate)
{
    const std::lock_guard lock(mLock);
    mFrameRate = inFrameRate;
}

FrameRate InputAudioGenerator::GetAudioFrameRate() const
{
    const std::lock_guard lock(mLock);
    return mFrameRate;
}

void InputAudioGenerator::SetTimes(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOrigin,
                                   FrameRate inFrameRate)
{
    const std::lock_guard lock(mLock);
    mTimes = {inStart, inEnd, inOrigin, inFrameRate};
}

SN::AudioItemTimes InputAudioGenerator::GetTimes() const
{
    const std::lock_guard lock(mLock);
    return mTimes;
}

UTF16String InputAudioGenerator::GetFilePath() const
{
    const std::lock_guard lock(mLock);
    return mFilePath;
}

SN::IAudioGeneratorRef InputAudioGenerator::Clone() const
{
    QELCORE_ASSERT(false, "A recording can't be cloned.");
    return {};
}

Result InputAudioGenerator::CreateRenderer(const SN::IAudioRenderContextRef&, SN::IAudioGeneratorRef& outRenderer)
{
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput();
    auto take = std::make_unique<Take>(mChannelMap, input.mBuffer ? input.mRate : GetAudioFrameRate());
    UTF16String filePath = take->GetFilePath();
    const bool autoMute = GetPreference(kPrefsAudioAutoMuteVoiceover, false);
    {
        const std::lock_guard lock(mLock);
        mTake.swap(take); // the file of an unfinished take is closed, and stays if it holds anything
        mFilePath.swap(filePath);
        mAutoMute = autoMute;
    }
    outRenderer = SN::IAudioGeneratorRef(this);
    return kResult_Success;
}

void InputAudioGenerator::GetAudioData(const TickTime& inTime, SN::AudioBuffer& outBuffer, UInt32)
{
    outBuffer.FillWithSilence();
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput();
    const std::lock_guard lock(mLock);
    if (!mTake || !input.mBuffer) return;

    const SInt64 sampleTime = (inTime - mTimes.mStart).ToFrame64(input.mRate);
    const bool beginsInPreroll = sampleTime >= 0 && sampleTime < input.mPrerollSamples;
    const TickTime prerollLeft(beginsInPreroll ? input.mPrerollSamples - sampleTime : 0, input.mRate);
    const SInt64 silentFrames = prerollLeft.ToFrame64(mFrameRate);
    if (silentFrames >= outBuffer.GetBufferSize()) return;

    const TickTime offsetTime = inTime + prerollLeft - TickTime(input.mPrerollSamples, input.mRate) - input.mTime;
    QELCORE_ASSERT(offsetTime >= qelmediatypes::kTime_Zero, "The renderer asks for input before the current block.");
    const SInt64 offset = offsetTime.ToFrame64(input.mRate);
    if (input.mRate != mFrameRate) {
        mTake->WriteBlockOnce(input, offset);
        return;
    }

    mTake->Write(input, offset, outBuffer.GetBufferSize() - silentFrames);
    if (mAutoMute) return;
    SN::AudioSubBuffer heard;
    heard.Init(outBuffer.GetNumChannels());
    heard.Assign(outBuffer, static_cast<UInt32>(silentFrames));
    ReadInputs(*input.mBuffer, mChannelMap, input.GetBlockStart() + offset, heard);
    outBuffer.SetNotSilent();
}

void InputAudioGenerator::RecordingFinished(std::vector<SN::IAudioRecordRef>& ioRecords)
{
    std::unique_lock lock(mLock);
    const std::unique_ptr<Take> take = std::move(mTake);
    lock.unlock();
    if (take && take->Finish()) ioRecords.emplace_back(this);
}

}
