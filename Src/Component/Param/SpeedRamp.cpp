#include "SpeedRamp.h"
#include <algorithm>
#include <cmath>
#include <qelcore/Debug.h>

namespace CV {
namespace {

/// Infinite for a jump, which makes every power of a fraction 0.
double GetExponent(double inW) { return inW < 1 ? 1 / (1 - inW) : INFINITY; }

/// The integral of (s / inLength)^inExponent from 0 to inT. Written with the fraction, no power in it can overflow.
double IntegratePower(double inT, double inLength, double inExponent)
{
    return inT > 0 ? inT * std::pow(std::min(inT / inLength, 1.0), inExponent) / (inExponent + 1) : 0;
}

/// The distance in the half of an eased ramp that leaves inVa.
double RampEaseInDistance(double inT, double inW, double inVa, double inVb)
{
    return inVa * inT + (inVb - inVa) / 2 * IntegratePower(inT, 0.5, GetExponent(inW));
}

/// The distance from the middle of an eased ramp on. That half is the first one of the ramp played backwards.
double RampEaseOutDistance(double inT, double inW, double inVa, double inVb)
{
    return RampEaseInDistance(0.5, inW, inVb, inVa) - RampEaseInDistance(1 - inT, inW, inVb, inVa);
}

/// Where a ramp that turns round stands still. The slower side lasts longer, so that the distances cancel.
double GetTurningPoint(double inVa, double inVb) { return inVb / (inVb - inVa); }

/// The distance while the speed falls from inVa to 0.
double RampStopDistance(double inT, double inW, double inVa, double inVb)
{
    return inVa * (inT - IntegratePower(inT, GetTurningPoint(inVa, inVb), GetExponent(inW)));
}

/// The distance from the turning point on, while the speed rises from 0 to inVb.
double RampRestartDistance(double inT, double inW, double inVa, double inVb)
{
    return RampStopDistance(GetTurningPoint(inVb, inVa), inW, inVb, inVa) - RampStopDistance(1 - inT, inW, inVb, inVa);
}

}

double TimeFunction(double inT, double inW)
{
    QELCORE_ASSERT((inW >= 0) && (inW <= 1.0), "The steepness of a ramp is out of range.");
    if (inW == 0 || inT == 0.5) return inT;
    const double rest = std::pow(2 * std::min(inT, 1 - inT), GetExponent(inW)) / 2;
    return inT < 0.5 ? rest : 1 - rest;
}

double VelocityFunction(double inT, double inW, double inVa, double inVb)
{
    if (!IsTurningRound(inVa, inVb)) return inVa + TimeFunction(inT, inW) * (inVb - inVa);

    constexpr double kStep = 0.0001, kLastStep = 0.9999;
    if (inT <= kStep) return inVa;
    if (inT >= kLastStep) return inVb;
    return (RampDistance(inT + kStep, inW, inVa, inVb) - RampDistance(inT, inW, inVa, inVb)) / kStep;
}

double RampDistance(double inT, double inW, double inVa, double inVb)
{
    if (IsTurningRound(inVa, inVb)) {
        const double turn = GetTurningPoint(inVa, inVb);
        if (inT <= turn) return RampStopDistance(inT, inW, inVa, inVb);
        return RampStopDistance(turn, inW, inVa, inVb) + RampRestartDistance(inT, inW, inVa, inVb);
    }
    if (inT <= 0.5) return RampEaseInDistance(inT, inW, inVa, inVb);
    return RampEaseInDistance(0.5, inW, inVa, inVb) + RampEaseOutDistance(inT, inW, inVa, inVb);
}

}
