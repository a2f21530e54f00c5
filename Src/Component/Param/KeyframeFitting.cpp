/*
 * Derives the eases and tangents of a keyframe from the keyframes around it. FitPath and FitPace
 * read the modes and flags and decide whether anything is to be fitted, while FitTangents, FitEase
 * and FitSlopes do the work without asking. For numbers a speed is the signed slope between two
 * values, for points it is the average speed along the measured path. That path is bent by the
 * tangents at both of its ends, so the tangents of the neighbours must be final before the eases
 * of a point are fitted.
 */
#include "KeyframeFitting.h"
#include <Component/Param/ParamTypes.h>

namespace CV {
namespace {

constexpr double kAutomaticInfluence = 1.0 / 3;
constexpr double kSlopeInfluence = 1.0 / 6;

// With tangents of a sixth of the chord between the neighbours, the path is a uniform Catmull-Rom spline.
constexpr double kChordsPerTangent = 6;

// Where this is false, FitEase and FitSlopes do nothing, yet FitPace still answers true: its
// answer is about the modes, not about what was written.
template <class K> constexpr bool kHasEases = kFollowsModes<decltype(K::mValue)>;

void SetEase(ZB::TemporalEase& outEase, double inSpeed, double inInfluence)
{
    outEase.mSpeed = inSpeed;
    outEase.SetInfluence(inInfluence);
}

template <class T> double GetAverageSpeed(const ZB::Keyframe<T>& inFirst, const ZB::Keyframe<T>& inSecond)
{
    return SegmentSpeed(inFirst, inSecond);
}

// The path is measured anew into a local cache, so the speed follows the tangents as they are now,
// and not a cache that the keyframe may hold from before an edit.
double GetAverageSpeed(const ZB::PointKeyframe& inFirst, const ZB::PointKeyframe& inSecond)
{
    ZB::PointKeyframeVelocityCache path;
    ZB::InitializeVelocityCache(inFirst, inSecond, path);
    return path.GetAverageVelocity();
}

// Between two neighbours the keyframe's own value plays no part: with 0 one second before and 10
// one second after, the speed is 5 per second. A peak between equal neighbours gets 0 and so stays
// flat. At an end, half the slope of the one segment is used.
template <class T>
double GetAutomaticSpeed(const ZB::Keyframe<T>& inKeyframe, const Neighbours<ZB::Keyframe<T>>& inNeighbours)
{
    const auto* const previous = inNeighbours.mPrevious;
    const auto* const next = inNeighbours.mNext;
    if (previous && next) return SegmentSpeed(*previous, *next);
    if (previous) return SegmentSpeed(*previous, inKeyframe) / 2;
    return next ? SegmentSpeed(inKeyframe, *next) / 2 : 0;
}

// Between two paths the speed lies between theirs. At an end it continues the trend of the two nearest ones.
double GetPathSpeed(const ZB::PointKeyframe& inKeyframe, const Neighbours<ZB::PointKeyframe>& inNeighbours)
{
    // The names are bound in the order in which Neighbours declares its members. All have the same
    // type, so a changed order there would swap them without an error.
    const auto [previous, next, beforePrevious, afterNext] = inNeighbours;
    const double incoming = previous ? GetAverageSpeed(*previous, inKeyframe) : 0;
    const double outgoing = next ? GetAverageSpeed(inKeyframe, *next) : 0;
    const TickTime time = inKeyframe.mPosition;
    if (previous && next) {
        // The nearer path weighs more. With keyframes at 0, 1 and 4 seconds and speeds of 8 and
        // then 4, the fraction is 0.25 and the speed 7.
        const double fraction = (time - previous->mPosition) / (next->mPosition - previous->mPosition);
        return incoming + (outgoing - incoming) * fraction;
    }
    if (next && afterNext) {
        // There is no previous keyframe here. With keyframes at 0, 1 and 3 seconds and speeds of 6
        // and then 4, the ratio is 0.5 and the trend leads back to 7.
        const double ratio = (next->mPosition - time) / (afterNext->mPosition - next->mPosition);
        return outgoing + (outgoing - GetAverageSpeed(*next, *afterNext)) * ratio;
    }
    if (previous && beforePrevious) {
        const double ratio = (time - previous->mPosition) / (previous->mPosition - beforePrevious->mPosition);
        return incoming + (incoming - GetAverageSpeed(*beforePrevious, *previous)) * ratio;
    }
    return next ? outgoing : incoming;
}

double GetAutomaticSpeed(const ZB::PointKeyframe& inKeyframe, const Neighbours<ZB::PointKeyframe>& inNeighbours)
{
    const double speed = GetPathSpeed(inKeyframe, inNeighbours);
    // A continued trend can fall below zero, as 2 + (2 - 10) * 1 = -6 does, but a speed along a
    // path has no sign.
    return speed > 0 ? speed : 0;
}

bool IsAutomaticBezier(UInt32 inMode, UInt32 inFlags)
{
    return inMode == ZB::kfInterpolation_Bezier && (inFlags & ZB::kKeyframeFlags_Automatic) != 0;
}

}

template <class K> void FitEase(K& ioKeyframe, const Neighbours<K>& inNeighbours)
{
    if constexpr (kHasEases<K>) {
        SetEase(ioKeyframe.mIncomingEase, GetAutomaticSpeed(ioKeyframe, inNeighbours), kAutomaticInfluence);
        ioKeyframe.mOutgoingEase = ioKeyframe.mIncomingEase;
    }
}

template <class K> void FitSlopes(K& ioKeyframe, const Neighbours<K>& inNeighbours)
{
    if constexpr (kHasEases<K>) {
        // A side without a neighbour gets speed 0.
        const double incoming = inNeighbours.mPrevious ? GetAverageSpeed(*inNeighbours.mPrevious, ioKeyframe) : 0;
        const double outgoing = inNeighbours.mNext ? GetAverageSpeed(ioKeyframe, *inNeighbours.mNext) : 0;
        SetEase(ioKeyframe.mIncomingEase, incoming, kSlopeInfluence);
        SetEase(ioKeyframe.mOutgoingEase, outgoing, kSlopeInfluence);
    }
}

void FitTangents(ZB::PointKeyframe& ioKeyframe, const Neighbours<ZB::PointKeyframe>& inNeighbours)
{
    const PointValue point = ioKeyframe.mValue;
    // A missing neighbour is replaced by the point itself. Its side then gets no tangent, and the
    // chord for the other side shrinks to the one segment that exists.
    const PointValue from = inNeighbours.mPrevious ? inNeighbours.mPrevious->mValue : point;
    const PointValue to = inNeighbours.mNext ? inNeighbours.mNext->mValue : point;
    const auto getTangent = [](const PointValue& inFrom, const PointValue& inTo) {
        return PointValue{(inTo.x - inFrom.x) / kChordsPerTangent, (inTo.y - inFrom.y) / kChordsPerTangent};
    };

    // A point that rests has no tangent on that side, or it would run through a loop.
    ioKeyframe.mIncomingTangent = point == from ? PointValue() : getTangent(to, from);
    // Tangents are offsets from the point, and the incoming one points backwards. For x values of
    // 0, 6 and 18 the chord is 18, which gives -3 and 3.
    ioKeyframe.mOutgoingTangent = point == to ? PointValue() : getTangent(from, to);
}

bool FitPath(ZB::PointKeyframe& ioKeyframe, const Neighbours<ZB::PointKeyframe>& inNeighbours)
{
    if (!IsAutomaticBezier(ioKeyframe.mSpatialMode, ioKeyframe.mSpatialFlags)) return false;
    FitTangents(ioKeyframe, inNeighbours);
    return true;
}

template <class K> bool FitPace(K& ioKeyframe, const Neighbours<K>& inNeighbours)
{
    // Only the outgoing ease is set, because the incoming one belongs to the segment before, which
    // this keyframe's hold doesn't govern.
    if (ioKeyframe.mTemporalMode == ZB::kfInterpolation_Hold) SetEase(ioKeyframe.mOutgoingEase, 0, kAutomaticInfluence);
    else if (ioKeyframe.mTemporalMode == ZB::kfInterpolation_Linear) FitSlopes(ioKeyframe, inNeighbours);
    else if (IsAutomaticBezier(ioKeyframe.mTemporalMode, ioKeyframe.mTemporalFlags)) FitEase(ioKeyframe, inNeighbours);
    else return false;
    return true;
}

#define CV_INSTANTIATE(T)                                                                                              \
    template void FitEase(ParamKeyframe<T>&, const Neighbours<ParamKeyframe<T>>&);                                     \
    template void FitSlopes(ParamKeyframe<T>&, const Neighbours<ParamKeyframe<T>>&);                                   \
    template bool FitPace(ParamKeyframe<T>&, const Neighbours<ParamKeyframe<T>>&);
// The templates are defined in this source file, so other files can link only against the types
// instantiated here.
CV_FOR_EACH_PARAM_TYPE(CV_INSTANTIATE)
#undef CV_INSTANTIATE

}
