/*
 * Builds master clips from media, from a sequence or from existing child clips. The media paths,
 * online and offline, share one helper that turns streams into contents, fills in the logging info
 * and only then creates the clip from both. A sequence gives one content for each media type it
 * has a track group for, while child clips hand over the clips they already play. Callers must be
 * ready for a null result from media or a sequence that yields no content, and from media with
 * more than one video.
 */
#include "ClipLoggingInfo.h"
#include "ClipMedia.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Clip/MasterClip.h>
#include <Content/IContentPrivate.h>

namespace CV {

// Without pulldown, time code still counts the frames that it had with it.
static FrameRate GetTimecodeRate(const IVideoStreamRef& inVideoStream)
{
    const FrameRate frameRate = inVideoStream->GetFrameRate();
    const bool isPulldownRemoved = inVideoStream->HasSourcePulldown() && inVideoStream->IsPulldownRemoved();
    // Five frames are counted for every four that are left, so each lasts four fifths as long:
    // pictures at 24 frames per second get time code at 30.
    return isPulldownRemoved ? FrameRate::Create(frameRate.GetTicksPerFrame() * 4 / 5) : frameRate;
}

// Fills only what the logging info lacks, so a rate or format that came with an offline clip
// stays. Video decides before audio, and the caller's display is the fallback.
static void DescribeTimecode(const IClipLoggingInfoRef& ioLoggingInfo, const IMediaRef& inMedia,
                             const TimeDisplay& inTimeDisplay)
{
    using namespace qelmediatypes;
    const bool isDropFrame = IsDropFrame(inMedia, inTimeDisplay == kTimeDisplay_2997DropTimecode ||
                                                      inTimeDisplay == kTimeDisplay_5994DropTimecode);
    const IVideoStreamRef videoStream(inMedia->GetStream(kMediaType_Video));
    const IAudioStreamRef audioStream(inMedia->GetStream(kMediaType_Audio));
    FrameRate frameRate;
    TimeDisplay timeDisplay = kTimeDisplay_None;
    if (videoStream) {
        frameRate = videoStream->GetFrameRate();
        // The two rates can differ here: with pulldown removed, 24 is kept as the media's frame
        // rate while the display follows 30.
        timeDisplay = TimeDisplayFromFrameRate(GetTimecodeRate(videoStream), isDropFrame);
    } else if (audioStream) {
        frameRate = audioStream->GetFrameRate();
        timeDisplay = TimeDisplayFromFrameRate(frameRate, /*inDropFrame=*/false);
    }
    if (timeDisplay == kTimeDisplay_None) timeDisplay = inTimeDisplay;
    if (ioLoggingInfo->GetMediaFrameRate() == kFrameRate_Zero) ioLoggingInfo->SetMediaFrameRate(frameRate);
    if (ioLoggingInfo->GetTimecodeFormat() != kTimeDisplay_None) return;
    // A plain frame count is not stored as the format; the rate is asked for a timecode instead.
    // If that gives none either, 29.97 drop frame is used.
    if (timeDisplay == kTimeDisplay_Frames) timeDisplay = TimeDisplayFromFrameRate(frameRate, isDropFrame);
    ioLoggingInfo->SetTimecodeFormat(timeDisplay == kTimeDisplay_None ? kTimeDisplay_2997DropTimecode : timeDisplay);
}

static IMasterClipRef CreateMasterClipFromMedia(const std::vector<IMediaRef>& inMedia, const TimeDisplay& inTimeDisplay,
                                                const IClipLoggingInfoRef& inLoggingInfo)
{
    std::vector<IContentRef> contents;
    bool containsVideo = false, containsAudio = false;
    for (const IMediaRef& media : inMedia) {
        if (media->HasStream(kMediaType_Video)) {
            QELCORE_ASSERT(!containsVideo);
            // One video at most, but any number of sounds: a file with both streams and two with
            // sound alone give four contents.
            if (containsVideo) return {};
            contents.push_back(CreateMediaContent(kMediaType_Video, media));
            containsVideo = true;
        }
        if (media->HasStream(kMediaType_Audio)) {
            contents.push_back(CreateMediaContent(kMediaType_Audio, media));
            containsAudio = true;
        }
    }
    QELCORE_ASSERT(containsVideo || containsAudio);
    if (contents.empty()) return {};

    // The order of the media matters: contents come from all of them, but the description, rate
    // and timecode come from the first alone.
    DescribeMedia(inLoggingInfo, inMedia[0], containsVideo, containsAudio);
    DescribeTimecode(inLoggingInfo, inMedia[0], inTimeDisplay);
    // The name is read after the describing steps, which work on the same logging info.
    const MasterClipRef masterClip = MasterClip::Create(inLoggingInfo->GetClipName(), contents);
    masterClip->SetLoggingInfoInternal(inLoggingInfo);
    return masterClip;
}

IMasterClipRef MasterClipFactory::CreateMasterClip(const std::vector<IMediaRef>& inMedia,
                                                   const TimeDisplay& inTimeDisplay)
{
    QELCORE_REQUIRE(!inMedia.empty());
    return CreateMasterClipFromMedia(inMedia, inTimeDisplay, MakeObject<ClipLoggingInfo>());
}

IMasterClipRef MasterClipFactory::CreateOfflineClip(const std::vector<IMediaRef>& inOfflineMedia,
                                                    const TimeDisplay& inTimeDisplay,
                                                    const IClipLoggingInfoRef& inLoggingInfo)
{
    QELCORE_REQUIRE(!inOfflineMedia.empty());
    QELCORE_REQUIRE(inLoggingInfo != NULL);
    // The new clip takes its name from here.
    QELCORE_REQUIRE(!inLoggingInfo->GetClipName().empty());
    return CreateMasterClipFromMedia(inOfflineMedia, inTimeDisplay, inLoggingInfo);
}

IMasterClipRef MasterClipFactory::CreateMasterClip(const ISequenceRef& inSequence,
                                                   const ISourceFactoryRef& inSourceFactory)
{
    QELCORE_REQUIRE(inSequence != NULL);
    std::vector<IContentRef> contents;
    for (const Guid& mediaType : {kMediaType_Audio, kMediaType_Video}) {
        const IContentRef content = inSequence->GetTrackGroup(mediaType)
                                        ? CreateSequenceContent(mediaType, inSourceFactory, inSequence)
                                        : IContentRef();
        if (content) contents.push_back(content);
    }
    QELCORE_ASSERT(!contents.empty());
    return contents.empty() ? IMasterClipRef() : IMasterClipRef(MasterClip::Create(inSequence->GetName(), contents));
}

// The video and the audio content of one file are different contents, so what they play is
// compared. Media never matches a sequence.
static bool ContentsMatch(const IContentRef& inContentA, const IContentRef& inContentB)
{
    if (const IMediaContentRef mediaA(inContentA), mediaB(inContentB); mediaA && mediaB)
        return mediaA->GetMedia() == mediaB->GetMedia();
    const ISequenceContentRef sequenceA(inContentA), sequenceB(inContentB);
    return sequenceA && sequenceB && sequenceA->GetSequence() == sequenceB->GetSequence();
}

IMasterClipRef MasterClipFactory::CreateMasterClip(const IChildClipRef& inVideoChildClip,
                                                   const IChildClipRef& inAudioChildClip)
{
    QELCORE_REQUIRE((inVideoChildClip != NULL) || (inAudioChildClip != NULL));
    UTF16String name;
    std::vector<IClipRef> clips;
    IClipLoggingInfoRef loggingInfo;
    // Video goes first, so its name and logging info win; audio supplies them only where video has
    // none.
    for (const IChildClipRef& childClip : {inVideoChildClip, inAudioChildClip}) {
        if (!childClip) continue;
        const IClipRef clip = childClip->GetClip();
        // The first clip present has nothing to match and is always taken, so the list is never
        // empty after the loop.
        const bool isMatch = clips.empty() || ContentsMatch(clips[0]->GetContent(), clip->GetContent());
        QELCORE_ASSERT(isMatch, "MasterClipFactory::CreateMasterClip(): clip content don't match.");
        // A clip that doesn't match is left out whole, along with its name and logging info.
        if (!isMatch) continue;
        if (name.empty()) name = childClip->GetName();
        if (const IMasterClipRef masterClip = childClip->GetMasterClip(); masterClip && !loggingInfo)
            loggingInfo = masterClip->GetLoggingInfo();
        clips.push_back(clip);
    }
    const MasterClipRef masterClip = MasterClip::CreateFromClips(name, clips);
    if (loggingInfo) masterClip->SetLoggingInfoInternal(loggingInfo); // a copy; else it has a new one
    return masterClip;
}

}
