/*
 * Builds master clips from contents, from existing clips, or by copying a finished one, whole or
 * cut down to a range. When building anew, clips are added first and the stream count and
 * component chains follow, because those steps read the clips already there; a copy takes over the
 * grouping and chains of its source instead. Building from clips and copying both go through
 * CopyClips, so that the new master clip plays contents of its own. The range copies start from
 * such a copy and then move its boundaries, markers, poster frame and logged points.
 */
#include "ClipMedia.h"
#include <CV/Clip/IClipLoggingInfo.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Content/IContent.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <CV/Media/IMedia.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequence.h>
#include <Clip/MasterClip.h>
#include <Clip/VideoClip.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <Marker/ShiftInFile.h>
#include <algorithm>

// How a master clip is made: of contents, of clips, and as a copy of another one.
namespace CV {

namespace {
// Lets Init tell a rate that came from the preferences from one that the source dictates: only the
// former makes it write a drop-frame value on the clip.
struct SourceRate {
    FrameRate mFrameRate;
    ImmutableString mDropFrameKey; // of the preference that goes with it; empty when the source has a rate of its own
};
}

// Stored as ticks per frame.
static SourceRate GetDefaultRate(const ImmutableString& inFrameRateKey, const ImmutableString& inDropFrameKey)
{
    // The fallback is given in ticks too, since Create turns whichever number comes back into a
    // rate.
    return {FrameRate::Create(GetPreference(inFrameRateKey, qelmediatypes::kFrameRate_VideoNTSC.GetTicksPerFrame())),
            inDropFrameKey};
}

// The order of the tests matters: the one for media without a file comes before the one for
// stills, so a still that has no file follows the synthetic preference. Whatever passes all tests
// keeps the rate of its stream.
static SourceRate GetVideoRate(const IContentRef& inContent)
{
    if (inContent->GetContentType() == kContentType_Sequence)
        return {ISequenceContentRef(inContent)->GetSequence()->GetVideoFrameRate(), {}};
    const IMediaRef media = IMediaContentRef(inContent)->GetMedia();
    const IVideoStreamRef videoStream(media->GetStream(kMediaType_Video));
    if (!media->IsFileBased())
        return GetDefaultRate(kPrefsSyntheticMediaDefaultFramerate, kPrefsSyntheticMediaDefaultIsDropFrame);
    // Offline media skips this branch and keeps the rate its stream reports, even if that stream
    // would count as a still.
    if (!media->IsOffline() && (videoStream->IsStill() || videoStream->IsContinuousTime()))
        return GetDefaultRate(kPrefsStillImagesDefaultFramerate, kPrefsStillImagesDefaultIsDropFrame);
    return {videoStream->GetFrameRate(), {}};
}

// A content that is not of a sequence is taken to be of media with an audio stream, so call this
// for audio contents only.
static FrameRate GetAudioRate(const IContentRef& inContent)
{
    if (inContent->GetContentType() == kContentType_Sequence)
        return ISequenceContentRef(inContent)->GetSequence()->GetAudioFrameRate();
    return IAudioStreamRef(IMediaContentRef(inContent)->GetMedia()->GetStream(kMediaType_Audio))->GetFrameRate();
}

MasterClipRef MasterClip::Create(const UTF16String& inName, const std::vector<IContentRef>& inContents)
{
    const auto masterClip = MakeObject<MasterClip>();
    masterClip->Init(inName, inContents);
    return masterClip;
}

// Makes one clip per content, in the order given, and then derives what belongs to the whole. The
// list must not be empty, and at most one content may be video, while audio contents may be many.
void MasterClip::Init(const UTF16String& inName, const std::vector<IContentRef>& inContents)
{
    QELCORE_REQUIRE(!inContents.empty());
    mName = inName;
    FrameRate sourceVideoFrameRate, sourceAudioFrameRate;
    bool isStill = false, isAudioOfSequence = false;
    for (const IContentRef& content : inContents) {
        const bool isMedia = content->GetContentType() == kContentType_Media;
        if (content->GetMediaType() == kMediaType_Video) {
            // The rate stays zero until a video content has been met, so this is the check for a
            // second one.
            QELCORE_ASSERT(sourceVideoFrameRate == qelmediatypes::kFrameRate_Zero);
            const SourceRate rate = GetVideoRate(content);
            sourceVideoFrameRate = rate.mFrameRate;
            QELCORE_ASSERT(sourceVideoFrameRate != qelmediatypes::kFrameRate_Zero);
            const VideoClipRef clip = VideoClip::Create(content, sourceVideoFrameRate);
            if (!rate.mDropFrameKey.empty())
                clip->SetValue(rate.mDropFrameKey, GetPreference(rate.mDropFrameKey, false), /*inPersistent=*/true);
            AddClip(clip);
        } else if (content->GetMediaType() == kMediaType_Audio) {
            // A media content asks for its rate only while none is known, whereas a sequence is
            // asked each time. Two media contents at 48000 and 44100 thus both give clips at
            // 48000.
            if (!isMedia || sourceAudioFrameRate == qelmediatypes::kFrameRate_Zero)
                sourceAudioFrameRate = GetAudioRate(content);
            QELCORE_ASSERT(sourceAudioFrameRate != qelmediatypes::kFrameRate_Zero);
            isAudioOfSequence |= !isMedia;
            AddClip(AudioClip::Create(IAudioRenderableRef(content), sourceAudioFrameRate));
        } else {
            QELCORE_ASSERT(false, "A content is neither video nor audio.");
        }
        if (isMedia) isStill = IsStill(content);
    }
    // The default length is measured at the video rate, which is still zero if no video content
    // came by. The condition is tested again after the assertion, so where assertions do not stop
    // the program the clips just keep their ranges.
    if (isStill) {
        const bool hasVideo = ContainsMedia(kMediaType_Video);
        QELCORE_ASSERT(hasVideo,
                       "There doesn't appear to be a correct way to set the clip in and out points on the Contents.");
        if (hasVideo)
            for (const auto& clip : mClips)
                ClipRef(clip.Get())->SetRange({kTime_Zero, GetDefaultStillLength(sourceVideoFrameRate), false});
    }
    // Audio of a sequence is grouped without regard to the preferences. The mappings come from the
    // clips, so all of them must have been added by now.
    mChannelGrouping.Choose(GetSourceChannelMappings(), isAudioOfSequence);
    // AddClipsOfNewStreams compares with this number later to see whether the file reports another
    // count of streams.
    mKnownStreamCount = CountStreamsOfFile();
    AddMissingComponentChains(GetClips(kMediaType_Any));
}

// A channel may play the content of another clip, or of none of these. No copy plays any of its source's; outContents
// gets all that they play instead.
static std::vector<IClipRef> CopyClips(const std::vector<IClipRef>& inClips, std::vector<IContentRef>& outContents)
{
    std::vector<IClipRef> copies;
    // Leads from each source content to its copy. It is filled for all clips before any channel is
    // redirected, because a channel of the first clip may play the content of the third.
    ContentMap copiedContents;
    for (const IClipRef& clip : inClips) {
        copies.push_back(clip->CreateCopy());
        // Two clips may share one content: the map then keeps the first copy, while outContents
        // gets both.
        copiedContents.emplace(clip->GetContent(), outContents.emplace_back(copies.back()->GetContent()));
    }
    for (const IClipRef& copy : copies) {
        const AudioClipRef audioClip(copy);
        if (!audioClip) continue;
        for (const auto& channel : audioClip->GetSecondaryContents()) {
            const IContentRef& content = channel->GetContent();
            // Three kinds of channel need no clone: one without content, one that already plays
            // the content of its own copy, and one whose source is in the map, from a clip or from
            // an earlier channel. Anything else is cloned once, and later channels that play it
            // share the clone.
            if (content && content != copy->GetContent() && !copiedContents.contains(content))
                copiedContents.emplace(content,
                                       outContents.emplace_back(content->Clone(/*inNoPendingPropagation=*/false)));
        }
        audioClip->PlayInstead(copiedContents, kTime_Zero);
    }
    return copies;
}

// The clips handed in are copied and never added themselves. At least one is required.
MasterClipRef MasterClip::CreateFromClips(const UTF16String& inName, const std::vector<IClipRef>& inClips)
{
    QELCORE_REQUIRE(!inClips.empty());
    const auto masterClip = MakeObject<MasterClip>();
    masterClip->mName = inName;
    std::vector<IContentRef> contents;
    SourceChannelMappings mappings;
    for (const IClipRef& clip : CopyClips(inClips, contents)) {
        if (const AudioClipRef audioClip(clip); audioClip) {
            // As many channels as it plays. Only its content can say four or eight.
            const IAudioRenderableRef content(clip->GetContent());
            // With a content of six channels, a clip that plays six is described by the content,
            // and one that plays two by the clip itself, so that only two are mapped.
            const bool playsAll = CountChannels(content) == audioClip->GetSecondaryContentCount();
            // The number of audio clips added so far serves as the index of this one, so its
            // mapping has to be made before AddClip below.
            AddMappings(mappings, static_cast<SInt32>(masterClip->GetClipCount(kMediaType_Audio)),
                        playsAll ? content : IAudioRenderableRef(audioClip));
        } else if (const VideoClipRef videoClip(clip); videoClip) {
            masterClip->mIsAdjustmentLayer = videoClip->GetAdjustmentLayer(); // as its next uses are to be
        }
        masterClip->AddClip(clip);
    }
    masterClip->mChannelGrouping.Choose(mappings, /*inIgnorePreferences=*/false);
    masterClip->mKnownStreamCount = masterClip->CountStreamsOfFile();
    masterClip->AddMissingComponentChains(masterClip->GetClips(kMediaType_Any));
    return masterClip;
}

// Clips of one media play one copy of it again.
MasterClipRef MasterClip::Copy(bool inTakeVideo, bool inTakeAudio, bool inCopySequences) const
{
    const auto copy = MakeObject<MasterClip>();
    copy->CopyInit(*this);
    copy->mName = mName;
    copy->mIsAdjustmentLayer = mIsAdjustmentLayer;
    copy->mLoggingInfo = GetLoggingInfo();
    if (mCaptureSettings) copy->mCaptureSettings = mCaptureSettings->Clone();

    std::map<UlvoUnknownRef, UlvoUnknownRef> copies;
    // Media and sequences share one map, as both are held by UlvoUnknownRef. The first lookup of a
    // target creates an empty entry, and that emptiness is what triggers its only Clone. A video
    // clip and two audio clips of one media therefore end up on the same copy.
    const auto copyOnce = [&]<class T>(const InterfaceRef<T>& inTarget) {
        UlvoUnknownRef& target = copies[UlvoUnknownRef(inTarget)];
        if (!target) target = UlvoUnknownRef(inTarget->Clone());
        return target;
    };
    // Takes contents that are copies already, so the source keeps its targets. A content that
    // yields nothing to copy, such as one of a sequence when inCopySequences is false, stays as
    // CopyClips made it.
    const auto playCopy = [&](const IContentRef& inContent) {
        UlvoUnknownRef target;
        if (const IMediaRef media = GetPlayedMedia(inContent)) target = copyOnce(media);
        if (const ISequenceRef sequence = GetPlayedSequence(inContent); sequence && inCopySequences)
            target = copyOnce(sequence);
        if (target) IContentPrivateRef(inContent)->SetTarget(target);
    };
    std::vector<IClipRef> clips = GetClips(kMediaType_Any);
    // Clips set aside by LoseGainedClip are copied along with those in use, and the loop below
    // tells them apart again.
    clips.insert(clips.end(), mWaitingClips.begin(), mWaitingClips.end());
    std::erase_if(clips, [&](const IClipRef& inClip) {
        return !(inClip->GetMediaType() == kMediaType_Video ? inTakeVideo : inTakeAudio);
    });
    std::vector<IContentRef> contents;
    const std::vector<IClipRef> copiedClips = CopyClips(clips, contents);
    std::ranges::for_each(contents, playCopy);
    // Both lists run in step, as CopyClips returns one copy per clip in the same order. Whether a
    // clip waits is asked of this master clip, about the source's content, since it does not know
    // the copied one.
    for (std::size_t i = 0; i < clips.size(); ++i) {
        const bool isWaiting = Awaits(clips[i]->GetContent());
        if (isWaiting) copy->mWaitingClips.push_back(copiedClips[i]);
        else copy->AddClip(copiedClips[i]);
        IContentPrivateRef(copiedClips[i]->GetContent())->SetWaiting(isWaiting);
    }
    // Taken over and not chosen anew, so that a grouping changed since the source was made
    // survives.
    if (copy->ContainsMedia(kMediaType_Audio)) copy->mChannelGrouping = mChannelGrouping;
    copy->mKnownStreamCount = mKnownStreamCount;
    copy->mFormerGroupings = mFormerGroupings;
    copy->mFilmFiles = mFilmFiles; // clips of this one may go to it
    if (inTakeAudio && mAudioComponentChain) copy->mAudioComponentChain = mAudioComponentChain->Clone();
    if (inTakeVideo && mVideoComponentChain) copy->mVideoComponentChain = mVideoComponentChain->Clone();
    return copy;
}

// At least one kind must be taken. Sequences are cloned as well, so the copy plays its own.
IMasterClipRef MasterClip::Clone(bool inTakeVideo, bool inTakeAudio) const
{
    QELCORE_REQUIRE(inTakeVideo || inTakeAudio);
    return Copy(inTakeVideo, inTakeAudio, /*inCopySequences=*/true);
}

// Both times are counted from the start of one content, the first of the kind taken, and each clip
// of the copy is moved to the matching stretch of its own content. Sequences are not cloned for
// this.
IMasterClipRef MasterClip::CreateRangeCopy(const TickTime& inStart, const TickTime& inEnd, bool inTakeVideo,
                                           bool inTakeAudio) const
{
    QELCORE_REQUIRE(inTakeVideo || inTakeAudio);
    QELCORE_REQUIRE(inStart != qelmediatypes::kTime_Invalid);
    QELCORE_REQUIRE(inEnd != qelmediatypes::kTime_Invalid);
    const Guid mediaType = !inTakeAudio ? kMediaType_Video : !inTakeVideo ? kMediaType_Audio : kMediaType_Any;
    const IContentRef film =
        GetContent(ContainsMedia(mediaType) ? mediaType : kMediaType_Any, 0); // whose times these are
    const MasterClipRef copy = Copy(inTakeVideo, inTakeAudio, /*inCopySequences=*/false);
    for (const IClipRef& clip : copy->GetClips(kMediaType_Any)) {
        const IContentRef content = clip->GetContent();
        // Contents may start at different times. If film starts at 10 s and this content at 8 s,
        // later is 2 s. A range from 5 s then begins 7 s into this content, and at 8 s in a file
        // where the content starts at 1 s.
        const TickTime later = GetStartInFilm(film) - GetStartInFilm(content), origin = GetStartInFile(content) + later;
        IContentPrivateRef(content)->SetBoundaries(inStart + origin, inEnd + origin, /*inNotify=*/true);
        const ClipRef copiedClip(clip);
        copiedClip->ClearTimeRemapping(); // it plays another stretch, and its points begin anew too
        // Only the direction of play is carried over, as the old in and out points belong to the
        // former boundaries.
        copiedClip->SetRange({kTime_Invalid, kTime_Invalid, clip->GetPlayBackwards()});
        // Markers move back as far as the start moved on, which keeps them on their pictures: with
        // the 5 s and 2 s above, one at 9 s goes to 2 s.
        MarkerOwnerRef(copiedClip)->OffsetAllMarkers(-inStart - later);
        if (const VideoClipRef videoClip(clip); videoClip) {
            // The last frame begins one frame before the end: 1.96 s for a range of 2 s at 25
            // frames per second. The lower limit of zero matters for ranges shorter than a frame,
            // as std::clamp needs bounds in order.
            const TickTime lastFrame = std::max(inEnd - inStart - TickTime(1, clip->GetFrameRate()), kTime_Zero);
            videoClip->SetNativePosterFrame(
                std::clamp(videoClip->GetNativePosterFrame() - inStart, kTime_Zero, lastFrame));
        }
    }

    const IClipLoggingInfoRef loggingInfo = copy->GetLoggingInfo();
    if (!loggingInfo) return copy;
    // Asked of the copy and not of the flags, because the source may lack a kind that was to be
    // taken.
    const bool hasAudio = copy->ContainsMedia(kMediaType_Audio), hasVideo = copy->ContainsMedia(kMediaType_Video);
    loggingInfo->SetCaptureMode(!hasAudio ? kCaptureMode_Video : hasVideo ? kCaptureMode_Both : kCaptureMode_Audio);
    // Logged points include the content's start in its file and its offset. If these add up to
    // 3600 s, a range from 5 s to 7 s is logged as 3605 s to 3607 s.
    const TickTime offset = film ? GetStartInFile(film) + film->GetOffset() : kTime_Zero;
    loggingInfo->SetMediaInPoint(inStart + offset);
    loggingInfo->SetMediaOutPoint(inEnd + offset);
    copy->SetLoggingInfoInternal(loggingInfo);
    return copy;
}

// Finds the smallest range that holds what all clips of the kinds taken play, and leaves the
// copying to CreateRangeCopy. Clips that play 2 s to 5 s and 3 s to 8 s give 2 s to 8 s.
IMasterClipRef MasterClip::CreateInOutRangeCopy(bool inTakeVideo, bool inTakeAudio) const
{
    QELCORE_REQUIRE(inTakeVideo || inTakeAudio);
    const std::vector<IClipRef> clips = GetClips(!inTakeAudio   ? kMediaType_Video
                                                 : !inTakeVideo ? kMediaType_Audio
                                                                : kMediaType_Any);
    // These extremes let the first clip set both ends. Without clips they remain, and std::min
    // below turns them into an empty range at zero.
    TickTime start = kTime_Max, end = kTime_Zero;
    for (const IClipRef& clip : clips) {
        const auto [clipStart, clipEnd] = ClipRef(clip)->GetPlayedContent();
        start = std::min(start, clipStart);
        end = std::max(end, clipEnd);
    }
    return CreateRangeCopy(std::min(start, end), end, inTakeVideo, inTakeAudio);
}

}
