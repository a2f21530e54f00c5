#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/ITrackItemGroup.h>
#include <Core/Node.h>
#include <Sequence/TrackItem.h>
#include <Sequence/TrackItemInfo.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
class TrackItem;
using TrackItemRef = InterfaceRef<TrackItem>;
class ClipTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;
}
namespace CV {
struct TrackItemLess { // start, track index, type, media type; two feedback items: last what they stand for
    bool operator()(const TrackItemRef& a, const TrackItemRef& b) const { return Compare(*a.Get(), *b.Get()) < 0; }
    static int Compare(const TrackItem& a, const TrackItem& b); // 0: in the same place
};

class TrackItemFilter {
public:
    virtual ~TrackItemFilter() = default;
    virtual bool IncludeTrackItem(const TrackItem& inTrackItem) const = 0;
};

class TrackItemGroup : public ITrackItemGroup,
                       public NodeWithNoChildren { // holds the tracks' items themselves; changes at once, sends nothing
    ULVO_OBJECT(TrackItemGroup, ITrackItemGroup, NodeWithNoChildren, TrackItemGroup)
public:
    static constexpr Guid kInterfaceID{"CF1402A9-0D2E-4011-86E4-372782622BF9"};
    struct Segment {
        TickTime mStart, mEnd;
        SInt32 mCount;
    }; // a stretch without an edge in it, and how many clips cover it

    TrackItemGroup() : NodeWithNoChildren("TrackItemGroup") {}
    static InterfaceRef<TrackItemGroup> Create();

    const std::vector<TrackItemRef>& GetTrackItems() const
    {
        return mTrackItems;
    }                                                 // in order. Loops take this; GetItems makes copies
    const TrackItemRef& GetHeadItem() const;          // contract: not empty
    TrackItemRef Find(const TrackItem& inItem) const; // this one, or one in the same place. Empty: none
    virtual void AddItem(const ITrackItemRef& inItem);
    virtual void RemoveItem(const ITrackItemRef& inItem); // contract: it is in here
    virtual void RemoveAllItems();
    virtual void AddItems(const TrackItemList& inItems);    // many at once, unchecked
    virtual void SortItems();                               // after items changed places
    virtual void RemapItems(const TrackItemGroup& inItems); // to the items in the same places there: after copying
    void CopyInit(const TrackItemGroup& inSource);          // properties and items
    UInt32 GetAttachedItemCount() const;                    // how many are on a track
    void RemoveUnattachedGroupItems();
    bool HasItem(const TrackItemFilter& inFilter) const;

    ClipTrackItemRef FindTransitionOutgoingClipItem(
        const TrackItem& inTransition) const; // the clip in here that ends under it; empty: none
    ClipTrackItemRef FindTransitionIncomingClipItem(const TrackItem& inTransition) const; // … that starts under it
    void GetSegments(std::vector<Segment>& outSegments) const; // the time that clips cover, cut at every edge
    void GetSegments(const TrackItemFilter& inFilter, std::vector<Segment>& outSegments) const;
    Segment GetSegmentedRange(const TickTime& inTime, const TrackItemFilter& inFilter) const;
    // Where the pieces of it begin that no clip in here covers
    void CutItem(const ITrackItemRef& inItemToCut, bool inIncludeFirstPiece,
                 std::vector<TrackItemInfo>& ioPieces) const;
    void GetRegroupingInfo(std::vector<TrackItemInfo>& outRegroupingInfo) const;

    IActionRef CreateAddItemAction(const ITrackItemRef& inTrackItem);
    IActionRef CreateRemoveItemAction(const ITrackItemRef& inTrackItem);
    virtual IActionRef CreateRemoveUnattachedItemsAction();
    virtual IActionRef CreateSortItemsAction(bool inExecuteForward, bool inExecuteBackward);

    void Serialize(StoredPart& ioPart); // the section "TrackItemGroup"
protected:
    virtual TrackItemType GetFilterType(const TrackItem& inItem) const
    {
        return inItem.GetType();
    } // the type that questions are about
    std::vector<TrackItemRef> mTrackItems;

public:
    UInt32 GetItemCount() const override;
    void GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                  TrackItemList& outItems) const override;
    void GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, TrackItemList& outItems) const override;
    void GetItems(const Guid& inMediaType, UInt32 inTrackIndex, TrackItemList& outItems) const override;
    void GetItems(TrackItemType inTrackItemType, TrackItemList& outItems) const override;
    void GetItems(const Guid& inMediaType, TrackItemList& outItems) const override;
    void GetItems(TrackItemList& outItems) const override;
    ITrackItemRef FindItem(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                           const TickTime& inStart) const override;
    ITrackItemRef FindItem(const ITrackItemRef& inTrackItem) const override;
    qelmediatypes::TickTime GetStart() const override;
    qelmediatypes::TickTime GetEnd() const override;
    UInt32 GetMinTrackIndex(const Guid& inMediaType) const override;
    UInt32 GetMinTrackIndex() const override;
    UInt32 GetMaxTrackIndex(const Guid& inMediaType) const override;
    bool ContainsMediaType(const Guid& inMediaType) const override;
    bool ContainsTrackItemType(TrackItemType inType) const override;
    bool ContainsTrack(UInt32 inTrackIndex, const Guid& inMediaType) const override;
    void RemoveDanglingTransitions(const TickTime& inStart, const TickTime& inEnd) override;
};
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;
}
