/*
 * Finds the lowest and highest sample of each channel for every point of a waveform to be drawn. A
 * request turns each point into a range of frames. Short spans are read from the file through an
 * ExtremesReader; long ones use a summary with one point for 256 frames, which is made once and
 * shared by the waveforms of a file. The results go into the caller's buffer, and RequestWaveform
 * then opens the gate, if any, and posts an update to the UI thread.
 */
#include "AudioFileWaveform.h"
#include <UlvoFoundation/Path.h>
#include <UlvoMessaging/Station.h>
#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace SN {
using Ulvo::SInt64;
using Ulvo::UInt32;
namespace {
using Points = std::vector<AudioWaveformPoint>;
constexpr SInt64 kSummaryFrames = 256; // for each point of a summary
// That is 1048576 frames or 4096 points of a summary, about 22 seconds at 48 kHz. Shorter spans
// are read exactly.
constexpr SInt64 kMaxFramesWithoutSummary = 1 << 20;
constexpr AudioWaveformPoint kNothing{32767, -32768}; // gives way to every value

void Add(AudioWaveformPoint& ioPoint, const AudioWaveformPoint& inOther)
{
    ioPoint.mMin = std::min(ioPoint.mMin, inOther.mMin);
    ioPoint.mMax = std::max(ioPoint.mMax, inOther.mMax);
}

AudioWaveformPoint GetExtremes(const float* inSamples, SInt64 inCount)
{
    // Without any usable sample the lowest stays above the highest, which the return below
    // recognizes.
    float lowest = std::numeric_limits<float>::infinity(), highest = -lowest;
    for (SInt64 i = 0; i < inCount; ++i) {
        // The sample has to be the second argument: a comparison with NaN is false, and std::min
        // and std::max then keep the first.
        lowest = std::min(lowest, inSamples[i]);
        highest = std::max(highest, inSamples[i]);
    }
    const auto convert = [](float inSample) {
        // Clamped before the cast, so a sample beyond full scale does not wrap: 1.0 gives 32767
        // and -2.0 gives -32768.
        return static_cast<Ulvo::SInt16>(std::lround(std::clamp(inSample * 32767, -32768.0f, 32767.0f)));
    };
    return lowest <= highest ? AudioWaveformPoint{convert(lowest), convert(highest)} : kNothing; // nothing but NaN
}

// Reads a file block by block while the ranges asked for ascend.
class ExtremesReader {
public:
    ExtremesReader(AudioFile& inFile, SInt64 inNumFrames) : mFile(inFile)
    {
        // No larger than the whole span and at most 16384 frames. At least one, as Add would not
        // advance with an empty block.
        mBlock.Init(inFile.GetNumChannels(),
                    static_cast<UInt32>(std::clamp<SInt64>(inNumFrames, 1, 64 * kSummaryFrames)));
    }
    void Add(SInt64 inStart, SInt64 inEnd, Points& ioChannels)
    {
        const SInt64 size = mBlock.GetBufferSize();
        while (inStart < inEnd) {
            // Neighbouring ranges share a block. With 100 frames each, the range from 16300 takes
            // 84 frames from the block at 0 and the other 16 from a new one at 16384. Ranges that
            // go backwards would read the file again and again.
            if (mIsEmpty || inStart < mStart || inStart >= mStart + size) {
                mFile.ReadAudioData(inStart, mBlock);
                mStart = inStart;
                mIsEmpty = false;
            }
            const SInt64 count = std::min(inEnd, mStart + size) - inStart;
            // There must be no more points here than the file has channels, as GetChannel
            // requires.
            for (UInt32 i = 0; i < ioChannels.size(); ++i)
                SN::Add(ioChannels[i], GetExtremes(mBlock.GetChannel(i) + (inStart - mStart), count));
            inStart += count;
        }
    }

private:
    AudioFile& mFile;
    AudioBuffer mBlock{16, false};
    SInt64 mStart = 0;
    bool mIsEmpty = true;
};

class AudioFileWaveform : public IAudioWaveform,
                          public IAudioWaveformGenerator,
                          public IAsyncAudioSource,
                          public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(AudioFileWaveform, IAudioWaveform, IAudioWaveformGenerator, IAsyncAudioSource,
                     Ulvo::IWeakReferenceCapable)
public:
    AudioFileWaveform(const Ulvo::InterfaceRef<AudioFile>& inFile, const std::shared_ptr<AudioFileSummary>& inSummary)
        : mFile(inFile), mSummary(inSummary)
    {
    }

