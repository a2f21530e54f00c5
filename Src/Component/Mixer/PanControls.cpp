/*
 * Turns the stored values of the mixer's parameters into the text for the user, with two decimals;
 * the values themselves stay linear.
 */
#include <Component/Mixer/PanControls.h>
#include <cmath>
#include <qelcore/String.h>

namespace CV {

static constexpr double kPercent = 100;

static UTF16String FormatValue(double inValue, bool inWithPlus = false)
{
    constexpr int kDecimals = 2;
    return (inWithPlus ? u"+" : u"") + qelcore::utility::NumberToString(inValue, kDecimals);
}

UTF16String PanPositionControl::ToString() const
{
    constexpr double kMiddle = 0.5;
    const double position = GetValue();
    // The distance from the middle is scaled by 200: 0.75 becomes "+50.00" and 0.25 becomes
    // "-50.00". The middle itself gets no plus.
    return FormatValue((position - kMiddle) * (kPercent / kMiddle), position > kMiddle);
}

UTF16String PanCenterControl::ToString() const { return FormatValue(GetValue() * kPercent); }

UTF16String AudioDBControl::ToString() const
{
    const float gain = GetValue();
    // Zero has no finite logarithm, so it is caught before the conversion. A gain of 0.5 gives
    // "-6.02", and 1 gives no sign.
    return gain == 0 ? u"-oo" : FormatValue(AmplitudeToDecibels(gain), gain > 1);
}

float AmplitudeToDecibels(float inAmplitude)
{
    constexpr float kDecibelsPerDecade = 20;
    return kDecibelsPerDecade * static_cast<float>(std::log10(static_cast<double>(inAmplitude)));
}

}
