/*
 * Presents a sound file as an audio source, either one that exists or one that a renderer makes on
 * demand. Build renders block by block into a replacement file, swaps it in and notes its size,
 * which marks the file as built. Reads open the file when first needed, keep it open between calls
 * and give silence for whatever is missing. StartConforming queues a Build on the prefetch thread,
 * and StopConforming ends it through a shared abort flag. Building, the path and the open file
 * have separate locks, so reads can go on during a long build.
 */
#include "AudioFileWaveform.h"
#include "WorkerThread.h"
#include <Sonarium/AudioSource.h>
#include <Sonarium/Sonarium.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/ReplacementFile.h>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <filesystem>
#include <mutex>
#include <sndfile.h>
#include <utility>
#include <vector>

namespace SN {
using Ulvo::Result;
using Ulvo::SInt64;
using Ulvo::UInt32;
namespace {
constexpr UInt32 kBlockFrames = 2048;

constexpr int kMaxKeptFiles = 256; // a process may have about a thousand files open
// Counts the open files of all AudioFile objects. Files must be opened with OpenSoundFile and
// closed with Close, or the count drifts.
std::atomic<int> sNumOpenFiles{0};

// Apart from the deleter because Render needs the result: closing a written file can still fail.
int Close(SNDFILE* inFile)
{
    --sNumOpenFiles;
    return sf_close(inFile);
}
struct CloseFile {
    void operator()(SNDFILE* inFile) const { Close(inFile); }
};
using SoundFile = std::unique_ptr<SNDFILE, CloseFile>;

SoundFile OpenSoundFile(const UTF16String& inPath, int inMode, SF_INFO& ioInfo)
{
    SoundFile file(sf_open(Ulvo::PathUtils::ToNativePath(inPath).c_str(), inMode, &ioInfo));
    if (file) ++sNumOpenFiles;
    return file;
}

// A document may name a pipe or a device, which would keep its reader waiting for ever.
Result CheckReadable(const UTF16String& inPath)
{
    std::error_code error;
    // A missing file is not of this kind and goes on to Create, whose result tells why it cannot
    // be read.
    if (std::filesystem::is_other(Ulvo::PathUtils::ToNativePath(inPath), error)) return Ulvo::kResult_AccessDenied;
    return Ulvo::File().Create(inPath, Ulvo::File::kAccess_Read);
}

class ConformingAbort : public ZB::IAbort {
    ULVO_OBJECT(ConformingAbort, ZB::IAbort)
public:
    // Also true while the prefetch thread is stopping, so a long build does not hold it up.
    bool IsAborted() const override { return mIsStopped || GetPrefetchThread().IsStopping(); }
    void Stop() { mIsStopped = true; }

private:
    std::atomic<bool> mIsStopped{false};
};

// Its reference keeps the file alive until the request is gone, even when everyone else has let go
// of it.
class QueuedBuild : public Ulvo::IThreadedQueueRequest {
    ULVO_OBJECT(QueuedBuild, Ulvo::IThreadedQueueRequest)
public:
    QueuedBuild(IAudioSourceFileRef inFile, ZB::IAbortRef inAbort)
        : mFile(std::move(inFile)), mAbort(std::move(inAbort))
    {
    }
    void Run() override { mFile->Build(mAbort, {}); }

private:
    const IAudioSourceFileRef mFile;
    const ZB::IAbortRef mAbort;
};

// Types may share a channel count; the first in the order of the enumeration wins. Without a match
// the type is custom.
ZB::AudioChannelType GetTypeForCount(std::size_t inNumChannels)
{
    for (int type = ZB::kAudioChannelType_Mono; type <= ZB::kAudioChannelType_8Channel; ++type)
        if (ZB::GetAudioChannelCount(ZB::AudioChannelType(type)) == inNumChannels) return ZB::AudioChannelType(type);
    return ZB::kAudioChannelType_Custom;
}
}

struct AudioFile::Data {
    explicit Data(const AudioFileInfo& inInfo, AudioFileRenderer inRenderer = {})
        : mInfo(inInfo), mRenderer(std::move(inRenderer))
    {
    }

