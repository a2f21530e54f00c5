#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <compare>
#include <map>
#include <set>
#include <vector>

namespace CV {
struct TrackItemInfo { // where an item is, or was: finds it again after an edit. Ordered as the members stand
    TickTime mStart;
    UInt32 mTrackIndex = 0;
    TrackItemType mType = kTrackItemType_Empty;
    Guid mMediaType;
    TrackItemInfo() = default;
    TrackItemInfo(const TickTime& inStart, UInt32 inTrackIndex, TrackItemType inType, const Guid& inMediaType)
        : mStart(inStart), mTrackIndex(inTrackIndex), mType(inType), mMediaType(inMediaType)
    {
    }
    explicit TrackItemInfo(const ITrackItemRef& inItem);
    auto operator<=>(const TrackItemInfo&) const = default;
};
using TrackItemInfoList = std::vector<TrackItemInfo>;  // the items of a link or a group
using TrackIndexMap = std::map<TrackItemInfo, UInt32>; // from an item to the track that it goes to

class TrackItemInfoTable
    : public std::vector<TrackItemInfoList> { // links or groups that an edit makes anew; each of two items at least
public:
    bool IsVectorPresent(const TrackItemInfoList& inVector) const; // by the first item
};

struct CompareTrackOfInfo {
    bool operator()(const TrackItemInfo& a, const TrackItemInfo& b) const
    {
        return std::tie(a.mTrackIndex, a.mMediaType) < std::tie(b.mTrackIndex, b.mMediaType);
    }
};
class TrackItemInfoSet
    : public std::set<TrackItemInfo,
                      CompareTrackOfInfo> { // one for each track: the first item that a ripple moves; kTime_Max: none
public:
    void AddInfo(const TrackItemInfo& inInfo,
                 bool inKeepEarliest); // the track's only one; true: unless it has an earlier one
    const TrackItemInfo* Find(UInt32 inTrackIndex, const Guid& inMediaType) const; // null: none
};
}
