#pragma once
#include <CV/Component/IAudioComponent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/Types.h>
#include <Component/Mixer/AudioMixComponent.h>
#include <Component/Mixer/PanControls.h>
#include <UlvoFoundation/Object.h>

namespace CV {
/// The level of an audio track. Its parameters are the volume, a linear gain that is shown in decibels, and a mute
/// that can be automated, unlike that of the track itself.
class AudioFader final : public IAudioProcessor, public AudioMixComponent {
    ULVO_OBJECT(AudioFader, IAudioProcessor, AudioMixComponent)
public:
    using VisibleDBStorageControl = AudioDBControl;
    template <class T> using VisibleStorageControl = ZB::ParamValue<T>;

    AudioFader();
    /// inUpperBound is the highest volume: 1 on the master, 2 on other tracks.
    static InterfaceRef<AudioFader> Create(float inUpperBound);
    void CopyInit(const AudioFader& inSource);

    UTF16String GetDisplayName() const override;
    IComponentRef Clone() const override;
    SInt32 GetDelay() const override { return 0; }
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor) override;
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override { AppendParamHash(ioHash, inForce); }

    static constexpr StoredClass kStored{"AudioFader", kAudioFaderClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
};
}
