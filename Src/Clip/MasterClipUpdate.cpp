#include "ClipMedia.h"
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Clip/ContentTarget.h>
#include <Clip/MasterClip.h>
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
#include <set>

// Other media or sequences behind the clips of a master clip, one for each, as a host chooses them.
namespace CV {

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
    FilmStream stream = GetFilmStream(inContent);
    if (!isSame) stream.mMoved = kTime_Zero; // another film begins where its media does
    CommitTarget(inContent, {inTarget, inDuration, stream}, inSteps);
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
        NameStreams(steps); // or those that wait from now on couldn't be told apart
        const std::vector<IClipRef> childClips = GetChildClips(/*inInUseOnly=*/false);
        for (const IClipRef& clip : keptClips) {
            const ClipRef keptClip(clip);
            for (const IContentRef& content : GetContentsOfUses(clip, childClips))
                PlayWhole(content, inTargetObjectMap.at(clip), inDuration, keptClips, steps);
            SetValueAction<&Clip::GetRange, &Clip::SetRange>(keptClip,
                                                             {kTime_Invalid, kTime_Invalid, clip->GetPlayBackwards()})
                .Commit(steps);
            keptClip->GetMarkers()->CreateOffsetMarkersWithNativeTimeAction(inMarkerOffset)->Commit(steps);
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
        if (!isSameFilm) mFilmFiles = {};
        for (const IContentRef& content : lostContents) {
            IContentPrivateRef(content)->ReleaseReferences();
            IContentPrivateRef(content)->SetWaiting(true); // the history may bring it back on a channel
        }
    });
}

}
