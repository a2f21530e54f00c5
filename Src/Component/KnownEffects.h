#pragma once
#include <CV/Component/IVideoFilter.h>
#include <CV/Core/Types.h>
#include <CV/Project/ProjectLog.h>
#include <span>
#include <string_view>

// The rules that hold for single effects. No match name is compared anywhere else.
namespace CV {
/// Which stored parameter serves at a place of the list, when the effect has other parameters than its document.
enum class ParamReuse {
    ByID,
    ByPosition,
    FirstAlone,
    ByPositionWithCheckBoxes, // which were stored as numbers
};

struct KnownVideoEffect {
    std::string_view mMatchName;
    ParamReuse mReuse = ParamReuse::ByID;
    Result mMissing = kMissingVideoFilter;  // for the log of a load
    std::span<const UInt32> mParamsUpToOne; // their upper bound in a new component, whatever the filter says
    bool mIsTrackMatte = false;
};
/// Answers the usual rules for an effect that has none of its own.
const KnownVideoEffect& FindKnownVideoEffect(const ImmutableString& inMatchName);

struct VideoFilterFamily {
    std::string_view mPrefix;
    VideoFilterType mType;
};
/// Older documents left out the prefix of a match name. These are tried, in this order.
inline constexpr VideoFilterFamily kVideoFilterFamilies[] = {
    {"OJ.", kVideoFilterType_OJ}, {"UW.", kVideoFilterType_UW}, {"YH.", kVideoFilterType_YH}};

/// Gives a stored effect the name and the type that it has today. Answers whether another effect has taken its place.
bool RenameVideoEffect(ImmutableString& ioMatchName, SInt32& ioVideoFilterType);
void RenameAudioEffect(ImmutableString& ioMatchName);

bool IsInvertedAudioParam(const ImmutableString& inMatchName, UInt32 inFilterParamIndex);

/// The effects that come with a clip.
enum class IntrinsicEffect { None, Opacity, Motion, Volume, ChannelVolume };
IntrinsicEffect FindIntrinsicEffect(const ImmutableString& inMatchName);
/// The same for a component, if it is marked as intrinsic.
IntrinsicEffect FindIntrinsicEffect(const IComponentRef& inComponent);
/// Whether the parameters have no keyframes and exactly the values with which that effect begins.
bool HasDefaultValues(const IComponent& inComponent, IntrinsicEffect inEffect);
/// Whether the component is that intrinsic effect, and a new one from the host's factory can take its place.
bool IsUntouched(const IComponentRef& inComponent, IntrinsicEffect inEffect);
}
