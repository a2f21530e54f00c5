#include "RecordedRange.h"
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
        const SInt64 blockStart = inInput.GetFirstFrame(age);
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

/// What one graph has asked for, in a file, or several if it is too long for one. It has the generator's channels,
/// whatever those of the track are, and the rate of the first input that reaches it.
class InputAudioGenerator::Take {
public:
    Take(const std::vector<UInt32>& inChannelMap, const FrameRate& inExpectedRate, UInt32 inMaxFileSize)
        : mChannelMap(inChannelMap), mFileWriter(MakeObject<AudioFileWriter>(UTF16String(), inMaxFileSize))
    {
        constexpr UInt32 kPieceFrames = 4096;
        mPiece.Init(inChannelMap.size(), kPieceFrames);
        mFileWriter->InitFile(inChannelMap.size(), inExpectedRate);
        mFileWriter->GoOnWhenFull();
    }

    UTF16String GetFilePath() const { return mFileWriter->GetFilePath(); }
    FrameRate GetRate() const { return mRate; }

    void Begin(const TickTime& inStart, const FrameRate& inRate)
    {
        mStart = inStart;
        mRate = inRate;
        mFileWriter->SetFrameRate(inRate);
    }

    /// Answers up to which captured frame the file has them. A slow disk, and an input of another rate, leave some.
    SInt64 Write(const CapturedInput& inInput, SInt64 inFirstFrame, SInt64 inEndFrame)
    {
        if (inInput.mRate != mRate) return inFirstFrame;
        return inFirstFrame + WritePieces(inEndFrame - inFirstFrame, [&](SInt64 inOffset) {
                   ReadInputs(inInput, mChannelMap, inFirstFrame + inOffset, mPiece);
               });
    }

    /// Answers how many silent frames the file has taken.
    SInt64 WriteSilence(SInt64 inNumFrames)
    {
        return WritePieces(inNumFrames, [&](SInt64) { mPiece.FillWithSilence(); });
    }

    /// Closes the file while the recording goes on in another one, unless the disk is full: the user may make room.
    /// Any thread, after the last Write.
    void CloseIfWritten()
    {
        const std::lock_guard lock(mCloseLock);
        if (mFileWriter->WriteRest()) mFileWriter->CloseFile();
    }

    /// Any thread, after the last Write. False: some of what was written is not on the disk.
    bool Close()
    {
        const std::lock_guard lock(mCloseLock);
        const UInt64 numTakenFrames = mFileWriter->GetNumFrames();
        mFileWriter->CloseFile();
        return mFileWriter->GetNumFrames() == numTakenFrames;
    }

    /// After Close.
    std::vector<SN::IAudioRecordRef> GetRecords(SInt32 inTrackIndex, const FrameRate& inTrackRate) const
    {
        std::vector<SN::IAudioRecordRef> records;
        TickTime start = mStart;
        for (const AudioFileWriter::FinishedFile& file : mFileWriter->GetFiles()) {
            const TickTime end = start.AddFrames(file.mNumFrames, mRate);
            const auto record = MakeObject<TakeRecord>(file.mPath, inTrackIndex);
            record->SetTimes(start, end, start, inTrackRate);
            records.emplace_back(record);
            start = end;
        }
        return records;
    }

    std::optional<TickTime> mFirstAsked;           // for how long the renderer had asked before it
    TickTime mEndAsked = qelmediatypes::kTime_Max; // earlier if the player went on without the track

private:
    template <class Fill> SInt64 WritePieces(SInt64 inNumFrames, const Fill& inFill)
    {
        SInt64 numWritten = 0;
        for (bool takesMore = true; takesMore && numWritten < inNumFrames;) {
            mPiece.SetBufferSize(std::min<SInt64>(inNumFrames - numWritten, mPiece.GetCapacity()));
            inFill(numWritten);
            const UInt64 numFrames = mFileWriter->GetNumFrames();
            takesMore = mFileWriter->WriteAudioData(mPiece);
            numWritten += mFileWriter->GetNumFrames() - numFrames;
        }
        return numWritten;
    }

    const std::vector<UInt32> mChannelMap;
    const AudioFileWriterRef mFileWriter;
    SN::AudioBuffer mPiece;
    TickTime mStart;
    FrameRate mRate;
    std::mutex mCloseLock;
};

