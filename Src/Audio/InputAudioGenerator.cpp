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
    bool HoldsSound() const { return mFileWriter->GetNumFrames() != 0; }

    /// Brings the file up to a place in the current block. inPlace is that of inTime. What the ring has lost is silent.
    void WriteUpTo(const CapturedInput& inInput, SInt64 inEnd, const TickTime& inTime, SInt64 inPlace)
    {
        if (inInput.mNumCaptured == 0) return;
        if (mRate == qelmediatypes::kFrameRate_Zero) {
            mRate = inInput.mRate;
            mFileWriter->SetFrameRate(mRate);
            mFirstFrame = inInput.mFirstFrame + inPlace - (inTime - mStart).ToFrame64(mRate);
        } else if (inInput.mRate != mRate) {
            mIsWhole = false;
            return;
        }
        const SInt64 end = inInput.mFirstFrame + std::min<SInt64>(inEnd, inInput.mBlockSize);
        const SInt64 firstCaptured = inInput.mFirstFrame + inInput.mBlockSize - inInput.mNumCaptured;
        const UInt32 ringSize = inInput.mNumBlocks * inInput.mBlockSize;
        for (SInt64 frame = mFirstFrame + mFileWriter->GetNumFrames(); frame < end; frame += mPiece.GetBufferSize()) {
            const SInt64 place =
                (inInput.GetBlockStart() + frame - inInput.mFirstFrame + 2 * SInt64{ringSize}) % ringSize;
            const bool isLost = frame < firstCaptured;
            const SInt64 pieceEnd = isLost ? std::min(end, firstCaptured) : std::min(end, frame + ringSize - place);
            mPiece.SetBufferSize(std::min<SInt64>(pieceEnd - frame, mPiece.GetCapacity()));
            if (isLost) mPiece.FillWithSilence();
            else ReadInputs(*inInput.mBuffer, mChannelMap, place, mPiece);
            if (mFileWriter->WriteAudioData(mPiece)) continue;
            mIsWhole = false; // what was not taken is tried again
            return;
        }
    }

    /// The time of the file's first frame. Later calls change nothing.
    void Begin(const TickTime& inStart)
    {
        if (!std::exchange(mHasBegun, true)) mStart = inStart;
    }
    TickTime GetStart() const { return mStart; }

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
    TickTime mStart;
    SInt64 mFirstFrame = 0;
    bool mHasBegun = false;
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
        mTake.swap(take);
        if (take && take->HoldsSound()) mFormerTakes.push_back(std::move(take));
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
    if (!mTake) return;

    const FrameRate rate = input.mRate == qelmediatypes::kFrameRate_Zero ? mFrameRate : input.mRate;
    const SInt64 sampleTime = (inTime - mTimes.mStart).ToFrame64(rate);
    const bool beginsInPreroll = sampleTime >= 0 && sampleTime < input.mPrerollSamples;
    const TickTime prerollLeft(beginsInPreroll ? input.mPrerollSamples - sampleTime : 0, rate);
    const SInt64 silentFrames = prerollLeft.ToFrame64(mFrameRate);
    if (silentFrames >= outBuffer.GetBufferSize()) return;

    const TickTime time = inTime + prerollLeft - TickTime(input.mPrerollSamples, rate);
    mTake->Begin(time);
    if (!input.mBuffer) return;
    const SInt64 offset = (time - input.mTime).ToFrame64(rate);
    const bool isHeard = input.mRate == mFrameRate;
    const SInt64 end = isHeard ? offset + outBuffer.GetBufferSize() - silentFrames : input.mBlockSize;
    mTake->WriteUpTo(input, end, time, offset);
    if (!isHeard) return;
    if (mAutoMute) return;
    SN::AudioSubBuffer heard;
    heard.Init(outBuffer.GetNumChannels());
    heard.Assign(outBuffer, static_cast<UInt32>(silentFrames));
    ReadInputs(*input.mBuffer, mChannelMap, input.GetBlockStart() + offset, heard);
    outBuffer.SetNotSilent();
}

namespace {
/// One file of a recording, and where it lies on the time line.
class TakeRecord final : public SN::IAudioRecord, public SN::IAudioTrackRenderableItem {
    ULVO_OBJECT(TakeRecord, SN::IAudioRecord, SN::IAudioTrackRenderableItem)
public:
    TakeRecord(const InputAudioGeneratorRef& inGenerator, const UTF16String& inPath, const TickTime& inStart)
        : mGenerator(inGenerator), mPath(inPath), mStart(inStart)
    {
    }
    UTF16String GetFilePath() const override { return mPath; }
    SInt32 GetTrackIndex() const override { return mGenerator->GetTrackIndex(); }
    void SetTimes(const TickTime&, const TickTime&, const TickTime&, FrameRate) override {}
    TickTime GetStart() const override { return mStart; }
    TickTime GetEnd() const override { return mStart; }
    TickTime GetOrigin() const override { return mStart; }
    UInt32 GetFrameCount() const override { return 0; }

private:
    const InputAudioGeneratorRef mGenerator;
    const UTF16String mPath;
    const TickTime mStart;
};
}

void InputAudioGenerator::RecordingFinished(std::vector<SN::IAudioRecordRef>& ioRecords)
{
    std::unique_lock lock(mLock);
    std::vector<std::unique_ptr<Take>> takes = std::move(mFormerTakes);
    mFormerTakes.clear();
    if (mTake) takes.push_back(std::move(mTake));
    lock.unlock();
    for (const auto& take : takes)
        if (take->Finish())
            ioRecords.emplace_back(
                MakeObject<TakeRecord>(InputAudioGeneratorRef(this), take->GetFilePath(), take->GetStart()));
}

}
