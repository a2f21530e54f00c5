/*
 * Helpers that several sequence edits share: they find clips, align times to frames, and move,
 * stretch or ripple items. They keep no state of their own, and those that change something commit
 * to the transaction they are given. The functions that change edges go through PlaceItem and then
 * correct what depends on the edges: the alignment of a transition, the source points of a clip or
 * its speed. RippleSequence wraps its work in CommitEdit, while the item helpers don't.
 */
#include "SequenceSteps.h"
#include <CV/Clip/IClip.h>
#include <limits>

namespace CV {

ClipTrackItemList GetClipsOf(const TrackItemGroup& inGroup)
{
    ClipTrackItemList clips;
    for (const TrackItemRef& item : inGroup.GetTrackItems())
        if (item->GetType() == kTrackItemType_Clip) clips.emplace_back(item);
    return clips;
}

ClipTrackItemRef FindClip(const ClipTrack& inTrack, const TickTime& inTime)
{
    return ClipTrackItemRef(inTrack.FindSpan(kTrackItemType_Clip, inTime).mItem);
}

ClipTrackItemRef FindClipAround(const ClipTrack& inTrack, const TickTime& inStart, const TickTime& inEnd)
{
    const ClipTrackItemRef clip = FindClip(inTrack, inStart);
    // Both comparisons are strict. A clip from 0 to 100 is found for the range 10 to 50, but not
    // for 0 to 50, where only one piece would be left over.
    return clip && clip->GetStart() < inStart && clip->GetEnd() > inEnd ? clip : ClipTrackItemRef();
}

TrackItemInfo GetPieceInfo(const TrackItem& inItem, const TickTime& inStart)
{
    return {inStart, inItem.GetTrackIndex(), kTrackItemType_Clip, inItem.GetMediaType()};
}

std::vector<ClipTrackRef> GetUnlockedTracks(const TrackGroup& inGroup)
{
    std::vector<ClipTrackRef> tracks = inGroup.GetClipTrackList();
    std::erase_if(tracks, [](const ClipTrackRef& inTrack) { return inTrack->IsLocked(); });
    return tracks;
}

TickTime AlignCut(const Sequence& inSequence, const RequiredPosition& inPosition, bool inCutsVideo,
                  const Guid& inAlignToMediaType)
{
    // The caller's media type counts only when the cut can't go through video.
    return inSequence.AlignTimeToNearestFrame(inPosition, inCutsVideo ? kMediaType_Video : inAlignToMediaType);
}

TickTime AlignRippleOffset(const Sequence& inSequence, const TickTime& inOffset)
{
    const Guid& grid = inSequence.HasMediaContent(kMediaType_Video) ? kMediaType_Video : kMediaType_Any;
    // With frames of 10 ticks an offset of 14 becomes 20. Zero takes the second branch.
    return inOffset > kTime_Zero ? inSequence.SnapTimeOutwardToMediaType(inOffset, grid)
                                 : inSequence.AlignTimeToMediaType(inOffset, grid);
}

void RippleSequence(const SequenceRef& inSequence, const TrackItemInfoSet& inHeads, const TickTime& inPosition,
                    const TickTime& inOffset, const ITransactionRef& inTransaction)
{
    CommitEdit(inSequence, inTransaction, [&] {
        for (const auto& [mediaType, group] : inSequence->GetTrackGroups())
            group->CreateRippleAction(inHeads, inPosition, inOffset)->Commit(inTransaction);
    });
}

void ShiftItem(const TrackItemRef& inItem, const TickTime& inOffset, const ITransactionRef& inTransaction)
{
    PlaceItem(inItem, inItem->GetStart() + inOffset, inItem->GetEnd() + inOffset, inTransaction);
}

void PlaceTransition(const TransitionTrackItemRef& inTransition, const TickTime& inStart, const TickTime& inCut,
                     const TickTime& inEnd, const ITransactionRef& inTransaction)
{
    // The alignment is the distance from the start to the cut: with start 90 and cut 100 it is 10.
    // If only the start moves to 95, it must become 5, or the cut would move along.
    const TickTime alignment = inCut - inStart;
    PlaceItem(inTransition, inStart, inEnd, inTransaction);
    if (alignment != inTransition->GetAlignmentInternal())
        TransitionSetAlignmentAction(inTransition, alignment).Commit(inTransaction);
}

TickTime GetCut(const TransitionTrackItem& inTransition)
{
    return inTransition.GetStart() + inTransition.GetAlignmentInternal();
}

void ShiftEdges(const ClipTrackItemRef& inItem, const TickTime& inStart, const TickTime& inEnd,
                const ITransactionRef& inTransaction)
{
    const IClipRef clip = inItem->GetClip();
    // Both values need the old edges, so they are taken before PlaceItem. For an item from 100 to
    // 200 with in point 10 and duration 100, the edges 98 and 203 give in point 8 and duration
    // 105.
    const TickTime inPoint = clip->GetInPoint() + inStart - inItem->GetStart();
    const TickTime duration = clip->GetDuration() + (inEnd - inStart) - inItem->GetDuration();
    PlaceItem(inItem, inStart, inEnd, inTransaction);
    // A point that was never set is set even if its value stays the same.
    if (!clip->IsInPointSet() || inPoint != clip->GetInPoint())
        clip->CreateSetInPointAction(inPoint)->Commit(inTransaction);
    const TickTime outPoint = clip->GetInPoint() + duration; // the in point stays in the media
    if (!clip->IsOutPointSet() || outPoint != clip->GetOutPoint())
        clip->CreateSetOutPointAction(outPoint)->Commit(inTransaction);
}

void StretchClip(const ClipTrackItemRef& inItem, const TickTime& inStart, const TickTime& inEnd,
                 const ITransactionRef& inTransaction)
{
    QELCORE_REQUIRE(inEnd > inStart);
    PlaceItem(inItem, inStart, inEnd, inTransaction);
    const IClipRef clip = inItem->GetClip();
    const TickTime media = clip->GetNativeOutPoint() - clip->GetNativeInPoint();
    // PlaceItem has run, so this is the new length: 200 ticks of media on 100 ticks of track give
    // speed 2.
    double speed = media / inItem->GetDuration();
    const bool endsShort = media / speed < inItem->GetDuration();
    // Rounding can leave the media slightly shorter than the item. The smallest relative step down
    // in speed makes them last to its end.
    if (endsShort) speed -= speed * std::numeric_limits<double>::epsilon();
    clip->CreateSetPlaybackSpeedAction(speed)->Commit(inTransaction);
}

void CommitLockingOthers(bool inLockOthers, const SequenceRef& inSequence, const TrackItemSelectionRef& inSelection,
                         const EditWork& inWork)
{
    if (inLockOthers) CommitWithOthersLocked(inSequence, inSelection, inWork);
    else inWork();
}

}
