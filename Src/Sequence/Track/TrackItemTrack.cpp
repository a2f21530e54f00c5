/*
 * Keeps the items of one track in a multiset ordered by start, and tells which item or gap covers
 * a time or range. Each start is held twice, in the item and in its entry, and both have to change
 * together. Insert, RemoveItem, Place and Move bring mMisplacedCount up to date as they go. Gaps
 * are not stored: FindSpan works them out from the neighbours, and MakeItem turns them into empty
 * items. Some look-ups hold the track's lock while they call others that take it, so one thread
 * must be able to take it twice.
 */
#include <Clip/Clip.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/EmptyTrackItem.h>
#include <Sequence/Track/TrackItemTrack.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <algorithm>
#include <iterator>
#include <utility>

namespace CV {

using Ulvo::CriticalSectionLock;

static constexpr TickTime kOneTick = TickTime::TicksToTime(1);

TrackItemTrack::~TrackItemTrack()
{
    // Items may outlive the list, so each has to forget it. The track is still called here and has
    // to be alive.
    for (const TrackItemEntry& entry : mTrackItems) {
        entry.mItem->mTrackItems = nullptr;
        entry.mItem->mMemberships.AttachmentChanged(/*inIsAttached=*/false);
        mTrack.UnregisterChild(entry.mItem);
    }
}

void TrackItemTrack::AddItem(const TrackItemRef& inItem)
{
    QELCORE_REQUIRE(!inItem->IsOnTrack());
    // The upper bound puts the item behind those with the same start.
    Insert(inItem, mTrackItems.upper_bound(inItem->GetStart()));
}

bool TrackItemTrack::IsMisplaced(TrackItemEntries::iterator inEntry, TrackItemEntries::iterator inNext) const
{
    const TickTime end = inEntry->mItem->mEnd;
    // An end is not part of its item: 0 to 10 before 10 to 20 is in place, 0 to 11 is not. An item
    // counts once, even if both conditions hold.
    return end <= inEntry->mStart || (inNext != mTrackItems.end() && end > inNext->mStart);
}

int TrackItemTrack::CountMisplacedBy(TrackItemEntries::iterator inEntry) const
{
    const auto next = std::next(inEntry);
    const int itself = IsMisplaced(inEntry, next);
    if (inEntry == mTrackItems.begin()) return itself;
    // The entry also changes what its predecessor runs into. With A from 0 to 10, B from 5 to 8
    // and C from 10 to 20, B itself is in place, but A reaches into B and not into C, so B adds
    // one.
    return itself + IsMisplaced(std::prev(inEntry), inEntry) - IsMisplaced(std::prev(inEntry), next);
}

void TrackItemTrack::Insert(const TrackItemRef& inItem, TrackItemEntries::iterator inBefore)
{
    TrackItem& item = *inItem.Get();
    // A node can only be had from a container, so a temporary list makes it. This comes before any
    // change, so that running out of memory leaves track and list as they were.
    if (!item.mSpareEntry) {
        TrackItemEntries newEntry;
        item.mSpareEntry = newEntry.extract(newEntry.emplace());
    }
    mTrack.RegisterChild(inItem);

    item.SetTrackIndex(mIndex);
    // The key may be written freely while the node is in no list. It has to equal the start of the
    // item before the insertion.
    item.mSpareEntry.value() = {item.mStart, inItem};
    {
        const CriticalSectionLock lock(mTrack.mLock);
        item.mEntry = mTrackItems.insert(inBefore, std::move(item.mSpareEntry));
        mMisplacedCount += CountMisplacedBy(item.mEntry);
        item.mTrackItems = this;
    }
    item.mMemberships.AttachmentChanged(/*inIsAttached=*/true);
}

void TrackItemTrack::RemoveItem(const TrackItemRef& inItem)
{
    QELCORE_REQUIRE(inItem != NULL);
    TrackItem& item = *inItem.Get();
    QELCORE_REQUIRE(Contains(item), "The item is not in this list.");
    {
        const CriticalSectionLock lock(mTrack.mLock);
        // Has to come before the extraction, since it needs the neighbours of the entry.
        mMisplacedCount -= CountMisplacedBy(item.mEntry);
        item.mSpareEntry = mTrackItems.extract(item.mEntry);
        item.mTrackItems = nullptr;
    }
    const TrackItemRef removed = std::move(item.mSpareEntry.value().mItem); // or it would keep itself alive
    item.mMemberships.AttachmentChanged(/*inIsAttached=*/false);
    // The caller may have passed the very reference that the entry held, which is empty after the
    // move above. So inItem is no longer used here.
    mTrack.UnregisterChild(removed);
}

bool TrackItemTrack::IsInOrder(TrackItemEntries::iterator inEntry) const
{
    // Looking at the neighbours is enough as long as only this entry has changed. Equal starts are
    // in order.
    if (inEntry != mTrackItems.begin() && std::prev(inEntry)->mStart > inEntry->mStart) return false;
    const auto next = std::next(inEntry);
    return next == mTrackItems.end() || inEntry->mStart <= next->mStart;
}

void TrackItemTrack::Place(TrackItem& ioItem, const TickTime& inStart, const TickTime& inEnd)
{
    const CriticalSectionLock lock(mTrack.mLock);
    mLeftRange.Add(ioItem.mStart, ioItem.mEnd);
    // The old share is taken off while the old times and neighbours still hold; the new one is
    // added once the entry has its final position.
    mMisplacedCount -= CountMisplacedBy(ioItem.mEntry);
    ioItem.mEntry->mStart = ioItem.mStart = inStart;
    ioItem.mEnd = inEnd;
    // Extracting by iterator needs no search, so it works although this entry is out of order. The
    // insertion then searches a list that is in order again, and reuses the node.
    if (!IsInOrder(ioItem.mEntry)) ioItem.mEntry = mTrackItems.insert(mTrackItems.extract(ioItem.mEntry));
    mMisplacedCount += CountMisplacedBy(ioItem.mEntry);
}

void TrackItemTrack::Move(const std::vector<TrackItemRef>& inItems, const TickTime& inOffset)
{
    const CriticalSectionLock lock(mTrack.mLock);
    const auto forEachItem = [&](const auto& inVisit) {
        for (const TrackItemRef& item : inItems)
            if (Contains(*item.Get())) inVisit(*item.Get());
    };
    // Calls inVisit for the neighbours of which one moves and the other may stay: the ends of each run of items.
    const auto forEachEdge = [&](const auto& inVisit) {
        auto last = mTrackItems.end();
        forEachItem([&](const TrackItem& inItem) {
            const auto entry = inItem.mEntry;
            // In a list A, B, C, D of which B and C move, the pairs visited are A with B and C
            // with D. B and C keep their distance, so their pair can't change. Items given out of
            // list order only cause extra visits to such pairs, which cancel out in the count.
            const auto follower = last == mTrackItems.end() ? last : std::next(last);
            if (follower != entry) {
                if (last != mTrackItems.end()) inVisit(last, follower);
                if (entry != mTrackItems.begin()) inVisit(std::prev(entry), entry);
            }
            last = entry;
        });
        if (last != mTrackItems.end()) inVisit(last, std::next(last));
    };
    int before = 0, after = 0;
    bool isInOrder = true;
    forEachEdge([&](auto inEntry, auto inNext) { before += IsMisplaced(inEntry, inNext); });
    forEachItem([&](TrackItem& ioItem) {
        // Each item may be in inItems only once, or it would move twice. The entries keep their
        // positions for now, so the second pass over the edges meets the same pairs as the first.
        ioItem.mEntry->mStart = ioItem.mStart += inOffset;
        ioItem.mEnd += inOffset;
    });
    forEachEdge([&](auto inEntry, auto inNext) {
        after += IsMisplaced(inEntry, inNext);
        isInOrder = isInOrder && (inNext == mTrackItems.end() || inEntry->mStart <= inNext->mStart);
    });
    mMisplacedCount += after - before;
    if (isInOrder) return;

    // All have to be out before the first is put back, since a search needs a list that is in order.
    forEachItem([&](TrackItem& ioItem) { ioItem.mSpareEntry = mTrackItems.extract(ioItem.mEntry); });
    // The items still point to this list while their nodes are out, so Contains finds them for
    // this second pass.
    forEachItem([&](TrackItem& ioItem) { ioItem.mEntry = mTrackItems.insert(std::move(ioItem.mSpareEntry)); });
    // The difference taken above was for the old neighbours, so after a change of order the count
    // starts anew.
    mMisplacedCount = 0;
    for (auto entry = mTrackItems.begin(); entry != mTrackItems.end(); ++entry)
        mMisplacedCount += IsMisplaced(entry, std::next(entry));
}

ChangedTimes TrackItemTrack::TakeLeftRange()
{
    // Read before the range is taken: a loss that comes later shows as a difference at the next
    // call, which then returns the whole time line.
    const UInt32 lossCount = MessagePool::GetLossCount();
    const CriticalSectionLock lock(mTrack.mLock);
    const ChangedTimes left = std::exchange(mLeftRange, {});
    // If a message was lost since then, maybe nobody has heard of the last one.
    return std::exchange(mLossCount, lossCount) == lossCount ? left : ChangedTimes{kTime_Zero, kTime_Max};
}

void TrackItemTrack::SetIndex(SInt32 inIndex)
{
    const auto index = static_cast<UInt32>(std::max(inIndex, 0));
    // Nothing to pass on, since Insert has given each item this index.
    if (index == mIndex) return;
    const CriticalSectionLock lock(mTrack.mLock);
    mIndex = index;
    for (const TrackItemEntry& entry : mTrackItems) entry.mItem->SetTrackIndex(mIndex);
}

void TrackItemTrack::CopyInit(const TrackItemTrack& inSource, TrackItemCopyMode inMode)
{
    mIndex = inSource.mIndex;
    // The source is in order, so each copy belongs at the end and needs no search. The index is
    // set before, because Insert hands it to the copies.
    for (const TrackItemEntry& entry : inSource.mTrackItems)
        Insert(TrackItemRef(entry.mItem->CreateCopy(inMode)), mTrackItems.end());
}

void TrackItemTrack::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 3;
    StoredPart part = ioPart.Section(mItemType == kTrackItemType_Clip ? "ClipItems" : "TransitionItems", kVersion);
    part.RequireVersion(kVersion, "TrackItemTrack");
    // A local copy: what is read from a document doesn't change the track, whose own media type
    // decides in AddStoredItems which items fit.
    Guid mediaType = mTrack.GetMediaType();
    part.Value("MediaType", mediaType);
    part.Value("Index", mIndex);

