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
    const std::size_t numChannels = std::min<std::size_t>(inChannelMap.size(), outBuffer.GetNumChannels());
    for (UInt32 age = 0; age < inInput.mNumCaptured; ++age) {
        const UInt32 block = inInput.GetBlock(age);
        const SInt64 blockStart = (*inInput.mFirstFrames)[block];
        const SInt64 start = std::max(inFirstFrame, blockStart);
        const SInt64 end = std::min(inFirstFrame + outBuffer.GetBufferSize(), blockStart + inInput.mBlockSize);
        for (UInt32 channel = 0; channel < numChannels && start < end; ++channel) {
            if (inChannelMap[channel] >= ring.GetNumChannels()) continue;
            const float* const samples =
                ring.GetChannel(inChannelMap[channel]) + std::size_t{block} * inInput.mBlockSize + (start - blockStart);
            std::copy_n(samples, end - start, outBuffer.GetChannel(channel) + (start - inFirstFrame));
        }
    }
}

/// One file of a recording. It has the generator's channels, whatever those of the track are, and the rate of the first
/// input that reaches it. What was not captured, or is lost, is silence of its length. Otherwise it has the sound as it
/// came, also when the player has jumped meanwhile.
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

    /// The file begins where that of the former take has ended: input may come after the graph that asks for it is gone.
    /// Call it when nothing is written to that one any more.
    void Follow(Take& ioFormer)
    {
        if (ioFormer.mFirstFrame) mFirstFrame = ioFormer.GetNextFrame();
        if (!ioFormer.HasBegun()) mStart = ioFormer.mStart;
        mEarliestFrame = ioFormer.mEarliestFrame;
        mHasJumped = true; // it may have played on without the track
        mAskedEnd = ioFormer.mAskedEnd;
        mIsAwaiting = ioFormer.mIsAwaiting;
        mIsBehind = std::exchange(ioFormer.mIsBehind, false);
    }

    /// Whether the renderer has asked for anything yet, also in the takes before this one.
    bool IsAsked() const { return mStart || mFirstFrame; }

    /// The renderer asks for this range. The first file of a recording begins with it, also when its input comes later.
    void Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd)
    {
        if (!IsAsked()) {
            mStart = inStart;
            mEarliestFrame = inInput.GetEndFrame();
        } else if (inStart != mAskedEnd) mHasJumped = true;
        mAskedEnd = inEnd;
        mIsAwaiting = true;
    }

    /// The time of the file's first frame.
    TickTime GetStart() const { return mStart.value_or(qelmediatypes::kTime_Zero); }
    TickTime GetEnd() const { return GetStart().AddFrames(mFileWriter->GetNumFrames(), mRate); }

    /// Brings the file up to what the renderer has asked for, or to the end of the current block.
    void Write(const CapturedInput& inInput, bool inWholeBlocks)
    {
        const SInt64 ringFrames = SInt64{inInput.mNumBlocks} * inInput.mBlockSize;
        FindFirstFrame(inInput, /*inCanWait=*/2 * (inInput.GetEndFrame() - mEarliestFrame) < ringFrames);
        // The input follows a jump only with a later block. Until then the sound goes on with the blocks before this one.
        const SInt64 askedEnd = std::max(inInput.GetFrameAt(mAskedEnd), inInput.mFirstFrame);
        WriteUpTo(inInput, inWholeBlocks ? inInput.GetEndFrame() : askedEnd);
    }

    /// Writes what the renderer has asked for, once. When the player comes there again, the track may have left the graph.
    void WriteAwaited(const CapturedInput& inInput)
    {
        if (!mFirstFrame || !mIsAwaiting) return;
        const SInt64 askedEnd = inInput.GetFrameAt(mAskedEnd);
        WriteUpTo(inInput, askedEnd);
        mIsAwaiting = GetNextFrame() < askedEnd;
    }

    /// Writes what has come since the renderer asked for it. A recording that goes on has all of the current block.
    void WriteRest(const CapturedInput& inInput, bool inGoesOn)
    {
        FindFirstFrame(inInput, /*inCanWait=*/false);
        if (!mFirstFrame) return;
        const SInt64 askedEnd = inInput.GetFrameAt(mAskedEnd);
        const bool endsInBlock = askedEnd > inInput.mFirstFrame && !inGoesOn;
        // Otherwise the player has jumped, or was without this track. If that was long ago, the recording has ended there.
        const bool isRecent = GetNextFrame() >= inInput.GetOldestFrame();
        if (!isRecent && !mIsAwaiting) return;
        WriteUpTo(inInput, endsInBlock || !isRecent ? askedEnd : inInput.GetEndFrame());
    }

    /// Closes the file while the recording goes on in another one, unless the disk is full: the user may make room.
    /// Any thread, after the last WriteUpTo.
    void CloseIfWritten()
    {
        const std::lock_guard lock(mCloseLock);
        if (mFileWriter->WriteRest()) mFileWriter->CloseFile();
    }

    /// False: there is no file. Any thread, after the last WriteUpTo.
    bool Close()
    {
        const std::lock_guard lock(mCloseLock);
        const UInt32 numTakenFrames = mFileWriter->GetNumFrames();
        const bool hasFile = mFileWriter->CloseFile() != 0;
        if (mFileWriter->GetNumFrames() != numTakenFrames) mIsWhole = false;
        return hasFile;
    }

    /// After Close.
    void ReportLosses() const
    {
        QELCORE_ASSERT(mIsWhole && !mIsBehind, "Some of the recorded sound could not be written to its file.");
    }

