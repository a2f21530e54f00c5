/*
 * Renders the sound of the nodes on demand, for a start time and a buffer whose size sets the
 * number of frames. The sound is pulled from below: a clip asks the generators in its record, a
 * content asks the one it shows, and a stream reads its audio source. Times become frame numbers
 * by division that rounds down, and places between frames are interpolated by ReadBetweenFrames.
 * StartRendering goes down to the generators in the same way. A meter is only handed the buffers
 * that pass by.
 */
#include "RenderedNodes.h"
#include <algorithm>
#include <cmath>

namespace SN {
using Ulvo::SInt64;
using Ulvo::UInt32;
namespace {
constexpr UInt32 kMaxChannels = 1024; // no source has more

// Plain division rounds toward zero, which would shift times before zero by a frame. Here -7 / 4
// gives -2, and -8 / 4 is still -2. The step must be positive.
SInt64 FloorDivide(SInt64 inTicks, SInt64 inStep) { return inTicks / inStep - (inTicks % inStep < 0); }

const ResamplerKernel& GetPlainKernel()
{
    static const ResamplerKernel sKernel(1);
    return sKernel;
}

// Sample i of the buffer becomes the sound at (inFirst + i) * inStep + inShift frames of a source. inRead gives its
// frames from one on.
template <class Read>
void ReadBetweenFrames(const ResamplerKernel& inKernel, SInt64 inFirst, double inStep, double inShift,
                       AudioBuffer& outBuffer, const Read& inRead)
{
    outBuffer.FillWithSilence();
    // Each place is computed from its index and not by adding up steps, so rounding errors do not
    // grow along the buffer.
    const auto getPlace = [&](UInt32 inIndex) { return double(inFirst + inIndex) * inStep + inShift; };
    const auto getFrame = [&](UInt32 inIndex) { return static_cast<SInt64>(std::floor(getPlace(inIndex))); };
    const UInt32 size = outBuffer.GetBufferSize();
    constexpr double kEndOfTime = 1e15;
    // Keeps the places within what SInt64 holds and where a double still has fractions of a frame.
    // Written as a negation so that NaN, too, leaves the buffer silent.
    if (!(std::abs(getPlace(0)) < kEndOfTime && std::abs(getPlace(size)) < kEndOfTime)) return;

    const auto halfLength = static_cast<SInt64>(inKernel.GetHalfLength());
    // How much of the buffer is filled at a time: large steps take many input frames.
    const auto part = static_cast<UInt32>(std::max(8192 / std::max(inStep, 1.0), 1.0));
    AudioBuffer frames(16, false);
    // With a step of 4 each round fills 2048 samples from about 8192 input frames. With a step
    // above 8192 it still fills one, so the loop advances.
    for (UInt32 done = 0; done < size; done += part) {
        const UInt32 end = std::min(size, done + part);
        // The kernel needs halfLength frames up to and including the one at or before a place, and
        // as many after it. With a half length of 8 and places from 10.5 to 20.5, this reads
        // frames 3 to 28, which is 26. The first can be negative near the start of a source.
        const SInt64 first = getFrame(done) - halfLength + 1;
        frames.Init(outBuffer.GetNumChannels(), static_cast<UInt32>(getFrame(end - 1) + halfLength - first + 1));
        inRead(first, frames);
        // The samples of this part are already zero, and the buffer stays marked silent unless
        // another part has sound.
        if (frames.IsSilent()) continue;
        for (UInt32 i = done; i < end; ++i) {
            const SInt64 frame = getFrame(i);
            for (UInt32 k = 0; k < frames.GetNumChannels(); ++k)
                outBuffer.GetChannel(k)[i] = inKernel.GetSample(frames.GetChannel(k) + (frame - halfLength + 1 - first),
                                                                getPlace(i) - double(frame));
        }
        outBuffer.SetNotSilent();
    }
}

// The part of a source that a content shows: from inStart on, and nothing from inEnd on
void GetContentData(const IAudioGeneratorRef& inGenerator, bool inHasBoundaries, const TickTime& inStart,
                    const TickTime& inEnd, FrameRate inFrameRate, const TickTime& inTime, AudioBuffer& outBuffer)
{
    // What is left of the content at inTime, in ticks. Without boundaries it is unlimited, and the
    // content's time is the generator's own.
    const SInt64 left = inHasBoundaries ? (inEnd - inStart - inTime).GetTicks() : Ulvo::Limits<SInt64>::Max(),
                 step = inFrameRate.GetTicksPerFrame();
    if (!inGenerator || left <= 0) {
        outBuffer.FillWithSilence();
        return;
    }
    inGenerator->GetAudioData(inHasBoundaries ? inTime + inStart : inTime, outBuffer, 0);
    if (!inHasBoundaries || step <= 0) return;
    // Negating before and after rounds the division up: 10 ticks left at 4 ticks per frame keep 3
    // frames, those at 0, 4 and 8. Later frames were read from the source but lie beyond the
    // content's end, so they are cleared.
    const auto end = static_cast<UInt32>(std::min<SInt64>(-FloorDivide(-left, step), outBuffer.GetBufferSize()));
    for (UInt32 i = 0; i < outBuffer.GetNumChannels(); ++i)
        std::fill(outBuffer.GetChannel(i) + end, outBuffer.GetChannel(i) + outBuffer.GetBufferSize(), 0.0f);
}

// A content or multicam content has a frame rate of its own; for other generators the clip's rate
// is used.
FrameRate GetContentFrameRate(const IAudioGeneratorRef& inContent, FrameRate inDefault)
{
    if (const auto* const content = GetNode<AudioContentNode>(inContent)) return content->mFrameRate;
    if (const auto* const multicam = GetNode<AudioContentMulticamNode>(inContent)) return multicam->mFrameRate;
    return inDefault;
}
}

void StreamGenerator::GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, UInt32 inFlags)
{
    const IAudioSourceRef& source = mRecord.mSource;
    const Ulvo::SInt32 channel = mRecord.mChannelIndex;
    const SInt64 ticks = (inTime - mOffset).GetTicks(), step = source->GetFrameRate().GetTicksPerFrame();
    // Checked before reading, as a zero step cannot be divided by and a channel the source lacks
    // cannot be copied.
    if (step <= 0 || outBuffer.GetNumChannels() == 0 ||
        (channel >= 0 && static_cast<UInt32>(channel) >= source->GetNumChannels())) {
        outBuffer.FillWithSilence();
        return;
    }
    const auto read = [&](SInt64 inFrame, AudioBuffer& outFrames) {
        if (channel < 0) {
            source->ReadAudioData(inFrame, outFrames);
            return;
        }
        // Channels are read from the first one on, so channel 2 takes a buffer of 3. It is then
        // copied to the first output channel, and the others stay silent.
        AudioBuffer channels(16, false);
        channels.Init(static_cast<UInt32>(channel) + 1, outFrames.GetBufferSize());
        source->ReadAudioData(inFrame, channels);
        outFrames.FillWithSilence();
        if (channels.IsSilent()) return;
        std::copy_n(channels.GetChannel(static_cast<UInt32>(channel)), outFrames.GetBufferSize(),
                    outFrames.GetChannel(0));
        outFrames.SetNotSilent();
    };
    // At 4 ticks per frame, tick 10 gives frame 2 and a rest of 2, a shift of half a frame. Tick
    // -1 gives frame -1 and a rest of 3, so the shift is never negative.
    const SInt64 first = FloorDivide(ticks, step), rest = ticks - first * step;
    // On a whole frame the samples are passed on unfiltered.
    if (rest == 0) read(first, outBuffer);
    else ReadBetweenFrames(GetPlainKernel(), first, 1, double(rest) / double(step), outBuffer, read);
}

