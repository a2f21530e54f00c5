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
            if (const ISequenceRef sequence = GetPlayedSequence(contents[0])) { // each use has a content of its own
                for (const ClipRef& placed : placedClips)
                    if (placed->GetMediaType() == clip->GetMediaType() &&
                        GetPlayedSequence(placed->GetContent()) == sequence)
                        contents.push_back(placed->GetContent());
            }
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

// The clips for new media: former ones that are to play these, and new ones where none fits.
namespace {
class ClipsForMedia {
public:
    ClipsForMedia(std::vector<IClipRef> inFormerClips, const std::vector<IMediaRef>& inMedia,
                  const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate)
        : mFormerClips(std::move(inFormerClips)), mStillLength(GetDefaultStillLength(inVideoFrameRate))
    {
        for (const IClipRef& clip : mFormerClips) mFormerTypes.insert(clip->GetMediaType());
        AddVideo(inMedia, inVideoFrameRate);
        for (const IMediaRef& media : inMedia) AddAudio(media, inAudioFrameRate);
    }

    // Gives the former clips their new media.
    void TakeOver(const ITransactionRef& inSteps) const
    {
        for (const auto& [clip, media, duration] : mTakenOver) {
            ExchangeTarget exchange{clip->GetContent(), UlvoUnknownRef(media), duration};
            exchange.mContent->GetBoundaries(exchange.mStart, exchange.mEnd);
            AddStep(inSteps, std::move(exchange));
            if (const AudioClipRef audioClip(clip); audioClip) AddStep(inSteps, ResetChannels{audioClip});
        }
    }

    // Tells the contents of replaced clips what plays in their place.
    void NameSuccessors() const
    {
        for (const IClipRef& clip : mFormerClips) IContentPrivateRef(clip->GetContent())->SetSuccessor({});
        for (const auto& [former, content] : mContents) IContentPrivateRef(former)->SetSuccessor(content);
    }

    // The one of a type that the former clips lacked is new to all placed clips of that type. Empty: the clip keeps its
    // content.
    IContentRef FindNewContent(const IClipRef& inPlacedClip) const
    {
        const IContentRef played = inPlacedClip->GetContent();
        const auto found = mContents.find(played);
        if (found != mContents.end()) return found->second;
        // A child clip has a content of its own for a sequence, so that is matched by the sequence.
        const ISequenceRef sequence = GetPlayedSequence(played);
        for (const auto& [former, content] : mContents)
            if (sequence && former->GetMediaType() == inPlacedClip->GetMediaType() &&
                GetPlayedSequence(former) == sequence)
                return content;
        const auto isOfType = [&](const IClipRef& inClip) {
            return inClip->GetMediaType() == inPlacedClip->GetMediaType();
        };
        const auto first = std::ranges::find_if(mClips, isOfType);
        const bool isNew = first != mClips.end() && !mFormerTypes.contains(inPlacedClip->GetMediaType());
        return isNew ? (*first)->GetContent() : IContentRef();
    }

    // Empty for a clip that plays something else, and has only a channel of the former media.
    IMediaRef FindNewMedia(const IClipRef& inPlacedClip) const
    {
        if (const IContentRef newContent = FindNewContent(inPlacedClip); newContent) return GetPlayedMedia(newContent);
        const IContentRef played = inPlacedClip->GetContent();
        const auto found = std::ranges::find_if(
            mTakenOver, [&](const TakenOver& inTaken) { return inTaken.mClip->GetContent() == played; });
        return found == mTakenOver.end() ? IMediaRef() : found->mMedia;
    }

    std::vector<IClipRef> mClips;
    ContentMap mContents; // from those of clips that were replaced to the new ones
    SourceChannelMappings mMappings;
    IMediaRef mFirstMedia; // which the master clip is described by
    bool mHasVideo = false, mHasAudio = false, mIsStill = false;
    TickTime mLongest; // zero for stills
    double mSpeed = 1.0;

private:
    using FormerClip = std::vector<IClipRef>::iterator;
    struct TakenOver {
        IClipRef mClip;
        IMediaRef mMedia;
        TickTime mDuration;
    };

