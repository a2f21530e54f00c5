#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <Sequence/Audio/AudioTrackImpl.h>
#include <Sequence/Audio/AudioTrackInlet.h>
#include <Sequence/Track/Track.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>

namespace CV {

/// A submix track or the master. It has no items: what it plays is the sum of all that its inlet holds.
class AudioMixTrack : public Track, public AudioTrackImpl, public ISerializeable {
    ULVO_OBJECT(AudioMixTrack, Ulvo::AsUnknown<IAudioRenderable>, Track, AudioTrackImpl, ISerializeable, AudioMixTrack)
public:
    static constexpr Guid kInterfaceID{"52644648-F418-4452-94E5-8C5446B047E7"};
    AudioMixTrack() : Track(kMediaType_Audio, "AudioMixTrack"), AudioTrackImpl(this) {}

    /// inSubType is kAudioTrackType_Submix or kAudioTrackType_Master.
    /// The source factory is not used: the group makes the rendered files of its mix tracks.
    static InterfaceRef<AudioMixTrack> Create(SInt32 inSubType, const ZB::AudioChannelLayout& inChannels,
                                              const FrameRate& inFrameRate, const ISourceFactoryRef& inSourceFactory);

    /// Nothing feeds the copy.
    void CopyInit(const AudioMixTrack& inSource, bool inKeepIDs);

    const AudioTrackInletRef& GetInlet() const { return mInlet; }

    /// For the steps of a route. A generator is a track or a send; removing answers where it was.
    void AddGenerator(const UlvoUnknownRef& inGenerator, UInt32 inPosition = kInletEnd);
    UInt32 RemoveGenerator(const UlvoUnknownRef& inGenerator);

    // Track
    ITrackRef CreateCopy(bool inKeepIDs) const override { return MakeCopy(*this, inKeepIDs); }
    TickTime GetEnd() const override { return kTime_Zero; }
    IActionRef CreateRazorAction(const TickTime& inPosition) override;
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict) override;
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) override;

    // AudioTrackImpl
    bool HasInputs() const override { return !mInlet->GetGenerators().empty(); }
    void AppendInputTrackIDs(std::vector<SN::DelayDependency>& ioDependencies) const override;
    void SetAudioFrameRate(const FrameRate& inFrameRate) override;
    UInt32 GetPreroll() const override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;

    /// Plays the files of those feeders that have one.
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, const AudioTrackSet& inTracksWithFile,
                          SN::IAudioGeneratorRef& outRenderer);

    /// The strip alone, without what feeds it.
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;

    /// Names what the track puts out, so it covers every track that feeds it.
    UTF16String GetPreviewID() override;

    static constexpr StoredClass kStored{"AudioMixTrack", kAudioMixTrackClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void UpdateInletChannels();
    void OnChildMessage(const Message& inMessage) override { HandleComponentMessage(inMessage); }
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    const AudioTrackInletRef mInlet = MakeObject<AudioTrackInlet>();
};
using AudioMixTrackRef = InterfaceRef<AudioMixTrack>;

}
