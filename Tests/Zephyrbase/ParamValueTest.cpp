/*
 * Checks that typed parameter values keep, print and copy what they are given. ExpectText takes
 * one value through storing, text, cloning and assignment, and the first test runs it over the
 * supported types with extreme samples.
 */
#include <Zephyrbase/ParamValue.h>
#include <gtest/gtest.h>
#include <limits>

using ZB::ParamValue;

namespace {
template <class T> void ExpectText(ZB::ParamType inType, const T& inValue, const qelcore::UTF16String& inText)
{
    ParamValue<T> value;
    value.SetValue(inValue);
    EXPECT_EQ(value.ToString(), inText);
    const ZB::ParamValuePtr copy = value.Clone();
    // Clearing the original shows that the clone holds its own value.
    value.SetValue(T());
    // Must stop the test on a mismatch, because the casts below rely on the type.
    ASSERT_EQ(copy->GetType(), inType);
    EXPECT_EQ(static_cast<const ParamValue<T>&>(*copy).GetValue(), inValue);
    value = static_cast<const ParamValue<T>&>(*copy);
    EXPECT_EQ(value.GetValue(), inValue);
}
}

TEST(ParamValue, KeepsAndShowsEachType)
{
    ExpectText<Ulvo::SInt32>(ZB::kParamType_Int32, -7, u"-7");
    ExpectText<Ulvo::UInt32>(ZB::kParamType_UInt32, 4294967295u, u"4294967295");
    ExpectText<Ulvo::SInt64>(ZB::kParamType_Int64, std::numeric_limits<Ulvo::SInt64>::min(), u"-9223372036854775808");
    ExpectText<Ulvo::UInt64>(ZB::kParamType_UInt64, ~Ulvo::UInt64(0), u"18446744073709551615");
    // Floats print twelve decimals and doubles seventeen, trailing zeros included.
    ExpectText<float>(ZB::kParamType_Float32, 0.5f, u"0.500000000000");
    ExpectText<double>(ZB::kParamType_Float64, 0.5, u"0.50000000000000000");
    ExpectText<qelcore::UTF16String>(ZB::kParamType_String, u"a,b", u"a,b");
    ExpectText<bool>(ZB::kParamType_Bool, true, u"true");
    ExpectText<ZB::BinaryData>(ZB::kParamType_ArbData, ZB::BinaryData("f", 1), u"Zg==");
    ExpectText<Ulvo::ParamPoint<double>>(ZB::kParamType_Point, {0.5, -1}, u"0.50000000000000000,-1.00000000000000000");
    // The largest double has 309 digits before the point, so the text is 327 characters long.
    EXPECT_EQ(ParamValue<double>(std::numeric_limits<double>::max()).ToString().size(), 309u + 1 + 17);
}

TEST(ParamValue, TextIsThatOfTheValueADerivedClassGives)
{
    struct Doubled : ParamValue<Ulvo::SInt32> {
        using ParamValue::ParamValue;
        Ulvo::SInt32 GetValue() const override { return 2 * ParamValue::GetValue(); }
    };
    // The text comes from the overridden GetValue, 2 * 4 = 8. Copying to the base class takes the
    // stored 4 instead.
    EXPECT_EQ(Doubled(4).ToString(), u"8");
    EXPECT_EQ(ParamValue<Ulvo::SInt32>(Doubled(4)).GetValue(), 4);
}
