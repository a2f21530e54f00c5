/*
 * Keeps links and persistent groups in step with the clip items in them. Each item lists the
 * groups that hold it: Join and Leave keep that list, and a container's Find walks the item's few
 * holders instead of its own groups. A change of a group's items, or of whether one is on a track,
 * ends in Touch, which voids the container's order and queues the group for TakeTouched. GetAll
 * sorts again only when asked, and Repair tidies what a load has read. The document counts of an
 * item cover just the groups whose mIsInDocument is set, so that flag has to change through
 * SetInDocument.
 */
#include <CV/Corvel/Corvel.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <UlvoFoundation/CriticalSection.h>
#include <algorithm>
#include <qelcore/Debug.h>
#include <ranges>

namespace CV {

namespace {

// A sound document has an item in one link and one group. The list of an item's holders is searched each time that one
// of them goes, so a damaged document must not make it long.
constexpr std::size_t kMostStoredHolders = 16;

void RequireClipItem(const ITrackItemRef& inItem)
{
    QELCORE_REQUIRE(inItem != NULL);
    QELCORE_REQUIRE(ClipTrackItemRef(inItem) != NULL);
}

/// In the middle of an edit a group may be empty; such come first.
bool HasEarlierHead(const ClipItemGroupRef& a, const ClipItemGroupRef& b)
{
    // Two empty groups must compare as equal, or the sort would have no valid order: the result is
    // true only when a is empty and b is not.
    if (a->GetItemCount() == 0 || b->GetItemCount() == 0) return b->GetItemCount() > 0;
    return TrackItemLess()(a->GetHeadItem(), b->GetHeadItem());
}

void ReportRepeatedItem()
{
    QELCORE_ASSERT(false, "The same track item was listed twice in the persistent group container, removing the "
                          "second.  If you hit this, please log a bug.  We do not have reproducible steps to create "
                          "this situation.");
}

}

// The items' mHolders keep plain pointers to this group, so it must leave them before it goes. The
// base destructor would be too late, as a virtual call from there no longer reaches this class's
// Leave.
ClipItemGroup::~ClipItemGroup() { RemoveAllItems(); }

void ClipItemGroup::AddItem(const ITrackItemRef& inItem)
{
    RequireClipItem(inItem);
    TrackItemGroup::AddItem(inItem);
}

void ClipItemGroup::AddItems(const TrackItemList& inItems)
{
    // The whole list is checked first, so a wrong item at its end is met before any item has
    // joined.
    for (const ITrackItemRef& item : inItems) RequireClipItem(item);
    TrackItemGroup::AddItems(inItems);
}

void ClipItemGroup::RemoveItem(const ITrackItemRef& inItem)
{
    RequireClipItem(inItem);
    TrackItemGroup::RemoveItem(inItem);
}

void ClipItemGroup::MergeItems(const ClipItemGroup& inSource)
{
    for (const TrackItemRef& item : inSource.GetTrackItems()) {
        if (!Holds(*item.Get())) TrackItemGroup::AddItem(item);
    }
}

bool ClipItemGroup::Holds(TrackItem& inItem) const
{
    const auto& holders = inItem.GetMemberships().mHolders;
    return std::find(holders.rbegin(), holders.rend(), this) != holders.rend();
}

std::atomic<UInt32>& ClipItemGroup::GetCount(TrackItem& inItem) const
{
    GroupMemberships& memberships = inItem.GetMemberships();
    return mKind == Kind::kLink ? memberships.mLinkCount : memberships.mGroupCount;
}

// Counts the items that are held at this moment; Join and Leave account for later changes. Without
// the early return, a repeated call would count them twice. Adding -1 to the unsigned count wraps
// round to a subtraction, so 1 becomes 0.
void ClipItemGroup::SetInDocument(bool inIsInDocument) noexcept
{
    if (inIsInDocument == mIsInDocument) return;
    mIsInDocument = inIsInDocument;
    for (const TrackItemRef& item : GetTrackItems()) GetCount(*item.Get()) += inIsInDocument ? 1 : -1;
}

const ClipItemGroup* ClipItemGroup::FindInDocument(const TrackItem& inItem) const
{
    const auto& holders = inItem.GetMemberships().mHolders;
    const auto holder = std::ranges::find_if(
        holders, [this](const ClipItemGroup* inHolder) { return inHolder->mKind == mKind && inHolder->mIsInDocument; });
    return holder == holders.end() ? nullptr : *holder;
}

// Items off the tracks are passed over, so a group with none on a track agrees. With A and B in
// one document link and C in none, a group of A, B and C does not.
bool ClipItemGroup::AgreesWithDocument() const
{
    const ClipItemGroup* common = nullptr;
    for (const TrackItemRef& item : GetTrackItems()) {
        if (!item->IsAttached()) continue;
        const ClipItemGroup* const holder = FindInDocument(*item.Get());
        if (!holder || (common && common != holder)) return false;
        common = holder;
    }
    return true;
}

bool ClipItemGroup::AcceptsStoredItem(TrackItem& inItem) const
{
    const bool isClip = inItem.GetType() == kTrackItemType_Clip;
    QELCORE_ASSERT(isClip, "A stored link or group lists an item that is no clip; it is left out.");
    const auto& holders = inItem.GetMemberships().mHolders;
    // Only the latest holder is compared, which catches a repeat as long as no other group has
    // taken the item in between. An item that already has 16 holders is refused as well, whichever
    // they are.
    const bool isRepeated = holders.size() >= kMostStoredHolders || (!holders.empty() && holders.back() == this);
    if (isRepeated) ReportRepeatedItem();
    return isClip && !isRepeated;
}

void ClipItemGroup::Join(TrackItem& ioItem)
{
    // The list grows first: if that fails, the count has not yet moved.
    ioItem.GetMemberships().mHolders.push_back(this);
    if (mIsInDocument) ++GetCount(ioItem);
    Touch();
}

void ClipItemGroup::Leave(TrackItem& ioItem) noexcept
{
    auto& holders = ioItem.GetMemberships().mHolders;
    // The item must be held by this group. base() points one past the element found, hence the
    // step back: in {A, this, B} the search stops at 1, base() is 2 and 1 is erased. Erasing keeps
    // the others in order, so the latest stays last.
    holders.erase(std::prev(std::find(holders.rbegin(), holders.rend(), this).base()));
    if (mIsInDocument) --GetCount(ioItem);
    Touch();
}

void ClipItemGroup::Touch() noexcept
{
    if (mList) mList->Touch(*this);
}

void ClipItemGroupList::Subset::Insert(ClipItemGroup& ioGroup) noexcept
{
    if (ioGroup.*mIndex != ClipItemGroup::kNowhere) return;
    ioGroup.*mIndex = static_cast<UInt32>(mGroups.size());
    mGroups.push_back(&ioGroup);
}

void ClipItemGroupList::Subset::Erase(ClipItemGroup& ioGroup) noexcept
{
    const UInt32 index = ioGroup.*mIndex;
    if (index == ClipItemGroup::kNowhere) return;
    // The last group fills the gap, which takes constant time but gives up the order. ioGroup may
    // itself be the last one, so its index is reset only at the end; done earlier, the line below
    // would overwrite it.
    mGroups[index] = mGroups.back();
    mGroups[index]->*mIndex = index;
    mGroups.pop_back();
    ioGroup.*mIndex = ClipItemGroup::kNowhere;
}

void ClipItemGroupList::Subset::Clear() noexcept
{
    // A group that kept its old index would be taken for a member, and Insert would ignore it from
    // then on.
    for (ClipItemGroup* const group : mGroups) group->*mIndex = ClipItemGroup::kNowhere;
    mGroups.clear();
}

const std::vector<ClipItemGroupRef>& ClipItemGroupList::GetAll() const
{
    // The order holds while no place has changed since it was made and no group was touched or
    // removed, as both of these set mOrderedAt to 0.
    if (mOrderedAt == TrackItem::GetPlaceChangeCount()) return mGroups;
    if (!std::ranges::is_sorted(mGroups, HasEarlierHead)) {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // a renderer may be copying them
        std::ranges::stable_sort(mGroups, HasEarlierHead);
        // Remove finds a group's slot by mIndex, so the numbers must follow the sort.
        for (UInt32 index = 0; index < GetCount(); ++index) mGroups[index]->mIndex = index;
    }
    mOrderedAt = TrackItem::GetPlaceChangeCount();
    return mGroups;
}

ClipItemGroup* ClipItemGroupList::Find(TrackItem& inItem) const
{
    for (ClipItemGroup* const holder : std::views::reverse(inItem.GetMemberships().mHolders)) {
        if (holder->mList == this) return holder;
    }
    return nullptr;
}

ClipItemGroup* ClipItemGroupList::Find(const ITrackItemRef& inItem) const
{
    if (mGroups.empty()) return nullptr;
    const TrackItemRef trackItemImpl(inItem);
    QELCORE_REQUIRE(trackItemImpl != NULL);
    // The type is compared first, which spares clip items the interface conversion in
    // RequireClipItem.
    if (trackItemImpl->GetType() != kTrackItemType_Clip) RequireClipItem(inItem);
    return Find(*trackItemImpl.Get());
}

void ClipItemGroupList::Add(const ClipItemGroupRef& inGroup)
{
    QELCORE_REQUIRE(inGroup->mList == nullptr, "A link or a group stands in one container only; add a clone.");
    // Both vectors grow before anything else changes, so a failed allocation leaves the group in
    // no list. mTouched needs room for every group because Insert runs in noexcept functions. A
    // full list of 4 grows to 9.
    if (mGroups.size() == mGroups.capacity()) {
        const std::size_t capacity = 2 * mGroups.size() + 1;
        mTouched.Reserve(capacity);
        mGroups.reserve(capacity);
    }
    inGroup->mList = this;
    inGroup->mIndex = GetCount();
    mGroups.push_back(inGroup);
    inGroup->SetInDocument(mIsInDocument);
    Touch(*inGroup.Get());
}

void ClipItemGroupList::AddStored(const ClipItemGroupRef& inGroup)
{
    if (!inGroup->mList) return Add(inGroup);
    QELCORE_ASSERT(false, "The same link was listed twice in the link container, removing the second. If you hit "
                          "this, please log a bug.  We do not have reproducible steps to create this situation.");
}

bool ClipItemGroupList::Remove(ClipItemGroup& inGroup)
{
    ClipItemGroup* group = &inGroup;
    if (inGroup.mList != this) {
        if (inGroup.GetItemCount() == 0) return false;
        // A group from outside stands for the listed one with the same head item. If its head is
        // A, a listed group headed by A matches whatever else it holds, but one that has A behind
        // an earlier head does not.
        group = Find(*inGroup.GetHeadItem().Get());
        if (!group || group->GetHeadItem().Get() != inGroup.GetHeadItem().Get()) return false;
    }
    // mTouched holds plain pointers, and pop_back below may release the last reference, so the
    // group is detached completely before that.
    mTouched.Erase(*group);
    group->SetInDocument(false);
    group->mList = nullptr;
    const UInt32 index = group->mIndex;
    mGroups[index].Swap(mGroups.back());
    mGroups[index]->mIndex = index;
    mGroups.pop_back();
    // The last group has moved into the gap, so the order may be broken.
    mOrderedAt = 0;
    return true;
}

void ClipItemGroupList::Restore(const ClipItemGroupRef& inGroup)
{
    if (!inGroup->mList) Add(inGroup);
}

void ClipItemGroupList::Withdraw(ClipItemGroup& inGroup)
{
    if (inGroup.mList == this) Remove(inGroup);
}

void ClipItemGroupList::Clear()
{
    mTouched.Clear();
    // Groups can outlive the list, for instance in the undo history, and must not call Touch on it
    // afterwards.
    for (const ClipItemGroupRef& group : mGroups) {
        group->SetInDocument(false);
        group->mList = nullptr;
    }
    mGroups.clear();
}

void ClipItemGroupList::SetInDocument(bool inIsInDocument) noexcept
{
    mIsInDocument = inIsInDocument;
    for (const ClipItemGroupRef& group : mGroups) group->SetInDocument(inIsInDocument);
}

ClipItemGroup* ClipItemGroupList::TakeTouched()
{
    while (!mTouched.GetAll().empty()) {
        ClipItemGroup* const group = mTouched.GetAll().back();
        mTouched.Erase(*group);
        // A touched group of three with all on tracks is dropped silently; with two of them on
        // tracks it is returned. The first test also catches a group whose only item is on a
        // track, and an empty one.
        if (group->IsUnattached() || group->GetAttachedItemCount() < group->GetItemCount()) return group;
    }
    return nullptr;
}

void ClipItemGroupList::Touch(ClipItemGroup& ioGroup) noexcept
{
    // Other items can mean another head item, and with it another place in the order.
    mOrderedAt = 0;
    mTouched.Insert(ioGroup);
}

void ClipItemGroupList::Repair(const TrackItemFilter& inOwnItems)
{
    // Works on a copy, since Remove changes mGroups; the copied references also keep a removed
    // group alive until the loop ends.
    for (const ClipItemGroupRef& group : std::vector(GetAll())) {
        TrackItemList kept;
        for (const TrackItemRef& item : group->GetTrackItems()) {
            const bool isOwn = inOwnItems.IncludeTrackItem(*item.Get());
            QELCORE_ASSERT(isOwn, "A stored link or group lists an item that belongs elsewhere; it is left out.");
            // Find returns the group of this list that the item joined last, so an item in two of
            // them stays in the later one.
            if (Find(*item.Get()) != group.Get()) ReportRepeatedItem();
            else if (isOwn) kept.push_back(item);
        }
        const bool hasTwoItems = kept.size() >= 2;
        if (hasTwoItems && kept.size() == group->GetItemCount()) continue;
        QELCORE_ASSERT(hasTwoItems, "A stored link or group has fewer than two items; it is left out.");
        group->RemoveAllItems();
        if (hasTwoItems) group->AddItems(kept);
        else Remove(*group.Get());
    }
    // Loading and repairing have touched the groups themselves; TakeTouched is to report only what
    // comes after.
    mTouched.Clear();
}

}