/// One range of the captured frames. Each graph has a take, which begins with the frame that it has asked for first, and
/// goes on to the next one's.
struct InputAudioGenerator::Recording {
    /// A take begins behind the pre-roll. When the player comes there again, the one before goes on.
    void Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd, bool inIsPreroll)
    {
        if (inStart == inEnd || (inIsPreroll && !mRange.IsAsked())) return;
        Take& take = *mTakes.back();
        const TickTime formerEnd = mRange.GetAsked();
        const TickTime skipped = mRange.GetSkipped(inInput, inStart);
        const bool wasAway = skipped != qelmediatypes::kTime_Zero && mRange.Skip(inInput, skipped);
        if (wasAway && !take.mFirstAsked && mTakes.size() > 1) mTakes[mTakes.size() - 2]->mEndAsked = formerEnd;

        if (mRange.IsBehind(inInput)) FollowInput(inInput, /*inMayWait=*/false);
        const bool hasPaused = mRange.HasPaused(inInput);
        if (hasPaused) FinishAsked(inInput);
        const TickTime asked = mRange.GetAsked();
        mRange.Ask(inInput, inStart, inEnd, /*inGoesOn=*/mRange.IsAsked() && !hasPaused);
        if (!inIsPreroll && !take.mFirstAsked) take.mFirstAsked = asked;
    }

    /// Brings the files up to date with what is certain: up to the newest block whose time was asked for. The rest waits
    /// while the ring keeps it. What the disk refuses is tried again with the next call.
    void Write(const CapturedInput& inInput)
    {
        if (inInput.mNumCaptured == 0 || !mRange.IsAsked()) return;
        FollowInput(inInput, /*inMayWait=*/true);
        if (mRange.IsSearching()) return;
        WriteAsked(std::min(mRange.GetAsked(), mRange.GetAskedAt(inInput.GetFirstKeptFrame(), inInput)), inInput);
    }

    /// Writes also what waits, since its ring goes. The renderer may ask for it later.
    void EndRing(const CapturedInput& inInput)
    {
        if (inInput.mNumCaptured == 0 || !mRange.IsAsked()) return;
        FollowInput(inInput, /*inMayWait=*/false);
        if (!mRange.IsSearching()) WriteAsked(mRange.GetKnownEnd(), inInput);
        if (mRange.HasPaused(inInput)) FinishAsked(inInput);
        else if (mNextFrame >= inInput.GetOldestFrame()) WriteUpTo(inInput.GetEndFrame(), inInput);
        mRange.EndRing(inInput);
    }

    /// Writes also what waits, since the recording ends.
    void Finish(const CapturedInput& inInput)
    {
        if (inInput.mNumCaptured == 0 || !mRange.IsAsked()) return;
        FollowInput(inInput, /*inMayWait=*/false);
        if (!mRange.IsSearching()) FinishAsked(inInput);
    }

    RecordedRange mRange;
    std::vector<std::shared_ptr<Take>> mTakes;
    std::size_t mNumBegun = 0;  // the last one of them is written to
    std::size_t mNumClosed = 0; // or left to the end
    bool mIsWhole = true;

