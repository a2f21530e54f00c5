/*
 * Makes a windowed sinc low-pass filter as a table with one row of weights for each place between
 * two frames, and applies it as a weighted sum. The constructor does the costly mathematics once;
 * GetSample only reads the table. If the number of places is known and at most 1024, each has its
 * own row, otherwise the result is interpolated between two neighbouring rows.
 */
#include "ResamplerKernel.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace SN {
namespace {
constexpr Ulvo::UInt32 kMaxSteps = 1024;
constexpr double kMaxStep = 128; // beyond it the filter would only take memory
}

ResamplerKernel::ResamplerKernel(double inStep, Ulvo::UInt64 inNumPlaces)
    : mIsExact(inNumPlaces != 0 && inNumPlaces <= kMaxSteps)
{
    using std::numbers::pi;
    // A step below 1 counts as 1, since raising the rate needs no lower cut-off than the source
    // has.
    const double step = std::clamp(inStep, 1.0, kMaxStep);
    mHalfLength = static_cast<Ulvo::UInt32>(std::ceil(32 * step));
    // A longer filter changes more slowly.
    mNumSteps = static_cast<Ulvo::UInt32>(mIsExact ? double(inNumPlaces) : std::ceil(kMaxSteps / step));

    std::vector<double> curve(mHalfLength * mNumSteps + 1); // one side of the impulse response; the last value is 0
    for (std::size_t i = 0; i + 1 < curve.size(); ++i) {
        const double x = double(i) / mNumSteps, end = x / mHalfLength;
        // At 0 the quotient would be 0/0, so its limit is used. The window is not scaled to a peak
        // of 1, because the division by the row's sum removes any constant factor.
        const double sinc = i == 0 ? 0.95 / step : std::sin(0.95 * pi * x / step) / (pi * x);
        curve[i] = sinc * std::cyl_bessel_i(0.0, 9 * std::sqrt(1 - end * end));
    }
    // Interpolation reads row + 1, so it needs one row more: with 1024 steps, place 0.9999 uses
    // rows 1023 and 1024. inPlace must stay below 1.
    const Ulvo::UInt32 length = 2 * mHalfLength, numRows = mIsExact ? mNumSteps : mNumSteps + 1;
    mRows.resize(std::size_t(length) * numRows);
    std::vector<double> weights(length);
    for (Ulvo::UInt32 row = 0; row < numRows; ++row) {
        double sum = 0;
        for (Ulvo::UInt32 i = 0; i < length; ++i)
            sum += weights[i] =
                curve[static_cast<std::size_t>(std::abs((Ulvo::SInt64(i) - mHalfLength + 1) * mNumSteps - row))];
        for (Ulvo::UInt32 i = 0; i < length; ++i)
            mRows[std::size_t(length) * row + i] = static_cast<float>(weights[i] / sum);
    }
}

float ResamplerKernel::GetSample(const float* inFrames, double inPlace) const
{
    const double place = inPlace * mNumSteps;
    // Rounded, since a product just under 5 would otherwise be cut to row 4.
    if (mIsExact) return Sum(inFrames, static_cast<std::size_t>(std::lround(place)));
    const auto row = static_cast<std::size_t>(place);
    const float first = Sum(inFrames, row), second = Sum(inFrames, row + 1);
    return first + (second - first) * static_cast<float>(place - double(row));
}

float ResamplerKernel::Sum(const float* inFrames, std::size_t inRow) const
{
    const std::size_t length = 2 * std::size_t(mHalfLength);
    const float* const weights = mRows.data() + inRow * length;
    float sums[8] = {}; // side by side, so that the compiler can use vectors
    std::size_t i = 0;
    for (; i + 8 <= length; i += 8)
        for (std::size_t k = 0; k < 8; ++k) sums[k] += inFrames[i + k] * weights[i + k];
    for (; i < length; ++i) sums[0] += inFrames[i] * weights[i];
    return ((sums[0] + sums[1]) + (sums[2] + sums[3])) + ((sums[4] + sums[5]) + (sums[6] + sums[7]));
}
}
