/*
 * Models one send in a mix chain as the ID of the track it feeds, a panner for that track's
 * channels, and a preroll in samples. The chain supplies the preroll, and the three target setters
 * decide which panner is in place. Whoever needs the panner should therefore ask for it again
 * after the target or its channels have changed.
 */
#pragma once
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioSendComponent.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/AudioMixComponent.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
class AudioSend : public IAudioProcessor, public IAudioSendComponent, public AudioMixComponent {
    ULVO_OBJECT(AudioSend, IAudioProcessor, IAudioSendComponent, AudioMixComponent, AudioSend)
public:
    static constexpr Guid kInterfaceID{"F34730C9-CD67-4550-BBF2-DE56DA882539"};
    AudioSend();
    static InterfaceRef<AudioSend> Create(SInt32 inSendIndex);
    UInt32 GetPreroll() const { return mPreroll; }
    // Stores the number and does nothing else, so no message tells a listener of the change.
    void SetPreroll(UInt32 inPreroll)
    {
        mPreroll = inPreroll;
    }                                                 // samples; its chain sets it: the delay of what comes before it
    void SetTarget(const IAudioTrackRef& inMixTrack); // its ID and the two below
    void SetTargetChannelType(ZB::AudioChannelType inChannelType); // both give it another panner when something changes
    void SetTargetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout);
    static constexpr StoredClass kStored{"AudioSend", kAudioSendClassID, 5};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    // Tied to this node from construction, so each panner put in here becomes a child of the send.
    ChildRef<IAudioPanProcessor> mPanner{this};
    SInt32 mSendIndex = -1;
    // The target is held as an ID and not as a reference, so this field keeps no track alive.
    UInt32 mTargetID = kAudioMixTrack_None, mPreroll = 0;

public:
    UInt32 GetTargetID() const override;
    SInt32 GetSendIndex() const override;
    IAudioPanProcessorRef GetPanner() const override;
    UInt32 GetParamCount() const override;
    ComponentParams GetParams() const override;
    IComponentParamRef GetParam(UInt32 inIndex) const override;
    IComponentRef Clone() const override;
    SInt32 GetDelay() const override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor) override;
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override;
};
using AudioSendRef = InterfaceRef<AudioSend>;
}
