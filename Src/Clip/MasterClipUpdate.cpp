#include "ClipLoggingInfo.h"
#include "ClipMedia.h"
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Clip/MasterClip.h>
#include <Clip/VideoClip.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/MessagePool.h>
#include <Core/Transaction.h>
#include <Marker/ShiftInFile.h>
#include <Sequence/Nesting.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <optional>
#include <set>

// Other media or sequences behind the same master clip. Its child clips follow.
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
}

// The history doesn't keep a link, but it has steps too: without memory for all of them they are taken back.
namespace {
/// The clips that play the content hear of its other media or sequence.
struct ExchangeTarget {
    IContentRef mContent;
    UlvoUnknownRef mTarget;
    TickTime mDuration;
    TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid; // the boundaries

    void Do()
    {
        const IContentPrivateRef content(mContent);
        const ISequenceRef sequence = GetPlayedSequence(mContent);
        UlvoUnknownRef former = sequence ? UlvoUnknownRef(sequence) : UlvoUnknownRef(GetPlayedMedia(mContent));
        content->SetTarget(mTarget);
        mTarget = std::move(former);
        TickTime start = kTime_Invalid, end = kTime_Invalid;
        mContent->GetBoundaries(start, end);
        content->SetBoundaries(kTime_Invalid, kTime_Invalid, /*inNotify=*/false);
        const TickTime duration = content->GetKnownDuration();
        content->SetOriginalDuration(std::exchange(mDuration, duration));
        content->SetBoundaries(std::exchange(mStart, start), std::exchange(mEnd, end), /*inNotify=*/true);
    }
    void Undo() { Do(); }
};

/// Clips that have it on a channel alone hear of it too.
struct SetWaiting {
    IContentRef mContent;
    bool mIsWaiting;
    void Do()
    {
        const bool wasWaiting = IContentPrivateRef(mContent)->IsWaiting();
        if (mIsWaiting == wasWaiting) return;
        IContentPrivateRef(mContent)->SetWaiting(std::exchange(mIsWaiting, wasWaiting));
        NodeRef(mContent)->Notify(ContentChangedMessage(mContent, kTime_Min, kTime_Max));
    }
    void Undo() { Do(); }
};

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

using SetRange = SetValueAction<&Clip::GetRange, &Clip::SetRange>;
using SetKnownFilm = SetValueAction<&IContentPrivate::GetKnownFilm, &IContentPrivate::SetKnownFilm>;
using SetGroupIndex = SetValueAction<&AudioClip::GetSecondaryIndex, &AudioClip::SetSecondaryIndex>;
}

// The clips that play the content, but for those of the master clip itself: its child clips, and others that may be
// detached or filed under another master clip.
static std::vector<ClipRef> GetPlacedClips(const IContentRef& inContent, const std::vector<IClipRef>& inOwnClips)
{
    std::vector<ClipRef> placedClips;
    for (const NodeRef& parent : NodeRef(inContent)->GetParents()) {
        const ClipRef clip(parent);
        if (clip && std::ranges::find(inOwnClips, IClipRef(clip)) == inOwnClips.end()) placedClips.push_back(clip);
    }
    return placedClips;
}

// Also on a channel of another clip.
static bool IsPlayedElsewhere(const IContentRef& inContent, const std::vector<IClipRef>& inOwnClips)
{
    return std::ranges::any_of(NodeRef(inContent)->GetParents(), [&](const NodeRef& inParent) {
        return std::ranges::find(inOwnClips, IClipRef(inParent)) == inOwnClips.end();
    });
}

static bool CanPlay(const IClipRef& inClip, const UlvoUnknownRef& inTarget)
{
    if (inClip->GetContent()->GetContentType() == kContentType_Sequence) {
        const ISequenceRef sequence(inTarget);
        return sequence && sequence->GetTrackGroup(inClip->GetMediaType());
    }
    const IMediaRef media(inTarget);
    return media && media->HasStream(inClip->GetMediaType());
}

// What the clip and its child clips play: each use of a sequence has a content of its own.
static std::vector<IContentRef> GetContentsOfUses(const IClipRef& inClip, const std::vector<IClipRef>& inChildClips)
{
    std::vector<IContentRef> contents{inClip->GetContent()};
    const ISequenceRef sequence = GetPlayedSequence(contents[0]);
    for (const IClipRef& child : inChildClips)
        if (sequence && child->GetMediaType() == inClip->GetMediaType() &&
            GetPlayedSequence(child->GetContent()) == sequence)
            contents.push_back(child->GetContent());
    return contents;
}

static bool PlaysSameFile(const IMediaRef& inMedia, const IMediaRef& inOther)
{
    if (!inMedia || !inOther) return false;
    return inMedia == inOther || (inMedia->IsFileBased() && inMedia->GetFilePath() == inOther->GetFilePath());
}

