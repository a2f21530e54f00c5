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
#include <Core/Transaction.h>
#include <Marker/ShiftInFile.h>
#include <Sequence/Nesting.h>
#include <Utils/WholeStep.h>
#include <algorithm>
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
struct PlayInstead {
    ClipRef mClip;
    ContentMap mContents;
    TickTime mShift;
    ClipRange mFormerRange = mClip->GetRange();

    void Do() { mClip->PlayInstead(mContents, mShift); }
    void Undo()
    {
        ContentMap formerContents;
        for (const auto& [former, content] : mContents) formerContents.emplace(content, former);
        mClip->PlayInstead(formerContents, -mShift);
        mClip->SetRange(mFormerRange);
    }
};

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

/// For a clip whose content has got other media, or has its own back.
struct ResetChannels {
    AudioClipRef mClip;
    void Do() { mClip->ResetSecondaryContent(); }
    void Undo() { Do(); }
};

using SetRange = SetValueAction<&Clip::GetRange, &Clip::SetRange>;
using SetGroupIndex = SetValueAction<&AudioClip::GetSecondaryIndex, &AudioClip::SetSecondaryIndex>;
}

bool MasterClip::IsPlayedByPlacedClips(const IContentRef& inContent) const
{
    return std::ranges::any_of(GetPlacedClips(), [&](const ClipRef& inClip) {
        if (inClip->GetContent() == inContent) return true;
        const AudioClipRef audioClip(inClip);
        return audioClip && std::ranges::any_of(audioClip->GetSecondaryContents(), [&](const auto& inChannel) {
                   return inChannel->GetContent() == inContent;
               });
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

// Without the master clip's own: its child clips, and what else plays the content of one of its clips. That may be
// detached, or filed under another master clip.
std::vector<ClipRef> MasterClip::GetPlacedClips() const
{
    const std::vector<IClipRef> ownClips = GetClips(kMediaType_Any);
    std::set<const IClip*> met;
    for (const IClipRef& clip : ownClips) met.insert(clip.Get());
    std::vector<ClipRef> placedClips;
    const auto add = [&](const IClipRef& inClip) {
        if (inClip && met.insert(inClip.Get()).second) placedClips.emplace_back(inClip);
    };
    for (const IClipRef& clip : GetChildClips(/*inInUseOnly=*/false)) add(clip);
    for (const IClipRef& clip : ownClips)
        for (const NodeRef& parent : NodeRef(clip->GetContent())->GetParents()) add(IClipRef(parent));
    return placedClips;
}

// Each use of a sequence has a content of its own.
static bool PlaySameSequence(const IContentRef& inContent, const IContentRef& inOther)
{
    const ISequenceRef sequence = GetPlayedSequence(inContent);
    return sequence && sequence == GetPlayedSequence(inOther) && inContent->GetMediaType() == inOther->GetMediaType();
}

static bool PlaysSameFile(const IMediaRef& inMedia, const IMediaRef& inOther)
{
    if (!inMedia || !inOther) return false;
    return inMedia == inOther || (inMedia->IsFileBased() && inMedia->GetFilePath() == inOther->GetFilePath());
}

// Has a content play the whole of another target. The clips that play it keep their pictures if that has them.
static void PlayWhole(const IContentRef& inContent, const UlvoUnknownRef& inTarget, const TickTime& inDuration,
                      const std::vector<ClipRef>& inPlacedClips, const ITransactionRef& inSteps)
{
    const ISequenceRef sequence = GetPlayedSequence(inContent);
    const bool isSame =
        sequence ? sequence == ISequenceRef(inTarget) : PlaysSameFile(GetPlayedMedia(inContent), IMediaRef(inTarget));
    const TickTime shift = isSame ? GetStartInFile(inContent) : kTime_Zero;
    for (const ClipRef& clip : inPlacedClips)
        if (clip->GetContent() == inContent) AddStep(inSteps, PlayInstead{clip, {}, shift});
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

    ChangeModel(GetDataLock(), [&] {
        const std::vector<ClipRef> placedClips = GetPlacedClips();
        const TransactionRef steps = Transaction::Create();
        const OnFailure takeBack([&] { steps->TakeBack(); });
        for (const IClipRef& clip : keptClips) {
            std::vector<IContentRef> contents{clip->GetContent()};
            for (const ClipRef& placed : placedClips)
                if (PlaySameSequence(placed->GetContent(), clip->GetContent()))
                    contents.push_back(placed->GetContent());
            for (const IContentRef& content : contents)
                PlayWhole(content, inTargetObjectMap.at(clip), inDuration, placedClips, steps);
            const ClipRef keptClip(clip);
            SetRange(keptClip, {kTime_Invalid, kTime_Invalid, clip->GetPlayBackwards()}).Commit(steps);
            keptClip->GetMarkers()->CreateOffsetMarkersWithNativeTimeAction(inMarkerOffset)->Commit(steps);
            keptClip->FollowContent();
        }
        for (const ClipRef& clip : placedClips) clip->FollowContent();
        std::vector<IClipRef> releasedClips = droppedClips;
        std::erase_if(releasedClips,
                      [&](const IClipRef& inClip) { return IsPlayedByPlacedClips(inClip->GetContent()); });
        ReplaceClips(keptClips);
        for (const IClipRef& clip : droppedClips) IContentPrivateRef(clip->GetContent())->SetSuccessor({});
        for (const IClipRef& clip : releasedClips) IContentPrivateRef(clip->GetContent())->ReleaseReferences();
    });
}

// How placed clips follow a link to other media. A clip plays a stretch of one stream. It finds that stream among the
// new ones, and the stretch by its timecode, or else by its time in the file. One whose stream is gone waits with the
// content that it had: a later link finds its stream by that.
namespace {
struct NewStream {
    IMediaRef mMedia;
    IClipRef mClip;      // the master clip's: the former one in its place, if that can go on, or else a new one
    IContentRef mFormer; // what was played in its place; empty if the former media had nothing there
};

class NewStreams {
public:
    NewStreams(std::vector<IClipRef> inFormerClips, const std::vector<IMediaRef>& inMedia,
               const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate)
        : mGoneClips(std::move(inFormerClips)), mStillLength(GetDefaultStillLength(inVideoFrameRate))
    {
        for (const IClipRef& clip : mGoneClips) mWasStill |= IsStill(clip->GetContent());
        if (!mGoneClips.empty() && GetPlayedMedia(mGoneClips[0]->GetContent())) mFirstClip = ClipRef(mGoneClips[0]);
        if (const IMediaRef pictures = ChoosePictures(inMedia); pictures)
            Add(kMediaType_Video, pictures, inVideoFrameRate);
        for (const IMediaRef& media : inMedia)
            if (media->HasStream(kMediaType_Audio)) Add(kMediaType_Audio, media, inAudioFrameRate);
    }

    /// The stream in place of the one that the content plays. Null if that is gone, or belongs to another film.
    const NewStream* Find(const IContentRef& inContent) const
    {
        const auto found = std::ranges::find_if(mStreams, [&](const NewStream& inStream) {
            if (inStream.mFormer) return inStream.mFormer == inContent || PlaySameSequence(inStream.mFormer, inContent);
            // It is for those who have waited for a stream of that number.
            return inStream.mClip->GetMediaType() == inContent->GetMediaType() &&
                   inStream.mMedia->GetStreamNumber() == GetStreamNumber(inContent);
        });
        return found == mStreams.end() ? nullptr : &*found;
    }

    bool Plays(const IContentRef& inContent) const
    {
        return std::ranges::any_of(
            mStreams, [&](const NewStream& inStream) { return inStream.mClip->GetContent() == inContent; });
    }

    /// Whether a former clip played the content, and its stream is gone.
    bool IsGone(const IContentRef& inContent) const
    {
        return std::ranges::any_of(mGoneClips,
                                   [&](const IClipRef& inClip) { return inClip->GetContent() == inContent; });
    }

    std::vector<IClipRef> GetClips(const Guid& inMediaType) const
    {
        std::vector<IClipRef> clips;
        for (const NewStream& stream : mStreams)
            if (inMediaType == kMediaType_Any || stream.mClip->GetMediaType() == inMediaType)
                clips.push_back(stream.mClip);
        return clips;
    }

    /// Puts the streams behind the former clips that go on.
    void TakeOver(const ITransactionRef& inSteps) const
    {
        for (const auto& [media, clip, former] : mStreams) {
            if (clip->GetContent() != former) continue;
            const TickTime duration = media->GetStream(clip->GetMediaType())->GetDuration();
            ExchangeTarget exchange{former, UlvoUnknownRef(media), duration};
            former->GetBoundaries(exchange.mStart, exchange.mEnd);
            AddStep(inSteps, std::move(exchange));
            if (const AudioClipRef audioClip(clip); audioClip) AddStep(inSteps, ResetChannels{audioClip});
        }
    }

    /// Tells the contents of the former clips that don't go on what plays in their places.
    void NameSuccessors() const
    {
        for (const IClipRef& clip : mGoneClips) IContentPrivateRef(clip->GetContent())->SetSuccessor({});
        for (const auto& [former, content] : mReplaced) IContentPrivateRef(former)->SetSuccessor(content);
    }

    std::vector<NewStream> mStreams; // the pictures first
    ContentMap mReplaced;            // from the contents of former clips to those of new ones
    bool mWasStill = false, mIsStill = false;
    TickTime mLongest; // zero for stills

private:
    static UInt32 GetStreamNumber(const IContentRef& inContent)
    {
        const IMediaRef media = GetPlayedMedia(inContent);
        return media ? media->GetStreamNumber() : 0;
    }

    // Pictures go on with their own stream alone, sound with the one that comes in its place.
    static bool GoesOn(const IContentRef& inFormer, const IMediaRef& inMedia)
    {
        return GetPlayedMedia(inFormer) && (inFormer->GetMediaType() == kMediaType_Audio ||
                                            GetStreamNumber(inFormer) == inMedia->GetStreamNumber());
    }

    // The stream that the master clip has, or else the first.
    IMediaRef ChoosePictures(const std::vector<IMediaRef>& inMedia) const
    {
        IMediaRef first;
        for (const IMediaRef& media : inMedia) {
            if (!media->HasStream(kMediaType_Video)) continue;
            if (!first) first = media;
            for (const IClipRef& clip : mGoneClips)
                if (clip->GetMediaType() == kMediaType_Video && GoesOn(clip->GetContent(), media)) return media;
        }
        return first;
    }

    void Add(const Guid& inMediaType, const IMediaRef& inMedia, const FrameRate& inFrameRate)
    {
        NewStream& stream = mStreams.emplace_back(NewStream{inMedia, {}, {}});
        const auto former = std::ranges::find_if(
            mGoneClips, [&](const IClipRef& inClip) { return inClip->GetMediaType() == inMediaType; });
        if (former != mGoneClips.end()) {
            stream.mFormer = (*former)->GetContent();
            if (GoesOn(stream.mFormer, inMedia)) stream.mClip = *former;
            mGoneClips.erase(former);
        }
        if (!stream.mClip) {
            stream.mClip = CreateClip(inMediaType, inMedia, inFrameRate);
            if (stream.mFormer) mReplaced[stream.mFormer] = stream.mClip->GetContent();
        }

        const IMediaStreamRef source = inMedia->GetStream(inMediaType);
        const IVideoStreamRef pictures(source);
        const bool isEndless = source->GetDuration() == kStillMediaDuration;
        if (inMedia->IsInfinite()) mIsStill |= isEndless || (pictures && pictures->IsStill());
        else if (!isEndless) mLongest = std::max(mLongest, source->GetDuration());
    }

    // It plays the same part of the film as the others.
    IClipRef CreateClip(const Guid& inMediaType, const IMediaRef& inMedia, const FrameRate& inFrameRate) const
    {
        const IContentRef content = CreateMediaContent(inMediaType, inMedia);
        TickTime start = kTime_Invalid, end = kTime_Invalid;
        if (mFirstClip && mFirstClip->GetContent()->GetBoundaries(start, end))
            IContentPrivateRef(content)->SetBoundaries(start, end, /*inNotify=*/false);
        const ClipRef clip(inMediaType == kMediaType_Video
                               ? IClipRef(VideoClip::Create(content, inFrameRate))
                               : IClipRef(AudioClip::Create(IAudioRenderableRef(content), inFrameRate)));
        if (IsStill(content)) {
            clip->SetRange({kTime_Zero, mStillLength});
        } else if (mFirstClip) {
            const ClipRange range = mFirstClip->GetRange();
            clip->SetPlaybackSpeedInternal(mFirstClip->GetPlaybackSpeed());
            clip->SetRange({range.mStart, range.mEnd, range.mPlayBackwards});
        }
        return clip;
    }

    std::vector<IClipRef> mGoneClips; // the former ones whose streams are gone
    ClipRef mFirstClip;               // of the former media; empty for a sequence
    const TickTime mStillLength;
};
}

// How much of its tape a film plays in a second: the user may have given it another frame rate.
static double GetTapeSpeed(const IMediaRef& inMedia)
{
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
        if (const IMediaStreamRef stream = inMedia->GetStream(mediaType); stream && stream->IsFrameRateOverridden())
            return stream->GetOverriddenFrameRate().GetValue() / stream->GetNativeFrameRate().GetValue();
    return 1.0;
}

// Whether the new media have all that the clip plays, by its timecodes.
static bool HasTimecodesOf(const ClipRef& inClip, const IMediaRef& inNewMedia, const TickTime& inNewDuration)
{
    const IContentRef content = inClip->GetContent();
    const IMediaRef media = GetPlayedMedia(content);
    const auto getTimecode = [&](const TickTime& inTime) { // of the nearest picture that there was
        const TickTime time = std::clamp(inTime, kTime_Zero, IContentPrivateRef(content)->GetKnownDuration());
        return media->GetStart() + (GetStartInFile(content) + time) * GetTapeSpeed(media);
    };
    const auto [playedStart, playedEnd] = inClip->GetPlayedContent();
    const TickTime start = inNewMedia->GetStart(), end = start + inNewDuration * GetTapeSpeed(inNewMedia);
    return start <= getTimecode(playedStart) && getTimecode(playedEnd) <= end;
}

// The steps that take the placed clips to their streams. Do them before the former clips get the new media.
static std::vector<PlayInstead> FindStretches(const std::vector<ClipRef>& inPlacedClips, const NewStreams& inStreams,
                                              bool inAlignByTimecode)
{
    // All that are in use or none: sound that goes on beyond its pictures would else lose them.
    const bool isAligned = inAlignByTimecode && std::ranges::all_of(inPlacedClips, [&](const ClipRef& inClip) {
                               const NewStream* const stream = inStreams.Find(inClip->GetContent());
                               return !stream || !inClip->IsInUse() || !GetPlayedMedia(inClip->GetContent()) ||
                                      HasTimecodesOf(inClip, stream->mMedia, inStreams.mLongest);
                           });
    const auto getShift = [&](const ClipRef& inClip, const NewStream& inStream) {
        const TickTime start = inClip->GetRange().mStart;
        if (inStreams.mWasStill && !inStreams.mIsStill) return start == kTime_Invalid ? kTime_Zero : -start;
        if (inStreams.mIsStill && !inStreams.mWasStill) return GetStillShift(inClip->GetFrameRate());
        const IMediaRef media = GetPlayedMedia(inClip->GetContent());
        if (!media) return kTime_Zero; // a sequence that has been rendered
        const TickTime shift = GetStartInFile(inClip->GetContent()) - GetStartInFile(inStream.mClip->GetContent());
        if (!isAligned) return shift;
        return shift + (media->GetStart() - inStream.mMedia->GetStart()) / GetTapeSpeed(inStream.mMedia);
    };
    std::vector<PlayInstead> steps;
    for (const ClipRef& clip : inPlacedClips) {
        PlayInstead& step = steps.emplace_back(PlayInstead{clip, inStreams.mReplaced, kTime_Zero});
        const IContentRef former = clip->GetContent();
        const NewStream* const stream = inStreams.Find(former);
        if (!stream) continue;
        step.mShift = getShift(clip, *stream);
        if (stream->mClip->GetContent() != former) step.mContents[former] = stream->mClip->GetContent();
    }
    return steps;
}

// What the channels of a placed clip play on. With new groups, silent ones play the clip's content.
static SecondaryContents FindChannels(const AudioClipRef& inClip, const NewStreams& inStreams, bool inHasMoved,
                                      bool inHasNewGroups)
{
    const auto isLost = [&](const SecondaryContent& inChannel) {
        const IContentRef& content = inChannel.GetContent();
        const bool isOutOfSync = inHasMoved && !inStreams.Plays(content); // another film stays where it is
        return inStreams.IsGone(content) || isOutOfSync || !AudioClip::HasChannel(content, inChannel.GetChannelIndex());
    };
    const IContentRef own = inClip->GetContent();
    SecondaryContents channels = inClip->GetSecondaryContents();
    for (std::size_t i = 0; i < channels.size(); ++i) {
        const auto channel = static_cast<SInt32>(i);
        if (channels[i]->GetContent()) {
            if (isLost(*channels[i].Get())) channels[i] = MakeObject<SecondaryContent>();
        } else if (inHasNewGroups && inStreams.Plays(own) && AudioClip::HasChannel(own, channel)) {
            channels[i] = MakeObject<SecondaryContent>(own, channel);
        }
    }
    return channels;
}

// The group that plays the clip's content, or else the first.
static UInt32 FindGroup(const AudioClipRef& inClip, const ClipChannelGroups& inGroups,
                        const std::vector<IClipRef>& inSounds)
{
    const auto plays = [&](const ClipChannel& inChannel) {
        const auto source = static_cast<std::size_t>(inChannel.mSourceClipIndex);
        return source < inSounds.size() && inSounds[source]->GetContent() == inClip->GetContent();
    };
    for (UInt32 index = 0; index < inGroups.size(); ++index)
        if (std::ranges::any_of(inGroups[index].mClipChannels, plays)) return index;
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
            AddMissingComponentChains();
            mKnownStreamCount = CountStreamsOfFile();
            for (const IClipRef& clip : GetClips(kMediaType_Any)) ClipRef(clip)->FollowContent();
            Notify(MasterClipClipChangedMessage(this));
        });
}

void MasterClip::FollowMedia(const std::vector<IMediaRef>& inMedia, const TimeDisplay& inTimeDisplay,
                             const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                             bool inAlignByTimecode)
{
    const NewStreams streams(GetClips(kMediaType_Any), inMedia, inVideoFrameRate, inAudioFrameRate);
    const std::vector<IClipRef> clips = streams.GetClips(kMediaType_Any), sounds = streams.GetClips(kMediaType_Audio);
    IClipLoggingInfoRef loggingInfo = GetLoggingInfo();
    if (!clips.empty()) {
        const IMediaRef& media = streams.mStreams[0].mMedia;
        if (!loggingInfo) loggingInfo = MakeObject<ClipLoggingInfo>();
        DescribeMedia(loggingInfo, media, /*inHasVideo=*/clips.size() > sounds.size(), /*inHasAudio=*/!sounds.empty());
        DescribeTimecode(loggingInfo, media, inMedia[0], inVideoFrameRate, inTimeDisplay);
    }

    const std::vector<PlayInstead> moves = FindStretches(GetPlacedClips(), streams, inAlignByTimecode);
    const TransactionRef steps = Transaction::Create();
    const OnFailure takeBack([&] { steps->TakeBack(); });
    for (const PlayInstead& move : moves) AddStep(steps, PlayInstead(move));
    streams.TakeOver(steps);
    if (streams.mLongest > kTime_Zero) ForgetPointsBeyond(streams.mLongest, clips, steps);

    SourceChannelMappings mappings;
    for (std::size_t i = 0; i < sounds.size(); ++i)
        AddMappings(mappings, static_cast<SInt32>(i), IAudioRenderableRef(sounds[i]->GetContent()));
    const ClipChannelGroups& formerGroups = mChannelGrouping.mGroups;
    ClipChannelGrouping grouping = mChannelGrouping;
    ClipChannelGroups& groups = grouping.mGroups;
    grouping.Choose(mappings, /*inIgnorePreferences=*/false);
    const bool hasNewGroups = groups.size() != formerGroups.size() || groups.empty() ||
                              groups[0].mChannelType != formerGroups[0].mChannelType;
    if (!hasNewGroups) KeepAssignedChannels(groups, formerGroups, mappings);

    for (const PlayInstead& move : moves) {
        if (const AudioClipRef clip(move.mClip); clip) {
            const NewStream* const stream = streams.Find(clip->GetContent());
            const bool hasWaited = stream && !stream->mFormer;
            if (hasNewGroups && (hasWaited || clip->GetSecondaryIndex() >= groups.size()))
                SetGroupIndex(clip, FindGroup(clip, groups, sounds)).Commit(steps);
            SecondaryContents channels = FindChannels(clip, streams, move.mShift != kTime_Zero, hasNewGroups);
            if (channels != clip->GetSecondaryContents())
                AddStep(steps, ExchangeChannels{clip, clip->Keep(std::move(channels))});
        }
        move.mClip->FollowContent();
    }
    ReplaceClips(clips);
    streams.NameSuccessors();
    mLoggingInfo = loggingInfo;
    mChannelGrouping = std::move(grouping);
}

}
