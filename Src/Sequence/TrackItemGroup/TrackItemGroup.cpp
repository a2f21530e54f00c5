/*
 * Keeps track items in a sorted vector and answers lookups and filtered queries about them. Code
 * that depends on the order goes through GetTrackItems, which has PutInOrder check the order again
 * once the count of place changes has moved on; questions that need no order read the vector
 * directly. Additions call Join before an item is stored, and removals call Leave while it is
 * still held, so that a derived class can keep its own state in step. Lookups search by place
 * first, and then by address among the items that share that place.
 */
#include <CV/Corvel/Corvel.h>
#include <Sequence/Track/FeedbackTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <iterator>
#include <qelcore/Debug.h>

namespace CV {

namespace {

using Items = TrackItemGroup::Items;

template <class T> int CompareValues(const T& a, const T& b) { return a < b ? -1 : b < a ? 1 : 0; }

void RequireItemType(TrackItemType inTrackItemType)
{
    QELCORE_REQUIRE(inTrackItemType == kTrackItemType_Clip || inTrackItemType == kTrackItemType_Transition);
}

void RequireMediaType(const Guid& inMediaType)
{
    QELCORE_REQUIRE(inMediaType == kMediaType_Video || inMediaType == kMediaType_Audio);
}

/// The first item that does not come before inItem.
Items::const_iterator LowerBound(const Items& inItems, const TrackItem& inItem)
{
    // A binary search by place alone, so inItems must be in order. Of several items in the same
    // place as inItem it gives the first.
    return std::ranges::partition_point(
        inItems, [&](const TrackItemRef& item) { return TrackItemLess::Compare(*item.Get(), inItem) < 0; });
}

/// The first item in the same place as inItem, or the end.
Items::const_iterator FindPlace(const Items& inItems, const TrackItem& inItem)
{
    const auto place = LowerBound(inItems, inItem);
    return place != inItems.end() && TrackItemLess::Compare(*place->Get(), inItem) == 0 ? place : inItems.end();
}

/// The item itself, or the end.
Items::const_iterator FindItself(const Items& inItems, const TrackItem& inItem)
{
    // Items in the same place lie side by side, so the walk can stop at the first one whose place
    // differs.
    for (auto place = LowerBound(inItems, inItem); place != inItems.end(); ++place) {
        if (place->Get() == &inItem) return place;
        if (TrackItemLess::Compare(*place->Get(), inItem) != 0) break;
    }
    return inItems.end();
}

void Sort(Items& ioItems)
{
    // The check is one linear pass, which spares the sort when the items are in order already.
    if (!std::ranges::is_sorted(ioItems, TrackItemLess())) std::ranges::sort(ioItems, TrackItemLess());
}

// Drops what outItems held before. The copies keep the order of inItems.
template <class Test> void CopyItems(const Items& inItems, TrackItemList& outItems, const Test& inTest)
{
    outItems.clear();
    for (const TrackItemRef& item : inItems) {
        if (inTest(*item.Get())) outItems.push_back(item);
    }
}

bool IsOnTrack(const TrackItem& inItem, const Guid& inMediaType, UInt32 inTrackIndex)
{
    return inItem.GetTrackIndex() == inTrackIndex && inItem.GetMediaType() == inMediaType;
}

/// With kMediaType_Any, among all items.
UInt32 FindMinTrackIndex(const Items& inItems, const Guid& inMediaType)
{
    // The start value means that no item has matched yet. If it is still there after the loop, the
    // check below fails.
    UInt32 minIndex = 0x7FFFFFFF;
    for (const TrackItemRef& item : inItems) {
        if (inMediaType != kMediaType_Any && item->GetMediaType() != inMediaType) continue;
        minIndex = std::min(minIndex, item->GetTrackIndex());
    }
    QELCORE_ENSURE(minIndex != 0x7FFFFFFF);
    return minIndex;
}

}

int TrackItemLess::Compare(const TrackItem& a, const TrackItem& b)
{
    // Each key counts only when all keys before it are equal. An item at 10 on track 3 therefore
    // comes before one at 20 on track 0.
    if (const int order = CompareValues(a.GetStart(), b.GetStart())) return order;
    if (const int order = CompareValues(a.GetTrackIndex(), b.GetTrackIndex())) return order;
    if (const int order = CompareValues(a.GetType(), b.GetType())) return order;
    if (const int order = CompareValues(a.GetMediaType(), b.GetMediaType())) return order;
    if (a.GetType() != kTrackItemType_Feedback) return 0;
    // The types are equal by now, so both are feedback items and the casts hold.
    return CompareValues(static_cast<const FeedbackTrackItem&>(a).GetFeedbackType(),
                         static_cast<const FeedbackTrackItem&>(b).GetFeedbackType());
}

TrackItemGroupRef TrackItemGroup::Create() { return MakeObject<TrackItemGroup>(); }

void TrackItemGroup::CopyInit(const TrackItemGroup& inSource, const TrackItemExchange& inExchange)
{
    PropertiesImpl::CopyInit(inSource);
    // Without an exchange both groups hold the same items. Merge needs them in order, and
    // GetTrackItems sees to that.
    if (!inExchange) return Merge(inSource.GetTrackItems());
    // Reads the vector of inSource directly, because GetTrackItems might sort it under another
    // reader. The copies may therefore come out of order, and Append leaves it to the next reader
    // to sort them.
    for (const TrackItemRef& item : inSource.mTrackItems)
        if (const TrackItemRef copy = inExchange(*item.Get())) Append(copy);
}

void TrackItemGroup::Serialize(StoredPart& ioPart)
{
    StoredPart section = ioPart.Section("TrackItemGroup");
    if (!section) return;
    Node::Serialize(section);
    Items items = section.IsWriting() ? GetTrackItems() : Items();
    section.Objects("TrackItems", "TrackItem", items);
    if (section.IsWriting()) return;

    // Not sorted yet: their tracks may not have told them their indexes.
    mTrackItems.reserve(mTrackItems.size() + items.size());
    for (const TrackItemRef& item : items)
        if (AcceptsStoredItem(*item.Get())) Append(item);
}

void TrackItemGroup::PutInOrder() const
{
    // The count belongs to all track items together, so it may have moved on although this group
    // is still in order. Then neither the lock nor the sort is needed.
    if (!std::ranges::is_sorted(mTrackItems, TrackItemLess())) {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // a renderer may be copying them
        std::ranges::sort(mTrackItems, TrackItemLess());
    }
    // Noted last, so that the group does not pass for ordered if the lock or the sort throws.
    mOrderedAt = TrackItem::GetPlaceChangeCount();
}

const TrackItemRef& TrackItemGroup::GetHeadItem() const
{
    QELCORE_REQUIRE(!mTrackItems.empty());
    return GetTrackItems().front();
}

TrackItemRef TrackItemGroup::Find(const TrackItem& inItem) const
{
    const auto place = FindPlace(GetTrackItems(), inItem);
    // GetTrackItems returns mTrackItems itself, so its iterators may be compared with this end.
    return place != mTrackItems.end() ? *place : TrackItemRef();
}

Items::const_iterator TrackItemGroup::FindItemIterator(const ITrackItemRef& inItem) const
{
    return FindItself(GetTrackItems(), *TrackItemRef(inItem).operator->());
}

Items::const_iterator TrackItemGroup::Locate(const TrackItem& inItem) const
{
    // The item itself goes first, because several items can share a place and FindPlace gives just
    // the first of them. The second search may read mTrackItems directly, since the call here has
    // put it in order.
    const auto place = FindItself(GetTrackItems(), inItem);
    return place != mTrackItems.end() ? place : FindPlace(mTrackItems, inItem);
}

bool TrackItemGroup::HasItem(const TrackItemFilter& inFilter) const
{
    return std::ranges::any_of(mTrackItems,
                               [&](const TrackItemRef& item) { return inFilter.IncludeTrackItem(*item.Get()); });
}

UInt32 TrackItemGroup::GetAttachedItemCount() const
{
    return static_cast<UInt32>(
        std::ranges::count_if(mTrackItems, [](const TrackItemRef& item) { return item->IsAttached(); }));
}

void TrackItemGroup::AddItem(const ITrackItemRef& inItem)
{
    TrackItemRef item(inItem);
    QELCORE_CONTRACT(item != NULL, "inItem != NULL", qelcore::config::kInputContractViolation);
    QELCORE_REQUIRE(inItem->GetType() != kTrackItemType_Empty);
    if (FindItemIterator(inItem) != mTrackItems.end()) {
        QELCORE_ASSERT(FindItemIterator(ITrackItemRef(inItem)) == mTrackItems.end(),
                       "The group holds the item already.");
        return;
    }

    // Most groups are links of two items.
    constexpr std::size_t kFirstCapacity = 2;
    // Makes room before Join, so that the insertion below needs no new memory once the item has
    // joined. The room asked for grows from 2 to 4 to 8 items.
    if (mTrackItems.size() == mTrackItems.capacity()) {
        mTrackItems.reserve(std::max(kFirstCapacity, 2 * mTrackItems.size()));
    }
    Join(*item.Get());
    // The search for a duplicate above has put the vector in order, which this binary search
    // needs. Among items in the same place the address decides.
    const auto place = std::ranges::lower_bound(mTrackItems, item, TrackItemLess());
    mTrackItems.insert(place, std::move(item));
}

void TrackItemGroup::AddItems(const TrackItemList& inItems)
{
    Items items;
    items.reserve(inItems.size());
    for (const ITrackItemRef& item : inItems) {
        items.emplace_back(item);
        QELCORE_CONTRACT(items.back() != NULL, "inItem != NULL", qelcore::config::kInputContractViolation);
    }
    // The order ends with the address, so an item that is listed twice now stands next to itself
    // and unique can drop the repeat. The difference below needs both lists in this same order. If
    // the group holds A and the list is A, C, C, only C is merged.
    Sort(items);
    items.erase(std::ranges::unique(items, {}, &TrackItemRef::Get).begin(), items.end());
    Items newItems;
    newItems.reserve(items.size());
    std::ranges::set_difference(items, GetTrackItems(), std::back_inserter(newItems), TrackItemLess());
    Merge(newItems);
}

void TrackItemGroup::Append(const TrackItemRef& inNewItem)
{
    ReserveMore(mTrackItems);
    // Join may throw, so it comes before the item is stored. The group then does not hold an item
    // that failed to join.
    Join(*inNewItem.Get());
    mTrackItems.push_back(inNewItem);
    // No real count equals kNever, so the next call of GetTrackItems checks the order again.
    mOrderedAt = kNever;
}

void TrackItemGroup::Merge(std::span<const TrackItemRef> inNewItems)
{
    // Has the old items put in order, which the merge at the end relies on. The new ones must come
    // in order, as nothing here sorts them.
    const std::size_t oldCount = GetTrackItems().size();
    mTrackItems.reserve(oldCount + inNewItems.size());
    // If a Join throws, the items that have come in so far are taken out from the back, each with
    // its Leave, and the old ones remain. The item that failed was not stored yet, so it gets no
    // Leave.
    try {
        for (const TrackItemRef& item : inNewItems) {
            Join(*item.Get());
            mTrackItems.push_back(item);
        }
    } catch (...) {
        while (mTrackItems.size() > oldCount) Erase(mTrackItems.end() - 1);
        throw;
    }
    const auto firstNew = mTrackItems.begin() + static_cast<std::ptrdiff_t>(oldCount);
    // With old items that start at 0 and 50 and new ones at 20 and 70, the vector holds 0, 50, 20,
    // 70 before this step and 0, 20, 50, 70 after it.
    std::inplace_merge(mTrackItems.begin(), firstNew, mTrackItems.end(), TrackItemLess());
}

void TrackItemGroup::RemoveItem(const ITrackItemRef& inItem)
{
    const TrackItemRef item(inItem);
    QELCORE_CONTRACT(item != NULL, "inItem != NULL", qelcore::config::kInputContractViolation);
    const auto place = Locate(*item.Get());
    if (place == mTrackItems.end()) QELCORE_REQUIRE(!"Trying to remove a non-existing item from a group");
    Erase(place);
}

void TrackItemGroup::RestoreItem(const ITrackItemRef& inItem)
{
    if (FindItemIterator(inItem) == mTrackItems.end()) AddItem(inItem);
}

void TrackItemGroup::WithdrawItem(const ITrackItemRef& inItem)
{
    // Asks for the item itself, because RemoveItem alone would fall back on another item in the
    // same place and take that out.
    if (FindItemIterator(inItem) != mTrackItems.end()) RemoveItem(inItem);
}

void TrackItemGroup::RemoveItems(Items& ioItems)
{
    // Sorted by address, so that each item of the group can be looked up with a binary search
    // instead of a walk through the whole list.
    std::ranges::sort(ioItems, {}, &TrackItemRef::Get);
    // The test runs exactly once for each item, so Leave is called once for each one that goes.
    // The items that stay keep their order.
    std::erase_if(mTrackItems, [&](const TrackItemRef& item) {
        if (!std::ranges::binary_search(ioItems, item.Get(), {}, &TrackItemRef::Get)) return false;
        Leave(*item.Get());
        return true;
    });
}

// Makes no list, so that a roll-back needs no memory.
void TrackItemGroup::RestoreItems(Items& ioItems)
{
    // Moves the items that the group holds to the front of ioItems. The rest, which is missing, is
    // a range inside ioItems and no list of its own. No item may be listed twice, since Merge does
    // not look for repeats.
    const auto missing = std::ranges::partition(ioItems, [this](const TrackItemRef& item) {
        return FindItself(GetTrackItems(), *item.Get()) != mTrackItems.end();
    });
    std::ranges::sort(missing, TrackItemLess());
    // Erasing leaves a vector its capacity, so there is still room for what RemoveItems took out,
    // unless other items have come in since.
    Merge(missing);
}

void TrackItemGroup::Erase(Items::const_iterator inPlace)
{
    Leave(*inPlace->Get());
    mTrackItems.erase(inPlace);
}

void TrackItemGroup::RemoveAllItems()
{
    // All items get their Leave before the vector is emptied, so the group still holds every one
    // of them during these calls.
    for (const TrackItemRef& item : mTrackItems) Leave(*item.Get());
    mTrackItems.clear();
}

void TrackItemGroup::RemoveUnattachedGroupItems()
{
    std::erase_if(mTrackItems, [this](const TrackItemRef& item) {
        if (item->IsAttached()) return false;
        Leave(*item.Get());
        return true;
    });
}

void TrackItemGroup::GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                              TrackItemList& outItems) const
{
    RequireItemType(inTrackItemType);
    RequireMediaType(inMediaType);
    // GetFilterType is virtual, so a derived class can let an item count as another type than its
    // own. The other forms with a type ask in the same way.
    CopyItems(GetTrackItems(), outItems, [&](const TrackItem& item) {
        return GetFilterType(item) == inTrackItemType && IsOnTrack(item, inMediaType, inTrackIndex);
    });
}

