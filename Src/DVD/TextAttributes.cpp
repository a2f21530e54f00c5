/*
 * Defines the four looks of text as constant tables of a record's map, a getter, a setter and
 * three document keys. The templates in the header work through these tables, so they need no code
 * for a single look. The lambdas capture nothing, which lets them become plain function pointers
 * and the tables be set up at compile time. The header's extern declarations give these constants
 * external linkage, so it must be included here.
 */
#include <DVD/TextAttributes.h>

namespace CV {

using FontEntry = DVDTextRecord::FontEntry;

constinit const TextAttribute<FontEntry> kTextFont{
    &DVDTextRecord::mFontMap,
    [](const IDVDTextInfo& inInfo) {
        // The three parts are gathered into one value, so that GetTextRuns can compare fonts as a
        // whole.
        FontEntry font;
        inInfo.GetFont(font.mFamilyName, font.mStyleName, font.mStyle);
        return font;
    },
    [](IDVDTextInfo& ioInfo, SInt32 inStart, SInt32 inLength, const FontEntry& inFont) {
        ioInfo.SetFontRun(inStart, inLength, inFont.mFamilyName, inFont.mStyleName, inFont.mStyle);
    },
    "FontMapSize",
    "FontIndex",
    "FontFamilyName"};

constinit const TextAttribute<double> kTextSize{
    &DVDTextRecord::mSizeMap,
    [](const IDVDTextInfo& inInfo) { return inInfo.GetSize(); },
    [](IDVDTextInfo& ioInfo, SInt32 inStart, SInt32 inLength, const double& inSize) {
        ioInfo.SetSizeRun(inStart, inLength, inSize);
    },
    "SizeMapSize",
    "SizeIndex",
    "TextSize"};

constinit const TextAttribute<ParamColor> kTextColor{
    &DVDTextRecord::mColorMap,
    [](const IDVDTextInfo& inInfo) { return inInfo.GetColor(); },
    [](IDVDTextInfo& ioInfo, SInt32 inStart, SInt32 inLength, const ParamColor& inColor) {
        ioInfo.SetColorRun(inStart, inLength, inColor);
    },
    "ColorMapSize",
    "ColorIndex",
    "TextColor"};

constinit const TextAttribute<bool> kTextUnderline{
    &DVDTextRecord::mUnderlineMap,
    [](const IDVDTextInfo& inInfo) { return inInfo.GetUnderline(); },
    [](IDVDTextInfo& ioInfo, SInt32 inStart, SInt32 inLength, const bool& inUnderline) {
        ioInfo.SetUnderlineRun(inStart, inLength, inUnderline);
    },
    "UnderlineMapSize",
    "UnderlineIndex",
    "Underline"};

}
