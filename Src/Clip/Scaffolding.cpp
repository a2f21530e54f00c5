#include "Scaffolding.h"
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Clip/ITimeRemapping.h>
#include <CV/Content/IContent.h>

namespace CV {

// Weak: the area's own function takes the place of the one here.
[[gnu::weak]] ITimeRemappingRef CreateTimeRemapping() { return {}; }
[[gnu::weak]] ZB::ITimeTransformRef CreateRemappedTransform(const ZB::ITimeTransformRef& inTimeTransform,
                                                            const ITimeRemappingRef&)
{
    return inTimeTransform;
}
[[gnu::weak]] SN::IAudioWaveformRef GetSequenceWaveform(const ISequenceContentRef&) { return {}; }
[[gnu::weak]] IContentRef CreateSequenceContent(const Guid&, const ISourceFactoryRef&, const ISequenceRef&)
{
    return {};
}
[[gnu::weak]] IAudioChannelsPresetRef FindPresetByID(const Guid&) { return {}; }

}