void TrackItemGroup::GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, TrackItemList& outItems) const
{
    RequireItemType(inTrackItemType);
    RequireMediaType(inMediaType);
    CopyItems(GetTrackItems(), outItems, [&](const TrackItem& item) {
        return GetFilterType(item) == inTrackItemType && item.GetMediaType() == inMediaType;
    });
}

void TrackItemGroup::GetItems(const Guid& inMediaType, UInt32 inTrackIndex, TrackItemList& outItems) const
{
    RequireMediaType(inMediaType);
    CopyItems(GetTrackItems(), outItems,
              [&](const TrackItem& item) { return IsOnTrack(item, inMediaType, inTrackIndex); });
}

void TrackItemGroup::GetItems(TrackItemType inTrackItemType, TrackItemList& outItems) const
{
    RequireItemType(inTrackItemType);
    CopyItems(GetTrackItems(), outItems, [&](const TrackItem& item) { return GetFilterType(item) == inTrackItemType; });
}

void TrackItemGroup::GetItems(const Guid& inMediaType, TrackItemList& outItems) const
{
    RequireMediaType(inMediaType);
    CopyItems(GetTrackItems(), outItems, [&](const TrackItem& item) { return item.GetMediaType() == inMediaType; });
}

void TrackItemGroup::GetItems(TrackItemList& outItems) const
{
    outItems.assign(GetTrackItems().begin(), GetTrackItems().end());
}

