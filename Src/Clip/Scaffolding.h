#pragma once
#include <CV/Core/Types.h>
#include <Sonarium/AudioWaveform.h>
#include <Zephyrbase/TimeTransform.h>

// What clips take from areas that are still to come. Each line goes when its area is there, and the two files with the last one.
namespace CV {
ITimeRemappingRef CreateTimeRemapping(); // without keyframes. Empty: every clip plays straight through
ZB::ITimeTransformRef CreateRemappedTransform(const ZB::ITimeTransformRef& inTimeTransform,
                                              const ITimeRemappingRef& inTimeRemapping); // one after the other
SN::IAudioWaveformRef GetSequenceWaveform(
    const ISequenceContentRef& inContent); // of its rendered sound, or of the camera it shows; empty: none
}
