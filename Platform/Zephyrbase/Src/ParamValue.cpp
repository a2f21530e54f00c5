/*
 * Stores a parameter value of one of several types and gives it out as a copy, as text or as a
 * clone. Arithmetic types are held atomically and all access to them goes through GetValue and
 * SetValue, while the other types are plain members. ToString picks its format by overload.
 */
#include <Zephyrbase/ParamValue.h>
#include <memory>
#include <string>
#include <utility>

namespace ZB {
namespace {
using qelcore::utility::NumberToString;

// The general case; the overloads below win for their exact types. They have to stand before the
// one for points, which would otherwise pick this template for its coordinates.
template <class T> qelcore::UTF16String MakeText(const T& inValue) { return NumberToString(inValue); }
qelcore::UTF16String MakeText(float inValue) { return NumberToString(double(inValue), 12); }
qelcore::UTF16String MakeText(double inValue) { return NumberToString(inValue, 17); }
qelcore::UTF16String MakeText(bool inValue) { return inValue ? u"true" : u"false"; }
qelcore::UTF16String MakeText(const qelcore::UTF16String& inValue) { return inValue; }
qelcore::UTF16String MakeText(const Ulvo::ParamPoint<double>& inValue)
{
    return MakeText(inValue.x) + u"," + MakeText(inValue.y);
}
qelcore::UTF16String MakeText(const BinaryData& inValue)
{
    std::string text;
    Base64::Encode(inValue, text);
    return qelcore::utility::AsciiToUTF16(text);
}
}

template <class T> ParamValue<T>::ParamValue(T inValue) : mValue(std::move(inValue)) {}
// An atomic can't be copied, so the value is loaded from the other object. The qualified call also
// bypasses any override in a derived class.
template <class T>
ParamValue<T>::ParamValue(const ParamValue& inOther) : ParamValueBase(inOther), mValue(inOther.ParamValue::GetValue())
{
}
template <class T> ParamValue<T>& ParamValue<T>::operator=(const ParamValue& inOther)
{
    ParamValue::SetValue(inOther.ParamValue::GetValue());
    return *this;
}
template <class T> ParamType ParamValue<T>::GetType() const { return ParamTypeOf<T>::value; }
template <class T> qelcore::UTF16String ParamValue<T>::ToString() const { return MakeText(GetValue()); }
template <class T> Ulvo::ObjectPtr<ParamValueBase> ParamValue<T>::Clone() const
{
    return std::make_shared<ParamValue>(*this);
}
template <class T> void ParamValue<T>::SetValue(const T& inValue)
{
    // Relaxed order keeps a single value whole but doesn't order other memory around it. Text,
    // points and binary data get no such protection, so threads sharing them need a lock of their
    // own.
    if constexpr (std::is_arithmetic_v<T>) mValue.store(inValue, std::memory_order_relaxed);
    else mValue = inValue;
}
template <class T> T ParamValue<T>::GetValue() const
{
    if constexpr (std::is_arithmetic_v<T>) return mValue.load(std::memory_order_relaxed);
    else return mValue;
}

// The bodies of the template are in this source file, so a type can be used elsewhere only if it's
// listed here.
template class ParamValue<Ulvo::SInt32>;
template class ParamValue<Ulvo::UInt32>;
template class ParamValue<Ulvo::SInt64>;
template class ParamValue<Ulvo::UInt64>;
template class ParamValue<float>;
template class ParamValue<double>;
template class ParamValue<qelcore::UTF16String>;
template class ParamValue<bool>;
template class ParamValue<BinaryData>;
template class ParamValue<Ulvo::ParamPoint<double>>;
}
