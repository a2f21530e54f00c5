#include "AudioInputBufferSingleton.h"
#include <Audio/AudioFileWriter.h>
#include <Audio/InputAudioGenerator.h>
#include <CV/Core/Results.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <optional>
#include <utility>

namespace CV {

/// Fills a buffer with the inputs of the map, from a captured frame on. What the ring doesn't have is silent.
static void ReadInputs(const CapturedInput& inInput, const std::vector<UInt32>& inChannelMap, SInt64 inFirstFrame,
                       SN::AudioBuffer& outBuffer)
{
    outBuffer.FillWithSilence();
    const SN::AudioBuffer& ring = *inInput.mBuffer;
    const SInt64 ringSize = SInt64{inInput.mNumBlocks} * inInput.mBlockSize;
    const SInt64 end = std::min(inFirstFrame + outBuffer.GetBufferSize(), inInput.GetEndFrame());
    const std::size_t numChannels = std::min<std::size_t>(inChannelMap.size(), outBuffer.GetNumChannels());
    SInt64 count = 0;
    for (SInt64 frame = std::max(inFirstFrame, inInput.GetOldestFrame()); frame < end; frame += count) {
        const SInt64 place = (inInput.GetBlockStart() + ringSize + frame - inInput.mFirstFrame) % ringSize;
        count = std::min(end - frame, ringSize - place);
        for (UInt32 channel = 0; channel < numChannels; ++channel) {
            if (inChannelMap[channel] >= ring.GetNumChannels()) continue;
            const float* const samples = ring.GetChannel(inChannelMap[channel]) + place;
            std::copy(samples, samples + count, outBuffer.GetChannel(channel) + (frame - inFirstFrame));
        }
    }
}

/// One file of a recording. It has the generator's channels, whatever those of the track are, and the rate of the first
/// input that reaches it. It is a stretch of the time line: what was not captured, or is lost, is silence of its length.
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

    /// The time of the file's first frame. Only the first call counts.
    void Begin(const TickTime& inStart)
    {
        if (!mStart) mStart = inStart;
    }
    TickTime GetStart() const { return mStart.value_or(qelmediatypes::kTime_Zero); }
    TickTime GetEnd() const { return GetStart().AddFrames(mFileWriter->GetNumFrames(), mRate); }

    /// Brings the file up to a captured frame. What a slow disk refuses is tried again with the next call.
    void WriteUpTo(const CapturedInput& inInput, SInt64 inEndFrame)
    {
        if (mRate == qelmediatypes::kFrameRate_Zero) {
            mRate = inInput.mRate;
            mFileWriter->SetFrameRate(mRate);
            mFirstFrame = inInput.GetFrameAt(GetStart());
        } else if (inInput.mRate != mRate) {
            mIsWhole = false;
            return;
        }
        const SInt64 end = std::min(inEndFrame, inInput.GetEndFrame());
        for (SInt64 frame = GetNextFrame(); frame < end; frame = GetNextFrame()) {
            if (mIsBehind && frame < inInput.GetOldestFrame()) mIsWhole = false;
            mPiece.SetBufferSize(std::min<SInt64>(end - frame, mPiece.GetCapacity()));
            ReadInputs(inInput, mChannelMap, frame, mPiece);
            mIsBehind = !mFileWriter->WriteAudioData(mPiece);
            if (mIsBehind) return;
        }
    }

    /// False: there is no file. Any thread, after the last WriteUpTo.
    bool Close()
    {
        const std::lock_guard lock(mCloseLock);
        return mFileWriter->CloseFile() != 0;
    }

    void ReportLosses() const
    {
        QELCORE_ASSERT(mIsWhole && !mIsBehind, "Some of the recorded sound could not be written to its file.");
    }

private:
    SInt64 GetNextFrame() const { return mFirstFrame + mFileWriter->GetNumFrames(); }

    const std::vector<UInt32> mChannelMap;
    const AudioFileWriterRef mFileWriter;
    SN::AudioBuffer mPiece;
    FrameRate mRate; // zero until there is input
    std::optional<TickTime> mStart;
    SInt64 mFirstFrame = 0;
    bool mIsBehind = false; // the writer has not taken all that it was given last
    bool mIsWhole = true;
    std::mutex mCloseLock;
};

