/*
 * Finds the channel type for a list of labels, going from exact matches to looser ones.
 */
#include <CV/Audio/AudioChannels.h>
#include <algorithm>

namespace CV {

ZB::AudioChannelType GetAudioChannelTypeFromLabels(const ZB::AudioChannelLayout& inLabels)
{
    static const ZB::AudioChannelLayout kMono = ZB::CreateAudioChannelLayout(ZB::kAudioChannelType_Mono);
    static const ZB::AudioChannelLayout kStereo = ZB::MakeStereoChannelLabels();
    static const ZB::AudioChannelLayout k51 = ZB::Make51ChannelLabels();
    if (inLabels == kMono) return ZB::kAudioChannelType_Mono;
    if (inLabels == kStereo) return ZB::kAudioChannelType_Stereo;
    // Unlike mono and stereo, these labels may come in any order.
    if (std::is_permutation(inLabels.begin(), inLabels.end(), k51.begin(), k51.end())) return ZB::kAudioChannelType_51;
    // Here the number of channels decides alone, whatever the labels are.
    if (inLabels.size() == ZB::GetAudioChannelCount(ZB::kAudioChannelType_16Channel))
        return ZB::kAudioChannelType_16Channel;
    return ZB::kAudioChannelType_None;
}

}