    AudioFileInfo mInfo; // constant but for the path
    const AudioFileRenderer mRenderer;
    const std::shared_ptr<AudioFileSummary> mSummary = std::make_shared<AudioFileSummary>();
    // The outcome of opening or of the last build that ran to its end or failed. An aborted build
    // does not change it.
    std::atomic<Result> mStatus{0};
    std::atomic<Ulvo::UInt64> mSize{0}; // of the complete file, when it was built, opened or looked into
    std::atomic<SInt64> mNumFrames{0};  // less than mInfo says once the end was found earlier
    std::mutex mBuildLock;              // held through a build

    // A read calls GetPath while it holds mReadLock, so code that holds mLock must not go on to
    // take mReadLock.
    std::mutex mLock; // guards the path and the abort flag
    Ulvo::InterfaceRef<ConformingAbort> mConforming;

    std::mutex mReadLock; // guards the open file
    SoundFile mFile;      // opened by the first read
    // The frame at which the next read of mFile starts, which saves a seek when reads follow each
    // other. Negative after a failed seek.
    SInt64 mPosition = 0;
    std::vector<float> mSamples;

    // Returns a copy, as MoveTo may replace the path at any time.
    UTF16String GetPath()
    {
        const std::lock_guard lock(mLock);
        return mInfo.mFilePath;
    }
    bool IsBuilt() const { return mSize != 0; }
    void NoteBuilt(SInt64 inNumFrames)
    {
        // Set before mSize, because a size other than 0 is what tells other threads that the file
        // is built.
        mNumFrames = inNumFrames;
        mSize = Ulvo::File::SizeOnDisk(GetPath());
    }
    // Whether the disk still has all of the sound. Its file may also have got metadata, or lost some.
    bool IsOnDisk()
    {
        // An equal size is taken as unchanged, which avoids opening the file at every check.
        const Ulvo::UInt64 size = Ulvo::File::SizeOnDisk(GetPath());
        if (size == mSize) return true;
        SF_INFO info{};
        if (!OpenSoundFile(GetPath(), SFM_READ, info)) return false;
        // Compared with the promised duration: of 48000 frames, 47999 are too few, while a longer
        // file will do.
        if (info.frames < mInfo.mDuration.ToFrame64(mInfo.mFrameRate)) return false;
        const std::lock_guard lock(mReadLock);
        mFile.reset(); // it may have its sound at another place now
        mSize = size;
        return true;
    }
    // For when there is no usable file. If the status names no error, the file was not made yet or
    // has vanished since.
    Result GetFailure() const { return Ulvo::ResultSucceeded(mStatus) ? Ulvo::kResult_FileNotFound : mStatus.load(); }
    Result Render(const ZB::IAbortRef& inAbort);
    // False: the file ends before.
    bool Read(SInt64 inFrame, AudioBuffer& outBuffer, UInt32 inOffset, UInt32 inNumFrames);
};

Result AudioFile::Data::Render(const ZB::IAbortRef& inAbort)
{
    const std::size_t numChannels = mInfo.mChannels.size();
    const double rate = mInfo.mFrameRate.GetValue();
    // Written as a negation so that NaN is refused too. The upper limit keeps the rate within the
    // int that libsndfile takes.
    if (!(rate >= 1 && rate <= Ulvo::Limits<int>::Max())) return kResult_InvalidArgument;
    SF_INFO info{};
    info.samplerate = static_cast<int>(std::lround(rate));
    info.channels = static_cast<int>(numChannels);
    info.format = SF_FORMAT_RF64 | SF_FORMAT_FLOAT;
    if (!sf_format_check(&info)) return kResult_InvalidArgument;

    // Everything is written to the path of the replacement, which takes its place only at the end.
    // An abort or error returns before that.
    Ulvo::ReplacementFile target(GetPath());
    if (const Result result = target.Create(); !Ulvo::ResultSucceeded(result)) return result;
    SoundFile file = OpenSoundFile(target.GetPath(), SFM_WRITE, info);
    if (!file) return Ulvo::kResult_Failure;
    // A sound small enough for a plain WAV header gets one. This has to be set before the first
    // samples are written.
    sf_command(file.get(), SFC_RF64_AUTO_DOWNGRADE, nullptr, SF_TRUE);
    // The PEAK chunk that float files get otherwise contains a time stamp, so the same sound would
    // give different files.
    sf_command(file.get(), SFC_SET_ADD_PEAK_CHUNK, nullptr, SF_FALSE);

    AudioBuffer buffer;
    buffer.Init(static_cast<UInt32>(numChannels), kBlockFrames);
    std::vector<float> samples(numChannels * kBlockFrames);
    const SInt64 numFrames = mInfo.mDuration.ToFrame64(mInfo.mFrameRate);
    for (SInt64 frame = 0; frame < numFrames; frame += kBlockFrames) {
        if (inAbort && inAbort->IsAborted()) return kResult_Aborted;
        // The last block may be shorter: 5000 frames are rendered as 2048, 2048 and 904.
        const auto count = static_cast<UInt32>(std::min<SInt64>(kBlockFrames, numFrames - frame));
        buffer.SetBufferSize(count);
        // Whatever the renderer leaves untouched is then written as silence and not as a rest of
        // the block before.
        buffer.FillWithSilence();
        if (const Result result = mRenderer(TickTime(frame, mInfo.mFrameRate), buffer); !Ulvo::ResultSucceeded(result))
            return result;
        // libsndfile takes the channels interleaved: with two channels, frame 3 of channel 1 goes
        // to samples[7].
        for (std::size_t i = 0; i < numChannels; ++i)
            for (std::size_t k = 0; k < count; ++k)
                samples[k * numChannels + i] = buffer.GetChannel(static_cast<UInt32>(i))[k];
        if (sf_writef_float(file.get(), samples.data(), count) != count) return Ulvo::kResult_Failure;
    }
    // Released first, so that the deleter does not close it again, and closed before the swap, so
    // that the replacement is complete.
    if (Close(file.release()) != 0) return Ulvo::kResult_Failure;
    return target.ReplaceTarget();
}

// The caller holds mReadLock and has opened mFile. Frames that cannot be read stay as they are in
// outBuffer, which ReadAudioData has filled with silence.
bool AudioFile::Data::Read(SInt64 inFrame, AudioBuffer& outBuffer, UInt32 inOffset, UInt32 inNumFrames)
{
    const std::size_t numChannels = mInfo.mChannels.size();
    mSamples.resize(numChannels * inNumFrames);
    // A failed seek returns -1, which differs from inFrame and so counts as no frames read.
    if (mPosition != inFrame) mPosition = sf_seek(mFile.get(), inFrame, SEEK_SET);
    const SInt64 count = mPosition == inFrame ? sf_readf_float(mFile.get(), mSamples.data(), inNumFrames) : 0;
    mPosition += count;
    // Surplus channels of the file are dropped; surplus channels of the buffer remain silent.
    for (std::size_t i = 0; i < std::min<std::size_t>(numChannels, outBuffer.GetNumChannels()); ++i) {
        float* const samples = outBuffer.GetChannel(static_cast<UInt32>(i)) + inOffset;
        for (SInt64 k = 0; k < count; ++k) samples[k] = mSamples[k * numChannels + i];
    }
    if (count == inNumFrames) return true;
    // Only ever lowered. If 1000 of 2048 frames come from frame 4096 on, the file is known to end
    // at 5096.
    mNumFrames = std::min<SInt64>(mNumFrames, inFrame + count);
    return false;
}

AudioFile::AudioFile(const UTF16String& inFilePath) : mData(new Data({inFilePath, {}, {}, {}}))
{
    SF_INFO info{};
    Result result = CheckReadable(inFilePath);
    if (Ulvo::ResultSucceeded(result) && !OpenSoundFile(inFilePath, SFM_READ, info)) result = Ulvo::kResult_Failure;
    mData->mStatus = result;
    if (!Ulvo::ResultSucceeded(result)) return;
    const ZB::AudioChannelType type = GetTypeForCount(static_cast<std::size_t>(info.channels));
    // Only types in this range have a layout to create. Others get one that knows just the number
    // of channels.
    const bool hasLayout = type >= ZB::kAudioChannelType_Mono && type <= ZB::kAudioChannelType_16Channel;
    mData->mInfo.mChannels = hasLayout ? ZB::CreateAudioChannelLayout(type)
                                       : ZB::AudioChannelLayout(static_cast<std::size_t>(info.channels));
    mData->mInfo.mFrameRate = FrameRate(double(info.samplerate));
    // Needs the frame rate set just before.
    mData->mInfo.mDuration = TickTime(info.frames, mData->mInfo.mFrameRate);
    mData->NoteBuilt(info.frames);
}

AudioFile::AudioFile(const AudioFileInfo& inInfo, AudioFileRenderer inRenderer)
    : mData(new Data(inInfo, std::move(inRenderer)))
{
    if (!mData->mRenderer) mData->mStatus = kResult_InvalidArgument; // nothing can make it
}
AudioFile::~AudioFile() = default;

SInt64 AudioFile::GetNumFrames() const { return mData->mNumFrames; }
FrameRate AudioFile::GetFrameRate() const { return mData->mInfo.mFrameRate; }
ZB::AudioChannelType AudioFile::GetChannelType() const { return GetTypeForCount(mData->mInfo.mChannels.size()); }
UInt32 AudioFile::GetNumChannels() const { return static_cast<UInt32>(mData->mInfo.mChannels.size()); }
ZB::AudioChannelLayout AudioFile::GetChannels() const { return mData->mInfo.mChannels; }
Ulvo::SInt32 AudioFile::GetSampleType() const { return 3; }
IAudioWaveformRef AudioFile::GetWaveform() { return CreateAudioFileWaveform(this, mData->mSummary); }

void AudioFile::ReadAudioData(SInt64 inStartFrame, AudioBuffer& outBuffer)
{
    // Done first, so that each early return below leaves silence.
    outBuffer.FillWithSilence();
    const SInt64 size = outBuffer.GetBufferSize(), end = mData->mInfo.mDuration.ToFrame64(mData->mInfo.mFrameRate);
    // A block that starts at -512 and has 512 frames ends where the sound begins, so nothing of it
    // is needed.
    if (!mData->IsBuilt() || inStartFrame >= end || inStartFrame <= -size) return;

    const std::lock_guard lock(mData->mReadLock);
    if (!mData->mFile) {
        SF_INFO info{};
        mData->mPosition = 0;
        mData->mFile = OpenSoundFile(mData->GetPath(), SFM_READ, info);
        if (info.channels != static_cast<int>(GetNumChannels())) mData->mFile.reset(); // another file by now
        if (!mData->mFile) return;
    }
    // A block from -100 with 512 frames reads the frames 0 to 411 and puts them at offset 100.
    SInt64 frame = std::max<SInt64>(inStartFrame, 0);
    const SInt64 last = std::min(inStartFrame + size, end);
    bool isComplete = true;
    while (isComplete && frame < last) {
        const auto count = static_cast<UInt32>(std::min<SInt64>(last - frame, kBlockFrames));
        isComplete = mData->Read(frame, outBuffer, static_cast<UInt32>(frame - inStartFrame), count);
        frame += count;
    }
    // Filling with silence has set the flag, and it would now belie the samples.
    outBuffer.SetNotSilent();
    // What is missing may be there again for the next read, as when a disk comes back.
    if (!isComplete || sNumOpenFiles > kMaxKeptFiles) mData->mFile.reset();
}

// Checking the disk may take mReadLock, so that lock must not be held by the caller.
bool AudioFile::IsValid(bool inCheckDisk) const { return mData->IsBuilt() && (!inCheckDisk || mData->IsOnDisk()); }

Result AudioFile::Build(ZB::IAbortRef inAbort, const Ulvo::ImmutableString& inName)
{
    // A second caller waits here and then finds the file valid, so it is not rendered twice.
    const std::lock_guard lock(mData->mBuildLock);
    if (IsValid(/*inCheckDisk=*/true)) return Ulvo::kResult_Success;
    if (!mData->mRenderer) return mData->GetFailure();
    const Result result = mData->Render(inAbort);
    // Leaves the status alone: a stopped build is not a failure and may be started again.
    if (result == kResult_Aborted) return result;
    mData->mStatus = result;
    if (!Ulvo::ResultSucceeded(result)) return result;
    mData->NoteBuilt(mData->mInfo.mDuration.ToFrame64(mData->mInfo.mFrameRate));
    // Taken only after rendering, so reads wait just for the old file to be closed. The next read
    // opens the new one.
    const std::lock_guard readLock(mData->mReadLock);
    mData->mFile.reset(); // the one that was lost
    return result;
}

Ulvo::UInt64 AudioFile::GetTotal() const { return mData->IsBuilt() ? Ulvo::File::SizeOnDisk(mData->GetPath()) : 0; }
UTF16String AudioFile::GetFilePath() const { return mData->GetPath(); }

// Copies the file and then uses the copy; the one at the old path is left there. Reads continue
// from it while the copying lasts.
Result AudioFile::MoveTo(const UTF16String& inUnused, const UTF16String& inNewPath)
{
    if (!mData->IsBuilt()) return mData->GetFailure();
    Ulvo::ReplacementFile copy(inNewPath);
    if (const Result result = copy.Create(); !Ulvo::ResultSucceeded(result)) return result;
    std::error_code error;
    using Ulvo::PathUtils::ToNativePath;
    std::filesystem::copy_file(ToNativePath(mData->GetPath()), ToNativePath(copy.GetPath()),
                               std::filesystem::copy_options::overwrite_existing, error);
    if (error)
        return error == std::errc::no_such_file_or_directory ? Ulvo::kResult_FileNotFound : Ulvo::kResult_Failure;
    if (const Result result = copy.ReplaceTarget(); !Ulvo::ResultSucceeded(result)) return result;

    // Both at once, so that no read can open the old path after the path has changed. The next
    // read opens the copy.
    const std::scoped_lock locks(mData->mReadLock, mData->mLock);
    mData->mInfo.mFilePath = inNewPath;
    mData->mFile.reset();
    return Ulvo::kResult_Success;
}

void AudioFile::NotifyProjectSave(const Ulvo::ConstString& inContextKey, Ulvo::SInt32 inDeletionTag) {}
Result AudioFile::GetStatus() const { return mData->mStatus; }

void AudioFile::StartConforming()
{
    if (IsValid(/*inCheckDisk=*/true)) return;
    Ulvo::InterfaceRef<ConformingAbort> abort;
    {
        const std::lock_guard lock(mData->mLock); // all that was started since the last stop ends with the next one
        // A stopped flag stays stopped for the requests that hold it, so a later start needs a new
        // one.
        if (!mData->mConforming || mData->mConforming->IsAborted())
            mData->mConforming = Ulvo::MakeObject<ConformingAbort>();
        abort = mData->mConforming;
    }
    // Queueing a file again is no second rendering, since the later Build finds it valid.
    GetPrefetchThread().QueueRequest(Ulvo::MakeObject<QueuedBuild>(IAudioSourceFileRef(this), abort));
}

// Does not wait. A running build notices the flag before its next block, a queued one before its
// first.
void AudioFile::StopConforming()
{
    const std::lock_guard lock(mData->mLock);
    if (mData->mConforming) mData->mConforming->Stop();
}

void AudioFile::FinishConforming() {}
TickTime AudioFile::GetConformedDuration() const { return mData->IsBuilt() ? mData->mInfo.mDuration : TickTime(); }
void AudioFile::PrefetchAudio(const TickTime& inTime, UInt32 inNumFrames) {}
TickTime AudioFile::GetDuration(double inRateFactor) const { return mData->mInfo.mDuration * inRateFactor; }
Ulvo::SInt32 AudioFile::GetSourceKind() const { return 0; }

IAudioSourceFileRef OpenAudioFile(const UTF16String& inFilePath)
{
    const auto file = Ulvo::MakeObject<AudioFile>(inFilePath);
    // A file that failed to open gives a null reference, not an object with an error status.
    return file->IsValid(false) ? IAudioSourceFileRef(file) : IAudioSourceFileRef();
}

IAudioSourceFileRef CreateAudioFile(const AudioFileInfo& inInfo, AudioFileRenderer inRenderer)
{
    return Ulvo::MakeObject<AudioFile>(inInfo, std::move(inRenderer));
}
}
