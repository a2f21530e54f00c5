#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Exception.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
/// The levels of a track, for a display. They lag behind the renderer by its output delay, so that they match what is
/// heard. Levels may be read on any thread and never hold up the renderer. An amplitude of 1 is full scale, 0 dB;
/// silence is minus infinity dB. A channel that the meter doesn't have is reported, and silent.
class IAudioMeter : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"A04EAD5B-A2C4-47BF-90CF-245FBD11E83D"};

    virtual ZB::AudioChannelType GetChannelType() const = 0;
    virtual UInt32 GetNumChannels() const = 0;
    virtual ZB::AudioChannelLayout GetChannelLayout() const = 0;

    /// The window over which one level is taken, 10 ms at first. Throws eIllegalTimeValue unless it is above 0.1 ms
    /// and below the long time.
    virtual void SetShortTime(const TickTime& inShortTime) = 0;
    virtual TickTime GetShortTime() const = 0;
    /// How long a peak is held, 3 s at first. Throws eIllegalTimeValue unless it is above 100 ms and not below the
    /// short time.
    virtual void SetLongTime(const TickTime& inLongTime) = 0;
    virtual TickTime GetLongTime() const = 0;

    /// The peak of the latest window.
    virtual float GetShortAmplitude(UInt32 inChannel) const = 0;
    virtual float GetShortdB(UInt32 inChannel) const = 0;
    /// The peak that is being held.
    virtual float GetLongAmplitude(UInt32 inChannel) const = 0;
    virtual float GetLongdB(UInt32 inChannel) const = 0;
    /// The highest peak since the last reset.
    virtual float GetMaximumAmplitude(UInt32 inChannel) const = 0;
    virtual float GetMaximumdB(UInt32 inChannel) const = 0;

    /// Forgets the peaks.
    virtual void Reset() = 0;
    /// A meter measures nothing until it is enabled.
    virtual void SetEnabled(bool inEnabled) = 0;
};

/// Thrown for a short or a long time that a meter can't use.
struct eIllegalTimeValue : Ulvo::Exception {
    eIllegalTimeValue() : Exception("The specified time value is illegal.") {}
};
}
