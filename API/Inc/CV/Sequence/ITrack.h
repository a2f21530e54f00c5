#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <UlvoFoundation/Exception.h>

namespace CV {

/// A clip track or an audio mix track. A new one is sync-locked, and neither locked nor muted.
class ITrack : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"7B25C6DB-B826-48B8-8528-B2FCE1E15342"};

    virtual Guid GetMediaType() const = 0;
    /// Its place in its track group, from 0 for the lowest track. It is -1 until the track joins a group.
    virtual SInt32 GetIndex() const = 0;
    /// A number that no other track of its group ever has. It is 0 outside a group.
    virtual UInt32 GetID() const = 0;
    /// Where its last item ends; zero for a track without items.
    virtual TickTime GetEnd() const = 0;

    /// Edits leave a locked track alone.
    virtual bool IsLocked() const = 0;
    /// Locking an audio track also switches its recording off.
    virtual IActionRef CreateSetLockedAction(bool inLocked) = 0;
    /// The items of a sync-locked track move along when an edit ripples other tracks.
    virtual bool IsSyncLocked() const = 0;
    virtual IActionRef CreateSetSyncLockedAction(bool inSyncLocked) = 0;
    virtual bool IsMuted() const = 0;
    virtual IActionRef CreateSetMutedAction(bool inMuted) = 0;

    /// Changes nothing, but sends TrackInfoChangedMessage when it is done, undone and redone.
    virtual IActionRef CreateTrackInfoChangedAction(const TickTime& inStart, const TickTime& inEnd) = 0;
};

/// A track that holds items. It also answers ITrack.
///
/// Clips and transitions lie in two lists; inItemType is kTrackItemType_Clip or kTrackItemType_Transition and names
/// one of them. A list reads as a row without holes from zero to kTrackTime_Max: a gap is an empty item, made anew
/// for each call. Any thread may look for items, but the four GetTransition operations are for the main thread and for
/// holders of the model lock. A time before zero throws exInvalidTime, and a range that starts
/// before zero or ends before its start throws exInvalidTimeRange. outItems is cleared, then filled in time order.
class IClipTrack : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"A6EBC6B4-9A7A-4222-A0AA-A939E65A506D"};

    /// The items and gaps that reach into the range. A range without length finds what covers its start.
    virtual void GetTrackItems(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd,
                               TrackItemList& outItems) const = 0;
    /// All items and gaps.
    virtual void GetTrackItems(TrackItemType inItemType, TrackItemList& outItems) const = 0;
    /// All items without the gaps.
    TrackItemList GetItems(TrackItemType inItemType) const;
    /// Gaps do not count.
    virtual UInt32 GetTrackItemCount(TrackItemType inItemType) const = 0;
    /// Leaves out the gaps between the items. The last, empty item follows when the range reaches into it.
    virtual void GetTrackItemsStartingInRange(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd,
                                              TrackItemList& outItems) const = 0;
    /// The item or gap that covers the time.
    virtual ITrackItemRef GetTrackItem(TrackItemType inItemType, const TickTime& inTime) const = 0;
    /// The item or gap before it. For an item that starts at zero this is the last, empty item.
    virtual ITrackItemRef GetPreviousTrackItem(TrackItemType inItemType, const ITrackItemRef& inTrackItem) const = 0;
    /// The item or gap after it. Do not ask for the one after the last, empty item.
    virtual ITrackItemRef GetNextTrackItem(TrackItemType inItemType, const ITrackItemRef& inTrackItem) const = 0;

    /// The clip that ends at the cut of the transition, if it has one.
    virtual IClipTrackItemRef GetTransitionOutgoingClipItem(const ITransitionTrackItemRef& inTransition) const = 0;
    /// The clip that starts at the cut of the transition, if it has one.
    virtual IClipTrackItemRef GetTransitionIncomingClipItem(const ITransitionTrackItemRef& inTransition) const = 0;
    /// Where the content of the outgoing clip runs out. Without that clip: the end of the transition.
    virtual TickTime GetTransitionMaxEnd(const ITransitionTrackItemRef& inTransition) const = 0;
    /// Where the content of the incoming clip begins. Without that clip: the start of the transition.
    virtual TickTime GetTransitionMinStart(const ITransitionTrackItemRef& inTransition) const = 0;
};

/// Marks a video clip track, which also answers IVideoSegments and ZB::IRenderableCutlistProvider.
class IVideoTrack : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"2C6A8455-57C1-425B-ACC8-9954E984FC48"};
};

/// Sent by the track mParam1 when its picture or sound has changed from mParam2 to mParam3.
/// The range may start before zero.
struct TrackChangedMessage : RangeMessage<TrackChangedMessage, ITrackRef> {
    using RangeMessage::RangeMessage;
};

/// Sent by the track mParam1 when a timeline has to draw it again from mParam2 to mParam3.
struct TrackInfoChangedMessage : RangeMessage<TrackInfoChangedMessage, ITrackRef> {
    using RangeMessage::RangeMessage;
};

/// Sent by the track mParam1 when it was locked or unlocked.
struct TrackLockChangedMessage : SimpleMessage<TrackLockChangedMessage, ITrackRef> {
    using SimpleMessage::SimpleMessage;
};

/// Sent by the track mParam1 when its sync lock was set or cleared.
struct TrackSyncLockChangedMessage : SimpleMessage<TrackSyncLockChangedMessage, ITrackRef> {
    using SimpleMessage::SimpleMessage;
};

/// Sent by the track mParam1 when it was muted or unmuted.
struct TrackMuteChangedMessage : SimpleMessage<TrackMuteChangedMessage, ITrackRef> {
    using SimpleMessage::SimpleMessage;
};

/// Thrown by a search at a time before zero.
struct exInvalidTime : Ulvo::Exception {
    exInvalidTime() : Exception("CV: An invalid time value was passed to the Corvel.") {}
};
/// Thrown by a search in a range that starts before zero, or ends before its start.
struct exInvalidTimeRange : Ulvo::Exception {
    exInvalidTimeRange() : Exception("CV: An invalid time range (start-end) was passed to the Corvel.") {}
};
/// Thrown for an index that names no track.
struct exInvalidTrackIndex : Ulvo::Exception {
    exInvalidTrackIndex() : Exception("CV: An invalid track index was passed to the sequence.") {}
};
/// For hosts that catch it by name. A wrong item type breaks a contract before this could be thrown.
struct exInvalidTrackItemType : Ulvo::Exception {
    exInvalidTrackItemType() : Exception("CV: An invalid track item type was passed to the sequence.") {}
};

}