private:
    void FollowInput(const CapturedInput& inInput, bool inMayWait)
    {
        if (mRange.IsSearching())
            if (const auto begin = mRange.FindBegin(inInput, inMayWait)) Follow(*begin, inInput);
        while (const auto place = mRange.FindNext(inInput)) Follow(*place, inInput);
    }

    void Follow(const RecordedRange::Place& inPlace, const CapturedInput& inInput)
    {
        if (mRange.HasPlace()) {
            GoOnTo(inPlace, inInput);
        } else {
            mRange.Know(inPlace);
            // The ring still has the block before it: that is from elsewhere.
            const bool hasFormer = inPlace.mFrame >= inInput.GetOldestFrame() + inInput.mBlockSize;
            mNextFrame = hasFormer ? inPlace.mFrame : mRange.GetFrame(mRange.GetSearched().mAsked, inInput);
        }
        WriteAsked(inPlace.mAsked.AddFrames(1, inInput.mRate), inInput);
        mRange.ForgetPassed();
    }

    /// A host's times may be a few frames off, or drift. To go by them would tear a hole or lose samples at every block,
    /// and the last ones of the take. They count for whole blocks, and for where a new ring begins.
    void GoOnTo(const RecordedRange::Place& inPlace, const CapturedInput& inInput)
    {
        const RecordedRange::Place known = mRange.GetKnown();
        const bool hasBreak = inPlace.mStretchAsked != known.mStretchAsked && mRange.IsBreak(inPlace.mStretchAsked);
        const TickTime knownEnd = mRange.IsSearching() ? mRange.GetSearched().mAsked
                                                       : known.mAsked.AddFrames(inInput.mBlockSize, inInput.mRate);
        const TickTime end = hasBreak ? inPlace.mStretchAsked : std::min(inPlace.mAsked, knownEnd);
        WriteAsked(end, inInput);
        const SInt64 expectedEnd = mRange.GetFrame(end, inInput);
        const SInt64 numAhead = inPlace.mFrame - mRange.GetFrame(inPlace.mAsked, inInput);
        const bool isInexact = !hasBreak && !mRange.IsSearching() && std::abs(numAhead) < inInput.mBlockSize / 4 &&
                               inPlace.mFrame != inInput.mRingStart;
        const TickTime asked = isInexact ? mRange.GetAskedAt(inPlace.mFrame, inInput) : inPlace.mAsked;
        mRange.Know({inPlace.mFrame, asked, inPlace.mStretchAsked});
        const SInt64 leastCounted = inInput.mBlockSize * 3 / 4;
        // The player was without the track. Behind a break, the file goes on if that was for a moment.
        if (numAhead >= leastCounted && (!hasBreak || mNextFrame < inInput.GetOldestFrame())) {
            if (mNextFrame < expectedEnd) mIsWhole = false;
            mNextFrame = std::max(mNextFrame, expectedEnd + numAhead);
        }
        // The input has missed something.
        if (!hasBreak && -numAhead >= (inPlace.mFrame == inInput.mRingStart ? 1 : leastCounted))
            mNumMissing -= numAhead;
    }

    /// Writes what the renderer had asked for by then.
    void WriteAsked(const TickTime& inAsked, const CapturedInput& inInput)
    {
        const auto hasNextBegun = [&] {
            const std::optional<TickTime> next =
                mNumBegun < mTakes.size() ? mTakes[mNumBegun]->mFirstAsked : std::nullopt;
            return next && *next < inAsked && mRange.GetFrame(*next, inInput) < inInput.GetEndFrame();
        };
        while (hasNextBegun()) BeginNextTake(inInput);
        WriteUpTo(mRange.GetFrame(LimitToTake(inAsked), inInput), inInput);
    }

    /// Nothing that was asked for later belongs to the take that is written to.
    TickTime LimitToTake(const TickTime& inAsked) const
    {
        return mNumBegun == 0 ? inAsked : std::min(inAsked, mTakes[mNumBegun - 1]->mEndAsked);
    }

    /// Writes all that the renderer has asked for. What is left is lost.
    void FinishAsked(const CapturedInput& inInput)
    {
        WriteAsked(mRange.GetAsked(), inInput);
        const SInt64 end = std::min(mRange.GetFrame(LimitToTake(mRange.GetAsked()), inInput), inInput.GetEndFrame());
        if (mNumBegun != 0 && mNextFrame < end) mIsWhole = false;
    }

    void BeginNextTake(const CapturedInput& inInput)
    {
        Take& take = *mTakes[mNumBegun];
        TickTime asked = *take.mFirstAsked;
        const SInt64 askedFrame = mRange.GetFrame(asked, inInput);
        const TickTime formerEnd = LimitToTake(asked);
        const SInt64 formerEndFrame = mRange.GetFrame(formerEnd, inInput);
        WriteUpTo(formerEndFrame, inInput);
        if (formerEnd != asked) {
            if (mNextFrame < formerEndFrame) mIsWhole = false;
            mNextFrame = std::max(mNextFrame, askedFrame);
        }
        // What the former file has refused lies in front. Long silence would keep the writer from taking what follows.
        const SInt64 first = std::max({mNextFrame, askedFrame - mRange.GetTime(asked).ToFrame64(inInput.mRate),
                                       inInput.GetOldestFrame() - kLongestInputGap.ToFrame64(inInput.mRate)});
        if (mNumBegun != 0 && mNextFrame < first) mIsWhole = false;
        asked = std::max(asked, mRange.GetAskedAt(first, inInput)); // the player may have jumped before it
        take.Begin(mRange.GetTime(asked).AddFrames(first - mRange.GetFrame(asked, inInput), inInput.mRate),
                   inInput.mRate);
        mNextFrame = first;
        mNumMissing = 0;
        ++mNumBegun;
    }

    void WriteUpTo(SInt64 inEndFrame, const CapturedInput& inInput)
    {
        const SInt64 end = std::min(inEndFrame, inInput.GetEndFrame());
        if (mNumBegun == 0 || mNextFrame >= end) return;
        Take& take = *mTakes[mNumBegun - 1];
        mNumMissing -= take.WriteSilence(mNumMissing);
        if (mNumMissing != 0) return;
        if (inInput.HasLost(mNextFrame)) mIsWhole = false;
        mNextFrame = take.Write(inInput, mNextFrame, end);
    }

    SInt64 mNextFrame = std::numeric_limits<SInt64>::min();
    SInt64 mNumMissing = 0; // silent ones before it, which the input has missed
};

InputAudioGenerator::InputAudioGenerator(UInt32 inMaxFileSize)
    : mMaxFileSize(inMaxFileSize), mRecording(std::make_unique<Recording>())
{
}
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

