/*
 * Records sound to wave files without making the recording thread wait for the disk. InitFile
 * opens the first file and starts a worker; WriteAudioData then copies frames into the ring and
 * advances mTakenFrames, while WriteChunk moves them to the file and advances mWrittenFrames,
 * which never passes the other count. CloseFile first stops the worker, then writes the remainder
 * on the caller's own thread and completes the header through FinishFile. InitFile has to come
 * before any sample.
 */
#include "WaveFormat.h"
#include <Audio/AudioFileWriter.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/IPreferences.h>
#include <FileCache/OwnFiles.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <filesystem>

namespace CV {

/// The one request of a writer's queue, which runs until the file is closed. To queue a request for each buffer, the
/// recording thread would have to lock and to allocate.
class AudioFileWriterWorker : public Ulvo::IThreadedQueueRequest {
    ULVO_OBJECT(AudioFileWriterWorker, Ulvo::IThreadedQueueRequest)
public:
    explicit AudioFileWriterWorker(AudioFileWriter& inWriter) : mWriter(inWriter) {}
    void Run() override { mWriter.WriteChunksUntilClosed(); }

private:
    AudioFileWriter& mWriter; // it ends the queue's thread before it goes
};

static UTF16String MakePathIn(const UTF16String& inFolder)
{
    const UTF16String name = Guid::CreateUnique().AsString() + u".wav";
    return Ulvo::PathUtils::MakeUniqueFilename(Ulvo::PathUtils::AddTrailingSlash(inFolder) + name);
}

static UTF16String MakeCapturedAudioPath()
{
    UTF16String folder;
    const Result result =
        GetCorvel()->GetPreferences()->GetScratchDiskFolderPath(kScratchDiskFolder_CaptureAudio, folder);
    return ResultSucceeded(result) ? MakePathIn(folder) : UTF16String();
}

IAudioFileWriterRef AudioFileFactory::CreateAudioFileWriter(const UTF16String& inFilePath, UInt32 inNumChannels,
                                                            const FrameRate& inFrameRate)
{
    const auto writer = MakeObject<AudioFileWriter>(inFilePath);
    writer->InitFile(inNumChannels, inFrameRate);
    return writer;
}

AudioFileWriter::~AudioFileWriter()
{
    try {
        AudioFileWriter::CloseFile();
    } catch (const std::bad_alloc&) {
        // The worker has ended by then; the samples stay in a file whose header has no sizes.
    }
}

void AudioFileWriter::InitFile(UInt32 inNumChannels, const FrameRate& inRate)
{
    QELCORE_REQUIRE(!mFile.IsOpen());
    QELCORE_REQUIRE(inNumChannels != 0);
    QELCORE_REQUIRE(inRate != qelmediatypes::kFrameRate_Zero);
    mNumChannels = inNumChannels;
    mFrameRate = inRate;
    mHeaderSize = WaveFormat{inNumChannels}.MakeHeader(0).size();
    // The limit covers the header less kUncountedBytes, just as mClosedSize does. The division
    // drops a partial frame: with two channels a frame has 8 bytes, so 100 bytes of room hold 12
    // frames.
    mMaxFrames = (mMaxSize - (mHeaderSize - WaveFormat::kUncountedBytes)) / GetFrameSize();
    mRing.resize(std::size_t{kRingFrames} * inNumChannels);
    if (mFilePath.empty()) mFilePath = MakeCapturedAudioPath();

    if (!CreateFile()) return;
    mQueue = MakeObject<Ulvo::ThreadedWorkQueue>();
    // This must be set before the request is queued, because the worker's loop ends as soon as it
    // sees false.
    mIsRecording = mQueue->Initialize("CV::AudioFileWriter");
    mQueue->QueueRequest(MakeObject<AudioFileWriterWorker>(*this));
}

bool AudioFileWriter::WriteAudioData(SN::AudioBuffer& inBuffer)
{
    // A buffer may have more channels than the file; the surplus ones are ignored.
    QELCORE_REQUIRE(inBuffer.GetNumChannels() >= mNumChannels);
    if (!mIsRecording) return false;
    const UInt64 first = mTakenFrames;
    const UInt32 waiting = first - mWrittenFrames;
    const UInt32 roomInFile = mGoesOn ? std::numeric_limits<UInt32>::max() : mMaxFrames - first;
    // Takes what fits and drops the rest of the buffer. With 524000 of the 524288 ring frames
    // waiting, a buffer of 512 frames gets 288 of them in, and the answer is false.
    const UInt32 count = std::min({inBuffer.GetBufferSize(), kRingFrames - waiting, roomInFile});
    if (inBuffer.GetBufferSize() > roomInFile) mHasReachedLimit = true;

    for (UInt32 channel = 0; channel < mNumChannels; ++channel) {
        const float* const samples = inBuffer.GetChannel(channel);
        float* const ring = mRing.data() + channel;
        for (std::size_t frame = 0; frame < count; ++frame)
            ring[(first + frame) % kRingFrames * mNumChannels] = samples[frame];
    }
    // Published only after the copying, since the worker may read every frame below this count at
    // once.
    mTakenFrames = first + count;
    if (waiting + count > kChunkFrames) WakeWorker();
    return count == inBuffer.GetBufferSize();
}

void AudioFileWriter::WakeWorker()
{
    // The count has to change before the notification. A worker that is just about to wait then
    // finds a different value and does not sleep.
    ++mWakeCount;
    mWakeCount.notify_one();
}

void AudioFileWriter::WriteChunksUntilClosed()
{
    // The wake count is read before the conditions are tested. A wake that comes in between makes
    // the wait return at once instead of being lost.
    for (UInt32 wakeCount = mWakeCount; mIsRecording; wakeCount = mWakeCount) {
        // Up to one chunk may stay in the ring here until WriteRest fetches it. The comparison is
        // the counterpart of the one in WriteAudioData that wakes the worker.
        if (mTakenFrames - mWrittenFrames <= kChunkFrames) mWakeCount.wait(wakeCount);
        else if (!WriteChunk()) mIsRecording = false;
    }
}

bool AudioFileWriter::WriteChunk()
{
    const UInt64 first = mWrittenFrames;
    // A full file is finished only when more frames are waiting, so no empty successor is created.
    // This happens only if the sound goes on in further files; otherwise WriteAudioData takes no
    // frame beyond mMaxFrames.
    if (first - mFirstFrame == mMaxFrames) FinishFile();
    if (!mFile.IsOpen()) {
        mFilePath = MakePathIn(Ulvo::PathUtils::GetFullDirectoryPart(mFilePath));
        if (!CreateFile()) return false;
    }
    const std::size_t place = first % kRingFrames;
    const std::size_t roomInFile = mMaxFrames - (first - mFirstFrame);
    // A block must lie in one piece in the ring. If it starts at place 500000 with 100000 frames
    // waiting, at most 524288 - 500000 = 24288 are written, and the next call begins at place 0.
    const std::size_t count =
        std::min({mTakenFrames - first, std::size_t{kChunkFrames}, kRingFrames - place, roomInFile});
    if (Write(&mRing[place * mNumChannels], count * GetFrameSize())) {
        // Advancing the count gives the room back to the recording thread, which may overwrite
        // these frames at once, so it must follow the writing.
        mWrittenFrames += count;
        return true;
    }

    // A full disk has taken some of it.
    const SInt64 framesOnDisk = (mFile.GetPosition() - mHeaderSize) / GetFrameSize();
    // Only whole frames count: if 20 bytes of 8-byte frames got through, 2 frames are kept and 4
    // bytes cut off. The clamp keeps the count from going back or passing this block, and a retry
    // continues at the new end.
    mWrittenFrames = std::clamp<SInt64>(mFirstFrame + framesOnDisk, first, first + count);
    const SInt64 end = mHeaderSize + (mWrittenFrames - mFirstFrame) * GetFrameSize();
    std::error_code ignored; // readers go by the header
    std::filesystem::resize_file(Ulvo::PathUtils::ToNativePath(mFilePath), end, ignored);
    mFile.SetPosition(end);
    return false;
}

bool AudioFileWriter::CreateFile()
{
    if (!ResultSucceeded(mFile.Create(mFilePath, Ulvo::File::kAccess_Write))) {
        QELCORE_ASSERT(false, "The file of a recording could not be created.");
        return false;
    }
    if (WriteHeader()) return true;
    mFile.Close();
    OwnFiles::Discard(mFilePath);
    return false;
}

void AudioFileWriter::FinishFile()
{
    FinishedFile finished{mFilePath, static_cast<UInt32>(mWrittenFrames - mFirstFrame)};
    mFiles.reserve(mFiles.size() + 1); // so that nothing fails once the file is closed
    if (finished.mNumFrames == 0) {
        mFile.Close();
        OwnFiles::Discard(mFilePath);
        return;
    }
    // The header is written a second time over the first, now with the final length and the rate
    // last set. mFirstFrame must still be the old one here, as WriteHeader computes the length
    // from it.
    const bool hasSizes = ResultSucceeded(mFile.SetPosition(0)) && WriteHeader();
    const bool isClosed = ResultSucceeded(mFile.Close());
    QELCORE_ASSERT(hasSizes && isClosed, "The file of a recording could not be finished.");
    // Each finished file replaces this value, so CloseFile answers the size of the last one that
    // has frames.
    mClosedSize = mHeaderSize - WaveFormat::kUncountedBytes + finished.mNumFrames * GetFrameSize();
    mFiles.push_back(std::move(finished));
    mFirstFrame = mWrittenFrames;
}

bool AudioFileWriter::WriteHeader()
{
    const WaveFormat format{mNumChannels, static_cast<UInt32>(mFrameRate.GetValue())};
    const auto header = format.MakeHeader((mWrittenFrames - mFirstFrame) * GetFrameSize());
    return Write(header.data(), header.size());
}

bool AudioFileWriter::Write(const void* inByteBuffer, std::size_t inByteLength)
{
    if (ResultSucceeded(mFile.Write(inByteBuffer, inByteLength))) return true;
    QELCORE_ASSERT(false, "The file of a recording could not be written.");
    return false;
}

bool AudioFileWriter::WriteRest()
{
    // The flag has to fall before the wake, or the worker would go back to sleep. Once the queue
    // has stopped, this thread alone may call WriteChunk.
    mIsRecording = false;
    WakeWorker();
    if (mQueue) mQueue->Stop();
    mQueue.Clear();
    // Also after a failure: there may be room on the disk again.
    while (mWrittenFrames != mTakenFrames)
        if (!WriteChunk()) return false;
    return true;
}

UInt32 AudioFileWriter::CloseFile()
{
    WriteRest();
    // Frames that the disk refused twice are given up, so that GetNumFrames matches the files.
    mTakenFrames = mWrittenFrames.load();
    // Also the way out for a repeated call, which answers the same size again.
    if (!mFile.IsOpen()) return mClosedSize;

    mRing = std::vector<float>();
    if (mHasReachedLimit) qelcore::debug::TraceLine("AudioFileWriter", 1, "File exceeds maximum length of ULONG_MAX");
    FinishFile();
    return mClosedSize;
}

}
