/*
 * Compares and searches records of where items are, for links and groups and for the first moved
 * item of each track.
 */
#include <Sequence/Track/TrackItemInfo.h>

namespace CV {

TrackItemInfo::TrackItemInfo(const ITrackItemRef& inItem)
    : TrackItemInfo(inItem->GetStart(), inItem->GetTrackIndex(), inItem->GetType(), inItem->GetMediaType())
{
}

bool TrackItemInfoTable::IsVectorPresent(const TrackItemInfoList& inVector) const
{
    QELCORE_REQUIRE(inVector.size() >= 2);
    for (const TrackItemInfoList& list : *this) {
        QELCORE_ASSERT(list.size() >= 2, "A link or group has fewer than two items.");
        // Only the first items are compared, so both lists have to name their items in the same
        // order.
        if (list.empty() || list[0] != inVector[0]) continue;
        QELCORE_ASSERT(list.size() >= 2 && list[1] == inVector[1], "An item is in two different links or groups.");
        return true;
    }
    return false;
}

void TrackItemInfoSet::AddInfo(const TrackItemInfo& inInfo, bool inKeepEarliest)
{
    // The set compares track index and media type alone, so this finds the track's entry whatever
    // its start. Insert would not replace it.
    if (const auto found = find(inInfo); found != end()) {
        if (inKeepEarliest && found->mStart <= inInfo.mStart) return;
        erase(found);
    }
    insert(inInfo);
}

const TrackItemInfo* TrackItemInfoSet::Find(UInt32 inTrackIndex, const Guid& inMediaType) const
{
    const auto found = find(TrackItemInfo(kTime_Zero, inTrackIndex, kTrackItemType_Empty, inMediaType));
    return found == end() ? nullptr : &*found;
}

}
