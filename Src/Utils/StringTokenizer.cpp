/*
 * Splits text into tokens and turns text into numbers. Number parsing is lenient: leading blanks
 * are skipped, text after the number is ignored, and text without a usable number gives 0.
 */
#include <Utils/StringTokenizer.h>
#include <charconv>
#include <cmath>
#include <type_traits>

namespace CV {

StringTokenizer::StringTokenizer(const UTF16String& inSource, const UTF16String& inDelimiters, UInt32 inStart)
    : mRest(inSource), mDelimiters(inDelimiters)
{
    // A start beyond the end leaves nothing to read. mRest is a view into inSource, which
    // therefore has to outlive the tokenizer.
    mRest.remove_prefix(std::min<std::size_t>(inStart, mRest.size()));
}

UTF16String StringTokenizer::NextToken() { return UTF16String(TakeToken<char16_t>(mRest, mDelimiters)); }

template <class N> N ExtractNumber(std::string_view inText)
{
    const auto isBlank = [](char inCharacter) {
        return inCharacter == ' ' || (inCharacter >= '\t' && inCharacter <= '\r');
    };
    while (!inText.empty() && isBlank(inText.front())) inText.remove_prefix(1);

    // from_chars takes no plus sign, and no minus sign for an unsigned number, which then counts from the top.
    const bool wrapsRound = std::is_unsigned_v<N> && inText.starts_with('-');
    // "+5" gives 5, but "+-5" keeps its plus, so parsing fails and gives 0.
    if (wrapsRound || (inText.starts_with('+') && !inText.starts_with("+-"))) inText.remove_prefix(1);

    N number = 0;
    // On failure or overflow from_chars leaves number at 0.
    std::from_chars(inText.data(), inText.data() + inText.size(), number);
    // from_chars accepts "inf" and "nan", which become 0 here. For UInt32, "-1" is parsed as 1 and
    // 0 - 1 gives 4294967295.
    if constexpr (std::is_floating_point_v<N>) return std::isfinite(number) ? number : 0;
    else return wrapsRound ? 0 - number : number;
}

template SInt32 ExtractNumber(std::string_view);
template UInt32 ExtractNumber(std::string_view);
template SInt64 ExtractNumber(std::string_view);
template UInt64 ExtractNumber(std::string_view);
template float ExtractNumber(std::string_view);
template double ExtractNumber(std::string_view);

SInt64 StringToInt64(const UTF16String& inText) { return ExtractNumber<SInt64>(Ulvo::MakeStdString(inText)); }

UInt32 StringToUnsignedInt(const UTF16String& inText) { return ExtractNumber<UInt32>(Ulvo::MakeStdString(inText)); }

double StringToDouble(const UTF16String& inText) { return ExtractNumber<double>(Ulvo::MakeStdString(inText)); }

}