ITrackItemRef TrackItemGroup::FindItem(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                                       const TickTime& inPosition) const
{
    RequireItemType(inTrackItemType);
    RequireMediaType(inMediaType);
    QELCORE_REQUIRE(inPosition >= qelmediatypes::kTime_Zero);
    const auto getStart = [](const TrackItemRef& item) { return item->GetStart(); };
    // The start is the first key of the order, so the items that start exactly at inPosition lie
    // together. With starts of 0, 40, 40 and 90 and a position of 40, the two in the middle are
    // tested. An item that merely covers the position is not found.
    for (const TrackItemRef& item : std::ranges::equal_range(GetTrackItems(), inPosition, {}, getStart)) {
        const bool hasType = GetFilterType(*item.Get()) == inTrackItemType;
        if (hasType && IsOnTrack(*item.Get(), inMediaType, inTrackIndex)) return item;
    }
    return {};
}

ITrackItemRef TrackItemGroup::FindItem(const ITrackItemRef& inTrackItem) const
{
    QELCORE_REQUIRE(inTrackItem != NULL);
    const TrackItemRef item(inTrackItem);
    // The answer is an item in the same place, which need not be inTrackItem itself.
    return item ? Find(*item.Get()) : TrackItemRef();
}

TickTime TrackItemGroup::GetStart() const
{
    QELCORE_ASSERT(!mTrackItems.empty(), "An empty group has no start.");
    return GetHeadItem()->GetStart();
}

