#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <compare>
#include <map>
#include <set>
#include <tuple>
#include <vector>

namespace CV {

/// Where an item is, or will be: enough to find it again after an edit. Ordered by its members, as they stand.
struct TrackItemInfo {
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

/// The items of one link or group.
using TrackItemInfoList = std::vector<TrackItemInfo>;
/// From an item to the index of the track that it goes to.
using TrackIndexMap = std::map<TrackItemInfo, UInt32>;

/// The links or groups that an edit has to make anew. Each has two items at least.
class TrackItemInfoTable : public std::vector<TrackItemInfoList> {
public:
    /// Whether there is a list that begins with the same item.
    bool IsVectorPresent(const TrackItemInfoList& inVector) const;
};

struct CompareTrackOfInfo {
    bool operator()(const TrackItemInfo& a, const TrackItemInfo& b) const
    {
        return std::tie(a.mTrackIndex, a.mMediaType) < std::tie(b.mTrackIndex, b.mMediaType);
    }
};

/// One item for each track: the first that a ripple moves there. A start of kTime_Max says that it moves none.
class TrackItemInfoSet : public std::set<TrackItemInfo, CompareTrackOfInfo> {
public:
    /// Replaces what its track had. With inKeepEarliest it does so only when it starts earlier.
    void AddInfo(const TrackItemInfo& inInfo, bool inKeepEarliest);
    /// Null when the track has none.
    const TrackItemInfo* Find(UInt32 inTrackIndex, const Guid& inMediaType) const;
};

}
