#include "EditingItems.h"
#include <algorithm>

namespace CV {

bool UnlockedTrackItemFilter::IncludeTrackItem(const TrackItem& inTrackItem) const
{
    return !inTrackItem.IsAttached() || !mSequence.GetClipTrack(inTrackItem)->IsLocked();
}

bool CanEdit(const Sequence& inSequence, const TrackItem& inItem)
{
    return inSequence.IsOwnItem(inItem) && !inItem.GetClipTrack()->IsLocked();
}

TrackItemSelectionRef MakeSelection(const TrackItemList& inItems)
{
    const auto selection = MakeObject<TrackItemSelection>();
    selection->AddItems(inItems);
    return selection;
}

TrackItemSelectionRef CopyUnlockedItems(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection)
{
    const TrackItemSelectionRef selection = TrackItemSelection::Require(inSelection);
    TrackItemList items;
    items.reserve(selection->GetItemCount());
    for (const TrackItemRef& item : selection->GetTrackItems())
        if (CanEdit(inSequence, *item.Get())) items.emplace_back(item);
    return MakeSelection(items);
}

TrackItemSelectionRef RequireItems(const ITrackItemSelectionRef& inSelection)
{
    const TrackItemSelectionRef srcGroupImpl = TrackItemSelection::Require(inSelection);
    QELCORE_REQUIRE(srcGroupImpl->GetItemCount() > 0, "Nothing is selected.");
    return srcGroupImpl;
}

ClipTrackRef RequireClipTrack(const Sequence& inSequence, const Guid& inMediaType, UInt32 inTrackIndex)
{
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
    return std::max(inSequence.AlignTimeToNearestFrame(inEdge + inOffset, inMediaType), kTime_Zero) - inEdge;
}

TickTime AlignWholeOffset(const Sequence& inSequence, const TickTime& inStart, const TickTime& inOffset,
                          const Guid& inMediaType)
{
    const TickTime aligned = inSequence.AlignTimeToNearestFrame(inOffset, inMediaType);
    return aligned >= -inStart ? aligned : inSequence.AlignTimeToMediaType(-inStart, inMediaType);
}

}
