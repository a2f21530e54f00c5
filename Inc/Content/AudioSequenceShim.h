#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequence.h>
#include <UlvoFoundation/Object.h>
#include <atomic>
#include <mutex>
#include <vector>

namespace CV {
class AudioSequenceShim;
using AudioSequenceShimRef = InterfaceRef<AudioSequenceShim>;

/// Keeps a sequence and its rendered sound alive as long as some content plays it: the sequence's audio track group
/// refers to that sound only weakly. All contents of one sequence share one shim.
class AudioSequenceShim : public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(AudioSequenceShim, AudioSequenceShim, Ulvo::IWeakReferenceCapable)
public:
    static constexpr Guid kInterfaceID{"82A50C74-03DD-4B80-8B81-CD0E8EFB5602"};

    /// Use GetOrCreateAudioSequenceShim, by which others find the shim again.
    explicit AudioSequenceShim(const ISequenceRef& inSequence) : mKeySequence(inSequence) {}
    ~AudioSequenceShim() override;

    /// Replaces the rendered sound of the whole sequence; inSource may be empty.
    void SetMixSource(const UlvoUnknownRef& inSource);
    /// Replaces the rendered sound of one clip track; inSource may be empty.
    void SetTrackSource(const UlvoUnknownRef& inSource, UInt32 inTrackIndex);

    /// Whether any content has ever found or built a file of the sequence's sound.
    bool HasHadRenderedFile() const { return mHasHadRenderedFile; }
    void NoteRenderedFile() { mHasHadRenderedFile = true; }

private:
    const ISequenceRef mKeySequence;
    std::atomic<bool> mHasHadRenderedFile = false;
    std::mutex mSourcesLock; // files are built on other threads than edits run on
    UlvoUnknownRef mMixSource;
    std::vector<UlvoUnknownRef> mTrackSources;
};

/// The shim of the sequence, or empty while nobody holds one. Any thread may call it.
AudioSequenceShimRef FindAudioSequenceShim(const ISequenceRef& inSequence);

/// The shim of the sequence, never empty. Any thread may call it.
AudioSequenceShimRef GetOrCreateAudioSequenceShim(const ISequenceRef& inSequence);

}
