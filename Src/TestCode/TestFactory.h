#pragma once
#include <CV/Core/Types.h>

// What self-tests work on: media of files that need not exist, with streams as if their files had been read. Everything is new and in no project.
namespace CV::TestFactory {
IMediaStreamRef CreateTestVideoStream(const FrameRate& inFrameRate, SInt64 inFrameCount);   // 320 x 240
IMediaStreamRef CreateTestAudioStream(const FrameRate& inSampleRate, SInt64 inSampleCount); // stereo
IMediaRef CreateMediaForPath(const UTF16String& inPath); // without streams; the path is also its title
IMediaRef CreateTestVideoMedia(const UTF16String& inPath, const FrameRate& inFrameRate,
                               SInt64 inFrameCount); // no title, both
IMediaRef CreateTestAudioMedia(const UTF16String& inPath, const FrameRate& inSampleRate, SInt64 inSampleCount);
IMediaRef CreateTestMedia(const UTF16String& inPath, bool inWithVideo,
                          bool inWithAudio); // 300 frames at 29.97, 20 s at 48 kHz
IClipRef CreateTestClip(const Guid& inMediaType, const UTF16String& inPath, const TickTime& inDuration,
                        const FrameRate& inFrameRate,
                        IProjectSettingsRef inProjectSettings); // of a new master clip
}
