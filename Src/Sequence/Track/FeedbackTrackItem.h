#pragma once
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/Track/TrackItem.h>

namespace CV {

/// Stands for a clip or a transition in the answer of an editing query, which moves it to where the edit would put
/// that item. It is never on a track nor in a document, and its setters send nothing.
class FeedbackTrackItem : public IFeedbackTrackItem, public TrackItem {
    ULVO_OBJECT(FeedbackTrackItem, IFeedbackTrackItem, FeedbackTrackItem, TrackItem)
public:
    static constexpr Guid kInterfaceID{"7968D8DD-2BBE-4469-9D13-76EBB30AF90E"};

    FeedbackTrackItem() : TrackItem(kTrackItemType_Feedback, kMediaType_Any) {}
    /// Starts in the place of the source, which has to be a clip or a transition.
    static InterfaceRef<FeedbackTrackItem> Create(const ITrackItemRef& inSourceItem);
    void Init(const ITrackItemRef& inSourceItem);
    /// Takes over the place and the clip's points, but not the source item.
    void CopyInit(const FeedbackTrackItem& inSource);

    /// kTrackItemType_Clip or kTrackItemType_Transition.
    void SetFeedbackType(TrackItemType inFeedbackType);
    void SetClipInPoint(const TickTime& inInPoint) { mClipInPoint = inInPoint; }
    void SetClipOutPoint(const TickTime& inOutPoint) { mClipOutPoint = inOutPoint; }
    /// The time from the start of the transition to its cut, which is never below zero.
    TickTime GetTransitionAlignment() const { return mTransitionAlignment; }
    void SetTransitionAlignment(const TickTime& inAlignment);

    ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const override;
    TrackItemType GetFeedbackType() const override { return mFeedbackType; }
    TickTime GetClipInPoint() const override { return mClipInPoint; }
    TickTime GetClipOutPoint() const override { return mClipOutPoint; }
    ITrackItemRef GetSourceItem() const override { return mSourceItem; }

private:
    TrackItemType mFeedbackType = kTrackItemType_Clip;
    TickTime mClipInPoint, mClipOutPoint, mTransitionAlignment;
    ITrackItemRef mSourceItem;
};
using FeedbackTrackItemRef = InterfaceRef<FeedbackTrackItem>;

}
