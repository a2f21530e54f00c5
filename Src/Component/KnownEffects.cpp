#include "KnownEffects.h"
#include <CV/Component/IAudioComponent.h>
#include <CV/Component/IComponentParam.h>
#include <algorithm>
#include <variant>

namespace CV {

namespace {
constexpr std::string_view kMotion = "OJ.KVRN Motion";
constexpr std::string_view kOpacity = "OJ.KVRN Opacity";

constexpr UInt32 kChangeToColorTolerances[] = {5, 6, 7};
constexpr KnownVideoEffect kVideoEffects[] = {
    {kMotion, ParamReuse::ByPosition, kMissingVideoFilter, {}},
    {kOpacity, ParamReuse::FirstAlone, kMissingVideoFilter, {}},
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

struct NamedIntrinsicEffect {
    std::string_view mMatchName;
    IntrinsicEffect mEffect;
};
constexpr NamedIntrinsicEffect kIntrinsicEffects[] = {
    {kOpacity, IntrinsicEffect::Opacity},
    {kMotion, IntrinsicEffect::Motion},
    {"Internal Volume Mono", IntrinsicEffect::Volume},
    {"Internal Volume Stereo", IntrinsicEffect::Volume},
    {"Internal Volume 5.1", IntrinsicEffect::Volume},
    {"Internal Volume 16 Channel", IntrinsicEffect::Volume},
    {"Internal Channel Volume Mono", IntrinsicEffect::ChannelVolume},
    {"Internal Channel Volume Stereo", IntrinsicEffect::ChannelVolume},
    {"Internal Channel Volume 5.1", IntrinsicEffect::ChannelVolume},
    {"Internal Channel Volume 16 Channel", IntrinsicEffect::ChannelVolume},
};

using Point = Ulvo::ParamPoint<double>;
using StartValue = std::variant<bool, SInt32, float, Point>;
constexpr float kFullPercent = 100;
constexpr SInt32 kNormalBlendMode = 18;
constexpr Point kCenter{0.5, 0.5};
constexpr float kUnityLevel = 0.5f;
// Opacity, blend mode.
constexpr StartValue kOpacityDefaults[] = {kFullPercent, kNormalBlendMode};
// Position, scale, scale of the width, uniform scale, rotation, anchor point, filter against flicker.
constexpr StartValue kMotionDefaults[] = {kCenter, kFullPercent, kFullPercent, true, 0.0f, kCenter, 0.0f};
// Bypass, level.
constexpr StartValue kVolumeDefaults[] = {false, kUnityLevel};

template <class Row, std::size_t kCount> const Row* FindRow(const Row (&inRows)[kCount], std::string_view inMatchName)
{
    const Row* const found = std::ranges::find(inRows, inMatchName, &Row::mMatchName);
    return found == std::end(inRows) ? nullptr : found;
}

bool StartsAt(const IComponentParamRef& inParam, const StartValue& inValue)
{
    const ZB::KeyframePtr start = inParam->GetStartValue();
    const auto isSame = [&]<class T>(const T& inExpected) {
        using Keyframe = ParamKeyframe<T>;
        return start->GetType() == Keyframe::kType && static_cast<const Keyframe&>(*start).GetValue() == inExpected;
    };
    return std::visit(isSame, inValue);
}

bool StartAt(const ComponentParams& inParams, std::span<const StartValue> inValues)
{
    return inParams.size() >= inValues.size() &&
           std::ranges::equal(std::span(inParams).first(inValues.size()), inValues, StartsAt);
}
}

const KnownVideoEffect& FindKnownVideoEffect(const ImmutableString& inMatchName)
{
    static constexpr KnownVideoEffect kUsual{};
    const KnownVideoEffect* const known = FindRow(kVideoEffects, inMatchName);
    return known ? *known : kUsual;
}

bool RenameVideoEffect(ImmutableString& ioMatchName, SInt32& ioVideoFilterType)
{
    const RenamedEffect* const renamed = FindRow(kRenamedVideoEffects, ioMatchName);
    if (!renamed) return false;
    ioMatchName = ImmutableString::CreateDynamic(renamed->mNewName);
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

IntrinsicEffect FindIntrinsicEffect(const ImmutableString& inMatchName)
{
    const NamedIntrinsicEffect* const found = FindRow(kIntrinsicEffects, inMatchName);
    return found ? found->mEffect : IntrinsicEffect::None;
}

IntrinsicEffect FindIntrinsicEffect(const IComponentRef& inComponent)
{
    if (!inComponent->IsIntrinsic()) return IntrinsicEffect::None;
    if (const IVideoFilterComponentRef video(inComponent); video) return FindIntrinsicEffect(video->GetMatchName());
    if (const IAudioFilterComponentRef audio(inComponent); audio) return FindIntrinsicEffect(audio->GetMatchName());
    return IntrinsicEffect::None;
}

bool HasDefaultValues(const IComponent& inComponent, IntrinsicEffect inEffect)
{
    const ComponentParams params = inComponent.GetParams();
    if (!std::ranges::all_of(params, [](const IComponentParamRef& inParam) { return inParam->IsEmpty(); }))
        return false;
    const auto isAtUnity = [](const IComponentParamRef& inLevel) { return StartsAt(inLevel, kUnityLevel); };
    switch (inEffect) {
    case IntrinsicEffect::Opacity: return StartAt(params, kOpacityDefaults);
    case IntrinsicEffect::Motion: return StartAt(params, kMotionDefaults);
    case IntrinsicEffect::Volume: return StartAt(params, kVolumeDefaults);
    case IntrinsicEffect::ChannelVolume:
        return !params.empty() && StartsAt(params.front(), false) &&
               std::all_of(params.begin() + 1, params.end(), isAtUnity);
    case IntrinsicEffect::None: break;
    }
    return false;
}

bool IsUntouched(const IComponentRef& inComponent, IntrinsicEffect inEffect)
{
    return FindIntrinsicEffect(inComponent) == inEffect && !inComponent->IsBypassed() &&
           HasDefaultValues(*inComponent.Get(), inEffect);
}

}
