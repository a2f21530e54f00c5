#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>

namespace CV {

/// A set of track items: a link, a group that the user made, a selection, or the answer of an editing query.
///
/// It holds the very items that the tracks hold, ordered by start, track index, type and media type. Two items that
/// agree in these four are "in the same place". Use it on the main thread.
///
/// Where an operation takes a type, it must be kTrackItemType_Clip or kTrackItemType_Transition; in the answer of a
/// query it means what the feedback items stand for. A media type must be video or audio.
class ITrackItemGroup : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"9131BFFC-062F-4885-AFFC-9F1253261CD3"};

    virtual UInt32 GetItemCount() const = 0;

    /// Each form replaces what outItems held with the items that match all that is given, in the group's order.
    virtual void GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                          TrackItemList& outItems) const = 0;
    virtual void GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, TrackItemList& outItems) const = 0;
    virtual void GetItems(const Guid& inMediaType, UInt32 inTrackIndex, TrackItemList& outItems) const = 0;
    virtual void GetItems(TrackItemType inTrackItemType, TrackItemList& outItems) const = 0;
    virtual void GetItems(const Guid& inMediaType, TrackItemList& outItems) const = 0;
    virtual void GetItems(TrackItemList& outItems) const = 0;

    /// The item that starts exactly at inPosition on that track, or an empty reference.
    virtual ITrackItemRef FindItem(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                                   const TickTime& inPosition) const = 0;
    /// The group's item in the same place as inTrackItem, or an empty reference.
    virtual ITrackItemRef FindItem(const ITrackItemRef& inTrackItem) const = 0;

    /// The earliest start. The group must not be empty.
    virtual TickTime GetStart() const = 0;
    /// The latest end. An empty group is reported and answers zero.
    virtual TickTime GetEnd() const = 0;

    /// The group must hold an item of the media type.
    virtual UInt32 GetMinTrackIndex(const Guid& inMediaType) const = 0;
    /// The lowest index among video and audio. The group must not be empty.
    virtual UInt32 GetMinTrackIndex() const = 0;
    /// The group must hold an item of the media type.
    virtual UInt32 GetMaxTrackIndex(const Guid& inMediaType) const = 0;

    virtual bool ContainsMediaType(const Guid& inMediaType) const = 0;
    virtual bool ContainsTrackItemType(TrackItemType inType) const = 0;
    /// With kMediaType_Any, a video track and an audio track of that index count alike.
    virtual bool ContainsTrack(UInt32 inTrackIndex, const Guid& inMediaType) const = 0;

    /// Where a clip and its transition both reach out of the range, takes the transition off the clip and out of the
    /// group. This happens at once and cannot be undone: use it on copies, such as those for a clipboard.
    virtual void RemoveDanglingTransitions(const TickTime& inStart, const TickTime& inEnd) = 0;
};

}
