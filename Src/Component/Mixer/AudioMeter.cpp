/*
 * Measures the peaks of each channel in short windows of sound and shows them late by the display
 * delay. ProcessAudioData cuts buffers at window borders, Measure updates the running peaks, and
 * CompleteWindow puts them into a ring of past windows and publishes the oldest. The published
 * values are atomics that GetShown reads without the lock, while the mutex guards processing
 * against changes of the settings. A change of the channels or the delay clears all levels.
 */
#include "AudioMeter.h"
#include <Component/Mixer/PanControls.h>
#include <Core/CreatableClass.h>
#include <Utils/ExpectVersion.h>
#include <Utils/MakeCopy.h>
#include <algorithm>
#include <array>
#include <cmath>

namespace CV {

CV_CREATABLE_CLASS(AudioMeter)

// Four maxima side by side are what the compiler can keep in one register; a single one it must take in order.
static float GetPeak(const float* inSamples, UInt32 inCount)
{
    constexpr UInt32 kLanes = 4;
    // Starting at zero makes an empty range answer 0.
    std::array<float, kLanes> peaks{};
    UInt32 sample = 0;
    // Of 10 samples, two rounds take eight, and the loop below puts the last two into lane 0.
    for (; inCount - sample >= kLanes; sample += kLanes, inSamples += kLanes)
        for (UInt32 lane = 0; lane < kLanes; ++lane) peaks[lane] = std::max(peaks[lane], std::fabs(inSamples[lane]));
    for (; sample < inCount; ++sample, ++inSamples) peaks[0] = std::max(peaks[0], std::fabs(*inSamples));
    return std::ranges::max(peaks);
}

void AudioMeter::CopyInit(const AudioMeter& inSource)
{
    AudioComponentImpl::CopyInit(inSource);
    mShortTime = inSource.GetShortTime();
    mLongTime = inSource.GetLongTime();
    UpdateSampleCounts();
    // Only the settings are taken over. Resize also clears, so the copy starts with no levels.
    Resize(inSource.mShown.size(), mWindowCount);
}

IComponentRef AudioMeter::Clone() const { return MakeCopy(*this); }

void AudioMeter::SetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout)
{
    const std::lock_guard lock(mLock);
    AudioComponentImpl::SetChannelLayout(inChannelLayout);
    Resize(inChannelLayout.size(), mWindowCount);
}

void AudioMeter::SetFrameRate(const FrameRate& inRate)
{
    const std::lock_guard lock(mLock);
    AudioComponentImpl::SetFrameRate(inRate);
    UpdateSampleCounts();
}

void AudioMeter::SetShortTime(const TickTime& inShortTime)
{
    constexpr TickTime kTooShort(0.0001);
    const std::lock_guard lock(mLock);
    // Checked under the lock because it compares with mLongTime, and before the assignment, so a
    // refused time changes nothing.
    if (inShortTime <= kTooShort || inShortTime >= mLongTime) throw eIllegalTimeValue();
    mShortTime = inShortTime;
    UpdateSampleCounts();
}

void AudioMeter::SetLongTime(const TickTime& inLongTime)
{
    constexpr TickTime kTooShort(0.1);
    const std::lock_guard lock(mLock);
    if (inLongTime <= kTooShort || inLongTime < mShortTime) throw eIllegalTimeValue();
    mLongTime = inLongTime;
    UpdateSampleCounts();
}

TickTime AudioMeter::GetShortTime() const
{
    const std::lock_guard lock(mLock);
    return mShortTime;
}

TickTime AudioMeter::GetLongTime() const
{
    const std::lock_guard lock(mLock);
    return mLongTime;
}

void AudioMeter::UpdateSampleCounts()
{
    // Clearing bits 0, 1 and 3 takes 8 and 1 from 441. The result is a multiple of four, as
    // GetPeak's lanes like it, but a count from 8 to 11 becomes 0, as does one below 4.
    constexpr UInt32 kWindowMask = ~UInt32(0b1011); // 441 samples become 432, 484 stay
    const auto toSamples = [&](const TickTime& inTime) {
        // A negative frame count must become 0 before the cast, which would turn it into a huge
        // number.
        return static_cast<UInt32>(std::max(inTime.ToFrame32(GetFrameRate()), 0));
    };
    mNumSamplesShort = toSamples(mShortTime) & kWindowMask;
    // Includes the display delay, so a change of the delay has to come through here too.
    mNumSamplesLong = toSamples(mLongTime + mDisplayDelay);
    // A window under way goes on unless more is left of it than a whole new one. When windows
    // shrink from 432 to 216 samples, 300 left become 216, but 100 left stay 100.
    if (mWindowRemaining == 0 || mWindowRemaining > mNumSamplesShort) mWindowRemaining = mNumSamplesShort;
    for (Channel& channel : mChannels) channel.mHoldRemaining = std::min(channel.mHoldRemaining, mNumSamplesLong);
}

