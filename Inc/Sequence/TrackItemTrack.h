#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/TrackItem.h>
#include <set>

namespace CV {
class TrackItem;
using TrackItemRef = InterfaceRef<TrackItem>;
class TrackItemGroup;
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;
}
namespace CV {
class ClipTrack;
struct TrackSpan { // a stretch of a list without holes
    TickTime mStart, mEnd;
    TrackItem* mItem = nullptr; // null: a gap
};
struct TrackItemCompare { // by start alone
    using is_transparent = void;
    static TickTime GetStart(const TickTime& inTime) { return inTime; }
    static TickTime GetStart(const TrackItemRef& inItem) { return inItem.Get()->GetStart(); }
    bool operator()(const auto& a, const auto& b) const { return GetStart(a) < GetStart(b); }
};

class
    TrackItemTrack { // the items of one kind on one track, in time order. Its clip track calls it, under the track's lock
public:
    TrackItemTrack(TrackItemType inItemType, ClipTrack& inTrack) : mTrack(inTrack), mItemType(inItemType) {}
    ~TrackItemTrack();
    void AddItem(const ITrackItemRef&
                     inItem); // contracts: an item of this kind, on no track; no other one starts at the same time
    void RemoveItem(const ITrackItemRef& inItem); // contract: it is here
    void SetIndex(SInt32 inIndex);                // the track's, for every item
    void CopyInit(const TrackItemTrack& inSource, TrackItemCopyMode inMode);
    void AddTrackItemsToGroup(const TrackItemGroupRef& ioGroup) const;
    void Serialize(StoredPart& ioPart);

    // What IClipTrack answers
    UInt32 GetTrackItemCount() const { return static_cast<UInt32>(mTrackItems.size()); }
    TickTime GetEnd() const { return mTrackItems.empty() ? kTime_Zero : (*mTrackItems.rbegin())->GetEnd(); }
    ITrackItemRef GetTrackItem(const TickTime& inTime) const;
    void GetTrackItems(const TickTime& inStart, const TickTime& inEnd, TrackItemList& outItems) const;
    void GetAllTrackItems(TrackItemList& outItems) const;
    void GetTrackItemsStartingInRange(const TickTime& inStart, const TickTime& inEnd, TrackItemList& outItems) const;
    bool IsEmptyRange(const TickTime& inStart, const TickTime& inEnd) const;
    ITrackItemRef GetPreviousTrackItem(const ITrackItemRef& inItem) const;
    ITrackItemRef GetNextTrackItem(const ITrackItemRef& inItem) const;

    using Items = std::multiset<TrackItemRef, TrackItemCompare>;
    const Items& GetItems() const { return mTrackItems; }
    TrackSpan FindSpan(const TickTime& inTime) const; // all the look-ups above stand on this one
    void Place(TrackItem& ioItem, const TickTime& inStart,
               const TickTime& inEnd); // what TrackItem::SetSpan does on a track. Takes the lock itself
    void TakeLeftRange(TickTime& ioStart,
                       TickTime& ioEnd); // widens the range by the places that items have left since the last call
    ClipTrack& GetTrack() const { return mTrack; }

private:
    template <class Visit> void VisitSpans(const TickTime& inStart, const TickTime& inEnd, const Visit& inVisit) const;
    ITrackItemRef MakeItem(const TrackSpan& inSpan) const; // its item, or a new empty one
    Items::iterator FindPlace(const TrackItem& inItem);
    Items mTrackItems; // two with one start only in the middle of an edit
    ClipTrack& mTrack;
    TrackItemType mItemType;
    TickTime mLeftStart = kTime_Max, mLeftEnd = kTime_Min;
};
}
