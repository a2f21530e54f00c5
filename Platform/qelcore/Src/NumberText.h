#pragma once
#include <charconv>
#include <concepts>
#include <limits>
#include <system_error>

namespace qelcore::utility::detail {

constexpr bool IsBlank(char inCharacter) // isspace of the classic locale
{
    return inCharacter == ' ' || (inCharacter >= '\t' && inCharacter <= '\r');
}

inline const char* SkipBlanks(const char* inFirst, const char* inLast)
{
    while (inFirst != inLast && IsBlank(*inFirst)) ++inFirst;
    return inFirst;
}

template <class T> struct NumberText {
    T value{};         // the limit that was passed when out of range
    const char* end;   // after the number; where it would stand when there is none
    std::errc error{}; // invalid_argument or result_out_of_range
};

// The integer at the start of a text without leading blanks, as strtol and strtoul read it: a minus sign negates
// unsigned ones too.
template <std::integral T> NumberText<T> ReadInteger(const char* inFirst, const char* inLast)
{
    const char* digits = inFirst;
    const bool negative = digits != inLast && *digits == '-';
    if (negative || (digits != inLast && *digits == '+')) ++digits;
    if (digits == inLast || *digits < '0' || *digits > '9') return {T{}, inFirst, std::errc::invalid_argument};

    T value{};
    const bool keepsSign = negative && std::signed_integral<T>;
    const auto [end, error] = std::from_chars(keepsSign ? inFirst : digits, inLast, value);
    if (error != std::errc{})
        return {keepsSign ? std::numeric_limits<T>::min() : std::numeric_limits<T>::max(), end, error};
    if (negative && !keepsSign) value = static_cast<T>(T{} - value);
    return {value, end};
}

// The same for strtod, but for hexadecimal numbers. A number too small for T is no error.
template <std::floating_point T> NumberText<T> ReadFloat(const char* inFirst, const char* inLast);

}