namespace {

/// A finished file, and where it lies on the time line.
class TakeRecord final : public SN::IAudioRecord, public SN::IAudioTrackRenderableItem {
    ULVO_OBJECT(TakeRecord, SN::IAudioRecord, SN::IAudioTrackRenderableItem)
public:
    TakeRecord(const UTF16String& inFilePath, SInt32 inTrackIndex) : mFilePath(inFilePath), mTrackIndex(inTrackIndex) {}
    UTF16String GetFilePath() const override { return mFilePath; }
    SInt32 GetTrackIndex() const override { return mTrackIndex; }
    void SetTimes(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOrigin,
                  FrameRate inFrameRate) override
    {
        mTimes = {inStart, inEnd, inOrigin, inFrameRate};
    }
    TickTime GetStart() const override { return mTimes.mStart; }
    TickTime GetEnd() const override { return mTimes.mEnd; }
    TickTime GetOrigin() const override { return mTimes.mOrigin; }
    UInt32 GetFrameCount() const override { return mTimes.mFrameCount; }

private:
    const UTF16String mFilePath;
    const SInt32 mTrackIndex;
    SN::AudioItemTimes mTimes;
};

}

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
    auto take = std::make_shared<Take>(mChannelMap, input.mBuffer ? input.mRate : GetAudioFrameRate());
    UTF16String filePath = take->GetFilePath();
    const bool autoMute = GetPreference(kPrefsAudioAutoMuteVoiceover, false);
    std::shared_ptr<Take> former; // the recording may end meanwhile
    {
        const std::lock_guard lock(mLock);
        if (!mTakes.empty()) former = mTakes.back();
        mTakes.push_back(std::move(take));
        mFilePath.swap(filePath);
        mAutoMute = autoMute;
    }
    if (former) former->Close();
    outRenderer = SN::IAudioGeneratorRef(this);
    return kResult_Success;
}

void InputAudioGenerator::GetAudioData(const TickTime& inTime, SN::AudioBuffer& outBuffer, UInt32)
{
    outBuffer.FillWithSilence();
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput();
    const std::lock_guard lock(mLock);
    if (mTakes.empty()) return;
    Take& take = *mTakes.back();

    const FrameRate rate = input.mRate == qelmediatypes::kFrameRate_Zero ? mFrameRate : input.mRate;
    const SInt64 sampleTime = (inTime - mTimes.mStart).ToFrame64(rate);
    const bool beginsInPreroll = sampleTime >= 0 && sampleTime < input.mPrerollSamples;
    const TickTime prerollLeft(beginsInPreroll ? input.mPrerollSamples - sampleTime : 0, rate);
    const SInt64 silentFrames = prerollLeft.ToFrame64(mFrameRate);
    if (silentFrames >= outBuffer.GetBufferSize()) return;

    const TickTime time = inTime + prerollLeft - TickTime(input.mPrerollSamples, rate);
    take.Begin(time);
    if (input.mNumCaptured == 0) return;
    const SInt64 firstFrame = input.GetFrameAt(time);
    const bool isHeard = input.mRate == mFrameRate;
    take.WriteUpTo(input, isHeard ? firstFrame + outBuffer.GetBufferSize() - silentFrames : input.GetEndFrame());
    if (!isHeard || mAutoMute) return;
    SN::AudioSubBuffer heard;
    heard.Init(outBuffer.GetNumChannels());
    heard.Assign(outBuffer, static_cast<UInt32>(silentFrames));
    ReadInputs(input, mChannelMap, firstFrame, heard);
    outBuffer.SetNotSilent();
}

void InputAudioGenerator::RecordingFinished(std::vector<SN::IAudioRecordRef>& ioRecords)
{
    std::vector<std::shared_ptr<Take>> takes;
    const auto swapTakes = [&] {
        const std::lock_guard lock(mLock);
        mTakes.swap(takes);
    };
    swapTakes();
    const OnFailure offerThemLater(swapTakes);
    std::vector<SN::IAudioRecordRef> records;
    for (const std::shared_ptr<Take>& take : takes) {
        take->ReportLosses();
        if (!take->Close()) continue;
        const auto record = MakeObject<TakeRecord>(take->GetFilePath(), GetTrackIndex());
        record->SetTimes(take->GetStart(), take->GetEnd(), take->GetStart(), GetAudioFrameRate());
        records.emplace_back(record);
    }
    ioRecords.insert(ioRecords.end(), records.begin(), records.end());
}

}
