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
    ++mLinkCount;
}

// The history doesn't keep a link, but it has steps too: without memory for all of them they are taken back.
namespace {
/// The clips that play the content hear of its other media or sequence. What has waited for that is heard again.
struct ExchangeTarget {
    IContentRef mContent;
    UlvoUnknownRef mTarget;
    TickTime mDuration;
    KnownFilm mFilm;
    TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid; // the boundaries
    bool mIsWaiting = false;

    void Do()
    {
        const IContentPrivateRef content(mContent);
        const ISequenceRef sequence = GetPlayedSequence(mContent);
        UlvoUnknownRef former = sequence ? UlvoUnknownRef(sequence) : UlvoUnknownRef(GetPlayedMedia(mContent));
        content->SetTarget(mTarget);
        mTarget = std::move(former);
        const KnownFilm film = content->GetKnownFilm();
        content->SetKnownFilm(std::exchange(mFilm, film));
        const bool wasWaiting = content->IsWaiting();
        content->SetWaiting(std::exchange(mIsWaiting, wasWaiting));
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
void SetWaiting(const IContentRef& inContent, bool inIsWaiting)
{
    IContentPrivateRef(inContent)->SetWaiting(inIsWaiting);
    NodeRef(inContent)->Notify(ContentChangedMessage(inContent, kTime_Min, kTime_Max));
}

struct StartWaiting {
    IContentRef mContent;
    bool mWasWaiting = IContentPrivateRef(mContent)->IsWaiting();
    void Do()
    {
        if (!mWasWaiting) SetWaiting(mContent, true);
    }
    void Undo()
    {
        if (!mWasWaiting) SetWaiting(mContent, false);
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

// The history alone may have one that it brings back.
static bool IsKnownElsewhere(const IContentRef& inContent, const std::vector<IClipRef>& inOwnClips)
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

static bool PlaysSameFile(const IContentRef& inContent, const UlvoUnknownRef& inTarget)
{
    if (const ISequenceRef sequence = GetPlayedSequence(inContent)) return sequence == ISequenceRef(inTarget);
    const IMediaRef media = GetPlayedMedia(inContent), other(inTarget);
    if (!media || !other) return false;
    return media == other || (media->IsFileBased() && media->GetFilePath() == other->GetFilePath());
}

// Has a content play the whole of another target. The clips that play it keep their pictures if that has them.
static void PlayWhole(const IContentRef& inContent, const UlvoUnknownRef& inTarget, const TickTime& inDuration,
                      const std::vector<IClipRef>& inOwnClips, const ITransactionRef& inSteps)
{
    const bool isSame = PlaysSameFile(inContent, inTarget);
    const TickTime shift = isSame ? GetStartInFile(inContent) : kTime_Zero;
    for (const ClipRef& clip : GetPlacedClips(inContent, inOwnClips)) clip->PlayInstead({}, shift, inSteps);
    KeepChannelsInStep(inContent, shift, inSteps);
    KnownFilm film = IContentPrivateRef(inContent)->GetKnownFilm();
    if (!isSame) film = {.mStreamNumber = film.mStreamNumber}; // begins where its media does
    AddStep(inSteps, ExchangeTarget{inContent, inTarget, inDuration, film});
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

    // All of a type or none: files of one stream each are told apart by their order.
    const auto isNeeded = [&](const Guid& inMediaType) {
        return std::ranges::any_of(droppedClips, [&](const IClipRef& inClip) {
            return inClip->GetMediaType() == inMediaType &&
                   (IsKnownElsewhere(inClip->GetContent(), droppedClips) || HasEdits(inClip));
        });
    };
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
        ClipChannelGrouping grouping = mChannelGrouping;
        std::vector<ClipChannelGrouping> formerGroupings = mFormerGroupings;
        if (!inKeepAudio) grouping.Follow(GetSourceChannelMappings(), {}, formerGroupings);
        std::vector<IClipRef> waitingClips = mWaitingClips;
        std::vector<IContentRef> lostContents;
        for (const IClipRef& clip : droppedClips) {
            const IContentRef content = clip->GetContent();
            if (GetPlayedMedia(content) && isNeeded(clip->GetMediaType())) waitingClips.push_back(clip);
            else if (!IsKnownElsewhere(content, droppedClips)) lostContents.push_back(content);
        }
        MessagePool::RequireAllMessages();
        ReplaceClips(keptClips);
        mWaitingClips = std::move(waitingClips); // who plays them goes on, until a link brings the stream back
        mChannelGrouping = std::move(grouping);
        mFormerGroupings = std::move(formerGroupings);
        if (!isSameFilm) mLinkedFiles.clear();
        for (const IContentRef& content : lostContents) {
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

static KnownFilm Describe(const IMediaRef& inMedia)
{
    return {inMedia->GetStart(), inMedia->GetDuration(), GetTapeSpeed(inMedia)};
}

static KnownFilm GetKnownFilm(const IContentRef& inContent) // with all that its media tells
{
    const IMediaRef media = GetPlayedMedia(inContent);
    KnownFilm film = IContentPrivateRef(inContent)->GetKnownFilm();
    const SInt32 number = film.mStreamNumber < 0 ? static_cast<SInt32>(media->GetStreamNumber()) : film.mStreamNumber;
    if (film.mTimecode == kTime_Invalid) film = Describe(media);
    film.mStreamNumber = number;
    return film;
}

// How all that plays a film follows a link to other media. A content stands for one stream of the film: a link finds
// that stream in the new file and puts it behind the content, so each clip and each channel goes on with what it played.
// The content of a stream that is gone waits for a link that brings it back. In a file that the film has had before,
// pictures lie where they did. In another one they keep their timecode, or else their time in the file. Markers, subclips
// and all sound stay in step with them. In a still they lie an hour later, and what plays it knows the film that it came
// in place of.
namespace {
struct NewStream {
    Guid mMediaType;
    IMediaRef mMedia;
    IContentRef mContent;               // that stands for it; empty until it has one
    SInt32 mNumber = GetNumberInFile(); // in the film

    IMediaStreamRef GetStream() const { return mMedia->GetStream(mMediaType); }
    SInt32 GetNumberInFile() const { return static_cast<SInt32>(mMedia->GetStreamNumber()); }
    bool HasNumberOf(const IContentRef& inContent) const { return GetKnownFilm(inContent).mStreamNumber == mNumber; }
    bool IsStill() const
    {
        const IVideoStreamRef pictures(GetStream());
        return mMedia->IsInfinite() &&
               (!pictures || pictures->GetDuration() == kStillMediaDuration || pictures->IsStill());
    }
};
using NewStreams = std::vector<NewStream>;

// Where a film lies in a new file. A content knows when its film begins, by the clock of the recorder of its stream, and
// where that lies in its media. A link finds the place in the new media, and all that plays the content moves with it.
struct NewPlaces {
    explicit NewPlaces(const IContentRef& inFilm) // in the present file
    {
        if (!inFilm) return;
        inFilm->GetBoundaries(mStart, mEnd);
        mFilm = mNewFilm = GetKnownFilm(inFilm);
        mNewTimecode = GetPlayedMedia(inFilm)->GetStart();
        mIsOtherFilm = IContentPrivateRef(inFilm)->GetKnownFilm().mTimecode != kTime_Invalid;
    }
    KnownFilm mFilm, mNewFilm; // in the present file, and in the new one
    TickTime mShift;           // how much later its pictures lie there
    TickTime mNewTimecode;     // at which the new file begins
    bool mIsRight = false;     // clips lie right there, by its timecodes
    bool mIsOtherFilm = false; // the new file is, and clips go on knowing the one that they had
    bool mBeginsAnew = false;  // there is none to go on with
    TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid; // the part of the film that its clips play

    /// What a content knows from now on if it keeps its media, and waits.
    KnownFilm GetNewFilm(const IContentRef& inContent) const
    {
        const KnownFilm former = GetKnownFilm(inContent);
        KnownFilm film = mNewFilm;
        film.mTimecode += former.mTimecode - mFilm.mTimecode;
        film.mMoved += former.mMoved - mFilm.mMoved - mShift;
        film.mStreamNumber = former.mStreamNumber;
        return film;
    }
    /// What it knows with the new media, which it stands for itself.
    KnownFilm GetNewFilm(const NewStream& inStream) const
    {
        const TickTime start = inStream.mMedia->GetStart();
        const bool isNew = !inStream.mContent || mBeginsAnew;
        KnownFilm film = isNew ? mNewFilm : GetNewFilm(inStream.mContent);
        if (isNew) film.mTimecode += start - mNewTimecode;
        else if (mIsRight) film.mMoved = (film.mTimecode - start) / film.mTapeSpeed;
        else if (IContentPrivateRef(inStream.mContent)->IsWaiting()) film.mMoved = mNewFilm.mMoved;
        else film.mMoved += mShift;
        film.mStreamNumber = inStream.mNumber == inStream.GetNumberInFile() ? -1 : inStream.mNumber;
        const bool isAsMedia = !mIsOtherFilm && film.mMoved == kTime_Zero && film.mTimecode == start;
        return isAsMedia ? KnownFilm{.mStreamNumber = film.mStreamNumber} : film;
    }
    /// How much later the content of the stream plays the same.
    TickTime GetShift(const NewStream& inStream) const
    {
        const TickTime start = mStart == kTime_Invalid ? kTime_Zero : mStart;
        return GetStartInFile(inStream.mContent) - start + GetNewFilm(inStream).mMoved -
               GetNewFilm(inStream.mContent).mMoved;
    }
};
}

// What of the film lies beside the start of the content.
static TickTime GetPlaceInFilm(const IContentRef& inContent, const KnownFilm& inFilm)
{
    return GetStartInFile(inContent) + inFilm.mMoved - GetKnownFilm(inContent).mMoved;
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

// Files of one stream each number them alike. Their order tells them apart, and contents keep the numbers that they get
// by that. If some of the files are left out, one that the film plays stands for what it did.
static void NumberApart(NewStreams& ioStreams, const std::vector<IContentRef>& inContents)
{
    const auto findFree = [](SInt32 inNumber, std::set<SInt32>& ioTaken) {
        while (!ioTaken.insert(inNumber).second) // a document may have any
            inNumber = static_cast<SInt32>(static_cast<UInt32>(inNumber) + KnownFilm::kNextFile);
        return inNumber;
    };
    std::set<SInt32> contentNumbers, streamNumbers;
    std::map<SInt32, std::vector<IContentRef>> alike;
    for (const IContentRef& content : inContents) {
        if (content->GetMediaType() == kMediaType_Video) continue;
        KnownFilm film = IContentPrivateRef(content)->GetKnownFilm();
        const SInt32 number = GetKnownFilm(content).mStreamNumber;
        film.mStreamNumber = findFree(number, contentNumbers);
        if (film.mStreamNumber != number) IContentPrivateRef(content)->SetKnownFilm(film);
        alike[film.mStreamNumber % KnownFilm::kNextFile].push_back(content);
    }
    for (NewStream& stream : ioStreams) {
        if (stream.mMediaType == kMediaType_Video) continue;
        const std::vector<IContentRef>& contents = alike[stream.GetNumberInFile()];
        const auto known = std::ranges::find_if(contents, [&](const IContentRef& inContent) {
            return PlaysSameFile(inContent, UlvoUnknownRef(stream.mMedia));
        });
        const bool isPart =
            std::ranges::count_if(ioStreams, [&](const NewStream& inOther) {
                return inOther.mMediaType == stream.mMediaType && inOther.GetNumberInFile() == stream.GetNumberInFile();
            }) < std::ssize(contents);
        if (isPart && known != contents.end()) stream.mNumber = GetKnownFilm(*known).mStreamNumber;
        stream.mNumber = findFree(stream.mNumber, streamNumbers);
    }
}

// Gives each stream the content of its number, and pictures any. Streams of one file and files of one stream each stand for
// each other in their order, but for none that waits. Contents that no stream takes stay in the list.
static void FindContents(NewStreams& ioStreams, std::vector<IContentRef>& ioContents)
{
    NumberApart(ioStreams, ioContents);
    for (const bool hasItsNumber : {true, false}) {
        for (NewStream& stream : ioStreams) {
            if (stream.mContent) continue;
            const auto found = std::ranges::find_if(ioContents, [&](const IContentRef& inContent) {
                if (inContent->GetMediaType() != stream.mMediaType) return false;
                if (hasItsNumber) return stream.HasNumberOf(inContent);
                const SInt32 highest = std::max(stream.mNumber, GetKnownFilm(inContent).mStreamNumber);
                return stream.mMediaType == kMediaType_Video ||
                       (highest >= KnownFilm::kNextFile && !IContentPrivateRef(inContent)->IsWaiting());
            });
            if (found == ioContents.end()) continue;
            stream.mContent = *found;
            ioContents.erase(found);
        }
    }
}

static TickTime GetLead(bool inIsStill, const ClipRef& inClip)
{
    return inIsStill ? GetStillShift(inClip->GetFrameRate()) : kTime_Zero;
}

static IClipRef CreateClip(const IContentRef& inContent, const FrameRate& inFrameRate)
{
    return inContent->GetMediaType() == kMediaType_Video
               ? IClipRef(VideoClip::Create(inContent, inFrameRate))
               : IClipRef(AudioClip::Create(IAudioRenderableRef(inContent), inFrameRate));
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

UInt32 MasterClip::FindGroup(const AudioClipRef& inClip, const ClipChannelGroups& inGroups,
                             const std::vector<IClipRef>& inSounds)
{
    std::vector<ClipChannel> played;
    for (const auto& channel : inClip->GetSecondaryContents()) {
        const auto sound = std::ranges::find_if(
            inSounds, [&](const IClipRef& inSound) { return inSound->GetContent() == channel->GetAssignedContent(); });
        const auto index = static_cast<SInt32>(sound - inSounds.begin());
        played.push_back(sound == inSounds.end() ? ClipChannel() : ClipChannel{index, channel->GetChannelIndex()});
    }
    auto found = std::ranges::find(inGroups, played, &ClipChannelGroup::mClipChannels);
    if (found == inGroups.end()) {
        std::erase(played, ClipChannel());
        found = std::ranges::find_if(inGroups, [&](const ClipChannelGroup& inGroup) {
            return std::ranges::find_first_of(inGroup.mClipChannels, played) != inGroup.mClipChannels.end();
        });
    }
    if (found != inGroups.end()) return static_cast<UInt32>(found - inGroups.begin());
    return inClip->GetSecondaryIndex() < inGroups.size() ? inClip->GetSecondaryIndex() : 0;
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

void MasterClip::UpdateClipsFromMedia(const std::vector<IMediaRef>& inMedia, const TimeDisplay& inTimeDisplay,
                                      const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                                      bool inAlignByTimecode)
{
    if (!inMedia.empty())
        ChangeModel(GetDataLock(), [&] {
            FollowMedia(inMedia, inTimeDisplay, inVideoFrameRate, inAudioFrameRate, inAlignByTimecode);
        });
}

// By what a film knows a file again that it has had.
static auto FindFile(std::vector<MasterClip::LinkedFile>& ioFiles, const KnownFilm& inFile)
{
    return std::ranges::find_if(ioFiles, [&](const KnownFilm& inFormer) {
        return inFormer.mTimecode == inFile.mTimecode && inFormer.mDuration == inFile.mDuration;
    });
}

// How much later a film lies by timecode, if the new media have all of it that clips in use play, or anything of one that
// lies in the bin. The timecode is the one that it is known by, or else that of a file in which they were right: a copy
// may have none. All move then or none: sound that goes on beyond its pictures would else lose them.
static std::optional<TickTime> FindShiftByTimecode(const NewStreams& inStreams, const NewPlaces& inPlaces,
                                                   const std::vector<MasterClip::LinkedFile>& inFiles,
                                                   const TickTime& inLongest,
                                                   const std::vector<IClipRef>& inFormerClips)
{
    const KnownFilm& film = inPlaces.mFilm;
    const IMediaRef& media = inStreams[0].mMedia;
    if (film.mTapeSpeed != GetTapeSpeed(media)) return std::nullopt;
    const TickTime frame(1, qelmediatypes::kFrameRate_23976);
    TickTime start = film.mMoved + film.mDuration - frame, end = film.mMoved + frame;
    for (const NewStream& stream : inStreams) {
        if (!stream.mContent) continue;
        const bool isStill = IsStill(stream.mContent);
        const TickTime place = GetPlaceInFilm(stream.mContent, film);
        for (const ClipRef& clip : GetPlacedClips(stream.mContent, inFormerClips)) {
            if (!clip->IsInUse()) continue;
            const auto [clipStart, clipEnd] = clip->GetPlayedContent();
            const TickTime later = place - GetLead(isStill, clip);
            start = std::min(start, clipStart + later);
            end = std::max(end, clipEnd + later);
        }
    }
    const auto getNearest = [&](const TickTime& inTime) { // that there is in the film
        return std::max(std::min(inTime, film.mMoved + film.mDuration), film.mMoved);
    };
    const TickTime halfFrame = frame / 2; // edits end clips on the nearest one
    const auto find = [&](const KnownFilm& inFilm) {
        const TickTime shift = (inFilm.mTimecode - media->GetStart()) / film.mTapeSpeed - inFilm.mMoved;
        const bool hasAll = getNearest(start) + shift >= -halfFrame && getNearest(end) + shift <= inLongest + halfFrame;
        return hasAll ? std::optional(shift) : std::nullopt;
    };
    std::optional<TickTime> shift = find(film);
    for (const MasterClip::LinkedFile& file : inFiles)
        if (!shift && file.mIsRight) shift = find(file);
    return shift;
}

// Finds the film in the new file, which becomes the first of ioFiles.
static NewPlaces FindPlaces(const NewStreams& inStreams, const IContentRef& inFilm, bool inIsPlaced,
                            std::vector<MasterClip::LinkedFile>& ioFiles, const TickTime& inLongest,
                            const std::vector<IClipRef>& inFormerClips, bool inAlignByTimecode)
{
    const KnownFilm file = Describe(inStreams[0].mMedia);
    NewPlaces places(inFilm);
    places.mBeginsAnew = !inFilm || (!places.mIsOtherFilm && IsStill(inFilm));
    places.mIsOtherFilm = false;
    places.mNewFilm = file;
    places.mNewTimecode = file.mTimecode;
    if (places.mBeginsAnew) return places;
    const KnownFilm present = Describe(GetPlayedMedia(inFilm));
    if (ioFiles.empty()) ioFiles.push_back({present});
    else if (!IsStill(inFilm)) ioFiles.front() = {present, ioFiles.front().mIsRight}; // it may have grown
    const auto known =
        std::ranges::find_if(inStreams, [](const NewStream& inStream) { return bool(inStream.mContent); });
    if (known != inStreams.end()) { // a recorder has a clock of its own
        const KnownFilm film = GetKnownFilm(known->mContent);
        places.mFilm.mTimecode = film.mTimecode + file.mTimecode - known->mMedia->GetStart();
        if (!IContentPrivateRef(known->mContent)->IsWaiting()) {
            for (MasterClip::LinkedFile& other : ioFiles) other.mMoved += film.mMoved - places.mFilm.mMoved;
            places.mFilm.mMoved = film.mMoved;
        }
    }
    const bool isStill = std::ranges::any_of(inStreams, &NewStream::IsStill);
    if (!isStill) {
        if (const auto former = FindFile(ioFiles, file); former != ioFiles.end()) {
            places.mShift = -former->mMoved;
            places.mIsRight = former->mIsRight;
            ioFiles.erase(former);
        }
        if (inAlignByTimecode && !places.mIsRight) {
            const auto shift = FindShiftByTimecode(inStreams, places, ioFiles, inLongest, inFormerClips);
            places.mShift = shift.value_or(places.mShift);
            places.mIsRight = shift.has_value();
        }
        for (MasterClip::LinkedFile& other : ioFiles) other.mMoved += places.mShift;
        ioFiles.insert(ioFiles.begin(), {file, places.mIsRight || !inIsPlaced});
    }
    places.mStart += places.mShift; // both stay invalid if it has no boundaries
    places.mEnd += places.mShift;
    const bool isThere = places.mIsRight || !inAlignByTimecode;
    places.mIsOtherFilm = isStill || (!isThere && inIsPlaced);
    places.mBeginsAnew = !places.mIsOtherFilm && !isThere; // nobody plays the former one
    if (places.mIsOtherFilm) {
        places.mNewFilm = places.mFilm;
        places.mNewFilm.mMoved += places.mShift;
    }
    return places;
}

// For a stream that has none.
static IContentRef CreateContent(const NewStream& inStream, const NewPlaces& inPlaces)
{
    IContentRef content = CreateMediaContent(inStream.mMediaType, inStream.mMedia);
    IContentPrivateRef(content)->SetKnownFilm(inPlaces.GetNewFilm(inStream));
    IContentPrivateRef(content)->SetBoundaries(inPlaces.mStart, inPlaces.mEnd, /*inNotify=*/false);
    return content;
}

// Puts the stream behind its content. All that plays this goes on with the same pictures and sound.
static void PutBehindContent(const NewStream& inStream, const NewPlaces& inPlaces,
                             const std::vector<IClipRef>& inFormerClips, const ITransactionRef& inSteps)
{
    const IContentRef& content = inStream.mContent;
    const bool wasStill = IsStill(content), isStill = inStream.IsStill(),
               beginsAnew = wasStill && !isStill && inPlaces.mBeginsAnew;
    const TickTime shift = inPlaces.GetShift(inStream);
    for (const ClipRef& placed : GetPlacedClips(content, inFormerClips)) {
        SetRange(placed, placed->RangeWithEnds()).Commit(inSteps);
        const TickTime later = GetLead(isStill, placed) - GetLead(wasStill, placed);
        placed->PlayInstead({}, beginsAnew ? -placed->GetRange().mStart : shift + later, inSteps);
    }
    for (const IClipRef& own : inFormerClips)
        if (own->GetContent() == content)
            ClipRef(own)->GetMarkers()->CreateOffsetMarkersWithNativeTimeAction(shift)->Commit(inSteps);
    KeepChannelsInStep(content, shift, inSteps);
    KnownFilm film = inPlaces.GetNewFilm(inStream);
    if (!inStream.HasNumberOf(content) && IsKnownElsewhere(content, inFormerClips))
        film.mStreamNumber = GetKnownFilm(content).mStreamNumber; // else clips to come play what is there now
    AddStep(inSteps, ExchangeTarget{content, UlvoUnknownRef(inStream.mMedia), inStream.GetStream()->GetDuration(), film,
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
    const SInt32 number = GetKnownFilm(inContent).mStreamNumber;
    return {static_cast<UInt32>(number / KnownFilm::kNextFile + number % KnownFilm::kNextFile),
            film ? GetPlaceInFilm(inContent, GetKnownFilm(film)) - GetStartInFile(film) : kTime_Zero};
}

IContentRef MasterClip::FindSameWaiting(const MasterClip& inOther, const IContentRef& inContent) const
{
    if (!inOther.Awaits(inContent)) return {};
    const StreamPlace place = inOther.FindPlaceOfWaiting(inContent);
    for (const IContentRef& waiting : GetWaitingContents())
        if (waiting->GetMediaType() == inContent->GetMediaType() && FindPlaceOfWaiting(waiting) == place)
            return waiting;
    return {};
}

void MasterClip::PlaceWaitingContents()
{
    const IContentRef film = GetContent(kMediaType_Any, 0);
    if (!GetPlayedMedia(film)) return;
    const KnownFilm present = GetKnownFilm(film);
    for (const IContentRef& content : GetWaitingContents()) {
        if (FindFile(mLinkedFiles, Describe(GetPlayedMedia(content))) == mLinkedFiles.end())
            continue; // a recorder with a clock of its own
        KnownFilm waiting = GetKnownFilm(content);
        waiting.mMoved += (present.mTimecode - waiting.mTimecode) / present.mTapeSpeed;
        waiting.mTimecode = present.mTimecode;
        IContentPrivateRef(content)->SetKnownFilm(waiting);
    }
}

std::vector<IContentRef> MasterClip::GetWaitingContents() const
{
    std::vector<IContentRef> contents;
    for (const IClipRef& clip : mWaitingClips) contents.push_back(clip->GetContent());
    return contents;
}

bool MasterClip::Awaits(const IContentRef& inContent) const
{
    return std::ranges::any_of(mWaitingClips,
                               [&](const IClipRef& inClip) { return inClip->GetContent() == inContent; });
}

void MasterClip::Await(const IContentRef& inContent, const IClipRef& inClip)
{
    const IMediaRef media = GetPlayedMedia(inContent);
    const auto plays = [&](const auto& inOwn) { return inOwn->GetContent() == inContent; };
    if (!media || std::ranges::any_of(mClips, plays) || Awaits(inContent)) return;
    const IVideoStreamRef pictures(media->GetStream(inContent->GetMediaType()));
    const IAudioStreamRef sound(media->GetStream(inContent->GetMediaType()));
    if (inClip) mWaitingClips.push_back(inClip);
    else if (pictures || sound)
        mWaitingClips.push_back(CreateClip(inContent, pictures ? pictures->GetFrameRate() : sound->GetFrameRate()));
}

IClipRef MasterClip::TakeClip(const IMediaRef& inMedia, const ITransactionRef& inSteps)
{
    // What the history takes back is the stream: its clip waits then.
    struct StopWaiting {
        MasterClipRef mMasterClip;
        IClipRef mClip;
        std::vector<IClipRef>& mOthers = mMasterClip->mWaitingClips;
        std::ptrdiff_t mPlace = 0;
        void Do()
        {
            mPlace = std::ranges::find(mOthers, mClip) - mOthers.begin();
            std::erase(mOthers, mClip);
            SetWaiting(mClip->GetContent(), false);
        }
        void Undo()
        {
            mOthers.insert(mOthers.begin() + std::min(mPlace, std::ssize(mOthers)), mClip);
            SetWaiting(mClip->GetContent(), true);
        }
    };
    const ClipRef first(GetClip(kMediaType_Audio, 0));
    const NewPlaces places(first->GetContent());
    NewStreams streams{{kMediaType_Audio, inMedia, {}}};
    std::vector<IContentRef> contents = GetWaitingContents();
    FindContents(streams, contents);
    IContentRef& content = streams[0].mContent;
    const bool isKnown(content);
    if (!isKnown) {
        content = CreateContent(streams[0], places);
        Await(content);
    }
    const IClipRef clip =
        *std::ranges::find_if(mWaitingClips, [&](const IClipRef& inClip) { return inClip->GetContent() == content; });
    if (isKnown) {
        const TransactionRef steps = Transaction::Create();
        const OnFailure takeBack([&] { steps->TakeBack(); });
        std::vector<IClipRef> ownClips = GetClips(kMediaType_Any);
        ownClips.insert(ownClips.end(), mWaitingClips.begin(), mWaitingClips.end());
        PutBehindContent(streams[0], places, ownClips, steps);
        AddStep(steps, ResetChannels{AudioClipRef(clip)});
        AddStep(inSteps, StayLinked{steps});
    }
    PlaySamePart(ClipRef(clip), first, inSteps);
    AddStep(inSteps, StopWaiting{this, clip});
    return clip;
}

void MasterClip::FollowMedia(const std::vector<IMediaRef>& inMedia, const TimeDisplay& inTimeDisplay,
                             const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                             bool inAlignByTimecode)
{
    const std::vector<IClipRef> formerClips = GetClips(kMediaType_Any),
                                childClips = GetChildClips(/*inInUseOnly=*/false);
    const SourceChannelMappings formerMappings = GetSourceChannelMappings();
    std::vector<IContentRef> contents; // in the end those that wait
    for (const IClipRef& clip : formerClips)
        if (GetPlayedMedia(clip->GetContent())) contents.push_back(clip->GetContent());
    const ClipRef firstClip(contents.empty() ? IClipRef() : formerClips[0]);
    std::vector<IClipRef> ownClips = formerClips; // in the end those that wait with their contents
    ownClips.insert(ownClips.end(), mWaitingClips.begin(), mWaitingClips.end());
    std::ranges::copy(GetWaitingContents(), std::back_inserter(contents));
    const IContentRef film = contents.empty() ? IContentRef() : contents[0];
    const bool isPlaced = std::ranges::any_of(
        contents, [&](const IContentRef& inContent) { return IsKnownElsewhere(inContent, ownClips); });
    NewStreams streams = ChooseStreams(inMedia, contents);
    if (streams.empty()) return;
    FindContents(streams, contents);

    IClipLoggingInfoRef loggingInfo = GetLoggingInfo();
    const IMediaRef& firstMedia = streams[0].mMedia;
    if (!loggingInfo) loggingInfo = MakeObject<ClipLoggingInfo>();
    DescribeMedia(loggingInfo, firstMedia, /*inHasVideo=*/streams.front().mMediaType == kMediaType_Video,
                  /*inHasAudio=*/streams.back().mMediaType == kMediaType_Audio);
    DescribeTimecode(loggingInfo, firstMedia, inMedia[0], inVideoFrameRate, inTimeDisplay);

    TickTime longest; // zero for stills
    for (const NewStream& stream : streams)
        if (!stream.mMedia->IsInfinite() && stream.GetStream()->GetDuration() != kStillMediaDuration)
            longest = std::max(longest, stream.GetStream()->GetDuration());
    std::vector<LinkedFile> linkedFiles = mLinkedFiles;
    const NewPlaces places = FindPlaces(streams, film, isPlaced, linkedFiles, longest, formerClips, inAlignByTimecode);

    const TransactionRef steps = Transaction::Create();
    const OnFailure takeBack([&] { steps->TakeBack(); });
    std::vector<IClipRef> clips, sounds;
    for (NewStream& stream : streams) {
        const bool isVideo = stream.mMediaType == kMediaType_Video;
        // Pictures stay in their clip with their own stream alone, sound with the one that comes in its place.
        const bool staysInClip = !isVideo || (stream.mContent && stream.HasNumberOf(stream.mContent));
        const auto former = std::ranges::find_if(
            ownClips, [&](const IClipRef& inClip) { return inClip->GetContent() == stream.mContent; });
        const bool keepsClip = staysInClip && former != ownClips.end(),
                   isThere = keepsClip && former - ownClips.begin() < std::ssize(formerClips);
        const ClipRef source = isThere ? ClipRef(*former) : firstClip; // has the points of the clip
        const bool wasStill = source && IsStill(source->GetContent());
        if (stream.mContent) {
            PutBehindContent(stream, places, ownClips, steps);
        } else {
            stream.mContent = CreateContent(stream, places);
            ReplaceSequence(stream, formerClips, childClips, steps);
        }
        clips.push_back(keepsClip ? *former
                                  : CreateClip(stream.mContent, isVideo ? inVideoFrameRate : inAudioFrameRate));
        if (source && !isThere) PlaySamePart(ClipRef(clips.back()), source, steps);
        const FrameRate stillRate =
            source && source->GetMediaType() == kMediaType_Video ? source->GetFrameRate() : inVideoFrameRate;
        FollowPoints(ClipRef(clips.back()), wasStill, GetDefaultStillLength(stillRate), longest, steps);
        if (isVideo) continue;
        AddStep(steps, ResetChannels{AudioClipRef(clips.back())});
        sounds.push_back(clips.back());
    }
    for (const IContentRef& content : contents) AddStep(steps, StartWaiting{content});

    SourceChannelMappings mappings;
    for (std::size_t i = 0; i < sounds.size(); ++i)
        AddMappings(mappings, static_cast<SInt32>(i), IAudioRenderableRef(sounds[i]->GetContent()));
    ClipChannelGrouping grouping = mChannelGrouping;
    std::vector<ClipChannelGrouping> formerGroupings = mFormerGroupings;
    const bool hasNewGroups = grouping.Follow(formerMappings, mappings, formerGroupings),
               hasOtherSounds = sounds != GetClips(kMediaType_Audio);

    for (const IClipRef& child : childClips) {
        const AudioClipRef sound(child);
        if (sound && (hasNewGroups || hasOtherSounds))
            SetGroupIndex(sound, FindGroup(sound, grouping.mGroups, sounds)).Commit(steps);
        ClipRef(child)->FollowContent();
    }
    for (const IClipRef& clip : clips) ClipRef(clip)->FollowContent();
    Notify(MasterClipClipChangedMessage(this));
    AddMissingComponentChains(clips);
    MessagePool::RequireAllMessages();
    ReplaceClips(clips);
    // Nothing fails from here on.
    std::erase_if(ownClips, [&](const IClipRef& inClip) {
        return std::ranges::find(contents, inClip->GetContent()) == contents.end();
    });
    mWaitingClips = std::move(ownClips);
    mKnownStreamCount = CountStreamsOfFile();
    for (const IContentRef& waiting : contents) IContentPrivateRef(waiting)->SetKnownFilm(places.GetNewFilm(waiting));
    if (!isPlaced && !places.mIsOtherFilm) // clips to come play the files side by side, as they are
        for (const IClipRef& clip : clips) {
            const IContentPrivateRef content(clip->GetContent());
            content->SetKnownFilm({.mStreamNumber = content->GetKnownFilm().mStreamNumber});
        }
    mLinkedFiles = std::move(linkedFiles);
    mMovedByLinks += places.mShift;
    mLoggingInfo = loggingInfo;
    mChannelGrouping = std::move(grouping);
    mFormerGroupings = std::move(formerGroupings);
}

}