void ContentGenerator::StartRendering()
{
    if (mRecord.mGenerator) mRecord.mGenerator->StartRendering();
}

void ContentGenerator::GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, UInt32 inFlags)
{
    GetContentData(mRecord.mGenerator, mRecord.mHasBoundaries, mRecord.mStart, mRecord.mEnd, mRecord.mFrameRate, inTime,
                   outBuffer);
}

void MulticamGenerator::StartRendering()
{
    // All are started, not just the selected one, since the selection can change while rendering.
    for (const IAudioGeneratorRef& generator : mRecord.mGenerators)
        if (generator) generator->StartRendering();
}

void MulticamGenerator::GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, UInt32 inFlags)
{
    // Loaded once per call, so a switch takes effect between buffers and not within one. Without a
    // selection the index is one past the end, and a negative one becomes huge in the cast; both
    // give silence.
    const std::size_t index = mRecord.mSelectedTrackIndex
                                  ? static_cast<std::size_t>(mRecord.mSelectedTrackIndex->load())
                                  : mRecord.mGenerators.size();
    const IAudioGeneratorRef generator =
        index < mRecord.mGenerators.size() ? mRecord.mGenerators[index] : IAudioGeneratorRef();
    GetContentData(generator, mRecord.mHasBoundaries, mRecord.mStart, mRecord.mEnd, mRecord.mFrameRate, inTime,
                   outBuffer);
}

