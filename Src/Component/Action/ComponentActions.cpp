/*
 * Makes the undoable actions that change one component: its bypass state, its ID and the times of
 * its keyframes. The keyframe records hold the component and, on Commit, go through its
 * parameters, have each parameter's editor create an action, and commit that into the transaction
 * they were given. One transaction therefore gathers the changes of the whole component. The
 * parameters are listed at commit, not when the action is created.
 */
#include <Component/Component.h>
#include <Core/Action.h>
#include <Zephyrbase/TimeTransform.h>

namespace CV {

namespace {
using ComponentSetBypassAction = SetValueAction<&Component::IsBypassed, &Component::SetBypass>;
using SetIDAction = SetValueAction<&IComponentPrivate::GetID, &IComponentPrivate::SetID>;

struct TransformComponentKeyframesAction {
    IComponentRef mComponent;
    ZB::ITimeTransformRef mFrom;
    ZB::ITimeTransformRef mTo;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // Parameters that do not vary in time are passed over here, while an offset or a ripple
        // goes to every parameter.
        for (const IComponentParamRef& param : mComponent->GetParams())
            if (param->IsTimeVarying())
                IComponentParamEditorRef(param)->CreateRemapKeyframeTimesAction(mFrom, mTo)->Commit(inTransaction);
    }
};

struct OffsetComponentKeyframesAction {
    IComponentRef mComponent;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const
    {
        for (const IComponentParamRef& param : mComponent->GetParams())
            IComponentParamEditorRef(param)->CreateOffsetKeyframesAction(mOffset)->Commit(inTransaction);
    }
};

struct ComponentRippleAction {
    IComponentRef mComponent;
    TickTime mPosition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // A zero offset moves nothing, so no parameter has to be asked for an action.
        if (mOffset == kTime_Zero) return;
        for (const IComponentParamRef& param : mComponent->GetParams())
            IComponentParamEditorRef(param)->CreateRippleAction(mPosition, mOffset)->Commit(inTransaction);
    }
};
}

IActionRef Component::CreateSetBypassAction(bool inBypass)
{
    return CreateAction(ComponentSetBypassAction(this, inBypass), NeedsNoDataLock());
}

IActionRef Component::CreateSetIDAction(SInt32 inID)
{
    return CreateAction(SetIDAction(this, inID), NeedsNoDataLock());
}

IActionRef Component::CreateResetParamValuesAction(const TickTime& inTime, SInt32 inPreset, bool inIgnoreEmpty)
{
    return {};
}

IActionRef Component::CreateKeyframeTimeTransformAction(const ZB::ITimeTransformRef& inFromTimeTransform,
                                                        const ZB::ITimeTransformRef& inToTimeTransform)
{
    // Both transforms are checked when the action is created, so the caller that left one out is
    // still on the stack.
    QELCORE_REQUIRE(inFromTimeTransform != NULL);
    QELCORE_REQUIRE(inToTimeTransform != NULL);
    return CreateAction(TransformComponentKeyframesAction{this, inFromTimeTransform, inToTimeTransform},
                        NeedsNoDataLock());
}

IActionRef Component::CreateOffsetKeyframesAction(const TickTime& inOffset)
{
    return CreateAction(OffsetComponentKeyframesAction{this, inOffset}, NeedsNoDataLock());
}

IActionRef Component::CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset)
{
    // Only the position has a limit; the offset may be negative, which takes time out.
    QELCORE_REQUIRE(inPosition >= qelmediatypes::kTime_Zero);
    return CreateAction(ComponentRippleAction{this, inPosition, inOffset}, NeedsNoDataLock());
}

}
