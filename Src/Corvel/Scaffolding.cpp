#include <Media/Prefetch.h>

// What start-up takes from areas that are still to come. Each line goes when its area is there, and the file with the last one.
namespace CV {

// Weak: the area's own function takes the place of the one here.
[[gnu::weak]] std::shared_ptr<AudioPrefetchQueue> GetAudioPrefetchQueue(bool) { return {}; }
[[gnu::weak]] void AudioPrefetchQueue::Shutdown() {}

}
