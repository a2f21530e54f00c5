/*
 * Measures the path between two point keyframes and caches the distance covered at evenly spaced
 * curve parameters. InitializeVelocityCache has to fill the cache before the getters for distance
 * and velocity are used, which assert this. FindDistanceIndex then leads from a distance back to a
 * part of the curve.
 */
#include <Zephyrbase/PointKeyframe.h>
#include <algorithm>
#include <cmath>

namespace ZB {
using Point = Ulvo::ParamPoint<double>;

double PointKeyframeVelocityCache::GetTotalDistance() const
{
    QELCORE_ASSERT(mInitialized);
    return mTotalDistance;
}

double PointKeyframeVelocityCache::GetAverageVelocity() const
{
    QELCORE_ASSERT(mInitialized);
    // Keyframes at the same position would divide by zero, so they count as no velocity.
    return mStartPosition == mEndPosition ? 0.0 : mTotalDistance / (mEndPosition - mStartPosition).ToSeconds();
}

Ulvo::UInt32 PointKeyframeVelocityCache::FindDistanceIndex(double inDistance) const
{
    // Takes the last entry not above inDistance: with 0, 2, 5, 9 and 14, a distance of 3 finds 5
    // as the next larger one and answers index 1. The clamp leaves two further entries after the
    // index. The entries never descend, as the search needs.
    const auto next = std::upper_bound(mDistances.begin(), mDistances.end(), inDistance) - mDistances.begin();
    return static_cast<Ulvo::UInt32>(std::clamp<std::ptrdiff_t>(next - 1, 0, mDistances.size() - 3));
}

const Point& PointKeyframe::GetSpatialTangent(Ulvo::UInt32 inDirection) const
{
    QELCORE_REQUIRE(inDirection == kfDirection_Incoming || inDirection == kfDirection_Outgoing);
    return inDirection == kfDirection_Incoming ? mIncomingTangent : mOutgoingTangent;
}

void PointKeyframe::SetSpatialTangent(Ulvo::UInt32 inDirection, const Point& inTangent)
{
    QELCORE_REQUIRE(inDirection == kfDirection_Incoming || inDirection == kfDirection_Outgoing);
    (inDirection == kfDirection_Incoming ? mIncomingTangent : mOutgoingTangent) = inTangent;
}

void InitializeVelocityCache(const PointKeyframe& inLeft, const PointKeyframe& inRight,
                             PointKeyframeVelocityCache& outCache)
{
    // The curve's derivative is a quadratic curve through three times these steps between its control points.
    const Point first = inLeft.mSpatialMode == kfInterpolation_Bezier ? inLeft.mOutgoingTangent : Point();
    const Point last = inRight.mSpatialMode == kfInterpolation_Bezier ? inRight.mIncomingTangent : Point();
    // Tangents are relative to their keyframes, so this is the step from the first inner control
    // point to the second. The step after it is the incoming tangent reversed, hence the minus in
    // getSpeed. Without tangents the step is the whole way, and from (0, 0) to (3, 4) the distance
    // comes to 5.
    const Point middle{inRight.mValue.x + last.x - inLeft.mValue.x - first.x,
                       inRight.mValue.y + last.y - inLeft.mValue.y - first.y};
    const auto getSpeed = [&](double inT) {
        const double a = 3 * (1 - inT) * (1 - inT), b = 6 * (1 - inT) * inT, c = 3 * inT * inT;
        return std::hypot(a * first.x + b * middle.x - c * last.x, a * first.y + b * middle.y - c * last.y);
    };

    // Gauss quadrature with five nodes for each part
    constexpr double kNodes[] = {0.0, 0.53846931010568309, 0.90617984593866399},
                     kWeights[] = {128.0 / 225, 0.47862867049936647, 0.23692688505618909};
    constexpr double kHalfPart = 1.0 / kCurveFittingSubdivisions;
    double distance = 0.0;
    for (std::size_t part = 0; part + 1 < outCache.mDistances.size(); ++part) {
        const double center = (2 * part + 1) * kHalfPart;
        double speed = kWeights[0] * getSpeed(center);
        // The outer nodes lie in pairs around the center and share a weight. All five weights add
        // up to 2, the width of the interval they are made for, so half the width of the part is
        // the right scale.
        for (const int i : {1, 2})
            speed +=
                kWeights[i] * (getSpeed(center - kNodes[i] * kHalfPart) + getSpeed(center + kNodes[i] * kHalfPart));
        // Stored before the part is added: an entry is the distance at the start of its part, and
        // the first is 0.
        outCache.mDistances[part] = distance;
        distance += speed * kHalfPart;
    }
    outCache.mDistances.back() = outCache.mTotalDistance = distance;
    outCache.mStartPosition = inLeft.mPosition;
    outCache.mEndPosition = inRight.mPosition;
    outCache.mInitialized = true;
}
}
