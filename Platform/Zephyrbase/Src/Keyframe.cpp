/*
 * Gives access to the eases of a keyframe by direction and finds the times at which its handles
 * are shown.
 */
#include <Zephyrbase/Keyframe.h>

namespace ZB {
void TemporalEase::SetInfluence(double inInfluence)
{
    QELCORE_REQUIRE(inInfluence >= 0.0 && inInfluence <= 1.0);
    mInfluence = inInfluence;
}

const TemporalEase& KeyframeBase::GetTemporalEase(Ulvo::UInt32 inDirection) const
{
    QELCORE_REQUIRE(inDirection == kfDirection_Incoming || inDirection == kfDirection_Outgoing);
    return inDirection == kfDirection_Incoming ? mIncomingEase : mOutgoingEase;
}

TemporalEase& KeyframeBase::GetTemporalEase(Ulvo::UInt32 inDirection)
{
    // Reuses the check and choice of the const overload; the cast is allowed because this object
    // isn't const here.
    return const_cast<TemporalEase&>(std::as_const(*this).GetTemporalEase(inDirection));
}

TickTime KeyframeBase::GetIncomingHandleTime(const TickTime& inPreviousKeyframePosition) const
{
    QELCORE_REQUIRE(inPreviousKeyframePosition < mPosition);
    // A handle lies at half the influenced span. At position 1000, with the previous keyframe at
    // 600 and influence 0.5, that is 1000 - 400 * 0.5 / 2 = 900.
    return mPosition - (mPosition - inPreviousKeyframePosition) * mIncomingEase.GetInfluence() / 2.0;
}

TickTime KeyframeBase::GetOutgoingHandleTime(const TickTime& inNextKeyframePosition) const
{
    QELCORE_REQUIRE(inNextKeyframePosition > mPosition);
    return mPosition + (inNextKeyframePosition - mPosition) * mOutgoingEase.GetInfluence() / 2.0;
}
}