static bool PlaysSameFile(const IContentRef& inContent, const UlvoUnknownRef& inTarget)
{
    const ISequenceRef sequence = GetPlayedSequence(inContent);
    return sequence ? sequence == ISequenceRef(inTarget)
                    : PlaysSameFile(GetPlayedMedia(inContent), IMediaRef(inTarget));
}

// Has a content play the whole of another target. The clips that play it keep their pictures if that has them.
static void PlayWhole(const IContentRef& inContent, const UlvoUnknownRef& inTarget, const TickTime& inDuration,
                      const std::vector<IClipRef>& inOwnClips, const ITransactionRef& inSteps)
{
    const bool isSame = PlaysSameFile(inContent, inTarget);
    const TickTime shift = isSame ? GetStartInFile(inContent) : kTime_Zero;
    for (const ClipRef& clip : GetPlacedClips(inContent, inOwnClips)) clip->PlayInstead({}, shift, inSteps);
    KeepChannelsInStep(inContent, shift, inSteps);
    if (!isSame) {
        KnownFilm film; // begins where its media does
        film.mStreamNumber = IContentPrivateRef(inContent)->GetKnownFilm().mStreamNumber;
        SetKnownFilm(IContentPrivateRef(inContent), film).Commit(inSteps);
    }
    AddStep(inSteps, ExchangeTarget{inContent, inTarget, inDuration});
}

void MasterClip::UpdateClips(const std::map<IClipRef, UlvoUnknownRef>& inTargetObjectMap,
                             const TickTime& inMarkerOffset, const TickTime& inDuration, bool inKeepVideo,
                             bool inKeepAudio)
{
    std::vector<IClipRef> keptClips, droppedClips;
    for (const IClipRef& clip : GetClips(kMediaType_Any)) {
        const bool isKept = clip->GetMediaType() == kMediaType_Video ? inKeepVideo : inKeepAudio;
        (isKept ? keptClips : droppedClips).push_back(clip);
    }
    // All targets are checked first, so that nothing has changed when one can't be played.
    for (const IClipRef& clip : keptClips) {
        const auto pos = inTargetObjectMap.find(clip);
        QELCORE_ASSERT(pos != inTargetObjectMap.end());
        const bool canPlay = pos != inTargetObjectMap.end() && CanPlay(clip, pos->second);
        QELCORE_CONTRACT(canPlay, "sequence != 0", qelcore::config::kInputContractViolation);
        RequireNoCircle(*this, pos->second);
    }

    const bool isSameFilm = std::ranges::all_of(keptClips, [&](const IClipRef& inClip) {
        return PlaysSameFile(inClip->GetContent(), inTargetObjectMap.at(inClip));
    });
    ChangeModel(GetDataLock(), [&] {
        const TransactionRef steps = Transaction::Create();
        const OnFailure takeBack([&] { steps->TakeBack(); });
        const std::vector<IClipRef> childClips = GetChildClips(/*inInUseOnly=*/false);
        for (const IClipRef& clip : keptClips) {
            const ClipRef keptClip(clip);
            const std::vector<IContentRef> contents = GetContentsOfUses(clip, childClips);
            for (const IContentRef& content : contents)
                PlayWhole(content, inTargetObjectMap.at(clip), inDuration, keptClips, steps);
            SetRange(keptClip, {kTime_Invalid, kTime_Invalid, clip->GetPlayBackwards()}).Commit(steps);
            keptClip->GetMarkers()->CreateOffsetMarkersWithNativeTimeAction(inMarkerOffset)->Commit(steps);
            keptClip->FollowContent();
            for (const IContentRef& content : contents)
                for (const ClipRef& placed : GetPlacedClips(content, keptClips)) placed->FollowContent();
        }
        mWaitingContents.reserve(mWaitingContents.size() + droppedClips.size());
        MessagePool::RequireAllMessages();
        ReplaceClips(keptClips);
        if (!isSameFilm) mLinkedFiles.clear();
        for (const IClipRef& clip : droppedClips) {
            const IContentRef content = clip->GetContent();
            if (IsPlayedElsewhere(content, droppedClips)) { // and goes on, until a link brings the stream back
                if (GetPlayedMedia(content)) mWaitingContents.push_back(content);
                continue;
            }
            IContentPrivateRef(content)->ReleaseReferences();
            IContentPrivateRef(content)->SetWaiting(true); // the history may bring it back on a channel
        }
    });
}

// How much of its tape a film plays in a second: the user may have given it another frame rate.
static double GetTapeSpeed(const IMediaRef& inMedia)
{
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
        if (const IMediaStreamRef stream = inMedia->GetStream(mediaType); stream && stream->IsFrameRateOverridden())
            return stream->GetOverriddenFrameRate().GetValue() / stream->GetNativeFrameRate().GetValue();
    return 1.0;
}

