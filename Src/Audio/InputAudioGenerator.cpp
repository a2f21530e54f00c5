/*
 * Lets a renderer hear the captured inputs and records to files what the renderer has asked for.
 * CreateRenderer adds a take for the new graph; GetAudioData copies sound out of the ring and
 * notes the requested frames in the recording's range, and WriteCaptured and EndRing write those
 * frames to the takes' files. RecordingFinished puts an empty recording in place of the old one,
 * writes what is left, closes the files and hands out their records. mLock guards the recording;
 * the input is copied before the lock is taken, and takes are made and closed outside it.
 */
#include "RecordedRange.h"
#include <Audio/AudioFileWriter.h>
#include <Audio/InputAudioGenerator.h>
#include <CV/Core/Results.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <numeric>
#include <utility>

namespace CV {

/// Fills a buffer with the inputs of the map, from a captured frame on. What the ring doesn't have is silent.
static void ReadInputs(const CapturedInput& inInput, const std::vector<UInt32>& inChannelMap, SInt64 inFirstFrame,
                       SN::AudioBuffer& outBuffer)
{
    outBuffer.FillWithSilence();
    const SN::AudioBuffer& ring = *inInput.mBuffer;
    const std::size_t numChannels = std::min<std::size_t>(inChannelMap.size(), outBuffer.GetNumChannels());
    const SInt64 endFrame = std::min(inFirstFrame + outBuffer.GetBufferSize(), inInput.GetEndFrame());
    // Goes block by block, since neighbours in time may lie apart in the ring. With blocks of 512
    // frames, three captured and the current one beginning at frame 1024, frames 500 to 700 are
    // read as 500 to 512 at age 2 and 512 to 700 at age 1. The limits keep GetAge within the
    // captured blocks; with none captured, nothing is read.
    for (SInt64 start = std::max(inFirstFrame, inInput.GetOldestFrame()), end = start; start < endFrame; start = end) {
        const UInt32 age = inInput.GetAge(start), block = inInput.GetBlock(age);
        const SInt64 blockStart = inInput.GetFirstFrame(age);
        end = std::min(endFrame, blockStart + inInput.mBlockSize);
        for (UInt32 channel = 0; channel < numChannels; ++channel) {
            // A device may have fewer inputs than the map names; such a channel stays silent.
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
        // Nothing is taken at another rate, as one file has one rate. The recording then tries to
        // go on in the next take.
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
        // AddTake may still be closing this take while RecordingFinished closes the whole
        // recording.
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
        // The files of one take lie end to end. From 10 s on at 48000 frames a second, files of
        // 96000 and 48000 frames get 10 to 12 s and 12 to 13 s. Their lengths follow from the
        // input's rate, whatever the track's is.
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

    bool mIsAsked = false; // by the renderer

private:
    template <class Fill> SInt64 WritePieces(SInt64 inNumFrames, const Fill& inFill)
    {
        SInt64 numWritten = 0;
        for (bool takesMore = true; takesMore && numWritten < inNumFrames;) {
            // With room for 4096 frames, 10000 go out as 4096, 4096 and 1808.
            mPiece.SetBufferSize(std::min<SInt64>(inNumFrames - numWritten, mPiece.GetCapacity()));
            inFill(numWritten);
            const UInt64 numFrames = mFileWriter->GetNumFrames();
            takesMore = mFileWriter->WriteAudioData(mPiece);
            // The writer's own count decides, since it may have taken a part of a piece before it
            // refused. The offset for the next fill depends on it.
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
        // GetAudioData asks twice for each buffer, and one of the two ranges is often empty.
        // Pre-roll before the first written frame belongs to no take.
        if (inStart == inEnd || (inIsPreroll && mNumBegun == 0)) return;
        Take& newest = *mTakes.back();
        newest.mIsAsked = newest.mIsAsked || !inIsPreroll;
        // Of two takes, the second one has index 1 once it is asked for; until then, pre-roll goes
        // to index 0. There is one before it, since mNumBegun above zero means that some take was
        // asked, and AddTake replaces a newest one that was not.
        mRange.Ask(inInput, inStart, inEnd, mTakes.size() - (newest.mIsAsked ? 1 : 2));
    }

    /// Brings the files up to date with what is certain. What the disk refuses is tried again with the next call.
    void Write(const CapturedInput& inInput, RecordedRange::Next inNext)
    {
        // Stops at a piece that the file refuses, unless the range can move on to another take;
        // the range still has the unwritten rest for the next call.
        while (const auto piece = mRange.FindNext(inInput, inNext))
            if (!Write(inInput, *piece) && !mRange.GoOnInNextTake()) return;
    }

    /// Writes also what waits, since its ring goes. Without another one, what is left is lost.
    void EndRing(const CapturedInput& inInput, RecordedRange::Next inNext)
    {
        Write(inInput, inNext);
        // No ring follows, so a piece that is still waiting after Write can't be written any more.
        if (inNext == RecordedRange::Next::kNothing && mRange.FindNext(inInput, inNext)) mIsWhole = false;
        else if (const auto piece = mRange.FindRest(inInput, inNext)) Write(inInput, *piece);
    }

    RecordedRange mRange;
    std::vector<std::shared_ptr<Take>> mTakes;
    std::size_t mNumBegun = 0;  // the last one of them is written to
    std::size_t mNumClosed = 0; // or left to the end
    bool mIsWhole = true;

private:
    bool Write(const CapturedInput& inInput, const RecordedRange::Piece& inPiece)
    {
        // Ranges lie on the renderer's time line, files on the track's: with 0.1 s of pre-roll, a
        // piece at 5.1 s begins a take at 5 s.
        const TickTime start = inPiece.mStart - inInput.GetPreroll();
        // Takes that were passed over begin too, so that the last one begun is at mNumBegun - 1. A
        // piece meant for an earlier take also goes there.
        for (; mNumBegun <= inPiece.mTake; ++mNumBegun) mTakes[mNumBegun]->Begin(start, inInput.mRate);
        Take& take = *mTakes[mNumBegun - 1];
        const SInt64 numFrames = inPiece.mEnd - inPiece.mFirst;
        const bool isMissing = inPiece.mKind == RecordedRange::Kind::kMissing;
        const SInt64 numWritten = isMissing ? take.WriteSilence(numFrames)
                                            : take.Write(inInput, inPiece.mFirst, inPiece.mEnd) - inPiece.mFirst;
        mRange.Pass(inPiece, numWritten, inInput);
        return numWritten == numFrames;
    }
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
    // New entries map to input 0 until RegisterFor or SetChannelMapEntry sets them.
    mChannelMap.resize(mChannelLayout.size());
}

void InputAudioGenerator::SetChannelMapEntry(UInt32 inChannelInSource, UInt32 inInput)
{
    QELCORE_REQUIRE(inChannelInSource < mChannelMap.size());
    mChannelMap[inChannelInSource] = inInput;
}

// Lets new channels be prepared in another generator and put in under a short lock. The old map
// and layout go to ioOther, which no other thread may use meanwhile, as its lock is not taken.
void InputAudioGenerator::SwitchTo(InputAudioGenerator& ioOther)
{
    const std::lock_guard lock(mLock);
    mChannelType = ioOther.mChannelType;
    mChannelLayout.swap(ioOther.mChannelLayout);
    mChannelMap.swap(ioOther.mChannelMap);
    mFrameRate = ioOther.mFrameRate;
}

void InputAudioGenerator::RegisterFor(UInt32 inFirstInput)
{
    // Comes before the map changes, so the map stays as it was if the inputs can't be held.
    AudioInputBufferSingleton::Get().HoldInputs(inFirstInput, GetNumAudioChannels());
    const std::lock_guard lock(mLock);
    std::iota(mChannelMap.begin(), mChannelMap.end(), inFirstInput);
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
    // Made outside the lock, since it allocates and GetAudioData would have to wait.
    auto take = std::make_shared<Take>(channelMap, inExpectedRate, mMaxFileSize);
    UTF16String filePath = take->GetFilePath();
    {
        const std::lock_guard lock(mLock);
        auto& takes = mRecording->mTakes;
        // An empty place is added, or the newest take's is used again. What the swaps bring out is
        // destroyed after the lock is released.
        if (takes.empty() || takes.back()->mIsAsked) takes.emplace_back();
        takes.back().swap(take); // one that nobody has asked for goes
        mFilePath.swap(filePath);
    }
    const auto takeWritten = [this] {
        const std::lock_guard lock(mLock);
        // A take is finished once a later one has begun: with three begun, 0 and 1 are closed and
        // 2 goes on. Counting under the lock gives each one to a single caller.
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

    const SInt64 numFrames = outBuffer.GetBufferSize();
    // With the start at 10 s, 480 frames of pre-roll at 48000 and a buffer at 10.005 s, 240 frames
    // are left: a buffer of 256 begins with 240 silent frames and has 16 to hear. A time before
    // the start has no such silence.
    const SInt64 prerollLeft = (mTimes.mStart + input.GetPreroll() - inTime).ToFrame64(mFrameRate);
    const SInt64 silentFrames = inTime < mTimes.mStart ? 0 : std::clamp<SInt64>(prerollLeft, 0, numFrames);

    const TickTime prerollEnd = inTime.AddFrames(silentFrames, mFrameRate);
    mRecording->Ask(input, inTime, prerollEnd, /*inIsPreroll=*/true);
    mRecording->Ask(input, prerollEnd, inTime.AddFrames(numFrames, mFrameRate), /*inIsPreroll=*/false);
    // Comes after both requests, so what is muted or has another rate is not heard but can still
    // be recorded.
    if (input.mNumCaptured == 0 || input.mRate != mFrameRate || mAutoMute || silentFrames == numFrames) return;
    SN::AudioSubBuffer heard;
    heard.Init(outBuffer.GetNumChannels());
    heard.Assign(outBuffer, static_cast<UInt32>(silentFrames));
    ReadInputs(input, mChannelMap, input.GetFrameAt(inTime) + silentFrames, heard);
    outBuffer.SetNotSilent();
}

void InputAudioGenerator::WriteCaptured(const CapturedInput& inInput)
{
    const std::lock_guard lock(mLock);
    mRecording->Write(inInput, RecordedRange::Next::kBlock);
}

void InputAudioGenerator::EndRing(const FrameRate& inNextRate)
{
    // Has to be the ring that goes, so this must run before the next one is set.
    const CapturedInput input = AudioInputBufferSingleton::Get().GetInput();
    {
        const std::lock_guard lock(mLock);
        mRecording->EndRing(input, RecordedRange::Next::kRing);
        // It is counted in frames of the input, so its length is new.
        const TickTime prerollEnd = mTimes.mStart + TickTime(input.mPrerollSamples, inNextRate);
        // Once a take has begun, its start is settled and the old pre-roll stays.
        if (mRecording->mNumBegun == 0) mRecording->mRange.ForgetPreroll(mTimes.mStart, prerollEnd);
        const auto& takes = mRecording->mTakes;
        // A take that has not begun can adopt any rate, and without a next input there is nothing
        // to change. Otherwise the take in use can't go on at the new rate, so AddTake makes
        // another; it locks by itself, and so is called outside the lock.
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
    {
        const std::lock_guard lock(mLock);
        recording->mRange.BeginBehind(mRecording->mRange);
    }
    const auto swapRecordings = [&] {
        const std::lock_guard lock(mLock);
        mRecording.swap(recording);
    };
    // mRecording no longer leads to the old recording, so the slow writing and closing below need
    // not hold mLock and keep no renderer waiting. The same swap a second time puts it back.
    swapRecordings();
    const OnFailure offerItLater(swapRecordings);
    recording->EndRing(input, RecordedRange::Next::kNothing);
    std::vector<SN::IAudioRecordRef> records;
    for (const std::shared_ptr<Take>& take : recording->mTakes) {
        if (!take->Close()) recording->mIsWhole = false;
        std::ranges::copy(take->GetRecords(GetTrackIndex(), GetAudioFrameRate()), std::back_inserter(records));
    }
    QELCORE_ASSERT(recording->mIsWhole && recording->mRange.IsWhole(),
                   "Some of the sound is missing from the recording.");
    // Added last, so a failure on the way leaves ioRecords as it was.
    ioRecords.insert(ioRecords.end(), records.begin(), records.end());
}

}
