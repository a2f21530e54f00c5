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

/// The volumes that come with a clip.
enum class Volume { None, OfAll, OfEachChannel };
Volume FindVolume(const ImmutableString& inMatchName);
/// Whether such an effect leaves the sound as it is.
bool IsNeutralVolume(const IComponent& inComponent, Volume inVolume);
}