static KnownFilm GetKnownFilm(const IContentRef& inContent) // with all that its media tells
{
    const IContentPrivateRef content(inContent);
    const IMediaRef media = GetPlayedMedia(inContent);
    KnownFilm film = content->GetKnownFilm();
    if (film.mTimecode == kTime_Invalid)
        film = {media->GetStart(), content->GetKnownDuration(), GetTapeSpeed(media), film.mStreamNumber};
    if (film.mStreamNumber < 0) film.mStreamNumber = static_cast<SInt32>(media->GetStreamNumber());
    return film;
}

// How all that plays a film follows a link to other media. A content stands for one stream of the film: a link finds
// that stream in the new file and puts it behind the content, so each clip and each channel goes on with what it played.
// The content of a stream that is gone waits for a link that brings it back. In a file that the film has had before,
// pictures lie where they did. In another one they keep their timecode, or else their time in the file. All sound stays
// in step with them. In a still they lie an hour later, and what plays it knows the film that it came in place of.
namespace {
struct NewStream {
    Guid mMediaType;
    IMediaRef mMedia;
    IContentRef mContent; // that stands for it; empty until it has one

    IMediaStreamRef GetStream() const { return mMedia->GetStream(mMediaType); }
    SInt32 GetNumber() const { return static_cast<SInt32>(mMedia->GetStreamNumber()); }
    bool HasNumberOf(const IContentRef& inContent) const
    {
        return GetKnownFilm(inContent).mStreamNumber == GetNumber();
    }
    bool IsStill() const
    {
        const IVideoStreamRef pictures(GetStream());
        return mMedia->IsInfinite() &&
               (!pictures || pictures->GetDuration() == kStillMediaDuration || pictures->IsStill());
    }
};
using NewStreams = std::vector<NewStream>;

TickTime GetLeadInStill(const ClipRef& inClip)
{
    return IsStill(inClip->GetContent()) ? GetStillShift(inClip->GetFrameRate()) : kTime_Zero;
}

// Where the pictures and the sound of a film lie in a new file.
struct NewPlaces {
    TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid; // the part of the film that its clips play
    KnownFilm mFilm;                                       // without a timecode if it has always been a still
    TickTime mShift;                                       // how much later the pictures lie there
    TickTime mNewTimecode;                                 // at which the new pictures begin
    bool mIsRight = false;                                 // clips lie right in the new file
    bool mLacksPart = false;                               // of what its clips play, by their timecodes
    std::vector<MasterClip::LinkedFile> mLinkedFiles;      // the new one is the first

    /// How much later than the pictures the stream begins by its timecode, if it comes from a recorder with a clock of its
    /// own. Only a file in which clips are right tells that of a stream that is in step.
    TickTime GetClock(const NewStream& inStream) const
    {
        const bool isInStep = inStream.mContent && !IContentPrivateRef(inStream.mContent)->IsWaiting();
        return isInStep && !mIsRight ? GetKnownFilm(inStream.mContent).mTimecode - mFilm.mTimecode
                                     : inStream.mMedia->GetStart() - mNewTimecode;
    }
    /// How much later the content of the stream plays the same.
    TickTime GetShift(const NewStream& inStream) const
    {
        const TickTime shift = GetStartInFile(inStream.mContent) - (mStart == kTime_Invalid ? kTime_Zero : mStart);
        if (mFilm.mTimecode == kTime_Invalid) return shift;
        const TickTime formerClock = GetKnownFilm(inStream.mContent).mTimecode - mFilm.mTimecode;
        return shift + mShift + (formerClock - GetClock(inStream)) / mFilm.mTapeSpeed;
    }
    /// What those who play the stream know their film by from now on.
    KnownFilm GetNewFilm(const NewStream& inStream) const
    {
        const KnownFilm former = inStream.mContent ? GetKnownFilm(inStream.mContent) : mFilm;
        KnownFilm film;
        if (mFilm.mTimecode != kTime_Invalid) {
            const TickTime begin = mLacksPart ? mFilm.mTimecode - mShift * mFilm.mTapeSpeed : mNewTimecode;
            const TickTime timecode = begin + GetClock(inStream);
            if (mLacksPart || timecode != inStream.mMedia->GetStart())
                film = {timecode, former.mDuration, former.mTapeSpeed};
        }
        if (inStream.mContent && former.mStreamNumber != inStream.GetNumber())
            film.mStreamNumber = former.mStreamNumber;
        return film;
    }
    /// How much later one of its clips does.
    TickTime GetShift(const NewStream& inStream, const ClipRef& inClip) const
    {
        const bool leavesStill = IsStill(inClip->GetContent()) && !inStream.IsStill();
        if (leavesStill && mFilm.mTimecode == kTime_Invalid) return -inClip->GetRange().mStart;
        const TickTime later = inStream.IsStill() ? GetStillShift(inClip->GetFrameRate()) : kTime_Zero;
        return GetShift(inStream) + later - GetLeadInStill(inClip);
    }
};
}

