#pragma once
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/Mixer/AudioMixComponent.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace CV {
/// All that tells one class of panners from another. Src/Component/Mixer/PanProcessors.cpp has one for each class.
struct PannerKind {
    StoredClass mStored;
    ZB::AudioChannelType mInput; // kAudioChannelType_None: each object has its own
    ZB::AudioChannelType mOutput;
    SN::PanProcessorType mType;
    std::vector<AudioParamKind> mParams;
};

/// The base of every panner. From the kind it works out the parameters, copies, documents, the hash and the renderer's
/// node; how the channels are mixed is the renderer's business. PanProcessorFactory makes panners. One never changes
/// its channels afterwards: its owner takes another.
class AudioPanProcessor : public IAudioPanProcessor, public AudioMixComponent {
public:
    static constexpr Guid kInterfaceID{"A6C0ED17-E9F3-4ACE-A6C0-FF7F6B788841"};
    using Interfaces = Ulvo::InterfaceList<AudioPanProcessor, IAudioPanProcessor, AudioMixComponent, AudioPanProcessor>;

    /// Makes the parameters of a new panner. One that is read or copied gets them from there.
    void Init();
    /// inSource is of the same class.
    virtual void CopyInit(const AudioPanProcessor& inSource);
    /// Also sets the standard lists of the types, unless one of them is kAudioChannelType_Custom.
    virtual void SetChannelTypes(ZB::AudioChannelType inInput, ZB::AudioChannelType inOutput);
    virtual void SetInputChannels(const ZB::AudioChannelLayout& inChannels) { mInputChannels = inChannels; }
    void SetOutputChannels(const ZB::AudioChannelLayout& inChannels) { mOutputChannels = inChannels; }
    /// GetOutputChannels without its copy, for steps that must not allocate.
    const ZB::AudioChannelLayout& GetOutputChannelList() const { return mOutputChannels; }
    virtual SN::PanProcessorType GetPanProcessorType() const { return mKind.mType; }

    ZB::AudioChannelType GetInputChannelType() const override { return mInputChannelType; }
    ZB::AudioChannelType GetOutputChannelType() const override { return mOutputChannelType; }
    ZB::AudioChannelLayout GetInputChannels() const override { return mInputChannels; }
    ZB::AudioChannelLayout GetOutputChannels() const override { return mOutputChannels; }
    SInt32 GetNumAdaptiveChannels() const override { return mNumAdaptiveChannels; }
    void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels) override;
    bool IsDirectAssignmentModeEnabled() const override;
    void SetDirectAssignmentModeEnabled(bool inEnabled) override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioPanProcessorRef& outRenderer) override;
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override;

    UTF16String GetDisplayName() const override;
    IComponentRef Clone() const override;
    const StoredClass& GetStoredClass() const override { return mKind.mStored; }
    void Serialize(StoredPart& ioPart) override;

protected:
    explicit AudioPanProcessor(const PannerKind& inKind);
    /// Writes or reads the section "PanProcessor". The parameters of what was read are completed afterwards.
    virtual void SerializeFields(StoredPart& ioPart);

    const PannerKind& mKind;
    SInt32 mNumAdaptiveChannels = kMaxAdaptiveChannels;
    ZB::AudioChannelType mInputChannelType = ZB::kAudioChannelType_None;
    ZB::AudioChannelType mOutputChannelType = ZB::kAudioChannelType_None;
    ZB::AudioChannelLayout mInputChannels;
    ZB::AudioChannelLayout mOutputChannels;
};

/// A panner from a document may lack them, and can't be rendered then.
inline bool HasChannelTypes(const IAudioPanProcessorRef& inPanner)
{
    return inPanner->GetInputChannelType() != ZB::kAudioChannelType_None &&
           inPanner->GetOutputChannelType() != ZB::kAudioChannelType_None;
}

inline IAudioPanProcessorRef ClonePanner(const IAudioPanProcessorRef& inPanner)
{
    return IAudioPanProcessorRef(IComponentRef(inPanner)->Clone());
}
}
