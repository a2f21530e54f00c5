#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Core/MessagePool.h>
#include <Sequence/Track/TrackItem.h>
#include <Utils/ChangedTimes.h>
#include <vector>

namespace CV {

/// A stretch of a list that one item, or one gap, covers.
struct TrackSpan {
    TickTime mStart, mEnd;
    TrackItem* mItem = nullptr; // null: a gap
};

/// The clips, or the transitions, of one track in time order. Its items are child nodes of the track.
///
/// In the middle of an edit items may overlap or start together, and the list stays in order; at its end they may not.
/// Only the main thread changes the list, and it takes the track's lock for that. Each look-up takes that lock too,
/// so any thread may ask.
class TrackItemTrack {
public:
    TrackItemTrack(TrackItemType inItemType, ClipTrack& inTrack) : mTrack(inTrack), mItemType(inItemType) {}
    TrackItemTrack(const TrackItemTrack&) = delete;
    ~TrackItemTrack();

    ClipTrack& GetTrack() const { return mTrack; }
    /// Unlike the look-ups it takes no lock: for the main thread.
    const TrackItemEntries& GetEntries() const { return mTrackItems; }
    bool Contains(const TrackItem& inItem) const { return inItem.mTrackItems == this; }

    /// The items that have no length, or that reach into the next one. For the main thread.
    int GetMisplacedCount() const { return mMisplacedCount; }

    /// The item has to be on no track. It gets the track's index.
    void AddItem(const TrackItemRef& inItem);
    /// The item has to be in this list.
    void RemoveItem(const TrackItemRef& inItem);
    /// Gives an item of this list new times.
    void Place(TrackItem& ioItem, const TickTime& inStart, const TickTime& inEnd);
    /// Moves those of the items that are in this list. Where they pass no other item, no search is made.
    void Move(const std::vector<TrackItemRef>& inItems, const TickTime& inOffset);
    /// The places that items have left through Place since the last call.
    ChangedTimes TakeLeftRange();
    /// Gives every item the index of the track.
    void SetIndex(SInt32 inIndex);

    void CopyInit(const TrackItemTrack& inSource, TrackItemCopyMode inMode);
    /// Reading reports and leaves out what can't lie in this list, and shortens an item that overlaps the next one.
    void Serialize(StoredPart& ioPart);

    /// The item or gap that covers the time.
    TrackSpan FindSpan(const TickTime& inTime) const;
    /// The items that reach into the range, as a class T that they all have. It may start before zero.
    template <class T> std::vector<InterfaceRef<T>> GetItems(const TickTime& inStart, const TickTime& inEnd) const;
    bool IsEmptyRange(const TickTime& inStart, const TickTime& inEnd) const;

    /// IClipTrack explains these look-ups.
    UInt32 GetTrackItemCount() const;
    TickTime GetEnd() const;
    ITrackItemRef GetTrackItem(const TickTime& inTime) const;
    void GetTrackItems(const TickTime& inStart, const TickTime& inEnd, TrackItemList& outItems) const;
    void GetAllTrackItems(TrackItemList& outItems) const;
    void GetTrackItemsStartingInRange(const TickTime& inStart, const TickTime& inEnd, TrackItemList& outItems) const;
    ITrackItemRef GetPreviousTrackItem(const ITrackItemRef& inItem) const;
    ITrackItemRef GetNextTrackItem(const ITrackItemRef& inItem) const;

private:
    void Insert(const TrackItemRef& inItem, TrackItemEntries::iterator inBefore);
    void AddStoredItems(std::vector<TrackItemRef> inItems);
    bool IsInOrder(TrackItemEntries::iterator inEntry) const;
    bool IsMisplaced(TrackItemEntries::iterator inEntry, TrackItemEntries::iterator inNext) const;
    /// How many more there are than without the entry.
    int CountMisplacedBy(TrackItemEntries::iterator inEntry) const;
    TrackItemEntries::iterator FindFirstEndingAfter(const TickTime& inTime) const;
    /// Its item, or a new empty one.
    ITrackItemRef MakeItem(const TrackSpan& inSpan) const;

    TrackItemEntries mTrackItems;
    ClipTrack& mTrack;
    const TrackItemType mItemType;
    UInt32 mIndex = 0;
    ChangedTimes mLeftRange;
    int mMisplacedCount = 0;
    UInt32 mLossCount = MessagePool::GetLossCount(); // when the left range was taken last
};

}
