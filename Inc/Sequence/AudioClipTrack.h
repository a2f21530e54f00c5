/*
 * Gives a track of audio clips by joining the clip handling of ClipTrack to the route, fader,
 * panner and component chain of AudioTrackImpl. To these it adds a channel matrix, a record state
 * and its own stored form. A group reaches it through the AudioTrackImpl side, so the overrides
 * here replace the answers which that class gives for a track without clips.
 */
#pragma once
#include <Audio/AudioHashCache.h>
#include <Audio/AudioSourceFiles.h>
#include <Audio/AudioSourceItem.h>
#include <Audio/InputAudioGenerator.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/AudioTrackImpl.h>
#include <Sequence/ClipTrack.h>
#include <UlvoFoundation/Object.h>
#include <UlvoMessaging/Message.h>
#include <UlvoMessaging/Station.h>
#include <Utils/MakeCopy.h>
#include <Zephyrbase/AudioChannels.h>

namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
class AudioClipTrack : public ClipTrack, public AudioTrackImpl, public ISerializeable, public Ulvo::Listener {
    ULVO_OBJECT(AudioClipTrack, ClipTrack, AudioTrackImpl, ISerializeable, AudioClipTrack)
public:
    static constexpr Guid kInterfaceID{"29FF994D-2732-4ECC-BC31-5D18B2A3DA27"};
    // ClipTrack stands first among the bases and is therefore constructed first. AudioTrackImpl
    // passes the Track pointer on to ComponentOwner and to its panner reference, so putting it
    // before ClipTrack would hand them a Track that does not exist yet.
    AudioClipTrack() : ClipTrack(kMediaType_Audio, "AudioClipTrack"), AudioTrackImpl(this) {}
    static InterfaceRef<AudioClipTrack> Create(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                               const ISourceFactoryRef& inSourceFactory);
    static InterfaceRef<AudioClipTrack> Create(const ZB::AudioChannelLayout& inLayout, const FrameRate& inFrameRate,
                                               const ISourceFactoryRef& inSourceFactory);
    void CopyInit(const AudioClipTrack& inSource, bool inKeepIDs);
    ITrackRef CreateCopy(bool inKeepIDs) const override { return MakeCopy(*this, inKeepIDs); }
    static constexpr StoredClass kStored{"AudioClipTrack", kAudioClipTrackClassID, 6};
    const StoredClass& GetStoredClass() const override { return kStored; }
    // Hides AudioTrackImpl::Serialize, which handles the section "AudioTrack", so that one has to
    // be called by its qualified name.
    void Serialize(StoredPart& ioPart) override;
    // Sets the flag and no more: no message goes out and no hash is marked stale. Whoever turns it
    // on has to turn it off again.
    void SetRenderSilent(bool inRenderSilent)
    {
        mRenderSilent = inRenderSilent;
    } // while a group builds another track's sound
private:
    RenderedSounds GetClipSounds(UInt32 inMode) const;
    AudioSourceFiles GetSourceFiles() const;
    ChannelMatrix mMatrix;
    AudioSourceItems mAudioSourceItems;
    AudioHashCache mItemsHash;
    ISourceFactoryRef mSourceFactory;
    InputAudioGeneratorRef mRecordGenerator; // while it records
    UInt32 mRecordChannelIndex = 0;
    bool mRecordEnabled = false, mRenderSilent = false;

public:
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;
    IActionRef CreateSetRecordChannelIndexAction(UInt32 inIndex) override;
    IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) override;
    void OnMessage(const Message& inMessage) override;
    // The inherited answer knows only the component chain: with a delay of 512 samples it gives
    // 512, or 0 when the track is heard from its rendered file.
    UInt32 GetPreroll() const override;
    bool CanRecord() const override;
    // Both overloads are declared, as declaring just one would hide the other from callers that
    // hold an AudioClipTrack.
    void SetRecordEnabled(bool inEnabled, ZB::AudioChannelType inChannelType) override;
    void SetRecordEnabled(bool inEnabled) override;
    bool IsRecordEnabled() const override;
    void SetRecordChannelIndex(UInt32 inIndex) override;
    UInt32 GetRecordChannelIndex() const override;
    bool NeedToBuildSourceFiles(const ITrackItemRef& inItem) override;
    // Returns a copy, so changing the result leaves the track as it was.
    ChannelMatrix GetMatrix() const override;
    void SetMatrix(const ChannelMatrix& inMatrix) override;
};
using AudioClipTrackRef = InterfaceRef<AudioClipTrack>;

// The parameter is typed only as UlvoUnknownRef, so a receiver has to ask it for the interface it
// needs.
struct AudioClipTrackSourceCompleteMessage : Ulvo::ParamMessage<AudioClipTrackSourceCompleteMessage, UlvoUnknownRef> {
    using ParamMessage::ParamMessage;
};
}
