/*
 * Makes parameters when the type is known only as a run-time code, and turns such a code into a
 * C++ type for templated code. Failure shows in two ways: the video maker and SwitchOnType throw,
 * while the audio makers that take a type return an empty reference, which the caller has to test
 * for. The keyframe helpers at the end work through base classes, for callers that do not know the
 * value's type.
 */
#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <Zephyrbase/BinaryData.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/ParamValue.h>
#include <qelcore/Debug.h>

namespace CV {
IComponentParamRef CreateVideoComponentParam(SInt32 inType); // ZB::ParamType; any other code is reported, and throws -1
IComponentParamRef CreatePointComponentParam();
IComponentParamRef CreateTimeComponentParam(); // for time remappings
IComponentParamRef CreateAudioComponentParam(
    SInt32 inType); // both: float or bool; any other type is reported and gives an empty reference
// As in ReplaceControl, inControl is the object that holds the value of the user's control, and it
// is shared.
IComponentParamRef CreateAudioComponentParam(SInt32 inType, const ImmutableString& inName,
                                             const ImmutableString& inUnits, const ZB::ParamValuePtr& inControl,
                                             const ZB::ParamValueBase& inLowerBound,
                                             const ZB::ParamValueBase& inUpperBound, bool inRangeLocked,
                                             bool inIsInverted, SInt32 inControlType);
IComponentParamRef CreateFloatAudioComponentParam(const ImmutableString& inName, const ImmutableString& inUnits,
                                                  const ZB::ParamValuePtr& inControl, float inLowerBound,
                                                  float inUpperBound, bool inRangeLocked,
                                                  bool inIsInverted); // control type 2
IComponentParamRef CreateBoolAudioComponentParam(const ImmutableString& inName,
                                                 const ZB::ParamValuePtr& inControl); // control type 4

struct SwitchOnParamTypeClass { // calls one template for the type that a code stands for
    // All ten calls are compiled whatever inType is, so inCall must accept every type listed and
    // return the same type for each. For example, a generic lambda that returns sizeof(T) gives 8
    // for kParamType_Float64.
    template <class F> static decltype(auto) SwitchOnType(SInt32 inType, F&& inCall)
    {
        switch (inType) {
        // The word template is needed because F is a template parameter; without it the < would be
        // read as less-than.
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
        // Where the assertion lets the program go on, this keeps the function from ending without
        // a value. It throws an int, so a handler for std::exception does not catch it.
        throw -1;
    }
};

// Copying through the base class itself would cut off the typed value, hence a function that
// returns a pointer.
ZB::KeyframePtr CopyKeyframe(const ZB::KeyframeBase& inKeyframe);
ZB::KeyframeVectorPtr CopyKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes);
// A double holds every whole number exactly only up to 2^53, so a larger delta for a 64-bit
// integer may be rounded before it gets here.
bool AddToKeyframeValue(ZB::KeyframeBase& ioKeyframe, double inDelta); // false: its type takes none
}
