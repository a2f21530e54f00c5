#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/FeedbackTrackItem.h>
#include <Sequence/TrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class FeedbackTrackItem;
using FeedbackTrackItemRef = InterfaceRef<FeedbackTrackItem>;
}
namespace CV {
using FeedbackItemLess = TrackItemLess;

class FeedbackGroup
    : public TrackItemGroup { // the answer of a query: feedback items, each where the edit would put what it stands for
    ULVO_DERIVED_OBJECT(FeedbackGroup, TrackItemGroup, ITrackItemGroup, FeedbackGroup)
public:
    static constexpr Guid kInterfaceID{"63E86553-2C55-4825-A6B8-A0509E18B5EA"};
    static InterfaceRef<FeedbackGroup> Create();
    void AddItem(const ITrackItemRef& inItem) override; // contract: a feedback item, and none in the same place

    // How a query answers
    FeedbackTrackItemRef Show(const ITrackItemRef& inSource, const TickTime& inStart,
                              const TickTime& inEnd); // what stands for it, not before zero
    void ShowTransition(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                        const TickTime& inEarliestStart, const TickTime& inLatestEnd);
    TickTime
    Answer(const TickTime& inOffset,
           ITrackItemGroupRef& outFeedbackGroup); // hands itself out, in order. Empty: nothing to edit, so zero
protected:
    TrackItemType GetFilterType(const TrackItem& inItem) const override
    {
        return static_cast<const FeedbackTrackItem&>(inItem).GetFeedbackType();
    }
};
using FeedbackGroupRef = InterfaceRef<FeedbackGroup>;
}
