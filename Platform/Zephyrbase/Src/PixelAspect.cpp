/*
 * Converts rectangles between pixels of a given aspect ratio and square pixels, and replaces
 * certain nominal ratios by more exact ones. Both conversions share ScaleWidth, with numerator and
 * denominator exchanged, and change only the right edge.
 */
#include <UlvoFoundation/Types.h>
#include <Zephyrbase/PixelAspect.h>
#include <algorithm>
#include <utility>

namespace ZB {
using qelmediatypes::PixelAspectRatio;
namespace {
Ulvo::ParamRect ScaleWidth(Ulvo::ParamRect inRect, Ulvo::UInt32 inNumerator, Ulvo::UInt32 inDenominator)
{
    if (inNumerator == 0 || inDenominator == 0) return inRect;
    const Ulvo::SInt64 product = Ulvo::SInt64(inRect.GetWidth()) * inNumerator; // within 63 bits
    // Twice the size of the remainder, to compare with the denominator without fractions.
    const Ulvo::SInt64 sign = product < 0 ? -1 : 1, rest = product % inDenominator * sign * 2;
    Ulvo::SInt64 width = product / inDenominator;
    // Rounds to the nearest width, and a half to the even one: 7200 / 11 is 654 with 6 left, and
    // 12 > 11 makes it 655, while 5 / 2 stays 2 and 7 / 2 becomes 4.
    if (rest > inDenominator || (rest == inDenominator && width % 2 != 0)) width += sign;
    using Limits = Ulvo::Limits<Ulvo::SInt32>;
    // The limits are those of the width for which the right edge still fits 32 bits.
    const Ulvo::SInt64 lowest = Ulvo::SInt64(Limits::Min()) - inRect.left,
                       highest = Ulvo::SInt64(Limits::Max()) - inRect.left;
    inRect.right = static_cast<Ulvo::SInt32>(inRect.left + std::clamp(width, lowest, highest));
    return inRect;
}
}

PixelAspectRatio CorrectedPixelAspectRatio(const PixelAspectRatio& inRatio)
{
    constexpr std::pair<PixelAspectRatio, PixelAspectRatio> kCorrections[] = {
        {{9, 10}, qelmediatypes::kPixelAspectRatio_DVNTSC},
        {{6, 5}, qelmediatypes::kPixelAspectRatio_DVNTSCWide},
        {{16, 15}, {12, 11}},
        {{64, 45}, {16, 11}},
    };
    for (const auto& [nominal, corrected] : kCorrections)
        if (inRatio == nominal) return corrected;
    return inRatio;
}

Ulvo::ParamRect AdjustPixelAspectRectToSquarePixelRect(const Ulvo::ParamRect& inRect, const PixelAspectRatio& inRatio)
{
    return ScaleWidth(inRect, inRatio.GetNumerator(), inRatio.GetDenominator());
}

Ulvo::ParamRect AdjustSquarePixelRectToPixelAspectRect(const Ulvo::ParamRect& inRect, const PixelAspectRatio& inRatio)
{
    return ScaleWidth(inRect, inRatio.GetDenominator(), inRatio.GetNumerator());
}
}