    void SetSpeed(double inSpeed) override { mSpeed = inSpeed; }
    void SetSingleChannel(Ulvo::SInt32 inChannel) override { mSingleChannel = inChannel; }
    void PrefetchAudio(const TickTime& inTime, UInt32 inNumFrames) override {}
    void CancelRequests() override {}

    IAudioWaveformBufferRef CreateWaveformBuffer(UInt32 inPointCount, bool inOption) override
    {
        const IAudioWaveformBufferRef buffer = AudioWaveformQueue::CreateAudioWaveformBuffer(inPointCount);
        buffer->SetBufferOption(inOption);
        // Sized for the channel choice at this time. It may change before the buffer is filled, so
        // GenerateWaveform goes by the buffer's own number of channels.
        buffer->GetChannelPoints().assign(mSingleChannel < 0 ? mFile->GetNumChannels() : 1, Points(inPointCount));
        return buffer;
    }
    void RequestWaveform(const TickTime& inStart, const TickTime& inEnd, IAudioWaveformBufferRef inBuffer,
                         bool inKeepUnfilled) override
    {
        RequestWaveform(inStart, inEnd, inBuffer, {}, inKeepUnfilled);
    }
    void RequestWaveform(const TickTime& inStart, const TickTime& inEnd, IAudioWaveformBufferRef inBuffer,
                         IAudioWaveformWaitableGateHolderRef inGate, bool inKeepUnfilled) override
    {
        TickTime end;
        GenerateWaveform(inStart, inEnd, inBuffer->GetRequestedPointCount(), inBuffer, false, inGate, end,
                         inKeepUnfilled);
        // Opened whatever the outcome, so that a waiting thread is released even when no points
        // were filled.
        if (inGate) inGate->OpenGate();
        Ulvo::StationUtils::PostMessageToUIThread(inBuffer->GetUpdateStation(),
                                                  AudioWaveformUpdate(inBuffer->GetUpdateID()));
    }
    Ulvo::Result GenerateWaveform(const TickTime& inStart, const TickTime& inEnd, UInt32 inPointCount,
                                  IAudioWaveformBufferRef inBuffer, bool inAtOnce,
                                  IAudioWaveformWaitableGateHolderRef inGate, TickTime& outEnd,
                                  bool inKeepUnfilled) override;

private:
    const Ulvo::InterfaceRef<AudioFile> mFile;
    const std::shared_ptr<AudioFileSummary> mSummary;
    // Atomic, as these may be set while another thread generates. GenerateWaveform reads each
    // once, so one run does not mix two settings.
    std::atomic<double> mSpeed{1.0};
    std::atomic<Ulvo::SInt32> mSingleChannel{-1};
};

