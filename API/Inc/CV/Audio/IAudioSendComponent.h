#pragma once
#include <CV/Core/Types.h>

namespace CV {
/// A component in a track's chain that hands a copy of the sound to a further mix track. Its parameters are its volume,
/// its mute, and then those of its panner. IAudioTrackGroup::CreateAudioSendSelectAction makes and removes sends.
class IAudioSendComponent : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"71BC2BFB-5991-47EE-8619-5ED85927E9DD"};

    /// The ID of the mix track that it feeds, or kAudioMixTrack_None.
    virtual UInt32 GetTargetID() const = 0;
    /// Its slot among the sends of the track, from 0.
    virtual SInt32 GetSendIndex() const = 0;
    /// Answers an empty reference where the channels go straight through.
    virtual IAudioPanProcessorRef GetPanner() const = 0;
};
}
