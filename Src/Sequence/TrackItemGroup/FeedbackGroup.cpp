/*
 * Collects the feedback items that an editing query hands back. Show and ShowTransition append
 * items without regard to order, and Answer sorts them once and gives out the group, so it has to
 * come last.
 */
#include <Sequence/TrackItemGroup/FeedbackGroup.h>
#include <algorithm>
#include <qelcore/Debug.h>

namespace CV {

static void RequireFeedbackItem(const ITrackItemRef& inItem)
{
    QELCORE_REQUIRE(inItem != NULL);
    QELCORE_REQUIRE(inItem->GetType() == kTrackItemType_Feedback);
}

FeedbackGroupRef FeedbackGroup::Create() { return MakeObject<FeedbackGroup>(); }

void FeedbackGroup::AddItem(const ITrackItemRef& inItem)
{
    RequireFeedbackItem(inItem);
    QELCORE_CONTRACT(FindItem(inItem) == NULL, "FindItemIterator(ITrackItemRef(inItem)) == mTrackItems.end()",
                     qelcore::config::kInputContractViolation);
    TrackItemGroup::AddItem(inItem);
}

void FeedbackGroup::AddItems(const TrackItemList& inItems)
{
    for (const ITrackItemRef& item : inItems) RequireFeedbackItem(item);
    TrackItemGroup::AddItems(inItems);
}

void FeedbackGroup::RemoveItem(const ITrackItemRef& inItem)
{
    QELCORE_REQUIRE(inItem != NULL);
    const auto place = Locate(*TrackItemRef(inItem).operator->());
    // The negated text is always false, so the check fails here and shows the text. Erase needs a
    // place that exists.
    if (place == GetTrackItems().end()) QELCORE_REQUIRE(!"Trying to remove a non-existing item from a feedback group");
    Erase(place);
}

FeedbackTrackItemRef FeedbackGroup::Show(const ITrackItemRef& inSource, const TickTime& inStart, const TickTime& inEnd)
{
    FeedbackTrackItemRef item = FeedbackTrackItem::Create(inSource);
    // Each end is limited by itself: -5 to 10 becomes 0 to 10, and a span wholly before zero
    // becomes empty at zero.
    item->SetSpan(std::max(inStart, kTime_Zero), std::max(inEnd, kTime_Zero));
    Append(item);
    return item;
}

void FeedbackGroup::ShowTransition(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                                   const TickTime& inEarliestStart, const TickTime& inLatestEnd)
{
    const ITrackItemRef transition(inTransition);
    // A transition from 10 to 20, moved by 5 with limits 0 and 22, is shown from 15 to 22.
    const TickTime start = std::max(transition->GetStart() + inOffset, inEarliestStart);
    const TickTime end = std::min(transition->GetEnd() + inOffset, inLatestEnd);
    Show(transition, start, end);
}

TickTime FeedbackGroup::Answer(const TickTime& inOffset, ITrackItemGroupRef& outFeedbackGroup)
{
    SortItems();
    outFeedbackGroup = this;
    return GetItemCount() == 0 ? kTime_Zero : inOffset;
}

TrackItemType FeedbackGroup::GetFilterType(const TrackItem& inItem) const
{
    // The cast relies on AddItem and AddItems refusing other types, and on Show creating feedback
    // items itself.
    return static_cast<const FeedbackTrackItem&>(inItem).GetFeedbackType();
}

}
