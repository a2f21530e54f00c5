/*
 * Makes edits of single track items that a transaction can take back, among them changes of times,
 * clip points, muting, child clip and speed. The Create methods at the end wrap a small action,
 * whose Commit works out the new values and adds steps or commits further actions. A step either
 * notes the old value when it is built, or exchanges two things, so that the same call also undoes
 * it. What is committed takes effect at once and later lines of a Commit read the outcome, so a
 * value from before an edit has to be fetched ahead of it.
 */
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Marker/IMarkers.h>
#include <Clip/Clip.h>
#include <Core/Transaction.h>
#include <Marker/MarkerOwner.h>
#include <Sequence/Action/TrackItemActions.h>
#include <Sequence/Nesting.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ItemFormat.h>
#include <Utils/WholeStep.h>
#include <algorithm>

namespace CV {

namespace {

/// It brings back both times, whichever the edit has changed: an item whose other edge has moved by a change without a
/// record would end before it starts.
struct SetSpan {
    TrackItemRef mItem;
    TickTime mStart, mEnd;
    // Both are read when the step is built, so it has to be built before the item changes. mItem
    // must stay declared ahead of them, since members are initialised in the order of their
    // declaration.
    TickTime mOldStart = mItem->GetStart(), mOldEnd = mItem->GetEnd();

    void Do() { Store(mStart, mEnd); }
    void Undo() { Store(mOldStart, mOldEnd); }
    void Store(const TickTime& inStart, const TickTime& inEnd)
    {
        mItem->SetSpan(inStart, inEnd);
        mItem->NotifyChanged();
    }
};

/// The message about muting follows the item's own one, also when it is undone.
struct SetTrackItemMuted {
    ClipTrackItemRef mItem;
    bool mNewValue;
    bool mOldValue = mItem->IsMuted();

    void Do() { Store(mNewValue); }
    void Undo() { Store(mOldValue); }
    void Store(bool inMuted)
    {
        mItem->SetMuted(inMuted);
        mItem->Notify(TrackItemMuteChangedMessage(mItem));
    }
};

/// The keeper is a copy of the clip that only the history holds, so that its list follows their content too.
struct ExchangeMarkers {
    ClipRef mClip, mKeeper;
    void Do()
    {
        // The clip may have gone to another master clip, whose media move by themselves.
        const IContentRef content = mClip->GetContent(), former = mKeeper->GetContent();
        // How much further the clip's media have moved than the keeper's: 5 for the clip and 2 for
        // the keeper give 3. The keeper has to catch up before the exchange, as its markers are
        // the ones that the clip receives.
        const TickTime shift = mClip->GetRange().mMoved - mKeeper->GetRange().mMoved;
        if (content != former || shift != kTime_Zero) mKeeper->PlayInstead({{former, content}}, shift);
        mClip->ExchangeMarkers(*mKeeper.Get());
        mClip->UpdateMarkers();
    }
    // An exchange is its own inverse: after Do the keeper holds the clip's former markers, and a
    // second exchange gives them back.
    void Undo() { Do(); }
};

/// The pictures of either clip may move outside the history, and the item's effects follow the one that it has. So they
/// catch up when the clips are exchanged.
struct ExchangeChildClip {
    ClipTrackItemRef mItem;
    IChildClipRef mOther;
    // How far the media of the other clip have moved ahead of those of the item's clip. It is
    // measured when the step is built, while mOther is still the clip to come.
    TickTime mLead = GetLead();
    NewSteps mSteps = {};

