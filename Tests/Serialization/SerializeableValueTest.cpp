/*
 * Checks that values of each supported type convert from text and back, name their type and can be
 * copied. Check runs one Case through FromText, ToUTF8Text, Clone and Assign, and the list of
 * cases below fixes the rules for numbers that do not fit.
 */
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/SerializeableValue.h>
#include <gtest/gtest.h>
#include <memory>

using namespace CV;

namespace {

template <class T> struct Case {
    SInt32 mType;
    const char16_t* mName;
    const char* mText;
    T mValue;
    const char* mWritten;
};

// The clone is taken before the value is given an empty text, so the last comparison depends on
// Assign bringing the value back from the copy.
template <class T> void Check(const Case<T>& inCase)
{
    SerializeableValue<T> value;
    value.FromText(inCase.mText);
    EXPECT_EQ(value.GetValue(), inCase.mValue) << inCase.mText;
    EXPECT_EQ(value.ToUTF8Text(), inCase.mWritten);
    EXPECT_EQ(value.GetType(), inCase.mType);
    EXPECT_EQ(value.GetTypeString(), inCase.mName);
    const std::unique_ptr<SerializeableValueBase> copy(value.Clone());
    value.FromText("");
    value.Assign(*copy);
    EXPECT_EQ(value.GetValue(), inCase.mValue);
}

TEST(SerializeableValueTest, HasATextOfItsType)
{
    // Types narrower than 32 bits wrap around: 255 becomes -1, and 300 becomes 300 - 256 = 44.
    Check<char>({1, u"sint8", "255", -1, "-1"});
    Check<unsigned char>({2, u"uint8", "300", 44, "44"});
    Check<unsigned char>({2, u"uint8", "-1", 255, "255"});
    Check<short>({3, u"sint16", " -5x", -5, "-5"});
    Check<unsigned short>({4, u"uint16", "65", 65, "65"});
    Check<SInt32>({5, u"sint32", "12abc", 12, "12"});
    // Too large a number stops at the upper limit here, while a field read by ReadObjectValue
    // turns the same text into -1.
    Check<SInt32>({5, u"sint32", "4294967295", 2147483647, "2147483647"});
    Check<UInt32>({6, u"uint32", "-1", 4294967295, "4294967295"});
    Check<SInt64>({7, u"sint64", "-99999999999999999999", Ulvo::Limits<SInt64>::Min(), "-9223372036854775808"});
    Check<UInt64>({8, u"uint64", "99999999999999999999", Ulvo::Limits<UInt64>::Max(), "18446744073709551615"});
    Check<float>({9, u"float32", "0.5", 0.5f, "0.500000000000"});
    Check<double>({10, u"float64", "+.5e0", 0.5, "0.50000000000000000"});
    Check<double>({10, u"float64", "1e-999", 0, "0.00000000000000000"});
    Check<double>({10, u"float64", "-1e999", -std::numeric_limits<double>::infinity(), "-inf"});
    Check<UTF16String>({11, u"string", "\xC3\xA4", u"\u00E4", "\xC3\xA4"});
    // Just the lower-case word counts as true.
    Check<bool>({12, u"bool", "True", false, "false"});
    Check<bool>({12, u"bool", "true", true, "true"});
    Check<Guid>({13, u"guid", "0123ABCD-4567-89EF-0123-456789ABCDEF", Guid("0123ABCD-4567-89EF-0123-456789ABCDEF"),
                 "0123abcd-4567-89ef-0123-456789abcdef"});
    EXPECT_EQ(SerializeableTypeInfo<std::string>::TypeString, u"stdstring");
}

TEST(SerializeableValueTest, TakesNoValueOfAnotherType)
{
    SerializeableValue<UInt32> value(7);
    // Both types have 32 bits and 5 would fit, but the type itself must match. The refused call
    // leaves the old value in place.
    EXPECT_THROW(value.Assign(SerializeableValue<SInt32>(5)), exSerializeableTypeMismatch);
    EXPECT_EQ(value.GetValue(), 7u);
}
}
