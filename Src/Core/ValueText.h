#pragma once
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/StoredTypes.h>
#include <CV/Core/Types.h>
#include <CVObject.h>
#include <Core/ShortText.h>
#include <Zephyrbase/BinaryData.h>
#include <charconv>
#include <concepts>
#include <string>
#include <string_view>
#include <system_error>
#include <type_traits>

// The text of each stored type in documents, and back, for both trees and the field readers. A new type: its line in
// StoredTypes.h, its two functions here.
namespace CV {
template <class T, class... Types> inline constexpr bool kIsOneOf = (std::is_same_v<T, Types> || ...);
template <class T> // may hold anything, and be long
inline constexpr bool kIsStoredText = kIsOneOf<T, std::string, UTF16String, ImmutableString, ZB::AudioChannelLayout>;
template <class T> // numbers with commas between them
inline constexpr bool kIsStoredFields =
    kIsOneOf<T, PixelAspectRatio, ParamRect, Ulvo::ParamPoint<SInt32>, Ulvo::ParamPoint<float>,
             Ulvo::ParamPoint<double>, Ulvo::ParamDimension, ParamColor, Ulvo::Date>;

// PutText writes a text that has nothing to escape in it, at most kLongestValueText characters, and answers its end.
inline constexpr std::size_t kLongestValueText = 352, kGuidLength = 36;

template <std::integral N>
requires(!std::is_same_v<N, bool>) char* PutText(char* outText, N inNumber)
{
    return std::to_chars(outText, outText + 24, +inNumber).ptr;
}
template <std::floating_point N> char* PutText(char* outText, N inNumber) // "1.25", "0.5", "3."
{
    char* end = std::to_chars(outText, outText + kLongestValueText, inNumber, std::chars_format::fixed,
                              std::is_same_v<N, float> ? 12 : 24)
                    .ptr;
    while (end[-1] == '0') --end;
    return end;
}
inline char* PutText(char* outText, std::same_as<bool> auto inValue)
{
    return PutText(outText, std::string_view(inValue ? "true" : "false"));
}
inline char* PutText(char* outText, TickTime inTime) { return PutText(outText, inTime.GetTicks()); }
inline char* PutText(char* outText, FrameRate inRate) { return PutText(outText, inRate.GetTicksPerFrame()); }
inline char* PutText(char* outText, const Guid& inGuid) { return inGuid.PutText(outText); }

template <class N> char* PutField(char* outText, N inNumber)
{
    if constexpr (std::is_floating_point_v<N>) { // six digits, as ever; more only where they would make another number
        char* const end = std::to_chars(outText, outText + 32, inNumber, std::chars_format::general, 6).ptr;
        N number{};
        std::from_chars(outText, end, number);
        return number == inNumber ? end : std::to_chars(outText, outText + 32, inNumber).ptr;
    } else return PutText(outText, inNumber);
}
template <class First, class... Rest> char* PutFields(char* outText, First inFirst, Rest... inRest)
{
    outText = PutField(outText, inFirst);
    ((*outText = ',', outText = PutField(outText + 1, inRest)), ...);
    return outText;
}
inline char* PutText(char* outText, const PixelAspectRatio& inRatio)
{
    return PutFields(outText, inRatio.GetNumerator(), inRatio.GetDenominator());
}
inline char* PutText(char* outText, const ParamRect& inRect)
{
    return PutFields(outText, inRect.left, inRect.top, inRect.right, inRect.bottom);
}
template <class N> char* PutText(char* outText, const Ulvo::ParamPoint<N>& inPoint)
{
    return PutFields(outText, inPoint.x, inPoint.y);
}
inline char* PutText(char* outText, const Ulvo::ParamDimension& inSize)
{
    return PutFields(outText, inSize.width, inSize.height);
}
inline char* PutText(char* outText, const ParamColor& inColor)
{
    return PutFields(outText, inColor.GetComponent(0), inColor.GetComponent(1), inColor.GetComponent(2));
}
inline char* PutText(char* outText, const Ulvo::Date& inDate)
{
    return PutFields(outText, inDate.GetYear(), inDate.GetMonth(), inDate.GetDay());
}
const std::string& GetLayoutText(const ZB::AudioChannelLayout& inLayout); // JSON; use it at once

// A number as the C library reads it: blanks before it are skipped, what follows it is ignored, no number is 0.
// Integers keep their low bits.
template <class N> [[gnu::noinline]] N ParseAnyNumber(std::string_view inText)
{
    const char *text = inText.data(), *const end = text + inText.size();
    while (text != end && (*text == ' ' || (*text >= '\t' && *text <= '\r'))) ++text;
    const bool isNegative = text != end && *text == '-';
    if (text != end && (*text == '-' || *text == '+')) ++text;
    if constexpr (std::is_floating_point_v<N>) {
        if (text != end && *text == '-') return 0;
        N number = 0;
        if (std::from_chars(text, end, number).ec == std::errc::result_out_of_range)
            number = static_cast<N>(qelcore::utility::StringToNumber<double>({text, end}));
        return isNegative ? -number : number;
    } else {
        constexpr UInt64 kHighest = std::is_signed_v<N> ? ~UInt64(0) >> 1 : ~UInt64(0);
        UInt64 number = 0;
        if (std::from_chars(text, end, number).ec == std::errc::result_out_of_range || number > kHighest)
            number = kHighest + (std::is_signed_v<N> && isNegative);
        return static_cast<N>(isNegative ? 0 - number : number);
    }
}

template <class N> N ParseNumber(std::string_view inText)
{
    constexpr std::size_t kAlwaysFit = 18;
    if (std::is_floating_point_v<N> || inText.size() > kAlwaysFit) return ParseAnyNumber<N>(inText);
    UInt64 number = 0;
    for (const char digit : inText) { // nearly all are nothing else
        if (digit < '0' || digit > '9') return ParseAnyNumber<N>(inText);
        number = number * 10 + static_cast<UInt64>(digit - '0');
    }
    return static_cast<N>(number);
}

template <class N>
requires std::is_arithmetic_v<N>
void ParseText(std::string_view inText, N& outNumber) { outNumber = ParseNumber<N>(inText); }
inline void ParseText(std::string_view inText, bool& outValue) { outValue = inText == "true"; }
inline void ParseText(std::string_view inText, TickTime& outTime)
{
    outTime = TickTime::TicksToTime(ParseNumber<SInt64>(inText));
}
inline void ParseText(std::string_view inText, FrameRate& outRate)
{
    outRate = FrameRate::Create(ParseNumber<SInt64>(inText));
}
inline void ParseText(std::string_view inText, Guid& outGuid) { outGuid = Guid(inText); }
inline void ParseText(std::string_view inText, std::string& outText) { outText = inText; }
inline void ParseText(std::string_view inText, UTF16String& outText) { outText = qelcore::utility::UTF8to16(inText); }
inline void ParseText(std::string_view inText, ImmutableString& outText)
{
    outText = ImmutableString::CreateDynamic(inText);
}
// Throws qelcore::Exception when it is no JSON, or another.
void ParseText(std::string_view inText, ZB::AudioChannelLayout& outLayout);

template <class... N> bool ParseFields(std::string_view inText, N&... outNumbers) // false: some are missing
{
    const auto parseNext = [&inText]<class F>(F& outNumber) {
        const std::size_t length = std::min(inText.find(','), inText.size());
        outNumber = ParseNumber<F>(inText.substr(0, length));
        // Several commas count as one.
        inText.remove_prefix(std::min(inText.find_first_not_of(',', length), inText.size()));
        return length != 0;
    };
    return (parseNext(outNumbers) && ...);
}
inline bool ParseFields(std::string_view inText, ParamRect& outRect)
{
    return ParseFields(inText, outRect.left, outRect.top, outRect.right, outRect.bottom);
}
template <class N> bool ParseFields(std::string_view inText, Ulvo::ParamPoint<N>& outPoint)
{
    return ParseFields(inText, outPoint.x, outPoint.y);
}
inline bool ParseFields(std::string_view inText, Ulvo::ParamDimension& outSize)
{
    return ParseFields(inText, outSize.width, outSize.height);
}
inline bool ParseFields(std::string_view inText, PixelAspectRatio& outRatio)
{
    UInt32 numerator, denominator;
    if (!ParseFields(inText, numerator, denominator)) return false;
    outRatio.SetValue(numerator, denominator);
    return true;
}
inline bool ParseFields(std::string_view inText, ParamColor& outColor)
{
    UInt8 first, second, third;
    if (!ParseFields(inText, first, second, third)) return false;
    outColor = ParamColor::Create(first, second, third);
    return true;
}
inline bool ParseFields(std::string_view inText, Ulvo::Date& outDate)
{
    SInt32 year;
    UInt16 month, day;
    if (!ParseFields(inText, year, month, day)) return false;
    outDate = Ulvo::Date(day, month, year);
    return true;
}

// What is stored under a key as a value of its type. An empty text is a number 0, false or an empty text, but no fields
// and no layout: the value stays.
template <class T> bool ReadText(std::string_view inKey, std::string_view inText, T& ioValue)
{
    if (inText.empty() && (kIsStoredFields<T> || std::is_same_v<T, ZB::AudioChannelLayout>)) return false;
    if constexpr (kIsStoredFields<T>) {
        T value;
        if (!ParseFields(inText, value)) throw exInvalidDataFormat(inKey, inText);
        ioValue = value;
    } else ParseText(inText, ioValue);
    return true;
}

// The same for a text as it stands in a project file, with entities or as Base64.
template <class T> bool ReadFileText(std::string_view inKey, std::string_view inText, T& ioValue)
{
    if constexpr (std::is_same_v<T, ZB::BinaryData>) {
        if (!ResultSucceeded(ZB::Base64::Decode(inText, ioValue))) throw exInvalidDataFormat(inKey, {});
        return true;
    } else if (kIsStoredText<T> && inText.find('&') != inText.npos)
        return ReadText(inKey, UnescapeXMLText(inText), ioValue);
    else return ReadText(inKey, inText, ioValue);
}
}