    void Describe(const IMediaRef& inMedia, const TickTime& inDuration, bool inIsStill)
    {
        if (!mFirstMedia) mFirstMedia = inMedia;
        if (inMedia->IsInfinite()) mIsStill |= inIsStill || inDuration == kStillMediaDuration;
        else if (inDuration != kStillMediaDuration) mLongest = std::max(mLongest, inDuration);
    }

    void TakeOver(FormerClip inFormerClip, const IMediaRef& inMedia, const TickTime& inDuration)
    {
        mTakenOver.push_back({*inFormerClip, inMedia, inDuration});
        mSpeed = (*inFormerClip)->GetPlaybackSpeed();
        mClips.push_back(*inFormerClip);
        mFormerClips.erase(inFormerClip);
    }

    template <class Create> void Add(const Guid& inMediaType, const IMediaRef& inMedia, Create inCreate)
    {
        const IContentRef content = CreateMediaContent(inMediaType, inMedia);
        mClips.push_back(inCreate(content));
        const auto replaced = std::ranges::find_if(
            mFormerClips, [&](const IClipRef& inClip) { return inClip->GetMediaType() == inMediaType; });
        if (replaced == mFormerClips.end()) return;
        mContents[(*replaced)->GetContent()] = content;
        mFormerClips.erase(replaced);
    }

    void ShowAsStill(const IClipRef& inClip)
    {
        const IClipPrivateRef clip(inClip);
        clip->SetNativeInPoint(kTime_Zero);
        clip->SetNativeOutPoint(mStillLength);
    }

    void AddVideo(const std::vector<IMediaRef>& inMedia, const FrameRate& inFrameRate)
    {
        for (const IMediaRef& media : inMedia) {
            const IVideoStreamRef stream(media->GetStream(kMediaType_Video));
            if (!stream) continue;
            mHasVideo = true;
            Describe(media, stream->GetDuration(), stream->IsStill());
            const auto former = std::ranges::find_if(mFormerClips, [&](const IClipRef& inClip) {
                const IMediaRef formerMedia =
                    inClip->GetMediaType() == kMediaType_Video ? GetPlayedMedia(inClip->GetContent()) : IMediaRef();
                return formerMedia && formerMedia->GetStreamNumber() == media->GetStreamNumber();
            });
            if (former == mFormerClips.end()) continue;
            TakeOver(former, media, stream->GetDuration());
            return;
        }
        if (!mHasVideo) return;
        Add(kMediaType_Video, mFirstMedia,
            [&](const IContentRef& inContent) { return VideoClip::Create(inContent, inFrameRate); });
        if (IsStill(mClips.back()->GetContent())) ShowAsStill(mClips.back());
    }

    void AddAudio(const IMediaRef& inMedia, const FrameRate& inFrameRate)
    {
        const IMediaStreamRef stream = inMedia->GetStream(kMediaType_Audio);
        if (!stream) return;
        const TickTime duration = stream->GetDuration();
        const SInt32 clipIndex = mMappings.empty() ? 0 : mMappings.back().mClipIndex + 1;
        bool isStill = inMedia->IsInfinite() && duration == kStillMediaDuration;
        mHasAudio = true;
        Describe(inMedia, duration, /*inIsStill=*/false);
        AddMappings(mMappings, clipIndex, IAudioRenderableRef(stream));
        const auto former = std::ranges::find_if(
            mFormerClips, [](const IClipRef& inClip) { return inClip->GetMediaType() == kMediaType_Audio; });
        if (former != mFormerClips.end() && (*former)->GetContent()->GetContentType() == kContentType_Media) {
            isStill &= !(*former)->GetContent()->IsInfinite();
            TakeOver(former, inMedia, duration);
        } else {
            Add(kMediaType_Audio, inMedia, [&](const IContentRef& inContent) {
                return AudioClip::Create(IAudioRenderableRef(inContent), inFrameRate);
            });
        }
        if (isStill) ShowAsStill(mClips.back());
    }

    std::vector<IClipRef> mFormerClips;
    std::set<Guid> mFormerTypes;
    std::vector<TakenOver> mTakenOver;
    const TickTime mStillLength;
};

// The in and out points of the video or the audio of a master clip, in clip time. kTime_Invalid is not set.
struct TrimPoints {
    TickTime mInPoint, mOutPoint;
};
}

