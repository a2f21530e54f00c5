#pragma once
#include <CV/Clip/IChildClip.h>
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <UlvoMessaging/Message.h>
#include <vector>

namespace CV {

/// Where the last, empty item of every track ends.
inline constexpr TickTime kTrackTime_Max = kTime_Max;

/// The kind of a track item. Documents store these numbers.
enum TrackItemType : UInt32 {
    kTrackItemType_Empty = 0,
    kTrackItemType_Clip = 1,
    kTrackItemType_Transition = 2,
    kTrackItemType_Feedback = 4
};

/// What lies on a track: a clip, a transition or a gap. An item covers its start, but not its end.
/// Query it for the interface of its kind. Read it on the main thread, or under the model lock.
class ITrackItem : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"C00B2E8B-F5D6-4257-B178-ED00D3FDDBCC"};

    virtual TrackItemType GetType() const = 0;
    virtual Guid GetMediaType() const = 0;
    /// The place of its track in the track group. An item that is on no track keeps the last one it had.
    virtual UInt32 GetTrackIndex() const = 0;
    virtual TickTime GetStart() const = 0;
    virtual TickTime GetEnd() const = 0;
    virtual TickTime GetDuration() const = 0;

    /// Moves the start alone, to zero at the earliest. What the item plays stays, and so do its neighbours,
    /// transitions and links: ISequenceEditor has the edits that look after them.
    virtual IActionRef CreateSetStartAction(const TickTime& inStart) = 0;
    virtual IActionRef CreateSetStartRelativeAction(const TickTime& inOffset) = 0;
    /// Moves the end alone, which has to stay above zero. Nothing else follows it.
    virtual IActionRef CreateSetEndAction(const TickTime& inEnd) = 0;
    virtual IActionRef CreateSetEndRelativeAction(const TickTime& inOffset) = 0;

    /// A copy that is on no track. The copy of a clip item has a child clip of its own, on the same master clip.
    virtual ITrackItemRef Clone() const = 0;
    /// Like Clone, but the child clip of the copy belongs to no master clip.
    virtual ITrackItemRef CloneAlternate() const = 0;
};
using TrackItemList = std::vector<ITrackItemRef>;

/// An item that plays a piece of a clip. It also answers ITrackItem and IComponentOwner.
class IClipTrackItem : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"674F9669-1D75-4C48-B3D0-5E03D928927D"};

    virtual IChildClipRef GetChildClip() const = 0;
    /// The item keeps its place and length. From GetMaxEnd on, it has nothing to play.
    virtual IActionRef CreateSetChildClipAction(const IChildClipRef& inChildClip) = 0;
    /// Has the child clip play another master clip, at once and without undo. What it plays, markers, keyframes and the
    /// speed curve move by inTimeOffset in the content, also backwards; within one file, markers stay with their
    /// pictures instead. The history stays: undoing an earlier edit gives the pictures of that time, so much later in
    /// the new content. With inSetOriginalDuration that counts as inOriginalDuration long: IContent::GetDuration answers
    /// it, for all clips on that content. An offset is refused if a channel plays another film, which would lose its
    /// sync. After a failure nothing has changed. Call IProject::MarkProjectAsDirty afterwards.
    virtual Result SwitchMasterClip(const IMasterClipRef& inMasterClip, const TickTime& inTimeOffset,
                                    const TickTime& inOriginalDuration, bool inSetOriginalDuration,
                                    const AudioContentIndexMap& inAudioContentIndexMap) = 0;
    /// The time in the sequence at which its content runs out.
    virtual TickTime GetMaxEnd() const = 0;
    /// Whether it has an effect that goes on past the end of the content.
    virtual bool HasFlaggedComponent() const = 0;
    virtual bool IsMuted() const = 0;
    virtual IActionRef CreateSetMutedAction(bool inMuted) = 0;
    /// The item keeps its place and length. The highest speed is the content's duration over the out point: to go
    /// beyond it, set speed and points by the clip's actions.
    virtual IActionRef CreateSetPlaybackSpeedAction(double inSpeed) = 0;
    /// Whether a group of its sequence holds it. What a selection has grouped does not count. Any thread may ask.
    virtual bool IsGrouped() const = 0;
    /// Whether a link of its sequence holds it, also one inside a group. What a selection has linked does not count. Any
    /// thread may ask.
    virtual bool IsLinked() const = 0;

    /// The transition at its start, if any. One that lies over a cut is also the tail of the clip before.
    virtual ITransitionTrackItemRef GetHeadTransition() const = 0;
    /// The transition at its end, if any.
    virtual ITransitionTrackItemRef GetTailTransition() const = 0;
    /// Like ITrackItem::CloneAlternate, but without the effects.
    virtual IClipTrackItemRef CloneWithoutComponents() const = 0;
};

