/*
 * Holds one typed value behind a common base class, with its conversion to and from text, copying
 * and type information. The template bodies live here, so the instantiations at the end provide
 * them for each type in the list; a new type needs an entry there.
 */
#include <CV/Core/Conversion.h>
#include <CV/Core/SerializeableValue.h>
#include <Core/SerializeableValues.h>
#include <Core/ValueText.h>

namespace CV {

template <class T>
SerializeableValue<T>::SerializeableValue(const T& inValue)
    : SerializeableValueBase(SerializeableTypeInfo<T>::kType), mValue(inValue)
{
}

template <class T> void SerializeableValue<T>::FromText(const char* inText) { Conversion::Result(inText, mValue); }

template <class T> std::string SerializeableValue<T>::ToUTF8Text() const
{
    if constexpr (std::is_same_v<T, UTF16String>) return Ulvo::MakeStdString(mValue);
    else {
        // The conversions below write no terminator, so the string is made from the start and the
        // end. A float of 0.5 gives 0.500000000000, with twelve decimals.
        char text[kLongestValueText];
        char* end;
        if constexpr (std::is_floating_point_v<T>)
            end = std::to_chars(text, text + sizeof(text), mValue, std::chars_format::fixed, sizeof(T) == 4 ? 12 : 17)
                      .ptr;
        else end = PutText(text, mValue);
        return {text, end};
    }
}

template <class T> void SerializeableValue<T>::Assign(const SerializeableValueBase& inOther)
{
    // Must precede the cast, which checks nothing. Types are not converted: a sint32 (5) given to
    // a sint64 (7) throws, and the old value stays.
    if (inOther.GetType() != GetType()) throw exSerializeableTypeMismatch();
    mValue = static_cast<const SerializeableValue&>(inOther).mValue;
}

template <class T> SerializeableValueBase* SerializeableValue<T>::Clone() const
{
    // Nothing here keeps the copy; the caller has to delete it.
    return new SerializeableValue(*this);
}

template <class T> const ConstString& SerializeableValue<T>::GetTypeString() const
{
    return SerializeableTypeInfo<T>::TypeString;
}

#define CV_DEFINE_INFO(Code, Type, Name)                                                                               \
    template <> const SInt32 SerializeableTypeInfo<Type>::kType = Code;                                                \
    template <> const ConstString SerializeableTypeInfo<Type>::TypeString = Name;
// std::string gets a code and a name below, but stands outside the list, so no SerializeableValue
// is instantiated for it here.
CV_SERIALIZEABLE_TYPES(CV_DEFINE_INFO)
CV_DEFINE_INFO(0, std::string, u"stdstring")

#define CV_DEFINE_VALUE(Code, Type, Name) template class SerializeableValue<Type>;
CV_SERIALIZEABLE_TYPES(CV_DEFINE_VALUE)
}
