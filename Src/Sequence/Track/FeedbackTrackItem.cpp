#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/FeedbackTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Utils/MakeCopy.h>

namespace CV {

FeedbackTrackItemRef FeedbackTrackItem::Create(const ITrackItemRef& inSourceItem)
{
    const auto item = MakeObject<FeedbackTrackItem>();
    item->Init(inSourceItem);
    return item;
}

void FeedbackTrackItem::Init(const ITrackItemRef& inSourceItem)
{
    QELCORE_REQUIRE(inSourceItem != NULL);
    QELCORE_REQUIRE(inSourceItem->GetType() == kTrackItemType_Clip ||
                    inSourceItem->GetType() == kTrackItemType_Transition);
    TrackItem::Init(inSourceItem->GetStart(), inSourceItem->GetEnd(), inSourceItem->GetMediaType(),
                    inSourceItem->GetTrackIndex());
    mSourceItem = inSourceItem;
    mFeedbackType = inSourceItem->GetType();
    if (mFeedbackType == kTrackItemType_Clip) {
        const IClipRef clip = ClipTrackItemRef(inSourceItem)->GetClip();
        mClipInPoint = clip->GetInPoint();
        mClipOutPoint = clip->GetOutPoint();
    } else {
        // The check at the top lets only clips and transitions through, so what is no clip can be
        // converted here without another test.
        SetTransitionAlignment(TransitionTrackItemRef(inSourceItem)->GetAlignmentInternal());
    }
}

void FeedbackTrackItem::CopyInit(const FeedbackTrackItem& inSource)
{
    TrackItem::CopyInit(inSource);
    mFeedbackType = inSource.mFeedbackType;
    mClipInPoint = inSource.mClipInPoint;
    mClipOutPoint = inSource.mClipOutPoint;
}

ITrackItemRef FeedbackTrackItem::CreateCopy(TrackItemCopyMode inMode) const { return MakeCopy(*this); }

void FeedbackTrackItem::SetFeedbackType(TrackItemType inFeedbackType)
{
    QELCORE_REQUIRE(inFeedbackType == kTrackItemType_Clip || inFeedbackType == kTrackItemType_Transition);
    mFeedbackType = inFeedbackType;
}

void FeedbackTrackItem::SetTransitionAlignment(const TickTime& inAlignment)
{
    // Zero is allowed and puts the cut at the very start of the transition.
    QELCORE_REQUIRE(inAlignment >= qelmediatypes::kTime_Zero);
    mTransitionAlignment = inAlignment;
}

}
