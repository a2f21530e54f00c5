/*
 * Builds slider and switch audio parameters by filling in the arguments that are fixed for them,
 * and copies or shifts keyframes whose value type is known only at run time. The keyframe
 * functions read the type code from the object, have SwitchOnParamTypeClass turn it into a type T,
 * and cast the base reference to the class for T. That cast is unchecked, so the code must agree
 * with the object's real class.
 */
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/ParamTypes.h>

namespace CV {

IComponentParamRef CreateFloatAudioComponentParam(const ImmutableString& inName, const ImmutableString& inUnits,
                                                  const ZB::ParamValuePtr& inControl, float inLowerBound,
                                                  float inUpperBound, bool inRangeLocked, bool inIsInverted)
{
    return CreateAudioComponentParam(ZB::kParamType_Float32, inName, inUnits, inControl,
                                     ZB::ParamValue<float>(inLowerBound), ZB::ParamValue<float>(inUpperBound),
                                     inRangeLocked, inIsInverted, kParamControlType_Slider);
}

IComponentParamRef CreateBoolAudioComponentParam(const ImmutableString& inName, const ZB::ParamValuePtr& inControl)
{
    return CreateAudioComponentParam(ZB::kParamType_Bool, inName, /*inUnits=*/{}, inControl,
                                     ZB::ParamValue<bool>(false), ZB::ParamValue<bool>(true), /*inRangeLocked=*/false,
                                     /*inIsInverted=*/false, kParamControlType_Switch);
}

ZB::KeyframePtr CopyKeyframe(const ZB::KeyframeBase& inKeyframe)
{
    return SwitchOnParamTypeClass::SwitchOnType(inKeyframe.GetType(), [&]<class T>() -> ZB::KeyframePtr {
        // Copying through the concrete type keeps the value and the eases, which a copy of the
        // base would slice off.
        return std::make_shared<ParamKeyframe<T>>(static_cast<const ParamKeyframe<T>&>(inKeyframe));
    });
}

ZB::KeyframeVectorPtr CopyKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes)
{
    return SwitchOnParamTypeClass::SwitchOnType(inKeyframes.GetParamType(), [&]<class T>() -> ZB::KeyframeVectorPtr {
        using Vector = ZB::KeyframeVector<ParamKeyframe<T>>;
        return std::make_shared<Vector>(static_cast<const Vector&>(inKeyframes));
    });
}

bool AddToKeyframeValue(ZB::KeyframeBase& ioKeyframe, double inDelta)
{
    return SwitchOnParamTypeClass::SwitchOnType(ioKeyframe.GetType(), [&]<class T>() {
        T& value = static_cast<ParamKeyframe<T>&>(ioKeyframe).mValue;
        const T before = value;
        // A bool counts as 0 or 1 here: true with a delta of -0.4 gives 0.6 and stays true, with
        // -0.6 it gives 0.4 and turns false.
        if constexpr (std::is_same_v<T, bool>) value = before + inDelta >= 0.5;
        else if constexpr (kIsCurveNumber<T> && std::is_signed_v<T>) value = ToCurveNumber<T>(before + inDelta);
        // Compared after the conversion, so an SInt32 of 5 with a delta of 0.4 is cut back to 5
        // and counts as unchanged.
        return value != before;
    });
}

}
