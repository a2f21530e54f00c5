/*
 * Three controls hold a plain float and differ in the text they make of it. Each clones as its own
 * type, since a copy made as ParamValue<float> would lose that text form.
 */
#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/ParamValue.h>
#include <memory>

namespace CV {
struct PanPositionControl : ZB::ParamValue<float> { // 0.25 as "-50.00"
    using ParamValue::ParamValue;
    UTF16String ToString() const override;
    ZB::ParamValuePtr Clone() const override { return std::make_shared<PanPositionControl>(*this); }
};
struct PanCenterControl : ZB::ParamValue<float> { // 0.25 as "25.00"
    using ParamValue::ParamValue;
    UTF16String ToString() const override;
    ZB::ParamValuePtr Clone() const override { return std::make_shared<PanCenterControl>(*this); }
};
struct AudioDBControl : ZB::ParamValue<float> { // 2 as "+6.02", 0 as "-oo"; faders too
    using ParamValue::ParamValue;
    // 20 * log10(2) gives the 6.02. For 0 the logarithm has no finite value, hence "-oo" in place
    // of digits.
    UTF16String ToString() const override;
    ZB::ParamValuePtr Clone() const override { return std::make_shared<AudioDBControl>(*this); }
};
}
