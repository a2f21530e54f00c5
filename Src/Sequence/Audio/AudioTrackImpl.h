#pragma once
#include <Audio/AudioHashCache.h>
#include <Audio/PreviewID.h>
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/ComponentOwner.h>
#include <Core/Node.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Track/Track.h>
#include <Sonarium/SonariumFactory.h>
#include <atomic>
#include <memory>
#include <vector>

namespace CV {
class AudioSend;
using AudioSendRef = InterfaceRef<AudioSend>;

/// The half of every audio track that mixes: channels, the chain with fader and meter, panner, route and solo.
/// A track class derives from it beside Track and adds where its sound comes from.
///
/// The main thread changes it. Renderers, hashes and delays may be asked for by any thread that holds the data lock.
class AudioTrackImpl : public IAudioTrack, public IAudioRenderable, public IAudioPan, public ComponentOwner {
public:
    static constexpr Guid kInterfaceID{"6E9B53D8-F3B4-4E00-B246-B158F0CEBFB1"};
    using Interfaces =
        Ulvo::InterfaceList<AudioTrackImpl, IAudioTrack, IAudioRenderable, IAudioPan, ComponentOwner, AudioTrackImpl>;

    Track& GetTrack() const { return *mTrack; }

    /// Null outside a group.
    AudioTrackGroup* GetGroup() const { return mGroup; }

    /// The group calls this when the track joins and leaves it.
    void SetGroup(AudioTrackGroup* inGroup);

    /// The GUID of the group that the track, or the one that it is a copy of, was in before. Its sends name the mix
    /// tracks of that group.
    const Guid& GetFormerGroup() const { return mFormerGroup; }

    /// Takes the panner, or none, without a message. One that has no ID gets the track's next: -16, -17 and so on.
    void SetPanner(const IAudioPanProcessorRef& inPanner);
    const IAudioPanProcessorRef& GetPanProcessor() const { return mPanner; }

    /// Like SetNumAdaptiveChannels, without a message.
    void SetPannerNumAdaptiveChannels(SInt32 inNumAdaptiveChannels);

    /// Gives the track and its components another sample rate, without a message.
    virtual void SetAudioFrameRate(const FrameRate& inFrameRate);

    /// In the order of the chain.
    std::vector<AudioSendRef> GetSends() const;

    /// Empty when the track has no send of that index.
    AudioSendRef FindSend(SInt32 inSendIndex) const;

    /// Points the sends of a copied track at the mix tracks that have the same places in the copied group.
    void RemapSends(const AudioTrackGroup& inSource, const AudioTrackGroup& inTarget);

    /// Stores the route and announces it. The inlets are not changed: see AudioTrackGroupActions.h.
    void SetAssign(UInt32 inMixTrackID);
    void SetAssignQuietly(UInt32 inMixTrackID);

    /// Only this track's flags; IAudioTrackGroup::SetTrackSolo works out those of the others.
    void SetSolo(bool inSolo, bool inNotify);
    void SetMutedBySolo(bool inMuted, bool inNotify);
    bool IsMutedBySolo() const { return *mMutedBySolo != 0; }

    virtual void SwapMatrix(ChannelMatrix& ioMatrix);

    /// The latency of the chain, in samples.
    SInt32 GetComponentDelay() const;

    /// Appends a record for each send, then one for the route. Answers the latency of the chain.
    SInt32 GetDelayDependencies(std::vector<SN::DelayDependency>& ioDependencies) const;

    /// Appends a record for each track that is routed to this one.
    virtual void AppendInputTrackIDs(std::vector<SN::DelayDependency>& ioDependencies) const {}

    /// Appends 12 bytes for all that the strip does to the sound. They are kept until it changes.
    void AppendComponentHash(AudioHashAccumulator& ioHash, bool inForce);

    /// The next GetPreviewID looks at the track again, with inForce also at what has told of no change.
    void InvalidateHash(bool inForce = false)
    {
        if (inForce) mComponentHash.MarkStale();
        mPreviewID.MarkStale(inForce);
    }

    /// The part of the preview ID that stays when the sound changes.
    const Guid& GetGUID() const { return mPreviewID.mID; }

    /// What AudioTrackGroup::SetSource was given for this track. It is held weakly.
    void SetSource(const UlvoUnknownRef& inSource) { mSource = Ulvo::WeakReference(inSource); }
    UlvoUnknownRef GetSource() const { return mSource.Get(); }

