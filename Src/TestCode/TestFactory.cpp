/*
 * Builds streams, media, clips and whole sequences in memory for tests to edit. The parts stack
 * up: a stream is described by an info record, attached to a media, wrapped in a master clip, and
 * placed on a track as a child clip. CreateTestSequence drives the full path, appending a track
 * and then filling it through AddTestClip, which hands back the time where the next clip starts.
 * The paths serve as names, and the stream properties come from constants and arguments.
 */
#include "TestFactory.h"
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/EditOptions.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <CV/Sequence/SequenceFactory.h>
#include <CV/Sequence/TrackFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Core/Executor.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/VideoStream.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoUnitTesting/Test.h>
#include <qelcore/String.h>

namespace CV::TestFactory {

// The count becomes a duration at the same rate, so 300 frames at 30 per second last 10 s. The
// alpha type is whatever a newly made VideoStreamInfo holds.
IMediaStreamRef CreateTestVideoStream(const FrameRate& inFrameRate, SInt64 inFrameCount)
{
    return CreateTestVideoStream(inFrameRate, TickTime(inFrameCount, inFrameRate), VideoStreamInfo().mAlphaType);
}

IMediaStreamRef CreateTestVideoStream(const FrameRate& inFrameRate, const TickTime& inDuration, UInt32 inAlphaType)
{
    VideoStreamInfo info;
    info.mAlphaType = inAlphaType;
    info.mFrameRate = inFrameRate;
    info.mDuration = inDuration;
    info.mCodecType = MakeFourCC("RAW ");
    info.mFrameRect = {0, 0, 320, 240};
    const auto stream = VideoStream::Create();
    stream->SetStreamInfo(info);
    return IMediaStreamRef(stream);
}

IMediaStreamRef CreateTestAudioStream(const FrameRate& inSampleRate, SInt64 inSampleCount)
{
    return CreateTestAudioStream(inSampleRate, TickTime(inSampleCount, inSampleRate));
}

IMediaStreamRef CreateTestAudioStream(const FrameRate& inSampleRate, const TickTime& inDuration)
{
    AudioStreamInfo info;
    info.mFrameRate = inSampleRate;
    info.mDuration = inDuration;
    info.mChannelType = ZB::kAudioChannelType_Stereo;
    info.mSampleType = 3;
    const auto stream = AudioStream::Create();
    stream->SetStreamInfo(info, -1);
    return IMediaStreamRef(stream);
}

// The media functions here all start from this one. It returns the concrete MediaRef because the
// callers still have to attach streams before they hand the media out by its interface.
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

// At these rates the picture lasts about 10.01 s and the sound 20 s, so a media with both has
// streams of unequal length. With both flags false it has no stream.
IMediaRef CreateTestMedia(const UTF16String& inPath, bool inWithVideo, bool inWithAudio)
{
    const MediaRef media = CreateMedia(inPath, inPath);
    if (inWithVideo) media->AttachVideoStream(CreateTestVideoStream(qelmediatypes::kFrameRate_VideoNTSC, 300));
    if (inWithAudio) media->AttachAudioStream(CreateTestAudioStream(qelmediatypes::kFrameRate_Audio48000, 960000));
    return media;
}

// The duration is first turned into a count of frames at inFrameRate, and the stream's length is
// worked out again from that count. A duration between two frames is therefore not kept exactly.
// For audio the rate is the sample rate: 2 s at 48000 makes 96000 samples.
IClipRef CreateTestClip(const Guid& inMediaType, const UTF16String& inPath, const TickTime& inDuration,
                        const FrameRate& inFrameRate, IProjectSettingsRef inProjectSettings)
{
    // The branch further down treats whatever is not video as audio, so other media types have to
    // fail here.
    if (inMediaType != kMediaType_Video && inMediaType != kMediaType_Audio) ULVO_CHECK(false);
    const SInt64 frameCount = inDuration.ToFrame64(inFrameRate);
    const MediaRef media = CreateMedia(inPath, inPath);
    if (inMediaType == kMediaType_Video) media->AttachVideoStream(CreateTestVideoStream(inFrameRate, frameCount));
    else media->AttachAudioStream(CreateTestAudioStream(inFrameRate, frameCount));
    return MasterClipFactory::CreateMasterClip({media}, inProjectSettings->GetVideoTimeDisplay())
        ->GetClip(inMediaType, 0);
}

/// Puts a whole new media of one stream on a track, and answers where it ends.
static TickTime AddTestClip(const ISequenceEditorRef& inEditor, const Guid& inMediaType, UInt32 inTrackIndex,
                            UInt32 inClipNumber, const TickTime& inStart, const TimeDisplay& inTimeDisplay)
{
    // The media gets exactly one stream, of the track's type, which is why index 0 is the right
    // one for the child clip below.
    const bool isVideo = inMediaType == kMediaType_Video;
    const UTF16String number = qelcore::utility::AsciiToUTF16(std::to_string(inClipNumber));
    const UTF16String path = isVideo ? u"C:\\Video\\Clip" + number + u".avi" : u"C:\\Audio\\Clip" + number + u".wav";
    const IMediaRef media = CreateTestMedia(path, isVideo, !isVideo);
    const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip({media}, inTimeDisplay);
    const IChildClipRef childClip = isVideo ? masterClip->CreateVideoChildClip(0)
                                            : masterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
    const IClipRef clip = childClip->GetClip();
    // The in and out points and the placing run on an executor of this call alone, so these steps
    // do not enter the history of an executor the caller holds.
    const IExecutorRef executor(Executor::Create());
    // In and out points are set to the whole media before the clip's duration is read below. The
    // end time, and with it the start of the next clip, depends on that order.
    executor->Execute(clip->CreateSetInPointAction(kTime_Zero));
    executor->Execute(clip->CreateSetOutPointAction(media->GetDuration()));

    const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection(childClip, {});
    const TickTime end = inStart + clip->GetDuration();
    // The same index is passed for video and audio, so the call need not tell the two kinds of
    // clip apart.
    const auto track = static_cast<SInt32>(inTrackIndex);
    executor->Execute(CreateAddItemsAction(inEditor, selection, inStart, {track, track}));
    return end;
}

// Each index gets a video track and then an audio track, and one running start time passes through
// both. With two clips per track, the first audio track holds 0-20 and 20-40, and the video of
// index 1 begins at 40.
ISequenceRef CreateTestSequence(UInt32 inTrackCount, UInt32 inClipsPerTrack)
{
    using qelmediatypes::kFrameRate_Audio48000;
    using qelmediatypes::kFrameRate_VideoNTSC;
    constexpr SInt32 kChannelCount = 2;
    const IProjectSettingsRef projectSettings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
    QELCORE_ASSERT(projectSettings != NULL);
    const ISequenceRef sequence = SequenceFactory::CreateSequence(
        u"Sequence N", kFrameRate_VideoNTSC, {0, 0, 720, 480}, qelmediatypes::kPixelAspectRatio_Square,
        qelmediatypes::kFieldType_LowerFirst, kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo, kChannelCount, {},
        {}, /*inIsOwnRoot=*/false);
    const IExecutorRef executor(sequence);
    QELCORE_ASSERT(executor != NULL);
    const ISequenceEditorRef editor(sequence);

    TickTime start;
    for (UInt32 index = 0; index < inTrackCount; ++index) {
        const auto addTrack = [&](const IClipTrackRef& inTrack) {
            const ITrackRef track(inTrack);
            // The track has to be in the sequence before its clips are added, because AddTestClip
            // finds it by index.
            executor->Execute(editor->CreateAppendClipTrackAction(track));
            // Numbers go on from track to track: with three clips per track, index 1 gets clips 4,
            // 5 and 6. Video and audio share numbers but differ in path.
            for (UInt32 clip = 1; clip <= inClipsPerTrack; ++clip)
                start = AddTestClip(editor, track->GetMediaType(), index, index * inClipsPerTrack + clip, start,
                                    projectSettings->GetVideoTimeDisplay());
        };
        addTrack(TrackFactory::CreateVideoClipTrack(kFrameRate_VideoNTSC));
        // Only audio goes back to zero. The video of the next index takes over the start that the
        // audio left.
        start = kTime_Zero;
        addTrack(TrackFactory::CreateAudioClipTrack(ZB::kAudioChannelType_Stereo, kFrameRate_Audio48000, {}));
    }
    return sequence;
}

}
