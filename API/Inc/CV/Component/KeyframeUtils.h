#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/PointKeyframe.h>

namespace CV {
// They fit a keyframe to its neighbours in the parameter. It need not be there itself.
namespace KeyframeUtils {
void ResetKeyframeTemporalEaseData(ZB::KeyframeBase& ioKeyframe);
void InitializeKeyframeTemporalEaseData(const IComponentParamRef& inParam, ZB::KeyframeBase& ioKeyframe);
void InitializeKeyframeSlopeMatchingEaseData(const IComponentParamRef& inParam,
                                             ZB::KeyframeBase& ioKeyframe); // that looks linear
void InitializeKeyframeTemporalInterpolationMode(const IComponentParamRef& inParam,
                                                 ZB::KeyframeBase& ioKeyframe); // and the ease for it
}
namespace PointKeyframeUtils {
void ResetKeyframeSpatialTangents(ZB::PointKeyframe& ioKeyframe);
void InitializeKeyframeSpatialTangents(const IComponentParamRef& inParam, ZB::PointKeyframe& ioKeyframe);
void InitializeKeyframeSpatialInterpolationMode(const IComponentParamRef& inParam,
                                                ZB::PointKeyframe& ioKeyframe); // and the tangents for it
void ForceContinuousBezierTangent(UInt32 inDirectionToKeepIntact,
                                  ZB::PointKeyframe& ioKeyframe); // the other tangent turns opposite
}
// A colour: four channels of 16 bits, the first one on top, each in 256ths. Cut off, not rounded or limited
void ConvertColorParameterToValue(UInt64 inColor, float& outFirst, float& outSecond, float& outThird, float& outFourth);
void ConvertValueToColorParameter(float inFirst, float inSecond, float inThird, float inFourth, UInt64& outColor);
}
