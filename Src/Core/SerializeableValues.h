#pragma once
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/SerializeableValue.h>
#include <qelcore/Debug.h>

// clang-format off
// The types of a SerializeableValue, with the codes and names that stored files and callers know.
#define CV_SERIALIZEABLE_TYPES(Declare) \
    Declare(1, char, u"sint8") \
    Declare(2, unsigned char, u"uint8") \
    Declare(3, short, u"sint16") \
    Declare(4, unsigned short, u"uint16") \
    Declare(5, SInt32, u"sint32") \
    Declare(6, UInt32, u"uint32") \
    Declare(7, SInt64, u"sint64") \
    Declare(8, UInt64, u"uint64") \
    Declare(9, float, u"float32") \
    Declare(10, double, u"float64") \
    Declare(11, UTF16String, u"string") \
    Declare(12, bool, u"bool") \
    Declare(13, Guid, u"guid")
// clang-format on

namespace CV {
// Whoever uses them must know that they are defined elsewhere.
#define CV_DECLARE_INFO(Code, Type, Name)                                                                              \
    template <> const SInt32 SerializeableTypeInfo<Type>::kType;                                                       \
    template <> const ConstString SerializeableTypeInfo<Type>::TypeString;
CV_SERIALIZEABLE_TYPES(CV_DECLARE_INFO)
#undef CV_DECLARE_INFO

// Calls inFunction with the value as its type.
template <class F> auto SwitchOnType(const SerializeableValueBase& inValue, F inFunction)
{
    const auto call = [&]<class T>(const T*) {
        return inFunction(static_cast<const SerializeableValue<T>&>(inValue).GetValue());
    };
    switch (inValue.GetType()) {
#define CV_CASE(Code, Type, Name)                                                                                      \
    case Code: return call(static_cast<const Type*>(nullptr));
        CV_SERIALIZEABLE_TYPES(CV_CASE)
#undef CV_CASE
    }
    QELCORE_ASSERT(false, "SwitchOnType(): unrecognized type.");
    throw exUnrecognizedSerializeableType();
}
}
