/*
 * Keeps one registered shim per sequence for the whole process, so that whoever asks for the same
 * sequence gets the same mix and track sources. The register holds only weak references: a shim
 * lives as long as its users hold it, and its destructor takes the entry out. One lock guards the
 * register, and each shim has another for its own sources.
 */
#include <Content/AudioSequenceShim.h>
#include <UlvoFoundation/CriticalSection.h>
#include <map>

namespace CV {

namespace {
struct ShimRegister {
    struct Entry {
        Ulvo::WeakReference mShim;
        const AudioSequenceShim* mAddress = nullptr; // tells a shim that is going from the one that replaced it
    };
    Ulvo::CriticalSection mLock;
    std::map<const ISequence*, Entry> mShims;
};
}

// Never destroyed: shims that live until the process ends still leave it.
static ShimRegister& GetRegister()
{
    static ShimRegister& sRegister = *new ShimRegister;
    return sRegister;
}

AudioSequenceShim::~AudioSequenceShim()
{
    ShimRegister& shims = GetRegister();
    const Ulvo::CriticalSectionLock lock(shims.mLock);
    const auto found = shims.mShims.find(mKeySequence.Get());
    if (found != shims.mShims.end() && found->second.mAddress == this) shims.mShims.erase(found);
}

void AudioSequenceShim::SetMixSource(const UlvoUnknownRef& inSource)
{
    UlvoUnknownRef source = inSource; // the former one is released after the lock
    const std::lock_guard lock(mSourcesLock);
    mMixSource.Swap(source);
}

void AudioSequenceShim::SetTrackSource(const UlvoUnknownRef& inSource, UInt32 inTrackIndex)
{
    UlvoUnknownRef source = inSource;
    const std::lock_guard lock(mSourcesLock);
    // Index 2 on an empty list makes three entries, of which 0 and 1 stay empty. Widening before
    // the addition keeps the largest index from wrapping to zero where size_t has 64 bits.
    if (inTrackIndex >= mTrackSources.size()) mTrackSources.resize(std::size_t(inTrackIndex) + 1);
    mTrackSources[inTrackIndex].Swap(source);
}

AudioSequenceShimRef FindAudioSequenceShim(const ISequenceRef& inSequence)
{
    ShimRegister& shims = GetRegister();
    const Ulvo::CriticalSectionLock lock(shims.mLock);
    const auto found = shims.mShims.find(inSequence.Get());
    return found == shims.mShims.end() ? AudioSequenceShimRef() : AudioSequenceShimRef(found->second.mShim.Get());
}

AudioSequenceShimRef GetOrCreateAudioSequenceShim(const ISequenceRef& inSequence)
{
    QELCORE_REQUIRE(inSequence != NULL);
    ShimRegister& shims = GetRegister();
    const Ulvo::CriticalSectionLock lock(shims.mLock);
    // The search takes the same lock again, so the lock has to be re-entrant. Holding it from here
    // until the entry is made keeps two threads from making two shims for one sequence.
    if (const AudioSequenceShimRef found = FindAudioSequenceShim(inSequence)) return found;
    const auto shim = MakeObject<AudioSequenceShim>(inSequence);
    shims.mShims[inSequence.Get()] = {Ulvo::WeakReference(shim), shim.Get()};
    return shim;
}

}
