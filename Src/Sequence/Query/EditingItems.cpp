/*
 * Holds the steps that the edit queries share: picking the items an edit applies to, checking what
 * the caller passed, and rounding offsets to frames. The copy functions differ only in their test
 * and in how they convert the selection; each puts the items that pass into a new selection, so
 * the caller's own stays as it was.
 */
#include "EditingItems.h"
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <algorithm>
#include <map>

namespace CV {

bool CanEdit(const Sequence& inSequence, const TrackItem& inItem)
{
    // The order matters: the lock is looked up only for an item that is known to be on this
    // sequence.
    return inSequence.IsOwnItem(inItem) && !inItem.GetClipTrack()->IsLocked();
}

TrackItemSelectionRef MakeSelection(const TrackItemList& inItems)
{
    const auto selection = MakeObject<TrackItemSelection>();
    selection->AddItems(inItems);
    return selection;
}

template <class Test>
static TrackItemSelectionRef CopyItems(const TrackItemSelectionRef& inSelection, const Test& inIsWanted)
{
    TrackItemList items;
    items.reserve(inSelection->GetItemCount());
    for (const TrackItemRef& item : inSelection->GetTrackItems())
        if (inIsWanted(*item.Get())) items.emplace_back(item);
    return MakeSelection(items);
}

TrackItemSelectionRef CopyOwnItems(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection)
{
    return CopyItems(TrackItemSelectionRef(inSelection),
                     [&](const TrackItem& inItem) { return inSequence.IsOwnItem(inItem); });
}

TrackItemSelectionRef CopyUnlockedItems(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection)
{
    return CopyItems(TrackItemSelection::Require(inSelection),
                     [&](const TrackItem& inItem) { return CanEdit(inSequence, inItem); });
}

TrackItemSelectionRef CopyItemsToMove(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection)
{
    const TrackItemSelectionRef items = CopyUnlockedItems(inSequence, inSelection);
    // Counts how many of the moving clips each transition touches. Between clips A and B, a
    // transition needs a count of 2, so moving A alone does not take it along; one at the head of
    // A with no other clip needs only 1.
    std::map<TransitionTrackItemRef, int> clipCounts;
    for (const TrackItemRef& item : items->GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip) continue;
        const auto* const clip = static_cast<const ClipTrackItem*>(item.Get());
        for (const ITransitionTrackItemRef& transition : {clip->GetHeadTransition(), clip->GetTailTransition()})
            if (transition) ++clipCounts[TransitionTrackItemRef(transition)];
    }
    TrackItemList transitions;
    for (const auto& [transition, count] : clipCounts)
        if (count == transition->HasOutgoingClip() + transition->HasIncomingClip())
            transitions.emplace_back(transition);
    items->AddItems(transitions);
    return items;
}

TrackIndexMap ChooseTracks(const SequenceRef& inSequence, const TrackItemSelectionRef& inItems, const Guid& inMediaType,
                           SInt32 inVerticalOffset)
{
    TrackIndexMap tracks;
    const TrackGroupRef group(inSequence->GetTrackGroup(inMediaType));
    if (!group || !inItems->ContainsMediaType(inMediaType)) return tracks;
    // The lowest item limits the offset for all. If it is on track 2, an offset of -5 becomes -2
    // and it ends on track 0.
    const SInt32 downToFirstTrack = -static_cast<SInt32>(inItems->GetMinTrackIndex(inMediaType));
    group->BuildTrackIndexMap(inItems, inSequence, std::max(inVerticalOffset, downToFirstTrack), tracks);
    return tracks;
}

TrackItemSelectionRef RequireItems(const ITrackItemSelectionRef& inSelection)
{
    const TrackItemSelectionRef srcGroupImpl = TrackItemSelection::Require(inSelection);
    QELCORE_REQUIRE(srcGroupImpl->GetItemCount() > 0, "Nothing is selected.");
    return srcGroupImpl;
}

ClipTrackRef RequireClipTrack(const Sequence& inSequence, const Guid& inMediaType, UInt32 inTrackIndex)
{
    // The media type is checked first because the next check reads the track count from the group
    // of that type.
    QELCORE_REQUIRE(inMediaType == kMediaType_Video || inMediaType == kMediaType_Audio);
    QELCORE_CONTRACT(inTrackIndex < inSequence.GetTrackGroup(inMediaType)->GetClipTrackCount(),
                     "inTrackIndex < GetTrackGroup(inMediaType)->GetClipTrackCount()",
                     qelcore::config::kInputContractViolation);
    return inSequence.GetClipTrack(inMediaType, inTrackIndex);
}

void RequireSideToTrim(SequenceTrimType inSideToTrim)
{
    QELCORE_REQUIRE(inSideToTrim == kSequenceTrimType_Head || inSideToTrim == kSequenceTrimType_Tail);
}

TickTime GetEdge(const TrackItem& inItem, SequenceTrimType inSide)
{
    return inSide == kSequenceTrimType_Head ? inItem.GetStart() : inItem.GetEnd();
}

TickTime AlignEdgeOffset(const Sequence& inSequence, const TickTime& inEdge, const TickTime& inOffset,
                         const Guid& inMediaType)
{
    // Rounds the place where the edge lands, not the offset. With frames of 10 ticks, an edge at
    // 13 moved by 9 aims at 22, lands on 20, and the answer is 7.
    return std::max(inSequence.AlignTimeToNearestFrame(inEdge + inOffset, inMediaType), kTime_Zero) - inEdge;
}

TickTime AlignWholeOffset(const Sequence& inSequence, const TickTime& inStart, const TickTime& inOffset,
                          const Guid& inMediaType)
{
    // Rounds the offset itself, so an item that starts between frames keeps its distance to them:
    // with frames of 10 ticks, 13 moved by 9 goes to 23.
    const TickTime aligned = inSequence.AlignTimeToNearestFrame(inOffset, inMediaType);
    // The fallback needs a rounding towards zero. For a start at 13, -13 must become -10, as -20
    // would put the start at -7.
    return aligned >= -inStart ? aligned : inSequence.AlignTimeToMediaType(-inStart, inMediaType);
}

}
