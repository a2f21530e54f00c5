#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItemGroup.h>
#include <Core/Node.h>
#include <Sequence/Track/TrackItem.h>
#include <Sequence/Track/TrackItemInfo.h>
#include <UlvoFoundation/Object.h>
#include <functional>
#include <span>
#include <vector>

namespace CV {

class ClipTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;

/// The order of items in every group: start, track index, type, media type. Two feedback items that agree in all of
/// these are ordered by what they stand for, and other items in the same place by their address.
struct TrackItemLess {
    bool operator()(const TrackItemRef& a, const TrackItemRef& b) const
    {
        const int order = Compare(*a.Get(), *b.Get());
        return order < 0 || (order == 0 && a.Get() < b.Get());
    }
    /// Negative when a comes first; zero when the two are in the same place.
    static int Compare(const TrackItem& a, const TrackItem& b);
};

/// Answers the copy of an item, or an empty reference where there is none.
using TrackItemExchange = std::function<TrackItemRef(const TrackItem&)>;

/// Chooses the items that a question to a group is about.
class TrackItemFilter {
public:
    virtual ~TrackItemFilter() = default;
    virtual bool IncludeTrackItem(const TrackItem& inTrackItem) const = 0;
};

/// An ordered set of track items: the base of links, persistent groups, selections and feedback groups, and on its
/// own a scratch set for edits. Its operations change it at once and send nothing; GroupActions.h has undoable ones.
///
/// The items may change their places while they are in it: whoever reads them finds them in order.
class TrackItemGroup : public ITrackItemGroup, public NodeWithNoChildren {
    ULVO_OBJECT(TrackItemGroup, ITrackItemGroup, NodeWithNoChildren, TrackItemGroup)
public:
    static constexpr Guid kInterfaceID{"CF1402A9-0D2E-4011-86E4-372782622BF9"};
    using Items = std::vector<TrackItemRef>;

    /// A stretch of time without a clip's edge in it, and how many clips cover it.
    struct Segment {
        TickTime mStart, mEnd;
        SInt32 mCount;
        bool operator==(const Segment&) const = default;
    };

    TrackItemGroup() : NodeWithNoChildren("TrackItemGroup") {}
    static InterfaceRef<TrackItemGroup> Create();
    /// Takes the properties and the items of inSource, or with inExchange the copies of these. Then it leaves inSource and
    /// its items alone, which the main thread may be reading.
    void CopyInit(const TrackItemGroup& inSource, const TrackItemExchange& inExchange = {});
    /// The section "TrackItemGroup". Items that a document lacks are left out.
    void Serialize(StoredPart& ioPart);

    /// The items in their order. Loops take this; the forms of GetItems make copies. So must a loop that moves the
    /// items, or reads the group again once one has moved.
    const Items& GetTrackItems() const
    {
        if (mOrderedAt != TrackItem::GetPlaceChangeCount()) PutInOrder();
        return mTrackItems;
    }
    /// The first item. The group must not be empty.
    const TrackItemRef& GetHeadItem() const;
    /// The item in the same place as inItem, or an empty reference.
    TrackItemRef Find(const TrackItem& inItem) const;
    bool HasItem(const TrackItemFilter& inFilter) const;
    /// How many of the items are on a track.
    UInt32 GetAttachedItemCount() const;

    /// The item must not be an empty item. One that is in the group already is reported, and stays there once.
    virtual void AddItem(const ITrackItemRef& inItem);
    /// The fast way to add many. It does not look for empty items. Those that the group holds already stay there once.
    virtual void AddItems(const TrackItemList& inItems);
    /// Removes the item, or else the one in the same place. There must be one.
    virtual void RemoveItem(const ITrackItemRef& inItem);
    /// Undoes RemoveItem, unless the item is in the group again.
    void RestoreItem(const ITrackItemRef& inItem);
    /// Undoes AddItem, unless the item has gone.
    void WithdrawItem(const ITrackItemRef& inItem);
    /// The fast way to remove many: those of the items that the group holds. It leaves ioItems in another order.
    void RemoveItems(Items& ioItems);
    /// Undoes RemoveItems, but for items that are in the group again.
    void RestoreItems(Items& ioItems);
    void RemoveAllItems();
    /// Removes the items that are on no track.
    void RemoveUnattachedGroupItems();
    /// Has the items put in order now, and not only when they are read.
    void SortItems() { GetTrackItems(); }

