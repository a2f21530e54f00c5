#pragma once

// The shape of a speed ramp: a stretch of a speed curve in which the speed changes from inVa to inVb.
// inT is the fraction of the stretch's time that has passed. inW, from 0 to 1, is how steep the change is: 0 spreads it
// evenly, and 1 is a jump. Speeds are seconds of content per second, and may be negative.
namespace CV {

/// The fraction of the change of speed that is reached. The curve is symmetric about its middle.
double TimeFunction(double inT, double inW);

/// The speed in the ramp.
double VelocityFunction(double inT, double inW, double inVa, double inVb);

/// The integral of the speed from the ramp's start. Multiplied by the ramp's duration it gives the content played.
/// A whole ramp gives the mean of the two speeds; one that turns round comes back to 0.
double RampDistance(double inT, double inW, double inVa, double inVb);

/// Whether the ramp changes the direction of play. A speed of 0 has none.
inline bool IsTurningRound(double inVa, double inVb) { return (inVa > 0 && inVb < 0) || (inVa < 0 && inVb > 0); }

}
