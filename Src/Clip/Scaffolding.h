#pragma once
#include <CV/Core/Types.h>
#include <Sonarium/AudioWaveform.h>

// What clips take from areas that are still to come. Each line goes when its area is there, and the two files with the last one.
namespace CV {
SN::IAudioWaveformRef GetSequenceWaveform(
    const ISequenceContentRef& inContent); // of its rendered sound, or of the camera it shows; empty: none
}
