/*
 * Carries out the edits of a single parameter, its keyframes above all. Each record wraps its
 * changes in a function that CommitParamEdit hands to the parameter, and the undoable step that
 * comes back goes into the transaction. Inside the function the change comes first and the refresh
 * of the touched time range after it, so that the refresh works on the new keyframes. Small
 * helpers find the neighbours of a time and the span of a set of keyframes.
 */
#include <Component/Action/ComponentParamActions.h>
#include <Component/Param/CreateComponentParam.h>
#include <Core/Action.h>
#include <algorithm>

namespace CV {
namespace {

void RefreshAround(const IComponentParamPrivateRef& inParam, const TickTime& inTime)
{
    inParam->RefreshKeyframes(inTime, inTime);
}

void RefreshSpanOf(const IComponentParamPrivateRef& inParam, const ZB::KeyframeVectorBase& inKeyframes)
{
    // The vector's own parameter type selects T, which is what makes the static_cast below valid.
    SwitchOnParamTypeClass::SwitchOnType(inKeyframes.GetParamType(), [&]<class T>() {
        const auto& keyframes = static_cast<const ZB::KeyframeVector<ParamKeyframe<T>>&>(inKeyframes).mKeyframes;
        // Without keyframes there is no span, and minmax_element would return iterators that must
        // not be read.
        if (keyframes.empty()) return;
        // The keyframes need not be in order here: for the times 30, 10 and 20 the span is 10 to
        // 30.
        const auto [first, last] = std::ranges::minmax_element(keyframes, {}, &ParamKeyframe<T>::mPosition);
        inParam->RefreshKeyframes(first->mPosition, last->mPosition);
    });
}

/// The times of the keyframes on both sides of a time; kTime_Invalid where there is none.
struct Surroundings {
    // The two searches overwrite the time they are given, so both members start from inTime. A
    // keyframe at that very time is not its own neighbour; FindOnlyKeyframe and the ripple rely on
    // that.
    Surroundings(const IComponentParamRef& inParam, const TickTime& inTime) : mPrevious(inTime), mNext(inTime)
    {
        inParam->FindPreviousKeyframe(mPrevious);
        inParam->FindNextKeyframe(mNext);
    }
    TickTime mPrevious, mNext;
};

/// The time of a parameter's only keyframe; kTime_Invalid when it has none, or several.
TickTime FindOnlyKeyframe(const IComponentParamRef& inParam)
{
    // A search that starts from kTime_Invalid yields the first keyframe. If nothing follows that
    // one, it is the only one.
    TickTime first = kTime_Invalid;
    inParam->FindNextKeyframe(first);
    return first != kTime_Invalid && Surroundings(inParam, first).mNext == kTime_Invalid ? first : kTime_Invalid;
}

}

void CommitParamEdit(const ITransactionRef& inTransaction, const IComponentParamPrivateRef& inParam,
                     const ParamEdit& inEdit)
{
    inTransaction->AddUndoable(inParam->PrepareEdit(inEdit));
}

void ComponentSetTimeVaryingAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam,
                    [this](const auto& ioParam) { ioParam->SetTimeVarying(mTimeVarying, /*inNotify=*/true); });
}

void ComponentSetLockedAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) { ioParam->SetLocked(mLocked); });
}

void ComponentSetValueAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) { ioParam->SetStartValue(*mValue); });
}

void ComponentAddKeyframeAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        ioParam->AddKeyframe(*mKeyframe, /*inNotify=*/true);
        RefreshAround(ioParam, mKeyframe->mPosition);
    });
}

void ComponentAddKeyframeVectorAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        ioParam->AddKeyframeVector(*mKeyframes);
        RefreshSpanOf(ioParam, *mKeyframes);
    });
}

void ComponentRemapKeyframesAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        // The lock is lifted and set again within one edit, so no other thread sees the parameter
        // unlocked. Nor is a guard needed for an exception, since a failed edit changes nothing.
        const bool isLocked = IComponentParamRef(ioParam)->IsLocked();
        if (isLocked) ioParam->SetLocked(false);
        ioParam->ReplaceKeyframes(*mKeyframes);
        RefreshSpanOf(ioParam, *mKeyframes);
        if (isLocked) ioParam->SetLocked(true);
    });
}

void ComponentRemoveKeyframeAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        // A keyframe that is gone already is no error; only the refresh is left to do.
        if (IComponentParamRef(ioParam)->KeyframeExists(mTime)) ioParam->RemoveKeyframe(mTime);
        RefreshAround(ioParam, mTime);
    });
}

void ComponentRemoveKeyframeRangeAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        ioParam->RemoveKeyframeRange(mStart, mEnd);
        ioParam->RefreshKeyframes(mStart, mEnd);
    });
}

void ComponentUpdateKeyframeAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        // A parameter that does not vary in time shows its start value, so that is where the new
        // value goes.
        if (IComponentParamRef(ioParam)->IsTimeVarying()) ioParam->UpdateKeyframe(*mKeyframe);
        else ioParam->SetStartValue(*mKeyframe);
        RefreshAround(ioParam, mKeyframe->mPosition);
    });
}

void ComponentMoveKeyframeAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        const IComponentParamRef param(ioParam);
        // Kept for the refresh at the end, which has to cover the place that the keyframe leaves
        // as well as the new one.
        const TickTime oldTime = mKeyframe->mPosition;

        // A switch with one keyframe shows one value all along, so its start value goes with it.
        const ZB::KeyframePtr keyframe = CopyKeyframe(*mKeyframe);
        // AddToKeyframeValue stands first in the condition because the delta must be added for
        // every type, not only for switches. It works on a copy, so the record's own keyframe
        // stays as it was.
        const bool isSwitched = AddToKeyframeValue(*keyframe, mValueDelta) && param->GetType() == ZB::kParamType_Bool;
        if (isSwitched && FindOnlyKeyframe(param) != kTime_Invalid) ioParam->SetStartValue(*keyframe);

        ioParam->MoveKeyframe(*keyframe, mNewTime);
        RefreshAround(ioParam, oldTime);
        RefreshAround(ioParam, mNewTime);
    });
}

// Moves the value of a stretch between two keyframes by changing what lies at its ends. With
// keyframes at 10, 20 and 30, the time 15 changes those at 10 and 20, 5 changes the start value
// and the keyframe at 10, and 35 changes the one at 30 alone.
void ComponentMoveSegmentAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        const IComponentParamRef param(ioParam);
        const auto moveStartValue = [&] {
            const ZB::KeyframePtr value = param->GetStartValue();
            AddToKeyframeValue(*value, mValueDelta);
            ioParam->SetStartValue(*value);
        };
        const auto moveKeyframe = [&](const TickTime& inTime) {
            // A side without a keyframe is passed over, so the calls below need no test of their
            // own.
            if (inTime == kTime_Invalid) return;
            const ZB::KeyframePtr keyframe = param->GetKeyframe(inTime);
            AddToKeyframeValue(*keyframe, mValueDelta);
            ioParam->UpdateKeyframe(*keyframe);
        };

        const Surroundings segment(param, mTime);
        // With a single keyframe the value is the same all along, so the start value and the
        // keyframe move together, whichever side of it mTime is on.
        if (const TickTime only = FindOnlyKeyframe(param); only != kTime_Invalid) {
            moveStartValue();
            moveKeyframe(only);
        } else {
            if (segment.mPrevious == kTime_Invalid) moveStartValue();
            moveKeyframe(segment.mPrevious);
            if (param->GetType() != ZB::kParamType_Bool) moveKeyframe(segment.mNext); // a switch holds until then
        }
        // Where a neighbour is missing, mTime itself bounds the refresh.
        ioParam->RefreshKeyframes(segment.mPrevious == kTime_Invalid ? mTime : segment.mPrevious,
                                  segment.mNext == kTime_Invalid ? mTime : segment.mNext);
    });
}

void OffsetKeyframesAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) { ioParam->OffsetKeyframes(mOffset); });
}

IActionRef CreateOffsetKeyframesAction(const IComponentParamPrivateRef& inParam, const TickTime& inOffset,
                                       bool inNeedsNoDataLock)
{
    return CreateAction(OffsetKeyframesAction{inParam, inOffset}, inNeedsNoDataLock);
}

ComponentParamRippleAction::ComponentParamRippleAction(const IComponentParamRef& inParam, const TickTime& inPosition,
                                                       const TickTime& inOffset)
    : mParam(inParam), mPosition(inPosition), mOffset(inOffset)
{
    QELCORE_REQUIRE(inParam != NULL);
    QELCORE_REQUIRE(inPosition >= qelmediatypes::kTime_Zero);
}

void ComponentParamRippleAction::Commit(const ITransactionRef& inTransaction) const
{
    // Most parameters of a sequence have no keyframes, and a ripple meets them all.
    const IComponentParamRef param(mParam);
    // Leaving before CommitParamEdit keeps steps that change nothing out of the transaction.
    if (mOffset == kTime_Zero || param->IsEmpty()) return;
    // The keyframe at mPosition is asked for separately, because Surroundings finds only later
    // ones, and it moves as well.
    const bool movesAny = param->KeyframeExists(mPosition) || Surroundings(param, mPosition).mNext != kTime_Invalid;
    // Only an insertion of time may stop here. When time is taken out, keyframes in front of
    // mPosition may have to go even if none follows.
    if (mOffset > kTime_Zero && !movesAny) return;

    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        if (mOffset > kTime_Zero) {
            ioParam->ShiftKeyframes(mPosition, mOffset);
            ioParam->RefreshKeyframes(mPosition, mPosition + mOffset);
            return;
        }
        // For position 100 and offset -30 this stays 100: the keyframes from 70 to 100 go, and the
        // later ones move back by 30. For position 20 and offset -50 it becomes 50, so the removed
        // range starts at 0 and not at -30.
        const TickTime position = std::max(mPosition, -mOffset); // no time is taken out before zero
        // The removal has to come before the shift, or it would hit the keyframes that have just
        // moved into this range.
        ioParam->RemoveKeyframeRange(position + mOffset, position);
        ioParam->ShiftKeyframes(position, mOffset);
        RefreshAround(ioParam, position + mOffset);
    });
}

}
