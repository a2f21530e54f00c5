/*
 * Makes the actions that edit a parameter. A factory first checks its contracts where it has any,
 * then wraps a reference to this parameter and the data of the edit in an action, and leaves the
 * change itself to that action. Keyframes passed by reference are copied on the way, and those
 * passed by pointer are handed on as they are. Most actions carry no more than their arguments,
 * but the restore and remap factories read the parameter when they are called, so their actions
 * show its state at that moment and not at the commit.
 */
#include <Component/Action/ComponentParamActions.h>
#include <Component/Param/ComponentParamEditorImpl.h>
#include <Component/Param/CreateComponentParam.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <algorithm>

namespace CV {

using qelcore::config::kInputContractViolation;

// Audio, point and arbitrary data parameters report the bare name, the rest put "BaseClass::"
// before it. A video float thus reports "inKeyframe->GetType() == BaseClass::GetType()", an audio
// float "inKeyframe->GetType() == GetType()".
const char* ComponentParamEditorImpl::GetReportPrefix() const
{
    const bool isPlain = IsAudio() || mType == ZB::kParamType_Point || mType == ZB::kParamType_ArbData;
    return isPlain ? "" : "BaseClass::";
}

void ComponentParamEditorImpl::CheckType(ZB::ParamType inType, const char* inArgument) const
{
    QELCORE_CONTRACT(inType == mType, std::string(inArgument) + " == " + GetReportPrefix() + "GetType()",
                     kInputContractViolation);
}

void ComponentParamEditorImpl::CheckCoreType(ZB::ParamType inType, const char* inArgument) const
{
    QELCORE_CONTRACT(inType == mType, std::string(inArgument) + " == GetType()", kInputContractViolation);
}

// Of audio parameters, the edits that a running renderer would not follow take the data lock.
IActionRef ComponentParamEditorImpl::CreateSetTimeVaryingAction(bool inTimeVarying)
{
    // The last argument says that no data lock is needed. Audio gives false here and so takes the
    // lock, while video gives true.
    return CreateAction(ComponentSetTimeVaryingAction{IComponentParamPrivateRef(this), inTimeVarying}, !IsAudio());
}

IActionRef ComponentParamEditorImpl::CreateSetLockedAction(bool inLocked)
{
    return CreateAction(ComponentSetLockedAction{IComponentParamPrivateRef(this), inLocked}, !IsAudio());
}

IActionRef ComponentParamEditorImpl::CreateSetValueAction(const ZB::KeyframeBase& inKeyframe)
{
    CheckType(inKeyframe.GetType(), "inKeyframe->GetType()");
    // The action gets a copy, as the caller's keyframe may have changed or ended by the time of
    // the commit.
    return CreateAction(ComponentSetValueAction{IComponentParamPrivateRef(this), CopyKeyframe(inKeyframe)}, !IsAudio());
}

IActionRef ComponentParamEditorImpl::CreateOffsetKeyframesAction(const TickTime& inOffset)
{
    // The qualifier is needed: inside this class the bare name finds the member, which hides the
    // free function of three arguments.
    return CV::CreateOffsetKeyframesAction(IComponentParamPrivateRef(this), inOffset, !IsAudio());
}

IActionRef ComponentParamEditorImpl::CreateAddKeyframeAction(const ZB::KeyframePtr& inKeyframe)
{
    // This must come before the type check, which already reads through the pointer.
    QELCORE_REQUIRE(inKeyframe != NULL);
    CheckType(inKeyframe->GetType(), "inKeyframe->GetType()");
    return CreateAction(ComponentAddKeyframeAction{IComponentParamPrivateRef(this), inKeyframe}, kNeedsNoDataLock);
}

IActionRef ComponentParamEditorImpl::CreateAddKeyframeAction(const ZB::KeyframeBase& inKeyframe)
{
    return CreateAddKeyframeAction(CopyKeyframe(inKeyframe));
}

IActionRef ComponentParamEditorImpl::CreateAddKeyframeVectorAction(const ZB::KeyframeVectorBase& inKeyframes)
{
    CheckCoreType(inKeyframes.GetParamType(), "inKeyframeVector->GetParamType()");
    const IComponentParamPrivateRef param(this);
    return CreateAction(ComponentAddKeyframeVectorAction{param, CopyKeyframeVector(inKeyframes)}, kNeedsNoDataLock);
}

IActionRef ComponentParamEditorImpl::CreateRemoveKeyframeAction(const TickTime& inTime)
{
    return CreateAction(ComponentRemoveKeyframeAction{IComponentParamPrivateRef(this), inTime}, kNeedsNoDataLock);
}

IActionRef ComponentParamEditorImpl::CreateRemoveKeyframeRangeAction(const TickTime& inStart, const TickTime& inEnd)
{
    const IComponentParamPrivateRef param(this);
    return CreateAction(ComponentRemoveKeyframeRangeAction{param, inStart, inEnd}, kNeedsNoDataLock);
}

// Snaps the keyframe to an existing one before the action is made. The position is both the time
// to look for and the result, so the caller's own keyframe moves. If none lies within
// kMinKeyframeDistance, the position stays as it was.
IActionRef ComponentParamEditorImpl::CreateUpdateKeyframeAction(const ZB::KeyframePtr& inKeyframe)
{
    QELCORE_REQUIRE(inKeyframe != NULL);
    CheckType(inKeyframe->GetType(), "inKeyframe->GetType()");
    IComponentParamRef(this)->FindNearestKeyframe(inKeyframe->mPosition, kMinKeyframeDistance, inKeyframe->mPosition);
    return CreateAction(ComponentUpdateKeyframeAction{IComponentParamPrivateRef(this), inKeyframe}, kNeedsNoDataLock);
}

IActionRef ComponentParamEditorImpl::CreateUpdateKeyframeAction(const ZB::KeyframeBase& inKeyframe)
{
    // The copy also keeps the snapping away from the caller's keyframe.
    return CreateUpdateKeyframeAction(CopyKeyframe(inKeyframe));
}

// The new time is absolute, but the value is given as a difference.
IActionRef ComponentParamEditorImpl::CreateMoveKeyframeAction(const ZB::KeyframeBase& inKeyframe,
                                                              const TickTime& inNewTime, double inValueDelta)
{
    CheckType(inKeyframe.GetType(), "inKeyframe.GetType()");
    const IComponentParamPrivateRef param(this);
    return CreateAction(ComponentMoveKeyframeAction{param, CopyKeyframe(inKeyframe), inNewTime, inValueDelta},
                        kNeedsNoDataLock);
}

IActionRef ComponentParamEditorImpl::CreateMoveSegmentAction(const TickTime& inTime, double inValueDelta)
{
    const IComponentParamPrivateRef param(this);
    return CreateAction(ComponentMoveSegmentAction{param, inTime, inValueDelta}, kNeedsNoDataLock);
}

IActionRef ComponentParamEditorImpl::CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset)
{
    return CreateAction(ComponentParamRippleAction(IComponentParamRef(this), inPosition, inOffset), kNeedsNoDataLock);
}