void ClipGenerator::StartRendering()
{
    for (const auto& [generator, channels] : mRecord.mGenerators)
        if (generator) generator->StartRendering();
}

void ClipGenerator::GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, UInt32 inFlags)
{
    outBuffer.FillWithSilence();
    const SInt64 step = mRecord.mFrameRate.GetTicksPerFrame();
    const double factor = mRecord.mRateFactor;
    // This form also turns away a factor that is NaN.
    if (step <= 0 || !(factor > 0)) return;
    // Adding half a step rounds to the nearest frame: at 4 ticks per frame, tick 7 becomes frame
    // 2. The number counts frames before the rate factor is applied, so at a factor of 2, frame 10
    // reads frame 20 of the content.
    const SInt64 first = FloorDivide((mRecord.mStart + inTime + TickTime::TicksToTime(step / 2)).GetTicks(), step);
    // Made at the first call that needs it and kept, which is right because the factor in the
    // record is constant. Factors below 1 use the plain kernel.
    if (factor > 1 && !mKernel) mKernel.emplace(factor);

    for (const auto& [generator, channels] : mRecord.mGenerators) {
        UInt32 numChannels = 0;
        // Finds how many channels to ask the generator for: if the highest one used is 5, it is 6.
        // The limit bounds the size of the buffer and keeps channel + 1 from wrapping to 0.
        for (const auto& [clipChannel, channel] : channels)
            if (clipChannel < outBuffer.GetNumChannels() && channel < kMaxChannels)
                numChannels = std::max(numChannels, channel + 1);
        if (!generator || numChannels == 0) continue;

        // The frames read are counted in the content, so they must be turned into times at its
        // rate and not at the clip's.
        const FrameRate frameRate = GetContentFrameRate(generator, mRecord.mFrameRate);
        const auto read = [&source = generator, frameRate](SInt64 inFrame, AudioBuffer& outFrames) {
            source->GetAudioData(TickTime(inFrame, frameRate), outFrames, 0);
        };
        AudioBuffer frames(16, false);
        frames.Init(numChannels, outBuffer.GetBufferSize());
        if (factor == 1) read(first, frames);
        else ReadBetweenFrames(mKernel ? *mKernel : GetPlainKernel(), first, factor, 0, frames, read);
        if (frames.IsSilent()) continue;
        for (const auto& [clipChannel, channel] : channels) {
            // Skips the pairs that were left out of the count above, for which there may be no
            // samples.
            if (clipChannel >= outBuffer.GetNumChannels() || channel >= numChannels) continue;
            const float* const samples = frames.GetChannel(channel);
            // Samples are written and not added, so if a clip channel is fed twice, the later one
            // stays.
            std::transform(samples, samples + frames.GetBufferSize(), outBuffer.GetChannel(clipChannel),
                           [&](float inSample) { return inSample * mRecord.mGain; });
        }
        outBuffer.SetNotSilent();
    }
}

void MeterProcessor::StartRendering()
{
    if (!mRecord.mMeter) return;
    // The delay is set at the first start; each later start clears what the meter has gathered.
    if (mHasStarted) mRecord.mMeter->ResetMeter();
    else mRecord.mMeter->SetDelay(mOutputDelay);
    mHasStarted = true;
}

void MeterProcessor::ProcessAudioData(const TickTime& inTime, AudioBuffer& ioBuffer)
{
    if (mRecord.mMeter) mRecord.mMeter->ProcessAudioData(ioBuffer);
}
}
