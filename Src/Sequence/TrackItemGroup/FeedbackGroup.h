#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Track/FeedbackTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>

namespace CV {

using FeedbackItemLess = TrackItemLess;

/// The answer of an editing query: feedback items, each where the edit would put the clip or transition that it stands
/// for. A query calls Show for each, in any order, and then Answer, which sorts them once.
class FeedbackGroup : public TrackItemGroup {
    ULVO_DERIVED_OBJECT(FeedbackGroup, TrackItemGroup, ITrackItemGroup, FeedbackGroup)
public:
    static constexpr Guid kInterfaceID{"63E86553-2C55-4825-A6B8-A0509E18B5EA"};

    static InterfaceRef<FeedbackGroup> Create();

    /// The item must be a feedback item, and no other may be in the same place.
    void AddItem(const ITrackItemRef& inItem) override;
    void AddItems(const TrackItemList& inItems) override;
    void RemoveItem(const ITrackItemRef& inItem) override;

    /// Appends a new item that stands for inSource. Times before zero become zero. The caller may change it further.
    FeedbackTrackItemRef Show(const ITrackItemRef& inSource, const TickTime& inStart, const TickTime& inEnd);
    /// Shows the transition moved by inOffset, and cut back to the two limits.
    void ShowTransition(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                        const TickTime& inEarliestStart, const TickTime& inLatestEnd);
    /// Hands the group out, in order. Returns inOffset, or zero when there is nothing to edit.
    TickTime Answer(const TickTime& inOffset, ITrackItemGroupRef& outFeedbackGroup);

private:
    TrackItemType GetFilterType(const TrackItem& inItem) const override;
};
using FeedbackGroupRef = InterfaceRef<FeedbackGroup>;

}
