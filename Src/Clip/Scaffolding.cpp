#include <CV/Audio/AudioChannelsPreset.h>

namespace CV {

// Weak: the area's own function takes the place of the one here.
[[gnu::weak]] IAudioChannelsPresetRef FindPresetByID(const Guid&) { return {}; }

}
