#pragma once
#include <Audio/AudioHashCache.h>
#include <Audio/PreviewID.h>
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/ComponentOwner.h>
#include <Core/Node.h>
#include <Sequence/AudioTrackGroup.h>
#include <Sequence/Track.h>
#include <Sonarium/AudioGenerator.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <Zephyrbase/AudioChannels.h>
#include <memory>
#include <vector>

namespace CV {
class AudioSend;
using AudioSendRef = InterfaceRef<AudioSend>;
}
namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
class AudioTrackImpl : public IAudioTrack,
                       public IAudioRenderable,
                       public IAudioPan,
                       public ComponentOwner { // what all audio tracks share
public:
    static constexpr Guid kInterfaceID{"6E9B53D8-F3B4-4E00-B246-B158F0CEBFB1"};
    using Interfaces =
        Ulvo::InterfaceList<AudioTrackImpl, IAudioTrack, IAudioRenderable, IAudioPan, ComponentOwner, AudioTrackImpl>;
    void InitByChannelType(SInt32 inSubType, ZB::AudioChannelType inChannelType,
                           const FrameRate& inFrameRate); // with a fader and a meter; no panner
    void InitByChannelList(SInt32 inSubType, const ZB::AudioChannelLayout& inChannels, const FrameRate& inFrameRate);
    void CopyInit(const AudioTrackImpl& inSource, bool inKeepIDs); // not assigned, not solo
    void SetPanner(const IAudioPanProcessorRef& inPanner); // one without an ID gets the track's next one: -16, -17, …
    const IAudioPanProcessorRef& GetPanProcessor() const { return mPanner; }
    std::vector<AudioSendRef> GetSends() const; // in the order of the chain
    void RemapSends(const AudioTrackGroup& inSource,
                    const AudioTrackGroup& inTarget); // of a copied track: to the mix tracks at the same places

    void SetAssign(UInt32 inMixTrackID); // the value and its messages. Whoever changes a route calls the group
    void SetSolo(bool inSolo, bool inNotify);
    void SetMutedBySolo(bool inMuted, bool inNotify);
    bool IsMutedBySolo() const;
    void SetPannerNumAdaptiveChannels(SInt32 inNumAdaptiveChannels); // without message

    // For the track's renderer, pre-roll and hash
    SN::SharedValue GetSharedMutedBySolo() const { return mMutedBySolo; } // the renderer follows it while it plays
    Result CreateComponentRenderers(const SN::IAudioRenderContextRef& inContext,
                                    SN::AudioProcessors& ioProcessors) const; // appends
    void AppendComponentHash(AudioHashAccumulator& ioHash,
                             bool inForce); // 12 bytes for all that sounds in the chain, and the panner; kept
    SInt32 GetComponentDelay() const;       // samples
    SInt32 GetDelayDependencies(std::vector<SN::DelayDependency>& ioDependencies)
        const; // appends the sends' and the route's; the component delay
    virtual void AppendInputTrackIDs(std::vector<SN::DelayDependency>& ioDependencies) const {}
    bool IsSourceUsable() const
    {
        return mIsSourceUsable;
    } // is the track heard from its rendered file? The group settles it before a build
    void SetSourceUsable(bool inUsable) { mIsSourceUsable = inUsable; }
    void InvalidateHash(bool inForce = false) { mPreviewID.MarkStale(inForce); }
    void SetSource(const UlvoUnknownRef& inSource)
    {
        mSource = Ulvo::WeakReference(inSource);
    } // what the group's SetSource is given
    UlvoUnknownRef GetSource() const { return mSource.Get(); }

    // For the class's own Serialize, VisitParts, CompleteLoad and OnChildMessage
    void Serialize(StoredPart& ioPart);                             // the section "AudioTrack"
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport); // before the parts, which are GetComponentChain()
    bool HandleComponentMessage(
        const Message& inMessage); // a change of chain or panner becomes one of the track. False: no such

    // Answers of a track without clips; the clip track overrides these and CreateSetMatrixAction, CreateSetRecordChannelIndexAction
    UInt32 GetPreroll() const override { return mIsSourceUsable ? 0 : static_cast<UInt32>(GetComponentDelay()); }
    bool CanRecord() const override { return false; }
    void SetRecordEnabled(bool, ZB::AudioChannelType) override {}
    void SetRecordEnabled(bool) override {}
    bool IsRecordEnabled() const override { return false; }
    void SetRecordChannelIndex(UInt32 inIndex) override; // assertion "false", like the next two
    UInt32 GetRecordChannelIndex() const override;
    ChannelMatrix GetMatrix() const override;
    virtual void SetMatrix(const ChannelMatrix& inMatrix);
    bool NeedToBuildSourceFiles(const ITrackItemRef&) override { return false; }
    bool HasInputs() const override { return false; }

    SInt32 GetSubType() const override;
    ZB::AudioChannelType GetChannelType() const override;
    UInt32 GetNumChannels() const override;
    ZB::AudioChannelLayout GetChannels() const override;
    SInt32 GetNumAdaptiveChannels() const override;
    void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels) override;
    FrameRate GetFrameRate() const override;
    IAudioComponentConfigRef GetFader() const override;
    IAudioMeterRef GetMeter() const override;
    IAudioComponentConfigRef GetPanner() const override;
    UInt32 GetAssign() const override;
    SInt32 GetAutomationMode() const override;
    void SetAutomationMode(SInt32 inAutomationMode) override;
    IActionRef CreateSetAutomationModeAction(SInt32 inAutomationMode) override;
    IActionRef CreateAddFilterAction(SInt32 inIndex, const SN::IAudioFilterRef& inFilter, bool inPreFader) override;
    IActionRef CreateRemoveFilterAction(SInt32 inIndex) override;
    IActionRef CreateMoveFilterAction(SInt32 inIndex, bool inPreFader) override;
    IActionRef CreateMoveSendAction(SInt32 inSendIndex, bool inPreFader) override;
    UInt32 GetTrackID() const override;
    IActionRef CreateSetRecordChannelIndexAction(UInt32 inIndex) override;
    bool IsSolo() const override;
    void SetFaderLevel(float inLevel) override;
    IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) override;
    SInt32 GetPanType(SInt32& outDimensions) const override;
    ZB::AudioChannelType GetAudioChannelType() const override;
    UInt32 GetNumAudioChannels() const override;
    ZB::AudioChannelLayout GetAudioChannelLayout() const override;
    FrameRate GetAudioFrameRate() const override;
    UTF16String GetPreviewID() override;

protected:
    explicit AudioTrackImpl(Track* inTrack) : ComponentOwner(inTrack), mTrack(inTrack), mPanner(inTrack) {}
    void NotifyTrackChanged(); // all of it, and nothing about it
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_Stereo;

private:
    Track* mTrack;
    ChildRef<IAudioPanProcessor> mPanner;
    PreviewID mPreviewID; // with the track's GUID
    AudioHashCache mComponentHash;
    SN::SharedValue mMutedBySolo = std::make_shared<Ulvo::AtomicValue>(0);
    Ulvo::WeakReference mSource;
    bool mIsSourceUsable = false;
};
using AudioTrackImplRef = InterfaceRef<AudioTrackImpl>;
}
