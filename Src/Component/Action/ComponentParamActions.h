#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Zephyrbase/Keyframe.h>

// The records behind IComponentParamEditor, which says what each of them does.
namespace CV {

/// Makes one undo step of any direct changes of one parameter. Other threads see none of them before they see all,
/// and when inEdit throws, nothing has changed.
void CommitParamEdit(const ITransactionRef& inTransaction, const IComponentParamPrivateRef& inParam,
                     const ParamEdit& inEdit);

struct ComponentSetTimeVaryingAction {
    IComponentParamPrivateRef mParam;
    bool mTimeVarying;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentSetLockedAction {
    IComponentParamPrivateRef mParam;
    bool mLocked;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentSetValueAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframePtr mValue;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentAddKeyframeAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframePtr mKeyframe;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentAddKeyframeVectorAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframeVectorPtr mKeyframes;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Puts these keyframes in the place of all that the parameter has. They are the same ones on another time base, so a
/// lock does not prevent it.
struct ComponentRemapKeyframesAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframeVectorPtr mKeyframes;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentRemoveKeyframeAction {
    IComponentParamPrivateRef mParam;
    TickTime mTime;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentRemoveKeyframeRangeAction {
    IComponentParamPrivateRef mParam;
    TickTime mStart, mEnd;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentUpdateKeyframeAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframePtr mKeyframe;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentMoveKeyframeAction {
    IComponentParamPrivateRef mParam;
    ZB::KeyframePtr mKeyframe;
    TickTime mNewTime;
    double mValueDelta;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentMoveSegmentAction {
    IComponentParamPrivateRef mParam;
    TickTime mTime;
    double mValueDelta;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct OffsetKeyframesAction {
    IComponentParamPrivateRef mParam;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct ComponentParamRippleAction {
    ComponentParamRippleAction(const IComponentParamRef& inParam, const TickTime& inPosition, const TickTime& inOffset);
    IComponentParamPrivateRef mParam;
    TickTime mPosition, mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

IActionRef CreateOffsetKeyframesAction(const IComponentParamPrivateRef& inParam, const TickTime& inOffset,
                                       bool inNeedsNoDataLock);

}
