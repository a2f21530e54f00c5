/*
 * Holds the ordered list of generators that feed a mix track and renders them as one summed
 * source. The list is replaced as a whole through SetGenerators, or changed entry by entry by
 * AudioMixTrack, which is a friend.
 */
#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
using AudioGenerators = std::vector<UlvoUnknownRef>; // tracks and sends
// The largest UInt32, so it cannot be mistaken for a real position in the list.
inline constexpr UInt32 kInletEnd = 0xFFFFFFFF;
class AudioTrackInlet : public IAudioRenderable,
                        public ISerializeable { // what feeds a mix track, and the channels that it is summed into
    ULVO_OBJECT(AudioTrackInlet, IAudioRenderable, ISerializeable, AudioTrackInlet)
public:
    static constexpr Guid kInterfaceID{"CA8096DD-D75E-4FB2-83C2-6FAE1CBE086E"};
    const AudioGenerators& GetGenerators() const { return mGenerators; }
    // An inlet with A and B that is given B and A still has A before B, so do not count on the
    // order passed in.
    void SetGenerators(const AudioGenerators& inGenerators); // those it has stay in their order
    void SetChannels(ZB::AudioChannelType inChannelType, const ZB::AudioChannelLayout& inChannels,
                     const FrameRate& inFrameRate);
    static constexpr StoredClass kStored{"AudioTrackInlet", kAudioTrackInletClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    // Adding or removing at a given position needs the list itself, which others see only as
    // const.
    friend class AudioMixTrack;
    AudioGenerators mGenerators;

public:
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;
};
using AudioTrackInletRef = InterfaceRef<AudioTrackInlet>;
}