Ulvo::Result AudioFileWaveform::GenerateWaveform(const TickTime& inStart, const TickTime& inEnd, UInt32 inPointCount,
                                                 IAudioWaveformBufferRef inBuffer, bool inAtOnce,
                                                 IAudioWaveformWaitableGateHolderRef inGate, TickTime& outEnd,
                                                 bool inKeepUnfilled)
{
    AudioFile& file = *mFile.Get();
    const double speed = mSpeed;
    // At speed 2 a file of 10 seconds ends after 5.
    outEnd = std::min(inEnd, file.GetDuration(1.0) / speed);
    std::vector<Points>& channels = inBuffer->GetChannelPoints();
    if (!file.IsValid(false)) {
        if (inKeepUnfilled && !Ulvo::ResultSucceeded(file.GetStatus())) return Ulvo::kResult_Success;
        for (Points& points : channels) std::ranges::fill(points, AudioWaveformPoint());
        inBuffer->SetFilledPointCount(inPointCount);
        inBuffer->SetFinished(1);
        return Ulvo::kResult_Success;
    }

    const auto getFrame = [&](UInt32 inPoint) {
        // Worked out from the start for each point, so rounding errors do not add up, and in 128
        // bits because ticks times points may exceed 64. A point ends exactly where the next
        // begins.
        const auto offset = static_cast<SInt64>(static_cast<__int128>((inEnd - inStart).GetTicks()) * inPoint /
                                                std::max<UInt32>(inPointCount, 1));
        const TickTime time = inStart + TickTime::TicksToTime(offset);
        const SInt64 ticks = (speed == 1 ? time : time * speed).GetTicks(),
                     step = file.GetFrameRate().GetTicksPerFrame();
        // Rounds down also before the start of the file, where division alone rounds towards zero:
        // with 10 ticks per frame, -5 lies in frame -1.
        return ticks / step - (ticks % step < 0);
    };
    const SInt64 numFrames = getFrame(inPointCount) - getFrame(0);
    const bool needsSummary = numFrames > kMaxFramesWithoutSummary;
    if (needsSummary && !mSummary->IsMade()) {
        // Making the summary reads the whole file. A caller who wants an answer at once gets
        // success, with the filled count left as it was.
        if (inAtOnce) return Ulvo::kResult_Success;
        // May make nothing when the file is not on its disk; the points then come out as default
        // ones.
        mSummary->Make(file);
    }

    const Ulvo::SInt32 singleChannel = mSingleChannel;
    // Not used along with a summary, so its block is kept to one frame.
    ExtremesReader reader(file, needsSummary ? 1 : numFrames);
    Points values;
    for (UInt32 i = 0; i < inPointCount; ++i) {
        // At least one frame, since several points may fall into the same one: when 100 frames are
        // spread over 400 points, four in a row show the same sample.
        const SInt64 start = getFrame(i), end = std::max(getFrame(i + 1), start + 1);
        values.assign(file.GetNumChannels(), kNothing);
        if (needsSummary) mSummary->Add(start, end, values);
        else reader.Add(start, end, values);
        for (std::size_t k = 0; k < channels.size(); ++k) {
            // With a single channel chosen, the first channel of the buffer gets it. The others
            // get an index past the end and so become blank, as does the choice of a channel that
            // the file lacks.
            const std::size_t source = singleChannel < 0 ? k
                                       : k == 0          ? static_cast<std::size_t>(singleChannel)
                                                         : values.size();
            // A range without samples still has its minimum above its maximum, which must not
            // reach the buffer.
            const bool isKnown = source < values.size() && values[source].mMin <= values[source].mMax;
            if (i < channels[k].size()) channels[k][i] = isKnown ? values[source] : AudioWaveformPoint();
        }
    }
    inBuffer->SetFilledPointCount(inPointCount);
    return Ulvo::kResult_Success;
}
}

// Holds the lock while it reads the whole file, so another caller waits and then finds the summary
// made.
void AudioFileSummary::Make(AudioFile& inFile)
{
    const std::lock_guard lock(mLock);
    if (mIsMade || !Ulvo::PathUtils::ExistsOnDisk(inFile.GetFilePath())) return; // its disk may come back
    ExtremesReader reader(inFile, Ulvo::Limits<SInt64>::Max());
    std::vector<Points> channels(inFile.GetNumChannels());
    Points values;
    // The number of frames is asked for each time because a read may discover an earlier end. 1000
    // frames make four points, the last of them for 232 frames.
    for (SInt64 frame = 0; frame < inFile.GetNumFrames(); frame += kSummaryFrames) {
        values.assign(channels.size(), kNothing);
        reader.Add(frame, std::min(frame + kSummaryFrames, inFile.GetNumFrames()), values);
        for (std::size_t i = 0; i < channels.size(); ++i) channels[i].push_back(values[i]);
    }
    mChannels = std::move(channels);
    // Set after the channels are complete, because Add reads them without the lock.
    mIsMade = true;
}

// Widens the range to whole points of the summary: the frames 300 to 699 use the points 1 and 2,
// which cover 256 to 767. Parts outside the file add nothing.
void AudioFileSummary::Add(SInt64 inStart, SInt64 inEnd, Points& ioChannels) const
{
    if (inEnd <= 0) return;
    const SInt64 first = std::max<SInt64>(inStart, 0) / kSummaryFrames;
    // Rounded up: the file may end inside a summary.
    const SInt64 end = std::max((inEnd + kSummaryFrames - 1) / kSummaryFrames, first + 1);
    for (std::size_t i = 0; i < std::min(ioChannels.size(), mChannels.size()); ++i)
        for (SInt64 n = first; n < std::min<SInt64>(end, mChannels[i].size()); ++n)
            SN::Add(ioChannels[i], mChannels[i][n]);
}

IAudioWaveformRef CreateAudioFileWaveform(const Ulvo::InterfaceRef<AudioFile>& inFile,
                                          const std::shared_ptr<AudioFileSummary>& inSummary)
{
    return Ulvo::MakeObject<AudioFileWaveform>(inFile, inSummary);
}
}