    std::vector<TrackItemRef> items;
    items.reserve(mTrackItems.size());
    for (const TrackItemEntry& entry : mTrackItems) items.push_back(entry.mItem);
    // Writing takes the items from this vector and reading fills it. The index comes before, so
    // that it is known when the items are inserted.
    part.Objects("TrackItems", "TrackItem", items);
    if (part.IsReading()) AddStoredItems(std::move(items));
}

// Leaves the points as a trim does, without asking the content: it may not know its length before all is read.
static void FitOutPoint(ClipTrackItem& ioItem)
{
    const ClipRef clip(ioItem.GetClip());
    // The in point stays and the out point follows the new duration. With an in point of 100 and a
    // duration that scales to 40, it becomes 140.
    clip->SetNativeOutPoint(clip->GetNativeInPoint() + clip->ScaledTimeToNative(ioItem.GetDuration()));
}

void TrackItemTrack::AddStoredItems(std::vector<TrackItemRef> inItems)
{
    const auto getStart = [](const TrackItemRef& inItem) { return inItem->GetStart(); };
    if (!std::ranges::is_sorted(inItems, {}, getStart)) std::ranges::stable_sort(inItems, {}, getStart);

    TrackItem* previous = nullptr;
    for (const TrackItemRef& item : inItems) {
        const bool isOfThisKind = item->GetType() == mItemType && item->GetMediaType() == mTrack.GetMediaType();
        // An object listed twice is already on a track the second time. Of different items with
        // one start the first that fits is kept; sorting has made them neighbours, so a look at
        // the last one kept is enough.
        const bool isDouble = item->IsOnTrack() || (previous && previous->mStart == item->mStart);
        const bool canLieHere = isOfThisKind && !isDouble && item->IsWhole();
        QELCORE_ASSERT(canLieHere, "A track of the document has an item that is foreign, damaged or there twice.");
        if (!canLieHere) continue;

        const bool overlaps = previous && previous->mEnd > item->mStart;
        QELCORE_ASSERT(!overlaps, "Two items of a track of the document overlap.");
        if (overlaps) {
            // Items from 0 to 50 and 40 to 80 become 0 to 40 and 40 to 80. Some length always
            // remains, since equal starts were left out above. It has to happen before Insert,
            // which counts the misplaced items.
            previous->mEnd = item->mStart;
            if (mItemType == kTrackItemType_Clip) FitOutPoint(static_cast<ClipTrackItem&>(*previous));
        }
        Insert(item, mTrackItems.end());
        previous = item.Get();
    }
}

