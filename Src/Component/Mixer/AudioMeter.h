#pragma once
#include <CV/Audio/IAudioMeter.h>
#include <CV/Core/ClassIDs.h>
#include <Component/AudioComponentImpl.h>
#include <Sonarium/AudioBuffer.h>
#include <Sonarium/AudioGenerator.h>
#include <atomic>
#include <mutex>
#include <vector>

namespace CV {
/// Takes the peaks of short windows from the renderer's buffers. They wait in a ring until their sound is heard, and
/// are then shown.
///
/// A display reads only what is shown, which is atomic, so the renderer never waits for it. A lock guards the rest
/// against the rare calls that set the meter up or reset it. Only a change of the number of channels, which is part of
/// building a track, must not meet a display.
class AudioMeter final : public IAudioMeter,
                         public IAudioProcessor,
                         public SN::IAudioMeterSetter,
                         public ISerializeable,
                         public AudioComponentImpl {
    ULVO_OBJECT(AudioMeter, IAudioMeter, IAudioProcessor, SN::IAudioMeterSetter, ISerializeable, AudioComponentImpl)
public:
    AudioMeter() : AudioComponentImpl(kAudioComponentType_Meter) {}
    /// Takes the channels and the times, but no levels. The copy is not enabled.
    void CopyInit(const AudioMeter& inSource);
    IComponentRef Clone() const override;
    void SetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout) override;
    void SetFrameRate(const FrameRate& inRate) override;

    ZB::AudioChannelType GetChannelType() const override { return AudioComponentImpl::GetChannelType(); }
    UInt32 GetNumChannels() const override { return static_cast<UInt32>(GetChannelCount()); }
    ZB::AudioChannelLayout GetChannelLayout() const override { return AudioComponentImpl::GetChannelLayout(); }
    void SetShortTime(const TickTime& inShortTime) override;
    TickTime GetShortTime() const override;
    void SetLongTime(const TickTime& inLongTime) override;
    TickTime GetLongTime() const override;
    float GetShortAmplitude(UInt32 inChannel) const override { return GetShown(inChannel).mShort; }
    float GetLongAmplitude(UInt32 inChannel) const override { return GetShown(inChannel).mLong; }
    float GetMaximumAmplitude(UInt32 inChannel) const override { return GetShown(inChannel).mMaximum; }
    float GetShortdB(UInt32 inChannel) const override;
    float GetLongdB(UInt32 inChannel) const override;
    float GetMaximumdB(UInt32 inChannel) const override;
    void Reset() override;
    void SetEnabled(bool inEnabled) override { mIsEnabled = inEnabled; }

    SInt32 GetDelay() const override { return 0; }
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor) override;
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override {}

    void SetDelay(const TickTime& inDelay) override;
    /// Allocates nothing.
    void ProcessAudioData(SN::AudioBuffer& inoutBuf) override;
    void ResetMeter() override { Reset(); }

    static constexpr StoredClass kStored{"AudioMeter", kAudioMeterClassID, 2};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    template <class Level> struct Peaks {
        Level mShort{};
        Level mLong{};
        Level mMaximum{};
    };
    struct Channel {
        Peaks<float> mRunning;     // the short one is that of the window that is being filled
        UInt32 mHoldRemaining = 0; // samples until the long peak falls
    };

    const Peaks<std::atomic<float>>& GetShown(UInt32 inChannel) const;
    void CompleteAfterReading(UInt32 inChannelCount);
    // The caller of these holds the lock, or has the meter to itself.
    void Resize(std::size_t inChannelCount, std::size_t inWindowCount);
    void ClearLevels();
    void UpdateSampleCounts();
    void Measure(Channel& ioChannel, float inPeak, UInt32 inSampleCount);
    void CompleteWindow();

    mutable std::mutex mLock;
    TickTime mShortTime{0.01};
    TickTime mLongTime{3.0};
    TickTime mDisplayDelay;
    UInt32 mNumSamplesShort = 0;
    UInt32 mNumSamplesLong = 0;
    UInt32 mWindowRemaining = 0; // samples
    std::vector<Channel> mChannels;
    std::vector<Peaks<float>> mHistory; // a ring of complete windows, each with an entry for every channel
    std::size_t mWindowCount = 1;
    std::size_t mOldestWindow = 0;
    std::vector<Peaks<std::atomic<float>>> mShown;
    std::atomic<bool> mIsEnabled{false};
};
}