/// A clip item on a video track. It tells its format through IVideoSegments, and also answers
/// ZB::IRenderableCutlistProvider. Its two actions send no message.
class IVideoClipTrackItem : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"8D464B4C-78A5-4F33-8E6C-615B41794FD5"};

    /// With a rectangle of four zeros the item has that of its clip again.
    virtual IActionRef CreateSetFrameRectAction(const ParamRect& inFrameRect) = 0;
    /// With kPixelAspectRatio_Unknown the item has that of its clip again.
    virtual IActionRef CreateSetPixelAspectRatioAction(const PixelAspectRatio& inPixelAspectRatio) = 0;
};

/// A clip item on an audio track. It also answers IAudioRenderable.
class IAudioClipTrackItem : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"064EC684-9BA6-11D5-AF2D-9CA32C7D6164"};

    /// The AutomationMode (IComponentParam.h) of its effects.
    virtual SInt32 GetAutomationMode() const = 0;
    /// Sets the mode of all its effects, at once and without undo.
    virtual void SetAutomationMode(SInt32 inAutomationMode) = 0;
    /// What maps the channels of the clip to those of the track.
    virtual IAudioPanProcessorRef GetPanner() const = 0;
    /// Gives it a new panner for the same channels, at once and without undo.
    virtual void ResetPanner() = 0;
};

/// An item that applies a transition effect over a cut, at the free start of a clip or at its free end.
/// It also answers ITrackItem.
class ITransitionTrackItem : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"09E32C82-EDD1-4C99-8FD4-ADA44961A241"};

    /// Empty while the host has no such effect. The item then keeps the names and saves them again.
    virtual ITransitionRef GetTransition() const = 0;
    /// Gives the effect to an item that has none yet, at once and without undo.
    virtual void SetTransition(const ITransitionRef& inTransition) = 0;
    virtual UTF16String GetDisplayName() const = 0;
    virtual ImmutableString GetMatchName() const = 0;
    /// Where its cut lies: 0 at its start, 1 at its end.
    virtual float GetAlignment() const = 0;
};

/// Part of the answer to an editing query: as an ITrackItem it lies where a timeline draws its source item meanwhile.
class IFeedbackTrackItem : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"A89E4541-2F48-4FAF-AE9D-BDB478BE64DF"};

    /// Whether it stands for a clip or for a transition.
    virtual TrackItemType GetFeedbackType() const = 0;
    virtual TickTime GetClipInPoint() const = 0;  // clip time
    virtual TickTime GetClipOutPoint() const = 0; // clip time
    /// The item that it stands for. A copy has none.
    virtual ITrackItemRef GetSourceItem() const = 0;
};

/// Sent by the item mParam1 when its place, picture or sound has changed. mParam2 and mParam3 are always
/// kTime_Min and kTime_Max: TrackChangedMessage tells the range in the sequence.
struct TrackItemChangedMessage : RangeMessage<TrackItemChangedMessage, ITrackItemRef> {
    using RangeMessage::RangeMessage;
};

/// Sent by the clip item mParam1 when something has changed that a timeline shows of it, but that does not play.
struct TrackItemInfoChangedMessage : SimpleMessage<TrackItemInfoChangedMessage, ITrackItemRef> {
    using SimpleMessage::SimpleMessage;
};

/// Sent by the clip item mParam1 when it was linked or unlinked.
struct TrackItemLinkStatusChangedMessage : SimpleMessage<TrackItemLinkStatusChangedMessage, ITrackItemRef> {
    using SimpleMessage::SimpleMessage;
};

/// Sent by the clip item mParam1 when it has joined a persistent group or left it.
struct TrackItemGroupStatusChangedMessage : SimpleMessage<TrackItemGroupStatusChangedMessage, ITrackItemRef> {
    using SimpleMessage::SimpleMessage;
};

/// What listeners get for the TrackItemMuteChangedMessages of one edit. mParam1 lists the items.
struct TrackItemsMuteChangedMessage : Ulvo::ParamMessage<TrackItemsMuteChangedMessage, TrackItemList> {
    using ParamMessage::ParamMessage;
};

/// Sent by the clip item mParam1 when it was muted or unmuted. It is delivered as a TrackItemsMuteChangedMessage.
struct TrackItemMuteChangedMessage
    : ItemMessage<TrackItemMuteChangedMessage, TrackItemsMuteChangedMessage, ITrackItemRef> {
    using ItemMessage::ItemMessage;
};

/// What listeners get for the TrackItemLockChangedMessages of one edit. mParam1 lists the items.
struct TrackItemsLockChangedMessage : Ulvo::ParamMessage<TrackItemsLockChangedMessage, TrackItemList> {
    using ParamMessage::ParamMessage;
};

/// Says that the item mParam1 was locked or unlocked. The library locks whole tracks and never sends it; a track
/// that hears it has the item drawn again.
struct TrackItemLockChangedMessage
    : ItemMessage<TrackItemLockChangedMessage, TrackItemsLockChangedMessage, ITrackItemRef> {
    using ItemMessage::ItemMessage;
};

}