UInt32 TrackItemTrack::GetTrackItemCount() const
{
    const CriticalSectionLock lock(mTrack.mLock);
    return static_cast<UInt32>(mTrackItems.size());
}

TickTime TrackItemTrack::GetEnd() const
{
    const CriticalSectionLock lock(mTrack.mLock);
    // The end of the item that starts last. While items overlap during an edit, an earlier one may
    // reach further.
    return mTrackItems.empty() ? kTime_Zero : mTrackItems.rbegin()->mItem->GetEnd();
}

TrackItemEntries::iterator TrackItemTrack::FindFirstEndingAfter(const TickTime& inTime) const
{
    const auto next = mTrackItems.upper_bound(inTime);
    if (next == mTrackItems.begin()) return next;
    const auto previous = std::prev(next);
    // One step back is enough where items don't overlap. With items from 0 to 10 and 20 to 30,
    // time 5 gives the first, 10 the second and 30 the end of the list.
    return inTime < previous->mItem->GetEnd() ? previous : next;
}

TrackSpan TrackItemTrack::FindSpan(const TickTime& inTime) const
{
    const CriticalSectionLock lock(mTrack.mLock);
    const auto entry = FindFirstEndingAfter(inTime);
    const bool isBehindAll = entry == mTrackItems.end();
    if (!isBehindAll && entry->mStart <= inTime) return {entry->mStart, entry->mItem->GetEnd(), entry->mItem.Get()};
    // A gap runs from the end of the item before, or zero, to the next start, or kTrackTime_Max
    // behind the last item.
    const TickTime gapStart = entry == mTrackItems.begin() ? kTime_Zero : std::prev(entry)->mItem->GetEnd();
    return {gapStart, isBehindAll ? kTrackTime_Max : entry->mStart};
}

