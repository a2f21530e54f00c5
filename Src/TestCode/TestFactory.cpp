#include "TestFactory.h"
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Project/Settings.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/VideoStream.h>
#include <UlvoUnitTesting/Test.h>

namespace CV::TestFactory {

IMediaStreamRef CreateTestVideoStream(const FrameRate& inFrameRate, SInt64 inFrameCount)
{
    VideoStreamInfo info;
    info.mFrameRate = inFrameRate;
    info.mDuration = TickTime(inFrameCount, inFrameRate);
    info.mCodecType = 0x52415720; // "RAW "
    info.mFrameRect = {0, 0, 320, 240};
    const auto stream = VideoStream::Create();
    stream->SetStreamInfo(info);
    return IMediaStreamRef(stream);
}

IMediaStreamRef CreateTestAudioStream(const FrameRate& inSampleRate, SInt64 inSampleCount)
{
    AudioStreamInfo info;
    info.mFrameRate = inSampleRate;
    info.mDuration = TickTime(inSampleCount, inSampleRate);
    info.mChannelType = ZB::kAudioChannelType_Stereo;
    info.mSampleType = 3;
    const auto stream = AudioStream::Create();
    stream->SetStreamInfo(info, -1);
    return IMediaStreamRef(stream);
}

static MediaRef CreateMedia(const UTF16String& inPath, const UTF16String& inTitle)
{
    const MediaRef media = Media::Create();
    media->SetFilePath(inPath);
    media->SetTitle(inTitle);
    media->SetInfinite(false);
    return media;
}

IMediaRef CreateMediaForPath(const UTF16String& inPath) { return CreateMedia(inPath, inPath); }

IMediaRef CreateTestVideoMedia(const UTF16String& inPath, const FrameRate& inFrameRate, SInt64 inFrameCount)
{
    const MediaRef media = CreateMedia(inPath, {});
    media->AttachVideoStream(CreateTestVideoStream(inFrameRate, inFrameCount));
    return media;
}

IMediaRef CreateTestAudioMedia(const UTF16String& inPath, const FrameRate& inSampleRate, SInt64 inSampleCount)
{
    const MediaRef media = CreateMedia(inPath, {});
    media->AttachAudioStream(CreateTestAudioStream(inSampleRate, inSampleCount));
    return media;
}

IMediaRef CreateTestMedia(const UTF16String& inPath, bool inWithVideo, bool inWithAudio)
{
    const MediaRef media = CreateMedia(inPath, inPath);
    if (inWithVideo) media->AttachVideoStream(CreateTestVideoStream(qelmediatypes::kFrameRate_VideoNTSC, 300));
    if (inWithAudio) media->AttachAudioStream(CreateTestAudioStream(qelmediatypes::kFrameRate_Audio48000, 960000));
    return media;
}

IClipRef CreateTestClip(const Guid& inMediaType, const UTF16String& inPath, const TickTime& inDuration,
                        const FrameRate& inFrameRate, IProjectSettingsRef inProjectSettings)
{
    if (inMediaType != kMediaType_Video && inMediaType != kMediaType_Audio) ULVO_CHECK(false);
    const SInt64 frameCount = inDuration.ToFrame64(inFrameRate);
    const MediaRef media = CreateMedia(inPath, inPath);
    if (inMediaType == kMediaType_Video) media->AttachVideoStream(CreateTestVideoStream(inFrameRate, frameCount));
    else media->AttachAudioStream(CreateTestAudioStream(inFrameRate, frameCount));
    return MasterClipFactory::CreateMasterClip({media}, inProjectSettings->GetVideoTimeDisplay())
        ->GetClip(inMediaType, 0);
}

}
