#include <CV/Audio/AudioChannels.h>
#include <algorithm>

namespace CV {

ZB::AudioChannelType GetAudioChannelTypeFromLabels(const ZB::AudioChannelLayout& inLabels)
{
    for (const auto type : {ZB::kAudioChannelType_Mono, ZB::kAudioChannelType_Stereo})
        if (inLabels == ZB::CreateAudioChannelLayout(type)) return type;
    if (std::ranges::is_permutation(inLabels, ZB::Make51ChannelLabels())) return ZB::kAudioChannelType_51;
    const bool hasSixteen = inLabels.size() == ZB::GetAudioChannelCount(ZB::kAudioChannelType_16Channel);
    return hasSixteen ? ZB::kAudioChannelType_16Channel : ZB::kAudioChannelType_None;
}

}
