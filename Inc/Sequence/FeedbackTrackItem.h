/*
 * Stands in for a clip or a transition and keeps its own in point, out point and alignment, which
 * can change without touching the source item. Create or Init takes it from that source;
 * afterwards the setters adjust it and the getters report where it has got to.
 */
#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/TrackItem.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>

namespace CV {
class FeedbackTrackItem : public IFeedbackTrackItem,
                          public TrackItem { // on no track and in no document. The setters are plain
    ULVO_OBJECT(FeedbackTrackItem, IFeedbackTrackItem, FeedbackTrackItem, TrackItem)
public:
    static constexpr Guid kInterfaceID{"7968D8DD-2BBE-4469-9D13-76EBB30AF90E"};
    FeedbackTrackItem() : TrackItem(kTrackItemType_Feedback, kMediaType_Any) {}
    static InterfaceRef<FeedbackTrackItem>
    Create(const ITrackItemRef& inSourceItem); // a clip or a transition, where it is now
    void Init(const ITrackItemRef& inSourceItem);
    void CopyInit(const FeedbackTrackItem& inSource);
    ITrackItemRef CreateCopy(TrackItemCopyMode) const override { return MakeCopy(*this); }
    void SetFeedbackType(TrackItemType inFeedbackType); // contract: a clip or a transition
    // In and out point are stored without being compared with each other, so they can be set in
    // either order.
    void SetClipInPoint(const TickTime& inInPoint) { mClipInPoint = inInPoint; }
    void SetClipOutPoint(const TickTime& inOutPoint) { mClipOutPoint = inOutPoint; }
    TickTime GetTransitionAlignment() const { return mTransitionAlignment; }
    void SetTransitionAlignment(const TickTime& inAlignment); // contract: at least zero
private:
    // What the item stands for, as opposed to its own item type, which is kTrackItemType_Feedback
    // in both cases.
    TrackItemType mFeedbackType = kTrackItemType_Clip;
    TickTime mClipInPoint, mClipOutPoint, mTransitionAlignment;
    ITrackItemRef mSourceItem;

public:
    TrackItemType GetFeedbackType() const override;
    TickTime GetClipInPoint() const override;
    TickTime GetClipOutPoint() const override;
    ITrackItemRef GetSourceItem() const override;
};
using FeedbackTrackItemRef = InterfaceRef<FeedbackTrackItem>;
}