// The pictures first: the stream that the film has had, or else the file's first.
static NewStreams ChooseStreams(const std::vector<IMediaRef>& inMedia, const std::vector<IContentRef>& inContents)
{
    NewStreams pictures, streams;
    for (const IMediaRef& media : inMedia) {
        if (media->HasStream(kMediaType_Video)) pictures.push_back({kMediaType_Video, media, {}});
        if (media->HasStream(kMediaType_Audio)) streams.push_back({kMediaType_Audio, media, {}});
    }
    if (pictures.empty()) return streams;
    const auto known = std::ranges::find_if(pictures, [&](const NewStream& inStream) {
        return std::ranges::any_of(inContents, [&](const IContentRef& inContent) {
            return inContent->GetMediaType() == kMediaType_Video && inStream.HasNumberOf(inContent);
        });
    });
    streams.insert(streams.begin(), known == pictures.end() ? pictures[0] : *known);
    return streams;
}

// Gives each stream the content of its number, and pictures any. Files of one stream each number them alike: the rest then
// takes the first that is left, but none that waits for its own stream. Those that no stream takes stay in the list.
static void FindContents(NewStreams& ioStreams, std::vector<IContentRef>& ioContents)
{
    const auto isTaken = [&](SInt32 inNumber) {
        return std::ranges::any_of(ioStreams, [&](const NewStream& inStream) {
            return inStream.mMediaType == kMediaType_Audio && inStream.mContent && inStream.GetNumber() == inNumber;
        });
    };
    for (const bool hasItsNumber : {true, false}) {
        for (NewStream& stream : ioStreams) {
            if (stream.mContent) continue;
            const auto found = std::ranges::find_if(ioContents, [&](const IContentRef& inContent) {
                if (inContent->GetMediaType() != stream.mMediaType) return false;
                if (hasItsNumber) return stream.HasNumberOf(inContent);
                const bool isNumbered = !isTaken(stream.GetNumber()) && !isTaken(GetKnownFilm(inContent).mStreamNumber);
                return stream.mMediaType == kMediaType_Video ||
                       (!isNumbered && !IContentPrivateRef(inContent)->IsWaiting());
            });
            if (found == ioContents.end()) continue;
            stream.mContent = *found;
            ioContents.erase(found);
        }
    }
}

// Whether the new media have all that the clip plays, if its film begins so much later on the tape than it knows.
static bool HasTimecodesOf(const ClipRef& inClip, const TickTime& inLater, const IMediaRef& inNewMedia,
                           const TickTime& inNewDuration)
{
    const IContentRef content = inClip->GetContent();
    const KnownFilm film = GetKnownFilm(content);
    const auto getPlace = [&](const TickTime& inTime) { // of the nearest picture that there was
        return film.mTimecode + inLater - inNewMedia->GetStart() +
               (GetStartInFile(content) + std::min(std::max(inTime, kTime_Zero), film.mDuration)) * film.mTapeSpeed;
    };
    const auto [playedStart, playedEnd] = inClip->GetPlayedContent();
    const TickTime lead = GetLeadInStill(inClip);
    const TickTime halfFrame = TickTime(1, qelmediatypes::kFrameRate_23976) / 2; // edits end clips on the nearest frame
    return getPlace(playedStart - lead) >= -halfFrame &&
           getPlace(playedEnd - lead) <= inNewDuration * film.mTapeSpeed + halfFrame;
}

// It plays the same part of the film as the others.
static IClipRef CreateClip(const IContentRef& inContent, const FrameRate& inFrameRate, const ClipRef& inOther)
{
    const ClipRef clip(inContent->GetMediaType() == kMediaType_Video
                           ? IClipRef(VideoClip::Create(inContent, inFrameRate))
                           : IClipRef(AudioClip::Create(IAudioRenderableRef(inContent), inFrameRate)));
    if (inOther) {
        const ClipRange range = inOther->GetRange();
        clip->SetPlaybackSpeedInternal(inOther->GetPlaybackSpeed());
        clip->SetRange({range.mStart, range.mEnd, range.mPlayBackwards});
    }
    return clip;
}