// Channels that are still there stay assigned, others fall silent. With new groups, silent ones play the first clip's.
static void RevalidateChannels(const AudioClipRef& inClip, const std::vector<IContentRef>& inContents,
                               bool inHasNewGroups, const ITransactionRef& inSteps)
{
    SecondaryContents channels = inClip->GetSecondaryContents();
    for (std::size_t i = 0; i < channels.size(); ++i) {
        const IContentRef content = channels[i]->GetContent();
        const auto channel = static_cast<SInt32>(i);
        if (content) {
            const bool isThere = std::ranges::find(inContents, content) != inContents.end() &&
                                 AudioClip::HasChannel(content, channels[i]->GetChannelIndex());
            if (!isThere) channels[i] = MakeObject<SecondaryContent>();
        } else if (inHasNewGroups && !inContents.empty() && AudioClip::HasChannel(inContents[0], channel)) {
            channels[i] = MakeObject<SecondaryContent>(inContents[0], channel);
        }
    }
    if (inHasNewGroups || channels != inClip->GetSecondaryContents())
        AddStep(inSteps, ExchangeChannels{inClip, inClip->Keep(std::move(channels))});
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

static void ClearPointsBeyondEnd(const ClipsForMedia& inUpdate, const TrimPoints& inVideoPoints,
                                 const TrimPoints& inAudioPoints)
{
    if (inUpdate.mLongest <= kTime_Zero || inUpdate.mLongest == kTime_Max) return;
    const TickTime end = inUpdate.mLongest / inUpdate.mSpeed;
    for (const IClipRef& clip : inUpdate.mClips) {
        const TrimPoints& points = clip->GetMediaType() == kMediaType_Video ? inVideoPoints : inAudioPoints;
        if (points.mInPoint != kTime_Invalid && points.mInPoint >= end)
            IClipPrivateRef(clip)->SetNativeInPoint(kTime_Invalid);
        if (points.mOutPoint != kTime_Invalid && points.mOutPoint > end)
            IClipPrivateRef(clip)->SetNativeOutPoint(kTime_Invalid);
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
    const auto getTrimPoints = [&](const Guid& inMediaType) {
        return TrimPoints{IsInPointSet(inMediaType) ? GetMinInPoint(inMediaType) : kTime_Invalid,
                          IsOutPointSet(inMediaType) ? GetMaxOutPoint(inMediaType) : kTime_Invalid};
    };
    const TrimPoints videoPoints = getTrimPoints(kMediaType_Video), audioPoints = getTrimPoints(kMediaType_Audio);
    const std::vector<ClipRef> placedClips = GetPlacedClips();
    const std::vector<IClipRef> formerClips = GetClips(kMediaType_Any);
    const bool wasStill =
        std::ranges::any_of(formerClips, [](const IClipRef& inClip) { return IsStill(inClip->GetContent()); });

    std::set<IContentRef> formerContents;
    for (const IClipRef& clip : formerClips) formerContents.insert(clip->GetContent());

    const ClipsForMedia update(formerClips, inMedia, inVideoFrameRate, inAudioFrameRate);
    TickTime start;
    IClipLoggingInfoRef loggingInfo = GetLoggingInfo();
    if (const IMediaRef& media = update.mFirstMedia) {
        if (!loggingInfo) loggingInfo = MakeObject<ClipLoggingInfo>();
        DescribeMedia(loggingInfo, media, update.mHasVideo, update.mHasAudio);
        if (!media->IsInfinite()) start = media->GetStart();
        DescribeTimecode(loggingInfo, media, inMedia[0], inVideoFrameRate, inTimeDisplay);
    }

    const auto coversPlayed = [&](const ClipRef& inClip) {
        const IContentRef content = inClip->GetContent();
        if (!inClip->IsInUse() || !GetPlayedMedia(content) || !update.FindNewMedia(inClip)) return true;
        const TickTime formerStart = IMediaContentRef(content)->GetSourceStart();
        const auto getTimecode = [&](const TickTime& inTime) { // of the nearest picture that there was
            return formerStart + std::clamp(inTime, kTime_Zero, IContentPrivateRef(content)->GetKnownDuration());
        };
        const auto [playedStart, playedEnd] = inClip->GetPlayedContent();
        return start <= getTimecode(playedStart) && getTimecode(playedEnd) <= start + update.mLongest;
    };
    // All or none: sound that goes on beyond its pictures would else lose them.
    const bool isAligned = inAlignByTimecode && std::ranges::all_of(placedClips, coversPlayed);
    const auto getShift = [&](const ClipRef& inClip, const IMediaRef& inNewMedia, const TickTime& inNewStart) {
        const TickTime playedStart = inClip->GetRange().mStart;
        if (wasStill && !update.mIsStill) return playedStart == kTime_Invalid ? kTime_Zero : -playedStart;
        if (update.mIsStill && !wasStill) return GetStillShift(inClip->GetFrameRate());
        const IMediaRef media = GetPlayedMedia(inClip->GetContent());
        const TickTime shiftInFile = GetStartInFile(inClip->GetContent()) - inNewStart;
        if (isAligned && media) return media->GetStart() - inNewMedia->GetStart() + shiftInFile;
        return PlaysSameFile(media, inNewMedia) ? shiftInFile : kTime_Zero;
    };
    const TransactionRef steps = Transaction::Create();
    const OnFailure takeBack([&] { steps->TakeBack(); });
    std::set<const Clip*> movedClips;
    for (const ClipRef& clip : placedClips) {
        const IContentRef content = clip->GetContent(), newContent = update.FindNewContent(clip);
        ContentMap contents = update.mContents;
        if (newContent) contents[content] = newContent;
        const IMediaRef newMedia = update.FindNewMedia(clip);
        const TickTime newStart = newContent ? kTime_Zero : GetStartInFile(content);
        const TickTime shift = newMedia ? getShift(clip, newMedia, newStart) : kTime_Zero;
        if (shift != kTime_Zero) movedClips.insert(clip.Get());
        AddStep(steps, PlayInstead{clip, std::move(contents), shift});
    }
    update.TakeOver(steps);

    const ClipChannelGroups& formerGroups = mChannelGrouping.mGroups;
    ClipChannelGrouping grouping = mChannelGrouping;
    ClipChannelGroups& groups = grouping.mGroups;
    grouping.Choose(update.mMappings, /*inIgnorePreferences=*/false);
    const bool hasSameGroups = groups.size() == formerGroups.size() && !groups.empty() &&
                               groups[0].mChannelType == formerGroups[0].mChannelType;
    if (hasSameGroups) KeepAssignedChannels(groups, formerGroups, update.mMappings);

    std::vector<IContentRef> audioContents;
    for (const IClipRef& clip : update.mClips)
        if (clip->GetMediaType() == kMediaType_Audio) audioContents.push_back(clip->GetContent());
    // A channel may play another film. That doesn't move, and so falls silent if the clip has moved.
    const auto getPlayable = [&](const AudioClipRef& inClip) {
        std::vector<IContentRef> playable = audioContents;
        if (playable.empty() || movedClips.contains(inClip.Get())) return playable;
        for (const auto& channel : inClip->GetSecondaryContents())
            if (!formerContents.contains(channel->GetContent())) playable.push_back(channel->GetContent());
        return playable;
    };
    for (const ClipRef& clip : placedClips) {
        const bool isOnNewMedia = std::ranges::any_of(
            update.mClips, [&](const IClipRef& inClip) { return inClip->GetContent() == clip->GetContent(); });
        if (const AudioClipRef audioClip(clip); audioClip && (isOnNewMedia || !hasSameGroups)) {
            if (!hasSameGroups && audioClip->GetSecondaryIndex() >= groups.size())
                SetGroupIndex(audioClip, 0).Commit(steps);
            RevalidateChannels(audioClip, getPlayable(audioClip), !hasSameGroups, steps);
        }
        clip->FollowContent();
    }
    ReplaceClips(update.mClips);
    update.NameSuccessors();
    mLoggingInfo = loggingInfo;
    mChannelGrouping = std::move(grouping);
    ClearPointsBeyondEnd(update, videoPoints, audioPoints);
}

}
