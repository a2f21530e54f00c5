#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
class IAudioTrackGroup
    : public UlvoUnknown { // the sound of a sequence: clip tracks (ITrackGroup has those), submix tracks, one master
public:
    static constexpr Guid kInterfaceID{"383076F9-CAB1-4FF6-B5DF-514BDE518E67"};
    virtual ZB::AudioChannelType GetChannelType() const = 0; // these three: the master's
    virtual UInt32 GetNumChannels() const = 0;
    virtual ZB::AudioChannelLayout GetChannels() const = 0;
    virtual SInt32 GetNumAdaptiveChannels() const = 0; // how many of the 16 channels are in use
    virtual IActionRef CreateSetNumAdaptiveChannelsAction(SInt32 inNumAdaptiveChannels) = 0; // 1 to 16
    virtual SInt32 GetSubType() const = 0;                                                   // kAudioTrackType_Master
    virtual IAudioTrackRef GetMasterTrack() const = 0;
    virtual UInt32 GetSubMixTrackCount() const = 0;
    virtual IAudioTrackRef GetSubMixTrack(UInt32 inIndex) const = 0; // throws exInvalidTrackIndex
    virtual const std::vector<IAudioTrackRef>& GetSubMixTrackList() const = 0;
    virtual std::vector<IAudioTrackRef> GetSubMixTracks() const = 0;
    virtual UlvoUnknownRef
    GetGroupSource() const = 0; // the sequence's rendered sound, as an SN::IAudioWaveform; empty when nobody holds it
    virtual UlvoUnknownRef GetTrackSource(UInt32 inTrackIndex) const = 0; // the same of one clip track
    virtual IActionRef
    CreateAppendSubMixTrackAction(const IAudioTrackRef& inMixTrack) = 0; // a new track feeds the master
    virtual IActionRef CreateInsertSubMixTrackAction(const IAudioTrackRef& inMixTrack,
                                                     UInt32 inIndex) = 0; // past the end: the edit throws
    virtual IActionRef CreateRemoveSubMixTrackAction(
        UInt32 inIndex) = 0; // what fed it feeds the master; sends to it go. Throws exInvalidTrackIndex
    virtual UInt32 GetNextMixTrackID(const IAudioTrackRef& inMixTrack)
        const = 0; // submix tracks in order, the master, 0; of any other track the first
    virtual IActionRef CreateAssignAudioTrackAction(const IAudioTrackRef& inTrack, UInt32 inMixTrackID) = 0;
    virtual IActionRef CreateAudioSendSelectAction(const IAudioTrackRef& inTrack, SInt32 inSendIndex, UInt32 inTargetID,
                                                   bool inPreFader) = 0;
    // the track's send of that index feeds this mix track from then on, or is gone. Empty: it does already
    virtual void SetAutomationSafeFlags(SInt32 inFlags) = 0; // the host's; stored
    virtual SInt32 GetAutomationSafeFlags() const = 0;
    virtual void SetTrackSolo(const IAudioTrackRef& inTrack,
                              bool inSolo) = 0; // and mutes the others of its kind; without undo
    virtual SN::IAudioSourceFileRef
    GetMulticamSource(UInt32 inTrackIndex) = 0; // the rendered sound of one camera; empty: not made yet
    virtual void BuildMulticamSource(UInt32 inTrackIndex,
                                     const ZB::IAbortRef& inAbort) = 0; // waits for it; may be empty
    virtual Result CreateSoloTrackRenderer(const SN::IAudioRenderContextRef& inContext, UInt32 inTrackIndex,
                                           SN::IAudioGeneratorRef& outRenderer) = 0;
    virtual UInt32 EstimateRenderLoad() const = 0; // clip items ÷ 5, 8 for each effect, and 1
};

struct AudioTrackGroupStructureChangedMessage
    : SimpleMessage<AudioTrackGroupStructureChangedMessage, IAudioTrackGroupRef> { // of submix tracks
    using SimpleMessage::SimpleMessage;
};
IAudioRenderableRef
CreateMixTrackSourceAudioGenerator(const IAudioTrackGroupRef& inGroup,
                                   const IAudioTrackRef& inMixTrack); // what that mix track puts out
}