    // IAudioTrack. What concerns recording, inputs and the matrix is answered as for a track that has none.
    SInt32 GetSubType() const override { return mSubType; }
    ZB::AudioChannelType GetChannelType() const override { return mChannelType; }
    UInt32 GetNumChannels() const override { return static_cast<UInt32>(mChannels.size()); }
    ZB::AudioChannelLayout GetChannels() const override { return mChannels; }
    SInt32 GetNumAdaptiveChannels() const override;
    void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels) override;
    FrameRate GetFrameRate() const override { return mFrameRate; }
    IAudioComponentConfigRef GetFader() const override;
    IAudioMeterRef GetMeter() const override;
    IAudioComponentConfigRef GetPanner() const override;
    UInt32 GetAssign() const override { return mAssign; }
    SInt32 GetAutomationMode() const override { return mAutomationMode; }
    void SetAutomationMode(SInt32 inAutomationMode) override;
    IActionRef CreateSetAutomationModeAction(SInt32 inAutomationMode) override;
    IActionRef CreateAddFilterAction(SInt32 inIndex, const SN::IAudioFilterRef& inFilter, bool inPreFader) override;
    IActionRef CreateRemoveFilterAction(SInt32 inIndex) override;
    IActionRef CreateMoveFilterAction(SInt32 inIndex, bool inPreFader) override;
    IActionRef CreateMoveSendAction(SInt32 inSendIndex, bool inPreFader) override;
    UInt32 GetTrackID() const override { return mTrack->GetID(); }
    bool CanRecord() const override { return false; }
    void SetRecordEnabled(bool inEnabled, ZB::AudioChannelType inChannelType) override {}
    void SetRecordEnabled(bool inEnabled) override {}
    bool IsRecordEnabled() const override { return false; }
    void SetRecordChannelIndex(UInt32 inIndex) override;
    IActionRef CreateSetRecordChannelIndexAction(UInt32 inIndex) override;
    UInt32 GetRecordChannelIndex() const override;
    bool IsSolo() const override { return mIsSolo; }
    bool HasInputs() const override { return false; }
    bool NeedToBuildSourceFiles(const ITrackItemRef& inItem) override { return false; }
    void SetFaderLevel(float inLevel) override;
    ChannelMatrix GetMatrix() const override;
    IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) override;

    // IAudioPan
    SInt32 GetPanType(SInt32& outDimensions) const override;

    // IAudioRenderable
    ZB::AudioChannelType GetAudioChannelType() const override { return mChannelType; }
    UInt32 GetNumAudioChannels() const override { return GetNumChannels(); }
    ZB::AudioChannelLayout GetAudioChannelLayout() const override { return mChannels; }
    ZB::AudioChannelLayout GetOutputAudioChannelLayout() const override;
    FrameRate GetAudioFrameRate() const override { return mFrameRate; }
    UTF16String GetPreviewID() override;

protected:
    explicit AudioTrackImpl(Track* inTrack);

    /// GetChannels without its copy, for steps that must not allocate.
    const ZB::AudioChannelLayout& GetChannelList() const { return mChannels; }

    /// A new track gets a fader and a meter, but no panner.
    void InitByChannelType(SInt32 inSubType, ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate);
    void InitByChannelList(SInt32 inSubType, const ZB::AudioChannelLayout& inChannels, const FrameRate& inFrameRate);

    /// The copy feeds nothing and is not soloed.
    void CopyInit(const AudioTrackImpl& inSource, bool inKeepIDs);

    /// The section "AudioTrack".
    void Serialize(StoredPart& ioPart);

    /// Call it before Serialize: version 2 of each track class has the panner outside that section.
    void SerializeLegacyPanner(StoredPart& ioPart);

    /// Call it before the pass goes on to the chain.
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport);

    /// Turns a change of the chain or the panner into one of the track. Answers false for any other message.
    bool HandleComponentMessage(const Message& inMessage);

    /// Appends the nodes of the chain's components.
    Result CreateComponentRenderers(const SN::IAudioRenderContextRef& inContext,
                                    SN::AudioProcessors& ioProcessors) const;

    /// A renderer follows this value while it plays.
    SN::SharedValue GetSharedMutedBySolo() const { return mMutedBySolo; }

    /// For setters: the track and its group sound different from now on, whether or not a message says so.
    void InvalidateMix();

    /// Sends TrackChangedMessage for all of time.
    void NotifyTrackChanged();

    /// Sends TrackChangedMessage and TrackInfoChangedMessage for the whole track.
    void NotifyTrackAndInfoChanged();

private:
    static constexpr SInt32 kFirstPannerID = -16;

    void Init(const IAudioComponentChainRef& inChain, SInt32 inSubType, ZB::AudioChannelType inChannelType,
              const ZB::AudioChannelLayout& inChannels, const FrameRate& inFrameRate);
    void SetUpChain(const IAudioComponentChainRef& inChain);
    void CompleteReading();
    void NumberPanner(const IAudioPanProcessorRef& inPanner);
    IAudioComponentChainRef GetAudioChain() const;

    Track* const mTrack;
    AudioTrackGroup* mGroup = nullptr;
    Guid mFormerGroup;
    SInt32 mSubType = 0;
    SInt32 mAutomationMode;
    UInt32 mAssign = kAudioMixTrack_None;
    FrameRate mFrameRate = qelmediatypes::kFrameRate_Audio48000;
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_Stereo;
    ZB::AudioChannelLayout mChannels = ZB::MakeStereoChannelLabels();
    ChildRef<IAudioPanProcessor> mPanner;
    SInt32 mNextPannerID = kFirstPannerID;
    std::atomic<bool> mIsSolo{false};
    const SN::SharedValue mMutedBySolo = std::make_shared<Ulvo::AtomicValue>(0);
    PreviewID mPreviewID;
    AudioHashCache mComponentHash;
    Ulvo::WeakReference mSource;
};
using AudioTrackImplRef = InterfaceRef<AudioTrackImpl>;

}