    void Do()
    {
        struct Exchange {
            ExchangeChildClip* mStep;
            void Do() { mStep->Exchange(); }
            void Undo() { mStep->Exchange(); }
        };
        mSteps.Do([&](const ITransactionRef& inSteps) {
            const TickTime lead = GetLead();
            // Only what has moved since the step was built or last exchanged shifts the keyframes.
            // Say the lead was 2, and the exchange turned it to -2. If the media of the clip put
            // aside then move by 3, GetLead gives 1, and the keyframes go by 1 - (-2) = 3 when
            // that clip comes back.
            if (lead != mLead) mItem->OffsetKeyframes(lead - mLead, inSteps);
            AddStep(inSteps, Exchange{this});
        });
    }
    void Undo() { Do(); }
    void Exchange()
    {
        const IChildClipRef former = mItem->GetChildClip();
        mItem->SetChildClip(mOther);
        mOther = former;
        // The clips have changed places, so the same difference now counts the other way.
        mLead = -mLead;
    }
    TickTime GetLead() const
    {
        return ClipRef(mOther->GetClip())->GetRange().mMoved - ClipRef(mItem->GetClip())->GetRange().mMoved;
    }
};

}

void PlaceItem(const TrackItemRef& inItem, const TickTime& inStart, const TickTime& inEnd,
               const ITransactionRef& inTransaction)
{
    // A start must lie before the limit, while an end may lie on it. The check comes before the
    // step is added, so a refused edit leaves no record.
    QELCORE_REQUIRE(inStart < kTrackTime_Max && inEnd <= kTrackTime_Max,
                    "An item would lie beyond the end of its track.");
    AddStep(inTransaction, SetSpan{inItem, inStart, inEnd});
}

void TrackItemSetStartAction::Commit(const ITransactionRef& inTransaction) const
{
    PlaceItem(mTrackItem, mStart, mTrackItem->GetEnd(), inTransaction);
}

void TrackItemSetEndAction::Commit(const ITransactionRef& inTransaction) const
{
    PlaceItem(mTrackItem, mTrackItem->GetStart(), mEnd, inTransaction);
}

void TrackItemSetStartRelativeAction::Commit(const ITransactionRef& inTransaction) const
{
    // The sum passes through RequiredStart: a start of 5 with an offset of -7 gives -2 and is
    // refused here, not when the action was created.
    TrackItemSetStartAction{mTrackItem, mTrackItem->GetStart() + mOffset}.Commit(inTransaction);
}

void TrackItemSetEndRelativeAction::Commit(const ITransactionRef& inTransaction) const
{
    // Unlike the actions that set a time, this one lets an end reach zero.
    PlaceItem(mTrackItem, mTrackItem->GetStart(), mTrackItem->GetEnd() + mOffset, inTransaction);
}

void TrackItemTrimStartAction::Commit(const ITransactionRef& inTransaction) const
{
    // Taken before the start moves, or it would be zero. Moving the start from 10 to 14 gives 4,
    // and an in point of 3 becomes 7.
    const TickTime offset = mStart - mTrackItem->GetStart();
    TrackItemSetStartAction{mTrackItem, mStart}.Commit(inTransaction);
    const IClipRef clip = mTrackItem->GetClip();
    clip->CreateSetInPointAction(clip->GetInPoint() + offset)->Commit(inTransaction);
    TrackItemKeepPointsApartAction{mTrackItem}.Commit(inTransaction);
}

void TrackItemTrimEndAction::Commit(const ITransactionRef& inTransaction) const
{
    const TickTime offset = mEnd - mTrackItem->GetEnd();
    TrackItemSetEndAction{mTrackItem, mEnd}.Commit(inTransaction);
    const IClipRef clip = mTrackItem->GetClip();
    clip->CreateSetOutPointAction(clip->GetOutPoint() + offset)->Commit(inTransaction);
    TrackItemKeepPointsApartAction{mTrackItem}.Commit(inTransaction);
}

void TrackItemKeepPointsApartAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipRef clip(mTrackItem->GetClip());
    const TickTime inPoint = clip->GetNativeInPoint();
    if (!clip->IsInPointSet() || !clip->IsOutPointSet() || clip->GetNativeOutPoint() > inPoint) return;
    // At a slow speed a short item may come to less than a tick of media, so at least one tick is
    // played: an in point of 50 then gets an out point of 51.
    const TickTime played = std::max(clip->ScaledTimeToNative(mTrackItem->GetDuration()), TickTime::TicksToTime(1));
    SetValueAction<&Clip::GetRange, &Clip::SetRange>(clip, clip->RangeWithNativeOutPoint(inPoint + played))
        .Commit(inTransaction);
}

