#pragma once
#include <CV/Core/Types.h>
#include <Sonarium/AudioBuffer.h>

namespace CV {
class IAudioFileWriter : public UlvoUnknown { // a WAV file of floats, written while it is recorded
public:
    static constexpr Guid kInterfaceID{"7A8D93FC-B644-4135-8DFA-172FBE607EE7"};
    virtual bool WriteAudioData(
        SN::AudioBuffer& inBuffer) = 0; // from one thread; copies, never waits. False: not all of it was taken
    virtual UInt32 CloseFile() = 0;     // the size in its header; 0: nothing was written, and there is no file
    virtual UTF16String GetFilePath() const = 0;
};
namespace AudioFileFactory {
IAudioFileWriterRef CreateAudioFileWriter(const UTF16String& inFilePath, UInt32 inNumChannels,
                                          const FrameRate& inFrameRate);
// no path: a new file among the captured audio
}
}
