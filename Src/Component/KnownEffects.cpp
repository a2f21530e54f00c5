/*
 * Keeps the special rules for single effects in constant tables, with the match name as the key.
 * The functions look a name up through FindRow and fall back to a neutral answer when there is no
 * row: the usual rules, no renaming, or no volume. For a clip's volumes, FindVolume first tells
 * the kind, and IsNeutralVolume then judges the component's parameters by that kind.
 */
#include "KnownEffects.h"
#include <CV/Component/IComponentParam.h>
#include <Zephyrbase/Control.h>
#include <algorithm>

namespace CV {

namespace {
// A row of kVideoEffects refers to this array through a span, so it must live as long as the
// table.
constexpr UInt32 kChangeToColorTolerances[] = {5, 6, 7};
// An effect needs a row only if it differs from the defaults of KnownVideoEffect. Some rows state
// the default ByID because another field differs, such as the result for a missing filter.
constexpr KnownVideoEffect kVideoEffects[] = {
    {"OJ.KVRN Motion", ParamReuse::ByPosition, kMissingVideoFilter, {}},
    {"OJ.KVRN Opacity", ParamReuse::FirstAlone, kMissingVideoFilter, {}},
    {"UW.KVRN Alpha Glow", ParamReuse::ByPositionWithCheckBoxes, kMissingVideoFilter, {}},
    {"UW.KVRN Extract", ParamReuse::ByPositionWithCheckBoxes, kMissingVideoFilter, {}},
    {"UW.KVRN Convolution Kernel New", ParamReuse::ByPositionWithCheckBoxes, kMissingVideoFilter, {}},
    {"OJ.KVRN Change To Color", ParamReuse::ByID, kMissingVideoFilter, kChangeToColorTolerances},
    {"OJ.KVRN OJGPUPageCurl", ParamReuse::ByID, kMissingRetiredVideoFilter, {}},
    {"OJ.KVRN OJGPURefract", ParamReuse::ByID, kMissingRetiredVideoFilter, {}},
    {"OJ.KVRN OJGPURipple", ParamReuse::ByID, kMissingRetiredVideoFilter, {}},
    {"OJ.KVRN Legacy Key Track Matte", ParamReuse::ByID, kMissingVideoFilter, {}, /*mIsTrackMatte=*/true},
};

struct RenamedEffect {
    std::string_view mMatchName;
    std::string_view mNewName;
};
constexpr RenamedEffect kRenamedVideoEffects[] = {{"YH.KVRNUW Lens Flare", "OJ.KVRN Lens Flare"}};
// Names are compared with their case, and several rows change nothing but one letter's case. No
// new name is itself a key, so renaming an effect twice does no harm.
constexpr RenamedEffect kRenamedAudioEffects[] = {
    {"1095582513 MultibandCompressor1", "1095582513 MultiBand1"},
    {"1095582514 MultibandCompressor2", "1095582514 MultiBand2"},
    {"1095582518 MultibandCompressor6", "1095582518 MultiBand6"},
    {"1095582513 Multiband1", "1095582513 MultiBand1"},
    {"1095582514 Multiband2", "1095582514 MultiBand2"},
    {"1095582518 Multiband6", "1095582518 MultiBand6"},
    {"1095781937 Denoiser1", "1095781937 DeNoiser1"},
    {"1095781938 Denoiser2", "1095781938 DeNoiser2"},
    {"1095781942 Denoiser6", "1095781942 DeNoiser6"},
};

struct NamedVolume {
    std::string_view mMatchName;
    Volume mVolume;
};
constexpr NamedVolume kVolumes[] = {
    {"Internal Volume Mono", Volume::OfAll},
    {"Internal Volume Stereo", Volume::OfAll},
    {"Internal Volume 5.1", Volume::OfAll},
    {"Internal Volume 16 Channel", Volume::OfAll},
    {"Internal Channel Volume Mono", Volume::OfEachChannel},
    {"Internal Channel Volume Stereo", Volume::OfEachChannel},
    {"Internal Channel Volume 5.1", Volume::OfEachChannel},
    {"Internal Channel Volume 16 Channel", Volume::OfEachChannel},
};

template <class Row, std::size_t kCount> const Row* FindRow(const Row (&inRows)[kCount], std::string_view inMatchName)
{
    // Searches from the top and takes the first row that matches exactly. The answer points into
    // the table, or is null.
    const Row* const found = std::ranges::find(inRows, inMatchName, &Row::mMatchName);
    return found == std::end(inRows) ? nullptr : found;
}

template <class T> bool IsAlways(const IComponentParamRef& inParam, T inValue)
{
    // The type must match before the value is read, since it is read into a ParamValue of exactly
    // this type.
    if (!inParam->IsEmpty() || inParam->GetType() != ParamKeyframe<T>::kType) return false;
    ZB::ParamValue<T> value;
    ZB::IControlRef(inParam)->GetValue(value); // the user may not have let go of it, so the start value is behind
    return value.GetValue() == inValue;
}
}

const KnownVideoEffect& FindKnownVideoEffect(const ImmutableString& inMatchName)
{
    // Static, because callers get a reference to it.
    static constexpr KnownVideoEffect kUsual{};
    const KnownVideoEffect* const known = FindRow(kVideoEffects, inMatchName);
    return known ? *known : kUsual;
}

bool RenameVideoEffect(ImmutableString& ioMatchName, SInt32& ioVideoFilterType)
{
    const RenamedEffect* const renamed = FindRow(kRenamedVideoEffects, ioMatchName);
    if (!renamed) return false;
    ioMatchName = ImmutableString::CreateDynamic(renamed->mNewName);
    // The new name may belong to another family, so the type follows its prefix: "OJ.KVRN Lens
    // Flare" gives kVideoFilterType_OJ. Without a row, neither argument is touched.
    for (const VideoFilterFamily& family : kVideoFilterFamilies)
        if (renamed->mNewName.starts_with(family.mPrefix)) ioVideoFilterType = family.mType;
    return true;
}

void RenameAudioEffect(ImmutableString& ioMatchName)
{
    if (const RenamedEffect* const renamed = FindRow(kRenamedAudioEffects, ioMatchName))
        ioMatchName = ImmutableString::CreateDynamic(renamed->mNewName);
}

bool IsInvertedAudioParam(const ImmutableString& inMatchName, UInt32 inFilterParamIndex)
{
    return inFilterParamIndex == 0 && std::string_view(inMatchName) == "Internal Balance";
}

Volume FindVolume(const ImmutableString& inMatchName)
{
    const NamedVolume* const found = FindRow(kVolumes, inMatchName);
    return found ? found->mVolume : Volume::None;
}

bool IsNeutralVolume(const IComponent& inComponent, Volume inVolume)
{
    constexpr float kUnityLevel = 0.5f;
    const ComponentParams params = inComponent.GetParams(); // a bypass, and the levels
    // A volume of all channels must have exactly a bypass and one level. One of each channel may
    // have any number of levels, and Volume::None is never neutral.
    const bool hasOnlyLevels = inVolume == Volume::OfEachChannel || (inVolume == Volume::OfAll && params.size() == 2);
    const auto isNeutral = [](const IComponentParamRef& inLevel) { return IsAlways(inLevel, kUnityLevel); };
    // The test for an empty list must come before front() and begin() + 1. A stereo volume with
    // the values {false, 0.5} is neutral, while {true, 0.5} and {false, 0.6} are not.
    return hasOnlyLevels && !params.empty() && IsAlways(params.front(), false) &&
           std::all_of(params.begin() + 1, params.end(), isNeutral);
}

}
