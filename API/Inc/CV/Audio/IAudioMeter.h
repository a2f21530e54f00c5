#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Exception.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
class IAudioMeter
    : public UlvoUnknown { // levels for a display, late by the renderer's output delay. Getters: any thread
public:
    static constexpr Guid kInterfaceID{"A04EAD5B-A2C4-47BF-90CF-245FBD11E83D"};
    virtual ZB::AudioChannelType GetChannelType() const = 0;
    virtual UInt32 GetNumChannels() const = 0;
    virtual ZB::AudioChannelLayout GetChannelLayout() const = 0;
    virtual void
    SetShortTime(const TickTime& inShortTime) = 0; // the window of a level; over 0.1 ms. Both throw eIllegalTimeValue
    virtual TickTime GetShortTime() const = 0;
    virtual void SetLongTime(const TickTime& inLongTime) = 0; // how long a peak is held; over 100 ms
    virtual TickTime GetLongTime() const = 0;
    virtual float
    GetShortAmplitude(UInt32 inChannel) const = 0; // 1.0 is full scale; in dB 0, and silence minus infinity
    virtual float GetShortdB(UInt32 inChannel) const = 0;
    virtual float GetLongAmplitude(UInt32 inChannel) const = 0;
    virtual float GetLongdB(UInt32 inChannel) const = 0;
    virtual float GetMaximumAmplitude(UInt32 inChannel) const = 0; // since the last reset
    virtual float GetMaximumdB(UInt32 inChannel) const = 0;
    virtual void Reset() = 0;
    virtual void SetEnabled(bool inEnabled) = 0; // off at first
};
struct eIllegalTimeValue : Ulvo::Exception {
    eIllegalTimeValue() : Exception("The specified time value is illegal.") {}
};
}
