#pragma once
#include <CV/Core/Types.h>
#include <Sonarium/AudioBuffer.h>

namespace CV {

/// A WAV file of 32-bit floats that is written while it is recorded. A thread of its own does the writing. Whatever
/// happens to the disk, the file is valid once it is closed, which releasing the writer does too.
class IAudioFileWriter : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"7A8D93FC-B644-4135-8DFA-172FBE607EE7"};

    /// Copies the samples, from a buffer with the file's channels. It never waits and allocates nothing. One thread at
    /// a time may call it, or CloseFile.
    /// False: not all were taken, because the disk is too slow or has failed, the file has reached 4 GB, or is closed.
    virtual bool WriteAudioData(SN::AudioBuffer& inBuffer) = 0;

    /// Writes what is left, and answers the size in the file's header, which is that of the file less 8 bytes.
    /// 0: no sample was written, and there is no file.
    virtual UInt32 CloseFile() = 0;

    virtual UTF16String GetFilePath() const = 0;
};

namespace AudioFileFactory {

/// Creates the file, in place of one that is there. With an empty path it gets a new name in the scratch folder for
/// captured audio. If it can't be created, the writer takes no samples.
IAudioFileWriterRef CreateAudioFileWriter(const UTF16String& inFilePath, UInt32 inNumChannels,
                                          const FrameRate& inFrameRate);
}
}
