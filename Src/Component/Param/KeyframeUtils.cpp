/*
 * Works out how a keyframe should interpolate from the keyframes around it in a parameter, and
 * packs four color channels into one 64-bit number and back. The mode functions look up the
 * neighbours, choose a mode and flags from them, and then either fit eases or tangents for a
 * Bezier mode or reset them. Results go into the keyframe that the caller passes; nothing here
 * puts it back into the parameter, so the caller has to do that.
 */
#include "KeyframeFitting.h"
#include <CV/Component/KeyframeUtils.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/ParamTypes.h>
#include <cmath>
#include <optional>

namespace CV {
namespace {

/// A mode with its flags, temporal or spatial.
struct Interpolation {
    UInt32 mMode;
    UInt32 mFlags;
};

Interpolation GetTemporal(const ZB::KeyframeBase& inKeyframe)
{
    return {inKeyframe.mTemporalMode, inKeyframe.mTemporalFlags};
}

// The cast is unchecked, so this may be handed to ChooseInterpolation only together with point
// keyframes.
Interpolation GetSpatial(const ZB::KeyframeBase& inKeyframe)
{
    const auto& point = static_cast<const ZB::PointKeyframe&>(inKeyframe);
    return {point.mSpatialMode, point.mSpatialFlags};
}

/// Copies of the keyframes around a time.
template <class K> class NeighbourCopies {
public:
    NeighbourCopies(const IComponentParamRef& inParam, const TickTime& inTime)
    {
        // The search overwrites the time it is given with the time found, or with kTime_Invalid.
        // So inFrom is taken by value, and the caller's time stays intact for the next search.
        const auto find = [&](auto inFind, TickTime inFrom, K& outCopy) -> const K* {
            (inParam.operator->()->*inFind)(inFrom);
            if (inFrom == kTime_Invalid) return nullptr;
            inParam->GetKeyframe(inFrom, outCopy);
            return &outCopy;
        };
        // Bound by position: reordering the members of Neighbours would mix up these pointers
        // without an error.
        auto& [previous, next, beforePrevious, afterNext] = mNeighbours;
        previous = find(&IComponentParam::FindPreviousKeyframe, inTime, mPrevious);
        next = find(&IComponentParam::FindNextKeyframe, inTime, mNext);
        if (previous)
            beforePrevious = find(&IComponentParam::FindPreviousKeyframe, previous->mPosition, mBeforePrevious);
        if (next) afterNext = find(&IComponentParam::FindNextKeyframe, next->mPosition, mAfterNext);
    }
    // mNeighbours points at the copies inside this very object, so a copied object would point
    // into its source.
    NeighbourCopies(const NeighbourCopies&) = delete;
    const Neighbours<K>& Get() const { return mNeighbours; }

private:
    K mPrevious, mNext, mBeforePrevious, mAfterNext;
    Neighbours<K> mNeighbours;
};

/// Calls inFit with the keyframe as its own class and with its neighbours, if it is of a type that has eases.
template <class F> void FitEases(const IComponentParamRef& inParam, ZB::KeyframeBase& ioKeyframe, F inFit)
{
    SwitchOnParamTypeClass::SwitchOnType(ioKeyframe.GetType(), [&]<class T>() {
        using K = ParamKeyframe<T>;
        // The temporary copies live until inFit returns, so inFit must not keep pointers to them.
        // Keyframes of other types are left unchanged.
        if constexpr (kFollowsModes<T>)
            inFit(static_cast<K&>(ioKeyframe), NeighbourCopies<K>(inParam, ioKeyframe.mPosition).Get());
    });
}

/// The mode between two others, with its sub-kind as flags. The more automatic of the two prevails.
Interpolation ChooseInterpolationModeFromNeighbours(const Interpolation& inPrevious, const Interpolation& inNext)
{
    constexpr UInt32 kSubKind_Continuous = 2, kSubKind_Free = 0;
    const auto isEither = [&](UInt32 inMode) { return inPrevious.mMode == inMode || inNext.mMode == inMode; };
    // The sub-kind is the outer loop, so it outranks the side: a free Bezier before and an
    // automatic one after give automatic Bezier.
    for (const UInt32 subKind : {ZB::kKeyframeFlags_Automatic, kSubKind_Continuous, kSubKind_Free})
        for (const Interpolation& side : {inPrevious, inNext})
            if (side.mMode == ZB::kfInterpolation_Bezier && (side.mFlags & ZB::kKeyframeFlags_SubKindMask) == subKind)
                return {ZB::kfInterpolation_Bezier, subKind};

    // Bezier has been dealt with above, so Linear beside Hold gives Linear.
    if (isEither(ZB::kfInterpolation_Linear)) return {ZB::kfInterpolation_Linear, 0};
    // Here the neighbour's ramp lies on its far side: it ended at the previous keyframe or starts
    // at the next one. Between a RampStart and a RampEnd this is false, and the last line gives
    // Linear.
    const bool isBesideRamp =
        inPrevious.mMode == ZB::kfInterpolation_RampEnd || inNext.mMode == ZB::kfInterpolation_RampStart;
    if (isEither(ZB::kfInterpolation_Time) || isBesideRamp) return {ZB::kfInterpolation_Time, 0};
    return {isEither(ZB::kfInterpolation_Hold) ? ZB::kfInterpolation_Hold : ZB::kfInterpolation_Linear, 0};
}

/// The mode and flags that a keyframe takes from its neighbours; nothing when it has none.
std::optional<Interpolation> ChooseInterpolation(const ZB::KeyframeBase& inKeyframe, const ZB::KeyframeBase* inPrevious,
                                                 const ZB::KeyframeBase* inNext,
                                                 Interpolation inGet(const ZB::KeyframeBase&))
{
    if (!inPrevious && !inNext) return std::nullopt;
    // A single neighbour hands over its mode and all of its flags, not just the sub-kind.
    if (!inPrevious || !inNext) return inGet(inPrevious ? *inPrevious : *inNext);
    Interpolation chosen = ChooseInterpolationModeFromNeighbours(inGet(*inPrevious), inGet(*inNext));
    // Between two neighbours the keyframe keeps its own flags outside the sub-kind mask; the
    // sub-kind bits come from the choice alone.
    chosen.mFlags |= inGet(inKeyframe).mFlags & ~ZB::kKeyframeFlags_SubKindMask;
    return chosen;
}

// Four channels of 16 bits fill the 64. With 256 units to 1.0, a channel of 1.5 is stored as 384.
constexpr int kChannelBits = 16;
constexpr double kChannelUnit = 256;

}

void KeyframeUtils::ResetKeyframeTemporalEaseData(ZB::KeyframeBase& ioKeyframe)
{
    ioKeyframe.mIncomingEase = ioKeyframe.mOutgoingEase = ZB::TemporalEase();
}

void KeyframeUtils::InitializeKeyframeTemporalEaseData(const IComponentParamRef& inParam, ZB::KeyframeBase& ioKeyframe)
{
    FitEases(inParam, ioKeyframe, [](auto& ioTyped, const auto& inNeighbours) { FitEase(ioTyped, inNeighbours); });
}

void KeyframeUtils::InitializeKeyframeSlopeMatchingEaseData(const IComponentParamRef& inParam,
                                                            ZB::KeyframeBase& ioKeyframe)
{
    FitEases(inParam, ioKeyframe, [](auto& ioTyped, const auto& inNeighbours) { FitSlopes(ioTyped, inNeighbours); });
}

void KeyframeUtils::InitializeKeyframeTemporalInterpolationMode(const IComponentParamRef& inParam,
                                                                ZB::KeyframeBase& ioKeyframe)
{
    TickTime previousTime = ioKeyframe.mPosition, nextTime = ioKeyframe.mPosition;
    inParam->FindPreviousKeyframe(previousTime);
    inParam->FindNextKeyframe(nextTime);
    const ZB::KeyframePtr previous = previousTime == kTime_Invalid ? nullptr : inParam->GetKeyframe(previousTime);
    const ZB::KeyframePtr next = nextTime == kTime_Invalid ? nullptr : inParam->GetKeyframe(nextTime);

    // Without neighbours the keyframe becomes Linear and keeps all its temporal flags.
    const Interpolation alone{ZB::kfInterpolation_Linear, ioKeyframe.mTemporalFlags};
    const Interpolation chosen =
        ChooseInterpolation(ioKeyframe, previous.get(), next.get(), GetTemporal).value_or(alone);
    ioKeyframe.mTemporalMode = chosen.mMode;
    ioKeyframe.mTemporalFlags = chosen.mFlags;
    // Mode and flags are set before the fit, which receives the whole keyframe. Any other mode
    // gets default eases, so none are left over from an earlier Bezier.
    if (chosen.mMode == ZB::kfInterpolation_Bezier) InitializeKeyframeTemporalEaseData(inParam, ioKeyframe);
    else ResetKeyframeTemporalEaseData(ioKeyframe);
}

void PointKeyframeUtils::ResetKeyframeSpatialTangents(ZB::PointKeyframe& ioKeyframe)
{
    ioKeyframe.mIncomingTangent = ioKeyframe.mOutgoingTangent = PointValue();
}

void PointKeyframeUtils::InitializeKeyframeSpatialTangents(const IComponentParamRef& inParam,
                                                           ZB::PointKeyframe& ioKeyframe)
{
    FitTangents(ioKeyframe, NeighbourCopies<ZB::PointKeyframe>(inParam, ioKeyframe.mPosition).Get());
}

void PointKeyframeUtils::InitializeKeyframeSpatialInterpolationMode(const IComponentParamRef& inParam,
                                                                    ZB::PointKeyframe& ioKeyframe)
{
    const NeighbourCopies<ZB::PointKeyframe> copies(inParam, ioKeyframe.mPosition);
    const Neighbours<ZB::PointKeyframe>& neighbours = copies.Get();
    // Unlike the temporal mode, which falls back to Linear, a lone point gets an automatic Bezier.
    const Interpolation alone{ZB::kfInterpolation_Bezier, ZB::kKeyframeFlags_Automatic};
    const Interpolation chosen =
        ChooseInterpolation(ioKeyframe, neighbours.mPrevious, neighbours.mNext, GetSpatial).value_or(alone);
    ioKeyframe.mSpatialMode = chosen.mMode;
    ioKeyframe.mSpatialFlags = chosen.mFlags;
    if (chosen.mMode == ZB::kfInterpolation_Bezier) FitTangents(ioKeyframe, neighbours);
    else ResetKeyframeSpatialTangents(ioKeyframe);
}

// Turns the other tangent to point exactly opposite to the kept one, while it keeps its own
// length. With (3, 4) kept and (0, 10) on the other side, the scale is 10 / 5 = 2 and the other
// becomes (-6, -8).
void PointKeyframeUtils::ForceContinuousBezierTangent(UInt32 inDirectionToKeepIntact, ZB::PointKeyframe& ioKeyframe)
{
    QELCORE_REQUIRE(inDirectionToKeepIntact == ZB::kfDirection_Incoming ||
                    inDirectionToKeepIntact == ZB::kfDirection_Outgoing);
    const bool keepsIncoming = inDirectionToKeepIntact == ZB::kfDirection_Incoming;
    PointValue& other = keepsIncoming ? ioKeyframe.mOutgoingTangent : ioKeyframe.mIncomingTangent;
    PointValue kept = ioKeyframe.GetSpatialTangent(inDirectionToKeepIntact);
    // This changes the local copy alone; the keyframe's own tangent stays zero. It also prevents a
    // division by zero below.
    if (kept == PointValue()) kept.y = 1; // without a length it counts as pointing along y

    const double scale = std::hypot(other.x, other.y) / std::hypot(kept.x, kept.y);
    other = {-kept.x * scale, -kept.y * scale};
}

void ConvertColorParameterToValue(UInt64 inColor, float& outFirst, float& outSecond, float& outThird, float& outFourth)
{
    // The fourth channel sits in the lowest 16 bits, so the channels are read from last to first.
    for (float* const channel : {&outFourth, &outThird, &outSecond, &outFirst}) {
        *channel = static_cast<float>(static_cast<UInt16>(inColor) / kChannelUnit);
        inColor >>= kChannelBits;
    }
}

void ConvertValueToColorParameter(float inFirst, float inSecond, float inThird, float inFourth, UInt64& outColor)
{
    outColor = 0;
    for (const float channel : {inFirst, inSecond, inThird, inFourth}) {
        // The remainder lies between -65536 and 65536, which fits SInt32, and the cast to 16 bits
        // wraps negative ones. So 257 gives 65792, then 256, and reads back as 1; -1 gives -256,
        // then 65280, and reads back as 255.
        const SInt32 wrapped = ToCurveNumber<SInt32>(std::fmod(channel * kChannelUnit, 1 << kChannelBits));
        outColor = outColor << kChannelBits | static_cast<UInt16>(wrapped);
    }
}

}
