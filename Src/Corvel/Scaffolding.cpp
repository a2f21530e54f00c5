#include "Scaffolding.h"
#include <Media/Prefetch.h>

namespace CV {

// Weak: the area's own function takes the place of the one here.
[[gnu::weak]] std::shared_ptr<AudioPrefetchQueue> GetAudioPrefetchQueue(bool) { return {}; }
[[gnu::weak]] void AudioPrefetchQueue::Shutdown() {}
[[gnu::weak]] Ulvo::TestPtr CreateRootTestSuite() { return std::make_unique<Ulvo::TestSuite>("cv"); }

}
