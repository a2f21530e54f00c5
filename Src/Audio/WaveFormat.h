#pragma once
#include <CV/Core/Types.h>
#include <string>

namespace CV {

/// The format of a WAV file whose samples are 32-bit floats.
struct WaveFormat {
    /// The bytes at the start of a file that the size in its header does not count.
    static constexpr UInt32 kUncountedBytes = 8;

    UInt32 mNumChannels = 0;
    UInt32 mSampleRate = 0;

    /// All that stands before the samples. With an inDataSize of 0 both sizes in it are 0: the file is not finished.
    std::string MakeHeader(UInt32 inDataSize) const;
};
}
