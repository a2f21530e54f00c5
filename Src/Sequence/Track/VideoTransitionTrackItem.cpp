/*
 * Keeps the settings of a video transition in one block of data, hands its effect a sequence, and
 * stores both with the document. Edits go through actions, whose steps call the internal setters,
 * and most of these write mData and then notify. The start and end percent have setters and
 * actions of their own because each limits the other. The sequence is held weakly and stored as a
 * number: Serialize reads only that number, and CompleteLoad has to run afterwards to find the
 * sequence.
 */
#include <CV/Sequence/ISequence.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/CreatableClass.h>
#include <Sequence/Track/VideoTransitionTrackItem.h>
#include <Utils/MakeCopy.h>
#include <limits>
#include <utility>

namespace CV {

CV_CREATABLE_CLASS(VideoTransitionTrackItem)

void VideoTransitionTrackItem::CopyInit(const VideoTransitionTrackItem& inSource)
{
    TransitionTrackItem::CopyInit(inSource);
    mData = inSource.mData;
    mSequence = inSource.mSequence;
}

ITrackItemRef VideoTransitionTrackItem::CreateCopy(TrackItemCopyMode inMode) const { return MakeCopy(*this); }

void VideoTransitionTrackItem::SetTransition(const ITransitionRef& inTransition)
{
    ChangeModel(GetDataLock(), [&] {
        TransitionTrackItem::SetTransition(inTransition);
        if (const IVideoTransitionRef effect(inTransition); effect) {
            // The direction is copied into mData because Serialize writes it from there.
            mData.mDirection = effect->GetDirection();
            // The effect gets the sequence that the item already has. If the item has none, the
            // effect is left as it is.
            if (const ISequenceRef sequence = GetTransitionSequence()) effect->SetTransitionSequence(sequence);
        }
        NotifyChanged();
    });
}

// Defines the setter that runs as the step of an edit, and the action that is given the getter and
// the setter. Nothing is checked here, so it suits only settings that take any value.
#define CV_DEFINE(Type, Name)                                                                                          \
    void VideoTransitionTrackItem::Set##Name##Internal(const Type& in##Name)                                           \
    {                                                                                                                  \
        mData.m##Name = in##Name;                                                                                      \
        NotifyChanged();                                                                                               \
    }                                                                                                                  \
    IActionRef VideoTransitionTrackItem::CreateSet##Name##Action(Type in##Name)                                        \
    {                                                                                                                  \
        using Set##Name##Action =                                                                                      \
            SetValueAction<&VideoTransitionTrackItem::Get##Name, &VideoTransitionTrackItem::Set##Name##Internal>;      \
        return CreateAction(Set##Name##Action(this, std::move(in##Name)), kNeedsNoDataLock);                           \
    }
CV_VIDEO_TRANSITION_VALUES(CV_DEFINE)
#undef CV_DEFINE

static void RequireStartPercent(float inStartPercent, float inEndPercent)
{
    // A NaN is refused as well, since each comparison with it is false.
    QELCORE_REQUIRE(inStartPercent >= 0);
    QELCORE_REQUIRE(inStartPercent <= 1.0);
    QELCORE_REQUIRE(inStartPercent <= inEndPercent);
}

// Tests the same relation as RequireStartPercent from the side of the end. The two may be equal.
static void RequireEndPercent(float inEndPercent, float inStartPercent)
{
    QELCORE_REQUIRE(inEndPercent >= 0);
    QELCORE_REQUIRE(inEndPercent <= 1.0);
    QELCORE_REQUIRE(inEndPercent >= inStartPercent);
}

void VideoTransitionTrackItem::SetStartPercentInternal(const float& inStartPercent)
{
    // Compares with the end percent as it is now. Moving both therefore has to be done in an order
    // that never puts the start above the end, which the actions below see to.
    RequireStartPercent(inStartPercent, mData.mEndPercent);
    mData.mStartPercent = inStartPercent;
    NotifyChanged();
}

void VideoTransitionTrackItem::SetEndPercentInternal(const float& inEndPercent)
{
    RequireEndPercent(inEndPercent, mData.mStartPercent);
    mData.mEndPercent = inEndPercent;
    NotifyChanged();
}

// Undo goes round the setters: a document may have brought percents that they would refuse.
struct VideoTransitionTrackItem::SetPercent {
    VideoTransitionTrackItemRef mItem;
    void (VideoTransitionTrackItem::*mSet)(const float&);
    float mPercent;
    // Initializers run in the order of declaration, so mItem must stay above these. Both percents
    // are recorded when the step is made, whichever one it sets.
    float mOldStartPercent = mItem->GetStartPercent();
    float mOldEndPercent = mItem->GetEndPercent();

    void Do() { (mItem.Get()->*mSet)(mPercent); }
    void Undo()
    {
        mItem->mData.mStartPercent = mOldStartPercent;
        mItem->mData.mEndPercent = mOldEndPercent;
        mItem->NotifyChanged();
    }
};

struct VideoTransitionTrackItem::SetStartPercentAction {
    VideoTransitionTrackItemRef mItem;
    float mStartPercent;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // The end makes way first. With 0.2 to 0.4 and a new start of 0.7, the end goes to 0.7 and
        // then the start follows. In the other order 0.7 would be refused against 0.4.
        if (mItem->GetEndPercent() < mStartPercent)
            AddStep(inTransaction, SetPercent{mItem, &VideoTransitionTrackItem::SetEndPercentInternal, mStartPercent});
        AddStep(inTransaction, SetPercent{mItem, &VideoTransitionTrackItem::SetStartPercentInternal, mStartPercent});
    }
};

struct VideoTransitionTrackItem::SetEndPercentAction {
    VideoTransitionTrackItemRef mItem;
    float mEndPercent;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // The mirror case: with 0.6 to 0.8 and a new end of 0.3, the start goes down to 0.3 before
        // the end does.
        if (mItem->GetStartPercent() > mEndPercent)
            AddStep(inTransaction, SetPercent{mItem, &VideoTransitionTrackItem::SetStartPercentInternal, mEndPercent});
        AddStep(inTransaction, SetPercent{mItem, &VideoTransitionTrackItem::SetEndPercentInternal, mEndPercent});
    }
};

