#pragma once
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioSendComponent.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/Mixer/AudioMixComponent.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
/// Hands a copy of a track's sound to a mix track. Its panner is its child and leads from its own channels to those of
/// the target; when either side changes, the send takes a new one. The setters act at once, without undo or message.
class AudioSend final : public IAudioProcessor, public IAudioSendComponent, public AudioMixComponent {
    ULVO_OBJECT(AudioSend, IAudioProcessor, IAudioSendComponent, AudioMixComponent, AudioSend)
public:
    static constexpr Guid kInterfaceID{"F34730C9-CD67-4550-BBF2-DE56DA882539"};

    AudioSend();
    /// The new send is silent and feeds nothing. It gets its channels from the chain that it joins.
    static InterfaceRef<AudioSend> Create(SInt32 inSendIndex);
    void CopyInit(const AudioSend& inSource);

    /// The delay of the components in front of it, in samples. Its chain keeps it up to date.
    UInt32 GetPreroll() const { return mPreroll; }
    void SetPreroll(UInt32 inPreroll) { mPreroll = inPreroll; }
    /// Takes the track's ID and channels. With an empty reference the send feeds nothing and keeps its panner.
    void SetTarget(const IAudioTrackRef& inMixTrack);
    /// Also sets the standard layout of the type, unless it is kAudioChannelType_Custom.
    void SetTargetChannelType(ZB::AudioChannelType inChannelType);
    void SetTargetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout);

    UInt32 GetTargetID() const override { return mTargetID; }
    SInt32 GetSendIndex() const override { return mSendIndex; }
    IAudioPanProcessorRef GetPanner() const override { return mPanner; }

    UTF16String GetDisplayName() const override;
    UInt32 GetParamCount() const override;
    ComponentParams GetParams() const override;
    IComponentParamRef GetParam(UInt32 inIndex) const override;
    IComponentRef Clone() const override;
    void SetChannelType(ZB::AudioChannelType inChannelType) override;
    void SetChannelLayout(const ZB::AudioChannelLayout& inChannelLayout) override;
    void SetFrameRate(const FrameRate& inRate) override;

    SInt32 GetDelay() const override { return 0; }
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor) override;
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override;

    static constexpr StoredClass kStored{"AudioSend", kAudioSendClassID, 5};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void OnChildMessage(const Message& inMessage) override;
    void SetTargetChannels(ZB::AudioChannelType inChannelType, const ZB::AudioChannelLayout& inChannelLayout);
    bool PansByTypes() const;
    void ReplacePanner();
    Result CreatePanRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioPanProcessorRef& outRenderer) const;

    ChildRef<IAudioPanProcessor> mPanner{this};
    SInt32 mSendIndex = -1;
    UInt32 mTargetID = kAudioMixTrack_None;
    UInt32 mPreroll = 0;
    ZB::AudioChannelType mTargetChannelType = ZB::kAudioChannelType_Stereo;
    ZB::AudioChannelLayout mTargetChannelLayout = ZB::MakeStereoChannelLabels();
};
using AudioSendRef = InterfaceRef<AudioSend>;
}
