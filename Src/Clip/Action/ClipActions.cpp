#include <CV/Clip/IChildClip.h>
#include <CV/Media/IMedia.h>
#include <Clip/Clip.h>
#include <Content/IContentPrivate.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/Transaction.h>
#include <Marker/ShiftInFile.h>
#include <Sequence/Nesting.h>
#include <Utils/WholeStep.h>
#include <algorithm>

namespace CV {

struct SetPlaybackSpeedAction : SetValueAction<&Clip::GetPlaybackSpeed, &Clip::SetPlaybackSpeedInternal> {
    SetPlaybackSpeedAction(const ClipRef& inClip, double inPlaybackSpeed) : SetValueAction(inClip, inPlaybackSpeed)
    {
        QELCORE_REQUIRE(inPlaybackSpeed > 0);
    }
};
using SetMaintainPitchAction = SetValueAction<&Clip::GetMaintainPitch, &Clip::SetMaintainPitchInternal>;
using SetClipInUseAction = SetValueAction<&IClipPrivate::IsInUse, &IClipPrivate::SetInUse>;

/// A clip that only the history holds plays the other content, so that its stretch and its markers follow whatever comes
/// behind that. In another file it shows the markers in a list of its own, which keeps them out of that one.
struct SetClipContentAction {
    struct ExchangeContent {
        ClipRef mClip, mOther;
        TickTime mLead = GetLead();
        NewSteps mSteps = {};

        void Do()
        {
            struct Exchange {
                ExchangeContent* mStep;
                TickTime mLead;
                void Do()
                {
                    mStep->mClip->ExchangeContent(*mStep->mOther.Get());
                    std::swap(mStep->mLead, mLead);
                }
                void Undo() { Do(); }
            };
            mSteps.Do([&](const ITransactionRef& inSteps) {
                const TickTime lead = GetLead();
                if (lead != mLead) mClip->MovePictures(lead - mLead, inSteps);
                AddStep(inSteps, Exchange{this, lead});
            });
        }
        void Undo() { Do(); }
        TickTime GetLead() const { return mOther->GetRange().mMoved - mClip->GetRange().mMoved; }
    };
    ClipRef mClip;
    IContentRef mContent;
    void Commit(const ITransactionRef& inTransaction) const
    {
        RequireNoCircle(*mClip.Get(), mContent);
        const IContentRef former = mClip->GetContent();
        const ClipRef other(mClip->CreateCopySharingContent(/*inNoPendingPropagation=*/true));
        other->OffsetAllMarkers(GetShiftInFile(former, mContent).value_or(kTime_Zero));
        other->SetContentInternal(mContent);
        if (!PlaySameFile(former, mContent)) other->ReplaceMarkers(CloneForOtherFile(mClip->GetMarkers()));
        AddStep(inTransaction, ExchangeContent{mClip, other});
    }
};

static bool IsOfChildClip(const Clip& inClip)
{
    return std::ranges::any_of(inClip.GetParents(),
                               [](const NodeRef& inParent) { return bool(IChildClipRef(inParent)); });
}

struct SetClipRangeAction {
    /// After a link, an end that was not set would show what lies there now. So it becomes one, where the content ended
    /// then. Only a master clip's own clip goes on to its content's end.
    struct SetClipRange {
        ClipRef mClip;
        ClipRange mNewRange, mOldRange;
        TickTime mEnd; // not of a master clip
        TickTime mContentLength = GetContentLength();
        void Do() { Store(mNewRange); }
        void Undo() { Store(mOldRange); }
        void Store(ClipRange inRange)
        {
            const bool isOther = inRange.mMoved != mClip->GetRange().mMoved || mClip->GetSourceDuration() != mEnd ||
                                 GetContentLength() != mContentLength;
            const bool needsEnds = isOther && mEnd > kTime_Zero;
            if (needsEnds && inRange.mStart == kTime_Invalid) inRange.mStart = kTime_Zero;
            if (needsEnds && inRange.mEnd == kTime_Invalid) inRange.mEnd = mEnd;
            mClip->SetRange(inRange);
        }
        TickTime GetContentLength() const { return IContentPrivateRef(mClip->GetContent())->GetKnownDuration(); }
    };
    ClipRef mClip;
    ClipRange mRange;
    void Commit(const ITransactionRef& inTransaction) const
    {
        const TickTime end = IsOfChildClip(*mClip.Get()) ? mClip->GetSourceDuration() : kTime_Zero;
        AddStep(inTransaction, SetClipRange{mClip, mRange, mClip->GetRange(), end});
    }
};

// What is given in clip time is converted once, with the speed of the commit; undo and redo put content time back.
template <auto RangeWith, class Value> struct ChangeClipRangeAction {
    ClipRef mClip;
    Value mValue;
    void Commit(const ITransactionRef& inTransaction) const
    {
        SetClipRangeAction{mClip, (mClip.Get()->*RangeWith)(mValue)}.Commit(inTransaction);
    }
};
using SetClipInPointAction = ChangeClipRangeAction<&Clip::RangeWithInPoint, TickTime>;
using SetClipOutPointAction = ChangeClipRangeAction<&Clip::RangeWithOutPoint, TickTime>;
using SetPlayBackwardsAction = ChangeClipRangeAction<&Clip::RangeWithDirection, bool>;

IActionRef Clip::CreateSetPlaybackSpeedAction(double inSpeed)
{
    QELCORE_REQUIRE(inSpeed > 0);
    return CreateAction(SetPlaybackSpeedAction(this, inSpeed));
}

IActionRef Clip::CreateSetPlayBackwardsAction(bool inPlayBackwards)
{
    return CompoundAction::Create({CreateAction(SetPlayBackwardsAction{this, inPlayBackwards})});
}

IActionRef Clip::CreateSetMaintainPitchAction(bool inMaintainPitch)
{
    return CreateAction(SetMaintainPitchAction(this, inMaintainPitch));
}

// A player goes by the points of the sound in its sequence. A master clip is marked while it plays.
static bool IsOnlyMarked(const Clip& inClip) { return inClip.GetMediaType() != kMediaType_Audio || !inClip.IsInUse(); }

IActionRef Clip::CreateSetInPointAction(const TickTime& inInPoint)
{
    return CreateAction(SetClipInPointAction{this, inInPoint}, /*inNeedsNoDataLock=*/IsOnlyMarked(*this));
}

IActionRef Clip::CreateSetOutPointAction(const TickTime& inOutPoint)
{
    return CreateAction(SetClipOutPointAction{this, inOutPoint}, /*inNeedsNoDataLock=*/IsOnlyMarked(*this));
}

IActionRef Clip::CreateSetContentAction(const IContentRef& inContent)
{
    return CreateAction(SetClipContentAction{this, inContent});
}

IActionRef Clip::CreateSetInUseAction(bool inInUse) { return CreateAction(SetClipInUseAction(this, inInUse)); }

}
