/*
 * Implements panners as components whose differences are mostly data: a class hands its PannerKind
 * to the constructor, and the shared code takes the stored class, processor type and parameters
 * from there. A new panner is completed by Init, a clone by CopyInit and a loaded one by
 * Serialize. DirectAudioPanProcessor adds a table of channel assignments, and hooks it into
 * copying, storing and the change of channel types by overriding those steps.
 */
#pragma once
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/AudioMixComponent.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace CV {
// Panners keep a reference to their kind, not a copy, so it has to outlive all panners made from
// it. A temporary would leave mKind dangling.
struct PannerKind { // all that tells one class of panners from another
    StoredClass mStored;
    ZB::AudioChannelType mInput, mOutput; // kAudioChannelType_None: set when it is made
    SN::PanProcessorType mType;
    std::vector<AudioParamKind> mParams;
};

class AudioPanProcessor : public IAudioPanProcessor, public AudioMixComponent {
public:
    static constexpr Guid kInterfaceID{"A6C0ED17-E9F3-4ACE-A6C0-FF7F6B788841"};
    using Interfaces = Ulvo::InterfaceList<AudioPanProcessor, IAudioPanProcessor, AudioMixComponent, AudioPanProcessor>;
    void Init();                                              // of a new one
    // Clone is written once for all classes, so a class with fields of its own has to copy them in
    // an override of this, or its clones lose them.
    virtual void CopyInit(const AudioPanProcessor& inSource); // of the same class
    IComponentRef Clone() const override;                     // for all of them
    virtual void
    SetChannelTypes(ZB::AudioChannelType inInput,
                    ZB::AudioChannelType inOutput); // and the lists, unless one is kAudioChannelType_Custom
    virtual SN::PanProcessorType GetPanProcessorType() const { return mKind.mType; }
    // Replaces the list alone and leaves the channel type as it is. With kAudioChannelType_Custom
    // SetChannelTypes doesn't fill the lists, so they have to be given here and in
    // SetOutputChannels.
    void SetInputChannels(const ZB::AudioChannelLayout& inChannels) { mInputChannels = inChannels; }
    void SetOutputChannels(const ZB::AudioChannelLayout& inChannels) { mOutputChannels = inChannels; }
    const StoredClass& GetStoredClass() const override { return mKind.mStored; }
    void Serialize(StoredPart& ioPart) override; // SerializeFields; after reading UpdateFields, then the parameters
    ZB::AudioChannelType GetInputChannelType() const override;
    ZB::AudioChannelType GetOutputChannelType() const override;
    ZB::AudioChannelLayout GetInputChannels() const override;
    ZB::AudioChannelLayout GetOutputChannels() const override;
    SInt32 GetNumAdaptiveChannels() const override;
    void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels) override;
    bool IsDirectAssignmentModeEnabled() const override;
    void SetDirectAssignmentModeEnabled(bool inEnabled) override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioPanProcessorRef& outRenderer) override;
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override;

protected:
    explicit AudioPanProcessor(const PannerKind& inKind);
    virtual void SerializeFields(StoredPart& ioPart); // the section "PanProcessor"
    // Runs when the fields have been read but the parameters have not, so an override may rely on
    // the former only.
    virtual void UpdateFields(UInt32 inVersion) {}    // of an older document
    const PannerKind& mKind;
    SInt32 mNumAdaptiveChannels = 16;
    ZB::AudioChannelType mInputChannelType = ZB::kAudioChannelType_None,
                         mOutputChannelType = ZB::kAudioChannelType_None;
    ZB::AudioChannelLayout mInputChannels, mOutputChannels;
};

class DirectAudioPanProcessor : public IDirectAudioPanProcessor, public AudioPanProcessor {
public:
    static constexpr Guid kInterfaceID{"1316F857-F49D-499B-AB91-EDCAA87D95A1"};
    using Interfaces = Ulvo::InterfaceList<DirectAudioPanProcessor, IDirectAudioPanProcessor, AudioPanProcessor,
                                           DirectAudioPanProcessor>;
    void CopyInit(const AudioPanProcessor& inSource) override;
    // Starts the mapping over, with channel 1 going to channel 1 and channel 2 to channel 2.
    // Assignments of one's own therefore have to be set after the types, or they are lost.
    void SetChannelTypes(ZB::AudioChannelType inInput,
                         ZB::AudioChannelType inOutput) override; // and each channel to the one of the same number
    // The check takes no arguments: it judges the assignments that the panner holds, not a list
    // that is still to be set.
    void SetChannelAssignments(const ChannelAssignments& inAssignments); // contract "IsValidMapping()"
    bool IsValidMapping() const;
    IActionRef CreateSetChannelAssignAction(const ChannelAssignments& inAssignments) override;
    ChannelAssignments GetChannelAssignments() const override;

protected:
    explicit DirectAudioPanProcessor(const PannerKind& inKind);
    void SerializeFields(StoredPart& ioPart) override; // the section "DirectPanProcessor" around the other one
    ChannelAssignments mChannelAssignments;
};
}
