#include "ClipLoggingInfo.h"
#include "ClipMedia.h"
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <Clip/ContentTarget.h>
#include <Clip/FilmLink.h>
#include <Clip/MasterClip.h>
#include <Content/Played.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/MessagePool.h>
#include <Core/Transaction.h>
#include <Marker/ShiftInFile.h>
#include <Utils/WholeStep.h>
#include <algorithm>

// How a master clip follows a link to other media. It plays a film: what a camera took, often with the sound of
// recorders beside it. Each content stands for one stream of the film. A link finds that stream in the new files and puts
// it behind the content, so all clips and channels go on with what they played. The film lies at one place in each file,
// and all that plays the file lies there with it. A content whose stream is gone waits, silent, until a link brings it
// back.
namespace CV {

void MasterClip::ReplaceClips(const std::vector<IClipRef>& inClips)
{
    const auto find = [&](const IClipRef& inClip) {
        return std::ranges::find_if(mClips, [&](const auto& inFormer) { return inFormer.Get() == inClip; });
    };
    std::vector<ChildRef<IClip>> clips;
    clips.reserve(inClips.size());
    for (const IClipRef& clip : inClips) {
        clips.emplace_back(this);
        if (find(clip) == mClips.end()) clips.back() = clip;
    }
    // Nothing fails from here on.
    for (std::size_t index = 0; index < clips.size(); ++index)
        if (!clips[index]) clips[index] = std::move(*find(inClips[index]));
    mClips.swap(clips);
    ++mLinkCount;
}

namespace {
/// For a clip whose content has got other media.
struct ResetChannels {
    AudioClipRef mClip;
    SecondaryContents mFormerContents = mClip->GetSecondaryContents();
    ZB::AudioChannelLayout mFormerLayout = mClip->GetAudioChannelLayout();
    void Do() { mClip->ResetSecondaryContent(); }
    void Undo()
    {
        mClip->SwapSecondaryContents(mFormerContents);
        mClip->SetAudioChannelLayout(std::move(mFormerLayout));
    }
};

/// A link in the midst of an edit: it stays when that is undone, and only a roll-back takes it back.
struct StayLinked {
    TransactionRef mSteps;
    void Do() {}
    void Undo()
    {
        const TransactionRef steps = std::exchange(mSteps, {});
        if (steps && Transaction::IsTakingBack()) steps->TakeBack();
    }
};

using SetRange = SetValueAction<&Clip::GetRange, &Clip::SetRange>;
using SetWaiting = SetValueAction<&IContentPrivate::IsWaiting, &IContentPrivate::SetWaiting>;
}

std::vector<IClipRef> MasterClip::GetFilmClips() const
{
    std::vector<IClipRef> clips = GetClips(kMediaType_Any);
    clips.insert(clips.end(), mWaitingClips.begin(), mWaitingClips.end());
    std::erase_if(clips, [](const IClipRef& inClip) { return !GetPlayedMedia(inClip->GetContent()); });
    return clips;
}

void MasterClip::NameStreams(const ITransactionRef& inSteps) const
{
    using SetFilmStream = SetValueAction<&IContentPrivate::GetFilmStream, &IContentPrivate::SetFilmStream>;
    std::map<SInt32, IMediaRef> files; // of each recorder
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        for (const IClipRef& clip : GetFilmClips()) {
            const IContentRef content = clip->GetContent();
            if (content->GetMediaType() != mediaType) continue;
            const IMediaRef media = GetPlayedMedia(content);
            FilmStream stream = GetFilmStream(content);
            if (stream.mNumber < 0) {
                while (!AreOfOneFile(files.try_emplace(stream.mRecorder, media).first->second, media))
                    ++stream.mRecorder;
                stream.mNumber = GetNumberInFile(media);
                SetFilmStream(IContentPrivateRef(content), stream).Commit(inSteps);
            }
            files.try_emplace(stream.mRecorder, media);
        }
    }
}

namespace {
/// The part of a film that its contents play, in the film's time. Without boundaries that is all of it.
struct FilmPart {
    TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid;
    explicit FilmPart(const IContentRef& inContent)
    {
        if (!inContent || !inContent->GetBoundaries(mStart, mEnd)) return;
        mStart -= GetFilmStream(inContent).mMoved;
        mEnd -= GetFilmStream(inContent).mMoved;
    }
};
}