IActionRef VideoTransitionTrackItem::CreateSetStartPercentAction(float inStartPercent)
{
    // The value isn't checked here. One out of range is refused only when its step is done.
    return CreateAction(SetStartPercentAction{this, inStartPercent}, kNeedsNoDataLock);
}

IActionRef VideoTransitionTrackItem::CreateSetEndPercentAction(float inEndPercent)
{
    return CreateAction(SetEndPercentAction{this, inEndPercent}, kNeedsNoDataLock);
}

// Empty when no sequence was set, and also once the sequence is gone, as the item doesn't keep it
// alive.
ISequenceRef VideoTransitionTrackItem::GetTransitionSequence() const { return ISequenceRef(mSequence.Get()); }

void VideoTransitionTrackItem::SetTransitionSequenceInternal(const ISequenceRef& inSequence)
{
    if (const IVideoTransitionRef effect(GetTransition()); effect) effect->SetTransitionSequence(inSequence);
    mSequence = Ulvo::WeakReference(inSequence);
    // Forgets the number that was read. Otherwise Serialize would fall back on it after the
    // sequence had been set to none, and write the old one again.
    mSequenceID = 0;
}

IActionRef VideoTransitionTrackItem::CreateSetTransitionSequenceAction(const ISequenceRef& inSequence)
{
    using SetTransitionSequenceAction = SetValueAction<&VideoTransitionTrackItem::GetTransitionSequence,
                                                       &VideoTransitionTrackItem::SetTransitionSequenceInternal>;
    return CreateAction(SetTransitionSequenceAction(this, inSequence), kNeedsNoDataLock);
}

void VideoTransitionTrackItem::SetOfflineVideoTransitionData(const TrackItemFactory::OfflineVideoTransitionData& inData)
{
    // Checks the new percents against each other, not against those in mData, so both can change
    // at once in any direction.
    RequireStartPercent(inData.mStartPercent, inData.mEndPercent);
    RequireEndPercent(inData.mEndPercent, inData.mStartPercent);
    TrackItemFactory::OfflineVideoTransitionData data = inData;
    // Filled in on the copy before mData is overwritten, while the old private data is still
    // there.
    if (data.mPrivateData.IsEmpty()) data.mPrivateData = mData.mPrivateData;
    mData = std::move(data);
    NotifyChanged();
}

static void SerializeDirection(StoredPart& ioPart, TransitionDirection& ioDirection)
{
    UInt8 bits = 0;
    // Packs the codes into one byte, a bit for each: 1 and 4 are written as 5, and reading 5 gives
    // 1 and 4 again. The order of the list and repeated codes are lost, and a code must be a
    // single bit to come back as it was.
    for (const UInt8 code : ioDirection) bits |= code;
    ioPart.Value("Direction", bits);
    // When writing, the list is left alone and keeps its own order.
    if (ioPart.IsWriting()) return;
    ioDirection.clear();
    for (int bit = 0; bit < std::numeric_limits<UInt8>::digits; ++bit)
        if (const auto code = static_cast<UInt8>(1 << bit); bits & code) ioDirection.push_back(code);
}

void VideoTransitionTrackItem::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kOldestVersion = 4;
    constexpr UInt32 kVersionWithPositions = 5;
    ioPart.RequireVersion(kOldestVersion, "VideoTransitionTrackItem");
    TransitionTrackItem::Serialize(ioPart);
    // Documents of version 4 have no positions. When one is read, the item keeps the positions it
    // already had.
    const bool hasPositions = ioPart.GetVersion() >= kVersionWithPositions;
    if (hasPositions) ioPart.Value("StartPosition", mData.mStartPosition);
    if (hasPositions) ioPart.Value("EndPosition", mData.mEndPosition);
    ioPart.Value("StartPercent", mData.mStartPercent);
    if (hasPositions) ioPart.Value("CenterPosition", mData.mCenterPosition);
    ioPart.Value("EndPercent", mData.mEndPercent);
    ioPart.Value("BorderWidth", mData.mBorderWidth);
    ioPart.Value("BorderColor", mData.mBorderColor);
    ioPart.Value("SwitchSources", mData.mSwitchSources);
    ioPart.Value("Reverse", mData.mReverse);
    SerializeDirection(ioPart, mData.mDirection);
    ioPart.Value("AntiAliasQuality", mData.mAntiAliasQuality);
    ioPart.Value("PrivateData", mData.mPrivateData);

    const ISequenceRef sequence = GetTransitionSequence();
    // The number of the live sequence wins. The one that was read serves only while there is no
    // sequence to ask.
    UInt32 sequenceID = sequence ? sequence->GetSequenceID() : mSequenceID;
    ioPart.Value("SequenceID", sequenceID);
    if (ioPart.IsReading()) mSequenceID = sequenceID;
}

void VideoTransitionTrackItem::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    TransitionTrackItem::CompleteLoad(inLoadSupport, ioContext);
    // The lookup waits for this pass because the sequence may be read after the item. With no
    // number, the present sequence is set again, so that the effect gets it in this case too.
    SetTransitionSequenceInternal(mSequenceID != 0 ? ioContext.FindSequence(mSequenceID) : GetTransitionSequence());
}

}
