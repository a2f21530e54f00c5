#pragma once
#include "KnownEffects.h"
#include <CV/Component/IComponentParam.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/Keyframe.h>

// How the parameters of a component follow from what its filter says about them.
namespace CV {
/// The codes of a host's controls that mean something to an effect, beside those of ParamControlType.
enum FilterControlType : SInt32 {
    kFilterControl_Point = 6,
    kFilterControl_Data = 9,
    kFilterControl_CheckBoxOrData = 10,
    kFilterControl_Group = 11,
};

/// Answers the filter's number of parameters. More than any effect has is nonsense, and violates a contract.
template <class Filter> UInt32 GetFilterParamCount(const InterfaceRef<Filter>& inFilter)
{
    constexpr UInt32 kMaxFilterParams = 1 << 16;
    const UInt32 count = inFilter->GetNumParameters();
    QELCORE_REQUIRE(count <= kMaxFilterParams, "A filter claims more parameters than any effect has.");
    return count;
}

/// Answers one parameter for each of the filter's, with its name, bounds and control. Those of inStored that still fit
/// are among them, each once, with their values; the others are new. If the filter throws, no value has changed.
ComponentParams FitParamsToFilter(const ComponentParams& inStored, const IVideoFilterRef& inFilter, ParamReuse inReuse);

/// Gives the parameters that hold data whoever blends it for the filter.
void AttachArbData(const ComponentParams& inParams, const IVideoFilterRef& inFilter, SInt32 inVideoFilterType);

/// Makes the action that gives a parameter the filter's default value: see CreateSetOrKeyAction.
IActionRef CreateResetParamAction(const IComponentParamRef& inParam, const IVideoFilterRef& inFilter,
                                  const TickTime& inTime, UInt32 inIndex);
/// Makes the action that adds or updates the keyframe or, without inAsKeyframe, sets the start value to its value.
IActionRef CreateSetOrKeyAction(const IComponentParamRef& inParam, const ZB::KeyframeBase& inKeyframe,
                                bool inAsKeyframe);

/// Old documents hold a point as two fixed-point numbers in a 64-bit parameter. Answers the point parameter for it.
IComponentParamRef ConvertOldPointParam(const IComponentParamRef& inOldParam);
}
