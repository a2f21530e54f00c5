#include "EditingItems.h"
#include <Sequence/Edit.h>
#include <Sequence/Query/ItemRun.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <algorithm>
#include <ranges>
#include <set>

// What a ripple moves, and how far back it can go. Such offsets are zero or less; of two limits the larger one holds.
namespace CV {

static bool Holds(const TrackItemGroup* inGroup, const ClipTrackItemRef& inClip)
{
    return inGroup && inGroup->Find(*inClip.Get());
}

// The first clip of the track that a ripple at the position moves, or none. inDragged may be null.
static ClipTrackItemRef FindRippleHead(const ClipTrack& inTrack, const TickTime& inPosition, bool inSkipClipAtPosition,
                                       const TrackItemGroup* inDragged)
{
    for (CutSide side = CutSide::At(inTrack, inPosition); side.mEnd < kTrackTime_Max;
         side = CutSide::At(inTrack, side.mEnd)) {
        const bool stays = inSkipClipAtPosition ? side.mStart <= inPosition : side.mStart < inPosition;
        if (side.mClip && !stays && !Holds(inDragged, side.mClip)) return side.mClip;
    }
    return {};
}

static void AddRippleHeads(const Sequence& inSequence, const TickTime& inPosition, bool inSkipClipAtPosition,
                           const TrackItemGroup* inDragged, TrackItemInfoSet& ioHeads)
{
    for (const auto& [mediaType, trackGroup] : inSequence.GetTrackGroups()) {
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) {
            if (track->IsLocked()) continue;
            const ClipTrackItemRef head = FindRippleHead(*track.Get(), inPosition, inSkipClipAtPosition, inDragged);
            if (!head) continue;
            ioHeads.AddInfo(TrackItemInfo(head), /*inKeepEarliest=*/true);

            const LinkRef link = inSequence.FindLink(head, /*inSearchGroups=*/true);
            if (!link) continue;
            for (const TrackItemRef& partner : link->GetTrackItems()) {
                const bool overlaps = partner->GetStart() < head->GetEnd() && head->GetStart() < partner->GetEnd();
                // In the middle of an edit a link still holds the clips that have left their tracks.
                if (overlaps && partner->IsAttached()) ioHeads.AddInfo(TrackItemInfo(partner), /*inKeepEarliest=*/true);
            }
        }
    }
}

void Sequence::GenerateRippleHeadItemInfoList(const TickTime& inPosition, bool inSkipClipAtPosition,
                                              TrackItemInfoSet& ioHeads) const
{
    AddRippleHeads(*this, inPosition, inSkipClipAtPosition, nullptr, ioHeads);
}

void Sequence::GenerateRippleHeadItemInfoListForAnimation(const TickTime& inPosition,
                                                          const ITrackItemGroupRef& inSelection,
                                                          bool inSkipClipAtPosition, TrackItemInfoSet& ioHeads) const
{
    AddRippleHeads(*this, inPosition, inSkipClipAtPosition, TrackItemGroupRef(inSelection).operator->(), ioHeads);
}

// The tracks on which the clips of the group land. A clip that is in neither map stays on its own.
static std::set<TrackKey> GetTracksOfClips(const ITrackItemGroupRef& inGroup, const TrackIndexMap& inVideoIndexMap = {},
                                           const TrackIndexMap& inAudioIndexMap = {})
{
    std::set<TrackKey> tracks;
    for (const TrackItemRef& item : TrackItemGroupRef(inGroup)->GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip) continue;
        const TrackIndexMap& indexMap = item->GetMediaType() == kMediaType_Video ? inVideoIndexMap : inAudioIndexMap;
        const auto moved = indexMap.find(TrackItemInfo(item));
        tracks.insert({item->GetMediaType(), moved == indexMap.end() ? item->GetTrackIndex() : moved->second});
    }
    return tracks;
}

void Sequence::BuildTemporarySyncLockTrackInfoFromSelection(const ITrackItemGroupRef& inSelection,
                                                            const TrackIndexMap& inVideoIndexMap,
                                                            const TrackIndexMap& inAudioIndexMap,
                                                            std::vector<UInt32>& ioVideoTracks,
                                                            std::vector<UInt32>& ioAudioTracks) const
{
    for (const auto& [mediaType, index] : GetTracksOfClips(inSelection, inVideoIndexMap, inAudioIndexMap)) {
        const ITrackGroupRef trackGroup = GetTrackGroup(mediaType);
        if (!trackGroup || index >= trackGroup->GetClipTrackCount()) continue; // it is still to be made
        const ClipTrackRef track = GetClipTrack(mediaType, index);
        if (track->IsLocked() || track->IsSyncLocked()) continue;
        (mediaType == kMediaType_Video ? ioVideoTracks : ioAudioTracks).push_back(index);
    }
}

TickTime Sequence::FindNextClipStart(const TickTime& inStartPosition, const TickTime& inEndPosition,
                                     const ITrackItemGroupRef& inGroup) const
{
    QELCORE_REQUIRE(inStartPosition <= inEndPosition);
    TickTime start = inEndPosition;
    for (const auto& [mediaType, index] : GetTracksOfClips(inGroup)) {
        const CutSide side = CutSide::At(*GetClipTrack(mediaType, index).Get(), inStartPosition);
        start = std::min(start, side.mClip ? inStartPosition : side.mEnd);
    }
    return start;
}

TickTime Sequence::FindPreviousClipEnd(const TickTime& inStartPosition, const TickTime& inEndPosition,
                                       const ITrackItemGroupRef& inGroup) const
{
    QELCORE_REQUIRE(inStartPosition <= inEndPosition);
    TickTime end = inStartPosition;
    for (const auto& [mediaType, index] : GetTracksOfClips(inGroup)) {
        const ClipTrackRef track = GetClipTrack(mediaType, index);
        const CutSide before = CutSide::Before(*track.Get(), CutSide::At(*track.Get(), inEndPosition).mStart);
        end = std::max(end, before.mClip ? before.mEnd : before.mStart);
    }
    return end;
}

