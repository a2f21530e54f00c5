#include "TimelineState.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IComponentChain.h>
#include <Sequence/ClipTrackItem.h>
#include <Sequence/TrackGroup.h>
#include <Sequence/TransitionTrackItem.h>
#include <algorithm>
#include <sstream>

namespace TestEditing {
namespace {

using Items = std::vector<ItemState>;

ItemState ReadClip(const Sequence& inSequence, const ClipTrackItemRef& inItem)
{
    const IClipRef clip = inItem->GetClip();
    const LinkRef link = inSequence.FindLink(inItem, /*inSearchGroups=*/true);
    const PersistentGroupRef group = inSequence.FindGroup(inItem);
    return {.mItem = inItem,
            .mStart = inItem->GetStart(),
            .mEnd = inItem->GetEnd(),
            .mSource = inItem->GetChildClip()->GetMasterClip().Get(),
            .mInPoint = clip->GetInPoint(),
            .mOutPoint = clip->GetOutPoint(),
            .mSpeed = clip->GetPlaybackSpeed(),
            .mPlaysBackwards = clip->GetPlayBackwards(),
            .mIsMuted = inItem->IsMuted(),
            .mHasEffects = inItem->GetComponentChain()->HasNonIntrinsicComponents(),
            .mLink = link ? link->GetHeadItem() : TrackItemRef(),
            .mGroup = group ? group->GetHeadItem() : TrackItemRef()};
}

ItemState ReadTransition(const TransitionTrackItemRef& inItem)
{
    return {.mItem = inItem,
            .mStart = inItem->GetStart(),
            .mEnd = inItem->GetEnd(),
            .mAlignment = inItem->GetAlignmentInternal(),
            .mHasOutgoingClip = inItem->HasOutgoingClip(),
            .mHasIncomingClip = inItem->HasIncomingClip()};
}

const ItemState* FindAt(const Items& inItems, const TickTime& inTime)
{
    const auto item = std::ranges::upper_bound(inItems, inTime, {}, &ItemState::mEnd);
    return item != inItems.end() && item->mStart <= inTime ? &*item : nullptr;
}

bool PlaySame(const ItemState& inOne, const ItemState& inOther)
{
    const TickTime shift = (inOne.mInPoint - inOne.mStart) - (inOther.mInPoint - inOther.mStart);
    return inOne.mSource == inOther.mSource && inOne.mSpeed == inOther.mSpeed &&
           inOne.mPlaysBackwards == inOther.mPlaysBackwards && std::max(shift, -shift) < TimelineState::kRounding;
}

bool AreSameTransition(const ItemState& inOne, const ItemState& inOther)
{
    return inOne.mItem == inOther.mItem && inOne.mStart + inOne.mAlignment == inOther.mStart + inOther.mAlignment;
}

using Comparison = bool (*)(const ItemState&, const ItemState&);

/// Adds what the items cover, as far as the others have something else there.
void AddDifferences(const Items& inItems, const Items& inOthers, Comparison inAreSame, ChangedTimes& ioTimes)
{
    for (const ItemState& item : inItems) {
        for (TickTime time = item.mStart; time < item.mEnd;) {
            const ItemState* const other = FindAt(inOthers, time);
            const auto next = std::ranges::upper_bound(inOthers, time, {}, &ItemState::mStart);
            const TickTime otherEnd = other ? other->mEnd : next != inOthers.end() ? next->mStart : kTime_Max;
            const TickTime end = std::min(item.mEnd, otherEnd);
            if (!other || !inAreSame(item, *other)) ioTimes.Add(time, end);
            time = end;
        }
    }
}

ChangedTimes FindDifferences(const TimelineState& inOne, const TimelineState& inOther, const Guid& inMediaType,
                             Items TrackState::*inItems, Comparison inAreSame)
{
    static const Items kNoItems;
    ChangedTimes times;
    for (const auto& [one, other] : {std::pair(&inOne, &inOther), std::pair(&inOther, &inOne)}) {
        for (const TrackState& track : one->GetTracks()) {
            if (track.mTrack->GetMediaType() != inMediaType) continue;
            const TrackState* const otherTrack = other->FindTrack(track.mTrack);
            AddDifferences(track.*inItems, otherTrack ? otherTrack->*inItems : kNoItems, inAreSame, times);
        }
    }
    return times;
}

char GetLetter(const Guid& inMediaType) { return inMediaType == kMediaType_Video ? 'V' : 'A'; }

/// Counts links, or groups, in the order in which they are met.
std::size_t GetNumber(const TrackItemRef& inFirstItem, std::vector<TrackItemRef>& ioMet)
{
    const std::size_t number = std::ranges::find(ioMet, inFirstItem) - ioMet.begin();
    if (number == ioMet.size()) ioMet.push_back(inFirstItem);
    return number;
}

}

TimelineState::TimelineState(const Sequence& inSequence) : mFrameRate(inSequence.GetVideoFrameRate())
{
    for (const auto& [mediaType, group] : inSequence.GetTrackGroups()) {
        for (const ClipTrackRef& track : group->GetClipTrackList()) {
            TrackState& state = mTracks.emplace_back(TrackState{track, track->IsLocked(), track->IsSyncLocked()});
            for (const ClipTrackItemRef& clip : track->GetClipItems())
                state.mClips.push_back(ReadClip(inSequence, clip));
            for (const TransitionTrackItemRef& transition : track->GetTransitionItems())
                state.mTransitions.push_back(ReadTransition(transition));
        }
    }
}

const TrackState* TimelineState::FindTrack(const ClipTrackRef& inTrack) const
{
    const auto track = std::ranges::find_if(mTracks, [&](const auto& inState) { return inState.mTrack == inTrack; });
    return track == mTracks.end() ? nullptr : &*track;
}

TickTime TimelineState::GetFootage() const
{
    TickTime footage;
    for (const TrackState& track : mTracks)
        for (const ItemState& clip : track.mClips) footage += clip.mEnd - clip.mStart;
    return footage;
}

ChangedTimes TimelineState::FindOtherMedia(const TimelineState& inOther, const Guid& inMediaType) const
{
    return FindDifferences(*this, inOther, inMediaType, &TrackState::mClips, PlaySame);
}

ChangedTimes TimelineState::FindOtherTransitions(const TimelineState& inOther, const Guid& inMediaType) const
{
    return FindDifferences(*this, inOther, inMediaType, &TrackState::mTransitions, AreSameTransition);
}

std::string TimelineState::ToText() const
{
    using TestEditing::ToText;
    std::ostringstream text;
    text << "  a frame lasts " << ToText(TickTime(1, mFrameRate)) << '\n';
    std::vector<TrackItemRef> links, groups;
    std::map<char, int> trackCounts;
    for (const auto& [track, isLocked, isSyncLocked, clips, transitions] : mTracks) {
        const char letter = GetLetter(track->GetMediaType());
        text << "  " << letter << trackCounts[letter]++ << (isLocked ? " locked" : "") << (isSyncLocked ? "" : " free");
        text << ':';
        for (const ItemState& clip : clips) {
            text << ' ' << ToText(clip.mStart) << '-' << ToText(clip.mEnd);
            text << '(' << ToText(clip.mInPoint) << '-' << ToText(clip.mOutPoint);
            if (clip.mSpeed != 1) text << " x" << clip.mSpeed;
            if (clip.mPlaysBackwards) text << " reversed";
            if (clip.mIsMuted) text << " muted";
            if (clip.mHasEffects) text << " fx";
            if (clip.mLink) text << " L" << GetNumber(clip.mLink, links);
            if (clip.mGroup) text << " G" << GetNumber(clip.mGroup, groups);
            text << ')';
        }
        for (const ItemState& transition : transitions) {
            text << ' ' << (!transition.mHasOutgoingClip ? "In" : transition.mHasIncomingClip ? "T" : "Out");
            text << ToText(transition.mStart) << '-' << ToText(transition.mEnd) << '@' << ToText(transition.mAlignment);
        }
        text << '\n';
    }
    return text.str();
}

std::string ToText(const TickTime& inTime)
{
    constexpr int kDigits = 7;
    std::ostringstream text;
    text.precision(kDigits);
    text << inTime.ToSeconds();
    return text.str();
}

std::string ToText(const ITrackItem& inItem)
{
    const std::string kind = inItem.GetType() == kTrackItemType_Transition ? "T" : "";
    const std::string track = GetLetter(inItem.GetMediaType()) + std::to_string(inItem.GetTrackIndex());
    return track + '@' + kind + ToText(inItem.GetStart());
}

}
