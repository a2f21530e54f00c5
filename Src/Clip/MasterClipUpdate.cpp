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
#include <UlvoFoundation/Path.h>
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
    FilmStream mStream;
    TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid; // the boundaries
    bool mIsWaiting = false;

    void Do()
    {
        const IContentPrivateRef content(mContent);
        const ISequenceRef sequence = GetPlayedSequence(mContent);
        UlvoUnknownRef former = sequence ? UlvoUnknownRef(sequence) : UlvoUnknownRef(GetPlayedMedia(mContent));
        content->SetTarget(mTarget);
        mTarget = std::move(former);
        const FilmStream stream = content->GetFilmStream();
        content->SetFilmStream(std::exchange(mStream, stream));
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
static bool IsKnownElsewhere(const IContentRef& inContent, const std::set<IClipRef>& inOwnClips)
{
    return std::ranges::any_of(NodeRef(inContent)->GetParents(),
                               [&](const NodeRef& inParent) { return !inOwnClips.contains(IClipRef(inParent)); });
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

static bool AreOfOneFile(const IMediaRef& inMedia, const IMediaRef& inOther)
{
    if (!inMedia || !inOther) return false;
    return inMedia == inOther || (inMedia->IsFileBased() && inMedia->GetFilePath() == inOther->GetFilePath());
}

static bool PlaysSameFile(const IContentRef& inContent, const UlvoUnknownRef& inTarget)
{
    if (const ISequenceRef sequence = GetPlayedSequence(inContent)) return sequence == ISequenceRef(inTarget);
    return AreOfOneFile(GetPlayedMedia(inContent), IMediaRef(inTarget));
}

// Has a content play the whole of another target. The clips that play it keep their pictures if that has them.
static void PlayWhole(const IContentRef& inContent, const UlvoUnknownRef& inTarget, const TickTime& inDuration,
                      const std::vector<IClipRef>& inOwnClips, const ITransactionRef& inSteps)
{
    const bool isSame = PlaysSameFile(inContent, inTarget);
    const TickTime shift = isSame ? GetStartInFile(inContent) : kTime_Zero;
    for (const ClipRef& clip : GetPlacedClips(inContent, inOwnClips)) clip->PlayInstead({}, shift, inSteps);
    KeepChannelsInStep(inContent, shift, inSteps);
    FilmStream stream = IContentPrivateRef(inContent)->GetFilmStream();
    if (!isSame) stream.mMoved = kTime_Zero; // another film begins where its media does
    AddStep(inSteps, ExchangeTarget{inContent, inTarget, inDuration, stream});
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
        GetFilmContents(steps); // names the streams that wait from now on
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
        const std::set<IClipRef> dropped(droppedClips.begin(), droppedClips.end());
        for (const IClipRef& clip : droppedClips) {
            const IContentRef content = clip->GetContent();
            const bool isKnown = IsKnownElsewhere(content, dropped);
            if (GetPlayedMedia(content) && (isKnown || HasEdits(clip))) waitingClips.push_back(clip);
            else if (!isKnown) lostContents.push_back(content);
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

static MasterClip::LinkedFile Describe(const IMediaRef& inMedia, SInt32 inRecorder)
{
    return {inRecorder, Ulvo::PathUtils::GetFullFilePart(inMedia->GetFilePath()), inMedia->GetStart(),
            inMedia->GetDuration(), GetTapeSpeed(inMedia)};
}

static bool HasSameSpan(const MasterClip::LinkedFile& inFile, const MasterClip::LinkedFile& inOther)
{
    return inFile.mStart == inOther.mStart && inFile.mDuration == inOther.mDuration;
}

// How surely two files are of one recorder. Copies often have the name of their film, and recorders that were started
// together have files of one span.
enum Likeness { kLikeness_None, kLikeness_Name, kLikeness_Span, kLikeness_Both };

static Likeness Compare(const MasterClip::LinkedFile& inFile, const MasterClip::LinkedFile& inOther)
{
    if (HasSameSpan(inFile, inOther)) return inFile.mName == inOther.mName ? kLikeness_Both : kLikeness_Span;
    return inFile.mName == inOther.mName ? kLikeness_Name : kLikeness_None;
}

// The recorder's file of that span: the one that has the name too, or else the latest.
static auto FindFile(auto& ioFiles, const MasterClip::LinkedFile& inFile)
{
    const auto find = [&](Likeness inLikeness) {
        return std::ranges::find_if(ioFiles, [&](const MasterClip::LinkedFile& inOther) {
            return inOther.mRecorder == inFile.mRecorder && Compare(inOther, inFile) == inLikeness;
        });
    };
    const auto known = find(kLikeness_Both);
    return known == ioFiles.end() ? find(kLikeness_Span) : known;
}

static FilmStream GetFilmStream(const IContentRef& inContent) { return IContentPrivateRef(inContent)->GetFilmStream(); }

// How all that plays a film follows a link to other media. A content stands for one stream of the film: a link finds
// that stream in the new files and puts it behind the content, so each clip and each channel goes on with what it played.
// The content of a stream that is gone waits for a link that brings it back. The film lies at one place in each file, and
// all that plays the file lies there with it. Where a recorder has had the file before, the place is known. In another
// file it is found by timecode, or else it is that of the recorder's last file. Markers, subclips and all sound stay in
// step. In a still they lie an hour later, at the place of the film that it came instead of.
namespace {
struct NewStream {
    Guid mMediaType;
    IMediaRef mMedia;
    FilmStream mStream = {.mNumber = GetNumberInFile()}; // that it is in the film
    SInt32 mFile = 0;                                    // the recorder in place of whose file its own comes
    IContentRef mContent = {};                           // that stands for it; empty until it has one

    SInt32 GetNumberInFile() const { return static_cast<SInt32>(mMedia->GetStreamNumber()); }
    IMediaStreamRef GetStream() const { return mMedia->GetStream(mMediaType); }
    bool IsStill() const
    {
        const IVideoStreamRef pictures(GetStream());
        return mMedia->IsInfinite() &&
               (!pictures || pictures->GetDuration() == kStillMediaDuration || pictures->IsStill());
    }
};
using NewStreams = std::vector<NewStream>;

/// The part of a film that its clips play, in the film's time.
struct FilmPart {
    TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid;
    bool mBeginsAnew = false; // there was a still alone
    explicit FilmPart(const IContentRef& inContent)
    {
        if (!inContent || !inContent->GetBoundaries(mStart, mEnd)) return;
        mStart -= GetFilmStream(inContent).mMoved;
        mEnd -= GetFilmStream(inContent).mMoved;
    }
};
}

static TickTime GetLead(bool inIsStill, const ClipRef& inClip)
{
    return inIsStill ? GetStillShift(inClip->GetFrameRate()) : kTime_Zero;
}

// Gives each content a stream of its own. Before the first link, each file is that of another recorder.
static void NameContents(const std::vector<IContentRef>& inContents, const ITransactionRef& inSteps)
{
    struct ExchangeStream {
        IContentPrivateRef mContent;
        FilmStream mOther;
        void Do()
        {
            const FilmStream former = mContent->GetFilmStream();
            mContent->SetFilmStream(std::exchange(mOther, former));
        }
        void Undo() { Do(); }
    };
    std::map<SInt32, IMediaRef> files; // of each recorder
    for (const IContentRef& content : inContents)
        if (const FilmStream stream = GetFilmStream(content); stream.mNumber >= 0)
            files.emplace(stream.mRecorder, GetPlayedMedia(content));
    std::set<std::tuple<Guid, SInt32, SInt32>> names;
    std::map<std::pair<Guid, SInt32>, SInt32> lastRecorders; // that got a stream of that number
    SInt32 lastFile = 0;
    for (const IContentRef& content : inContents) {
        FilmStream stream = GetFilmStream(content);
        if (stream.mNumber < 0) {
            const IMediaRef media = GetPlayedMedia(content);
            stream.mNumber = static_cast<SInt32>(media->GetStreamNumber());
            const auto file =
                std::ranges::find_if(files, [&](const auto& inFile) { return AreOfOneFile(inFile.second, media); });
            if (file != files.end()) stream.mRecorder = file->first;
            else
                while (!files.emplace(stream.mRecorder, media).second) stream.mRecorder = ++lastFile;
        }
        // Hosts and documents may have one twice.
        const Guid mediaType = content->GetMediaType();
        while (!names.emplace(mediaType, stream.mRecorder, stream.mNumber).second)
            stream.mRecorder = ++lastRecorders[{mediaType, stream.mNumber}];
        if (!stream.HasNameOf(GetFilmStream(content)))
            AddStep(inSteps, ExchangeStream{IContentPrivateRef(content), stream});
    }
}

// Names the new streams. The file with the pictures comes in place of the camera's. One of sound alone comes in place of that
// of the recorder which has had the file most like it, else of the next one, and of the camera if there is no other.
static void NameStreams(NewStreams& ioStreams, const std::vector<IContentRef>& inContents,
                        const std::vector<MasterClip::LinkedFile>& inFiles)
{
    struct NewFile {
        std::vector<NewStream*> mStreams; // the pictures first
        SInt32 mRecorder = -1;
        bool HasPictures() const { return mStreams[0]->mMediaType == kMediaType_Video; }
    };
    std::vector<NewFile> files;
    for (NewStream& stream : ioStreams) {
        auto file = std::ranges::find_if(files, [&](const NewFile& inFile) {
            return AreOfOneFile(inFile.mStreams[0]->mMedia, stream.mMedia) &&
                   std::ranges::none_of(inFile.mStreams, [&](const NewStream* inOther) { // or it comes twice
                       return inOther->mMediaType == stream.mMediaType &&
                              inOther->GetNumberInFile() == stream.GetNumberInFile();
                   });
        });
        if (file == files.end()) file = files.emplace(file);
        file->mStreams.push_back(&stream);
    }

    std::set<SInt32> recorders;
    for (const MasterClip::LinkedFile& file : inFiles) recorders.insert(file.mRecorder);
    for (const IContentRef& content : inContents) recorders.insert(GetFilmStream(content).mRecorder);
    std::vector<SInt32> left(recorders.begin(), recorders.end()); // the camera first
    const auto place = [&](NewFile& ioFile, SInt32 inRecorder) {
        ioFile.mRecorder = inRecorder;
        std::erase(left, inRecorder);
        recorders.insert(inRecorder);
        for (NewStream* const stream : ioFile.mStreams) stream->mStream.mRecorder = stream->mFile = inRecorder;
    };
    const bool hadPictures = std::ranges::any_of(
        inContents, [](const IContentRef& inContent) { return inContent->GetMediaType() == kMediaType_Video; });
    const bool hadCameraSound = std::ranges::any_of(inContents, [](const IContentRef& inContent) {
        return inContent->GetMediaType() == kMediaType_Audio && GetFilmStream(inContent).mRecorder == 0;
    });
    if (!files.empty() && files[0].HasPictures()) place(files[0], 0);
    else if (hadPictures && !hadCameraSound && files.size() > 1) std::erase(left, 0); // all are of recorders beside it
    else if (hadPictures && files.size() < left.size()) std::ranges::rotate(left, left.begin() + 1);
    const auto findOwner = [&](const NewFile& inFile, Likeness inLeast, bool inOnlyRight) {
        std::set<SInt32> owners;
        const MasterClip::LinkedFile own = Describe(inFile.mStreams[0]->mMedia, 0);
        for (const MasterClip::LinkedFile& former : inFiles)
            if ((former.mIsRight || !inOnlyRight) && Compare(former, own) >= inLeast) owners.insert(former.mRecorder);
        return std::ranges::find_if(left, [&](SInt32 inRecorder) { return owners.contains(inRecorder); });
    };
    // A file that came alone may have got any recorder. Once a new one comes with it, their order tells which is whose.
    const bool isByOrder = std::ranges::any_of(files, [&](const NewFile& inFile) {
        return inFile.mRecorder < 0 && findOwner(inFile, kLikeness_Span, /*inOnlyRight=*/false) == left.end();
    });
    for (const Likeness least : {kLikeness_Both, kLikeness_Span, kLikeness_Name}) {
        for (NewFile& file : files) {
            if (file.mRecorder >= 0) continue;
            const auto known = findOwner(file, least, /*inOnlyRight=*/isByOrder);
            if (known != left.end()) place(file, *known);
        }
    }
    SInt32 next = 0;
    for (NewFile& file : files) {
        while (recorders.contains(next)) ++next;
        if (file.mRecorder < 0) place(file, left.empty() ? next : left[0]);
    }
}

// The pictures first: those that the film has had, or else the first.
static NewStreams ChooseStreams(const std::vector<IMediaRef>& inMedia, const std::vector<IContentRef>& inContents,
                                const std::vector<MasterClip::LinkedFile>& inFiles)
{
    NewStreams streams;
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
        for (const IMediaRef& media : inMedia)
            if (media->HasStream(mediaType)) streams.push_back({mediaType, media});
    NameStreams(streams, inContents, inFiles);
    const auto sound = std::ranges::find(streams, kMediaType_Audio, &NewStream::mMediaType);
    if (sound == streams.begin()) return streams;
    const auto known = std::find_if(streams.begin(), sound, [&](const NewStream& inStream) {
        return std::ranges::any_of(inContents, [&](const IContentRef& inContent) {
            return inContent->GetMediaType() == kMediaType_Video &&
                   GetFilmStream(inContent).HasNameOf(inStream.mStream);
        });
    });
    if (known != sound) std::iter_swap(streams.begin(), known);
    streams.erase(streams.begin() + 1, sound);
    return streams;
}

// Gives each stream the content that stands for it. Without one, pictures stand for any others, and sound for that of
// another recorder: a copy may have in one file what several have taken. Contents that no stream takes stay in the list.
static void FindContents(NewStreams& ioStreams, std::vector<IContentRef>& ioContents)
{
    for (const bool isByName : {true, false}) {
        for (NewStream& stream : ioStreams) {
            if (stream.mContent) continue;
            const auto found = std::ranges::find_if(ioContents, [&](const IContentRef& inContent) {
                if (inContent->GetMediaType() != stream.mMediaType) return false;
                const FilmStream former = GetFilmStream(inContent);
                if (isByName) return former.HasNameOf(stream.mStream);
                return stream.mMediaType == kMediaType_Video || former.mRecorder != stream.mStream.mRecorder;
            });
            if (found == ioContents.end()) continue;
            stream.mContent = *found;
            stream.mStream.mRecorder = GetFilmStream(*found).mRecorder;
            stream.mStream.mNumber = GetFilmStream(*found).mNumber;
            ioContents.erase(found);
        }
    }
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

// Has the list know the files of the contents: before the first link it is empty, and a file may have grown.
static void AddFiles(const std::vector<IContentRef>& inContents, std::vector<MasterClip::LinkedFile>& ioFiles)
{
    for (const IContentRef& content : inContents) {
        const FilmStream stream = GetFilmStream(content);
        MasterClip::LinkedFile file = Describe(GetPlayedMedia(content), stream.mRecorder);
        if (IsStill(content) || FindFile(ioFiles, file) != ioFiles.end()) continue;
        file.mMoved = stream.mMoved;
        const auto latest = std::ranges::find(ioFiles, file.mRecorder, &MasterClip::LinkedFile::mRecorder);
        if (latest != ioFiles.end()) {
            file.mName = latest->mName;
            file.mIsRight = latest->mIsRight;
        }
        ioFiles.insert(IContentPrivateRef(content)->IsWaiting() ? ioFiles.end() : ioFiles.begin(), file);
    }
}

// Finds the film in a file by timecode, if that has all of it that clips in use play, or anything of one that lies in the
// bin. All move then or none: sound that goes on beyond its pictures would else lose them.
static bool FindByTimecode(const NewStreams& inStreams, const std::vector<MasterClip::LinkedFile>& inFiles,
                           const std::vector<IClipRef>& inOwnClips, MasterClip::LinkedFile& ioFile)
{
    std::vector<MasterClip::LinkedFile> others;
    std::ranges::copy_if(inFiles, std::back_inserter(others), [&](const MasterClip::LinkedFile& inOther) {
        return inOther.mRecorder == ioFile.mRecorder && !HasSameSpan(inOther, ioFile) &&
               inOther.mTapeSpeed == ioFile.mTapeSpeed && (inOther.mIsRight || inOther.mIsLikely);
    });
    if (others.empty()) return false;
    const TickTime frame(1, qelmediatypes::kFrameRate_23976),
        halfFrame = frame / 2; // edits end clips on the nearest one
    const TickTime filmStart = -others[0].mMoved, filmEnd = filmStart + others[0].mDuration;
    TickTime start = filmEnd - frame, end = filmStart + frame, longest;
    for (const NewStream& stream : inStreams) {
        longest = std::max(longest, stream.GetStream()->GetDuration());
        if (!stream.mContent) continue;
        const bool isStill = IsStill(stream.mContent);
        for (const ClipRef& clip : GetPlacedClips(stream.mContent, inOwnClips)) {
            if (!clip->IsInUse()) continue;
            const auto [clipStart, clipEnd] = clip->GetPlayedContent();
            const TickTime place = GetStartInFilm(stream.mContent) - GetLead(isStill, clip);
            start = std::min(start, clipStart + place);
            end = std::max(end, clipEnd + place);
        }
    }
    start = std::max(std::min(start, filmEnd), filmStart); // a document may have any
    end = std::max(std::min(end, filmEnd), filmStart);
    std::ranges::stable_partition(others, &MasterClip::LinkedFile::mIsRight);
    for (const MasterClip::LinkedFile& other : others) {
        const TickTime moved = other.mMoved + (other.mStart - ioFile.mStart) / ioFile.mTapeSpeed;
        if (start + moved < -halfFrame || end + moved > longest + halfFrame) continue;
        ioFile.mMoved = moved;
        ioFile.mIsRight = other.mIsRight;
        ioFile.mIsLikely = other.mIsLikely;
        return true;
    }
    return false;
}

// Finds the film in each new file, and has ioFiles know that.
static void PlaceStreams(NewStreams& ioStreams, std::vector<MasterClip::LinkedFile>& ioFiles,
                         const std::vector<IClipRef>& inOwnClips, bool inIsPlaced, bool inAlignByTimecode)
{
    std::map<SInt32, NewStreams> newFiles;
    for (const NewStream& stream : ioStreams) newFiles[stream.mFile].push_back(stream);
    for (const auto& [fileNumber, streams] : newFiles) {
        MasterClip::LinkedFile file = Describe(streams[0].mMedia, streams[0].mStream.mRecorder);
        const auto known = FindFile(ioFiles, file),
                   latest = std::ranges::find(ioFiles, file.mRecorder, &MasterClip::LinkedFile::mRecorder);
        if (known != ioFiles.end()) {
            file = *known;
        } else if (!ioFiles.empty()) {
            file.mIsRight = latest == ioFiles.end();
            file.mMoved = (file.mIsRight ? ioFiles.begin() : latest)->mMoved;
            if (latest != ioFiles.end()) file.mName = latest->mName;
        }
        const bool isStill = std::ranges::any_of(streams, &NewStream::IsStill);
        if (!isStill && inAlignByTimecode && !file.mIsRight) FindByTimecode(streams, ioFiles, inOwnClips, file);
        for (NewStream& stream : ioStreams)
            if (stream.mFile == fileNumber) stream.mStream.mMoved = file.mMoved;
        if (isStill) continue;
        file.mIsRight |= !inIsPlaced;
        file.mIsLikely |= !inAlignByTimecode;
        for (const NewStream& stream : streams) {
            file.mRecorder = stream.mStream.mRecorder;
            const auto former = FindFile(ioFiles, file);
            if (former != ioFiles.end() && former->mName == file.mName) ioFiles.erase(former);
            ioFiles.insert(ioFiles.begin(), file);
        }
    }
}

// For a stream that has none.
static IContentRef CreateContent(const NewStream& inStream, const FilmPart& inPart)
{
    const TickTime moved = inStream.mStream.mMoved;
    IContentRef content = CreateMediaContent(inStream.mMediaType, inStream.mMedia);
    IContentPrivateRef(content)->SetFilmStream(inStream.mStream);
    IContentPrivateRef(content)->SetBoundaries(inPart.mStart + moved, inPart.mEnd + moved, /*inNotify=*/false);
    return content;
}

// Puts the stream behind its content. All that plays this goes on with the same pictures and sound.
static void PutBehindContent(const NewStream& inStream, const FilmPart& inPart, const std::vector<IClipRef>& inOwnClips,
                             const ITransactionRef& inSteps)
{
    const IContentRef& content = inStream.mContent;
    const TickTime moved = inStream.mStream.mMoved;
    const bool wasStill = IsStill(content), isStill = inStream.IsStill(),
               beginsAnew = wasStill && !isStill && inPart.mBeginsAnew;
    const TickTime shift = GetStartInFilm(content) - (inPart.mStart == kTime_Invalid ? -moved : inPart.mStart);
    for (const ClipRef& placed : GetPlacedClips(content, inOwnClips)) {
        SetRange(placed, placed->RangeWithEnds()).Commit(inSteps);
        const TickTime later = GetLead(isStill, placed) - GetLead(wasStill, placed);
        placed->PlayInstead({}, beginsAnew ? -placed->GetRange().mStart : shift + later, inSteps);
    }
    for (const IClipRef& own : inOwnClips)
        if (own->GetContent() == content)
            ClipRef(own)->GetMarkers()->CreateOffsetMarkersWithNativeTimeAction(shift)->Commit(inSteps);
    KeepChannelsInStep(content, shift, inSteps);
    AddStep(inSteps, ExchangeTarget{content, UlvoUnknownRef(inStream.mMedia), inStream.GetStream()->GetDuration(),
                                    inStream.mStream, inPart.mStart + moved, inPart.mEnd + moved});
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
    const FilmStream stream = GetFilmStream(inContent);
    const UInt32 number = stream.mNumber < 0 ? GetPlayedMedia(inContent)->GetStreamNumber() : stream.mNumber;
    return {static_cast<UInt32>(stream.mRecorder) + number,
            film ? GetStartInFilm(inContent) - GetStartInFilm(film) : kTime_Zero};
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

// Older documents tell where the film lies in each file of its camera beside the present one, and of each stream at which
// timecode the film begins. A recorder is told from its camera by its clock, and its files follow from that.
void MasterClip::PlaceFormerFiles(UInt32 inVersion)
{
    const std::vector<IContentRef> contents = GetFilmContents();
    const auto hasTimecode = [](const IContentRef& inContent) {
        return GetFilmStream(inContent).mTimecode != kTime_Invalid;
    };
    if (contents.empty() || (inVersion > 2 && std::ranges::none_of(contents, hasTimecode))) return;
    const auto getTimecode = [&](const IContentRef& inContent) {
        return hasTimecode(inContent) ? GetFilmStream(inContent).mTimecode : GetPlayedMedia(inContent)->GetStart();
    };
    const auto pictures = std::ranges::find_if(
        contents, [](const IContentRef& inContent) { return inContent->GetMediaType() == kMediaType_Video; });
    const IContentRef& camera = pictures == contents.end() ? contents[0] : *pictures;
    const TickTime cameraTimecode = getTimecode(camera);
    for (LinkedFile& file : mLinkedFiles) file.mMoved = GetFilmStream(contents[0]).mMoved - file.mMoved;
    LinkedFile film = Describe(GetPlayedMedia(camera), 0);
    film.mStart = cameraTimecode;
    film.mName.clear(); // that of the first file isn't known
    // A recorder that was linked alone has left its file in the list too, where the film has another timecode.
    const auto own = std::ranges::min_element(mLinkedFiles, {}, [&](const LinkedFile& inFile) {
        const TickTime later = inFile.mStart + inFile.mMoved - cameraTimecode;
        return std::pair(!inFile.mIsRight, std::max(later, -later));
    });
    if (own != mLinkedFiles.end() && own->mIsRight) film = *own;

    std::map<SInt32, TickTime> clocks{{0, kTime_Zero}}; // of each recorder: how much later than the camera's
    for (const IContentRef& content : contents) {
        FilmStream stream = GetFilmStream(content);
        LinkedFile first = film, present = Describe(GetPlayedMedia(content), 0);
        TickTime clock = getTimecode(content) - cameraTimecode;
        const auto former = FindFile(mLinkedFiles, present);
        if (inVersion == 1 && Awaits(content) && former != mLinkedFiles.end()) { // it tells the timecode of that
            clock = kTime_Zero;
            stream.mMoved = former->mMoved;
        }
        if (stream.mNumber < 0) stream.mNumber = static_cast<SInt32>(GetPlayedMedia(content)->GetStreamNumber());
        while (stream.mRecorder < FilmStream::kMostRecorders &&
               clocks.emplace(stream.mRecorder, clock).first->second != clock)
            ++stream.mRecorder;
        first.mStart += clock;
        present.mMoved = stream.mMoved;
        present.mIsRight = present.mMoved == first.mMoved + (first.mStart - present.mStart) / first.mTapeSpeed;
        for (LinkedFile file : {first, present}) {
            file.mRecorder = stream.mRecorder;
            if (FindFile(mLinkedFiles, file) == mLinkedFiles.end()) mLinkedFiles.push_back(file);
        }
        stream.mTimecode = kTime_Invalid;
        IContentPrivateRef(content)->SetFilmStream(stream);
    }
}

std::vector<IContentRef> MasterClip::GetWaitingContents() const
{
    std::vector<IContentRef> contents;
    for (const IClipRef& clip : mWaitingClips) contents.push_back(clip->GetContent());
    return contents;
}

std::vector<IContentRef> MasterClip::GetFilmContents() const
{
    std::vector<IContentRef> contents;
    for (const IClipRef& clip : GetClips(kMediaType_Any))
        if (GetPlayedMedia(clip->GetContent())) contents.push_back(clip->GetContent());
    std::ranges::copy(GetWaitingContents(), std::back_inserter(contents));
    return contents;
}

std::vector<IContentRef> MasterClip::GetFilmContents(const ITransactionRef& inSteps) const
{
    std::vector<IContentRef> contents = GetFilmContents();
    NameContents(contents, inSteps);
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
    GetFilmContents(inSteps);
    const FilmPart part(first->GetContent());
    const FilmStream stream = GetFilmStream(first->GetContent());
    NewStreams streams{{kMediaType_Audio, inMedia}};
    streams[0].mStream.mRecorder = stream.mRecorder;
    streams[0].mStream.mMoved = stream.mMoved;
    std::vector<IContentRef> contents = GetWaitingContents();
    std::erase_if(contents,
                  [&](const IContentRef& inContent) { return GetFilmStream(inContent).mRecorder != stream.mRecorder; });
    FindContents(streams, contents);
    IContentRef& content = streams[0].mContent;
    const bool isKnown(content);
    if (!isKnown) {
        content = CreateContent(streams[0], part);
        Await(content);
    }
    const IClipRef clip =
        *std::ranges::find_if(mWaitingClips, [&](const IClipRef& inClip) { return inClip->GetContent() == content; });
    if (isKnown) {
        const TransactionRef steps = Transaction::Create();
        const OnFailure takeBack([&] { steps->TakeBack(); });
        std::vector<IClipRef> ownClips = GetClips(kMediaType_Any);
        ownClips.insert(ownClips.end(), mWaitingClips.begin(), mWaitingClips.end());
        PutBehindContent(streams[0], part, ownClips, steps);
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
    const TransactionRef steps = Transaction::Create();
    const OnFailure takeBack([&] { steps->TakeBack(); });
    std::vector<IContentRef> contents = GetFilmContents(steps); // in the end those that wait
    const bool hasMedia = !formerClips.empty() && GetPlayedMedia(formerClips[0]->GetContent());
    const ClipRef firstClip(hasMedia ? formerClips[0] : IClipRef());
    std::vector<IClipRef> ownClips = formerClips; // in the end those that wait with their contents
    ownClips.insert(ownClips.end(), mWaitingClips.begin(), mWaitingClips.end());
    const IContentRef film = contents.empty() ? IContentRef() : contents[0];
    const std::set<IClipRef> filmClips(ownClips.begin(), ownClips.end());
    const bool isPlaced = std::ranges::any_of(
        contents, [&](const IContentRef& inContent) { return IsKnownElsewhere(inContent, filmClips); });
    std::vector<LinkedFile> linkedFiles = mLinkedFiles;
    AddFiles(contents, linkedFiles);
    NewStreams streams = ChooseStreams(inMedia, contents, linkedFiles);
    if (streams.empty()) return;
    FilmPart part(film);
    part.mBeginsAnew = linkedFiles.empty();
    FindContents(streams, contents);
    PlaceStreams(streams, linkedFiles, ownClips, isPlaced, inAlignByTimecode);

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

    std::vector<IClipRef> clips, sounds;
    for (NewStream& stream : streams) {
        const bool isVideo = stream.mMediaType == kMediaType_Video;
        // Pictures stay in their clip with their own stream alone, sound with the one that comes in its place.
        const bool staysInClip = !isVideo || (stream.mContent && stream.mStream.mNumber == stream.GetNumberInFile());
        const auto former = std::ranges::find_if(
            ownClips, [&](const IClipRef& inClip) { return inClip->GetContent() == stream.mContent; });
        const bool keepsClip = staysInClip && former != ownClips.end(),
                   isThere = keepsClip && former - ownClips.begin() < std::ssize(formerClips);
        const ClipRef source = isThere ? ClipRef(*former) : firstClip; // has the points of the clip
        const bool wasStill = source && IsStill(source->GetContent());
        if (stream.mContent) {
            PutBehindContent(stream, part, ownClips, steps);
        } else {
            stream.mContent = CreateContent(stream, part);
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
    const std::set<IContentRef> waitingContents(contents.begin(), contents.end());
    MessagePool::RequireAllMessages();
    ReplaceClips(clips);
    // Nothing fails from here on.
    std::erase_if(ownClips, [&](const IClipRef& inClip) { return !waitingContents.contains(inClip->GetContent()); });
    mWaitingClips = std::move(ownClips);
    mKnownStreamCount = CountStreamsOfFile();
    mLinkedFiles = std::move(linkedFiles);
    mLoggingInfo = loggingInfo;
    mChannelGrouping = std::move(grouping);
    mFormerGroupings = std::move(formerGroupings);
}

}
