#pragma once
#include <CV/Clip/IChildClip.h>
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <UlvoMessaging/Message.h>
#include <vector>

namespace CV {
inline constexpr TickTime kTrackTime_Max = kTime_Max; // where the last, empty item of every track ends
enum TrackItemType : UInt32 {
    kTrackItemType_Empty = 0,
    kTrackItemType_Clip = 1,
    kTrackItemType_Transition = 2,
    kTrackItemType_Feedback = 4
};

class ITrackItem
    : public UlvoUnknown { // what lies on a track from its start up to its end. A gap is an empty item, made for whoever asks
public:
    static constexpr Guid kInterfaceID{"C00B2E8B-F5D6-4257-B178-ED00D3FDDBCC"};
    virtual TrackItemType GetType() const = 0;
    virtual Guid GetMediaType() const = 0;
    virtual UInt32 GetTrackIndex() const = 0; // of its track within the track group
    virtual TickTime GetStart() const = 0;
    virtual TickTime GetEnd() const = 0;
    virtual TickTime GetDuration() const = 0;
    virtual IActionRef
    CreateSetStartAction(const TickTime& inStart) = 0; // these four change the place alone, not what the item plays
    virtual IActionRef CreateSetStartRelativeAction(const TickTime& inOffset) = 0;
    virtual IActionRef CreateSetEndAction(const TickTime& inEnd) = 0; // above zero
    virtual IActionRef CreateSetEndRelativeAction(const TickTime& inOffset) = 0;
    virtual ITrackItemRef Clone() const = 0;          // on no track; a clip item's copy has a child clip of its own
    virtual ITrackItemRef CloneAlternate() const = 0; // with a detached child clip
};
using TrackItemList = std::vector<ITrackItemRef>;

class IClipTrackItem : public UlvoUnknown { // a piece of a clip. Also answers IComponentOwner
public:
    static constexpr Guid kInterfaceID{"674F9669-1D75-4C48-B3D0-5E03D928927D"};
    virtual IChildClipRef GetChildClip() const = 0;
    virtual IActionRef CreateSetChildClipAction(const IChildClipRef& inChildClip) = 0;
    // The child clip plays another master clip; points, markers and keyframes move by inTimeOffset. At once, without undo. Negative: nothing changed
    virtual Result SwitchMasterClip(const IMasterClipRef& inMasterClip, const TickTime& inTimeOffset,
                                    const TickTime& inOriginalDuration, bool inSetOriginalDuration,
                                    const AudioContentIndexMap& inAudioContentIndexMap) = 0;
    virtual TickTime GetMaxEnd() const = 0;       // where its content runs out
    virtual bool HasFlaggedComponent() const = 0; // an effect that goes on past the end of the content
    virtual bool IsMuted() const = 0;
    virtual IActionRef CreateSetMutedAction(bool inMuted) = 0;
    virtual IActionRef CreateSetPlaybackSpeedAction(double inSpeed) = 0; // the item keeps its place and length
    virtual bool IsGrouped() const = 0;
    virtual bool IsLinked() const = 0;
    virtual ITransitionTrackItemRef GetHeadTransition()
        const = 0; // empty: none, both. One across a cut is the tail of one clip and the head of the next
    virtual ITransitionTrackItemRef GetTailTransition() const = 0;
    virtual IClipTrackItemRef CloneWithoutComponents() const = 0;
};

class IVideoClipTrackItem
    : public UlvoUnknown { // also answers IVideoSegments, with its format, and ZB::IRenderableCutlistProvider
public:
    static constexpr Guid kInterfaceID{"8D464B4C-78A5-4F33-8E6C-615B41794FD5"};
    virtual IActionRef
    CreateSetFrameRectAction(const ParamRect& inFrameRect) = 0; // {}: the clip's own again; so is an unknown ratio
    virtual IActionRef CreateSetPixelAspectRatioAction(const PixelAspectRatio& inPixelAspectRatio) = 0;
};

class IAudioClipTrackItem : public UlvoUnknown { // also answers IAudioRenderable
public:
    static constexpr Guid kInterfaceID{"064EC684-9BA6-11D5-AF2D-9CA32C7D6164"};
    virtual SInt32 GetAutomationMode() const = 0;
    virtual void SetAutomationMode(SInt32 inAutomationMode) = 0; // at once, without undo
    virtual IAudioPanProcessorRef GetPanner() const = 0;
    virtual void ResetPanner() = 0; // a new one for the same channels; at once
};

class ITransitionTrackItem : public UlvoUnknown { // lies over a cut, at the start of a clip or at its end
public:
    static constexpr Guid kInterfaceID{"09E32C82-EDD1-4C99-8FD4-ADA44961A241"};
    virtual ITransitionRef GetTransition() const = 0;                   // empty while the host has no such effect
    virtual void SetTransition(const ITransitionRef& inTransition) = 0; // once
    virtual UTF16String GetDisplayName() const = 0;
    virtual ImmutableString GetMatchName() const = 0;
    virtual float GetAlignment() const = 0; // where its cut is: 0 at its start, 1 at its end
};

class IFeedbackTrackItem : public UlvoUnknown { // in the answer of an editing query: where the edit would put an item
public:
    static constexpr Guid kInterfaceID{"A89E4541-2F48-4FAF-AE9D-BDB478BE64DF"};
    virtual TrackItemType GetFeedbackType() const = 0; // what it stands for: a clip or a transition
    virtual TickTime GetClipInPoint() const = 0;       // clip time, both
    virtual TickTime GetClipOutPoint() const = 0;
    virtual ITrackItemRef GetSourceItem() const = 0;
};

struct TrackItemChangedMessage : RangeMessage<TrackItemChangedMessage, ITrackItemRef> {
    using RangeMessage::RangeMessage;
}; // always over the whole time line
struct TrackItemInfoChangedMessage : SimpleMessage<TrackItemInfoChangedMessage, ITrackItemRef> {
    using SimpleMessage::SimpleMessage;
};
struct TrackItemLinkStatusChangedMessage : SimpleMessage<TrackItemLinkStatusChangedMessage, ITrackItemRef> {
    using SimpleMessage::SimpleMessage;
};
struct TrackItemGroupStatusChangedMessage : SimpleMessage<TrackItemGroupStatusChangedMessage, ITrackItemRef> {
    using SimpleMessage::SimpleMessage;
};
struct TrackItemsMuteChangedMessage : Ulvo::ParamMessage<TrackItemsMuteChangedMessage, TrackItemList> {
    using ParamMessage::ParamMessage;
};
struct TrackItemMuteChangedMessage
    : ItemMessage<TrackItemMuteChangedMessage, TrackItemsMuteChangedMessage, ITrackItemRef> {
    using ItemMessage::ItemMessage;
};
struct TrackItemsLockChangedMessage : Ulvo::ParamMessage<TrackItemsLockChangedMessage, TrackItemList> {
    using ParamMessage::ParamMessage;
};
struct TrackItemLockChangedMessage
    : ItemMessage<TrackItemLockChangedMessage, TrackItemsLockChangedMessage, ITrackItemRef> {
    using ItemMessage::ItemMessage;
}; // no one sends it
}