// For a stream that is new to the film.
static IContentRef CreateContent(const NewStream& inStream, const FilmPart& inPart)
{
    const IContentRef content = CreateMediaContent(inStream.mMediaType, inStream.mMedia);
    const IContentPrivateRef contentPrivate(content);
    contentPrivate->SetFilmStream({inStream.mRecorder, GetNumberInFile(inStream.mMedia), inStream.mMoved});
    contentPrivate->SetBoundaries(inPart.mStart + inStream.mMoved, inPart.mEnd + inStream.mMoved, /*inNotify=*/false);
    return content;
}

// Puts the stream behind its content: all that plays this goes on with the same pictures or sound. After stills alone, a
// film plays from its beginning.
static void PutBehindContent(const NewStream& inStream, const FilmPart& inPart, bool inIsFirstFilm,
                             const std::vector<IClipRef>& inFilmClips, const ITransactionRef& inSteps)
{
    const IContentRef content = inStream.mClip->GetContent();
    const TickTime startInFilm = inPart.mStart == kTime_Invalid ? -inStream.mMoved : inPart.mStart,
                   shift = GetStartInFilm(content) - startInFilm;
    const bool wasStill = IsStill(content), isStill = IsStill(inStream.mMedia, inStream.mMediaType),
               isFromBeginning = inIsFirstFilm && !isStill;
    for (const ClipRef& placed : GetPlacedClips(content, inFilmClips)) {
        SetRange(placed, placed->RangeWithEnds()).Commit(inSteps);
        const TickTime later = GetLead(isStill, placed) - GetLead(wasStill, placed);
        placed->PlayInstead({}, isFromBeginning ? -placed->GetRange().mStart : shift + later, inSteps);
    }
    for (const IClipRef& own : inFilmClips)
        if (own->GetContent() == content)
            ClipRef(own)->GetMarkers()->CreateOffsetMarkersWithNativeTimeAction(shift)->Commit(inSteps);
    KeepChannelsInStep(content, shift, inSteps);
    FilmStream stream = GetFilmStream(content);
    stream.mMoved = inStream.mMoved;
    CommitTarget(content,
                 {UlvoUnknownRef(inStream.mMedia), inStream.mMedia->GetStream(inStream.mMediaType)->GetDuration(),
                  stream, inPart.mStart + stream.mMoved, inPart.mEnd + stream.mMoved},
                 inSteps);
    for (const IClipRef& own : inFilmClips)
        if (const AudioClipRef sound(own); sound && own->GetContent() == content)
            AddStep(inSteps, ResetChannels{sound});
}

// A sequence that has been rendered: all its uses go to the new content.
static void ReplaceSequence(const IContentRef& inNewContent, const std::vector<IClipRef>& inFormerClips,
                            const std::vector<IClipRef>& inChildClips, const ITransactionRef& inSteps)
{
    const auto former = std::ranges::find_if(inFormerClips, [&](const IClipRef& inClip) {
        return inClip->GetMediaType() == inNewContent->GetMediaType() && GetPlayedSequence(inClip->GetContent());
    });
    if (former == inFormerClips.end()) return;
    const IContentRef own = (*former)->GetContent(); // that the channels of all uses are assigned to
    for (const IContentRef& content : GetContentsOfUses(*former, inChildClips))
        for (const ClipRef& placed : GetPlacedClips(content, inFormerClips))
            placed->PlayInstead({{content, inNewContent}, {own, inNewContent}}, kTime_Zero, inSteps);
}

// For a clip that comes to the others.
static void PlaySamePart(const ClipRef& inClip, const ClipRef& inOther, const ITransactionRef& inSteps)
{
    using SetSpeed = SetValueAction<&Clip::GetPlaybackSpeed, &Clip::SetPlaybackSpeedInternal>;
    const ClipRange range = inOther->GetRange();
    SetSpeed(inClip, inOther->GetPlaybackSpeed()).Commit(inSteps);
    SetRange(inClip, {range.mStart, range.mEnd, range.mPlayBackwards}).Commit(inSteps);
}

