#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/ParamValue.h>
#include <memory>

// The values of the mixer's parameters, each with the text that a user sees for it.
namespace CV {
/// A position from 0 to 1, shown as "-100.00" to "+100.00".
struct PanPositionControl : ZB::ParamValue<float> {
    using ParamValue::ParamValue;
    UTF16String ToString() const override;
    ZB::ParamValuePtr Clone() const override { return std::make_shared<PanPositionControl>(*this); }
};

/// A share from 0 to 1, shown as "0.00" to "100.00".
struct PanCenterControl : ZB::ParamValue<float> {
    using ParamValue::ParamValue;
    UTF16String ToString() const override;
    ZB::ParamValuePtr Clone() const override { return std::make_shared<PanCenterControl>(*this); }
};

/// A linear gain, shown in decibels: 2 as "+6.02", 0 as "-oo".
struct AudioDBControl : ZB::ParamValue<float> {
    using ParamValue::ParamValue;
    UTF16String ToString() const override;
    ZB::ParamValuePtr Clone() const override { return std::make_shared<AudioDBControl>(*this); }
};

/// Answers minus infinity for silence.
float AmplitudeToDecibels(float inAmplitude);
}
