#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/PointKeyframe.h>

namespace CV {

/// These fit a keyframe to those before and after its time in a parameter, which is only read. The keyframe need not
/// be in the parameter. Only keyframes of SInt32, UInt32, float, double and points have eases to fit.
namespace KeyframeUtils {

/// Gives the keyframe the eases that a new one has.
void ResetKeyframeTemporalEaseData(ZB::KeyframeBase& ioKeyframe);

/// Gives the keyframe the eases of an automatic Bezier curve: one speed on both sides.
void InitializeKeyframeTemporalEaseData(const IComponentParamRef& inParam, ZB::KeyframeBase& ioKeyframe);

/// Gives the keyframe the eases with which a Bezier curve leaves it straight towards each neighbour.
void InitializeKeyframeSlopeMatchingEaseData(const IComponentParamRef& inParam, ZB::KeyframeBase& ioKeyframe);

/// Chooses the keyframe's mode from those of its neighbours, and gives it the eases for that mode.
void InitializeKeyframeTemporalInterpolationMode(const IComponentParamRef& inParam, ZB::KeyframeBase& ioKeyframe);

}

/// These shape the path through a keyframe of a point parameter, which is only read.
namespace PointKeyframeUtils {

/// Makes both tangents zero.
void ResetKeyframeSpatialTangents(ZB::PointKeyframe& ioKeyframe);

/// Lays the tangents parallel to the line from the previous point to the next one.
void InitializeKeyframeSpatialTangents(const IComponentParamRef& inParam, ZB::PointKeyframe& ioKeyframe);

/// Chooses the keyframe's spatial mode from those of its neighbours, and gives it the tangents for that mode.
void InitializeKeyframeSpatialInterpolationMode(const IComponentParamRef& inParam, ZB::PointKeyframe& ioKeyframe);

/// Turns the other tangent so that it points away from that of the given ZB::KeyframeDirection. It keeps its length.
void ForceContinuousBezierTangent(UInt32 inDirectionToKeepIntact, ZB::PointKeyframe& ioKeyframe);

}

/// Unpacks a colour: four channels of 16 bits, the first one on top, each counting 256ths.
void ConvertColorParameterToValue(UInt64 inColor, float& outFirst, float& outSecond, float& outThird, float& outFourth);

/// Packs a colour. Channels are cut off, not rounded, and wrap round outside 0 to 256.
void ConvertValueToColorParameter(float inFirst, float inSecond, float inThird, float inFourth, UInt64& outColor);

}