// Leaves a clip of the master clip's own the points that mean something. A still has no end, so a clip that has none
// either gets one, which it loses in a film. Those beyond the end of a film are forgotten; inFilmEnd is zero for stills.
static void FollowPoints(const ClipRef& inClip, bool inWasStill, const TickTime& inStillLength,
                         const TickTime& inFilmEnd, const ITransactionRef& inSteps)
{
    const bool isStill = IsStill(inClip->GetContent());
    ClipRange range = inClip->GetRange();
    const TickTime start = std::max(range.mStart, kTime_Zero), end = start + inStillLength;
    if (isStill && !inWasStill && range.mEnd == kTime_Invalid) {
        range.mStart = start;
        range.mEnd = end;
    } else if (!isStill && inWasStill && range.mEnd == end) {
        if (start == kTime_Zero) range.mStart = kTime_Invalid;
        range.mEnd = kTime_Invalid;
    }
    if (inFilmEnd > kTime_Zero && range.mStart >= inFilmEnd) range.mStart = kTime_Invalid;
    if (inFilmEnd > kTime_Zero && range.mEnd > inFilmEnd) range.mEnd = kTime_Invalid;
    SetRange(inClip, range).Commit(inSteps);
}

// Zero for stills.
static TickTime GetEnd(const std::vector<NewStream>& inStreams)
{
    TickTime end;
    for (const NewStream& stream : inStreams) {
        const TickTime duration = stream.mMedia->GetStream(stream.mMediaType)->GetDuration();
        if (!stream.mMedia->IsInfinite() && duration != kStillMediaDuration) end = std::max(end, duration);
    }
    return end;
}

// The rate and the timecode are those of the pictures, or else of the first sound.
static void DescribeFilm(const IClipLoggingInfoRef& ioLoggingInfo, const std::vector<NewStream>& inStreams,
                         const FrameRate& inDefaultRate, const TimeDisplay& inDefaultDisplay)
{
    const IMediaRef& media = inStreams[0].mMedia;
    DescribeMedia(ioLoggingInfo, media, /*inHasVideo=*/inStreams.front().mMediaType == kMediaType_Video,
                  /*inHasAudio=*/inStreams.back().mMediaType == kMediaType_Audio);
    const IVideoStreamRef videoStream(media->GetStream(kMediaType_Video));
    const IAudioStreamRef audioStream(media->GetStream(kMediaType_Audio));
    const FrameRate frameRate = videoStream   ? videoStream->GetFrameRate()
                                : audioStream ? audioStream->GetFrameRate()
                                              : inDefaultRate;
    TimeDisplay timeDisplay =
        qelmediatypes::TimeDisplayFromFrameRate(frameRate, IsDropFrame(media, /*inDefault=*/false));
    if (timeDisplay == qelmediatypes::kTimeDisplay_None) timeDisplay = inDefaultDisplay;
    ioLoggingInfo->SetMediaFrameRate(frameRate);
    if (timeDisplay != qelmediatypes::kTimeDisplay_None) ioLoggingInfo->SetTimecodeFormat(timeDisplay);
}

void MasterClip::UpdateClipsFromMedia(const std::vector<IMediaRef>& inMedia, const TimeDisplay& inTimeDisplay,
                                      const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                                      bool inAlignByTimecode)
{
    if (!inMedia.empty())
        ChangeModel(GetDataLock(), [&] {
            FollowMedia(inMedia, inTimeDisplay, inVideoFrameRate, inAudioFrameRate, inAlignByTimecode);
        });
}

IClipRef MasterClip::TakeClip(const IMediaRef& inMedia, const ITransactionRef& inSteps)
{
    NameStreams(inSteps);
    const FilmStream film = GetFilmStream(GetContent(kMediaType_Audio, 0));
    std::vector<NewStream> stream{{kMediaType_Audio, inMedia, film.mRecorder, film.mMoved}};
    for (const IClipRef& clip : mWaitingClips) {
        const FilmStream former = GetFilmStream(clip->GetContent());
        if (clip->GetMediaType() == kMediaType_Audio && former.mRecorder == film.mRecorder &&
            former.mNumber == GetNumberInFile(inMedia))
            stream[0].mClip = clip;
    }
    std::vector<IClipRef> filmClips = GetFilmClips();
    std::ranges::stable_partition( // so that it has the points of the other sound
        filmClips, [](const IClipRef& inClip) { return inClip->GetMediaType() == kMediaType_Audio; });
    const FrameRate frameRate = IAudioStreamRef(inMedia->GetStream(kMediaType_Audio))->GetFrameRate();
    const TransactionRef steps = Transaction::Create();
    const OnFailure takeBack([&] { steps->TakeBack(); });
    const IClipRef clip = TakeStreams(stream, filmClips, /*inIsFirstFilm=*/false, frameRate, frameRate, steps)[0];
    AddStep(inSteps, StayLinked{steps});
    return clip;
}

