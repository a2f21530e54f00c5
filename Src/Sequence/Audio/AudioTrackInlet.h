#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sonarium/AudioGenerator.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace CV {

/// Audio tracks and sends.
using AudioGenerators = std::vector<UlvoUnknownRef>;

/// The position behind the last generator of an inlet.
inline constexpr UInt32 kInletEnd = 0xFFFFFFFF;

/// The input of a mix track: the tracks and sends that feed it, and the channels that they are summed into.
/// Its mix track owns it and makes every change. It is no node and sends no messages.
class AudioTrackInlet : public IAudioRenderable, public ISerializeable {
    ULVO_OBJECT(AudioTrackInlet, IAudioRenderable, ISerializeable, AudioTrackInlet)
public:
    static constexpr Guid kInterfaceID{"CA8096DD-D75E-4FB2-83C2-6FAE1CBE086E"};

    const AudioGenerators& GetGenerators() const { return mGenerators; }
    void AddGenerator(const UlvoUnknownRef& inGenerator, UInt32 inPosition = kInletEnd);

    /// Answers where the generator was. One that is not here is reported, and gives kInletEnd.
    UInt32 RemoveGenerator(const UlvoUnknownRef& inGenerator);

    /// Afterwards it holds these, each once. Those that it had already stay in their order, before the new ones.
    void SetGenerators(const AudioGenerators& inGenerators);

    /// Appends a record for each generator that is a track.
    void GetGeneratorTrackIDs(std::vector<SN::DelayDependency>& ioDependencies) const;

    void SetChannels(ZB::AudioChannelType inChannelType, const ZB::AudioChannelLayout& inChannels,
                     const FrameRate& inFrameRate);
    void SetFrameRate(const FrameRate& inFrameRate) { mFrameRate = inFrameRate; }

    /// The node names the tracks and sends; the renderer finds their nodes in the graph of the group. A track that is
    /// heard from its file has no node there, so the file's player takes its place.
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, const AudioTrackSet& inTracksWithFile,
                          SN::IAudioGeneratorRef& outRenderer);

    // IAudioRenderable
    ZB::AudioChannelType GetAudioChannelType() const override { return mChannelType; }
    UInt32 GetNumAudioChannels() const override { return static_cast<UInt32>(mChannels.size()); }
    ZB::AudioChannelLayout GetAudioChannelLayout() const override { return mChannels; }
    FrameRate GetAudioFrameRate() const override { return mFrameRate; }
    UInt32 GetPreroll() const override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override {} // the group hashes the routes

    static constexpr StoredClass kStored{"AudioTrackInlet", kAudioTrackInletClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    AudioGenerators mGenerators;
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_Stereo;
    ZB::AudioChannelLayout mChannels;
    FrameRate mFrameRate = qelmediatypes::kFrameRate_Audio44100;
};
using AudioTrackInletRef = InterfaceRef<AudioTrackInlet>;

}