private:
    bool HasBegun() const { return mRate != qelmediatypes::kFrameRate_Zero; }
    SInt64 GetNextFrame() const { return *mFirstFrame + mFileWriter->GetNumFrames(); }

    /// Finds the place of a recording's first file. The input may still come with the times from before a jump, so that is
    /// put off while the ring keeps all that has come since the renderer first asked.
    void FindFirstFrame(const CapturedInput& inInput, bool inCanWait)
    {
        if (mFirstFrame || !mStart || inInput.mNumCaptured == 0) return;
        const bool isLastTry = mHasJumped || !inCanWait;
        const SInt64 mostSilence = isLastTry ? kLongestInputGap.ToFrame64(inInput.mRate) : 0;
        const SInt64 asked = inInput.GetFrameAt(*mStart);
        const SInt64 earliest = std::max(mEarliestFrame, inInput.GetOldestFrame());
        // Behind a jump the times may mean another round.
        if (asked < inInput.GetEndFrame() && asked + mostSilence >= inInput.GetOldestFrame())
            mFirstFrame = mHasJumped ? std::min(asked, earliest) : asked;
        else if (isLastTry) mFirstFrame = earliest;
    }

    /// Brings the file up to a captured frame. What a slow disk refuses is tried again with the next call.
    void WriteUpTo(const CapturedInput& inInput, SInt64 inEndFrame)
    {
        const SInt64 end = std::min(inEndFrame, inInput.GetEndFrame());
        if (!HasBegun() && !Begin(inInput, end)) return;
        for (SInt64 frame = GetNextFrame(); frame < end; frame = GetNextFrame()) {
            const bool hasOtherRate = inInput.mRate != mRate;
            if (hasOtherRate || (mIsBehind && frame < inInput.GetOldestFrame())) mIsWhole = false;
            if (hasOtherRate) return;
            mPiece.SetBufferSize(std::min<SInt64>(end - frame, mPiece.GetCapacity()));
            ReadInputs(inInput, mChannelMap, frame, mPiece);
            mIsBehind = !mFileWriter->WriteAudioData(mPiece);
            if (mIsBehind) return;
        }
    }

    /// False while there is nothing to write.
    bool Begin(const CapturedInput& inInput, SInt64 inEndFrame)
    {
        if (!mFirstFrame) return false;
        // Only a recording as a whole begins with silence, for what came too late or is lost.
        const SInt64 mostSilence = mStart ? kLongestInputGap.ToFrame64(inInput.mRate) : 0;
        const SInt64 oldestFrame = inInput.GetOldestFrame();
        const bool isLost = *mFirstFrame + mostSilence < oldestFrame;
        const SInt64 firstFrame = isLost ? oldestFrame : *mFirstFrame;
        if (firstFrame >= inEndFrame) return false;

        if (!mStart || isLost) mStart = std::max(inInput.GetTimeOf(firstFrame), qelmediatypes::kTime_Zero);
        if (mIsBehind && isLost) mIsWhole = false;
        mFirstFrame = firstFrame;
        mRate = inInput.mRate;
        mFileWriter->SetFrameRate(mRate);
        return true;
    }

    const std::vector<UInt32> mChannelMap;
    const AudioFileWriterRef mFileWriter;
    SN::AudioBuffer mPiece;
    FrameRate mRate;                   // zero until there is something to write
    std::optional<TickTime> mStart;    // of the file; until then, where the recording waits for its input
    std::optional<SInt64> mFirstFrame; // of the file, as soon as it is known
    SInt64 mEarliestFrame = 0;         // the first one that came after the renderer had asked
    TickTime mAskedEnd;
    bool mIsAwaiting = false; // some of what the renderer has asked for
    bool mHasJumped = false;  // the player, after the renderer had first asked
    bool mIsBehind = false;   // the writer has not taken all that it was given last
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

