/*
 * Describes edits of one component parameter as small values that are filled in first and then
 * committed to a transaction. Every struct names its parameter in mParam, next to the arguments of
 * its edit, and Commit is const, so it leaves the description as it was. CommitParamEdit takes the
 * change as a callback instead, and CreateOffsetKeyframesAction hands back an action object rather
 * than committing.
 */
#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/Keyframe.h>
#include <functional>

namespace CV {
class IComponentParamPrivate;
using IComponentParamPrivateRef = InterfaceRef<IComponentParamPrivate>;
}
namespace CV {
// Any direct changes of one parameter as one undo step. When inEdit throws, nothing has changed.
void CommitParamEdit(const ITransactionRef& inTransaction, const IComponentParamPrivateRef& inParam,
                     const std::function<void()>& inEdit);

// An aggregate, like the other structs here without a constructor: braces fill the members in
// their order, and a bool or number left out of them becomes false or 0. Without braces it would
// be indeterminate.
struct ComponentSetTimeVaryingAction {
    IComponentParamPrivateRef mParam;
    bool mTimeVarying;
    void Commit(const ITransactionRef&) const;
};
struct ComponentSetLockedAction {
    IComponentParamPrivateRef mParam;
    bool mLocked;
    void Commit(const ITransactionRef&) const;
};
struct ComponentSetValueAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframePtr mValue;
    void Commit(const ITransactionRef&) const;
};
struct ComponentAddKeyframeAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframePtr mKeyframe;
    void Commit(const ITransactionRef&) const;
};
struct ComponentAddKeyframeVectorAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframeVectorPtr mKeyframes;
    void Commit(const ITransactionRef&) const;
};
struct ComponentRemoveKeyframeAction {
    IComponentParamPrivateRef mParam;
    TickTime mTime;
    void Commit(const ITransactionRef&) const;
};
struct ComponentRemoveKeyframeRangeAction {
    IComponentParamPrivateRef mParam;
    TickTime mStart, mEnd;
    void Commit(const ITransactionRef&) const;
};
struct ComponentUpdateKeyframeAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframePtr mKeyframe;
    void Commit(const ITransactionRef&) const;
};
// Mixes a new time with a difference in value: an mValueDelta of 0 moves the keyframe in time
// only.
struct ComponentMoveKeyframeAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframePtr mKeyframe;
    TickTime mNewTime;
    double mValueDelta;
    void Commit(const ITransactionRef&) const;
};
struct ComponentMoveSegmentAction {
    IComponentParamPrivateRef mParam;
    TickTime mTime;
    double mValueDelta;
    void Commit(const ITransactionRef&) const;
};
struct ComponentRefreshKeyframeDataAction {
    IComponentParamPrivateRef mParam;
    TickTime mTime;
    SInt32 mBefore, mAfter;
    void Commit(const ITransactionRef&) const;
};
struct OffsetKeyframesAction {
    IComponentParamPrivateRef mParam;
    TickTime mOffset;
    void Commit(const ITransactionRef&) const;
};
// Built through a constructor, which takes the public parameter interface while the member holds
// the private one. A position of exactly kTime_Zero meets the contract, an earlier one doesn't.
struct ComponentParamRippleAction {
    // Contracts "inParam != NULL", "inPosition >= qelmediatypes::kTime_Zero"
    ComponentParamRippleAction(const IComponentParamRef& inParam, const TickTime& inPosition, const TickTime& inOffset);
    IComponentParamPrivateRef mParam;
    TickTime mPosition, mOffset;
    void Commit(const ITransactionRef&) const;
};
IActionRef CreateOffsetKeyframesAction(const IComponentParamPrivateRef& inParam, const TickTime& inOffset,
                                       bool inNeedsNoDataLock);
}
