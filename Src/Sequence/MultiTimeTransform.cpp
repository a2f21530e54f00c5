/*
 * Chains several time transforms so that they act as one. Each member takes the time that the one
 * before it returned, and the inverse runs through them from last to first. Speeds multiply along
 * the chain, while the bounds are the tightest that any member sets. The getters without a time
 * describe only the first linear member.
 */
#include <CV/Sequence/MultiTimeTransform.h>
#include <algorithm>

namespace CV {

void MultiTimeTransform::AddTimeTransform(const ZB::ITimeTransformRef& inTimeTransform)
{
    mTimeTransforms.push_back(inTimeTransform);
}

TickTime MultiTimeTransform::TransformTime(const TickTime& inTime, bool inFirstOnly) const
{
    TickTime time = inTime;
    for (const ZB::ITimeTransformRef& member : mTimeTransforms) {
        // inFirstOnly concerns this list alone. A member that is itself a chain is always applied
        // in full.
        time = member->TransformTime(time, /*inFirstOnly=*/false);
        if (inFirstOnly) break;
    }
    return time;
}

TickTime MultiTimeTransform::InverseTransformTime(const TickTime& inTime, bool inFirstOnly) const
{
    TickTime time = inTime;
    // The count is where the way back starts: 1 for the first member alone, or 0 if there is none,
    // in which case the time comes back unchanged.
    std::size_t count = inFirstOnly ? std::min<std::size_t>(mTimeTransforms.size(), 1) : mTimeTransforms.size();
    while (count > 0) time = mTimeTransforms[--count]->InverseTransformTime(time, /*inFirstOnly=*/false);
    return time;
}

TickTime MultiTimeTransform::GetLowerTimeBound(const TickTime& inTime) const
{
    // The highest lower bound wins, and starting from zero keeps the result from being negative.
    TickTime bound = kTime_Zero;
    for (const ZB::ITimeTransformRef& member : mTimeTransforms)
        bound = std::max(bound, member->GetLowerTimeBound(inTime));
    return bound;
}

TickTime MultiTimeTransform::GetUpperTimeBound(const TickTime& inTime) const
{
    TickTime bound = kTime_Max;
    for (const ZB::ITimeTransformRef& member : mTimeTransforms)
        bound = std::min(bound, member->GetUpperTimeBound(inTime));
    return bound;
}

double MultiTimeTransform::GetSpeed(const TickTime& inTime) const
{
    double speed = 1;
    TickTime time = inTime;
    for (const ZB::ITimeTransformRef& member : mTimeTransforms) {
        // A speed can change over time, so each member is asked at the time that reaches it. If
        // the first doubles time 10 to 20, the second is asked at 20; speeds of 2 and 3 give 6.
        speed *= member->GetSpeed(time);
        time = member->TransformTime(time, /*inFirstOnly=*/false);
    }
    return speed;
}

ZB::ITimeTransformDataRef MultiTimeTransform::FindLinearMember() const
{
    for (const ZB::ITimeTransformRef& member : mTimeTransforms)
        if (const ZB::ITimeTransformDataRef linear(member); linear) return linear;
    // Stands in when no member is linear: origin zero, speed 1 and no limits. The getters below
    // can thus use the result without a check.
    return ZB::ITimeTransformDataRef(ZB::CreateTimeTransform(kTime_Zero, /*inSpeed=*/1, kTime_Min, kTime_Max));
}

TickTime MultiTimeTransform::GetOrigin() const { return FindLinearMember()->GetOrigin(); }

double MultiTimeTransform::GetSpeed() const { return FindLinearMember()->GetSpeed(); }

TickTime MultiTimeTransform::GetLowerLimit() const { return FindLinearMember()->GetLowerLimit(); }

TickTime MultiTimeTransform::GetUpperLimit() const { return FindLinearMember()->GetUpperLimit(); }

}