void AudioMeter::Resize(std::size_t inChannelCount, std::size_t inWindowCount)
{
    // Whatever can run out of memory comes before the first change, so a failure leaves the meter
    // with sizes that fit each other.
    mChannels.reserve(inChannelCount);
    mHistory.reserve(inChannelCount * inWindowCount);
    // Atomics can't be moved, so the list is made anew instead of resized.
    if (mShown.size() != inChannelCount) mShown = decltype(mShown)(inChannelCount);
    mChannels.resize(inChannelCount);
    mHistory.resize(inChannelCount * inWindowCount);
    mWindowCount = inWindowCount;
    ClearLevels();
}

void AudioMeter::ClearLevels()
{
    // Each hold starts at its full length, so UpdateSampleCounts must have run before.
    std::ranges::fill(mChannels, Channel{{}, mNumSamplesLong});
    std::ranges::fill(mHistory, Peaks<float>());
    for (auto& shown : mShown) shown.mShort = shown.mLong = shown.mMaximum = 0;
    mOldestWindow = 0;
    mWindowRemaining = mNumSamplesShort;
}

void AudioMeter::Reset()
{
    const std::lock_guard lock(mLock);
    ClearLevels();
}

void AudioMeter::SetDelay(const TickTime& inDelay)
{
    constexpr SInt64 kMaxWindows = 1 << 16; // far more than any device delays its sound
    const std::lock_guard lock(mLock);
    mDisplayDelay = std::max(inDelay, kTime_Zero);
    // Must come before Resize, which fills the holds and the window from these counts.
    UpdateSampleCounts();
    // Rounds up to whole windows. With a short time of 10 ticks, a delay of 25 gives 24 / 10 + 1 =
    // 3 windows, and one of 20 gives 2. No delay gives one window, which is shown as soon as it is
    // complete.
    const SInt64 windows = (mDisplayDelay.GetTicks() - 1) / mShortTime.GetTicks() + 1;
    Resize(mChannels.size(), static_cast<std::size_t>(std::clamp<SInt64>(windows, 1, kMaxWindows)));
}

void AudioMeter::ProcessAudioData(SN::AudioBuffer& inoutBuf)
{
    if (!mIsEnabled) return;
    const std::lock_guard lock(mLock);
    QELCORE_ASSERT(mNumSamplesShort > 0, "The meter's window holds no samples, so its buffers are skipped.");
    // With windows of no samples, the loop below would never advance.
    if (mNumSamplesShort == 0) return;
    QELCORE_ASSERT(inoutBuf.IsSilent() || mChannels.size() <= inoutBuf.GetNumChannels(),
                   "A buffer has fewer channels than its meter.");

    // A silent buffer counts as having no channels. Its time still passes with peaks of 0, so
    // holds run out and levels fall.
    const UInt32 soundingCount = inoutBuf.IsSilent() ? 0 : inoutBuf.GetNumChannels();
    for (UInt32 offset = 0; offset < inoutBuf.GetBufferSize();) {
        // Stops at the end of the buffer or of the window. With 432 samples left in the window, a
        // buffer of 1000 is taken as 432, 432 and 136, and 296 remain for the next buffer.
        const UInt32 count = std::min(inoutBuf.GetBufferSize() - offset, mWindowRemaining);
        for (UInt32 channel = 0; channel < mChannels.size(); ++channel) {
            const float peak = channel < soundingCount ? GetPeak(inoutBuf.GetChannel(channel) + offset, count) : 0;
            Measure(mChannels[channel], peak, count);
        }
        offset += count;
        mWindowRemaining -= count;
        if (mWindowRemaining == 0) CompleteWindow();
    }
}