void InputAudioGenerator::AddTake(const FrameRate& inExpectedRate)
{
    std::vector<UInt32> channelMap;
    {
        const std::lock_guard lock(mLock);
        channelMap = mChannelMap;
    }
    auto take = std::make_shared<Take>(channelMap, inExpectedRate, mMaxFileSize);
    UTF16String filePath = take->GetFilePath();
    {
        const std::lock_guard lock(mLock);
        auto& takes = mRecording->mTakes;
        if (takes.empty() || takes.back()->mFirstAsked) takes.emplace_back();
        takes.back().swap(take); // one that nobody has asked for goes
        mFilePath.swap(filePath);
    }
    const auto takeWritten = [this] {
        const std::lock_guard lock(mLock);
        const bool hasWritten = mRecording->mNumClosed + 1 < mRecording->mNumBegun;
        return hasWritten ? mRecording->mTakes[mRecording->mNumClosed++] : nullptr;
    };
    while (const std::shared_ptr<Take> written = takeWritten()) written->CloseIfWritten();
}

Result InputAudioGenerator::CreateRenderer(const SN::IAudioRenderContextRef&, SN::IAudioGeneratorRef& outRenderer)
{
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput();
    const bool autoMute = GetPreference(kPrefsAudioAutoMuteVoiceover, false);
    AddTake(input.mBuffer ? input.mRate : GetAudioFrameRate());
    {
        const std::lock_guard lock(mLock);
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
    if (mRecording->mTakes.empty()) return;

    const FrameRate rate = input.mRate == qelmediatypes::kFrameRate_Zero ? mFrameRate : input.mRate;
    const SInt64 sampleTime = (inTime - mTimes.mStart).ToFrame64(rate);
    const bool beginsInPreroll = sampleTime >= 0 && sampleTime < input.mPrerollSamples;
    const TickTime prerollLeft(beginsInPreroll ? input.mPrerollSamples - sampleTime : 0, rate);
    const SInt64 numFrames = outBuffer.GetBufferSize();
    const SInt64 silentFrames = std::min(prerollLeft.ToFrame64(mFrameRate), numFrames);

    const TickTime time = inTime - TickTime(input.mPrerollSamples, rate);
    const TickTime prerollEnd = time.AddFrames(silentFrames, mFrameRate);
    mRecording->Ask(input, time, prerollEnd, /*inIsPreroll=*/true);
    mRecording->Ask(input, prerollEnd, time.AddFrames(numFrames, mFrameRate), /*inIsPreroll=*/false);
    if (input.mNumCaptured == 0 || input.mRate != mFrameRate || mAutoMute || silentFrames == numFrames) return;
    SN::AudioSubBuffer heard;
    heard.Init(outBuffer.GetNumChannels());
    heard.Assign(outBuffer, static_cast<UInt32>(silentFrames));
    ReadInputs(input, mChannelMap, input.GetFrameAt(time) + silentFrames, heard);
    outBuffer.SetNotSilent();
}

void InputAudioGenerator::WriteCaptured(const CapturedInput& inInput)
{
    const std::lock_guard lock(mLock);
    mRecording->Write(inInput);
}

void InputAudioGenerator::EndRing(const FrameRate& inNextRate)
{
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput();
    {
        const std::lock_guard lock(mLock);
        mRecording->EndRing(input);
        const auto& takes = mRecording->mTakes;
        const bool goesOn = takes.empty() || mRecording->mNumBegun < takes.size() ||
                            takes.back()->GetRate() == inNextRate || inNextRate == qelmediatypes::kFrameRate_Zero;
        if (goesOn) return;
    }
    AddTake(inNextRate);
}

void InputAudioGenerator::RecordingFinished(std::vector<SN::IAudioRecordRef>& ioRecords)
{
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput(); // before another ring takes its place
    auto recording = std::make_unique<Recording>();
    const auto swapRecordings = [&] {
        const std::lock_guard lock(mLock);
        mRecording.swap(recording);
    };
    swapRecordings();
    const OnFailure offerItLater(swapRecordings);
    recording->Finish(input);
    std::vector<SN::IAudioRecordRef> records;
    for (const std::shared_ptr<Take>& take : recording->mTakes) {
        if (!take->Close()) recording->mIsWhole = false;
        std::ranges::copy(take->GetRecords(GetTrackIndex(), GetAudioFrameRate()), std::back_inserter(records));
    }
    QELCORE_ASSERT(recording->mIsWhole, "Some of the recorded sound could not be written to its file.");
    ioRecords.insert(ioRecords.end(), records.begin(), records.end());
}

}
