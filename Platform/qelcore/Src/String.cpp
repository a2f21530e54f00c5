/*
 * Converts text between UTF-8 and UTF-16, folds case, fills in placeholders, and turns numbers
 * into text and back. Both directions of conversion share one template that drops malformed units
 * instead of failing. Number and case functions use fixed locales made on first use, so the locale
 * of the process does not change their results. Reading numbers builds on the helpers of
 * NumberText.h, which are also used by the input stream.
 */
#include <qelcore/String.h>

#include "NumberText.h"

#include <boost/locale/utf.hpp>

#include <algorithm>
#include <array>
#include <cmath>
#include <cwctype>
#include <iterator>
#include <locale.h>
#include <stdlib.h>

namespace qelcore::utility {

namespace {

// Most texts are ASCII through and through, so their first part goes over in one piece.
template <class Out, class In> std::basic_string<Out> Convert(std::basic_string_view<In> inText)
{
    // The cast matters where char is signed: byte 0xC3 would be -61 and pass for ASCII.
    const auto isASCII = [](In inUnit) { return static_cast<std::make_unsigned_t<In>>(inUnit) < 0x80; };
    auto position = std::find_if_not(inText.begin(), inText.end(), isASCII);
    std::basic_string<Out> result(inText.begin(), position);
    while (position != inText.end()) {
        const auto first = position++;
        if (isASCII(*first)) {
            result += static_cast<Out>(*first);
            continue;
        }
        // Decoding moves next even when it fails, so position follows only on success. The bytes
        // C3 A9 become the one unit 00E9 and both are passed; of C3 41 only C3 is dropped, and 41
        // is read again as "A".
        auto next = first;
        const auto codePoint = boost::locale::utf::utf_traits<In>::decode(next, inText.end());
        // Only this unit: the next one may be good.
        if (codePoint == boost::locale::utf::illegal || codePoint == boost::locale::utf::incomplete) continue;
        boost::locale::utf::utf_traits<Out>::encode(codePoint, std::back_inserter(result));
        position = next;
    }
    return result;
}

locale_t CaseLocale()
{
    static const locale_t sLocale = [] {
        const locale_t locale = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
        // Without C.UTF-8 on the system, the plain C locale still gives callers a valid handle.
        return locale ? locale : ::newlocale(LC_CTYPE_MASK, "C", nullptr);
    }();
    return sLocale;
}

locale_t ClassicLocale()
{
    static const locale_t sLocale = ::newlocale(LC_ALL_MASK, "C", nullptr);
    return sLocale;
}

UTF16String Widen(const char* inFirst, const char* inLast) { return {inFirst, inLast}; }

template <class T> UTF16String WriteInteger(T inValue)
{
    // The longest results, -9223372036854775808 and 18446744073709551615, have 20 characters, so
    // no error is checked for.
    std::array<char, 24> digits;
    return Widen(digits.data(), std::to_chars(digits.data(), digits.data() + digits.size(), inValue).ptr);
}

// Ignores the error and whatever follows the number: "12abc" gives 12, text without a number gives
// 0, and "99999999999" as int32_t gives the limit 2147483647.
template <std::integral T> T ReadWholeNumber(std::string_view inText)
{
    const char* const end = inText.data() + inText.size();
    return detail::ReadInteger<T>(detail::SkipBlanks(inText.data(), end), end).value;
}

}

UTF16String UTF8to16(std::string_view inText) { return Convert<char16_t>(inText); }

std::string UTF16to8(std::u16string_view inText) { return Convert<char>(inText); }

// Bytes above 0x7F are not refused but decoded as UTF-8.
UTF16String AsciiToUTF16(std::string_view inText) { return UTF8to16(inText); }

UTF16String FoldCase(std::u16string_view inText)
{
    using Traits = boost::locale::utf::utf_traits<char16_t>;
    UTF16String result;
    result.reserve(inText.size());
    for (auto position = inText.begin(); position != inText.end();) {
        const char16_t unit = *position;
        if (unit < 0x80) {
            result += unit >= u'A' && unit <= u'Z' ? static_cast<char16_t>(unit + (u'a' - u'A')) : unit;
            ++position;
            continue;
        }
        auto next = position;
        const auto codePoint = Traits::decode(next, inText.end());
        if (codePoint == boost::locale::utf::illegal || codePoint == boost::locale::utf::incomplete) {
            result += unit; // texts that differ in it are different names
            ++position;
            continue;
        }
        // Case is mapped by code point, not by unit, so letters stored as surrogate pairs are
        // folded too.
        Traits::encode(::towlower_l(static_cast<std::wint_t>(codePoint), CaseLocale()), std::back_inserter(result));
        position = next;
    }
    return result;
}

// Replaces @0 to @9 by the arguments, counted from 0: "@1 of @0" with "9" and "4" gives "4 of 9".
// One digit is read, so "@12" is @1 followed by "2". A number without an argument vanishes, any
// other @ stays, and inserted text is not searched again.
UTF16String ReplaceInString(std::u16string_view inText, std::initializer_list<std::u16string_view> inArguments)
{
    UTF16String result;
    for (std::size_t i = 0; i < inText.size(); ++i) {
        if (inText[i] != u'@' || i + 1 == inText.size() || inText[i + 1] < u'0' || inText[i + 1] > u'9') {
            result += inText[i];
            continue;
        }
        const std::size_t argument = inText[++i] - u'0';
        if (argument < inArguments.size()) result += inArguments.begin()[argument];
    }
    return result;
}

UTF16String detail::IntegerToString(std::int64_t inValue) { return WriteInteger(inValue); }

UTF16String detail::IntegerToString(std::uint64_t inValue) { return WriteInteger(inValue); }

UTF16String NumberToString(double inValue, int inDecimals)
{
    std::array<char, 64> digits;
    auto result =
        std::to_chars(digits.data(), digits.data() + digits.size(), inValue, std::chars_format::fixed, inDecimals);
    if (result.ec == std::errc{}) return Widen(digits.data(), result.ptr);

    // Reached for numbers such as 1e300. A negative inDecimals means six decimals to to_chars,
    // hence the max; the rest of the 320 leaves room for the sign and the point.
    std::string large(320 + std::max(inDecimals, 6), '\0'); // up to 309 digits stand before the point
    result = std::to_chars(large.data(), large.data() + large.size(), inValue, std::chars_format::fixed, inDecimals);
    return Widen(large.data(), result.ptr);
}

template <std::floating_point T> detail::NumberText<T> detail::ReadFloat(const char* inFirst, const char* inLast)
{
    const char* digits = inFirst;
    const bool negative = digits != inLast && *digits == '-';
    if (negative || (digits != inLast && *digits == '+')) ++digits;
    // from_chars takes a minus sign itself, so "+-5" and "--5" would pass without this test.
    if (digits == inLast || *digits == '-') return {0, inFirst, std::errc::invalid_argument};

    T value = 0;
    const auto [end, error] = std::from_chars(digits, inLast, value);
    if (error == std::errc{}) return {negative ? -value : value, end};
    if (error == std::errc::invalid_argument) return {0, inFirst, error};

    // from_chars does not tell a number that is too large from one that is too small.
    const std::string text(inFirst, end);
    // strtod needs a terminated text, hence the copy, which includes the sign. "1e999" gives
    // infinity and keeps the error; "1e-999" gives zero, which counts as read.
    if constexpr (std::is_same_v<T, float>) value = ::strtof_l(text.c_str(), nullptr, ClassicLocale());
    else value = ::strtod_l(text.c_str(), nullptr, ClassicLocale());
    return {value, end, std::isinf(value) ? error : std::errc{}};
}

// The header only declares ReadFloat, so the types used elsewhere are instantiated here.
template detail::NumberText<float> detail::ReadFloat<float>(const char* inFirst, const char* inLast);
template detail::NumberText<double> detail::ReadFloat<double>(const char* inFirst, const char* inLast);

template <> std::int32_t StringToNumber<std::int32_t>(std::string_view inText)
{
    return ReadWholeNumber<std::int32_t>(inText);
}

// A minus sign wraps around: "-1" gives 4294967295.
template <> std::uint32_t StringToNumber<std::uint32_t>(std::string_view inText)
{
    return ReadWholeNumber<std::uint32_t>(inText);
}

template <> std::int64_t StringToNumber<std::int64_t>(std::string_view inText)
{
    return ReadWholeNumber<std::int64_t>(inText);
}

template <> std::uint64_t StringToNumber<std::uint64_t>(std::string_view inText)
{
    return ReadWholeNumber<std::uint64_t>(inText);
}

template <> double StringToNumber<double>(std::string_view inText)
{
    const char* const end = inText.data() + inText.size();
    const char* const first = detail::SkipBlanks(inText.data(), end);
    const auto number = detail::ReadFloat<double>(first, end);
    // from_chars reads only the 0 of "0x10" and stops at the x; strtod then reads the whole text
    // as 16. For "5x" both give 5, so the second reading does no harm.
    const bool isHexadecimal = number.end != end && (*number.end == 'x' || *number.end == 'X');
    return isHexadecimal ? ::strtod_l(std::string(first, end).c_str(), nullptr, ClassicLocale()) : number.value;
}

}
