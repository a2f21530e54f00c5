#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// The action factories of every kind of parameter. They know no type of value, and so are compiled once.
class ComponentParamEditorImpl : public IComponentParamEditor {
public:
    using Interfaces = Ulvo::InterfaceList<ComponentParamEditorImpl, IComponentParamEditor>;

    IActionRef CreateSetTimeVaryingAction(bool inTimeVarying) override;
    IActionRef CreateSetLockedAction(bool inLocked) override;
    IActionRef CreateSetValueAction(const ZB::KeyframeBase& inKeyframe) override;
    IActionRef CreateAddKeyframeAction(const ZB::KeyframePtr& inKeyframe) override;
    IActionRef CreateAddKeyframeAction(const ZB::KeyframeBase& inKeyframe) override;
    IActionRef CreateAddKeyframeVectorAction(const ZB::KeyframeVectorBase& inKeyframes) override;
    IActionRef CreateRemoveKeyframeAction(const TickTime& inTime) override;
    IActionRef CreateRemoveKeyframeRangeAction(const TickTime& inStart, const TickTime& inEnd) override;
    IActionRef CreateUpdateKeyframeAction(const ZB::KeyframePtr& inKeyframe) override;
    IActionRef CreateUpdateKeyframeAction(const ZB::KeyframeBase& inKeyframe) override;
    IActionRef CreateMoveKeyframeAction(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime,
                                        double inValueDelta) override;
    IActionRef CreateMoveSegmentAction(const TickTime& inTime, double inValueDelta) override;
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset) override;
    IActionRef CreateRestoreKeyframeAction(const TickTime& inTime) override;
    IActionRef CreateRemapKeyframeTimesAction(const ZB::ITimeTransformRef& inFromTimeTransform,
                                              const ZB::ITimeTransformRef& inToTimeTransform) override;
    IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) override;

protected:
    enum class Medium : bool { kVideo, kAudio };

    ComponentParamEditorImpl(ZB::ParamType inType, Medium inMedium) : mType(inType), mMedium(inMedium) {}
    bool IsAudio() const { return mMedium == Medium::kAudio; }

    /// The contract of all that take a value. inArgument is the left side of its report: "inKeyframe.GetType()".
    void CheckType(ZB::ParamType inType, const char* inArgument) const;

    /// The same contract, where the report calls the parameter's type "GetType()" for every kind.
    void CheckCoreType(ZB::ParamType inType, const char* inArgument) const;

private:
    /// What the reports of this kind of parameter have before the names of its operations.
    const char* GetReportPrefix() const;

    const ZB::ParamType mType;
    const Medium mMedium;
};

}
