/*
 * Keeps the clips and the transitions of a track in two lists and answers queries from the list of
 * the requested type. AddItem, RemoveItem and MoveItems change the lists, call OnItemsChanged and
 * then announce the times affected, old and new places together. Messages from the items arrive in
 * OnChildMessage and are passed on as time ranges of the track. Clips and transitions also refer
 * to each other, so copying and loading have to restore those ties once both lists are filled.
 */
#include <Clip/IClipPrivate.h>
#include <Core/Action.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <algorithm>
#include <map>
#include <ranges>

namespace CV {

ClipTrack::ClipTrack(const Guid& inMediaType, const char* inBaseStationName) : Track(inMediaType, inBaseStationName) {}

void ClipTrack::CopyInit(const ClipTrack& inSource, bool inKeepIDs)
{
    Track::CopyInit(inSource);
    const TrackItemCopyMode mode = inKeepIDs ? kTrackItemCopy_KeepingIDs : kTrackItemCopy_Plain;
    mClipItems.CopyInit(inSource.mClipItems, mode);
    mTransitionItems.CopyInit(inSource.mTransitionItems, mode);

    // The copies are in the same order. A clip still names the transitions of the source.
    const TransitionTrackItemList transitions = inSource.GetTransitionItems(), copies = GetTransitionItems();
    std::map<ITransitionTrackItemRef, ITransitionTrackItemRef> copyOf;
    for (std::size_t index = 0; index < copies.size(); ++index) copyOf.emplace(transitions[index], copies[index]);
    for (const ClipTrackItemRef& item : GetClipItems()) {
        // A clip without a transition looks up a null key, which is not among the copies. The map
        // then yields an empty reference, so the clip ends up with none.
        item->SetHeadTransition(copyOf[item->GetHeadTransition()]);
        item->SetTailTransition(copyOf[item->GetTailTransition()]);
        IClipPrivateRef(item->GetClip())->SetInUse(mInUse);
    }
}

const TrackItemTrack& ClipTrack::GetList(TrackItemType inItemType) const
{
    QELCORE_REQUIRE(inItemType == kTrackItemType_Clip || inItemType == kTrackItemType_Transition);
    return inItemType == kTrackItemType_Clip ? mClipItems : mTransitionItems;
}

// The reported type alone is not enough. GetListFor chooses the list by it, but the lists work
// with the library's own classes, and SetInUse casts to ClipTrackItem, so the object behind the
// interface is checked too.
void RequireClipOrTransition(const ITrackItemRef& inItem)
{
    QELCORE_REQUIRE(inItem != NULL);
    QELCORE_REQUIRE(inItem->GetType() == kTrackItemType_Clip || inItem->GetType() == kTrackItemType_Transition);
    QELCORE_REQUIRE(ClipTrackItemRef(inItem) != NULL || TransitionTrackItemRef(inItem) != NULL);
}

TrackItemTrack& ClipTrack::GetListFor(const ITrackItemRef& inItem)
{
    RequireClipOrTransition(inItem);
    return inItem->GetType() == kTrackItemType_Clip ? mClipItems : mTransitionItems;
}

// An item that is already on a track, this one or another, is left there without a message. It has
// to be removed before it can be added elsewhere.
void ClipTrack::AddItem(const ITrackItemRef& inItem)
{
    TrackItemTrack& list = GetListFor(inItem);
    QELCORE_REQUIRE(inItem->GetMediaType() == GetMediaType(), "The item is of another media type than the track.");
    const TrackItemRef item(inItem);
    if (item->IsOnTrack()) return;
    list.AddItem(item);
    // Comes before the message, so that whoever receives it finds the track up to date.
    OnItemsChanged();
    AnnounceChange({inItem->GetStart(), inItem->GetEnd()});
}

void ClipTrack::RemoveItem(const ITrackItemRef& inItem)
{
    TrackItemTrack& list = GetListFor(inItem);
    const TrackItemRef item(inItem);
    // An item that is not on this track is passed over without a message.
    if (!list.Contains(*item.Get())) return;
    list.RemoveItem(item);
    OnItemsChanged();

    // If the edit has moved the item before, its own message about that will not reach the track any more.
    ChangedTimes range = list.TakeLeftRange();
    // If the item was moved from 10 to 20 over to 30 to 40 and is now removed, the announced range
    // is 10 to 40, so the first place is covered as well.
    range.Add(item->GetStart(), item->GetEnd());
    AnnounceChange(range);
}

// A message from each item would cost far more than moving it. Benchmarks/TrackBenchmark.cpp measures a ripple.
void ClipTrack::MoveItems(const std::vector<TrackItemRef>& inItems, const TickTime& inOffset)
{
    // The caller may pass items of other tracks. They count neither for the range nor for the
    // messages.
    const auto isHere = [this](const TrackItemRef& inItem) {
        return mClipItems.Contains(*inItem.Get()) || mTransitionItems.Contains(*inItem.Get());
    };
    ChangedTimes range;
    TickTime earliestStart = kTime_Max;
    for (const TrackItemRef& item : inItems | std::views::filter(isHere)) {
        // In an edit that will be refused, an item may end before it starts.
        const auto [first, last] = std::minmax({item->GetStart(), item->GetEnd()});
        range.Add(first, last);
        earliestStart = std::min(earliestStart, item->GetStart());
    }
    // Still at its starting value, so none of the items is on this track.
    if (earliestStart == kTime_Max) return;
    // It is less than asked only after a change without a record.
    const TickTime offset = std::max(std::min(inOffset, kTrackTime_Max - range.mEnd), -earliestStart);

    // The offset is now limited so that nothing starts before zero or ends past the last track
    // time. With the earliest start at 5, an offset of -8 becomes -5. One offset serves all items,
    // which keeps the distances between them.
    mClipItems.Move(inItems, offset);
    mTransitionItems.Move(inItems, offset);
    for (const TrackItemRef& item : inItems | std::views::filter(isHere))
        if (item->HasStation()) item->NotifyChanged();
    TrackItem::NotePlaceChange();
    OnItemsChanged();

    // The range still holds the old places. Items at 10 to 20 moved by 30 add 40 to 50, so 10 to
    // 50 is announced, or more if ExpandChangedRange widens the new part.
    TickTime start = std::max(range.mStart + offset, kTime_Zero), end = range.mEnd + offset;
    ExpandChangedRange(start, end);
    range.Add(start, end);
    AnnounceChange(range);
}

// Changes the clips only, not the transitions, and sends no message itself.
void ClipTrack::AlignItemsToFrameRate(const FrameRate& inFrameRate)
{
    for (const TrackItemEntry& entry : GetClipEntries()) { // aligning keeps them in their order
        TrackItem& item = *entry.mItem.Get();
        const TickTime start = item.GetStart().AlignToFrame(inFrameRate);
        // Both ends of a short clip can fall on the same frame. It then gets a length of one
        // frame: with both on frame 12 it runs from 12 to 13.
        item.SetSpan(start, std::max(item.GetEnd().AlignToFrame(inFrameRate), start + TickTime(1, inFrameRate)));
    }
    OnItemsChanged();
}

// Must not throw, as an exception leaving a noexcept function ends the program. It therefore walks
// the entries in place and builds no list.
void ClipTrack::SetInGroup(bool inIsInGroup) noexcept
{
    mIsInGroup = inIsInGroup;
    for (const TrackItemTrack* const list : {&mClipItems, &mTransitionItems})
        for (const TrackItemEntry& entry : list->GetEntries())
            entry.mItem->GetMemberships().AttachmentChanged(inIsInGroup);
}

void ClipTrack::SetIndex(SInt32 inIndex)
{
    Track::SetIndex(inIndex);
    mClipItems.SetIndex(inIndex);
    mTransitionItems.SetIndex(inIndex);
}

void ClipTrack::SetInUse(bool inInUse)
{
    mInUse = inInUse;
    for (const TrackItemEntry& entry : GetClipEntries()) // makes no list, since a step must not fail half-way
        IClipPrivateRef(static_cast<ClipTrackItem*>(entry.mItem.Get())->GetClip())->SetInUse(inInUse);
}

IActionRef ClipTrack::CreateSetInUseAction(bool inInUse)
{
    return CreateAction(SetValueAction<&ClipTrack::GetInUse, &ClipTrack::SetInUse>(this, inInUse));
}

ClipTrackItemList ClipTrack::GetClipItems(const TickTime& inStart, const TickTime& inEnd) const
{
    return mClipItems.GetItems<ClipTrackItem>(inStart, inEnd);
}

TransitionTrackItemList ClipTrack::GetTransitionItems(const TickTime& inStart, const TickTime& inEnd) const
{
    return mTransitionItems.GetItems<TransitionTrackItem>(inStart, inEnd);
}

TrackSpan ClipTrack::FindSpan(TrackItemType inItemType, const TickTime& inTime) const
{
    return GetList(inItemType).FindSpan(inTime);
}

bool ClipTrack::IsEmptyRange(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd) const
{
    return GetList(inItemType).IsEmptyRange(inStart, inEnd);
}

void ClipTrack::AddTrackItemsToGroup(const TrackItemGroupRef& ioGroup) const
{
    TrackItemList items;
    for (const TrackItemTrack* const list : {&mClipItems, &mTransitionItems})
        for (const TrackItemRef& item : list->GetItems<TrackItem>(kTime_Zero, kTime_Max)) items.push_back(item);
    ioGroup->AddItems(items);
}

// Transitions count as well, in case one reaches past the last clip.
TickTime ClipTrack::GetEnd() const { return std::max(mClipItems.GetEnd(), mTransitionItems.GetEnd()); }

void ClipTrack::GetTrackItems(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd,
                              TrackItemList& outItems) const
{
    GetList(inItemType).GetTrackItems(inStart, inEnd, outItems);
}

void ClipTrack::GetTrackItems(TrackItemType inItemType, TrackItemList& outItems) const
{
    GetList(inItemType).GetAllTrackItems(outItems);
}

UInt32 ClipTrack::GetTrackItemCount(TrackItemType inItemType) const { return GetList(inItemType).GetTrackItemCount(); }

// The list can also return items of type kTrackItemType_Empty, which stand for gaps. They are
// taken out here, so only real items are left.
TrackItemList IClipTrack::GetItems(TrackItemType inItemType) const
{
    TrackItemList items;
    GetTrackItems(inItemType, items);
    std::erase_if(items, [](const ITrackItemRef& inItem) { return inItem->GetType() == kTrackItemType_Empty; });
    return items;
}

void ClipTrack::GetTrackItemsStartingInRange(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd,
                                             TrackItemList& outItems) const
{
    GetList(inItemType).GetTrackItemsStartingInRange(inStart, inEnd, outItems);
}

ITrackItemRef ClipTrack::GetTrackItem(TrackItemType inItemType, const TickTime& inTime) const
{
    return GetList(inItemType).GetTrackItem(inTime);
}

ITrackItemRef ClipTrack::GetPreviousTrackItem(TrackItemType inItemType, const ITrackItemRef& inTrackItem) const
{
    const TrackItemTrack& list = GetList(inItemType);
    // An empty item is accepted for either list, since a gap has the same type in both. A real
    // item must be of the requested type.
    QELCORE_REQUIRE(inTrackItem->GetType() == kTrackItemType_Empty || inTrackItem->GetType() == inItemType);
    return list.GetPreviousTrackItem(inTrackItem);
}

ITrackItemRef ClipTrack::GetNextTrackItem(TrackItemType inItemType, const ITrackItemRef& inTrackItem) const
{
    const TrackItemTrack& list = GetList(inItemType);
    QELCORE_REQUIRE(inTrackItem->GetType() == kTrackItemType_Empty || inTrackItem->GetType() == inItemType);
    const Ulvo::CriticalSectionLock lock(mLock);
    // An item that ends at the last track time has nothing after it, so asking for its successor
    // is an error of the caller.
    QELCORE_REQUIRE(inTrackItem->GetEnd() != kTrackTime_Max);
    return list.GetNextTrackItem(inTrackItem);
}

void ClipTrack::AnnounceChange(const ChangedTimes& inRange)
{
    OnRangeChanged(inRange.mStart, inRange.mEnd);
    NotifyChanged(inRange.mStart, inRange.mEnd);
}

// Joins the times recorded as left with the item's present place. After a move from 10 to 20 over
// to 15 to 25, at least 10 to 25 is announced; the present place alone would miss the stretch from
// 10 to 15.
void ClipTrack::OnItemChanged(const ITrackItemRef& inItem)
{
    ChangedTimes range = (inItem->GetType() == kTrackItemType_Clip ? mClipItems : mTransitionItems).TakeLeftRange();
    TickTime start = inItem->GetStart(), end = inItem->GetEnd();
    ExpandChangedRange(start, end);
    range.Add(start, end);
    AnnounceChange(range);
}

// One span from the earliest start to the latest end, gaps included. An empty list gives an empty
// range, for which the callers send nothing.
static ChangedTimes GetRangeOf(const TrackItemList& inItems)
{
    ChangedTimes range;
    for (const ITrackItemRef& item : inItems) range.Add(item->GetStart(), item->GetEnd());
    return range;
}

// Changes of items and of their mute state go out as changes of the track's content. Info and lock
// changes lead only to a TrackInfoChangedMessage, without the call to OnRangeChanged. Other
// messages are ignored.
void ClipTrack::OnChildMessage(const Message& inMessage)
{
    if (const auto* const changed = MessageCast<TrackItemChangedMessage>(inMessage)) {
        OnItemChanged(changed->mParam1);
    } else if (const auto* const info = MessageCast<TrackItemInfoChangedMessage>(inMessage)) {
        ChangedTimes range{info->mParam1->GetStart(), info->mParam1->GetEnd()};
        ExpandChangedRange(range.mStart, range.mEnd);
        Notify(TrackInfoChangedMessage(this, range.mStart, range.mEnd));
    } else if (const auto* const muted = MessageCast<TrackItemsMuteChangedMessage>(inMessage)) {
        if (const ChangedTimes range = GetRangeOf(muted->mParam1); !range.IsEmpty()) AnnounceChange(range);
    } else if (const auto* const locked = MessageCast<TrackItemsLockChangedMessage>(inMessage)) {
        const ChangedTimes range = GetRangeOf(locked->mParam1);
        if (!range.IsEmpty()) Notify(TrackInfoChangedMessage(this, range.mStart, range.mEnd));
    }
}

void ClipTrack::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 2;
    StoredPart part = ioPart.Section("ClipTrack", kVersion);
    Track::Serialize(part);
    mClipItems.Serialize(part);
    mTransitionItems.Serialize(part);
    // Has to wait until both lists are read, since it deals with clips and transitions together.
    if (part.IsReading()) RepairTransitions();
}

void ClipTrack::VisitParts(const PartVisitor& inVisit)
{
    for (const ClipTrackItemRef& item : GetClipItems()) inVisit(item);
    for (const TransitionTrackItemRef& item : GetTransitionItems()) inVisit(item);
}

void ClipTrack::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    // A loaded track counts as in use, and its clips are told so before the common pass runs.
    SetInUse(true);
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
}

}