ITrackItemRef TrackItemTrack::MakeItem(const TrackSpan& inSpan) const
{
    if (inSpan.mItem) return inSpan.mItem;
    return EmptyTrackItem::Create(inSpan.mStart, inSpan.mEnd, mTrack.GetMediaType(), mIndex);
}

// A range without length finds what covers its start.
static TickTime GetSearchEnd(const TickTime& inStart, const TickTime& inEnd)
{
    return inEnd == inStart ? inEnd + kOneTick : inEnd;
}

static void CheckRange(const TickTime& inStart, const TickTime& inEnd)
{
    if (inStart < kTime_Zero || inEnd < inStart) throw exInvalidTimeRange();
}

template <class T>
std::vector<InterfaceRef<T>> TrackItemTrack::GetItems(const TickTime& inStart, const TickTime& inEnd) const
{
    const CriticalSectionLock lock(mTrack.mLock);
    std::vector<InterfaceRef<T>> items;
    const TickTime end = GetSearchEnd(inStart, inEnd);
    // From zero on down it begins with the first entry, so that several items starting at zero
    // during an edit are all found.
    auto entry = inStart <= kTime_Zero ? mTrackItems.begin() : FindFirstEndingAfter(inStart);
    for (; entry != mTrackItems.end() && entry->mStart < end; ++entry)
        items.emplace_back(static_cast<T*>(entry->mItem.Get()));
    return items;
}
// The template is defined here and not in the header, so each class it is used with needs a line
// like these.
template std::vector<TrackItemRef> TrackItemTrack::GetItems(const TickTime&, const TickTime&) const;
template ClipTrackItemList TrackItemTrack::GetItems(const TickTime&, const TickTime&) const;
template TransitionTrackItemList TrackItemTrack::GetItems(const TickTime&, const TickTime&) const;