// The long peak follows every rise at once, and falls when nothing has reached it for the long time.
void AudioMeter::Measure(Channel& ioChannel, float inPeak, UInt32 inSampleCount)
{
    Peaks<float>& peaks = ioChannel.mRunning;
    peaks.mShort = std::max(peaks.mShort, inPeak);
    // Compared before subtracting, since the unsigned count would wrap. A hold of 1000 falls by
    // pieces of 432 to 568 and 136. The third piece then drops the long peak, which takes the
    // current short peak just below.
    if (ioChannel.mHoldRemaining < inSampleCount) peaks.mLong = 0;
    else ioChannel.mHoldRemaining -= inSampleCount;
    // An equal peak renews the hold too, so a steady tone keeps its long peak.
    if (peaks.mShort >= peaks.mLong) {
        peaks.mLong = peaks.mShort;
        ioChannel.mHoldRemaining = mNumSamplesLong;
    }
    peaks.mMaximum = std::max(peaks.mMaximum, peaks.mLong);
}

// The window takes the place of the oldest one, and the one that is the oldest then is shown.
void AudioMeter::CompleteWindow()
{
    const std::size_t channelCount = mChannels.size();
    // Of three windows with slot 0 the oldest, the new one goes into slot 0 and slot 1 is shown,
    // which was heard two windows before. With a single window both are slot 0.
    const std::size_t newest = std::exchange(mOldestWindow, (mOldestWindow + 1) % mWindowCount);
    for (std::size_t channel = 0; channel < channelCount; ++channel) {
        mHistory[newest * channelCount + channel] = mChannels[channel].mRunning;
        // Only the short peak starts anew with each window. The long peak and the maximum run on.
        mChannels[channel].mRunning.mShort = 0;
        const Peaks<float>& heard = mHistory[mOldestWindow * channelCount + channel];
        // Relaxed order is enough because each value is read by itself. A reader may see values of
        // two different windows side by side.
        mShown[channel].mShort.store(heard.mShort, std::memory_order_relaxed);
        mShown[channel].mLong.store(heard.mLong, std::memory_order_relaxed);
        mShown[channel].mMaximum.store(heard.mMaximum, std::memory_order_relaxed);
    }
    mWindowRemaining = mNumSamplesShort;
}

const AudioMeter::Peaks<std::atomic<float>>& AudioMeter::GetShown(UInt32 inChannel) const
{
    // Serves for a channel that the meter lacks, so a caller gets zeros and not an invalid
    // reference.
    static constinit const Peaks<std::atomic<float>> sSilence;
    QELCORE_ASSERT(inChannel < mShown.size(), "The meter has no such channel.");
    return inChannel < mShown.size() ? mShown[inChannel] : sSilence;
}

float AudioMeter::GetShortdB(UInt32 inChannel) const { return AmplitudeToDecibels(GetShortAmplitude(inChannel)); }
float AudioMeter::GetLongdB(UInt32 inChannel) const { return AmplitudeToDecibels(GetLongAmplitude(inChannel)); }
float AudioMeter::GetMaximumdB(UInt32 inChannel) const { return AmplitudeToDecibels(GetMaximumAmplitude(inChannel)); }

Result AudioMeter::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor)
{
    return SN::SonariumFactory::CreateAudioMeterRenderer(inContext, GetFrameRate(), this, outProcessor);
}

void AudioMeter::Serialize(StoredPart& ioPart)
{
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    AudioComponentImpl::Serialize(ioPart);
    // Only the number of channels is stored, never the levels. When reading, the value is replaced
    // by the stored one.
    auto channelCount = static_cast<UInt32>(mShown.size());
    ioPart.Value("NumChannels", channelCount);
    if (ioPart.IsReading()) CompleteAfterReading(channelCount);
}

void AudioMeter::CompleteAfterReading(UInt32 inChannelCount)
{
    // The counts depend on the frame rate just read, and Resize below fills the channels from
    // them.
    UpdateSampleCounts();
    if (inChannelCount != 0 && GetChannelType() == ZB::kAudioChannelType_None) {
        QELCORE_ASSERT(false, "Audio meters have no channel type, this is corrupt but we will fix it.");
        // A stored count of 6 finds the 5.1 type, while 3 fits none and leaves the meter without a
        // type.
        for (const auto type : {ZB::kAudioChannelType_Mono, ZB::kAudioChannelType_Stereo, ZB::kAudioChannelType_51,
                                ZB::kAudioChannelType_16Channel})
            if (ZB::GetAudioChannelCount(type) == inChannelCount) SetChannelType(type);
    }
    constexpr UInt32 kMaxUnlistedChannels = 16; // the number alone must not size anything
    // The channel type decides if there is one. Otherwise the stored number does, up to the limit:
    // 3 stays 3, and 1000 becomes 16.
    Resize(GetNumChannels() != 0 ? GetNumChannels() : std::min(inChannelCount, kMaxUnlistedChannels), mWindowCount);
}

}
