#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Exception.h>
#include <Zephyrbase/AudioChannels.h>
#include <map>
#include <set>

namespace CV {
enum AudioTrackType : SInt32 {
    kAudioTrackType_Clip = 1,
    kAudioTrackType_Submix = 2,
    kAudioTrackType_Master = 3
};                                               // stored
inline constexpr UInt32 kAudioMixTrack_None = 0; // no mix track has this ID
using ChannelMatrix =
    std::map<UInt32, std::set<UInt32>>; // the output channels that each channel feeds. Empty: straight through

class IAudioTrack : public UlvoUnknown { // a channel strip: of a clip track, a submix track or the master
public:
    static constexpr Guid kInterfaceID{"B1F81B1D-257A-4441-9053-29F88229DAA8"};
    virtual SInt32 GetSubType() const = 0;
    virtual ZB::AudioChannelType GetChannelType() const = 0; // these three: before its panner
    virtual UInt32 GetNumChannels() const = 0;
    virtual ZB::AudioChannelLayout GetChannels() const = 0;
    virtual SInt32 GetNumAdaptiveChannels() const = 0; // 0 without a panner
    virtual void
    SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels) = 0; // 1 to 16; the group sets that of all its tracks
    virtual FrameRate GetFrameRate() const = 0;               // samples a second
    virtual IAudioComponentConfigRef GetFader() const = 0;    // these three are empty without one
    virtual IAudioMeterRef GetMeter() const = 0;
    virtual IAudioComponentConfigRef GetPanner() const = 0; // also an IAudioPanProcessor
    virtual UInt32 GetAssign() const = 0; // the ID of the mix track that it feeds, or kAudioMixTrack_None
    virtual SInt32 GetAutomationMode() const = 0;
    virtual void SetAutomationMode(SInt32 inAutomationMode) = 0; // at once, without message
    virtual IActionRef CreateSetAutomationModeAction(SInt32 inAutomationMode) = 0;
    virtual IActionRef CreateAddFilterAction(SInt32 inIndex, const SN::IAudioFilterRef& inFilter,
                                             bool inPreFader) = 0; // effect slots 0 to 4
    virtual IActionRef CreateRemoveFilterAction(SInt32 inIndex) = 0;
    virtual IActionRef CreateMoveFilterAction(SInt32 inIndex,
                                              bool inPreFader) = 0; // these two are empty when nothing would move
    virtual IActionRef CreateMoveSendAction(SInt32 inSendIndex, bool inPreFader) = 0;
    virtual UInt32 GetTrackID() const = 0; // ITrack::GetID
    virtual bool CanRecord()
        const = 0; // clip tracks in mono, stereo and 16 channels. The rest about recording does nothing elsewhere
    virtual void SetRecordEnabled(bool inEnabled, ZB::AudioChannelType inChannelType) = 0; // mono or stereo
    virtual void SetRecordEnabled(bool inEnabled) = 0;                                     // in the track's own type
    virtual bool IsRecordEnabled() const = 0;
    virtual void SetRecordChannelIndex(UInt32 inIndex) = 0; // the first input
    virtual IActionRef CreateSetRecordChannelIndexAction(UInt32 inIndex) = 0;
    virtual UInt32 GetRecordChannelIndex() const = 0;
    virtual bool IsSolo() const = 0;
    virtual bool HasInputs() const = 0; // does any track or send feed it? Clip tracks: false
    virtual bool NeedToBuildSourceFiles(const ITrackItemRef& inItem) = 0; // does this clip wait for its rendered sound?
    virtual void SetFaderLevel(float inLevel) = 0;                        // linear gain; at once, without undo
    virtual ChannelMatrix GetMatrix() const = 0;                          // these two: clip tracks only
    virtual IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) = 0;
};

struct AudioTrackAssignedMessage : SimpleMessage<AudioTrackAssignedMessage, IAudioTrackRef> {
    using SimpleMessage::SimpleMessage;
}; // another route
struct eUnknownChannelType : Ulvo::Exception {
    eUnknownChannelType() : Exception("This component has an unrecognized channel type.") {}
};
}
