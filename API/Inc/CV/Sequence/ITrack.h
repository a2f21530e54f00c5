#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <UlvoFoundation/Exception.h>

namespace CV {
class ITrack : public UlvoUnknown { // a clip track, or an audio mix track
public:
    static constexpr Guid kInterfaceID{"7B25C6DB-B826-48B8-8528-B2FCE1E15342"};
    virtual Guid GetMediaType() const = 0;
    virtual SInt32 GetIndex() const = 0; // its place in its track group, the lowest track is 0; -1 outside one
    virtual UInt32 GetID() const = 0;    // no other track of its group ever has it; 0 outside one
    virtual TickTime GetEnd() const = 0; // of the last item; zero for an empty one
    virtual bool IsLocked() const = 0;
    virtual IActionRef CreateSetLockedAction(bool inLocked) = 0; // locking also switches recording off
    virtual bool IsSyncLocked() const = 0; // moves along with edits on other tracks; so does every new track
    virtual IActionRef CreateSetSyncLockedAction(bool inSyncLocked) = 0;
    virtual bool IsMuted() const = 0;
    virtual IActionRef CreateSetMutedAction(bool inMuted) = 0;
    virtual IActionRef
    CreateTrackInfoChangedAction(const TickTime& inStart,
                                 const TickTime& inEnd) = 0; // changes nothing; listeners draw the range again
};

// Clip items and transition items lie in two lists. Each reads as one row of items without holes, from zero to kTrackTime_Max: a gap is an empty item,
// a new one for each call. inItemType names the list: kTrackItemType_Clip or kTrackItemType_Transition. An item holds its start, not its end.
class IClipTrack : public UlvoUnknown { // also answers ITrack
public:
    static constexpr Guid kInterfaceID{"A6EBC6B4-9A7A-4222-A0AA-A939E65A506D"};
    virtual void GetTrackItems(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd,
                               TrackItemList& outItems) const = 0; // that touch the range
    virtual void GetTrackItems(TrackItemType inItemType, TrackItemList& outItems) const = 0;
    virtual UInt32 GetTrackItemCount(TrackItemType inItemType) const = 0; // without the empty ones
    virtual void GetTrackItemsStartingInRange(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd,
                                              TrackItemList& outItems) const = 0;
    // no gaps between them; the last, empty item when the range reaches past the end
    virtual ITrackItemRef GetTrackItem(TrackItemType inItemType, const TickTime& inTime) const = 0;
    virtual ITrackItemRef
    GetPreviousTrackItem(TrackItemType inItemType,
                         const ITrackItemRef& inTrackItem) const = 0; // at zero: the last, empty item
    virtual ITrackItemRef GetNextTrackItem(TrackItemType inItemType,
                                           const ITrackItemRef& inTrackItem) const = 0; // the last one has none
    virtual IClipTrackItemRef GetTransitionOutgoingClipItem(
        const ITransitionTrackItemRef& inTransition) const = 0; // that ends at its cut; may be empty
    virtual IClipTrackItemRef
    GetTransitionIncomingClipItem(const ITransitionTrackItemRef& inTransition) const = 0; // that starts there
    virtual TickTime GetTransitionMaxEnd(
        const ITransitionTrackItemRef& inTransition) const = 0; // as far as the content of these clips reaches
    virtual TickTime GetTransitionMinStart(const ITransitionTrackItemRef& inTransition) const = 0;
};
class IVideoTrack : public UlvoUnknown { // a video clip track answers it; it has no operations
public:
    static constexpr Guid kInterfaceID{"2C6A8455-57C1-425B-ACC8-9954E984FC48"};
};

struct TrackChangedMessage : RangeMessage<TrackChangedMessage, ITrackRef> {
    using RangeMessage::RangeMessage;
};
struct TrackInfoChangedMessage : RangeMessage<TrackInfoChangedMessage, ITrackRef> {
    using RangeMessage::RangeMessage;
};
struct TrackLockChangedMessage : SimpleMessage<TrackLockChangedMessage, ITrackRef> {
    using SimpleMessage::SimpleMessage;
};
struct TrackSyncLockChangedMessage : SimpleMessage<TrackSyncLockChangedMessage, ITrackRef> {
    using SimpleMessage::SimpleMessage;
};
struct TrackMuteChangedMessage : SimpleMessage<TrackMuteChangedMessage, ITrackRef> {
    using SimpleMessage::SimpleMessage;
};

struct exInvalidTime : Ulvo::Exception {
    exInvalidTime() : Exception("CV: An invalid time value was passed to the Corvel.") {}
};
struct exInvalidTimeRange : Ulvo::Exception {
    exInvalidTimeRange() : Exception("CV: An invalid time range (start-end) was passed to the Corvel.") {}
};
struct exInvalidTrackIndex : Ulvo::Exception {
    exInvalidTrackIndex() : Exception("CV: An invalid track index was passed to the sequence.") {}
};
struct exInvalidTrackItemType : Ulvo::Exception {
    exInvalidTrackItemType() : Exception("CV: An invalid track item type was passed to the sequence.") {}
};
}