void MasterClip::FollowMedia(const std::vector<IMediaRef>& inMedia, const TimeDisplay& inTimeDisplay,
                             const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                             bool inAlignByTimecode)
{
    const TransactionRef steps = Transaction::Create();
    const OnFailure takeBack([&] { steps->TakeBack(); });
    NameStreams(steps);
    const std::vector<IClipRef> filmClips = GetFilmClips();
    FilmFiles files = mFilmFiles;
    for (const IClipRef& clip : filmClips) files.Add(clip->GetContent());
    std::vector<NewStream> streams = FindStreams(inMedia, filmClips, files, inAlignByTimecode);
    if (streams.empty()) return;

    const SourceChannelMappings formerMappings = GetSourceChannelMappings();
    const std::vector<IClipRef> clips =
        TakeStreams(streams, filmClips, /*inIsFirstFilm=*/files.IsEmpty(), inVideoFrameRate, inAudioFrameRate, steps);
    std::vector<IClipRef> waitingClips = filmClips;
    std::erase_if(waitingClips,
                  [&](const IClipRef& inClip) { return std::ranges::find(clips, inClip) != clips.end(); });
    for (const IClipRef& clip : waitingClips) SetWaiting(IContentPrivateRef(clip->GetContent()), true).Commit(steps);

    ClipChannelGrouping grouping = mChannelGrouping;
    std::vector<ClipChannelGrouping> formerGroupings = mFormerGroupings;
    std::vector<IClipRef> sounds = clips;
    std::erase_if(sounds, [](const IClipRef& inClip) { return inClip->GetMediaType() != kMediaType_Audio; });
    const bool hasNewGroups = grouping.Follow(formerMappings, MapChannels(sounds), formerGroupings);
    if (hasNewGroups || sounds != GetClips(kMediaType_Audio)) FindGroups(grouping.mGroups, sounds, steps);

    IClipLoggingInfoRef loggingInfo = GetLoggingInfo();
    if (!loggingInfo) loggingInfo = MakeObject<ClipLoggingInfo>();
    DescribeFilm(loggingInfo, streams, inVideoFrameRate, inTimeDisplay);
    Notify(MasterClipClipChangedMessage(this));
    AddMissingComponentChains(clips);
    MessagePool::RequireAllMessages();
    ReplaceClips(clips);
    // Nothing fails from here on.
    mWaitingClips = std::move(waitingClips);
    mKnownStreamCount = CountStreamsOfFile();
    mFilmFiles = std::move(files);
    mLoggingInfo = loggingInfo;
    mChannelGrouping = std::move(grouping);
    mFormerGroupings = std::move(formerGroupings);
}

std::vector<IClipRef> MasterClip::TakeStreams(std::vector<NewStream>& ioStreams,
                                              const std::vector<IClipRef>& inFilmClips, bool inIsFirstFilm,
                                              const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                                              const ITransactionRef& inSteps) const
{
    const std::vector<IClipRef> formerClips = GetClips(kMediaType_Any),
                                childClips = GetChildClips(/*inInUseOnly=*/false);
    const ClipRef first(inFilmClips.empty() ? IClipRef() : inFilmClips[0]);
    const IContentRef film = first ? first->GetContent() : IContentRef();
    const FilmPart part(film);
    const bool wasStill = IsStill(film);
    const TickTime stillLength = GetDefaultStillLength(
        first && first->GetMediaType() == kMediaType_Video ? first->GetFrameRate() : inVideoFrameRate);
    std::vector<IClipRef> clips;
    for (NewStream& stream : ioStreams) {
        if (stream.mClip) {
            PutBehindContent(stream, part, inIsFirstFilm, inFilmClips, inSteps);
        } else {
            const IContentRef content = CreateContent(stream, part);
            ReplaceSequence(content, formerClips, childClips, inSteps);
            const bool isVideo = stream.mMediaType == kMediaType_Video;
            stream.mClip = CreateClip(content, isVideo ? inVideoFrameRate : inAudioFrameRate);
        }
        const ClipRef clip(stream.mClip);
        const bool isNew = std::ranges::find(formerClips, stream.mClip) == formerClips.end();
        if (isNew && first) PlaySamePart(clip, first, inSteps);
        FollowPoints(clip, wasStill, stillLength, GetEnd(ioStreams), inSteps);
        clips.push_back(stream.mClip);
    }
    return clips;
}

}
