/*
 * Sums tracks and sends into one audio track, which other mix tracks may take as input in turn.
 * Its inputs are kept in an AudioTrackInlet, while AudioTrackImpl supplies the fader, panner and
 * component chain that follow the sum. The group decides from routes and sends what the inlet
 * should hold, and steps then change single entries.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/AudioTrackImpl.h>
#include <Sequence/AudioTrackInlet.h>
#include <Sequence/Track.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>
#include <Zephyrbase/AudioChannels.h>

namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
class AudioTrackInlet;
using AudioTrackInletRef = InterfaceRef<AudioTrackInlet>;
}
namespace CV {
class AudioMixTrack : public Track, public AudioTrackImpl, public ISerializeable { // a submix track or the master
    ULVO_OBJECT(AudioMixTrack, Ulvo::AsUnknown<IAudioRenderable>, Track, AudioTrackImpl, ISerializeable, AudioMixTrack)
public:
    static constexpr Guid kInterfaceID{"52644648-F418-4452-94E5-8C5446B047E7"};
    // Leaves mInlet empty, so GetInlet gives an empty reference until an inlet has been set.
    AudioMixTrack() : Track(kMediaType_Audio, "AudioMixTrack"), AudioTrackImpl(this) {}
    static InterfaceRef<AudioMixTrack> Create(SInt32 inSubType, const ZB::AudioChannelLayout& inChannels,
                                              const FrameRate& inFrameRate, const ISourceFactoryRef& inSourceFactory);
    void CopyInit(const AudioMixTrack& inSource, bool inKeepIDs); // nothing feeds the copy
    ITrackRef CreateCopy(bool inKeepIDs) const override { return MakeCopy(*this, inKeepIDs); }
    // Left out, the position means the end of the inlet's list.
    void AddGenerator(const UlvoUnknownRef& inGenerator,
                      UInt32 inPosition = kInletEnd);          // a track or a send. Only steps call these two
    // The returned position lets a step undo itself: if 2 comes back, AddGenerator with 2 puts the
    // generator between its old neighbours again.
    UInt32 RemoveGenerator(const UlvoUnknownRef& inGenerator); // where it was
    const AudioTrackInletRef& GetInlet() const { return mInlet; }
    static constexpr StoredClass kStored{"AudioMixTrack", kAudioMixTrackClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    AudioTrackInletRef mInlet; // no child node
public:
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;
    qelmediatypes::TickTime GetEnd() const override;
    // The base is Track and not ClipTrack, so there are no clips here to cut, shift or lift. The
    // three edits still need an answer, because callers may address any track.
    IActionRef CreateRazorAction(const TickTime& inPosition) override;
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict) override;
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) override;
    // Replaces the fixed false of AudioTrackImpl, as a mix track can be fed by others.
    bool HasInputs() const override;
};
using AudioMixTrackRef = InterfaceRef<AudioMixTrack>;
}