void TrackItemSetMutedAction::Commit(const ITransactionRef& inTransaction) const
{
    AddStep(inTransaction, SetTrackItemMuted{mClipTrackItem, mMuted});
}

/// A point that was never set moves with the media, and no edit of the item could count on it. inDuration may reach
/// beyond the end of the media.
static void SetMissingPoints(const IClipRef& inClip, const TickTime& inDuration, const ITransactionRef& inTransaction)
{
    const bool hasOutPoint = inClip->IsOutPointSet();
    if (inClip->IsInPointSet() && hasOutPoint) return;
    TickTime inPoint = inClip->GetInPoint();
    // A set out point decides where a missing in point goes. For a duration of 50, an out point at
    // 80 gives an in point of 30. One at 30 would give -20, so the in point becomes zero and the
    // out point is written anew as 50.
    if (!inClip->IsInPointSet() && hasOutPoint) inPoint = std::max(inClip->GetOutPoint() - inDuration, kTime_Zero);
    inClip->CreateSetInPointAction(inPoint)->Commit(inTransaction);
    inClip->CreateSetOutPointAction(inPoint + inDuration)->Commit(inTransaction);
}

void TrackItemSetChildClipAction::Commit(const ITransactionRef& inTransaction) const
{
    RequireNoCircle(*mClipTrackItem.Get(), mChildClip);
    const IClipRef oldClip = mClipTrackItem->GetClip();
    const IClipRef newClip = mChildClip->GetClip();
    // The keeper starts with a clone of the old clip's markers. The exchange gives these to the
    // new clip and leaves the new clip's own in the keeper, from where undo fetches them.
    const ClipRef keeper(IClipPrivateRef(newClip)->CreateCopySharingContent(/*inNoPendingPropagation=*/true));
    keeper->ReplaceMarkers(IMarkerOwnerRef(oldClip)->GetMarkers()->Clone());
    AddStep(inTransaction, ExchangeMarkers{ClipRef(newClip), keeper});
    // Read before the old clip is set out of use, as the new one takes over the answer.
    const bool isInUse = oldClip->IsInUse();
    oldClip->CreateSetInUseAction(false)->Commit(inTransaction);
    newClip->CreateSetInUseAction(isInUse)->Commit(inTransaction);
    SetMissingPoints(newClip, mClipTrackItem->GetDuration(), inTransaction);

    AddStep(inTransaction, ExchangeChildClip{mClipTrackItem, mChildClip});
    if (const ClipTrackRef track = mClipTrackItem->GetClipTrack()) CommitFormatOf(track, mClipTrackItem, inTransaction);
}

void TrackItemSetPlaybackSpeedAction::Commit(const ITransactionRef& inTransaction) const
{
    const IClipRef clip = mClipTrackItem->GetClip();
    const double oldSpeed = clip->GetPlaybackSpeed();
    double newSpeed = mSpeed;
    if (newSpeed > oldSpeed) {
        // The out point must still lie within the media at the new speed: with a speed of 1, a
        // scaled duration of 100 and an out point of 40, the limit is 2.5.
        const double highestSpeed = oldSpeed * (clip->GetScaledDuration() / clip->GetOutPoint());
        if (!(highestSpeed > 0)) return; // the content has no length
        newSpeed = std::min(newSpeed, highestSpeed);
    }
    if (newSpeed == oldSpeed) return;
    clip->CreateSetPlaybackSpeedAction(newSpeed)->Commit(inTransaction);
    // The in point is read after the speed has been set, so that it is on the new scale when the
    // unchanged length of the item is added.
    clip->CreateSetOutPointAction(clip->GetInPoint() + mClipTrackItem->GetDuration())->Commit(inTransaction);
    TrackItemKeepPointsApartAction{mClipTrackItem}.Commit(inTransaction);
}