bool TrackItemTrack::IsEmptyRange(const TickTime& inStart, const TickTime& inEnd) const
{
    CheckRange(inStart, inEnd);
    const CriticalSectionLock lock(mTrack.mLock);
    const auto entry = FindFirstEndingAfter(inStart);
    // With items from 0 to 10 and 20 to 30, the range 10 to 20 is empty, and so is 10 to 10, but
    // 20 to 20 is not.
    return entry == mTrackItems.end() || entry->mStart >= GetSearchEnd(inStart, inEnd);
}

ITrackItemRef TrackItemTrack::GetTrackItem(const TickTime& inTime) const
{
    if (inTime < kTime_Zero) throw exInvalidTime();
    const CriticalSectionLock lock(mTrack.mLock);
    // The span holds a bare pointer, so the lock has to last until MakeItem has made a reference
    // of it.
    return MakeItem(FindSpan(inTime));
}

void TrackItemTrack::GetTrackItems(const TickTime& inStart, const TickTime& inEnd, TrackItemList& outItems) const
{
    CheckRange(inStart, inEnd);
    outItems.clear();
    const CriticalSectionLock lock(mTrack.mLock);
    const TickTime end = GetSearchEnd(inStart, inEnd);
    auto entry = FindFirstEndingAfter(inStart);
    // Begins where the item or gap at inStart begins, so gaps are returned whole. With items from
    // 10 to 20 and 30 to 40, the range 25 to 28 gives one empty item from 20 to 30.
    TickTime reached = FindSpan(inStart).mStart;
    for (; entry != mTrackItems.end() && reached < end; ++entry) {
        if (reached < entry->mStart) outItems.push_back(MakeItem({reached, entry->mStart}));
        if (entry->mStart >= end) return;
        outItems.push_back(entry->mItem);
        reached = entry->mItem->GetEnd();
    }
    if (reached < end) outItems.push_back(MakeItem({reached, kTrackTime_Max}));
}

void TrackItemTrack::GetAllTrackItems(TrackItemList& outItems) const
{
    // Each item can have a gap before it, and one empty item can follow the last.
    outItems.reserve(2 * GetTrackItemCount() + 1);
    GetTrackItems(kTime_Zero, kTrackTime_Max + kOneTick, outItems); // the last, empty item also when it has no length
}

void TrackItemTrack::GetTrackItemsStartingInRange(const TickTime& inStart, const TickTime& inEnd,
                                                  TrackItemList& outItems) const
{
    CheckRange(inStart, inEnd);
    outItems.clear();
    const CriticalSectionLock lock(mTrack.mLock);
    // Leaves out the gaps between items, and an item that only reaches into the range from before.
    for (auto entry = mTrackItems.lower_bound(inStart); entry != mTrackItems.end() && entry->mStart < inEnd; ++entry)
        outItems.push_back(entry->mItem);
    const TickTime lastEnd = GetEnd();
    if (lastEnd < GetSearchEnd(inStart, inEnd)) outItems.push_back(MakeItem({lastEnd, kTrackTime_Max}));
}

ITrackItemRef TrackItemTrack::GetPreviousTrackItem(const ITrackItemRef& inItem) const
{
    const CriticalSectionLock lock(mTrack.mLock);
    const TickTime start = inItem->GetStart();
    // The tick before the start belongs to whatever ends there. Nothing lies before zero, so from
    // there it goes on to the empty item behind the last one.
    return GetTrackItem(start == kTime_Zero ? GetEnd() : start - kOneTick);
}

ITrackItemRef TrackItemTrack::GetNextTrackItem(const ITrackItemRef& inItem) const
{
    const CriticalSectionLock lock(mTrack.mLock);
    // The end already belongs to what follows. From the empty item behind the last one this gives
    // the same stretch again and never null, so a loop needs its own condition to stop.
    return GetTrackItem(inItem->GetEnd());
}

}
