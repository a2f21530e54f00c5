#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <Zephyrbase/BinaryData.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/ParamValue.h>
#include <qelcore/Debug.h>

// A new parameter is time varying, has no keyframes, and its start value is 0.
namespace CV {

/// A parameter of a video effect, for any ZB::ParamType. Another code is reported, and throws -1.
IComponentParamRef CreateVideoComponentParam(SInt32 inType);

IComponentParamRef CreatePointComponentParam();
IComponentParamRef CreateArbVideoComponentParam();

/// The parameter of a speed curve.
IComponentParamRef CreateTimeComponentParam();

/// An audio parameter of float or bool values. Another type is reported, and gives an empty reference.
IComponentParamRef CreateAudioComponentParam(SInt32 inType);

/// An audio parameter that is ready for use. It shares inControl, whose value becomes its start value.
/// The bounds become its UI bounds too.
IComponentParamRef CreateAudioComponentParam(SInt32 inType, const ImmutableString& inName,
                                             const ImmutableString& inUnits, const ZB::ParamValuePtr& inControl,
                                             const ZB::ParamValueBase& inLowerBound,
                                             const ZB::ParamValueBase& inUpperBound, bool inRangeLocked,
                                             bool inIsInverted, SInt32 inControlType);

/// An audio parameter that is shown as a slider.
IComponentParamRef CreateFloatAudioComponentParam(const ImmutableString& inName, const ImmutableString& inUnits,
                                                  const ZB::ParamValuePtr& inControl, float inLowerBound,
                                                  float inUpperBound, bool inRangeLocked, bool inIsInverted);

/// An audio parameter that is shown as a switch.
IComponentParamRef CreateBoolAudioComponentParam(const ImmutableString& inName, const ZB::ParamValuePtr& inControl);

/// Turns a ZB::ParamType into a type, so that what depends on it is written once:
///     SwitchOnParamTypeClass::SwitchOnType(param->GetType(), [&]<class T>() { ... });
/// Another code is reported, and throws -1.
struct SwitchOnParamTypeClass {
    template <class F> static decltype(auto) SwitchOnType(SInt32 inType, F&& inCall)
    {
        switch (inType) {
        case ZB::kParamType_Int32: return inCall.template operator()<SInt32>();
        case ZB::kParamType_UInt32: return inCall.template operator()<UInt32>();
        case ZB::kParamType_Int64: return inCall.template operator()<SInt64>();
        case ZB::kParamType_UInt64: return inCall.template operator()<UInt64>();
        case ZB::kParamType_Float32: return inCall.template operator()<float>();
        case ZB::kParamType_Float64: return inCall.template operator()<double>();
        case ZB::kParamType_String: return inCall.template operator()<UTF16String>();
        case ZB::kParamType_Bool: return inCall.template operator()<bool>();
        case ZB::kParamType_ArbData: return inCall.template operator()<ZB::BinaryData>();
        case ZB::kParamType_Point: return inCall.template operator()<Ulvo::ParamPoint<double>>();
        }
        QELCORE_ASSERT(false, "SwitchOnParamTypeClass(): unrecognized type.");
        throw -1;
    }
};

ZB::KeyframePtr CopyKeyframe(const ZB::KeyframeBase& inKeyframe);
ZB::KeyframeVectorPtr CopyKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes);

/// Adds to the value of an SInt32, float, double or bool keyframe, and answers whether the value changed.
/// An integer is cut off, and a bool is true from 0.5 on. Values of other types stay as they are.
bool AddToKeyframeValue(ZB::KeyframeBase& ioKeyframe, double inDelta);

}