// A still has no end, so a clip that has none either gets one of the master clip's own. It means nothing in a film.
static void FollowStill(const ClipRef& inClip, bool inWasStill, const TickTime& inStillLength,
                        const ITransactionRef& inSteps)
{
    const bool isStill = IsStill(inClip->GetContent());
    if (isStill == inWasStill) return;
    ClipRange range = inClip->GetRange();
    const TickTime start = std::max(range.mStart, kTime_Zero), end = start + inStillLength;
    if (isStill && range.mEnd == kTime_Invalid) range = {start, end, range.mPlayBackwards, range.mMoved};
    else if (!isStill && range.mEnd == end)
        range = {start == kTime_Zero ? kTime_Invalid : start, kTime_Invalid, range.mPlayBackwards, range.mMoved};
    SetRange(inClip, range).Commit(inSteps);
}

// The group that plays a channel of the clip, or else the first.
static UInt32 FindGroup(const AudioClipRef& inClip, const ClipChannelGroups& inGroups,
                        const std::vector<IClipRef>& inSounds)
{
    const SecondaryContents played = inClip->GetSecondaryContents();
    const auto isPlayed = [&](const ClipChannel& inChannel) {
        const auto source = static_cast<std::size_t>(inChannel.mSourceClipIndex);
        return source < inSounds.size() && std::ranges::any_of(played, [&](const auto& inPlayed) {
                   return inPlayed->GetAssignedContent() == inSounds[source]->GetContent() &&
                          inPlayed->GetChannelIndex() == inChannel.mSourceChannelIndex;
               });
    };
    for (UInt32 index = 0; index < inGroups.size(); ++index)
        if (std::ranges::any_of(inGroups[index].mClipChannels, isPlayed)) return index;
    return 0;
}

static void ForgetPointsBeyond(const TickTime& inEnd, const std::vector<IClipRef>& inClips,
                               const ITransactionRef& inSteps)
{
    for (const IClipRef& ownClip : inClips) {
        const ClipRef clip(ownClip);
        ClipRange range = clip->GetRange();
        if (range.mStart >= inEnd) range.mStart = kTime_Invalid;
        if (range.mEnd > inEnd) range.mEnd = kTime_Invalid;
        SetRange(clip, range).Commit(inSteps);
    }
}

// Logs the rate of the pictures of inMedia, or else that of the sound of inAudioMedia, and the timecode for that rate.
static void DescribeTimecode(const IClipLoggingInfoRef& ioLoggingInfo, const IMediaRef& inMedia,
                             const IMediaRef& inAudioMedia, const FrameRate& inDefaultRate,
                             const TimeDisplay& inDefaultDisplay)
{
    const IVideoStreamRef videoStream(inMedia->GetStream(kMediaType_Video));
    const IAudioStreamRef audioStream(inAudioMedia->GetStream(kMediaType_Audio));
    const FrameRate frameRate = videoStream   ? videoStream->GetFrameRate()
                                : audioStream ? audioStream->GetFrameRate()
                                              : inDefaultRate;
    const bool isDropFrame = IsDropFrame(inMedia, /*inDefault=*/false);
    TimeDisplay timeDisplay = qelmediatypes::TimeDisplayFromFrameRate(frameRate, isDropFrame);
    if (timeDisplay == qelmediatypes::kTimeDisplay_None) timeDisplay = inDefaultDisplay;
    ioLoggingInfo->SetMediaFrameRate(frameRate);
    if (timeDisplay != qelmediatypes::kTimeDisplay_None) ioLoggingInfo->SetTimecodeFormat(timeDisplay);
}