TickTime TrackItemGroup::GetEnd() const
{
    QELCORE_ASSERT(!mTrackItems.empty(), "An empty group has no end.");
    TickTime end = kTime_Zero;
    // The order goes by start, so the last item need not be the one that ends last. With spans
    // from 0 to 100 and from 20 to 60 the end is 100.
    for (const TrackItemRef& item : mTrackItems) end = std::max(end, item->GetEnd());
    return end;
}

UInt32 TrackItemGroup::GetMinTrackIndex(const Guid& inMediaType) const
{
    RequireMediaType(inMediaType);
    QELCORE_REQUIRE(!mTrackItems.empty());
    QELCORE_REQUIRE(ContainsMediaType(inMediaType));
    return FindMinTrackIndex(mTrackItems, inMediaType);
}

UInt32 TrackItemGroup::GetMinTrackIndex() const
{
    QELCORE_ASSERT(!mTrackItems.empty(), "An empty group has no tracks.");
    return FindMinTrackIndex(mTrackItems, kMediaType_Any);
}

UInt32 TrackItemGroup::GetMaxTrackIndex(const Guid& inMediaType) const
{
    RequireMediaType(inMediaType);
    QELCORE_REQUIRE(!mTrackItems.empty());
    QELCORE_REQUIRE(ContainsMediaType(inMediaType));
    // Zero is also a real index, so the result could not show that nothing matched. The checks
    // above rule that case out.
    UInt32 maxIndex = 0;
    for (const TrackItemRef& item : mTrackItems) {
        if (item->GetMediaType() == inMediaType) maxIndex = std::max(maxIndex, item->GetTrackIndex());
    }
    return maxIndex;
}

bool TrackItemGroup::ContainsMediaType(const Guid& inMediaType) const
{
    RequireMediaType(inMediaType);
    return std::ranges::any_of(mTrackItems,
                               [&](const TrackItemRef& item) { return item->GetMediaType() == inMediaType; });
}

bool TrackItemGroup::ContainsTrackItemType(TrackItemType inType) const
{
    QELCORE_REQUIRE(inType == kTrackItemType_Clip || inType == kTrackItemType_Transition);
    return std::ranges::any_of(mTrackItems,
                               [&](const TrackItemRef& item) { return GetFilterType(*item.Get()) == inType; });
}

bool TrackItemGroup::ContainsTrack(UInt32 inTrackIndex, const Guid& inMediaType) const
{
    // Unlike the forms that call RequireMediaType, this one takes kMediaType_Any, and then the
    // index alone decides.
    return std::ranges::any_of(mTrackItems, [&](const TrackItemRef& item) {
        const bool hasMediaType = inMediaType == kMediaType_Any || item->GetMediaType() == inMediaType;
        return hasMediaType && item->GetTrackIndex() == inTrackIndex;
    });
}

}
