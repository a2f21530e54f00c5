#pragma once
#include <CV/Core/Types.h>

/// What self-tests work on: media of files that need not exist, with streams as if their files had been read.
/// Everything is new and in no project.
namespace CV::TestFactory {
/// Pictures of 320 x 240. inAlphaType is numbered as in documents.
IMediaStreamRef CreateTestVideoStream(const FrameRate& inFrameRate, SInt64 inFrameCount);
IMediaStreamRef CreateTestVideoStream(const FrameRate& inFrameRate, const TickTime& inDuration, UInt32 inAlphaType);
/// Stereo sound.
IMediaStreamRef CreateTestAudioStream(const FrameRate& inSampleRate, SInt64 inSampleCount);
IMediaStreamRef CreateTestAudioStream(const FrameRate& inSampleRate, const TickTime& inDuration);

/// Without streams. The path is also its title.
IMediaRef CreateMediaForPath(const UTF16String& inPath);
/// With one stream and no title.
IMediaRef CreateTestVideoMedia(const UTF16String& inPath, const FrameRate& inFrameRate, SInt64 inFrameCount);
IMediaRef CreateTestAudioMedia(const UTF16String& inPath, const FrameRate& inSampleRate, SInt64 inSampleCount);
/// The video has 300 frames at 29.97, the audio 20 s at 48 kHz.
IMediaRef CreateTestMedia(const UTF16String& inPath, bool inWithVideo, bool inWithAudio);

/// The clip of a new master clip.
IClipRef CreateTestClip(const Guid& inMediaType, const UTF16String& inPath, const TickTime& inDuration,
                        const FrameRate& inFrameRate, IProjectSettingsRef inProjectSettings);

/// Video and audio tracks with unlinked clips end to end. Audio starts at zero, and the video of a track starts where
/// the audio of the track below it ends.
ISequenceRef CreateTestSequence(UInt32 inTrackCount, UInt32 inClipsPerTrack);
}