void TrackItemLinkStatusChangedAction::Commit(const ITransactionRef& inTransaction) const
{
    AddMessageStep(inTransaction, mTrackItem, TrackItemLinkStatusChangedMessage(mTrackItem));
}

void TrackItemGroupStatusChangedAction::Commit(const ITransactionRef& inTransaction) const
{
    AddMessageStep(inTransaction, mTrackItem, TrackItemGroupStatusChangedMessage(mTrackItem));
}

IActionRef TrackItem::CreateSetStartAction(const TickTime& inStart)
{
    return CreateAction(TrackItemSetStartAction{this, inStart});
}

IActionRef TrackItem::CreateSetStartRelativeAction(const TickTime& inOffset)
{
    return CreateAction(TrackItemSetStartRelativeAction{this, inOffset});
}

IActionRef TrackItem::CreateSetEndAction(const TickTime& inEnd)
{
    return CreateAction(TrackItemSetEndAction{this, inEnd});
}

IActionRef TrackItem::CreateSetEndRelativeAction(const TickTime& inOffset)
{
    return CreateAction(TrackItemSetEndRelativeAction{this, inOffset});
}

IActionRef TrackItem::CreateSetTrackIndexAction(UInt32 inTrackIndex)
{
    return CreateAction(TrackItemSetTrackIndexAction(this, inTrackIndex));
}

IActionRef ClipTrackItem::CreateTrimStartAction(const TickTime& inStart)
{
    return CreateAction(TrackItemTrimStartAction{this, inStart});
}

IActionRef ClipTrackItem::CreateTrimEndAction(const TickTime& inEnd)
{
    return CreateAction(TrackItemTrimEndAction{this, inEnd});
}

IActionRef ClipTrackItem::CreateSetHeadTransitionAction(const ITransitionTrackItemRef& inTransition)
{
    return CreateAction(TrackItemSetHeadTransitionAction(this, inTransition));
}

IActionRef ClipTrackItem::CreateSetTailTransitionAction(const ITransitionTrackItemRef& inTransition)
{
    return CreateAction(TrackItemSetTailTransitionAction(this, inTransition));
}

IActionRef ClipTrackItem::CreateSetChildClipAction(const IChildClipRef& inChildClip)
{
    // The action itself checks neither condition when it is built, so code that makes one without
    // this method has to see to both.
    QELCORE_REQUIRE(inChildClip != NULL);
    QELCORE_REQUIRE(inChildClip->GetClip()->GetMediaType() == GetMediaType());
    return CreateAction(TrackItemSetChildClipAction{this, inChildClip});
}

IActionRef ClipTrackItem::CreateSetMutedAction(bool inMuted)
{
    return CreateAction(TrackItemSetMutedAction{this, inMuted});
}

IActionRef ClipTrackItem::CreateSetPlaybackSpeedAction(double inSpeed)
{
    return CreateAction(TrackItemSetPlaybackSpeedAction{this, inSpeed});
}

IActionRef TransitionTrackItem::CreateSetAlignmentAction(const TickTime& inAlignment)
{
    return CreateAction(TransitionSetAlignmentAction(this, inAlignment));
}

IActionRef TransitionTrackItem::CreateSetHasIncomingClipAction(bool inHasIncomingClip)
{
    return CreateAction(TransitionSetHasIncomingClipAction(this, inHasIncomingClip));
}

IActionRef TransitionTrackItem::CreateSetHasOutgoingClipAction(bool inHasOutgoingClip)
{
    return CreateAction(TransitionSetHasOutgoingClipAction(this, inHasOutgoingClip));
}

}