// Makes an action that brings back what the parameter has at inTime now, so it must be created
// before the edit that it is to revert. If there is a keyframe, it is added again. If there is
// none, the action removes whatever is there by then.
IActionRef ComponentParamEditorImpl::CreateRestoreKeyframeAction(const TickTime& inTime)
{
    const IComponentParamRef param(this);
    if (param->IsTimeVarying()) {
        if (param->KeyframeExists(inTime)) return CreateAddKeyframeAction(param->GetKeyframe(inTime));
        return CreateRemoveKeyframeAction(inTime);
    }
    // The start value is a copy of the right type, which serves as the buffer that GetValue then
    // overwrites.
    const ZB::KeyframePtr value = param->GetStartValue();
    param->GetValue(inTime, nullptr, value.get());
    return IsAudio() ? CreateSetValueAction(*value) : CreateAddKeyframeAction(value);
}

IActionRef ComponentParamEditorImpl::CreateRemapKeyframeTimesAction(const ZB::ITimeTransformRef& inFromTimeTransform,
                                                                    const ZB::ITimeTransformRef& inToTimeTransform)
{
    QELCORE_REQUIRE(inFromTimeTransform != NULL);
    QELCORE_REQUIRE(inToTimeTransform != NULL);
    QELCORE_CONTRACT(IComponentParamRef(this)->IsTimeVarying(),
                     IsAudio() ? "mKeyframeStorage->mIsTimeVarying"
                               : GetReportPrefix() + std::string("IsTimeVarying()"),
                     kInputContractViolation);

    // Keyframes count in the time of the first member. A speed curve behind it has no inverse where it stands still.
    const auto map = [&](const TickTime& inTime) {
        // A time goes back through the old transform to the time they have in common, and from
        // there through the new one.
        const TickTime unmapped = inFromTimeTransform->InverseTransformTime(inTime, /*inFirstOnly=*/true);
        return inToTimeTransform->TransformTime(unmapped, /*inFirstOnly=*/true);
    };
    // Two probes tell the direction, provided that the mapping keeps to one. With a mapping of t
    // to 10 - t they give 9 and 8, so it runs backwards.
    const bool runsBackwards = map(TickTime(1.0)) > map(TickTime(2.0));

    const IComponentParamPrivateRef param(this);
    const ZB::KeyframeVectorPtr mapped = param->GetKeyframeVector(kTime_Min, kTime_Max);
    // The cast holds because the vector comes from this parameter, whose type is the one switched
    // on.
    SwitchOnParamTypeClass::SwitchOnType(mType, [&]<class T>() {
        auto& keyframes = static_cast<ZB::KeyframeVector<ParamKeyframe<T>>&>(*mapped).mKeyframes;
        for (auto& keyframe : keyframes) keyframe.mPosition = map(keyframe.mPosition);
        // Restores the ascending order: positions 1, 2 and 5 have become 9, 8 and 5, and are
        // turned into 5, 8 and 9.
        if (runsBackwards) std::reverse(keyframes.begin(), keyframes.end());
    });
    return CompoundAction::Create({CreateAction(ComponentRemapKeyframesAction{param, mapped}, kNeedsNoDataLock)});
}

}