// Each group takes over what was assigned in the former group of its index, unless the new media lacks that channel.
static void KeepAssignedChannels(ClipChannelGroups& ioGroups, const ClipChannelGroups& inFormerGroups,
                                 const SourceChannelMappings& inMappings)
{
    for (std::size_t index = 0; index < ioGroups.size(); ++index) {
        std::vector<ClipChannel>& channels = ioGroups[index].mClipChannels;
        const std::vector<ClipChannel>& formerChannels = inFormerGroups[index].mClipChannels;
        for (std::size_t place = 0; place < std::min(channels.size(), formerChannels.size()); ++place) {
            const ClipChannel& former = formerChannels[place];
            const bool isSilent = former.mSourceClipIndex < 0 || former.mSourceChannelIndex < 0;
            if (isSilent || IsMapped(former, inMappings)) channels[place] = former;
        }
    }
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

// The timecode at which the film begins, if the new media have all that its clips in use play by that. It is the one that
// it has now, or else that of a file in which they were right: a copy may have none. All move then or none: sound that
// goes on beyond its pictures would else lose them.
static std::optional<TickTime> FindTimecode(const NewStreams& inStreams, const KnownFilm& inFilm,
                                            const std::vector<MasterClip::LinkedFile>& inFiles,
                                            const TickTime& inLongest, const std::vector<IClipRef>& inFormerClips)
{
    if (inFilm.mTapeSpeed != GetTapeSpeed(inStreams[0].mMedia)) return std::nullopt;
    const auto hasAllFrom = [&](const TickTime& inTimecode) {
        return std::ranges::all_of(inStreams, [&](const NewStream& inStream) {
            return !inStream.mContent ||
                   std::ranges::all_of(GetPlacedClips(inStream.mContent, inFormerClips), [&](const ClipRef& inPlaced) {
                       return !inPlaced->IsInUse() ||
                              HasTimecodesOf(inPlaced, inTimecode - inFilm.mTimecode, inStream.mMedia, inLongest);
                   });
        });
    };
    if (hasAllFrom(inFilm.mTimecode)) return inFilm.mTimecode;
    for (const MasterClip::LinkedFile& file : inFiles)
        if (const TickTime timecode = file.mStart - file.mMoved * inFilm.mTapeSpeed;
            file.mIsRight && hasAllFrom(timecode))
            return timecode;
    return std::nullopt;
}

static bool WasAlwaysStill(const IContentRef& inContent)
{
    return IsStill(inContent) && IContentPrivateRef(inContent)->GetKnownFilm().mTimecode == kTime_Invalid;
}

static NewPlaces FindPlaces(const NewStreams& inStreams, const IContentRef& inFilm, const TickTime& inLongest,
                            const std::vector<IClipRef>& inFormerClips, bool inAlignByTimecode,
                            std::vector<MasterClip::LinkedFile> inLinkedFiles)
{
    NewPlaces places;
    std::vector<MasterClip::LinkedFile>& files = places.mLinkedFiles = std::move(inLinkedFiles);
    if (inStreams.empty() || WasAlwaysStill(inFilm)) return places;
    places.mFilm = GetKnownFilm(inFilm);
    places.mNewTimecode = inStreams[0].mMedia->GetStart();
    const auto describe = [](const IMediaRef& inMedia) {
        return MasterClip::LinkedFile{inMedia->GetStart(), inMedia->GetDuration(), kTime_Zero};
    };
    MasterClip::LinkedFile present = describe(GetPlayedMedia(inFilm));
    if (files.empty()) files.push_back(present);
    else if (!IsStill(inFilm)) { // it may have grown since it was linked
        present.mIsRight = files.front().mIsRight;
        files.front() = present;
    }
    places.mLacksPart = std::ranges::any_of(inStreams, &NewStream::IsStill);
    if (places.mLacksPart) return places;
    MasterClip::LinkedFile file = describe(inStreams[0].mMedia);
    const auto former = std::ranges::find_if(files, [&](const MasterClip::LinkedFile& inFormer) {
        return inFormer.mStart == file.mStart && inFormer.mDuration == file.mDuration;
    });
    const bool isKnown = former != files.end(), wasRight = isKnown && former->mIsRight;
    const bool looksForTimecode = inAlignByTimecode && !wasRight;
    const std::optional<TickTime> timecode =
        looksForTimecode ? FindTimecode(inStreams, places.mFilm, files, inLongest, inFormerClips) : std::nullopt;
    places.mLacksPart = looksForTimecode && !timecode;
    if (timecode) places.mShift = (*timecode - file.mStart) / places.mFilm.mTapeSpeed;
    else if (isKnown) places.mShift = -former->mMoved;
    file.mIsRight = places.mIsRight = wasRight || timecode;
    if (isKnown) files.erase(former);
    for (MasterClip::LinkedFile& other : files) other.mMoved += places.mShift;
    files.insert(files.begin(), file);
    return places;
}

// Puts the stream behind its content. All that plays this goes on with the same pictures and sound.
static void PutBehindContent(const NewStream& inStream, const NewPlaces& inPlaces,
                             const std::vector<IClipRef>& inFormerClips, const ITransactionRef& inSteps)
{
    const IContentRef& content = inStream.mContent;
    for (const ClipRef& placed : GetPlacedClips(content, inFormerClips)) {
        SetRange(placed, placed->RangeWithEnds()).Commit(inSteps);
        placed->PlayInstead({}, inPlaces.GetShift(inStream, placed), inSteps);
    }
    KeepChannelsInStep(content, inPlaces.GetShift(inStream), inSteps);
    KnownFilm knownFilm = inPlaces.GetNewFilm(inStream);
    if (!IsPlayedElsewhere(content, inFormerClips))
        knownFilm.mStreamNumber = -1; // clips to come play what is there now
    SetKnownFilm(IContentPrivateRef(content), knownFilm).Commit(inSteps);
    AddStep(inSteps, SetWaiting{content, false});
    AddStep(inSteps, ExchangeTarget{content, UlvoUnknownRef(inStream.mMedia), inStream.GetStream()->GetDuration(),
                                    inPlaces.mStart, inPlaces.mEnd});
}

// A sequence that has been rendered: all its uses go to the new content.
static void ReplaceSequence(const NewStream& inStream, const std::vector<IClipRef>& inFormerClips,
                            const std::vector<IClipRef>& inChildClips, const ITransactionRef& inSteps)
{
    const auto former = std::ranges::find_if(inFormerClips, [&](const IClipRef& inClip) {
        return inClip->GetMediaType() == inStream.mMediaType && GetPlayedSequence(inClip->GetContent());
    });
    if (former == inFormerClips.end()) return;
    for (const IContentRef& content : GetContentsOfUses(*former, inChildClips))
        for (const ClipRef& placed : GetPlacedClips(content, inFormerClips))
            placed->PlayInstead({{content, inStream.mContent}}, kTime_Zero, inSteps);
}

MasterClip::StreamPlace MasterClip::FindPlaceOfWaiting(const IContentRef& inContent) const
{
    const IContentRef film = GetContent(kMediaType_Any, 0);
    const KnownFilm waiting = GetKnownFilm(inContent), present = film ? GetKnownFilm(film) : waiting;
    return {static_cast<UInt32>(waiting.mStreamNumber),
            GetStartInFile(inContent) - GetStartInFile(film) +
                (waiting.mTimecode - present.mTimecode) / present.mTapeSpeed};
}

IContentRef MasterClip::TakeWaitingContent(const IMediaRef& inMedia, const ITransactionRef& inSteps)
{
    struct ExchangeWaitingContents {
        MasterClipRef mMasterClip;
        std::vector<IContentRef> mContents;
        void Do() { mMasterClip->mWaitingContents.swap(mContents); }
        void Undo() { Do(); }
    };
    NewStream stream{kMediaType_Audio, inMedia, {}};
    std::vector<IContentRef> contents = mWaitingContents;
    const auto found = std::ranges::find_if(contents, [&](const IContentRef& inContent) {
        return inContent->GetMediaType() == kMediaType_Audio && stream.HasNumberOf(inContent);
    });
    if (found == contents.end()) return {};
    stream.mContent = *found;
    contents.erase(found);
    const IContentRef film = GetContent(kMediaType_Audio, 0);
    NewPlaces places;
    film->GetBoundaries(places.mStart, places.mEnd);
    places.mFilm = GetKnownFilm(film);
    places.mNewTimecode = inMedia->GetStart();
    places.mLacksPart = IContentPrivateRef(film)->GetKnownFilm().mTimecode != kTime_Invalid;
    AddStep(inSteps, ExchangeWaitingContents{this, std::move(contents)});
    PutBehindContent(stream, places, GetClips(kMediaType_Any), inSteps);
    return stream.mContent;
}

void MasterClip::FollowMedia(const std::vector<IMediaRef>& inMedia, const TimeDisplay& inTimeDisplay,
                             const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                             bool inAlignByTimecode)
{
    const std::vector<IClipRef> formerClips = GetClips(kMediaType_Any),
                                childClips = GetChildClips(/*inInUseOnly=*/false);
    std::vector<IContentRef> contents; // in the end those that wait
    for (const IClipRef& clip : formerClips)
        if (GetPlayedMedia(clip->GetContent())) contents.push_back(clip->GetContent());
    const ClipRef firstClip(contents.empty() ? IClipRef() : formerClips[0]);
    contents.insert(contents.end(), mWaitingContents.begin(), mWaitingContents.end());
    const IContentRef film = contents.empty() ? IContentRef() : contents[0];
    const bool isPlaced = std::ranges::any_of(
        contents, [&](const IContentRef& inContent) { return IsPlayedElsewhere(inContent, formerClips); });
    NewStreams streams = ChooseStreams(inMedia, contents);
    FindContents(streams, contents);

    IClipLoggingInfoRef loggingInfo = GetLoggingInfo();
    if (!streams.empty()) {
        const IMediaRef& media = streams[0].mMedia;
        if (!loggingInfo) loggingInfo = MakeObject<ClipLoggingInfo>();
        DescribeMedia(loggingInfo, media, /*inHasVideo=*/streams.front().mMediaType == kMediaType_Video,
                      /*inHasAudio=*/streams.back().mMediaType == kMediaType_Audio);
        DescribeTimecode(loggingInfo, media, inMedia[0], inVideoFrameRate, inTimeDisplay);
    }

    TickTime longest; // zero for stills
    for (const NewStream& stream : streams)
        if (!stream.mMedia->IsInfinite() && stream.GetStream()->GetDuration() != kStillMediaDuration)
            longest = std::max(longest, stream.GetStream()->GetDuration());
    NewPlaces places =
        isPlaced ? FindPlaces(streams, film, longest, formerClips, inAlignByTimecode, mLinkedFiles) : NewPlaces();
    if (film) film->GetBoundaries(places.mStart, places.mEnd);

    const TransactionRef steps = Transaction::Create();
    const OnFailure takeBack([&] { steps->TakeBack(); });
    std::vector<IClipRef> clips, sounds;
    for (NewStream& stream : streams) {
        const bool isVideo = stream.mMediaType == kMediaType_Video;
        // Pictures stay in their clip with their own stream alone, sound with the one that comes in its place.
        const bool staysInClip = !isVideo || (stream.mContent && stream.HasNumberOf(stream.mContent));
        const auto former = std::ranges::find_if(
            formerClips, [&](const IClipRef& inClip) { return inClip->GetContent() == stream.mContent; });
        const bool keepsClip = staysInClip && former != formerClips.end();
        const ClipRef source = keepsClip ? ClipRef(*former) : firstClip; // has the points of the clip
        const bool wasStill = source && IsStill(source->GetContent());
        if (stream.mContent) {
            PutBehindContent(stream, places, formerClips, steps);
        } else {
            const KnownFilm knownFilm = places.GetNewFilm(stream);
            stream.mContent = CreateMediaContent(stream.mMediaType, stream.mMedia);
            IContentPrivateRef(stream.mContent)->SetKnownFilm(knownFilm);
            IContentPrivateRef(stream.mContent)->SetBoundaries(places.mStart, places.mEnd, /*inNotify=*/false);
            ReplaceSequence(stream, formerClips, childClips, steps);
        }
        clips.push_back(keepsClip ? *former
                                  : CreateClip(stream.mContent, isVideo ? inVideoFrameRate : inAudioFrameRate, source));
        const FrameRate stillRate =
            source && source->GetMediaType() == kMediaType_Video ? source->GetFrameRate() : inVideoFrameRate;
        FollowStill(ClipRef(clips.back()), wasStill, GetDefaultStillLength(stillRate), steps);
        if (isVideo) continue;
        AddStep(steps, ResetChannels{AudioClipRef(clips.back())});
        sounds.push_back(clips.back());
    }
    for (const IContentRef& content : contents) AddStep(steps, SetWaiting{content, true});
    if (longest > kTime_Zero) ForgetPointsBeyond(longest, clips, steps);

    SourceChannelMappings mappings;
    for (std::size_t i = 0; i < sounds.size(); ++i)
        AddMappings(mappings, static_cast<SInt32>(i), IAudioRenderableRef(sounds[i]->GetContent()));
    const ClipChannelGroups& formerGroups = mChannelGrouping.mGroups;
    ClipChannelGrouping grouping = mChannelGrouping;
    ClipChannelGroups& groups = grouping.mGroups;
    grouping.Choose(mappings, /*inIgnorePreferences=*/false);
    const bool hasNewGroups = groups.size() != formerGroups.size() || groups.empty() ||
                              groups[0].mChannelType != formerGroups[0].mChannelType;
    const bool hasOtherSounds = sounds != GetClips(kMediaType_Audio);
    if (!hasNewGroups) KeepAssignedChannels(groups, formerGroups, mappings);

    for (const IClipRef& child : childClips) {
        const AudioClipRef sound(child);
        if (sound && (hasNewGroups || hasOtherSounds))
            SetGroupIndex(sound, FindGroup(sound, groups, sounds)).Commit(steps);
        ClipRef(child)->FollowContent();
    }
    for (const IClipRef& clip : clips) ClipRef(clip)->FollowContent();
    Notify(MasterClipClipChangedMessage(this));
    AddMissingComponentChains(clips);
    MessagePool::RequireAllMessages();
    ReplaceClips(clips);
    // Nothing fails from here on.
    mKnownStreamCount = CountStreamsOfFile();
    // Those that wait stay in step with pictures that have got another timecode.
    if (!places.mLacksPart && places.mFilm.mTimecode != kTime_Invalid) {
        for (const IContentRef& waiting : contents) {
            KnownFilm film = GetKnownFilm(waiting);
            const TickTime later = (film.mTimecode - places.mFilm.mTimecode) / places.mFilm.mTapeSpeed + places.mShift;
            film.mTapeSpeed = GetTapeSpeed(inMedia[0]);
            film.mTimecode = inMedia[0]->GetStart() + later * film.mTapeSpeed;
            IContentPrivateRef(waiting)->SetKnownFilm(film);
        }
    }
    mLinkedFiles = std::move(places.mLinkedFiles);
    mWaitingContents = std::move(contents);
    mLoggingInfo = loggingInfo;
    mChannelGrouping = std::move(grouping);
}

}
