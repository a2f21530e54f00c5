#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Exception.h>
#include <Zephyrbase/AudioChannels.h>
#include <map>
#include <set>

namespace CV {

/// What IAudioTrack::GetSubType answers. Documents hold these numbers.
enum AudioTrackType : SInt32 { kAudioTrackType_Clip = 1, kAudioTrackType_Submix = 2, kAudioTrackType_Master = 3 };

/// The route of a track or send that feeds nothing. No mix track has this ID.
inline constexpr UInt32 kAudioMixTrack_None = 0;

/// The most channels that an adaptive (16-channel) track can have in use. The fewest is 1.
inline constexpr SInt32 kMaxAdaptiveChannels = 16;

/// For each channel, the output channels that it feeds. With an empty matrix the channels go straight through.
using ChannelMatrix = std::map<UInt32, std::set<UInt32>>;

/// A channel strip of the mixer: a clip track, a submix track or the master. Its sound goes this way:
///
///     clips, or all that feeds it > effects, sends > fader > meter > effects, sends > panner > the track it feeds
///
/// It also answers ITrack, IComponentOwner, IAudioPan and IAudioRenderable. Routes, sends and solo concern several
/// tracks, so IAudioTrackGroup changes them.
class IAudioTrack : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"B1F81B1D-257A-4441-9053-29F88229DAA8"};

    /// An AudioTrackType.
    virtual SInt32 GetSubType() const = 0;

    /// The channels before the panner. A list that is no standard type gives kAudioChannelType_Custom.
    virtual ZB::AudioChannelType GetChannelType() const = 0;
    virtual UInt32 GetNumChannels() const = 0;
    virtual ZB::AudioChannelLayout GetChannels() const = 0;

    /// How many channels of a 16-channel side the panner uses; 0 without a panner.
    virtual SInt32 GetNumAdaptiveChannels() const = 0;

    /// Acts at once, without undo, on this track alone. The count must be 1 to kMaxAdaptiveChannels.
    virtual void SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels) = 0;

    virtual FrameRate GetFrameRate() const = 0; // samples a second
    virtual IAudioComponentConfigRef GetFader() const = 0;
    virtual IAudioMeterRef GetMeter() const = 0;

    /// Also answers IAudioPanProcessor. A clip track has none until it is routed for the first time.
    virtual IAudioComponentConfigRef GetPanner() const = 0;

    /// The ID of the mix track that this track feeds, or kAudioMixTrack_None.
    virtual UInt32 GetAssign() const = 0;

    /// The AutomationMode (IComponentParam.h) that the parameters of all components follow.
    virtual SInt32 GetAutomationMode() const = 0;

    /// Acts at once, without undo or message.
    virtual void SetAutomationMode(SInt32 inAutomationMode) = 0;
    virtual IActionRef CreateSetAutomationModeAction(SInt32 inAutomationMode) = 0;

    /// Puts an effect into one of the slots 0 to 4. The filter must answer IAudioProcessor.
    virtual IActionRef CreateAddFilterAction(SInt32 inIndex, const SN::IAudioFilterRef& inFilter, bool inPreFader) = 0;
    virtual IActionRef CreateRemoveFilterAction(SInt32 inIndex) = 0;

    /// Moves the effect of a slot before or behind the fader. Empty when the slot is free or nothing would move.
    virtual IActionRef CreateMoveFilterAction(SInt32 inIndex, bool inPreFader) = 0;

    /// Moves a send before or behind the fader. Empty when there is no such send or nothing would move.
    virtual IActionRef CreateMoveSendAction(SInt32 inSendIndex, bool inPreFader) = 0;

    /// The same as ITrack::GetID.
    virtual UInt32 GetTrackID() const = 0;

    /// True for clip tracks in mono, stereo and 16 channels. Mix tracks ignore everything about recording.
    virtual bool CanRecord() const = 0;

    /// Arms the track, at once and without undo. A recording is mono or stereo; any other type records nothing.
    virtual void SetRecordEnabled(bool inEnabled, ZB::AudioChannelType inChannelType) = 0;

    /// Arms the track for a recording in its own channel type.
    virtual void SetRecordEnabled(bool inEnabled) = 0;
    virtual bool IsRecordEnabled() const = 0;

    /// Chooses the first input that the track records from, at once and without undo.
    virtual void SetRecordChannelIndex(UInt32 inIndex) = 0;

    /// Ask CanRecord first.
    virtual IActionRef CreateSetRecordChannelIndexAction(UInt32 inIndex) = 0;
    virtual UInt32 GetRecordChannelIndex() const = 0;

    virtual bool IsSolo() const = 0;

    /// Whether any track or send feeds this one. Nothing feeds a clip track.
    virtual bool HasInputs() const = 0;

    /// Whether this clip item can't be played live and its rendered file is not complete yet.
    virtual bool NeedToBuildSourceFiles(const ITrackItemRef& inItem) = 0;

    /// Sets the fader's volume as a linear gain, at once and without undo.
    virtual void SetFaderLevel(float inLevel) = 0;

    /// Only a clip track has a matrix. It is applied before the effects.
    virtual ChannelMatrix GetMatrix() const = 0;
    virtual IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) = 0;
};

/// Sent by an audio track (mParam1) whose GetAssign has changed.
struct AudioTrackAssignedMessage : SimpleMessage<AudioTrackAssignedMessage, IAudioTrackRef> {
    using SimpleMessage::SimpleMessage;
};

/// Thrown by IAudioPan::GetPanType for a pair of channel types that no control fits.
struct eUnknownChannelType : Ulvo::Exception {
    eUnknownChannelType() : Exception("This component has an unrecognized channel type.") {}
};

}
