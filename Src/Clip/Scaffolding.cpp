#include "Scaffolding.h"
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Content/IContent.h>

namespace CV {

// Weak: the area's own function takes the place of the one here.
[[gnu::weak]] SN::IAudioWaveformRef GetSequenceWaveform(const ISequenceContentRef&) { return {}; }
[[gnu::weak]] IContentRef CreateSequenceContent(const Guid&, const ISourceFactoryRef&, const ISequenceRef&)
{
    return {};
}
[[gnu::weak]] IAudioChannelsPresetRef FindPresetByID(const Guid&) { return {}; }

}