    /// The group's clip that ends at the cut of the transition, or an empty reference.
    ClipTrackItemRef FindTransitionOutgoingClipItem(const TrackItem& inTransition) const;
    /// The group's clip that starts at the cut of the transition, or an empty reference.
    ClipTrackItemRef FindTransitionIncomingClipItem(const TrackItem& inTransition) const;
    /// The time that the clips cover, in order, cut at the start and the end of each.
    void GetSegments(std::vector<Segment>& outSegments) const;
    void GetSegments(const TrackItemFilter& inFilter, std::vector<Segment>& outSegments) const;
    /// The segment around inTime; no clip need cover it.
    Segment GetSegmentedRange(const TickTime& inTime, const TrackItemFilter& inFilter) const;
    /// Appends where the pieces of a clip start that are left when the group's clips are laid over it.
    void CutItem(const ITrackItemRef& inItemToCut, bool inIncludeFirstPiece, TrackItemInfoList& ioPieces) const;
    /// The places of all items. The list must be empty.
    void GetRegroupingInfo(TrackItemInfoList& outRegroupingInfo) const;

    IActionRef CreateAddItemAction(const ITrackItemRef& inTrackItem);
    IActionRef CreateRemoveItemAction(const ITrackItemRef& inTrackItem);
    virtual IActionRef CreateRemoveUnattachedItemsAction();
    /// Sorts when the action is done or redone (forward), when it is undone (backward), or at both times.
    IActionRef CreateSortItemsAction(bool inExecuteForward, bool inExecuteBackward);

    UInt32 GetItemCount() const override { return static_cast<UInt32>(mTrackItems.size()); }
    void GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                  TrackItemList& outItems) const override;
    void GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, TrackItemList& outItems) const override;
    void GetItems(const Guid& inMediaType, UInt32 inTrackIndex, TrackItemList& outItems) const override;
    void GetItems(TrackItemType inTrackItemType, TrackItemList& outItems) const override;
    void GetItems(const Guid& inMediaType, TrackItemList& outItems) const override;
    void GetItems(TrackItemList& outItems) const override;
    ITrackItemRef FindItem(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                           const TickTime& inPosition) const override;
    ITrackItemRef FindItem(const ITrackItemRef& inTrackItem) const override;
    TickTime GetStart() const override;
    TickTime GetEnd() const override;
    UInt32 GetMinTrackIndex(const Guid& inMediaType) const override;
    UInt32 GetMinTrackIndex() const override;
    UInt32 GetMaxTrackIndex(const Guid& inMediaType) const override;
    bool ContainsMediaType(const Guid& inMediaType) const override;
    bool ContainsTrackItemType(TrackItemType inType) const override;
    bool ContainsTrack(UInt32 inTrackIndex, const Guid& inMediaType) const override;
    void RemoveDanglingTransitions(const TickTime& inStart, const TickTime& inEnd) override;

protected:
    /// The type that GetItems, FindItem and ContainsTrackItemType see in an item.
    virtual TrackItemType GetFilterType(const TrackItem& inItem) const { return inItem.GetType(); }
    /// Whether an item that a document lists may come in. It is asked after the ones before it have come.
    virtual bool AcceptsStoredItem(TrackItem&) const { return true; }
    /// An item is about to come in. If this throws, it stays out.
    virtual void Join(TrackItem&) {}
    /// An item is about to leave.
    virtual void Leave(TrackItem&) noexcept {}

    /// Where the item is, or else the one in the same place, or else the end.
    Items::const_iterator Locate(const TrackItem& inItem) const;
    void Erase(Items::const_iterator inPlace);
    /// Adds an item that the group does not hold yet. The next to read the group puts it in its place.
    void Append(const TrackItemRef& inNewItem);

private:
    static constexpr UInt64 kNever = 0; // the count starts above it

    /// Where the item itself is, or the end.
    Items::const_iterator FindItemIterator(const ITrackItemRef& inItem) const;
    void PutInOrder() const;
    /// Adds items that are in order and that the group does not hold yet.
    void Merge(std::span<const TrackItemRef> inNewItems);

    mutable Items mTrackItems;
    mutable UInt64 mOrderedAt = kNever; // the place changes that the order takes in
};
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;

}
