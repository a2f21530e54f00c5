/*
 * Keeps the hash of collected sound, so that Add need not collect again while the state is
 * unchanged. That state is the sum of MarkStale's count and the count of unannounced sounds.
 */
#include <Audio/AudioHashCache.h>
#include <Core/UnannouncedSound.h>
#include <mutex>

namespace CV {

static std::mutex sLock;

void AudioHashCache::MarkStale()
{
    const std::lock_guard lock(sLock);
    ++mState;
}

void AudioHashCache::Add(AudioHashAccumulator& ioHash, bool inForce,
                         const std::function<void(AudioHashAccumulator&)>& inCollect)
{
    UInt32 state;
    {
        const std::lock_guard lock(sLock);
        state = mState + GetUnannouncedSoundCount();
        if (!inForce && mHashedState == state) {
            ioHash.AddData(mHash.data(), mHash.size());
            return;
        }
    }
    AudioHashAccumulator collected;
    inCollect(collected);
    AudioHashAccumulator hash;
    if (!collected.empty()) hash.AddValue(collected.GetHash());
    ioHash.AddData(hash.data(), hash.size());

    const std::lock_guard lock(sLock);
    // The collecting ran without the lock, so the state may have moved; the caller still gets the
    // result.
    if (mState + GetUnannouncedSoundCount() != state) return; // out of date already
    mHash = std::move(hash);
    mHashedState = state;
}

}
