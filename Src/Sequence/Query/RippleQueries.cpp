/*
 * Answers how far ripples can go and where the nearest clips lie, without changing the sequence.
 * The ripple questions go to a new RipplePlan that has no steps yet, so its planned times are the
 * times on the tracks. The searches for a neighbouring clip look just at the tracks of a group,
 * whereas a ripple is checked on the unlocked tracks of the whole sequence. The editor's queries
 * turn the offsets into result codes or into pairs of a start and an offset.
 */
#include "EditingItems.h"
#include <Sequence/Edit.h>
#include <Sequence/Query/RipplePlan.h>
#include <algorithm>
#include <ranges>
#include <set>

namespace CV {

void Sequence::GenerateRippleHeadItemInfoList(const TickTime& inPosition, bool inSkipClipAtPosition,
                                              TrackItemInfoSet& ioHeads) const
{
    RipplePlan(*this).AddHeads(inPosition, inSkipClipAtPosition, /*inDragged=*/nullptr, ioHeads);
}

void Sequence::GenerateRippleHeadItemInfoListForAnimation(const TickTime& inPosition,
                                                          const ITrackItemGroupRef& inSelection,
                                                          bool inSkipClipAtPosition, TrackItemInfoSet& ioHeads) const
{
    // The temporary reference lives until the end of this statement, so the plain pointer holds
    // for the whole call.
    RipplePlan(*this).AddHeads(inPosition, inSkipClipAtPosition, TrackItemGroupRef(inSelection).operator->(), ioHeads);
}

// The tracks on which the clips of the group land. A clip that is in neither map stays on its own.
static std::set<TrackKey> GetTracksOfClips(const ITrackItemGroupRef& inGroup, const TrackIndexMap& inVideoIndexMap = {},
                                           const TrackIndexMap& inAudioIndexMap = {})
{
    // A set, so that several clips on one track give that track once. A video clip on track 0 that
    // the map sends to 2 counts for video track 2.
    std::set<TrackKey> tracks;
    for (const TrackItemRef& item : TrackItemGroupRef(inGroup)->GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip) continue;
        const TrackIndexMap& indexMap = item->GetMediaType() == kMediaType_Video ? inVideoIndexMap : inAudioIndexMap;
        const auto moved = indexMap.find(TrackItemInfo(item));
        tracks.insert({item->GetMediaType(), moved == indexMap.end() ? item->GetTrackIndex() : moved->second});
    }
    return tracks;
}

// Lists the tracks on which the clips land and which RipplePlan::Add would pass over for want of a
// sync lock. Locked tracks are left out, since a ripple does not move them in any case. The
// indices are appended to what the lists already hold.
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

// The earliest time in the range at which one of the group's tracks has a clip. A clip that
// already lies at the start gives the start itself; a gap gives its end, but no more than
// inEndPosition. For a range from 100 to 200 and a gap that ends at 150 the answer is 150. A group
// without clips gives inEndPosition.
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
        // Goes to the start of the side at the end position, then to the side before that. If a
        // gap from 150 to 250 lies at 200, the clip before it ends at 150. If a clip starts at 200
        // after a gap from 150, that gap is the side before, and its start is the answer.
        const CutSide before = CutSide::Before(*track.Get(), CutSide::At(*track.Get(), inEndPosition).mStart);
        end = std::max(end, before.mClip ? before.mEnd : before.mStart);
    }
    return end;
}

TickTime Sequence::FindBlockingRippleDeleteOffset(const TrackItemInfo& inHead) const
{
    // Room is counted as a positive time and offsets back as negative ones. A head that sets no
    // limit therefore gives -kTime_Max.
    return -RipplePlan(*this).FindRoomBefore(inHead, /*inRemoved=*/nullptr);
}

TickTime Sequence::FindBlockingRippleDeleteOffsetForHeads(const TrackItemInfoSet& inHeads) const
{
    return RipplePlan(*this).FindLimit(inHeads);
}

TickTime Sequence::GetLegalRippleDeleteOffset(const TickTime& inStart, const TickTime& inEnd) const
{
    const RequiredRange range(inStart, inEnd);
    // FindOffsetToClose needs a set to fill; here just the offset matters.
    TrackItemInfoSet heads;
    return RipplePlan(*this).FindOffsetToClose(range.mStart, range.mEnd, heads);
}

SequenceResult SequenceEditor::QueryExtractTrack(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                                 const TickTime& inEnd)
{
    const ClipTrackRef track = RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    const RequiredRange range(inStart, inEnd);
    if (track->IsLocked()) return kSequenceResult_LockedObject;
    // The lock is asked of this one track, but the ripple takes in the other unlocked tracks too.
    // It is enough if the range can close in part.
    const bool closes = mSequence.GetLegalRippleDeleteOffset(range.mStart, range.mEnd) < kTime_Zero;
    return closes ? kSequenceResult_Ok : kSequenceResult_RippleBlocked;
}

SequenceResult SequenceEditor::QueryRemoveItems(const ITrackItemSelectionRef& inSelection, bool inRipple)
{
    // The order tells two failures apart: nothing in the selection belongs to this sequence, or
    // all that does is locked.
    if (CopyOwnItems(mSequence, inSelection)->GetItemCount() == 0) return kSequenceResult_InvalidSelection;
    const TrackItemSelectionRef selection = CopyUnlockedItems(mSequence, inSelection);
    if (selection->GetItemCount() == 0) return kSequenceResult_LockedObject;
    if (!inRipple) return kSequenceResult_Ok;

    std::vector<TrackItemGroup::Segment> segments;
    selection->GetSegments(segments);
    const RipplePlan plan(mSequence);
    const auto canMove = [&](const TrackItemInfo& inHead) {
        // The selected clips count as gone. If a clip from 100 to 150 is removed and the next one
        // starts at 150, that one has a room of 50.
        return plan.FindRoomBefore(inHead, selection.Get()) > kTime_Zero;
    };
    // One segment that can close is enough. A segment with no clips behind it on the unlocked
    // tracks has no heads, and all_of accepts that.
    for (const TrackItemGroup::Segment& segment : std::views::reverse(segments)) {
        TrackItemInfoSet heads;
        plan.AddHeads(segment.mStart, /*inSkipClipAtPosition=*/true, /*inDragged=*/nullptr, heads);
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
        // The exchange runs only for a gap, so the first gap sets the flag and later ones add
        // nothing. In a range from 100 to 200 with a selected clip up to 140 and a gap from there
        // to 260, the sum is 40 + 120 = 160.
        if (!side.mClip && !std::exchange(hasMetGap, true)) closable += side.GetDuration();
        // A clip counts from the position, not from its own start: one from 80 to 140 adds 40 to a
        // range that starts at 100.
        if (side.mClip && inSelection.Find(*side.mClip.Get())) closable += std::min(side.mEnd, inEnd) - position;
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
        // Starting with the length of the segment caps the answer, since a gap may reach beyond
        // the segment. The track with the least to close then decides; one that is filled with
        // clips outside the selection brings it down to zero.
        TickTime closable = end - start;
        for (const auto& [mediaType, trackGroup] : mSequence.GetTrackGroups())
            for (const ClipTrackRef& track : trackGroup->GetClipTrackList())
                closable = std::min(closable, GetClosableTime(*track.Get(), *selection.Get(), start, end));
        // Appended for each segment, also when the offset is zero.
        outOffsets.emplace_back(start, -closable);
    }
}

}