// A clip of inRemoved before the head counts as the gap that it will leave. inRemoved may be null.
static TickTime FindRoomBeforeHead(const Sequence& inSequence, const TrackItemInfo& inHead,
                                   const TrackItemGroup* inRemoved)
{
    if (inHead.mStart == kTrackTime_Max) return kTime_Max;
    const ClipTrackRef track = inSequence.GetClipTrack(inHead.mMediaType, inHead.mTrackIndex);
    if (track->IsLocked()) return kTime_Max;
    if (inHead.mStart <= kTime_Zero) return kTime_Zero;
    const CutSide head = CutSide::At(*track.Get(), inHead.mStart);
    QELCORE_ASSERT(head.mClip != NULL, "The first item of a ripple is no longer a clip.");
    const CutSide before = CutSide::Before(*track.Get(), head.mStart);
    return !before.mClip || Holds(inRemoved, before.mClip) ? before.GetDuration() : kTime_Zero;
}

TickTime Sequence::FindBlockingRippleDeleteOffset(const TrackItemInfo& inHead) const
{
    return -FindRoomBeforeHead(*this, inHead, nullptr);
}

TickTime Sequence::FindBlockingRippleDeleteOffsetForHeads(const TrackItemInfoSet& inHeads) const
{
    TickTime actualOffset = -kTime_Max;
    for (const TrackItemInfo& head : inHeads) {
        actualOffset = std::max(actualOffset, FindBlockingRippleDeleteOffset(head));
        if (actualOffset == kTime_Zero) break;
    }
    if (HasMediaContent(kMediaType_Video)) actualOffset = AlignTimeToMediaType(actualOffset, kMediaType_Video);
    QELCORE_ENSURE(actualOffset <= qelmediatypes::kTime_Zero);
    return actualOffset;
}

TickTime Sequence::GetLegalRippleDeleteOffset(const TickTime& inStart, const TickTime& inEnd) const
{
    const RequiredRange range(inStart, inEnd);
    TrackItemInfoSet heads;
    GenerateRippleHeadItemInfoList(range.mStart, /*inSkipClipAtPosition=*/true, heads);
    return std::max(range.mStart - range.mEnd, FindBlockingRippleDeleteOffsetForHeads(heads));
}

SequenceResult SequenceEditor::QueryExtractTrack(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                                 const TickTime& inEnd)
{
    const ClipTrackRef track = RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    const RequiredRange range(inStart, inEnd);
    if (track->IsLocked()) return kSequenceResult_LockedObject;
    const bool closes = mSequence.GetLegalRippleDeleteOffset(range.mStart, range.mEnd) < kTime_Zero;
    return closes ? kSequenceResult_Ok : kSequenceResult_RippleBlocked;
}

SequenceResult SequenceEditor::QueryRemoveItems(const ITrackItemSelectionRef& inSelection, bool inRipple)
{
    if (CopyOwnItems(mSequence, inSelection)->GetItemCount() == 0) return kSequenceResult_InvalidSelection;
    const TrackItemSelectionRef selection = CopyUnlockedItems(mSequence, inSelection);
    if (selection->GetItemCount() == 0) return kSequenceResult_LockedObject;
    if (!inRipple) return kSequenceResult_Ok;

    std::vector<TrackItemGroup::Segment> segments;
    selection->GetSegments(segments);
    const auto canMove = [&](const TrackItemInfo& inHead) {
        return FindRoomBeforeHead(mSequence, inHead, selection.Get()) > kTime_Zero;
    };
    for (const TrackItemGroup::Segment& segment : std::views::reverse(segments)) {
        TrackItemInfoSet heads;
        mSequence.GenerateRippleHeadItemInfoList(segment.mStart, /*inSkipClipAtPosition=*/true, heads);
        if (std::ranges::all_of(heads, canMove)) return kSequenceResult_Ok;
    }
    return kSequenceResult_RippleBlocked;
}

// What the selected clips take up of the range, and all of the first gap in it, also where that reaches further.
static TickTime GetClosableTime(const ClipTrack& inTrack, const TrackItemGroup& inSelection, const TickTime& inStart,
                                const TickTime& inEnd)
{
    TickTime closable = kTime_Zero;
    bool hasMetGap = false;
    for (TickTime position = inStart; position < inEnd && position < kTrackTime_Max;) {
        const CutSide side = CutSide::At(inTrack, position);
        if (!side.mClip && !std::exchange(hasMetGap, true)) closable += side.GetDuration();
        if (side.mClip && Holds(&inSelection, side.mClip)) closable += std::min(side.mEnd, inEnd) - position;
        position = side.mEnd;
    }
    return closable;
}

void SequenceEditor::QueryBlockingRippleDeleteOffset(const ITrackItemSelectionRef& inSelection,
                                                     std::vector<std::pair<TickTime, TickTime>>& outOffsets)
{
    const TrackItemSelectionRef selection = CopyOwnItems(mSequence, inSelection);
    std::vector<TrackItemGroup::Segment> segments;
    selection->GetSegments(segments);
    for (const auto& [start, end, clipCount] : segments) {
        TickTime closable = end - start;
        for (const auto& [mediaType, trackGroup] : mSequence.GetTrackGroups())
            for (const ClipTrackRef& track : trackGroup->GetClipTrackList())
                closable = std::min(closable, GetClosableTime(*track.Get(), *selection.Get(), start, end));
        outOffsets.emplace_back(start, -closable);
    }
}

}