void InputAudioGenerator::SwitchTo(InputAudioGenerator& ioOther)
{
    const std::lock_guard lock(mLock);
    mChannelType = ioOther.mChannelType;
    mChannelLayout.swap(ioOther.mChannelLayout);
    mChannelMap.swap(ioOther.mChannelMap);
    mFrameRate = ioOther.mFrameRate;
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
        if (former) mTakes.back()->Follow(*former);
        mFilePath.swap(filePath);
        mAutoMute = autoMute;
    }
    if (former) former->CloseIfWritten();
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
    const SInt64 numFrames = outBuffer.GetBufferSize();
    const SInt64 silentFrames = std::min(prerollLeft.ToFrame64(mFrameRate), numFrames);

    // A recording begins behind the pre-roll. When the player comes there again, it goes on.
    const TickTime time = inTime - TickTime(input.mPrerollSamples, rate);
    const SInt64 skippedFrames = take.IsAsked() ? 0 : silentFrames;
    if (skippedFrames == numFrames) return;
    take.Ask(input, time.AddFrames(skippedFrames, mFrameRate), time.AddFrames(numFrames, mFrameRate));
    if (input.mNumCaptured == 0) return;
    const bool isHeard = input.mRate == mFrameRate;
    take.Write(input, /*inWholeBlocks=*/!isHeard);
    if (!isHeard || mAutoMute || silentFrames == numFrames) return;
    SN::AudioSubBuffer heard;
    heard.Init(outBuffer.GetNumChannels());
    heard.Assign(outBuffer, static_cast<UInt32>(silentFrames));
    ReadInputs(input, mChannelMap, input.GetFrameAt(time) + silentFrames, heard);
    outBuffer.SetNotSilent();
}

void InputAudioGenerator::WriteCaptured()
{
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput();
    const std::lock_guard lock(mLock);
    if (!mTakes.empty() && input.mNumCaptured != 0) mTakes.back()->WriteRest(input, /*inGoesOn=*/true);
}

void InputAudioGenerator::WriteAwaited(const CapturedInput& inInput)
{
    const std::lock_guard lock(mLock);
    if (!mTakes.empty()) mTakes.back()->WriteAwaited(inInput);
}

void InputAudioGenerator::RecordingFinished(std::vector<SN::IAudioRecordRef>& ioRecords)
{
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput(); // before another ring takes its place
    std::vector<std::shared_ptr<Take>> takes;
    const auto swapTakes = [&] {
        const std::lock_guard lock(mLock);
        mTakes.swap(takes);
    };
    swapTakes();
    const OnFailure offerThemLater(swapTakes);
    if (!takes.empty() && input.mNumCaptured != 0) takes.back()->WriteRest(input, /*inGoesOn=*/false);
    std::vector<SN::IAudioRecordRef> records;
    for (const std::shared_ptr<Take>& take : takes) {
        const bool hasFile = take->Close();
        take->ReportLosses();
        if (!hasFile) continue;
        const auto record = MakeObject<TakeRecord>(take->GetFilePath(), GetTrackIndex());
        record->SetTimes(take->GetStart(), take->GetEnd(), take->GetStart(), GetAudioFrameRate());
        records.emplace_back(record);
    }
    ioRecords.insert(ioRecords.end(), records.begin(), records.end());
}

}
